#ifndef IPU_RUNTIME_PIPELINE_GRAPH_H_
#define IPU_RUNTIME_PIPELINE_GRAPH_H_

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "ipu_runtime/pipeline_run.h"
#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// What the host API needs to compile a pipeline, and what comes of it. Deletes
// all of it at its end.
//
//   PipelineGraph graph(std::move(run));
//   if (graph.CreateNodes(user_context) != 0 ||
//       graph.Compile(user_context, ir, device) != 0 ||
//       graph.CreateJob() != 0) ...
//
// Functions return 0, or kFailure after a report.
class PipelineGraph {
 public:
  explicit PipelineGraph(PipelineRun run) : run_(std::move(run)) {}
  ~PipelineGraph();
  PipelineGraph(const PipelineGraph&) = delete;
  PipelineGraph& operator=(const PipelineGraph&) = delete;

  int CreateNodes(void* user_context);
  int Compile(void* user_context, const PipelineIr& ir, ImxDevice* device);
  int CreateJob();
  // Buffers and all values that are not compiled in.
  int BindParameters();
  int FitToImages();

  ImxJob* job() const { return job_; }

  // --- For those who compile

  const PipelineRun& run() const { return run_; }
  const std::vector<ImxNode*>& nodes() const { return nodes_; }
  // Valid as long as this object and its nodes.
  std::vector<const char*> GetNodeNames() const;
  int32_t num_nodes() const { return static_cast<int32_t>(nodes_.size()); }
  void set_graph(ImxGraph* graph) { graph_ = graph; }

 private:
  int CreateTransferNode(void* user_context,
                         const PipelineParameter& parameter);
  int CreateInternalNode(const InternalBuffer& buffer);
  void AddNode(const std::string& name, ImxNode* node);
  const InternalBuffer* FindInternalBuffer(const std::string& name) const;

  const PipelineRun run_;
  std::vector<ImxNode*> nodes_;  // First those of transferred parameters.
  std::vector<std::string> node_names_;
  ImxGraph* graph_ = nullptr;
  ImxCompiledGraph* compiled_graph_ = nullptr;
  ImxJob* job_ = nullptr;
};

// Takes a graph that was made in advance or, if another run has it, compiles
// one. Null after a failure.
ImxCompiledGraph* CreateStaticGraph(void* user_context, const PipelineIr& ir,
                                    const ImxCompileGraphInfo& info,
                                    PipelineGraph* graph);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PIPELINE_GRAPH_H_
