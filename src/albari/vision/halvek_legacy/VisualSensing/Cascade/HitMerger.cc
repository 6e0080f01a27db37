#include "albari/vision/halvek_legacy/VisualSensing/Cascade/HitMerger.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"

FACE_NAMESPACE_BEGIN

vde_DetInfoArr vbs_HitMerger::means(const vde_DetInfoArr& hitsA,
                                    int32 hitLimitA) const {
  ebs_IntArr places, sizes;
  hitsA.group(settingsE.overlapThr, widthE, heightE, places, sizes);
  vde_DetInfoArr faces;
  const int32* next = places.begin();
  for (const int32 size : sizes) {
    const int32* const first = std::exchange(next, next + size);
    if (size < hitLimitA) continue;
    vde_DetInfo face = mean(hitsA, first, next);
    face.act = static_cast<float>(std::tanh(0.5 * 0.0001 * face.act));
    faces.append(face);
  }
  return faces;
}

vde_DetInfo vbs_HitMerger::mean(const vde_DetInfoArr& hitsA,
                                const int32* beginA, const int32* endA) const {
  const vde_DetInfo& strongest =
      hitsA[*std::max_element(beginA, endA, [&](int32 aA, int32 bA) {
        return hitsA[aA].act < hitsA[bA].act;
      })];
  const ets_Float2DVec center = vbs_centerOf(strongest, widthE, heightE);
  vde_DetInfo sum({}, 0);
  sum.hit = 0;
  ets_Float2DVec centers;
  float logScales = 0;
  std::map<int32, int32> channels;  // How often each occurs.
  for (const int32* place = beginA; place != endA; ++place) {
    const vde_DetInfo& hit = hitsA[*place];
    const float roll = vbs_wrapRoll(hit.roll - strongest.roll);
    const float logScale = std::log(hit.uls.z / strongest.uls.z);
    const ets_Float2DVec shift = vbs_centerOf(hit, widthE, heightE) - center;
    const bool isClose =
        std::abs(roll) <= settingsE.outlierRollDev &&
        std::abs(logScale) <= settingsE.outlierLogScaleDev &&
        shift.norm() <= settingsE.outlierCenterDev * widthE * hit.uls.z;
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
  const float weight = sum.act > 0 ? 1 / sum.act : 0;
  const float scale = strongest.uls.z * std::exp(logScales * weight);
  const ets_Float2DVec corner = center + centers * weight -
                                ets_Float2DVec(widthE, heightE) * 0.5f * scale;
  vde_DetInfo result = sum;
  result.uls = {corner.x, corner.y, scale};
  result.roll = vbs_wrapRoll(strongest.roll + sum.roll * weight);
  result.tilt *= weight;
  result.pan *= weight;
  result.gdx = std::max_element(channels.begin(), channels.end(),
                                [](const auto& aA, const auto& bA) {
                                  return aA.second < bA.second;
                                })
                   ->first;
  return result;
}

ets_Float2DVec vbs_centerOf(const vde_DetInfo& infoA, int32 widthA,
                            int32 heightA) {
  return ets_Float2DVec(infoA.uls) +
         ets_Float2DVec(widthA, heightA) * 0.5f * infoA.uls.z;
}

FACE_NAMESPACE_END
