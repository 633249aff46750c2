// A forked process has only the thread that forked: a lock that another one held would stay closed.
#pragma once

#include <pthread.h>

#include <memory>

namespace ozr::platform {

/// Instantiated for a lock, this waits for it before every fork, and gives the new process a fresh
/// one.
template <auto& lock>
inline const bool free_after_fork = pthread_atfork([] { lock.lock(); }, [] { lock.unlock(); },
                                                   [] { std::construct_at(&lock); }) == 0;

}  // namespace ozr::platform
