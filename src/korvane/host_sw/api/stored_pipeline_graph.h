#ifndef KORVANE_HOST_SW_API_STORED_PIPELINE_GRAPH_H_
#define KORVANE_HOST_SW_API_STORED_PIPELINE_GRAPH_H_

#include <memory>
#include <vector>

#include "korvane/compiler/mapping/buffer_paddings.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/host_sw/api/proto/pipeline_graph.pb.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// The pipeline that a graph was compiled from, as the graph's file keeps it:
// what has a place on the image processor, and which elements every stage uses.
// Stages lose their code, as the graph has it in machine words.
namespace imx_internal {

// A pipeline with its programs.
struct PipelineBundle {
  std::vector<std::unique_ptr<korvane::Program>> programs;
  korvane::Pipeline pipeline;
};

precompiled_graph_proto::PipelineGraph PipelineToProto(
    const korvane::Pipeline& pipeline);

// Refuses what contradicts itself: files may be damaged.
util::StatusOr<std::unique_ptr<PipelineBundle>> ProtoToPipeline(
    const precompiled_graph_proto::PipelineGraph& stored);

// Tells a pipeline from there what lies around the host's images. Its programs
// may have chosen something else, which stays.
util::Status SetBorders(const std::vector<korvane::mapping::GraphImage>& images,
                        const precompiled_graph_proto::PipelineGraph& stored,
                        korvane::Pipeline* pipeline);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STORED_PIPELINE_GRAPH_H_
