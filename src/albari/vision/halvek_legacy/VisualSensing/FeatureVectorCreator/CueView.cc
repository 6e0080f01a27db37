/*
 * Describes what an image shows at a cue, by wavelets or by a patch of pixels. A view first
 * reduces the cue's surface, and the pose if there is one, to a point and a 2 x 2 matrix from the
 * plane of the surface to the image. Both descriptions then use the inverse of this matrix,
 * vfv_jet to adapt its waves and vfv_patch to undo the slant, so that they depend less on how the
 * face is turned.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueView.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Gabor.h"

FACE_NAMESPACE_BEGIN

namespace {

// More than half a turn from one pixel to the next cannot be seen.
constexpr float kMaxWave = 3.141f;

float toRadians(float degreesA) {
  return static_cast<float>(degreesA * M_PI / 180);
}

// Drops the depth, as a projection along z does. A surface that is turned by 60 degrees around y
// keeps cos(60) = 0.5 of its width.
ets_Float2DMat inPlane(const ets_Float3DMat& matA) {
  return {matA.m[0][0], matA.m[0][1], matA.m[1][0], matA.m[1][1]};
}

// Turns what the matrix makes of the depth back towards the camera.
ets_Float3DMat limitDepth(const ets_Float3DMat& matA, float maxAngleA) {
  // The arc cosine below gives at most 180 degrees, so there is nothing to limit.
  if (maxAngleA >= 180) return matA;
  ets_Float3DVec depth = matA.column(2);
  // The matrix may scale as well as turn, and the arc cosine needs a length of 1.
  depth.normalize();
  const float excess =
      std::acos(std::clamp(depth.z, -1.f, 1.f)) - toRadians(maxAngleA);
  if (excess <= 0) return matA;
  // The axis lies in the image plane, across the depth, so the turn goes straight back and by the
  // excess alone. With a limit of 45 degrees, a surface at 60 is turned back by 15.
  ets_Float3DVec axis(-depth.y, depth.x, 0);
  return ets_Float3DMat().rotation(axis.normalize() * -excess) * matA;
}

}  // namespace

vfv_CueView::vfv_CueView(const vfv_CueInfo& cueA)
    : position(cueA.position), mat(inPlane(cueA.surfaceRotation())) {}

// The map only places the point; the matrix comes from the pose. The limit applies to the product,
// because what counts is how far the surface is turned from the camera, not the head.
vfv_CueView::vfv_CueView(const vfv_CueInfo& cueA, const ets_Float3DAlt& poseA,
                         const ets_VectorMap2D& mapA, float maxDepthAngleA)
    : position(mapA.mapVec(ets_Float2DVec(poseA.mapVec(cueA.position)))),
      mat(inPlane(
          limitDepth(poseA.mat * cueA.surfaceRotation(), maxDepthAngleA))) {}

ets_FloatVec vfv_jet(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                     const eim_ByteImage& imageA, const char* functionA) {
  const float logPrecision = cueA.logPrecision(functionA);
  // Waves must keep their phase at each point of the surface when mat moves the points, and that
  // takes the inverse transposed. On a surface squeezed to half its width, waves run twice as fast
  // in x.
  const ets_Float2DMat toImage = viewA.mat.inverted().transposed();
  const float firstAngle = toRadians(cueA.ang);
  // A spin of 4 gives steps of 45 degrees, or 22.5 if axp is 1. A negative spin gives negative
  // steps. A spin of 0 makes the step infinite, but then there are no directions to use it.
  const auto step =
      static_cast<float>(M_PI / cueA.spin * std::pow(0.5, double{cueA.axp}));
  ets_FloatVec jet;
  float k = cueA.k;
  for (int32 level = 0; level < cueA.levels; ++level, k *= cueA.factor) {
    float angle = firstAngle;
    for (int32 i = 0; i < cueA.directions(); ++i, angle += step) {
      ets_Float2DVec wave =
          toImage.mapVec({k * std::sin(angle), k * std::cos(angle)});
      wave.x = std::clamp(wave.x, -kMaxWave, kMaxWave);
      wave.y = std::clamp(wave.y, -kMaxWave, kMaxWave);
      jet.append(std::abs(vfv_Gabor::response(imageA, viewA.position, wave,
                                              cueA.sigma, logPrecision)));
    }
  }
  return jet;
}

ets_FloatVec vfv_normalizedJet(const vfv_CueInfo& cueA,
                               const vfv_CueView& viewA,
                               const eim_ByteImage& imageA,
                               const char* functionA) {
  if (cueA.sigma == 0) throw ert_Error("%s:\nsigma == 0", functionA);
  return vfv_jet(cueA, viewA, imageA, functionA).normalize();
}

eim_ByteImage vfv_patch(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                        const eim_ByteImage& imageA, const char* functionA) {
  if (!(cueA.radius >= 1)) throw ert_Error("%s:\nradius < 1", functionA);
  const int32 side = ebs_roundToInt32(2 * cueA.radius);
  const float center = static_cast<float>(side - 1) / 2;
  const ets_Float2DMat mat = viewA.mat.inverted();
  // Takes the cue's position to the middle of the patch. A radius of 4 gives a side of 8 and a
  // center of 3.5, so a cue at 32.5 covers pixels 29 to 36.
  const ets_Float2DAlt toPatch(
      ets_Float2DVec(center, center) - mat.mapVec(viewA.position), mat);
  eim_ByteImage patch;
  eim_filterWarp(patch, imageA, toPatch, side, side, 3, true, false);
  // Mirroring a cue negates its spin, so the patches of a cue and of its mirror image come out the
  // same way round and can be compared.
  if (cueA.spin < 0) patch.mirrorX();
  return patch;
}

FACE_NAMESPACE_END
