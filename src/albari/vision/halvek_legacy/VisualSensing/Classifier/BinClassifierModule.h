#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIERMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Has a classifier judge the face in the carrier. The score becomes the
// confidence and, under the classifier's tag, an attribute.
class vcl_BinClassifierModule
    : public ebs_TmplRecord<vcl_BinClassifierModule, epi_Module> {
 public:
  FACE_CLASS_ID(vcl_BinClassifierModule)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("classifier =       ", selfA.classifier);
    visitA("pass color image = ", selfA.passColorImage);
  }

  // Text may end before the second field.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override {
    if (classifier.ptr) classifier.ptr->collectivate();
  }
  void releaseTemporaries() override {
    if (classifier.ptr) classifier.ptr->releaseTemporaries();
  }

  // "get class tag" gives a const char*, empty without a classifier. The
  // argument is null or points to the class, an int32 that can only be 0.
  bool executes(const ebs_String& commandA) const override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;
  using epi_Module::execute;

  ebs_ObjectRef classifier;  // A vcl_BinClassifier.
  bool passColorImage = false;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINCLASSIFIERMODULE_H_
