#ifndef THREAD_HOUSEKEEPING_H_
#define THREAD_HOUSEKEEPING_H_

#include <cstdint>

// Threads that look after the process. The first Thread::Start of the process
// starts those that are switched on then; change no setting later.

// Ends the process when its exit hangs for this long, under a sanitizer for
// five times as long. Should coverage or leak checks need more than that,
// switch the watcher off for them.
extern bool FLAGS_watch_exit;
extern int FLAGS_exit_timeout_s;

// Aborts the process when a thread has vanished without running its
// destructors, which leaves its locks locked.
extern bool FLAGS_check_live_threads;

// Repeated calls do nothing.
void StartHousekeeping();

// Gives memory back to the system at a steady rate, in bytes per second. Never
// returns; the body of a thread of its own.
extern int64_t FLAGS_memory_release_rate;
void ReleaseMemoryForever();

#endif  // THREAD_HOUSEKEEPING_H_
