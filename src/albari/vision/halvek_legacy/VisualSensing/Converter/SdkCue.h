#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SDKCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SDKCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// A cue that is nothing but a template. It takes those of all other cues, too.
// What plug-ins make has a header of five words,
//
//   0  length in bytes
//   1  number of this class
//   2  template id
//   3  length of the body in bytes
//   4  what brings the sum of all words to 0xFFFFFFFF
//
// or a compact one of three: length in bytes, template id, and sum.
constexpr int32 vcv_headerWords(bool isCompactA) { return isCompactA ? 3 : 5; }

class vcv_SdkCue : public ebs_TmplRecord<vcv_SdkCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vcv_SdkCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data = ", selfA.dataE);
  }

  vcv_SdkCue() = default;
  vcv_SdkCue(const vcv_SdkCue& cueA) : vcv_SdkCue() { *this = cueA; }
  explicit vcv_SdkCue(const ebs_Object& objectA) { *this = objectA; }

  // A copy always owns its template.
  vcv_SdkCue& operator=(const vcv_SdkCue& cueA);
  // Takes any cue.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // Copies a template whose words must add up, or looks into one that must
  // outlive this cue. Its first word is trusted to tell how long it is.
  void create(const void* dataPtrA, bool copyA);

  // Null if there is none.
  const uint32* data() const;

  int32 formatId() const override;
  int32 exportSize() const override;
  // These return -1 where an array is too short.
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

 private:
  ebs_IntArr dataE;
  const uint32* borrowedE = nullptr;
};

// Has the templates of such cues compared by another relator.
class vcv_SdkCueRelator
    : public ebs_TmplRecord<vcv_SdkCueRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vcv_SdkCueRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator ref = ", selfA.relatorRef);
  }

  vcv_SdkCueRelator() = default;
  vcv_SdkCueRelator(const vcv_SdkCueRelator&) = default;
  explicit vcv_SdkCueRelator(const ebs_Object& objectA) { *this = objectA; }

  vcv_SdkCueRelator& operator=(const vcv_SdkCueRelator&) = default;
  // Takes any other relator for the one that it holds.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  uint32 imageStamp(const evc_Cue& cueA) const override;

  // What the other relator says.
  int32 relatorFlag() const override { return relator().relatorFlag(); }
  const evc_Clusterer* clusterer() const override {
    return relator().clusterer();
  }
  const evc_ClusterRelator* clusterRelator() const override {
    return relator().clusterRelator();
  }
  bool isDisconnected() const override { return relator().isDisconnected(); }
  void setParent(const ebs_Object* objectPtrA) override {
    relatorRef.object<evc_Relator>().setParent(objectPtrA);
  }
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override {
    return relator().sim(arr1A, arr1SizeA, arr2A, arr2SizeA);
  }
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override {
    return relator().imageStamp(arrA, arrSizeA);
  }
  int32 repair(uint32* templateA, int32 sizeInBytesA) const override {
    return relator().repair(templateA, sizeInBytesA);
  }
  using evc_Relator::repair;
  bool isConsistent(const uint32* templateA,
                    ebs_String* reportA = nullptr) const override {
    return relator().isConsistent(templateA, reportA);
  }

  ebs_ObjectRef relatorRef;

 private:
  const evc_Relator& relator() const {
    return relatorRef.object<evc_Relator>();
  }
};

// Has a relator compare the templates of two such cues. Others raise in the
// name of a function.
float vcv_simOfSdkCues(const evc_Relator& relatorA, const evc_Cue& cue1A,
                       const evc_Cue& cue2A, const char* signatureA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SDKCUE_H_
