"""Writes the tables of the special functions: python3 tools/special_tables.py"""
from mpmath import digamma, erf, erfc, erfinv, exp, gamma, log, loggamma, mp, mpf, pi, sqrt

from tables import Header, cut, fit, rounded, split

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


header.table('erf(j/128) in two parts, its slope, and a 0: rows of four are read faster.', 'double', 'erf_nodes',
             [erf_node(j) for j in range(768)])

header.table(f'e^(x^2) erfc x on eighths of the binades from 4 to 28: {shape}', 'double', 'scaled_erfc_rows',
             [row(lambda x: exp(x * x) * erfc(x), a, b, 11) for a, b in parts_of_binades(4, 28, 8)])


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


def inverse_tail(l):
    """z / sqrt(l) for the z whose erfc is e^-l, by Newton's method."""
    z = sqrt(l - log(sqrt(pi * l)))
    for _ in range(8):
        z += (l + log(erfc(z))) * erfc(z) * exp(z * z) * sqrt(pi) / 2
    return z / sqrt(l)


header.table(f'erfc^-1(e^-x) / sqrt(x) on eighths of the binades from 32 to 745: {shape}', 'double',
             'inverse_tail_rows', [row(inverse_tail, a, b, 11) for a, b in parts_of_binades(32, 745, 8)])


header.table('ln Gamma(x) / ((x - 1) (x - 2)) on eighths of the binades from 1/8 to 4, ln Gamma(x) from there '
             f'to 1024: {shape}', 'double', 'log_gamma_rows',
             [row(lambda x: loggamma(x) / ((x - 1) * (x - 2)) if high <= 4 else loggamma(x), low, high, 11)
              for low, high in parts_of_binades(0.125, 1024, 8)])

# Zeros of ln |Gamma|: in every interval from -m - 3 to -m - 2 one near either end, with the distance to
# which the polynomial about it is taken.
ZEROS = [
    (-2.7476826467274127, 0.041), (-2.4570247382208006, 0.05), (-3.955294284858598, 0.006),
    (-3.14358088834998, 0.02), (-4.991544640560048, 0.00125), (-4.039361839740537, 0.005),
    (-5.998607480080875, 0.0002), (-5.0082181683225935, 0.001), (-6.999801507890638, 2.75e-05),
    (-6.001385294453155, 0.0002), (-7.999975197095821, 3e-06), (-7.000198333407325, 2.75e-05),
    (-8.999997244250977, 4e-07), (-8.000024800270682, 3.5e-06), (-9.99999972442663, 3e-08),
    (-9.000002755714823, 3.75e-07), (-10.99999997494789, 3.5e-09), (-10.000000275573013, 3.7e-08),
    (-11.999999997912324, 2.25e-10), (-11.000000025052106, 3.5e-09), (-12.99999999983941, 2e-11),
    (-12.000000002087676, 2.75e-10), (-13.99999999998853, 7.5e-13), (-13.00000000016059, 2e-11),
    (-14.999999999999236, 5e-14), (-14.00000000001147, 1e-12)]


def zero_row(centre, distance):
    """In t = (x - centre) / distance, exactly the residue of the rounded centre at t = 0."""
    centre, distance = mpf(centre), mpf(distance)
    residue = log(abs(gamma(centre)))
    others = fit(lambda t: (log(abs(gamma(centre + t * distance))) - residue) / t, -1, 1, 15)
    return tuple(rounded(v, 'long double') for v in (centre, distance, residue, *others))


header.table('Zeros of ln |Gamma| below -2, the distance d to which their rows hold, and the coefficients in '
             '(x - zero) / d.', 'long double', 'log_gamma_zeros', [zero_row(*zero) for zero in ZEROS])

header.table(f'Gamma(x) on sixteenths from 1 to 8: {shape}', 'double', 'gamma_rows',
             [row(gamma, mpf(k) / 16, mpf(k + 1) / 16, 11) for k in range(16, 128)])


def gamma_node(n):
    """Gamma(n + t) is Gamma(n) e^(c1 t + c2 t^2 + ...), |t| <= 1/2."""
    def slope(t):
        return (loggamma(n + t) - loggamma(n)) / t if abs(t) > 1e-9 else digamma(n)

    c1, *others = fit(slope, mpf(-1) / 2, mpf(1) / 2, 10)
    return (*split(gamma(n) * mpf(2) ** (32 - 6 * n), lambda x: rounded(x, 'double')),
            *split(c1, lambda x: cut(x, 26)), *(rounded(c, 'double') for c in others))


header.table('For n from 8 to 185: 2^(32 - 6 n) Gamma(n) and c1 in two parts each, c2 to c11, where Gamma(n + t) = '
             'Gamma(n) e^(c1 t + c2 t^2 + ...).', 'double', 'gamma_nodes', [gamma_node(n) for n in range(8, 186)])

header.write()
