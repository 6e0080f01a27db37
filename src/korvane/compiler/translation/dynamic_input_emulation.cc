#include "korvane/compiler/translation/dynamic_input_emulation.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/offset_signs.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

constexpr int kOffsetX = GRID_INPUT_X + GRID_OFFSET;
constexpr int kOffsetY = GRID_INPUT_Y + GRID_OFFSET;
constexpr int kScaleX = GRID_INPUT_X + GRID_SCALE;
constexpr int kScaleY = GRID_INPUT_Y + GRID_SCALE;

// Where the host says the scale, lanes look for their pixels anyway, but all of
// them with one offset.
bool NeedsEmulation(const Instruction& instruction) {
  if (instruction.Opcode() != OPCODE_input) return false;
  if (!instruction.HasConstantInput(kScaleX) ||
      !instruction.HasConstantInput(kScaleY)) {
    return !instruction.Input(kOffsetX)->IsScalar() ||
           !instruction.Input(kOffsetY)->IsScalar();
  }
  return !instruction.HasConstantInput(kOffsetX) ||
         !instruction.HasConstantInput(kOffsetY) ||
         HasDynamicBufferId(&instruction);
}

// Out of blocks that change nothing about the pixel. Loops over the image do.
void Hoist(Instruction* input) {
  BufferUse read;
  read.Add(input);
  while (IsHoistable(input, /*with_producers=*/false)) {
    const Instruction* const block = input->block_head();
    const bool walks_over_image = block->Opcode() == OPCODE_loop &&
                                  block->Output(kLoopCounter)->IsPosition();
    if (walks_over_image ||
        BufferUse(block, GetBlockHandleTarget(block)).ConflictsWith(read)) {
      return;
    }
    HoistOutOfBlock(input);
  }
}

}  // namespace

util::Status DynamicInputEmulation::TryTranslate() {
  InferBounds(program_);
  InferAlignments(program_);
  std::vector<Instruction*> inputs;
  for (Instruction* instruction : program_->instructions()) {
    if (NeedsEmulation(*instruction)) inputs.push_back(instruction);
  }
  for (Instruction* input : inputs) RETURN_IF_ERROR(Emulate(input));
  return util::OkStatus();
}

util::Status DynamicInputEmulation::Emulate(Instruction* input) {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(input);
  const Offsets x = FindOffsets(input->Input(kOffsetX), buffer.x);
  const Offsets y = FindOffsets(input->Input(kOffsetY), buffer.y);
  const double pixels = x.count * y.count;
  const bool can_select =
      !HasDynamicBufferId(input) && CanSelect(x.count, y.count);
  const auto is_near = [](const Offsets& offsets, const BufferAxis& axis) {
    return (offsets.count - 1) * static_cast<double>(offsets.step) <
           kMaxRegion * static_cast<double>(axis.divisor);
  };
  const bool can_compute_place =
      input->Input(kOffsetX)->IsScalar() &&
      input->Input(kOffsetY)->IsScalar() &&
      (!buffer.IsFractional() ||
       (is_near(x, buffer.x) && is_near(y, buffer.y)));
  // The halo comes from a second sheet.
  const double sheets = input->Output(0)->HasHalo() ? 2 * pixels : pixels;
  // Inputs at fractions share one image, and would load it again in a loop.
  const bool has_room =
      buffer.IsFractional() || num_sheets_ + sheets <= kMaxSheets;
  if (can_select && (has_room || !can_compute_place)) {
    num_sheets_ += sheets;
    SelectPixel(input, x, y);
    return util::OkStatus();
  }
  if (!can_compute_place) {
    const BufferAxis& chosen = x.count > y.count ? buffer.x : buffer.y;
    const auto region = [](const Offsets& offsets) {
      const auto first = static_cast<double>(offsets.first);
      return Bounds(first, first + (offsets.count - 1) *
                                       static_cast<double>(offsets.step));
    };
    return util::MakeInvalidArgumentStatus()
           << program_->name() << ": Non-scalar dynamic offset region "
           << region(x) << "x" << region(y) << " exceeds maximum size of "
           << kMaxRegion * x.step * y.step << " in " << *input
           << ". Lanes choose among few pixels; something like "
           << (chosen.divisor < 4096
                   ? "max.s t0 <- t0, -8 and min.s t0 <- t0, 7"
                   : "and t0 <- t0, 3840, which leaves 16 of 4096 fractions,")
           << " limits them. Among more, a loop reads all, and sel keeps one";
  }
  // The lanes of fractions look for their pixels anyway.
  if (!buffer.IsFractional()) LoadSheets(input);
  return util::OkStatus();
}

DynamicInputEmulation::Offsets DynamicInputEmulation::FindOffsets(
    const Operand* offset, const BufferAxis& axis) const {
  if (offset->IsConstant()) {
    return {offset->Read(program_->ConstantContext()), 1, 1};
  }
  Bounds bounds = program_->inferred_values().GetBounds(offset);
  if (!offset->IsScalar()) {
    // More was known of pixels when the buffer was found, such as of those with
    // 32 bits. What lanes share comes from none, and LoopedInputEmulation lets
    // it lead behind all that the program reads.
    bounds = bounds.Intersect(Bounds(axis.min_offset, axis.max_offset));
  }
  if (!std::isfinite(bounds.Range())) return {0, 1, bounds.Range()};
  const Alignment alignment = program_->inferred_values().GetAlignment(offset);
  const int64_t step = std::max<int64_t>(1, alignment.factor);
  const int64_t first = base::RoundUpToCongruent(
      static_cast<int64_t>(std::ceil(bounds.min)), static_cast<int32_t>(step),
      static_cast<int32_t>(
          base::remainder_round_minus_inf(alignment.offset, step)));
  const double count = std::floor((bounds.max - static_cast<double>(first)) /
                                  static_cast<double>(step)) +
                       1;
  return {first, step, count};
}

// --- Few offsets

void DynamicInputEmulation::SelectPixel(Instruction* input, const Offsets& x,
                                        const Offsets& y) {
  std::vector<Place> places;
  for (int64_t row = 0; row < static_cast<int64_t>(y.count); ++row) {
    for (int64_t column = 0; column < static_cast<int64_t>(x.count); ++column) {
      places.push_back({program_->GetConstantOperand(x.first + column * x.step),
                        program_->GetConstantOperand(y.first + row * y.step),
                        input->Input(GRID_INPUT_Z)});
    }
  }
  const std::vector<Instruction*> candidates = ReadAll(input, places);
  for (Instruction* candidate : candidates) Hoist(candidate);
  Operand* const row = IndexOf(input, kOffsetY, y);
  Operand* const column = IndexOf(input, kOffsetX, x);
  Operand* const index = Emitter(input, InstructionModifiers::Signed16())(
      OPCODE_mad, {row, static_cast<int64_t>(x.count), column});
  ReplaceByOne(input, index, candidates);
}

std::vector<Instruction*> DynamicInputEmulation::ReadAll(
    Instruction* input, const std::vector<Place>& places) {
  Instruction* before = nullptr;
  if (input->GetNumDataInputs() < static_cast<int>(input->Inputs().size())) {
    before = InsertMemdep(input);
    MoveDependencyInputs(input, before);
  }
  const RegisterType type = input->Output(0)->HasHalo()
                                ? OPERAND_REGISTER_Sheet
                                : OPERAND_REGISTER_Spill;
  std::vector<Operand*> inputs = input->Inputs();
  std::vector<Instruction*> candidates;
  for (const Place& place : places) {
    inputs[kOffsetX] = place.x;
    inputs[kOffsetY] = place.y;
    inputs[GRID_INPUT_Z] = place.z;
    Instruction* const candidate =
        Emitter(input).EmitInto(CreateOperand(type), OPCODE_input, inputs);
    if (before != nullptr) AddGenericDependency(before, candidate);
    candidates.push_back(candidate);
  }
  return candidates;
}

Operand* DynamicInputEmulation::IndexOf(Instruction* input, int place,
                                        const Offsets& offsets) {
  Operand* offset = input->Input(place);
  if (offset->IsConstant()) return program_->GetConstantOperand(0);
  // At a fraction, the last one may be further away than 16 bits can tell.
  const bool is_far =
      (offsets.count - 1) * static_cast<double>(offsets.step) > INT16_MAX;
  const Emitter emit(input, is_far ? InstructionModifiers::Signed32()
                                   : InstructionModifiers::Signed16());
  if (offsets.first != 0) offset = emit(OPCODE_sub, {offset, offsets.first});
  return offsets.step == 1 ? offset : emit(OPCODE_div, {offset, offsets.step});
}

void DynamicInputEmulation::ReplaceByOne(
    Instruction* input, Operand* index,
    const std::vector<Instruction*>& candidates) {
  std::vector<Operand*> pixels;
  for (const Instruction* candidate : candidates) {
    pixels.push_back(candidate->Output(0));
  }
  Select(input, index, pixels);
  if (program_->has_block_gates()) {
    for (Operand* pixel : pixels) ImportForAllConsumers(pixel);
  }
  RemoveInstruction(input, /*recursive=*/true);
}

void DynamicInputEmulation::Select(Instruction* input, Operand* index,
                                   const std::vector<Operand*>& pixels) {
  std::vector<Operand*> vector = {
      CreateConstantOperand(OPERAND_CONSTANT_InternalConstant, 1)};
  vector.insert(vector.end(), pixels.begin(), pixels.end());
  const int32_t lanes = processor_.lane_group_size();
  Instruction* select;
  if (index->IsScalar()) {
    vector.insert(
        vector.begin(),
        {CreateNumber(0), CreateNumber((int64_t{1} << lanes) - 1), index});
    select = Emitter(input).Make(OPCODE_vldpm, vector);
  } else {
    select = MakeLaneMaskedChain(lanes, input, OPCODE_vldpm, index, vector);
  }
  MoveOutput(input, 0, select);
  MoveDependencyOutputs(input, select);
  program_->InsertInstruction(input, select);
}

// --- Many offsets

// Lanes that choose a component choose from one sheet of each.
void DynamicInputEmulation::LoadSheets(Instruction* input) {
  if (input->Input(GRID_INPUT_Z)->IsScalar()) return LoadSheet(input);
  const ProgramBuffer& buffer = GetIoBufferConfiguration(input);
  BufferAxis components;
  components.min_offset = buffer.min_z;
  components.max_offset = buffer.max_z;
  const Offsets z = FindOffsets(input->Input(GRID_INPUT_Z), components);
  std::vector<Place> places;
  for (int64_t i = 0; i < static_cast<int64_t>(z.count); ++i) {
    places.push_back({input->Input(kOffsetX), input->Input(kOffsetY),
                      program_->GetConstantOperand(z.first + i * z.step)});
  }
  const std::vector<Instruction*> candidates = ReadAll(input, places);
  ReplaceByOne(input, IndexOf(input, GRID_INPUT_Z, z), candidates);
  for (Instruction* candidate : candidates) LoadSheet(candidate);
}

// Where positions have several elements, there is a sheet for each of them.
void DynamicInputEmulation::LoadSheet(Instruction* input) {
  constexpr int64_t kMaxExtent = 1 << 14;
  CHECK(input->HasConstantInput(GRID_INPUT_X + GRID_DIVISOR)) << *input;
  CHECK(input->HasConstantInput(GRID_INPUT_Y + GRID_DIVISOR)) << *input;
  const ProgramBuffer& buffer = GetIoBufferConfiguration(input);
  const bool has_halo = input->Output(0)->HasHalo();

  const Emitter s16(input, InstructionModifiers::Signed16());
  const auto constant = [this](int64_t value) {
    return program_->GetConstantOperand(value);
  };
  // How far the pixel is behind the first one that the program reads.
  const auto find_distance = [&](int offset, const BufferAxis& range) {
    CHECK_LE(range.max_offset - range.min_offset + 1, kMaxExtent)
        << "Offset in access to " << buffer.name
        << " is unconstrained or too large in " << *input << ". Something like "
        << kOffsetLimits << " in front of it gives it limits";
    return s16(OPCODE_add, {input->Input(offset), -range.min_offset});
  };
  const auto find_position = [&](int32_t axis, Operand* distance,
                                 int64_t scale) {
    if (scale != 1) distance = s16(OPCODE_div, {distance, scale});
    return s16(OPCODE_add,
               {program_->GetScalarPositionOperand(axis), distance});
  };
  const auto find_element = [&](Operand* distance, int64_t scale) {
    return scale == 1 ? constant(0) : s16(OPCODE_rem, {distance, scale});
  };
  const auto size = [&](int32_t lanes, int32_t halo) {
    return constant(lanes + (has_halo ? halo : 0));
  };
  IoInstructionOperands operands;
  operands.buffer = input->Input(GRID_INPUT_BUFFER);
  Operand* const x = find_distance(kOffsetX, buffer.x);
  operands.x = find_position(0, x, buffer.x.scale);
  Operand* const y = find_distance(kOffsetY, buffer.y);
  operands.y = find_position(1, y, buffer.y.scale);
  operands.z = input->Input(GRID_INPUT_Z);
  operands.width = size(processor_.simd_width, processor_.halo_width);
  operands.height = size(processor_.simd_height, processor_.halo_height);
  operands.output_type =
      has_halo ? OPERAND_REGISTER_Sheet : OPERAND_REGISTER_Spill;
  operands.output_count = static_cast<int32_t>(buffer.x.scale * buffer.y.scale);
  CHECK(operands.buffer->IsScalar() && operands.z->IsScalar()) << *input;

  const StalledIo load =
      MakeIoInstruction(input, OPCODE_ldsheet, input->modifiers(), operands);
  MoveDependencyInputs(input, load.io);
  MoveDependencyOutputs(input, load.stall);
  if (operands.output_count == 1) {
    Operand* const output = input->RemoveOutputAt(0);
    program_->Keep(output);
    EmitMove(input, load.stall->Output(0), output, OPCODE_set);
  } else {
    Operand* const row = find_element(y, buffer.y.scale);
    Operand* const column = find_element(x, buffer.x.scale);
    Select(input, s16(OPCODE_mad, {row, buffer.x.scale, column}),
           load.stall->Outputs());
  }
  RemoveInstruction(input, /*recursive=*/true);
}

}  // namespace korvane::translation
