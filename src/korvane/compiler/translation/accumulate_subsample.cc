#include "korvane/compiler/translation/accumulate_subsample.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_inference.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::software::LoopBound;

constexpr char kInputWidth[] = "__translator_option_reduction_input_width";

InstructionModifiers Unsigned() { return InstructionModifiers::Unsigned16(); }
InstructionModifiers Signed() { return InstructionModifiers::Signed16(); }

// For rdstat: a lane's column * 256 + row. These bits are 0 in the first group.
constexpr int32_t kLanePlace = 2;
constexpr int64_t kGroupBits = 0x0C0E;
constexpr int32_t kGroupWidth = 4;
constexpr int32_t kGroupHeight = 2;

std::string LaneSumsOf(const std::string& buffer) { return buffer + ".row"; }
std::string SharedSumsOf(const std::string& buffer) {
  return buffer + ".diverged";
}

Operand* Emit(Instruction* before, Opcode opcode, Emitter::Inputs inputs,
              const InstructionModifiers& modifiers) {
  return Emitter(before, modifiers)(opcode, inputs);
}

Operand* EmitInLanes(Instruction* before, Opcode opcode, Emitter::Inputs inputs,
                     const InstructionModifiers& modifiers) {
  return Emitter(before, modifiers).Into(OPERAND_REGISTER_Temp, opcode, inputs);
}

Instruction* EmitStore(Instruction* before, const std::string& buffer,
                       Operand* index, Operand* value,
                       const InstructionModifiers& modifiers) {
  return Emitter(before, modifiers)
      .EmitInto(nullptr, OPCODE_store,
                {before->program()->GetSymbolOperand(buffer), index, value});
}

Operand* EmitLoad(Instruction* before, const std::string& buffer,
                  Operand* index, const InstructionModifiers& modifiers) {
  return EmitInLanes(before, OPCODE_load,
                     {before->program()->GetSymbolOperand(buffer), index},
                     modifiers);
}

// The sum of lanes that far apart, from `first` on in steps of two.
Operand* SumOfLanes(Instruction* before, Operand* value, Opcode opcode,
                    const InstructionModifiers& modifiers, int32_t axis,
                    int64_t first, int64_t end) {
  for (int64_t distance = first; distance < end; distance *= 2) {
    Operand* const neighbour = EmitInLanes(
        before, OPCODE_shift,
        {value, axis == 0 ? distance : 0, axis == 0 ? 0 : distance}, modifiers);
    value = EmitInLanes(before, opcode, {value, neighbour}, modifiers);
  }
  return value;
}

struct GridScale {
  int64_t offset_x;
  int64_t divisor_x;
  int64_t offset_y;
  int64_t divisor_y;
};

void EmitOutput(Instruction* before, const std::string& buffer,
                const GridScale& scale, Operand* component, Operand* value,
                const InstructionModifiers& modifiers) {
  Program* const program = before->program();
  Emitter(before, modifiers)
      .EmitInto(
          nullptr, OPCODE_output,
          {program->GetSymbolOperand(buffer), program->GetPositionOperand(0), 1,
           scale.offset_x, scale.divisor_x, program->GetPositionOperand(1), 1,
           scale.offset_y, scale.divisor_y, component, value});
}

Operand* LoopBoundOf(Program* program, LoopBound bound, int32_t axis) {
  return program->GetSymbolOperand(
      common::software::MakeLoopBoundSymbolName(program->name(), bound, axis));
}

}  // namespace

bool AccumulateSubsample::Cells::operator==(const Cells& other) const {
  const auto key = [](const Cells& cells) {
    return std::make_tuple(cells.buffer, cells.opcode, cells.modifiers.mask(),
                           cells.divisor_x, cells.divisor_y, cells.offset_x,
                           cells.offset_y, cells.min_z, cells.max_z);
  };
  return key(*this) == key(other);
}

AccumulateSubsample::AccumulateSubsample(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor)
    : BaseTranslation(program),
      processor_(processor),
      lane_groups_(static_cast<int32_t>(
          base::ExactRatio(processor.simd_width, processor.lane_group_width) *
          base::ExactRatio(processor.simd_height,
                           processor.lane_group_height))) {}

void AccumulateSubsample::Translate() {
  InferBounds(program_);
  Instruction* next;
  for (Instruction* i = program_->FirstInstruction(); i != nullptr; i = next) {
    next = program_->NextInstruction(i);
    if (i->Opcode() != OPCODE_aadd && i->Opcode() != OPCODE_aaddfp) continue;
    const Operand* const component = i->Input(GRID_INPUT_Z);
    if (component->IsScalar()) {
      AccumulateInLane(i);
    } else {
      AccumulateInGroup(i);
    }
  }
  if (lane_sums_.empty() && shared_sums_.empty()) return;
  // The translator adds the terminate later.
  Instruction* end = program_->LastInstruction();
  const bool has_terminate = end->Opcode() == OPCODE_terminate;
  if (!has_terminate) {
    end = CreateInstruction(nullptr, OPCODE_nop);
    program_->AppendInstruction(end);
  }
  for (const auto& [name, cells] : lane_sums_) {
    WriteCells(cells, end);
    AlignStart(cells);
  }
  for (const auto& [name, sums] : shared_sums_) FlushSharedSums(sums, end);
  if (!has_terminate) RemoveInstruction(end);
  if (program_->has_block_gates()) ImportValues();
}

AccumulateSubsample::Cells AccumulateSubsample::DescribeCells(
    const Instruction* accumulation) const {
  const auto read = [accumulation](int coordinate, int place) {
    return accumulation->ReadConstantInput(coordinate + place);
  };
  const ProgramBuffer& buffer = GetIoBufferRecord(accumulation);
  const Cells cells = {accumulation->Input(GRID_INPUT_BUFFER)->ToString(),
                       NonAccumulatingOpcode(accumulation->Opcode()),
                       accumulation->modifiers(),
                       read(GRID_INPUT_X, GRID_DIVISOR),
                       read(GRID_INPUT_Y, GRID_DIVISOR),
                       read(GRID_INPUT_X, GRID_OFFSET),
                       read(GRID_INPUT_Y, GRID_OFFSET),
                       buffer.min_z,
                       buffer.max_z};
  CHECK_EQ(read(GRID_INPUT_X, GRID_SCALE), 1) << *accumulation;
  CHECK_EQ(read(GRID_INPUT_Y, GRID_SCALE), 1) << *accumulation;
  const auto is_supported = [](int64_t divisor, int32_t lanes) {
    return divisor % lanes == 0 || base::is_power_of_two(divisor);
  };
  CHECK(is_supported(cells.divisor_x, processor_.simd_width) &&
        is_supported(cells.divisor_y, processor_.simd_height))
      << "Cells must be sheets or parts of one in " << *accumulation;
  CHECK(cells.offset_x % cells.divisor_x == 0 &&
        cells.offset_y % cells.divisor_y == 0)
      << "Cells must begin at multiples of their size in " << *accumulation;
  return cells;
}

// --- A sum in each lane

void AccumulateSubsample::AccumulateInLane(Instruction* accumulation) {
  const Cells cells = DescribeCells(accumulation);
  const std::string sums = LaneSumsOf(cells.buffer);
  const auto [entry, is_new] = lane_sums_.emplace(cells.buffer, cells);
  CHECK(entry->second == cells)
      << *accumulation << " differs from what the cells got before";
  if (is_new) {
    const bool has_one_row = HasOneRowOfSums(cells);
    CreateSums(sums, has_one_row ? cells.CountComponents() : RowLength(cells),
               cells.modifiers);
    LimitWidth(cells, has_one_row ? cells.divisor_x : GetInputWidth());
  }
  Operand* index = CreateAddressCalculation(
      accumulation, accumulation->Input(GRID_INPUT_Z), 1, -cells.min_z);
  if (Operand* const offset = RowOffset(cells, accumulation)) {
    index = Emit(accumulation, OPCODE_add, {index, offset}, Unsigned());
  }
  Operand* const sum =
      EmitInLanes(accumulation, cells.opcode,
                  {EmitLoad(accumulation, sums, index, cells.modifiers),
                   accumulation->Input(GRID_INPUT_VALUE)},
                  cells.modifiers);
  Instruction* const store =
      EmitStore(accumulation, sums, index, sum, cells.modifiers);
  MoveDependencyInputs(accumulation, store);
  MoveDependencyOutputs(accumulation, store);
  RemoveInstruction(accumulation);
}

void AccumulateSubsample::WriteCells(const Cells& cells, Instruction* before) {
  if (!IsCellInSheet(cells)) {
    before = GetBlockHandleTarget(
        CreateIfBlock(before, FindEdges(cells, before).is_last_in_cell));
  }
  const std::string sums = LaneSumsOf(cells.buffer);
  Operand* const offset = RowOffset(cells, before);
  for (int64_t z = cells.min_z; z <= cells.max_z; ++z) {
    Operand* const index =
        CreateAddressCalculation(before, offset, 1, z - cells.min_z);
    Operand* value = EmitLoad(before, sums, index, cells.modifiers);
    EmitStore(before, sums, index, CreateNumber(0), cells.modifiers);
    value =
        SumOfLanes(before, value, cells.opcode, cells.modifiers, 0, 1,
                   std::min<int64_t>(cells.divisor_x, processor_.simd_width));
    value =
        SumOfLanes(before, value, cells.opcode, cells.modifiers, 1, 1,
                   std::min<int64_t>(cells.divisor_y, processor_.simd_height));
    EmitOutput(
        before, cells.buffer,
        {cells.offset_x, cells.divisor_x, cells.offset_y, cells.divisor_y},
        CreateNumber(z), value, cells.modifiers);
  }
}

// Sheets must not cut through small cells.
void AccumulateSubsample::AlignStart(const Cells& cells) {
  StartAddressAlignment alignment = program_->GetStartAddressAlignment();
  CHECK_EQ(alignment.x_offset, 0) << program_->name();
  CHECK_EQ(alignment.y_offset, 0) << program_->name();
  const auto align = [](int32_t current, int64_t divisor, int32_t lanes) {
    return static_cast<int32_t>(
        base::LeastCommonMultiple(current, std::min<int64_t>(divisor, lanes)));
  };
  const int32_t x = align(alignment.x, cells.divisor_x, processor_.simd_width);
  const int32_t y = align(alignment.y, cells.divisor_y, processor_.simd_height);
  if (x == alignment.x && y == alignment.y) return;
  alignment.x = x;
  alignment.y = y;
  program_->SetStartAddressAlignment(alignment);
}

// --- A sum in each lane group

void AccumulateSubsample::AccumulateInGroup(Instruction* accumulation) {
  const Cells cells = DescribeCells(accumulation);
  const bool is_integer = accumulation->Opcode() == OPCODE_aadd;
  const auto [entry, is_new] = shared_sums_.emplace(
      cells.buffer, SharedSums{cells, cells.modifiers, 0, {}});
  SharedSums& sums = entry->second;
  CHECK(sums.cells == cells)
      << *accumulation << " differs from what the cells got before";
  if (is_new) {
    LimitWidth(cells, cells.divisor_x);
    if (is_integer) sums.modifiers = WithWidth(cells.modifiers, 16);
    CreateSums(SharedSumsOf(cells.buffer),
               base::CeilOfRatio(cells.CountComponents(),
                                 processor_.lane_group_size()),
               sums.modifiers);
    CreateSums(
        LaneSumsOf(cells.buffer),
        base::CeilOfRatio(cells.CountComponents(),
                          processor_.simd_width * processor_.simd_height),
        cells.modifiers);
  }
  Operand* const value = accumulation->Input(GRID_INPUT_VALUE);
  if (is_integer) {
    const Bounds increment =
        value->IsConstant() ? Bounds(static_cast<double>(
                                  value->Read(program_->ConstantContext())))
                            : program_->inferred_values().GetBounds(value);
    CHECK_GE(increment.min, 0) << *accumulation;
    sums.largest_increment += increment.max;
  }
  Operand* index =
      Emit(accumulation, OPCODE_max,
           {accumulation->Input(GRID_INPUT_Z), cells.min_z}, Signed());
  index = Emit(accumulation, OPCODE_min, {index, cells.max_z}, Signed());
  index = CreateAddressCalculation(accumulation, index, 1, -cells.min_z);

  const Instruction* const addition =
      Emitter(accumulation, sums.modifiers)
          .EmitInto(CreateTempOperand(),
                    is_integer ? OPCODE_daadd : OPCODE_daaddfp,
                    {program_->GetSymbolOperand(SharedSumsOf(cells.buffer)),
                     index, value});
  CHECK(sums.results.empty() ||
        sums.results.back()->producer()->block_head() == addition->block_head())
      << *accumulation << " is in another block than those before";
  sums.results.push_back(addition->Output(0));
  RemoveInstruction(accumulation);
}

void AccumulateSubsample::FlushSharedSums(const SharedSums& sums,
                                          Instruction* end) {
  const EdgePredicates edges = FindEdges(sums.cells, end);
  Operand* must_flush = edges.is_last_in_cell;
  if (sums.cells.opcode == OPCODE_add) {
    // What the next sheet can add must still fit.
    const double limit =
        (1 << 16) - sums.largest_increment * processor_.lane_group_size();
    CHECK_GT(limit, 0) << "Increments of " << sums.cells.buffer
                       << " are too large for sums of 16 bits";
    for (Operand* result : sums.results) {
      Operand* const is_full = Emit(
          end, OPCODE_sle, {static_cast<int64_t>(limit), result}, Unsigned());
      Operand* const is_any_full =
          Emitter(end, Unsigned())
              .Into(OPERAND_REGISTER_ScalarPredicate, OPCODE_voteor, {is_full});
      must_flush = Emit(end, OPCODE_por, {must_flush, is_any_full}, Unsigned());
    }
  }
  Instruction* const flush = CreateIfBlock(end, must_flush);
  WriteSharedSums(sums, edges, GetBlockHandleTarget(flush));
}

// The lanes of a group have the sums of that many components, one slot after
// the other. Each round adds up the groups for as many slots as there are
// groups, so that every lane gets a component of its own, and writes them as
// one sheet.
void AccumulateSubsample::WriteSharedSums(const SharedSums& sums,
                                          const EdgePredicates& edges,
                                          Instruction* before) {
  const Cells& cells = sums.cells;
  const std::string lane_sums = LaneSumsOf(cells.buffer);
  const int32_t width = cells.modifiers.width();
  CHECK(width == 16 || width == 32) << cells.buffer;
  CHECK_EQ(processor_.lane_group_width, kGroupWidth);
  CHECK_EQ(processor_.lane_group_height, kGroupHeight);
  Operand* const place = EmitInLanes(
      before, OPCODE_rdstat,
      {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, kLanePlace)},
      Unsigned());
  Operand* const group_bits =
      Emit(before, OPCODE_and, {place, kGroupBits}, Unsigned());
  Operand* const is_first_group =
      Emit(before, OPCODE_seq, {group_bits, 0}, Unsigned());
  Operand* const first_group =
      EmitInLanes(before, OPCODE_sel, {is_first_group, 0xFFFF, 0}, Unsigned());

  const int64_t components = cells.CountComponents();
  const int64_t lanes = processor_.simd_width * processor_.simd_height;
  Instruction* const rounds =
      CreateLoop(before, CreateNumber(0),
                 CreateNumber(base::CeilOfRatio(components, lanes)),
                 CreateNumber(1), Unsigned());
  Instruction* const rounds_end = GetBlockHandleTarget(rounds);
  Operand* const round = rounds->Output(kLoopCounter);
  const LoopCarriedValue group = AddLoopCarriedValue(rounds, first_group);

  const int64_t slots =
      base::CeilOfRatio(components, processor_.lane_group_size());
  Operand* const done =
      Emit(rounds_end, OPCODE_mul, {round, lane_groups_}, Unsigned());
  Operand* const left = Emit(rounds_end, OPCODE_sub, {slots, done}, Unsigned());
  Operand* const count =
      Emit(rounds_end, OPCODE_min, {left, lane_groups_}, Unsigned());
  Operand* const none =
      EmitInLanes(rounds_end, OPCODE_mov, {0}, cells.modifiers);
  Instruction* const groups = CreateLoop(rounds_end, CreateNumber(0), count,
                                         CreateNumber(1), Unsigned());
  AddLoopCarriedValue(groups, group.top, group.bottom);
  AddLoopCarriedValue(groups, none);
  GatherComponents(sums, done, groups);

  Operand* const earlier =
      EmitLoad(rounds_end, lane_sums, round, cells.modifiers);
  Operand* const sum =
      EmitInLanes(rounds_end, cells.opcode,
                  {earlier, GetLoopExitValue(groups, none)}, cells.modifiers);
  EmitStore(rounds_end, lane_sums, round, sum, cells.modifiers);
  Instruction* const write_end =
      GetBlockHandleTarget(CreateIfBlock(rounds_end, edges.is_last_in_cell));
  InstructionModifiers raw = cells.modifiers;
  raw.Add(INSTRUCTION_MODIFIER_raw);
  EmitOutput(write_end, cells.buffer,
             {0, base::ExactRatio(cells.divisor_x, processor_.simd_width), 0,
              base::ExactRatio(cells.divisor_y, processor_.simd_height)},
             round, sum, raw);
  EmitStore(write_end, lane_sums, round, CreateNumber(0), cells.modifiers);

  const auto next_cell = [&](int32_t axis, int64_t divisor, int32_t step) {
    Operand* const next =
        Emit(before, OPCODE_add,
             {program_->GetScalarPositionOperand(axis), step}, Unsigned());
    return Emit(before, OPCODE_div, {next, divisor / step}, Unsigned());
  };
  IoInstructionOperands operands;
  operands.buffer = program_->GetSymbolOperand(cells.buffer);
  operands.x = next_cell(0, cells.divisor_x, processor_.simd_width);
  operands.y = next_cell(1, cells.divisor_y, processor_.simd_height);
  operands.z = CreateNull();
  operands.enable = operands.flags[0] = edges.is_last_in_cell;
  operands.flags[1] = edges.is_last_row;
  AddGenericDependency(
      rounds_end,
      MakeIoInstruction(before, OPCODE_commit, Unsigned(), operands).io);
}

// One slot in each turn, for one group of lanes. The loop carries a mask of
// this group, and the result.
void AccumulateSubsample::GatherComponents(const SharedSums& sums,
                                           Operand* first_slot,
                                           Instruction* groups) const {
  const Cells& cells = sums.cells;
  const std::string shared_sums = SharedSumsOf(cells.buffer);
  Instruction* const end = GetBlockHandleTarget(groups);
  Operand* const turn = groups->Output(kLoopCounter);
  const int mask_place = GetBlockImportIndex(groups);
  Operand* const mask = groups->Output(mask_place);
  Operand* const result = groups->Output(mask_place + 1);

  Operand* const slot = Emit(end, OPCODE_add, {first_slot, turn}, Unsigned());
  Operand* value = EmitLoad(end, shared_sums, slot, sums.modifiers);
  EmitStore(end, shared_sums, slot, CreateNumber(0), sums.modifiers);
  value = SumOfLanes(end, value, cells.opcode, cells.modifiers, 0, kGroupWidth,
                     processor_.simd_width);
  value = SumOfLanes(end, value, cells.opcode, cells.modifiers, 1, kGroupHeight,
                     processor_.simd_height);
  Operand* const wide_mask =
      cells.modifiers.width() == 16
          ? mask
          : EmitInLanes(end, OPCODE_pack, {mask, mask}, cells.modifiers);
  Operand* const part =
      EmitInLanes(end, OPCODE_and, {wide_mask, value}, cells.modifiers);
  EmitMove(end, EmitInLanes(end, OPCODE_or, {result, part}, cells.modifiers),
           end->Input(mask_place + 1));

  // Line buffers are stored in blocks of two groups: down, then up to the
  // right, and at the end of a row to the next one.
  const auto is_bit = [&](int64_t bits, int64_t value) {
    Operand* const masked = Emit(end, OPCODE_and, {turn, bits}, Unsigned());
    return Emit(end, OPCODE_seq, {masked, value}, Unsigned());
  };
  Operand* const is_odd = Emit(end, OPCODE_and, {turn, 1}, Unsigned());
  Operand* const dx = Emit(end, OPCODE_mul, {is_odd, -kGroupWidth}, Signed());
  Operand* const goes_down =
      Emit(end, OPCODE_por, {is_bit(7, 7), is_bit(1, 0)}, Unsigned());
  Operand* const dy =
      Emit(end, OPCODE_sel, {goes_down, -kGroupHeight, kGroupHeight}, Signed());
  EmitMove(end, EmitInLanes(end, OPCODE_shift, {mask, dx, dy}, Unsigned()),
           end->Input(mask_place));
}

// --- Places of cells and sums

bool AccumulateSubsample::IsCellInSheet(const Cells& cells) const {
  return cells.divisor_x <= processor_.simd_width &&
         cells.divisor_y <= processor_.simd_height;
}

int64_t AccumulateSubsample::GetInputWidth() const {
  const ProgramProperties& properties = program_->properties();
  return properties.HasIntegerProperty(kInputWidth)
             ? properties.GetIntegerProperty(kInputWidth)
             : 0;
}

// Whether the program comes to the next cell only when this one is complete.
// Nobody has to tell the width of an image that large cells cover.
bool AccumulateSubsample::HasOneRowOfSums(const Cells& cells) const {
  constexpr int64_t kLargeCell = 256;
  return cells.divisor_y <= processor_.simd_height ||
         (cells.divisor_x >= kLargeCell && GetInputWidth() <= cells.divisor_x);
}

// Cells beyond would get the sums of others.
void AccumulateSubsample::LimitWidth(const Cells& cells, int64_t width) {
  if (cells.divisor_y <= processor_.simd_height) return;
  width = base::CeilOfRatio(width, cells.divisor_x) * cells.divisor_x;
  ProgramProperties& properties = program_->properties();
  if (properties.HasIntegerProperty(kMaxSummedWidth)) {
    width = std::min<int64_t>(width,
                              properties.GetIntegerProperty(kMaxSummedWidth));
  }
  properties.SetIntegerProperty(kMaxSummedWidth, static_cast<int32_t>(width));
}

int64_t AccumulateSubsample::RowLength(const Cells& cells) const {
  CHECK(program_->properties().HasIntegerProperty(kInputWidth))
      << "IPU compile option reduction_input_width must be set when using "
         "subsampling accumulation!";
  const int64_t width = GetInputWidth();
  CHECK_GT(width, 0) << kInputWidth << " must be positive!";
  const int64_t cells_in_sheet =
      std::max<int64_t>(1, processor_.simd_width / cells.divisor_x);
  return cells.CountComponents() *
         base::CeilOfRatio(base::CeilOfRatio(width, cells.divisor_x),
                           cells_in_sheet);
}

// Of the cells below the program, among the sums for a row of them. Null for 0.
Operand* AccumulateSubsample::RowOffset(const Cells& cells,
                                        Instruction* before) const {
  if (HasOneRowOfSums(cells)) return nullptr;
  const int64_t step =
      cells.divisor_x *
      std::max<int64_t>(1, processor_.simd_width / cells.divisor_x);
  Operand* const distance = Emit(before, OPCODE_sub,
                                 {program_->GetScalarPositionOperand(0),
                                  LoopBoundOf(program_, LoopBound::kStart, 0)},
                                 Unsigned());
  Operand* const place = Emit(before, OPCODE_div, {distance, step}, Unsigned());
  Operand* const offset =
      Emit(before, OPCODE_mul, {place, cells.CountComponents()}, Unsigned());
  return Emit(before, OPCODE_min, {offset, RowLength(cells) - 1}, Unsigned());
}

// Whether the next step leads to another cell, or out of the image.
AccumulateSubsample::EdgePredicates AccumulateSubsample::FindEdges(
    const Cells& cells, Instruction* before) const {
  const auto is_edge = [&](int32_t axis, int64_t divisor) {
    Operand* const position = program_->GetScalarPositionOperand(axis);
    Operand* const next = Emit(
        before, OPCODE_add,
        {position, LoopBoundOf(program_, LoopBound::kStep, axis)}, Signed());
    const auto cell_at = [&](Operand* place) {
      return Emit(before, OPCODE_div, {place, divisor}, Signed());
    };
    Operand* const is_other_cell =
        Emit(before, OPCODE_sne, {cell_at(position), cell_at(next)}, Signed());
    Operand* const is_end =
        Emit(before, OPCODE_sle,
             {LoopBoundOf(program_, LoopBound::kEnd, axis), next}, Signed());
    return Emit(before, OPCODE_por, {is_other_cell, is_end}, Unsigned());
  };
  Operand* const is_last_row = is_edge(1, cells.divisor_y);
  Operand* const is_last_column = is_edge(0, cells.divisor_x);
  return {Emit(before, OPCODE_pand, {is_last_row, is_last_column}, Unsigned()),
          is_last_row};
}

// Before the program begins, all are 0.
void AccumulateSubsample::CreateSums(const std::string& name, int64_t length,
                                     const InstructionModifiers& modifiers) {
  Instruction* const preamble =
      GetOrCreateIfOnSymbol(program_, program_->FirstInstruction(), kPreamble);
  Instruction* const loop =
      CreateLoop(GetBlockHandleTarget(preamble), CreateNumber(0),
                 CreateNumber(length), CreateNumber(1), Unsigned());
  EmitStore(GetBlockHandleTarget(loop), name, loop->Output(kLoopCounter),
            CreateNumber(0), modifiers);
}

// The new blocks use values from around them.
void AccumulateSubsample::ImportValues() {
  for (const Instruction* instruction : program_->instructions()) {
    const std::vector<Operand*> inputs = instruction->Inputs();
    for (Operand* input : inputs) ImportForConsumer(input, instruction);
  }
}

}  // namespace korvane::translation
