// A forked process has only the thread that forked: a lock that another one held would stay closed.
#pragma once

#include <pthread.h>

#include <memory>

namespace ozr::platform {

/// A static one of these waits for its lock before every fork, and gives the new process a fresh
/// lock.
template <auto& lock>
struct FreeAfterFork {
  FreeAfterFork() {
    pthread_atfork([] { lock.lock(); }, [] { lock.unlock(); }, [] { std::construct_at(&lock); });
  }
};

}  // namespace ozr::platform
