/*
 * Loads a tiled feature in either record layout; the older one has patterns and thresholds apart,
 * which are woven here into the single array that matching walks.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TiledFeature.h"

FACE_NAMESPACE_BEGIN

void vbf_I04Tld2x4Ftr::readContent(esm_InStream& inA) {
  ebs_Object::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  if (version >= 101) {
    forFields(*this, reader);
    return;
  }
  ebs_IntArr patterns;
  ebs_IntArr thresholds;
  reader("patch width = ", patchWidthE);
  reader("patch height = ", patchHeightE);
  reader("ptn arr = ", patterns);
  reader("thr arr = ", thresholds);
  reader("table = ", tableE);
  reader("activity factor = ", activityFactorE);
  dataArrE.clear();
  // The shorter array sets the count, so leftovers are dropped: patterns a, b, c, d with
  // thresholds t, u become a, b, t, c, d, u.
  const int32 tiles = std::min(patterns.size() / 2, thresholds.size());
  for (int32 i = 0; i < tiles; ++i) {
    dataArrE.append(patterns[2 * i]);
    dataArrE.append(patterns[2 * i + 1]);
    dataArrE.append(thresholds[i]);
  }
}

FACE_NAMESPACE_END
