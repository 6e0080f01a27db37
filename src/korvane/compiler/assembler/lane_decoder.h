#ifndef KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_
#define KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/machine_operations.h"

namespace korvane::assembler {

// Reads what one unit of the processor does in an instruction word:
//
//   LaneDecoder decoder(Lane::kMath, &encoding, word);
//   decoder.ToString();  // "add.s.b16 t0 <- t1, bcast0"
//
// A word that no assembler writes ends the process.
class LaneDecoder {
 public:
  LaneDecoder(Lane lane, const IsaEncoding* encoding,
              const InstructionWord& bits);

  std::string ToString() const;

  // Whether its operations take numbers as signed ones.
  bool is_signed() const { return is_signed_; }
  // What all lanes can read. For the scalar lane only.
  std::string BroadcastText(bool is_signed) const;

 private:
  // The modes of both arithmetic lanes. The scalar lane's own operations count
  // as one more.
  enum Mode { kPair = 0, kWide = 1, kMad = 2, kFused = 3, kControl = 4 };

  void ReadOperations();
  void AddOperation(const std::string& name);
  void ReadOutputs(size_t index);
  void ReadInputs(size_t index);

  // An instruction of 32 bits has its predicates only once.
  bool IsFirstHalf(size_t index) const { return mode_ != kWide || index == 0; }
  bool IsLastHalf(size_t index) const { return mode_ != kWide || index > 0; }
  std::string InputText(const Place& place, int32_t field) const;
  std::string RegisterText(const Place& place, uint32_t code) const;
  uint32_t InputCode(int32_t field) const {
    return bits_.Get(lane_ == Lane::kMemory && field > 0
                         ? kMathLane.Input(kBorrowedInput)
                         : format_.Input(field));
  }

  const Lane lane_;
  const LaneFormat& format_;
  const IsaEncoding& encoding_;
  const CodeTable& registers_;
  const CodeTable& predicates_;
  const InstructionWord bits_;

  Mode mode_;
  bool is_signed_ = false;
  std::vector<OperationForm> operations_;  // Up to two.
  std::vector<std::string> destinations_;
  std::vector<std::string> sources_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_
