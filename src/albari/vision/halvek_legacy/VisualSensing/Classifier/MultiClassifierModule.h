#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIERMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifier.h"

FACE_NAMESPACE_BEGIN

// The id of an entry of data carriers, or -1. Text may give its name in quotes.
struct vcl_DcrId {
  esm_OutStream& write(esm_OutStream& outA) const { return outA << value; }
  esm_InStream& read(esm_InStream& inA);

  int32 value = -1;
};

// Has a classifier tell to which of several classes the face in the carrier
// belongs. The carrier receives the winner's number and score, if there is one,
// how sure the classifier is, and the scores of all classes under their
// numbers. See epi_CLASS_TYPE, epi_CLASS_VALUE and epi_CLASS_INFO.
class vcl_MultiClassifierModule
    : public ebs_TmplRecord<vcl_MultiClassifierModule, epi_Module> {
 public:
  FACE_CLASS_ID(vcl_MultiClassifierModule)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("classifier =       ", selfA.classifier);
    visitA("class type assoc = ", selfA.classTypeAssoc);
    visitA("pass color image = ", selfA.passColorImage);
    visitA("class value dcr id = ", selfA.classValueDcrId);
  }

  // Text may end before the last field.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override {
    if (classifier.ptr) classifier.ptr->collectivate();
  }
  void releaseTemporaries() override {
    if (classifier.ptr) classifier.ptr->releaseTemporaries();
  }

  // The number of a class: what the association has for its tag, else a number
  // from 32768 on.
  int32 classType(int32 classIdxA) const;

  // "get number of classes", and for an int32, the class, "get class tag" and
  // "get class type". The tag is a const char*, empty without a classifier. The
  // others give an int32 that lasts until the next command, or null.
  bool executes(const ebs_String& commandA) const override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;
  using epi_Module::execute;

  ebs_ObjectRef classifier;      // A vcl_MultiClassifier.
  ebs_ObjectRef classTypeAssoc;  // An ebs_IntAssoc of tags, or none.
  bool passColorImage = false;
  vcl_DcrId classValueDcrId;  // Where else the winner's score goes.

 protected:
  void inProcess() override;

 private:
  const int32* answer(int32 valueA);

  int32 answerE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTICLASSIFIERMODULE_H_
