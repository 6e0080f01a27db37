/*
 * Defines the flag that chooses command queues, and turns its values into text and back. Parsing
 * compares the text with what AbslUnparseFlag prints, so the names are written down only once.
 */
#include "korvane/compiler/hardware_setup/use_command_queues.h"

#include "absl/flags/flag.h"
#include "absl/strings/match.h"

ABSL_FLAG(korvane::UseCommandQueuesValue, use_command_queues,
          korvane::UseCommandQueuesValue::kDefault,
          "Use command queues in imx runtime");

namespace korvane {

bool AbslParseFlag(absl::string_view text, UseCommandQueuesValue* value,
                   std::string* error) {
  for (const auto candidate :
       {UseCommandQueuesValue::kDefault, UseCommandQueuesValue::kTrue,
        UseCommandQueuesValue::kFalse}) {
    if (absl::EqualsIgnoreCase(text, AbslUnparseFlag(candidate))) {
      *value = candidate;
      // On a match the error text is left alone; without one, the value is.
      return true;
    }
  }
  *error = "unknown value for enumeration";
  return false;
}

std::string AbslUnparseFlag(UseCommandQueuesValue value) {
  switch (value) {
    case UseCommandQueuesValue::kDefault:
      return "default";
    case UseCommandQueuesValue::kTrue:
      return "true";
    case UseCommandQueuesValue::kFalse:
      return "false";
  }
  // Reached only by a number outside the enumeration, which AbslParseFlag wouldn't read back.
  return std::to_string(static_cast<int32_t>(value));
}

}  // namespace korvane
