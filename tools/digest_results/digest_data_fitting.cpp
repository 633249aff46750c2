// Splines of every kind through the same values, and cells, values and integrals at the same sites.
#include <algorithm>

#include "digest.h"
#include "ozr_data_fitting.h"

namespace digest {
namespace {

// Construction, search and evaluation all run over these, and the number is printed in their
// lines.
const int64_t partitions[] = {DF_GENERAL, DF_QUASI_UNIFORM, DF_UNIFORM};

/// Breakpoints from 0 to 1; of a uniform partition, the ends.
template <class T>
std::vector<T> breakpoints(int64_t partition, int64_t nx) {
  std::vector<T> x = numbers<T>(nx, 0, partition == DF_GENERAL ? 1 : 0.4);
  // Point i moves by at most 0.4 of a step, so points never change places. With nx = 5, point 2
  // lands between 0.4 and 0.48.
  for (int64_t i = 0; i < nx && partition != DF_GENERAL; ++i)
    x[i] = (static_cast<T>(i) + x[i]) / static_cast<T>(nx);
  std::sort(x.begin(), x.end());
  // The ends are set after sorting, and since all values lie between 0 and 1 the order still
  // holds.
  x.front() = 0, x.back() = 1;
  // A uniform partition is described by two numbers, whatever nx is. Code that indexes the result
  // by breakpoint must therefore treat this case apart or go by x.size().
  return partition == DF_UNIFORM ? std::vector<T>{0, 1} : x;
}

// ---- Construction ----

struct Spline {
  // Goes between "DF" and "Spline1D" to form the name of the function that builds the spline, so
  // it must match the library's spelling.
  const char* name;
  // The order is the number of coefficients for each cell and function, and an ic_type of 0 means
  // that no internal conditions are passed.
  int64_t order, type, ic_type;
};

// Adds the status and the coefficients of one construction to the caller's hash. The arrays given
// to the task stay alive until the task is deleted at the end.
template <class T>
void construct(uint64_t& hash, const Spline& spline, int64_t bc_type, int64_t partition, int64_t nx,
               int64_t ny, const ThreaderTable& threads) {
  const auto x = breakpoints<T>(partition, nx);
  std::vector<T> y = numbers<T>(nx * ny, -1, 1), bc = {T(0.5), T(-0.25)}, ic;
  // Periodic functions end where they begin.
  for (int64_t f = 0; f < ny; ++f) y[f * nx + nx - 1] = y[f * nx];
  if (spline.ic_type == DF_KNOTS) {
    // Equal limits give zeros, so the first knot is already 0. There are nx + 1 knots: the two
    // ends and one inside each of the nx - 1 cells.
    ic = numbers<T>(nx + 1, 0, 0);
    // Uniform breakpoints are not stored, so their knots are computed from i. With nx = 5, knot 1
    // is 0.4 / 4 = 0.1, inside the cell from 0 to 0.25. Otherwise a knot lies a third of the way
    // into its cell.
    for (int64_t i = 1; i < nx; ++i)
      ic[i] = partition == DF_UNIFORM ? (i - T(0.6)) / (nx - 1) : (2 * x[i - 1] + x[i]) / 3;
    ic[nx] = 1;
  } else if (spline.ic_type != 0) {
    ic = numbers<T>(nx * ny, -2, 2);
  }
  // Starts as zeros and has room for more than the nx - 1 cells, so coefficients that the library
  // leaves alone hash the same in each run.
  std::vector<T> c((nx + 1) * ny * spline.order);
  DFTask1D* task = nullptr;
  FIND_FOR(T, ozr_df_kernel_, NewTask1D)(&task, nx, x.data(), partition, ny, y.data(), 0, 0);
  FIND_FOR(T, ozr_df_kernel_, EditPPSpline1D)
  (task, spline.order, spline.type, bc_type, bc.data(), spline.ic_type,
   ic.empty() ? nullptr : ic.data(), c.data(), 0);
  // The type of the linear builder serves for all builders, as they are called with the same
  // arguments.
  const auto build = find<decltype(ozr_df_kernel_dDFLinearSpline1D)>(
      std::string("ozr_df_kernel_") + letter<T> + "DF" + spline.name + "Spline1D");
  // The comma orders the two steps, so c is hashed after it has been filled. The status is hashed
  // too, and a refused combination still gives a steady line.
  add(hash, build(task, 0, 0, &threads)), add(hash, c);
  FIND(ozr_df_kernel_DeleteTask)(&task);
}

template <class T>
void all_splines() {
  const Spline splines[] = {{"Linear", 2, 0, 0},
                            {"Quadratic", 3, 0, 0},
                            {"Quadratic", 3, 1, DF_KNOTS},
                            {"DefaultCubic", 4, 0, DF_SECOND_DERIVATIVES},
                            {"HermiteCubic", 4, 2, DF_FIRST_DERIVATIVES},
                            {"BesselCubic", 4, 3, 0},
                            {"AkimaCubic", 4, 5, 0},
                            {"NaturalCubic", 4, 1, 0}};
  // Every condition is tried with every spline, without asking whether the two suit each other.
  const int64_t conditions[] = {DF_NO_CONDITION,
                                DF_NOT_A_KNOT,
                                DF_FREE_END,
                                DF_FIRST_LEFT | DF_FIRST_RIGHT,
                                DF_FIRST_LEFT | DF_SECOND_RIGHT,
                                DF_SECOND_LEFT | DF_FIRST_RIGHT,
                                DF_SECOND_LEFT | DF_SECOND_RIGHT,
                                DF_PERIODIC,
                                DF_VALUE};
  for (const Spline& spline : splines) {
    for (const int64_t condition : conditions) {
      for (const int64_t partition : partitions) {
        // One hash covers 6 sizes, 3 function counts and 2 thread counts, 36 constructions in all.
        // A changed line names the spline, condition and partition, but not the size.
        uint64_t hash = 0;
        for (const int64_t nx : {2, 3, 5, 6, 40, 3001})
          for (const int64_t ny : {1, 3, 10})
            for (const auto* threads : {&threader<1>, &threader<3>})
              construct<T>(hash, spline, condition, partition, nx, ny, *threads);
        char name[120];
        std::snprintf(name, sizeof name, "ozr_df_kernel_%cDF%sSpline1D type %ld bc %ld x %ld",
                      letter<T>, spline.name, spline.type, condition, partition);
        print(name, hash);
      }
    }
  }
}

// ---- Cells ----

template <class T>
std::vector<T> sites(int64_t hint, int64_t count) {
  // The sites reach a tenth beyond the breakpoints on either side, so that places outside the
  // first and last cell are looked up as well.
  std::vector<T> site = numbers<T>(count, -0.1, 1.1);
  if (hint == DF_SORTED_SITES) std::sort(site.begin(), site.end());
  // Uniform sites are given by their two ends, and the caller passes the count separately.
  return hint == DF_UNIFORM_SITES ? std::vector<T>{T(-0.1), T(1.1)} : site;
}

/// Guesses of a caller, which the library completes.
int32_t guess(const int64_t* n, const void*, int64_t* cell, uint32_t* settled, void*) {
  // Sites 0, 7, 14 and so on are marked as settled; the others get a guess from 0 to 4 with the
  // mark 0.
  for (int64_t i = 0; i < *n; ++i) cell[i] = i % 5, settled[i] = i % 7 == 0;
  return 0;
}

// First runs the general search with each mix of hints and callback, then calls the functions of
// the single methods directly with the same breakpoints.
template <class T>
void search() {
  const int64_t count = 2000;
  for (const int64_t partition : partitions) {
    for (const int64_t nx : {2, 17, 3000}) {
      const auto x = breakpoints<T>(partition, nx);
      const std::string shape = " x " + std::to_string(partition) + " of " + std::to_string(nx);
      DFTask1D* task = nullptr;
      // A search needs breakpoints only, so the task has no functions and no values.
      FIND_FOR(T, ozr_df_kernel_, NewTask1D)(&task, nx, x.data(), partition, 0, nullptr, 0, 0);
      const T peak[] = {0, 1, 0, 0, 1};
      for (const int64_t hint : {0, int{DF_SORTED_SITES}}) {
        const auto site = sites<T>(hint, count);
        // The null pointer is cast because a plain nullptr beside peak would leave the list
        // without a common element type.
        for (const T* const data_hint : {static_cast<const T*>(nullptr), peak}) {
          for (DFSearchCallback* const callback :
               {static_cast<DFSearchCallback*>(nullptr), guess}) {
            std::vector<int32_t> cells(count);
            const int32_t status = FIND_FOR(T, ozr_df_kernel_, DFSearch1D)(
                task, 0, count, site.data(), hint, data_hint, cells.data(), callback, nullptr,
                &threader<3>);
            print(std::string("ozr_df_kernel_") + letter<T> + "DFSearch1D" + shape + " sites " +
                      std::to_string(hint) + (data_hint != nullptr ? " peak" : "") +
                      (callback != nullptr ? " callback" : ""),
                  status, cells);
          }
        }
      }
      // The breakpoints run from 0 to 1, so nx - 1 is one over the mean cell width: with nx = 17,
      // the site 0.5 gives 0.5 * 16 = 8. The hybrid method takes its parameter and bins from the
      // task, which must therefore still exist here.
      const struct {
        const char* name;
        T parameter;
        int64_t partition, sites;
      } methods[] = {
          {"Uniform", static_cast<T>(nx - 1), DF_UNIFORM, 0},
          {"QuasiUniform", static_cast<T>(nx - 1), DF_QUASI_UNIFORM, 0},
          {"Sorted", 0, DF_GENERAL, DF_SORTED_SITES},
          {"Peak", 1, DF_GENERAL, 0},
          {"Hybrid", static_cast<T>(sizeof(T) == 8 ? task->inv_bin_width.d : task->inv_bin_width.s),
           DF_GENERAL, 0},
          {"UserDef", 0, DF_GENERAL, 0},
          {"UniUserDef", static_cast<T>(nx - 1), DF_UNIFORM, 0}};
      for (const auto& method : methods) {
        // A method runs only with the partition it is listed for: two for uniform, one for
        // quasi-uniform, four for general breakpoints.
        if (method.partition != partition) continue;
        for (const char* const cells : {"", "32", "64", "64Pack"}) {
          const std::string name =
              std::string("ozr_df_kernel_") + letter<T> + "DF" + method.name + "Search1D" + cells;
          const auto site = sites<T>(method.sites, 1000);
          // Starts as zeros with 64 bits for each cell, so whatever a variant does not write
          // hashes alike in every run.
          std::vector<int64_t> cell(1000);
          std::vector<uint32_t> settled(1000);
          int64_t state = 0;
          const auto function =
              find<std::conditional_t<sizeof(T) == 8, decltype(ozr_df_kernel_dDFPeakSearch1D),
                                      decltype(ozr_df_kernel_sDFPeakSearch1D)>>(name);
          const int32_t status =
              function(nx, x.data(), 1000, site.data(), &state, method.parameter, nullptr,
                       task->bins, cell.data(), 0, guess, nullptr, settled.data());
          // The settled marks are passed in but not hashed.
          print(name + shape, status, state, cell);
        }
      }
      FIND(ozr_df_kernel_DeleteTask)(&task);
    }
  }
}

// ---- Values and integrals ----

template <class T>
void evaluate(const std::string& name, DFTask1D* task, const std::vector<T>& x,
              const ThreaderTable& threads) {
  for (const int64_t hint : {0, int{DF_SORTED_SITES}, int{DF_UNIFORM_SITES}}) {
    const std::string line = name + " sites " + std::to_string(hint);
    for (const std::vector<int32_t>& orders :
         {std::vector<int32_t>{1}, {1, 1, 1}, {0, 1}, {0, 0, 1, 1}}) {
      uint64_t hash = 0;
      for (const int64_t layout : {DF_BY_FUNCTION, DF_INTERLEAVED}) {
        for (const int64_t count : {2, 7, 1500}) {
          // For a look-up task the sites are replaced by breakpoints spread evenly over the index.
          // With 5 breakpoints and 7 sites the indices are 0, 0, 1, 2, 2, 3, 4, which keeps them
          // in ascending order for the sorted hint.
          std::vector<T> site = sites<T>(hint, count);
          // Looked up are breakpoints only.
          if (task->s_type == DF_LOOK_UP)
            for (size_t i = 0; i < site.size(); ++i) site[i] = x[i * x.size() / site.size()];
          // Leaves room for each entry of orders, also for those that are 0; 7 sites, 3 functions
          // and 4 entries make 84 numbers. Places that are not written stay zero.
          std::vector<T> r(count * task->ny * orders.size());
          std::vector<int32_t> cells(count);
          add(hash, FIND_FOR(T, ozr_df_kernel_, DFInterpolate1D)(
                        task, DF_WANT_CELLS, 0, count, site.data(), hint,
                        static_cast<int64_t>(orders.size()), orders.data(), nullptr, r.data(),
                        layout, cells.data(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                        nullptr, nullptr, &threads));
          add(hash, r), add(hash, cells);
        }
      }
      std::string wanted;
      for (const int32_t order : orders) wanted += order != 0 ? '1' : '0';
      print("ozr_df_kernel_" + (letter<T> + ("DFInterpolate1D " + line)) + " orders " + wanted,
            hash);
    }
    uint64_t hash = 0;
    for (const int64_t layout : {DF_BY_FUNCTION, DF_INTERLEAVED}) {
      for (const int64_t count : {2, 7, 600}) {
        auto from = sites<T>(hint, count), to = from;
        // Reversing gives intervals of many lengths, some running backwards. With the other hints
        // the limits must keep their order, so there each interval is just 0.01 long.
        if (hint == 0) std::reverse(to.begin(), to.end());
        for (T& limit : to) limit += T(0.01);
        std::vector<T> r(count * task->ny);
        add(hash, FIND_FOR(T, ozr_df_kernel_, DFIntegrate1D)(
                      task, 0, count, from.data(), hint, to.data(), hint, nullptr, nullptr,
                      r.data(), layout, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                      nullptr, nullptr, &threads));
        add(hash, r);
      }
    }
    print("ozr_df_kernel_" + (letter<T> + ("DFIntegrate1D " + line)), hash);
  }
}

/// Splines of given coefficients, so that no line tells of a change in the construction.
template <class T>
void values_and_integrals() {
  // Pairs of order and type. The kinds with order 0 are not given as polynomials.
  const int64_t kinds[][2] = {{2, 0},
                              {3, 0},
                              {3, 1},
                              {4, 0},
                              {6, 0},
                              {0, DF_LOOK_UP},
                              {0, DF_STEPS_FROM_RIGHT},
                              {0, DF_STEPS_FROM_LEFT}};
  for (const auto& [order, type] : kinds) {
    for (const int64_t partition : partitions) {
      for (const auto& [nx, ny] : {std::pair<int64_t, int64_t>{5, 1}, {5, 20}, {1000, 3}}) {
        const auto x = breakpoints<T>(partition, nx), y = numbers<T>(nx * ny, -1, 1);
        // An order of 0 still gets an array for one coefficient, so that the pointer passed on is
        // not that of an empty vector.
        auto c = numbers<T>((nx + 1) * ny * std::max<int64_t>(order, 1), -1, 1);
        DFTask1D* task = nullptr;
        FIND_FOR(T, ozr_df_kernel_, NewTask1D)(&task, nx, x.data(), partition, ny, y.data(), 0, 0);
        FIND_FOR(T, ozr_df_kernel_, EditPPSpline1D)
        (task, order, type, 0, nullptr, 0, nullptr, c.data(), 0);
        char name[120];
        std::snprintf(name, sizeof name, "order %ld type %ld x %ld of %ld functions %ld", order,
                      type, partition, nx, ny);
        // Only the shape with 1000 breakpoints and 3 functions runs with three threads.
        evaluate<T>(name, task, x, ny == 3 ? threader<3> : threader<1>);
        FIND(ozr_df_kernel_DeleteTask)(&task);
      }
    }
  }
}

template <class T>
void all_services() {
  all_splines<T>();
  search<T>();
  values_and_integrals<T>();
}

}  // namespace

// The input numbers are seeded by their count alone, so no section depends on what ran before it,
// but changing a count changes all values drawn for it.
void data_fitting() {
  all_services<double>();
  all_services<float>();
}

}  // namespace digest
