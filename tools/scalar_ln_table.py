"""Writes the table of the scalar logarithm: python3 tools/scalar_ln_table.py"""
from mpmath import floor, ldexp, log, mpf, nint

from tables import Header, rounded


def row(j):
    """A short c near 1 / (1 + j/64), and -ln c in two parts."""
    c = nint(mpf(262144) / (64 + j)) / 4096
    high = ldexp(floor(ldexp(-log(c), 43)), -43)
    return c, high, rounded(-log(c) - high, 'double')


header = Header('tools/scalar_ln_table.py', 'random/streams/stat_helpers/scalar_ln_table.h')
header.table('c near 1 / (1 + j/64) with at most 13 bits, -ln c to 43 fraction bits, and the rest.', 'double',
             'scalar_ln_rows', [row(j) for j in range(65)])
header.write()
