/*
 * Runs a network on the sample around a way point and applies what it tells. look picks the net by
 * its type, cuts a sample of the size that it takes, and hands the result to a function.
 * vin_NetTracer copies that result to a vector, maps it and reads single numbers by index;
 * vin_HmsTracer leaves the rows to vin_RowDecoder. Both end by setting the status, and count a
 * stage only if it is 0.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

template <typename Self>
template <typename Function>
void vin_TmplSampleTracer<Self>::look(const eim_ByteImage& imageA,
                                      vlf_WayPoint& wayPointA,
                                      vin_SampleView viewA,
                                      const Function& functionA) const {
  const auto raise = [](const char* reasonA) {
    throw ert_Error(
        "int32 %s::evaluate( const eim_ByteImage& imageA, vlf_WayPoint& "
        "wayPointA ) const:\n%s network",
        Self::staticClassId().name, reasonA);
  };
  const auto lookWith = [&](const auto& netA) {
    using Image = typename std::decay_t<decltype(netA)>::Image;
    // Sample and result are borrowed for this call only, so the function has to take what it needs
    // from the result before it returns.
    const vin_Borrowed<Image> sample(wayPointA.objectStack);
    const vin_Borrowed<Image> result(wayPointA.objectStack);
    // viewA is a copy, so callers leave the size empty and it is filled in here.
    viewA.size = netA.fArea();
    vin_cutSample(imageA, wayPointA, viewA, *sample);
    netA.fwd(*sample, *result, wayPointA.objectStack);
    functionA(*result);
  };
  if (net.anyNet() == nullptr) raise("missing");
  if (const auto* const floatNet = net.template net<vin_Net>()) {
    lookWith(*floatNet);
  } else if (const auto* const int8Net = net.template net<vin_Int8Net>()) {
    lookWith(*int8Net);
  } else {
    raise("invalid");
  }
}

vlf_PatchSize vin_NetTracer::sampleSize() const {
  if (net.anyNet() == nullptr) {
    throw ert_Error(
        "vlf_PatchSize vin_NetTracer::sampleSize() const:\nno network "
        "specified");
  }
  vin_ImageSize size;
  if (const auto* const floatNet = net.net<vin_Net>()) size = floatNet->fArea();
  if (const auto* const int8Net = net.net<vin_Int8Net>()) {
    size = int8Net->fArea();
  }
  return {size.w, size.h};
}

int32 vin_NetTracer::evaluate(const eim_ByteImage& imageA,
                              vlf_WayPoint& wayPointA) const {
  const vin_Borrowed<ets_FloatVec> values(wayPointA.objectStack);
  look(imageA, wayPointA, {{}, {}, warpInput},
       [&](const auto& resultA) { resultA.copyToVec(*values); });
  // Runs before update, so the indices mean places in the mapped vector.
  ets_mapVector(vecMap, *values);
  update(*values, wayPointA);
  return wayPointA.status;
}

void vin_judge(float activityA, float rejThrA, vlf_WayPoint& wayPointA) {
  wayPointA.activity += activityA;
  const double margin = wayPointA.activity - rejThrA;
  wayPointA.status = margin > 0 ? 0 : -1;
  // Both formulas meet at 1 for a margin of 0, and the divisor is at least 1. A margin of 2 adds
  // 3, one of -1 adds 0.5.
  wayPointA.confidence +=
      static_cast<float>(margin > 0 ? margin + 1 : 1 / (1 - margin));
}

void vin_NetTracer::update(const ets_FloatVec& valuesA,
                           vlf_WayPoint& wayPointA) const {
  // All indices are checked before the way point changes. Only -1 is allowed below 0.
  for (const int32 index : {actIndex, xIndex, yIndex, lScaleIndex, rollIndex,
                            tiltIndex, panIndex, cosRollIndex}) {
    if (index >= -1 && index < valuesA.size()) continue;
    throw ert_RangeError(
        "void vin_NetTracer::update( ... ) const:\nthe network does not tell "
        "number %i",
        index);
  }
  // Looks at the number told, not at the sum that adjust may have made of it. It can reject a way
  // point but not bring one back.
  const auto limit = [&wayPointA](float valueA, float limitA) {
    if (limitA >= 0 && std::abs(valueA) > limitA) wayPointA.status = -1;
  };
  // Without an activity, the status from before the call stands unless a limit rejects it.
  if (actIndex >= 0) vin_judge(valuesA[actIndex], rejThr, wayPointA);
  if (xIndex >= 0 && yIndex >= 0) {
    const ets_Float2DVec shift(valuesA[xIndex], valuesA[yIndex]);
    wayPointA.pos += shift;
    const float square = shift.x * shift.x + shift.y * shift.y;
    // Squares spare the root. A shift of 3 and 4 has the square 25 and still passes a limit of 5.
    // The way point has moved by then even if it is rejected.
    if (transLimit >= 0 && square > transLimit * transLimit) {
      wayPointA.status = -1;
    }
  }
  if (lScaleIndex >= 0) {
    adjust(valuesA[lScaleIndex], wayPointA.lScale);
    limit(valuesA[lScaleIndex], lScaleLimit);
  }
  if (rollIndex >= 0) {
    adjust(valuesA[rollIndex], wayPointA.roll);
    limit(valuesA[rollIndex], rollLimit);
  }
  if (tiltIndex >= 0) wayPointA.tilt = valuesA[tiltIndex];
  if (panIndex >= 0) wayPointA.pan = valuesA[panIndex];
  if (cosRollIndex >= 0 && cosRollLimit >= 0 &&
      valuesA[cosRollIndex] < cosRollLimit) {
    wayPointA.status = -1;
  }
  // Has to come last, as each of the limits above may still reject.
  if (wayPointA.status == 0) ++wayPointA.stage;
}

int32 vin_HmsTracer::evaluate(const eim_ByteImage& imageA,
                              vlf_WayPoint& wayPointA) const {
  look(imageA, wayPointA, view(),
       [&](const auto& resultA) { update(resultA, wayPointA); });
  return wayPointA.status;
}

template <typename Image>
void vin_HmsTracer::update(const Image& resultA,
                           vlf_WayPoint& wayPointA) const {
  Rows rows;
  // An array with just 0 and 1 gives the rows 0, 1, -1, -1, -1, -1. Entries after the sixth are
  // ignored.
  for (int32 i = 0; i < 6; ++i) {
    rows[i] = i < netRowIdxArr.size() ? netRowIdxArr[i] : -1;
  }
  // The class name is needed, since update of this class hides the one of the base.
  vin_RowDecoder::update(resultA, rows, warpInput, wayPointA);
}

template void vin_HmsTracer::update(const vin_Image&, vlf_WayPoint&) const;
template void vin_HmsTracer::update(const vin_Int8Image&, vlf_WayPoint&) const;

FACE_NAMESPACE_END
