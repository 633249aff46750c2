// The vector-math state of one thread: a block of the library's private heap, kept in a thread
// slot.
#pragma once

#include "ozr_vector_math.h"

namespace ozr {

/// The bits of a mode word that tell what happens on errors.
constexpr uint32_t error_field = 0xFF00;

/// All fields are zero when a block is made.
struct efnThreadState {
  uint32_t mode;   // 0 until it is first read
  int32_t status;  // of the last report
  efnErrorCallBack* callback;
  const void* input_base;  // reports count element indices from here when it is not null
};

/// The state, once it is made. Saves the way through the slot.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local efnThreadState* cached_state;

/// The calling thread's state, made on first use. Without memory for it the process ends.
efnThreadState& find_or_make_state();
inline efnThreadState& efn_GetThreadState() {
  return cached_state != nullptr ? *cached_state : find_or_make_state();
}

/// Whether the thread's mode word asks for flushing. No default does, so a thread that has no state
/// yet needs none for this.
inline bool flushing_is_on() {
  return cached_state != nullptr && (cached_state->mode & EFN_FLUSH_MASK) == EFN_FLUSH_ON;
}

/// The keywords of the environment variable of mode defaults, put together; -1 when it is absent,
/// empty or wrong anywhere.
int64_t mode_from_environment();

/// What the mode word is before it is set.
uint32_t first_mode();
inline uint32_t& initialised_mode(efnThreadState& state) {
  if (state.mode == 0) state.mode = first_mode();
  return state.mode;
}

enum class EntryReason : uint32_t { process_detach, process_attach, thread_attach, thread_detach };

/// The library's entry: makes and gives back what the states live in. The loader calls it for
/// process_attach and process_detach, which does nothing when the process ends; the end of a thread
/// gives its state back by itself. False when an attach fails for lack of memory.
bool library_entry(EntryReason reason, bool process_ends);

}  // namespace ozr
