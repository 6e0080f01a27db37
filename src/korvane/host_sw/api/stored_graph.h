#ifndef KORVANE_HOST_SW_API_STORED_GRAPH_H_
#define KORVANE_HOST_SW_API_STORED_GRAPH_H_

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "korvane/host_sw/api/stored_records.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace imx_internal {

// A compiled graph from a file, which still lacks a device and the host's
// images:
//
//   ASSIGN_OR_RETURN(const auto stored, StoredGraph::Load(file, programs));
//   if (IsMatch(stored->Compare(nodes, info))) {
//     ASSIGN_OR_RETURN(graph, stored->CreateGraph(nodes, info.device));
//   }
//
// Several graphs may be made of it, also at once.
class StoredGraph {
 public:
  // Refuses what contradicts itself: files may be damaged.
  static util::StatusOr<std::unique_ptr<StoredGraph>> Load(
      const std::string& path, const std::string& program_folder);

  // Whether it works with these images on that device. If not, the log says
  // why.
  ImxFindPcgResult Compare(const NamedNodes& nodes,
                           const ImxCompileGraphInfo& info) const;

  // For images and a device with which it works.
  util::StatusOr<std::unique_ptr<ImxCompiledGraph>> CreateGraph(
      const NamedNodes& nodes, ImxDevice* device) const;

 private:
  using Message = precompiled_graph_proto::PrecompiledGraph;

  util::Status LoadPrograms(const Message& message, const std::string& folder);
  util::Status LoadNodes(const Message& message);
  util::Status CheckChannels() const;
  util::Status LoadPipeline(Message* message);
  util::Status LoadLayout(const Message& message);
  util::Status LoadStripes(const Message& message);

  // Null if there is none.
  const StoredNode* FindNode(const std::string& name,
                             const ImxNode& node) const;
  bool HasResources(ImxDevice* device) const;
  bool HasSameParameters(const ImxCompileGraphInfo& info) const;
  ImxFindPcgResult CompareImages(const NamedNodes& nodes) const;
  bool HasSameImages(const NamedNodes& nodes,
                     int32_t first_dimension = 0) const;
  // Of all images, or of those whose borders are part of a program.
  bool HasSameBorders(const NamedNodes& nodes,
                      bool only_compiled = false) const;

  std::string name_;
  std::optional<int32_t> device_hash_;  // Older files may not have it.
  std::map<int32_t, ImxCompiledGraph::Program> programs_;
  std::vector<StoredNode> nodes_;
  std::set<int32_t> line_buffer_pools_;
  // Nothing if the file doesn't say.
  std::optional<std::map<std::string, int64_t>> early_parameters_;

  // A graph from a pipeline of machine words is made as from that pipeline.
  pipeline_ir::PipelineIr pipeline_;

  // Others have this.
  std::unique_ptr<korvane::mapping::CompiledApplication> application_;
  std::shared_ptr<const ImxCompiledGraph::Stripes> stripes_;
  std::shared_ptr<const PipelineLayout> layout_;
  bool can_resize_ = false;
};

// Whether the stored graph can be used.
inline bool IsMatch(ImxFindPcgResult result) {
  return result == IMX_PCG_EQUAL_DIMENSIONS ||
         result == IMX_PCG_SMALLER_THAN_MAXIMUM;
}

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STORED_GRAPH_H_
