#ifndef KORVANE_COMPILER_ASSEMBLER_LANE_ENCODER_H_
#define KORVANE_COMPILER_ASSEMBLER_LANE_ENCODER_H_

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/compiler/assembler/assembler_options.h"
#include "korvane/compiler/assembler/instruction_word.h"
#include "korvane/compiler/assembler/isa_encoding.h"
#include "korvane/compiler/assembler/machine_operations.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::assembler {

// A field of a lane, by the name of the register that it will encode.
class FieldClaim {
 public:
  void Clear() { name_.clear(); }
  // A second name must be the same.
  void Set(std::string_view name);
  bool InUse() const { return !name_.empty(); }
  const std::string& name() const { return name_; }

 private:
  std::string name_;
};

// Writes what one unit of the processor does in an instruction word:
//
//   encoder.BeginWord(&word);
//   encoder.Encode(*add);
//   encoder.WriteTo(&bits);
//
// An instruction that the unit cannot do ends the process, and the message
// shows the word. Such code is the compiler's fault.
class LaneEncoder {
 public:
  LaneEncoder(Lane lane, const IsaEncoding* encoding,
              const AssemblerOptions& options);

  void BeginWord(const Instruction* word);
  void Encode(const Instruction& instruction);
  // The number or scalar register that all lanes can read in this word; a nop
  // leaves it. For the scalar lane only.
  void EncodeBroadcast(const Instruction& instruction);
  void EncodeBroadcast(uint16_t value);
  // Whether all lanes can read this number.
  bool Broadcasts(int32_t number) const;
  // An operand of the memory lane that has no room there.
  const FieldClaim& shared_source() const { return shared_source_; }
  void ClaimSharedSource(const FieldClaim& source);

  // Without the numbers that lie outside the lane.
  void WriteTo(InstructionWord* bits) const;
  // These are none if the instruction needs no such number.
  const std::optional<int32_t>& immediate() const { return immediate_; }
  const std::optional<int32_t>& memory_immediate() const {
    return memory_immediate_;
  }

 private:
  using Operands = std::vector<Operand*>;

  // --- Operations
  void ReadOperations();
  void AddOperation(const Instruction& instruction);

  // --- Operands
  void ReadOutputs();
  void ReadInputs();
  void ReadField(const Place& place, const Operands& operands, int32_t index,
                 FieldClaim* field);
  void ReadWithoutField(const Place& place, int32_t index, size_t operation);
  void CheckKind(const Place& place, const Operand& operand,
                 const FieldClaim* field) const;
  void CheckNothing(const Operands& operands, size_t index) const;
  void CheckEnd(const Operands& operands, int32_t next) const;
  // It must be there.
  const Operand& GetOperand(const Operands& operands, int32_t index) const;
  FieldClaim* GetField(std::vector<FieldClaim>* fields, size_t index);
  // An instruction of 32 bits has its predicates for the upper half.
  bool IsLastHalf(size_t operation) const { return !is_wide_ || operation > 0; }
  // Whether it reads the result of another one in the same pair.
  bool IsFused(size_t operation) const { return has_bypass_ && operation > 0; }
  std::string NameOf(const Operand& operand, const Place& place);
  std::string NameOfConstant(const Operand& operand, const Place& place);
  std::string PlaceNumber(int64_t value, const Place& place);
  int64_t ReadConstant(const Operand& operand) const;

  // Predicates without a field of their own must have the code of another.
  void CheckSharedPredicate(const Place& place, const Operand& predicate,
                            size_t operation) const;
  void CheckCarry(const Operand& predicate, const FieldClaim& field);
  void CheckFusedPredicate(const Operand& predicate, bool allow_data_bypass);

  // --- Numbers
  void SetImmediate(int64_t value);
  void RecordImmediate(int32_t value);
  void SetMemoryImmediate(int64_t value, bool allow_signed);
  void CheckRange(int64_t value, int32_t width, bool allow_signed) const;

  // --- Codes
  uint32_t OperationCode(std::string_view name) const;
  std::string NoSuchName(std::string_view operation) const;
  std::string_view Normalise(std::string_view name) const;
  uint32_t CodeOf(const FieldClaim& field) const;
  uint32_t RegisterCode(std::string_view name) const;
  uint32_t CodeIn(const CodeTable& table, std::string_view name) const;
  uint32_t ModeBits() const;
  uint32_t ShiftCode() const;

  std::string Context() const;

  const Lane lane_;
  const LaneFormat& format_;
  const IsaEncoding& encoding_;
  const CodeTable& registers_;
  const CodeTable& predicates_;
  const AssemblerOptions options_;

  // Of the current word.
  const Instruction* word_ = nullptr;
  const Instruction* instruction_ = nullptr;
  bool is_signed_ = false;
  bool mixes_signs_ = false;  // The operations of a pair.
  bool is_wide_ = false;
  bool has_bypass_ = false;
  OperationSet set_ = OperationSet::kMath;
  std::vector<OperationForm> operations_;  // Up to two.
  std::vector<FieldClaim> inputs_;
  std::vector<FieldClaim> outputs_;
  FieldClaim shared_source_;
  std::optional<int32_t> immediate_;
  std::optional<int32_t> memory_immediate_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_ENCODER_H_
