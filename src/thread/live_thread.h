#ifndef THREAD_LIVE_THREAD_H_
#define THREAD_LIVE_THREAD_H_

#include <pthread.h>
#include <sys/types.h>

#include <functional>
#include <string>

#include "base/stack_trace.h"

// What diagnostics know about a running thread. The thread that loaded this
// library, "main", has a record, and so has every one that Thread started. In a
// forked process, only the thread that forked keeps its own.
struct LiveThread {
  // The calling thread's record, or null.
  static LiveThread* Current();

  pthread_t handle;
  pid_t thread_id;   // The kernel's.
  std::string name;  // "prefix/1234", with the kernel's thread id.
  void* creator_stack[kMaxStackFrames];  // Who called Start.
  int creator_stack_depth;
};

// Sends a signal, or, with 0, only asks: false if the thread has ended. This
// holds for a thread that ended without a word, too, whose POSIX handle must
// not be used any more.
bool SignalLiveThread(const LiveThread& thread, int signal);

// Lists the calling thread until it ends. Takes no lock, so a thread can start
// whatever a visitor does.
void RegisterLiveThread(const std::string& name_prefix,
                        void* const* creator_stack, int creator_stack_depth);

enum class WhenBusy { kWait, kGiveUp };

// Calls `visit` for the threads that are registered now, until it returns
// false. They may go on, but none of them ends while it is visited. False,
// without any visit, if the registry is busy and the caller gives up then.
bool VisitLiveThreads(WhenBusy when_busy,
                      const std::function<bool(const LiveThread&)>& visit);

#endif  // THREAD_LIVE_THREAD_H_
