/*
 * Replaces inputs at fractional positions by sheets that are loaded whole, shifted to every
 * distance that a lane may need, and stored in register files from which each lane selects. It
 * does so axis by axis: GetRow loads and shifts along x, SelectColumns picks a column for each
 * lane and shifts the result along y, and Emulate picks the row. Inputs with the same ImageKey
 * share their sheets through images_, and those with the same scale and offset along x also the
 * selected columns. GroupByImage has to run first, to bring such inputs together.
 */
#include "korvane/compiler/translation/fractional_input_emulation.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// The divisor of scales that processors multiply with in one step.
constexpr int64_t kFixedPointOne = 4096;

// Codes for rdnxyi: how far the neighbour is, for lanes of the halo only.
constexpr int64_t kHaloLanesOnly = 1 << 9;
// With this bit the neighbour is above or below, without it to the left or right.
constexpr int64_t kAlongY = 1 << 8;
constexpr int64_t kNextFour = 4;
constexpr int64_t kPreviousFour = 12;  // -4 in four bits.

// The lanes of a group that have one column, or one row.
constexpr std::initializer_list<int64_t> kColumnMasks = {17, 34, 68, 136};
// Lanes are numbered row by row, four to a row: 15 has lanes 0 to 3, 240 lanes 4 to 7, and 17 = 1
// + 16 has lanes 0 and 4, one above the other.
constexpr std::initializer_list<int64_t> kRowMasks = {15, 240};

constexpr int GridCoordinate(int32_t axis) {
  return axis == 0 ? GRID_INPUT_X : GRID_INPUT_Y;
}

Operand* ShiftBy(Instruction* before, Operand* sheet, int32_t axis,
                 int64_t distance) {
  return Emitter(before).Into(
      OPERAND_REGISTER_Shift, OPCODE_shift,
      {sheet, axis == 0 ? distance : 0, axis == 0 ? 0 : distance});
}

// Lets each lane pick one of the sheets by its index. The masks must match what the index varies
// with: columns for an index along x, rows for one along y, so that lanes of one load agree on it.
Operand* Select(Instruction* before, const RegisterVector& sheets,
                std::initializer_list<int64_t> masks, Operand* index) {
  const auto insert = [before](Instruction* load) {
    before->program()->InsertInstruction(before, load);
    return load->Output(0);
  };
  // All lanes want the same sheet, so one load without a mask will do.
  if (index->IsScalar()) {
    return insert(sheets.MakeLoadOrZero(before, before->modifiers(), index));
  }
  // Each load passes on the value so far for lanes outside its mask. After the last mask, every
  // lane has its own.
  Operand* value = CreateConstantOperand(OPERAND_CONSTANT_Zero);
  for (const int64_t mask : masks) {
    value = insert(
        sheets.MakeLoad(before, before->modifiers(), value, mask, index));
  }
  return value;
}

// Equal for inputs that may be read at the same time: those that wait for the
// same, unless the program may have written the buffer since.
std::vector<int32_t> FindOrder(const Instruction& input,
                               const ProgramBuffer& buffer) {
  return buffer.type == IO_INPUT ? FindDependencies(input)
                                 : std::vector<int32_t>{input.id()};
}

bool IsFractionalInput(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_input &&
         GetIoBufferConfiguration(instruction).IsFractional();
}

// Whether the program has computed all that it reads when it comes to the
// neighbour.
bool CanFollow(const Instruction& neighbour, const Instruction& input) {
  // What the neighbour reads itself is there already; constants and operands without data need no
  // producer in front.
  return std::all_of(input.Inputs().begin(), input.Inputs().end(),
                     [&neighbour](const Operand* operand) {
                       return !operand->IsData() || !operand->IsRegister() ||
                              neighbour.HasInput(operand);
                     });
}

void UpdateScale(const Instruction& input, int32_t axis, BufferAxis* elements) {
  const int scale = GridCoordinate(axis) + GRID_SCALE;
  // Only scales that are computed at run time have a range to find; others leave the record as it
  // is.
  if (input.HasConstantInput(scale)) return;
  elements->run_time_scale.BindProducer(input.Input(scale)->producer());
  // The largest scale reaches farthest.
  elements->scale = elements->run_time_scale.GetMax();
}

}  // namespace

void FractionalInputEmulation::Translate() {
  GroupByImage();
  VisitInstructions([this](Instruction* i) {
    if (IsFractionalInput(i)) Emulate(i);
  });
}

void FractionalInputEmulation::GroupByImage() {
  std::map<ImageKey, Instruction*> last;
  VisitInstructions([&](Instruction* i) {
    if (!IsFractionalInput(i)) return;
    // A reference into the map, so the assignment below makes this input the one that the next
    // follows. Inputs of one image thereby keep their order.
    Instruction*& neighbour = last[KeyOf(*i, GetIoBufferRecord(i))];
    if (neighbour != nullptr) {
      // The input stays where it is, and later ones go on following the old neighbour.
      if (!CanFollow(*neighbour, *i)) return;
      program_->MoveInstructionAfter(neighbour, i);
    }
    neighbour = i;
  });
}

void FractionalInputEmulation::Emulate(Instruction* input) {
  ProgramBuffer& buffer = GetIoBufferRecord(input);
  // Both scales come first, because GetDistances reads their ranges.
  UpdateScale(*input, 0, &buffer.x);
  UpdateScale(*input, 1, &buffer.y);
  const Distances rows =
      GetDistances(buffer.y, processor_.simd_height, processor_.halo_height);
  const int32_t num_columns =
      GetDistances(buffer.x, processor_.simd_width, processor_.halo_width)
          .count;
  // Every distance takes an entry of private memory: one table has the columns, another the rows.
  CHECK_LE(std::max(num_columns, rows.count), processor_.private_memory_entries)
      << "Too far apart from others of " << buffer.name
      << ", at a fraction: " << *input;
  LoadedImage& image = images_[KeyOf(*input, buffer)];
  const ShiftedSheets& columns = SelectColumns(input, buffer, &image);
  // The columns are right by now for all rows, so what remains is the distance along y.
  Operand* const value = Select(input, columns, kRowMasks,
                                FindDistance(input, 1, buffer.y, rows.first));
  // The output is taken off the input so that the new set can produce it for the same readers.
  Operand* const output = input->RemoveOutputAt(0);
  program_->Keep(output);
  EmitMove(input, value, output, OPCODE_set);
  // What the input waited for, the first load now waits for, and what waited for the input waits
  // for that load's stall. This must happen before the input goes.
  MoveDependencyInputs(input, ProducerOfFirstInput(image.stall));
  MoveDependencyOutputs(input, image.stall);
  RemoveInstruction(input, /*recursive=*/true);
}

// --- Sheets

// A lane's pixel is at lane * scale + offset, rounded down, from the first one.
// The phase of the position can add one to that.
FractionalInputEmulation::Distances FractionalInputEmulation::GetDistances(
    const BufferAxis& axis, int32_t lanes, int32_t halo) const {
  const int64_t last_lane = lanes - 1;
  // How many whole pixels the offsets of different inputs are apart; each adds one more distance.
  const int64_t offsets =
      base::ExactRatio(axis.max_offset - axis.min_offset, axis.divisor);
  const int64_t least =
      base::FloorOfRatio(axis.run_time_scale.min() * last_lane, axis.divisor);
  const int64_t most =
      base::CeilOfRatio(axis.run_time_scale.GetMax() * last_lane, axis.divisor);
  Distances distances;
  // Scales below one fall behind the lanes. With 16 lanes and a scale of 2048 / 4096, the last
  // pixel is at 7.5, so least is 7 and first is 7 - 15 = -8.
  distances.first =
      static_cast<int32_t>(std::min<int64_t>(least - last_lane, 0));
  // In that example most is 8, which gives 0 + 0 + 8 + 1 = 9 distances. For 6144 / 4096 it is 23,
  // first is 0, and there are 23 - 15 + 1 = 9 too.
  distances.count = static_cast<int32_t>(
      std::max<int64_t>(most - last_lane, 0) + offsets - distances.first + 1);
  // Sheets include their halo. With 4 lanes of it, 24 pixels need two sheets of 20.
  distances.sheets =
      static_cast<int32_t>(base::CeilOfRatio(most + offsets + 1, lanes + halo));
  return distances;
}

// Inputs share sheets only within a block, at the same z and with the same order. If
// shares_sheets_ is off, the offset along x counts as well, so inputs at other offsets load their
// own.
FractionalInputEmulation::ImageKey FractionalInputEmulation::KeyOf(
    const Instruction& input, const ProgramBuffer& buffer) const {
  const Instruction* const block = input.block_head();
  return {&buffer, block == nullptr ? -1 : block->id(),
          shares_sheets_ ? -1 : input.Input(GRID_INPUT_X + GRID_OFFSET)->id(),
          DecomposeScaledOffsetOperand(input.Input(GRID_INPUT_Z)),
          FindOrder(input, buffer)};
}

const FractionalInputEmulation::ShiftedSheets& FractionalInputEmulation::GetRow(
    Instruction* input, const ProgramBuffer& buffer, int32_t row,
    LoadedImage* image) {
  // SelectColumns asks for rows from 0 upwards, so a new one always belongs at the end. The sheets
  // depend on the buffer's ranges and not on this input's scale, so other inputs of the image can
  // use them.
  const auto place = static_cast<size_t>(row);
  if (place < image->rows.size()) return image->rows[place];
  const int32_t width = processor_.simd_width + processor_.halo_width;
  const int32_t height = processor_.simd_height + processor_.halo_height;
  const Distances x =
      GetDistances(buffer.x, processor_.simd_width, processor_.halo_width);
  InstructionModifiers modifiers = input->modifiers();
  modifiers.Add(INSTRUCTION_MODIFIER_raw);
  std::vector<Operand*> sheets;
  for (int32_t column = 0; column < x.sheets; ++column) {
    IoInstructionOperands operands;
    operands.buffer = input->Input(GRID_INPUT_BUFFER);
    operands.x = program_->GetScalarPositionOperand(0);
    operands.y = program_->GetScalarPositionOperand(1);
    operands.z = input->Input(GRID_INPUT_Z);
    // A sheet is loaded from one place for all lanes, which therefore cannot differ in z.
    CHECK(operands.z->IsScalar()) << *input;
    // Both edges count from the group's position: with a width of 20, column 1 goes from 20 to 40.
    operands.skip_x = CreateNumber(column * width);
    operands.skip_y = CreateNumber(row * height);
    operands.width = CreateNumber((column + 1) * width);
    operands.height = CreateNumber((row + 1) * height);
    operands.output_type = OPERAND_REGISTER_Sheet;
    operands.output_count = 1;
    const StalledIo load =
        MakeIoInstruction(input, OPCODE_ldsheet, modifiers, operands);
    sheets.push_back(load.stall->Output(0));
  }
  // Emulate hangs the dependencies on this one. It is read before the sheets are moved away.
  if (row == 0) image->stall = sheets.front()->producer();
  image->rows.push_back(
      Shift(input, 0, x, std::move(sheets), OPERAND_REGISTER_Sheet));
  return image->rows.back();
}

// Four lanes of the halo are refilled from the next sheet whenever the shift
// has used them up.
FractionalInputEmulation::ShiftedSheets FractionalInputEmulation::Shift(
    Instruction* before, int32_t axis, const Distances& distances,
    std::vector<Operand*> sheets, RegisterType type) const {
  constexpr int32_t kRefill = 4;
  const int32_t limit =
      axis == 0 ? processor_.max_shift_x : processor_.max_shift_y;
  const int32_t ring = axis == 0
                           ? processor_.simd_width + processor_.halo_width
                           : processor_.simd_height + processor_.halo_height;
  const Emitter emit(before);
  // Only shift registers can be shifted. The vector is a copy, so the caller's operands stay.
  for (Operand*& sheet : sheets) {
    if (sheet->RegisterType() != OPERAND_REGISTER_Shift) {
      sheet = emit.Into(OPERAND_REGISTER_Shift, OPCODE_mmov, {sheet});
    }
  }
  ShiftedSheets result(1, type);
  // Goes back to the first distance in steps that the processor allows: -8 with a limit of 5
  // becomes -5 and then -3.
  for (int32_t left = distances.first; left < 0; left += limit) {
    sheets[0] = ShiftBy(before, sheets[0], axis, std::max(left, -limit));
  }
  for (int32_t i = 0; i < distances.count; ++i) {
    const int32_t distance = distances.first + i;
    if (i > 0) sheets[0] = ShiftBy(before, sheets[0], axis, 1);
    // The sheet that follows at this distance. With a ring of 20, sheet 1 refills at 4, 8, 12, 16
    // and 20, which uses up its 20 lanes, and sheet 2 takes over at 24.
    const auto next = static_cast<size_t>((distance - kRefill) / ring + 1);
    if (i > 0 && distance >= kRefill && distance % kRefill == 0 &&
        next < sheets.size()) {
      const int64_t code =
          kHaloLanesOnly | (axis == 0 ? 0 : kAlongY) | kNextFour;
      sheets[0] = emit.Into(
          OPERAND_REGISTER_Shift, OPCODE_rdnxyi,
          {sheets[next], CreateConstantOperand(OPERAND_CONSTANT_MemImm, code),
           sheets[0]});
      // Brings up the next four lanes for the refill to come.
      sheets[next] = ShiftBy(before, sheets[next], axis, kRefill);
    }
    // A copy for this distance, since sheets[0] is shifted further. Entry i thus has the distance
    // first + i, on which FindDistance relies.
    result.Add(emit.Into(type, OPCODE_mmov, {sheets[0]}));
  }
  return result;
}

// --- Selection

const FractionalInputEmulation::ShiftedSheets&
FractionalInputEmulation::SelectColumns(Instruction* input,
                                        const ProgramBuffer& buffer,
                                        LoadedImage* image) {
  const int x = GRID_INPUT_X;
  // Inputs that differ only along y find the finished columns here. A new entry starts empty and
  // is filled at the end.
  const auto [entry, is_new] = image->columns.emplace(
      std::make_pair(input->Input(x + GRID_SCALE)->id(),
                     input->Input(x + GRID_OFFSET)->id()),
      ShiftedSheets());
  if (!is_new) return entry->second;
  const Distances columns =
      GetDistances(buffer.x, processor_.simd_width, processor_.halo_width);
  // The shift along y below moves rows of the halo into the array, so they need the right columns
  // as well.
  Operand* const index =
      ExtendToHaloRows(input, FindDistance(input, 0, buffer.x, columns.first));
  const Distances distances =
      GetDistances(buffer.y, processor_.simd_height, processor_.halo_height);
  std::vector<Operand*> rows;
  for (int32_t row = 0; row < distances.sheets; ++row) {
    // One selection for each sheet along y, all with the same index.
    rows.push_back(
        Select(input, GetRow(input, buffer, row, image), kColumnMasks, index));
  }
  return entry->second = Shift(input, 1, distances, std::move(rows),
                               OPERAND_REGISTER_Spill);
}

// How far each lane is from its pixel, from the first distance on: a number if
// all are equally far.
Operand* FractionalInputEmulation::FindDistance(Instruction* input,
                                                int32_t axis,
                                                const BufferAxis& elements,
                                                int32_t first) const {
  const int coordinate = GridCoordinate(axis);
  const int64_t divisor = elements.divisor;
  const Emitter s16(input, InstructionModifiers::Signed16());
  const Emitter s32(input, InstructionModifiers::Signed32());
  Operand* const scale = input->Input(coordinate + GRID_SCALE);
  Operand* const offset = input->Input(coordinate + GRID_OFFSET);
  // Makes the index start at 0: with min_offset 0 and first -8, an offset of 0 at 4096 becomes
  // 32768, which is 8 pixels.
  const int64_t start_offset = elements.min_offset + first * divisor;
  Operand* const distance =
      offset->IsConstant()
          ? program_->GetConstantOperand(
                input->ReadConstantInput(coordinate + GRID_OFFSET) -
                start_offset)
          : s32(OPCODE_add, {offset, -start_offset});
  // At a scale of one all lanes move along with their pixels, so the offset alone decides and the
  // index is a scalar.
  if (scale->IsConstant() &&
      input->ReadConstantInput(coordinate + GRID_SCALE) == divisor) {
    return distance->IsConstant()
               ? program_->GetConstantOperand(
                     base::FloorOfRatio(distance->Index(), divisor))
               : s32(OPCODE_div, {distance, divisor});
  }

  const auto pixel_at = [&](Operand* position, Operand* distance) {
    // A whole number of pixels can be added after the multiplication, which fits into one
    // instruction. Other distances must be added before the division, or their fraction would be
    // lost.
    if (divisor == kFixedPointOne && distance->IsConstant() &&
        distance->Index() % divisor == 0) {
      InstructionModifiers fixed_point = InstructionModifiers::Signed16();
      fixed_point.Add(INSTRUCTION_MODIFIER_f12);
      return Emitter(input, fixed_point)(
          OPCODE_madnn, {position, scale, distance->Index() / divisor});
    }
    Operand* const element = s32(OPCODE_mad, {position, scale, distance});
    return s32(OPCODE_div, {element, divisor});
  };
  // With a scale of 2048 / 4096 and first -8, lane 3 of a group at x = 16 has its pixel at 19 / 2
  // = 9, plus 8 is 17. The group starts at pixel 8, so way is 9 and the index 9 - 3 = 6. Entry 6
  // has the distance -2, which takes lane 3 to pixel 8 + 1 = 9.
  Operand* const pixel = pixel_at(program_->GetPositionOperand(axis), distance);
  Operand* const start = pixel_at(program_->GetScalarPositionOperand(axis),
                                  program_->GetConstantOperand(0));
  Operand* const way = s16(OPCODE_sub, {pixel, start});
  Operand* const lane =
      s16.Into(OPERAND_REGISTER_Temp, OPCODE_rdstat,
               {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, axis)});
  return s16(OPCODE_sub, {way, lane});
}

// Rows of the halo have the columns of those in the array.
Operand* FractionalInputEmulation::ExtendToHaloRows(Instruction* before,
                                                    Operand* index) const {
  // A scalar holds for the halo too.
  if (index->IsScalar()) return index;
  const Emitter emit(before);
  // The index goes to a shift register, where lanes of the halo can take that of the lane four
  // rows back. It varies only along x, so that lane has the same column.
  Operand* const copy = emit.Into(OPERAND_REGISTER_Shift, OPCODE_copy, {index});
  return emit.Into(
      OPERAND_REGISTER_Shift, OPCODE_rdnxyi,
      {copy,
       CreateConstantOperand(OPERAND_CONSTANT_MemImm,
                             kHaloLanesOnly | kAlongY | kPreviousFour),
       copy});
}

}  // namespace korvane::translation
