/*
 * Keeps a record of each registered thread, so that others can list the live threads and send them
 * signals. RegisterLiveThread fills in a record and pushes it on a list without locks; the next
 * Visit or Remove moves it to a list under a mutex. DeleteRecord, registered with PerThread, takes
 * the record out again and waits until no visitor uses it. In a forked child, FollowFork renews
 * the record of the one thread that lives on.
 */
#include "thread/live_thread.h"

#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <cstring>
#include <limits>
#include <list>
#include <memory>

#include "absl/base/internal/raw_logging.h"
#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/check.h"
#include "base/per_thread.h"
#include "base/signal_policy.h"

namespace {

// The calling thread's stack for signal handlers that cannot trust its own.
class AlternateSignalStack {
 public:
  AlternateSignalStack();
  // sigaltstack affects the calling thread, so the thread that created this must also destroy it.
  ~AlternateSignalStack();

 private:
  stack_t stack_ = {};
};

AlternateSignalStack::AlternateSignalStack() {
  stack_.ss_size = AlternateSignalStackSize();
  stack_.ss_sp = mmap(nullptr, stack_.ss_size, PROT_READ | PROT_WRITE,
                      MAP_PRIVATE | MAP_ANONYMOUS | MAP_STACK, -1, 0);
  if (stack_.ss_sp == MAP_FAILED) {
    ABSL_RAW_LOG(FATAL, "mmap for alternate signal stack: %s", strerror(errno));
  }
  if (sigaltstack(&stack_, nullptr) != 0) {
    ABSL_RAW_LOG(FATAL, "sigaltstack: %s", strerror(errno));
  }
}

AlternateSignalStack::~AlternateSignalStack() {
  stack_t none = {};
  none.ss_flags = SS_DISABLE;
  if (sigaltstack(&none, nullptr) != 0) {
    ABSL_RAW_LOG(ERROR,
                 "Disabling alternate signal stack failed: %s.  We may be "
                 "executing on it; leaking it.",
                 strerror(errno));
    return;
  }
  CHECK_EQ(munmap(stack_.ss_sp, stack_.ss_size), 0) << strerror(errno);
}

struct Record : LiveThread {
  pid_t process_id;
  std::unique_ptr<AlternateSignalStack> alternate_stack;
  Record* next_pending = nullptr;
  int64_t generation = 0;  // Of the registry, when this was moved in.
  int visitors = 0;        // Those that use this without the registry's lock.
};

class Registry {
 public:
  // Lives as long as the last thread.
  static Registry& Get() {
    static Registry* const registry = new Registry;
    return *registry;
  }

  void Add(Record* record);
  void Remove(Record* record) ABSL_LOCKS_EXCLUDED(mutex_);
  bool Visit(WhenBusy when_busy,
             const std::function<bool(const LiveThread&)>& visit)
      ABSL_LOCKS_EXCLUDED(mutex_);

 private:
  void TakePending() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  std::atomic<Record*> pending_{nullptr};
  absl::Mutex mutex_;
  std::list<Record*> records_ ABSL_GUARDED_BY(mutex_);
  int64_t generation_ ABSL_GUARDED_BY(mutex_) = 0;
};

void Registry::Add(Record* record) {
  record->next_pending = pending_.load(std::memory_order_relaxed);
  // On failure the exchange writes the current head into next_pending, so each retry links to the
  // newest head. The release makes the filled record visible to the acquire in TakePending.
  while (!pending_.compare_exchange_weak(record->next_pending, record,
                                         std::memory_order_release,
                                         std::memory_order_relaxed)) {
  }
}

void Registry::TakePending() {
  Record* record = pending_.exchange(nullptr, std::memory_order_acquire);
  // Each call gets a number of its own, so records moved in during a visit can be told from those
  // that were there at its start.
  ++generation_;
  for (; record != nullptr; record = record->next_pending) {
    record->generation = generation_;
    records_.push_back(record);
  }
}

void Registry::Remove(Record* record) {
  absl::MutexLock lock(&mutex_);
  // The record may still be pending. Left there, it would be deleted while pending_ still leads to
  // it.
  TakePending();
  // Keeps new visitors away.
  record->generation = std::numeric_limits<int64_t>::max();
  const auto unvisited = [record] { return record->visitors == 0; };
  // Await gives up the mutex while it waits, which lets visitors come back and lower the count.
  mutex_.Await(absl::Condition(&unvisited));
  records_.remove(record);
}

bool Registry::Visit(WhenBusy when_busy,
                     const std::function<bool(const LiveThread&)>& visit)
    ABSL_NO_THREAD_SAFETY_ANALYSIS {
  if (when_busy == WhenBusy::kWait) {
    mutex_.Lock();
  } else if (!mutex_.TryLock()) {
    return false;
  }
  TakePending();
  // A visit that starts at generation 5 skips records moved in as 6, so it ends even if threads
  // keep starting.
  const int64_t newest = generation_;
  bool go_on = true;
  for (auto i = records_.begin(); go_on && i != records_.end(); ++i) {
    Record* const record = *i;
    // A fork copies the records, but not the threads.
    if (record->generation > newest || record->process_id != getpid()) continue;
    // The count keeps this record, and so the iterator, valid while the lock is open. Other
    // threads can start and end meanwhile, but a visitor that waits for this very thread to end
    // would wait forever.
    ++record->visitors;
    mutex_.Unlock();
    go_on = visit(*record);
    mutex_.Lock();
    --record->visitors;
  }
  mutex_.Unlock();
  return true;
}

thread_local Record* current_record = nullptr;
PerThread::Key record_key;

void DeleteRecord(void* value) {
  Record* const record = static_cast<Record*>(value);
  // Must come before the delete, as it waits for the last visitor to leave.
  Registry::Get().Remove(record);
  current_record = nullptr;
  delete record;
}

// Notes the calling thread's ids, which change in a fork.
void Identify(const std::string& name_prefix, Record* record) {
  record->process_id = getpid();
  record->thread_id = gettid();
  record->name = name_prefix + "/" + std::to_string(record->thread_id);
}

void FollowFork() {
  // Abseil's search for deadlocks has a lock, which may belong to a thread that
  // was left behind. Even the end of a mutex takes it, so exit() would hang.
  absl::SetMutexDeadlockDetectionMode(absl::OnDeadlockCycle::kIgnore);
  if (current_record == nullptr) return;
  const std::string& name = current_record->name;
  // "main/100" gives the prefix "main", which then gets the new id. Records of the other threads
  // keep the parent's process id, by which Visit passes them over.
  Identify(name.substr(0, name.find('/')), current_record);
}

const bool main_thread_is_registered = [] {
  RegisterLiveThread("main", nullptr, 0);
  pthread_atfork(nullptr, nullptr, &FollowFork);
  return true;
}();

}  // namespace

LiveThread* LiveThread::Current() { return current_record; }

bool SignalLiveThread(const LiveThread& thread, int signal) {
  // Signal 0 only asks whether the thread exists. Errors other than ESRCH, such as a full signal
  // queue, still count as alive.
  return syscall(SYS_tgkill, getpid(), thread.thread_id, signal) == 0 ||
         errno != ESRCH;
}

void RegisterLiveThread(const std::string& name_prefix,
                        void* const* creator_stack, int creator_stack_depth) {
  CHECK(current_record == nullptr);
  Record* const record = new Record;
  record->handle = pthread_self();
  Identify(name_prefix.empty() ? "unnamed" : name_prefix, record);
  std::copy_n(creator_stack, creator_stack_depth, record->creator_stack);
  record->creator_stack_depth = creator_stack_depth;
  if (NeedsAlternateSignalStack()) {
    record->alternate_stack = std::make_unique<AlternateSignalStack>();
  }
  PerThread::RegisterKey(&record_key, &DeleteRecord);
  *PerThread::GetOrCreate(record_key) = record;
  current_record = record;
  // Comes last, because another thread may visit the record from here on and must find it filled
  // in.
  Registry::Get().Add(record);
}

bool VisitLiveThreads(WhenBusy when_busy,
                      const std::function<bool(const LiveThread&)>& visit) {
  return Registry::Get().Visit(when_busy, visit);
}
