"""Writes the tables of the special functions: python3 tools/special_tables.py"""
from mpmath import erf, erfc, erfinv, exp, loggamma, mp, mpf, pi, sqrt

from tables import Header, fit, rounded, split

mp.prec = 250

header = Header('tools/special_tables.py', 'vector_math/special/special_tables.h')


def row(f, low, high, degree, unit=1):
    """The polynomial on an interval, in t = (x - centre) / unit: the constant term in two parts, the
    other coefficients, and the centre."""
    centre = (mpf(low) + high) / 2
    constant, *others = fit(lambda x: f(x * unit), mpf(low) / unit, mpf(high) / unit, degree, centre / unit)
    return (*split(constant, lambda x: rounded(x, 'double')), *(rounded(c, 'double') for c in others),
            rounded(centre, 'double'))


def parts_of_binades(low, high, parts):
    """The intervals from the power of two `low` up."""
    start = mpf(low)
    while start < high:
        for k in range(parts):
            if start * (parts + k) / parts < high:
                yield start * (parts + k) / parts, start * (parts + k + 1) / parts
        start *= 2


shape = 'the constant term in two parts, the others, the centre.'


def erf_node(j):
    x = mpf(j) / 128
    value = erf(x)
    return (*split(value, lambda v: rounded(v, 'double')), rounded(2 / sqrt(pi) * exp(-x * x), 'double'), 0)


header.table('erf(j/128) in two parts, and its slope.', 'double', 'erf_nodes', [erf_node(j) for j in range(768)])

header.table(f'e^(x^2) erfc x from 0 to 1/8, then on eighths of the binades to 28: {shape}', 'double',
             'scaled_erfc_rows',
             [row(lambda x: exp(x * x) * erfc(x), a, b, 11)
              for a, b in [(0, 0.125), *parts_of_binades(0.125, 28, 8)]])


def inverse_rows(factor):
    """On quarters of the binades of y = 1 - x from 1 down to 2^-53, in t = y / 2^e - 1 - centre."""
    rows = []
    for e in range(-1, -54, -1):
        unit = mpf(2) ** e
        for q in (3, 2, 1, 0):
            low, high = unit * (4 + q) / 4, unit * (5 + q) / 4
            rows.append(row(lambda y: factor * erfinv(1 - y) / (1 - y), low, high, 13, unit)[:-1] + (0,))
    return rows


header.table('erfinv(x) / x on quarters of the binades of y = 1 - x, from 1 down, in t = y / 2^e less its '
             'centre: the constant term in two parts, the others.', 'double', 'inverse_erf_rows',
             inverse_rows(1))
header.table('The same times sqrt 2.', 'double', 'inverse_normal_rows', inverse_rows(sqrt(mpf(2))))


def gamma_factor(x):
    return loggamma(x) / ((x - 1) * (x - 2))


header.table(f'ln Gamma(x) / ((x - 1) (x - 2)) on quarters of the binades from 1/2 to 1024: {shape}', 'double',
             'log_gamma_rows', [row(gamma_factor, a, b, 13) for a, b in parts_of_binades(0.5, 1024, 4)])

header.write()
