/*
 * Gives each thread that asks for it a block of pointers, in which a key is the index of a slot.
 * RegisterKey hands out the indexes for the whole process and has to come before any use of the
 * slot. GetOrCreate makes the block, and when the thread ends, pthreads calls DestroyBlock, which
 * passes the values to their destructors and frees the block.
 */
#include "base/per_thread.h"

#include <pthread.h>

#include <cstdlib>
#include <cstring>

#include "absl/base/const_init.h"
#include "absl/base/internal/raw_logging.h"
#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace {

constexpr size_t kPerThreadSlots = 512;
constexpr int kDestructorRounds = 4;

ABSL_CONST_INIT absl::Mutex keys_mutex(absl::kConstInit);
PerThread::Destructor destructors[kPerThreadSlots] ABSL_GUARDED_BY(keys_mutex);
// 0 means not registered, which leaves the slots 1 to 511 for keys.
size_t next_free_key ABSL_GUARDED_BY(keys_mutex) = 1;

// The process key owns the block, because only it is called when a thread ends;
// this pointer finds it faster.
thread_local void** thread_block = nullptr;

void DestroyBlock(void* block);

pthread_key_t ProcessKey() {
  static const pthread_key_t key = [] {
    pthread_key_t created;
    const int error = pthread_key_create(&created, &DestroyBlock);
    if (error != 0) {
      ABSL_RAW_LOG(FATAL, "pthread_key_create: %s", strerror(error));
    }
    return created;
  }();
  return key;
}

bool DestroyValues(void** block, const PerThread::Destructor* to_call) {
  bool called = false;
  for (size_t slot = 1; slot < kPerThreadSlots; ++slot) {
    void* const value = block[slot];
    if (value == nullptr || to_call[slot] == nullptr) continue;
    // Emptied first, so that a value stored here by the destructor survives for the next round.
    block[slot] = nullptr;
    to_call[slot](value);
    called = true;
  }
  return called;
}

void DestroyBlock(void* block) {
  PerThread::Destructor to_call[kPerThreadSlots];
  {
    // The copy lets destructors run without the lock, which RegisterKey needs too.
    absl::MutexLock lock(&keys_mutex);
    memcpy(to_call, destructors, sizeof(to_call));
  }
  // Destructors may use slots themselves, so the block stays in place.
  void** const slots = static_cast<void**>(block);
  // pthreads has set the value to null before this call.
  ABSL_RAW_CHECK(pthread_setspecific(ProcessKey(), block) == 0,
                 "cannot keep per-thread slots for their destructors");
  // A destructor may store new values, which need another round. What is left after the fourth is
  // dropped.
  for (int round = 0; round < kDestructorRounds; ++round) {
    if (!DestroyValues(slots, to_call)) break;
  }
  // Otherwise pthreads would call DestroyBlock again with a freed block.
  pthread_setspecific(ProcessKey(), nullptr);
  thread_block = nullptr;
  free(slots);
}

void** CreateBlock() {
  // The zeros from calloc let DestroyValues pass over slots that were never set.
  void** const block =
      static_cast<void**>(calloc(kPerThreadSlots, sizeof(void*)));
  ABSL_RAW_CHECK(block != nullptr, "no memory for per-thread slots");
  ABSL_RAW_CHECK(pthread_setspecific(ProcessKey(), block) == 0,
                 "cannot store per-thread slots");
  return block;
}

void** Slot(const PerThread::Key& key) {
  return thread_block + key.load(std::memory_order_acquire);
}

}  // namespace

void PerThread::RegisterKey(Key* key, Destructor destructor) {
  if (key->load(std::memory_order_acquire) != 0) return;
  absl::MutexLock lock(&keys_mutex);
  // Another thread may have registered the key while this one waited for the lock. Its destructor
  // then stays.
  if (key->load(std::memory_order_relaxed) != 0) return;
  ABSL_RAW_CHECK(next_free_key < kPerThreadSlots,
                 "too many PerThread keys in use");
  destructors[next_free_key] = destructor;
  key->store(next_free_key, std::memory_order_release);
  ++next_free_key;
}

void** PerThread::Get(const Key& key) {
  return thread_block == nullptr ? nullptr : Slot(key);
}

void** PerThread::GetOrCreate(const Key& key) {
  if (thread_block == nullptr) thread_block = CreateBlock();
  return Slot(key);
}
