#ifndef KORVANE_COMPILER_TRANSLATION_SOFTWARE_PIPELINING_H_
#define KORVANE_COMPILER_TRANSLATION_SOFTWARE_PIPELINING_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lets a loop compute while sheets travel: those that a round needs early are
// loaded in the round before, and those that it writes late are stored in the
// next one.
class SoftwarePipelining final : public BaseTranslation {
 public:
  // Without a loop, that which walks along rows.
  SoftwarePipelining(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      Instruction* loop = nullptr);
  void Translate() override;

 private:
  const common::hardware::StencilProcessorDescription processor_;
  Instruction* const loop_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SOFTWARE_PIPELINING_H_
