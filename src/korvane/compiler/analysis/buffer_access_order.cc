#include "korvane/compiler/analysis/buffer_access_order.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/io_instruction.h"

namespace korvane::translation {
namespace {

// `moves_on` tells which other transfers count: those that let the line buffer
// go on with the program.
std::vector<BufferAccess> FindAccesses(
    const Program& program, const TraversalInfo& info,
    bool (*moves_on)(const Instruction* transfer)) {
  struct Places {
    int32_t first;
    int32_t last;
  };
  std::map<std::pair<std::string, bool>, Places> places;  // True for writes.
  for (const Instruction* instruction : program.instructions()) {
    if (!TraversalInfo::IsSheetAccess(instruction) && !moves_on(instruction)) {
      continue;
    }
    const int32_t iteration = info.BaseIterationOf(instruction);
    if (iteration < 0) continue;
    const int32_t place = instruction->sequence_number();
    for (const ProgramBuffer* buffer : GetCandidateBuffers(instruction)) {
      const auto [known, is_new] =
          places.emplace(std::make_pair(buffer->name, !instruction->IsLoad()),
                         Places{place, place});
      // Later rounds only count for buffers that this one does not touch.
      if (!is_new && iteration == 0) known->second.last = place;
    }
  }

  std::vector<std::pair<int32_t, BufferAccess>> accesses;
  for (const auto& [key, at] : places) {
    const auto& [name, writes] = key;
    accesses.push_back(
        {at.first, {name, writes ? BUFFER_WRITE_START : BUFFER_READ_START}});
    accesses.push_back(
        {at.last, {name, writes ? BUFFER_WRITE_END : BUFFER_READ_END}});
  }
  std::stable_sort(
      accesses.begin(), accesses.end(),
      [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<BufferAccess> in_order;
  for (auto& access : accesses) in_order.push_back(std::move(access.second));
  return in_order;
}

}  // namespace

BufferAccessLists FindBufferAccesses(Program* program) {
  const TraversalInfo info(program);
  return {FindAccesses(*program, info, HasOnlyFirstIoFlag),
          FindAccesses(*program, info, HasFirstTwoIoFlags)};
}

}  // namespace korvane::translation
