/*
 * Sorts symbol names by their text alone: generated parts may stand anywhere in a name, halves are
 * told by its ending.
 */
#include "korvane/host_sw/api/pipeline_names.h"

#include <algorithm>
#include <iterator>

namespace imx_internal {
namespace {

// The closing dots matter: "blur.start.0" matches, "blur.start" does not.
constexpr std::string_view kGeneratedParts[] = {
    ".start.",  ".end.",     ".step.",         ".input.",
    ".output.", ".padding.", ".update_bound.", ".ipu_params"};
constexpr size_t kEndingLength = 3;

}  // namespace

bool IsGeneratedSymbolName(std::string_view name) {
  return std::any_of(std::begin(kGeneratedParts), std::end(kGeneratedParts),
                     [name](std::string_view part) {
                       return name.find(part) != std::string_view::npos;
                     });
}

bool IsSplitSymbolName(std::string_view name) {
  // Without this, the subtraction below would wrap around for names such as "lo".
  if (name.size() < kEndingLength) return false;
  const std::string_view ending = name.substr(name.size() - kEndingLength);
  return ending == ".hi" || ending == ".lo";
}

std::string BaseSymbolName(std::string_view name) {
  if (IsSplitSymbolName(name)) name.remove_suffix(kEndingLength);
  return std::string(name);
}

}  // namespace imx_internal
