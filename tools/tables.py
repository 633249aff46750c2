"""What the table generators share: rounding of exact values, and C++ headers of constants.

A generator computes every entry as an exact value (mpf, 400 bits), rounds or cuts it as the table's
rule says, and hands rows of such values to a Header:

    from tables import *

    header = Header('tools/exp_log_tables.py', 'vector_math/exp_log/exp_tables.h')
    header.table('2^(j/64) cut to 44 fraction bits, and the rest.', 'double', 'exp2_parts_64',
                 [split(power(j), lambda x: cut_to_grid(x, 44)) for j in range(64)])
    header.write()

Run a generator from the root of the project: python3 tools/exp_log_tables.py. It needs mpmath, in Debian
the package python3-mpmath.
"""
import struct

from mpmath import cos, floor, ldexp, mp, mpf, nint, pi

mp.prec = 400

# Significant bits and least exponent of the last place of each type.
FORMATS = {'float': (24, -149), 'double': (53, -1074), 'long double': (64, -16445)}


def top_exponent(x):
    """e with 2^e <= |x| < 2^(e+1)."""
    mantissa, exponent = mp.frexp(abs(x))
    return int(exponent) - 1


def to_grid(x, bits):
    """x rounded to the nearest multiple of 2^-bits, ties to even."""
    return ldexp(nint(ldexp(mpf(x), bits)), -bits)


def cut_to_grid(x, bits):
    """x cut toward zero to a multiple of 2^-bits."""
    scaled = ldexp(abs(mpf(x)), bits)
    return mp.sign(x) * ldexp(floor(scaled), -bits)


def nearest(x, bits):
    """x rounded to so many significant bits, ties to even."""
    return mpf(0) if x == 0 else to_grid(x, bits - 1 - top_exponent(x))


def cut(x, bits):
    """x cut toward zero to so many significant bits."""
    return mpf(0) if x == 0 else cut_to_grid(x, bits - 1 - top_exponent(x))


def rounded(x, kind):
    """x as a value of a C++ type, rounded to nearest."""
    if x == 0:
        return mpf(0)
    bits, last = FORMATS[kind]
    return to_grid(x, min(bits - 1 - top_exponent(x), -last))


def split(x, shorten, kind='double'):
    """x as a short high part and the rounded rest."""
    high = shorten(mpf(x))
    return high, rounded(x - high, kind)


def fit(f, low, high, degree, centre=0):
    """The coefficients in t = x - centre, lowest first, of the polynomial through f at the Chebyshev
    nodes of an interval."""
    n = degree + 1
    middle, half = (mpf(low) + high) / 2, (mpf(high) - low) / 2
    nodes = [middle + half * cos(pi * (2 * k + 1) / (2 * n)) - centre for k in range(n)]
    # Newton's divided differences, then the powers of t.
    c = [f(t + centre) for t in nodes]
    for level in range(1, n):
        for k in range(n - 1, level - 1, -1):
            c[k] = (c[k] - c[k - 1]) / (nodes[k] - nodes[k - level])
    powers = [c[-1]]
    for k in range(n - 2, -1, -1):
        shifted = [mpf(0)] + powers
        powers = [s - nodes[k] * p for s, p in zip(shifted, powers + [mpf(0)])]
        powers[0] += c[k]
    return powers


def literal(x, kind):
    """The exact C++ literal of a value of the type. Integer types take integers, printed in hex."""
    if kind not in FORMATS:
        return f'0x{int(x):X}'
    if x == 0:
        return '0'
    assert rounded(x, kind) == x, f'{x} is no {kind}'
    exponent = top_exponent(x)
    fraction = int(ldexp(abs(x), 64 - exponent)) - (1 << 64)
    digits = f'{fraction:016X}'.rstrip('0')
    suffix = {'float': 'f', 'double': '', 'long double': 'L'}[kind]
    return f"{'-' if x < 0 else ''}0x1{'.' if digits else ''}{digits}p{exponent:+d}{suffix}"


def encoding(x, kind):
    """The bits of a double or a float value."""
    if kind == 'double':
        return struct.unpack('<Q', struct.pack('<d', float(x)))[0]
    return struct.unpack('<I', struct.pack('<f', float(x)))[0]


def fraction_field(x, kind):
    """The encoding of a value without sign and exponent."""
    return encoding(x, kind) & ((1 << (52 if kind == 'double' else 23)) - 1)


class Header:
    """A C++ header of constant arrays."""

    def __init__(self, program, path):
        self.path = path
        self.text = [f'// Written by {program}. Do not edit.\n// clang-format off\n#pragma once\n\n'
                     f'#include <cstdint>\n\nnamespace ozr {{\n']

    def table(self, comment, kind, name, rows):
        """An array of values, or of rows of values; a row's entries all have the table's type."""
        rows = list(rows)
        nested = isinstance(rows[0], (tuple, list))
        shape = f'[{len(rows)}][{len(rows[0])}]' if nested else f'[{len(rows)}]'
        cells = ['{' + ', '.join(literal(x, kind) for x in row) + '}' if nested else literal(row, kind)
                 for row in rows]
        lines, line = [], '   '
        for cell in cells:
            if len(line) + len(cell) + 2 > 100 and line.strip():
                lines.append(line)
                line = '   '
            line += f' {cell},'
        lines.append(line)
        self.text.append(f'\n// {comment}\ninline constexpr {kind} {name}{shape} = {{\n'
                         + '\n'.join(lines) + '\n};\n')

    def write(self):
        self.text.append(f'\n}}  // namespace ozr\n')
        with open(self.path, 'w') as out:
            out.write(''.join(self.text))
