/*
 * Checks that a taken number refuses a second object of the same kind and still leads to the
 * first, and that buffers and textures are numbered apart from each other. The tests make no GL
 * context.
 */
#include "research/ombrin/flow/opengl31/gl_object_table.h"

#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

TEST(GlObjectTableTest, FirstObjectKeepsItsNumber) {
  GlObjectTable table;
  EXPECT_TRUE(table.RegisterBuffer(5, GlBuffer(0, 0, 8)).ok());
  // Differs from the first buffer in its size, so that the 8 found below proves that nothing was
  // replaced.
  const util::Status status = table.RegisterBuffer(5, GlBuffer(0, 0, 16));
  EXPECT_EQ(status.error_code(), util::error::ALREADY_EXISTS);
  EXPECT_EQ(status.message(),
            "Buffer with the same id is already registered: 5");
  ASSERT_NE(table.LookupBuffer(5), nullptr);
  EXPECT_EQ(table.LookupBuffer(5)->bytes_size(), 8);
  EXPECT_EQ(table.LookupBuffer(4), nullptr);
}

TEST(GlObjectTableTest, TexturesAndBuffersDoNotMeet) {
  GlObjectTable table;
  EXPECT_TRUE(table.RegisterTexture(1, GlTexture()).ok());
  EXPECT_EQ(table.LookupBuffer(1), nullptr);
  EXPECT_TRUE(table.RegisterBuffer(1, GlBuffer()).ok());
  // The number is now taken in both maps, and the message must name the right kind.
  EXPECT_EQ(table.RegisterTexture(1, GlTexture()).message(),
            "Texture with the same id is already registered: 1");
  EXPECT_NE(table.LookupTexture(1), nullptr);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
