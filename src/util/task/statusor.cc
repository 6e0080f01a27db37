/*
 * Handles misuse of StatusOr outside its template: an OK status without a value becomes an error,
 * and taking a missing value is fatal.
 */
#include "util/task/statusor.h"

#include "base/log.h"

namespace util {
namespace StatusOrHelper {

void HandleInvalidStatusCtorArg(Status* status) {
  constexpr char kMessage[] =
      "An OK status is not a valid constructor argument to StatusOr<T>";
  LOG(ERROR) << kMessage;
  *status = InternalError(kMessage);
}

void Crash(const Status& status) {
  LOG(FATAL) << "Attempting to fetch value instead of handling error "
             << status;
  // Tells the compiler that the fatal log does not return, as [[noreturn]] promises.
  __builtin_unreachable();
}

}  // namespace StatusOrHelper
}  // namespace util
