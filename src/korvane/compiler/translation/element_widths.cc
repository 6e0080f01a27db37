/*
 * Makes accesses to the same buffer agree on the width of its elements. A first pass over all
 * programs collects the accesses of each buffer and their widths; a second one picks a rule for
 * each buffer: the declared type for tables, the host's elements for its images, or else the
 * widest access. The passes are separate because a later program can still widen a buffer that an
 * earlier one uses. All rules change instructions through SetElementWidth, which puts a mov
 * between the access and the rest of the program.
 */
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

using common::software::BufferDescription;
using common::software::DataType;

// Inputs of a store are the memory, the address and then the value.
constexpr int kStoredValue = 2;

// What the first pass learns about one buffer. The widths are maxima over its accesses; read_width
// leaves out those that write, and stays 0 if there are no others.
struct Buffer {
  int32_t width = 0;
  int32_t read_width = 0;
  bool is_written = false;
  std::vector<Instruction*> accesses;
  bool has_floats = false;
};

bool IsTableAccess(const Instruction& access) {
  return access.Opcode() == OPCODE_lut || access.Opcode() == OPCODE_ldc;
}

// Other opcodes have no element whose width could differ, and are left alone.
bool IsConcerned(const Instruction* access) {
  return IsHighLevelLineBufferAccess(access) || IsTableAccess(*access) ||
         access->Opcode() == OPCODE_load || access->Opcode() == OPCODE_store;
}

// The program goes on with the bits that it had.
void SetElementWidth(Instruction* access, int32_t width) {
  if (access->GetNumDataOutputs() > 0) {
    // The new operand is made while the access still has its old output. That one then moves to
    // the mov, so that its readers need no change, and the access gets the new operand instead.
    Operand* const element = CreateOperandLike(access->Output(0));
    Instruction* const move = Emitter(access).Make(OPCODE_mov, {element});
    MoveOutput(access, 0, move);
    access->AddOutput(element);
    access->program()->AttachInstruction(access, move);
  } else {
    // Outputs and stores keep their value at different inputs.
    const int value =
        access->Opcode() == OPCODE_store ? kStoredValue : GRID_INPUT_VALUE;
    SetInput(access, value,
             Emitter(access).Into(OPERAND_REGISTER_Temp, OPCODE_mov,
                                  {access->Input(value)}));
  }
  // Only now does width() change; callers that compare with the old width have to do so before.
  access->set_modifiers(WithWidth(access->modifiers(), width));
}

// Tables have entries of the type that the program declares. Bytes without a
// sign have a word each, of which any reader may ask for less.
void ReadDeclaredEntries(DataType type,
                         const std::vector<Instruction*>& readers) {
  // Relies on the order of the enumeration, in which the signed types must not come after INT32.
  const bool is_signed = type <= DataType::DATA_TYPE_INT32;
  const bool has_words = type == DataType::DATA_TYPE_UINT8;
  // An INT32 table has 8 * 4 = 32 bits. For UINT8 it is 16, so a reader of 32 bits is changed,
  // while one of 8 stays.
  const int32_t width =
      has_words ? 16 : 8 * common::software::GetDataTypeSizeInBytes(type);
  for (Instruction* reader : readers) {
    if (reader->width() == width || (has_words && reader->width() < width)) {
      continue;
    }
    SetElementWidth(reader, width);
    // The sign follows the declared type, not what the reader asked for, so the old modifier goes
    // first.
    reader->RemoveModifier(INSTRUCTION_MODIFIER_s);
    if (is_signed) reader->AddModifier(INSTRUCTION_MODIFIER_s);
  }
}

// The host's elements, unless stages need more bits of what others write.
void FitToHost(const BufferDescription& image, const Buffer& buffer) {
  const int64_t bits = image.bits_per_component;
  // Components of 10 bits take 16, those of 32 take 32. Up to 8 bits the widest access decides,
  // but with no more than 16: accesses of 8 and 32 bits give 16.
  int32_t width = bits > 16 ? 32 : bits > 8 ? 16 : std::min(buffer.width, 16);
  // If a program writes 32 bits to such an image and another reads 32, it keeps 32. Without a
  // write, the host's width stands.
  if (buffer.is_written) width = std::max(width, buffer.read_width);
  for (Instruction* access : buffer.accesses) {
    if (access->width() == width) continue;
    // A sign of 32 bits is none of the 16 that are left.
    const bool loses_sign =
        access->width() > width &&
        image.numeric_type != common::software::BUFFER_NUMERIC_TYPE_SINT;
    // This changes access->width(), so loses_sign has to be known by now.
    SetElementWidth(access, width);
    if (loses_sign) access->RemoveModifier(INSTRUCTION_MODIFIER_s);
  }
}

}  // namespace

void UnifyElementWidths(const std::vector<Program*>& programs,
                        const HostImages& host_images) {
  // Memories and tables by their program, images without.
  std::map<std::pair<const Program*, std::string>, Buffer> buffers;
  for (Program* program : programs) {
    for (Instruction* access : program->instructions()) {
      if (!IsConcerned(access)) continue;
      const bool is_image = IsHighLevelLineBufferAccess(access);
      // Images have no program in their key, so all stages that use a name share one entry.
      // Memories with equal names in two programs stay apart.
      Buffer& buffer =
          buffers[{is_image ? nullptr : program, access->Input(0)->ToString()}];
      buffer.accesses.push_back(access);
      buffer.width = std::max(buffer.width, access->width());
      if (access->IsStore()) {
        buffer.is_written = true;
      } else {
        buffer.read_width = std::max(buffer.read_width, access->width());
      }
      // One access with floats is enough to exempt the whole buffer below.
      buffer.has_floats |= access->IsFloatingPoint() ||
                           access->HasModifier(INSTRUCTION_MODIFIER_fp);
    }
  }
  for (const auto& [key, buffer] : buffers) {
    if (buffer.has_floats) continue;
    // There is at least one access, since entries are only made together with one.
    const Instruction& first = *buffer.accesses.front();
    const DataType type =
        first.program()->symbol_table().GetExternalType(key.second);
    // Tables without a declared type go on to the last rule, as do loads and stores whatever their
    // type.
    if (IsTableAccess(first) && common::software::HasSize(type)) {
      ReadDeclaredEntries(type, buffer.accesses);
      continue;
    }
    const auto image = host_images.find(key.second);
    // A program's own memory may have the name of a host image without being one, hence the test
    // for nullptr.
    if (key.first == nullptr && image != host_images.end() &&
        image->second.numeric_type !=
            common::software::BUFFER_NUMERIC_TYPE_FLOAT) {
      FitToHost(image->second, buffer);
      continue;
    }
    // The width is the maximum, so accesses only ever get wider here.
    for (Instruction* access : buffer.accesses) {
      if (access->width() < buffer.width) {
        SetElementWidth(access, buffer.width);
      }
    }
  }
}

}  // namespace korvane::translation
