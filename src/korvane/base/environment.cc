/*
 * Reads a yes-or-no setting from the environment and falls back to the default unless the text can
 * be parsed.
 */
#include "korvane/base/environment.h"

#include <cstdlib>

#include "absl/strings/numbers.h"
#include "base/log.h"

namespace base {

bool GetEnv(const char* name, bool default_value) {
  const char* const text = std::getenv(name);
  if (text == nullptr) return default_value;
  // Read only after parsing has succeeded, so it needs no initial value.
  bool value;
  if (absl::SimpleAtob(text, &value)) return value;
  LOG(ERROR) << "Could not parse environment variable as bool: " << name << "='"
             << text << "'";
  return default_value;
}

}  // namespace base
