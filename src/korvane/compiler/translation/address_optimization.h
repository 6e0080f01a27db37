#ifndef KORVANE_COMPILER_TRANSLATION_ADDRESS_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_ADDRESS_OPTIMIZATION_H_

#include <map>
#include <utility>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/address_forms.h"

namespace korvane::translation {

// Computes each address as base * scale + offset in one instruction, however
// the program came to it, and the same address only once in a block.
class AddressOptimization final : public BaseTranslation {
 public:
  struct Target {
    Opcode opcode;
    int input;
    // The address is a sum there: both its parts are addresses.
    bool is_sum = false;
  };
  // Where values and memory words are selected by an address.
  static std::vector<Target> SelectionAddresses();
  static std::vector<Target> MemoryAddresses();

  // Without targets, for those who choose the operands themselves.
  explicit AddressOptimization(Program* program,
                               std::vector<Target> targets = {})
      : BaseTranslation(program), targets_(std::move(targets)) {}
  void Translate() override;

  // The program must be numbered.
  void OptimizeAddressOperand(Instruction* instruction, int input);

 private:
  using Key = std::pair<const Instruction*, ScaledOffsetOperand>;  // By block.
  struct KeyOrder {
    bool operator()(const Key& a, const Key& b) const;
  };

  Instruction* FindCalculation(const Key& key, const Instruction* user) const;

  const std::vector<Target> targets_;
  std::map<Key, Instruction*, KeyOrder> calculations_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ADDRESS_OPTIMIZATION_H_
