#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/file_path.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/directory.h"
#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/assembler/fake_assembler.h"
#include "korvane/compiler/driver/compile_driver.h"
#include "korvane/compiler/driver/pipeline_dumps.h"
#include "korvane/compiler/driver/program_checks.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/pipeline_application_builder.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/mapping/shape_calculation.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/mapping/stage_symbols.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"
#include "korvane/host_sw/api/buffer_paddings.h"
#include "korvane/host_sw/api/compile_options.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/debug_statements.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/graph_programs.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_configurator.h"
#include "korvane/host_sw/api/stored_pipeline_graph.h"
#include "korvane/host_sw/api/striping.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

// Compiles the programs of a graph for a device.

using common::hardware::TranslatorConfig;
using imx_internal::CompileOptions;
using imx_internal::NamedNodes;
using korvane::Pipeline;
using korvane::PipelineStage;
using korvane::Program;
using korvane::mapping::PipelineShape;
using korvane::translation::TranslatorOptions;

namespace {

bool CanCompileFor(TranslatorConfig config) {
  switch (config) {
    case TranslatorConfig::API_DEFAULT:
    case TranslatorConfig::TAVIK:
    case TranslatorConfig::PELMAR:
    case TranslatorConfig::BORVELL:
      return true;
    default:
      return false;
  }
}

// Nothing is written without a folder.
std::string MakeDumpFolder(const std::string& root, const std::string& name) {
  const char* const variable = std::getenv("HL_IPU_DUMP_PATH");
  const std::string& chosen =
      variable != nullptr && *variable != '\0' ? variable : root;
  if (chosen.empty()) return "";
  const std::string path = base::ResolvePath(chosen, name);
  if (base::MakeDirectories(path)) return path;
  LOG(ERROR) << "Cannot create dump directory: " << path << " -- "
             << std::strerror(errno);
  return "";
}

class GraphCompiler {
 public:
  // The graph has its device.
  GraphCompiler(const CompileOptions& compile_options, const NamedNodes& nodes,
                Pipeline* pipeline, ImxCompiledGraph* graph)
      : ipu_(graph->device->ipu_description()),
        target_(*graph->device->target()),
        compile_options_(compile_options),
        nodes_(nodes),
        pipeline_(*pipeline),
        graph_(*graph) {
    target_.ClearMapping();
    korvane::translation::SetTranslatorOptionsForConfig(
        &base_options_,
        graph->device->hw_config().compiler_config.imx_api_translator_config);
    base_options_.dump_path = compile_options.dump_path;
  }
  ~GraphCompiler() { target_.ClearMapping(); }

  util::Status Compile() {
    RETURN_IF_ERROR(Translate());
    AddNodes();
    AddGatherNodes();
    RETURN_IF_ERROR(options_.use_late_bound_pipeline_symbols ? MapWithStripes()
                                                             : Map());
    RETURN_IF_ERROR(target_.dma_node()->AllocateChannels());
    RETURN_IF_ERROR(target_.VerifyAllocation());
    LOG(INFO) << korvane::PipelineToString(pipeline_);
    LOG(INFO) << target_.ToString();
    VLOG(1) << "\n## Configured IPU Hardware Resources Usage Summary ##\n"
            << target_.AllocationToString();
    RETURN_IF_ERROR(Configure());
    RETURN_IF_ERROR(Assemble());
    if (!options_.dump_path.empty()) {
      korvane::translation::DumpPipelineGraphs(pipeline_, options_);
      korvane::translation::DumpLoweredPipeline(pipeline_, options_, "lowered");
    }
    return util::OkStatus();
  }

 private:
  // Here, programs' own options only count for themselves.
  util::Status Translate() {
    options_ = base_options_;
    RETURN_IF_ERROR(
        korvane::translation::ApplyTranslatorOptions(pipeline_, &options_));
    options_.use_late_bound_pipeline_symbols |= compile_options_.has_stripes;
    RETURN_IF_ERROR(korvane::translation::PreparePipeline(
        ipu_, options_, /*compiles=*/true, &pipeline_));
    RETURN_IF_ERROR(imx_internal::SetBufferPaddings(nodes_, &pipeline_));
    RETURN_IF_ERROR(
        korvane::translation::TransformPipeline(ipu_, options_, &pipeline_));
    RETURN_IF_ERROR(imx_internal::SetBufferPaddings(nodes_, &pipeline_));
    if (options_.use_late_bound_pipeline_symbols) {
      korvane::mapping::DeclareStageMetadataSymbols(&pipeline_);
    }
    RETURN_IF_ERROR(korvane::translation::TranslatePipeline(
        ipu_, base_options_, /*sets_pipeline=*/true, &pipeline_));
    korvane::translation::DumpPipeline(pipeline_, options_, "final");
    return util::OkStatus();
  }

  void AddNodes() {
    for (const auto& [name, node] : nodes_) {
      if (node->IsTransfer()) {
        graph_.transfer_nodes.push_back({node, name});
      } else {
        graph_.internal_nodes[name] = node;
      }
    }
  }

  // Programs that read an image out of order first give the places that they
  // want. Nobody but the image processor needs these.
  void AddGatherNodes() {
    for (const PipelineStage* stage : pipeline_.dma_stages()) {
      if (!korvane::mapping::IsGatherCoordinateStage(*stage)) continue;
      auto node = std::make_unique<ImxNode>();
      node->kind = imx_internal::NodeKind::kDmaTransfer;
      node->parameter_type.element_type = IMX_INT16;
      node->storage = {IMX_INT16, IMX_LAYOUT_LINEAR_PLANAR};
      graph_.transfer_nodes.push_back(
          {node.get(), stage->dma_operation()->input_name});
      graph_.own_nodes.push_back(std::move(node));
    }
  }

  void FitGatherNodes() {
    const auto first = graph_.transfer_nodes.end() -
                       static_cast<std::ptrdiff_t>(graph_.own_nodes.size());
    for (size_t i = 0; i < graph_.own_nodes.size(); ++i) {
      const PipelineStage* const stage =
          imx_internal::FindTransfer(first[i], pipeline_);
      const base::ImageRegion& places =
          stage->input_buffers().front()->image_region();
      ImxShape& shape = graph_.own_nodes[i]->parameter_type.shape;
      shape.dimensions = 2;
      shape.dimension[0].extent = places.GetWidth();
      shape.dimension[1].extent = places.GetHeight();
    }
  }

  util::Status Map() {
    for (const auto& node : graph_.transfer_nodes) {
      if (node.node->stripe_tag > 0) {
        return util::MakeInvalidArgumentStatus()
               << "Only graphs with stripes can cut " << node.name;
      }
    }
    RETURN_IF_ERROR(korvane::translation::PostProcessPipeline(
        ipu_, options_, &target_, &pipeline_));
    FitGatherNodes();
    shape_ = PipelineShape(pipeline_);
    korvane::mapping::DefineStageMetadataSymbols(
        &pipeline_, /*include_buffer_symbols=*/true);
    stripes_ = {{{}, shape_}};
    return util::OkStatus();
  }

  // The line buffers get room for the largest stripe.
  util::Status MapWithStripes() {
    VLOG(1) << "Runtime striping is enabled!";
    RETURN_IF_ERROR(korvane::translation::BalanceAndPrunePipeline(
        options_, target_, &pipeline_));
    if (pipeline_.BuildStageGraph().HasCycle()) {
      return util::MakeInvalidArgumentStatus() << "Pipeline contains a cycle.";
    }
    korvane::mapping::CalculateShape(options_, &pipeline_);
    FitGatherNodes();
    const PipelineShape image_shape(pipeline_);
    korvane::mapping::DefineStageMetadataSymbols(
        &pipeline_, /*include_buffer_symbols=*/false);
    std::vector<korvane::mapping::DmaTransferDescription> transfers;
    for (const auto& node : graph_.transfer_nodes) {
      const PipelineStage* const stage =
          imx_internal::FindTransfer(node, pipeline_);
      if (stage == nullptr) {
        return util::MakeInvalidArgumentStatus()
               << "No DMA stage with name: " << node.name;
      }
      if (stage->IsMipiDmaStage()) {
        return util::MakeInvalidArgumentStatus()
               << "No stripes of " << node.name;
      }
      transfers.push_back(korvane::mapping::MakeDmaTransferDescription(
          *stage->dma_operation(), node.node->stripe_tag));
    }
    ASSIGN_OR_RETURN(
        stripes_,
        imx_internal::PlanStripes(
            transfers, options_, image_shape,
            [&](Pipeline*) { SizeLineBuffers(image_shape); }, &pipeline_));
    shape_ = imx_internal::JoinShapes(stripes_, pipeline_);
    shape_.ApplyTo(/*with_sizes=*/true, &pipeline_);
    return korvane::translation::MapPipeline(options_, &target_, &pipeline_);
  }

  // Those that the author has chosen stay.
  void SizeLineBuffers(const PipelineShape& chosen) {
    for (const auto& [id, shape] : chosen.buffers()) {
      pipeline_.FindBufferById(id)->set_preferred_size(shape.size);
    }
    korvane::mapping::BufferSizeCalculator(ipu_.stp_desc, options_, &pipeline_)
        .Calculate();
  }

  util::Status Configure() {
    ASSIGN_OR_RETURN(
        graph_.application,
        korvane::mapping::BuildCompiledApplication(pipeline_, ipu_));
    RETURN_IF_ERROR(imx_internal::AllocateDataBlobs(graph_.application.get()));
    const korvane::mapping::PipelineMapping mapping(pipeline_);
    ASSIGN_OR_RETURN(ImxCompiledGraph::Stripes stripes,
                     imx_internal::ConfigureStripes(stripes_, mapping, options_,
                                                    graph_, &pipeline_));
    RETURN_IF_ERROR(imx_internal::ConnectNodes(pipeline_, mapping,
                                               stripes.front(), &graph_));
    graph_.stripes =
        std::make_shared<const ImxCompiledGraph::Stripes>(std::move(stripes));
    graph_.layout = std::make_shared<const imx_internal::PipelineLayout>(
        imx_internal::PipelineLayout{imx_internal::PipelineToProto(pipeline_),
                                     mapping, shape_, options_});
    return util::OkStatus();
  }

  util::Status Assemble() {
    std::unique_ptr<korvane::assembler::AssemblerInterface> assembler;
    if (compile_options_.uses_assembler) {
      assembler = std::make_unique<korvane::assembler::Assembler>(
          korvane::assembler::AssemblerOptions{ipu_.isa_version});
    } else {
      assembler = std::make_unique<korvane::assembler::FakeAssembler>();
    }
    for (const PipelineStage* stage : pipeline_.compute_stages()) {
      Program* const program = stage->program();
      if (!korvane::translation::CheckSymbolsDefined(*program)) {
        return util::MakeInvalidArgumentStatus()
               << "Missing symbols in " << program->name();
      }
      korvane::translation::CheckSymbolsAndDropDependencies(program);
      const int32_t stp_id = stage->GetMappedIpuNode()->id();
      VLOG(1) << "Assemble program for processor " << stp_id;
      for (auto& [number, statement] :
           imx_internal::FindDebugStatements(*program)) {
        graph_.debug_statements[{stp_id, number}] = std::move(statement);
      }
      const korvane::assembler::AssembledProgram words =
          assembler->Assemble(program);
      if (imx_internal::MakeProgram(words.name,
                                    {words.binary.begin(), words.binary.end()},
                                    &graph_.programs[stp_id]) != IMX_SUCCESS) {
        return util::InternalError("No memory for " + words.name);
      }
    }
    return util::OkStatus();
  }

  const common::hardware::IpuDescription& ipu_;
  korvane::mapping::IpuTarget& target_;
  const CompileOptions& compile_options_;
  const NamedNodes& nodes_;
  TranslatorOptions base_options_;
  TranslatorOptions options_;  // With what the programs say.
  Pipeline& pipeline_;
  ImxCompiledGraph& graph_;
  PipelineShape shape_;  // For which the line buffers have room.
  std::vector<imx_internal::Stripe> stripes_;
};

}  // namespace

ImxError ImxCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo* info,
                         ImxCompiledGraph** compiled_graph) {
  if (info == nullptr || info->device == nullptr || info->num_options < 0 ||
      graph->programs == nullptr) {
    LOG(ERROR) << "IMX Validation failed: no device, or graph " << graph->name
               << " has no programs to compile";
    return IMX_INVALID_ARGUMENT;
  }
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::GRAPH_COMPILE, "Compile graph",
       graph->name});
  for (const auto& [name, node] : graph->nodes) {
    if (node->IsTransfer() && !imx_internal::IsWithinHardwareLimits(
                                  node->parameter_type.shape,
                                  info->device->ipu_description().dma_desc)) {
      LOG(ERROR) << "Imx transfer node: " << name
                 << " does not satisfy dma hardware restrictions.";
      return IMX_PARAMETER_MISMATCH;
    }
  }
  const TranslatorConfig config =
      info->device->hw_config().compiler_config.imx_api_translator_config;
  if (!CanCompileFor(config)) {
    LOG(ERROR) << "Nothing can be compiled for this device, with translator "
                  "configuration "
               << static_cast<int32_t>(config);
    return IMX_FAILURE;
  }
  CompileOptions options;
  options.dump_path = FlagValue(FLAGS_dump_path);
  options.uses_assembler = config != TranslatorConfig::API_DEFAULT;
  auto new_graph = std::make_unique<ImxCompiledGraph>(graph->name);
  ImxError error = imx_internal::DefineEarlyParameters(
      *info, graph->programs.get(), &new_graph->early_parameters);
  if (error == IMX_SUCCESS) {
    error = imx_internal::ReadCompileOptions(*info, &options);
  }
  if (error != IMX_SUCCESS) return error;
  if (!options.generates_pisa) {
    LOG(ERROR) << "vISA simulation is not compatible with driver HAL.";
    return IMX_INVALID_ARGUMENT;
  }
  options.dump_path = MakeDumpFolder(options.dump_path, graph->name);
  new_graph->device = info->device;
  const auto programs = std::move(graph->programs);
  const util::Status status =
      GraphCompiler(options, graph->nodes, programs.get(), new_graph.get())
          .Compile();
  if (!status.ok()) {
    LOG(ERROR) << "Graph " << graph->name << " cannot be compiled: " << status;
    return IMX_FAILURE;
  }
  *compiled_graph = new_graph.release();
  return IMX_SUCCESS;
}
