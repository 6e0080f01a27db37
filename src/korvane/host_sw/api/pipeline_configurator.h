#ifndef KORVANE_HOST_SW_API_PIPELINE_CONFIGURATOR_H_
#define KORVANE_HOST_SW_API_PIPELINE_CONFIGURATOR_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/mapping/striping.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace imx_internal {

// Finds out what an image processor must be told for a compiled pipeline with
// the shape that it has now, which is that of a whole image or of a stripe:
//
//   PipelineConfigurator configurator(pipeline, mapping, options, *graph);
//   ASSIGN_OR_RETURN(StripeConfig config, configurator.Configure(stripe_id));
//
// The graph must have its device, application and nodes. Shapes follow from the
// host's images, so what they make impossible gives an error. All arguments
// must outlive the configurator.
//
// korvane::StripeConfigurationGenerator does the same for pipelines whose
// programs come as machine words.
class PipelineConfigurator {
 public:
  PipelineConfigurator(const korvane::Pipeline& pipeline,
                       const korvane::mapping::PipelineMapping& mapping,
                       const korvane::translation::TranslatorOptions& options,
                       const ImxCompiledGraph& graph);

  util::StatusOr<korvane::StripeConfig> Configure(int32_t stripe_id) const;

 private:
  util::Status CheckChains(const korvane::StripeConfig& config) const;
  void AddProgram(const korvane::PipelineStage& stage,
                  korvane::StripeConfig* config) const;
  util::Status AddTransfer(const ImxCompiledGraph::TransferNode& node,
                           korvane::StripeConfig* config) const;
  util::StatusOr<korvane::DmaChannelInfo> DescribeDirectTransfer(
      const korvane::PipelineStage& transfer) const;
  util::Status AddLineBuffer(const korvane::PipelineBuffer& buffer,
                             int32_t slice_id,
                             korvane::StripeConfig* config) const;
  util::Status ApplyOverrides(const ImxCompiledGraph::TransferNode& node,
                              korvane::StripeConfig* config) const;

  // What depends on whether cameras are in a hurry.
  void SetPace(const ImxNode& node, korvane::DmaChannelInfo* channel) const;

  const korvane::Pipeline& pipeline_;
  const korvane::mapping::PipelineMapping& mapping_;
  const korvane::translation::TranslatorOptions& options_;
  const ImxCompiledGraph& graph_;
  const common::hardware::IpuDescription& ipu_;
  const bool has_camera_;  // That sends images.
};

// The same for all stripes of a graph.
util::StatusOr<ImxCompiledGraph::Stripes> ConfigureStripes(
    const std::vector<korvane::mapping::Stripe>& stripes,
    const korvane::mapping::PipelineMapping& mapping,
    const korvane::translation::TranslatorOptions& options,
    const ImxCompiledGraph& graph, korvane::Pipeline* pipeline);

// Gives each node the DMA channels that move its image, as for this stripe, or
// the camera's stream.
util::Status ConnectNodes(const korvane::Pipeline& pipeline,
                          const korvane::mapping::PipelineMapping& mapping,
                          const korvane::StripeConfig& stripe,
                          ImxCompiledGraph* graph);

// The transfer that moves a node's image. Null if there is none.
const korvane::PipelineStage* FindTransfer(
    const ImxCompiledGraph::TransferNode& node,
    const korvane::Pipeline& pipeline);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PIPELINE_CONFIGURATOR_H_
