/*
 * Packs three parts, uploads them once and reads each back, to show that offsets, sizes and bytes
 * agree.
 */
#include "research/ombrin/flow/opengl31/shared_buffer.h"

#include <cstring>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::Each;

TEST(SharedBufferTest, PartsStartWhereShadersCanBindThem) {
  // GL calls need a current context, so the host comes first; being destroyed last, it also
  // outlives the buffers.
  const platform::EglTestHost host;
  GLint alignment = 0;
  glGetIntegerv(GL_SHADER_STORAGE_BUFFER_OFFSET_ALIGNMENT, &alignment);

  SharedBuffer shared;
  EXPECT_TRUE(shared.IsEmpty());
  const GlBuffer first = shared.Append(std::vector<uint8_t>(12, 1));
  // Its length is one alignment, so its end is already a boundary and the third part follows
  // without a gap.
  const GlBuffer second = shared.Append(std::vector<uint8_t>(alignment, 2));
  const GlBuffer third = shared.Append(std::vector<uint8_t>(20, 3));
  EXPECT_FALSE(shared.IsEmpty());
  GlBuffer all;
  ASSERT_TRUE(shared.Upload(&all).ok());

  EXPECT_EQ(first.offset(), 0);
  EXPECT_EQ(second.offset(), alignment);
  EXPECT_EQ(third.offset(), 2 * alignment);
  EXPECT_EQ(all.bytes_size(), 2 * alignment + 20);
  // Compares bit patterns, not floats: four bytes of 1 read as 0x01010101 in either byte order.
  const auto bits_of = [](const GlBuffer& buffer) {
    std::vector<uint32_t> bits(buffer.bytes_size() / sizeof(uint32_t));
    const std::vector<float> floats = ContentsOf(buffer);
    memcpy(bits.data(), floats.data(), buffer.bytes_size());
    return bits;
  };
  EXPECT_THAT(bits_of(first), Each(0x01010101));
  EXPECT_THAT(bits_of(second), Each(0x02020202));
  EXPECT_THAT(bits_of(third), Each(0x03030303));
  EXPECT_TRUE(third.BindRange(0).ok());
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
