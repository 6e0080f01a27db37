#ifndef THREAD_WATCHDOG_H_
#define THREAD_WATCHDOG_H_

#include <pthread.h>
#include <sys/types.h>

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "base/callback.h"

// Notices that a thread makes no progress:
//
//   WatchDog dog("decoder", 10);
//   while (Decode()) dog.Alive();
//
// When ten seconds pass without Alive, the watchdog runs its callback, or, if
// it has none, shows the thread's stack and ends the process.
//
// Every Alive of any watchdog checks all of them, at most once per second, and
// runs the callbacks. So nothing is noticed while all watched threads are
// stuck.
//
// Alive and Pause belong to the watched thread.
class WatchDog {
 public:
  WatchDog(const std::string& name, int timeout_sec);
  WatchDog(const WatchDog&) = delete;
  WatchDog& operator=(const WatchDog&) = delete;
  // Waits for a running callback, unless called by it.
  ~WatchDog();

  void Alive();

  // Lets the thread wait for work. Alive goes on with a fresh timeout.
  void Pause() { paused_ = true; }

  // Must be repeatable and belongs to the watchdog, which passes itself. It may
  // run again after another timeout.
  void SetCallback(Callback1<WatchDog*>* callback);

 private:
  friend class Kennel;

  const std::string name_;
  const int64_t timeout_;  // This and the times are in cycles of CycleClock.
  std::atomic<int64_t> expiry_;
  std::atomic<bool> paused_{false};
  int64_t slack_ = 0;  // Alive does nothing if it would gain less than this.

  // The kennel's lock guards what follows.
  int64_t number_;
  int64_t last_alive_;
  bool thread_known_ = false;
  pid_t thread_id_;
  pthread_t thread_handle_;
  std::shared_ptr<Callback1<WatchDog*>> callback_;
  pid_t callback_thread_id_ = 0;  // Of the thread that runs the callback, or 0.
};

#endif  // THREAD_WATCHDOG_H_
