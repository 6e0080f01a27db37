/*
 * Normalizes arrays of similarities in place, by two kinds of arithmetic: moveToHalf shifts and
 * halves, scaleTo multiplies. The normers differ in the statistic that they pass to these.
 * vfs_SimNormerArr and vfs_WindowSimNormer do no statistics themselves but call other normers.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

namespace {

// With a level of 0.8, 0.8 becomes 0.5, 1 becomes 0.6 and 0 becomes 0.1.
void moveToHalf(float levelA, ebs_FloatArr& simArrA) {
  for (float& sim : simArrA) sim = (sim + (1 - levelA)) * 0.5f;
}

// So that what is valueA now becomes the factor.
void scaleTo(float factorA, double valueA, ebs_FloatArr& simArrA) {
  if (valueA > 0) simArrA *= static_cast<float>(factorA / valueA);
}

template <typename Function>
double mean(const ebs_FloatArr& simArrA, const Function& functionA) {
  double sum = 0;
  for (const double sim : simArrA) sum += functionA(sim);
  // The 0 for an empty array makes scaleTo do nothing.
  return simArrA.size() == 0 ? 0 : sum / simArrA.size();
}

}  // namespace

void vfs_AvgSimNormer::normalize(ebs_FloatArr& simArrA) const {
  moveToHalf(simArrA.mean(), simArrA);
}

void vfs_MaxQSimNormer::normalize(ebs_FloatArr& simArrA) const {
  // With fewer, size() / 4 would be 0 and leave nothing to average.
  if (simArrA.size() < 4) return;
  ebs_FloatArr best;
  // Sorts into a copy, as simArrA has to keep its order.
  best.sort(simArrA, 1);
  best.size(simArrA.size() / 4, true);
  moveToHalf(best.mean(), simArrA);
}

void vfs_L1SimNormer::normalize(ebs_FloatArr& simArrA) const {
  scaleTo(factor, mean(simArrA, [](double simA) { return std::abs(simA); }),
          simArrA);
}

void vfs_L2SimNormer::normalize(ebs_FloatArr& simArrA) const {
  const auto square = [](double simA) { return simA * simA; };
  scaleTo(factor, std::sqrt(mean(simArrA, square)), simArrA);
}

void vfs_StdDevSimNormer::normalize(ebs_FloatArr& simArrA) const {
  // About the mean, so that equal similarities differ by nothing at all.
  const double center = mean(simArrA, [](double simA) { return simA; });
  const auto variance = mean(simArrA, [center](double simA) {
    return (simA - center) * (simA - center);
  });
  // 0.2 and 0.6 deviate by 0.2, so a factor of 0.1 makes them 0.1 and 0.3.
  scaleTo(factor, std::sqrt(variance), simArrA);
}

void vfs_SimNormerArr::normalize(ebs_FloatArr& simArrA) const {
  for (int32 i = 0; i < arr.size(); ++i) {
    arr.elementAs<vfs_SimNormer>(i).normalize(simArrA);
  }
}

void vfs_WindowSimNormer::normalize(ebs_FloatArr& simArrA) const {
  if (!simNormer.ptr) return;
  const float width = maxSim - minSim;
  ebs_FloatArr inside;
  ebs_IntArr places;
  for (int32 i = 0; i < simArrA.size(); ++i) {
    // Written as a negation, so that NaN counts as outside, too. What passes proves minSim <
    // maxSim, so width is not 0 in the division.
    if (!(simArrA[i] >= minSim && simArrA[i] < maxSim)) continue;
    inside.append((simArrA[i] - minSim) / width);
    places.append(i);
  }
  if (inside.size() == 0) return;
  simNormer.object<vfs_SimNormer>().normalize(inside);
  for (int32 i = 0; i < places.size(); ++i) {
    // With a window from 0.5 to 1, 0.6 and 0.8 are seen as 0.2 and 0.6; vfs_AvgSimNormer makes
    // them 0.4 and 0.6, which go back as 0.7 and 0.8. Nothing is clipped to the window.
    simArrA[places[i]] = minSim + width * inside[i];
  }
}

FACE_NAMESPACE_END
