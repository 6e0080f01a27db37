#ifndef KORVANE_COMPILER_HARDWARE_SETUP_USE_COMMAND_QUEUES_H_
#define KORVANE_COMPILER_HARDWARE_SETUP_USE_COMMAND_QUEUES_H_

#include <cstdint>
#include <string>

#include "absl/flags/declare.h"
#include "absl/strings/string_view.h"

namespace korvane {

// Whether image processors are driven through command queues rather than their
// kernel driver. By default, the device decides.
enum class UseCommandQueuesValue : int32_t {
  kDefault = 0,
  kTrue = 1,
  kFalse = 2,
};

// For the flag: "default", "true" and "false", in any letter case.
bool AbslParseFlag(absl::string_view text, UseCommandQueuesValue* value,
                   std::string* error);
std::string AbslUnparseFlag(UseCommandQueuesValue value);

}  // namespace korvane

ABSL_DECLARE_FLAG(korvane::UseCommandQueuesValue, use_command_queues);

#endif  // KORVANE_COMPILER_HARDWARE_SETUP_USE_COMMAND_QUEUES_H_
