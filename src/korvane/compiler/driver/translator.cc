/*
 * Takes a prepared program through the table of translation stages and leaves the result in the
 * same Program. The stages work on one Translation, in which earlier ones leave what later ones
 * need. After a named stage that has changed something, progress is printed and a dump is handed
 * to the StageDumper. The first error ends the translation.
 */
#include "korvane/compiler/driver/translator.h"

#include <cstdio>

#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "korvane/compiler/driver/stage_dumper.h"
#include "korvane/compiler/driver/translation_stages.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/program_verification.h"

namespace korvane::translation {
namespace {

// Depends on the switch that SetDebugOutput sets for the process, so TranslateProgram must set it
// before the first stage.
void PrintProgress(const TranslationStage& stage, const Program& program) {
  if (stage.progress == nullptr || !ShowsDebugOutput()) return;
  std::printf("After %s (%zu):\n", stage.progress,
              program.instructions().size());
}

// Copies of a program are read from its text, where all have a size.
void ApplyDefaultSizes(Instruction* instruction) {
  instruction->ApplyDefaultSize();
  for (Instruction* part : instruction->Children()) ApplyDefaultSizes(part);
}

}  // namespace

util::Status TranslateProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Thrift thrift) {
  const absl::Time start = absl::Now();
  VerifyProgram(*program);
  SetDebugOutput(options.show_debug_output);
  const bool shows_frame =
      options.show_debug_output && !options.dump_path.empty();
  if (shows_frame) {
    std::printf("Translating vISA kernel to '%s'\n", program->name().c_str());
  }
  StageDumper dumper(*program, options);
  Translation translation = {program, processor, options, thrift};
  for (const TranslationStage& stage : GetTranslationStages()) {
    const bool has_run = RunStage(stage, &translation);
    // Comes before the look at has_run, because RunStage returns false for an error, too. The
    // program then stays as the failed stage left it, without the final steps below.
    if (!translation.status.ok()) return translation.status;
    if (!has_run || stage.name == nullptr) continue;
    PrintProgress(stage, *program);
    dumper.Dump(stage.name);
  }
  for (Instruction* instruction : program->instructions()) {
    ApplyDefaultSizes(instruction);
  }
  if (shows_frame) {
    std::printf(
        "Done %d ms\n",
        static_cast<int>(absl::ToInt64Milliseconds(absl::Now() - start)));
  }
  program->inferred_values().ClearAlignments();
  program->inferred_values().ClearBounds();
  return util::OkStatus();
}

}  // namespace korvane::translation
