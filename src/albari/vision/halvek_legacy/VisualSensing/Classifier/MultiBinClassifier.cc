#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiBinClassifier.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifierModule.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vcl_MultiBinClassifier::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  for (ebs_ObjectRef& ref : classifierArr) {
    if (!ref.ptr) continue;
    if (auto* const module = ebs_cast<vcl_BinClassifierModule>(*ref.ptr)) {
      ref = ebs_ObjectRef(module->classifier);
    }
  }
  return inA;
}

float vcl_MultiBinClassifier::process(const eim_Image& imageA,
                                      const egp_SpatialGraph& graphA) const {
  ets_FloatVec scores;
  for (int32 i = 0; i < classifierArr.size(); ++i) {
    const auto& classifier = classifierArr.elementAs<vcl_BinClassifier>(i);
    scores.append(classifier.process(imageA, graphA));
  }
  return scalarMap.object<ets_ScalarMap>().map(scores);
}

FACE_NAMESPACE_END
