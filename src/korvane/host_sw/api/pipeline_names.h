#ifndef KORVANE_HOST_SW_API_PIPELINE_NAMES_H_
#define KORVANE_HOST_SW_API_PIPELINE_NAMES_H_

#include <string>
#include <string_view>
#include <vector>

#include "korvane/compiler/representation/pipeline.h"
#include "util/task/statusor.h"

// What names tell about a compiled pipeline.
namespace imx_internal {

// Whether the compiler has made the symbol, so that no user sets it.
bool IsGeneratedSymbolName(std::string_view name);

// A 32-bit parameter has a symbol for each half: "gain.lo" and "gain.hi".
bool IsSplitSymbolName(std::string_view name);
std::string BaseSymbolName(std::string_view name);

// The transfers of these names, in the same order. All must be there.
util::StatusOr<std::vector<korvane::PipelineStage*>>
FindDmaStagesForTransferNodes(const std::vector<std::string>& names,
                              const korvane::Pipeline& pipeline);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PIPELINE_NAMES_H_
