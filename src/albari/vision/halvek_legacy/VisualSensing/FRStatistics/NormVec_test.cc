/*
 * Checks vfs_normVec with uniform, two-valued and empty images.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"

#include <gmock/gmock.h>

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;

TEST(NormVecTest, LeavesBrightnessAndContrastOut) {
  eim_ByteImage image(2, 2);
  image.fill(7);
  EXPECT_THAT(vfs_normVec(image), Each(0));
  image.pixel(0, 0) = 17;
  image.pixel(1, 1) = 17;
  // The mean is 12, so the differences are 5 and -5, and their length is 10.
  EXPECT_THAT(vfs_normVec(image), ElementsAre(0.5f, -0.5f, -0.5f, 0.5f));
  EXPECT_EQ(vfs_normVec(eim_ByteImage()).size(), 0);
}

}  // namespace

FACE_NAMESPACE_END
