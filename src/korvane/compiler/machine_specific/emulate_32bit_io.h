#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_IO_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_IO_H_

#include <array>
#include <cstdint>
#include <map>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Memories hold words of 16 bits. This pass makes element i of a buffer with 32
// bits the elements 2 * i, its low half, and 2 * i + 1:
//
//   load.b32 t1 <- __table, t0;          mul t2 <- t0, 2;
//                                        load t3 <- __table, t2;
//                                        mad t4 <- t0, 2, 1;
//                                  ->    load t5 <- __table, t4;
//                                        pack.b32 t1 <- t3, t5;
//
// Numbers with a point stay whole, and so does what stvec stores.
class Emulate32bitIO final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;

 private:
  using Halves = std::array<Operand*, 2>;  // The low one first.
  using Parts = std::array<Instruction*, 2>;

  void WidenBuffers(const Instruction* access);
  void SplitLoad(Instruction* load, int address);
  void SplitStore(Instruction* store, int address, int data);
  // These begin, and their stalls end them.
  void SplitTransfer(Instruction* transfer);
  void SplitStall(Instruction* stall);

  // Of registers between a transfer and its stall, by their ids.
  std::map<int32_t, Halves> halves_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_32BIT_IO_H_
