/*
 * Starts a thread that runs ReleaseMemoryForever, once the module initialiser is required and if
 * the rate is at least 1.
 */
#include "thread/memory_releaser.h"

#include "base/callback.h"
#include "base/flags.h"
#include "base/zenvoinit.h"
#include "thread/housekeeping.h"
#include "thread/thread.h"

void StartMemoryReleaser() {
  if (FLAGS_memory_release_rate < 1) return;
  // The allocator need not do the same on its own.
  SetFlagFromText("malloc_release_rate", "0.0", kSetFlagIfUnset);
  // Never deleted, so the object outlives Run. A second call would fail the check in Start.
  static Thread* const thread = new ClosureThread(
      ThreadOptions(), "MemoryReleaser", NewCallback(&ReleaseMemoryForever));
  thread->Start();
}

REGISTER_MODULE_INITIALIZER(malloc_memory_release_thread, &StartMemoryReleaser);
