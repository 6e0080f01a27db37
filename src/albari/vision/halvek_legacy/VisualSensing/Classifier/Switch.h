#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SWITCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SWITCH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Chooses one of several ways to treat a face, by its number.
class vcl_Switch : public ebs_TmplInterface<vcl_Switch> {
 public:
  FACE_CLASS_ID(vcl_Switch)

  // -1 if it is not fixed.
  virtual int32 numberOfCases() const { return -1; }
  virtual ebs_String tag() const { return ebs_String(); }

  // Override the first one, unless the image matters. Call the second.
  virtual int32 process(const egp_SpatialGraph& graphA) const;
  virtual int32 process(const eim_Image& imageA,
                        const egp_SpatialGraph& graphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SWITCH_H_
