/*
 * Replaces accumulations into the cells of an image (aadd and aaddfp) by sums in local buffers,
 * which are written out once a cell is complete. TryTranslate sorts the accumulations by buffer,
 * and Accumulate handles one buffer at a time in one of two ways: histograms that qualify get sums
 * shared by a group of lanes, the others a sum for each component in each lane. Both ways clear
 * their buffers in the preamble, add where the accumulation stood, and gather and write before
 * end_. The widths of all buffers must be known before the first one is laid out.
 */
#include "korvane/compiler/translation/accumulate_subsample.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <tuple>

#include "absl/strings/match.h"
#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/software/symbol_name.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::software::LoopBound;

constexpr char kInputWidth[] = "__translator_option_reduction_input_width";

InstructionModifiers Unsigned() { return InstructionModifiers::Unsigned16(); }
InstructionModifiers Signed() { return InstructionModifiers::Signed16(); }

// For rdstat: a lane's column * 256 + row. These bits are 0 in the first group.
constexpr int32_t kLanePlace = 2;
// Column bits 4 and 8 and row bits 2, 4 and 8, so they are 0 just in columns 0 to 3 of rows 0 and
// 1. Column 5 in row 2 gives 0x0502, of which 0x0402 is left.
constexpr int64_t kGroupBits = 0x0C0E;
// The masks and shifts below are written for groups of this size. PlanGroupSums turns down
// processors that have others.
constexpr int32_t kGroupWidth = 4;
constexpr int32_t kGroupHeight = 2;
constexpr int64_t kTileSize = 16;  // Of a histogram for the host.

// Local buffers.
constexpr char kLaneSums[] = ".row";
std::string LaneSumsOf(const std::string& buffer) { return buffer + kLaneSums; }
std::string GroupSumsOf(const std::string& buffer) {
  return buffer + ".diverged";
}
std::string StepsOf(const std::string& buffer) { return buffer + ".steps"; }

Operand* Emit(Instruction* before, Opcode opcode, Emitter::Inputs inputs,
              const InstructionModifiers& modifiers) {
  return Emitter(before, modifiers)(opcode, inputs);
}

// Always puts the result into a temp register, so that each lane has a value of its own, while
// Emit leaves the kind of register to the Emitter.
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
  // Each round doubles how many lanes a sum covers. From 1 to 16 the distances are 1, 2, 4 and 8,
  // so four shifts add 16 lanes. From 4 to 16 they are 4 and 8, which adds lanes in the same place
  // of four groups. If the end isn't above the start, the value stays as it is. The end must be
  // the start times a power of two, or the sum would cover too many lanes.
  for (int64_t distance = first; distance < end; distance *= 2) {
    Operand* const neighbour = EmitInLanes(
        before, OPCODE_shift,
        {value, axis == 0 ? distance : 0, axis == 0 ? 0 : distance}, modifiers);
    value = EmitInLanes(before, opcode, {value, neighbour}, modifiers);
  }
  return value;
}

// The value as it is in the next group of lanes, or the one before. Groups are
// counted along the rows of groups, around whose ends shifts go.
Operand* MoveByGroup(Instruction* before, Operand* value, Operand* group,
                     int64_t direction, const InstructionModifiers& modifiers) {
  // Four groups lie side by side, so the lowest two bits are the column of a group. From group 3
  // to 4, shifting 4 columns goes around to column 0, and the 2 extra rows lead to the next row of
  // groups.
  Operand* const column = Emit(before, OPCODE_and, {group, 3}, Unsigned());
  Operand* const is_last = Emit(before, OPCODE_seq, {column, 3}, Unsigned());
  Operand* const rows = Emit(before, OPCODE_sel,
                             {is_last, direction * kGroupHeight, 0}, Signed());
  return EmitInLanes(before, OPCODE_shift,
                     {value, direction * kGroupWidth, rows}, modifiers);
}

// The value as it is in the group before. Tiles have two groups, one above the
// other, and lie along the rows.
Operand* MoveInTiles(Instruction* before, Operand* value, Operand* group) {
  // Even groups are the upper halves of tiles. From 0 to 1 the value moves down 2 rows; from 1 to
  // 2 it moves 4 columns to the right and 2 rows up. Group 7 ends a row of tiles: the value goes
  // around to column 0 and down 2 rows, where group 8 is. The shifts have the opposite signs
  // because each lane names the place it reads from.
  const auto is_equal = [&](int64_t bits, int64_t wanted) {
    return Emit(before, OPCODE_seq,
                {Emit(before, OPCODE_and, {group, bits}, Unsigned()), wanted},
                Unsigned());
  };
  Operand* const is_upper = is_equal(1, 0);
  Operand* const goes_down =
      Emit(before, OPCODE_por, {is_upper, is_equal(7, 7)}, Unsigned());
  Operand* const columns =
      Emit(before, OPCODE_sel, {is_upper, 0, -kGroupWidth}, Signed());
  Operand* const rows = Emit(
      before, OPCODE_sel, {goes_down, -kGroupHeight, kGroupHeight}, Signed());
  return EmitInLanes(before, OPCODE_shift, {value, columns, rows}, Unsigned());
}

Operand* LoopBoundOf(Program* program, LoopBound bound, int32_t axis) {
  return program->GetSymbolOperand(
      common::software::MakeLoopBoundSymbolName(program->name(), bound, axis));
}

// Whether the value is the base or more, maybe by a choice or in a branch. What
// ends a loop is more than all that its counter can be.
bool IsNeverBelow(const Program& program, const Operand* value, Operand* base) {
  // The bounds alone may settle it. A value above INT16_MAX could turn negative when 16 bits are
  // read as signed, so such bounds prove nothing.
  const InferredValues& values = program.inferred_values();
  const Bounds numbers = values.GetBounds(value);
  if (numbers.min >= values.GetBounds(base).max && numbers.max <= INT16_MAX) {
    return true;
  }
  AffineExpression sum;
  sum.base = base;
  // Of the form base + offset, where the smallest offset decides.
  if (MatchAffineExpression(program, value, &sum)) {
    return sum.scale == 1 && sum.offset.min >= 0;
  }
  const Instruction* const writer = value->producer();
  if (writer == nullptr) return false;
  // Either choice may be taken, so both have to hold.
  if (writer->Opcode() == OPCODE_sel) {
    return IsNeverBelow(program, writer->Input(1), base) &&
           IsNeverBelow(program, writer->Input(2), base);
  }
  if (writer->Opcode() != OPCODE_endif) return false;
  // A value that leaves a branch is compared in two steps: at the end of the branch it must not be
  // below what it was at the start, and what came in must not be below the base. The second step
  // also covers the case that the branch is skipped.
  const Instruction& start = *GetBlockHandleSource(writer);
  const int place = FindOutputIndex(writer, value);
  return IsNeverBelow(program, writer->Input(place), start.Output(place)) &&
         IsNeverBelow(program, start.Input(place), base);
}

// How often the loops around an instruction let it run for a sheet, at most.
// Their blocks may change the limit and the step, so the counters tell.
double MostRoundsAround(const Instruction& instruction) {
  const InferredValues& values = instruction.program()->inferred_values();
  // Starts with one run and multiplies by the rounds of each enclosing loop. Other blocks, such as
  // branches, are passed over, since they can't add rounds.
  double rounds = 1;
  for (const Instruction* block = instruction.block_head(); block != nullptr;
       block = block->block_head()) {
    if (block->Opcode() != OPCODE_loop) continue;
    const Operand* const next_step =
        GetBlockHandleTarget(block)->Input(kLoopStep);
    // The smaller of the first step and the one handed to the next round, as small steps make the
    // most rounds.
    const double step = std::min(values.GetBounds(block->Input(kLoopStep)).min,
                                 values.GetBounds(next_step).min);
    // A block that sets the counter back has more rounds than numbers.
    if (step <= 0 ||
        !IsNeverBelow(*block->program(),
                      GetBlockHandleTarget(block)->Input(kLoopCounter),
                      block->Output(kLoopCounter))) {
      // Infinity makes the number of steps that fit 0 in PlanGroupSums, which leads to sums in
      // lanes.
      return std::numeric_limits<double>::infinity();
    }
    // A counter with a range of 9 and steps of 2 gives floor(4.5) + 1 = 5 rounds.
    const Bounds counter = values.GetBounds(block->Output(kLoopCounter));
    rounds *= std::floor(counter.Range() / step) + 1;
  }
  return rounds;
}

// Sums have one sign, whatever each value has.
void UnifySigns(const std::vector<Instruction*>& accumulations) {
  const auto is_signed = [](const Instruction* i) { return i->is_signed(); };
  if (std::none_of(accumulations.begin(), accumulations.end(), is_signed)) {
    return;
  }
  for (Instruction* accumulation : accumulations) {
    if (is_signed(accumulation)) continue;
    // The copy is made with the old modifiers, so the value is still read as unsigned. Only then
    // does the accumulation become signed. Accumulate later compares the modifiers of all that go
    // to one buffer, so a mixture left here would stop it.
    SetInput(accumulation, GRID_INPUT_VALUE,
             EmitInLanes(accumulation, OPCODE_mov,
                         {accumulation->Input(GRID_INPUT_VALUE)},
                         accumulation->modifiers()));
    accumulation->AddModifier(INSTRUCTION_MODIFIER_s);
  }
}

// To the host. Null if it doesn't get the image.
const DmaOperation* FindTransferOf(const PipelineBuffer& image) {
  for (const PipelineStage* reader : image.readers()) {
    if (reader->IsDmaStage()) return reader->dma_operation();
  }
  return nullptr;
}

}  // namespace

bool HasLaneSums(const std::string& memory) {
  return absl::EndsWith(memory, kLaneSums);
}

bool MovesSheetOfTiles(const DmaOperation& transfer) {
  const auto& image = transfer.transfer_description;
  return image.has_value() &&
         image->layout == common::software::BUFFER_LAYOUT_TILED &&
         image->width == kTileSize && image->height == kTileSize;
}

bool HasTilesOfBins(const PipelineBuffer& image) {
  const DmaOperation* const transfer = FindTransferOf(image);
  if (image.kind() != PipelineBuffer::ACCUMULATOR || transfer == nullptr ||
      !MovesSheetOfTiles(*transfer)) {
    return false;
  }
  const PipelineStage* const writer = image.GetUniqueWriter();
  // WriteTiles puts a bin into each lane instead of one component into each output. Another stage
  // that reads the image would expect the latter, so only the transfer and the writer itself may
  // be readers.
  return image.GetWriterProgramBuffer(writer).max_z >=
             transfer->transfer_description->GetTotalComponents() &&
         std::all_of(image.readers().begin(), image.readers().end(),
                     [writer](const PipelineStage* reader) {
                       return reader->IsDmaStage() || reader == writer;
                     });
}

bool AccumulateSubsample::Cells::operator==(const Cells& other) const {
  // Compares what the program says about the cells. The other fields follow from the buffer or are
  // set in Accumulate.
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
    : FallibleTranslation(program), processor_(processor) {}

util::Status AccumulateSubsample::TryTranslate() {
  // First of all, because the planning below asks for the bounds of values and loop counters.
  InferBounds(program_);
  // Collected before anything is changed, since the translation adds and removes instructions. The
  // order of buffer names makes the result the same in each run.
  std::map<std::string, std::vector<Instruction*>> accumulations;  // By buffer.
  for (Instruction* i : program_->instructions()) {
    if (i->Opcode() == OPCODE_aadd || i->Opcode() == OPCODE_aaddfp) {
      accumulations[i->Input(GRID_INPUT_BUFFER)->ToString()].push_back(i);
    }
  }
  if (accumulations.empty()) return util::OkStatus();
  // The translator adds the terminate later.
  end_ = program_->LastInstruction();
  const bool has_terminate = end_->Opcode() == OPCODE_terminate;
  if (!has_terminate) {
    // A placeholder gives the final code a fixed place to go before. It is removed when all
    // buffers are done.
    end_ = CreateInstruction(nullptr, OPCODE_nop);
    program_->AppendInstruction(end_);
  }
  // A loop of its own, as input_width_ becomes the largest of all buffers and Accumulate sizes its
  // sums by it. Signs come first, because DescribeCells copies the modifiers.
  for (const auto& [buffer, all] : accumulations) {
    UnifySigns(all);
    WidenInput(DescribeCells(all.front()).divisor_x);
  }
  for (const auto& [buffer, all] : accumulations) {
    RETURN_IF_ERROR(Accumulate(all));
  }
  if (!has_terminate) RemoveInstruction(end_);
  // Last, when all new blocks and their inputs are there.
  if (program_->has_block_gates()) ImportValues();
  return util::OkStatus();
}

// All that go to one buffer.
util::Status AccumulateSubsample::Accumulate(
    const std::vector<Instruction*>& accumulations) {
  Cells cells = DescribeCells(accumulations.front());
  // One set of sums serves all of these accumulations, so they must agree on cell size, offset,
  // type and components.
  for (const Instruction* accumulation : accumulations) {
    CHECK(DescribeCells(accumulation) == cells)
        << *accumulation << " differs from what the cells got before";
  }
  // A component that isn't scalar may differ from lane to lane, which is what makes a histogram
  // here.
  cells.is_histogram |=
      std::any_of(accumulations.begin(), accumulations.end(),
                  [](const Instruction* accumulation) {
                    return !accumulation->Input(GRID_INPUT_Z)->IsScalar();
                  });
  // Nobody has to tell the width of an image that one cell covers, as those of
  // histograms do.
  constexpr int64_t kLargeCell = 256;
  CHECK(input_width_ > 0 || IsCellInRow(cells) || cells.is_histogram ||
        cells.divisor_x >= kLargeCell)
      << "IPU compile option reduction_input_width must be set when using "
         "subsampling accumulation! With images of 640 columns, write "
         ".property "
      << kInputWidth << "=640 above " << *accumulations.front();
  const GroupSums group_sums = PlanGroupSums(cells, accumulations);
  // No steps means that sums in groups don't fit these cells. Otherwise each lane keeps a
  // different component, so 1024 components on 256 lanes need 1024 / 256 = 4 sums in each lane.
  if (group_sums.steps_until_full > 0) {
    cells.lane_sums = base::CeilOfRatio(cells.CountComponents(), CountLanes());
    RETURN_IF_ERROR(CheckLaneSums(cells, *accumulations.front()));
    AccumulateInGroups(cells, accumulations, group_sums);
  } else {
    CHECK(!cells.has_tiles) << "Tiles have histograms of whole sheets, not "
                            << *accumulations.front();
    // Here each lane sums all components by itself, so the number isn't divided by the lanes.
    cells.lane_sums = cells.CountComponents();
    RETURN_IF_ERROR(CheckLaneSums(cells, *accumulations.front()));
    AccumulateInLanes(cells, accumulations);
  }
  AlignStart(cells);
  return util::OkStatus();
}

// The program for all of them could become very long.
util::Status AccumulateSubsample::CheckLaneSums(
    const Cells& cells, const Instruction& accumulation) const {
  // Lanes hold the sums of all cells in a row at once: 5 cells with 3 sums each take 15 entries.
  const int64_t count = CountCells(cells) * cells.lane_sums;
  if (count <= processor_.private_memory_entries) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << program_->name() << ": " << cells.buffer << " needs " << count
         << " sums at once, and there is memory for "
         << processor_.private_memory_entries << " in " << accumulation << ". "
         << (IsCellInRow(cells) ? "Something like and t0 <- t0, 15 limits the "
                                  "components that lanes choose"
                                : kFewerSums);
}

AccumulateSubsample::Cells AccumulateSubsample::DescribeCells(
    const Instruction* accumulation) const {
  // Offsets, divisors and scales shape the code and the size of buffers, so they have to be
  // constants.
  const auto read = [accumulation](int coordinate, int place) {
    CHECK(accumulation->HasConstantInput(coordinate + place))
        << "An offset that is only known when the program runs, which input "
           "can have, in "
        << *accumulation;
    return accumulation->ReadConstantInput(coordinate + place);
  };
  const ProgramBuffer& buffer = GetIoBufferRecord(accumulation);
  Cells cells = {accumulation->Input(GRID_INPUT_BUFFER)->ToString(),
                 NonAccumulatingOpcode(accumulation->Opcode()),
                 accumulation->modifiers(),
                 read(GRID_INPUT_X, GRID_DIVISOR),
                 read(GRID_INPUT_Y, GRID_DIVISOR),
                 read(GRID_INPUT_X, GRID_OFFSET),
                 read(GRID_INPUT_Y, GRID_OFFSET),
                 buffer.min_z,
                 buffer.max_z};
  if (const PipelineBuffer* const image =
          PipelineBufferOf(*program_, buffer.name)) {
    const DmaOperation* const transfer = FindTransferOf(*image);
    if (transfer != nullptr && transfer->buffer.has_value()) {
      cells.host_components = transfer->buffer->GetTotalComponents();
    }
    // Tiles imply a histogram even if all components are scalar. Accumulate can still set the flag
    // for other images.
    cells.has_tiles = cells.is_histogram = HasTilesOfBins(*image);
  }
  CHECK(read(GRID_INPUT_X, GRID_SCALE) == 1 &&
        read(GRID_INPUT_Y, GRID_SCALE) == 1)
      << "Sums at larger scales than [x] in " << *accumulation;
  // With 16 lanes, 8 and 48 pass, but 24 doesn't: its edges would fall inside a sheet, and the
  // sums of lanes double in distance, which only suits powers of two.
  const auto is_supported = [](int64_t divisor, int32_t lanes) {
    return divisor % lanes == 0 || base::is_power_of_two(divisor);
  };
  CHECK(is_supported(cells.divisor_x, processor_.simd_width) &&
        is_supported(cells.divisor_y, processor_.simd_height))
      << "Cells must be sheets or parts of one: 1, 2, 4, 8 or a multiple of "
      << processor_.simd_width << " pixels wide and high, not as in "
      << *accumulation;
  // With such offsets, cell edges lie at multiples of the divisor in the program's own
  // coordinates. FindEdges and RowOffset count on that when they take remainders and ignore the
  // offset.
  CHECK(cells.offset_x % cells.divisor_x == 0 &&
        cells.offset_y % cells.divisor_y == 0)
      << "Cells must begin at multiples of their size in " << *accumulation;
  return cells;
}

void AccumulateSubsample::WriteComponent(const Cells& cells, Operand* component,
                                         Operand* value,
                                         Instruction* before) const {
  InstructionModifiers modifiers = cells.modifiers;
  int64_t divisor_x = cells.divisor_x;
  int64_t divisor_y = cells.divisor_y;
  // A cell with tiles becomes a sheet of pixels instead of one. With 16 lanes, a divisor of 512
  // turns into 32, so the cell covers 512 / 32 = 16 columns of the output. The ratio is exact
  // because tiles only get here with sums in groups, which need cells of whole sheets.
  if (cells.has_tiles) {
    modifiers.Add(INSTRUCTION_MODIFIER_raw);
    divisor_x = base::ExactRatio(divisor_x, processor_.simd_width);
    divisor_y = base::ExactRatio(divisor_y, processor_.simd_height);
  }
  Emitter(before, modifiers)
      .EmitInto(nullptr, OPCODE_output,
                {program_->GetSymbolOperand(cells.buffer),
                 program_->GetPositionOperand(0), 1, cells.offset_x, divisor_x,
                 program_->GetPositionOperand(1), 1, cells.offset_y, divisor_y,
                 component, value});
}

// Hosts may have room for more than what pixels can reach.
void AccumulateSubsample::ClearOtherComponents(const Cells& cells,
                                               Instruction* before) const {
  // If pixels reach components up to 255 and the host has 300, this writes 0 to 256 through 299.
  // With tiles, components are sheets of bins, so the count starts behind the sheets that were
  // written.
  const int64_t first = cells.has_tiles ? cells.lane_sums : cells.max_z + 1;
  if (first >= cells.host_components) return;
  Instruction* const loop = CreateLoop(before, CreateNumber(first),
                                       CreateNumber(cells.host_components),
                                       CreateNumber(1), Unsigned());
  Instruction* const end = GetBlockHandleTarget(loop);
  WriteComponent(cells, loop->Output(kLoopCounter),
                 EmitInLanes(end, OPCODE_mov, {0}, cells.modifiers), end);
}

// --- A sum for each component in each lane

void AccumulateSubsample::AccumulateInLanes(
    const Cells& cells, const std::vector<Instruction*>& accumulations) {
  // Clears the sums in the preamble, adds to them in place of each accumulation, and writes them
  // at the end of the step. All accumulations must be replaced before WriteLaneSums, whose code
  // goes before end_ and so comes after them.
  CreateLaneSums(cells);
  for (Instruction* accumulation : accumulations) {
    Operand* const component = accumulation->Input(GRID_INPUT_Z);
    Operand* const value = accumulation->Input(GRID_INPUT_VALUE);
    Instruction* store = nullptr;
    if (component->IsScalar()) {
      store = AddToLaneSum(cells, component, value, accumulation);
    } else {
      // Lanes choose different components, but the sums are addressed by a scalar. So each
      // component gets its own addition, to which a lane gives its value or 0. A component outside
      // of min_z to max_z matches none of them and adds nothing.
      for (int64_t z = cells.min_z; z <= cells.max_z; ++z) {
        Operand* const is_chosen =
            Emit(accumulation, OPCODE_seq, {component, z}, Unsigned());
        Operand* const chosen = EmitInLanes(
            accumulation, OPCODE_sel, {is_chosen, value, 0}, cells.modifiers);
        store = AddToLaneSum(cells, program_->GetConstantOperand(z), chosen,
                             accumulation);
      }
    }
    // The last store takes over the accumulation's place in the order of dependencies, before the
    // accumulation goes.
    MoveDependencyInputs(accumulation, store);
    MoveDependencyOutputs(accumulation, store);
    RemoveInstruction(accumulation);
  }
  WriteLaneSums(cells);
}

Instruction* AccumulateSubsample::AddToLaneSum(const Cells& cells,
                                               Operand* component,
                                               Operand* value,
                                               Instruction* before) const {
  const std::string sums = LaneSumsOf(cells.buffer);
  // Sums start at min_z, and the cells of a row follow each other. With min_z 2, three sums for
  // each cell and the second cell, component 4 is at 4 - 2 + 3 = 5.
  Operand* index = CreateAddressCalculation(before, component, 1, -cells.min_z);
  if (Operand* const offset = RowOffset(cells, before)) {
    index = Emit(before, OPCODE_add, {index, offset}, Unsigned());
  }
  Operand* const sum = EmitInLanes(
      before, cells.opcode,
      {EmitLoad(before, sums, index, cells.modifiers), value}, cells.modifiers);
  return EmitStore(before, sums, index, sum, cells.modifiers);
}

void AccumulateSubsample::WriteLaneSums(const Cells& cells) const {
  Instruction* before = end_;
  // A cell that fits in a sheet is complete after each step and is written without a condition.
  // Larger ones wait for their last step.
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
    // Cleared as soon as the value is in a register, so that the next cell to use this place
    // starts from 0.
    EmitStore(before, sums, index, CreateNumber(0), cells.modifiers);
    // Adds only as many lanes as a cell covers: a cell 4 wide uses the distances 1 and 2. Each
    // lane then has the sum from itself onwards, so the first lane of a cell has the sum of the
    // whole cell.
    value =
        SumOfLanes(before, value, cells.opcode, cells.modifiers, 0, 1,
                   std::min<int64_t>(cells.divisor_x, processor_.simd_width));
    value =
        SumOfLanes(before, value, cells.opcode, cells.modifiers, 1, 1,
                   std::min<int64_t>(cells.divisor_y, processor_.simd_height));
    WriteComponent(cells, CreateNumber(z), value, before);
  }
  ClearOtherComponents(cells, before);
}

// Sheets must not cut through small cells.
void AccumulateSubsample::AlignStart(const Cells& cells) {
  StartAddressAlignment alignment = program_->GetStartAddressAlignment();
  CHECK_EQ(alignment.x_offset, 0) << program_->name();
  CHECK_EQ(alignment.y_offset, 0) << program_->name();
  // Cells of 8 need starts at multiples of 8. Cells of 64 on 16 lanes need only 16, so that no
  // sheet lies in two of them. The common multiple keeps what other buffers have asked for.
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

// --- A sum for each component in each group of lanes

AccumulateSubsample::GroupSums AccumulateSubsample::PlanGroupSums(
    const Cells& cells, const std::vector<Instruction*>& accumulations) const {
  // An empty plan sends Accumulate to sums in lanes. Groups need cells made of whole sheets,
  // because a group's sums don't tell which lane or cell a value came from. Without tiles, all
  // components must also fit into the lanes, one in each.
  const bool has_whole_sheets = cells.divisor_x % processor_.simd_width == 0 &&
                                cells.divisor_y % processor_.simd_height == 0;
  const int32_t width = cells.modifiers.width();
  if (!cells.is_histogram || !has_whole_sheets ||
      (width != 16 && width != 32) ||
      processor_.lane_group_width != kGroupWidth ||
      processor_.lane_group_height != kGroupHeight ||
      (cells.CountComponents() > CountLanes() && !cells.has_tiles)) {
    return {};
  }
  if (cells.IsFloat()) {
    if (width != 16) return {};
    // Float sums aren't split into bytes and never count as full.
    return {1, std::numeric_limits<int64_t>::max()};
  }
  // Starts with 0, so the minimum is 0 unless a value can be negative.
  Bounds values(0);
  double rounds = 0;
  for (const Instruction* accumulation : accumulations) {
    const Bounds value =
        InferBoundsOf(program_, accumulation->Input(GRID_INPUT_VALUE));
    values.min = std::min(values.min, value.min);
    values.max = std::max(values.max, value.max);
    // Added up, since all accumulations of a step go to the same sums.
    rounds += MostRoundsAround(*accumulation);
  }
  // A sum of a group has 16 bits without a sign. With values up to 255, one round and 8 lanes, a
  // step adds at most 2040, so 65535 / 2040 gives 32 full steps. The result is 0 if even one step
  // could overflow.
  const auto count_steps = [&](double largest_value) {
    constexpr double kLargestSum = 65535;
    return static_cast<int64_t>(
        kLargestSum /
        std::max(1.0, largest_value * rounds * processor_.lane_group_size()));
  };
  if (values.min == 0 && count_steps(values.max) > 0) {
    return {1, count_steps(values.max)};
  }
  constexpr int32_t kByte = 256;
  // Values that are too large or negative are summed byte by byte. Negative ones need all bytes of
  // the width. Others drop the upper bytes that are 0: a maximum of 10000 needs two, as it is
  // below 256 * 256 but not below 256.
  int32_t bytes = width / 8;
  if (values.min == 0) {
    while (values.max < std::pow(kByte, bytes - 1)) --bytes;
  }
  // May still be 0 if loops add too often; then lanes do the sums.
  return {bytes, count_steps(kByte - 1)};
}

void AccumulateSubsample::AccumulateInGroups(
    const Cells& cells, const std::vector<Instruction*>& accumulations,
    const GroupSums& sums) {
  const std::string buffer = GroupSumsOf(cells.buffer);
  const int64_t slots = CountGroupSlots(cells);
  CreateSums(buffer, sums.parts * slots, Unsigned());
  for (Instruction* accumulation : accumulations) {
    // Keeps the address within this buffer's sums. Compared as signed, a negative component goes
    // to min_z, and one that is too large to max_z.
    Operand* component =
        EmitInLanes(accumulation, OPCODE_max,
                    {accumulation->Input(GRID_INPUT_Z), cells.min_z}, Signed());
    component =
        Emit(accumulation, OPCODE_min, {component, cells.max_z}, Signed());
    Operand* const value = accumulation->Input(GRID_INPUT_VALUE);
    for (int32_t i = 0; i < sums.parts; ++i) {
      Operand* part = value;
      // Bytes of negative values add up correctly once the carry out of the width is dropped. In
      // 16 bits, -2 is 0xFE and 0xFF. With 3 added, the sums are 257 and 255, and 257 + 255 * 256
      // = 65537 leaves 1.
      if (sums.parts > 1) {
        part = Emit(accumulation, OPCODE_shr, {part, 8 * i}, cells.modifiers);
        part = Emit(accumulation, OPCODE_and, {part, 0xFF}, Unsigned());
      }
      // The address counts through the lanes of a group and then on to the next slot. With 8
      // lanes, 20 components take 3 slots, so the second byte of component 5 is at 5 + 3 * 8 = 29:
      // slot 3, lane 5. GatherGroupSums reads by the same layout.
      Emitter(accumulation, Unsigned())
          .EmitInto(
              CreateTempOperand(),
              cells.IsFloat() ? OPCODE_daaddfp : OPCODE_daadd,
              {program_->GetSymbolOperand(buffer),
               CreateAddressCalculation(
                   accumulation, component, 1,
                   i * slots * processor_.lane_group_size() - cells.min_z),
               part});
    }
    RemoveInstruction(accumulation);
  }
  WriteGroupSums(cells, sums);
}

void AccumulateSubsample::WriteGroupSums(const Cells& cells,
                                         const GroupSums& sums) {
  // A cell of exactly one sheet is complete in each step. Its sums go straight from the groups to
  // the output and need no memory in between.
  if (IsCellInSheet(cells) && !cells.has_tiles) {
    return WriteGatheredSums(cells, GatherGroupSums(cells, sums.parts, 0, end_),
                             end_);
  }
  CreateLaneSums(cells);
  const Edges edges = FindEdges(cells, end_);
  // The sums of groups belong to the cell below the program. They must be emptied into the lane
  // sums before the next step reaches a neighbouring cell, which is at the end of each of the
  // cell's rows at the latest.
  Operand* must_gather = edges.is_last_column;
  // Sums are emptied once in each row of a cell, so only the steps along one row count. With room
  // for 32 steps on 16 lanes, a cell of 512 takes 32 and fits, while one of 1024 takes 64 and
  // needs the counter.
  const bool can_overflow =
      sums.steps_until_full < cells.divisor_x / processor_.simd_width;
  const std::string steps = StepsOf(cells.buffer);
  if (can_overflow) {
    CreateSums(steps, 1, Unsigned());
    Operand* const count = EmitInLanes(
        end_, OPCODE_add,
        {EmitLoad(end_, steps, CreateNumber(0), Unsigned()), 1}, Unsigned());
    EmitStore(end_, steps, CreateNumber(0), count, Unsigned());
    Operand* const is_full =
        Emit(end_, OPCODE_sle, {sums.steps_until_full, count}, Unsigned());
    // The count is kept in lanes, but the branch needs a scalar condition, so the lanes vote.
    must_gather = Emit(end_, OPCODE_por,
                       {must_gather, Emitter(end_, Unsigned())
                                         .Into(OPERAND_REGISTER_ScalarPredicate,
                                               OPCODE_voteor, {is_full})},
                       Unsigned());
  }
  Instruction* before = GetBlockHandleTarget(CreateIfBlock(end_, must_gather));
  // The sums are emptied in this block for either reason, so the count begins again too.
  if (can_overflow) {
    EmitStore(before, steps, CreateNumber(0), CreateNumber(0), Unsigned());
  }
  const std::string lane_sums = LaneSumsOf(cells.buffer);
  LaneTotals totals;
  // One round of the generator for each sum that a lane keeps. Without tiles there is just one,
  // because PlanGroupSums allows no more components than lanes.
  for (int64_t sheet = 0; sheet < cells.lane_sums; ++sheet) {
    Operand* const place =
        CreateAddressCalculation(before, RowOffset(cells, before), 1, sheet);
    Operand* const total =
        EmitInLanes(before, cells.opcode,
                    {EmitLoad(before, lane_sums, place, cells.modifiers),
                     GatherGroupSums(cells, sums.parts, sheet, before)},
                    cells.modifiers);
    EmitStore(before, lane_sums, place, total, cells.modifiers);
    totals.emplace_back(place, total);
  }
  // Nested in the block above, since the last step of a cell is also in its last column. The
  // totals are still in registers here, so they needn't be loaded again.
  before = GetBlockHandleTarget(CreateIfBlock(before, edges.is_last_in_cell));
  for (const auto& [place, total] : totals) {
    if (!cells.has_tiles) WriteGatheredSums(cells, total, before);
    // The next cell that uses this place must find 0.
    EmitStore(before, lane_sums, place, CreateNumber(0), cells.modifiers);
  }
  if (cells.has_tiles) WriteTiles(cells, totals, before);
}

// A word of each lane for the components of a group.
int64_t AccumulateSubsample::CountGroupSlots(const Cells& cells) const {
  return base::CeilOfRatio(cells.CountComponents(),
                           processor_.lane_group_size());
}

// The sum of all groups for each component, in a lane of its own: group by
// group along the rows of groups, as memory has them. Begins with 0 again.
//
// Each round adds up the groups for as many components as a group has lanes,
// which all groups get to know, and leaves the result in one of them.
Operand* AccumulateSubsample::GatherGroupSums(const Cells& cells, int32_t parts,
                                              int64_t sheet,
                                              Instruction* before) const {
  const std::string buffer = GroupSumsOf(cells.buffer);
  const int64_t slots = CountGroupSlots(cells);
  const int64_t groups = CountLanes() / processor_.lane_group_size();
  // All sums are positive.
  const InstructionModifiers wide =
      WithWidth(Unsigned(), cells.modifiers.width());
  Operand* const place = EmitInLanes(
      before, OPCODE_rdstat,
      {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, kLanePlace)},
      Unsigned());
  Operand* const group_bits =
      Emit(before, OPCODE_and, {place, kGroupBits}, Unsigned());
  // The mask is all ones in the first group and 0 elsewhere. It moves on by one group in each
  // round and picks the lanes that keep that round's sums.
  Operand* const is_first_group =
      Emit(before, OPCODE_seq, {group_bits, 0}, Unsigned());
  Operand* const first_group =
      EmitInLanes(before, OPCODE_sel, {is_first_group, 0xFFFF, 0}, Unsigned());
  Operand* const none = EmitInLanes(before, OPCODE_mov, {0}, wide);

  // A sheet takes as many slots as there are groups. With 256 lanes in groups of 8 that is 32, so
  // 300 components, which have 38 slots, take 32 rounds for the first sheet and 6 for the second.
  Instruction* const loop =
      CreateLoop(before, CreateNumber(0),
                 CreateNumber(std::min(groups, slots - sheet * groups)),
                 CreateNumber(1), Unsigned());
  Instruction* const end = GetBlockHandleTarget(loop);
  Operand* const round = loop->Output(kLoopCounter);
  const LoopCarriedValue group = AddLoopCarriedValue(loop, first_group);
  const LoopCarriedValue result = AddLoopCarriedValue(loop, none);
  Operand* value = nullptr;
  // Loads the slot of this round from each part, clears it for the next steps, and puts the bytes
  // together: part 1 counts 256 times as much as part 0. Parts lie behind each other, each with
  // all slots.
  for (int32_t i = 0; i < parts; ++i) {
    Operand* const place =
        CreateAddressCalculation(end, round, 1, sheet * groups + i * slots);
    Operand* const part = EmitLoad(end, buffer, place, Unsigned());
    EmitStore(end, buffer, place, CreateNumber(0), Unsigned());
    value =
        i == 0 ? part
               : EmitInLanes(
                     end, OPCODE_add,
                     {value, EmitInLanes(end, OPCODE_shl, {part, 8 * i}, wide)},
                     wide);
  }
  // Starts at the size of a group, so lanes are only added to those in the same place of other
  // groups, which hold the same component.
  value = SumOfLanes(end, value, cells.opcode, wide, 0, kGroupWidth,
                     processor_.simd_width);
  value = SumOfLanes(end, value, cells.opcode, wide, 1, kGroupHeight,
                     processor_.simd_height);
  // The mask has 16 bits, so 32-bit sums need it in both halves.
  Operand* const mask =
      cells.modifiers.width() == 16
          ? group.top
          : EmitInLanes(end, OPCODE_pack, {group.top, group.top}, wide);
  // Lanes outside of the mask give 0, and the result is still 0 inside of it, so the or puts the
  // sums of this round next to those of earlier ones.
  Operand* const own = EmitInLanes(end, OPCODE_and, {mask, value}, wide);
  EmitMove(end, EmitInLanes(end, OPCODE_or, {result.top, own}, wide),
           result.bottom);
  // The mask moves only after it was used. The order of the groups has to fit the reader:
  // WriteGatheredSums goes along rows of groups, while tiles take two groups on top of each other.
  EmitMove(end,
           cells.has_tiles ? MoveInTiles(end, group.top, round)
                           : MoveByGroup(end, group.top, round, -1, Unsigned()),
           group.bottom);
  return GetLoopExitValue(loop, none);
}

// Each output takes the first lane.
void AccumulateSubsample::WriteGatheredSums(const Cells& cells, Operand* sums,
                                            Instruction* before) const {
  const auto write_group = [&](Instruction* place, Operand* values,
                               Operand* group, int64_t count) {
    for (int64_t i = 0; i < count; ++i) {
      // In the third group of 8 with min_z 0, i = 6 is component 2 * 8 + 6 = 22. The shift by 6 %
      // 4 = 2 columns and 6 / 4 = 1 row brings it to the first lane.
      Operand* const component = CreateAddressCalculation(
          place, group, processor_.lane_group_size(), cells.min_z + i);
      Operand* const value = EmitInLanes(
          place, OPCODE_shift, {values, i % kGroupWidth, i / kGroupWidth},
          cells.modifiers);
      WriteComponent(cells, component, value, place);
    }
  };
  // Whole groups are written in a loop, which keeps the program short, and the rest one by one. Of
  // 20 components, two groups make 16, and 4 follow.
  const int64_t groups = cells.CountComponents() / processor_.lane_group_size();
  const int64_t others = cells.CountComponents() % processor_.lane_group_size();
  if (groups > 0) {
    Instruction* const loop =
        CreateLoop(before, CreateNumber(0), CreateNumber(groups),
                   CreateNumber(1), Unsigned());
    Instruction* const end = GetBlockHandleTarget(loop);
    Operand* const round = loop->Output(kLoopCounter);
    const LoopCarriedValue rest = AddLoopCarriedValue(loop, sums);
    write_group(end, rest.top, round, processor_.lane_group_size());
    // Brings the next group to the place of the first one, so the same shifts serve each round.
    EmitMove(end, MoveByGroup(end, rest.top, round, 1, cells.modifiers),
             rest.bottom);
    // After the loop, the components that are left have arrived in the first group. Starting again
    // from the original sums would write the first ones twice.
    sums = GetLoopExitValue(loop, sums);
  }
  write_group(before, sums, program_->GetConstantOperand(groups), others);
  ClearOtherComponents(cells, before);
}

// Each lane is a bin. The host gets them only when all are there.
void AccumulateSubsample::WriteTiles(const Cells& cells,
                                     const LaneTotals& totals,
                                     Instruction* before) const {
  for (size_t sheet = 0; sheet < totals.size(); ++sheet) {
    WriteComponent(cells, CreateNumber(sheet), totals[sheet].second, before);
  }
  ClearOtherComponents(cells, before);
  // After all outputs, also the zeros for unused components, since the commit hands the whole
  // image over.
  IoInstructionOperands operands;
  operands.buffer = program_->GetSymbolOperand(cells.buffer);
  operands.x = operands.y = CreateConstantOperand(OPERAND_CONSTANT_Zero);
  operands.z = CreateNull();
  operands.enable =
      CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, 1);
  for (Operand*& flag : operands.flags) flag = operands.enable;
  MakeIoInstruction(before, OPCODE_commit, {}, operands);
}

// --- Places of cells and sums

int64_t AccumulateSubsample::CountLanes() const {
  return int64_t{1} * processor_.simd_width * processor_.simd_height;
}

// Such a cell is complete in each step, because AlignStart keeps sheets from cutting through it.
bool AccumulateSubsample::IsCellInSheet(const Cells& cells) const {
  return cells.divisor_x <= processor_.simd_width &&
         cells.divisor_y <= processor_.simd_height;
}

// Programs also go over what cells have beyond the edge of the image.
void AccumulateSubsample::WidenInput(int64_t divisor_x) {
  const ProgramProperties& properties = program_->properties();
  if (!properties.HasIntegerProperty(kInputWidth)) return;
  const int64_t width = properties.GetIntegerProperty(kInputWidth);
  CHECK_GT(width, 0) << kInputWidth << " must be positive!";
  // Rounded up to whole cells: 640 columns with cells of 256 make 768. The largest width of all
  // buffers stays.
  input_width_ =
      std::max(input_width_, base::CeilOfRatio(width, divisor_x) * divisor_x);
}

// Whether the program comes to the next cell only when this one is complete.
bool AccumulateSubsample::IsCellInRow(const Cells& cells) const {
  return cells.divisor_y <= processor_.simd_height;
}

// Of neighbouring cells, lanes have one in each step.
int64_t AccumulateSubsample::CellWidth(const Cells& cells) const {
  // A block of 16 columns covers four cells of 4, but each lane lies in just one of them. One
  // index can therefore serve all four.
  return std::max<int64_t>(cells.divisor_x,
                           program_->traversal_method().block_width);
}

// Those that lanes have sums for at once. Other stages may need some pixels on
// either side of the image.
int64_t AccumulateSubsample::CountCells(const Cells& cells) const {
  if (IsCellInRow(cells)) return 1;
  // A width of 768 and cells of 256 give 3 + 2 = 5. If no width is known, which Accumulate allows
  // for large cells and histograms, the result is 3.
  return std::max<int64_t>(1,
                           base::CeilOfRatio(input_width_, CellWidth(cells))) +
         2;
}

void AccumulateSubsample::CreateLaneSums(const Cells& cells) {
  const int64_t count = CountCells(cells);
  // Tiles have room for a single cell, so the image must not be larger. In a row of cells, one of
  // those counted may lie to the left of the image: 5 cells of 256 allow 4 * 256 = 1024 columns.
  if (cells.has_tiles) {
    LimitImage(kMaxSummedWidth, cells.divisor_x);
    LimitImage(kMaxSummedHeight, cells.divisor_y);
  } else if (!IsCellInRow(cells)) {
    LimitImage(kMaxSummedWidth, (count - 1) * CellWidth(cells));
  }
  CreateSums(LaneSumsOf(cells.buffer), count * cells.lane_sums,
             cells.modifiers);
}

// Cells beyond would get the sums of others.
void AccumulateSubsample::LimitImage(const char* property, int64_t size) {
  ProgramProperties& properties = program_->properties();
  // Only ever lowers the limit, as other buffers may have set a smaller one.
  if (properties.HasIntegerProperty(property)) {
    size = std::min<int64_t>(size, properties.GetIntegerProperty(property));
  }
  properties.SetIntegerProperty(property, static_cast<int32_t>(size));
}

// Of the cells below the program, among the sums for a row of them. Null for 0.
Operand* AccumulateSubsample::RowOffset(const Cells& cells,
                                        Instruction* before) const {
  if (IsCellInRow(cells)) return nullptr;
  const Emitter emit(before, Signed());
  const int64_t width = CellWidth(cells);
  // Where the first cell begins. The program may begin within it, and to the
  // left of the image.
  constexpr int64_t kFarLeft = 1024;
  Operand* const start = LoopBoundOf(program_, LoopBound::kStart, 0);
  // Adding a multiple of the width doesn't change the remainder, but keeps it from being negative
  // if the program starts to the left of the image. A start of -16 with cells of 256 gives 1008,
  // whose remainder is 240, so the first cell begins at -16 - 240 = -256.
  Operand* const from_far_left =
      emit(OPCODE_add, {start, base::CeilOfRatio(kFarLeft, width) * width});
  Operand* const first =
      emit(OPCODE_sub, {start, emit(OPCODE_rem, {from_far_left, width})});
  Operand* const distance =
      emit(OPCODE_sub, {program_->GetScalarPositionOperand(0), first});
  // With the first cell at -256, position 300 is 556 columns from it and thus in cell 2. The limit
  // keeps the index within the memory that CreateLaneSums has set up.
  Operand* cell = Emit(before, OPCODE_div, {distance, width}, Unsigned());
  cell = Emit(before, OPCODE_min, {cell, CountCells(cells) - 1}, Unsigned());
  return Emit(before, OPCODE_mul, {cell, cells.lane_sums}, Unsigned());
}

// Whether the next step leads to another cell, or out of the image.
AccumulateSubsample::Edges AccumulateSubsample::FindEdges(
    const Cells& cells, Instruction* before) const {
  const Emitter emit(before, Signed());
  const auto is_edge = [&](int32_t axis, int64_t divisor) {
    // Looks at where the next step would be. With cells of 64 and steps of 16, position 48 leads
    // to 64, whose remainder is 0. The comparison with the end covers cells that reach beyond the
    // image, which would otherwise never be written. The remainder is only 0 at each edge if steps
    // meet edges exactly, as AlignStart provides for.
    Operand* const next =
        emit(OPCODE_add, {program_->GetScalarPositionOperand(axis),
                          LoopBoundOf(program_, LoopBound::kStep, axis)});
    Operand* const is_other_cell =
        emit(OPCODE_seq, {emit(OPCODE_rem, {next, divisor}), 0});
    Operand* const is_end =
        emit(OPCODE_sle, {LoopBoundOf(program_, LoopBound::kEnd, axis), next});
    return Emit(before, OPCODE_por, {is_other_cell, is_end}, Unsigned());
  };
  Operand* const is_last_row = is_edge(1, cells.divisor_y);
  Operand* const is_last_column = is_edge(0, cells.divisor_x);
  return {Emit(before, OPCODE_pand, {is_last_row, is_last_column}, Unsigned()),
          is_last_column};
}

// Before the program begins, all are 0.
void AccumulateSubsample::CreateSums(const std::string& name, int64_t length,
                                     const InstructionModifiers& modifiers) {
  // Several buffers share one preamble block, in which their loops follow each other. The length
  // has to cover all indices that are used later, since the code that adds always loads the old
  // sum first.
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
    // A copy of the list, so that the loop doesn't depend on inputs that an import may replace.
    const std::vector<Operand*> inputs = instruction->Inputs();
    for (Operand* input : inputs) ImportForConsumer(input, instruction);
  }
}

}  // namespace korvane::translation
