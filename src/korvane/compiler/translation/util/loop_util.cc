/*
 * Helpers that read, build and judge loops in a program's instruction list. A loop and its endloop
 * hold each carried value at the same place in their inputs and outputs, so most lookups find an
 * index at one end and use it at the other. New loops are built by appending such places in a
 * fixed order: handle, counter, limit, step, then whatever callers carry. The questions about
 * dependence, hoisting and affine sums walk backward from a value through its producers. They
 * remember their answers for the length of one call only, so edits of the program between calls
 * cannot make them stale.
 */
#include "korvane/compiler/translation/util/loop_util.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

Operand* FindOutput(const Instruction* instruction, int index) {
  // Callers pass the result of a search, which is negative where nothing was found, so a value
  // that the block does not hold stops here.
  CHECK_GE(index, 0) << "No such value of " << *instruction;
  return instruction->Output(index);
}

// What was moved to a bound, but for narrower moves, which may cut off some.
Operand* SkipMovesOfBound(const Instruction* loop, int bound) {
  CHECK_EQ(loop->Opcode(), OPCODE_loop) << *loop;
  Operand* operand = loop->Input(bound);
  // A 16-bit move into a 32-bit loop ends the walk: the loop then starts at what the move has
  // left, not at what the move read.
  while (operand->producer() != nullptr && IsMove(operand->producer()) &&
         operand->producer()->width() >= loop->width()) {
    operand = operand->producer()->Input(0);
  }
  return operand;
}

bool IsConstantNumber(const Operand* operand) {
  return operand->IsConstant() && operand->IsData();
}

// Whether values depend on a loop's rounds. Remembers the answers: expressions
// that meet again would else be walked through anew, each time.
class LoopDependence {
 public:
  explicit LoopDependence(const Instruction* loop) : loop_(loop) {}

  // The order of the tests matters. What the loop takes in was there before its first round, so it
  // does not depend on the loop. The loop's own outputs do, even a counter that is a position,
  // which is why this comes before the test for other positions.
  bool Find(const Operand* operand) {
    const Instruction* const producer = operand->producer();
    if (producer == nullptr || loop_->HasInput(operand)) return false;
    if (producer == loop_) return true;
    if (operand->IsPosition()) return false;
    // Running it again may give something else, even with equal inputs.
    if (producer->HasSideEffects()) return true;
    // The entry stands before the inputs are visited, so that a walk that comes back to this
    // instruction ends. Answers belong to the producer, and all of its outputs share them.
    const auto [entry, is_new] = answers_.emplace(producer, false);
    if (!is_new) return entry->second;
    const std::vector<Operand*>& inputs = producer->Inputs();
    const bool answer =
        std::any_of(inputs.begin(), inputs.end(),
                    [this](const Operand* input) { return Find(input); });
    // Looked up again rather than written through `entry`: the calls in between may have grown the
    // map, which makes its iterators invalid.
    return answers_[producer] = answer;
  }

 private:
  const Instruction* const loop_;
  std::unordered_map<const Instruction*, bool> answers_;
};

// Judges whether an instruction needs nothing that only exists inside its block. With producers,
// an input made in the block is fine if its producer could be moved out too, and so on backward.
class Hoisting {
 public:
  explicit Hoisting(bool with_producers) : with_producers_(with_producers) {}

  bool IsPossible(const Instruction* instruction) {
    const auto [entry, is_new] = answers_.emplace(instruction, false);
    if (!is_new) return entry->second;
    // The right side runs first, so the place in the map is only looked up once the nested calls
    // are done adding to it.
    return answers_[instruction] = Find(instruction);
  }

 private:
  bool Find(const Instruction* instruction) {
    const Instruction* const block = instruction->block_head();
    // Outside of all blocks there is nothing to be moved out of.
    if (block == nullptr) return false;
    for (const Operand* input : instruction->Inputs()) {
      const Instruction* const producer = input->producer();
      // What nobody produces, or what the block itself takes in, is already there before the
      // block.
      if (producer == nullptr || block->HasInput(input)) continue;
      // Not each block has as many outputs as a loop, so the size is checked before the counter is
      // read.
      const bool is_counter = block->Outputs().size() > kLoopCounter &&
                              input == block->Output(kLoopCounter);
      // Positions may be read before the block as well, unless this very block counts them.
      if (input->IsPosition() && !is_counter) continue;
      // Outputs of the block itself exist only within it, so the block is never asked whether it
      // can be moved.
      if (with_producers_ && producer != block && IsPossible(producer))
        continue;
      return false;
    }
    const std::vector<Operand*>& outputs = instruction->Outputs();
    // If the block takes in a value that the instruction writes, writing it earlier would change
    // what the block starts with.
    return std::none_of(
        outputs.begin(), outputs.end(),
        [block](const Operand* output) { return block->HasInput(output); });
  }

  const bool with_producers_;
  std::unordered_map<const Instruction*, bool> answers_;
};

// `others` are known to be no functions of the base. Without them, sums that
// meet again would be walked through anew, each time.
bool MatchAffine(const Program& program, const Operand* operand,
                 AffineExpression* expression,
                 std::unordered_set<const Operand*>* others) {
  // The walk goes back to the base first and changes the expression on its way out, in the order
  // in which the program computes. For (t0 + 3) * 4 the offset becomes 3, then 12, and the scale
  // 4. Scale and offset must therefore be 1 and 0 at the start.
  const Operand* const base = expression->base;
  if (operand == base) return true;
  // Symbols are compared by name, since two operands may stand for the same one.
  if (operand->IsSymbol() && base->IsSymbol())
    return operand->ToString() == base->ToString();
  const Instruction* const producer = operand->producer();
  if (producer == nullptr || !IsPlain(*producer)) return false;

  // A failed try leaves the expression as it was, because scale and offset change only after an
  // input has matched. So another input can be tried with the same expression.
  const auto matches = [&](int input) {
    const Operand* const value = producer->Input(input);
    if (others->count(value) != 0) return false;
    if (MatchAffine(program, value, expression, others)) return true;
    others->insert(value);
    return false;
  };
  const auto bounds = [&](int input) {
    return program.inferred_values().GetBounds(producer->Input(input));
  };
  const auto scale = [&](int64_t factor) {
    expression->scale = static_cast<int32_t>(expression->scale * factor);
    expression->offset =
        expression->offset * Bounds(static_cast<double>(factor));
    return true;
  };
  const auto shift = [&](const Bounds& offset) {
    expression->offset = expression->offset + offset;
    return true;
  };
  // Only a second input counts as a constant factor. A product with its constant in front is no
  // match.
  const bool has_constant =
      producer->Inputs().size() > 1 && producer->HasConstantInput(1);
  switch (producer->Opcode()) {
    case OPCODE_mov:
    case OPCODE_copy:
      return matches(0);
    case OPCODE_mul:
      return has_constant && matches(0) &&
             scale(producer->ReadConstantInput(1));
    case OPCODE_shl: {
      if (!has_constant) return false;
      const int64_t bits = producer->ReadConstantInput(1);
      // Up to 30 bits, the factor still fits a positive int32_t. A shift by 2 scales by 4.
      return bits >= 0 && bits < 31 && matches(0) && scale(int64_t{1} << bits);
    }
    case OPCODE_add:
      // Either input may lead to the base. The bounds of the other one widen or move the offset.
      return matches(0) ? shift(bounds(1)) : matches(1) && shift(bounds(0));
    case OPCODE_sub:
      // Only the left side is tried: 3 - t0 is no match.
      return matches(0) && shift(Bounds(0) - bounds(1));
    case OPCODE_mad:
    case OPCODE_madnn: {
      if (!has_constant) return false;
      const int64_t factor = producer->ReadConstantInput(1);
      // The addend is not multiplied, so the scale comes first: t0 * 2 + 5 gives scale 2 and
      // offset 5. With the base as the addend, the product is the offset: 5 * 2 + t0 gives scale 1
      // and offset 10.
      if (matches(0)) return scale(factor) && shift(bounds(2));
      return matches(2) &&
             shift(bounds(0) * Bounds(static_cast<double>(factor)));
    }
    default:
      return false;
  }
}

}  // namespace

// What endloop reads at a place is what the loop gives at that place in the next round.
Operand* GetLoopTopValue(const Operand* bottom) {
  CHECK(bottom != nullptr);
  for (const Instruction* consumer : bottom->consumers()) {
    if (consumer->Opcode() == OPCODE_endloop) {
      return GetBlockHandleSource(consumer)->Output(
          FindInputIndex(consumer, bottom));
    }
  }
  return nullptr;
}

// The way back from GetLoopTopValue. The value must be an output of a block's start.
Operand* GetLoopBottomValue(const Operand* top) {
  CHECK(top != nullptr);
  const Instruction* const loop = top->producer();
  CHECK(loop != nullptr && loop->IsBlockStart()) << *top;
  return GetBlockHandleTarget(loop)->Input(FindOutputIndex(loop, top));
}

// Fails if the loop does not take in `initial`.
Operand* GetLoopExitValue(const Instruction* loop, const Operand* initial) {
  CHECK(initial != nullptr);
  CHECK(loop->IsBlockStart()) << *loop;
  return FindOutput(GetBlockHandleTarget(loop), FindInputIndex(loop, initial));
}

Operand* GetLoopOutputForInput(const Instruction* loop, const Operand* input) {
  CHECK(input != nullptr);
  return FindOutput(loop, FindInputIndex(loop, input));
}

Operand* GetLoopInputForOutput(const Instruction* loop, const Operand* output) {
  CHECK(output != nullptr);
  const int index = FindOutputIndex(loop, output);
  CHECK_GE(index, 0) << *output << " of " << *loop;
  return loop->Input(index);
}

LoopCarriedValue AddLoopCarriedValue(Instruction* loop, Operand* initial,
                                     Operand* exit) {
  // The new values get the register type and index of the initial one, so the value keeps its
  // register from round to round.
  const auto create = [initial] {
    return CreateOperand(initial->RegisterType(), initial->Index());
  };
  const LoopCarriedValue value = {create(), create()};
  AddBlockImportExport(loop, initial, value.top);
  // Both ends get one more place each, which keeps their places in step. Adding to one end alone
  // would break every lookup by index.
  AddBlockImportExport(GetBlockHandleTarget(loop), value.bottom,
                       exit == nullptr ? create() : exit);
  return value;
}

Instruction* GetFirstConsumerAcrossLoop(const Operand* operand) {
  // The value must have a reader, and so must the value behind the boundary. Only one boundary is
  // passed: from a start to behind the block's end, from an end back to the top of the loop.
  Instruction* const consumer = operand->consumers().front();
  if (consumer->IsBlockStart()) {
    return GetLoopExitValue(consumer, operand)->consumers().front();
  }
  return consumer->IsBlockEnd() ? GetLoopTopValue(operand)->consumers().front()
                                : consumer;
}

Instruction* CreateLoop(Instruction* before, Operand* start, Operand* limit,
                        Operand* step) {
  return CreateLoop(before, start, limit, step, before->modifiers());
}

Instruction* CreateLoop(Instruction* before, Operand* start, Operand* limit,
                        Operand* step, const InstructionModifiers& modifiers) {
  // The counter gets a register of its own, whose index its later values share. GetLoopStart()
  // looks through this move.
  Operand* const counter =
      Emitter(before, modifiers)
          .Into(OPERAND_REGISTER_ScalarTemp, OPCODE_mov, {start});
  Instruction* const loop = CreateInstruction(before, OPCODE_loop);
  Instruction* const end = CreateInstruction(before, OPCODE_endloop);
  end->set_block_head(loop);
  // Each call appends a place, so the order of these calls must agree with kLoopCounter,
  // kLoopLimit and kLoopStep.
  AddBlockImportExport(loop, CreateNull(), CreateHandleOperand());
  AddBlockImportExport(end, loop->Output(0), CreateNull());
  AddBlockImportExport(loop, counter,
                       CreateScalarTempOperand(counter->Index()));
  // The counter goes back as it came, which ChangesItsRounds() takes as a body that leaves it
  // alone.
  AddBlockImportExport(end, loop->Output(kLoopCounter),
                       CreateScalarTempOperand(counter->Index()));
  for (Operand* bound : {limit, step}) {
    AddBlockImportExport(loop, bound, CreateNull());
    AddBlockImportExport(end, bound, CreateNull());
  }
  for (Instruction* instruction : {loop, end}) {
    before->program()->InsertInstruction(before, instruction);
  }
  return loop;
}

Operand* GetLoopStart(const Instruction* loop) {
  return SkipMovesOfBound(loop, kLoopCounter);
}

Operand* GetLoopEnd(const Instruction* loop) {
  return SkipMovesOfBound(loop, kLoopLimit);
}

bool ChangesItsRounds(const Instruction* loop) {
  const Instruction* const end = GetBlockHandleTarget(loop);
  const auto is_changed = [=](int bound) {
    const Operand* const first = loop->Input(bound);
    const Operand* const last = end->Input(bound);
    return first != last && !AreConstantsEqual(loop->program(), first, last);
  };
  // The counter may pass through moves on its way to endloop. Limit and step must be the same
  // operand at both ends, or constants of equal value.
  return SkipMovesBackward(end->Input(kLoopCounter)) !=
             loop->Output(kLoopCounter) ||
         is_changed(kLoopLimit) || is_changed(kLoopStep);
}

// Only the start is looked for behind moves. Limit and step must be constants as they stand, since
// GetConstantLoopBounds() reads them just so.
bool HasConstantLoopBounds(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_loop &&
         !ChangesItsRounds(instruction) &&
         IsConstantNumber(GetLoopStart(instruction)) &&
         IsConstantNumber(instruction->Input(kLoopLimit)) &&
         IsConstantNumber(instruction->Input(kLoopStep));
}

// Needs a loop for which HasConstantLoopBounds() is true. Numbers are read with the width and sign
// of the loop: the bits 0xffff are -1 in a signed loop of 16 bits, and 65535 without the sign.
LoopBounds GetConstantLoopBounds(const Instruction* loop) {
  const auto read = [loop](const Operand* number) {
    return static_cast<int32_t>(
        base::ExtendBits(number->Read(loop->program()->ConstantContext()),
                         loop->width(), loop->is_signed()));
  };
  return {read(GetLoopStart(loop)), read(loop->Input(kLoopLimit)),
          read(loop->Input(kLoopStep))};
}

int64_t CountRounds(const LoopBounds& bounds) {
  CHECK_GT(bounds.step, 0);
  // Computed with 64 bits, as the distance between two int32_t may not fit one. From 3 to 9 by 2
  // the length is 6, which makes 3 rounds; a limit of 8 also makes 3, at 3, 5 and 7. A limit at or
  // below the start makes none.
  const int64_t length = int64_t{bounds.limit} - bounds.start;
  return length > 0 ? base::CeilOfRatio(length, bounds.step) : 0;
}

bool HasExactLoopBounds(const Instruction* instruction) {
  if (instruction->Opcode() != OPCODE_loop) return false;
  CHECK(instruction->program() != nullptr) << *instruction;
  // Rests on bounds that were inferred before: until InferBounds() has run, even constant bounds
  // do not count as exact.
  const InferredValues& values = instruction->program()->inferred_values();
  return values.GetBounds(instruction->Input(kLoopCounter)).Range() == 0 &&
         values.GetBounds(instruction->Input(kLoopLimit)).Range() == 0;
}

Instruction* FindTraversalLoop(const Program& program, int32_t axis) {
  using common::software::LoopBound;
  const std::string step_name = common::software::MakeLoopBoundSymbolName(
      program.name(), LoopBound::kStep, axis);
  for (Instruction* loop : program.instructions()) {
    if (loop->Opcode() != OPCODE_loop) continue;
    const Operand* const counter = loop->Output(kLoopCounter);
    const Operand* const step = loop->Input(kLoopStep);
    // A loop is known by its counter, if that is the scalar position of the axis, or else by the
    // symbol that it steps by. The first such loop in the program wins.
    if ((counter->IsPosition() && counter->IsScalar() &&
         counter->Index() == axis) ||
        (step->IsSymbol() && step->ToString() == step_name)) {
      return loop;
    }
  }
  return nullptr;
}

std::vector<Instruction*> CollectSheetAccessLoops(const Program& program) {
  constexpr int kColumn = 3;
  std::vector<Instruction*> loops;
  for (const Instruction* access : program.instructions()) {
    if (access->Opcode() != OPCODE_ldsheet &&
        access->Opcode() != OPCODE_stsheet)
      continue;
    Instruction* const producer = access->Input(kColumn)->producer();
    // The loop must be the innermost block around the access, and give the column directly, with
    // no arithmetic between.
    if (producer != nullptr && producer->Opcode() == OPCODE_loop &&
        producer == access->block_head()) {
      loops.push_back(producer);
    }
  }
  return loops;
}

std::vector<Instruction*> CollectSheetLoadLoops(const Program& program) {
  constexpr int kSteps = 5;
  std::vector<Instruction*> loops;
  for (Instruction* loop : program.instructions()) {
    // Loops that count a position are left out, and stores do not count here. Each loop is listed
    // once, however many loads it leads to.
    if (loop->Opcode() == OPCODE_loop &&
        !loop->Output(kLoopCounter)->IsPosition() &&
        HasConsumerWithOpcode(loop->Output(kLoopCounter), OPCODE_ldsheet,
                              kSteps)) {
      loops.push_back(loop);
    }
  }
  return loops;
}

bool IsLoopDependent(const Instruction* loop, const Operand* operand) {
  return LoopDependence(loop).Find(operand);
}

bool IsHoistable(const Instruction* instruction, bool with_producers) {
  return Hoisting(with_producers).IsPossible(instruction);
}

// The caller sets the base beforehand. Without a match, the expression stays as it was given.
bool MatchAffineExpression(const Program& program, const Operand* operand,
                           AffineExpression* expression) {
  std::unordered_set<const Operand*> others;
  return MatchAffine(program, operand, expression, &others);
}

}  // namespace korvane::translation
