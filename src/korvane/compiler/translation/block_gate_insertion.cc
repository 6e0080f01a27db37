/*
 * Links each register read to the value that reaches it, and gives values gates into the blocks
 * that need them. FindNames() first collects, by name, what each block reads and writes.
 * GateInserter then walks the program in order with a stack of scopes that map names to current
 * values: a block's start pushes a scope, its end pops it. Translate() marks the program as gated
 * at the end and refuses one that already is.
 */
#include "korvane/compiler/translation/block_gate_insertion.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/lifetime_splitting.h"

namespace korvane::translation {
namespace {

using Names = std::set<std::string>;

// The registers that a block deals with, also in blocks inside it.
struct BlockNames {
  Names read;
  Names written;
};
using NamesByBlock = std::map<const Instruction*, BlockNames>;

void AddNames(const std::vector<Operand*>& operands, const Instruction* block,
              Names BlockNames::*names, NamesByBlock* blocks) {
  for (const Operand* operand : operands) {
    if (!IsVariable(*operand)) continue;
    const std::string name = operand->ToString();
    // Names count for the enclosing blocks too, since a value needed deep inside must pass through
    // each block on the way. Instructions outside all blocks record nothing.
    for (const Instruction* around = block; around != nullptr;
         around = around->block_head()) {
      ((*blocks)[around].*names).insert(name);
    }
  }
}

NamesByBlock FindNames(const Program& program) {
  NamesByBlock names;
  for (const Instruction* instruction : program.instructions()) {
    const Instruction* const block = instruction->block_head();
    AddNames(instruction->Inputs(), block, &BlockNames::read, &names);
    // A block's end writes behind it, and what its start writes is known only
    // inside.
    if (instruction->IsBlockStart()) continue;
    AddNames(instruction->Outputs(),
             instruction->IsBlockEnd() ? block->block_head() : block,
             &BlockNames::written, &names);
  }
  return names;
}

class GateInserter {
 public:
  explicit GateInserter(Program* program)
      : program_(program), names_(FindNames(*program)), scopes_(1) {}

  void Run() {
    for (Instruction* instruction : program_->instructions()) {
      // Inputs come before outputs, so that add t1 <- t1, 1 reads the old t1. A block's end, too,
      // looks up its inputs in the scope it is about to close.
      for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
        Operand* const input = instruction->Input(i);
        if (!IsVariable(*input)) continue;
        Operand* const value = LookUp(input->ToString(), *instruction);
        if (value != input) {
          instruction->ReplaceInputAt(i, value)->DeleteIfUnused();
        }
      }
      // Must follow the lookups above, which may have put a value written inside the block here.
      if (instruction->Opcode() == OPCODE_endif) RepeatCondition(instruction);
      // The scope changes before the outputs are entered: those of a start belong to the inside,
      // those of an end to the block around it.
      if (instruction->IsBlockStart()) EnterBlock(instruction);
      if (instruction->IsBlockEnd()) scopes_.pop_back();
      for (int i = 0; i < static_cast<int>(instruction->Outputs().size());
           ++i) {
        Operand* output = instruction->Output(i);
        if (!IsVariable(*output)) continue;
        // The first writers of a register may have read it as their own output,
        // and then share it.
        if (output->producer() != instruction) {
          // An operand that already has a producer belongs to an earlier write of the same
          // register. The clone gives this write a value of its own, so earlier readers keep
          // theirs.
          if (output->producer() != nullptr) output = output->Clone(program_);
          instruction->ReplaceOutputAt(i, output);
        }
        scopes_.back()[output->ToString()] = output;
      }
    }
  }

 private:
  // What registers hold, by their names.
  using Scope = std::map<std::string, Operand*>;

  Operand* LookUp(const std::string& name, const Instruction& reader) const {
    // The innermost scope is enough, because EnterBlock() carries the outer values into it. A
    // register first written inside a block is gone after it unless the block's end writes it, and
    // reading it then ends the process.
    const auto found = scopes_.back().find(name);
    CHECK(found != scopes_.back().end())
        << "Use of nonexistent variable: " << name << " in " << reader;
    return found->second;
  }

  // That of the start, whatever its register holds by now.
  static void RepeatCondition(Instruction* endif) {
    constexpr int kCondition = 1;
    SetInput(endif, kCondition, GetBlockHandleSource(endif)->Input(kCondition));
  }

  static bool IsWritten(const Instruction& start, const std::string& name) {
    return std::any_of(start.Outputs().begin(), start.Outputs().end(),
                       [&name](const Operand* output) {
                         return IsVariable(*output) &&
                                output->ToString() == name;
                       });
  }

  void EnterBlock(Instruction* start) {
    Scope inside;
    // Collects into a separate map and pushes it only after the loop, as growing scopes_ would
    // pull the map out from under the iteration.
    for (const auto& [name, value] : scopes_.back()) {
      // A loop's counter takes its register's place, whoever else writes it.
      if (IsWritten(*start, name)) continue;
      inside[name] = AddGate(start, name, value);
    }
    scopes_.push_back(std::move(inside));
  }

  // Returns what stands for the value inside the block.
  Operand* AddGate(Instruction* start, const std::string& name,
                   Operand* value) {
    // A block without any names gets an empty entry here, and so no new gates.
    const BlockNames& used = names_[start];
    if (used.written.count(name) != 0) {
      return ImportVariableIntoBlock(start, value);
    }
    // The start may pass this value in already. Only places from the import index on count, as
    // those before it are the block's own operands, such as a condition.
    const int place = FindInputIndex(start, value);
    if (place >= GetBlockImportIndex(start) &&
        start->Output(place)->IsRegister()) {
      return start->Output(place);
    }
    // Who only reads it needs no other name.
    if (used.read.count(name) != 0) ImportIntoBlock(start, value);
    // Also reached where the block neither reads nor writes the register: no gate is made, but the
    // name stays known inside.
    return value;
  }

  Program* const program_;
  NamesByBlock names_;
  std::vector<Scope> scopes_;  // The innermost last.
};

}  // namespace

bool IsVariable(const Operand& operand) {
  // Handles tie a block's start to its end and are neither looked up nor gated.
  return operand.IsRegister() &&
         operand.RegisterType() != OPERAND_REGISTER_Handle;
}

void BlockGateInsertion::Translate() {
  CHECK(!program_->has_block_gates()) << program_->name();
  GateInserter(program_).Run();
  SplitLifetimes(program_);
  program_->set_has_block_gates(true);
}

}  // namespace korvane::translation
