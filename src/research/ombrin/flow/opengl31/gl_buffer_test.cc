/*
 * Checks GlBuffer against a real GL context: size limits, views into a part, ownership and
 * rounding of sizes. The fixture's host makes the context and outlives the buffers of each test
 * body; the last test does without it on purpose.
 */
#include "research/ombrin/flow/opengl31/gl_buffer.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

class GlBufferTest : public testing::Test {
 private:
  const platform::EglTestHost host_;
};

TEST_F(GlBufferTest, TakesAndGivesWhatFits) {
  const GlBuffer buffer = MakeBuffer({1, 2, 3, 4});
  EXPECT_EQ(buffer.bytes_size(), 16);
  EXPECT_TRUE(buffer.Write({7, 8}).ok());
  EXPECT_THAT(ContentsOf(buffer), ElementsAre(7, 8, 3, 4));

  // Both refusals come before any GL call, so the contents checked below are unchanged.
  EXPECT_EQ(buffer.Write({1, 2, 3, 4, 5}).message(),
            "Write to buffer failed. Source data is larger than buffer.");
  std::vector<float> short_data(3);
  EXPECT_EQ(buffer.Read(absl::MakeSpan(short_data)).message(),
            "Read from buffer failed. Destination data is shorter than "
            "buffer.");
  EXPECT_THAT(ContentsOf(buffer), ElementsAre(7, 8, 3, 4));
}

TEST_F(GlBufferTest, ViewTouchesOnlyItsPart) {
  const GlBuffer buffer = MakeBuffer({1, 2, 3, 4});
  {
    // Bytes 4 to 11, which are the second and third float. The view owns nothing, so the buffer is
    // still there after its end.
    const GlBuffer view(buffer.id(), 4, 8);
    EXPECT_TRUE(view.Write({8, 9}).ok());
    EXPECT_FALSE(view.Write({8, 9, 10}).ok());
    EXPECT_THAT(ContentsOf(view), ElementsAre(8, 9));
  }
  EXPECT_THAT(ContentsOf(buffer), ElementsAre(1, 8, 9, 4));
}

TEST_F(GlBufferTest, OwnerDeletesItOnce) {
  GLuint id;
  {
    GlBuffer first = MakeBuffer({1});
    id = first.id();
    GlBuffer second = MakeBuffer({2});
    const GLuint replaced = second.id();
    // Deletes the buffer that `second` had and leaves `first` without one, so that at the end of
    // the block only `second` deletes.
    second = std::move(first);
    EXPECT_FALSE(glIsBuffer(replaced));
    EXPECT_TRUE(glIsBuffer(id));
    EXPECT_THAT(ContentsOf(second), ElementsAre(1));
  }
  EXPECT_FALSE(glIsBuffer(id));
}

TEST_F(GlBufferTest, HasRoomForWholeSlices) {
  GlBuffer buffer;
  ASSERT_TRUE(
      CreatePHWC4BufferFromTensorRef({"image", {1, 3, 2, 5}}, &buffer).ok());
  // Five channels need two slices of four, hence 8.
  EXPECT_EQ(buffer.bytes_size(), 3 * 2 * 8 * sizeof(float));
}

TEST_F(GlBufferTest, OnlyWholeFloatsCanBeRead) {
  GlBuffer buffer;
  const std::vector<uint8_t> data(6);
  ASSERT_TRUE(CreateConstantStorageBuffer(data, &buffer).ok());
  // Two floats are 8 bytes and enough for the 6, so the check for length passes and the one for
  // whole floats answers.
  std::vector<float> floats(2);
  EXPECT_EQ(buffer.Read(absl::MakeSpan(floats)).message(),
            "Buffer is not aligned");
}

// Without a context, mapping yields null and no GL error, so only the check of the pointer can
// report the failure.
TEST(GlBufferWithoutContextTest, ReadsNothing) {
  const GlBuffer buffer(/*id=*/1, /*offset=*/0, /*bytes_size=*/4);
  std::vector<float> data(1);
  EXPECT_EQ(buffer.Read(absl::MakeSpan(data)).error_code(),
            util::error::INTERNAL);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
