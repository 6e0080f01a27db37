#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

const egp_SpatialGraph& vpf_Feature::graph() const {
  throw ert_Error(
      "const egp_SpatialGraph& vpf_Feature::graph() const:\nfunction is not "
      "implemented in %s",
      classId().name);
}

float vpf_Feature::activity(const vbs_Window&, float) const {
  throw ert_Error(
      "float vpf_Feature::activity( const uint32* iPatchA, int32 iWidthA, "
      "float invDevA ) const:\nfunction is not implemented in '%s'",
      classId().name);
}

float vpf_Feature::activity(const vpf_Pixels&, float, float) const {
  throw ert_Error(
      "float %s::activity( const uint8* patchA, int32 imageWidthA, float avgA, "
      "float invDevA ) const:\nfunction is not implemented",
      classId().name);
}

float vpf_Feature::activity(const vpf_Pixels& pixelsA) const {
  int64 sum = 0, sqSum = 0;
  for (int32 y = 0; y < patchHeight(); ++y) {
    const uint8* const row = pixelsA.row(y);
    for (int32 x = 0; x < patchWidth(); ++x) {
      sum += row[x];
      sqSum += row[x] * row[x];
    }
  }
  const double count = static_cast<double>(patchWidth()) * patchHeight();
  const double mean = count > 0 ? sum / count : 0;
  const double variance = count > 0 ? sqSum / count - mean * mean : 0;
  return activity(
      pixelsA, static_cast<float>(mean),
      variance > 0 ? static_cast<float>(1 / std::sqrt(variance)) : 0);
}

float vpf_Feature::activity(const vpf_Sample& sampleA) const {
  if (sampleA.data.size() < int64{patchWidth()} * patchHeight()) {
    throw ert_RangeError(
        "float vpf_Feature::activity( const vpf_Sample& sampleA ) const:\n%i "
        "pixels are too few for %i x %i",
        sampleA.data.size(), patchWidth(), patchHeight());
  }
  return activity({sampleA.data.data, patchWidth()}, sampleA.mean,
                  sampleA.invDev);
}

vpf_Feature::Neighbours vpf_Feature::activities(
    const vbs_Window& windowA, const Neighbours& invDevsA) const {
  Neighbours activities;
  vbs_Window window = windowA;
  for (int32 i = 0; i < kNeighbours; ++i) {
    activities[i] = activity(window, invDevsA[i]);
    window.sums += window.xStep;
    window.sqSums += window.xStep;
  }
  return activities;
}

void vpf_Feature::turn(vbs_Turn turnA) {
  throw ert_Error("void vpf_Feature::%s():\nFunction is not implemented in %s",
                  nameOf(turnA), classId().name);
}

const char* vpf_Feature::nameOf(vbs_Turn turnA) {
  constexpr const char* kNames[] = {"rotateRight90", "rotateLeft90", "mirrorX",
                                    "mirrorY"};
  return kNames[turnA];
}

FACE_NAMESPACE_END
