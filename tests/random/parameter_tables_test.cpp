// What the parameters of the generator families promise.
#include <gtest/gtest.h>

#include <bitset>
#include <numeric>
#include <set>

#include "random/streams/generators/mt2203_parameters.h"
#include "random/streams/generators/wichmann_hill_parameters.h"
#include "support/random_stream.h"

namespace {

constexpr int degree = 2203;
using Polynomial = std::bitset<2 * degree>;  // over GF(2)

/// The polynomial of the shortest linear recurrence that the bits follow (Berlekamp and Massey);
/// its length goes to `length`.
Polynomial shortest_recurrence(const std::vector<uint32_t>& bits, int& length) {
  Polynomial now = 1, before = 1, latest;  // latest[i]: the bit i places back
  int shift = 1;
  length = 0;
  for (int n = 0; n < static_cast<int>(bits.size()); ++n, ++shift) {
    latest = latest << 1 | Polynomial(bits[n] & 1);
    if ((now & latest).count() % 2 == 0) continue;
    const Polynomial kept = now;
    now ^= before << shift;
    if (2 * length > n) continue;
    length = n + 1 - length;
    before = kept;
    shift = 0;
  }
  return now;
}

/// For the prime degree, where t^(2^degree) = t modulo f says all.
bool is_irreducible(const Polynomial& f) {
  std::vector<Polynomial> multiples = {f};
  while (multiples.size() < degree) multiples.push_back(multiples.back() << 1);
  const Polynomial t = 2;
  Polynomial power = t;
  for (int i = 0; i < degree; ++i) {
    Polynomial square;
    for (int k = 0; k < degree; ++k) square[2 * k] = power[k];
    for (int k = 2 * degree - 2; k >= degree; --k)
      if (square[k]) square ^= multiples[k - degree];
    power = square;
  }
  return power == t && f[0] && f.count() % 2 == 1;
}

TEST(MT2203, MembersHaveTheFullPeriod) {
  // 2^2203 - 1 is prime, so that an irreducible polynomial is enough.
  for (int32_t member = 0; member < 6024; member += 669) {
    std::vector<uint32_t> words(2 * degree);
    __rsgiBRngMT2203(test::Stream(RSG_MT2203 + member, {7}), 2 * degree, words.data());
    int length;
    const Polynomial f = shortest_recurrence(words, length);
    EXPECT_EQ(length, degree) << member;
    EXPECT_TRUE(is_irreducible(f)) << member;
  }
}

TEST(MT2203, MembersDiffer) {
  std::set<uint32_t> low_halves;
  for (const auto& [a, b, c] : ozr::mt2203_parameters) {
    EXPECT_EQ(a >> 31, 1u);
    EXPECT_EQ(b % 128, 0u);
    low_halves.insert(a & 0xFFFF);
  }
  EXPECT_EQ(low_halves.size(), 6024u);
  EXPECT_GE(*low_halves.begin(), 37u);
  EXPECT_LE(*low_halves.rbegin(), 7499u);
}

TEST(WichmannHill, SequencesHaveTheirFullPeriods) {
  const auto power = [](uint64_t g, uint64_t e, uint64_t m) {
    uint64_t r = 1;
    for (; e != 0; e >>= 1, g = g * g % m)
      if (e & 1) r = r * g % m;
    return r;
  };
  std::set<uint32_t> all_moduli;
  for (int member = 0; member < 273; ++member) {
    const auto& moduli = ozr::wichmann_hill_moduli[member];
    for (int j = 0; j < 4; ++j) {
      const uint32_t m = moduli[j], a = ozr::wichmann_hill_multipliers[member] >> 8 * j & 0xFF;
      EXPECT_TRUE(a >= 112 && a <= 127);
      EXPECT_EQ(ozr::wichmann_hill_inverse_moduli[member][j], 1.0 / m);
      all_moduli.insert(m);
      // A primitive root has the order m - 1 only if m is prime.
      EXPECT_EQ(power(a, m - 1, m), 1u);
      for (uint32_t rest = m - 1, p = 2; rest > 1; ++p) {
        if (p * p > rest) p = rest;
        if (rest % p != 0) continue;
        EXPECT_NE(power(a, (m - 1) / p, m), 1u) << m << " " << p;
        while (rest % p == 0) rest /= p;
      }
      for (int k = 0; k < j; ++k) {
        EXPECT_GT(moduli[k], m);
        EXPECT_EQ(std::gcd((moduli[k] - 1) / 2, (m - 1) / 2), 1u) << member;
      }
    }
  }
  EXPECT_EQ(all_moduli.size(), 4u * 273);
}

}  // namespace
