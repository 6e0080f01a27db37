/*
 * Slides a window over an image in rising scales and lets features judge each place by tables of
 * sums. assign() copies the region into a new State and has to come before any question about
 * places. next() then moves on to a lower strip or to the next scale, and both call sumUp() for
 * the part they arrive at. Features get the inverse of the window's standard deviation along with
 * the window, so contrast is settled here before they are asked. The same inverse goes to the roll
 * estimator, which tries its features in quarter turns.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

#include <cmath>
#include <limits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Scan.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Variants.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of the pixels, times the square of their number.
float varianceOf(const vbs_Window& windowA, int32 widthA, int32 heightA) {
  // Doubles, since the products grow far beyond what a float holds exactly, and the difference of
  // two large, close numbers would lose its digits.
  const auto sum = static_cast<double>(windowA.sum(0, 0, widthA, heightA));
  const auto sqSum = static_cast<double>(windowA.sqSum(0, 0, widthA, heightA));
  return static_cast<float>(1.0 * widthA * heightA * sqSum - sum * sum);
}

// Gives the feature the window that it needs. False if there is no room for it.
bool fit(const vpf_Feature& featureA, vlf_Patch& patchA) {
  // May change the patch, so callers pass a copy of their own.
  return !vbs_liesAcross(featureA, patchA.width, patchA.height) ||
         vbs_layAcross(patchA);
}

}  // namespace

float vpf_RollEstimator::estimate(const vlf_Patch& patchA, float invDevA,
                                  float middleA, float rangeA) const {
  const int32 size = featureArr.size();
  float best = std::numeric_limits<float>::lowest();
  float bestRoll = 0;
  // Four quarter turns of each feature cover the circle. With 3 features, i = 7 is 210 degrees,
  // reported as -150, and takes feature 1 (30 degrees) turned twice.
  for (int32 i = 0; i < 4 * size; ++i) {
    const float angle = 90.0f / size * i;
    const float roll = angle >= 180 ? angle - 360 : angle;
    // A roll at exactly half the range is left out, and the difference is wrapped so that rolls on
    // both sides of 180 degrees count as close.
    if (std::abs(vbs_wrapRoll(roll - middleA)) >= rangeA / 2) continue;
    const ert_TmplPtr<vpf_Feature> feature =
        vpf_turned(vpf_featureOf(featureArr.element(i % size)), i / size);
    vlf_Patch patch = patchA;
    if (!fit(*feature, patch)) continue;
    const float activity = feature->activity(patch.window(), invDevA);
    // Of equal activities the first one stays.
    if (activity <= best) continue;
    best = activity;
    bestRoll = roll;
  }
  return bestRoll;
}

void vpf_SatScanner::assign(const eim_ByteImage& imageA,
                            const ets_IntRect& regionA) {
  // Written as a negation so that NaN is refused too.
  if (!(minScale >= 1)) {
    throw ert_Error(
        "void vpf_SatScanner::assign( const eim_ByteImage& imageA, const "
        "ets_IntRect& regionA ) const:\nminScaleE == %f < 1.0 is not allowed",
        minScale);
  }
  vlf_ScanSettings settings;
  settings.patchSize = {patchWidth, patchHeight};
  settings.scaleStep = scaleStep;
  settings.borderWidth = borderWidth;
  settings.borderHeight = borderHeight;
  eim_ByteImage part;
  part.copy(imageA, regionA.isEmpty() ? imageA.rect() : regionA);
  // The state owns its copy of the pixels, so the caller's image need not outlive this call. An
  // earlier scan is dropped.
  stateE.reset(new State(settings, std::move(part), minScale, maxScale));
  sumUp();
}

bool vpf_SatScanner::next() {
  // With maxY() at 5000 the strips begin at 0, 2048 and 4096. At exactly 4096 there are only two,
  // as a third would have no rows.
  if (stateE->top + kMaxRows < stateE->pyramid.maxY()) {
    stateE->top += kMaxRows;
  } else if (stateE->pyramid.nextScale()) {
    stateE->top = 0;
  } else {
    return false;
  }
  sumUp();
  return true;
}

// Windows that lie across may be higher.
void vpf_SatScanner::sumUp() {
  // A window of 24 x 20 that lies across is 4 rows higher, so 2 more are needed above and below.
  // Zero if the window is not wider than high.
  const int32 above = std::max((patchWidth - patchHeight + 1) / 2, 0);
  const int32 top = stateE->top;
  stateE->pyramid.provideRows(std::max(top - above, 0), top + kMaxRows + above);
}

ets_Float3DVec vpf_SatScanner::position(int32 xA, int32 yA) const {
  const float scale = stateE->pyramid.scale();
  return {(xA - borderWidth) * scale, (stateE->top + yA - borderHeight) * scale,
          scale};
}

// Undoes position(). With scale 2 and a border of 3, place 10 is at 14, and 14 / 2 + 3 is 10
// again. The result may lie outside this part, which hasPlace() tells.
ets_Int2DVec vpf_SatScanner::placeOf(const ets_Float3DVec& positionA) const {
  const float scale = stateE->pyramid.scale();
  return {ebs_roundToInt32(positionA.x / scale) + borderWidth,
          ebs_roundToInt32(positionA.y / scale) + borderHeight - stateE->top};
}

vpf_Pixels vpf_SatScanner::pixels(int32 xA, int32 yA) const {
  const vlf_Patch patch = stateE->patch(xA, yA);
  return {patch.pixels, patch.imgWidth};
}

void vpf_SatScanner::requireFits(const vpf_Feature& featureA) const {
  const int32 width = featureA.patchWidth();
  const int32 height = featureA.patchHeight();
  if ((width <= patchWidth && height <= patchHeight) ||
      (width <= patchHeight && height <= patchWidth)) {
    return;
  }
  throw ert_Error("vpf_SatScanner:\n%s needs a window of %i x %i pixels",
                  featureA.classId().name, width, height);
}

float vpf_SatScanner::activity(const vpf_Feature& featureA, int32 xA, int32 yA,
                               float minContrastA) const {
  vlf_Patch patch = stateE->patch(xA, yA);
  if (!fit(featureA, patch)) return -1;
  return vpf_activity(featureA, patch.window(), patch.width, patch.height,
                      minContrastA);
}

vpf_Feature::Neighbours vpf_SatScanner::activities(const vpf_Feature& featureA,
                                                   int32 xA, int32 yA,
                                                   float minContrastA) const {
  constexpr int32 kCount = vpf_Feature::kNeighbours;
  vpf_Feature::Neighbours activities;
  vlf_Patch patch = stateE->patch(xA, yA);
  // The shared path reads all neighbours from one row of the tables, so the last window has to end
  // within the image. Otherwise each place is asked alone, and those without room get -1.
  if (!fit(featureA, patch) ||
      patch.x + kCount - 1 + patch.width > patch.imgWidth) {
    for (int32 i = 0; i < kCount; ++i) {
      activities[i] = activity(featureA, xA + i, yA, minContrastA);
    }
    return activities;
  }
  const vbs_Window first = patch.window();
  const float count = static_cast<float>(patchWidth * patchHeight);
  const float least = minContrastA * count;
  vpf_Feature::Neighbours invDevs;
  int32 flat = 0;
  for (int32 i = 0; i < kCount; ++i) {
    // Moving both table pointers by one moves the window by one pixel, while the steps stay the
    // same.
    const vbs_Window window = {first.sums + i, first.sqSums + i, first.xStep,
                               first.yStep};
    const float variance = varianceOf(window, patch.width, patch.height);
    const bool isFlat = !(variance > least * least);
    flat += isFlat;
    // 0 marks a flat window. It avoids a division by zero and is turned into -1 below, whatever
    // the feature said.
    invDevs[i] = isFlat ? 0 : count / std::sqrt(variance);
  }
  if (flat == kCount) {
    activities.fill(-1);
    return activities;
  }
  activities = featureA.activities(first, invDevs);
  for (int32 i = 0; i < kCount; ++i) {
    if (invDevs[i] == 0) activities[i] = -1;
  }
  return activities;
}

float vpf_SatScanner::roll(const vpf_RollEstimator& estimatorA, int32 xA,
                           int32 yA, float middleA, float rangeA) const {
  for (const ebs_ObjectRef& ref : estimatorA.featureArr) {
    requireFits(ref.object<vpf_Feature>());
  }
  const vlf_Patch patch = stateE->patch(xA, yA);
  // Measured once on the upright window and used for all turns. A uniform window gives 0 instead
  // of a division by zero.
  const float variance = varianceOf(patch.window(), patchWidth, patchHeight);
  const float count = static_cast<float>(patchWidth * patchHeight);
  return estimatorA.estimate(
      patch, variance > 0 ? count / std::sqrt(variance) : 0, middleA, rangeA);
}

float vpf_activity(const vpf_Feature& featureA, const vbs_Window& windowA,
                   int32 widthA, int32 heightA, float minContrastA) {
  const float count = static_cast<float>(widthA * heightA);
  const float variance = varianceOf(windowA, widthA, heightA);
  const float least = minContrastA * count;
  // Both sides carry the factor count, which saves a root for flat windows. For 24 x 24 pixels and
  // a contrast of 10, the variance has to exceed 5760 squared. Uniform windows fail even with a
  // contrast of 0, so the root below is never zero.
  if (!(variance > least * least)) return -1;
  return featureA.activity(windowA, count / std::sqrt(variance));
}

ert_TmplPtr<vpf_Feature> vpf_turned(const ert_TmplPtr<vpf_Feature>& featureA,
                                    int32 turnsA) {
  if (turnsA == 0) return featureA;
  const auto turn = [&] {
    // Turns a clone, because others may hold the same feature. Where the feature keeps variants,
    // they are handed this function to make one.
    const ert_TmplPtr<vpf_Feature> turned = vbs_clone(*featureA);
    for (int32 i = 0; i < turnsA; ++i) turned->turn(vbs_TURN_RIGHT);
    return turned;
  };
  const vpf_Variants* const variants = featureA->keptVariants();
  return variants == nullptr ? turn() : variants->get(turnsA, turn);
}

ert_TmplPtr<vpf_Feature> vpf_featureOf(const ebs_ObjectPtr& ptrA) {
  if (!ptrA) throw ert_Error("vpf_featureOf:\nfeature missing");
  // Has to come before the cast below, which checks nothing itself.
  ebs_convert<vpf_Feature>(*ptrA);
  return ert_TmplPtr<vpf_Feature>(static_cast<vpf_Feature*>(ptrA.objectPtr));
}

FACE_NAMESPACE_END
