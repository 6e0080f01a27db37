#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_VOTE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_VOTE_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// The lanes of a processor vote whether all of them agree, and the scalar unit
// reads the result some cycles later:
//
//   voteor sp0 <- p0;           pnot p1 <- p0;
//                               voteand p1;
//                          ->   snop; ...
//                               srdstat st0 <- src0;
//                               seq sp0 <- st0, 0;
class LowerVote final : public BaseTranslation {
 public:
  LowerVote(Program* program,
            const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  void Lower(Instruction* vote) const;
  Operand* VoteInGroups(Instruction* vote, Operand* choice) const;

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_VOTE_H_
