/*
 * Decides from the cluster ids of two records whether their comparison can be left out.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_PAIRFILTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_PAIRFILTER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoBase.h"

FACE_NAMESPACE_BEGIN

// The pairs of records whose similarity nobody asks for.
struct vcr_PairFilter {
  // An id of -1 means no cluster. Two such records count as equal, so skipEqualClusterId drops
  // them as well, while skipUnequalClusterId keeps them.
  bool skips(const vcr_CueInfo& aA, const vcr_CueInfo& bA) const {
    return (skipBothClustered && aA.id != -1 && bA.id != -1) ||
           (aA.id == bA.id ? skipEqualClusterId : skipUnequalClusterId);
  }

  bool skipBothClustered = false;
  bool skipEqualClusterId = false;
  bool skipUnequalClusterId = false;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_PAIRFILTER_H_
