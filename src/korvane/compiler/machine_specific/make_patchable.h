#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_MAKE_PATCHABLE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_MAKE_PATCHABLE_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Until the registers in memory have addresses, instructions that choose one of
// them know only its place among the others. This pass sees to it that the
// computation of each such place adds a PatchOperand, to which
// LowerMemoryMove adds the address later:
//
//   vldu t1 <- t0, 1, ...;    ->    add t2 <- t0, patch0;
//                                   vldu t1 <- t2, 1, ...;
class MakePatchable final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;

 private:
  void PrepareAddress(Instruction* access, int input);

  // Of vector loads, by their ids: the address that they had before.
  std::map<int32_t, Operand*> old_addresses_;
};

// The input to which an address can be added, where an instruction computes a
// place in memory. -1 if there is none.
int GetPatchInput(const Instruction& computation);
// Where instructions on vectors of registers say which one. -1 for others.
int GetAddressInput(Opcode opcode);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_MAKE_PATCHABLE_H_
