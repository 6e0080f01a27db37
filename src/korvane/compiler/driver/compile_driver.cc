/*
 * Holds the steps that take a pipeline from its sources to its place on the IPU. They share no
 * state but what they are given: each works on the same Pipeline in place, and errors come back as
 * a status that ends the step. Preparation settles what programs must agree on before it touches
 * them one by one. Translation then goes through the stages in topological order, hands inferred
 * values from one to the next, and tries again with thriftier options if a program runs out of
 * room.
 */
#include "korvane/compiler/driver/compile_driver.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/compiler/driver/assembler_check.h"
#include "korvane/compiler/driver/compile_door.h"
#include "korvane/compiler/driver/pipeline_dumps.h"
#include "korvane/compiler/driver/pipeline_transforms.h"
#include "korvane/compiler/driver/source_checks.h"
#include "korvane/compiler/driver/translator.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/gather_stage_extractor.h"
#include "korvane/compiler/mapping/mapper_selection.h"
#include "korvane/compiler/mapping/pipeline_pruner.h"
#include "korvane/compiler/mapping/repeated_transfers.h"
#include "korvane/compiler/representation/inferred_values.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_clone.h"
#include "korvane/compiler/translation/element_widths.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "korvane/interfaces/software/symbol_name.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::hardware::IpuDescription;
using common::software::LoopBound;

// The host asks for these by name.
void DefineSteps(Program* program) {
  // Dimension 0 steps by the width of a block and dimension 1 by its height. Only a fixed raster
  // scan is accepted here.
  const TraversalMethod& traversal = program->traversal_method();
  CHECK_EQ(traversal.type, TraversalMethod::FIXED_RASTER_SCAN);
  const int32_t steps[] = {traversal.block_width, traversal.block_height};
  for (int32_t dimension = 0; dimension < 2; ++dimension) {
    program->DefineSymbol(common::software::MakeLoopBoundSymbolName(
                              program->name(), LoopBound::kStep, dimension),
                          steps[dimension]);
  }
}

// The host lays out a table once for all who read it. What one author says of
// that counts for them all.
void UnifyPartitions(const std::vector<Program*>& programs) {
  // Works in two passes, because the finest layout may belong to the last program: the first pass
  // finds it for each table, the second writes it to all readers. If one program has 1 partition
  // for a table and another has 4, both end up with 4 and the minimum size that came with them.
  std::map<std::string, PartitionRecord> layouts;
  const auto visit_tables = [&programs](auto visit) {
    for (Program* program : programs) {
      for (const Instruction* access : program->instructions()) {
        if (access->Opcode() != OPCODE_lut) continue;
        visit(access->Input(0)->ToString(), &program->symbol_table());
      }
    }
  };
  visit_tables([&](const std::string& name, ProgramSymbolTable* symbols) {
    const PartitionRecord layout = symbols->GetPartition(name);
    PartitionRecord& finest = layouts[name];
    // With equal numbers of partitions, the layout met first stays, along with its minimum size.
    if (finest.parameters.partitions() < layout.parameters.partitions()) {
      finest = layout;
    }
  });
  visit_tables([&](const std::string& name, ProgramSymbolTable* symbols) {
    const PartitionRecord& layout = layouts[name];
    // An undivided table needs no change, since no reader has asked for more than one partition.
    if (layout.parameters.partitions() == 1) return;
    symbols->SetPartition(name, layout.parameters);
    symbols->SetPartitionMinimumSize(name, layout.minimum_size);
  });
}

// Loops without rounds are no part of a prepared program.
util::Status PrepareSource(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, const PipelineStage& stage) {
  Program* const program = stage.program();
  std::map<std::string, int32_t> lines;  // Where it first writes each image.
  for (const Instruction* i : program->instructions()) {
    if (!i->IsStore()) continue;
    // Has to be collected before PrepareVisaProgram(), which may remove the stores. emplace()
    // keeps the first line if an image is written several times.
    lines.emplace(i->Input(GRID_INPUT_BUFFER)->ToString(), i->source_line());
  }
  PrepareVisaProgram(program, processor, options);
  for (const PipelineBuffer* output : stage.output_buffers()) {
    const std::string& name = output->program_buffer_name();
    const auto line = lines.find(name);
    // An output that the source never stores to is not reported here, nor is one whose buffer is
    // still there. What remains had a store that went away with its loop.
    if (line == lines.end() || program->FindBuffer(name) != nullptr) continue;
    return util::MakeInvalidArgumentStatus()
           << program->name() << ": Only a loop that never runs writes " << name
           << " (line " << line->second << ")";
  }
  return util::OkStatus();
}

// Keyed by the name on the pipeline's side of a transfer: what an input transfer writes, or what
// an output transfer reads. Transfers without a host buffer are left out.
HostImages FindHostImages(const Pipeline& pipeline) {
  HostImages images;
  for (const PipelineStage* transfer : pipeline.dma_stages()) {
    const DmaOperation& operation = *transfer->dma_operation();
    if (!operation.buffer.has_value()) continue;
    images[transfer->IsInputDmaStage() ? operation.output_name
                                       : operation.input_name] =
        *operation.buffer;
  }
  return images;
}

struct Attempt {
  TranslatorOptions options;
  Thrift thrift = Thrift::kNone;
};

// What to try if the program finds no room for its values. Transfers that run
// ahead need memory for several steps at once, as do unrolled loops for several
// rounds, and any order of instructions is only good for most programs.
std::vector<Attempt> GetAttempts(const TranslatorOptions& options) {
  // The caller's own options come first. The loops add up to four variants, and at most two more
  // follow, so there are never more than seven attempts.
  std::vector<Attempt> attempts = {{options}};
  for (const bool runs_ahead : {true, false}) {
    for (const bool minimizes_liveness : {true, false}) {
      TranslatorOptions attempt = options;
      attempt.hide_memory_latency = 0;
      attempt.minimize_liveness = minimizes_liveness;
      // &= can only turn an option off, so a transfer or loop optimization that the caller
      // disabled stays disabled in every attempt.
      attempt.pipeline_loops &= runs_ahead;
      attempt.reuse_sheets &= runs_ahead;
      const auto is_same = [&attempt](const Attempt& other) {
        return other.options.List() == attempt.List();
      };
      // Variants can coincide: if loops are not pipelined and sheets not reused anyway, the rounds
      // with and without runs_ahead are the same. Trying one twice would only repeat the failure.
      if (std::none_of(attempts.begin(), attempts.end(), is_same)) {
        attempts.push_back({attempt});
      }
    }
  }
  // Changes the last variant instead of adding one. The next attempt has the same options and
  // differs only in its thrift.
  attempts.back().thrift = Thrift::kMemory;
  attempts.push_back({attempts.back().options, Thrift::kPredicates});
  if (options.unroll_loops) {
    // The copy becomes the new back(), so unrolling is turned off for the final attempt alone,
    // which keeps Thrift::kPredicates.
    attempts.push_back(attempts.back());
    attempts.back().options.unroll_loops = false;
  }
  return attempts;
}

// Tries the attempts in order until one succeeds or fails for a reason other than lack of room.
// The loop needs no end condition, because the last attempt returns whatever its result is.
util::Status TranslateStage(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, PipelineStage* stage) {
  const std::vector<Attempt> attempts = GetAttempts(options);
  for (size_t i = 0;; ++i) {
    // Fetched anew in each round, as ReplaceProgram() below gives the stage another program.
    Program* const program = stage->program();
    const bool is_last = i + 1 == attempts.size();
    std::unique_ptr<Program> untouched;
    // Translation works on the program in place, so a failed attempt leaves it partly changed. The
    // copy is made beforehand, and the last attempt does without one since nothing follows it.
    if (!is_last) untouched = CopyProgram(*program);
    const util::Status status = AnswerFailures(program->name(), [&] {
      return TranslateProgram(program, processor, attempts[i].options,
                              attempts[i].thrift);
    });
    // Only RESOURCE_EXHAUSTED leads to another attempt. It gets here because AnswerFailures()
    // hands statuses on; a failed check arrives as an internal error and ends the stage at once.
    if (is_last || status.CanonicalCode() != util::error::RESOURCE_EXHAUSTED) {
      return status;
    }
    LOG(INFO) << program->name()
              << " finds no room for its values, and tries with less.";
    stage->ReplaceProgram(std::move(untouched));
  }
}

}  // namespace

// Collects the properties of all programs in one set of options, so what one program asks for
// counts for the whole pipeline. After an error, the options may already hold properties of
// earlier stages.
util::Status ApplyTranslatorOptions(const Pipeline& pipeline,
                                    TranslatorOptions* options) {
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    RETURN_IF_ERROR(ApplyOptionProperties(*stage->program(), options));
  }
  return util::OkStatus();
}

util::Status PreparePipeline(const IpuDescription& ipu,
                             const TranslatorOptions& options, bool compiles,
                             Pipeline* pipeline) {
  // Dumped before anything below changes the pipeline.
  DumpInitialPipeline(*pipeline, options);
  DumpOptions(GetDumpName(*pipeline), options);
  if (compiles) {
    RETURN_IF_ERROR(CheckSources(*pipeline));
    std::vector<Program*> sources;
    for (const PipelineStage* stage : pipeline->compute_stages()) {
      if (stage->program()->Type() != PROGRAM_VISA) continue;
      sources.push_back(stage->program());
    }
    // Needs all sources at once and comes before any of them is prepared, since widths and table
    // layouts must agree between programs.
    UnifyElementWidths(sources, FindHostImages(*pipeline));
    UnifyPartitions(sources);
  }
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    Program* const program = stage->program();
    // Without compilation, programs are only preprocessed: source checks and unification above are
    // left out too.
    if (!compiles) {
      PreprocessProgram(program);
    } else if (program->Type() == PROGRAM_PISA) {
      PreparePisaProgram(program, options);
    } else if (program->Type() == PROGRAM_VISA) {
      RETURN_IF_ERROR(AnswerFailures(program->name(), [&] {
        return PrepareSource(ipu.stp_desc, options, *stage);
      }));
    }
  }
  if (!options.enable_dma_gather) return util::OkStatus();
  return mapping::ExtractGatherStages(ipu.stp_desc, pipeline);
}

util::Status TransformPipeline(const IpuDescription& ipu,
                               const TranslatorOptions& options,
                               Pipeline* pipeline) {
  return RunPipelineTransforms(ipu, options, pipeline);
}

util::Status TranslatePipeline(const IpuDescription& ipu,
                               const TranslatorOptions& options,
                               bool sets_pipeline, Pipeline* pipeline) {
  // Covers all compute stages, even those whose programs are not translated below.
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    DefineSteps(stage->program());
  }
  InferredValues values;  // Of the stage before.
  bool validates = false;
  // Transfers of tables may go, once their readers have been translated.
  const std::vector<PipelineStage*> stages = pipeline->topological_order();
  for (PipelineStage* stage : stages) {
    if (stage->IsDmaStage()) continue;
    Program* const program = stage->program();
    // A fresh copy for each stage keeps the properties of one program from reaching the next.
    TranslatorOptions stage_options = options;
    RETURN_IF_ERROR(ApplyOptionProperties(*program, &stage_options));
    if (program->Type() != PROGRAM_VISA) continue;
    // One translated program that asks for validation is enough. The round trip then runs on all
    // compute stages, once the last one is translated.
    validates = validates || stage_options.validate_pisa;
    // Depends on the options of the pipeline, not on those of the stage. The first translated
    // program gets empty values.
    if (options.propagate_bounds) program->inferred_values() = values;
    DumpOptions(absl::StrCat(stage->name(), ".", program->name()),
                stage_options);
    if (sets_pipeline) program->set_pipeline(pipeline);
    RETURN_IF_ERROR(TranslateStage(ipu.stp_desc, stage_options, stage));
    mapping::DisconnectDroppedInputs(stage, pipeline);
    // Asks the stage again instead of using program, which is out of date if a retry replaced it.
    values = stage->program()->inferred_values();
  }
  if (!validates) return util::OkStatus();
  VLOG(1) << "Running assembler/disassembler test";
  RETURN_IF_ERROR(RunAssemblerRoundTrip(ipu, options, *pipeline));
  VLOG(1) << "Done";
  return util::OkStatus();
}

util::Status PostProcessPipeline(const IpuDescription& ipu,
                                 const TranslatorOptions& options,
                                 mapping::IpuTarget* target,
                                 Pipeline* pipeline) {
  LOG(INFO) << "Post-processing pipeline";
  return PostProcessAndMapPipeline(ipu, options, target, pipeline);
}

util::Status BalanceAndPrunePipeline(const TranslatorOptions& options,
                                     const mapping::IpuTarget& target,
                                     Pipeline* pipeline) {
  // The order counts: load is balanced with the repeated transfers in place, and CheckReaders()
  // comes after pruning, so that it judges the pipeline as it will stay. An error in between
  // leaves the earlier changes in the pipeline.
  mapping::RepeatTransfersAfterSums(pipeline);
  RETURN_IF_ERROR(BalanceLoad(target, options, pipeline));
  if (options.prune_pipeline) mapping::PrunePipeline(pipeline);
  RETURN_IF_ERROR(mapping::CheckReaders(*pipeline));
  return ConnectParameterBuffers(options, pipeline);
}

util::Status MapPipeline(const TranslatorOptions& options,
                         mapping::IpuTarget* target, Pipeline* pipeline) {
  VLOG(1) << "Mapping pipeline onto the IPU";
  return mapping::CreatePipelineMapper(pipeline, target, options)->Map();
}

}  // namespace korvane::translation
