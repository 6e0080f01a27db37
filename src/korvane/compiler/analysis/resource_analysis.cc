#include "korvane/compiler/analysis/resource_analysis.h"

#include <algorithm>
#include <cstdint>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/instruction.h"

namespace korvane::translation {
namespace {

constexpr double kUnknownRange = 32767;  // So many rounds were never counted.

// How often the words of a loop run, in one that runs as often as `around`
// says.
int64_t CountRounds(const Program& program, const Instruction& loop,
                    const std::vector<int64_t>& around) {
  const double range =
      program.inferred_values().GetBounds(loop.Output(kLoopCounter)).Range();
  if (range >= kUnknownRange) return around.size() > 1 ? 1 : 0;
  return static_cast<int64_t>(range + 1) * std::max<int64_t>(around.back(), 1);
}

// Lowered loops still have bounds in place of their counter.
bool IsLoop(const Program& program, const Instruction& start) {
  return start.Opcode() == OPCODE_loop ||
         (start.Opcode() == OPCODE_block_start &&
          program.inferred_values().HasBounds(start.Output(kLoopCounter)));
}

}  // namespace

ProgramResources AnalyzeResources(const Program& program) {
  ProgramResources resources;
  int64_t cycles = 0;
  // Of the loops around a word, innermost last.
  std::vector<int64_t> rounds = {0};
  std::vector<bool> blocks;  // Whether each is a loop.
  for (const Instruction* word : program.instructions()) {
    for (const Instruction* part : word->Children()) {
      if (!part->IsBlockStart()) continue;
      blocks.push_back(IsLoop(program, *part));
      if (blocks.back()) rounds.push_back(CountRounds(program, *part, rounds));
    }
    resources.profile.push_back(
        {static_cast<int32_t>(rounds.size()), rounds.back(), word});
    cycles += rounds.back();
    for (const Instruction* part : word->Children()) {
      if (!part->IsBlockEnd() || blocks.empty()) continue;
      if (blocks.back()) rounds.pop_back();
      blocks.pop_back();
    }
  }

  int64_t scalar_size = 0, vector_size = 0;
  for (const ProgramBuffer& buffer : program.buffers()) {
    (buffer.type == IO_CONSTANTS ? scalar_size : vector_size) +=
        std::max<int64_t>(buffer.size, 0);  // Negative if nobody knows.
  }
  PropertyList& properties = resources.properties;
  properties.emplace_back("kernel", program.name());
  AddProperty(&properties, "cycles", cycles);
  AddProperty(&properties, "iram",
              static_cast<int64_t>(program.instructions().size()));
  AddProperty(&properties, "scalar_ram", scalar_size);
  AddProperty(&properties, "vector_ram", vector_size);
  return resources;
}

}  // namespace korvane::translation
