#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Says which of several classes a face belongs to, such as an expression.
class vcl_MultiClassifier : public ebs_TmplInterface<vcl_MultiClassifier> {
 public:
  FACE_CLASS_ID(vcl_MultiClassifier)

  virtual int32 numberOfClasses() const = 0;
  virtual const char* classTag(int32 classIdxA) const = 0;
  // Gives each class a score, and returns how sure it is. If asked to, it tells
  // the winner and a score for that, too. What it cannot tell stays as it is.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                        ebs_FloatArr& scoresA, int32* classIdxA,
                        float* scoreA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIER_H_
