#ifndef UTIL_TASK_STATUS_H_
#define UTIL_TASK_STATUS_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

#include "absl/strings/string_view.h"

// The result of an operation that can fail without ending the process:
//
//   util::Status Load(const std::string& path) {
//     if (path.empty()) return util::InvalidArgumentError("No model named");
//     ...
//     return util::OkStatus();
//   }
//
//   const util::Status status = Load(path);
//   if (!status.ok()) LOG(ERROR) << "Going on without landmarks: " << status;
//
// A status is one word. Only a message, or an error space of its own, lies on
// the heap, and copies share it. Threads may hold copies of one status.
namespace util {

class Status;

namespace error {

enum Code {
  OK = 0,
  CANCELLED = 1,
  UNKNOWN = 2,
  INVALID_ARGUMENT = 3,
  DEADLINE_EXCEEDED = 4,
  NOT_FOUND = 5,
  ALREADY_EXISTS = 6,
  PERMISSION_DENIED = 7,
  RESOURCE_EXHAUSTED = 8,
  FAILED_PRECONDITION = 9,
  ABORTED = 10,
  OUT_OF_RANGE = 11,
  UNIMPLEMENTED = 12,
  INTERNAL = 13,
  UNAVAILABLE = 14,
  DATA_LOSS = 15,
  UNAUTHENTICATED = 16,
  RESERVED = 20,  // Valid, but without a name.
};

}  // namespace error

// Gives codes their meaning. Spaces are constants.
struct ErrorSpace {
  std::string (*space_name)(const ErrorSpace* space);
  std::string (*code_to_string)(const ErrorSpace* space, int code);
  int (*canonical_code)(const ErrorSpace* space, const Status& status);
};

const ErrorSpace* CanonicalErrorSpace();  // "generic": the codes above.
const ErrorSpace* PosixErrorSpace();      // Values of errno.

// All spaces of the process.
void RegisterErrorSpace(const ErrorSpace* (*space)());
std::vector<const ErrorSpace*> RegisteredErrorSpaces();

class [[nodiscard]] Status {
 public:
  Status() = default;  // OK.
  // OK drops the message.
  Status(int code, absl::string_view message);
  Status(const ErrorSpace* space, int code, absl::string_view message);
  Status(const Status& other) : word_(other.word_) { Ref(); }
  // Leaves an INTERNAL status behind.
  Status(Status&& other) noexcept : word_(other.word_) {
    other.word_ = InlineWord(error::INTERNAL);
  }
  Status& operator=(const Status& other);
  Status& operator=(Status&& other) noexcept;
  ~Status() { Unref(); }

  bool ok() const { return word_ == 0; }
  int error_code() const;  // In the status's own space.
  int CanonicalCode() const;
  const std::string& message() const;
  const ErrorSpace* error_space() const;

  // Says what a status of another space means here. No effect on a status of
  // the canonical space.
  void SetCanonicalCode(int code);

  // "OK", or "generic::not_found: " and the message.
  std::string ToString() const;

  friend bool operator==(const Status& a, const Status& b);
  friend bool operator!=(const Status& a, const Status& b) { return !(a == b); }
  friend std::ostream& operator<<(std::ostream& stream, const Status& status);

 private:
  struct Representation;

  static constexpr uintptr_t InlineWord(int code) {
    return static_cast<uintptr_t>(static_cast<intptr_t>(code)) << 1;
  }

  bool is_inline() const { return (word_ & 1) == 0; }
  Representation* representation() const {
    return reinterpret_cast<Representation*>(word_ - 1);
  }
  void SetRepresentation(Representation* representation);
  void MakePrivate();
  void Ref() const;
  void Unref() const;

  // Twice the code, or the address of a shared representation plus one.
  uintptr_t word_ = 0;
};

inline Status OkStatus() { return Status(); }

Status AbortedError(absl::string_view message);
Status AlreadyExistsError(absl::string_view message);
Status FailedPreconditionError(absl::string_view message);
Status InternalError(absl::string_view message);
Status InvalidArgumentError(absl::string_view message);
Status NotFoundError(absl::string_view message);
Status OutOfRangeError(absl::string_view message);
Status UnavailableError(absl::string_view message);
Status UnimplementedError(absl::string_view message);
Status UnknownError(absl::string_view message);

// Notes a status in a result that is still OK, so that the first error stays.
void KeepFirstError(const Status& status, Status* result);

}  // namespace util

#endif  // UTIL_TASK_STATUS_H_
