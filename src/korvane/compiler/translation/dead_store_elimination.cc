#include "korvane/compiler/translation/dead_store_elimination.h"

#include <algorithm>
#include <set>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

using Buffers = std::set<const ProgramBuffer*>;

// Whether no other stage gets the image.
bool IsOwn(const Program& program, const ProgramBuffer& buffer) {
  if (buffer.type != IO_ACCUMULATOR) return false;
  if (program.pipeline() == nullptr) return true;
  const PipelineBuffer* const image =
      program.pipeline()->FindBufferByProgramBufferName(buffer.name);
  if (image == nullptr) return true;
  const std::vector<PipelineStage*>& readers = image->readers();
  return readers.size() == 1 && readers.front()->IsComputeStage() &&
         readers.front()->program() == &program;
}

Buffers FindDeadBuffers(const Program& program) {
  Buffers written;
  Buffers read;
  for (const Instruction* access : program.instructions()) {
    CHECK(access->Opcode() != OPCODE_input && access->Opcode() != OPCODE_output)
        << *access;
    if (!access->IsLineBufferAccess()) continue;
    CHECK(access->IsStore() || access->IsLoad()) << *access;
    for (const ProgramBuffer* buffer : GetCandidateBuffers(access)) {
      (access->IsStore() ? written : read).insert(buffer);
    }
  }
  Buffers dead;
  for (const ProgramBuffer* buffer : written) {
    if (read.count(buffer) != 0 || !IsOwn(program, *buffer)) continue;
    VLOG(2) << "  Dead store found in " << *buffer;
    dead.insert(buffer);
  }
  return dead;
}

}  // namespace

void DeadStoreElimination::Translate() {
  VLOG(2) << "Dead store elimination";
  const Buffers dead = FindDeadBuffers(*program_);
  if (dead.empty()) return;
  Instruction* next;
  for (Instruction* stall = program_->FirstInstruction(); stall != nullptr;
       stall = next) {
    next = program_->NextInstruction(stall);
    if (stall->Opcode() != OPCODE_stall) continue;
    Instruction* const store = ProducerOfFirstInput(stall);
    if (store == nullptr || !store->IsLineBufferAccess() || !store->IsStore()) {
      continue;
    }
    const std::vector<ProgramBuffer*> buffers = GetCandidateBuffers(store);
    if (!std::all_of(buffers.begin(), buffers.end(),
                     [&dead](const ProgramBuffer* buffer) {
                       return dead.count(buffer) != 0;
                     })) {
      continue;
    }
    RemoveDependencyOutputs(stall);
    RemoveInstruction(stall);
    RemoveDependencyOutputs(store);
    RemoveInstruction(store, /*recursive=*/true);
  }
}

}  // namespace korvane::translation
