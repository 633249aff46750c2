// Searches the parameters of the MT2203 generators and prints the table of all members.
//
//   g++ -O3 -march=native -std=c++20 -pthread tools/mt2203_search.cpp -o /tmp/mt2203_search
//   /tmp/mt2203_search > random/streams/generators/mt2203_parameters.h
//
// With any argument it only judges the given members.
//
// A member's recurrence w[t+69] = w[t+34] ^ (27 bits of w[t], 5 bits of w[t+1]) A has the period
// 2^2203 - 1 when its characteristic polynomial f is irreducible, since that number is prime. With
// X = t^69 + t^34, Y = t^68 + t^33 and a_i the bits of A,
//
//   f = X^27 Y^5 + sum(i < 5) a_i X^27 Y^(4-i) + sum(i >= 5) a_i X^(31-i)
//
// Candidates with a root in a field of up to 2^20 elements fall to a sieve; the rest must satisfy
// t^(2^2203) = t modulo f. Each A gets the tempering masks that lose least of the equidistribution
// which 2203 bits allow: the sum over v of floor(2203/v) - k(v), where the leading v bits of k(v)
// successive words are independent. Beyond 772, the most that a given member loses, the A is given
// up.
#include <immintrin.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <random>
#include <thread>
#include <vector>

using Word = uint64_t;
constexpr int degree = 2203, words = 35;  // of a polynomial below t^2240

// ---- Polynomials over GF(2) ----

using Poly = std::array<Word, words>;
using Double = std::array<Word, 2 * words + 2>;

static void flip(Poly& p, int bit) { p[bit / 64] ^= Word{1} << bit % 64; }

/// The words from first to last of a b.
static Double multiply(const Poly& a, const Poly& b, int first, int last) {
  Double r{};
  for (int k = std::max(0, first - 1); k < last && k <= 2 * words - 2; ++k) {
    __m128i sum = _mm_setzero_si128();
    for (int i = std::max(0, k - words + 1); i <= std::min(k, words - 1); ++i)
      sum = _mm_xor_si128(
          sum, _mm_clmulepi64_si128(_mm_cvtsi64_si128(a[i]), _mm_cvtsi64_si128(b[k - i]), 0));
    r[k] ^= _mm_cvtsi128_si64(sum);
    r[k + 1] ^= _mm_extract_epi64(sum, 1);
  }
  return r;
}

/// a divided by t^2203.
static Poly upper(const Double& a) {
  Poly r;
  for (int i = 0; i < words; ++i)
    r[i] = a[i + degree / 64] >> degree % 64 | a[i + degree / 64 + 1] << (64 - degree % 64);
  return r;
}

/// t^4406 / f, by which division by f becomes two products.
static Poly reciprocal(const Poly& f) {
  Poly rest{}, q{};
  flip(rest, degree);  // the leading part of what is left, aligned with f
  for (int bit = degree; bit >= 0; --bit) {
    if (rest[degree / 64] >> degree % 64 & 1) {
      flip(q, bit);
      for (int i = 0; i < words; ++i) rest[i] ^= f[i];
    }
    for (int i = words - 1; i > 0; --i) rest[i] = rest[i] << 1 | rest[i - 1] >> 63;
    rest[0] <<= 1;
  }
  return q;
}

static bool irreducible(const Poly& f) {
  const Poly inverse = reciprocal(f);
  Poly x{};
  flip(x, 1);
  const Poly t = x;
  for (int step = 0; step < degree; ++step) {
    Double square{};
    for (int i = 0; i < words; ++i) {
      const __m128i v = _mm_cvtsi64_si128(x[i]), s = _mm_clmulepi64_si128(v, v, 0);
      square[2 * i] = _mm_cvtsi128_si64(s), square[2 * i + 1] = _mm_extract_epi64(s, 1);
    }
    const Poly q = upper(multiply(upper(square), inverse, degree / 64, 2 * words));
    const Double product = multiply(q, f, 0, words);
    for (int i = 0; i < words; ++i) x[i] = square[i] ^ product[i];
    x[words - 1] &= (Word{1} << degree % 64) - 1;
  }
  return x == t;
}

/// The parts of f: the constant one, and that of every bit of A.
struct Characteristic {
  Poly whole{}, of_bit[32]{};

  Characteristic() {
    const auto power = [](int x, int y) {
      Poly p{};
      p[0] = 1;
      const auto times = [&p](int high, int low) {
        Poly r{};
        for (int bit = 0; bit < degree; ++bit)
          if (p[bit / 64] >> bit % 64 & 1) flip(r, bit + high), flip(r, bit + low);
        p = r;
      };
      while (x-- > 0) times(69, 34);
      while (y-- > 0) times(68, 33);
      return p;
    };
    whole = power(27, 5);
    for (int i = 0; i < 32; ++i) of_bit[i] = i < 5 ? power(27, 4 - i) : power(31 - i, 0);
  }
  Poly of(uint32_t a) const {
    Poly f = whole;
    for (int i = 0; i < 32; ++i)
      if (a >> i & 1)
        for (int w = 0; w < words; ++w) f[w] ^= of_bit[i][w];
    return f;
  }
};

// ---- The sieve: f at one root of every irreducible polynomial up to degree 20 ----

struct Sieve {
  // Parts of the value, as elements of the fields, for all roots side by side.
  std::vector<uint32_t> whole, of_bit[32];

  Sieve() {
    constexpr uint32_t primitive[21] = {
        0,     0,      0x7,    0xB,    0x13,   0x25,    0x43,    0x83,    0x11D,   0x211,   0x409,
        0x805, 0x1053, 0x201B, 0x4443, 0x8003, 0x1100B, 0x20009, 0x40081, 0x80027, 0x100009};
    for (int d = 2; d <= 20; ++d) {
      const int order = (1 << d) - 1;
      std::vector<uint32_t> value(order), log(order + 1);
      uint32_t x = 1;
      for (int k = 0; k < order; ++k) {
        value[k] = x, log[x] = k;
        x <<= 1;
        if (x >> d) x ^= primitive[d];
      }
      for (int k = 1; k < order; ++k) {
        int64_t next = 2 * int64_t{k} % order;
        int size = 1;
        while (next > k) next = 2 * next % order, ++size;
        if (next < k || size < d)
          continue;  // another root of the same polynomial, or of a smaller one
        const auto power = [&](int64_t e) { return value[e * k % order]; };
        const uint32_t big_x = power(69) ^ power(34), big_y = power(68) ^ power(33);
        const auto product = [&](int ex, int ey) -> uint32_t {
          if ((ex > 0 && big_x == 0) || (ey > 0 && big_y == 0)) return 0;
          int64_t e = 0;
          if (ex > 0) e += int64_t{ex} * log[big_x];
          if (ey > 0) e += int64_t{ey} * log[big_y];
          return value[e % order];
        };
        whole.push_back(product(27, 5));
        for (int i = 0; i < 32; ++i)
          of_bit[i].push_back(i < 5 ? product(27, 4 - i) : product(31 - i, 0));
      }
    }
    while (whole.size() % 8 != 0) {
      whole.push_back(1);
      for (auto& bit : of_bit) bit.push_back(0);
    }
  }
};

// ---- Equidistribution ----

/// A vector of the lattice that belongs to the leading bits of the output: a state, the output it
/// gives next, and how many steps it has taken.
struct Vector {
  std::array<uint32_t, 69> state{};
  int at = 0, steps = 0;
  uint32_t next = 0;

  uint32_t step(uint32_t a, uint32_t b, uint32_t c) {
    const auto word = [this](int k) -> uint32_t& { return state[(at + k) % 69]; };
    const uint32_t y = (word(0) & 0xFFFFFFE0) | (word(1) & 0x1F);
    uint32_t w = word(0) = word(34) ^ y >> 1 ^ (y & 1 ? a : 0);
    at = (at + 1) % 69;
    w ^= w >> 12;
    w ^= w << 7 & b;
    w ^= w << 15 & c;
    return w ^ w >> 18;
  }
  void add(const Vector& other) {
    for (int k = 0; k < 69; ++k) state[(at + k) % 69] ^= other.state[(other.at + k) % 69];
    next ^= other.next;
  }
};

/// The equidistribution lost over all widths, or more than limit.
static int defect(uint32_t a, uint32_t b, uint32_t c, int limit) {
  std::array<Vector, 33> basis;
  for (int i = 0; i < 32; ++i) basis[i].next = 0x80000000u >> i;
  std::mt19937 random(1);
  for (auto& word : basis[32].state) word = random();
  int lost = 0;
  for (int width = 32; width > 0; --width) {
    const uint32_t mask = ~uint32_t{0} << (32 - width);
    Vector& last = basis[width];
    for (int i = 0; i <= width; ++i) basis[i].next &= mask;
    // Steps on while the leading bits are 0; a vector that never has others is used up.
    const auto advance = [&] {
      for (int zeros = 0; zeros <= 2 * degree; ++zeros) {
        last.next = last.step(a, b, c) & mask;
        ++last.steps;
        if (last.next != 0) return true;
      }
      return false;
    };
    bool left = last.next != 0 || advance();
    while (left) {
      const int pivot = __builtin_clz(last.next);
      if (last.steps > basis[pivot].steps) std::swap(last, basis[pivot]);
      last.add(basis[pivot]);
      if (last.next == 0) left = advance();
    }
    int least = basis[0].steps;
    for (int i = 1; i < width; ++i) least = std::min(least, basis[i].steps);
    lost += degree / width - least;
    if (lost > limit) return lost;
  }
  return lost;
}

// ---- The search ----

struct Row {
  uint32_t a, b, c;
};
constexpr Row given[7] = {
    {0xAF81055F, 0xDD7EEF80, 0xEFD78000}, {0x832604E1, 0x66AD7F80, 0xEBD58000},
    {0x92F70739, 0x656D7780, 0xEFC50000}, {0x8B75046E, 0x76957780, 0xEFC48000},
    {0xA19D03F8, 0xCD74DF80, 0xF7E78000}, {0x8A8C1D4A, 0x65757780, 0xEFE18000},
    {0xE8761D4B, 0x72967680, 0xEFEB0000}};
constexpr int members = 6024, largest_defect = 772;

/// The first good A whose low half is the id.
static Row search(uint32_t id, const Characteristic& f, const Sieve& sieve) {
  const size_t count = sieve.whole.size();
  uint32_t a = 0x80000000 | id;
  std::vector<uint32_t> value = sieve.whole;
  for (int i = 0; i < 32; ++i)
    if (a >> i & 1)
      for (size_t k = 0; k < count; ++k) value[k] ^= sieve.of_bit[i][k];
  for (uint32_t n = 1;; ++n) {
    // Gray's order changes one bit at a time.
    const int bit = 16 + __builtin_ctz(n);
    if (bit == 31) return {};
    a ^= uint32_t{1} << bit;
    const auto& change = sieve.of_bit[bit];
    uint32_t zeros = 0;
    for (size_t k = 0; k < count; ++k) {
      value[k] ^= change[k];
      zeros |= value[k] == 0;
    }
    if (zeros != 0 || !irreducible(f.of(a))) continue;
    Row best{};
    int least = largest_defect + 1;
    for (const Row& masks : given) {
      const int lost = defect(a, masks.b, masks.c, least);
      if (lost < least) least = lost, best = {a, masks.b, masks.c};
    }
    if (best.a != 0) return best;
  }
}

int main(int argc, char**) {
  const Characteristic f;
  for (const Row& row : given) {
    const bool ok = irreducible(f.of(row.a));
    if (argc > 1 || !ok)
      std::fprintf(stderr, "%08X %d, defect %d\n", row.a, ok, defect(row.a, row.b, row.c, 1 << 20));
  }
  if (argc > 1) return 0;
  const Sieve sieve;

  std::vector<Row> table(members);
  std::copy(given, given + 5, table.begin());
  std::copy(given + 5, given + 7, table.end() - 2);
  std::vector<uint32_t> ids;
  for (uint32_t id = 37; ids.size() < members - 7; ++id)
    if (std::none_of(given, given + 7, [=](Row row) { return (row.a & 0xFFFF) == id; }))
      ids.push_back(id);
  std::atomic<size_t> next = 0;
  std::vector<std::thread> threads;
  for (unsigned t = 0; t < std::thread::hardware_concurrency(); ++t)
    threads.emplace_back([&] {
      for (size_t i; (i = next++) < ids.size();) table[5 + i] = search(ids[i], f, sieve);
    });
  for (auto& thread : threads) thread.join();

  std::printf(
      "// Written by tools/mt2203_search.cpp. Do not edit.\n// clang-format off\n#pragma once\n\n"
      "#include <cstdint>\n\nnamespace ozr {\n\n// The matrix word and the tempering masks of "
      "every member.\n"
      "inline constexpr uint32_t mt2203_parameters[%d][3] = {\n",
      members);
  for (int i = 0; i < members; ++i)
    std::printf("%s{0x%08X, 0x%08X, 0x%08X},%s", i % 2 ? " " : "    ", table[i].a, table[i].b,
                table[i].c, i % 2 || i == members - 1 ? "\n" : "");
  std::printf("};\n\n}  // namespace ozr\n");
}
