/*
 * Computes how alike two vectors are, from their dot product or their distance. est_GaussianKernel
 * interpolates in a table instead of calling exp(), so results match the stored digits rather than
 * the exact function. The helper for the distance checks the sizes; the other two kernels rely on
 * dotPrd().
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kernel.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

// exp( -i / 8 ), to the digits that models were trained with.
constexpr float kExpTable[] = {
    1.0f,         0.882497f,    0.778801f,    0.687289f,    0.606531f,
    0.535261f,    0.472367f,    0.416862f,    0.367879f,    0.324652f,
    0.286505f,    0.25284f,     0.22313f,     0.196912f,    0.173774f,
    0.153355f,    0.135335f,    0.119433f,    0.105399f,    0.0930145f,
    0.082085f,    0.0724398f,   0.0639279f,   0.0564161f,   0.0497871f,
    0.0439369f,   0.0387742f,   0.0342181f,   0.0301974f,   0.0266491f,
    0.0235177f,   0.0207543f,   0.0183156f,   0.0161635f,   0.0142642f,
    0.0125881f,   0.011109f,    0.00980365f,  0.0086517f,   0.00763509f,
    0.00673795f,  0.00594622f,  0.00524752f,  0.00463092f,  0.00408677f,
    0.00360656f,  0.00318278f,  0.00280879f,  0.00247875f,  0.00218749f,
    0.00193045f,  0.00170362f,  0.00150344f,  0.00132678f,  0.00117088f,
    0.0010333f,   0.000911882f, 0.000804733f, 0.000710174f, 0.000626727f,
    0.000553084f, 0.000488095f, 0.000430743f, 0.000380129f, 0.000335463f,
    0.000296045f, 0.000261259f, 0.00023056f,  0.000203468f, 0.00017956f,
    0.000158461f, 0.000139842f, 0.00012341f,  0.000108909f, 9.61117e-05f,
    8.48182e-05f, 7.48518e-05f, 6.60565e-05f, 5.82947e-05f, 5.14449e-05f};

// Elements of yA beyond the size of xA do not count; a shorter yA raises before anything is read.
float squaredDistance(const ets_FloatVec& xA, const ets_FloatVec& yA) {
  if (yA.size() < xA.size()) {
    throw ert_Error(
        "float est_GaussianKernel::relation( const ets_FloatVec& xA, const "
        "ets_FloatVec& yA ) const:\nyA.sizeE (%i) < xA.sizeE (%i)",
        yA.size(), xA.size());
  }
  float sum = 0;
  for (int32 i = 0; i < xA.size(); ++i) {
    const float difference = xA[i] - yA[i];
    sum += difference * difference;
  }
  return sum;
}

}  // namespace

float est_IdentityKernel::relation(const ets_FloatVec& xA,
                                   const ets_FloatVec& yA) const {
  return xA.dotPrd(yA);
}

float est_GaussianKernel::relation(const ets_FloatVec& xA,
                                   const ets_FloatVec& yA) const {
  // Counted in points of the table, 8 for each sigma^2. A ratio of 0.0625 gives 0.5, halfway
  // between the first two entries: 0.9412485.
  const float position = 8 * (squaredDistance(xA, yA) * (1 / (sigma * sigma)));
  // Rounded, this cuts the fraction off, but takes what is just below a point
  // of the table for the point.
  const double shifted = position - 0.49999;
  // Written with a negation so that NaN gives 0 too. At most 78 passes as index, which keeps index
  // + 1 within the 80 entries.
  if (!(shifted <= 78.5)) return 0;
  const int32 index = static_cast<int32>(std::lrint(shifted));
  const float fraction = position - static_cast<float>(index);
  return static_cast<float>(fraction * kExpTable[index + 1] +
                            (1.0 - fraction) * kExpTable[index]);
}

float est_FermiKernel::relation(const ets_FloatVec& xA,
                                const ets_FloatVec& yA) const {
  // If the exponential overflows to infinity, the result is 0.
  const float exponential = std::exp(-((xA.dotPrd(yA) - threshold) * factor));
  return static_cast<float>(1 / (1.0 + exponential));
}

FACE_NAMESPACE_END
