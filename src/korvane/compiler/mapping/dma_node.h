#ifndef KORVANE_COMPILER_MAPPING_DMA_NODE_H_
#define KORVANE_COMPILER_MAPPING_DMA_NODE_H_

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "korvane/compiler/mapping/target_node.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// The DMA unit, which runs all stages that transfer images into a pipeline or
// out of it. Their channels are those that the device has got.
class DmaNode final : public TargetNode {
 public:
  // General channels transfer from and to memory, the others from and to
  // cameras.
  DmaNode(const common::hardware::DmaDescription& dma,
          const common::hardware::MipiDescription& mipi,
          std::vector<int32_t> general_channels,
          std::vector<int32_t> mipi_channels);

  const common::hardware::DmaDescription& description() const { return dma_; }

  // In ascending order.
  const std::vector<int32_t>& general_channels() const {
    return general_channels_;
  }
  const std::vector<int32_t>& mipi_channels() const { return mipi_channels_; }

  bool IsLbpSpanningSupported() const override {
    return dma_.lbp_spanning_supported;
  }

  // Gives all mapped stages their channels. Cameras decide on theirs; gather
  // transfers, of which two belong together, get an even one and the next.
  // Fails if the device has too few.
  util::Status AllocateChannels();
  // The stage must have some.
  const std::vector<int32_t>& GetChannelIds(const PipelineStage& stage) const;
  int32_t NumberOfChannelsUsed(const PipelineStage& stage) const;
  util::Status VerifyAllocation() const override;
  void ClearMapping() override;

  std::string ToString() const override;
  std::string AllocationToString() const override;

 private:
  util::Status AssignMipiChannels();
  // Returns the general channels that are left.
  util::StatusOr<std::vector<int32_t>> AssignGatherChannels();
  util::Status AssignGeneralChannels(const std::vector<int32_t>& free_channels);

  const common::hardware::DmaDescription dma_;
  const common::hardware::MipiDescription mipi_;
  std::vector<int32_t> general_channels_;
  std::vector<int32_t> mipi_channels_;
  std::map<const PipelineStage*, std::vector<int32_t>> channel_ids_;
};

// Whether a transfer hands its image on to another one, without a line buffer:
// into the pipeline to one that writes memory, or out of it from a camera.
bool IsDirectInputTransfer(const PipelineStage& input);
bool IsDirectMipiOutputTransfer(const PipelineStage& output);

// The number of the stream that a channel carries. The channel must be one of
// the interface.
int32_t MipiInputStreamForChannel(
    const common::hardware::MipiInterfaceDescription& interface,
    int32_t channel_id);
int32_t MipiOutputStreamForChannel(
    const common::hardware::MipiInterfaceDescription& interface,
    int32_t channel_id);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_DMA_NODE_H_
