#ifndef KORVANE_COMPILER_TRANSLATION_REGISTER_FILE_H_
#define KORVANE_COMPILER_TRANSLATION_REGISTER_FILE_H_

#include <cstdint>
#include <list>
#include <map>
#include <ostream>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::translation {

// What happens to a value that holds a register which another one must have.
enum class ConflictPolicy {
  kMoveOrSpill = 0,  // It goes to another register, or else to memory.
  kFail = 1,         // The program cannot be compiled.
  kMove = 2,         // It goes to another register, or the same as kFail.
  kRefuse = 3,       // Nothing: the instruction must come at another place.
};

// The registers, or memory slots, of one kind.
struct RegisterClass {
  RegisterType kind;
  int32_t count;
  // Whether a free register is reused as late as possible, which leaves more
  // freedom to schedulers, or at once, which keeps their number low.
  bool recycle_to_back;
  ConflictPolicy conflict_policy;
  RegisterType spill_kind = OPERAND_REGISTER_NONE;   // Where values go then.
  RegisterType retype_kind = OPERAND_REGISTER_NONE;  // Does as well.
};

// Who has which of them, for an allocator that walks through a program
// backwards: a value takes a register where it is last used, and gives it back
// where it is defined.
class RegisterFile {
 public:
  explicit RegisterFile(const RegisterClass& registers);

  const RegisterClass& registers() const { return registers_; }
  // The next one to use comes first.
  const std::list<int32_t>& free_numbers() const { return free_numbers_; }
  // In the order in which the operands were created.
  const std::map<int32_t, Operand*>& live_operands() const { return live_; }

  bool IsLive(const Operand* operand) const {
    return live_.count(operand->id()) > 0;
  }
  // Null for a free register.
  Operand* HolderOf(int32_t number) const { return holders_.at(number); }
  // The first instruction behind the current place that writes the register.
  Instruction* NextWriter(int32_t number) const {
    return next_writers_.at(number);
  }

  // The operand gets this free register for its number.
  void Allocate(Operand* operand, int32_t number);
  void Free(Operand* operand);
  // As if the operand had never had its register.
  void Withdraw(Operand* operand);
  // The register and its number go to another operand.
  void Rename(Operand* operand, Operand* new_operand);
  // Other values should take this one last.
  void Reserve(int32_t number);

 private:
  RegisterClass registers_;
  std::list<int32_t> free_numbers_;
  std::map<int32_t, Operand*> live_;  // By their id.
  std::vector<Operand*> holders_;
  std::vector<Instruction*> next_writers_;
};

// For messages.
std::ostream& operator<<(std::ostream& stream, const RegisterFile& file);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_REGISTER_FILE_H_
