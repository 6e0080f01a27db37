/*
 * Gives MakeTransferConfig images that have a shape but no memory behind them, and looks at the
 * description that comes back. As their addresses begin at 0, the address in the result is simply
 * the distance that it was moved. The cases cover stripes, wide values, tables and what must be
 * refused.
 */
#include "korvane/host_sw/api/transfer_config.h"

#include <cstdint>

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

using common::software::BufferDescription;
using korvane::DmaChannelInfo;

// The null pointer does no harm, as MakeTransferConfig reads only the terminals and is_gather from
// the node.
const ImxCompiledGraph::TransferNode kInput = {nullptr, "in"};

DmaChannelInfo Cover(base::ImageRegion region) {
  DmaChannelInfo channel;
  channel.image_region = region;
  // Regions are given in the image's own coordinates here, so the region's corner is also the
  // offset.
  channel.image_offset = {static_cast<int32_t>(region.left),
                          static_cast<int32_t>(region.top)};
  // Ranges include their end, so this is one component.
  channel.component_range = {0, 0};
  return channel;
}

// A stripe begins within the image, whose rows stay as far apart as they are.
TEST(TransferConfigTest, LetsAStripeBeginInsideTheImage) {
  const BufferDescription image(1280, 480, 1, 16);
  const auto config =
      MakeTransferConfig(kInput, Cover({636, 1283, 4, 483}), image, true);
  ASSERT_TRUE(config.ok()) << config.status();
  const BufferDescription& part = config->buffer_description;
  EXPECT_EQ(part.width, 644);
  EXPECT_EQ(part.height, 476);
  // Still the 1280 * 2 bytes of the whole image, not those of the 644 columns that are moved.
  EXPECT_EQ(part.row_stride_in_bytes, 2560);
  EXPECT_EQ(part.base_address, 4 * 2560 + 2 * 636);
  EXPECT_EQ(part.share_offset_bytes, 4 * 2560 + 2 * 636);
  EXPECT_EQ(config->image_offset.x, 0);
  EXPECT_EQ(config->image_offset.y, 0);
}

// Line buffers have 16 bits for each value.
TEST(TransferConfigTest, MakesTwoComponentsOfWideValues) {
  const BufferDescription image(640, 480, 3, 32);
  DmaChannelInfo channel = Cover({320, 639, 0, 479});
  // Four halves, which are two of the three planes with wide values.
  channel.component_range = {0, 3};
  const auto config = MakeTransferConfig(kInput, channel, image, true);
  ASSERT_TRUE(config.ok()) << config.status();
  EXPECT_EQ(config->buffer_description.width, 320);
  EXPECT_EQ(config->buffer_description.planes, 2);
  EXPECT_EQ(config->buffer_description.components_per_plane, 2);
  EXPECT_EQ(config->buffer_description.bits_per_component, 16);
  // The 640 * 4 bytes of a whole row, as splitting does not change the size of a pixel.
  EXPECT_EQ(config->buffer_description.row_stride_in_bytes, 2560);
  EXPECT_EQ(config->buffer_description.base_address, 4 * 320);
}

// The width and the bits that a table of 100 values with so many bits must have after folding.
struct TableCase {
  int64_t bits;
  int64_t width;
  int64_t bits_in_transfer;
};

TEST(TransferConfigTest, FoldsTablesIntoFourRows) {
  DmaChannelInfo channel = Cover({0, 99, 0, 0});
  channel.is_table = true;
  // Values of 32 bits make 200 halves, so 50 columns for each of the 4 rows, rounded up to 52.
  for (const TableCase& c :
       {TableCase{8, 28, 8}, TableCase{16, 28, 16}, TableCase{32, 52, 16}}) {
    const auto config = MakeTransferConfig(
        kInput, channel, BufferDescription(100, c.bits), true);
    ASSERT_TRUE(config.ok()) << config.status();
    EXPECT_EQ(config->buffer_description.width, c.width) << c.bits;
    EXPECT_EQ(config->buffer_description.height, 4) << c.bits;
    EXPECT_EQ(config->buffer_description.bits_per_component, c.bits_in_transfer)
        << c.bits;
  }
}

// The same region as for the tables, but without is_table: one row alone does not make a table.
TEST(TransferConfigTest, LeavesImagesWithOneRowAsTheyAre) {
  const auto config = MakeTransferConfig(kInput, Cover({0, 99, 0, 0}),
                                         BufferDescription(100, 16), true);
  ASSERT_TRUE(config.ok()) << config.status();
  EXPECT_EQ(config->buffer_description.width, 100);
  EXPECT_EQ(config->buffer_description.height, 1);
}

TEST(TransferConfigTest, RefusesWhatIsNotInTheImage) {
  const BufferDescription image(640, 480, 3, 16);
  const auto is_possible = [&image](const DmaChannelInfo& channel) {
    return MakeTransferConfig(kInput, channel, image, true).ok();
  };
  // The first region begins just past the last column, 639. The second ends before it begins.
  EXPECT_FALSE(is_possible(Cover({640, 700, 0, 479})));
  EXPECT_FALSE(is_possible(Cover({5, 4, 0, 479})));
  DmaChannelInfo channel = Cover({0, 639, 0, 479});
  // Two of three planes would do, but they do not start with the first.
  channel.component_range = {1, 2};
  EXPECT_FALSE(is_possible(channel));
  channel.component_range = {0, 1};
  EXPECT_TRUE(is_possible(channel));
  // The channel was accepted just before, so only its number can be the reason.
  channel.channel_id = -1;
  EXPECT_FALSE(is_possible(channel));
}

}  // namespace
}  // namespace imx_internal
