"""Writes the tables of the functions on 80-bit numbers: python3 tools/eighty_bit_tables.py

Values stand in two doubles: the processor takes twenty times as long to load an 80-bit one.
"""
from mpmath import atan, log, pi, sin

from tables import *

tables = Header('tools/eighty_bit_tables.py', 'vector_math/eighty_bit/eighty_bit_tables.h')


def parts(x):
    return split(x, lambda y: rounded(y, 'double'))


def log_row(i):
    r = nearest(1 / (1 + mpf(i) / 128), 11)
    return r, *parts(-log(2 * r) if i > 53 else -log(r))


tables.table('r near 1 / (1 + i/128), of 11 bits, and -ln r; from row 54 on -ln 2r.', 'double',
             'log_128', [log_row(i) for i in range(129)])

tables.table('sin(pi j/32), for a turn and a quarter.', 'double', 'sine_64',
             [parts(mpf(0) if j % 32 == 0 else sin(pi * j / 32)) for j in range(80)])

tables.table('arctan(i/32).', 'double', 'arc_32', [parts(atan(mpf(i) / 32)) for i in range(33)])

tables.write()
