"""Writes the tables of the trigonometric functions: python3 tools/trig_tables.py"""
from mpmath import cos, floor, mp, mpf, nint, pi, sin

from tables import Header, cut, nearest, rounded, to_grid, top_exponent

mp.prec = 2400  # the bits of 1 / 2 pi reach far


def power_of_two_near(x):
    """The power of two nearest in value, with the sign of x; 0 for 0."""
    if x == 0:
        return mpf(0)
    low = mpf(2) ** top_exponent(x)
    return mp.sign(x) * (low if abs(x) - low < 2 * low - abs(x) else 2 * low)


def sine_and_slope(j, steps, shorten):
    """sin A and its slope cos A at A = 2 pi j / steps, in the order in which the formulas use them."""
    a = 2 * pi * j / steps
    quarter = 4 * j % steps == 0
    s = nint(sin(a)) if quarter else sin(a)
    c = nint(cos(a)) if quarter else cos(a)
    high = rounded(s, 'double')
    slope_high = power_of_two_near(c)
    return rounded(c - slope_high, 'double'), high, shorten(s - high), slope_high


trig = Header('tools/trig_tables.py', 'vector_math/trig/trig_tables.h')
trig.table('Rows of A = j pi/64: cos A less its leading part, sin A, the rest of sin A to 24 bits, and the '
           'leading part of cos A, a power of two.', 'double', 'sine_rows_128',
           [sine_and_slope(j, 128, lambda x: nearest(x, 24)) for j in range(128)])
trig.table('The same for A = 2 pi j/512, with the rest of sin A cut to 24 bits.', 'double',
           'sine_rows_512', [sine_and_slope(j, 512, lambda x: cut(x, 24)) for j in range(512)])
trig.table('sin and cos of j pi/32.', 'double', 'sine_cosine_64',
           [(sine_and_slope(j, 64, mpf)[1], sine_and_slope(j + 16, 64, mpf)[1]) for j in range(64)])


def turn_row(e):
    """2^(e - 52) / 2 pi less its whole part, in multiples of 2^-27, 2^-54 and 2^-81, and the rest."""
    x, row = mpf(2) ** (e - 52) / (2 * pi), []
    x -= nint(x)
    for places in (27, 54, 81):
        row.append(to_grid(x, places))
        x -= row[-1]
    return *row, rounded(x, 'double')


trig.table('For doubles from 2^e on, e = -20 to 1023, and for infinities and NaNs: the last place in turns, '
           'modulo whole ones, in four parts.', 'double', 'turn_rows',
           [turn_row(e) for e in range(-20, 1024)] + [[mpf(0)] * 4])



def float_turn_row(e):
    """2^(e - 23) / 2 pi less its whole part, in multiples of 2^-30, and the rest."""
    x = mpf(2) ** (e - 23) / (2 * pi)
    x -= nint(x)
    return to_grid(x, 30), rounded(x - to_grid(x, 30), 'double')


trig.table('The same for floats from 2^e on, e = -20 to 127, in two parts.', 'double', 'float_turn_rows',
           [float_turn_row(e) for e in range(-20, 128)] + [[mpf(0)] * 2])

words = 22
bits = int(floor(mpf(2) ** (64 * words) / (2 * pi)))
trig.table('The fraction bits of 1 / 2 pi behind 192 zeros, the highest word first.', 'uint64_t',
           'turn_bits', [0, 0, 0] + [bits >> 64 * (words - 1 - i) & (1 << 64) - 1 for i in range(words)])


trig.write()
