/*
 * Answers questions about edges and alignments by going from stage and buffer ids to node ids,
 * since edges and alignments are stored by node. A stage may map to several nodes, one for each
 * copy, while a buffer maps to one. FindEdge does the search for both directions: the index map
 * selects incoming or outgoing edges, and a member function pointer reads the end that must be the
 * buffer. The Find functions return null when nothing matches, and the Get functions die instead.
 * Results point into the info, so they hold only while it lives unchanged.
 */
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"

#include "base/check.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

namespace pipeline_ir {
namespace {

using DataEdge = PipelineReshapeInfo::DataEdge;

// The first edge in the lists of the stage's nodes whose other end is the
// buffer's node.
const DataEdge* FindEdge(
    int32_t buffer_id, int32_t stage_id,
    const google::protobuf::Map<int32_t, IntegerList>& edge_index_map,
    int32_t (DataEdge::*other_end)() const, const PipelineReshapeInfo& info) {
  const IntegerList* const nodes = FindOrNull(info.stage_node_map(), stage_id);
  const int32_t* const buffer_node =
      FindOrNull(info.buffer_node_map(), buffer_id);
  if (nodes == nullptr || buffer_node == nullptr) return nullptr;
  for (const int32_t node : nodes->entry()) {
    const IntegerList* const indices = FindOrNull(edge_index_map, node);
    // A node without edges in this direction may be absent from the map.
    if (indices == nullptr) continue;
    // The lists hold positions in the info's edge list; their order here decides which edge counts
    // as first.
    for (const int32_t index : indices->entry()) {
      const DataEdge& edge = info.edge(index);
      if ((edge.*other_end)() == *buffer_node) return &edge;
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
  // entry(0) below needs at least one node, and a stage may be listed with none.
  CHECK_GT(nodes.entry_size(), 0) << "for stage " << stage_id;
  return FindOrDie(info.stage_post_alignments(), nodes.entry(0));
}

const DataEdge* FindInputEdge(int32_t buffer_id, int32_t stage_id,
                              const PipelineReshapeInfo& info) {
  return FindEdge(buffer_id, stage_id, info.incoming_edge_index_map(),
                  &DataEdge::source_id, info);
}

const DataEdge* FindOutputEdge(int32_t buffer_id, int32_t stage_id,
                               const PipelineReshapeInfo& info) {
  return FindEdge(buffer_id, stage_id, info.outgoing_edge_index_map(),
                  &DataEdge::dest_id, info);
}

const StreamingCoordinateTransformParameters& GetInputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info) {
  const DataEdge* const edge = FindInputEdge(buffer_id, stage_id, info);
  CHECK(edge != nullptr) << "Cannot find edge: stage " << stage_id
                         << ", input buffer id " << buffer_id;
  return edge->coordinate_parameters();
}

const StreamingCoordinateTransformParameters& GetOutputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info) {
  const DataEdge* const edge = FindOutputEdge(buffer_id, stage_id, info);
  CHECK(edge != nullptr) << "Cannot find edge: stage " << stage_id
                         << ", output buffer id " << buffer_id;
  return edge->coordinate_parameters();
}

}  // namespace pipeline_ir
