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
exp.table('t = 2^(j/64) as a double, and (2^(j/64) - t) / t.', 'double', 'exp2_relative_64',
          [relative_rest(power(j, 64), rounded(power(j, 64), 'double'), 'double')
           for j in range(64)])
exp.table('2^(j/128) rounded to 25 fraction bits, and the rest.', 'double', 'exp2_split_128',
          [split(power(j, 128), lambda x: to_grid(x, 25)) for j in range(128)])
exp.table('2^(j/64) rounded to 11 fraction bits, and the rest.', 'float', 'exp2_split_64f',
          [split(power(j, 64), lambda x: to_grid(x, 11), 'float') for j in range(64)])
exp.table('The fraction field of the float nearest to 2^(j/32).', 'uint32_t', 'exp2_fraction_32f',
          [fraction_field(rounded(power(j, 32), 'float'), 'float') for j in range(32)])
exp.write()
