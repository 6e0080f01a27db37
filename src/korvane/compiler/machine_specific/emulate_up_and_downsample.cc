/*
 * Turns transfers that count in positions into raw ones that count in elements, and lets the lanes
 * do what the divisors of a buffer stood for. Translate visits the program twice: first to find
 * buffers with a load that may not begin with an element, then to change stores and loads.
 * PackStored puts its code before the store and stops the compiler on factors it can't handle,
 * while SpreadLoaded puts its code after the stall and leaves such loads as they are. Both end
 * with DivideRectangle and the raw modifier.
 */
#include "korvane/compiler/machine_specific/emulate_up_and_downsample.h"

#include <algorithm>
#include <set>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/shared_elements.h"

namespace korvane::translation {
namespace {

// From positions to elements.
void DivideRectangle(Instruction* transfer, const ProgramBuffer& buffer) {
  // Rounds up, since an element that is covered in part is still transferred: 17 positions with a
  // divisor of 2 become 9 elements, and 16 with a divisor of 32 become 1.
  const auto divide = [transfer](int input, int64_t divisor) {
    SetInput(transfer, input,
             CreateNumber(base::CeilOfRatio(transfer->ReadConstantInput(input),
                                            divisor)));
  };
  divide(IO_INPUT_SKIP_X, buffer.x.divisor);
  divide(IO_INPUT_SKIP_Y, buffer.y.divisor);
  divide(IO_INPUT_WIDTH, buffer.x.divisor);
  divide(IO_INPUT_HEIGHT, buffer.y.divisor);
}

// Registers in which lanes see each other's values of a sheet.
RegisterType TypeForLanes(const Operand* sheet) {
  return sheet->HasHalo() ? OPERAND_REGISTER_Shift : OPERAND_REGISTER_Temp;
}

// Whether the load counts from where the program stands, or from nowhere.
bool IsPlaceOfProgram(const Operand* base) {
  if (base == nullptr || base->producer() == nullptr) return true;
  const Instruction& producer = *base->producer();
  // Of the bases that the program computes, only a loop counter counts; others could have any
  // remainder.
  return producer.Opcode() == OPCODE_loop &&
         producer.Output(kLoopCounter) == base;
}

// Whether the first lane has the first position of an element wherever the
// program stands, and nothing is skipped.
bool BeginsWithElement(const Instruction& load, const ProgramBuffer& buffer) {
  const Program& program = *load.program();
  const auto is_whole = [&](const BufferAxis& axis, int input, int skip,
                            int32_t modulo, int32_t remainder) {
    if (axis.divisor == 1) return true;
    const OffsetOperand place = DecomposeOffsetOperand(load.Input(input));
    return IsPlaceOfProgram(place.base) && place.offset % axis.divisor == 0 &&
           modulo % axis.divisor == 0 && remainder % axis.divisor == 0 &&
           load.ReadConstantInput(skip) == 0;
  };
  // Without a promise the program may start anywhere: 1 % 2 isn't 0, so a divisor of 2 fails. With
  // an alignment of 32 and an offset of 0, divisors of 2 and 32 pass.
  const StartAddressAlignment start = program.HasStartAddressAlignment()
                                          ? program.GetStartAddressAlignment()
                                          : StartAddressAlignment{1, 1, 0, 0};
  return is_whole(buffer.x, IO_INPUT_X, IO_INPUT_SKIP_X, start.x,
                  start.x_offset) &&
         is_whole(buffer.y, IO_INPUT_Y, IO_INPUT_SKIP_Y, start.y,
                  start.y_offset);
}

}  // namespace

void EmulateUpAndDownsample::Translate() {
  // Parts of a sheet may come from several loads: they have to agree.
  std::set<const ProgramBuffer*> torn;
  // Has to finish before the first edit, since a late load can rule out spreading for earlier ones
  // of the same buffer.
  VisitInstructions([&torn](const Instruction* i) {
    if (i->Opcode() != OPCODE_ldsheet) return;
    const ProgramBuffer& buffer = GetIoBufferConfiguration(i);
    if (!BeginsWithElement(*i, buffer)) torn.insert(&buffer);
  });
  VisitInstructions([&](Instruction* i) {
    const bool is_store = i->Opcode() == OPCODE_stsheet;
    // Raw transfers already count in elements; dividing again by 2 would take 9 elements to 5.
    if ((!is_store && i->Opcode() != OPCODE_ldsheet) ||
        i->HasModifier(INSTRUCTION_MODIFIER_raw)) {
      return;
    }
    const ProgramBuffer& buffer = GetIoBufferConfiguration(i);
    if (buffer.x.divisor == 1 && buffer.y.divisor == 1) return;
    if (is_store) {
      PackStored(i, buffer);
    } else if (emulates_upsample_ && buffer.x.scale == 1 &&
               buffer.y.scale == 1 && torn.count(&buffer) == 0) {
      SpreadLoaded(i, buffer);
    }
  });
}

EmulateUpAndDownsample::Factors EmulateUpAndDownsample::GetFactors(
    const ProgramBuffer& buffer) const {
  // With 16 lanes, a divisor of 2 gives 2 and one of 32 gives 16. If the smaller number equals the
  // custom stride, the factor is the whole axis, so a stride of 2 turns that 2 into 16.
  const auto factor = [](int64_t lanes, int64_t divisor, int64_t stride) {
    const int64_t smaller = std::min(lanes, divisor);
    return smaller == stride ? lanes : smaller;
  };
  return {factor(simd_width_, buffer.x.divisor, stride_x_),
          factor(simd_height_, buffer.y.divisor, stride_y_)};
}

void EmulateUpAndDownsample::PackStored(Instruction* stsheet,
                                        const ProgramBuffer& buffer) const {
  const auto [x, y] = GetFactors(buffer);
  CHECK(x > 0 && base::is_power_of_two(x) && y > 0 && base::is_power_of_two(y))
      << "Elements that " << buffer.x.divisor << " x " << buffer.y.divisor
      << " positions share, and not 1, 2, 4, 8 or more than " << simd_width_ - 1
      << " along each axis, in " << *stsheet;
  // Takes the divisor itself, at most the number of lanes, and not the factor, which a custom
  // stride may have raised.
  AlignToSharedElements(std::min<int64_t>(buffer.x.divisor, simd_width_),
                        std::min<int64_t>(buffer.y.divisor, simd_height_),
                        program_);
  Instruction* const stall = FirstConsumer(stsheet);
  const Emitter emit(stsheet, stsheet->modifiers());
  for (int i = IO_INPUT_EXTRA; i < stsheet->GetNumDataInputs(); ++i) {
    Operand* const value = stsheet->Input(i);
    if (IsNull(value)) continue;
    Operand* const lanes =
        emit.Into(OPERAND_REGISTER_Temp, OPCODE_mmov, {value});
    Operand* const packed =
        emit.Into(OPERAND_REGISTER_Temp, OPCODE_compact, {lanes, x, y});
    Operand* const sheet =
        emit.Into(value->RegisterType(), OPCODE_mmov, {packed});
    SetInput(stsheet, i, sheet);
    // The stall lists the stored registers as well, so it has to name the packed copy in place of
    // the old value.
    ReplaceInput(stall, value, sheet);
  }
  DivideRectangle(stsheet, buffer);
  stsheet->AddModifier(INSTRUCTION_MODIFIER_raw);
}

void EmulateUpAndDownsample::SpreadLoaded(Instruction* ldsheet,
                                          const ProgramBuffer& buffer) const {
  const auto [x, y] = GetFactors(buffer);
  // Returns before the first edit, so a load with a divisor of 3 keeps its rectangle and shifts.
  if (x <= 0 || !base::is_power_of_two(x) || y <= 0 ||
      !base::is_power_of_two(y)) {
    return;
  }
  Instruction* const stall = GetStallOfIoInstruction(ldsheet);
  if (stall->Input(1)->IsScalar()) return;
  // The sheet can be read only once its stall is over.
  const Emitter emit(program_->NextInstruction(stall), ldsheet->modifiers());
  for (int i = 0; i < stall->GetNumDataOutputs(); ++i) {
    Operand* const sheet = stall->Output(i);
    const RegisterType type = TypeForLanes(sheet);
    // The load and its stall name the same register, others a new one.
    Operand* const loaded = CreateOperand(sheet->RegisterType());
    const int64_t number = loaded->Index();
    loaded->SetIndex(sheet->Index());
    sheet->SetIndex(number);
    // Readers of the sheet need no edit: it leaves the stall here, and the last mmov below writes
    // it.
    stall->ReplaceOutputAt(i, loaded);
    Operand* const lanes = emit.Into(type, OPCODE_mmov, {loaded});
    Operand* const spread = emit.Into(type, OPCODE_expand, {lanes, x, y});
    // The shifts count positions, so they come after expand: with a divisor of 32, one row is no
    // whole element.
    Operand* const shifted =
        emit.Into(type, OPCODE_shift,
                  {spread, ldsheet->Input(IO_INPUT_SHIFT_X),
                   ldsheet->Input(IO_INPUT_SHIFT_Y)});
    emit.EmitInto(sheet, OPCODE_mmov, {shifted});
  }
  DivideRectangle(ldsheet, buffer);
  // Cleared only after the loop has read them; left in place, they would apply a second time.
  for (const int shift : {IO_INPUT_SHIFT_X, IO_INPUT_SHIFT_Y}) {
    SetInput(ldsheet, shift, CreateNumber(0));
  }
  ldsheet->AddModifier(INSTRUCTION_MODIFIER_raw);
}

}  // namespace korvane::translation
