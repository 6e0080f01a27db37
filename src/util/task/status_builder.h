#ifndef UTIL_TASK_STATUS_BUILDER_H_
#define UTIL_TASK_STATUS_BUILDER_H_

#include <atomic>
#include <memory>
#include <sstream>

#include "absl/base/optimization.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// Checks whose failure is returned instead of ending the process, for functions
// that return a util::Status or a util::StatusOr:
//
//   RET_CHECK(tensor != nullptr) << "for input " << i;  // INTERNAL, logged.
//   RETURN_IF_ERROR(Prepare(&model)) << "while loading";
//   ASSIGN_OR_RETURN(const Tensor output, model.Run(input));

#define RET_CHECK(condition)               \
  while (ABSL_PREDICT_FALSE(!(condition))) \
  return ::util::RetCheckFailSlowPath(__FILE__, __LINE__, #condition)

#define RET_CHECK_EQ(a, b)                  \
  while (ABSL_PREDICT_FALSE(!((a) == (b)))) \
  return ::util::RetCheckFailSlowPath(__FILE__, __LINE__, "(" #a ")==(" #b ")")

#define RETURN_IF_ERROR(expression)                                           \
  for (::util::Status return_if_error_status = (expression);                  \
       ABSL_PREDICT_FALSE(!return_if_error_status.ok());)                     \
  return ::util::StatusBuilder(::std::move(return_if_error_status), __FILE__, \
                               __LINE__)

// Declares a variable, or sets one, from the value of a util::StatusOr. Expands
// to several statements, so it cannot be the whole branch of an if.
#define ASSIGN_OR_RETURN(target, expression) \
  ASSIGN_OR_RETURN_AT(__LINE__, target, expression)

#define ASSIGN_OR_RETURN_AT(line, target, expression) \
  ASSIGN_OR_RETURN_NUMBERED(line, target, expression)

#define ASSIGN_OR_RETURN_NUMBERED(line, target, expression) \
  auto assign_or_return_##line = (expression);              \
  if (ABSL_PREDICT_FALSE(!assign_or_return_##line.ok())) {  \
    return assign_or_return_##line.status();                \
  }                                                         \
  target = *::std::move(assign_or_return_##line)

// Makes a failed RET_CHECK end the process.
extern std::atomic<bool> FLAGS_ret_check_is_fatal;

namespace util {

// Collects the message of a status and turns into that status when returned:
//
//   return MakeInvalidArgumentStatus() << "Bad width " << width;
//
// An OK status stays one, whatever is streamed into it.
class StatusBuilder {
 public:
  StatusBuilder(int code, const char* file, int line)
      : StatusBuilder(Status(code, ""), file, line) {}
  StatusBuilder(Status status, const char* file, int line)
      : status_(std::move(status)), line_(line), file_(file) {}

  // The status is logged once it is built: at a severity and with the stack, or
  // as a verbose message.
  StatusBuilder& Log(int severity);
  StatusBuilder& LogVerbose(int level);

  // How the new text joins the status's message: "old; new" unless set
  // otherwise, "oldnew" or "newold".
  StatusBuilder& SetAnnotate() { return SetJoinStyle(kAnnotate); }
  StatusBuilder& SetAppend() { return SetJoinStyle(kAppend); }
  StatusBuilder& SetPrepend() { return SetJoinStyle(kPrepend); }

  template <typename T>
  StatusBuilder& operator<<(const T& value) {
    if (!status_.ok()) GetDetails().text << value;
    return *this;
  }

  // Empties the builder.
  operator Status();  // NOLINT
  template <typename T>
  operator StatusOr<T>() {  // NOLINT
    return static_cast<Status>(*this);
  }

 private:
  enum LoggingMode { kNoLogging, kLog, kLogVerbose };
  enum JoinStyle { kAnnotate, kAppend, kPrepend };

  struct Details {
    LoggingMode logging_mode = kNoLogging;
    int severity = 0;
    int verbose_level = 0;
    std::ostringstream text;
    bool with_stack_trace = false;
    JoinStyle join_style = kAnnotate;
  };

  Details& GetDetails();
  StatusBuilder& SetJoinStyle(JoinStyle style);
  Status JoinText(const Status& status) const;
  void LogStatus(const Status& status) const;

  Status status_;
  int line_;
  const char* file_;
  std::unique_ptr<Details> details_;  // Null until there is something to keep.
};

StatusBuilder MakeInvalidArgumentStatus(const char* file = __builtin_FILE(),
                                        int line = __builtin_LINE());

StatusBuilder RetCheckFailSlowPath(const char* file, int line);
StatusBuilder RetCheckFailSlowPath(const char* file, int line,
                                   const char* condition);

}  // namespace util

#endif  // UTIL_TASK_STATUS_BUILDER_H_
