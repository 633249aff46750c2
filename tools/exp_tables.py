"""Writes vector_math/exp_log/exp_tables.h: 2^(j/N) in the forms that the exponentials use.

Run: python3 tools/exp_tables.py > vector_math/exp_log/exp_tables.h
"""
import struct

from mpmath import floor, mp, mpf

mp.prec = 200


def double_bits(x):
    return struct.unpack('<Q', struct.pack('<d', float(x)))[0]


def float_bits(x):
    """The float nearest to a double that holds the value exactly, or to a long value."""
    sign = 0x80000000 if x < 0 else 0
    x = abs(x)
    if x == 0:
        return sign
    m = 0
    while x * mpf(2) ** -m >= 2:
        m += 1
    while x * mpf(2) ** -m < 1:
        m -= 1
    scaled = x * mpf(2) ** (23 - m)
    whole = int(floor(scaled))
    rest = scaled - whole
    if rest > 0.5 or (rest == 0.5 and whole & 1):
        whole += 1
    return sign + ((m + 127) << 23) + whole - (1 << 23)


def cut(x, fraction_bits):
    """x in [1, 2), truncated toward zero to so many fraction bits."""
    return floor(x * 2 ** fraction_bits) / mpf(2) ** fraction_bits


def rows(text, per_line):
    lines = [', '.join(text[i:i + per_line]) for i in range(0, len(text), per_line)]
    return '    ' + ',\n    '.join(lines) + ',\n'


def table(comment, declaration, text, per_line):
    return f'// {comment}\ninline constexpr {declaration} = {{\n{rows(text, per_line)}}};\n'


def power(j, n):
    return mpf(2) ** (mpf(j) / n)


print('// Written by tools/exp_tables.py. Do not edit.\n#pragma once\n\n#include <cstdint>\n')
print('namespace ozr {\n')
print(table('The fraction field of the double nearest to 2^(j/128).',
            'uint64_t exp2_fraction_128[128]',
            [f'0x{double_bits(power(j, 128)) & (1 << 52) - 1:013X}' for j in range(128)], 5))
print(table('The fraction field of the float nearest to 2^(j/128).',
            'uint32_t exp2_fraction_128f[128]',
            [f'0x{float_bits(power(j, 128)) & (1 << 23) - 1:06X}' for j in range(128)], 8))
pairs = []
for j in range(64):
    high = cut(power(j, 64), 44)
    pairs.append(f'{{{float(high).hex()}, {float(power(j, 64) - high).hex()}}}')
print(table('2^(j/64) cut to 44 fraction bits, and the rest.', 'double exp2_parts_64[64][2]', pairs, 2))
pairs = []
for j in range(128):
    high = cut(power(j, 128), 23)
    rest = (power(j, 128) - high) / high
    value = struct.unpack('<f', struct.pack('<I', float_bits(rest)))[0]
    pairs.append(f'{{{float(high).hex()}f, {value.hex()}f}}')
print(table('t = 2^(j/128) cut to a float, and (2^(j/128) - t) / t.', 'float exp2_relative_128f[128][2]',
            pairs, 2))
print('}  // namespace ozr')
