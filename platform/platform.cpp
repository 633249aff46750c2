#include "platform/platform.h"

#include <cpuid.h>
#include <dlfcn.h>
#include <link.h>
#include <pthread.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <string>

#include "platform/fork.h"

namespace ozr::platform {

/// Blocks stand in a ring that begins and ends at the heap.
struct Heap {
  struct alignas(16) Block {
    Block* previous;
    Block* next;
  };
  Block ring{&ring, &ring};
};

namespace {

std::mutex heap_mutex;  // of all heaps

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
  const std::lock_guard guard(heap_mutex);
  block->previous = &heap->ring;
  block->next = heap->ring.next;
  block->previous->next = block->next->previous = block;
  return block + 1;
}

void free_block(Heap*, void* memory) {
  auto* block = static_cast<Heap::Block*>(memory) - 1;
  {
    const std::lock_guard guard(heap_mutex);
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

// ---- Modules ----

std::string file_name(std::string name) {
  constexpr std::string_view suffix = ".dll";
  if (name.ends_with(suffix)) name.resize(name.size() - suffix.size());
  return "lib" + name + ".so";
}

Module* loaded_module(const char* name) {
  return static_cast<Module*>(dlopen(file_name(name).c_str(), RTLD_NOW | RTLD_NOLOAD));
}

Module* load_module(const char* folder, const char* name) {
  return static_cast<Module*>(dlopen((folder + file_name(name)).c_str(), RTLD_NOW | RTLD_LOCAL));
}

const link_map* map_of(Module* module) {
  link_map* map = nullptr;
  return dlinfo(module, RTLD_DI_LINKMAP, &map) == 0 ? map : nullptr;
}

void* entry(Module* module, const char* name) {
  void* address = dlsym(module, name);
  Dl_info info;
  const link_map* map = map_of(module);
  if (address == nullptr || map == nullptr || dladdr(address, &info) == 0) return nullptr;
  return reinterpret_cast<ElfW(Addr)>(info.dli_fbase) == map->l_addr ? address : nullptr;
}

bool module_path(Module* module, char* path, size_t size) {
  if (module == nullptr) {
    const ssize_t length = readlink("/proc/self/exe", path, size);
    if (length <= 0 || static_cast<size_t>(length) >= size) return false;
    path[length] = 0;
    return true;
  }
  const link_map* map = map_of(module);
  if (map == nullptr || *map->l_name == 0 || std::strlen(map->l_name) >= size) return false;
  std::strcpy(path, map->l_name);
  return true;
}

// ---- The processor ----

CpuidRegisters cpuid(uint32_t leaf) {
  CpuidRegisters r{};
  __get_cpuid_count(leaf, 0, &r.eax, &r.ebx, &r.ecx, &r.edx);
  return r;
}

uint64_t xgetbv() {
  uint32_t low, high;
  asm volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return static_cast<uint64_t>(high) << 32 | low;
}

}  // namespace

template const bool free_after_fork<heap_mutex>;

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
    .loaded_module = loaded_module,
    .load_module = load_module,
    .entry = entry,
    .module_path = module_path,
    .cpuid = cpuid,
    .xgetbv = xgetbv,
    .end_process = [](int code) { _exit(code); },
};

}  // namespace ozr::platform
