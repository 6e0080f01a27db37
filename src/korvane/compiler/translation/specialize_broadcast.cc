/*
 * Replaces broadcasts by moves. If the value is scalar already, a plain move is enough; if it
 * comes from an input, the pass loads the 4x4 block around the pixel into scalar registers and
 * picks the element by its index. Loads are kept in blocks_ under buffer, place and enclosing
 * block, so broadcasts from the same block of pixels share one. After the walk over the program,
 * loads that fetch one block after the other in a short loop become a single load in front of it.
 */
#include "korvane/compiler/translation/specialize_broadcast.h"

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Line buffers give scalar memory whole blocks.
constexpr int32_t kBlockSize = 4;
// This is how many registers a loaded block fills, and the distance between blocks in a row of
// them.
constexpr int32_t kBlockElements = kBlockSize * kBlockSize;
// So many blocks can be loaded at once.
constexpr int32_t kMaxBlocks = 4;

// The inputs of a broadcast: the lane that it reads, and how many get the
// value.
constexpr int kLaneX = 1;
constexpr int kLaneY = 2;
constexpr int kExtentX = 3;
constexpr int kExtentY = 4;

// Addresses and indices are computed as signed numbers of 16 bits, ahead of the given instruction.
Operand* Compute(Instruction* before, Opcode opcode, Emitter::Inputs inputs) {
  return Emitter(before, InstructionModifiers::Signed16())(opcode, inputs);
}

// Reads one of a block's elements just before the instruction.
Operand* ReadElement(Instruction* before, Operand* index,
                     const Instruction& stall) {
  // A vldu takes the index, a constant and then the registers to choose from. Only the data
  // outputs of the stall may follow, as the index counts them from the first.
  std::vector<Operand*> inputs = {
      index, CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, 1)};
  inputs.insert(inputs.end(), stall.Outputs().begin(),
                stall.Outputs().begin() + stall.GetNumDataOutputs());
  const Instruction* const read =
      Emitter(before).EmitInto(CreateScalarTempOperand(), OPCODE_vldu, inputs);
  // The stall can lie outside the block of the read, as it does after hoisting, so its values have
  // to be imported.
  for (Operand* input : read->Inputs()) ImportForConsumer(input, read);
  return read->Output(0);
}

// The position in the buffer of what an input reads at the processor's place.
Operand* ElementAt(Instruction* before, const Instruction& input,
                   int coordinate) {
  Operand* const position = before->program()->GetScalarPositionOperand(
      coordinate == GRID_INPUT_X ? 0 : 1);
  // The input's scale is left out, which is right only because ReadFromBlock has checked that it
  // is 1. Position 6 with offset 2 and divisor 2 gives element 4.
  Operand* const element = Compute(
      before, OPCODE_add, {position, input.Input(coordinate + GRID_OFFSET)});
  return Compute(before, OPCODE_div,
                 {element, input.Input(coordinate + GRID_DIVISOR)});
}

// Where the lane that a broadcast reads has its pixel, counted from the first
// lane.
OffsetOperand PlaceOfLane(Instruction* broadcast, int lane, Operand* offset) {
  // A lane known only at run time is added by an instruction and becomes part of the base. A
  // constant one just moves the offset: base + 3 and lane 2 give base + 5.
  if (!broadcast->HasConstantInput(lane)) {
    return DecomposeOffsetOperand(
        Compute(broadcast, OPCODE_add, {offset, broadcast->Input(lane)}));
  }
  OffsetOperand place = DecomposeOffsetOperand(offset);
  place.offset += broadcast->ReadConstantInput(lane);
  return place;
}

// --- Loops

bool IsReadByNumberOnly(const Instruction& stall) {
  // HoistBlocks rewrites vldu instructions and then removes the stall, so no other reader may
  // exist. Outputs without readers are fine.
  return std::all_of(
      stall.Outputs().begin(), stall.Outputs().end(), [](const Operand* value) {
        return std::all_of(value->consumers().begin(), value->consumers().end(),
                           [](const Instruction* consumer) {
                             return consumer->Opcode() == OPCODE_vldu;
                           });
      });
}

// Whether the rounds of a loop load one block after the other.
bool LoadsRowOfBlocks(const Instruction& load) {
  const Instruction* const loop = load.block_head();
  if (loop == nullptr || !HasConstantLoopBounds(loop)) return false;
  const LoopBounds bounds = GetConstantLoopBounds(loop);
  // The counter has to run from 0 in steps of 1, because it becomes the number of the block in the
  // row. Loads of size 1, made for programs without unit steps, are left alone.
  if (bounds.start != 0 || bounds.step != 1 || bounds.limit > kMaxBlocks ||
      !load.IsConstantInt(IO_INPUT_WIDTH, kBlockSize)) {
    return false;
  }
  AffineExpression x;
  x.base = loop->Output(kLoopCounter);
  // Round n must begin 4 * n elements behind the first round, so that the blocks adjoin.
  if (!MatchAffineExpression(*load.program(), load.Input(IO_INPUT_X), &x) ||
      x.scale != kBlockSize) {
    return false;
  }
  // Apart from x, a single load can serve the rounds only if its inputs are the same in each of
  // them, the row y included.
  for (int i = 0; i < static_cast<int>(load.Inputs().size()); ++i) {
    if (i != IO_INPUT_X && IsLoopDependent(loop, load.Input(i))) return false;
  }
  return true;
}

// Loads the blocks of all rounds at once, before the loop.
void HoistBlocks(const StalledIo& block) {
  Instruction* const loop = block.io->block_head();
  Operand* const counter = loop->Output(kLoopCounter);
  // Gathers the instructions in the loop that compute the load's inputs. The counter is no part of
  // them, as it gets a value of its own below.
  InstructionCluster addresses(loop);
  for (const Operand* input : block.io->Inputs()) {
    if (input->producer() != nullptr && input != counter &&
        GetProducerBlock(input) == loop) {
      addresses.AddWithProducers(input->producer());
    }
  }
  // With 0 for the counter, the copies compute the address of the first round. Cloning also
  // records the new operands here.
  OperandMap before_loop = {{counter, CreateNumber(0)}};
  loop->program()->InsertInstructionListBefore(
      loop, addresses.Clone(loop, &before_loop));
  // What comes from outside the loop has no copy and is used as it is.
  const auto input = [&](int index) {
    Operand* const operand = block.io->Input(index);
    const auto mapped = before_loop.find(operand);
    return mapped == before_loop.end() ? operand : mapped->second;
  };

  IoInstructionOperands operands;
  operands.buffer = input(IO_INPUT_BUFFER);
  operands.x = input(IO_INPUT_X);
  operands.y = input(IO_INPUT_Y);
  operands.z = input(IO_INPUT_Z);
  // The width covers four blocks whatever the limit, while the number of outputs follows it: three
  // rounds give 48.
  operands.width = CreateNumber(kMaxBlocks * kBlockSize);
  operands.height = input(IO_INPUT_HEIGHT);
  operands.output_type = OPERAND_REGISTER_ScalarSpill;
  operands.output_count = GetConstantLoopBounds(loop).limit * kBlockElements;
  const StalledIo row =
      MakeIoInstruction(loop, OPCODE_ldsheet, block.io->modifiers(), operands);
  CopyDependencyInputs(loop, row.io, /*filter=*/false);

  // A vldu takes all the data outputs, so the consumers of the first one are all the reads. They
  // are copied because the loop below removes them.
  const auto& consumers = block.stall->Output(0)->consumers();
  const std::vector<Instruction*> reads(consumers.begin(), consumers.end());
  for (Instruction* read : reads) {
    // Block n begins at 16 * n. Element 7 of its block becomes 2 * 16 + 7 = 39 in round 2.
    Operand* const first = Compute(read, OPCODE_mul, {counter, kBlockElements});
    Operand* const index = Compute(read, OPCODE_add, {first, read->Input(0)});
    ReplaceAllUses(read->Output(0), ReadElement(read, index, *row.stall));
    RemoveInstruction(read);
  }
  // The stall uses the results of the transfer and therefore goes first. Their dependency outputs
  // have to be detached before.
  for (Instruction* transfer : {block.stall, block.io}) {
    RemoveDependencyOutputs(transfer);
    RemoveInstruction(transfer);
  }
}

}  // namespace

void SpecializeBroadcast::Translate() {
  // ReadFromBlock asks for the alignment of bases, so this has to come first.
  InferAlignments(program_);
  Instruction* next;
  for (Instruction* broadcast = program_->FirstInstruction();
       broadcast != nullptr; broadcast = next) {
    // Fetched ahead, since the broadcast may be replaced.
    next = program_->NextInstruction(broadcast);
    if (broadcast->Opcode() != OPCODE_broadcast) continue;
    const Operand* const value = broadcast->Input(0);
    if (value->IsScalar()) {
      ReplaceBy(broadcast, OPCODE_mov, {broadcast->Input(0)});
    } else if (value->producer() != nullptr &&
               value->producer()->Opcode() == OPCODE_input) {
      ReadFromBlock(broadcast);
    }
  }
  // Hoisting has to wait until the broadcasts are rewritten: a later one may share a block and add
  // a read. It also removes the loads that blocks_ refers to, so GetBlock must not be called for
  // them afterwards.
  for (const auto& [key, block] : blocks_) {
    if (LoadsRowOfBlocks(*block.io) && IsReadByNumberOnly(*block.stall)) {
      HoistBlocks(block);
    }
  }
}

void SpecializeBroadcast::ReadFromBlock(Instruction* broadcast) {
  const Instruction& input = *broadcast->Input(0)->producer();
  // The enclosing block belongs to the key, so a load is not shared with broadcasts in other
  // blocks, where it might not have run.
  SheetKey key = {static_cast<int32_t>(GetIoBufferIndex(&input)),
                  {},
                  {},
                  DecomposeScaledOffsetOperand(input.Input(GRID_INPUT_Z)),
                  broadcast->block_head()};
  // Where the program goes in smaller steps than blocks, it begins anywhere in
  // them.
  const auto goes_by_blocks = [this](const char* stride) {
    // A program without the property counts as going by blocks. A stride of 8 does too, one of 6
    // does not.
    const ProgramProperties& properties = program_->properties();
    return !properties.HasIntegerProperty(stride) ||
           properties.GetIntegerProperty(stride) % kBlockSize == 0;
  };
  // If this holds on both axes, the processor's place is the corner of a block and the index is a
  // constant.
  bool has_unit_steps =
      goes_by_blocks(kCustomStrideX) && goes_by_blocks(kCustomStrideY);
  // Tells whether the element can be found at all, be it by a constant or by computing it.
  bool has_known_place =
      input.Input(GRID_INPUT_Z)->IsScalar() && !MirrorsBlocks(input);
  struct Axis {
    int coordinate;
    int lane;
    OffsetOperand* place;
  };
  for (const Axis& axis : {Axis{GRID_INPUT_X, kLaneX, &key.x},
                           Axis{GRID_INPUT_Y, kLaneY, &key.y}}) {
    const bool has_unit_step =
        input.IsConstantInt(axis.coordinate + GRID_DIVISOR, 1);
    has_unit_steps &= has_unit_step;
    *axis.place = PlaceOfLane(broadcast, axis.lane,
                              input.Input(axis.coordinate + GRID_OFFSET));
    const Operand* const base = axis.place->base;
    // A base that is no multiple of 4 would move the pixel within its block by an unknown amount.
    // With a multiple, offset 5 is element 1 of its block.
    has_known_place &=
        input.IsConstantInt(axis.coordinate + GRID_SCALE, 1) &&
        (base == nullptr ||
         (has_unit_step && base->IsScalar() &&
          program_->inferred_values().GetAlignment(base).IsMultipleOf(
              kBlockSize)));
  }
  if (!broadcast->Output(0)->IsScalar()) {
    // Lanes can do without blocks, which have the elements side by side, in
    // words.
    const bool reaches_all =
        broadcast->ReadConstantInput(kExtentX) % processor_.simd_width == 0 &&
        broadcast->ReadConstantInput(kExtentY) % processor_.simd_height == 0;
    // Such a broadcast may stay as it is. One with a scalar output has no such way out and must
    // pass the check below.
    if (!reaches_all || !has_known_place || input.width() <= 8) return;
  }
  CHECK(has_known_place) << *broadcast << " may read from any place of a block";

  // The element among those of its block, row by row.
  Operand* index;
  // Offsets x = 6 and y = 5 give element 1 * 4 + 2 = 6 of the block at (4, 4). The remainder is
  // never negative, so -1 is element 3 of the block at -4. Rounding the key lets neighbouring
  // pixels find the same load.
  if (has_unit_steps) {
    const int64_t x = base::remainder_round_minus_inf(key.x.offset, kBlockSize);
    const int64_t y = base::remainder_round_minus_inf(key.y.offset, kBlockSize);
    key.x.offset -= x;
    key.y.offset -= y;
    index = CreateNumber(y * kBlockSize + x);
  } else {
    // Only the first lane's element can be told from its position.
    CHECK(broadcast->IsConstantInt(kLaneX, 0) &&
          broadcast->IsConstantInt(kLaneY, 0))
        << *broadcast;
    // The lowest two bits are the place in a block: element 6 is in column 2.
    Operand* const column =
        Compute(broadcast, OPCODE_and,
                {ElementAt(broadcast, input, GRID_INPUT_X), kBlockSize - 1});
    Operand* const row =
        Compute(broadcast, OPCODE_and,
                {ElementAt(broadcast, input, GRID_INPUT_Y), kBlockSize - 1});
    index =
        Compute(broadcast, OPCODE_add,
                {Compute(broadcast, OPCODE_mul, {row, kBlockSize}), column});
  }
  // Without unit steps the load asks for a single place, yet it still has 16 outputs, among which
  // the computed index chooses.
  const StalledIo& block =
      GetBlock(key, broadcast, has_unit_steps ? kBlockSize : 1);
  ReplaceBy(broadcast, OPCODE_mov,
            {ReadElement(broadcast, index, *block.stall)});
}

const StalledIo& SpecializeBroadcast::GetBlock(const SheetKey& key,
                                               Instruction* broadcast,
                                               int32_t size) {
  const auto [entry, is_new] = blocks_.emplace(key, StalledIo());
  // The load was put ahead of an earlier broadcast in the same block, so its values are there
  // already.
  if (!is_new) return entry->second;
  const Instruction& input = *broadcast->Input(0)->producer();
  const ProgramBuffer& buffer = program_->GetBuffer(key.buffer);
  const auto address = [&](int32_t axis, const OffsetOperand& place,
                           int64_t first) {
    // Sheets count from the buffer's smallest offset: with -4 for that, a pixel at offset 4 is
    // read at position + 8.
    return Compute(broadcast, OPCODE_add,
                   {program_->GetScalarPositionOperand(axis),
                    CreateAddressCalculation(broadcast, place.base, 1,
                                             place.offset - first)});
  };
  IoInstructionOperands operands;
  operands.buffer = input.Input(GRID_INPUT_BUFFER);
  operands.x = address(0, key.x, buffer.x.min_offset);
  operands.y = address(1, key.y, buffer.y.min_offset);
  operands.z = input.Input(GRID_INPUT_Z);
  operands.width = operands.height = CreateNumber(size);
  operands.output_type = OPERAND_REGISTER_ScalarSpill;
  operands.output_count = kBlockElements;
  entry->second =
      MakeIoInstruction(broadcast, OPCODE_ldsheet, input.modifiers(), operands);
  // The load stands at the broadcast but does the work of the input, so it has to wait for what
  // either of them waits for.
  CopyDependencyInputs(broadcast, entry->second.io, /*filter=*/false);
  CopyDependencyInputs(&input, entry->second.io, /*filter=*/false);
  return entry->second;
}

}  // namespace korvane::translation
