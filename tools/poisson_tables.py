"""Writes the fits of the Poisson quantile: python3 tools/poisson_tables.py

x(z, L) is the solution of Q(x, L) = Phi(z), where Q is the regularised upper incomplete gamma function:
the Poisson number of mean L that belongs to the normal number z is the whole part of x. The fits of
tools/poisson_fits.txt stay as they are, since streams go on with their numbers. The rows missing there
are fitted here, in the same form: with m = L / 2^e - 1,

  x = 1 + L + U0 + U1 m + z (G0 + G1 z + G2 z^2 + G3 z^3) (sqrt(L) + U2 + U3 m),

each G being a cubic polynomial in m. Here U2 = U3 = 0.
"""
import math

from mpmath import lu_solve, matrix, mpf

from tables import Header, rounded


def gamma_tails(a, x):
    """The regularised incomplete gamma functions P(a, x) and Q(a, x), the smaller one to full precision."""
    front = math.exp(a * math.log(x) - x - math.lgamma(a + 1))
    if x < a + 1:
        term = total = 1.0
        n = a
        while term > 1e-17 * total:
            n += 1
            term *= x / n
            total += term
        return front * total, 1 - front * total
    # Lentz's continued fraction.
    b = x + 1 - a
    c, d = 1e300, 1 / b
    h = d
    for i in range(1, 100000):
        b += 2
        d = 1 / (i * (a - i) * d + b)
        c = b + i * (a - i) / c
        h *= c * d
        if abs(c * d - 1) < 1e-16:
            break
    return 1 - front * a * h, front * a * h


def quantile(z, mean):
    below, above = 0.5 * math.erfc(-z / math.sqrt(2)), 0.5 * math.erfc(z / math.sqrt(2))
    low, high = 1e-9, mean + 8 * math.sqrt(mean) + 30
    for _ in range(60):
        x = 0.5 * (low + high)
        p, q = gamma_tails(x, mean)
        if (q < below) if z < 0 else (p > above):
            low = x
        else:
            high = x
    return x


def least_squares(rows, values):
    a, b = matrix(rows), matrix(values)
    return list(lu_solve(a.T * a, a.T * b))


def fit(row):
    means = [(1 + i / 8) * 2.0 ** (row - 4) for i in range(9)]
    fractions = [i / 8 for i in range(9)]
    shift = least_squares([[1, m] for m in fractions],
                          [quantile(0, L) - 1 - L for m, L in zip(fractions, means)])
    u0, u1 = (float(x) for x in shift)
    points = [(z / 10, m, L) for m, L in zip(fractions, means) for z in range(-54, 55, 4)]
    exact = [quantile(z, L) for z, m, L in points]

    def terms(z, m, L):
        return [math.sqrt(L) * z ** (i + 1) * m ** j for i in range(4) for j in range(4)]

    # Where the number is 0, the fit is free below 1. Points where it isn't are drawn to 0.
    targets = {i: x for i, x in enumerate(exact) if x >= 0.9}
    while True:
        rows, values = [], []
        for i, x in targets.items():
            z, m, L = points[i]
            weight = max(math.exp(-z * z / 4), 0.01)  # squared the density of z, but for the tails
            rows.append([weight * t for t in terms(z, m, L)])
            values.append(weight * (x - 1 - L - u0 - u1 * m))
        g = [float(x) for x in least_squares(rows, values)]
        too_high = [i for i, (z, m, L) in enumerate(points) if i not in targets
                    and 1 + L + u0 + u1 * m + sum(a * b for a, b in zip(g, terms(z, m, L))) > 0.95]
        if not too_high:
            return [u0, u1, 0, 0] + g
        targets.update((i, 0) for i in too_high)


with open('tools/poisson_fits.txt') as kept:
    lines = [line.split() for line in kept if line[0] != '#']
rows = {(kind, int(k)): [rounded(mpf(x), 'double') for x in numbers] for kind, k, *numbers in lines}

header = Header('tools/poisson_tables.py', 'random/distributions/poisson_tables.h')
header.table('For numbers of one mean, from 2^row on: the coefficients of A, B, C, D, E, F in m.', 'double',
             'poisson_fits', [rows['normal', e] for e in range(7)])
header.table('For a mean of each number, from 2^(row - 4) on: U0 to U3, the coefficients of G0 to G3 in m.',
             'double', 'poisson_fits_each',
             [rows.get(('each', k)) or [mpf(x) for x in fit(k)] for k in range(18)])
header.write()
