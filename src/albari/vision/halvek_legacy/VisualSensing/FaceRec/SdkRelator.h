/*
 * Bundles three references into one relator that forwards its questions to the object in
 * relatorRef. Most calls go through relator(), which raises if that reference is empty, so methods
 * that must work without it ask hasRelator() first. The target is looked up at each call, so a new
 * object in relatorRef answers from then on.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SDKRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SDKRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"

FACE_NAMESPACE_BEGIN

// A relator together with the clusterer and the cluster relator that go with
// it. All that it is asked, it asks the relator, and raises if there is none.
class vfr_SdkRelator : public ebs_TmplRecord<vfr_SdkRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_SdkRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator ref =         ", selfA.relatorRef);
    visitA("clusterer ref =       ", selfA.clustererRef);
    visitA("cluster relator ref = ", selfA.clusterRelatorRef);
  }

  bool isCue1Class(const ebs_ClassId& classIdA) const override {
    return relator().isCue1Class(classIdA);
  }
  bool isCue2Class(const ebs_ClassId& classIdA) const override {
    return relator().isCue2Class(classIdA);
  }
  int32 formatId() const override { return relator().formatId(); }
  const evc_Clusterer* clusterer() const override;
  const evc_ClusterRelator* clusterRelator() const override;

  // These three do without a relator.
  int32 relatorFlag() const override {
    return hasRelator() ? relator().relatorFlag() : 0;
  }
  // Without a relator this is false, so an empty one does not count as disconnected.
  bool isDisconnected() const override {
    return hasRelator() && relator().isDisconnected();
  }
  // The parent is not kept here, so a relator that is put in later does not learn of it.
  void setParent(const ebs_Object* objectPtrA) override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override {
    return relator().sim(cue1A, cue2A);
  }
  float disp(const evc_Cue& cue1A, const evc_Cue& cue2A,
             ets_Float2DVec& vecA) const override {
    return relator().disp(cue1A, cue2A, vecA);
  }
  void vec(const evc_Cue& cue1A, const evc_Cue& cue2A,
           ets_FloatVec& vecA) const override {
    relator().vec(cue1A, cue2A, vecA);
  }
  // Both forms of sim need an override. With one left out, the other would hide it in this class,
  // and calls through the base would not reach the relator.
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override {
    return relator().sim(arr1A, arr1SizeA, arr2A, arr2SizeA);
  }
  uint32 imageStamp(const evc_Cue& cueA) const override {
    return relator().imageStamp(cueA);
  }
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override {
    return relator().imageStamp(arrA, arrSizeA);
  }
  bool isConsistent(const uint32* templateA,
                    ebs_String* reportA = nullptr) const override {
    return relator().isConsistent(templateA, reportA);
  }

  // An object of the wrong class is noticed only when it is asked for, not when it is set.
  ebs_ObjectRef relatorRef;
  ebs_ObjectRef clustererRef;
  ebs_ObjectRef clusterRelatorRef;

 private:
  // Asks without a type, which gives null for an empty reference where the typed access below
  // raises.
  bool hasRelator() const { return relatorRef.object() != nullptr; }
  const evc_Relator& relator() const {
    return relatorRef.object<evc_Relator>();
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SDKRELATOR_H_
