#ifndef UTIL_TASK_STATUSOR_H_
#define UTIL_TASK_STATUSOR_H_

#include <optional>
#include <type_traits>
#include <utility>

#include "util/task/status.h"

namespace util {

namespace StatusOrHelper {

// Logs that an OK status brings no value and makes it an INTERNAL one.
void HandleInvalidStatusCtorArg(Status* status);

// Ends the process.
[[noreturn]] void Crash(const Status& status);

}  // namespace StatusOrHelper

// A value, or why there is none:
//
//   util::StatusOr<FaceInfo> faces = tracker->DetectFaces(carrier);
//   if (!faces.ok()) return faces.status();
//   Use(*faces);
//
// Taking the value of a failed one ends the process.
template <typename T>
class [[nodiscard]] StatusOr {
 public:
  StatusOr() : status_(error::UNKNOWN, "") {}
  StatusOr(Status status) : status_(std::move(status)) {  // NOLINT
    if (status_.ok()) StatusOrHelper::HandleInvalidStatusCtorArg(&status_);
  }
  template <typename U = T,
            typename = std::enable_if_t<std::is_convertible_v<U&&, T> &&
                                        !std::is_convertible_v<U&&, Status>>>
  StatusOr(U&& value) : value_(std::forward<U>(value)) {}  // NOLINT

  bool ok() const { return status_.ok(); }
  const Status& status() const { return status_; }

  const T& value() const& {
    EnsureOk();
    return *value_;
  }
  T& value() & {
    EnsureOk();
    return *value_;
  }
  T&& value() && {
    EnsureOk();
    return *std::move(value_);
  }
  const T& operator*() const& { return value(); }
  T& operator*() & { return value(); }
  T&& operator*() && { return std::move(*this).value(); }
  const T* operator->() const { return &value(); }
  T* operator->() { return &value(); }

 private:
  void EnsureOk() const {
    if (!status_.ok()) StatusOrHelper::Crash(status_);
  }

  Status status_;
  std::optional<T> value_;  // Present while status_ is OK.
};

}  // namespace util

#endif  // UTIL_TASK_STATUSOR_H_
