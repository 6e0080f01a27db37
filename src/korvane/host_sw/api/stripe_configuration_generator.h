#ifndef KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_GENERATOR_H_
#define KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_GENERATOR_H_

#include <cstdint>
#include <unordered_map>
#include <utility>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/api/pipeline_shape_symbols.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace korvane {

// Finds out what an image processor must be told for one stripe of an image:
//
//   StripeConfigurationGenerator generator(ir, ipu, image_shape, stripe_shape);
//   ASSIGN_OR_RETURN(StripeConfig config, generator.Generate(stripe_id));
//
// The pipeline must be valid. Shapes follow from the host's images, so what
// they make impossible gives an error. All arguments must outlive the
// generator.
class StripeConfigurationGenerator {
 public:
  StripeConfigurationGenerator(const pipeline_ir::PipelineIr& ir,
                               const common::hardware::IpuDescription& ipu,
                               const pipeline_ir::PipelineShape& image_shape,
                               const pipeline_ir::PipelineShape& stripe_shape)
      : ir_(ir),
        ipu_(ipu),
        image_shape_(image_shape),
        stripe_shape_(stripe_shape) {}

  util::StatusOr<StripeConfig> Generate(int32_t stripe_id);

 private:
  using ChannelRegion = std::pair<int32_t, base::ImageRegion>;  // Of a buffer.
  struct Place;  // Of a line buffer.

  util::StatusOr<int32_t> ComputeFbOffset(int32_t buffer_id) const;
  util::Status AddProgram(int32_t stage_id, StripeConfig* config) const;
  void AddEdges(int32_t stage_id, ShapeSymbols* symbols) const;
  util::Status AddTransfer(int32_t stage_id, StripeConfig* config) const;
  util::Status AddLineBuffer(int32_t buffer_id, StripeConfig* config,
                             std::vector<Place>* places) const;
  util::Status MakeRoom(std::vector<Place> places) const;

  util::StatusOr<std::vector<ChannelRegion>> GetInputRegions(
      int32_t stage_id) const;
  util::StatusOr<std::vector<ChannelRegion>> GetOutputRegions(
      int32_t stage_id) const;
  util::Status AlignRegions(int32_t stage_id,
                            std::vector<ChannelRegion>* regions) const;

  base::ImageRegion GetImage(int32_t buffer_id, int32_t writer_id) const;

  // Images change with the stripe, parameters don't.
  const pipeline_ir::PipelineShape& ShapeFor(int32_t buffer_id) const;

  const pipeline_ir::PipelineIr& ir_;
  const common::hardware::IpuDescription& ipu_;
  const pipeline_ir::PipelineShape& image_shape_;
  const pipeline_ir::PipelineShape& stripe_shape_;
  std::unordered_map<int32_t, int32_t> fb_offsets_;  // Of sliding buffers.
};

}  // namespace korvane

#endif  // KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_GENERATOR_H_
