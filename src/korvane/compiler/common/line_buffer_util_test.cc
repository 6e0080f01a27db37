/*
 * Checks sizes in bytes, register values, refusals, read pointers and transfer offsets against
 * literal numbers. Small builders make the sizes, and Place puts one into a buffer that is
 * otherwise fine, so a refusal comes from the size or from the one change that a case makes. The
 * byte counts follow from blocks of 4 x 4 pixels that take 32 bytes each.
 */
#include "korvane/compiler/common/line_buffer_util.h"

#include <functional>
#include <string>

#include "gtest/gtest.h"

namespace korvane {
namespace {

using common::hardware::BufferPadding;
using common::hardware::DmaChannelConfig;
using common::hardware::DmaDescription;
using common::hardware::LbpVersion;
using common::hardware::LineBufferAddress;
using common::hardware::LineBufferConfig;
using common::hardware::LineBufferPoolDescription;
using common::hardware::LineBufferSize;
using common::hardware::PaddingMethod;

LineBufferSize FullWidth(int32_t rows) {
  LineBufferSize size;
  size.type = common::hardware::MAPPING_FULLWIDTH;
  size.fb_rows = rows;
  return size;
}

LineBufferSize Sliding(int32_t rows, int32_t window_rows, int32_t columns) {
  LineBufferSize size;
  size.type = common::hardware::MAPPING_SLIDING;
  size.fb_rows = rows;
  size.sb_rows = window_rows;
  size.sb_cols = columns;
  size.fb_offset = 0;
  return size;
}

LineBufferSize Constants(int32_t entries) {
  LineBufferSize size;
  size.type = common::hardware::MAPPING_CONSTANT;
  size.cb_num_entries = entries;
  return size;
}

TEST(LineBufferUtilTest, CountsBytesInWholeBlocks) {
  const base::ImageRegion region = {0, 639, 0, 479};
  // Regions include their last row and column, so this one is 640 x 480. 8 rows make 2 * 160
  // blocks of 32 bytes.
  EXPECT_EQ(LineBufferSizeInBytes(FullWidth(8), region, {0, 0}), 10240);
  EXPECT_EQ(SlidingBufferFbSizeInBytes(Sliding(8, 4, 16), region, {0, 1}),
            20992);
  EXPECT_EQ(SlidingBufferSbSizeInBytes(Sliding(8, 4, 16), {0, 1}), 256);
  // The two parts are 3 * 3 * (250 + 5) = 2295 blocks and 3 * 1 * 5 = 15 blocks.
  EXPECT_EQ(LineBufferSizeInBytes(Sliding(12, 4, 20), {0, 999, 0, 479}, {0, 2}),
            73440 + 480);
  // 100 entries fill 25 columns, which take 7 blocks. Even a single entry takes a whole block.
  EXPECT_EQ(LineBufferSizeInBytes(Constants(100), region, {}), 224);
  EXPECT_EQ(LineBufferSizeInBytes(Constants(1), region, {}), 32);
  EXPECT_EQ(LineBufferSizeInBytes(LineBufferSize(), region, {}), 0);
}

// The region is 640 x 480 and lies away from the origin so that offsets show. Its left and top
// edges are multiples of 4 and the address is one of 32, which the cases that must work rely on.
PlacedLineBuffer Place(const LineBufferSize& size) {
  PlacedLineBuffer buffer;
  buffer.size = size;
  buffer.region = {-4, 635, 8, 487};
  buffer.components = {1, 2};
  buffer.num_consumers = 3;
  buffer.fb_base_address = 64;
  return buffer;
}

TEST(LineBufferUtilTest, WindowFollowsTheWholeRows) {
  const auto config = MakeLineBufferConfig(Place(Sliding(8, 4, 16)));
  ASSERT_TRUE(config.ok()) << config.status();
  EXPECT_EQ(config->image_width, 640);
  EXPECT_EQ(config->image_height, 480);
  EXPECT_EQ(config->num_components, 2);
  EXPECT_EQ(config->image_offset.x, 4);
  EXPECT_EQ(config->image_offset.y, -8);
  EXPECT_EQ(config->image_offset.z, -1);
  EXPECT_EQ(config->num_consumers, 3);
  EXPECT_TRUE(config->sb_enable);
  EXPECT_EQ(config->fb_base_address, 64);
  // Two components need as much room as in the test above, so the window starts at 21056.
  EXPECT_EQ(config->sb_base_address, 64 + 20992);
}

TEST(LineBufferUtilTest, ConstantsHaveASizeOfTheirOwn) {
  const auto config = MakeLineBufferConfig(Place(Constants(100)));
  ASSERT_TRUE(config.ok()) << config.status();
  // 7 blocks of 4 columns. The 640 x 480 of the region must not show up here.
  EXPECT_EQ(config->image_width, 28);
  EXPECT_EQ(config->image_height, 256);
  EXPECT_EQ(config->num_components, 1);
  EXPECT_EQ(config->fb_rows, 4);
}

TEST(LineBufferUtilTest, PaddingsOfProgramsBecomeZeros) {
  const struct {
    PaddingMethod method;
    int32_t value;
    bool stays;
  } cases[] = {{PaddingMethod::DO_NOT_PAD, 5, false},
               {PaddingMethod::CONSTANT, 5, true},
               {PaddingMethod::PERIODIC, 0, false},
               {PaddingMethod::PERIODIC, 3, true},
               {PaddingMethod::SYMMETRIC, 3, true},
               {PaddingMethod::MIRROR_IMAGE, 0, false},
               {PaddingMethod::MIRROR_INTERIOR, 0, false},
               {PaddingMethod::REPEAT_IMAGE, 0, true}};
  for (const auto& c : cases) {
    PlacedLineBuffer buffer = Place(FullWidth(8));
    // The region in the padding has to survive, as the expected value keeps it in either case.
    buffer.padding = {c.method, c.value, {0, 639, 0, 479}};
    BufferPadding expected = buffer.padding;
    if (!c.stays) {
      expected.method = PaddingMethod::CONSTANT;
      expected.value_or_period = 0;
    }
    EXPECT_EQ(MakeLineBufferConfig(buffer)->padding, expected) << c.method;
  }
}

struct FaultCase {
  // Becomes part of the test's name, for which googletest takes only letters, digits and
  // underscores, and no name twice.
  const char* name;
  LineBufferSize size;
  // Cases that are refused for their size alone leave out this field and the next.
  std::function<void(PlacedLineBuffer*)> change = [](PlacedLineBuffer*) {};
  bool works = false;
};

class FaultTest : public testing::TestWithParam<FaultCase> {};

TEST_P(FaultTest, IsRefused) {
  PlacedLineBuffer buffer = Place(GetParam().size);
  GetParam().change(&buffer);
  const auto config = MakeLineBufferConfig(buffer);
  EXPECT_EQ(config.ok(), GetParam().works) << config.status();
}

// Several cases sit right at a limit. 4092 is the last multiple of 4 below 4096, 2044 sliding rows
// reach 8 + 2 * 2044 = 4096, and a right edge of 32764 makes the image 32769 columns wide.
// HugeWindow uses multiples of 4, so the test for whole blocks does not refuse it first.
INSTANTIATE_TEST_SUITE_P(
    LineBufferUtil, FaultTest,
    testing::Values(
        FaultCase{"RowsWithinABlock", FullWidth(6)},
        FaultCase{"NegativeRows", FullWidth(-4)},
        FaultCase{"MostRows", FullWidth(4092), [](auto*) {}, true},
        FaultCase{"TooManyRows", FullWidth(4096)},
        FaultCase{"TooManySlidingRows", Sliding(2044, 8, 16)},
        FaultCase{"WindowWithoutColumns", Sliding(8, 4, 0)},
        FaultCase{"HugeWindow", Sliding(2147483644, 2147483644, 2147483644)},
        FaultCase{"UnalignedAddress", FullWidth(8),
                  [](auto* buffer) { buffer->fb_base_address = 48; }},
        FaultCase{"ImageWithinABlock", FullWidth(8),
                  [](auto* buffer) { buffer->region.left = -3; }},
        FaultCase{"TooWide", FullWidth(8),
                  [](auto* buffer) { buffer->region.right = 32764; }},
        FaultCase{"FarAway", FullWidth(8),
                  [](auto* buffer) {
                    // Just five columns wide, so it is the edges that are refused and not the
                    // width.
                    buffer->region.left = (int64_t{1} << 40) - 4;
                    buffer->region.right = int64_t{1} << 40;
                  }},
        FaultCase{"NoComponents", Sliding(8, 4, 16),
                  [](auto* buffer) { buffer->components = {}; }}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LineBufferUtilTest, ChainedBuffersShareConsumers) {
  const auto split = [](LbpVersion version, int32_t lb_id, int32_t ptr_id) {
    LineBufferPoolDescription pool;
    pool.lbp_version = version;
    LineBufferAddress address;
    address.lb_id = lb_id;
    address.ptr_id = ptr_id;
    const auto result = SplitLineBufferAddress(pool, address);
    return result.ok() ? std::to_string(result->lb_id) + ":" +
                             std::to_string(result->ptr_id)
                       : "refused";
  };
  // Pointer 7 is the last of the 8 that buffer 2 has itself, and 11 goes on to buffer 3 as 11 - 8
  // = 3.
  EXPECT_EQ(split(LbpVersion::MIRLOX, 2, 7), "2:7");
  EXPECT_EQ(split(LbpVersion::MIRLOX, 2, 11), "3:3");
  // Buffer 3 is odd, so no other buffer takes over its pointer 9.
  EXPECT_EQ(split(LbpVersion::MIRLOX, 3, 9), "refused");
  EXPECT_EQ(split(LbpVersion::MIRLOX, 2, 16), "refused");
  // This older pool does not chain, so pointer 9 is refused even though the buffer is even.
  EXPECT_EQ(split(LbpVersion::TAVIK, 2, 9), "refused");
  EXPECT_EQ(split(LbpVersion::TAVIK, 2, -1), "refused");
}

TEST(LineBufferUtilTest, TransfersStartAtBlocksOrBytes) {
  DmaChannelConfig config;
  config.src_terminal = common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
  config.buffer_description.bits_per_component = 10;
  DmaDescription dma;
  dma.aligned_offsets = false;
  // Captures by reference, so each call sees what has been changed in config since the last one.
  const auto works = [&](int32_t x) {
    config.image_offset.x = x;
    return CheckDmaChannelConfigAlignment(config, dma).ok();
  };
  // 4 pixels of 10 bits are 5 bytes, but 3 pixels are 30 bits.
  EXPECT_TRUE(works(4));
  EXPECT_FALSE(works(3));
  config.buffer_description.bits_per_component = 16;
  // 6 pixels of 16 bits are 12 bytes but not whole blocks, so from here on the result shows
  // whether blocks are needed.
  EXPECT_TRUE(works(6));
  config.gather_mode = true;
  EXPECT_FALSE(works(6));
  config.gather_mode = false;
  config.src_terminal = common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
  EXPECT_FALSE(works(6));
  EXPECT_TRUE(works(8));
}

TEST(LineBufferUtilDeathTest, SizesNeedComponentsAndARegion) {
  // Each call has just one bad argument, because C++ does not fix which factor of the size is
  // worked out first, and so which check would fail.
  EXPECT_DEATH(LineBufferSizeInBytes(FullWidth(8), {0, 9, 0, 9}, {}),
               "!components.IsEmpty\\(\\)");
  EXPECT_DEATH(LineBufferSizeInBytes(FullWidth(8), {}, {0, 0}),
               "region.IsValid\\(\\)");
}

}  // namespace
}  // namespace korvane
