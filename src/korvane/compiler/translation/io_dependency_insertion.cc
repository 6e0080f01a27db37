#include "korvane/compiler/translation/io_dependency_insertion.h"

#include <cstdint>
#include <map>
#include <vector>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"

namespace korvane::translation {
namespace {

// Calls the function for each instruction; it may take out the one it gets.
template <typename Function>
void ForEachInstruction(Program* program, Function function) {
  Instruction* next = nullptr;
  for (Instruction* instruction = program->FirstInstruction();
       instruction != nullptr; instruction = next) {
    next = program->NextInstruction(instruction);
    function(instruction);
  }
}

// A memdep in front of the instruction, behind all of these.
Instruction* InsertBarrier(Instruction* before,
                           const std::vector<Instruction*>& earlier) {
  Instruction* const barrier = InsertMemdep(before);
  for (Instruction* instruction : earlier) {
    AddGenericDependency(instruction, barrier);
  }
  return barrier;
}

void ReplaceFullBarriers(Program* program) {
  Instruction* barrier = nullptr;
  std::vector<Instruction*> since_barrier;
  ForEachInstruction(program, [&](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_membarall) {
      Instruction* const next = InsertBarrier(instruction, since_barrier);
      // What came before the last barrier may have no access behind it.
      AddGenericDependency(barrier, next);
      barrier = next;
      since_barrier.clear();
      RemoveInstruction(instruction);
    } else if (IsHighLevelLineBufferAccess(instruction) ||
               instruction->IsLineBufferAccess() ||
               instruction->Opcode() == OPCODE_stall) {
      since_barrier.push_back(instruction);
      AddGenericDependency(barrier, instruction);
    }
  });
}

void ReplaceBufferBarriers(Program* program) {
  struct Buffer {
    Instruction* barrier = nullptr;
    std::vector<Instruction*> accesses;
  };
  std::map<int64_t, Buffer> buffers;
  ForEachInstruction(program, [&](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_membar) {
      for (int i = 0; i < instruction->GetNumDataInputs(); ++i) {
        // The program may no longer access the buffer.
        if (!instruction->HasConstantInput(i)) continue;
        Buffer& buffer = buffers[instruction->ReadConstantInput(i)];
        buffer.barrier = InsertBarrier(instruction, buffer.accesses);
      }
      RemoveInstruction(instruction);
    } else if (IsHighLevelLineBufferAccess(instruction)) {
      for (const int64_t index : GetCandidateBufferIndices(instruction)) {
        Buffer& buffer = buffers[index];
        AddGenericDependency(buffer.barrier, instruction);
        buffer.accesses.push_back(instruction);
      }
    }
  });
}

void OrderLocalMemory(const Program& program) {
  struct Buffer {
    Instruction* last_store = nullptr;
    std::vector<Instruction*> loads;  // Since then.
  };
  std::map<int64_t, Buffer> buffers;
  const auto order = [](Instruction* first, Instruction* second) {
    AddDependencyAtCommonLevel(OPERAND_DEPENDENCY_LocalMemory, first, second);
  };
  for (Instruction* instruction : program.instructions()) {
    const bool is_store = instruction->Opcode() == OPCODE_store ||
                          instruction->Opcode() == OPCODE_daadd ||
                          instruction->Opcode() == OPCODE_daaddfp;
    if (!is_store && instruction->Opcode() != OPCODE_load) continue;
    Buffer& buffer = buffers[GetIoBufferIndex(instruction)];
    order(buffer.last_store, instruction);
    if (is_store) {
      for (Instruction* load : buffer.loads) order(load, instruction);
      buffer.loads.clear();
      buffer.last_store = instruction;
    } else {
      buffer.loads.push_back(instruction);
    }
  }
}

// Two transfers also end in their order.
void OrderTransfers(Instruction* first, Instruction* second) {
  AddResourceDependency(first, second);
  if (!IsUnstalledIo(first) && !IsUnstalledIo(second)) {
    AddResourceDependency(GetStallOfIoInstruction(first),
                          GetStallOfIoInstruction(second));
  }
}

// A transfer that moves the pointers of a buffer has its place among those that
// use them.
void OrderLineBuffers(const Program& program) {
  struct Buffer {
    Instruction* last_update = nullptr;
    std::vector<Instruction*> transfers;  // Since then, and itself.
  };
  std::map<int64_t, Buffer> buffers;
  for (Instruction* instruction : program.instructions()) {
    if (!IsSheetIo(instruction)) continue;
    const bool is_update = HasNonZeroIoFlags(instruction);
    for (const int64_t index : GetCandidateBufferIndices(instruction)) {
      Buffer& buffer = buffers[index];
      if (is_update) {
        for (Instruction* transfer : buffer.transfers) {
          OrderTransfers(transfer, instruction);
        }
        buffer.transfers.clear();
        buffer.last_update = instruction;
      } else if (buffer.last_update != nullptr) {
        OrderTransfers(buffer.last_update, instruction);
      }
      buffer.transfers.push_back(instruction);
    }
  }
}

}  // namespace

void IODependencyInsertion::Translate() {
  ReplaceFullBarriers(program_);
  ReplaceBufferBarriers(program_);
  OrderLocalMemory(*program_);
  OrderLineBuffers(*program_);
}

}  // namespace korvane::translation
