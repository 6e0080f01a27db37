/*
 * Tests an operand against a tree of closures and puts one instruction in the place of an
 * expression that fits. A closure checks the operand or notes it in the Match and hands it on;
 * Result climbs to the producer and runs one closure on each data input. The Match is the shared
 * state: the caller sets its root first, matching fills in leaves and dependencies, and
 * ReplaceMatchedInstruction makes them the inputs of the new instruction, so it needs the Match of
 * a successful attempt.
 */
#include "korvane/compiler/translation/operand_pattern.h"

#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation::pattern {
namespace {

constexpr int32_t kDefaultWidth = 16;

bool Continue(const Pattern& next, Match* match, Operand* operand) {
  return next == nullptr || next(match, operand);
}

int32_t WidthOf(const Operand* operand) {
  return operand->producer() == nullptr ? kDefaultWidth
                                        : operand->producer()->width();
}

// Whether it is in the block of the whole expression. The instruction that
// takes the expression's place may not see what others read in front of the
// block.
bool IsInBlock(const Match& match, const Instruction& part) {
  return match.root == nullptr ||
         part.block_head() == match.root->producer()->block_head();
}

bool IsMoved(const Match& match, const Operand* operand) {
  const Instruction* const producer = operand->producer();
  return producer != nullptr && producer->Opcode() == OPCODE_mov &&
         IsInBlock(match, *producer);
}

struct ResultPattern {
  Opcode opcode;
  std::vector<Pattern> inputs;
  bool checks_signs;

  bool operator()(Match* match, Operand* operand) const {
    const Instruction* const producer = operand->producer();
    // The size check is a cheap first test, as Inputs() also counts dependencies. The root may
    // have several readers even in an exclusive match, since the new instruction takes over its
    // value.
    if (producer == nullptr || producer->Opcode() != opcode ||
        producer->GetNumDataOutputs() != 1 ||
        inputs.size() > producer->Inputs().size() ||
        !IsInBlock(*match, *producer) ||
        (match->is_exclusive && operand != match->root &&
         operand->consumers().size() > 1)) {
      return false;
    }
    // The first order may fill captures and dependencies before it fails. Without this copy, a
    // dependency met in both orders would be listed twice.
    const Match before = *match;
    if (MatchInputs(*producer, /*reverses=*/false, match)) return true;
    if ((producer->Meta() & META_COMMUTATIVE) == 0 || inputs.size() != 2) {
      return false;
    }
    *match = before;
    return MatchInputs(*producer, /*reverses=*/true, match);
  }

  bool MatchInputs(const Instruction& producer, bool reverses,
                   Match* match) const {
    size_t count = 0;
    for (Operand* input : producer.Inputs()) {
      if (!input->IsData()) {
        match->dependencies.push_back(input);
        continue;
      }
      const size_t place = count++;
      if (place >= inputs.size()) return false;
      const Pattern& pattern =
          inputs[reverses ? inputs.size() - 1 - place : place];
      if (!pattern(match, input)) return false;
      // A constant is what its reader makes of it.
      if (checks_signs && !input->IsConstant() &&
          IsSignedValue(input) != producer.is_signed()) {
        return false;
      }
    }
    return true;
  }
};

}  // namespace

Pattern Capture(size_t index, Pattern next) {
  return [=, next = std::move(next)](Match* match, Operand* operand) {
    // Growing fills the gap with nulls: index 3 on an empty list makes four entries, of which 0 to
    // 2 are null.
    if (index >= match->captures.size()) match->captures.resize(index + 1);
    match->captures[index] = operand;
    return Continue(next, match, operand);
  };
}

Pattern Immediate(std::set<int64_t> values, Pattern next) {
  return [values = std::move(values), next = std::move(next)](
             Match* match, Operand* operand) {
    return operand->IsConstant() &&
           values.count(ReadConstantValue(operand)) != 0 &&
           Continue(next, match, operand);
  };
}

Pattern Width(int32_t width, Pattern next) {
  return Width(width, {}, std::move(next));
}

Pattern Width(int32_t width, const WidthOptions& options, Pattern next) {
  return [=, next = std::move(next)](Match* match, Operand* operand) {
    // A mov that computes more than the wanted bits is replaced by its input, so later patterns
    // capture the value in front of it. Asked for 16 bits, a mov.b32 of a 16-bit add yields the
    // add, while a 32-bit source fails the comparison below. One mov is skipped, not a chain.
    if (options.looks_through_mov && WidthOf(operand) > width &&
        IsMoved(*match, operand)) {
      operand = operand->producer()->Input(0);
    }
    const int32_t actual = WidthOf(operand);
    return (actual == width || (options.allows_narrower && actual < width)) &&
           Continue(next, match, operand);
  };
}

Pattern ConsumerWidth(int32_t max_width, Pattern next) {
  return [=, next = std::move(next)](Match* match, Operand* operand) {
    return BitsRead(operand) <= max_width && Continue(next, match, operand);
  };
}

Pattern Result(Opcode opcode, std::vector<Pattern> inputs, bool checks_signs) {
  return ResultPattern{opcode, std::move(inputs), checks_signs};
}

Instruction* ReplaceMatchedInstruction(Instruction* old_instruction,
                                       Opcode opcode, int32_t width,
                                       const Match& match) {
  CHECK_EQ(old_instruction->GetNumDataOutputs(), 1) << *old_instruction;
  Instruction* const instruction = CreateInstruction(old_instruction, opcode);
  if (old_instruction->is_signed()) {
    instruction->AddModifier(INSTRUCTION_MODIFIER_s);
  }
  SetWidth(instruction, width);
  // Captures become inputs in index order, whatever their order in the old code. An index that no
  // pattern has filled stops here, so leaves must be numbered without gaps.
  for (Operand* capture : match.captures) {
    instruction->AddInput(CHECK_NOTNULL(capture));
  }
  // Two matched instructions can wait for the same dependency, which is then listed twice but
  // added once.
  for (Operand* dependency : match.dependencies) {
    if (!instruction->HasInput(dependency)) instruction->AddInput(dependency);
  }
  // The results must move before the old instruction is removed, or their readers would lose them.
  MoveOutput(old_instruction, 0, instruction);
  MoveDependencyOutputs(old_instruction, instruction);
  old_instruction->program()->InsertInstruction(old_instruction, instruction);
  RemoveInstruction(old_instruction, /*recursive=*/true);
  return instruction;
}

}  // namespace korvane::translation::pattern
