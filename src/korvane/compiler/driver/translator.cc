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

void RunStage(const TranslationStage& stage, Translation* translation,
              StageDumper* dumper) {
  if (stage.condition && !stage.condition(*translation)) return;
  translation->is_unchanged = false;
  for (const TranslationStage::Pass& pass : stage.passes) {
    if (pass) pass(*translation);
  }
  if (stage.name == nullptr || translation->is_unchanged) return;
  if (stage.progress != nullptr && ShowsDebugOutput()) {
    std::printf("After %s (%zu):\n", stage.progress,
                translation->program->instructions().size());
  }
  dumper->Dump(stage.name);
}

}  // namespace

void TranslateProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  const absl::Time start = absl::Now();
  VerifyProgram(*program);
  SetDebugOutput(options.show_debug_output);
  const bool shows_frame =
      options.show_debug_output && !options.dump_path.empty();
  if (shows_frame) {
    std::printf("Translating vISA kernel to '%s'\n", program->name().c_str());
  }
  StageDumper dumper(*program, options);
  Translation translation = {program, processor, options};
  for (const TranslationStage& stage : GetTranslationStages()) {
    RunStage(stage, &translation, &dumper);
  }
  if (shows_frame) {
    std::printf(
        "Done %d ms\n",
        static_cast<int>(absl::ToInt64Milliseconds(absl::Now() - start)));
  }
  program->inferred_values().ClearAlignments();
  program->inferred_values().ClearBounds();
}

}  // namespace korvane::translation
