/*
 * Checks the arithmetic of poses with tables of cases, most of them near half a turn, where angles
 * change their sign. Results are compared exactly, as the angles chosen leave no rounding.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

vbs_PoseRange range(float rollA, float rollDevA) {
  vbs_PoseRange range;
  // Not 0, so that mirroring shows in its sign. Being the same in each range, it does not decide
  // whether two of them match.
  range.pan = 20;
  range.roll = rollA;
  range.rollDev = rollDevA;
  return range;
}

struct MirrorCase {
  float angle, roll, mirrored;
};

TEST(PoseRangeTest, Mirrors) {
  for (const auto& [angle, roll, mirrored] :
       {MirrorCase{0, 30, -30}, MirrorCase{90, 30, 150},
        MirrorCase{90, -30, -150}, MirrorCase{90, 0, -180}}) {
    vbs_PoseRange turned = range(roll, 0);
    turned.mirror(angle);
    EXPECT_EQ(turned.pan, -20);
    EXPECT_EQ(turned.roll, mirrored) << angle << " " << roll;
  }
  EXPECT_THROW(range(0, 0).mirror(45), ert_Error);
}

TEST(PoseRangeTest, AddsRolls) {
  // Borrows MirrorCase for three other numbers, which are bound by position: the roll, what is
  // added, and the sum.
  for (const auto& [roll, added, sum] :
       {MirrorCase{135, 90, -135}, MirrorCase{90, 90, 180},
        MirrorCase{-90, -90, -180}, MirrorCase{180, 90, -90}}) {
    vbs_PoseRange turned = range(roll, 0);
    turned.addRoll(added);
    EXPECT_EQ(turned.roll, sum) << roll << " " << added;
  }
}

struct OverlapCase {
  float roll, rollDev, start, extent, overlap;
};

TEST(PoseRangeTest, TellsWhatItSharesWithARangeOfRolls) {
  // A negative result is the gap: roll 90 +- 20 begins at 70, which is 40 past the end of -30 to
  // 30. The last case crosses half a turn: the middles 170 and -157.5 are 32.5 apart, and 20 +
  // 22.5 - 32.5 leaves 10.
  for (const auto& [roll, rollDev, start, extent, overlap] :
       {OverlapCase{0, 20, -30, 60, 40}, OverlapCase{90, 20, -30, 60, -40},
        OverlapCase{0, 10, 5, 1, 1}, OverlapCase{0, 0, -180, 360, 0},
        OverlapCase{180, 20, -180, 360, 20}, OverlapCase{-150, 15, 135, 90, 30},
        OverlapCase{170, 20, -180, 45, 10}}) {
    EXPECT_EQ(range(roll, rollDev).rollOverlap(start, extent), overlap)
        << roll << " " << start;
  }
}

TEST(PoseRangeTest, MatchesWhatIsClose) {
  // A middle right on the border still counts.
  EXPECT_TRUE(range(0, 10).matches(range(10, 0), 0));
  EXPECT_FALSE(range(0, 10).matches(range(10.2f, 0), 0.1f));
  // From 180 to -150 it is 30 degrees the short way, within 45.
  EXPECT_TRUE(range(180, 45).matches(range(-150, 15), 0));
  vbs_PoseRange tilted = range(0, 0);
  tilted.tilt = 1;
  EXPECT_FALSE(range(0, 10).matches(tilted, 0.1f));
}

}  // namespace

FACE_NAMESPACE_END
