#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Says by a score how much a face has of something, such as a smile.
class vcl_BinClassifier : public ebs_TmplInterface<vcl_BinClassifier> {
 public:
  FACE_CLASS_ID(vcl_BinClassifier)

  // What the score is about.
  virtual const char* classTag() const = 0;
  virtual float process(const eim_Image& imageA,
                        const egp_SpatialGraph& graphA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIER_H_
