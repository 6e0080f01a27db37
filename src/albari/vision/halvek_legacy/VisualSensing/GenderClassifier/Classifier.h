#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_CLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_CLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Tells how likely the face in the carrier is of each gender: epi_CLASS_INFO
// receives two numbers that add up to 1, under 1 and 2. Needs landmarks.

// Has features vote.
class vgc_Classifier : public ebs_TmplRecord<vgc_Classifier, epi_Module> {
 public:
  FACE_CLASS_ID(vgc_Classifier)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gender feature arr = ", selfA.genderFeatureArr);
    visitA("weight arr = ", selfA.weightArr);
  }

  esm_InStream& read(esm_InStream& inA) override;

  ebs_ObjectArr genderFeatureArr;  // Of vgc_GenderFeature. Others do not vote.
  // One for each. Else all become equal.
  ebs_FloatArr weightArr;

 protected:
  void inProcess() override;

 private:
  void completeWeights();
};

// Asks a classifier for the probability of one of them.
class vgc_VclClassifier : public ebs_TmplRecord<vgc_VclClassifier, epi_Module> {
 public:
  FACE_CLASS_ID(vgc_VclClassifier)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("bin classifier =   ", selfA.binClassifier);
    visitA("class type =       ", selfA.classType);
    visitA("pass color image = ", selfA.passColorImage);
  }
  void collectivate() override {
    if (binClassifier.ptr) binClassifier.ptr->collectivate();
  }
  void releaseTemporaries() override {
    if (binClassifier.ptr) binClassifier.ptr->releaseTemporaries();
  }

  ebs_ObjectRef binClassifier;  // A vcl_BinClassifier.
  int32 classType = 0;  // 2 if it knows the second one, else it is the first.
  bool passColorImage = false;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_CLASSIFIER_H_
