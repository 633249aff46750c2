"""Chooses the moduli and multipliers of the Wichmann-Hill generators: python3 tools/wichmann_hill_parameters.py

Every modulus m of the table is another prime just below 2^24 and every multiplier, from 112 to 127,
a primitive root of its modulus, so that a component has the period m - 1. The numbers (m - 1) / 2
of a member have no common factor and its multipliers differ; then the member's period is the
product of those numbers, doubled.
"""
from math import gcd

from tables import *

MEMBERS = 273
FIXED = {0: ((125, 117, 127, 126), (16770647, 16770643, 16770623, 16770617)),
         1: ((127, 126, 125, 123), (16770311, 16770283, 16770263, 16770209)),
         2: ((125, 119, 123, 126), (16769807, 16769771, 16769749, 16769663)),
         10: ((127, 120, 126, 125), (16737443, 16737439, 16737377, 16737167)),
         272: ((126, 127, 125, 124), (16766363, 16766359, 16766327, 16766231))}

small_primes = [p for p in range(2, 4100) if all(p % q for q in range(2, int(p**0.5) + 1))]


def prime_factors(n):
    factors = [p for p in small_primes if n % p == 0]
    for p in factors:
        while n % p == 0:
            n //= p
    return factors + ([n] if n > 1 else [])


def primitive_roots(m):
    factors = prime_factors(m - 1)
    return [a for a in range(127, 111, -1) if all(pow(a, (m - 1) // p, m) != 1 for p in factors)]


def suits(row, m):
    return all(gcd((m - 1) // 2, (other - 1) // 2) == 1 for other in row)


def multipliers(row, taken=()):
    """Different primitive roots for the moduli of a row, or None."""
    if not row:
        return taken
    for a in primitive_roots(row[0]):
        if a not in taken and (found := multipliers(row[1:], taken + (a,))):
            return found


for chosen, row in FIXED.values():
    assert all(a in primitive_roots(m) and suits(row[:j], m)
               for j, (a, m) in enumerate(zip(chosen, row)))

used = {m for _, row in FIXED.values() for m in row}
free = [m for m in range(16776971, 16718908, -2) if m not in used and prime_factors(m) == [m]]
table = dict(FIXED)
for member in range(MEMBERS):
    while member not in table:
        row = []
        for m in free:
            if len(row) < 4 and primitive_roots(m) and suits(row, m):
                row.append(m)
        if chosen := multipliers(row):
            table[member] = (chosen, tuple(row))
            free = [m for m in free if m not in row]
        else:
            free.remove(row[0])

header = Header('tools/wichmann_hill_parameters.py',
                'random/streams/generators/wichmann_hill_parameters.h')
rows = [table[member] for member in range(MEMBERS)]
header.table('The multipliers of a member: that of component j in byte j.', 'uint32_t',
             'wichmann_hill_multipliers', [sum(a << 8 * j for j, a in enumerate(chosen)) for chosen, _ in rows])
header.table('The moduli of a member.', 'uint32_t', 'wichmann_hill_moduli', [row for _, row in rows])
header.table('Their reciprocals.', 'double', 'wichmann_hill_inverse_moduli',
             [[rounded(1 / mpf(m), 'double') for m in row] for _, row in rows])
header.write()
