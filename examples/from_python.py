"""Calls the library from Python, with nothing but what comes with it: python3 from_python.py LIBRARY

> ln 10 = 2.302585092994046
> ln 0 = -inf, status 2
> five normal numbers with the mean 10: 8.89 10.17 11.03 10.85 10.72
"""
import ctypes
import sys

library = ctypes.CDLL(sys.argv[1])

# Arrays of numbers, as C has them.
x = (ctypes.c_double * 2)(10, 0)
y = (ctypes.c_double * 2)()
library._efndLn(2, x, y)
print(f'ln 10 = {y[0]}')
print(f'ln 0 = {y[1]}, status {library._efnGetErrStatus()}')

# A stream of random numbers is a handle. Numbers say what they are, unless they are integers of 32
# bits: c_double(10), and c_int64(10) where the header has int64_t or uint64_t. Tell the type of an
# answer once, and keep the function, since the brackets make a new one each time:
# chi2 = library['__rsgdChi2CDF']; chi2.restype = c_double
MT19937 = 0x800000
stream = ctypes.c_void_p()
seed = ctypes.c_uint32(1)
numbers = (ctypes.c_double * 5)()
library['__rsgNewStreamEx'](ctypes.byref(stream), MT19937, 1, ctypes.byref(seed))
library._rsgdRngGaussian(2, stream, 5, numbers, ctypes.c_double(10), ctypes.c_double(1))
library['__rsgDeleteStream'](ctypes.byref(stream))
print('five normal numbers with the mean 10:', *(f'{number:.2f}' for number in numbers))
