/*
 * Turns groups of overlapping windows into single faces. merge lets the hits group themselves,
 * skips small groups, and takes for each other group the mean around its strongest window,
 * weighted by activity and without outliers. The result is then moved from the region to the
 * image, its roll optionally refined by evaluating turned windows, and its activity and angles
 * mapped for output. In a box, x and y of uls are the upper left corner and z is the scale.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/HitMerger.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AngleMap.h"

FACE_NAMESPACE_BEGIN

namespace {

// Without a map the angle stays as it is.
float mapAngle(const ebs_ObjectRef& mapA, float angleA) {
  return mapA.ptr ? mapA.object<vlf_AngleMap>().map(angleA) : angleA;
}

}  // namespace

void vlf_HitMerger::merge(const vde_DetInfoArr& hitsA, int32 hitLimitA,
                          const std::vector<vlf_FeaturePtr>& channelsA,
                          const eim_ByteImage& imageA,
                          const ets_Int2DVec& originA,
                          vde_DetInfoArr& infoArrA) const {
  ebs_IntArr places, sizes;
  // places holds the indices of the hits, group after group, and sizes says how many belong to
  // each.
  hitsA.group(settingsE.overlapThr, widthE, heightE, places, sizes);
  const int32* next = places.begin();
  for (const int32 size : sizes) {
    // Moves on before the size is checked, so that a skipped group does not shift the ones after
    // it.
    const int32* const first = std::exchange(next, next + size);
    if (size < hitLimitA) continue;
    vde_DetInfo info = mean(hitsA, first, next);
    // Has to come before the refinement, which samples imageA at this position.
    info.uls += ets_Float3DVec(ets_Float2DVec(originA));
    if (settingsE.rollRefinement) {
      info.roll = refinedRoll(info, *channelsA[info.gdx], imageA);
    }
    // Squeezes the summed activity into -1 to 1: 20000 gives tanh(1), about 0.76.
    info.act = static_cast<float>(std::tanh(0.5 * 0.0001 * info.act));
    info.pan = mapAngle(settingsE.panMap, info.pan);
    info.tilt = mapAngle(settingsE.tiltMap, info.tilt);
    infoArrA.append(info);
  }
}

// A window 20 wide at x = 10 and scale 2 has its centre at 10 + 10 * 2 = 30.
ets_Float2DVec vlf_HitMerger::centerOf(const vde_DetInfo& infoA) const {
  return ets_Float2DVec(infoA.uls) + halfWindow() * infoA.uls.z;
}

vde_DetInfo vlf_HitMerger::mean(const vde_DetInfoArr& hitsA,
                                const int32* beginA, const int32* endA) const {
  const vde_DetInfo& strongest =
      hitsA[*std::max_element(beginA, endA, [&](int32 aA, int32 bA) {
        return hitsA[aA].act < hitsA[bA].act;
      })];
  const ets_Float2DVec center = centerOf(strongest);
  vde_DetInfo sum({}, 0);
  sum.hit = 0;
  ets_Float2DVec centers;
  float logScales = 0;
  std::map<int32, int32> channels;  // How often each occurs.
  for (const int32* place = beginA; place != endA; ++place) {
    const vde_DetInfo& hit = hitsA[*place];
    // Rolls are averaged as differences from the strongest, since the plain mean of 179 and -179
    // degrees would be 0.
    const float roll = vbs_wrapRoll(hit.roll - strongest.roll);
    // Averaging logarithms gives the geometric mean: scales 1 and 4 of equal activity make 2, not
    // 2.5.
    const float logScale = std::log(hit.uls.z / strongest.uls.z);
    const ets_Float2DVec shift = centerOf(hit) - center;
    // The allowed shift grows with the window itself: 0.5 widths of a window 20 wide at scale 2
    // are 20 pixels.
    const bool isClose =
        std::abs(roll) <= settingsE.outlierRollDev &&
        std::abs(logScale) <= settingsE.outlierLogScaleDev &&
        shift.norm() <= settingsE.outlierCenterDev * widthE * hit.uls.z;
    // The strongest counts whatever the settings are, so channels is never empty below.
    if (!isClose && &hit != &strongest) continue;
    centers += shift * hit.act;
    logScales += logScale * hit.act;
    sum.roll += roll * hit.act;
    sum.tilt += hit.tilt * hit.act;
    sum.pan += hit.pan * hit.act;
    sum.act += hit.act;
    sum.hit += hit.hit;
    ++channels[hit.gdx];
  }
  // Without positive activity the weight is 0: place, scale and roll are then those of the
  // strongest, while tilt and pan become 0.
  const float weight = sum.act > 0 ? 1 / sum.act : 0;
  const float scale = strongest.uls.z * std::exp(logScales * weight);
  // Centres are averaged rather than corners, because a corner also moves with the scale; the
  // corner follows from the mean scale.
  const ets_Float2DVec corner =
      center + centers * weight - halfWindow() * scale;
  vde_DetInfo result = sum;
  result.uls = {corner.x, corner.y, scale};
  result.roll = vbs_wrapRoll(strongest.roll + sum.roll * weight);
  result.tilt *= weight;
  result.pan *= weight;
  // Takes the channel that occurs most often. The map is sorted and max_element keeps the first,
  // so a tie goes to the lowest number.
  result.gdx = std::max_element(channels.begin(), channels.end(),
                                [](const auto& aA, const auto& bA) {
                                  return aA.second < bA.second;
                                })
                   ->first;
  return result;
}

float vlf_HitMerger::refinedRoll(const vde_DetInfo& infoA,
                                 const vlf_Feature& featureA,
                                 const eim_ByteImage& imageA) const {
  // Five tries reach 0.8 of the deviation to either side: for 10 degrees they are -8, -4, 0, 4 and
  // 8.
  const float step = featureA.specs().rollDev * 0.4f;
  const float scale = infoA.uls.z;
  const ets_Float2DAlt toImage(ets_Float2DVec(infoA.uls), {scale, 0, 0, scale});
  float roll = infoA.roll;
  double best = std::numeric_limits<double>::lowest();
  eim_ByteImage window;
  ebs_ByteArr buffer;
  vlf_IntegralImages sums;
  for (int32 i = -2; i <= 2; ++i) {
    ets_Float2DAlt turn;
    // Turns about the centre of the face, so that it stays in the middle of the window.
    turn.setRotation(static_cast<float>(i * step * (M_PI / 180)),
                     centerOf(infoA));
    eim_filterWarpInterpolation(window, imageA, (turn * toImage).inverse(),
                                widthE, heightE, buffer, 2, false);
    vlf_Patch patch;
    patch.cover(window, sums);
    vlf_Opinion opinion;
    featureA.evaluate(patch, opinion);
    // Only a strictly better value replaces the best, so of equal ones the smallest roll stays.
    if (opinion.value() > best) {
      best = opinion.value();
      roll = infoA.roll + i * step;
    }
  }
  return roll;
}

FACE_NAMESPACE_END
