/*
 * Sends a table of layouts through strides, sizes and a round trip of their components, and then
 * pins down single rules with fixed numbers: bit positions, packing, swizzling, allocation and
 * printing. Linear() builds a description with a given encoding, and InMemory() points a copy of
 * it at a vector, so the vector owns those bytes and FreeHostMemory() is not called for them. The
 * death tests match the text of failing checks and so depend on its wording.
 */
#include "korvane/interfaces/software/buffer_description.h"

#include <cstring>
#include <sstream>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace common::software {
namespace {

BufferDescription Linear(BufferEncoding encoding, int64_t width, int64_t height,
                         int64_t components) {
  BufferDescription buffer;
  buffer.width = width;
  buffer.height = height;
  buffer.components_per_plane = components;
  buffer.encoding = encoding;
  // Only the flat encoding derives its pixel group from this, but ComputeStrides() wants at least
  // 8 for the others too.
  buffer.bits_per_component = encoding == BUFFER_ENCODING_RAW12 ? 12 : 10;
  buffer.ComputeStrides();
  return buffer;
}

// Lets the description look into bytes that the test owns.
BufferDescription InMemory(BufferDescription buffer,
                           std::vector<uint8_t>* bytes) {
  // Must come before data(), as growing can move the bytes. For the same reason the vector may not
  // grow while the description is in use.
  bytes->resize(buffer.ComputeSize());
  buffer.memory_space = BUFFER_MEMORY_SPACE_HOST;
  buffer.base_address = reinterpret_cast<uintptr_t>(bytes->data());
  return buffer;
}

// What ComputeStrides() and ComputeSize() should give, in bytes. The name becomes part of the
// test's name, so it may hold only letters, digits and underscores.
struct LayoutCase {
  const char* name;
  BufferDescription buffer;
  int64_t row_stride, plane_stride, size;
};

class LayoutTest : public testing::TestWithParam<LayoutCase> {};

TEST_P(LayoutTest, HasStridesAndSize) {
  const LayoutCase& c = GetParam();
  EXPECT_EQ(c.buffer.row_stride_in_bytes, c.row_stride);
  EXPECT_EQ(c.buffer.plane_stride_in_bytes, c.plane_stride);
  EXPECT_EQ(c.buffer.ComputeSize(), c.size);
}

// Whatever the layout, no component may share bits with another.
TEST_P(LayoutTest, KeepsAllComponentsApart) {
  std::vector<uint8_t> bytes;
  const BufferDescription image = InMemory(GetParam().buffer, &bytes);
  // Neighbours in x, y and component differ, and the values fit into 8 bits, which is less than
  // the narrowest component in the table.
  const auto value_of = [](int64_t x, int64_t y, int64_t component) {
    return (1 + x + 7 * y + 31 * component) % 256;
  };
  const auto visit = [&image](auto visitor) {
    for (int64_t c = 0; c < image.GetTotalComponents(); ++c) {
      for (int64_t y = 0; y < image.height; ++y) {
        for (int64_t x = 0; x < image.width; ++x) visitor(x, y, c);
      }
    }
  };
  // Writes the whole image before reading it. If each value were read back at once, a later write
  // that damages it would go unnoticed.
  visit([&](int64_t x, int64_t y, int64_t c) {
    image.WriteComponent(x, y, c, value_of(x, y, c));
  });
  visit([&](int64_t x, int64_t y, int64_t c) {
    EXPECT_EQ(image.ReadComponent(x, y, c), value_of(x, y, c))
        << x << "," << y << "," << c;
  });
}

// OneRow has 3 * 10 = 30 bits and rounds up to 4 bytes. Raw10Pairs has 4 pixels with 2 values,
// which are two groups of 5 bytes. Raw12 has two groups of 3.
INSTANTIATE_TEST_SUITE_P(
    BufferDescription, LayoutTest,
    testing::Values(
        LayoutCase{"OneRow", BufferDescription(3, 10), 4, 4, 4},
        LayoutCase{"Flat",
                   BufferDescription(BUFFER_LAYOUT_LINEAR, 5, 3, 2, 10, 3), 19,
                   57, 114},
        LayoutCase{"Raw10", Linear(BUFFER_ENCODING_RAW10, 8, 2, 1), 10, 20, 20},
        LayoutCase{"Raw10Pairs", Linear(BUFFER_ENCODING_RAW10, 4, 2, 2), 10, 20,
                   20},
        LayoutCase{"Raw12", Linear(BUFFER_ENCODING_RAW12, 4, 2, 1), 6, 12, 12},
        LayoutCase{"Tiled",
                   BufferDescription(BUFFER_LAYOUT_TILED, 10, 6, 1, 16, 1), 96,
                   192, 192},
        LayoutCase{"TiledPlanesInterleaved",
                   BufferDescription(BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED, 10,
                                     6, 3, 16, 1),
                   288, 32, 576}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(BufferDescriptionTest, FindsBitsOfComponents) {
  int64_t offset, count;
  BufferDescription(BUFFER_LAYOUT_LINEAR, 5, 3, 2, 10, 3)
      .GetComponentBitRange(4, 2, 5, &offset, &count);
  // Component 5 is the third of plane 1. The plane starts at byte 57 and row 2 lies 38 bytes
  // further, which makes 760 bits; 4 pixels of 30 bits and 2 components of 10 add 140.
  EXPECT_EQ(offset, 900);
  EXPECT_EQ(count, 10);
  // The tile starts 8 * 32 bytes into the second row of tiles, at 288 + 256 = 544 bytes or 4352
  // bits. Pixel (1, 1) of the tile is its number 5 and adds 80 bits.
  EXPECT_EQ(
      BufferDescription(BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED, 10, 6, 3, 16, 1)
          .GetBitOffset(9, 5, 2),
      4432);
}

TEST(BufferDescriptionTest, AlphaHasTwoBitsOnEitherSide) {
  for (const BufferEncoding encoding :
       {BUFFER_ENCODING_RGBA1010102, BUFFER_ENCODING_ARGB2101010}) {
    std::vector<uint8_t> bytes;
    const BufferDescription image = InMemory(Linear(encoding, 2, 1, 4), &bytes);
    // The second pixel shows that pixels are 4 bytes apart. The values set the top bits of each
    // colour, so one that is cut short or shifted would show.
    for (int c = 0; c < 3; ++c) image.WriteComponent(1, 0, c, 0x300 + c);
    image.WriteComponent(1, 0, 3, 3);
    uint32_t pixel;
    std::memcpy(&pixel, &bytes[4], sizeof(pixel));
    const uint32_t colours = 0x300 | 0x301 << 10 | 0x302 << 20;
    EXPECT_EQ(pixel, encoding == BUFFER_ENCODING_RGBA1010102
                         ? colours | 3u << 30
                         : colours << 2 | 3);
  }
}

TEST(BufferDescriptionTest, RawValuesKeepTheirLowBitsInTheLastByte) {
  std::vector<uint8_t> bytes;
  const BufferDescription raw10 =
      InMemory(Linear(BUFFER_ENCODING_RAW10, 4, 1, 1), &bytes);
  // As long as InMemory() made it. A longer list could move the bytes and leave base_address
  // behind.
  bytes = {0, 0x81, 0, 0, 0x0c};
  EXPECT_EQ(raw10.ReadComponent(1, 0, 0), 0x81 * 4 + 3);
  // Splits into a high byte 0xff and low bits 01, which go to bits 6 and 7 of the last byte. The
  // 0x0c already there belongs to value 1 and has to survive.
  raw10.WriteComponent(3, 0, 0, 0x3fd);
  EXPECT_THAT(bytes, testing::ElementsAre(0, 0x81, 0, 0xff, 0x4c));
}

TEST(BufferDescriptionTest, OnlyReadingSwizzles) {
  std::vector<uint8_t> bytes;
  BufferDescription image = InMemory(BufferDescription(1, 16), &bytes);
  image.swizzle = BUFFER_SWIZZLE_BIG_ENDIAN;
  // Stored low byte first despite the swizzle, and turned round when read. With a swizzle, a value
  // therefore does not come back as it was written.
  image.WriteComponent(0, 0, 0, 0x1234);
  EXPECT_THAT(bytes, testing::ElementsAre(0x34, 0x12));
  EXPECT_EQ(image.ReadComponent(0, 0, 0), 0x3412);
}

TEST(BufferDescriptionTest, StoresNegativeNumbersAsTheirLowBits) {
  std::vector<uint8_t> bytes;
  const BufferDescription image = InMemory(BufferDescription(2, 8), &bytes);
  image.WriteComponent(0, 0, 0, -1);
  // The least number that 8 bits take. It reads back as 128, not as -128.
  image.WriteComponent(1, 0, 0, -128);
  EXPECT_EQ(image.ReadComponent(0, 0, 0), 0xff);
  EXPECT_EQ(image.ReadComponent(1, 0, 0), 0x80);
}

TEST(BufferDescriptionTest, ReachesOtherMemoriesThroughFunctions) {
  std::vector<uint8_t> device(64);
  BufferDescription image(2, 16);
  image.memory_space = BUFFER_MEMORY_SPACE_IPU;
  // The functions get addresses with this already added, so the second pixel of 2 bytes is at 32 +
  // 2 = 34.
  image.base_address = 32;
  const auto read = [&](uint64_t address, int32_t size, uint8_t* bytes) {
    std::memcpy(bytes, &device[address], size);
  };
  const auto write = [&](uint64_t address, int32_t size, const uint8_t* bytes) {
    std::memcpy(&device[address], bytes, size);
  };
  image.WriteComponent(1, 0, 0, 0x1234, read, write);
  EXPECT_EQ(device[34], 0x34);
  EXPECT_EQ(image.ReadComponent(1, 0, 0, read), 0x1234);
}

TEST(BufferDescriptionTest, UsesItsLastRowUpToTheLastPixel) {
  BufferDescription image(5, 3, 2, 16);
  // Wider than needed: a row fills 10 of its 64 bytes, and three rows fill 192 of the 200 of a
  // plane.
  image.row_stride_in_bytes = 64;
  image.plane_stride_in_bytes = 200;
  EXPECT_EQ(image.ComputeUsedSize(), 200 + 2 * 64 + 10);
  // Two rows of two tiles.
  image = BufferDescription(BUFFER_LAYOUT_TILED, 5, 7, 1, 16, 1);
  image.row_stride_in_bytes = 256;
  EXPECT_EQ(image.ComputeUsedSize(), 256 + 2 * 32);
}

TEST(BufferDescriptionTest, AllocatesAgainAfterFreeing) {
  BufferDescription image(16, 16, 3, 8);
  // The second round would fail the checks of AllocateHostMemory() if freeing left the address or
  // the memory space behind.
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(image.AllocateHostMemory());
    image.WriteComponent(15, 15, 2, i);
    const BufferDescription copy = image.CopyLayout();
    EXPECT_EQ(copy.GetBaseAddressAsPointer(), nullptr);
    EXPECT_EQ(copy.ComputeSize(), image.ComputeSize());
    image.FreeHostMemory();
  }
}

// Sanitizers stop at such sizes.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST(BufferDescriptionTest, RefusesMoreThanThereIs) {
  // On a 64-bit host, 2^60 bytes still fit into ptrdiff_t, so it is the allocation itself that has
  // to fail and be reported.
  BufferDescription image(int64_t{1} << 30, int64_t{1} << 30, 1, 8);
  EXPECT_FALSE(image.AllocateHostMemory());
  EXPECT_EQ(image.memory_space, BUFFER_MEMORY_SPACE_NONE);
}
#endif

TEST(BufferDescriptionTest, PrintsSizeStridesAndPlace) {
  BufferDescription image(4, 3, 1, 8);
  image.memory_space = BUFFER_MEMORY_SPACE_IPU;
  image.base_address = 255;
  std::ostringstream text;
  text << image;
  // The bits are those of a component and of a pixel group; the 4 and 12 after them are strides in
  // bytes. The address appears twice, in hexadecimal and in decimal.
  EXPECT_EQ(text.str(),
            "dim:4/3/1/1 bits:8/8/4/12 LINEAR UNORM FLAT @ 0xff IPU (255)");
}

TEST(BufferDescriptionDeathTest, RefusesWhatLayoutsCannotHold) {
  EXPECT_DEATH(BufferDescription(4, 7), "bits_per_component >= 8");
  EXPECT_DEATH(Linear(BUFFER_ENCODING_RAW12, 3, 1, 1),
               "width % pixelgroup_size_in_pixels == 0");
  EXPECT_DEATH(BufferDescription(BUFFER_LAYOUT_TILED, 4, 4, 1, 8, 2),
               "components_per_plane == 1");
  EXPECT_DEATH(BufferDescription(BUFFER_LAYOUT_TILED, 4, 4, 1, 10, 1),
               "bits_per_component % 8 == 0");
  BufferDescription fixed(4, 8);
  // Set only now, because the constructor itself calls ComputeStrides().
  fixed.manually_configured = true;
  EXPECT_DEATH(fixed.ComputeStrides(), "configured manually");
  EXPECT_DEATH((void)BufferDescription().AllocateHostMemory(),
               "pixelgroup_stride_in_bits != 0");
}

TEST(BufferDescriptionDeathTest, RefusesAccessOutsideTheImage) {
  std::vector<uint8_t> bytes;
  const BufferDescription image = InMemory(BufferDescription(4, 8), &bytes);
  // The pattern is a regular expression, so the brackets need escaping.
  EXPECT_DEATH(image.ReadComponent(4, 0, 0), "Co-ordinates: \\(4,0,0\\)");
  EXPECT_DEATH(image.WriteComponent(0, -1, 0, 0), "Co-ordinates: \\(0,-1,0\\)");
  // One past the greatest number for 8 bits, and below it one less than the least.
  EXPECT_DEATH(image.WriteComponent(0, 0, 0, 256), "value < 1ll << bit_count");
  EXPECT_DEATH(image.WriteComponent(0, 0, 0, -129), "value >= -");
}

}  // namespace
}  // namespace common::software
