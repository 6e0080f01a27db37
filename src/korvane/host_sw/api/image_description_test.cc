/*
 * Checks the descriptions on their own, without compiling or running a program. The cases of
 * TransferImageTest start from the same dense image, change its node or binding, and compare the
 * strides that come out or expect a refusal. The other tests build blobs, borders and shapes by
 * hand and look at sizes, paddings and limits. Blobs get their buffers from AllocateDataBlobs
 * before their sizes are read.
 */
#include "korvane/host_sw/api/image_description.h"

#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <utility>

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

// 640 x 480 pixels of 16 bits, in three planes.
struct ImageCase {
  const char* name;
  // Runs after the test has filled in the dense image, so a case only states what differs from it.
  std::function<void(ImxNode*, ImxBufferConfig*)> change;
  int64_t row_stride, plane_stride;  // 0 if it is impossible.
};

class TransferImageTest : public testing::TestWithParam<ImageCase> {};

TEST_P(TransferImageTest, LiesWhereTheHostSays) {
  ImxNode node;
  node.kind = NodeKind::kDmaTransfer;
  node.parameter_type.element_type = IMX_UINT16;
  node.storage.element_type = IMX_UINT16;
  ImxShape& shape = node.parameter_type.shape;
  shape.dimensions = 3;
  shape.dimension[0].extent = 640;
  shape.dimension[1].extent = 480;
  shape.dimension[2].extent = 3;
  ImxBufferConfig binding;
  GetParam().change(&node, &binding);
  const auto image = DescribeTransferImage(node, binding);
  // The expected stride doubles as a flag, since an image that can be described has rows of more
  // than 0 bytes.
  ASSERT_EQ(image.ok(), GetParam().row_stride != 0) << image.status();
  // A refused image has no value, so the strides must not be read.
  if (!image.ok()) return;
  EXPECT_EQ(image->row_stride_in_bytes, GetParam().row_stride);
  EXPECT_EQ(image->plane_stride_in_bytes, GetParam().plane_stride);
}

INSTANTIATE_TEST_SUITE_P(
    ImageDescription, TransferImageTest,
    testing::Values(
        ImageCase{"Dense", [](auto*, auto*) {}, 1280, 614400},
        ImageCase{"WithGaps",
                  [](auto*, auto* binding) {
                    // 2 bytes are just the size of a pixel. The rows get 20 bytes more than their
                    // 1280, which makes a plane at least 1300 * 480 = 624000 bytes long, and
                    // 700000 is above that.
                    binding->host_strides_in_bytes[0] = 2;
                    binding->host_strides_in_bytes[1] = 1300;
                    binding->host_strides_in_bytes[2] = 700000;
                  },
                  1300, 700000},
        ImageCase{
            "EverySecondPixel",
            [](auto*, auto* binding) { binding->host_strides_in_bytes[0] = 4; },
            0, 0},
        ImageCase{"PixelsAtTheEndsOfMemory",
                  [](auto*, auto* binding) {
                    // Counted in bits, this would overflow, so it has to be refused before it is
                    // multiplied.
                    binding->host_strides_in_bytes[0] =
                        std::numeric_limits<int64_t>::max();
                  },
                  0, 0},
        ImageCase{"RowsThatOverlap",
                  [](auto*, auto* binding) {
                    // A row needs 640 * 2 = 1280 bytes, so the last pixel would lie in the next
                    // one.
                    binding->host_strides_in_bytes[1] = 1278;
                  },
                  0, 0},
        ImageCase{"UpsideDown",
                  [](auto*, auto* binding) {
                    // The size is that of a dense row, and only the sign makes it impossible.
                    binding->host_strides_in_bytes[1] = -1280;
                  },
                  0, 0},
        ImageCase{"Huge",
                  [](auto* node, auto*) {
                    // The product of three such extents is 2^120. If it wrapped around in 64 bits
                    // it would be 0, and look small enough.
                    for (auto& dimension : node->parameter_type.shape.dimension)
                      dimension.extent = int64_t{1} << 40;
                  },
                  0, 0},
        ImageCase{"NarrowInMemory",
                  [](auto* node, auto*) {
                    // Strides follow the type in memory, not that of the program: 640 bytes for a
                    // row and 640 * 480 = 307200 for a plane. The next case leaves out the
                    // conversion and is refused for that.
                    node->storage.element_type = IMX_UINT8;
                    node->conversion = IMX_CONVERT_LOWBITS;
                  },
                  640, 307200},
        ImageCase{
            "NarrowInMemoryWithoutConversion",
            [](auto* node, auto*) { node->storage.element_type = IMX_UINT8; },
            0, 0},
        ImageCase{
            "Tiled",
            [](auto* node, auto*) { node->storage.layout = IMX_LAYOUT_TILED; },
            5120, 614400},
        ImageCase{"TilesOfWholePixels",
                  [](auto* node, auto*) {
                    // The fourth dimension must count, or else its extent would be ignored and
                    // this would be the case above. There, a row of tiles has 4 * 640 * 2 = 5120
                    // bytes, and 120 of them fill a plane.
                    node->storage.layout = IMX_LAYOUT_TILED;
                    node->parameter_type.shape.dimensions = 4;
                    node->parameter_type.shape.dimension[3].extent = 2;
                  },
                  0, 0},
        ImageCase{"TenBitsPacked",
                  [](auto* node, auto*) {
                    // 640 values of 10 bits are 800 bytes, and 480 such rows are 384000.
                    node->storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
                    node->conversion = IMX_CONVERT_LOWBITS;
                  },
                  800, 384000},
        ImageCase{"TenBitsInBrokenGroups",
                  [](auto* node, auto*) {
                    node->storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
                    node->conversion = IMX_CONVERT_LOWBITS;
                    // The last group of each row would have two values instead of four.
                    node->parameter_type.shape.dimension[0].extent = 638;
                  },
                  0, 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(DataBlobTest, HasEntriesAsWideAsTheMemory) {
  CompiledApplication application(korvane::PROGRAM_PISA);
  // Values then count as one byte whatever their type is, so the words of the memory decide on the
  // size.
  application.set_emulate_32bit_io(true);
  for (const auto type :
       {common::software::DATA_TYPE_INT8, common::software::DATA_TYPE_INT32}) {
    auto blob = std::make_unique<DataBlob>("table", "table");
    blob->set_data_type(type);
    ASSERT_TRUE(blob->SetExtents({5}).ok());
    // A blob without a location would be refused, as its entries take their width from the memory
    // there.
    ASSERT_TRUE(
        blob->AddIpuLocation({{{common::hardware::STP_NODE, 1},
                               common::hardware::STP_SCALAR_DATA_MEMORY},
                              0})
            .ok());
    application.AddDataBlob(std::move(blob));
  }
  ASSERT_TRUE(AllocateDataBlobs(&application).ok());
  for (const auto& blob : application.data_blobs()) {
    // Five entries of 2 bytes each, for the narrow type as well as for the wide one.
    EXPECT_EQ(blob->host_size_in_bytes(), 10u);
  }
  // The blob with 32 bits was added second. Without emulation its entries have 4 bytes, which
  // makes 20. Its buffer does not change, as this only describes it.
  const auto whole = DescribeDataBlob(*application.data_blobs()[1],
                                      /*emulate_32bit_io=*/false);
  ASSERT_TRUE(whole.ok()) << whole.status();
  EXPECT_EQ(whole->ComputeSize(), 20);
}

TEST(GraphImagesTest, HaveTheBordersOfTheirNodes) {
  using common::hardware::BufferPadding;
  using common::hardware::PaddingMethod;
  ImxNode node;
  node.parameter_type.shape.dimensions = 2;
  // 64 columns from -8 on, so the last one is 55.
  node.parameter_type.shape.dimension[0] = {IMX_ACTUAL_SIZE, 64, -8};
  node.parameter_type.shape.dimension[1] = {IMX_ACTUAL_SIZE, 48, 0};
  const base::ImageRegion image = {-8, 55, 0, 47};
  for (const auto& [mode, padding] :
       {std::pair(IMX_BORDER_ZERO,
                  BufferPadding{PaddingMethod::CONSTANT, 0, image}),
        {IMX_BORDER_CONSTANT, {PaddingMethod::CONSTANT, 7, image}},
        {IMX_BORDER_REPEAT_EDGE, {PaddingMethod::PERIODIC, 1, image}},
        {IMX_BORDER_PERIODIC, {PaddingMethod::PERIODIC, 2, image}}}) {
    // Each mode gets both the constant 7 and the period 2, so the padding shows which of them it
    // uses. A border of zeros takes neither, and a repeated edge has a period of 1.
    node.border = {mode, 7, 2};
    EXPECT_EQ(DescribeGraphImages({{"__in", &node}})->front().padding, padding)
        << mode;
  }
}

TEST(HardwareLimitsTest, AreAboutPlanesAndComponents) {
  const common::hardware::DmaConfig dma;
  ImxParameterType type;
  type.element_type = IMX_UINT16;
  ImxShape& shape = type.shape;
  shape.dimensions = 4;
  for (ImxDimension& dimension : shape.dimension) dimension.extent = 4;
  shape.dimension[0].extent = 1000;
  EXPECT_TRUE(IsWithinHardwareLimits(type, dma));
  type.element_type = IMX_UINT32;
  // Four components fit with 16 bits, but 32 bits halve the limit. Two still fit.
  EXPECT_FALSE(IsWithinHardwareLimits(type, dma));
  shape.dimension[3].extent = 2;
  EXPECT_TRUE(IsWithinHardwareLimits(type, dma));
  shape.dimension[3].extent = 5;
  EXPECT_FALSE(IsWithinHardwareLimits(type, dma));
  shape.dimensions = 3;
  // The extent of 5 is still there, but with three dimensions it no longer counts.
  EXPECT_TRUE(IsWithinHardwareLimits(type, dma));
  shape.dimension[2].extent = 65;
  EXPECT_FALSE(IsWithinHardwareLimits(type, dma));
}

}  // namespace
}  // namespace imx_internal
