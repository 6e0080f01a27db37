/*
 * Does the arithmetic of poses, in which rolls go round in a circle: differences of rolls pass
 * through vbs_wrapRoll, while tilt and pan are compared as plain numbers.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

float vbs_wrapRoll(float rollA) {
  // For 540 the remainder is -180, which the sign of the argument turns into 180.
  const float roll = std::remainder(rollA, 360.0f);
  // Half a turn stays on the side where it was.
  return std::abs(roll) == 180 ? std::copysign(roll, rollA) : roll;
}

void vbs_PoseRange::addRoll(float angleA) {
  roll = vbs_wrapRoll(roll + angleA);
}

void vbs_PoseRange::mirror(float angleA) {
  if (angleA != 0 && angleA != 90) {
    throw ert_Error(
        "void vlf_Specs::mirror( float angleA ):\nonly angle values 0, 90 "
        "are allowed");
  }
  pan = -pan;
  if (angleA == 0) {
    roll = -roll;
  } else {
    // Keeps the result within half a turn: 30 becomes 150, -30 becomes -150, and 0 becomes -180.
    roll = (roll > 0 ? 180.0f : -180.0f) - roll;
  }
}

// Compares the distance of the middles with the sum of both half widths. The other two limits
// apply where one range lies within the other: roll 0 +- 20 against -30 to 30 gives 50, cut to 40.
float vbs_PoseRange::rollOverlap(float startA, float extentA) const {
  const float reach = extentA / 2;
  const float distance = std::abs(vbs_wrapRoll(startA + reach - roll));
  return std::min({rollDev + reach - distance, 2 * rollDev, extentA});
}

bool vbs_PoseRange::matches(const vbs_PoseRange& rangeA,
                            float toleranceA) const {
  return std::abs(rangeA.tilt - tilt) <= tiltDev + toleranceA &&
         std::abs(rangeA.pan - pan) <= panDev + toleranceA &&
         std::abs(vbs_wrapRoll(rangeA.roll - roll)) <= rollDev + toleranceA;
}

FACE_NAMESPACE_END
