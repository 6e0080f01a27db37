#ifndef KORVANE_COMPILER_TRANSLATION_COMMON_CODE_ELIMINATION_H_
#define KORVANE_COMPILER_TRANSLATION_COMMON_CODE_ELIMINATION_H_

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

struct CommonCodeOptions {
  // Values that live in memory then are computed again: they would take space
  // for longer.
  bool skips_memory_outputs = false;
  // How many instructions later a predicate may still be used. There are few
  // registers for them.
  int32_t predicate_window = 32;
};

// Computes nothing twice in a block.
//
// Other passes use it as a table of the instructions that they have seen:
//
//   CommonCodeElimination code(program);
//   Instruction* earlier = code.FindEquivalent(instruction);
//   if (earlier == nullptr) code.Add(instruction);
//
// The program must be numbered then.
class CommonCodeElimination final : public BaseTranslation {
 public:
  explicit CommonCodeElimination(Program* program,
                                 const CommonCodeOptions& options = {})
      : BaseTranslation(program), options_(options) {}
  void Translate() override;

  void Add(Instruction* instruction);
  // Forgets all that may be equivalent.
  void RemoveEquivalents(const Instruction* instruction);
  // Earlier in the same block, or the instruction itself. Null if there is
  // none.
  Instruction* FindEquivalent(const Instruction* instruction);

  // Whether both are known to have the same value.
  bool AreOperandsEqual(const Operand* a, const Operand* b);

 private:
  size_t Hash(const Instruction* instruction);
  size_t Hash(const Operand* operand);
  bool AreEqual(const Instruction* a, const Instruction* b);
  bool HaveEqualInputs(const Instruction* a, const Instruction* b);
  bool IsCandidate(const Instruction& instruction) const;
  bool IsOverwrittenSince(const Instruction* load,
                          const Instruction* candidate) const;

  const CommonCodeOptions options_;
  std::unordered_map<size_t, std::vector<Instruction*>> instructions_;
  std::unordered_map<int32_t, size_t> hashes_;  // By the instruction's id.
  std::set<std::pair<int32_t, int32_t>> equal_pairs_;  // The same.
  // The last store to each memory, by the instruction's number.
  std::map<std::string, int32_t> last_stores_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_COMMON_CODE_ELIMINATION_H_
