#ifndef THREAD_MEMORY_RELEASER_H_
#define THREAD_MEMORY_RELEASER_H_

// Starts the thread "MemoryReleaser", which gives memory back to the system at
// FLAGS_memory_release_rate, unless that rate is below 1. Declared as the
// module initialiser "malloc_memory_release_thread": a process that wants the
// thread requires that, so that there is only one.
void StartMemoryReleaser();

#endif  // THREAD_MEMORY_RELEASER_H_
