// Abstract streams: numbers of the caller's making. The caller's buffer is a ring; when everything
// in it has been delivered, the callback fills it again.
#include <algorithm>
#include <mutex>
#include <type_traits>

#include "frame/bindings.h"
#include "platform/fork.h"
#include "random/streams/generators/generator.h"
#include "random/streams/loaded_states.h"
#include "random/streams/registry.h"

namespace ozr {
namespace {

template <class Number>
using Callback = int32_t(rsgStreamState* stream, int32_t* n, Number* buffer, int32_t* nmin,
                         int32_t* nmax, int32_t* idx);

template <class Number>
struct AbstractState {
  rsgStreamState stream;
  int32_t bufferSize;
  int32_t readIndex;  // the first unread number
  int32_t freeCount;  // the others are unread
  Number lower, upper;
  Number* buffer;
  Callback<Number>* callback;
};
template <>
struct AbstractState<uint32_t> {
  rsgStreamState stream;
  int32_t bufferSize, readIndex, freeCount;
  uint32_t* buffer;
  Callback<uint32_t>* callback;
};
static_assert(sizeof(AbstractState<uint32_t>) == 48 && sizeof(AbstractState<double>) == 64 &&
              sizeof(AbstractState<float>) == 56);

// ---- The addresses in saved streams ----

/// What the constructor of a stream was given.
struct Given {
  int32_t generator, size;
  const void *buffer, *callback;
  bool operator==(const Given&) const = default;
};
struct SavedWith {
  Given given;
  const SavedWith* next;
};

/// What the streams that this process saved were given. The addresses in a loaded one are believed
/// to be of this process only when they stand here.
struct {
  const SavedWith* first;
  std::mutex mutex;
} saved;

/// Every state begins with the buffer's size and ends with the two addresses.
Given given_to(const rsgStreamState* stream) {
  Given given = {stream->brngId, 0, nullptr, nullptr};
  // The end comes from the generator's registered size, so one function serves all three kinds of
  // numbers. In a state of 64 bytes the addresses lie at 48 and 56.
  const char* const end = reinterpret_cast<const char*>(stream) + generator_of(stream).stateSize;
  std::memcpy(&given.size, stream + 1, sizeof given.size);
  std::memcpy(&given.buffer, end - 16, 8);
  std::memcpy(&given.callback, end - 8, 8);
  return given;
}

// All four values must match: the same buffer with another size or callback counts as unknown.
bool was_saved(const Given& given) {
  const std::lock_guard lock(saved.mutex);
  const SavedWith* entry = saved.first;
  while (entry != nullptr && entry->given != given) entry = entry->next;
  return entry != nullptr;
}

// ---- Making and drawing ----

/// The parameters are the addresses of the constructor's arguments.
template <class Number>
int32_t start(int32_t method, rsgStreamState* stream, const uint32_t* params) {
  if (method != RSG_INIT_SEED) return refuse_to_move(method);
  auto& state = *reinterpret_cast<AbstractState<Number>*>(stream);
  // There are two kinds of entries: n and the bounds are reached through a pointer to the value,
  // while the buffer and the callback are the entries themselves.
  const void* const* next = reinterpret_cast<const void* const*>(params);
  state.bufferSize = *static_cast<const int32_t*>(*next++);
  state.readIndex = 0;
  // With all places free nothing is unread, so the first draw begins with a call of the callback.
  state.freeCount = state.bufferSize;
  state.buffer = static_cast<Number*>(const_cast<void*>(*next++));
  if constexpr (std::is_floating_point_v<Number>) {
    state.lower = *static_cast<const Number*>(*next++);
    state.upper = *static_cast<const Number*>(*next++);
  }
  state.callback = reinterpret_cast<Callback<Number>*>(const_cast<void*>(*next));
  return 0;
}

template <class Number, class... Bounds>
int32_t create(rsgStreamState** stream, int32_t id, const int32_t& n, Number* buffer,
               Callback<Number>* callback, const Bounds&... bounds) {
  if (n == 0 || buffer == nullptr || callback == nullptr) return RSG_BAD_ARGUMENT;
  const int32_t status = allocate_stream(stream, id);
  if (status < 0) return status;
  // The entries for n and the bounds point to the constructor's arguments, so they hold during
  // this call alone, and start() copies the values. It must read the entries in the order in which
  // they stand here.
  const void* const params[] = {&n, buffer, static_cast<const void*>(&bounds)...,
                                reinterpret_cast<const void*>(callback)};
  // The length counts words of 32 bits, two for each address: 6 for integers, 10 for reals with
  // their two bounds.
  return generator_of(*stream).initEntry(RSG_INIT_SEED, *stream,
                                         2 * static_cast<int32_t>(std::size(params)),
                                         reinterpret_cast<const uint32_t*>(params));
}

/// r[i] = transform(u) for the next n numbers u. Numbers delivered before a failure stay in r, but
/// count as unread.
template <class Number, class Transform>
int32_t draw(rsgStreamState* stream, int32_t n, Number* r, Transform transform) {
  auto& state = *reinterpret_cast<AbstractState<Number>*>(stream);
  // check_abstract() leaves a null buffer in loaded streams whose addresses it doesn't recognise.
  if (state.buffer == nullptr) return RSG_NULL_POINTER;
  if (n <= 0) return 0;
  const int32_t size = state.bufferSize;
  if (size < 1) return RSG_BAD_CALLBACK_COUNT;
  // The position is kept in local variables and written back at the end, so that an error return
  // leaves readIndex and freeCount as they were.
  int32_t index = state.readIndex, unread = size - state.freeCount;
  for (;;) {
    while (n > 0 && unread > 0) {
      // A run stops at the ring's end. With size 10, index 8, 5 unread and n = 4, the first run
      // takes 2 and wraps index to 0; the second takes 2 more and leaves index 2 with 1 unread.
      const int32_t count = std::min({n, unread, size - index});
      r = std::transform(state.buffer + index, state.buffer + index + count, r, transform);
      index = (index + count) % size;
      unread -= count;
      n -= count;
    }
    if (n == 0) break;
    // Copies: whatever the callback does to them, these stay right.
    int32_t buffer_size = size, least = std::min(n, size), most = size, from = index;
    // The ring is empty here, so all of it may be filled, from index on. Fewer numbers than the
    // least are accepted, too: the loop delivers them and calls again.
    unread = state.callback(stream, &buffer_size, state.buffer, &least, &most, &from);
    if (unread < 0 || unread > size) return RSG_BAD_CALLBACK_COUNT;
    // Without this, a callback that has nothing to give would be called for ever.
    if (unread == 0) return RSG_NOTHING_FROM_CALLBACK;
  }
  state.readIndex = index;
  state.freeCount = size - unread;
  return 0;
}

template <class Real>
int32_t draw_between(rsgStreamState* stream, int32_t n, Real* r, Real a, Real b) {
  const auto& state = *reinterpret_cast<AbstractState<Real>*>(stream);
  // Takes lower to a and upper to b: from -1 and 1 to 0 and 10 the scale is 5, and u = 0 becomes
  // 5.
  const Real lower = state.lower, scale = (b - a) / (state.upper - lower);
  return draw(stream, n, r, [=](Real u) { return (u - lower) * scale + a; });
}

// After a fork the child has just the calling thread; a mutex that another thread held at that
// moment would have no one to unlock it.
const platform::FreeAfterFork<saved.mutex> mutex_after_fork;

}  // namespace

bool remember_abstract(const rsgStreamState* stream) {
  const Given given = given_to(stream);
  if (was_saved(given)) return true;
  auto* const entry = allocate<SavedWith>();
  if (entry == nullptr) return false;
  // Taken after was_saved() has returned, because that locks the same mutex, which isn't
  // recursive.
  const std::lock_guard lock(saved.mutex);
  *entry = {given, saved.first};
  saved.first = entry;
  return true;
}

template <class Number>
bool check_abstract(rsgStreamState* stream) {
  auto& state = *reinterpret_cast<AbstractState<Number>*>(stream);
  // A stream with unknown addresses still loads, but without them: draw() then answers
  // RSG_NULL_POINTER instead of following them.
  if (!was_saved(given_to(stream))) {
    state.buffer = nullptr;
    state.callback = nullptr;
    return true;
  }
  // Sizes below 1 may pass because draw() refuses them before it uses the index. With n = 10,
  // readIndex may be 0 to 9 and freeCount 0 to 10, where 10 means that everything has been read.
  const int32_t n = state.bufferSize;
  return n < 1 || (state.readIndex >= 0 && state.readIndex < n && state.freeCount >= 0 &&
                   state.freeCount <= n);
}
// The template's body stands in this source file, so the three kinds are instantiated here for
// callers in others.
template bool check_abstract<uint32_t>(rsgStreamState*);
template bool check_abstract<double>(rsgStreamState*);
template bool check_abstract<float>(rsgStreamState*);

}  // namespace ozr

int32_t __rsgiNewAbstractStream(rsgStreamState** stream, int32_t n, uint32_t* ibuf,
                                rsgiAbstractCallback* icallback) {
  return ozr::create(stream, ozr::abstract_integers, n, ibuf, icallback);
}
int32_t __rsgdNewAbstractStream(rsgStreamState** stream, int32_t n, double* dbuf, double a,
                                double b, rsgdAbstractCallback* dcallback) {
  // Equal bounds would make draw_between() divide by zero.
  return a >= b ? RSG_BAD_ARGUMENT
                : ozr::create(stream, ozr::abstract_doubles, n, dbuf, dcallback, a, b);
}
int32_t __rsgsNewAbstractStream(rsgStreamState** stream, int32_t n, float* sbuf, float a, float b,
                                rsgsAbstractCallback* scallback) {
  return a >= b ? RSG_BAD_ARGUMENT
                : ozr::create(stream, ozr::abstract_floats, n, sbuf, scallback, a, b);
}

// The length of params goes unused: start() knows from its number type how many addresses there
// are.
int32_t __rsgBRngiAbstractInitStream(int32_t method, rsgStreamState* stream, int32_t,
                                     const uint32_t* params) {
  return ozr::start<uint32_t>(method, stream, params);
}
int32_t __rsgBRngdAbstractInitStream(int32_t method, rsgStreamState* stream, int32_t,
                                     const uint32_t* params) {
  return ozr::start<double>(method, stream, params);
}
int32_t __rsgBRngsAbstractInitStream(int32_t method, rsgStreamState* stream, int32_t,
                                     const uint32_t* params) {
  return ozr::start<float>(method, stream, params);
}

int32_t __rsgiBRngiAbstract(rsgStreamState* stream, int32_t n, uint32_t* r) {
  return ozr::draw(stream, n, r, [](uint32_t word) { return word; });
}
int32_t __rsgdBRngdAbstract(rsgStreamState* stream, int32_t n, double* r, double a, double b) {
  return ozr::draw_between(stream, n, r, a, b);
}
int32_t __rsgsBRngsAbstract(rsgStreamState* stream, int32_t n, float* r, float a, float b) {
  return ozr::draw_between(stream, n, r, a, b);
}

// A stream delivers the kind of numbers that it holds.
static constexpr int32_t refused = RSG_WRONG_NUMBER_KIND;
// Neither the stream nor the output is touched.
int32_t __rsgsBRngiAbstract(rsgStreamState*, int32_t, float*, float, float) { return refused; }
int32_t __rsgdBRngiAbstract(rsgStreamState*, int32_t, double*, double, double) { return refused; }
int32_t __rsgiBRngdAbstract(rsgStreamState*, int32_t, uint32_t*) { return refused; }
int32_t __rsgsBRngdAbstract(rsgStreamState*, int32_t, float*, float, float) { return refused; }
int32_t __rsgiBRngsAbstract(rsgStreamState*, int32_t, uint32_t*) { return refused; }
int32_t __rsgdBRngsAbstract(rsgStreamState*, int32_t, double*, double, double) { return refused; }
