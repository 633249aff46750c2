// Cell search: every method through every entry against std::upper_bound, what the methods do
// otherwise on purpose, the caller's own search, and the driver's choices.
#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <random>
#include <vector>

#include "data_fitting/search/cell_search.h"
#include "support/data_fitting.h"
#include "support/threaders.h"

namespace {

using ozr::DFSearchMethod;

// Checks the cell searches for double and float, mostly against std::upper_bound: a cell is the
// number of breakpoints at or below a site, from 0 to nx. The fixture holds a partition and its
// task. Tests reach the searches in two ways: enter calls one entry directly, by method and by
// Form, whose values index the table of entries and so must keep its order, while drive goes
// through services.search, which chooses the method by hints and may share the work among threads.
// Guesses plays the caller's callback and notes how it is called.
enum Form { by_flags, cells_32, cells_64, packed_64 };

template <class T>
class CellSearchTest : public testing::Test {
 protected:
  // Runs before x is destroyed, so the task doesn't outlive its breakpoints.
  ~CellSearchTest() override { ozr_df_kernel_DeleteTask(&task); }
  /// The task of a partition; a uniform one is given by its number of breakpoints and its ends.
  void create(const std::vector<T>& breakpoints, int64_t xhint = DF_GENERAL, int64_t nx = 0,
              uint32_t flags = 0) {
    // The old task goes before the vector changes, because it refers to the vector's memory. On
    // the first call task is null.
    ozr_df_kernel_DeleteTask(&task);
    x = breakpoints;
    if (nx == 0) nx = static_cast<int64_t>(x.size());
    // A failure here leaves create but not the test, which goes on.
    ASSERT_EQ(services.new_task(&task, nx, x.data(), xhint, 0, nullptr, 0, flags), DF_OK);
  }

  /// The cells that one entry finds in the task's partition, behind which nothing may be written.
  std::vector<int64_t> enter(DFSearchMethod method, Form form, int64_t flags,
                             const std::vector<T>& sites, T parameter, void* state = nullptr) {
    const auto n = static_cast<int64_t>(sites.size());
    // Sorted search keeps its last cell in the state. A fresh 0 makes calls independent unless the
    // test passes a state of its own.
    int64_t fresh_state = 0;
    // Room for n cells of 64 bits and one slot behind them. -7 is no cell, so it shows what was
    // left unwritten.
    std::vector<int32_t> raw(2 * n + 1, -7);
    EXPECT_EQ(services.search_entries[method][form](
                  task->nx, x.data(), n, sites.data(), state == nullptr ? &fresh_state : state,
                  parameter, nullptr, task->bins, raw.data(), flags, nullptr, nullptr, nullptr),
              0);
    // By flags, 2 asks for cells of 32 bits; the 0, 1 and 3 that the tests also pass give 64.
    const bool narrow = form == cells_32 || (form == by_flags && flags == 2);
    std::vector<int64_t> cells(n);
    // A wide cell lies across two slots, cell 1 in raw[2] and raw[3], and memcpy joins them
    // without reading int32_t memory as int64_t.
    for (int64_t i = 0; i < n; ++i) {
      if (narrow)
        cells[i] = raw[i];
      else
        std::memcpy(&cells[i], &raw[2 * i], sizeof cells[i]);
    }
    // For narrow cells this is slot n, not the last, so an entry that wrote 64 bits by mistake is
    // caught as well.
    EXPECT_EQ(raw[narrow ? n : 2 * n], -7);
    return cells;
  }

  // Searches as a user would, with hints instead of a named method, and widens the cells so that
  // they compare with those of enter.
  std::vector<int64_t> drive(const std::vector<T>& sites, int64_t sitehint, const T* data_hint,
                             const ThreaderTable& threader) {
    std::vector<int32_t> narrow(sites.size() + 1, -7);
    EXPECT_EQ(services.search(task, 0, static_cast<int64_t>(sites.size()), sites.data(), sitehint,
                              data_hint, narrow.data(), nullptr, nullptr, &threader),
              0);
    EXPECT_EQ(narrow.back(), -7);
    return {narrow.begin(), narrow.end() - 1};
  }

  test::DataFitting<T> services;
  DFTask1D* task = nullptr;
  // The task uses this memory itself, so a change of elements in place changes the partition under
  // the task.
  std::vector<T> x;
};
using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(CellSearchTest, Precisions);

// Gives exactly nx different breakpoints in ascending order. Clustered ones are exp(-20 u) with u
// from 0 to 1: they reach down to about 2e-9, and about half lie below 5e-5.
template <class T>
std::vector<T> random_partition(int64_t nx, bool clustered, std::mt19937_64& random) {
  std::uniform_real_distribution<double> spread(0, 1);
  std::vector<T> x;
  // Goes round again when equal values were dropped, which rounding to float makes likely for
  // large nx.
  while (static_cast<int64_t>(x.size()) < nx) {
    for (auto k = static_cast<int64_t>(x.size()); k < nx; ++k)
      x.push_back(static_cast<T>(clustered ? std::exp(-20 * spread(random)) : spread(random)));
    std::sort(x.begin(), x.end());
    x.erase(std::unique(x.begin(), x.end()), x.end());
  }
  return x;
}

// Sites lie where a search can go wrong: on breakpoints, one rounding step to either side, beyond
// the ends and at infinity.
TYPED_TEST(CellSearchTest, FindsWhatUpperBoundFinds) {
  using T = TypeParam;
  std::mt19937_64 random(3);
  for (const int64_t nx : {2, 3, 17, 272, 20000}) {
    for (const bool clustered : {false, true}) {
      this->create(random_partition<T>(nx, clustered, random));
      const auto& x = this->x;
      std::uniform_real_distribution<double> spread(x[0] - 0.1, x.back() + 0.1);
      constexpr T infinity = std::numeric_limits<T>::infinity();
      std::vector<T> sites = {-1, 2, infinity, -infinity};
      for (int i = 0; i < 2000; ++i) sites.push_back(static_cast<T>(spread(random)));
      // Takes about 500 breakpoints at most: for nx = 20000 the step is 41, for nx = 272 it is 1.
      // Site x[k] belongs to cell k + 1, the value just below it to cell k.
      for (int64_t k = 0; k < nx; k += 1 + nx / 500)
        for (const T s : {x[k], std::nextafter(x[k], T(-9)), std::nextafter(x[k], T(9))})
          sites.push_back(s);
      // Random order gives no help from one site to the next. sorted_search gets the sorted copy,
      // since it needs ascending sites.
      std::shuffle(sites.begin(), sites.end(), random);
      auto ascending = sites;
      std::sort(ascending.begin(), ascending.end());
      const auto expected = [&](const std::vector<T>& sites) {
        std::vector<int64_t> cells;
        for (const T s : sites)
          cells.push_back(std::upper_bound(x.begin(), x.end(), s) - x.begin());
        return cells;
      };
      const auto cells = expected(sites), ascending_cells = expected(ascending);

      // The peak is a cell number passed as T, 6666 for nx = 20000. Sites lie far from it, too, so
      // a poor guess must still end in the right cell.
      const T peak = static_cast<T>(nx / 3);
      // hybrid_search needs the inverse width that belongs to the task's bins, which enter passes
      // along.
      const T inverse_width = sizeof(T) == 8 ? static_cast<T>(this->task->inv_bin_width.d)
                                             : this->task->inv_bin_width.s;
      const std::pair<Form, int64_t> forms[] = {{by_flags, 0}, {by_flags, 1}, {by_flags, 2},
                                                {by_flags, 3}, {cells_32, 0}, {cells_64, 0},
                                                {packed_64, 0}};
      for (const auto& [form, flags] : forms) {
        EXPECT_EQ(this->enter(ozr::hybrid_search, form, flags, sites, inverse_width), cells);
        EXPECT_EQ(this->enter(ozr::peak_search, form, flags, sites, peak), cells);
        EXPECT_EQ(this->enter(ozr::sorted_search, form, flags, ascending, 0), ascending_cells);
      }
      // Element 1 says that a peak is given, element 4 where it is.
      const T peak_hint[] = {0, 1, 0, 0, peak};
      const ThreaderTable none{};
      for (const auto* threader : {&none, &test::eight_threads}) {
        EXPECT_EQ(this->drive(sites, 0, nullptr, *threader), cells);
        EXPECT_EQ(this->drive(sites, 0, peak_hint, *threader), cells);
        EXPECT_EQ(this->drive(ascending, DF_SORTED_SITES, nullptr, *threader), ascending_cells);
      }
    }
  }
}

TYPED_TEST(CellSearchTest, FollowsTheModelOfUniformPartitions) {
  using T = TypeParam;
  constexpr T infinity = std::numeric_limits<T>::infinity();
  constexpr T nan = std::numeric_limits<T>::quiet_NaN();
  this->create({0, 4}, DF_UNIFORM, 5);
  // The breakpoints are 0 to 4: 3.999 is in cell 4, and 4 and all above it in cell 5. NaN goes to
  // cell 0, where upper_bound would give 5, since no breakpoint compares greater than NaN.
  const std::vector<T> sites = {-1, 0, T(0.5), 1, T(3.999), 4, T(1e30), infinity, -infinity, nan};
  const std::vector<int64_t> cells = {0, 1, 1, 2, 4, 5, 5, 5, 0, 0};
  for (const Form form : {by_flags, cells_32, cells_64, packed_64})
    EXPECT_EQ(this->enter(ozr::uniform_search, form, 0, sites, 1), cells);
  EXPECT_EQ(this->drive(sites, 0, nullptr, test::serial_threader), cells);

  // More cells than a float can count.
  constexpr int64_t many = 1 << 24;
  this->create({0, 1}, DF_UNIFORM, many + 2);
  // A float can't hold 2^24 + 1, so adding 1 to the cell in T would lose it. With the parameter 1,
  // site 2^24 is in cell 2^24 + 1; site 2^24 + 2 would come to 2^24 + 3 and is held at nx, 2^24 +
  // 2.
  EXPECT_EQ(this->enter(ozr::uniform_search, cells_64, 0, {T(many - 1), T(many), T(many + 2)}, 1),
            (std::vector<int64_t>{many, many + 1, many + 2}));

  // The same partition, listed: a site that equals the end of the guessed cell stays there.
  this->create({0, T(0.5), 2, 3});
  // With the parameter 1 the guess for both 0.5 and 0.7 is cell 1, which ends at 0.5. The first
  // site stays, the second is past the end and moves to cell 2. upper_bound would put both in cell
  // 2.
  EXPECT_EQ(this->enter(ozr::quasi_uniform_search, by_flags, 0,
                        {-1, T(0.5), T(0.7), T(1.5), 2, 3, infinity}, 1),
            (std::vector<int64_t>{0, 1, 2, 2, 3, 4, 4}));
  this->create({0, T(2.5), T(2.6), T(2.7), 3});
  // Scaled by 4/3, site 1 suggests cell 2 and site 2.65 cell 4. Both are one too high, so the
  // search must step down as well as up.
  EXPECT_EQ(this->enter(ozr::quasi_uniform_search, by_flags, 0, {1, T(2.65)}, T(4) / 3),
            (std::vector<int64_t>{1, 3}));
}

/// Where rounding takes a site on a breakpoint to just below it, it is there in packs, too.
TYPED_TEST(CellSearchTest, RoundsRunsOfSitesAsSingleOnes) {
  using T = TypeParam;
  for (int i = 1; i < 100; ++i) {
    const T end = static_cast<T>(i) / 10;
    for (const int64_t xhint : {DF_UNIFORM, DF_QUASI_UNIFORM}) {
      this->create({0, end}, xhint, 2);
      // A site alone sets the measure: the test asks for agreement with it, not for the cell of
      // upper_bound.
      const auto single = this->drive({end}, 0, nullptr, test::serial_threader);
      EXPECT_EQ(this->drive(std::vector<T>(5, end), 0, nullptr, test::serial_threader),
                std::vector<int64_t>(5, single[0]))
          << end;
    }
  }
}

// The state carries the last cell into the next call, and the search goes upward from it. Sites
// must therefore ascend across calls, not just within one.
TYPED_TEST(CellSearchTest, CarriesTheCellOfSortedSites) {
  this->create({0, 1, 2, 3});
  const auto& sorted = ozr::sorted_search;
  using Cells = std::vector<int64_t>;
  int64_t state = 0;
  EXPECT_EQ(this->enter(sorted, cells_64, 0, {0.5, 1, 1, 2.5, 9}, 0, &state),
            (Cells{1, 2, 2, 3, 4}));
  EXPECT_EQ(state, 4);
  EXPECT_EQ(this->enter(sorted, cells_64, 0, {3, 3.5}, 0, &state), (Cells{4, 4}));
  state = 2;
  // There is no way back: -1 belongs to cell 0, but the search starts at 2 and stays there.
  EXPECT_EQ(this->enter(sorted, cells_64, 0, {-1}, 0, &state), (Cells{2}));
  // The packed form reads the low half and writes the whole.
  state = (int64_t{5} << 32) + 2;
  EXPECT_EQ(this->enter(sorted, packed_64, 0, {0.5, 2.5}, 0, &state), (Cells{2, 3}));
  EXPECT_EQ(state, 3);
  state = (int64_t{5} << 32) + 2;
  // This form reads and writes the low half alone, so the 5 in the high half survives.
  EXPECT_EQ(this->enter(sorted, cells_32, 0, {2.5}, 0, &state), (Cells{3}));
  EXPECT_EQ(state, (int64_t{5} << 32) + 3);
  // A negative state is no cell; the search still climbs to cell 1.
  state = -3;
  EXPECT_EQ(this->enter(sorted, cells_64, 0, {0.5}, 0, &state), (Cells{1}));
}

/// The bins may round a site into a bin that is not there, belong to another partition, or never
/// have been built.
TYPED_TEST(CellSearchTest, FindsCellsWithBinsThatDoNotFit) {
  using T = TypeParam;
  // Even steps of about 7.72, so that 5000 / 7.72, about 647.6, puts site 5000 in cell 648.
  std::vector<T> x(1600);
  for (int i = 0; i < 1600; ++i) x[i] = static_cast<T>(12345.678 * i / 1599);
  this->create(x);
  const std::vector<T> sites = {std::nextafter(x.back(), T(0)), x.back(), 5000, x[700]};
  const std::vector<int64_t> cells = {1599, 1600, 648, 701};
  EXPECT_EQ(this->drive(sites, 0, nullptr, test::serial_threader), cells);

  // Needs the nx of the listed partition, because the breakpoints are swapped below without a new
  // task.
  this->create({0, 1}, DF_UNIFORM, 1600);
  this->x = x;
  for (const int64_t hint : {DF_GENERAL, DF_GENERAL_REBUILD}) {
    // The assignment may have moved the elements, so the task gets their address again before
    // anything reads them.
    this->task->x = this->x.data();
    EXPECT_EQ(ozr_df_kernel_iEditVal(this->task, DF_ATTR_XHINT, hint), DF_OK);
    EXPECT_EQ(this->drive(sites, 0, nullptr, test::serial_threader), cells);
  }
  // Shifts the breakpoints to a range from -9000 to about 28037 in the same memory without telling
  // the task. Bins of the old values can be no more than guesses now.
  for (T& breakpoint : this->x) breakpoint = breakpoint * 3 - 9000;
  EXPECT_EQ(
      this->drive({-9001, -9000, this->x[9], this->x.back()}, 0, nullptr, test::serial_threader),
      (std::vector<int64_t>{0, 1, 10, 1600}));
}

/// Guesses from the bins hold everywhere, at most places, or almost nowhere. Far sites raise
/// nothing that the caller may trap.
TYPED_TEST(CellSearchTest, FindsCellsAmongUnevenBreakpoints) {
  using T = TypeParam;
  const auto even = [](int i) { return i; };
  // Leaps from 499 to 3500. The next one puts 900 of 1000 breakpoints below 900 and the others
  // 9000 apart, up to 900000. Float holds these whole numbers exactly.
  const auto with_gap = [](int i) { return i < 500 ? i : i + 3000; };
  const auto crowded = [](int i) { return i < 900 ? i : (i - 899) * 9000; };
  for (int (*const place)(int) : {+even, +with_gap, +crowded}) {
    std::vector<T> x(1000), sites = {T(-1e30), T(1e30)};
    std::vector<int64_t> cells = {0, 1000};
    for (int i = 0; i < 1000; ++i) x[i] = static_cast<T>(place(i));
    for (int i = 0; i < 1000; ++i) {
      // 7 and 1000 have no common factor, so k takes each value from 0 to 999 once, out of order.
      const int k = i * 7 % 1000;
      sites.insert(sites.end(), {x[k], std::nextafter(x[k], T(-1))});
      cells.insert(cells.end(), {k + 1, k});
    }
    this->create(x);
    // Cleared after create, so that the search alone is judged. Converting a scaled 1e30 to a
    // 64-bit integer would raise FE_INVALID.
    std::feclearexcept(FE_ALL_EXCEPT);
    EXPECT_EQ(this->drive(sites, 0, nullptr, test::serial_threader), cells);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID));
  }
}

/// What a search callback of these tests does, and what it saw.
struct Guesses {
  std::vector<int32_t> statuses;  // one for each call; the last serves all later ones
  int64_t guess = 0;
  // Not 0 where the guess is final and the library is to search no further.
  uint32_t settled = 0;
  std::vector<int64_t> counts;

  // Static, because the library takes a plain function and hands params back to it.
  static int32_t answer(const int64_t* n, const void*, int64_t* cell, uint32_t* settled,
                        void* params) {
    auto& guesses = *static_cast<Guesses*>(params);
    guesses.counts.push_back(*n);
    // The flags must arrive as 0, or a site that a callback leaves alone would pass for settled. A
    // negative *n fails here, too, as no count equals it: the library must pass -200 sites on as
    // 0.
    EXPECT_EQ(std::count(settled, settled + std::max<int64_t>(*n, 0), 0u), *n);
    for (int64_t i = 0; i < *n; ++i) cell[i] = guesses.guess, settled[i] = guesses.settled;
    // Call k takes status k while there is one, then the last: {5, 5, 0} gives 5, 5, 0, 0. The
    // list must not be empty.
    return guesses.statuses[std::min(guesses.counts.size(), guesses.statuses.size()) - 1];
  }
};

TYPED_TEST(CellSearchTest, CompletesTheCallersSearch) {
  using T = TypeParam;
  const struct {
    T site;
    int64_t guess;
    uint32_t settled;
    // A status of 7 is passed on, 1000 makes the guesses final and comes back as 0, and -3 ends
    // the search with the cell unwritten.
    int32_t status, returned;
    // For site 2 and guess 2 the listed partition stays in cell 2, which ends at 2, while the
    // uniform one computes 3. An unsettled guess of -5 or 9 is corrected; a settled 7 is returned
    // as it is.
    int64_t cell, uniform_cell;
  } cases[] = {
      {2.5, -5, 0, 0, 0, 3, 3}, {2.5, 0, 0, 0, 0, 3, 3},    {2.5, 3, 0, 7, 7, 3, 3},
      {2.5, 9, 0, 0, 0, 3, 3},  {2, 2, 0, 0, 0, 2, 3},      {2, 1, 0, 0, 0, 3, 3},
      {2, 4, 0, 0, 0, 3, 3},    {0, 0, 0, 0, 0, 0, 1},      {0, 1, 0, 0, 0, 1, 1},
      {2.5, 7, 1, 0, 0, 7, 7},  {2.5, 7, 0, 1000, 0, 7, 7}, {2.5, 2, 0, -3, -3, -1, -1},
  };
  for (const bool uniform : {false, true}) {
    const auto method = uniform ? ozr::uniform_callback_search : ozr::callback_search;
    if (uniform)
      this->create({0, 3}, DF_UNIFORM, 4);
    else
      this->create({0, 1, 2, 3});
    for (const auto& test : cases) {
      Guesses guesses{{test.status}, test.guess, test.settled};
      // -1 is no cell and must still be there when the callback returns -3.
      int32_t cell = -1;
      EXPECT_EQ(this->services.search(this->task, 0, 1, &test.site, 0, nullptr, &cell,
                                      Guesses::answer, &guesses, &test::serial_threader),
                test.returned);
      EXPECT_EQ(cell, uniform ? test.uniform_cell : test.cell) << test.site << " " << test.guess;
      uint32_t settled = 0;
      cell = -1;
      EXPECT_EQ(this->services.search_entries[method][cells_32](
                    4, this->x.data(), 1, &test.site, nullptr, 1, nullptr, nullptr, &cell, 0,
                    Guesses::answer, &guesses, &settled),
                test.returned);
      EXPECT_EQ(cell, uniform ? test.uniform_cell : test.cell) << test.site << " " << test.guess;
    }
  }
}

// The driver passes on runs of 128 and ends with a shorter one, which may be empty: 300 sites give
// 128, 128 and 44, 256 give 128, 128 and 0.
TYPED_TEST(CellSearchTest, CallsBackForRunsOfSites) {
  using T = TypeParam;
  this->create({0, 1, 2, 3});
  const std::vector<T> sites(2000, T(1.5));
  const struct {
    int64_t n;
    std::vector<int32_t> statuses;
    // The status of the last call, even of an empty one, as the 6 after 256 sites shows. A
    // negative status ends the calls at once, so after 0 and -3 just the first 128 cells are
    // written.
    int32_t returned;
    std::vector<int64_t> counts;
    int64_t written;
  } cases[] = {
      {300, {5, 5, 0}, 0, {128, 128, 44}, 300},
      {256, {0, 0, 6}, 6, {128, 128, 0}, 256},
      {5, {0}, 0, {5}, 5},
      {0, {1000}, 0, {0}, 0},
      {-200, {0}, 0, {0}, 0},
      {300, {0, -3}, -3, {128, 128}, 128},
  };
  for (const auto& test : cases) {
    Guesses guesses{test.statuses, 2, 1};
    std::vector<int32_t> cells(301, -1);
    EXPECT_EQ(this->services.search(this->task, 0, test.n, sites.data(), 0, nullptr, cells.data(),
                                    Guesses::answer, &guesses, &test::serial_threader),
              test.returned);
    EXPECT_EQ(guesses.counts, test.counts);
    EXPECT_EQ(std::count(cells.begin(), cells.end(), 2), test.written);
  }
  // The 32-bit entry has room for 1024 cells at a time.
  Guesses guesses{{0}};
  // One more than fits at a time, so the entry has to go round again. The guess 0 isn't settled,
  // so the 2s must come from the library's own search.
  std::vector<int32_t> cells(1025, -1);
  std::vector<uint32_t> settled(1025);
  EXPECT_EQ(this->services.search_entries[ozr::callback_search][cells_32](
                4, this->x.data(), 1025, sites.data(), nullptr, 0, nullptr, nullptr, cells.data(),
                0, Guesses::answer, &guesses, settled.data()),
            0);
  EXPECT_EQ(std::count(cells.begin(), cells.end(), 2), 1025);

  // Inside the library cells are in range, whatever a callback declares.
  guesses = {{0}, 77, 1};
  const ozr::CellSearch<T> search{ozr::callback_search, 4,       this->x.data(), 0, nullptr,
                                  Guesses::answer,      &guesses};
  ozr::SearchState state;
  int64_t cell = 0;
  // The settled 77 must come out as 4, the number of breakpoints, whereas the exported searches
  // hand such a cell on.
  EXPECT_EQ(ozr::find_cells(search, 1, sites.data(), state, &cell), 0);
  EXPECT_EQ(cell, 4);
}

// A callback decides first, then a uniform or quasi-uniform partition, then sorted sites, and the
// data hint last. A bad data hint is thus ignored in the rows where something before it decides.
TYPED_TEST(CellSearchTest, ChoosesByHints) {
  using T = TypeParam;
  // Element 1 is the kind of hint and element 4 the peak. With 4 breakpoints a peak of 4 is
  // accepted, 5 and -1 are not; without a kind the 99 is ignored.
  const T none[] = {0, 0, 0, 0, 99}, peak[] = {0, 1, 0, 0, 4}, beyond[] = {0, 1, 0, 0, 5},
          before[] = {0, 1, 0, 0, -1}, unknown[] = {0, 2, 0, 0, 0};
  const struct {
    bool callback;
    int64_t xhint, sitehint;
    const T* data_hint;
    int32_t chosen;
  } cases[] = {
      {true, DF_UNIFORM, DF_SORTED_SITES, beyond, ozr::uniform_callback_search},
      {true, DF_QUASI_UNIFORM, DF_SORTED_SITES, beyond, ozr::callback_search},
      {false, DF_UNIFORM, DF_SORTED_SITES, beyond, ozr::uniform_search},
      {false, DF_QUASI_UNIFORM, DF_SORTED_SITES, beyond, ozr::quasi_uniform_search},
      {false, DF_GENERAL, DF_SORTED_SITES, beyond, ozr::sorted_search},
      {false, DF_GENERAL_REBUILD, DF_UNIFORM_SITES, nullptr, ozr::hybrid_search},
      {false, DF_GENERAL, 0, none, ozr::hybrid_search},
      {false, DF_GENERAL, 0, peak, ozr::peak_search},
      {false, DF_GENERAL, 0, beyond, DF_BAD_DATA_HINT},
      {false, DF_GENERAL, 0, before, DF_BAD_DATA_HINT},
      {false, DF_GENERAL, 0, unknown, DF_BAD_DATA_HINT},
  };
  this->create({0, 1, 2, 3});
  for (const auto& test : cases) {
    // Set directly in the field, as nothing is searched here and the partition needn't match the
    // hint.
    this->task->xhint = test.xhint;
    const auto search = ozr::choose_search(*this->task, test.sitehint, test.data_hint,
                                           test.callback ? Guesses::answer : nullptr, nullptr);
    EXPECT_EQ(search ? int32_t{search->method} : DF_BAD_DATA_HINT, test.chosen);
  }
  EXPECT_EQ(this->services.search(this->task, 0, 0, nullptr, 0, unknown, nullptr, nullptr, nullptr,
                                  nullptr),
            DF_BAD_DATA_HINT)
      << "even without sites";
  EXPECT_EQ(
      this->services.search(nullptr, 0, 0, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr),
      DF_NO_TASK);
}

/// Uniform sites are given by their ends, and every partition is searched as for listed sites.
TYPED_TEST(CellSearchTest, SpreadsUniformSites) {
  using T = TypeParam;
  this->create({0, T(0.5), 1, 2});
  const T ends[] = {0, 2};
  for (const int64_t n : {1, 5, 31, 32, 5000}) {
    std::vector<T> sites(n);
    // Multiplies by a step that is rounded first, because another order of rounding could move a
    // site across a breakpoint. For n = 5 the step is 0.5. A single site stands at the first end,
    // which also avoids a division by 0.
    for (int64_t k = 0; k < n; ++k)
      sites[k] = n == 1 ? 0 : static_cast<T>(k) * (T(2) / static_cast<T>(n - 1));
    std::vector<int32_t> cells(n);
    EXPECT_EQ(this->services.search(this->task, 0, n, ends, DF_UNIFORM_SITES, nullptr, cells.data(),
                                    nullptr, nullptr, &test::eight_threads),
              0);
    const auto listed = this->drive(sites, 0, nullptr, test::eight_threads);
    EXPECT_EQ(std::vector<int64_t>(cells.begin(), cells.end()), listed);
  }
}

// Fixes when a search is shared and into how many items. A change of these limits in the library
// needs a change of the table.
TYPED_TEST(CellSearchTest, SharesManySitesAmongThreads) {
  using T = TypeParam;
  const bool wide = sizeof(T) == 8;
  const struct {
    DFSearchMethod method;
    // threads is what the threader answers, and items is what it is given to run, 0 when the work
    // isn't shared. On 4 threads 1000 sites of a uniform partition stay together and 1001 become 4
    // items.
    int64_t nx, n, threads, items;
  } cases[] = {
      {ozr::uniform_search, 5, 1000, 4, 0},
      {ozr::uniform_search, 5, 1001, 4, 4},
      {ozr::uniform_search, 5, 1001, 1, 0},
      {ozr::uniform_search, 5, 1001, -1, 0},
      {ozr::sorted_search, 50, 3000, 4, 0},
      {ozr::sorted_search, 50, 4000, 3, 3},
      {ozr::peak_search, 1200, 1200, 4, 0},
      {ozr::peak_search, 1201, 40, 4, 4},
      {ozr::quasi_uniform_search, 100, 300, 2, 0},
      {ozr::quasi_uniform_search, 100, 300, 4, 4},
      {ozr::quasi_uniform_search, 600, 200, 2, 2},
      {ozr::quasi_uniform_search, 39, 200, 8, 0},
      {ozr::quasi_uniform_search, 600, 151, 200, 200},
      {ozr::hybrid_search, 99, 500, 2, 2},
      {ozr::hybrid_search, 99, 500, 3, 0},
      {ozr::hybrid_search, 99, 1000, 4, 4},
      {ozr::hybrid_search, 99, 1000, 5, 0},
      {ozr::hybrid_search, 99, 1300, 16, wide ? 10 : 16},
      {ozr::hybrid_search, 8, 10000, 8, 0},
      {ozr::hybrid_search, 32, 10000, 8, wide ? 8 : 0},
      {ozr::hybrid_search, 99, 31, 8, 0},
  };
  for (const auto& test : cases) {
    std::vector<T> x(test.nx), sites(test.n);
    std::iota(x.begin(), x.end(), 0);
    for (int64_t i = 0; i < test.n; ++i)
      sites[i] = static_cast<T>(i) * static_cast<T>(test.nx) / static_cast<T>(test.n) + T(0.01);
    const bool uniform = test.method == ozr::uniform_search;
    const bool quasi_uniform = test.method == ozr::quasi_uniform_search;
    this->create(uniform ? std::vector<T>{0, static_cast<T>(test.nx - 1)} : x,
                 uniform         ? DF_UNIFORM
                 : quasi_uniform ? DF_QUASI_UNIFORM
                                 : DF_GENERAL,
                 test.nx);
    const T peak_hint[] = {0, 1, 0, 0, 7};
    // The record is shared by the cases, so its counts go back to 0 for each.
    auto& record = test::threader_record = {test.threads, 0, 0, 0};
    const auto cells = this->drive(sites, test.method == ozr::sorted_search ? DF_SORTED_SITES : 0,
                                   test.method == ozr::peak_search ? peak_hint : nullptr,
                                   test::recording_threader);
    EXPECT_EQ(record.items, test.items) << test.method << " " << test.n << " " << test.threads;
    // The threader is asked once even where nothing is shared in the end, but not for fewer than
    // 32 sites.
    EXPECT_EQ(record.questions, test.n < 32 ? 0 : 1);
    // Sharing must not change the cells. The assertion stops at the first wrong one instead of
    // reporting thousands.
    for (int64_t i = 0; i < test.n; ++i)
      ASSERT_EQ(cells[i], std::upper_bound(x.begin(), x.end(), sites[i]) - x.begin());
  }
}

}  // namespace
