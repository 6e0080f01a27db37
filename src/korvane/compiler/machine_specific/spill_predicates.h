#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_SPILL_PREDICATES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_SPILL_PREDICATES_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Where a program needs more predicates at once than the processor has, some
// wait as numbers, for which there is memory, too:
//
//   slt p0 <- t0, 9;                  slt p0 <- t0, 9;
//                                     sel t5 <- p0, 1, 0;
//   ...                          =>   ...
//                                     sne p1 <- t5, 0;
//   sel t1 <- p0, t2, t3;             sel t1 <- p1, t2, t3;
//
// That must happen before data registers have their numbers.
class SpillPredicates final : public BaseTranslation {
 public:
  SpillPredicates(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  void Spill(RegisterType kind);

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_SPILL_PREDICATES_H_
