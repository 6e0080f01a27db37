#ifndef BASE_THREAD_CONTEXT_H_
#define BASE_THREAD_CONTEXT_H_

#include <array>
#include <cstdint>
#include <memory>

#include "absl/time/time.h"

// What a thread works on behalf of. Work that goes to another thread takes its
// creator's context along:
//
//   const ThreadContext context = ThreadContext::Current();  // Creator.
//   ...
//   ScopedThreadContext scope(context);                      // Executor.
//   work();
//
// One-shot closures do this themselves. A copy shares the resources and is
// cheap. A context serves one thread at a time.
struct ThreadContext {
  // The calling thread's context, made on first use and kept to the thread's
  // end.
  static ThreadContext& Current();

  // Both mean what their users agree on; they travel unchanged.
  std::array<uintptr_t, 10> values = {};
  std::array<std::shared_ptr<void>, 2> resources;
  absl::Time deadline = absl::InfiniteFuture();
};

// Puts a copy of a context in force on this thread for the scope's duration.
class ScopedThreadContext {
 public:
  explicit ScopedThreadContext(const ThreadContext& context);
  ScopedThreadContext(const ScopedThreadContext&) = delete;
  ScopedThreadContext& operator=(const ScopedThreadContext&) = delete;
  ~ScopedThreadContext();

 private:
  ThreadContext& current_;
  ThreadContext previous_;
};

#endif  // BASE_THREAD_CONTEXT_H_
