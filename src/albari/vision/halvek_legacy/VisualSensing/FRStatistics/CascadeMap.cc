/*
 * Evaluates two kinds of scalar maps: a cascade that stops at the first stage below its threshold,
 * and a lookup in a small image. Both check their parts on each call and raise if these do not
 * fit.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/CascadeMap.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

float vfs_CascadeMap::map(const ets_FloatVec& inVecA) const {
  const int32 count = mapArr.size();
  if (thrArr.size() < count) {
    throw ert_Error("%s:\n%i thresholds for %i maps",
                    "float vfs_CascadeMap::map( const ets_FloatVec& inVecA ) "
                    "const",
                    thrArr.size(), count);
  }
  if (count == 0) return 1;
  const auto stages = static_cast<float>(count);
  float sum = 0;
  for (int32 i = 0; i < count; ++i) {
    const float value = mapArr.elementAs<ets_ScalarMap>(i).map(inVecA);
    const float margin = (value - thrArr[i]) * 0.5f;
    // A value equal to its threshold passes. If the second of two stages fails after a margin of
    // 0.2, the answer is (0.2 - 2) / 2 = -0.9; if the first fails, it is -1.
    if (margin < 0) return (sum - stages) / stages;
    sum += margin;
  }
  return sum / stages;
}

float vfs_Hist2DScalarMap::map(const ets_FloatVec& inVecA) const {
  if (confImage.pixelCount() == 0) {
    throw ert_Error(
        "%s:\nconfImageE is empty",
        "float vfs_Hist2DScalarMap::map( const ets_FloatVec& inVecA ) const");
  }
  const auto index = [](float productA, float offsetA, int32 sizeA) {
    // With offset 5 and 3 columns, a product of 4 gives place 0 and column 0, and 5 gives 0.5 and
    // column 1.
    const float place = (productA - offsetA + 1) * 0.5f;
    const float last = static_cast<float>(sizeA - 1);
    return std::clamp(ebs_roundToInt32(place * last), 0, sizeA - 1);
  };
  const int32 x = index(vx.dotPrd(inVecA), tx, confImage.width());
  const int32 y = index(vy.dotPrd(inVecA), ty, confImage.height());
  return static_cast<float>(confImage.pixel(x, y)) / 256;
}

FACE_NAMESPACE_END
