#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MULTICLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MULTICLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

// Names as a field of an object.
struct vlf_Tags : ebs_StringList {
  esm_OutStream& write(esm_OutStream& outA) const { return writeBlock(outA); }
  esm_InStream& read(esm_InStream& inA) { return readBlock(inA); }
};

// Says which of several classes a face belongs to, by a feature for each.
class vlf_MultiClassifier
    : public ebs_TmplRecord<vlf_MultiClassifier, vcl_MultiClassifier> {
 public:
  FACE_CLASS_ID(vlf_MultiClassifier)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch size =    ", selfA.patchSize);
    visitA("border =        ", selfA.border);
    visitA("patch trafo =   ", selfA.patchTrafo);
    visitA("stage base =    ", selfA.stageBase);
    visitA("feature arr =   ", selfA.featureArr);
    visitA("vector map =    ", selfA.vectorMap);
    visitA("conf factor =   ", selfA.confFactor);
    visitA("conf offset =   ", selfA.confOffset);
    visitA("tag list = ", selfA.tagList);
    visitA("class val map = ", selfA.classValMap);
    visitA("conf map =      ", selfA.confMap);
  }

  int32 numberOfClasses() const override { return tagList.size(); }
  const char* classTag(int32 classIdxA) const override;
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ebs_FloatArr& scoresA, int32* classIdxA,
                float* scoreA) const override;

  vlf_PatchSize patchSize;   // Of the features' windows.
  int32 border = 0;          // By how many pixels they may miss the face.
  ebs_ObjectRef patchTrafo;  // A vde_ImageTrafo that cuts the face out.
  float stageBase = 0;       // See vlf_weigh.
  ebs_ObjectRef featureArr;  // An ebs_ObjectCollection of vlf_Feature.
  ebs_ObjectRef vectorMap;   // An ets_VectorMap to the classes, or none.
  // Bring the scores between -1 and 1.
  float confFactor = 0;
  float confOffset = 0;
  vlf_Tags tagList;  // A name for each class.
  // Two of ets_ScalarMap, which take all scores, or none: for the score that is
  // told, and for how sure it is.
  ebs_ObjectRef classValMap;
  ebs_ObjectRef confMap;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MULTICLASSIFIER_H_
