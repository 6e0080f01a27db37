/*
 * Checks that reversing twice restores a rotation and that anything else is reported on stdout.
 */
#include "pellux/base/image_rotation.h"

#include "gtest/gtest.h"

namespace pellux {
namespace {

TEST(ReverseRotationTest, UndoesEveryRotation) {
  // The loop below would also pass if values came back unchanged; this line rules that out.
  EXPECT_EQ(ReverseRotation(kRotate90Clockwise), kRotate90CounterClockwise);
  for (const RotationType rotation : {kRotate90Clockwise, kRotate180,
                                      kRotate90CounterClockwise, kNoRotation}) {
    EXPECT_EQ(ReverseRotation(ReverseRotation(rotation)), rotation);
  }
}

TEST(ReverseRotationTest, OtherValuesAreReported) {
  // 4 is kUnknownRotation itself, while 7 and -1 have no enumerator.
  for (const int value : {4, 7, -1}) {
    testing::internal::CaptureStdout();
    EXPECT_EQ(ReverseRotation(static_cast<RotationType>(value)),
              kUnknownRotation);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "ERROR: ReverseRotation: Bad rotation value.\n");
  }
}

}  // namespace
}  // namespace pellux
