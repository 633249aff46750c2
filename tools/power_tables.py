"""Writes the tables of the power and root functions: python3 tools/power_tables.py"""
from tables import *

header = Header('tools/power_tables.py', 'vector_math/power/power_tables.h')


def log2(x):
    return mp.log(x) / mp.log(2)


# log2 e, cut to 23 bits: the leading term of log2(1 + v / c) is then v itself.
c = cut(log2(mp.e), 23)


def log2_row(j):
    # The encodings from 3/4 to 3/2 fall into 1024 equal parts, two for each step above 1.
    middle = mpf(3) / 4 + mpf(j) / 2048 if j < 512 else 1 + mpf(j - 512) / 1024
    r = nearest(c / middle, 23)
    return r, *split(-log2(r / c), lambda x: cut(x, 21) if x else mpf(0))


header.table('r near c/m for m from 3/4 to 3/2, and the high part of -log2(r / c).', 'double',
             'log2_high_1024', [log2_row(j)[:2] for j in range(1024)])
header.table('Its low part.', 'double', 'log2_low_1024', [log2_row(j)[2] for j in range(1024)])
header.table('The same rounded to one part.', 'double', 'log2_fast_1024',
             [(r, rounded(high + low, 'double')) for r, high, low in map(log2_row, range(1024))])
header.table('2^(j/128) and its rounding error.', 'double', 'exp2_parts_128',
             [split(mpf(2)**(mpf(j) / 128), lambda x: rounded(x, 'double')) for j in range(128)])

header.table('The encodings of 2^(j/128) less j 2^45: with n 2^45 they give that of 2^(n/128).', 'uint64_t',
             'exp2_less_steps_128',
             [encoding(mpf(2)**(mpf(j) / 128), 'double') - (j << 45) for j in range(128)])

# With this factor a straight line between two entries errs as much upwards as downwards.
centre = mpf(0.99999999283948049)
header.table('2^(j/2048), scaled to the middle of the error of linear interpolation.', 'double',
             'exp2_linear_2048', [rounded(centre * mpf(2)**(mpf(j) / 2048), 'double') for j in range(2048)])

# x^(p/3) at the middle of each 64th part of the binades from 1 to 8, and the reciprocal of that
# middle within its binade.
for name, p in ('cube_root', 1), ('inverse_cube_root', -1), ('power_2_3', 2):
    rows = []
    for binade in range(3):
        for j in range(64):
            middle = 1 + mpf(2 * j + 1) / 128
            power = mp.exp(mp.log(ldexp(middle, binade)) * p / 3)
            rows.append((*split(power, lambda x: rounded(x, 'double')), rounded(1 / middle, 'double')))
    header.table(f'x^({p}/3) in two parts, and 1/x.', 'double', f'{name}_rows', rows)
header.write()
