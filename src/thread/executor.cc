/*
 * Builds the function overloads, the batch calls and the deadlines out of the few calls that an
 * executor must implement itself.
 */
#include "thread/executor.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <utility>

#include "absl/time/clock.h"
#include "util/functional/to_callback.h"

namespace thread {
namespace {

using util::functional::ToCallback;

constexpr int kLongestDelayMs = std::numeric_limits<int32_t>::max();

}  // namespace

void Executor::Add(std::function<void()> function) {
  Add(ToCallback(std::move(function)));
}

void Executor::AddMany(Closure* const* closures, int n) {
  for (int i = 0; i < n; ++i) Add(closures[i]);
}

void Executor::AddMany(const std::function<void()>* functions, int n) {
  for (int i = 0; i < n; ++i) Add(functions[i]);
}

bool Executor::TryAdd(std::function<void()> function) {
  std::unique_ptr<Closure> closure(ToCallback(std::move(function)));
  if (!TryAdd(closure.get())) return false;
  // The executor has accepted the closure, so it is no longer ours to delete; a refused one dies
  // with the unique_ptr.
  closure.release();
  return true;
}

bool Executor::TryAddIfIdle(Closure*) { return false; }

bool Executor::TryAddIfIdle(std::function<void()> function) {
  std::unique_ptr<Closure> closure(ToCallback(std::move(function)));
  if (!TryAddIfIdle(closure.get())) return false;
  closure.release();
  return true;
}

void Executor::AddAt(absl::Time deadline, std::function<void()> function) {
  // Rounds up, since a delay cut to whole milliseconds would end before the deadline: 0.2 ms
  // becomes 1 ms.
  const absl::Duration delay =
      absl::Ceil(deadline - absl::Now(), absl::Milliseconds(1));
  if (delay > absl::Milliseconds(kLongestDelayMs)) {
    // Waits about 24.9 days and then looks at the clock again, so a deadline 30 days away takes a
    // second wait of about 5.1 days.
    AddAfter(kLongestDelayMs,
             ToCallback([this, deadline, function = std::move(function)] {
               AddAt(deadline, function);
             }));
    return;
  }
  const int64_t milliseconds =
      std::max<int64_t>(0, absl::ToInt64Milliseconds(delay));
  AddAfter(static_cast<int>(milliseconds), ToCallback(std::move(function)));
}

}  // namespace thread
