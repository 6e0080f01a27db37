#include "korvane/apps/halide/common/simulator_options.h"

#include <cstdlib>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_split.h"
#include "base/flags.h"
#include "base/log.h"
#include "ipu_runtime/ipu_hardware.h"

DEFINE_FLAG(bool, dump_to_lumbra, false,
            "Dump simulator outputs to $TEST_UNDECLARED_OUTPUTS.");

namespace korvane::halide {
namespace {

constexpr char kDumpPath[] = "dump_path";

using Options = std::vector<std::pair<std::string, std::string>>;

// Nothing, with the reason in the log, after an error.
std::optional<Options> ParseSimulatorOptions(const std::string& text) {
  Options options;
  if (text.empty()) return options;
  for (const std::string& option :
       std::vector<std::string>(absl::StrSplit(text, ','))) {
    if (option.empty()) {
      LOG(ERROR) << "Empty option specified or hanging comma at end of string";
      return std::nullopt;
    }
    const std::vector<std::string> parts = absl::StrSplit(option, ':');
    if (parts.size() != 2) {
      LOG(ERROR) << "Incorrect simulator option formatting: " << option
                 << "\nUsage: "
                    "--simulator_options=<key0>:<val0>,<key1>:<val1>,... ";
      return std::nullopt;
    }
    options.emplace_back(parts[0], parts[1]);
  }
  return options;
}

}  // namespace

void ApplySimulatorOptions(const std::string& text) {
  const bool dumps_to_test_outputs = FlagValue(FLAGS_dump_to_lumbra);
  for (const auto& [key, value] :
       ParseSimulatorOptions(text).value_or(Options())) {
    if (key == kDumpPath && dumps_to_test_outputs) {
      LOG(ERROR)
          << "Cannot specify both --dump_to_lumbra and --dump_path options";
    } else {
      add_simulator_option(key.c_str(), value.c_str());
    }
  }
  if (!dumps_to_test_outputs) return;
  const char* const folder = std::getenv("TEST_UNDECLARED_OUTPUTS_DIR");
  if (folder == nullptr) {
    LOG(WARNING) << "$TEST_UNDECLARED_OUTPUTS_DIR is not defined, "
                    "--dump_to_lumbra option is ignored";
    return;
  }
  add_simulator_option(kDumpPath, folder);
}

}  // namespace korvane::halide
