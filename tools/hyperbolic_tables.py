"""Writes the tables of the hyperbolic functions: python3 tools/hyperbolic_tables.py"""
from mpmath import exp, log, mpf, sinh, tanh

from tables import Header, cut, fit, rounded, split

LN2 = log(2)


def doubles(values):
    return tuple(rounded(x, 'double') for x in values)


tables = Header('tools/hyperbolic_tables.py', 'vector_math/hyperbolic/hyperbolic_tables.h')

# ---- Inverse functions ----


def log_row(j):
    value = log(1 + mpf(j) / 256)
    high = cut(value, 53)
    return high, rounded(value - high, 'double'), rounded(mpf(256) / (256 + j), 'double')


tables.table('ln(1 + j/256) cut to a double, the rest, and 1 / (1 + j/256).', 'double', 'ln_rows_256',
             [log_row(j) for j in range(256)])


# ---- Hyperbolic tangent: eight, or four, intervals in each binade from 1/8 to 20 ----


def intervals(first, steps, end):
    """The lower ends of the parts of binades, from `first` (a double) until `end`."""
    low, binade = mpf(first), mpf(1)
    while binade > low:
        binade /= 2
    while low < end:
        if low >= 2 * binade:
            binade *= 2
        yield low, min(low + binade / steps, mpf(end))
        low += binade / steps


def tanh_high_row(low, high):
    centre = mpf('18.530773732699249') if low == 18 else (low + high) / 2
    centre = rounded(centre, 'double')
    c = fit(tanh, low, high, 10, centre)
    constant = rounded(c[0], 'double')
    return doubles([c[0] - constant, constant, *c[1:], -centre]) + (mpf(0),)


# The first row serves everything from 0 to 1/8. Its constants were fitted with the constant term 0.
FIRST_TANH_ROW = [0, 0, 1, -2.2641324065961031e-14, -0.33333333332733495, -6.1657913857114935e-10,
                  0.13333336553530611, -9.6680215638798597e-07, -0.053950559160515929,
                  -0.00020089404395508289, 0.023253339490596985, -0.0053200028115862903, 0, 0]
tables.table('Rows of tanh c + ... in t = x - c: the constant in two parts, ten coefficients, and -c.',
             'double', 'tanh_rows_high',
             [tuple(mpf(x) for x in FIRST_TANH_ROW)]
             + [tanh_high_row(*interval) for interval in intervals(0.125, 8, 20)]
             + [(mpf(0), mpf(1)) + (mpf(0),) * 12])


def tanh_low_row(low, high):
    centre = (low + high) / 2
    return doubles(fit(tanh, low, high, 13, centre)) + (centre, mpf(0))


ODD_TANH_ROW = [0, 1, 0, -0.33333333333333309, 0, 0.1333333333330792, 0, -0.053968253870618446, 0,
                0.021869470664392057, 0, -0.0088615546777407114, 0, 0.0035135598056577114, 0, 0]
tables.table('Rows of tanh in u = x - c: fourteen coefficients, and c.', 'double', 'tanh_rows_low',
             [tuple(mpf(x) for x in ODD_TANH_ROW)]
             + [tanh_low_row(*interval) for interval in intervals(0.125, 4, 20)]
             + [(mpf(1),) + (mpf(0),) * 15])


def float_tanh_rows(first_row, steps, first, degree, width):
    """Rows in |x| itself, from `first` to 10, for the floats."""
    def padded(row):
        return tuple(mpf(x) for x in row) + (mpf(0),) * (width - len(row))
    return ([padded(first_row)]
            + [padded(doubles(fit(tanh, *interval, degree))) for interval in intervals(first, steps, 10)]
            + [padded([1])])


tables.table('Lines through tanh in x, from 1/32 on in sixteenths of binades.', 'double', 'tanh_lines',
             float_tanh_rows([0, 0.99983695112684901], 16, 0.03125, 1, 2))
tables.table('Cubics through tanh, in the same steps.', 'double', 'tanh_cubics',
             float_tanh_rows([0, 1.0000000080972835, -3.8282289125186144e-06, -0.33309708258468135],
                             16, 0.03125, 3, 4))
tables.table('Polynomials of degree 6 through tanh, from 1/8 on in quarters of binades.', 'double',
             'tanh_sextics',
             float_tanh_rows([0, 1.0000000000965834, -5.5761989111658212e-08, -0.33332811536435064,
                              -0.00017871682066632896, 0.13610485446766843, -0.019881317678173079],
                             4, 0.125, 6, 8))

# ---- Hyperbolic sine and cosine ----

tables.table('2^(i/256) / 2.', 'double', 'half_exp2_256',
             [rounded(mpf(2) ** (mpf(i) / 256 - 1), 'double') for i in range(257)])


def cosh_row(j):
    high, low = split(mpf(2) ** (mpf(j) / 128) / 2, lambda x: rounded(x, 'double'))
    return high, low, rounded(mpf(2) ** (-mpf(j) / 128) / 2, 'double')


tables.table('2^(j/128) / 2 in two parts, and 2^(-j/128) / 2.', 'double', 'half_exp2_pairs_128',
             [cosh_row(j) for j in range(128)])
tables.table('sinh(j ln 2 / 128), and 2^(-j/128) / 2.', 'double', 'sinh_rows_128',
             [doubles([sinh(j * LN2 / 128), exp(-j * LN2 / 128) / 2]) for j in range(128)])


def cosh_float_row(j):
    up, down = mpf(2) ** (mpf(j) / 64), mpf(2) ** (-mpf(j) / 64)
    up_high, up_low = split(up, lambda x: cut(x, 18), 'float')
    down_high, down_low = split(down, lambda x: cut(x, 18), 'float')
    return down_low, up_low, down_high, up_high


tables.table('The rests of 2^(-j/64) and 2^(j/64), and their leading 18 bits.', 'float', 'exp2_pairs_64f',
             [cosh_float_row(j) for j in range(64)])


def sinh_float_row(i):
    """Cubics in r around c = i ln 2 / 16, |r| <= ln 2 / 32: from row 32 on less 2 T8, below less c + r."""
    if i == 0:
        return tuple(rounded(mpf(x), 'float') for x in (0, 2.84947237e-14, -2.19558781e-11, 0.166668624))
    c, half = i * LN2 / 16, LN2 / 32
    if i < 32:
        k = fit(lambda r: sinh(c + r) - (c + r), -half, half, 3)
        return tuple(rounded(x, 'float') for x in k)
    k = [rounded(x, 'float') for x in fit(lambda r: sinh(c + r), -half, half, 3)]
    # The constant makes up for what the rounded leading term misses.
    return rounded(sinh(c) - 2 * k[2], 'float'), k[1], k[2], k[3]


tables.table('Cubics of the float sinh.', 'float', 'sinh_cubics_f', [sinh_float_row(i) for i in range(256)])
tables.write()
