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

Instruction* CreateMove(const Instruction& reference, Operand* from,
                        Operand* to) {
  Instruction* const move = CreateInstruction(&reference, OPCODE_mov);
  move->set_modifiers(reference.modifiers());
  move->AddInput(from);
  move->AddOutput(to);
  return move;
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
      Instruction* const move = CreateInstruction(access, OPCODE_mov);
      move->set_modifiers(access->modifiers());
      move->AddInput(values.back());
      RemoveDependencyOutputs(access);
      ReplaceInstruction(access, move, /*move_outputs=*/true);
      continue;
    }
    if (values.empty()) {
      // Blocks can only change what was there before them.
      Instruction* const first =
          CreateMove(*access, CreateNumber(kNothing), CreateTempOperand());
      first->set_block_head(nullptr);
      program->InsertInstruction(begin(), first);
      values.push_back(first->Output(0));
    }
    Instruction* const move =
        CreateMove(*access, access->Input(kStoredValue),
                   CreateTempOperand(values.front()->Index()));
    values.push_back(move->Output(0));
    RemoveDependencyOutputs(access);
    program->InsertInstruction(access, move);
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
