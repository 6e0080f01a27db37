/*
 * Checks shapes, strides and their text against literal numbers, empty lists included. A log
 * capture catches the error that a refused batch causes.
 */
#include "pellux/interop/halide_tf_shared.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace pellux {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(HalideTfSharedTest, ImagesHaveTheirWidthFirst) {
  EXPECT_THAT(TfLiteDimsToBufferExtents({1, 192, 256, 3}, true),
              ElementsAre(256, 192, 3));
  // A batch that is kept ends up between height and channels.
  EXPECT_THAT(TfLiteDimsToBufferExtents({2, 192, 256, 3}, false),
              ElementsAre(256, 192, 2, 3));
  EXPECT_THAT(TfLiteDimsToBufferExtents({5}, false), ElementsAre(5));
  // Dropping the only dimension leaves nothing, which looks the same as a refusal.
  EXPECT_THAT(TfLiteDimsToBufferExtents({1}, true), IsEmpty());
  EXPECT_THAT(TfLiteDimsToBufferExtents({}, true), IsEmpty());
}

TEST(HalideTfSharedTest, SeveralImagesKeepTheirBatch) {
  // Created before the call, so that the error falls within its lifetime.
  const base::LogCapture log;
  EXPECT_THAT(TfLiteDimsToBufferExtents({2, 8, 8, 3}, true), IsEmpty());
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Cannot drop batch size if it's not 1. batch_size = 2"));
}

TEST(HalideTfSharedTest, ChannelsLieSideBySide) {
  EXPECT_THAT(BufferStridesForExtents({256, 192, 3}), ElementsAre(3, 768, 1));
  // 768 * 192 = 147456 elements separate two images of the batch.
  EXPECT_THAT(BufferStridesForExtents({256, 192, 2, 3}),
              ElementsAre(3, 768, 147456, 1));
  EXPECT_THAT(BufferStridesForExtents({5}), ElementsAre(1));
  EXPECT_THAT(BufferStridesForExtents({}), IsEmpty());
}

TEST(HalideTfSharedTest, WritesDimensions) {
  EXPECT_EQ(DimsToString({1, 224, 224, 3}), "(1, 224, 224, 3)");
  EXPECT_EQ(DimsToString({}), "()");
}

}  // namespace
}  // namespace pellux
