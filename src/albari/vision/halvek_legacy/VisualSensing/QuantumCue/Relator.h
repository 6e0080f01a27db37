#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_RELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_RELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"

FACE_NAMESPACE_BEGIN

// What compares quantised templates: by the products of their values, which
// count from the middle of their range, times trained weights. Of 4-bit values,
// the last words may share one weight each, and the comparison stops early when
// two templates have too little in common so far.
//
// After changing its fields, call init().
class vqc_BaseRelator : public evc_Relator {
 public:
  int32 formatId() const override { return cueFormatId; }
  int32 relatorFlag() const override { return 1; }

  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;
  using evc_Relator::sim;
  bool isConsistent(const uint32* templateA,
                    ebs_String* reportA = nullptr) const override;

  // Takes the weights from the data. Raises if something is missing.
  void init();

  ebs_ObjectRef data;  // An ebs_ObjectSet with what vqc_RelatorData tells.
  ebs_FloatArr stageThresholds;
  float unbiasExp = 0;      // Of all weights; their mean stays.
  float groupFraction = 0;  // Of the words, which then share their weight.
  bool applyInternalDelta = false;
  float simFactor = 0;
  float simDelta = 0;
  bool logisticMap = false;
  int32 cueFormatId = -1;  // The only one that it takes, -1 for any.

 protected:
  // What differs between the two classes.
  struct Kind {
    const char* initSignature;
    const ebs_ClassId& cueClassId;
    bool needsFourBits;
    // Where templates have what is compared. -1 if they do not have it.
    int32 sizeWord;
    int32 invNormWord;
    int32 bitsWord;
    int32 stampWord;
  };
  virtual const Kind& kind() const = 0;
  // What becomes of the similarity of two templates of the same image.
  virtual float sameImageFactor() const { return 1; }

  // Of what stands behind the headers of cues. Raises, in the name of the
  // caller, unless that are as many words as there are weights for.
  float rawSim(const ebs_IntArr& words1A, const ebs_IntArr& words2A,
               int32 headerWordsA, const char* signatureA) const;
  float mapSim(float rawSimA, float invNorm1A, float invNorm2A) const;
  int32 bits() const { return bitsE; }
  bool isOfClass(const uint32* headerA) const;
  void requireInitialized(const char* signatureA) const;

 private:
  // Why two templates cannot be compared. Empty if they can.
  ebs_String findFault(const uint32* arr1A, int32 arr1SizeA,
                       const uint32* arr2A, int32 arr2SizeA) const;
  // Whatever their images.
  float simOfTemplates(const uint32* arr1A, const uint32* arr2A) const;
  // All that is wrong with one, a line each.
  ebs_String examine(const uint32* templateA, int32 arrSizeA) const;
  bool hasFormat(const uint32* headerA) const;
  ebs_String compareWithItself(const uint32* templateA, int32 arrSizeA) const;
  ebs_String findAlignment(const uint32* templateA, int32 arrSizeA) const;
  // Of the words with the values.
  float rawSim(const uint32* words1A, const uint32* words2A) const;
  double rawSim4(const uint32* words1A, const uint32* words2A) const;
  // For 4-bit values.
  void arrangeWeights();

  bool isInitializedE = false;
  int32 bitsE = 0;         // Of a value.
  int32 wordCountE = 0;    // That there are weights for.
  int32 singleWordsE = 0;  // Those whose values have a weight each.
  ebs_FloatArr weightsE;
  ebs_FloatArr wordWeightsE;  // Of 4-bit values, the means by word.
  float deltaE = 0;
};

// The ids in the data of relators.
enum vqc_RelatorData : int32 {
  vqc_WEIGHTS = 0,         // An ebs_FloatArr, one for each value.
  vqc_BITS = 1,            // An ebs_IntObj, of each value.
  vqc_INTERNAL_DELTA = 2,  // An ebs_FloatObj, if it is to be applied.
};

// Compares vqc_Cue.
class vqc_Relator : public ebs_TmplRecord<vqc_Relator, vqc_BaseRelator> {
 public:
  FACE_CLASS_ID(vqc_Relator)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data =           ", selfA.data);
    visitA("trm thr arr =    ", selfA.stageThresholds);
    visitA("unbias exp =     ", selfA.unbiasExp);
    visitA("group fraction = ", selfA.groupFraction);
    visitA("apply internal delta = ", selfA.applyInternalDelta, 102);
    visitA("sim factor =     ", selfA.simFactor);
    visitA("sim delta =      ", selfA.simDelta);
    visitA("logistic map =   ", selfA.logisticMap);
    visitA("image stamp factor = ", selfA.imageStampFactor);
    visitA("image stamp thr = ", selfA.imageStampThr, 101);
    visitA("cue format id =  ", selfA.cueFormatId);
  }
  esm_InStream& read(esm_InStream& inA) override;

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using vqc_BaseRelator::sim;
  uint32 imageStamp(const evc_Cue& cueA) const override;
  uint32 imageStamp(const uint32* arrA, int32 arrSizeA) const override;

  // Before norms and maps. Raises for cues of other bits or fewer values.
  float rawSim(const vqc_Cue& cue1A, const vqc_Cue& cue2A) const;

  // Applies when both cues come from one image and the similarity is below the
  // threshold; between templates, always.
  float imageStampFactor = 1;
  float imageStampThr = 0.98f;

 protected:
  const Kind& kind() const override;
  float sameImageFactor() const override { return imageStampFactor; }
};

// Compares vqc_AdvancedCue, and repairs them.
class vqc_AdvancedRelator
    : public ebs_TmplRecord<vqc_AdvancedRelator, vqc_BaseRelator> {
 public:
  FACE_CLASS_ID(vqc_AdvancedRelator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data =                 ", selfA.data);
    visitA("trm thr arr =          ", selfA.stageThresholds);
    visitA("unbias exp =           ", selfA.unbiasExp);
    visitA("group fraction =       ", selfA.groupFraction);
    visitA("apply internal delta = ", selfA.applyInternalDelta);
    visitA("sim factor =           ", selfA.simFactor);
    visitA("sim delta =            ", selfA.simDelta);
    visitA("logistic map =         ", selfA.logisticMap);
    visitA("cue format id =        ", selfA.cueFormatId);
  }
  esm_InStream& read(esm_InStream& inA) override;
  // Takes a vqc_Relator of 4-bit values, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using vqc_BaseRelator::sim;
  // 0 if all is well, 1 if it was one bit. Else there is nothing to be done: 2
  // and 3 for more damage, 4 to 7 for what is no such template.
  int32 repair(uint32* templateA, int32 sizeInBytesA) const override;
  using evc_Relator::repair;

  float rawSim(const vqc_AdvancedCue& cue1A,
               const vqc_AdvancedCue& cue2A) const;

 protected:
  const Kind& kind() const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_RELATOR_H_
