"""Writes the tables of the trigonometric functions: python3 tools/trig_tables.py"""
from mpmath import bernoulli, cos, factorial, floor, mp, mpf, nint, pi, sin, tan

from tables import Header, cut, nearest, rounded, top_exponent

mp.prec = 2400  # the bits of 1 / 2 pi and 4 / pi reach far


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


def four_over_pi(k):
    if k == 0:
        return mpf(0)
    # Weights 2^(-25 (k-1)) down to 2^(-25 k + 1).
    bits = int(floor(4 / pi * mpf(2) ** (25 * k - 1))) & ((1 << 25) - 1)
    return mpf(bits) * mpf(2) ** (200 - (25 * k - 1))


trig.table('4/pi in chunks of 25 bits, scaled by 2^200.', 'double', 'four_over_pi_chunks',
           [four_over_pi(k) for k in range(50)])

words = 22
bits = int(floor(mpf(2) ** (64 * words) / (2 * pi)))
trig.table('The fraction bits of 1 / 2 pi behind 192 zeros, the highest word first.', 'uint64_t',
           'turn_bits', [0, 0, 0] + [bits >> 64 * (words - 1 - i) & (1 << 64) - 1 for i in range(words)])


def tangent_row(j):
    """The Taylor coefficients of tan(A + z) at A = j pi/32; within 7 steps of the pole at pi/2, those of
    what is left when the pole's -1 / (A + z - pi/2) is taken out."""
    a, pole = j * pi / 32, 9 <= j <= 23
    if j == 16:
        c = [mpf(0)] * 16
        for k in range(1, 9):
            c[2 * k - 1] = 4 ** k * abs(bernoulli(2 * k)) / factorial(2 * k)
    else:
        c = [tan(a) if j % 8 or j == 0 else mpf(1 if j == 8 else -1)]
        for n in range(15):
            square = sum(c[i] * c[n - i] for i in range(n + 1))
            c.append((square + (1 if n == 0 else 0)) / (n + 1))
        if pole:
            w = a - pi / 2
            c = [x + (-1) ** k / w ** (k + 1) for k, x in enumerate(c)]
    high = rounded(c[0], 'double')
    slope_high = mpf(0) if pole else power_of_two_near(c[1])
    return (high, rounded(c[0] - high, 'double'), slope_high, rounded(c[1] - slope_high, 'double'),
            *(rounded(x, 'double') for x in c[2:]))


trig.table('tan(j pi/32 + z) as a series: the constant in two parts, the slope as a power of two and the '
           'rest, and the coefficients of z^2 to z^15. Rows 9 to 23 leave out the pole.', 'double',
           'tangent_rows', [tangent_row(j) for j in range(32)])
trig.write()
