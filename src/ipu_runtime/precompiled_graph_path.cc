/*
 * Reads developers' settings from the environment anew at each call, with a default for each.
 */
#include "ipu_runtime/precompiled_graph_path.h"

#include <cstdlib>

namespace ipu_runtime {
namespace {

// The default stands in for an unset variable only; one that is set but empty stays empty.
std::string GetSetting(const char* name, const char* default_value) {
  const char* const value = std::getenv(name);
  return value != nullptr ? value : default_value;
}

}  // namespace

std::string GetPrecompiledGraphRoot() {
  return GetSetting("HL_IPU_PRECOMPILED_GRAPH_PATH", "");
}

std::string GetPrecompiledGraphMode() {
  return GetSetting("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", "none");
}

std::string GetPrecompiledGraphVerification() {
  return GetSetting("HL_IPU_VERIFY_PRECOMPILED_GRAPH", "all");
}

// Only the exact text "true" counts; "1" or "True" do not.
bool AreStoredGraphsNumbered() {
  return GetSetting("HL_IPU_GENERATE_UNIQUE_PRECOMPILED_GRAPH", "") == "true";
}

std::string GetProgramBinaryFolder(const std::string& root) {
  return root + "/imx_bpisa_dir";
}

}  // namespace ipu_runtime
