#include "korvane/compiler/translation/program_preparation.h"

#include <cstdio>

#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/mega_operations.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/loop_counters.h"
#include "korvane/compiler/translation/util/offset_signs.h"
#include "korvane/compiler/translation/util/preload_selection.h"
#include "korvane/compiler/translation/util/value_inference.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

void PrintProgress(const char* step, const Program& program) {
  if (!ShowsDebugOutput()) return;
  std::printf("After %s (%zu):\n%s\n", step, program.instructions().size(),
              program.ToString().c_str());
}

}  // namespace

void PrepareVisaProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  SetDebugOutput(options.show_debug_output);
  ProcessLoops(program);
  PrintProgress("loop processing", *program);
  BlockGateInsertion(program).Translate();
  PrintProgress("block gate insertion", *program);
  FitLoopCounters(program);
  SignOffsets(program);
  AddConversionWidths(program);
  CrackMegaOps(program);
  FoldConstants(program);
  PrintProgress("constant folding", *program);
  DeadCodeElimination(program).Translate();
  PrintProgress("dead code removal", *program);
  ReanalyzeProgram(program, processor, options);
}

void ReanalyzeProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  InferBounds(program);
  FindIoBuffers(program, processor, options);
}

void PreparePisaProgram(Program* program, const TranslatorOptions& options) {
  SelectPreloadBuffers(program, options);
  PrintProgress("buffer preload selection", *program);
}

}  // namespace korvane::translation
