/*
 * Looks up stages and buffers of a PipelineGraph without changing it. The two searches by name go
 * through the maps in the order of ids, as protobuf maps have no fixed order of their own, which
 * makes their answers repeatable.
 */
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"

#include "base/check.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

namespace pipeline_ir {

std::pair<int32_t, const Stage*> FindTransferStageByName(
    std::string_view name, const PipelineGraph& graph) {
  for (const auto* entry : SortedMapEntries(graph.stage_map())) {
    const Stage& stage = entry->second;
    // Of several transfers with this name, the one with the smallest id is returned.
    if (stage.has_transfer() && stage.transfer().name() == name) {
      return {entry->first, &stage};
    }
  }
  return {-1, nullptr};
}

int32_t GetReaderIndex(int32_t buffer_id, int32_t stage_id,
                       const PipelineGraph& graph) {
  const auto& readers =
      FindOrDie(graph.buffer_map(), buffer_id).reader_stage_id();
  CHECK(std::find(readers.begin(), readers.end(), stage_id) != readers.end())
      << "Invalid reader stage id: " << stage_id << " for buffer " << buffer_id;
  // Order in the list does not matter: among readers 9, 4 and 7, stage 7 has index 1.
  return std::count_if(readers.begin(), readers.end(),
                       [=](int32_t reader) { return reader < stage_id; });
}

std::vector<int32_t> FindBuffersWithNamePrefix(std::string_view prefix,
                                               const PipelineGraph& graph) {
  std::vector<int32_t> ids;
  for (const auto* entry : SortedMapEntries(graph.buffer_map())) {
    // A name shorter than the prefix does not match; an empty prefix matches every name.
    if (entry->second.name().compare(0, prefix.size(), prefix) == 0) {
      ids.push_back(entry->first);
    }
  }
  return ids;
}

bool IsImageBuffer(const Buffer& buffer) {
  return buffer.kind() == Buffer::INPUT_OUTPUT ||
         buffer.kind() == Buffer::ACCUMULATOR;
}

}  // namespace pipeline_ir
