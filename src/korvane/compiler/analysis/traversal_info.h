#ifndef KORVANE_COMPILER_ANALYSIS_TRAVERSAL_INFO_H_
#define KORVANE_COMPILER_ANALYSIS_TRAVERSAL_INFO_H_

#include <cstdint>
#include <map>
#include <unordered_map>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/base/range.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/address_forms.h"

namespace korvane::translation {

// A program loads and stores pieces of images, called sheets, while it walks
// along the rows of its image. Passes let some of these accesses run earlier or
// later than the round of the loop that they belong to. This finds out where
// each stands, and which elements it touches:
//
//   const TraversalInfo info(program);
//   for (Instruction* load : info.Reads(buffer).sheets)
//     Use(load, info.RegionOf(load));
//
// Programs without such a loop work at one place of the image only. Regions are
// relative to that place: element 0 is the one at the processor's position in
// iteration 0.
//
// Numbers the program, and gives bounds to values that have none. It knows
// nothing of later changes.
class TraversalInfo {
 public:
  explicit TraversalInfo(Program* program);

  // Whether an instruction moves a sheet at a place of the image. Others have
  // no iteration and no region.
  static bool IsSheetAccess(const Instruction* instruction);

  // An access before the loop works for the first rounds, one behind it for the
  // last ones.
  enum class Phase { kBeforeLoop, kInLoop, kBehindLoop };
  Phase PhaseOf(const Instruction* access) const;

  // The round, counted from the one in which the access runs.
  int32_t IterationOf(const Instruction* access) const;
  // The round that it is counted for: no later one than that of any access to
  // the same buffer behind it. 0 for what is no sheet access.
  int32_t BaseIterationOf(const Instruction* access) const;
  // The elements, both ends included, in its own round and as seen from the
  // other one.
  const base::ImageRegion& RegionOf(const Instruction* access) const;
  base::ImageRegion RegionInBaseIteration(const Instruction* access) const;

  // Where the sheets of a round lie, as the access would have to tell it.
  OffsetOperand X(const Instruction* access, int32_t iteration) const;
  OffsetOperand Y(int32_t iteration) const;

  // What a program does to a buffer, in its order.
  struct BufferAccesses {
    std::vector<Instruction*> sheets;
    std::vector<Instruction*> all;  // With those that only move on.
    base::Range iterations;         // Base iterations.
    base::ImageRegion region;
  };
  // By the buffer's place in the program's table.
  const BufferAccesses& Reads(int64_t buffer) const { return reads_[buffer]; }
  const BufferAccesses& Writes(int64_t buffer) const { return writes_[buffer]; }

  std::vector<Instruction*> Select(const BufferAccesses& accesses,
                                   Phase phase) const;
  // 0 if no access stands in the loop.
  int32_t FirstIterationInLoop(const BufferAccesses& accesses) const;
  std::map<int32_t, std::vector<Instruction*>> GroupByBaseIteration(
      const BufferAccesses& accesses) const;

 private:
  struct Access {
    Phase phase;
    int32_t iteration;
    base::ImageRegion region;
  };

  bool FindPhase(const Instruction* access, Phase* phase) const;
  Access Describe(const Instruction* access) const;
  Access DescribeWithoutLoop(const Instruction* access) const;
  void AddAccess(Instruction* access);
  void FindBaseIterations(BufferAccesses* accesses);
  void SetBaseIterations(const std::vector<Instruction*>& accesses,
                         int32_t last);

  Program* const program_;
  const Instruction* const loop_;  // Null if the program has none.
  std::unordered_map<const Instruction*, Access> accesses_;
  std::unordered_map<const Instruction*, int32_t> base_iterations_;
  std::vector<BufferAccesses> reads_;
  std::vector<BufferAccesses> writes_;
};

// Tells the buffers of a program which elements it touches.
void UpdateBufferRegions(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_ANALYSIS_TRAVERSAL_INFO_H_
