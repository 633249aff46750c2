"""Writes the tables of the exponentials and logarithms: python3 tools/exp_log_tables.py"""
from mpmath import log, log10, mpf

from tables import (Header, cut, cut_to_grid, fraction_field, nearest, rounded, split, to_grid)


def power(j, n):
    return mpf(2) ** (mpf(j) / n)


def relative_rest(x, high, kind):
    return high, rounded((x - high) / high, kind)


exp = Header('tools/exp_log_tables.py', 'vector_math/exp_log/exp_tables.h')
exp.table('The fraction field of the double nearest to 2^(j/128).', 'uint64_t', 'exp2_fraction_128',
          [fraction_field(rounded(power(j, 128), 'double'), 'double') for j in range(128)])
exp.table('The fraction field of the float nearest to 2^(j/128).', 'uint32_t', 'exp2_fraction_128f',
          [fraction_field(rounded(power(j, 128), 'float'), 'float') for j in range(128)])
exp.table('2^(j/64) cut to 44 fraction bits, and the rest.', 'double', 'exp2_parts_64',
          [split(power(j, 64), lambda x: cut_to_grid(x, 44)) for j in range(64)])
exp.table('t = 2^(j/128) cut to a float, and (2^(j/128) - t) / t.', 'float', 'exp2_relative_128f',
          [relative_rest(power(j, 128), cut(power(j, 128), 24), 'float') for j in range(128)])
exp.table('2^(j/64) as a double, and the rest.', 'double', 'exp2_nearest_64',
          [split(power(j, 64), lambda x: rounded(x, 'double')) for j in range(64)])
exp.table('2^(j/128) rounded to 25 fraction bits, and the rest.', 'double', 'exp2_split_128',
          [split(power(j, 128), lambda x: to_grid(x, 25)) for j in range(128)])
exp.table('2^(j/64) rounded to 11 fraction bits, and the rest.', 'float', 'exp2_split_64f',
          [split(power(j, 64), lambda x: to_grid(x, 11), 'float') for j in range(64)])
exp.table('The fraction field of the float nearest to 2^(j/32).', 'uint32_t', 'exp2_fraction_32f',
          [fraction_field(rounded(power(j, 32), 'float'), 'float') for j in range(32)])
exp.write()

# ---- Logarithms ----

LN2, LOG2 = log(2), log10(2)
logs = Header('tools/exp_log_tables.py', 'vector_math/exp_log/log_tables.h')


def reciprocal_512(j):
    return nearest(mpf(512) / (512 + j), 23)


def log_512(j, logarithm):
    """-log of the reciprocal; rows from 256 on serve the upper half of a binade and count down from
    the next power of two."""
    if j in (0, 512):
        return mpf(0)
    return -logarithm(reciprocal_512(j)) - (logarithm(2) if j >= 256 else 0)


for name, logarithm in (('ln', log), ('log10', log10)):
    logs.table(f'r_j, 1 / (1 + j/512) rounded to 23 bits, and -{name} r_j, from j = 256 on less {name} 2.',
               'double', f'{name}_fast_512',
               [(reciprocal_512(j), rounded(log_512(j, logarithm), 'double')) for j in range(513)])
logs.table('r_j as above, and its -ln, cut to 25 bits, and the rest.', 'double', 'ln_parts_512',
           [(reciprocal_512(j), *split(log_512(j, log), lambda x: cut(rounded(x, 'double'), 25)))
            for j in range(513)])


def log10_row(j):
    q = mpf(8192 * 512 // (512 + j)) / 8192
    high, low = split(-log10(q), lambda x: cut_to_grid(x, 43))
    return mpf(111) / 256 * q, high, low


logs.table('111/256 q_j with q_j near 1 / (1 + j/512), and -log10 q_j in two parts.', 'double',
           'log10_parts_512', [log10_row(j) for j in range(513)])


def ln_row_64(i, bits, grid, kind):
    r = nearest(mpf(64) / (64 + i), bits) if kind == 'double' else to_grid(mpf(64) / (64 + i), bits)
    return (r, *split(-log(r), lambda x: to_grid(x, grid), kind))


logs.table('1 / (1 + i/64) rounded to 11 bits, and its -ln in two parts.', 'double', 'ln_parts_64',
           [ln_row_64(i, 11, 42, 'double') for i in range(65)])


def ln_row_short(i):
    r = mpf(int(4096 / (1 + mpf(i) / 64) + mpf(1) / 2)) / 4096
    return (r, *split(-log(r), lambda x: cut_to_grid(x, 43)))


logs.table('1 / (1 + i/64) rounded to 12 bits, and its -ln in two parts.', 'double', 'ln_short_64',
           [ln_row_short(i) for i in range(65)])

C = mpf(111) / 256
L2_HIGH, L2_LOW = split(LOG2, lambda x: mpf(0x13442) / 2 ** 18)
L2_LOW = nearest(L2_LOW, 16)


def log10_integer_row(slot):
    """Slots go by the encoding of R: in halves from 111 to 128, in wholes from there to 222."""
    r = mpf(111) + mpf(slot) / 2 if slot <= 34 else mpf(128) + (slot - 34)
    if r in (111, 222):  # so that log10 1 is exactly 0
        return tuple(rounded(-(126 if r == 111 else 127) * x, 'float') for x in (L2_HIGH, L2_LOW))
    high = to_grid(log10(C / r), 17)
    return high - 118 * L2_HIGH, rounded(log10(C / r) - high - 118 * L2_LOW, 'float')


logs.table('log10(c/R) - 118 log10 2 in two parts, c = 111/256, for R from 111 to 222.', 'float',
           'log10_parts_integer', [log10_integer_row(slot) for slot in range(129)])


def log10_row_64(i):
    n = int(nearest(mpf(8192) / (64 + i), 40) + mpf(1) / 2)
    high, low = split(log10(mpf(128) / n), lambda x: to_grid(x, 18), 'float')
    return mpf(14231) / 128 * n / 128, high, low


logs.table('256 log10 e n/128 with n near 128 / (1 + i/64), and log10(128/n) in two parts.', 'float',
           'log10_parts_64f', [log10_row_64(i) for i in range(65)])
logs.table('1 / (1 + i/64) rounded to a multiple of 2^-7, and its -ln in two parts.', 'float',
           'ln_parts_64f', [ln_row_64(i, 7, 18, 'float') for i in range(65)])
logs.write()

# ---- ln(1 + x): rows go by the integer reciprocal R ----

log1p = Header('tools/exp_log_tables.py', 'vector_math/exp_log/log1p_tables.h')
log1p.table('ln(512/R) up to R = 724, ln(1024/R) from there on, for R from 512 to 1024.', 'double',
            'log1p_fast_512',
            [rounded(log(mpf(512 if r <= 724 else 1024) / r), 'double') for r in range(512, 1025)])


def log1p_rows(rows, bias, grid, ln2_high, ln2_low, kind):
    """ln(2 rows/R) - bias ln 2 in two parts; the first row in such a way that both sums of the
    formula are exactly 0 for 1 + x just below 1."""
    yield tuple(rounded(-(bias - 1) * x, kind) for x in (ln2_high, ln2_low))
    for r in range(rows + 1, 2 * rows + 1):
        value = log(mpf(2 * rows) / r)
        high = to_grid(value, grid)
        yield high - bias * ln2_high, rounded(value - high - bias * ln2_low, kind)


LN2_DOUBLE = mpf(0x162E42FEFA) / 2 ** 37, mpf(0x1CF79ABC9E) / 2 ** 76
LN2_FLOAT = mpf(0x162E4) / 2 ** 17, mpf(0x17F7C) / 2 ** 36
log1p.table('ln(1024/R) - 1023 ln 2 in two parts, for R from 512 to 1024.', 'double',
            'log1p_parts_512', log1p_rows(512, 1023, 40, *LN2_DOUBLE, 'double'))
log1p.table('ln(256/R) - 127 ln 2 in two parts, for R from 128 to 256.', 'float',
            'log1p_parts_128f', log1p_rows(128, 127, 14, *LN2_FLOAT, 'float'))
log1p.write()
