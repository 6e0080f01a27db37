#ifndef KORVANE_COMPILER_TRANSLATION_PEEPHOLE_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_PEEPHOLE_OPTIMIZATION_H_

#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/operand_pattern.h"

namespace korvane::translation {

// Computes the same with less: a few instructions become an absolute difference
// or an average, a multiplication by 8 a shift, and what changes nothing goes.
class PeepHoleOptimization final : public BaseTranslation {
 public:
  explicit PeepHoleOptimization(Program* program);
  void Translate() override;

 private:
  struct Rule {
    pattern::Pattern shape;
    Opcode opcode;
    int32_t width;  // 0 stands for that of the old instruction.
    bool is_exclusive;
  };

  // Returns what stands there now.
  Instruction* ApplyRules(Instruction* instruction) const;

  std::vector<Rule> rules_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_PEEPHOLE_OPTIMIZATION_H_
