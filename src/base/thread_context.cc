/*
 * Keeps one heap-allocated context per thread in a PerThread slot, whose destructor deletes it at
 * the thread's end, and swaps copies in and out of it.
 */
#include "base/thread_context.h"

#include <utility>

#include "base/per_thread.h"

namespace {

PerThread::Key context_key;

void DeleteContext(void* context) {
  delete static_cast<ThreadContext*>(context);
}

}  // namespace

ThreadContext& ThreadContext::Current() {
  PerThread::RegisterKey(&context_key, &DeleteContext);
  void** const slot = PerThread::GetOrCreate(context_key);
  if (*slot == nullptr) *slot = new ThreadContext;
  return *static_cast<ThreadContext*>(*slot);
}

ScopedThreadContext::ScopedThreadContext(const ThreadContext& context)
    : current_(ThreadContext::Current()), previous_(context) {
  // The copy was made first, so `context` may be the current one itself. After the swap, previous_
  // holds the old values.
  std::swap(current_, previous_);
}

ScopedThreadContext::~ScopedThreadContext() { current_ = std::move(previous_); }
