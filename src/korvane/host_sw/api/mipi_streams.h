#ifndef KORVANE_HOST_SW_API_MIPI_STREAMS_H_
#define KORVANE_HOST_SW_API_MIPI_STREAMS_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace imx_internal {

// Finds out what camera links must be told about the streams of a pipeline, one
// by one. Those that come in through one link share its memory.
class MipiStreamConfigurator {
 public:
  // The description must outlive the configurator.
  explicit MipiStreamConfigurator(const common::hardware::IpuDescription& ipu)
      : ipu_(ipu) {}

  // Of a transfer from or to a link. Fails if no link can do this.
  util::StatusOr<ImxCompiledGraph::MipiStream> Configure(
      const ImxNode& node, const korvane::PipelineStage& transfer,
      int32_t channel_id);

 private:
  const common::hardware::IpuDescription& ipu_;
  std::map<int32_t, int32_t> next_segments_;  // By interface.
};

// Whether the transfer hands its image on to another one, or gets it from one.
bool IsDirectMipiTransfer(const korvane::PipelineStage& transfer);

// The stripe height of such transfers.
inline constexpr int32_t kDirectMipiStripeHeight = 16;

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_MIPI_STREAMS_H_
