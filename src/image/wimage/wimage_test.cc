#include "image/wimage/wimage.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace {

constexpr int kMax = std::numeric_limits<int32_t>::max();

TEST(WImageDataUtilTest, SafeMultiplyLeavesOutTheLimitsThemselves) {
  int result = 0;
  EXPECT_TRUE(WImageDataUtil::SafeMultiply(46341, 46340, &result));
  EXPECT_EQ(result, 2147441940);
  EXPECT_TRUE(WImageDataUtil::SafeMultiply(-1, kMax, &result));
  EXPECT_FALSE(WImageDataUtil::SafeMultiply(1, kMax, &result));
  EXPECT_FALSE(WImageDataUtil::SafeMultiply(65536, 32768, &result));
  EXPECT_FALSE(WImageDataUtil::SafeMultiply(65536, -32768, &result));
}

TEST(WImageDataUtilTest, HeaderDescribesPackedRows) {
  WImageHeader header;
  ASSERT_TRUE(WImageDataUtil::InitImageHeader(
      7, 5, 2, WImageBufferC<int16_t, 2>::Depth(), &header));
  EXPECT_EQ(header.imageData, nullptr);
  EXPECT_EQ(header.width, 7);
  EXPECT_EQ(header.height, 5);
  EXPECT_EQ(header.nChannels, 2);
  EXPECT_EQ(header.widthStep, 28);
  EXPECT_EQ(static_cast<uint32_t>(header.depth), 0x80000010);
}

struct SizeCase {
  const char* name;
  int width, height, channels;
};

class ImpossibleSizeTest : public testing::TestWithParam<SizeCase> {};

TEST_P(ImpossibleSizeTest, IsRefusedAndChangesNothing) {
  const SizeCase& c = GetParam();
  WImageHeader* image = nullptr;
  ASSERT_TRUE(WImageDataUtil::TryAllocate(3, 2, 1, 32, &image));
  const WImageHeader before = *image;
  EXPECT_FALSE(
      WImageDataUtil::TryAllocate(c.width, c.height, c.channels, 32, &image));
  ASSERT_NE(image, nullptr);
  EXPECT_EQ(image->imageData, before.imageData);
  EXPECT_EQ(image->width, 3);
  EXPECT_EQ(image->height, 2);
  WImageDataUtil::ReleaseImage(&image);
  EXPECT_EQ(image, nullptr);
}

INSTANTIATE_TEST_SUITE_P(
    WImage, ImpossibleSizeTest,
    testing::Values(SizeCase{"NegativeWidth", -1, 5, 1},
                    SizeCase{"NegativeHeight", 5, -1, 1},
                    SizeCase{"NegativeChannels", 5, 5, -1},
                    SizeCase{"PixelTooLarge", 1, 1, kMax / 2},
                    SizeCase{"RowTooLong", kMax / 4 + 1, 0, 1},
                    SizeCase{"ImageTooLarge", 32768, 16384, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(WImageBufferTest, KeepsItsMemoryUnlessItGrows) {
  WImageBufferC<uint8_t, 1> image(640, 480);
  const uint8_t* const pixels = image.ImageData();
  image.Allocate(320, 240);
  EXPECT_EQ(image.ImageData(), pixels);
  EXPECT_EQ(image.WidthStep(), 320);
  image.Allocate(641, 480);
  EXPECT_EQ(image.Width(), 641);
  image.SetZero();  // Writes past the old memory, were it still in use.
  EXPECT_EQ(image.Row(479)[640], 0);
}

TEST(WImageBufferTest, MayHoldNoPixels) {
  WImageBufferC<float, 2> image;
  EXPECT_TRUE(image.IsNull());
  EXPECT_EQ(image.Width(), 0);
  image.SetZero();
  image.Allocate(0, 0);
  EXPECT_FALSE(image.IsNull());
  EXPECT_NE(image.ImageData(), nullptr);
  image.SetZero();
}

TEST(WImageBufferDeathTest, ImpossibleSizeEndsTheProcess) {
  WImageBufferC<float, 1> image;
  EXPECT_DEATH(image.Allocate(-3, 5), "TryAllocate");
}

class WImageViewTest : public testing::Test {
 protected:
  WImageViewTest() : memory_(40 * 60) {
    std::iota(memory_.begin(), memory_.end(), 0);
  }

  std::vector<int16_t> memory_;
};

TEST_F(WImageViewTest, OnlyAPositiveStepReplacesPackedRows) {
  EXPECT_EQ((WImageViewC<int16_t, 1>(memory_.data(), 20, 5)).WidthStep(), 40);
  EXPECT_EQ((WImageViewC<int16_t, 1>(memory_.data(), 20, 5, -4)).WidthStep(),
            40);
  const WImageViewC<int16_t, 1> wide(memory_.data(), 20, 5, 80);
  EXPECT_EQ(wide.WidthStep(), 80);
  EXPECT_EQ(wide.Row(2)[3], 83);
}

TEST_F(WImageViewTest, PartWritesThroughToItsImage) {
  WImageViewC<int16_t, 2> image(memory_.data(), 20, 60);
  WImageViewC<int16_t, 2> part(image, 5, 20, 15, 40);
  EXPECT_EQ(part.Row(1)[0], 21 * 40 + 10);
  part.SetZero();
  EXPECT_EQ(memory_[59 * 40 + 39], 0);
  EXPECT_EQ(memory_[59 * 40 + 9], 59 * 40 + 9);
  EXPECT_EQ(memory_[19 * 40 + 39], 19 * 40 + 39);
}

TEST_F(WImageViewTest, PartMustLieInside) {
  const WImageViewC<int16_t, 1> image(memory_.data(), 40, 60);
  using View = WImageViewC<int16_t, 1>;
  View(image, 10, 20, 30, 40);
  EXPECT_DEATH(View(image, 10, 20, 31, 40), "c \\+ width <= img->Width\\(\\)");
  EXPECT_DEATH(View(image, 10, 20, 30, 41),
               "r \\+ height <= img->Height\\(\\)");
  EXPECT_DEATH(View(image, -1, 20, 30, 40), "0 <= c");
  EXPECT_DEATH(View(image, 0, -1, 30, 40), "0 <= r");
  EXPECT_DEATH(View(image, 0, 0, -2, 4),
               "Negative size: width: -2, height: 4, channels: 1");
}

TEST_F(WImageViewTest, CopiesAreIndependentOfTheirSource) {
  auto source =
      std::make_unique<WImageViewC<int16_t, 1>>(memory_.data(), 40, 60);
  WImageViewC<int16_t, 1> copy(*source), assigned(nullptr, 0, 0);
  assigned = *source;
  source.reset();
  EXPECT_EQ(copy.Width(), 40);
  EXPECT_EQ(copy.Row(1)[2], 42);
  EXPECT_EQ(assigned.Row(1)[2], 42);
}

TEST_F(WImageViewTest, CopyFromRespectsBothSteps) {
  const WImageViewC<int16_t, 1> from(memory_.data(), 3, 2, 80);
  std::vector<int16_t> target(10, -1);
  WImageViewC<int16_t, 1> to(target.data(), 3, 2, 10);
  to.CopyFrom(from);
  EXPECT_EQ(target,
            (std::vector<int16_t>{0, 1, 2, -1, -1, 40, 41, 42, -1, -1}));
  WImageBufferC<int16_t, 1> narrow(2, 2);
  EXPECT_DEATH(narrow.CopyFrom(from), "Width\\(\\) == src.Width\\(\\)");
}

}  // namespace
