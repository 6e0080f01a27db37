#ifndef KORVANE_HOST_SW_API_PIPELINE_NAMES_H_
#define KORVANE_HOST_SW_API_PIPELINE_NAMES_H_

#include <string>
#include <string_view>

// What names tell about the symbols of a compiled pipeline.
namespace imx_internal {

// Whether the compiler has made the symbol, so that no user sets it.
bool IsGeneratedSymbolName(std::string_view name);

// A 32-bit parameter has a symbol for each half: "gain.lo" and "gain.hi".
bool IsSplitSymbolName(std::string_view name);
std::string BaseSymbolName(std::string_view name);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PIPELINE_NAMES_H_
