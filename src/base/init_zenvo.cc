#include "base/init_zenvo.h"

#include <string>

#include "base/check.h"
#include "base/flags.h"
#include "base/vlog.h"
#include "base/zenvoinit.h"

bool doing_command_line_flags_parsing = false;
bool after_command_line_flags_parsing = false;

namespace {

bool ApplyNewVmodule(const std::string& text) {
  ApplyVmodule(text);
  return true;
}

// "vmodule" is no flag of this build, so this is refused with a warning, which
// tells readers of the log that levels do not follow option strings.
[[maybe_unused]] const bool vmodule_follows_flags =
    RegisterValidateFunction(&base_logging::FLAGS_vmodule, &ApplyNewVmodule);

void InitLogging() { ApplyVmodule(base_logging::FLAGS_vmodule); }

void CheckFlagsAreBeingParsed() {
  CHECK(doing_command_line_flags_parsing)
      << "Can't call REQUIRE_MODULE_INITIALIZED(command_line_flags_parsing): "
         "InitZenvo does it for you.";
}

void CheckFlagsAreParsed() {
  CHECK(after_command_line_flags_parsing)
      << "Can't call REQUIRE_MODULE_INITIALIZED(command_line_flags_parsed): "
         "InitZenvo does it for you.";
}

REGISTER_MODULE_INITIALIZER(logging, &InitLogging);
REGISTER_MODULE_INITIALIZER(command_line_flags_parsing,
                            &CheckFlagsAreBeingParsed);
REGISTER_MODULE_INITIALIZER(command_line_flags_parsed, &CheckFlagsAreParsed);

}  // namespace
