#ifndef BASE_PER_THREAD_H_
#define BASE_PER_THREAD_H_

#include <atomic>
#include <cstddef>

// Storage that every thread has for itself: numbered slots of one pointer each.
//
//   PerThread::Key buffer_key;  // Of static storage duration.
//
//   PerThread::RegisterKey(&buffer_key, &DeleteBuffer);
//   void** const buffer = PerThread::GetOrCreate(buffer_key);
//   if (*buffer == nullptr) *buffer = new Buffer;
//
// When a thread ends, its slots are cleared and the destructors receive what
// they held. Destructors may store new values; after four rounds these are
// dropped. Any thread may call.
class PerThread {
 public:
  // The position of a slot in a thread's block; 0 until registered.
  using Key = std::atomic<size_t>;
  using Destructor = void (*)(void* value);

  // Gives `key` a slot if it has none. There are 511; asking for more ends the
  // process. `destructor` may be null.
  static void RegisterKey(Key* key, Destructor destructor);

  // The calling thread's slot, or null if this thread never stored anything.
  static void** Get(const Key& key);
  static void** GetOrCreate(const Key& key);
};

#endif  // BASE_PER_THREAD_H_
