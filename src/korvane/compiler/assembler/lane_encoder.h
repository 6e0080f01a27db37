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
#include "korvane/compiler/assembler/lane_operation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::assembler {

// A field of a lane, by the name of the operation or register that it will
// encode. "null" holds its place until somebody needs it.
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
  // One of up to two operations of an instruction.
  struct Operation {
    std::string_view base() const { return WithoutFlags(name); }
    bool Has(std::string_view flag) const;

    std::string name;  // With flags.
  };
  // A register field, and the operand that it comes from; -1 if none.
  struct Register {
    std::string name;
    int32_t operand;
  };
  using Operands = std::vector<Operand*>;

  // --- Operations
  void ReadOperations(const Instruction& instruction);
  void AddOperation(std::string_view mnemonic,
                    const InstructionModifiers& modifiers);

  // --- Operands
  void ReadOutputs(const Operands& operands);
  void ReadInputs(const Operands& operands);
  Register ReadRegister(std::string_view operation, const Operands& operands,
                        int32_t index, bool is_input, int32_t position);
  // For operands that only fill a place.
  void SkipPlaces(const Operands& operands, int32_t count, int32_t* next,
                  std::vector<Register>* registers) const;
  void CheckEnd(const Operands& operands, int32_t next) const;
  // It must be there.
  const Operand& GetOperand(const Operands& operands, int32_t index) const;
  // An instruction of 32 bits has its carries behind its upper half.
  bool IsLastHalf(size_t operation) const { return !is_wide_ || operation > 0; }
  void ReadCarryIn(const Operands& operands, size_t operation,
                   int32_t predicate);
  void ReadCarryOut(const Operands& operands, size_t operation,
                    int32_t predicate);
  void ReadFusedSelect(const Operands& operands);
  void OrderInputs();
  std::string NameOf(const Operand& operand, bool is_input, int32_t position);
  std::string NameOfConstant(const Operand& operand, bool is_input,
                             int32_t position);
  std::string PlaceNumber(int64_t value, bool is_input, int32_t position);
  int64_t ReadConstant(const Operand& operand) const;
  void AssignMemoryRegisters();

  // Predicates without a field of their own must have the code of another.
  void CheckSharedPredicate(std::string_view operation, size_t index,
                            const std::string& predicate,
                            const std::string& name) const;
  void CheckTransferFlags(const Operands& operands, int32_t first) const;
  void CheckPredicateMatches(const Operands& operands, bool is_input,
                             int32_t predicate, const std::string& name);
  void CheckFusedPredicate(const Operands& operands, int32_t predicate,
                           const Register& data, bool allow_data_bypass) const;

  // --- Numbers
  void SetImmediate(int64_t value);
  void RecordImmediate(int32_t value);
  void SetMemoryImmediate(int64_t value, bool allow_signed);
  void CheckRange(int64_t value, int32_t width, bool allow_signed) const;

  // --- Codes
  const CodeTable& OperationTable() const;
  uint32_t OperationCode(std::string_view name) const;
  std::string_view Normalise(std::string_view name) const;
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
  bool is_mad_ = false;
  bool is_control_ = false;
  bool has_bypass_ = false;
  std::vector<Operation> operations_;
  std::vector<Register> registers_read_;
  std::vector<Register> registers_written_;
  std::vector<FieldClaim> inputs_;
  std::vector<FieldClaim> outputs_;
  FieldClaim shared_source_;
  std::optional<int32_t> immediate_;
  std::optional<int32_t> memory_immediate_;
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_ENCODER_H_
