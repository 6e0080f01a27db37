/*
 * Compiles a pipeline into the programs, mapping, stripes and application that a CompiledGraph
 * holds. CompileGraph() makes a GraphCompiler for one call. Its Compile() translates first, then
 * maps the pipeline to the target, as a whole or in stripes, checks the allocation, and assembles
 * last, when processors and symbols are known. The steps share the pipeline, the target and
 * graph_, which they fill in bit by bit and hand over at the end. The target is cleared before and
 * after, so it is only a workspace here.
 */
#include "korvane/compiler/driver/graph_compiler.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/image_region.h"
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
#include "korvane/compiler/representation/pipeline_transfers.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using mapping::GraphImage;
using mapping::PipelineShape;

// Keeps references to what the caller passes and moves its result away, so it is good for one
// Compile() while the arguments live.
class GraphCompiler {
 public:
  GraphCompiler(const std::vector<GraphImage>& images,
                const GraphCompilerOptions& options, mapping::IpuTarget* target,
                Pipeline* pipeline)
      : ipu_(target->description()),
        images_(images),
        compiler_options_(options),
        target_(*target),
        pipeline_(*pipeline) {
    target_.ClearMapping();
    SetTranslatorOptionsForConfig(&base_options_, options.config);
    base_options_.dump_path = options.dump_path;
  }
  // Also runs after an error, so a failed compile leaves nothing on the target.
  ~GraphCompiler() { target_.ClearMapping(); }

  util::StatusOr<CompiledGraph> Compile() {
    // Written down before Translate(), which can drop stages that turn out to be of no use.
    // Operations without a buffer are tables.
    for (const PipelineStage* stage : pipeline_.dma_stages()) {
      const DmaOperation& operation = *stage->dma_operation();
      if (!operation.buffer.has_value()) tables_.push_back(operation.name);
    }
    RETURN_IF_ERROR(Translate());
    // The flag is only settled in Translate(): a program's own option or has_stripes can turn it
    // on.
    RETURN_IF_ERROR(graph_.options.use_late_bound_pipeline_symbols
                        ? MapWithStripes()
                        : Map());
    if (!graph_.options.dump_path.empty()) {
      DumpPipelineGraphs(pipeline_, graph_.options);
      DumpLoweredPipeline(pipeline_, graph_.options, "lowered");
    }
    // Comes after mapping and before VerifyAllocation(), so that the channels are checked too.
    RETURN_IF_ERROR(target_.dma_node()->AllocateChannels());
    RETURN_IF_ERROR(target_.VerifyAllocation());
    VLOG(1) << "------------- Done with compile -------------------\n";
    LOG(INFO) << PipelineToString(pipeline_);
    LOG(INFO) << target_.ToString();
    VLOG(1) << "\n## Configured IPU Hardware Resources Usage Summary ##\n"
            << target_.AllocationToString();
    graph_.mapping = mapping::PipelineMapping(pipeline_);
    ASSIGN_OR_RETURN(graph_.application,
                     mapping::BuildCompiledApplication(pipeline_, ipu_));
    for (const std::string& table : tables_) {
      graph_.application->AddUnneededTable(table);
    }
    RETURN_IF_ERROR(Assemble());
    // A return does not move a member by itself.
    return std::move(graph_);
  }

 private:
  // Here, programs' own options only count for themselves.
  util::Status Translate() {
    TranslatorOptions& options = graph_.options;
    options = base_options_;
    RETURN_IF_ERROR(ApplyTranslatorOptions(pipeline_, &options));
    // Or-ing keeps the wish of a program when the caller has no stripes.
    options.use_late_bound_pipeline_symbols |= compiler_options_.has_stripes;
    RETURN_IF_ERROR(
        PreparePipeline(ipu_, options, /*compiles=*/true, &pipeline_));
    // Programs may allow it and yet read all images in order.
    options.enable_dma_gather =
        std::any_of(pipeline_.dma_stages().begin(),
                    pipeline_.dma_stages().end(), [](const PipelineStage* s) {
                      return mapping::IsGatherCoordinateStage(*s);
                    });
    RETURN_IF_ERROR(mapping::SetBufferPaddings(images_, &pipeline_));
    RETURN_IF_ERROR(TransformPipeline(ipu_, options, &pipeline_));
    // Again, because TransformPipeline() can have changed the buffers since the first call.
    RETURN_IF_ERROR(mapping::SetBufferPaddings(images_, &pipeline_));
    RETURN_IF_ERROR(mapping::CheckPaddings(pipeline_));
    // Translation comes before the stripes are known, so the symbols are only declared here and
    // get their values in MapWithStripes().
    if (options.use_late_bound_pipeline_symbols) {
      mapping::DeclareStageMetadataSymbols(&pipeline_);
    }
    // base_options_ lacks what ApplyTranslatorOptions() added; with options, the wish of one
    // program would reach all others.
    RETURN_IF_ERROR(TranslatePipeline(ipu_, base_options_,
                                      /*sets_pipeline=*/true, &pipeline_));
    DumpPipeline(pipeline_, options, "final");
    VLOG(1) << "------------- Prior to post-processing -------------------\n";
    VLOG(1) << PipelineToString(pipeline_);
    VLOG(1) << target_.ToString();
    VLOG(1) << "---------------------------------------------------\n\n";
    return util::OkStatus();
  }

  // The whole image becomes the one stripe, so both shapes are the same and a stripe width from
  // the caller is an error.
  util::Status Map() {
    for (const GraphImage& image : images_) {
      if (image.stripe_width > 0) {
        return util::MakeInvalidArgumentStatus()
               << "Only graphs with stripes can cut " << image.name;
      }
    }
    RETURN_IF_ERROR(
        PostProcessPipeline(ipu_, graph_.options, &target_, &pipeline_));
    RETURN_IF_ERROR(CheckPlaces());
    graph_.shape = graph_.image_shape = PipelineShape(pipeline_);
    // Buffer sizes are final here, unlike at the same call in MapWithStripes().
    mapping::DefineStageMetadataSymbols(&pipeline_,
                                        /*include_buffer_symbols=*/true);
    graph_.stripes = {{{}, graph_.shape}};
    return util::OkStatus();
  }

  // Programs count columns and rows with 16 bits.
  util::Status CheckPlaces() const {
    for (const PipelineStage* stage : pipeline_.compute_stages()) {
      const base::ImageRegion& places = stage->image_region();
      // Left and top can go down to -32768, right and bottom up to 32766; 32767 is already
      // refused.
      if (std::min(places.left, places.top) < INT16_MIN ||
          std::max(places.right, places.bottom) >= INT16_MAX) {
        return util::MakeInvalidArgumentStatus()
               << "Too far away for " << stage->program()->name() << ": "
               << places;
      }
    }
    return util::OkStatus();
  }

  // The line buffers get room for the largest stripe.
  util::Status MapWithStripes() {
    VLOG(1) << "Runtime striping is enabled!";
    const TranslatorOptions& options = graph_.options;
    // Copies and dropped stages come first, as the shape, the symbols and the stripes have to fit
    // the stages that remain.
    RETURN_IF_ERROR(BalanceAndPrunePipeline(options, target_, &pipeline_));
    if (pipeline_.BuildStageGraph().HasCycle()) {
      return util::MakeInvalidArgumentStatus() << "Pipeline contains a cycle.";
    }
    mapping::CalculateShape(options, &pipeline_);
    // Kept before the stripes change the sizes; SizeLineBuffers() starts from it.
    graph_.image_shape = PipelineShape(pipeline_);
    // Copies of a stage share each stripe, not the image.
    ResetDmaSplits(&pipeline_);
    mapping::DefineStageMetadataSymbols(&pipeline_,
                                        /*include_buffer_symbols=*/false);
    ASSIGN_OR_RETURN(
        const std::vector<mapping::DmaTransferDescription> transfers,
        DescribeTransfers());
    // The callback sizes the line buffers for the shape that the pipeline has while a stripe is
    // tried. It works on pipeline_ and leaves its argument alone.
    ASSIGN_OR_RETURN(graph_.stripes,
                     mapping::PlanStripes(
                         transfers, options, graph_.image_shape,
                         [this](Pipeline*) { SizeLineBuffers(); }, &pipeline_));
    graph_.shape = mapping::JoinShapes(graph_.stripes, pipeline_);
    // Has to come before MapPipeline(), which makes room by these sizes.
    graph_.shape.ApplyTo(/*with_sizes=*/true, &pipeline_);
    return MapPipeline(options, &target_, &pipeline_);
  }

  // Of the images, and of the places from which others are read out of order.
  util::StatusOr<std::vector<mapping::DmaTransferDescription>>
  DescribeTransfers() const {
    std::vector<mapping::DmaTransferDescription> transfers;
    for (const GraphImage& image : images_) {
      if (image.kind == GraphImage::Kind::kInternal) continue;
      const PipelineStage* const stage =
          image.kind == GraphImage::Kind::kInput
              ? pipeline_.FindInputDmaStage(image.name)
              : pipeline_.FindOutputDmaStage(image.name);
      if (stage == nullptr) {
        return util::MakeInvalidArgumentStatus()
               << "No DMA stage with name: " << image.name;
      }
      if (stage->IsMipiDmaStage()) {
        return util::MakeInvalidArgumentStatus()
               << "No stripes of " << image.name;
      }
      transfers.push_back(mapping::MakeDmaTransferDescription(
          *stage->dma_operation(), image.stripe_width));
    }
    for (const PipelineStage* stage : pipeline_.dma_stages()) {
      if (!mapping::IsGatherCoordinateStage(*stage)) continue;
      // 0 asks for no certain stripe width; Map() too takes only larger numbers as a wish.
      transfers.push_back(
          mapping::MakeDmaTransferDescription(*stage->dma_operation(), 0));
    }
    return transfers;
  }

  // Those that the author has chosen stay.
  void SizeLineBuffers() {
    // Goes back to the sizes for the whole image, as an earlier call may have left those of
    // another stripe.
    for (const auto& [id, shape] : graph_.image_shape.buffers()) {
      pipeline_.FindBufferById(id)->set_preferred_size(shape.size);
    }
    VLOG(1) << "Calculating pipeline buffer sizes";
    mapping::BufferSizeCalculator(ipu_.stp_desc, graph_.options, &pipeline_)
        .Calculate();
  }

  util::Status Assemble() {
    std::unique_ptr<assembler::AssemblerInterface> assembler;
    if (compiler_options_.uses_assembler) {
      VLOG(1) << "Instantiate assembler";
      assembler = std::make_unique<assembler::Assembler>(
          assembler::AssemblerOptions{ipu_.isa_version});
    } else {
      VLOG(1) << "Instantiate fake assembler";
      assembler = std::make_unique<assembler::FakeAssembler>();
    }
    for (const PipelineStage* stage : pipeline_.compute_stages()) {
      Program* const program = stage->program();
      if (!CheckSymbolsDefined(*program)) {
        int32_t line;
        // Needs a statement of its own: it sets line, which the message below reads.
        const std::string name = FindUndefinedSymbol(*program, &line);
        return util::MakeInvalidArgumentStatus()
               << "Missing symbols in " << program->name() << ": " << name
               << " in line " << line << ". .set " << name
               << "=0 null[-1] declares a number that comes with each job";
      }
      // A program of 4096 instructions still fits, one of 4097 does not. With the fake assembler
      // the length is not checked.
      constexpr size_t kMaxWords = 4096;  // Within reach of branches.
      if (compiler_options_.uses_assembler &&
          program->CountResidentInstructions() > kMaxWords) {
        return util::MakeInvalidArgumentStatus()
               << program->name() << " has become "
               << program->CountResidentInstructions()
               << " instructions, and processors have room for " << kMaxWords
               << ": several stages can share its work";
      }
      CheckSymbolsAndDropDependencies(program);
      // Mapping has set the processor; before it, there is no node to ask.
      const int32_t stp_id = stage->GetMappedIpuNode()->id();
      VLOG(1) << "Assemble program for processor " << stp_id;
      // emplace() keeps the first entry for a number, so each stage needs a processor of its own.
      graph_.programs.emplace(stp_id, assembler->Assemble(program));
    }
    return util::OkStatus();
  }

  const common::hardware::IpuDescription& ipu_;
  const std::vector<GraphImage>& images_;
  const GraphCompilerOptions& compiler_options_;
  mapping::IpuTarget& target_;
  Pipeline& pipeline_;
  // From the configuration and the dump path alone, without any wishes of programs.
  TranslatorOptions base_options_;
  // Hosts may go on giving those that turn out to be of no use.
  std::vector<std::string> tables_;
  CompiledGraph graph_;
};

}  // namespace

// The GraphCompiler is a temporary: its destructor clears the target once the result is made. The
// pipeline is changed in place.
util::StatusOr<CompiledGraph> CompileGraph(
    const std::vector<GraphImage>& images, const GraphCompilerOptions& options,
    mapping::IpuTarget* target, Pipeline* pipeline) {
  return GraphCompiler(images, options, target, pipeline).Compile();
}

}  // namespace korvane::translation
