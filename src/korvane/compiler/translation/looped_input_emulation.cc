/*
 * Takes image inputs out of loops in which they move along one axis by the same number of lanes
 * each round. Instead of reading again, the loop keeps a piece of the image and shifts it.
 * Translate() works through a queue of inputs; for each, FindMotion() measures the movement and
 * Emulate() picks one of three ways: a single piece, two pieces side by side, or a piece whose
 * edge is loaded in each round. ReadPiece() puts the first reads in front of the loop. They join
 * the queue, so that a loop further out can be treated in the same way.
 */
#include "korvane/compiler/translation/looped_input_emulation.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/loop_unrolling.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// In bits. No processor loads single rows of bytes.
constexpr int kByte = 8;

// Relies on the operands of both axes having the same layout, one group behind the other.
int PlaceOf(GridCoordinate coordinate, int32_t axis) {
  return (axis == 0 ? GRID_INPUT_X : GRID_INPUT_Y) + coordinate;
}

// Registers that are not scalar may hold another value in each lane.
bool IsChosenByLane(const Operand* operand) {
  return operand->IsRegister() && !operand->IsScalar();
}

// How values grow with a loop's counter. Remembers the answers: sums that meet
// again would else be walked through anew, each time.
class Growth {
 public:
  explicit Growth(const Instruction* loop) : loop_(loop) {}

  // By how much, if it is the same in each round.
  std::optional<int64_t> FindSlope(const Operand* value) {
    if (value == loop_->Output(kLoopCounter)) return 1;
    if (!IsLoopDependent(loop_, value)) return 0;
    // The entry is made before the answer is known. A value that is met again on the way to itself
    // then counts as unknown, and the search ends.
    const auto [entry, is_new] = slopes_.emplace(value, std::nullopt);
    if (!is_new) return entry->second;
    // Looks the entry up again, since the recursion may have added others and an unordered_map
    // invalidates iterators when it grows.
    return slopes_[value] = Compute(*value->producer());
  }

 private:
  // An empty result means unknown and passes through all sums and products. For st0 * 16 + t with
  // a t that is fixed in the loop, mad gives 1 * 16 + 0 = 16.
  std::optional<int64_t> Compute(const Instruction& producer) {
    if (!IsPlain(producer) || producer.width() < 16) return {};
    const auto slope = [&](int input) {
      return FindSlope(producer.Input(input));
    };
    const auto scaled = [&](int input, int64_t factor) {
      std::optional<int64_t> result = slope(input);
      if (result.has_value()) *result *= factor;
      return result;
    };
    const auto sum = [](std::optional<int64_t> a, std::optional<int64_t> b,
                        int64_t sign) {
      if (a.has_value() && b.has_value()) return std::optional(*a + sign * *b);
      return std::optional<int64_t>();
    };
    switch (producer.Opcode()) {
      case OPCODE_mov:
      case OPCODE_copy:
        return slope(0);
      case OPCODE_add:
        return sum(slope(0), slope(1), 1);
      case OPCODE_sub:
        return sum(slope(0), slope(1), -1);
      case OPCODE_mul:
        // Factors are recognized as the second input only; with the constant in front, the slope
        // stays unknown.
        if (!producer.HasConstantInput(1)) return {};
        return scaled(0, producer.ReadConstantInput(1));
      case OPCODE_shl:
        if (!producer.HasConstantInput(1)) return {};
        // Only the low five bits of the distance count: a shift by 4 multiplies the slope by 16,
        // and one by 33 by 2.
        return scaled(0, int64_t{1} << (producer.ReadConstantInput(1) & 31));
      case OPCODE_mad:
        if (!producer.HasConstantInput(1)) return {};
        return sum(scaled(0, producer.ReadConstantInput(1)), slope(2), 1);
      default:
        return {};
    }
  }

  const Instruction* const loop_;
  std::unordered_map<const Operand*, std::optional<int64_t>> slopes_;
};

// Whether what the instruction writes is shifted along the axis later on, in
// inner loops, too. It then needs all of the halo for itself.
bool FeedsAxisShift(const Instruction* instruction, int32_t axis) {
  // Follows the values through their readers with a list of open ones. Values without a halo end a
  // path, since no shift can draw on one there, and the set of seen values keeps cycles from
  // running forever.
  std::vector<const Operand*> values(instruction->Outputs().begin(),
                                     instruction->Outputs().end());
  std::unordered_set<const Operand*> seen;
  while (!values.empty()) {
    const Operand* const value = values.back();
    values.pop_back();
    if (!value->IsData() || !value->HasHalo() || !seen.insert(value).second) {
      continue;
    }
    for (const Instruction* consumer : value->consumers()) {
      if (consumer->IsBlockStart()) {
        // What enters a loop goes on under the name of the loop's own output.
        values.push_back(GetLoopOutputForInput(consumer, value));
      }
      if (IsBlockBoundary(consumer)) continue;
      // The distances for x and y are the inputs 1 and 2, as in Shift() below. A distance that is
      // not a constant counts as a shift, too.
      if (consumer->Opcode() == OPCODE_shift &&
          !consumer->IsConstantInt(1 + axis, 0)) {
        return true;
      }
      values.insert(values.end(), consumer->Outputs().begin(),
                    consumer->Outputs().end());
    }
  }
  return false;
}

// Whether anything from the first to the last instruction changes what the
// input reads.
bool IsWrittenBetween(const Instruction* first, const Instruction* last,
                      const Instruction* input) {
  // Uses the summary of all accesses in the range, so one conflicting write anywhere in it is
  // enough.
  BufferUse read;
  read.Add(input);
  return BufferUse(first, last).ConflictsWith(read);
}

// With a positive distance, a lane gets what lay that many lanes further on, which is what it
// would read after the input has moved forward. A negative one moves the piece back. Only the
// modifiers are taken from the instruction named like.
Operand* Shift(Operand* value, int32_t axis, int64_t lanes,
               const Instruction* like, Instruction* before) {
  return Emitter(before, like->modifiers())
      .Into(OPERAND_REGISTER_Shift, OPCODE_shift,
            {value, axis == 0 ? lanes : 0, axis == 0 ? 0 : lanes});
}

// A piece of the image that goes from round to round.
class CarriedPiece {
 public:
  // Sets the piece up in front of the loop and as a value that the loop carries. The owner must
  // call SetNext() for the following round, or the loop has nothing to hand on.
  CarriedPiece(Instruction* loop, Operand* first, bool in_memory)
      : end_(GetBlockHandleTarget(loop)) {
    // Read first, because the move below gives the piece another producer.
    const InstructionModifiers modifiers = first->producer()->modifiers();
    if (in_memory) first = EmitMove(loop, first, CreateSheetOperand());
    carried_ = AddLoopCarriedValue(loop, first);
    value_ = carried_.top;
    if (in_memory) {
      // Bytes stay bytes: nobody has to cut them off, which loses the halo.
      value_ = Emitter(loop->program()->NextInstruction(loop), modifiers)
                   .Into(OPERAND_REGISTER_Shift, OPCODE_mmov, {carried_.top});
    }
  }

  // In this round.
  Operand* value() const { return value_; }
  // Writes at the end of the body, so value() stays that of the current round until then.
  void SetNext(Operand* value) { EmitMove(end_, value, carried_.bottom); }

 private:
  Instruction* const end_;
  LoopCarriedValue carried_;
  Operand* value_;
};

}  // namespace

void LoopedInputEmulation::Translate() {
  program_->RenumberInstructions();
  // A copy of the list, as Enqueue() removes instructions while this walk goes on. It removes no
  // other input than the one it was given, so the pointers still to come stay valid.
  const std::vector<Instruction*> instructions(program_->instructions().begin(),
                                               program_->instructions().end());
  for (Instruction* instruction : instructions) {
    if (instruction->Opcode() == OPCODE_input) Enqueue(instruction);
  }
  while (!inputs_.empty()) {
    Instruction* const input = inputs_.front();
    inputs_.pop_front();
    // From here on, the input may disappear, and later ones must not be replaced by it.
    known_inputs_.RemoveEquivalents(input);
    // Inputs are pinned while they wait, so that removing unused code elsewhere cannot delete what
    // the queue points to. One that has lost its readers in the meantime is skipped below.
    input->Unpin();
    if (IsDead(input, /*data_only=*/false)) continue;
    Emulate(input);
    // The new reads stand in front of the loop, one block further out than the input they come
    // from. This ends when there is no loop around them any more.
    for (Instruction* new_input : new_inputs_) Enqueue(new_input);
    new_inputs_.clear();
  }
}

// An input that reads the same as a known one takes over its value, provided that nothing writes
// to the image between the two. Otherwise it is remembered and waits in the queue.
void LoopedInputEmulation::Enqueue(Instruction* input) {
  const Instruction* const equivalent = known_inputs_.FindEquivalent(input);
  if (equivalent != nullptr && !IsWrittenBetween(equivalent, input, input)) {
    CHECK(equivalent != input) << *input;
    ReplaceAllUses(input->Output(0), equivalent->Output(0));
    RemoveInstruction(input);
    return;
  }
  known_inputs_.Add(input);
  input->Pin();
  inputs_.push_back(input);
}

// Tries the ways from the cheapest on; an input that fits none of them stays in the loop. The
// order matters: once more lanes than the halo per round are ruled out, the later branches need
// not ask for that again.
void LoopedInputEmulation::Emulate(Instruction* input) {
  Motion motion;
  if (!FindMotion(input, &motion)) return;
  const int32_t halo = Halo(motion.axis);
  // Half of the halo lies before the lanes. For longer ways it has to turn, and
  // sheets that begin where the input does have nothing there.
  const bool turns = motion.Way() > halo / 2;
  // The offset across the motion has to be constant, and all offsets that the program uses must
  // fit into one halo.
  const bool can_turn =
      input->HasConstantInput(PlaceOf(GRID_OFFSET, 1 - motion.axis)) &&
      FitsIntoHalo(GetIoBufferRecord(input));
  // A single piece lives on its halo alone. If something shifts the result along the same axis
  // later, that halo would be used twice.
  if (motion.lanes < halo && motion.Way() <= halo && (!turns || can_turn) &&
      !FeedsAxisShift(input, motion.axis)) {
    UseOnePiece(input, motion);
  } else if (motion.lanes > halo) {
    // One shift would need lanes from beyond the halo, which no piece has.
    return;
  } else if (motion.Way() <= Lanes(motion.axis)) {
    // The second piece adds as many lanes as a sheet has along the axis, and nothing refills it.
    UseTwoPieces(input, motion);
  } else if (input->width() > kByte &&
             input->IsConstantInt(PlaceOf(GRID_SCALE, 0), 1) &&
             input->IsConstantInt(PlaceOf(GRID_SCALE, 1), 1) &&
             input->IsConstantInt(PlaceOf(GRID_DIVISOR, 0), 1) &&
             input->IsConstantInt(PlaceOf(GRID_DIVISOR, 1), 1)) {
    // The addresses computed there add lanes directly to coordinates, which needs scales and
    // divisors of 1.
    LoadEdges(input, motion);
  }
}

bool LoopedInputEmulation::FindMotion(const Instruction* input,
                                      Motion* motion) const {
  const Instruction* const loop = input->block_head();
  // A piece read before the loop replaces the reads of all rounds, so nothing in the loop may
  // write to the image.
  if (loop == nullptr || !HasConstantLoopBounds(loop) ||
      loop->HasInput(input->Output(0)) ||
      IsWrittenBetween(loop, GetBlockHandleTarget(loop), input)) {
    return false;
  }
  int moving = -1;
  for (int i = 0; i < static_cast<int>(input->Inputs().size()); ++i) {
    // Neighbours must read neighbours.
    if (IsChosenByLane(input->Input(i))) return false;
    if (!IsLoopDependent(loop, input->Input(i))) continue;
    // Exactly one operand may change with the rounds. Two of them, say both offsets, would be a
    // diagonal motion.
    if (moving >= 0) return false;
    moving = i;
  }
  motion->axis = moving == PlaceOf(GRID_OFFSET, 1) ? 1 : 0;
  // The axis above is a guess that holds for the two offsets. This turns away the rest, including
  // an input that does not move at all, where moving is still -1.
  if (moving != PlaceOf(GRID_OFFSET, motion->axis)) return false;
  const Operand* const coordinate =
      input->Input(PlaceOf(GRID_POSITION, motion->axis));
  // Lane i has to read next to lane i + 1 along the axis of the motion, which holds for the
  // position of that axis itself.
  if (!coordinate->IsPosition() || coordinate->IsScalar() ||
      coordinate->Index() != motion->axis) {
    return false;
  }
  const std::optional<int64_t> slope =
      Growth(loop).FindSlope(input->Input(moving));
  // A scale that is not constant becomes 0 and is rejected with the others below.
  const int64_t scale =
      input->ReadConstantInputOr(PlaceOf(GRID_SCALE, motion->axis), 0);
  if (!slope.has_value() || scale <= 0) return false;
  // A sum of 32 bits jumps where a number of 16 bits in it wraps around. With a
  // sign, that lies beyond any image, also once the program has moved.
  constexpr int32_t kFurthestMove = 1 << 14;
  const Operand* const offset = input->Input(moving);
  // The largest value allowed is 32767 + 16384 = 49151. Offsets of 16 bits or less are not tested.
  if (offset->producer()->width() > 16 &&
      InferBoundsOf(program_, offset).max > INT16_MAX + kFurthestMove) {
    return false;
  }
  // Lanes that share pixels get them without those of the halo.
  if (GetIoBufferRecord(input).IsFractional()) return false;
  const LoopBounds bounds = GetConstantLoopBounds(loop);
  // With a slope of 1, a step of 4 and a scale of 2, the input moves by 4 elements, which are 2
  // lanes. A step of 3 would end between two lanes and is refused, as is any motion backwards or
  // standing still. The motion is filled in even then, so it may be used only after true.
  const int64_t elements = *slope * bounds.step;
  motion->lanes = elements / scale;
  motion->rounds = CountRounds(bounds);
  return elements > 0 && elements % scale == 0 && motion->rounds > 0;
}

// Whether one sheet holds all that the program reads around its lanes.
bool LoopedInputEmulation::FitsIntoHalo(const ProgramBuffer& buffer) const {
  // The span of the offsets in lanes: from -3 to 4 it is 7 with a scale of 1, and 3 with a scale
  // of 2.
  const auto fits = [](const BufferAxis& axis, int32_t halo) {
    return base::FloorOfRatio(axis.max_offset - axis.min_offset, axis.scale) <=
           halo;
  };
  return fits(buffer.x, Halo(0)) && fits(buffer.y, Halo(1));
}

void LoopedInputEmulation::UseOnePiece(Instruction* input,
                                       const Motion& motion) {
  Instruction* const loop = input->block_head();
  Instruction* const end = GetBlockHandleTarget(loop);
  // How far the way exceeds the half of the halo behind the lanes. With a halo of 4 and a way of
  // 3, the piece is read 1 lane ahead and shifted back by 1, so its first lane turns up in the
  // unused front half.
  const int64_t ahead =
      std::max<int64_t>(motion.Way() - Halo(motion.axis) / 2, 0);
  Operand* first = ReadPiece(input, motion, ahead);
  if (ahead > 0) first = Shift(first, motion.axis, -ahead, input, loop);
  CarriedPiece piece(loop, first, /*in_memory=*/false);
  piece.SetNext(Shift(piece.value(), motion.axis, motion.lanes, input, end));
  // Comes last, as it removes the input whose modifiers and operands the steps above still need.
  Replace(input, piece.value());
}

// The second piece lies behind the lanes of the first one, and fills up its
// halo.
void LoopedInputEmulation::UseTwoPieces(Instruction* input,
                                        const Motion& motion) {
  Instruction* const loop = input->block_head();
  Instruction* const end = GetBlockHandleTarget(loop);
  const bool in_memory = !options_.keeps_pieces_in_registers;
  CarriedPiece first(loop, ReadPiece(input, motion, 0), in_memory);
  CarriedPiece second(loop, ReadPiece(input, motion, Lanes(motion.axis)),
                      in_memory);
  // Serves twice: as the second piece of the next round, and as the source that fills the halo of
  // the first one.
  Operand* const next_second =
      Shift(second.value(), motion.axis, motion.lanes, input, end);
  NeighbourRead read;
  read.axis = motion.axis;
  read.distance = Halo(motion.axis);
  read.edge_mask = Lanes(motion.axis);
  read.source = next_second;
  // Lanes that have no need of the second piece get those of the first one, moved on by the same
  // distance.
  read.fallback = Shift(first.value(), motion.axis, motion.lanes, input, end);
  read.result = CreateShiftOperand();
  for (Instruction* instruction :
       CreateNeighborReads(processor_, input, read)) {
    // These instructions write read.result, so they must be in place before SetNext() adds the
    // move that reads it.
    program_->InsertInstruction(end, instruction);
  }
  first.SetNext(read.result);
  second.SetNext(next_second);
  Replace(input, first.value());
}

// Each round loads the columns or rows that come into the halo next.
void LoopedInputEmulation::LoadEdges(Instruction* input, const Motion& motion) {
  Instruction* const loop = input->block_head();
  Instruction* const end = GetBlockHandleTarget(loop);
  const ProgramBuffer& buffer = GetIoBufferConfiguration(input);
  // In memory, because ldsheet adds the edge to a sheet and cannot fill up a register.
  CarriedPiece piece(loop, ReadPiece(input, motion, 0), /*in_memory=*/true);
  Operand* const shifted =
      EmitMove(end, Shift(piece.value(), motion.axis, motion.lanes, input, end),
               CreateSheetOperand());

  // Where the load for the next round begins on an axis. The offset still belongs to this round,
  // so the motion is added along its axis. With 2 lanes per round and a smallest offset of -2,
  // that adds 4 along the motion and 2 across it.
  const auto place = [&](int32_t axis) {
    const int64_t ahead = axis == motion.axis ? motion.lanes : 0;
    const BufferAxis& in_buffer = axis == 0 ? buffer.x : buffer.y;
    Operand* const offset =
        CreateAddressCalculation(end, input->Input(PlaceOf(GRID_OFFSET, axis)),
                                 1, ahead - in_buffer.min_offset);
    return Emitter(end, InstructionModifiers::Signed16())(
        OPCODE_add, {program_->GetScalarPositionOperand(axis), offset});
  };
  const auto constant = [this](int64_t value) {
    return program_->GetConstantOperand(value);
  };
  IoInstructionOperands operands;
  operands.buffer = input->Input(GRID_INPUT_BUFFER);
  operands.x = place(0);
  operands.y = place(1);
  operands.z = input->Input(GRID_INPUT_Z);
  (motion.axis == 0 ? operands.skip_x : operands.skip_y) =
      constant(Lanes(motion.axis));
  operands.width = constant(Lanes(0) + Halo(0));
  operands.height = constant(Lanes(1) + Halo(1));
  operands.output_type = OPERAND_REGISTER_Sheet;
  operands.output_count = 1;
  // The load writes into the sheet with the shifted piece, which keeps what is not loaded.
  operands.extra_inputs = {shifted};
  const StalledIo load =
      MakeIoInstruction(end, OPCODE_ldsheet, input->modifiers(), operands);
  RemoveInput(load.stall, shifted);  // The load has taken over its register.
  piece.SetNext(load.stall->Output(0));
  Replace(input, piece.value());
}

// What the input reads in the first round, or so many lanes ahead of that.
Operand* LoopedInputEmulation::ReadPiece(const Instruction* input,
                                         const Motion& motion, int64_t ahead) {
  Instruction* const loop = input->block_head();
  // The input together with what computes its operands inside the loop, since none of that exists
  // in front of it.
  InstructionCluster cluster(loop);
  cluster.AddWithProducers(const_cast<Instruction*>(input));
  OperandMap operands = {
      {loop->Output(kLoopCounter),
       program_->GetConstantOperand(GetConstantLoopBounds(loop).start)},
      {input->Output(0), CreateShiftOperand()}};
  // The counter becomes its start value, as in the first round. The input itself is the last of
  // the cluster, so its copy is the last one, too.
  Instruction* const copy = InsertClusterCopy(cluster, loop, &operands).back();
  const int offset = PlaceOf(GRID_OFFSET, motion.axis);
  // Offsets count elements, not lanes: 3 lanes ahead at a scale of 2 are 6 elements.
  const int64_t elements =
      copy->ReadConstantInput(PlaceOf(GRID_SCALE, motion.axis)) * ahead;
  SetInput(copy, offset,
           CreateAddressCalculation(copy, copy->Input(offset), 1, elements));
  program_->RenumberInstructions();
  addresses_.OptimizeAddressOperand(copy, offset);
  // Only noted here. Translate() queues it once Emulate() has finished with the loop.
  new_inputs_.push_back(copy);
  return copy->Output(0);
}

void LoopedInputEmulation::Replace(Instruction* input, Operand* value) {
  Operand* const old_value = input->Output(0);
  if (HasBlockBoundaryConsumer(old_value)) {
    // Block boundaries tie their operands to certain registers, so they get one like the old value
    // and not the shift register.
    value = EmitMove(input, value, CreateOperandLike(old_value));
  }
  ReplaceAllUses(old_value, value);
  // Also removes the address computation if nothing else needs it. This has to wait until the
  // readers have moved to the new value.
  RemoveInstruction(input, /*recursive=*/true);
  program_->RenumberInstructions();
}

}  // namespace korvane::translation
