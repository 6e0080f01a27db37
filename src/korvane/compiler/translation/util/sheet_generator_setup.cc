/*
 * Turns one transfer instruction and the configuration of its buffer into the register values of
 * the sheet generator. GetSheetGeneratorRegisters creates the registers with the processor's
 * features, and helpers then fill in scale, rectangle, line buffer and pointer updates through a
 * pointer to them. Whatever a transfer does not set keeps the value from construction. Transfers
 * that cannot be expressed end the process.
 */
#include "korvane/compiler/translation/util/sheet_generator_setup.h"

#include <algorithm>
#include <cstdint>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// The lane array with its halo, which loads fill, and without it.
constexpr int32_t kLoadedSize = 20;
constexpr int32_t kStoredSize = 16;

constexpr int32_t kLoadToLanes = 1;
constexpr int32_t kLoadToScalar = 3;

// Output 1 is the data, so the number of outputs has to be checked before it is read.
bool LoadsScalar(const Instruction& transfer) {
  return transfer.IsLoad() && transfer.Outputs().size() >= 2 &&
         transfer.Output(1)->IsData() && transfer.Output(1)->IsScalar();
}

// --- Scale

struct AxisScale {
  int32_t whole;
  int32_t upsample;
};

// The registers hold one number and a direction per axis: 2/1 becomes {2, 0} and 1/2 becomes {2,
// 1}. A ratio such as 3/2 has no form here, hence the check that one side is 1.
AxisScale GetScale(const BufferAxis& axis, bool is_raw) {
  if (axis.divisor == 1) return {static_cast<int32_t>(axis.scale), 0};
  CHECK_EQ(1, axis.scale);
  if (is_raw) return {1, 0};
  return {static_cast<int32_t>(axis.divisor), 1};
}

// A raw sheet has each element that several positions share only once.
void SetScale(const ProgramBuffer& buffer, bool is_raw,
              SheetGeneratorRegisters* registers) {
  const AxisScale y = GetScale(buffer.y, is_raw);
  const AxisScale x = GetScale(buffer.x, is_raw);
  registers->x_scale_whole = x.whole;
  registers->x_upsample = x.upsample;
  registers->y_scale_whole = y.whole;
  registers->y_upsample = y.upsample;
}

// --- The rectangle

// To whole elements, as far as there are lanes.
int32_t RoundUp(int32_t size, const BufferAxis& axis) {
  // With a divisor of 2, 5 becomes 6. With a divisor of 3, 19 would become 21 and is cut to 20.
  const auto whole = static_cast<int32_t>(base::RoundUpToCongruent(
      size, static_cast<int32_t>(axis.divisor), /*remainder=*/0));
  return std::min(whole, kLoadedSize);
}

// Lanes wrap around, and rounding to minus infinity keeps the result within 0 to 19 for negative
// differences too: skip -3 gives 17, and skip 0 with shift 2 gives 18.
int32_t FirstLane(int32_t skip, int64_t shift) {
  return static_cast<int32_t>(
      base::remainder_round_minus_inf(skip - shift, kLoadedSize));
}

void SetSheet(const Instruction& transfer, bool rounds_up,
              const ProgramBuffer& buffer, SheetGeneratorRegisters* registers) {
  const IoRectangle sheet = GetIoRectangle(&transfer, 0, 0);
  registers->array_x = FirstLane(
      sheet.skip_x, transfer.ReadConstantInputOr(IO_INPUT_SHIFT_X, 0));
  registers->array_y = FirstLane(
      sheet.skip_y, transfer.ReadConstantInputOr(IO_INPUT_SHIFT_Y, 0));
  // The width is an end rather than a length, and a negative skip adds to the size: width 9 with
  // skip -3 gives 12 columns.
  int32_t x_size = sheet.width - sheet.skip_x;
  int32_t y_size = sheet.height - sheet.skip_y;
  // A plain store writes no halo, so a size of 20 becomes 16. As this precedes the checks below,
  // they can fail just for loads and raw stores.
  if (transfer.IsStore() && !transfer.HasModifier(INSTRUCTION_MODIFIER_raw)) {
    x_size = std::min(x_size, kStoredSize);
    y_size = std::min(y_size, kStoredSize);
  }
  CHECK_LE(x_size, kLoadedSize) << transfer;
  CHECK_LE(y_size, kLoadedSize) << transfer;
  // Comes after the checks, so that they judge the size that was asked for. RoundUp keeps to the
  // limit by itself.
  if (rounds_up) {
    x_size = RoundUp(x_size, buffer.x);
    y_size = RoundUp(y_size, buffer.y);
  }
  registers->x_size = x_size;
  registers->y_size = y_size;
}

// --- The line buffer

void SetLineBuffer(const LineBufferMapping& mapping,
                   SheetGeneratorRegisters* registers) {
  if (mapping.IsAllocated()) {
    registers->Configure(mapping.address);
    return;
  }
  // Somebody patches these words once the buffer has its place.
  const SheetGeneratorFeatures& features = registers->features;
  // The x limits are used with either feature, the y limits with padding alone. Without them the
  // limits stay as constructed.
  if (features.lbp_spanning || features.padding) {
    registers->x_abstract_min = registers->x_abstract_max = 0;
  }
  if (features.padding) {
    registers->y_abstract_min = registers->y_abstract_max = 0;
  }
}

// Axis 0 is x, 1 is y and 2 is the frame. A constant flag sets preserves even if it is false; then
// just the update is 0. A flag that is not constant leaves both at 0.
void SetPointerUpdate(const Instruction& transfer, int axis, int32_t* preserves,
                      int32_t* update) {
  *preserves = transfer.HasConstantInput(IO_INPUT_FLAGS + axis) ? 1 : 0;
  *update = static_cast<int32_t>(
      transfer.ReadConstantInputOr(IO_INPUT_FLAGS + axis, 0));
}

}  // namespace

SheetGeneratorRegisters GetSheetGeneratorRegisters(
    const StencilProcessorDescription& processor, const Instruction& transfer) {
  CHECK(IsSheetIo(&transfer)) << "Unimplemented code " << transfer;
  const ProgramBuffer& buffer = GetIoBufferConfiguration(&transfer);
  // With a dynamic id the buffer is chosen while the program runs, so the address of one
  // particular buffer must not end up in the registers.
  CHECK(!HasDynamicBufferId(&transfer) || !buffer.line_buffer.IsAllocated())
      << transfer;
  const auto has = [&transfer](InstructionModifier modifier) {
    return transfer.HasModifier(modifier) ? 1 : 0;
  };
  SheetGeneratorFeatures features;
  features.lbp_spanning = processor.lbp_spanning_supported;
  features.padding = processor.padding_supported;
  // The features must be complete by now, because SetLineBuffer reads them back from the
  // registers.
  SheetGeneratorRegisters registers(features);

  const bool is_scalar = LoadsScalar(transfer);
  const bool is_raw = has(INSTRUCTION_MODIFIER_raw) != 0;
  if (!transfer.IsLoad()) {
    registers.dst = 1;
  } else {
    registers.mode = is_scalar ? kLoadToScalar : kLoadToLanes;
  }
  // Scalar loads and raw transfers of fractional buffers keep this scale of 1 on both axes.
  registers.x_scale_whole = registers.y_scale_whole = 1;
  if (!is_scalar && !(is_raw && buffer.IsFractional())) {
    SetScale(buffer, is_raw, &registers);
  }

  switch (transfer.Opcode()) {
    case OPCODE_ldvec:
    case OPCODE_stvec:
      // A vector is laid out as four rows, so a width of 8 becomes 2 x 4. ExactRatio ends the
      // process for a width that is no multiple of 4.
      registers.x_size = static_cast<int32_t>(
          base::ExactRatio(transfer.ReadConstantInput(IO_INPUT_WIDTH), 4));
      registers.y_size = 4;
      break;
    case OPCODE_ldsheet:
    case OPCODE_stsheet:
      // Only loads of scaled elements into lanes are rounded up, and only for processors that
      // cannot load a part of an element.
      SetSheet(transfer,
               /*rounds_up=*/transfer.IsLoad() && !is_scalar && !is_raw &&
                   !FeaturesOf(processor.isa_version).loads_parts_of_elements,
               buffer, &registers);
      break;
    default:  // These only move pointers.
      break;
  }

  SetLineBuffer(buffer.line_buffer, &registers);
  SetPointerUpdate(transfer, 0, &registers.preserve_ptr_x,
                   &registers.update_ptr_x);
  SetPointerUpdate(transfer, 1, &registers.preserve_ptr_y,
                   &registers.update_ptr_y);
  SetPointerUpdate(transfer, 2, &registers.preserve_ptr_frame,
                   &registers.update_ptr_frame);
  registers.physical_addressing = has(INSTRUCTION_MODIFIER_phys);
  registers.check = has(INSTRUCTION_MODIFIER_chk);
  registers.early_rspns = has(INSTRUCTION_MODIFIER_nb);
  registers.x_flip = has(INSTRUCTION_MODIFIER_flip_x);
  registers.y_flip = has(INSTRUCTION_MODIFIER_flip_y);
  registers.target = 1;
  return registers;
}

}  // namespace korvane::translation
