#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCAN_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCAN_H_

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

FACE_NAMESPACE_BEGIN

// What a window detector looks for in an image. Feature is the interface of its
// family.
template <typename Feature>
struct vbs_TmplScanPlan {
  // Each gate opens the channels for similar poses.
  void openSimilar();
  // Whether some windows lie across those of this size.
  bool hasAcross(int32 widthA, int32 heightA) const;
  // From one place to the next where those look that look first. Below 1, they
  // look at all.
  int32 step() const {
    return (gates.empty() ? channels : gates)[0]->transRange();
  }

  // The features that see faces. Those that see one by one take time, so others
  // may look first, at the middle of a few windows: each opens some channels
  // for all of these.
  std::vector<ert_TmplPtr<Feature>> channels;
  std::vector<ert_TmplPtr<Feature>> gates;
  std::vector<std::vector<int32>> opened;  // By each gate.
  float minVariance = 0;  // Gates stay closed where the contrast is lower.
  std::vector<ets_IntRect> exclusions;
};

// Whether a feature was turned so that it needs a window that lies across those
// of this size.
template <typename Feature>
bool vbs_liesAcross(const Feature& featureA, int32 widthA, int32 heightA) {
  return widthA != heightA &&
         (featureA.patchWidth() > widthA || featureA.patchHeight() > heightA);
}
// Such a window has the same middle. False if there is no room for it.
template <typename Patch>
bool vbs_layAcross(Patch& patchA) {
  const int32 margin = (patchA.height - patchA.width) / 2;
  std::swap(patchA.width, patchA.height);
  return patchA.move(-margin, margin);
}

// The search for faces in an image, one size after the other. A view is the
// image in one size:
//
//   int32 maxX() const;  // The last place for the window. Negative if none.
//   int32 maxY() const;
//   // What windows from one place to another look at, before they do.
//   void provideRows(int32 firstA, int32 lastA);
//   Patch patch(int32 xA, int32 yA) const;
//   ets_Float2DVec corner(const Patch& patchA) const;  // In the image.
//   float scale() const;
template <typename Feature>
class vbs_TmplScan {
 public:
  explicit vbs_TmplScan(const vbs_TmplScanPlan<Feature>& planA)
      : planE(planA), openE(planA.channels.size(), planA.gates.empty()) {
    strongest.act = std::numeric_limits<float>::lowest();
  }

  template <typename View>
  void search(View& viewA);

  vde_DetInfoArr hits;    // The windows in which a channel saw a face.
  vde_DetInfo strongest;  // Of all that were looked at.

 private:
  using Patch = typename Feature::Patch;

  // From where to where the window is excluded in the row of a patch, one pair
  // for each region.
  template <typename View>
  std::vector<std::pair<int32, int32>> excludedPlaces(
      const View& viewA, const Patch& patchA) const;
  bool openChannels(const Patch& patchA);
  template <typename View>
  void look(const View& viewA, const Patch& patchA);

  // What the function says of the feature's window, which may lie across.
  template <typename Judge>
  static int32 judge(const Feature& featureA, const Patch& patchA,
                     const Judge& judgeA);

  const vbs_TmplScanPlan<Feature>& planE;
  std::vector<bool> openE;  // By channel.
};

template <typename Feature>
void vbs_TmplScanPlan<Feature>::openSimilar() {
  constexpr float kTolerance = 0.1f;
  for (const ert_TmplPtr<Feature>& gate : gates) {
    std::vector<int32>& similar = opened.emplace_back();
    for (size_t i = 0; i < channels.size(); ++i) {
      if (gate->specs().matches(channels[i]->specs(), kTolerance)) {
        similar.push_back(static_cast<int32>(i));
      }
    }
  }
}

template <typename Feature>
bool vbs_TmplScanPlan<Feature>::hasAcross(int32 widthA, int32 heightA) const {
  const auto liesAcross = [&](const ert_TmplPtr<Feature>& featureA) {
    return vbs_liesAcross(*featureA, widthA, heightA);
  };
  for (size_t gate = 0; gate < gates.size(); ++gate) {
    if (!opened[gate].empty() && liesAcross(gates[gate])) return true;
  }
  return std::any_of(channels.begin(), channels.end(), liesAcross);
}

// What passes a gate is looked at in all places up to the next ones.
template <typename Feature>
template <typename View>
void vbs_TmplScan<Feature>::search(View& viewA) {
  if (viewA.maxX() <= 0 || viewA.maxY() <= 0) return;
  const bool hasGates = !planE.gates.empty();
  const int32 step = std::max(planE.step(), 1);
  const int32 around = step / 2;
  // Windows that lie across may be higher.
  const Patch size = viewA.patch(0, 0);
  const int32 above = planE.hasAcross(size.width, size.height)
                          ? std::max((size.width - size.height + 1) / 2, 0)
                          : 0;
  const int32 rows = around + above;
  for (int32 y = around; y <= viewA.maxY() - around; y += step) {
    viewA.provideRows(std::max(y - rows, 0), y + rows);
    const auto excluded = excludedPlaces(viewA, viewA.patch(0, y));
    for (int32 x = around; x <= viewA.maxX() - around; x += step) {
      if (std::any_of(excluded.begin(), excluded.end(), [x](const auto& pairA) {
            return pairA.first <= x && x < pairA.second;
          })) {
        continue;
      }
      const Patch patch = viewA.patch(x, y);
      if (!hasGates) {
        look(viewA, patch);
        continue;
      }
      if (!openChannels(patch)) continue;
      for (int32 nearY = y - around; nearY <= y + around; ++nearY) {
        for (int32 nearX = x - around; nearX <= x + around; ++nearX) {
          look(viewA, viewA.patch(nearX, nearY));
        }
      }
    }
  }
}

template <typename Feature>
template <typename View>
std::vector<std::pair<int32, int32>> vbs_TmplScan<Feature>::excludedPlaces(
    const View& viewA, const Patch& patchA) const {
  std::vector<std::pair<int32, int32>> places;
  if (planE.exclusions.empty()) return places;
  const ets_Float2DVec corner = viewA.corner(patchA);
  const float factor = 1 / viewA.scale();
  // The place of the window whose corner lies on that side of a region.
  const auto placeOf = [factor](int32 sideA, float cornerA, int32 placeA) {
    return ebs_roundToInt32((static_cast<float>(sideA) - cornerA) * factor +
                            static_cast<float>(placeA));
  };
  for (const ets_IntRect& rect : planE.exclusions) {
    const int32 top =
        placeOf(rect.vecMin.y, corner.y, patchA.y - patchA.height);
    const int32 bottom = placeOf(rect.vecMax.y, corner.y, patchA.y);
    if (top > patchA.y || bottom <= patchA.y) continue;
    places.emplace_back(
        placeOf(rect.vecMin.x, corner.x, patchA.x - patchA.width),
        placeOf(rect.vecMax.x, corner.x, patchA.x));
  }
  return places;
}

template <typename Feature>
template <typename Judge>
int32 vbs_TmplScan<Feature>::judge(const Feature& featureA, const Patch& patchA,
                                   const Judge& judgeA) {
  if (!vbs_liesAcross(featureA, patchA.width, patchA.height)) {
    return judgeA(patchA);
  }
  Patch across = patchA;
  return vbs_layAcross(across) ? judgeA(across) : vbs_REJECTED;
}

template <typename Feature>
bool vbs_TmplScan<Feature>::openChannels(const Patch& patchA) {
  const vbs_Window window = patchA.window();
  const float count = static_cast<float>(patchA.width * patchA.height);
  const float mean = window.sum(0, 0, patchA.width, patchA.height) / count;
  const float variance =
      window.sqSum(0, 0, patchA.width, patchA.height) / count - mean * mean;
  if (!(variance > planE.minVariance)) return false;
  const float invDev = 1 / std::sqrt(variance);
  std::fill(openE.begin(), openE.end(), false);
  bool opened = false;
  for (size_t gate = 0; gate < planE.gates.size(); ++gate) {
    if (planE.opened[gate].empty()) continue;
    const Feature& feature = *planE.gates[gate];
    const int32 status = judge(feature, patchA, [&](const Patch& windowA) {
      return feature.test(windowA, invDev);
    });
    if (status == vbs_REJECTED) continue;
    for (const int32 channel : planE.opened[gate]) {
      openE[channel] = opened = true;
    }
  }
  return opened;
}

template <typename Feature>
template <typename View>
void vbs_TmplScan<Feature>::look(const View& viewA, const Patch& patchA) {
  for (size_t channel = 0; channel < openE.size(); ++channel) {
    if (!openE[channel]) continue;
    const Feature& feature = *planE.channels[channel];
    typename Feature::Opinion opinion;
    opinion.status = vbs_REJECTED;
    const int32 status = judge(feature, patchA, [&](const Patch& windowA) {
      return feature.evaluate(windowA, opinion);
    });
    const bool isStrongest = opinion.confidence > strongest.act;
    if (status == vbs_REJECTED && !isStrongest) continue;
    const ets_Float2DVec corner = viewA.corner(patchA);
    const auto& specs = feature.specs();
    const vde_DetInfo hit({corner.x, corner.y, viewA.scale()},
                          opinion.confidence, specs.tilt, specs.pan, specs.roll,
                          static_cast<int32>(channel));
    if (status != vbs_REJECTED) hits.append(hit);
    if (isStrongest) strongest = hit;
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCAN_H_
