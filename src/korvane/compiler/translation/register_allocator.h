#ifndef KORVANE_COMPILER_TRANSLATION_REGISTER_ALLOCATOR_H_
#define KORVANE_COMPILER_TRANSLATION_REGISTER_ALLOCATOR_H_

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <unordered_set>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/conflict_graph.h"
#include "korvane/compiler/translation/register_constraints.h"
#include "korvane/compiler/translation/register_file.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Gives the values of a program registers that the processor has. It goes from
// the last instruction to the first. Where registers run out, values wait in
// memory, in slots that a later run numbers:
//
//   const auto allocate = [&](const std::vector<RegisterClass>& classes) {
//     RegisterAllocator(processor, program, classes).Translate();
//   };
//   allocate(DataRegisters(processor));
//   allocate(PredicateRegisters(processor));
//   allocate(MemorySlots(sheets, spills, scalar_spills));
//
// The program must have block gates, and every sel a predicate of its own.
// Later schedulers may move its instructions: dependencies keep the readers of
// a register before the next value that it gets.
class RegisterAllocator : public FallibleTranslation {
 public:
  struct Options {
    // Whether values may go to the retype_kind of their class.
    bool retypes_registers = false;
    // Whether a value that came from memory stays there when it goes back.
    bool optimizes_spills = false;
    // Whether a program that finds no room is printed to standard error.
    bool prints_failure = true;
    // Whether vectors begin at one end of the memory and other values at the
    // other, so that one of these can't split the last room for a vector.
    bool fills_from_both_ends = false;
  };

  RegisterAllocator(
      const common::hardware::StencilProcessorDescription& processor,
      Program* program, const std::vector<RegisterClass>& classes,
      const Options& options);
  RegisterAllocator(
      const common::hardware::StencilProcessorDescription& processor,
      Program* program, const std::vector<RegisterClass>& classes)
      : RegisterAllocator(processor, program, classes, Options()) {}
  ~RegisterAllocator() override;

  // An error if the program needs more registers than there are.
  util::Status TryTranslate() override;

  // --- For a scheduler that chooses the order itself

  // Must come first.
  void Prepare();
  // From the last instruction to the first. False, with everything as it was,
  // if the instruction cannot come here.
  bool AllocateInstruction(Instruction* instruction);
  int32_t CountFree(RegisterType kind) const {
    return static_cast<int32_t>(files_.at(kind).free_numbers().size());
  }

 private:
  // Where a value can be away from its register: between two instructions.
  struct Gap {
    Instruction* after;   // Defines or reads it last.
    Instruction* before;  // Behind which it is read next; null if it isn't.
  };

  // --- Preparation: what can have one register gets it
  void PrepareBlock(Instruction* start);
  bool NeedsCopy(Instruction* instruction, int output, int input);
  bool IsReadBehindNextValue(const Instruction* start, int index);
  void InsertCopy(Instruction* instruction, int output, int input);
  void SpillImports(Instruction* start, RegisterFile* file);
  void SpillPureImport(Instruction* start, Operand* value, RegisterFile* file);
  void SpillCarriedValue(Instruction* start, int index,
                         const RegisterFile& file);
  void SinkDeadOutputs(Instruction* instruction);

  // --- Registers for the inputs of the current instruction
  RegisterFile* FileOf(const Operand* operand);
  std::optional<int32_t> FindSettledNumber(const Operand* operand) const;
  void EnterBlock(const Instruction* end);
  bool AllocateInputs();
  bool IsTakenForGood(int32_t number, const Operand* input,
                      const RegisterFile& file) const;
  void LeaveRegisterOfDefinition(Operand* value);
  bool AllocateInput(int index, int32_t number);
  // One that is free, or whose value can go elsewhere; -1 if there is none.
  int32_t ChooseNumber(int index);
  struct FreeNumber {
    int32_t number;  // -1 if there is none.
    int32_t weight;  // How much others want it; 0 if nobody does.
  };
  FreeNumber FindFreeNumber(const RegisterConstraints::Answer& group,
                            const RegisterFile& file) const;
  // How much each register is wanted by values that cannot share it with this
  // one, or with those that will follow it.
  std::vector<int32_t> GetDemand(const RegisterConstraints::Answer& group,
                                 const RegisterFile& file) const;
  Operand* ChooseVictim(const std::vector<int32_t>& demand,
                        const RegisterFile& file) const;
  bool CanRetype(const Operand* operand, const RegisterFile& file,
                 const RegisterFile& other) const;
  bool CanRetypeSlots(const RegisterConstraints::Answer& group,
                      RegisterType kind) const;
  static void Retype(Operand* operand, RegisterType kind);
  void KeepReadersBeforeWriters();

  // --- Values that are in the way
  // Like EmitMove, and keeps the instructions numbered.
  Operand* Move(Instruction* before, Operand* value, Operand* result,
                Opcode opcode = OPCODE_mov);
  bool Evict(Operand* holder, RegisterFile* file);
  bool MoveAway(Operand* holder, RegisterFile* file);
  // Returns the slot.
  Operand* Spill(Instruction* current, Operand* value, RegisterFile* file);
  Gap FindGap(Instruction* current, const Operand* value) const;
  // A new operand with the same register, for those who read the value behind
  // the current instruction and in the block of `before`.
  Operand* SplitOffLaterPart(const Instruction* current,
                             const Instruction* before, Operand* value);
  void RemoveRedundantSpills();

  void PrintState(const Instruction& instruction) const;
  // Tells what takes the registers that the instruction needs.
  util::Status MakeError(const Instruction& instruction) const;

  const common::hardware::StencilProcessorDescription processor_;
  const Options options_;
  std::map<RegisterType, RegisterFile> files_;
  std::unordered_set<int32_t> settled_;  // The ids of those with a register.
  RegisterConstraints constraints_;
  std::unique_ptr<ConflictGraph> conflicts_;
  std::unordered_set<int32_t> needed_halos_;  // Of sheets, by their ids.
  Instruction* current_ = nullptr;
};

// The classes for its three runs over a program. Counts of slots are below 0
// where a program's buffers take more than the memory has.
std::vector<RegisterClass> DataRegisters(
    const common::hardware::StencilProcessorDescription& processor);
std::vector<RegisterClass> PredicateRegisters(
    const common::hardware::StencilProcessorDescription& processor);
std::vector<RegisterClass> MemorySlots(int32_t sheets, int32_t spills,
                                       int32_t scalar_spills);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_REGISTER_ALLOCATOR_H_
