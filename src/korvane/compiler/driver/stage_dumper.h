#ifndef KORVANE_COMPILER_DRIVER_STAGE_DUMPER_H_
#define KORVANE_COMPILER_DRIVER_STAGE_DUMPER_H_

#include <string>
#include <string_view>

#include "absl/time/time.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::translation {

// Shows developers how a program changes: writes it to a numbered file after
// each stage of its translation, such as "blend_0004_dead_code.tmp.visa". Does
// nothing unless the options name a folder. Files that cannot be written are
// left out.
class StageDumper {
 public:
  // Both must live longer.
  StageDumper(const Program& program, const TranslatorOptions& options);

  void Dump(std::string_view stage);

 private:
  void Write(std::string_view stage, std::string_view suffix,
             const std::string& text) const;

  const Program& program_;
  const TranslatorOptions& options_;
  int number_ = 0;
  absl::Time last_dump_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_STAGE_DUMPER_H_
