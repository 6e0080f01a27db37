#ifndef KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_
#define KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// A property of programs whose sums only have room for images up to some width.
inline constexpr char kMaxSummedWidth[] = "__max_summed_width";

// Lets programs add up the pixels of each cell of an image without a memory
// that all lanes could add to:
//
//   aadd __cells[x/4][y/4][0] <- t0;
//
// Each lane keeps a sum of its own in a local buffer. Behind the last pixel of
// a cell, the program joins these sums and writes the cell.
//
// Where lanes choose the component, as for a histogram, the lanes of a group
// share a sum for each component, of 16 bits for integers. Before these can
// overflow, they go to wider ones.
class AccumulateSubsample final : public BaseTranslation {
 public:
  AccumulateSubsample(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor);
  void Translate() override;

 private:
  // What all accumulations into a buffer have in common.
  struct Cells {
    std::string buffer;
    Opcode opcode;  // add or addfp.
    InstructionModifiers modifiers;
    int64_t divisor_x;
    int64_t divisor_y;
    int64_t offset_x;
    int64_t offset_y;
    int64_t min_z;
    int64_t max_z;

    int64_t CountComponents() const { return max_z - min_z + 1; }
    bool operator==(const Cells& other) const;
  };
  // Sums that the lanes of a group share.
  struct SharedSums {
    Cells cells;
    InstructionModifiers modifiers;
    double largest_increment = 0;  // Of all accumulations together.
    std::vector<Operand*> results;
  };
  struct EdgePredicates {
    Operand* is_last_in_cell;
    Operand* is_last_row;
  };

  Cells DescribeCells(const Instruction* accumulation) const;
  void AccumulateInLane(Instruction* accumulation);
  void AccumulateInGroup(Instruction* accumulation);

  void WriteCells(const Cells& cells, Instruction* before);
  void AlignStart(const Cells& cells);
  void FlushSharedSums(const SharedSums& sums, Instruction* end);
  void WriteSharedSums(const SharedSums& sums, const EdgePredicates& edges,
                       Instruction* before);
  void GatherComponents(const SharedSums& sums, Operand* round,
                        Instruction* groups) const;

  bool IsCellInSheet(const Cells& cells) const;
  int64_t GetInputWidth() const;  // 0 if nobody has told.
  bool HasOneRowOfSums(const Cells& cells) const;
  void LimitWidth(const Cells& cells, int64_t width);
  int64_t RowLength(const Cells& cells) const;
  Operand* RowOffset(const Cells& cells, Instruction* before) const;
  EdgePredicates FindEdges(const Cells& cells, Instruction* before) const;
  void CreateSums(const std::string& name, int64_t length,
                  const InstructionModifiers& modifiers);
  void ImportValues();

  const common::hardware::StencilProcessorDescription processor_;
  const int32_t lane_groups_;
  std::map<std::string, Cells> lane_sums_;         // By buffer.
  std::map<std::string, SharedSums> shared_sums_;  // The same.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_
