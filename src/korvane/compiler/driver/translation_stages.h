#ifndef KORVANE_COMPILER_DRIVER_TRANSLATION_STAGES_H_
#define KORVANE_COMPILER_DRIVER_TRANSLATION_STAGES_H_

#include <functional>
#include <memory>
#include <vector>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

// The passes that turn the program of a stage into words for the processor, in
// their order. The table in translation_stages.cc names them all.
//
// A pass that needs the program alone stands there as
//
//   Run<Scalarize>,
//
// others as a lambda that gets the whole Translation:
//
//   [](Translation& t) { LowerVote(t.program, t.processor).Translate(); },
namespace korvane::translation {

// What a translation does to find room for all values of a program. Each costs
// time on the processor, and does what those before it do, too.
enum class Thrift {
  kNone,
  kMemory,      // Fills it from both ends, and shares no shifted sheets.
  kPredicates,  // Lets some wait as numbers. Nothing else is tried after that.
};

// One program on its way through the stages.
struct Translation {
  Program* program;
  const common::hardware::StencilProcessorDescription& processor;
  const TranslatorOptions& options;
  Thrift thrift = Thrift::kPredicates;

  // --- What stages leave for later ones.

  // Whether no input repeats its image mirrored: only then may sheets be loaded
  // at other places, or in other rounds, than the program says.
  bool is_mirror_free = true;
  // Where buffers lie, and what is left for registers.
  std::shared_ptr<CoreMemoryMapper> memory = nullptr;
  // Set by a pass that found nothing to do, so that no dump is written.
  bool is_unchanged = false;
  // Why the processor can't run the program. Nothing follows an error.
  util::Status status = util::OkStatus();
};

struct TranslationStage {
  using Pass = std::function<void(Translation&)>;
  using Condition = std::function<bool(const Translation&)>;

  // Names the stage in dumps. Null for what happens between two stages.
  const char* name;
  std::vector<Pass> passes;
  // Always runs without one.
  Condition condition = nullptr;
  // For developers who follow the translation: "After <progress> (<count>):".
  const char* progress = nullptr;
};

const std::vector<TranslationStage>& GetTranslationStages();

// False if its condition does not hold, nothing was to do, or there was an
// error.
bool RunStage(const TranslationStage& stage, Translation* translation);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_TRANSLATION_STAGES_H_
