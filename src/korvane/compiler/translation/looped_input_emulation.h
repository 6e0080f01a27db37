#ifndef KORVANE_COMPILER_TRANSLATION_LOOPED_INPUT_EMULATION_H_
#define KORVANE_COMPILER_TRANSLATION_LOOPED_INPUT_EMULATION_H_

#include <cstdint>
#include <deque>
#include <vector>

#include "korvane/compiler/translation/address_optimization.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/common_code_elimination.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// A loop that walks over an image reads almost the same in every round. This
// reads a piece of the image once, before the loop, and lets it wander through
// the lanes:
//
//   for (i...) sum += in(x + i, y)   →   piece = in(x, y)
//                                        for (i...) {
//                                          sum += piece;
//                                          piece = shift(piece, 1, 0);
//                                        }
//
// How far that goes depends on the halo. For longer ways there is a second
// piece beside the first one, or each round loads the few columns that come
// next.
class LoopedInputEmulation final : public BaseTranslation {
 public:
  struct Options {
    // Keeps second pieces in registers, not in memory.
    bool keeps_pieces_in_registers = true;
  };

  LoopedInputEmulation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      const Options& options)
      : BaseTranslation(program),
        processor_(processor),
        options_(options),
        known_inputs_(program),
        addresses_(program) {}
  void Translate() override;

 private:
  // How a loop moves what an input reads: so many lanes per round.
  struct Motion {
    int32_t axis;
    int64_t lanes;
    int64_t rounds;

    int64_t Way() const { return lanes * (rounds - 1); }
  };

  void Enqueue(Instruction* input);
  void Emulate(Instruction* input);
  bool FindMotion(const Instruction* input, Motion* motion) const;

  bool FitsIntoHalo(const ProgramBuffer& buffer) const;
  void UseOnePiece(Instruction* input, const Motion& motion);
  void UseTwoPieces(Instruction* input, const Motion& motion);
  void LoadEdges(Instruction* input, const Motion& motion);
  Operand* ReadPiece(const Instruction* input, const Motion& motion,
                     int64_t ahead);
  void Replace(Instruction* input, Operand* value);

  int32_t Lanes(int32_t axis) const {
    return axis == 0 ? processor_.simd_width : processor_.simd_height;
  }
  int32_t Halo(int32_t axis) const {
    return axis == 0 ? processor_.halo_width : processor_.halo_height;
  }

  const common::hardware::StencilProcessorDescription processor_;
  const Options options_;
  CommonCodeElimination known_inputs_;
  AddressOptimization addresses_;
  std::deque<Instruction*> inputs_;  // Pinned. Still to look at.
  // Those that the last one has become.
  std::vector<Instruction*> new_inputs_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOPED_INPUT_EMULATION_H_
