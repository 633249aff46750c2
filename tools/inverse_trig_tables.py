"""Writes the table of the arc tangent: python3 tools/inverse_trig_tables.py"""
from mpmath import atan, mpf

from tables import Header, nearest, split

rows = Header('tools/inverse_trig_tables.py', 'vector_math/inverse_trig/inverse_trig_tables.h')
rows.table('arctan c to 26 bits, and the rest, for c = 1.25 2^e and 1.75 2^e from e = -3 on.', 'double',
           'arc_rows', [split(atan((mpf(5) / 4 + mpf(j % 2) / 2) * mpf(2) ** (j // 2 - 3)),
                              lambda x: nearest(x, 26)) for j in range(114)])
rows.write()
