"""Writes the largest errors that the accuracy tests find into the head of every function's file.

The tests draw a hundred times as many arguments as usual, which takes ten minutes, and may then miss
their own bounds.

Run from the root of the project, with the folder of the built tests:  python3 tools/measured_errors.py build
"""
import glob
import math
import os
import re
import subprocess
import sys
import textwrap

TITLE = '// Largest errors measured, in units in the last place; of the fastest level, relative:'
# The results of a function that has two are told apart by a letter behind its name.
RESULT = re.compile(r'^([sdcz][A-Z]\w*)(?: [sc])? +(LA|HA|EP) (2\^)?([-\d.e+]+)(?: ulp)? at (.*)$', re.M)
FUNCTION = re.compile(r'OZR_\w+\((\w), (\w+),')


def measure(folder):
    """The worst line for every (function, level)."""
    worst = {}
    for program in sorted(glob.glob(f'{folder}/bin/*_test')):
        if 'Accuracy' not in subprocess.run([program, '--gtest_list_tests'], capture_output=True, text=True).stdout:
            continue
        output = subprocess.run([program, '--gtest_filter=*Accuracy*'], capture_output=True, text=True,
                                env=os.environ | {'ACCURACY_DRAWS': '100'}).stdout
        for name, level, power, value, argument in RESULT.findall(output):
            size = float(value) if power else math.log2(float(value) or 1e-9)
            if size > worst.get((name, level), (-1e9,))[0]:
                text = f'2^{float(value):.1f}' if power else f'{float(value):.2g}'
                worst[name, level] = size, f'{text} at {argument}'
    return worst


def describe(name, worst):
    low, high = (worst.get((name, level), (0, ''))[1] for level in ('LA', 'HA'))
    text = high if low == high else f'low {low}, high {high}'
    fast, argument = worst[name, 'EP']
    # Else it is no level of its own.
    if fast > (-50 if name[0] in 'dz' else -21):
        text += f', fastest {argument}'
    return textwrap.wrap(f'{name}: {text}', 94, initial_indent='//   ', subsequent_indent='//     ',
                         break_on_hyphens=False)


def main():
    worst = measure(sys.argv[1])
    for path in glob.glob('vector_math/*/*.cpp'):
        source = open(path).read()
        names = [prefix + function for prefix, function in FUNCTION.findall(source)]
        lines = [line for name in names if (name, 'HA') in worst for line in describe(name, worst)]
        if not lines:
            continue
        head, rest = re.match(r'((?://[^\n]*\n)+)(.*)', source, re.S).groups()
        head = head.split(TITLE)[0].rstrip('/\n ') + '\n'
        with open(path, 'w') as out:
            out.write(head + '//\n' + '\n'.join([TITLE, *lines]) + '\n' + rest)


main()
