#include "korvane/compiler/translation/local_buffer_promotion.h"

#include <algorithm>
#include <cstdint>
#include <list>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

using Accesses = std::vector<Instruction*>;
using Offset = std::pair<int64_t, int64_t>;

bool IsWrite(const Instruction* access) {
  return access->Opcode() == OPCODE_output;
}

bool AddsToBuffer(const Instruction* access) {
  return (access->Meta() & META_ACCUMULATE) != 0;
}

bool HasHalo(const BufferAxis& axis) {
  return axis.max_offset - axis.min_offset >= axis.scale;
}

Offset OffsetOf(const Instruction* access) {
  return {access->ReadConstantInput(GRID_INPUT_X + GRID_OFFSET),
          access->ReadConstantInput(GRID_INPUT_Y + GRID_OFFSET)};
}

// Whether everything that is read was written at the same place.
bool IsReadWhereItIsWritten(const Accesses& accesses) {
  std::set<Offset> written, read;
  bool has_divisor = false;
  for (const Instruction* access : accesses) {
    for (const int coordinate : {GRID_INPUT_X, GRID_INPUT_Y}) {
      if (!access->HasConstantInput(coordinate + GRID_OFFSET)) return false;
      has_divisor |= !access->IsConstantInt(coordinate + GRID_DIVISOR, 1);
    }
    (IsWrite(access) ? written : read).insert(OffsetOf(access));
  }
  if (written.empty() || (has_divisor && written.size() > 1)) return false;
  return std::includes(written.begin(), written.end(), read.begin(),
                       read.end());
}

// The offset and the component.
std::pair<Offset, int64_t> PlaceOf(const Instruction* access) {
  return {OffsetOf(access), access->ReadConstantInput(GRID_INPUT_Z)};
}

// Whether a loop around the read, but not around the write that it finds first,
// writes there for the next round.
bool IsWrittenForNextRound(const Instruction* first_write,
                           const Instruction* read,
                           const Instruction* later_write) {
  for (const Instruction* block = read->block_head();
       !IsSurroundingOrSameBlock(block, first_write->block_head());
       block = block->block_head()) {
    if (block->Opcode() == OPCODE_loop &&
        IsSurroundingOrSameBlock(block, later_write->block_head())) {
      return true;
    }
  }
  return false;
}

// Whether it depends on the blocks that run which write a read finds.
bool IsWrittenInSomeBlocksOnly(const Accesses& accesses) {
  std::map<std::pair<Offset, int64_t>, const Instruction*> last_writes;
  for (auto access = accesses.begin(); access != accesses.end(); ++access) {
    const auto place = PlaceOf(*access);
    if (IsWrite(*access)) {
      last_writes[place] = *access;
      continue;
    }
    const auto write = last_writes.find(place);
    if (write == last_writes.end()) continue;
    if (!IsSurroundingOrSameBlock(write->second->block_head(),
                                  (*access)->block_head()) ||
        std::any_of(access, accesses.end(), [&](const Instruction* later) {
          return IsWrite(later) && PlaceOf(later) == place &&
                 IsWrittenForNextRound(write->second, *access, later);
        })) {
      return true;
    }
  }
  return false;
}

void ReplaceByValues(const Accesses& accesses) {
  std::map<std::pair<Offset, int64_t>, Operand*> values;
  for (Instruction* access : accesses) {
    const auto place = PlaceOf(access);
    if (IsWrite(access)) {
      values[place] = access->Input(GRID_INPUT_VALUE);
      continue;
    }
    const auto value = values.find(place);
    CHECK(value != values.end()) << "Read before it is written: " << *access;
    Operand* const loaded = access->Output(0);
    Operand* const copy =
        EmitMove(access, value->second, CreateOperandLike(loaded), OPCODE_copy);
    // As much of the value as an element holds.
    copy->producer()->set_modifiers(access->modifiers());
    ImportForConsumer(value->second, copy->producer());
    ReplaceAllUses(loaded, copy);
  }
}

void ReplaceByLocalArrays(const std::string& buffer_name,
                          const Accesses& accesses, Program* program) {
  VLOG(2) << "Promote global to local buffer access: " << program->name();
  std::map<Offset, std::string> arrays;
  for (Instruction* access : accesses) {
    const Offset offset = OffsetOf(access);
    auto array = arrays.find(offset);
    if (array == arrays.end()) {
      CHECK(IsWrite(access)) << "Read before it is written: " << *access;
      const std::string name =
          buffer_name + ".localized." + std::to_string(arrays.size());
      array = arrays.emplace(offset, name).first;
    }
    Instruction* const replacement = Emitter(access).EmitInto(
        nullptr, IsWrite(access) ? OPCODE_store : OPCODE_load,
        {program->GetSymbolOperand(array->second), access->Input(GRID_INPUT_Z),
         IsWrite(access) ? access->Input(GRID_INPUT_VALUE) : nullptr});
    if (!IsWrite(access)) MoveOutput(access, 0, replacement);
  }
}

// Nobody has to wait for the buffer any more.
void RemoveFromBarriers(const std::string& buffer_name, Program* program) {
  const std::list<Instruction*> instructions = program->instructions();
  for (Instruction* instruction : instructions) {
    if (instruction->Opcode() != OPCODE_membar) continue;
    const std::vector<Operand*> inputs = instruction->Inputs();
    for (Operand* input : inputs) {
      if (input->IsSymbol() && input->ToString() == buffer_name) {
        RemoveInput(instruction, input);
      }
    }
    if (instruction->Inputs().empty() && instruction->Outputs().empty()) {
      RemoveInstruction(instruction);
    }
  }
}

}  // namespace

GlobalToLocalPromotion::GlobalToLocalPromotion(Program* program,
                                               std::string buffer_name,
                                               const Options& options)
    : BaseTranslation(program),
      buffer_name_(std::move(buffer_name)),
      options_(options) {}

void GlobalToLocalPromotion::Translate() {
  const ProgramBuffer* const buffer = program_->FindBuffer(buffer_name_);
  CHECK(buffer != nullptr) << buffer_name_;
  const Accesses accesses = FindHighLevelAccesses(*program_, buffer_name_);
  const bool is_dynamic = buffer->is_indexed_dynamically;
  const char* reason = nullptr;
  if (HasHalo(buffer->x) || HasHalo(buffer->y)) {
    reason = "halo";
  } else if (is_dynamic &&
             (!options_.allow_dynamic_indexing || options_.keep_stores)) {
    reason = "dynamic indexing";
  } else if (std::any_of(accesses.begin(), accesses.end(), AddsToBuffer)) {
    reason = "accumulation";
  } else if (!IsReadWhereItIsWritten(accesses)) {
    reason = "x/y coordinate mismatch";
  } else if (!is_dynamic && IsWrittenInSomeBlocksOnly(accesses)) {
    reason = "conditional writes";
  }
  if (reason != nullptr) {
    VLOG(2) << "Cannot promote buffer due to " << reason << ": "
            << buffer_name_;
    return;
  }

  if (is_dynamic) {
    ReplaceByLocalArrays(buffer_name_, accesses, program_);
  } else {
    ReplaceByValues(accesses);
  }
  for (Instruction* access : accesses) {
    if (!IsWrite(access) || !options_.keep_stores) RemoveInstruction(access);
  }
  if (!options_.keep_stores) RemoveFromBarriers(buffer_name_, program_);
  program_->RemoveSymbol(buffer_name_);
  PreprocessProgram(program_);
}

}  // namespace korvane::translation
