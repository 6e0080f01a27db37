#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"

#include "base/check.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

namespace pipeline_ir {
namespace {

using DataEdge = PipelineReshapeInfo::DataEdge;
using EdgeIndexMap = google::protobuf::Map<int32_t, IntegerList>;

// The first edge in the map's lists for the stage's nodes whose other end is
// the buffer's node; null if there is none.
const DataEdge* FindEdge(int32_t buffer_id, int32_t stage_id,
                         const EdgeIndexMap& edge_index_map,
                         int32_t (DataEdge::*other_end)() const,
                         const PipelineReshapeInfo& info) {
  const IntegerList& stage_nodes = FindOrDie(info.stage_node_map(), stage_id);
  const int32_t buffer_node = FindOrDie(info.buffer_node_map(), buffer_id);
  for (const int32_t node : stage_nodes.entry()) {
    for (const int32_t index : FindOrDie(edge_index_map, node).entry()) {
      const DataEdge& edge = info.edge(index);
      if ((edge.*other_end)() == buffer_node) return &edge;
    }
  }
  return nullptr;
}

}  // namespace

bool HasStage(int32_t stage_id, const PipelineReshapeInfo& info) {
  return info.stage_node_map().contains(stage_id);
}

const NodeAlignment& GetStagePostAlignment(int32_t stage_id,
                                           const PipelineReshapeInfo& info) {
  const IntegerList& nodes = FindOrDie(info.stage_node_map(), stage_id);
  CHECK_GT(nodes.entry_size(), 0) << "for stage " << stage_id;
  return FindOrDie(info.stage_post_alignments(), nodes.entry(0));
}

const StreamingCoordinateTransformParameters& GetInputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info) {
  const DataEdge* const edge =
      FindEdge(buffer_id, stage_id, info.incoming_edge_index_map(),
               &DataEdge::source_id, info);
  CHECK(edge != nullptr) << "Cannot find edge: stage " << stage_id
                         << ", input buffer id " << buffer_id;
  return edge->coordinate_parameters();
}

const StreamingCoordinateTransformParameters& GetOutputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info) {
  const DataEdge* const edge =
      FindEdge(buffer_id, stage_id, info.outgoing_edge_index_map(),
               &DataEdge::dest_id, info);
  CHECK(edge != nullptr) << "Cannot find edge: stage " << stage_id
                         << ", output buffer id " << buffer_id;
  return edge->coordinate_parameters();
}

}  // namespace pipeline_ir
