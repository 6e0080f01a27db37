/*
 * Turns one run of a pipeline into host API objects: nodes for the images and internal buffers, a
 * compiled graph over them, and a job that gets the buffers and values. The steps build on each
 * other: nodes first, then the graph, the job, the binding, and last the fit to the image sizes.
 * Early parameters go into compilation, late ones into the job. Nodes and their names are kept in
 * two lists with the same order, by which both compilation and binding find them.
 */
#include "ipu_runtime/pipeline_graph.h"

#include <algorithm>
#include <deque>

#include "absl/strings/str_cat.h"
#include "absl/strings/strip.h"
#include "ipu_runtime/dynamic_graph.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/parameter_shape.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// Values of parameters, with the names that they are found by.
class Settings {
 public:
  // False after a report.
  bool Add(const PipelineParameter& parameter) {
    names_.push_back(parameter.GetSymbolName());
    // The setting keeps a pointer to the name, so the name has to be stored first. If there is no
    // setting, the name stays behind unused.
    const auto setting = GetSetting(parameter, names_.back().c_str());
    if (setting.has_value()) settings_.push_back(*setting);
    return setting.has_value();
  }

  const ImxParameterSetting* data() const { return settings_.data(); }
  int32_t size() const { return static_cast<int32_t>(settings_.size()); }

 private:
  // Appending to a deque leaves its elements in place. In a vector, strings would move when it
  // grows, and the settings would point to freed memory.
  std::deque<std::string> names_;  // They stay where they are.
  std::vector<ImxParameterSetting> settings_;
};

// A border within the image would hide what lies beyond. Only reports it.
void CheckBorder(void* user_context, const InternalBuffer& border,
                 const halide_buffer_t& image) {
  if (image.dimensions < 2) return;
  // The last coordinate that still belongs to the image, as the border's bounds are inclusive,
  // too: 640 pixels from 0 on end at 639. In 64 bits, so that the sum can't overflow.
  const auto last_of = [](const halide_dimension_t& d) {
    return int64_t{d.min} + d.extent - 1;
  };
  const halide_dimension_t &x = image.dim[0], &y = image.dim[1];
  if (x.min >= border.left && last_of(x) <= border.right &&
      y.min >= border.top && last_of(y) <= border.bottom) {
    return;
  }
  Report(absl::StrCat("Padding bounds on input buffer ", border.name,
                      " are inside the buffer bounds. Padding x[", border.left,
                      ", ", border.right, "] y[", border.top, ", ",
                      border.bottom, "]; buffer x[", x.min, ", ", last_of(x),
                      "] y[", y.min, ", ", last_of(y), "]. "),
         user_context);
}

}  // namespace

// Deletes in the reverse order of creation: the job was made from the compiled graph, and that
// from the nodes. Whatever a failed step has not created is null or not in the list, so a graph
// that is only half built can be destroyed as well.
PipelineGraph::~PipelineGraph() {
  if (job_ != nullptr) ImxDeleteJob(job_);
  if (compiled_graph_ != nullptr) ImxDeleteCompiledGraph(compiled_graph_);
  if (graph_ != nullptr) ImxDeleteGraph(graph_);
  for (ImxNode* const node : nodes_) ImxDeleteNode(node);
}

// Transferred parameters get the first nodes, in the order of the run, and internal buffers
// follow. BindParameters depends on this order. After a failure the nodes made so far stay in the
// list, and the destructor deletes them.
int PipelineGraph::CreateNodes(void* user_context) {
  for (const PipelineParameter& parameter : run_.parameters) {
    if (parameter.IsTransferred() &&
        CreateTransferNode(user_context, parameter) != 0) {
      return kFailure;
    }
  }
  for (const InternalBuffer& buffer : run_.internal_buffers) {
    if (CreateInternalNode(buffer) != 0) return kFailure;
  }
  return 0;
}

int PipelineGraph::CreateTransferNode(void* user_context,
                                      const PipelineParameter& parameter) {
  const InternalBuffer* const border = FindInternalBuffer(parameter.name);
  // Only inputs of dynamically compiled runs are compared with their border. The result doesn't
  // stop the run.
  if (border != nullptr && parameter.kind == PipelineParameter::kInput &&
      run_.compilation_mode == CompilationMode::kDynamic) {
    CheckBorder(user_context, *border, *parameter.buffer);
  }
  const auto info = GetTransferNodeInfo(parameter, border);
  ImxNode* node = nullptr;
  // This test has to come first, since the call behind it dereferences the info.
  if (!info.has_value() ||
      !Succeeds(ImxCreateTransferNode(&*info, &node),
                "ImxCreateTransferNode(&tni, node_handle)")) {
    return kFailure;
  }
  AddNode(parameter.GetSymbolName(), node);
  return 0;
}

int PipelineGraph::CreateInternalNode(const InternalBuffer& buffer) {
  const ImxCreateInternalNodeInfo info = GetInternalNodeInfo(buffer);
  ImxNode* node = nullptr;
  if (!Succeeds(ImxCreateInternalNode(&info, &node),
                "ImxCreateInternalNode(&pni, &node)")) {
    return kFailure;
  }
  // The prefix is the one that GetSymbolName gives to parameters, so all nodes are named alike.
  AddNode("__" + buffer.name, node);
  return 0;
}

// Takes over the node, which the destructor deletes. Both lists must grow together, because node i
// is known by name i.
void PipelineGraph::AddNode(const std::string& name, ImxNode* node) {
  nodes_.push_back(node);
  node_names_.push_back(name);
}

// The pointers lead into the stored names and are good until another node is added or the graph is
// destroyed.
std::vector<const char*> PipelineGraph::GetNodeNames() const {
  std::vector<const char*> names;
  for (const std::string& name : node_names_) names.push_back(name.c_str());
  return names;
}

const InternalBuffer* PipelineGraph::FindInternalBuffer(
    const std::string& name) const {
  const auto found =
      std::find_if(run_.internal_buffers.begin(), run_.internal_buffers.end(),
                   [&name](const InternalBuffer& buffer) {
                     // Parameters of images carry an ending that internal buffers don't:
                     // "gaussian_l0.buffer" finds "gaussian_l0". Names without it are compared as
                     // they are.
                     return buffer.name == absl::StripSuffix(name, ".buffer");
                   });
  return found != run_.internal_buffers.end() ? &*found : nullptr;
}

int PipelineGraph::Compile(void* user_context, const PipelineIr& ir,
                           ImxDevice* device) {
  Settings early;
  for (const PipelineParameter& parameter : run_.parameters) {
    if (!parameter.is_early) continue;
    // Early values are compiled in, and only scalars can be.
    if (!parameter.is_scalar())
      return ReportUnmet("param.is_scalar_parameter()");
    if (!early.Add(parameter)) return kFailure;
  }
  ImxOption striping;
  striping.key = IMX_OPTION_RUNTIME_STRIPING;
  striping.value.int64_value = 1;
  ImxCompileGraphInfo info;
  info.device = device;
  // The info only points to the settings and the option, which are local. It must not be used
  // after this function returns.
  info.parameter_settings = early.data();
  info.num_parameter_settings = early.size();
  info.options = &striping;
  info.num_options = 1;
  compiled_graph_ = run_.compilation_mode == CompilationMode::kStatic
                        ? CreateStaticGraph(user_context, ir, info, this)
                        : CreateDynamicGraph(user_context, ir, info, this);
  return compiled_graph_ != nullptr
             ? 0
             : ReportUnmet("context->imx_compiled_graph != NULL");
}

int PipelineGraph::CreateJob() {
  return Succeeds(
             ImxCreateJob(compiled_graph_, &job_),
             "ImxCreateJob(context->imx_compiled_graph, &(context->imx_job))")
             ? 0
             : kFailure;
}

int PipelineGraph::BindParameters() {
  std::vector<ImxTransferNodeBinding> bindings;
  Settings late;
  for (const PipelineParameter& parameter : run_.parameters) {
    if (parameter.IsTransferred()) {
      // The number of bindings so far is the index of the next node, as parameters that aren't
      // transferred have none. With an image, a scalar and another image, the second image gets
      // node 1.
      const auto binding = GetBinding(parameter, nodes_[bindings.size()]);
      if (!binding.has_value()) return kFailure;
      bindings.push_back(*binding);
    } else if (!parameter.is_early && !late.Add(parameter)) {
      return kFailure;
    }
  }
  // The late values are set only once the job has accepted its buffers. Their names and the list
  // itself live until the end of this function.
  return Succeeds(ImxSetJobBuffers(job_, bindings.data(),
                                   static_cast<int32_t>(bindings.size())),
                  "ImxSetJobBuffers(context->imx_job, buffer_configs, "
                  "num_buffers)") &&
                 Succeeds(ImxSetLateParameters(job_, late.data(), late.size()),
                          "ImxSetLateParameters(context->imx_job, imx_params, "
                          "num_imx_params)")
             ? 0
             : kFailure;
}

int PipelineGraph::FitToImages() {
  // The choice has to match the one in Compile, since static and dynamic graphs have separate
  // calls for this.
  const bool has_succeeded =
      run_.compilation_mode == CompilationMode::kStatic
          ? Succeeds(ImxStaticUpdateImageDimensionsIfNecessary(job_),
                     "ImxStaticUpdateImageDimensionsIfNecessary("
                     "context->imx_job)")
          : Succeeds(ImxUpdateImageDimensionsIfNecessary(job_),
                     "ImxUpdateImageDimensionsIfNecessary(context->imx_job)");
  return has_succeeded ? 0 : kFailure;
}

// Tries a graph made in advance first and compiles the program if there is none or it can't be
// had. So a failure to load one costs time but doesn't fail the run.
ImxCompiledGraph* CreateStaticGraph(void* user_context, const PipelineIr& ir,
                                    const ImxCompileGraphInfo& info,
                                    PipelineGraph* graph) {
  const std::string name = graph->run().GetGraphName();
  const std::vector<const char*> node_names = graph->GetNodeNames();
  ImxNode* const* const nodes = graph->nodes().data();
  ImxCompiledGraph* compiled_graph = nullptr;
  ImxPrecompiledGraphs* const graphs =
      IpuHardware::GetInstance().precompiled_graphs();
  if (graphs != nullptr) {
    const ImxError error = ImxStaticCreateCompiledGraph(
        graphs, name.c_str(), nodes, node_names.data(), graph->num_nodes(),
        &info, &compiled_graph);
    // On this way no ImxGraph is created, so there is none to hand over.
    if (error == IMX_SUCCESS) return compiled_graph;
    // A run that isn't over may have it.
    if (error != IMX_PRECOMPILED_GRAPH_IN_USE) {
      Report(absl::StrCat("Loading pre-created compiled graph failed: ",
                          "error code ", static_cast<int32_t>(error), "\n"),
             user_context);
    }
  }
  ImxGraph* new_graph = nullptr;
  if (!Succeeds(ImxStaticCreateGraphFromPipelineIr(
                    name.c_str(), ir.data, static_cast<size_t>(ir.size), nodes,
                    node_names.data(), graph->num_nodes(), &new_graph),
                "ImxStaticCreateGraphFromPipelineIr( cluster_name, pir_ptr, "
                "pir_size, nodes, node_names, node_count, &graph)")) {
    return nullptr;
  }
  // Handed over before compiling, so that it has an owner even if that fails.
  graph->set_graph(new_graph);
  return Succeeds(
             ImxStaticCompileGraph(new_graph, &info, &compiled_graph),
             "ImxStaticCompileGraph(graph, &compile_info, &compiled_graph)")
             ? compiled_graph
             : nullptr;
}

}  // namespace ipu_runtime
