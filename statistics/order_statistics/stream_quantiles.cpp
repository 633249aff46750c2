// Quantiles of observations that come block by block.
//
// The stream is cut into sub-streams of doubling length, about 2/eps, 4/eps, 8/eps, ... for the
// accuracy eps. Each has a summary for every variable that takes part. The task keeps them all;
// estimates merge them.
#include <algorithm>
#include <bit>
#include <cmath>

#include "frame/scratch.h"
#include "frame/threader.h"
#include "statistics/order_statistics/merge_order.h"
#include "statistics/order_statistics/quantile.h"
#include "statistics/order_statistics/quantile_summary.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// A stretch of the stream, with one summary after another for the active variables.
struct SubStream {
  int64_t length, seen;
  SummaryShape shape;
  char* summaries;
};

/// What a task keeps from call to call. Counts and precision stay those of the first call, the
/// accuracy that of the first observations.
struct StreamState {
  int64_t variables, active;
  int64_t element_size;
  double accuracy;
  int64_t sub_stream_count;
  SubStream sub_streams[60];  // enough for all observations that can be counted
  int64_t* places;            // of each variable among the active ones, or -1
};

/// Takes memory for the next sub-stream; false when there is none.
template <class T>
static bool open_sub_stream(StreamState& state) {
  const int64_t k = state.sub_stream_count;
  const T accuracy = static_cast<T>(state.accuracy), r = 1 / accuracy;
  const T from = static_cast<T>((int64_t{1} << (k + 1)) - 1) * r;
  const T to = static_cast<T>((int64_t{1} << (k + 2)) - 1) * r;
  if (!(to < T{0x1p62})) return false;
  const int64_t length = static_cast<int64_t>(to) - static_cast<int64_t>(from);

  // log2(accuracy length) blocks of 1 / accuracy. Coarse accuracies would make blocks of which
  // nothing is kept, and too few levels for them.
  constexpr double log2_e = 1.4426950408889634;
  const T t = static_cast<T>(std::log(double{accuracy} * static_cast<double>(length)) * log2_e);
  const int64_t block = std::max<int64_t>(2, static_cast<int64_t>(r * t));
  const int carries = std::bit_width(static_cast<uint64_t>(length / block));
  const SummaryShape shape{block, std::max<int64_t>(static_cast<int64_t>(t + 2), carries)};

  constexpr int64_t most_in_memory = int64_t{1} << 40;
  int64_t bytes = 0;
  if (block > most_in_memory ||
      __builtin_mul_overflow(Summary<T>::bytes(shape), state.active, &bytes))
    return false;
  const auto summaries = allocate<char>(bytes);
  if (summaries == nullptr) return false;
  state.sub_streams[state.sub_stream_count++] = {length, 0, shape, summaries};
  return true;
}

/// Takes memory for n more observations; false when there is none.
template <class T>
static bool make_room(StreamState& state, int64_t n) {
  int64_t room = 0;
  for (int64_t k = 0; k < state.sub_stream_count; ++k)
    room += state.sub_streams[k].length - state.sub_streams[k].seen;
  for (; room < n; room += state.sub_streams[state.sub_stream_count - 1].length)
    if (!open_sub_stream<T>(state)) return false;
  return true;
}

template <class T>
static Summary<T> summary_of(const SubStream& sub_stream, int64_t place) {
  return {sub_stream.shape, sub_stream.summaries + place * Summary<T>::bytes(sub_stream.shape)};
}

template <class T>
static void add_observations(StreamState& state, const Observations<T>& data, int64_t n,
                             const ThreaderTable& threader) {
  int64_t first = 0;
  for (SubStream* sub_stream = state.sub_streams; first < n; ++sub_stream) {
    const int64_t count = std::min(sub_stream->length - sub_stream->seen, n - first);
    if (count == 0) continue;
    each_item(threader, data.variables, 0, [&](int64_t v, int64_t) {
      if (state.places[v] >= 0)
        summary_of<T>(*sub_stream, state.places[v])
            .add(sub_stream->seen, data.at(v, first), data.observation_stride, count);
    });
    sub_stream->seen += count, first += count;
  }
}

/// Places that are counted from 0, each with the middle of its entry's ranks.
template <class Middle>
struct CountedPlaces {
  int64_t count;
  Middle middle;

  int64_t end() const { return count; }
  bool is_begin(int64_t place) const { return place == 0; }
  bool is_end(int64_t place) const { return place == count; }
  int64_t previous(int64_t place) const { return place - 1; }

  template <class Test>
  int64_t first_without(int64_t last, Test holds) const {
    int64_t first = 0;
    while (first < last) {
      const int64_t at = first + (last - first) / 2;
      if (holds(middle(at)))
        first = at + 1;
      else
        last = at;
    }
    return first;
  }
};

/// The place of the entry whose ranks lie closest about the one that is wanted, of equals the
/// first. Their middles ascend. Distances count in whole ranks.
template <class T, class Places>
static auto closest(const Places& places, T rank) {
  const auto distance = [=](T middle) { return static_cast<int64_t>(std::fabs(middle - rank)); };
  const auto above = places.first_without(places.end(), [=](T middle) { return middle < rank; });
  if (places.is_begin(above)) return above;
  int64_t least = distance(places.middle(places.previous(above)));
  if (!places.is_end(above)) least = std::min(least, distance(places.middle(above)));
  return places.first_without(above, [=](T middle) { return distance(middle) > least; });
}

/// How many entries the lists of one variable have together when n more observations are there.
static int64_t count_entries(const StreamState& state, int64_t n) {
  int64_t entries = 0;
  for (int64_t k = 0; k < state.sub_stream_count; ++k) {
    const SubStream& sub_stream = state.sub_streams[k];
    const int64_t added = std::min(sub_stream.length - sub_stream.seen, n);
    const int64_t seen = sub_stream.seen + added, block = sub_stream.shape.block;
    const int lists = std::popcount(static_cast<uint64_t>(seen / block));
    entries += seen % block + lists * sub_stream.shape.kept();
    n -= added;
  }
  return entries;
}

/// What a call is asked for, beside its observations.
template <class T>
struct StreamRequest {
  const T* orders;
  int64_t order_count;
  T* quantiles;
  T accuracy;
};

/// Memory for estimates.
template <class T>
struct EstimateRoom {
  NearScratch<RankedValue<T>, 256> list_memory;
  NearScratch<int64_t, 32> place_memory;
  RankedValue<T>* lists;  // room for all entries, twice
  int64_t entries;
  int64_t* places;  // two for each order

  bool take(int64_t entry_count, int64_t orders) {
    entries = entry_count;
    lists = list_memory.take(2 * entries), places = place_memory.take(2 * orders);
    return lists != nullptr && places != nullptr;
  }
};

/// The estimates while all n numbers wait: without sorting them.
template <class T>
static void estimate_waiting(const Summary<T>& summary, int64_t n, const StreamRequest<T>& request,
                             const EstimateRoom<T>& room, T* quantiles) {
  // Of a full block, every second number counts.
  const bool full = n == summary.shape.block;
  const int64_t step = full ? 2 : 1, entries = full ? summary.shape.kept() : n;
  int64_t* const places = room.places;
  const CountedPlaces all{entries, [=](int64_t k) { return static_cast<T>(step * k + 1); }};
  for (int64_t i = 0; i < request.order_count; ++i)
    places[i] = step * closest(all, request.orders[i] * static_cast<T>(n));
  numbers_of_places(request.order_count, places, n, summary.waiting,
                    reinterpret_cast<T*>(room.lists), quantiles);
}

template <class T>
static void estimate_from_lists(const StreamState& state, int64_t place, int64_t n,
                                const StreamRequest<T>& request, const EstimateRoom<T>& room,
                                T* quantiles) {
  MergeOrder<T> order;
  RankedList<T> all{room.lists, 0};
  RankedValue<T>* spare = all.entries + room.entries;
  const auto merge_lists = [&] {
    for (int l = 0; l < order.list_count; ++l) {
      RankedValue<T>* const merged = spare;
      spare = all.entries, all = merge(order.lists[l], all, merged);
    }
    order.list_count = 0;
  };
  for (int64_t k = 0; k < state.sub_stream_count; ++k)
    summary_of<T>(state.sub_streams[k], place)
        .each_list(state.sub_streams[k].seen, [&](RankedList<T> list) {
          if (order.list_count == order.most_lists) merge_lists();
          order.lists[order.list_count++] = list;
        });

  const auto rank = [&](int64_t i) { return request.orders[i] * static_cast<T>(n); };
  // To find a place takes about as long as to merge a hundred entries.
  const bool are_few = request.order_count < room.entries / 100;
  if (all.count == 0 && are_few && order.is_by_value()) {
    for (int64_t i = 0; i < request.order_count; ++i)
      quantiles[i] = order.entry(closest(order, rank(i))).value;
    return;
  }
  merge_lists();
  const CountedPlaces places{
      all.count,
      [=](int64_t k) { return static_cast<T>(all.entries[k].low + all.entries[k].high) * T{0.5}; }};
  for (int64_t i = 0; i < request.order_count; ++i)
    quantiles[i] = all.entries[closest(places, rank(i))].value;
}

template <class T>
static void estimate(const StreamState& state, const StreamRequest<T>& request,
                     const EstimateRoom<T>& room) {
  int64_t n = 0;
  for (int64_t k = 0; k < state.sub_stream_count; ++k) n += state.sub_streams[k].seen;
  if (n == 0) return;
  for (int64_t place = 0; place < state.active; ++place) {
    T* const quantiles = request.quantiles + place * request.order_count;
    if (n <= state.sub_streams[0].shape.block) {
      estimate_waiting(summary_of<T>(state.sub_streams[0], place), n, request, room, quantiles);
      continue;
    }
    estimate_from_lists(state, place, n, request, room, quantiles);
  }
}

static void free_state(rsgSSTask* task) {
  if (task == nullptr || task->stream_state == nullptr) return;
  const auto state = static_cast<StreamState*>(task->stream_state);
  for (int64_t k = 0; k < state->sub_stream_count; ++k) release(state->sub_streams[k].summaries);
  release(state);
  task->stream_state = nullptr;
}

template <class T>
static int32_t begin_stream(rsgSSTask& task, int64_t p) {
  constexpr int64_t own_size = sizeof(StreamState) / sizeof(int64_t), impossible = int64_t{1} << 61;
  const auto memory = allocate<int64_t>(own_size + std::min(p, impossible));
  if (memory == nullptr) return RSG_SS_NO_MEMORY;
  const auto state = reinterpret_cast<StreamState*>(memory);
  // The sub-streams are written when they are opened: to clear them all takes long.
  state->variables = p, state->active = 0, state->sub_stream_count = 0;
  state->element_size = sizeof(T);
  state->places = memory + own_size;
  task.stream_state = state;
  for (int64_t v = 0; v < p; ++v) state->places[v] = is_included(task, v) ? state->active++ : -1;
  // A caller who has freed the state and streams again has a callback already.
  if (task.cleanup_count == 0) task.cleanup = __rsgSQuantilesFreeBuffers, task.cleanup_count = 1;
  return RSG_SS_OK;
}

/// A later call may leave more variables out, but switch none on that was left out.
template <class T>
static int32_t check_state(const rsgSSTask& task, int64_t p) {
  const StreamState& state = *static_cast<StreamState*>(task.stream_state);
  if (state.element_size != sizeof(T)) return RSG_SS_BAD_STREAM_ACCURACY;
  if (state.variables != p) return RSG_SS_NO_VARIABLES;
  if (task.include == nullptr) return RSG_SS_OK;
  for (int64_t v = 0; v < p; ++v)
    if (state.places[v] < 0 && is_included(task, v)) return RSG_SS_NO_INCLUDE;
  return state.active > 0 ? RSG_SS_OK : RSG_SS_NO_INCLUDE;
}

template <class T>
static int32_t read_request(const rsgSSTask& task, rsgSSMethod method, StreamRequest<T>& request) {
  if (task.stream_quantiles == nullptr) return RSG_SS_NO_STREAM_QUANTILES;
  if (task.stream_orders == nullptr) return RSG_SS_NO_STREAM_ORDERS;
  if (task.stream_order_count == nullptr) return RSG_SS_NO_STREAM_ORDER_COUNT;
  request = {static_cast<const T*>(task.stream_orders), integer_at(task, task.stream_order_count),
             static_cast<T*>(task.stream_quantiles), 0};
  if (request.order_count < 0) return RSG_SS_NO_STREAM_ORDER_COUNT;
  if (task.stream_parameter_count == nullptr) return RSG_SS_NO_STREAM_ACCURACY_COUNT;
  if (integer_at(task, task.stream_parameter_count) != 1) return RSG_SS_NO_STREAM_PARAMETER_COUNT;
  if (!are_orders(request.orders, request.order_count)) return RSG_SS_NO_STREAM_ORDER_COUNT;
  if (task.stream_parameters == nullptr) return RSG_SS_NO_STREAM_PARAMETERS;
  if ((method & (RSG_SS_STREAM | RSG_SS_STREAM_ONLY)) == 0) return RSG_SS_BAD_METHOD;
  request.accuracy = *static_cast<const T*>(task.stream_parameters);
  return request.accuracy > 0 && request.accuracy <= 1 ? RSG_SS_OK : RSG_SS_BAD_STREAM_ACCURACY;
}

template <class T>
static int32_t stream_quantiles(rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod method,
                                const ThreaderTable* threader) {
  Observations<T> data{};
  int64_t p = 0, n = 0;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status != RSG_SS_OK) return status;
  if (task.observations == nullptr || integer_at(task, task.observations) < 0)
    return RSG_SS_NO_OBSERVATIONS;
  if (integer_at(task, task.observations) > 0) status = read_observations(task, data, n);
  StreamRequest<T> request;
  if (status == RSG_SS_OK) status = read_request(task, method, request);
  if (status != RSG_SS_OK) return status;

  const bool begins = task.stream_state == nullptr;
  status = begins ? begin_stream<T>(task, p) : check_state<T>(task, p);
  if (status != RSG_SS_OK) return status;
  StreamState& state = *static_cast<StreamState*>(task.stream_state);
  if (state.active == 0) return RSG_SS_OK;
  // Nothing rests on the accuracy before there are observations.
  if (state.sub_stream_count == 0) state.accuracy = request.accuracy;

  // All memory is taken before the first observation is added: what fails changes nothing. A first
  // call must not leave its accuracy behind, for which there may never be enough.
  EstimateRoom<T> room;
  const bool wants_estimates = (method & RSG_SS_STREAM) != 0;
  if (!make_room<T>(state, n) ||
      (wants_estimates && !room.take(count_entries(state, n), request.order_count))) {
    if (begins) free_state(&task);
    return RSG_SS_NO_MEMORY;
  }

  add_observations(state, data, n, *threader);
  if (wants_estimates) estimate(state, request, room);
  return RSG_SS_OK;
}

}  // namespace ozr

void __rsgSQuantilesFreeBuffers(rsgSSTask* task) { ozr::free_state(task); }
OZR_DEFINE_ESTIMATE(StreamQuantiles, stream_quantiles)
