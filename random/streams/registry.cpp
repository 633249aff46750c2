// The registry of basic generators.
#include <atomic>

#include "random/streams/registry.h"

// NAME is pasted into the names of four functions, so a new row needs an init function and s, d
// and i kernels spelled exactly that way.
#define OZR_GENERATOR(NAME, SIZE, SEEDS, ZERO, WORD, BITS)                        \
  {                                                                               \
    SIZE, SEEDS, ZERO, WORD, BITS, __rsgBRng##NAME##InitStream, __rsgsBRng##NAME, \
        __rsgdBRng##NAME, __rsgiBRng##NAME                                        \
  }

// A row's position is part of its generator's ids, which start at (row + 1) << 20. MT2203 in row 8
// starts at 0x900000, and the three abstract rows, 9 to 11, match the values of AbstractId. Rows
// can't be moved without changing the ids in saved streams.
rsgBrngProperties __RegBrngsNew[512] = {
    OZR_GENERATOR(MCG31M1, 24, 1, 0, 4, 31),
    OZR_GENERATOR(R250, 1024, 252, 1, 4, 32),
    OZR_GENERATOR(MRG32K3A, 40, 6, 1, 4, 32),
    OZR_GENERATOR(MCG59, 32, 1, 0, 8, 59),
    OZR_GENERATOR(WH, 48, 4, 1, 16, 24),
    OZR_GENERATOR(Sobol, 11648, 2604, 0, 4, 32),
    OZR_GENERATOR(Niederr, 43280, 10498, 0, 4, 32),
    OZR_GENERATOR(MT19937, 2520, 625, 1, 4, 32),
    OZR_GENERATOR(MT2203, 312, 70, 1, 4, 32),
    OZR_GENERATOR(iAbstract, 48, 0, 1, 4, 32),
    OZR_GENERATOR(dAbstract, 64, 0, 1, 4, 32),
    OZR_GENERATOR(sAbstract, 56, 0, 1, 4, 32),
    OZR_GENERATOR(SFMT19937, 2536, 625, 1, 16, 128),
    OZR_GENERATOR(TRNG, 24, 1, 1, 4, 32),
};
// Filled by small_ids_filled during static initialization and indexed directly by the small id.
// Entries from small_ids on stay zero.
rsgBrngProperties __RegBrngs[512];

namespace ozr {
namespace {

constexpr int32_t wichmann_hill_row = 4, mt2203_row = 8;
constexpr int32_t wichmann_hill_members = 273, mt2203_members = 6024;
// 4 + 273 + 2 = 279: ids 0 to 3, the family at 4 to 276, then Sobol at 277 and Niederr at 278.
constexpr int32_t small_ids = wichmann_hill_row + wichmann_hill_members + 2;

// Has to equal the number of rows written out in __RegBrngsNew; it is also the row that the next
// registration takes.
std::atomic<int32_t> registered_rows = 14;

// Outside the two families only member 0 exists, so 0x100001, which is row 0 with member 1, is
// turned down.
int32_t members_of(int32_t row) {
  if (row == wichmann_hill_row) return wichmann_hill_members;
  return row == mt2203_row ? mt2203_members : 1;
}

/// The small ids name the first seven generators, each member of the Wichmann-Hill family by
/// itself.
[[maybe_unused]] const bool small_ids_filled = [] {
  for (int32_t id = 0, row = 0; id < small_ids; ++id) {
    __RegBrngs[id] = __RegBrngsNew[row];
    // The row stays at 4 for ids 4 to 276 and moves on after the last of them, so that 277 gets
    // row 5.
    if (id < wichmann_hill_row || id >= wichmann_hill_row + wichmann_hill_members - 1) ++row;
  }
  return true;
}();

}  // namespace
}  // namespace ozr

// Splits an id without checking it: 0x900005 gives row 8 and member 5, the small id 10 gives row 4
// and member 6. Negative ids come out as negative rows, which __rsgIsBrngValid refuses.
rsgBrngProperties* __rsgGetBrngBaseOffset(int32_t id, int32_t* row, int32_t* member) {
  if (id >= ozr::first_new_id) {
    *row = (id >> 20) - 1;
    *member = id & 0xFFFFF;
    return __RegBrngsNew;
  }
  const int32_t first = ozr::wichmann_hill_row;
  const bool in_family = id >= first && id < first + ozr::wichmann_hill_members;
  *row = in_family ? first : id;
  *member = in_family ? id - first : 0;
  return __RegBrngs;
}

int32_t __rsgIsBrngValid(const rsgBrngProperties* table, int32_t row, int32_t member) {
  // The table's address decides which limits apply. For small ids the member needs no check, since
  // the split has already kept it within the family.
  const bool is_valid = table == __RegBrngs ? row >= 0 && row < ozr::small_ids
                                            : row >= 0 && row < ozr::registered_rows &&
                                                  member >= 0 && member < ozr::members_of(row);
  return is_valid ? 0 : RSG_BAD_GENERATOR;
}

int32_t __rsgGetBrngProperties(int32_t id, rsgBrngProperties* properties) {
  int32_t row, member;
  const rsgBrngProperties* table = __rsgGetBrngBaseOffset(id, &row, &member);
  const int32_t status = __rsgIsBrngValid(table, row, member);
  if (status == 0) *properties = table[row];
  return status;
}

int32_t __rsgGetNumRegBrngs() { return ozr::registered_rows; }

int32_t __rsgRegisterBrng(const rsgBrngProperties* properties) {
  const rsgBrngProperties& p = *properties;
  // stateSize counts the whole record with its rsgStreamState header. Saving and copying subtract
  // that header, so a smaller size would turn negative there.
  if (p.stateSize < static_cast<int32_t>(sizeof(rsgStreamState))) return RSG_BAD_STATE_SIZE;
  if (p.wordSize != 4 && p.wordSize != 8 && p.wordSize != 16) return RSG_BAD_WORD_SIZE;
  if (p.seedCount < 1) return RSG_BAD_SEED_COUNT;
  if (p.bitCount < 1) return RSG_BAD_BIT_COUNT;
  if (!p.initEntry || !p.sEntry || !p.dEntry || !p.iEntry) return RSG_NULL_POINTER;
  const int32_t row = ozr::registered_rows;
  if (row == static_cast<int32_t>(std::size(__RegBrngsNew))) return RSG_REGISTRY_FULL;
  // Other threads read rows below the count only.
  __RegBrngsNew[row] = p;
  // The count goes up only after the row is complete. The first registration takes row 14 and
  // returns 15 * 0x100000 = 0xF00000.
  ozr::registered_rows = row + 1;
  return (row + 1) * ozr::first_new_id;
}
