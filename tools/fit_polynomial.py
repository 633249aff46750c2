"""Fits a polynomial to a function so that its largest relative error is as small as can be, for the
coefficients that formulas are written with. Prints them, lowest power first, and that error.

    python3 tools/fit_polynomial.py 'erf(x)' 1,3,5,7,9,11,13,15 1e-9 3

takes the powers that are named, on the interval from 1e-9 to 3: not from 0, where this function has no
relative error. Terms whose coefficients are given are taken off the function, and a last argument then
tells what the error is relative to:

    python3 tools/fit_polynomial.py 'exp(x) - 1 - x' 2,3,4,5 -0.005416 0.005416 'exp(x)'
"""
import sys
from itertools import groupby

import mpmath
from mpmath import cos, fdot, log, lu_solve, matrix, mp, mpf, nstr, pi

mp.prec = 400


def fit(function, scale, powers, low, high):
    """The coefficients and the error, by Remez's exchange: the error reaches its largest size, with
    changing signs, at one point more than there are coefficients."""
    count = len(powers) + 1
    steps = 100 * (count - 1)
    grid = [(low + high) / 2 - (high - low) / 2 * cos(pi * i / steps) for i in range(steps + 1)]
    terms = [[x**power / scale(x) for power in powers] for x in grid]
    values = [function(x) / scale(x) for x in grid]
    extremes = range(0, steps + 1, 100)
    while True:
        system = matrix([terms[i] + [(-1)**k] for k, i in enumerate(extremes)])
        *coefficients, level = lu_solve(system, matrix([values[i] for i in extremes]))
        error = [value - fdot(coefficients, row) for value, row in zip(values, terms)]
        largest = max(map(abs, error))
        if largest < abs(level) * mpf('1.000001'):
            return coefficients, largest
        high_points = [i for i, e in enumerate(error) if abs(e) > abs(level) * mpf('0.999999')]
        extremes = [max(run, key=lambda i: abs(error[i]))
                    for _, run in groupby(high_points, key=lambda i: error[i] > 0)]
        while len(extremes) > count:
            extremes.pop(0 if abs(error[extremes[0]]) < abs(error[extremes[-1]]) else -1)


def main():
    function, powers, low, high, scale = (sys.argv[1:] + sys.argv[1:2])[:5]
    function, scale = (eval('lambda x: ' + text, dict(vars(mpmath))) for text in (function, scale))
    powers = [int(power) for power in powers.split(',')]
    coefficients, error = fit(function, scale, powers, mpf(low), mpf(high))
    for power, coefficient in zip(powers, coefficients):
        print(f'x^{power}: {nstr(coefficient, 17)}')
    print(f'largest relative error {nstr(error, 3)}, 2^{nstr(log(error, 2), 4)}')


main()
