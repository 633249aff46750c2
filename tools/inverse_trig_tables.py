"""Writes the table of the arc tangent: python3 tools/inverse_trig_tables.py"""
from mpmath import atan, mpf, pi, tan

from tables import Header, nearest, rounded, split

rows = Header('tools/inverse_trig_tables.py', 'vector_math/inverse_trig/inverse_trig_tables.h')
rows.table('arctan c to 26 bits, and the rest, for c = 1.25 2^e and 1.75 2^e from e = -3 on.', 'double',
           'arc_rows', [split(atan((mpf(5) / 4 + mpf(j % 2) / 2) * mpf(2) ** (j // 2 - 3)),
                              lambda x: nearest(x, 26)) for j in range(114)])

def near_arc_point(j):
    """For the encodings of d and n j/4 to (j + 1)/4 binades apart, which is so where they are equal."""
    whole, quarters = divmod(j, 4)
    least, most = 1 / (1 + mpf(quarters + 1) / 4), 1 - mpf(quarters) / 8
    c = nearest(tan((atan(least / 2 ** whole) + atan(most / 2 ** whole)) / 2), 16)
    return c, rounded(atan(c), 'double')


def octant(start, sign):
    """The rows of an octant, in which the angle is start + sign arctan(n/d)."""
    points = [near_arc_point(j) for j in range(16)] + [(mpf(0), mpf(0))]
    return [(sign * c, rounded(start + sign * atan(c), 'double')) for c, _ in points]


rows.table('+-c with 16 bits, and the angle there, for quotients that fall by quarters of binades to 0: 17 rows '
           'each for flat and steep points on the right, then on the left.', 'double', 'near_arc_points',
           octant(mpf(0), 1) + octant(pi / 2, -1) + octant(pi, -1) + octant(pi / 2, 1))
rows.write()
