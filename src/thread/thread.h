#ifndef THREAD_THREAD_H_
#define THREAD_THREAD_H_

#include <pthread.h>

#include <cstdint>
#include <memory>
#include <string>

#include "absl/synchronization/notification.h"
#include "base/callback.h"
#include "base/stack_trace.h"

struct ThreadOptions {
  enum Priority { kNormal = 1, kRealTime = 3 };

  static constexpr uint32_t kDefaultStackSize = 1998848;

  uint32_t stack_size = 0;  // In bytes; 0 means the default.
  uint32_t guard_size = 0;  // In bytes, below the stack; 0 means 16,384.
  Priority priority = kNormal;
  int nice_delta = 0;  // Added to the nice level when the thread starts.
  bool joinable = false;
};

// A thread whose work is a subclass's Run:
//
//   class Reader : public Thread {
//     void Run() override { while (Read()) {} }
//   };
//
//   ThreadOptions options;
//   options.joinable = true;
//   Reader reader(options, "reader");
//   reader.Start();
//   reader.Join();
//
// Stack dumps list it as "reader/1234", with its kernel thread id. One thread
// configures, starts and joins. The object must outlive Run: its destructor
// does not wait for the thread.
class Thread {
 public:
  Thread();
  // A prefix that is not valid is reported and kept.
  Thread(const ThreadOptions& options, const std::string& name_prefix);
  Thread(const Thread&) = delete;
  Thread& operator=(const Thread&) = delete;
  virtual ~Thread();

  // Only letters, digits, '-' and '_', with no digit in front.
  static bool IsValidThreadNamePrefix(const std::string& prefix);
  // Only before Start.
  void SetNamePrefix(const std::string& name_prefix);

  // Once. Ends the process if the system gives no thread.
  void Start();
  // Waits until Run has returned. Only for joinable threads, which all need it.
  void Join();

 protected:
  virtual void Run() = 0;

 private:
  static void* Main(void* thread);

  pthread_t handle_;
  absl::Notification handle_set_;
  bool created_ = false;
  bool needs_join_ = false;
  std::string name_prefix_;
  const ThreadOptions options_;
  void* creator_stack_[kMaxStackFrames];
  int creator_stack_depth_ = 0;
};

// A thread that runs a closure, and owns it.
class ClosureThread : public Thread {
 public:
  ClosureThread(const ThreadOptions& options, const std::string& name_prefix,
                Closure* closure);
  ~ClosureThread() override;

 protected:
  void Run() override;

 private:
  std::unique_ptr<Closure> closure_;
};

#endif  // THREAD_THREAD_H_
