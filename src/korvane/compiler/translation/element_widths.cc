#include "korvane/compiler/translation/element_widths.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "korvane/base/data_type.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

constexpr int kStoredValue = 2;

struct Buffer {
  int32_t width = 0;
  std::vector<Instruction*> accesses;
  bool has_floats = false;
};

// Tables and parameters have the type that the host gives them.
bool IsConcerned(const Instruction* access) {
  return IsHighLevelLineBufferAccess(access) ||
         access->Opcode() == OPCODE_load || access->Opcode() == OPCODE_store;
}

// The program goes on with the bits that it had.
void SetElementWidth(Instruction* access, int32_t width) {
  if (access->GetNumDataOutputs() > 0) {
    Operand* const element = CreateOperandLike(access->Output(0));
    Instruction* const move = Emitter(access).Make(OPCODE_mov, {element});
    MoveOutput(access, 0, move);
    access->AddOutput(element);
    access->program()->AttachInstruction(access, move);
  } else {
    const int value =
        access->Opcode() == OPCODE_store ? kStoredValue : GRID_INPUT_VALUE;
    SetInput(access, value,
             Emitter(access).Into(OPERAND_REGISTER_Temp, OPCODE_mov,
                                  {access->Input(value)}));
  }
  access->set_modifiers(WithWidth(access->modifiers(), width));
}

// Tables of bytes have entries of 16 bits, too, but none for the sign: whoever
// reads a signed byte as such gets the whole number. Whoever asks for 8 bits of
// an entry that has more gets no others.
void FitTableReaders(Program* program) {
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* access : instructions) {
    if (access->Opcode() != OPCODE_lut && access->Opcode() != OPCODE_ldc) {
      continue;
    }
    const auto type =
        program->symbol_table().GetExternalType(access->Input(0)->ToString());
    if (type == common::software::DATA_TYPE_INT8 && access->width() == 16) {
      SetElementWidth(access, 8);
      access->AddModifier(INSTRUCTION_MODIFIER_s);
    } else if ((type == common::software::DATA_TYPE_INT16 ||
                type == common::software::DATA_TYPE_UINT16) &&
               access->width() == 8) {
      SetElementWidth(access, 16);
    }
  }
}

}  // namespace

void UnifyElementWidths(const std::vector<Program*>& programs) {
  for (Program* program : programs) FitTableReaders(program);
  // Memories by their program, images without.
  std::map<std::pair<const Program*, std::string>, Buffer> buffers;
  for (Program* program : programs) {
    for (Instruction* access : program->instructions()) {
      if (!IsConcerned(access)) continue;
      const bool is_image = IsHighLevelLineBufferAccess(access);
      Buffer& buffer =
          buffers[{is_image ? nullptr : program, access->Input(0)->ToString()}];
      buffer.accesses.push_back(access);
      buffer.width = std::max(buffer.width, access->width());
      buffer.has_floats |= access->IsFloatingPoint() ||
                           access->HasModifier(INSTRUCTION_MODIFIER_fp);
    }
  }
  for (const auto& [key, buffer] : buffers) {
    if (buffer.has_floats) continue;
    for (Instruction* access : buffer.accesses) {
      if (access->width() < buffer.width) {
        SetElementWidth(access, buffer.width);
      }
    }
  }
}

}  // namespace korvane::translation
