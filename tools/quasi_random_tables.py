"""Writes the polynomials of the quasi-random sequences: python3 tools/quasi_random_tables.py

Those of the Sobol sequence and their initial values are the published ones of tools/sobol_40.txt. Those
of the Niederreiter sequence are the first irreducible ones. Bit i of a polynomial over GF(2) is the
coefficient of x^i.
"""
from tables import Header


def remainder(a, b):
    while a.bit_length() >= b.bit_length():
        a ^= b << a.bit_length() - b.bit_length()
    return a


def is_primitive(p):
    """Whether the powers of x modulo p run through everything but 0."""
    power, order = remainder(2, p), 1
    while power != 1:
        power, order = remainder(power << 1, p), order + 1
    return order == (1 << p.bit_length() - 1) - 1


def irreducible(count):
    found, p = [], 2
    while len(found) < count:
        if all(remainder(p, q) for q in found if 2 * q.bit_length() <= p.bit_length() + 1):
            found.append(p)
        p += 1
    return found


with open('tools/sobol_40.txt') as published:
    rows = [[int(word) for word in line.split()] for line in published if line[0] != '#']
assert [row[0] for row in rows] == list(range(1, 40))
polynomials, values = [row[1] for row in rows], [row[2:] for row in rows]
for p, m in zip(polynomials, values):
    assert is_primitive(p) and len(m) == p.bit_length() - 1
    assert all(word & 1 and word < 2 << i for i, word in enumerate(m))

header = Header('tools/quasi_random_tables.py', 'random/quasi_random/polynomials.h')
header.table('Sobol sequence: the primitive polynomials of dimensions 1 to 39.', 'uint32_t',
             'sobol_polynomials', polynomials)
header.table('Their initial values, as many as the degree.', 'uint32_t', 'sobol_initial_values',
             [m + [0] * (8 - len(m)) for m in values])
header.table('Niederreiter sequence: the irreducible polynomials of dimensions 0 to 317.', 'uint32_t',
             'niederreiter_polynomials', irreducible(318))
header.write()
