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

// Entries have 16 bits, of which tables of signed bytes use half. Whoever reads
// that half with its sign gets the whole number.
void ReadSignedBytes(Program* program) {
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* access : instructions) {
    if ((access->Opcode() == OPCODE_lut || access->Opcode() == OPCODE_ldc) &&
        access->width() == 16 &&
        program->symbol_table().GetExternalType(access->Input(0)->ToString()) ==
            common::software::DATA_TYPE_INT8) {
      SetElementWidth(access, 8);
      access->AddModifier(INSTRUCTION_MODIFIER_s);
    }
  }
}

}  // namespace

void UnifyElementWidths(const std::vector<Program*>& programs) {
  for (Program* program : programs) ReadSignedBytes(program);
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
