/*
 * Finds the least and the greatest number that registers can hold, and keeps them in
 * Program::inferred_values(). ResultBounds does this for one instruction: it enters the bounds of
 * the operands, computes with them, and gives up what overflows its type. RefineBounds applies it
 * in program order and keeps the bounds that registers have already. InferBounds clears them
 * first, and runs a second time if loops carry values, since those can be bounded only after their
 * sources are known. InferBoundsOf goes back from one value through its producers instead.
 */
#include "korvane/compiler/translation/util/bounds_inference.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <iostream>
#include <limits>
#include <optional>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/check.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/debug_output.h"

namespace korvane::translation {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// The number holds the bits of a float: in 16 bits, 0x3C00 is 1. Widths other than 16 and 32 fail
// the check.
double DecodeFloat(const Instruction& instruction, int64_t value) {
  if (instruction.width() == 16) {
    return base::HalfToFloat(static_cast<uint16_t>(value));
  }
  CHECK_EQ(instruction.width(), 32) << "Unreachable code: " << instruction;
  const auto bits = static_cast<uint32_t>(value);
  float result;
  std::memcpy(&result, &bits, sizeof(result));
  return result;
}

// What floating-point results can be that are exactly within the bounds:
// processors round them, and take very small ones for 0.
Bounds Round(const Bounds& exact, int32_t width) {
  // A bound moves outwards by this part of itself. A maximum of 1000 becomes about 1001 in 16
  // bits, and 65504 gets above the largest half and so becomes infinite.
  const double epsilon = std::ldexp(1, width == 16 ? -10 : -23);
  const double smallest = std::ldexp(1, width == 16 ? -14 : -126);
  const double largest =
      width == 16 ? 65504 : std::numeric_limits<float>::max();
  double min = exact.min - std::abs(exact.min) * epsilon;
  double max = exact.max + std::abs(exact.max) * epsilon;
  // So near to 0, the result may be taken for 0 itself, which must then lie within the bounds.
  if (min > 0 && min < 2 * smallest) min = 0;
  if (max < 0 && max > -2 * smallest) max = 0;
  return {min < -largest ? -kInfinity : min, max > largest ? kInfinity : max};
}

// The numbers of which this is one: blocks hand on what came into them or what
// they have made of it, moves and sel what they read. Others have none.
std::vector<const Operand*> SourcesOf(const Operand& value) {
  const Instruction* const producer = value.producer();
  if (producer == nullptr) return {};
  if (IsBlockBoundary(producer)) {
    // What a loop carries came in at its start or was left at its end by the round before, so both
    // ends are asked at the same place. Operands before the exports, such as handles and counters,
    // have no sources here.
    const int place = FindOutputIndex(producer, &value);
    if (place < GetBlockExportIndex(producer)) return {};
    const Instruction* const start =
        producer->IsBlockStart() ? producer : GetBlockHandleSource(producer);
    return {start->Input(place), GetBlockHandleTarget(start)->Input(place)};
  }
  if (!IsPlain(*producer)) return {};
  if (IsMove(producer)) return {producer->Input(0)};
  if (producer->Opcode() != OPCODE_sel) return {};
  return {producer->Input(1), producer->Input(2)};
}

// Of a value that may come from a loop's next round: by its sources, where it
// could else have all numbers of a register.
Bounds BoundsOfSources(const Program& program, const Operand* value,
                       bool follows_moves = true) {
  // A range this wide is all of a 16-bit register and says nothing, so the sources are asked in
  // its place.
  constexpr double kUnknownRange = UINT16_MAX;
  std::vector<const Operand*> open = {value};
  std::unordered_set<const Operand*> seen;
  std::optional<Bounds> all;
  Bounds common_type;  // What all moves on the way can hold.
  while (!open.empty()) {
    const Operand* const next = open.back();
    open.pop_back();
    // Loops lead back to themselves, and this ends the circle. If 5 comes in, and a round leaves
    // either the value itself or 9 by a sel, the search finds 5 and 9, and the bounds are 5 to 9.
    if (!seen.insert(next).second) continue;
    const Instruction* const producer = next->producer();
    if (producer != nullptr && WritesFloat(*producer)) return {};
    const Bounds bounds =
        next->IsConstant() && next->IsData()
            ? Bounds(static_cast<double>(next->Read(program.ConstantContext())))
            : program.inferred_values().GetBounds(next);
    const std::vector<const Operand*> sources = SourcesOf(*next);
    const bool is_move = !sources.empty() && !IsBlockBoundary(producer);
    if (sources.empty() || bounds.Range() < kUnknownRange ||
        (is_move && !follows_moves)) {
      all = all.has_value() ? all->Union(bounds) : bounds;
      continue;
    }
    if (is_move) {
      common_type = common_type.Intersect(
          Bounds::ForBitWidth(producer->width(), producer->is_signed()));
    }
    open.insert(open.end(), sources.begin(), sources.end());
  }
  // Numbers that fit all moves on the way have lost no bits there. Otherwise a second search stops
  // at the moves and takes the bounds of what they write.
  if (all.has_value() && all->IsWithin(common_type)) return *all;
  // A move has cut off bits: only what it leaves is known.
  return follows_moves ? BoundsOfSources(program, value, false) : Bounds();
}

// The bounds of what one instruction computes.
class ResultBounds {
 public:
  ResultBounds(Program* program, const Instruction& instruction)
      : program_(program),
        values_(&program->inferred_values()),
        instruction_(instruction),
        type_(WritesFloat(instruction)
                  ? Bounds()
                  : Bounds::ForBitWidth(instruction.width(),
                                        instruction.is_signed())) {}

  void Infer() {
    // Operands go first, as the steps below read their bounds from the table.
    for (const Operand* operand : instruction_.Inputs()) InferOperand(operand);
    for (const Operand* operand : instruction_.Outputs()) InferOperand(operand);
    if (instruction_.IsStore()) RememberStore();
    // A loop start gets no bounds for what it carries, because the end that also writes it comes
    // later. InferBounds sees to that between its two runs.
    if (instruction_.Opcode() == OPCODE_endloop) InferExports();
    if (instruction_.Opcode() == OPCODE_if ||
        instruction_.Opcode() == OPCODE_endif) {
      return InferExports();
    }
    const bool is_loop = IsLoopBoundary();
    const int output = is_loop ? kLoopCounter : 0;
    if (static_cast<int>(instruction_.Outputs().size()) <= output) return;
    // Known bounds stay, so a fresh run has to clear the table first.
    if (values_->HasBounds(instruction_.Output(output))) return;

    Bounds result = is_loop ? Counter() : Result();
    const char* overflow = "";
    // A result that leaves its type wraps and can then be anything in it. In unsigned 16 bits,
    // 60000 to 70000 becomes 0 to 65535, but with sat it is clipped to 60000 to 65535.
    if (!is_loop && !result.IsWithin(type_)) {
      overflow = "overflow";
      result = Saturates() ? result.Intersect(type_) : type_;
    }
    if (ShowsDebugOutput()) {
      std::cout << "Bounds for " << instruction_ << " : " << result
                << " (storage: " << type_ << " " << overflow << ")\n";
    }
    values_->SetBounds(instruction_.Output(output), result);
    if (is_loop) values_->SetBounds(instruction_.Output(0), Bounds(0));
  }

 private:
  bool IsLoopBoundary() const {
    return (instruction_.Opcode() == OPCODE_loop ||
            instruction_.Opcode() == OPCODE_endloop) &&
           instruction_.Inputs().size() > kLoopStep;
  }

  bool Saturates() const {
    return instruction_.HasModifier(INSTRUCTION_MODIFIER_sat);
  }

  // Numbers and parameters have many readers. What the table says of them is
  // true for all: a number is the integer that it looks like.
  void InferOperand(const Operand* operand) {
    if (operand->IsPosition()) {
      values_->SetBounds(operand, Bounds::ForBitWidth(16, true));
    } else if (operand->IsConstant()) {
      values_->SetBounds(operand, Bounds(ReadConstant(operand)));
    } else if (operand->IsSymbol()) {
      // Readers may differ in sign, so their types are joined: unsigned and signed 16 bits
      // together give -32768 to 65535.
      values_->SetBounds(operand, values_->HasBounds(operand)
                                      ? type_.Union(values_->GetBounds(operand))
                                      : type_);
    }
  }

  double ReadConstant(const Operand* operand) const {
    return static_cast<double>(operand->Read(program_->ConstantContext()));
  }

  // Behind a block, a value is what it was before or what the block has made of
  // it.
  void InferExports() {
    for (int i = GetBlockExportIndex(&instruction_);
         i < static_cast<int>(instruction_.Outputs().size()); ++i) {
      const Operand* const output = instruction_.Output(i);
      if (!output->IsRegister() || values_->HasBounds(output)) continue;
      Bounds bounds = Input(i);
      // The start's input at the same place is the way past the block. With 5 before an if that
      // moves 6 into the register, the endif gives 5 to 6.
      if (instruction_.IsBlockEnd()) {
        const Instruction* const start = GetBlockHandleSource(&instruction_);
        bounds = bounds.Union(ResultBounds(program_, *start).Input(i));
      }
      values_->SetBounds(output, bounds);
    }
  }

  // As the register holds it. Bits of a float tell nothing about an integer.
  Bounds Input(int index) const {
    const Operand* const operand = instruction_.Input(index);
    // Read as a float, a constant means its bits, but InferOperand has entered it as an integer.
    // So it is decoded here and not looked up.
    if (operand->IsConstant() && ReadsFloat(instruction_, index) &&
        !operand->IsPredicate()) {
      return Bounds(DecodeFloat(instruction_,
                                operand->Read(program_->ConstantContext())));
    }
    const Instruction* const producer = operand->producer();
    if (producer != nullptr &&
        WritesFloat(*producer) != ReadsFloat(instruction_, index))
      return {};
    return values_->GetBounds(operand);
  }

  // As the instruction computes with it: what its width or sign cannot hold
  // becomes any value. Sums and products without more need not ask: they wrap
  // alike.
  Bounds Held(int index) const {
    // An example is 65535 that an instruction reads with a sign in 16 bits: it computes with -1,
    // so the answer is -32768 to 32767.
    const Bounds value = Input(index);
    if (ReadsFloat(instruction_, index)) return value;
    const Bounds range =
        Bounds::ForBitWidth(instruction_.width(), ReadsSign(instruction_));
    return value.IsWithin(range) ? value : range;
  }

  Bounds Term(int index) const {
    // Without sat, wrong upper bits cancel out: 65535 + -32768 is 32767, and so is -1 + -32768
    // after it wraps in 16 bits. With sat nothing wraps, so the numbers must be right from the
    // start.
    return Saturates() ? Held(index) : Input(index);
  }

  Bounds Product() const {
    const int32_t fraction = instruction_.modifiers().fraction_bits();
    if (fraction == 0) {
      // A number times itself is not below 0. For -3 to 2, the product alone would give -6 to 9,
      // and the square gives 0 to 9.
      const bool is_square = instruction_.is_signed() &&
                             instruction_.Input(0) == instruction_.Input(1);
      const Bounds product = Term(0) * Term(1);
      return is_square ? product.Max(Bounds(0)) : product;
    }
    // Upper bits of the product move down into the result, so Held is needed here. With 4 fraction
    // bits and an addend of 8, 10 * 20 makes 208, and 208 / 16 is 13.
    Bounds sum =
        Held(0) * Held(1) + Bounds(instruction_.modifiers().rounding_addend());
    // There are 32 bits at most to cut the fraction from.
    if (instruction_.width() == 32 && !sum.IsWithin(type_)) sum = type_;
    return {std::floor(std::ldexp(sum.min, -fraction)),
            std::floor(std::ldexp(sum.max, -fraction))};
  }

  Bounds ShiftRight() const {
    const Bounds value = Held(0), amount = Held(1);
    Bounds result = value.ShiftRight(amount);
    // Bits that don't exist are all like the sign.
    if (!amount.IsWithin({0, instruction_.width() - 1.0})) {
      result = result.Union(
          {value.min < 0 ? -1.0 : 0.0, value.max < 0 ? -1.0 : 0.0});
    }
    return result;
  }

  Bounds ShiftLeft() const {
    const Bounds amount = Held(1);
    // Amounts that reach the width are not followed any further. Bits that a smaller amount pushes
    // out of the type show up as overflow in Infer.
    if (!amount.IsWithin({0, instruction_.width() - 1.0})) return type_;
    return Term(0).ShiftLeft(amount);
  }

  // No other bits than or gives, where no sign is in the way.
  Bounds Xor(const Bounds& a, const Bounds& b) const {
    // The least is 0 because equal bits cancel, as in 5 xor 5.
    return a.min < 0 || b.min < 0 ? type_ : Bounds(0, a.Or(b).max);
  }

  // Whether a loop's counter only has numbers that lie so far apart.
  bool CountsInSteps(const Bounds& start, const Bounds& step) const {
    return step.min > 1 && step.Range() == 0 && start.Range() == 0 &&
           KeepsItsStep(instruction_);
  }

  // The least number that the block may leave in this loop's counter. Only the
  // last few steps to it are followed, as each may have two sources.
  double LeastNumber(const Operand* number, int steps = 12) const {
    const Instruction* const writer = number->producer();
    if (number->IsConstant()) return ReadConstant(number);
    // Here the counter is taken to be no less than its start. Counter relies on this and checks
    // that a round cannot bring it lower.
    if (number == instruction_.Output(kLoopCounter)) {
      return Input(kLoopCounter).min;
    }
    // Other values that the loop carries, and chains that are too long, count as the least number
    // of the type.
    if (writer == &instruction_ || steps == 0) return type_.min;
    const auto least = [&](const Operand* source) {
      return LeastNumber(source, steps - 1);
    };
    switch (writer == nullptr ? OPCODE_NONE : writer->Opcode()) {
      case OPCODE_mov:
        return least(writer->Input(0));
      case OPCODE_add:
        return least(writer->Input(0)) + least(writer->Input(1));
      // The greater of both least numbers holds here, so a block that cuts its counter off from
      // below keeps its bounds.
      case OPCODE_max:
        return std::max(least(writer->Input(0)), least(writer->Input(1)));
      case OPCODE_sel:
        return std::min(least(writer->Input(1)), least(writer->Input(2)));
      case OPCODE_if:
        return least(writer->Input(FindOutputIndex(writer, number)));
      case OPCODE_endif: {
        const int place = FindOutputIndex(writer, number);
        return std::min(least(writer->Input(place)),
                        least(GetBlockHandleSource(writer)->Input(place)));
      }
      default: {
        // With a sign, a large number may be one below 0.
        const Bounds bounds = values_->GetBounds(number);
        return bounds.max <= type_.max ? bounds.min : type_.min;
      }
    }
  }

  // Loops count from the start to below the limit, and go on from the number
  // that ends them. Without a round, that is the start.
  Bounds Counter() const {
    const Bounds counter = Held(kLoopCounter);
    const Bounds step = Input(kLoopStep);
    // A loop from 0 to below 4 by 1 has 0 to 3 inside. One step more is 1 to 4, and with the start
    // for a loop without rounds that makes 0 to 4 behind it.
    if (instruction_.Opcode() == OPCODE_endloop) {
      const Instruction* const loop = GetBlockHandleSource(&instruction_);
      const Bounds next = ResultBounds(program_, *loop)
                              .Held(kLoopCounter)
                              .Union(counter + step);
      return next.max <= type_.max ? next : type_;
    }
    double last = Held(kLoopLimit).max - 1;
    const Instruction* const end = GetBlockHandleTarget(&instruction_);
    // The block may change the limit, and later rounds then go by the one that the endloop reads.
    // That one may have no bounds yet, as the block comes after this instruction, so its sources
    // are asked.
    const Operand* const next_limit = end->Input(kLoopLimit);
    if (next_limit != instruction_.Input(kLoopLimit)) {
      last = std::max(
          last,
          std::min(BoundsOfSources(*program_, next_limit).max, type_.max) - 1);
    }
    // The start is the least number only if steps go up and a round leaves no less than the start
    // minus a step in the counter. Otherwise the whole type is possible.
    if (step.min < 1 || std::isinf(last) || std::isinf(counter.min) ||
        LeastNumber(end->Input(kLoopCounter)) + step.min < counter.min) {
      return type_;
    }
    // From 1 to below 9 by 4, the counter doesn't get to 8: 8 - 1 leaves 3 over, so the last
    // number is 5.
    if (last > counter.min && CountsInSteps(counter, step)) {
      last -= std::fmod(last - counter.min, step.min);
    }
    // If the limit is not above the start there is no round, and without the max the upper bound
    // would fall below the lower one.
    return {counter.min, std::max(counter.min, last)};
  }

  Bounds Result() const {
    if (instruction_.Outputs().size() == 1 &&
        instruction_.Output(0)->IsPredicate()) {
      return {0, 1};
    }
    // An opcode counts together with its number of inputs; forms that are not listed get the whole
    // type.
    const int inputs = instruction_.GetNumDataInputs();
    switch (instruction_.Opcode()) {
      case OPCODE_input:
        return ReadBuffer(/*is_padded=*/true);
      case OPCODE_ldc:
      case OPCODE_lut:
        return ReadBuffer(/*is_padded=*/false);
      case OPCODE_sel:
        return inputs == 3 ? Term(1).Union(Term(2)) : type_;
      case OPCODE_mad:
        return inputs == 3 ? Product() + Term(2) : type_;
      case OPCODE_broadcast:
        return Input(0);
      default:
        break;
    }
    if (inputs == 1) return OfOne();
    if (inputs == 2) return OfTwo();
    return type_;
  }

  Bounds OfOne() const {
    switch (instruction_.Opcode()) {
      case OPCODE_abs:
        return Held(0).Abs();
      case OPCODE_absfp:
        return Input(0).Abs();
      case OPCODE_mov:
      case OPCODE_copy:
      case OPCODE_mmov:
      case OPCODE_set:
        return Term(0);
      case OPCODE_i2f:
        // The width and the sign are those of the number's writer.
        return Round(Input(0), instruction_.width());
      case OPCODE_f2i:
        return Input(0).Floor();
      case OPCODE_clz:
      case OPCODE_popc:
        // The width itself is possible: for popc if all bits are set, for clz if none is.
        return {0, static_cast<double>(instruction_.width())};
      default:
        return type_;
    }
  }

  Bounds OfTwo() const {
    const int32_t width = instruction_.width();
    switch (instruction_.Opcode()) {
      case OPCODE_add:
        return Term(0) + Term(1);
      case OPCODE_sub:
        return Term(0) - Term(1);
      case OPCODE_max:
        return Held(0).Max(Held(1));
      case OPCODE_min:
        return Held(0).Min(Held(1));
      case OPCODE_mul:
        return Product();
      case OPCODE_div:
        return Held(0).DivideInteger(Held(1));
      case OPCODE_rem:
        return Held(0).Remainder(Held(1));
      case OPCODE_shr:
        return ShiftRight();
      case OPCODE_shl:
        return ShiftLeft();
      case OPCODE_and:
        return Term(0).And(Term(1));
      case OPCODE_or:
        return Term(0).Or(Term(1));
      case OPCODE_xor:
        return Xor(Held(0), Held(1));
      case OPCODE_absd:
        return (Held(0) - Held(1)).Abs();
      case OPCODE_avg:
        // The 1 makes halves round up: 3 and 4 give 4.
        return (Held(0) + Held(1) + Bounds(1)).ShiftRight(Bounds(1));
      case OPCODE_addfp:
        return Round(Input(0) + Input(1), width);
      case OPCODE_subfp:
        return Round(Input(0) - Input(1), width);
      case OPCODE_maxfp:
        // The result is one of the inputs, so there is no Round as for sums.
        return Input(0).Max(Input(1));
      case OPCODE_minfp:
        return Input(0).Min(Input(1));
      case OPCODE_mulfp:
        return Round(Input(0) * Input(1), width);
      case OPCODE_divfp:
        return Round(Input(0) / Input(1), width);
      default:
        return type_;
    }
  }

  std::string BufferName() const { return instruction_.Input(0)->ToString(); }

  Bounds ReadBuffer(bool is_padded) const {
    using common::hardware::PaddingMethod;
    if (!instruction_.Input(0)->IsSymbol() &&
        !instruction_.Input(0)->IsConstant()) {
      return type_;  // A sel chooses the image.
    }
    const std::string name = BufferName();
    Bounds result = values_->GetBufferBounds(name);
    if (is_padded) {
      const auto padding = GetBufferPadding(*program_, name);
      // Reads beyond the border give this number, so it joins the stored ones: 10 to 200 with a
      // padding of 0 becomes 0 to 200.
      if (padding.method == PaddingMethod::CONSTANT) {
        result = result.Union(Bounds(padding.value_or_period));
      }
    }
    if (ShowsDebugOutput()) {
      std::cout << "Input buffer bound " << name << ": " << result << "\n";
    }
    return result;
  }

  void RememberStore() {
    // A buffer may be written in several places, so bounds are added to those it has and don't
    // replace them.
    if (instruction_.Opcode() == OPCODE_output &&
        instruction_.GetNumDataInputs() > GRID_INPUT_VALUE) {
      values_->AddBufferBounds(BufferName(), Held(GRID_INPUT_VALUE));
      if (ShowsDebugOutput()) {
        std::cout << "Output buffer bound " << BufferName() << "["
                  << *instruction_.Input(GRID_INPUT_Z)
                  << "]: " << values_->GetBufferBounds(BufferName()) << "\n";
      }
    } else if ((instruction_.Meta() & META_ACCUMULATE) != 0) {
      values_->AddBufferBounds(BufferName(), Bounds());  // Sums have no limit.
    }
  }

  Program* const program_;
  InferredValues* const values_;
  const Instruction& instruction_;
  const Bounds type_;  // What its result can hold.
};

// Of what loops carry, once all else has bounds.
std::vector<std::pair<const Operand*, Bounds>> FindCarriedBounds(
    const Program& program) {
  std::vector<std::pair<const Operand*, Bounds>> carried;
  for (const Instruction* loop : program.instructions()) {
    if (loop->Opcode() != OPCODE_loop || loop->Inputs().size() <= kLoopStep) {
      continue;
    }
    for (int i = GetBlockExportIndex(loop); i < loop->GetNumDataOutputs();
         ++i) {
      const Operand* const value = loop->Output(i);
      if (!value->IsRegister()) continue;
      const Bounds bounds = BoundsOfSources(program, value);
      // Without finite bounds there is nothing to tell the second run, and the value stays
      // unknown.
      if (!std::isinf(bounds.Range())) carried.emplace_back(value, bounds);
    }
  }
  return carried;
}

// First the producers of what the value is computed from.
void InferProducers(Program* program, const Operand* value,
                    std::unordered_set<const Instruction*>* done) {
  // Instructions are marked before their inputs are followed, or a loop would lead back here
  // without end. The start of a block is reached by the handle that its end reads.
  const Instruction* const producer = value->producer();
  if (producer == nullptr || program->inferred_values().HasBounds(value) ||
      !done->insert(producer).second) {
    return;
  }
  for (const Operand* input : producer->Inputs())
    InferProducers(program, input, done);
  ResultBounds(program, *producer).Infer();
}

}  // namespace

void InferBounds(Program* program) {
  InferredValues& values = program->inferred_values();
  values.ClearBounds();
  RefineBounds(program);
  // That was with anything in what loops carry.
  const auto carried = FindCarriedBounds(*program);
  if (carried.empty()) return;
  // The first results are too wide where they depend on loops, and the second run would keep them
  // if they stayed. The carried bounds go in before it, so that the code in the loops is computed
  // from them.
  values.ClearBounds();
  for (const auto& [value, bounds] : carried) values.SetBounds(value, bounds);
  RefineBounds(program);
}

void RefineBounds(Program* program) {
  CHECK(!program->is_cloned());
  // In this order producers come before their readers, except for what the end of a loop hands
  // back to its start.
  for (const Instruction* instruction : program->instructions()) {
    ResultBounds(program, *instruction).Infer();
  }
}

Bounds InferBoundsOf(Program* program, const Operand* value) {
  // A constant is read directly and needs no entry in the table.
  if (value->IsConstant() && value->IsData()) {
    return Bounds(static_cast<double>(value->Read(program->ConstantContext())));
  }
  std::unordered_set<const Instruction*> done;
  InferProducers(program, value, &done);
  return program->inferred_values().GetBounds(value);
}

}  // namespace korvane::translation
