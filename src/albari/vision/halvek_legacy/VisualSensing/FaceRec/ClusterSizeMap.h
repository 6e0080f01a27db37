#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERSIZEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERSIZEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Among many cues of a person, one that looks like a stranger is found more
// easily than among few. This map makes similarities to clusters and models of
// all sizes comparable: it shifts those from tMin to tMax by
//
//   a - b * log10(size)
//
// and the others by less, so that 0 and 1 stay what they are.
struct vfr_ClusterSizeMap {
  // Raises, in the name of the caller, if the map could leave the range from 0
  // to 1.
  void checkConsistency(const char* signatureA) const;

  double map(double simA, double sizeA) const;
  double inverseMap(double valueA, double sizeA) const;

  int32 clusterSizeCap = 1000;  // Larger ones count as this.
  float a = 1;
  float b = 0;
  float tMin = 0;
  float tMax = 1;

 private:
  double shift(double sizeA) const;
  // Below tMin, the map multiplies by the first; above tMax, it goes the second
  // part of the way to 1.
  float factorBelow(double shiftA) const;
  float partAbove(double shiftA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_CLUSTERSIZEMAP_H_
