/*
 * Turns a square patch into a vector of weighted frequency magnitudes, and moves its settings
 * through streams. The image method checks the size, fades and transforms the patch, then gathers
 * half a ring of the spectrum row by row. A fixed width takes only patches of that side, while -1
 * derives the side from the number of values.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fd2AbsVecMap.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"

FACE_NAMESPACE_BEGIN

namespace {

float distance(int32 dxA, int32 dyA) {
  return std::sqrt(static_cast<float>(dxA * dxA + dyA * dyA));
}

}  // namespace

void vop_RingSpectrum::writeFields(esm_OutStream& outA) const {
  const ebs_FieldWriter writer{outA};
  // Streams other than text get the width even if it is -1, so their layout does not vary.
  if (!outA.isText() || width != -1) writer("width = ", width);
  writer("f min = ", fMin);
  writer("f max = ", fMax);
}

void vop_RingSpectrum::readFields(esm_InStream& inA) {
  const ebs_FieldReader reader{inA};
  // Without the field, the width keeps the value it had.
  if (ebs_hasField(inA, "width =")) reader("width =", width);
  reader("f min =", fMin);
  reader("f max =", fMax);
}

ets_FloatVec vop_RingSpectrum::image(const ets_FloatVec& vecA,
                                     const char* classNameA) const {
  const int32 side =
      width == -1 ? ebs_roundToInt32(std::sqrt(vecA.size())) : width;
  // 65 values round to a side of 8, and 64 is not 65. The 64 bits keep the square of a large width
  // from overflowing. 144 values pass here, so a side of 12 is refused only further down.
  if (side < 8 || int64{side} * side != vecA.size()) {
    throw ert_Error(
        "const ets_VectorMap& %s::map( const ets_FloatVec& inVecA, "
        "ets_FloatVec& outVecA ) const:\n%i values are no patch of %i x %i",
        classNameA, vecA.size(), side, side);
  }
  eim_FloatImage patch, spectrum;
  patch.size(side, side);
  std::copy(vecA.begin(), vecA.end(), patch.begin());
  vfr_fadeToMean(patch);
  egc_FFT2D().transform(patch, spectrum);

  const int32 middle = side / 2;
  // Frequency 0 lies at the middle and pi is that many pixels away: with a side of 32, pi / 4
  // becomes 4 pixels.
  const auto toPixels = [middle](float frequencyA) {
    return static_cast<float>(frequencyA / M_PI * middle);
  };
  const float min = toPixels(fMin), max = toPixels(fMax);
  ets_FloatVec ring;
  // A real patch has equal magnitudes at opposite points, so the rows before the middle are
  // enough.
  for (int32 y = 0; y < middle; ++y) {
    for (int32 x = 0; x < side; ++x) {
      const float radius = distance(middle - x, middle - y);
      if (min <= radius && radius < max) {
        ring.append(radius * spectrum.pixel(x, y));
      }
    }
  }
  return ring.normalize();
}

FACE_NAMESPACE_END
