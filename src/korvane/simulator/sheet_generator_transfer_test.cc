/*
 * Runs transfers on small images whose values tell their columns, and looks at what arrives in the
 * lanes or in the image. A table of loads changes a plain piece of four columns in one way per
 * case. Separate tests cover blocks for scalar memory, the pointer across several sheets, and
 * stores that reach over the edge.
 */
#include "korvane/simulator/sheet_generator_transfer.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

using testing::ElementsAreArray;

// A row of an image with the values 10, 11, 12 and so on, of which the first is
// column -1.
SimulatedLineBuffer MakeRow() {
  SimulatedLineBuffer row;
  row.image = SimulatedImage(8, 1, 1);
  // Moves the first column to -1, so column c holds 11 + c and the last one is 6.
  row.config.image_offset.x = 1;
  for (int32_t x = 0; x < 8; ++x) {
    row.image.At(x, 0, 0) = static_cast<uint16_t>(10 + x);
  }
  return row;
}

// One load of four columns by one row, starting at column `x`.
struct LoadCase {
  const char* name;
  int64_t x;
  // Called after the common registers are set, so it may replace any of them.
  std::function<void(SheetGeneratorRegisters*)> change;
  int32_t register_index;
  // From lane 0 on. Its length also says how many lanes are read.
  std::vector<int64_t> first_lanes;
};

class SheetLoadTest : public testing::TestWithParam<LoadCase> {};

TEST_P(SheetLoadTest, FillsLanes) {
  const common::hardware::StencilProcessorDescription stp;
  LaneProcessor lanes(LaneProcessor::ConfigForLanes(20, 20));
  SheetGeneratorRegisters registers({true, true});
  registers.mode = registers.x_scale_whole = registers.y_scale_whole = 1;
  registers.x_size = 4;
  registers.y_size = 1;
  GetParam().change(&registers);
  SimulatedLineBuffer row = MakeRow();
  const SheetGeneratorTransfer transfer(stp, registers, {GetParam().x, 0, 0});
  // Has to pass before the run, which uses the padding mode as an index.
  ASSERT_EQ(transfer.Check(), util::OkStatus());
  // Begin() was not called, so no element can have been passed and the result says nothing of
  // interest.
  transfer.Run(&row, &lanes);
  std::vector<int64_t> values;
  for (size_t x = 0; x < GetParam().first_lanes.size(); ++x) {
    values.push_back(lanes.GetMemory(OPERAND_REGISTER_Shift)
                         ->Read(GetParam().register_index,
                                static_cast<int32_t>(x), 0, "test"));
  }
  EXPECT_THAT(values, ElementsAreArray(GetParam().first_lanes));
}

using Registers = SheetGeneratorRegisters;

// In "IntoHalo" column -1 goes to the halo, so lane 0 begins with column 0, which holds 11.
// "OddColumns" looks at the second register, with columns 1, 3, 5 and 7; the last is outside and
// reads as 0. "Mirrored" asks for columns -3 to 0 and turns around at -1 without repeating it:
// columns 1, 0, -1, 0 give 12, 11, 10, 11.
INSTANTIATE_TEST_SUITE_P(
    Sheet, SheetLoadTest,
    testing::Values(
        LoadCase{"Plain", 0, [](Registers*) {}, 0, {11, 12, 13, 14}},
        LoadCase{"IntoHalo",
                 -1,
                 [](Registers* r) { r->array_x = -1; },
                 0,
                 {11, 12, 13}},
        LoadCase{"Flipped",
                 0,
                 [](Registers* r) { r->x_flip = 1; },
                 0,
                 {14, 13, 12, 11}},
        LoadCase{"OddColumns",
                 0,
                 [](Registers* r) { r->x_scale_whole = 2; },
                 1,
                 {12, 14, 16, 0}},
        LoadCase{"Upsampled",
                 1,
                 [](Registers* r) {
                   // Lane x shows column 1 + (x + 1) / 2, so the columns are 1, 2, 2, 3.
                   r->x_scale_whole = 2;
                   r->x_upsample = r->x_upsample_offset = 1;
                 },
                 0,
                 {12, 13, 13, 14}},
        LoadCase{"Mirrored",
                 -3,
                 [](Registers* r) { r->padding_mode = 4; },
                 0,
                 {12, 11, 10, 11}},
        LoadCase{"ConstantOutside",
                 5,
                 [](Registers* r) {
                   // Columns 5 and 6 are the last of the image; 7 and 8 take the value below.
                   r->padding_mode = 3;
                   r->padding_value = 99;
                 },
                 0,
                 {16, 17, 99, 99}}),
    [](const auto& info) { return std::string(info.param.name); });

// The elements from (5, 6) to (8, 6) lie in two blocks.
TEST(SheetGeneratorTransferTest, LoadsWholeBlocksToScalarMemory) {
  SimulatedLineBuffer picture;
  picture.image = SimulatedImage(12, 8, 1);
  std::vector<int64_t> blocks;
  // Collected in the order expected in memory: the block at column 4 first, then the one at 8,
  // each row by row. Both begin at row 4, as row 6 rounds down to it.
  for (int32_t block_x = 4; block_x < 12; block_x += 4) {
    for (int32_t y = 4; y < 8; ++y) {
      for (int32_t x = block_x; x < block_x + 4; ++x) {
        blocks.push_back(100 * y + x);
        picture.image.At(x, y, 0) = static_cast<uint16_t>(blocks.back());
      }
    }
  }
  const common::hardware::StencilProcessorDescription stp;
  LaneProcessor lanes(LaneProcessor::ConfigForLanes(20, 20));
  SheetGeneratorRegisters registers({true, true});
  registers.mode = 3;
  registers.x_scale_whole = registers.y_scale_whole = registers.target = 1;
  // Counted in blocks of 16 entries, so the data begins at entry 32, where the reading below
  // starts.
  registers.ram_rf_address = 2;
  registers.x_size = 4;
  registers.y_size = 1;
  const SheetGeneratorTransfer transfer(stp, registers, {5, 6, 0});
  ASSERT_EQ(transfer.Check(), util::OkStatus());
  transfer.Run(&picture, &lanes);
  std::vector<int64_t> loaded;
  // Two blocks of 16 entries.
  for (int32_t i = 0; i < 32; ++i) {
    loaded.push_back(
        lanes.GetDataMemory(DATA_MEMORY_SCALAR)->Read(32 + i, 0, 0, "test"));
  }
  EXPECT_EQ(loaded, blocks);
}

// Each sheet moves the pointer to its end.
TEST(SheetGeneratorTransferTest, KnowsWhatThePointerHasPassed) {
  const common::hardware::StencilProcessorDescription stp;
  LaneProcessor lanes(LaneProcessor::ConfigForLanes(20, 20));
  SheetGeneratorRegisters registers({true, true});
  registers.mode = registers.x_scale_whole = registers.y_scale_whole = 1;
  registers.x_size = 2;
  registers.y_size = 1;
  IoFlags flags;
  // Flag 0 moves the pointer in x, as nothing in these registers is set to decide it.
  flags.flag[0] = true;
  SimulatedLineBuffer row = MakeRow();
  // Outlives the transfers, so each one starts from where the last one left it.
  LineBufferPointer pointer;
  // The first sheet leaves the pointer at column 2 and the second at column 4, with row 0 finished
  // to the left. The third starts at column 3, which has been passed, so it reports false.
  for (const auto& [x, is_there] :
       {std::pair(0, true), std::pair(2, true), std::pair(3, false)}) {
    SheetGeneratorTransfer transfer(stp, registers, {x, 0, 0});
    transfer.Begin(flags, &pointer);
    EXPECT_EQ(transfer.Run(&row, &lanes), is_there) << x;
  }
}

TEST(SheetGeneratorTransferTest, StoresOnlyInsideTheImage) {
  const common::hardware::StencilProcessorDescription stp;
  LaneProcessor lanes(LaneProcessor::ConfigForLanes(20, 20));
  for (int32_t x = 0; x < 4; ++x) {
    // Entry 7 holds 50 to 53 in the first four lanes; the address of the registers below must
    // match it.
    lanes.GetDataMemory(DATA_MEMORY_VECTOR)->Write(7, x, 0, 50 + x, "test");
  }
  SheetGeneratorRegisters registers({});
  registers.dst = registers.target = 1;
  registers.x_scale_whole = registers.y_scale_whole = 1;
  registers.ram_rf_address = 7;
  registers.x_size = 4;
  registers.y_size = 1;
  SimulatedLineBuffer row = MakeRow();
  // The piece covers columns 5 to 8, but the image ends at 6. So 50 and 51 are stored at positions
  // 6 and 7, and 52 and 53 are dropped.
  SheetGeneratorTransfer(stp, registers, {5, 0, 0}).Run(&row, &lanes);
  // Position 5 is column 4, just before the piece, and keeps its old value.
  EXPECT_EQ(row.image.At(5, 0, 0), 15);
  EXPECT_EQ(row.image.At(6, 0, 0), 50);
  EXPECT_EQ(row.image.At(7, 0, 0), 51);
}

}  // namespace
}  // namespace korvane
