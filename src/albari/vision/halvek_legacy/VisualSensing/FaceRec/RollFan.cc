/*
 * Finds tilted heads by turning the picture through a fan of angles and running an upright
 * detector on each turn. setReach lays out the fan evenly about 0, in degrees; vfr_findRolled
 * walks it, has vfr_rotateImage turn the picture in radians, and maps the heads found back.
 * Neighbouring steps may find the same head, so overlaps are merged at the end.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/RollFan.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kDegree = 3.14159265f / 180;
// Tenths of a degree all round. Each is a search of its own.
constexpr int32 kMaxStepsToEachSide = 1800;

}  // namespace

void vfr_RollFan::setReach(float angleA, const char* signatureA) {
  constexpr float kMaxAngle = 180;
  // Negated so that NaN, which fails every comparison, is refused too.
  if (!(angleA >= 0)) {
    throw ert_Error("%s:\nroll angle must be positive or zero", signatureA);
  }
  if (angleA > 0 && step == 0) {
    throw ert_Error(
        "%s:\nmodule is not configured for roll adjustment (slantStepAngleDegE "
        "== 0)",
        signatureA);
  }
  // At the default step, 45 gives 2 steps to each side, so 5 from -45 to 45. An angle of 10 rounds
  // to none.
  const int32 stepsToEachSide =
      angleA > 0 ? ebs_roundToInt32(std::min(angleA, kMaxAngle) / step) : 0;
  if (stepsToEachSide > kMaxStepsToEachSide) {
    throw ert_Error("%s:\nroll step %g is too small", signatureA, step);
  }
  steps = stepsToEachSide > 0 ? 2 * stepsToEachSide + 1 : 0;
  start = stepsToEachSide > 0 ? -step * static_cast<float>(stepsToEachSide) : 0;
}

ets_Float2DAlt vfr_rotateImage(const eim_ByteImage& imageA,
                               eim_ByteImage& targetA, float angleA) {
  const int32 width = imageA.width();
  const int32 height = imageA.height();
  ets_Float2DAlt alt;
  alt.setRotation(angleA, {static_cast<float>(width >> 1),
                           static_cast<float>(height >> 1)});
  ets_Float2DVec min = alt.mapVec({0, 0});
  ets_Float2DVec max = min;
  for (const int32 x : {0, width}) {
    for (const int32 y : {0, height}) {
      const ets_Float2DVec corner =
          alt.mapVec({static_cast<float>(x), static_cast<float>(y)});
      min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
      max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
    }
  }
  // Moves the turned corners so that their box starts at 0, 0, or parts would fall outside the
  // target. At a quarter turn, 100 x 50 becomes 50 x 100.
  alt.vec = alt.vec - min;
  targetA.warp(imageA, alt, ebs_roundToInt32(max.x - min.x),
               ebs_roundToInt32(max.y - min.y));
  return alt;
}

vde_DetInfoArr vfr_findRolled(
    const eim_ByteImage& imageA, const vfr_RollFan& fanA, int32 widthA,
    int32 heightA,
    const std::function<void(const eim_ByteImage&, vde_DetInfoArr&)>&
        findUprightA) {
  constexpr float kMaxOverlap = 0.25f;
  // The fields of a fan can also be set without setReach, so its limit is checked again.
  if (fanA.steps > 2 * kMaxStepsToEachSide + 1) {
    throw ert_Error("vfr_findRolled:\n%i rolls are too many", fanA.steps);
  }
  vde_DetInfoArr all;
  eim_ByteImage turned;
  for (int32 i = 0; i < fanA.steps; ++i) {
    const float angle =
        fanA.start * kDegree + static_cast<float>(i) * (fanA.step * kDegree);
    // Rounding can leave the middle step slightly off 0.
    const bool isTurned = std::abs(angle) >= 0.0001f;
    ets_Float2DAlt toImage;
    toImage.setIdentity();
    if (isTurned) toImage = vfr_rotateImage(imageA, turned, angle).inverse();
    vde_DetInfoArr found;
    findUprightA(isTurned ? turned : imageA, found);
    for (vde_DetInfo& info : found) {
      const ets_Float3DVec center = vde_ulsToCenter(info.uls, widthA, heightA);
      const ets_Float2DVec mapped = toImage.mapVec({center.x, center.y});
      info.uls =
          vde_centerToUls({mapped.x, mapped.y, center.z}, widthA, heightA);
      // The turn that sets a head upright is opposite to its tilt.
      info.roll = -angle / kDegree;
      all.append(info);
    }
  }
  all.mergeOverlaps(kMaxOverlap, widthA, heightA);
  return all;
}

FACE_NAMESPACE_END
