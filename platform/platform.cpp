#include "platform/platform.h"

#include <cpuid.h>
#include <dlfcn.h>
#include <langinfo.h>
#include <limits.h>
#include <link.h>
#include <pthread.h>
#include <semaphore.h>
#include <unistd.h>

#include <atomic>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <new>
#include <string_view>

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

// Paths stand on the stack, since memory may be refused when the process first looks for a module.
using Path = char[PATH_MAX];

/// The file of "ozr_core.dll" is libozr_core.so.
void write_path(Path& path, const char* folder, const char* name) {
  const auto length = static_cast<int>(std::strcspn(name, "."));
  std::snprintf(path, sizeof path, "%slib%.*s.so", folder, length, name);
}

/// Modules are known by their files, be the file's name followed by a version. The name that a
/// module gives itself does not count: it may have none.
Module* loaded_module(const char* name) {
  struct Search {
    Path file, found;
  } search;
  write_path(search.file, "", name);
  const auto compare = [](dl_phdr_info* module, size_t, void* argument) {
    auto& [file, found] = *static_cast<Search*>(argument);
    const std::string_view path = module->dlpi_name;
    const std::string_view name = path.substr(path.rfind('/') + 1);
    if (!name.starts_with(file) || (name != file && name[std::strlen(file)] != '.')) return 0;
    std::snprintf(found, sizeof found, "%s", module->dlpi_name);
    return 1;
  };
  if (dl_iterate_phdr(compare, &search) == 0) return nullptr;
  return static_cast<Module*>(dlopen(search.found, RTLD_NOW | RTLD_NOLOAD));
}

/// The part of an absolute path up to its last slash.
const char* folder_of(char* path) {
  path[std::string_view(path).rfind('/') + 1] = 0;
  return path;
}

/// Asked for first when the library is loaded: what the loader tells may be relative to a working
/// directory that the program leaves later.
[[gnu::constructor]] const char* library_folder() {
  static char path[PATH_MAX];
  static const char* const folder = [] {
    Dl_info info;
    const bool known = dladdr(reinterpret_cast<void*>(library_folder), &info) != 0 &&
                       realpath(info.dli_fname, path) != nullptr;
    return known ? folder_of(path) : "";
  }();
  return folder;
}

/// A core library that the program has loaded wants companions of its own package. They lie where
/// the loader found it, which may not be what its name says: the program may work in another
/// directory by now. What is missing there and beside the program still lies beside this library.
Module* load_module(const char* name) {
  Path path, beside_core, beside_program;
  const char *first = library_folder(), *second = "";
  Module* const core = loaded_module("ozr_core.dll");
  if (core != nullptr && dlinfo(core, RTLD_DI_ORIGIN, beside_core) == 0)
    first = std::strcat(beside_core, "/");
  if (realpath("/proc/self/exe", beside_program) != nullptr) second = folder_of(beside_program);
  for (const char* folder : {first, second, library_folder(), ""}) {
    write_path(path, folder, name);
    if (void* const module = dlopen(path, RTLD_NOW | RTLD_LOCAL))
      return static_cast<Module*>(module);
  }
  return nullptr;
}

void* entry(Module* module, const char* name) { return dlsym(module, name); }

// ---- Languages ----

int32_t locale_number() {
  struct Locale {
    std::string_view name;
    int32_t number;
  };
  constexpr Locale locales[] = {
      {"C", 1033},     {"POSIX", 1033}, {"en_US", 1033}, {"en_GB", 2057}, {"cs_CZ", 1029},
      {"da_DK", 1030}, {"de_AT", 3079}, {"de_CH", 2055}, {"de_DE", 1031}, {"es_ES", 3082},
      {"es_MX", 2058}, {"fi_FI", 1035}, {"fr_CA", 3084}, {"fr_FR", 1036}, {"it_IT", 1040},
      {"ja_JP", 1041}, {"ko_KR", 1042}, {"nl_NL", 1043}, {"pl_PL", 1045}, {"pt_BR", 1046},
      {"pt_PT", 2070}, {"ru_RU", 1049}, {"sv_SE", 1053}, {"tr_TR", 1055}, {"uk_UA", 1058},
      {"zh_CN", 2052}, {"zh_TW", 1028},
  };
  std::string_view name = nl_langinfo(NL_LOCALE_NAME(LC_MESSAGES));
  name = name.substr(0, name.find_first_of(".@"));
  for (const Locale& locale : locales)
    if (locale.name == name) return locale.number;
  return 0;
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

// ---- The end of the process ----

extern "C" int __cxa_atexit(void (*)(void*), void*, void* module);

/// Raised by exit(), through a function of the C library: this library may be gone by then.
std::atomic<sem_t*> exiting = nullptr;

void watch_for_exit() {
  if (exiting != nullptr) return;
  auto* const semaphore = new (std::nothrow) sem_t;  // left behind, as its registration is
  if (semaphore == nullptr || sem_init(semaphore, 0, 0) != 0) return;
  exiting = semaphore;
  using Handler = void (*)(void*);
  // The last argument is the module whose unload would call it too: an address that is none. With
  // null the thread checker (TSan) takes this for atexit(), and loses the argument.
  __cxa_atexit(reinterpret_cast<Handler>(reinterpret_cast<void (*)()>(sem_post)), semaphore,
               semaphore);
}

bool is_exiting() {
  int raised = 0;
  return exiting != nullptr && sem_getvalue(exiting, &raised) == 0 && raised != 0;
}

const FreeAfterFork<heap_mutex> heap_mutex_after_fork;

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
    .loaded_module = loaded_module,
    .load_module = load_module,
    .entry = entry,
    .library_folder = library_folder,
    .locale_number = locale_number,
    .cpuid = cpuid,
    .xgetbv = xgetbv,
    .end_process = [](int code) { _exit(code); },
    .is_exiting = is_exiting,
    .watch_for_exit = watch_for_exit,
};

}  // namespace ozr::platform
