#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_ROWDECODER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_ROWDECODER_H_

#include <array>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Image.h"

FACE_NAMESPACE_BEGIN

// Networks can tell a value by where numbers are large in a row of their
// result: at its begin for -1, at its end for 1. How large all are tells how
// sure the network is.
struct vin_RowDecoder {
  // The rows for x, y, the logarithm of the scale, roll, pan and tilt; -1 for
  // what the network does not tell.
  using Rows = std::array<int32, 6>;

  // Gives the way point the activity and whether it passes, and moves it. Scale
  // and roll are added to its own if they are relative.
  template <typename Image>
  void update(const Image& resultA, const Rows& rowsA, bool isRelativeA,
              vlf_WayPoint& wayPointA) const;

  float oneAct = 1;        // Only files hold it.
  float zeroAct = 0;       // Numbers below count as 0.
  float groundAct = 0.1f;  // How large a row is at least, for values near 0.
  float wpaScl = 1;        // Makes the sum of all numbers an activity.
  // What values are multiplied by, then what is added. Nothing if empty.
  ebs_FloatArr diag;
  ebs_FloatArr offs;
  float rejThr = 0;  // Passes what has a larger activity.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_ROWDECODER_H_
