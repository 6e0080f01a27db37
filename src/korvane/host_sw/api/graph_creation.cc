/*
 * Turns a serialized pipeline and the caller's named nodes into a graph whose pipeline is still to
 * be compiled. The bytes are parsed first, then the nodes are checked for duplicates and recorded
 * in the new graph, and BuildPipeline fills a pipeline from both: first the programs, then one DMA
 * stage for each node that is a transfer. The graph stays in a unique_ptr until everything has
 * succeeded, so an early return frees it and leaves the caller's pointer unwritten.
 */
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "base/log.h"
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_construction.h"
#include "korvane/compiler/representation/pipeline_parser.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/static_graph.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

// Graphs of programs that this library has yet to compile.

using imx_internal::NodeKind;
using korvane::DmaOperation;
using korvane::Pipeline;

namespace {

util::StatusOr<std::unique_ptr<DmaOperation>> MakeTransfer(
    const std::string& name, const ImxNode& node) {
  auto transfer = std::make_unique<DmaOperation>();
  // The image's own name goes on the side that faces the programs: a transfer of an input writes
  // to it, one of an output reads from it. The other side gets an internal name derived from the
  // same name and the direction.
  transfer->name = korvane::mapping::MakeInternalNodeName(name, node.is_input);
  (node.is_input ? transfer->output_name : transfer->input_name) = name;
  ASSIGN_OR_RETURN(transfer->buffer, imx_internal::DescribeProgramImage(node));
  ASSIGN_OR_RETURN(transfer->transfer_description,
                   imx_internal::DescribeTransferImage(node, {}));
  ASSIGN_OR_RETURN(const base::ImageRegion image,
                   imx_internal::GetImageRegion(node.parameter_type.shape));
  transfer->origin = {static_cast<int32_t>(image.left),
                      static_cast<int32_t>(image.top)};
  transfer->num_dimensions = node.parameter_type.shape.dimensions;
  transfer->stripe_height = node.dma_stripe_height;
  transfer->skip_configure_dma = node.overrides.skip_configure_dma != 0;
  return transfer;
}

util::Status AddTransfer(const std::string& name, const ImxNode& node,
                         Pipeline* pipeline) {
  ASSIGN_OR_RETURN(std::unique_ptr<DmaOperation> transfer,
                   MakeTransfer(name, node));
  // The calculator itself is thrown away; it is created only to learn whether it accepts the
  // transfer. This must happen before AddDmaStage, which takes the transfer over.
  if (node.kind == NodeKind::kMipiTransfer) {
    const auto stream = korvane::MipiParameterValuesCalculator::Create(
        *transfer->transfer_description);
    if (!stream.ok()) return stream.status();
  }
  korvane::PipelineStage* const stage =
      pipeline->AddDmaStage(std::move(transfer));
  if (node.kind == NodeKind::kMipiTransfer) {
    stage->set_mipi_interface(node.mipi.mipi_link_id);
  }
  return util::OkStatus();
}

util::Status BuildPipeline(const pipeline_ir::PipelineIr& ir,
                           const imx_internal::NamedNodes& nodes,
                           Pipeline* pipeline) {
  RETURN_IF_ERROR(korvane::AddProgramsFromPipelineIr(ir, pipeline));
  for (const auto& [name, node] : nodes) {
    // Other nodes get no stage here but stay among the graph's nodes.
    if (!node->IsTransfer()) continue;
    RETURN_IF_ERROR(AddTransfer(name, *node, pipeline)) << "for " << name;
  }
  korvane::AddDmaStagesForPrograms(pipeline);
  return korvane::FinalizePipeline(pipeline);
}

}  // namespace

ImxError ImxCreateGraphFromPipelineIr(const char* cluster_name,
                                      const void* pipeline_ir,
                                      size_t pipeline_ir_size,
                                      ImxNode* const* nodes,
                                      const char* const* node_names,
                                      int32_t node_count, ImxGraph** graph) {
  auto new_graph = std::make_unique<ImxGraph>(cluster_name);
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::GRAPH_CREATE, "Create graph",
       new_graph->name});
  pipeline_ir::PipelineIr ir;
  // A parse error is passed on as it is, while the failures below become IMX_INVALID_ARGUMENT.
  const ImxError error =
      imx_internal::ParsePipeline(pipeline_ir, pipeline_ir_size, &ir);
  if (error != IMX_SUCCESS) return error;
  std::set<const ImxNode*> transfers;
  // The direction is part of the key, so an input and an output may both be called __image, but
  // two inputs may not.
  std::set<std::pair<std::string, bool>> names;
  for (int32_t i = 0; i < node_count; ++i) {
    // Nodes that are no transfers skip both checks. A node given twice is refused even under two
    // different names.
    if (nodes[i]->IsTransfer() &&
        (!transfers.insert(nodes[i]).second ||
         !names.emplace(node_names[i], nodes[i]->is_input).second)) {
      LOG(ERROR) << "Two images have the same node or name: " << node_names[i];
      return IMX_INVALID_ARGUMENT;
    }
    new_graph->nodes.emplace_back(node_names[i], nodes[i]);
  }
  new_graph->programs.reset(new Pipeline);
  const util::Status status =
      BuildPipeline(ir, new_graph->nodes, new_graph->programs.get());
  if (!status.ok()) {
    LOG(ERROR) << "ImxTavikCreateGraph: couldn't parse pipeline from PIR, "
                  "error='"
               << status << "'";
    return IMX_INVALID_ARGUMENT;
  }
  *graph = new_graph.release();
  return IMX_SUCCESS;
}
