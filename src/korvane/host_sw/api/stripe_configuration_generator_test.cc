/*
 * Checks the generator on small changes to one blurring pipeline: its mapping, its sizes or the
 * shapes the host gives. Each test makes its own pipeline, changes only what it is about,
 * generates one stripe or two, and compares single fields of the result with numbers worked out by
 * hand. Where a test is not about stripes, the pipeline's own shape serves as both image and
 * stripe.
 */
#include "korvane/host_sw/api/stripe_configuration_generator.h"

#include <utility>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace korvane {
namespace {

using base::ImageRegion;
using common::hardware::IpuDescription;
using pipeline_ir::PipelineIr;
using pipeline_ir::PipelineShape;
using testing::IsSupersetOf;
using testing::Pair;

constexpr int32_t kIn = 0, kOut = 1;  // Stages.
constexpr int32_t kStp = 1;

// What hosts say: the sizes of what they send and get.
PipelineShape ImageShapeFor(const PipelineIr& ir, int32_t width,
                            int32_t height) {
  // Only stages get shapes here, none of the buffers. The generator must then take the image
  // behind a buffer from the stage that writes it.
  PipelineShape shape;
  for (const int32_t stage : {kIn, kOut}) {
    auto& image = (*shape.mutable_stage_shapes())[stage];
    image = ir.pipeline_shape().stage_shapes().at(stage);
    pipeline_ir::SetImageSize(width, height, &image);
  }
  return shape;
}

TEST(StripeConfigurationGeneratorTest, CutsWideImagesIntoStripes) {
  const PipelineIr ir = pipeline_ir::BlurringPipeline();
  const IpuDescription ipu;
  const PipelineShape image = ImageShapeFor(ir, 1280, 480);
  const auto stripes = pipeline_ir::SplitPipelineShape(
      ir.reshape_info(), ir.pipeline_shape(), image);
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  ASSERT_EQ(stripes->size(), 2u);

  // The input buffer is 645 columns wide in both stripes, which channels round up to 648. From -4
  // that ends at 643, and the image cuts off the columns before 0. From 636 it would end at 1283,
  // and the image cuts it at 1279. The channels overlap, but the programs' columns, with their
  // ends not included, meet at 640.
  const struct {
    ImageRegion channel_region;
    int32_t image_offset;
    int32_t start, end;
    int32_t buffer_left;
  } kExpected[] = {{{0, 643, 0, 479}, 0, 0, 640, -4},
                   {{636, 1279, 0, 479}, 636, 640, 1280, 636}};
  for (int32_t i = 0; i < 2; ++i) {
    SCOPED_TRACE(testing::Message() << "stripe " << i);
    const auto config =
        StripeConfigurationGenerator(ir, ipu, image, (*stripes)[i]).Generate(i);
    ASSERT_TRUE(config.ok()) << config.status();
    EXPECT_EQ(config->stripe_id, i);

    const DmaChannelInfo& input = config->dma_channel_configurations.at(0);
    EXPECT_EQ(input.image_region, kExpected[i].channel_region);
    EXPECT_EQ(input.image_offset.x, kExpected[i].image_offset);
    EXPECT_EQ(input.line_buffer_offset.x, 0);
    const auto& symbols = config->stp_configurations.at(kStp);
    EXPECT_EQ(symbols.at("__halve.start.0"), kExpected[i].start);
    EXPECT_EQ(symbols.at("__halve.end.0"), kExpected[i].end);

    const auto& line_buffer = config->linebuffer_configurations.at({0, 0});
    EXPECT_EQ(line_buffer.image_width, 645);
    EXPECT_EQ(line_buffer.image_height, 485);
    // The offset is the buffer's left edge with its sign turned: 4 in the first stripe, -636 in
    // the second.
    EXPECT_EQ(line_buffer.image_offset.x, -kExpected[i].buffer_left);
    // The same for both stripes, because padding begins outside the whole image and not at the
    // seam between them.
    EXPECT_EQ(line_buffer.padding.padding_region,
              (ImageRegion{0, 1279, 0, 479}));
  }
}

// Line buffers only have 16 bits for its value.
TEST(StripeConfigurationGeneratorTest, TellsProgramsWhereAWideBorderBegins) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  // The value must not be zero, or the generator would leave out the symbols for the edges.
  auto& border = *(*ir.mutable_pipeline_graph()->mutable_buffer_map())[0]
                      .mutable_padding_parameter();
  border.set_method(pipeline_ir::PaddingParameter::CONSTANT);
  border.set_value(70000);
  const IpuDescription ipu;
  const PipelineShape image = ImageShapeFor(ir, 1280, 480);
  const auto stripes = pipeline_ir::SplitPipelineShape(
      ir.reshape_info(), ir.pipeline_shape(), image);
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  // Takes the second stripe on purpose: its edges must still be those of the whole image, so left
  // is 0 and not a column in the middle.
  const auto config =
      StripeConfigurationGenerator(ir, ipu, image, stripes->back()).Generate(1);
  ASSERT_TRUE(config.ok()) << config.status();
  const auto& symbols = config->stp_configurations.at(kStp);
  EXPECT_THAT(symbols, IsSupersetOf({Pair("__halve.in.input.left", 0),
                                     Pair("__halve.in.input.right", 1280),
                                     Pair("__halve.in.input.top", 0),
                                     Pair("__halve.in.input.bottom", 480)}));
}

struct SlidingCase {
  int32_t window_rows;
  int32_t reader_offset;  // The first row that a position reads.
  int32_t fb_offset;      // Positive if it cannot slide.
};

// The host's rows come in bands of 16.
TEST(StripeConfigurationGeneratorTest, KeepsWholeRowsBehindSlidingWindows) {
  // The offset starts as the height of the window and loses a band of 16 if it is positive. So 12
  // gives -4 and 16 gives 0. With a reader that begins at row -1, above the buffer, 0 becomes -16.
  // From 40 there are still 24 left, which is an error.
  for (const SlidingCase& c :
       {SlidingCase{12, -1, -4}, SlidingCase{16, 0, 0},
        SlidingCase{16, -1, -16}, SlidingCase{40, 0, 24}}) {
    SCOPED_TRACE(testing::Message()
                 << c.window_rows << " rows, from " << c.reader_offset);
    PipelineIr ir = pipeline_ir::BlurringPipeline();
    auto& configurations = *ir.mutable_pipeline_configurations();
    auto& size = *(*configurations.mutable_line_buffer_size_parameters())[0]
                      .mutable_sb_size();
    size.set_fb_rows(8);
    size.set_sb_rows(c.window_rows);
    size.set_sb_cols(36);
    (*configurations.mutable_stage_traversal_strides())[kIn].set_y(16);
    auto& buffer = (*ir.mutable_pipeline_shape()->mutable_buffer_shapes())[0];
    // With the buffer's top at row 0, the first case to the last differ only in the window and in
    // the reader's offset.
    buffer.mutable_dimension(1)->set_start(0);
    ir.mutable_reshape_info()
        ->mutable_edge(2)
        ->mutable_coordinate_parameters()
        ->mutable_dimension(1)
        ->mutable_offset()
        ->set_start(c.reader_offset);
    const IpuDescription ipu;
    const auto config = StripeConfigurationGenerator(
                            ir, ipu, ir.pipeline_shape(), ir.pipeline_shape())
                            .Generate(0);
    // The last case expects an error, and there is no configuration to look at then.
    ASSERT_EQ(config.ok(), c.fb_offset <= 0) << config.status();
    if (!config.ok()) continue;
    const auto& line_buffer = config->linebuffer_configurations.at({0, 0});
    EXPECT_EQ(line_buffer.fb_offset, c.fb_offset);
    // All line buffers fit into their allocations, so the window stays at the address from the
    // mapping.
    EXPECT_EQ(line_buffer.sb_base_address, 20544);
  }
}

struct SharedImageCase {
  pipeline_ir::Range first, second;  // Columns of the buffers.
  std::pair<int64_t, int64_t> first_part, second_part;  // That are moved.
};

pipeline_ir::Range Columns(int32_t start, int32_t end) {
  pipeline_ir::Range range;
  range.set_start(start);
  range.set_end(end);
  return range;
}

TEST(StripeConfigurationGeneratorTest, LetsBuffersShareAnOutput) {
  // In the first two cases the buffers are cut at 7, the last whole group of four up to column 10,
  // however far they overlap. In the third the second buffer lies within the first, and both stay.
  // In the fourth the first buffer is stretched to the left, to column 4. In the last they only
  // touch, and nothing changes.
  for (const SharedImageCase& c :
       {SharedImageCase{Columns(0, 10), Columns(8, 20), {0, 7}, {8, 20}},
        SharedImageCase{Columns(0, 10), Columns(4, 20), {0, 7}, {8, 20}},
        SharedImageCase{Columns(0, 20), Columns(8, 15), {0, 20}, {8, 15}},
        SharedImageCase{Columns(8, 20), Columns(4, 15), {4, 20}, {4, 15}},
        SharedImageCase{Columns(0, 7), Columns(8, 20), {0, 7}, {8, 20}}}) {
    SCOPED_TRACE(c.first.ShortDebugString() + c.second.ShortDebugString());
    constexpr int32_t kFirst = 1, kSecond = 4;  // Buffers.
    PipelineIr ir = pipeline_ir::BlurringPipeline();
    auto& buffers = *ir.mutable_pipeline_graph()->mutable_buffer_map();
    // The second buffer copies the first in all that the generator looks up: graph, shape, size
    // and mapping. Without one of them, a lookup would fail before the regions are compared.
    buffers[kSecond] = buffers[kFirst];
    (*ir.mutable_pipeline_graph()->mutable_stage_map())[kOut]
        .add_input_buffer_id(kSecond);
    auto& shapes = *ir.mutable_pipeline_shape()->mutable_buffer_shapes();
    shapes[kSecond] = shapes[kFirst];
    *shapes[kFirst].mutable_dimension(0) = c.first;
    *shapes[kSecond].mutable_dimension(0) = c.second;
    auto& sizes = *ir.mutable_pipeline_configurations()
                       ->mutable_line_buffer_size_parameters();
    sizes[kSecond] = sizes[kFirst];
    auto& places = *ir.mutable_pipeline_mapping()->mutable_buffer_mappings();
    // Both buffers are now in the same line buffer, which gets just one configuration, while each
    // still has a channel of its own.
    places[kSecond] = places[kFirst];
    (*(*ir.mutable_pipeline_mapping()->mutable_stage_mappings())[kOut]
          .mutable_dma_channel_id_map())[kSecond] = 2;

    const IpuDescription ipu;
    const auto config = StripeConfigurationGenerator(
                            ir, ipu, ir.pipeline_shape(), ir.pipeline_shape())
                            .Generate(0);
    ASSERT_TRUE(config.ok()) << config.status();
    const auto columns = [&](int32_t channel) {
      const ImageRegion& region =
          config->dma_channel_configurations.at(channel).image_region;
      return std::pair(region.left, region.right);
    };
    EXPECT_EQ(columns(1), c.first_part);
    EXPECT_EQ(columns(2), c.second_part);
  }
}

// What is read out of order may lie anywhere in an image of any size.
TEST(StripeConfigurationGeneratorTest, GathersWithoutKnowingTheImage) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  (*ir.mutable_pipeline_graph()->mutable_stage_map())[kIn]
      .mutable_transfer()
      ->set_is_gather(true);
  PipelineShape image = ir.pipeline_shape();
  // The stripe keeps its shapes, and only the image loses the input's. A transfer that is no
  // gather would give an error here.
  image.mutable_stage_shapes()->erase(kIn);
  const IpuDescription ipu;
  const auto config =
      StripeConfigurationGenerator(ir, ipu, image, ir.pipeline_shape())
          .Generate(0);
  ASSERT_TRUE(config.ok()) << config.status();
  const DmaChannelInfo& channel = config->dma_channel_configurations.at(0);
  EXPECT_TRUE(channel.gather_mode);
  EXPECT_EQ(channel.image_offset.x, 0);
  // The corner is found in the line buffer's offset instead of the image's. It is negative because
  // the region, border included, is not clipped to any image.
  EXPECT_EQ(channel.line_buffer_offset.x, channel.image_region.left);
  EXPECT_LT(channel.image_region.left, 0);
}

// Four of them share a column.
TEST(StripeConfigurationGeneratorTest, LetsConstantsFillTheirBlocks) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  auto& size = (*ir.mutable_pipeline_configurations()
                     ->mutable_line_buffer_size_parameters())[0];
  size.mutable_cb_size()->set_num_entries(100);
  PipelineShape image = ir.pipeline_shape();
  // The table has entries 0 to 99, which just fits the 100 that are planned.
  auto& table = (*image.mutable_stage_shapes())[kIn];
  pipeline_ir::SetImageSize(100, 1, &table);
  table.mutable_dimension()->RemoveLast();
  const IpuDescription ipu;
  const auto config =
      StripeConfigurationGenerator(ir, ipu, image, ir.pipeline_shape())
          .Generate(0);
  ASSERT_TRUE(config.ok()) << config.status();
  EXPECT_TRUE(config->dma_channel_configurations.at(0).is_table);
  EXPECT_FALSE(config->dma_channel_configurations.at(1).is_table);
  const auto& line_buffer = config->linebuffer_configurations.at({0, 0});
  // With four entries to a column, 100 of them take 25 columns, and the next multiple of four is
  // 28.
  EXPECT_EQ(line_buffer.image_width, 28);
  EXPECT_EQ(line_buffer.fb_rows, 4);
}

TEST(StripeConfigurationGeneratorTest, MovesLineBuffersUpWhereOthersGrow) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  auto& places = *ir.mutable_pipeline_mapping()->mutable_buffer_mappings();
  // Buffer 0 needs 10368 bytes, 128 more than it is given here. The other one is put into the same
  // pool right behind it, as buffers in other pools would not have to move.
  places[0]
      .mutable_location(0)
      ->mutable_line_buffer_location()
      ->set_allocation_size(10240);
  auto& second = *places[1].mutable_location(0);
  second.mutable_node_id()->set_id(0);
  second.mutable_line_buffer_location()->set_line_buffer_id(1);
  second.mutable_line_buffer_location()->set_fb_base_address(10240);
  IpuDescription ipu;
  // Enough for both after the move, so that the missing 128 bytes are not an error.
  ipu.lbp_desc.size_kbytes = 64;
  const auto config = StripeConfigurationGenerator(ir, ipu, ir.pipeline_shape(),
                                                   ir.pipeline_shape())
                          .Generate(0);
  ASSERT_TRUE(config.ok()) << config.status();
  const auto& line_buffers = config->linebuffer_configurations;
  EXPECT_EQ(line_buffers.at({0, 0}).fb_base_address, 0);
  // Moved from 10240 by the missing 128 bytes.
  EXPECT_EQ(line_buffers.at({0, 1}).fb_base_address, 10368);
}

// The compiler has left more room for its rows than these images need.
TEST(StripeConfigurationGeneratorTest, MovesWindowsToWhereTheirRowsEnd) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  auto& configurations = *ir.mutable_pipeline_configurations();
  auto& size = *(*configurations.mutable_line_buffer_size_parameters())[0]
                    .mutable_sb_size();
  size.set_fb_rows(8);
  size.set_sb_rows(12);
  size.set_sb_cols(36);
  (*configurations.mutable_stage_traversal_strides())[kIn].set_y(16);
  (*ir.mutable_pipeline_shape()->mutable_buffer_shapes())[0]
      .mutable_dimension(1)
      ->set_start(0);
  auto& places = *ir.mutable_pipeline_mapping()->mutable_buffer_mappings();
  // The window's line buffer comes second in the pool, and its mapping leaves 20544 bytes between
  // rows and window. Buffer 1 goes in front of it with 40928 bytes, 32 fewer than it needs, which
  // makes everything behind it move.
  auto& second = *places[0].mutable_location(0)->mutable_line_buffer_location();
  second.set_fb_base_address(40928);
  second.set_sb_base_address(40928 + 20544);
  auto& first = *places[1].mutable_location(0);
  first.mutable_node_id()->set_id(0);
  first.mutable_line_buffer_location()->set_line_buffer_id(1);
  first.mutable_line_buffer_location()->set_allocation_size(40928);
  const IpuDescription ipu;
  const auto config = StripeConfigurationGenerator(ir, ipu, ir.pipeline_shape(),
                                                   ir.pipeline_shape())
                          .Generate(0);
  ASSERT_TRUE(config.ok()) << config.status();
  const auto& window = config->linebuffer_configurations.at({0, 0});
  EXPECT_EQ(window.fb_base_address, 40960);
  // The rows take 10944 bytes for this image, and the window follows right behind them. Had the
  // mapping's address only been moved by 32, it would be 40960 + 20544.
  EXPECT_EQ(window.sb_base_address, 40960 + 10944);
}

TEST(StripeConfigurationGeneratorTest, RefusesImagesThatDoNotFit) {
  PipelineIr ir = pipeline_ir::BlurringPipeline();
  const auto generate = [&ir](const PipelineShape& image,
                              const PipelineShape& stripe) {
    IpuDescription ipu;
    // This is 10240 bytes, less than buffer 0 needs. It does no harm as long as all line buffers
    // fit into their allocations, because only moving them compares them with the pool.
    ipu.lbp_desc.size_kbytes = 10;
    return StripeConfigurationGenerator(ir, ipu, image, stripe)
        .Generate(0)
        .status();
  };
  const PipelineShape shape = ir.pipeline_shape();
  EXPECT_TRUE(generate(shape, shape).ok()) << generate(shape, shape);
  // Without shapes for the image, and then without those for the stripe, lookups fail and their
  // errors are passed on.
  EXPECT_FALSE(generate(PipelineShape(), shape).ok());
  EXPECT_FALSE(generate(shape, PipelineShape()).ok());
  (*ir.mutable_pipeline_mapping()->mutable_buffer_mappings())[0]
      .mutable_location(0)
      ->mutable_line_buffer_location()
      ->set_allocation_size(10367);
  // One byte too few makes the generator look for room, which this pool doesn't have. The message
  // still names the sizes that began it.
  EXPECT_THAT(generate(shape, shape).message(),
              testing::HasSubstr("10367 vs 10368"));
}

}  // namespace
}  // namespace korvane
