#ifndef KORVANE_COMPILER_TRANSLATION_MOVE_ELIMINATION_H_
#define KORVANE_COMPILER_TRANSLATION_MOVE_ELIMINATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Lets those who read a copied register read the original, and removes the
// copy. A move that nobody reads stays: it is DeadCodeElimination's.
class MoveElimination final : public BaseTranslation {
 public:
  // What a move must leave as it is to be removed.
  struct Settings {
    bool keeps_type = false;       // Of the register.
    bool keeps_register = false;   // Its type and number.
    bool keeps_modifiers = false;  // Those of the instruction before.
    // Be careful with values that blocks know by names of their own.
    bool guards_block_imports = false;
  };

  MoveElimination(Program* program, const Settings& settings)
      : BaseTranslation(program), settings_(settings) {}
  void Translate() override;

 private:
  bool CanRemove(const Instruction& move) const;
  bool AreTypesCompatible(const Operand& result, const Operand& source) const;
  bool AreModifiersCompatible(const Instruction& move) const;

  const Settings settings_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_MOVE_ELIMINATION_H_
