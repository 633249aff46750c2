#include "platform/platform.h"

#include <pthread.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>

namespace ozr::platform {

/// Blocks stand in a ring that begins and ends at the heap.
struct Heap {
  struct alignas(16) Block {
    Block* previous;
    Block* next;
  };
  std::mutex mutex;
  Block ring{&ring, &ring};
};

namespace {

bool allocate_slot(ThreadSlot& slot, void (*on_thread_end)(void*)) {
  pthread_key_t key;
  if (pthread_key_create(&key, on_thread_end) != 0) return false;
  slot = key;
  return true;
}

void free_slot(ThreadSlot slot) { pthread_key_delete(slot); }
void* slot_value(ThreadSlot slot) { return pthread_getspecific(slot); }
bool set_slot_value(ThreadSlot slot, void* value) { return pthread_setspecific(slot, value) == 0; }

Heap* create_heap() { return new (std::nothrow) Heap; }

void* allocate(Heap* heap, size_t size) {
  auto* block = static_cast<Heap::Block*>(std::malloc(sizeof(Heap::Block) + size));
  if (block == nullptr) return nullptr;
  const std::lock_guard guard(heap->mutex);
  block->previous = &heap->ring;
  block->next = heap->ring.next;
  block->previous->next = block->next->previous = block;
  return block + 1;
}

void free_block(Heap* heap, void* memory) {
  auto* block = static_cast<Heap::Block*>(memory) - 1;
  {
    const std::lock_guard guard(heap->mutex);
    block->previous->next = block->next;
    block->next->previous = block->previous;
  }
  std::free(block);
}

void destroy_heap(Heap* heap) {
  for (Heap::Block* block = heap->ring.next; block != &heap->ring;) {
    Heap::Block* next = block->next;
    std::free(block);
    block = next;
  }
  delete heap;
}

bool environment_variable(const char* name, char* value, size_t size) {
  const char* text = std::getenv(name);
  if (text == nullptr || *text == 0 || std::strlen(text) >= size) return false;
  std::strcpy(value, text);
  return true;
}

}  // namespace

constinit Services services = {
    .allocate_slot = allocate_slot,
    .free_slot = free_slot,
    .slot_value = slot_value,
    .set_slot_value = set_slot_value,
    .create_heap = create_heap,
    .allocate = allocate,
    .free = free_block,
    .destroy_heap = destroy_heap,
    .environment_variable = environment_variable,
    .end_process = [](int code) { _exit(code); },
};

}  // namespace ozr::platform
