#ifndef KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_
#define KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/lane_operation.h"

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
  void ReadOutputs(size_t operation);
  void ReadInputs(size_t operation);
  void AddSharedPredicates(size_t operation, size_t first_source,
                           const std::vector<uint32_t>& codes);
  void OrderOperands();
  void OrderMemoryOperands();
  // Operands that the text of a store has on its left.
  void MoveSourceToDestination(size_t destination);

  int32_t CountOutputs(std::string_view operation) const;
  int32_t CountInputs(std::string_view operation) const;
  std::string InputText(std::string_view operation, int32_t position,
                        int32_t field, uint32_t first_code) const;
  std::string RegisterText(const std::string& name, std::string_view operation,
                           int32_t field) const;
  std::string NumberText(std::string_view operation, int32_t field) const;
  std::string MemoryImmediateText() const;
  // The operand that the memory lane has borrowed from the math lane.
  std::string SharedSourceText() const;

  const Lane lane_;
  const LaneFormat& format_;
  const IsaEncoding& encoding_;
  const CodeTable& registers_;
  const CodeTable& predicates_;
  const InstructionWord bits_;

  Mode mode_;
  bool is_signed_ = false;
  std::vector<std::string_view> operations_;  // With flags.
  int32_t num_outputs_ = 0;                   // Fields that have been read.
  int32_t num_inputs_ = 0;
  std::vector<std::string> destinations_;
  std::vector<std::string> sources_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_DECODER_H_
