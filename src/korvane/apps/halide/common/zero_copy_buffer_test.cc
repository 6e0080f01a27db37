#include "korvane/apps/halide/common/zero_copy_buffer.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_imx.h"

namespace korvane::halide {
namespace {

using testing::ElementsAreArray;

struct ShapeCase {
  const char* name;
  ZeroCopyShape shape;
  std::vector<int> strides;
};

template <typename T>
void ExpectStrides(const ShapeCase& c) {
  Halide::Runtime::Buffer<T> buffer;
  ASSERT_TRUE(MakeZeroCopyIpuBuffer(c.shape, &buffer));
  std::vector<int> strides;
  for (int i = 0; i < buffer.dimensions(); ++i) {
    strides.push_back(buffer.dim(i).stride());
  }
  EXPECT_THAT(strides, ElementsAreArray(c.strides)) << c.name;
  EXPECT_EQ(buffer.dim(0).min(), -c.shape.margin);
  // All of it can be used, margins included.
  buffer.fill(7);
}

TEST(ZeroCopyBufferTest, RowsBeginAtMultiplesOf64Bytes) {
  ipu_runtime::FakeImx fake;
  ExpectStrides<uint8_t>({"Plain", {100, 50}, {1, 128}});
  ExpectStrides<uint8_t>({"Margin", {100, 50, 0, 0, 4}, {1, 128}});
  ExpectStrides<uint8_t>(
      {"Interleaved", {100, 50, 2, 0, 0, true}, {2, 256, 1}});
  ExpectStrides<uint8_t>(
      {"OneInterleaved", {100, 50, 1, 0, 0, true}, {1, 128, 1}});
  ExpectStrides<int16_t>({"Planes", {100, 50, 3}, {1, 128, 6400}});
  ExpectStrides<int16_t>(
      {"FourDimensions", {100, 50, 3, 2}, {1, 128, 6400, 19200}});
  EXPECT_EQ(fake.CountObjects(), 0);
}

TEST(ZeroCopyBufferTest, HasNothingWithoutMemory) {
  ipu_runtime::FakeImx fake;
  Halide::Runtime::Buffer<uint8_t> buffer;
  EXPECT_FALSE(MakeZeroCopyIpuBuffer({1 << 20, 1 << 20}, &buffer));
  EXPECT_FALSE(MakeZeroCopyIpuBuffer({0, 5}, &buffer));
  fake.FailAlways("ImxLockDeviceBuffer", IMX_FAILURE);
  EXPECT_FALSE(MakeZeroCopyIpuBuffer({64, 64}, &buffer));
  EXPECT_EQ(buffer.data(), nullptr);
  EXPECT_EQ(fake.CountObjects(), 0);
}

TEST(FixedToFloatTest, MovesThePoint) {
  EXPECT_EQ(FixedToFloat(384, 8), 1.5f);
  EXPECT_EQ(FixedToFloat(-24, 4), -1.5f);
}

}  // namespace
}  // namespace korvane::halide
