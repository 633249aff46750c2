/* A program with memory functions of its own, whose blocks stand back to back: what lies before one
 * is the end of another. Streams give back the blocks that they were given as the program made
 * them: free() ends the program where it gets anything else. A process without memory for the
 * library's first use ends with a message. */
#include <stdatomic.h>
#include <stdint.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#include "ozr_generators.h"

enum { unit = 64, units = 1 << 20 };
static _Alignas(4096) char memory[(size_t)units * unit];
static size_t length[units]; /* by a block's first unit; 0 where none begins */
static atomic_size_t next;

void* malloc(size_t size) {
  const size_t count = (size + unit - 1) / unit + (size == 0),
               first = atomic_fetch_add(&next, count);
  if (first + count > units) return NULL;
  length[first] = count;
  return memory + first * unit;
}
void free(void* block) {
  if (block == NULL) return;
  const size_t offset = (size_t)((char*)block - memory);
  if (offset >= sizeof memory || offset % unit != 0 || length[offset / unit] == 0) abort();
  length[offset / unit] = 0;
}
void* calloc(size_t count, size_t size) { return malloc(count * size); } /* never used before */
void* realloc(void* block, size_t size) {
  void* const moved = malloc(size);
  if (block == NULL || moved == NULL) return moved;
  const size_t old = length[((char*)block - memory) / unit] * unit;
  memcpy(moved, block, old < size ? old : size);
  free(block);
  return moved;
}

void* aligned_alloc(size_t alignment, size_t size) {
  const size_t first = atomic_load(&next) * unit % alignment;
  if (first != 0) atomic_fetch_add(&next, (alignment - first) / unit);
  return malloc(size);
}
size_t malloc_usable_size(void* block) {
  return block == NULL ? 0 : length[((char*)block - memory) / unit] * unit;
}

int main(void) {
  const uint32_t seed = 7;
  rsgStreamState* stream = NULL;
  int end;
  if (fork() == 0) {
    atomic_store(&next, units);
    _exit(__rsgNewStreamEx(&stream, RSG_MT19937, 1, &seed));
  }
  if (wait(&end) < 0 || !WIFEXITED(end) || WEXITSTATUS(end) != 1) return 4;
  if (__rsgNewStreamEx(&stream, RSG_MT19937, 1, &seed) != 0) return 1;
  uintptr_t* const before = malloc(unit);
  void* const given = malloc(unit);
  before[unit / sizeof *before - 1] = (uintptr_t)before;
  if (__rsgAddChunk(stream, 100, NULL, given, 8) != 0) return 2;
  if (__rsgDeleteStream(&stream) != 0) return 3;
  free(before);
  return 0;
}
