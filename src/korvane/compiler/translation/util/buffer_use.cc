/*
 * Reduces instructions to two sets of numbers, what they read and what they write, so that a
 * conflict is a plain set intersection. Buffers count by index, and negative numbers stand for
 * things without one.
 */
#include "korvane/compiler/translation/util/buffer_use.h"

#include <algorithm>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {
namespace {

bool Intersect(const std::set<int64_t>& a, const std::set<int64_t>& b) {
  return std::any_of(a.begin(), a.end(),
                     [&b](int64_t buffer) { return b.count(buffer) > 0; });
}

}  // namespace

// An access with several candidates yields them all, so a use may name more buffers than a run
// touches.
std::vector<int64_t> GetAccessedBuffers(const Instruction* instruction) {
  if (IsLocalMemoryAccess(instruction)) return {GetIoBufferIndex(instruction)};
  if (IsHighLevelLineBufferAccess(instruction) || IsSheetIo(instruction)) {
    return GetCandidateBufferIndices(instruction);
  }
  return {};
}

// The last one must follow the first or be the same, as the walk stops nowhere else.
BufferUse::BufferUse(const Instruction* first, const Instruction* last) {
  const Program& program = *first->program();
  for (const Instruction* i = first; i != last; i = program.NextInstruction(i))
    Add(i);
  Add(last);
}

void BufferUse::Add(const Instruction* instruction) {
  std::vector<int64_t> buffers = GetAccessedBuffers(instruction);
  // Also what moves the pointers of a line buffer.
  const bool writes =
      instruction->IsStore() ||
      (IsSheetIo(instruction) && HasNonZeroIoFlags(instruction));
  // Addresses aren't compared: a store without a named buffer conflicts with every other such load
  // or store.
  if (buffers.empty() && (instruction->IsLoad() || instruction->IsStore())) {
    buffers = {kMemory};
  }
  (writes ? writes_ : reads_).insert(buffers.begin(), buffers.end());
  // Makes two dumps conflict, which keeps their text in order.
  switch (instruction->Opcode()) {
    case OPCODE_dump:
    case OPCODE_dumpc:
    case OPCODE_dump32:
    case OPCODE_dumpswfp:
      writes_.insert(kText);
      break;
    default:
      break;
  }
}

bool BufferUse::ConflictsWith(const BufferUse& other) const {
  return Intersect(writes_, other.writes_) ||
         Intersect(writes_, other.reads_) || Intersect(reads_, other.writes_);
}

}  // namespace korvane::translation
