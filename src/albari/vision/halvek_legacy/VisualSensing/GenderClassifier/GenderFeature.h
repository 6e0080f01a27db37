#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GENDERFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GENDERFEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Looks at a face for what the two genders differ in. Negative values speak for
// the first of them and positive ones for the second.
class vgc_GenderFeature : public ebs_Object {
 public:
  virtual float value(const eim_ByteImage& imageA,
                      const egp_SpatialGraph& graphA) const = 0;
};

// Brings what a trained feature says between -1 and 1.
float vgc_valueOf(float activityA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GENDERFEATURE_H_
