#ifndef KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_
#define KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Properties of programs whose sums only have room for images up to some size.
inline constexpr char kMaxSummedWidth[] = "__max_summed_width";
inline constexpr char kMaxSummedHeight[] = "__max_summed_height";

// Memories of the compiler's own have such names. Those with sums for each lane
// may be large.
bool HasLaneSums(const std::string& memory);
inline constexpr char kFewerSums[] =
    "Cells of at most 16 rows, wider cells, fewer components or a smaller "
    "reduction_input_width take less";

// Whether the host's image has 16 x 16 pixels in tiles.
bool MovesSheetOfTiles(const DmaOperation& transfer);

// Whether the host wants a histogram that has more bins than images have
// components: as one in tiles, where each pixel of 16 x 16 is a bin, and each
// component has the next 256. No stage could read that.
bool HasTilesOfBins(const PipelineBuffer& image);

// Lets programs add up the pixels of each cell of an image without a memory
// that all lanes could add to:
//
//   aadd __cells[x/4][y/4][0] <- t0;
//
// Each lane keeps a sum of its own in a local buffer. Behind the last pixel of
// a cell, the program joins these sums and writes the cell.
//
// Where pixels choose the component, as for a histogram, that would need too
// much memory and time. So the lanes of a group share a sum for each component.
// Before these can overflow, they go to wider ones.
class AccumulateSubsample final : public FallibleTranslation {
 public:
  AccumulateSubsample(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor);
  util::Status TryTranslate() override;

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
    int64_t host_components = 0;  // If the host gets them.
    bool is_histogram = false;    // Pixels choose the component.
    bool has_tiles = false;       // Of the histogram's bins.
    int64_t lane_sums = 0;        // How many each lane has for one of them.

    int64_t CountComponents() const { return max_z - min_z + 1; }
    bool IsFloat() const { return opcode == OPCODE_addfp; }
    bool operator==(const Cells& other) const;
  };
  // How groups hold them, in 16 bits for each.
  struct GroupSums {
    int32_t parts = 0;             // One for each byte of large values.
    int64_t steps_until_full = 0;  // With 0, lanes must have the sums.
  };
  // For each sheet, where it is kept, and what it is now.
  using LaneTotals = std::vector<std::pair<Operand*, Operand*>>;
  struct Edges {
    Operand* is_last_in_cell;
    Operand* is_last_column;
  };

  Cells DescribeCells(const Instruction* accumulation) const;
  util::Status Accumulate(const std::vector<Instruction*>& accumulations);
  util::Status CheckLaneSums(const Cells& cells,
                             const Instruction& accumulation) const;
  void WriteComponent(const Cells& cells, Operand* component, Operand* value,
                      Instruction* before) const;
  void ClearOtherComponents(const Cells& cells, Instruction* before) const;

  // --- A sum for each component in each lane
  void AccumulateInLanes(const Cells& cells,
                         const std::vector<Instruction*>& accumulations);
  Instruction* AddToLaneSum(const Cells& cells, Operand* component,
                            Operand* value, Instruction* before) const;
  void WriteLaneSums(const Cells& cells) const;
  void AlignStart(const Cells& cells);

  // --- A sum for each component in each group of lanes
  GroupSums PlanGroupSums(const Cells& cells,
                          const std::vector<Instruction*>& accumulations) const;
  void AccumulateInGroups(const Cells& cells,
                          const std::vector<Instruction*>& accumulations,
                          const GroupSums& sums);
  void WriteGroupSums(const Cells& cells, const GroupSums& sums);
  int64_t CountGroupSlots(const Cells& cells) const;
  Operand* GatherGroupSums(const Cells& cells, int32_t parts, int64_t sheet,
                           Instruction* before) const;
  void WriteGatheredSums(const Cells& cells, Operand* sums,
                         Instruction* before) const;
  void WriteTiles(const Cells& cells, const LaneTotals& totals,
                  Instruction* before) const;

  // --- Places of cells and sums
  int64_t CountLanes() const;
  bool IsCellInSheet(const Cells& cells) const;
  bool IsCellInRow(const Cells& cells) const;
  int64_t CellWidth(const Cells& cells) const;
  void WidenInput(int64_t divisor_x);
  int64_t CountCells(const Cells& cells) const;
  void LimitImage(const char* property, int64_t size);
  Operand* RowOffset(const Cells& cells, Instruction* before) const;
  Edges FindEdges(const Cells& cells, Instruction* before) const;
  void CreateLaneSums(const Cells& cells);
  void CreateSums(const std::string& name, int64_t length,
                  const InstructionModifiers& modifiers);
  void ImportValues();

  const common::hardware::StencilProcessorDescription processor_;
  int64_t input_width_ = 0;     // If somebody has told.
  Instruction* end_ = nullptr;  // Behind all that a program does for a sheet.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ACCUMULATE_SUBSAMPLE_H_
