#include "korvane/compiler/translation/local_memory.h"

#include <cstdint>
#include <iostream>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/lifetime_splitting.h"

namespace korvane::translation {
namespace {

constexpr int kElement = 1;
constexpr int kStoredValue = 2;
// Where a program reads what it has not written.
constexpr int64_t kNothing = 1234;

using Element = std::pair<int64_t, int64_t>;  // Buffer and place.

bool IsMemory(const ProgramBuffer& buffer) {
  return buffer.type == IO_LOCAL || buffer.type == IO_GROUP_LOCAL;
}

Element ElementOf(const Instruction& access) {
  return {GetIoBufferIndex(&access), access.ReadConstantInput(kElement)};
}

// The memories whose elements are all written before they are read, at places
// that are known. What the preamble writes has to last for all positions.
std::set<int64_t> FindRegisterBuffers(const Program& program,
                                      const Instruction* preamble) {
  std::set<int64_t> buffers, others;
  std::set<Element> written;
  for (const Instruction* access : program.instructions()) {
    if (!IsLocalMemoryAccess(access) && access->Opcode() != OPCODE_daadd &&
        access->Opcode() != OPCODE_daaddfp) {
      continue;
    }
    const int64_t buffer = GetIoBufferIndex(access);
    const bool is_store = access->Opcode() == OPCODE_store;
    buffers.insert(buffer);
    if ((!is_store && access->Opcode() != OPCODE_load) ||
        !access->HasConstantInput(kElement) ||
        (preamble != nullptr && IsSurroundingOrSameBlock(preamble, access)) ||
        (!is_store && written.count(ElementOf(*access)) == 0)) {
      others.insert(buffer);
    } else if (is_store) {
      written.insert(ElementOf(*access));
    }
  }
  for (const int64_t buffer : others) buffers.erase(buffer);
  return buffers;
}

}  // namespace

void PrepareLocalMemory(Program* program, const TranslatorOptions& options) {
  if (!options.register_map_local_memory) {
    std::cerr << "Disabling register mapped local memory for "
              << program->name() << "\n";
    return;
  }
  const Instruction* const preamble = FindIfOnSymbol(*program, kPreamble);
  const std::set<int64_t> buffers = FindRegisterBuffers(*program, preamble);
  const auto begin = [program, preamble] {
    return preamble == nullptr
               ? program->FirstInstruction()
               : program->NextInstruction(GetBlockHandleTarget(preamble));
  };
  // What each element holds, the newest value last.
  std::map<Element, std::vector<Operand*>> versions;
  Instruction* next;
  for (Instruction* access = program->FirstInstruction(); access != nullptr;
       access = next) {
    next = program->NextInstruction(access);
    const bool is_store = access->Opcode() == OPCODE_store;
    if ((!is_store && access->Opcode() != OPCODE_load) ||
        buffers.count(GetIoBufferIndex(access)) == 0) {
      continue;
    }
    std::vector<Operand*>& values = versions[ElementOf(*access)];
    if (!is_store) {
      RemoveDependencyOutputs(access);
      ReplaceBy(access, OPCODE_mov, {values.back()});
      continue;
    }
    if (values.empty()) {
      // Blocks can only change what was there before them.
      values.push_back(
          Emitter(begin(), access->modifiers())
              .Into(OPERAND_REGISTER_Temp, OPCODE_mov, {kNothing}));
    }
    const Instruction* const move =
        Emitter(access).EmitInto(CreateTempOperand(values.front()->Index()),
                                 OPCODE_mov, {access->Input(kStoredValue)});
    values.push_back(move->Output(0));
    RemoveDependencyOutputs(access);
    RemoveInstruction(access);
  }
  if (versions.empty()) return;

  program->RenumberInstructions();
  for (const auto& [element, values] : versions) {
    ThreadValueThroughBlocks({values.rbegin(), values.rend()});
  }
  SplitLifetimes(program);
  FoldConstants(program);
  DeadCodeElimination(program).Translate();
  program->RenumberInstructions();
  for (const int64_t index : buffers) {
    ProgramBuffer& buffer = program->GetBuffer(index);
    if (!IsMemory(buffer)) continue;
    buffer.min_z = 0;
    buffer.max_z = -1;
  }
}

}  // namespace korvane::translation
