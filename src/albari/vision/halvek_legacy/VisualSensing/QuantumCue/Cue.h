#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Template.h"

FACE_NAMESPACE_BEGIN

// A vector of features in a few bits each. A vqc_Quantizer makes it, and a
// vqc_Relator compares two of them.
class vqc_Cue : public ebs_TmplRecord<vqc_Cue, evc_Cue> {
 public:
  FACE_CLASS_ID(vqc_Cue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("size =      ", selfA.sizeE);
    visitA("bits =      ", selfA.bitsE);
    visitA("pack size = ", selfA.packSizeE);
    visitA("data =      ", selfA.dataE);
    visitA("format id = ", selfA.format);
    visitA("inv norm =  ", selfA.invNorm);
    visitA("image stamp = ", selfA.stamp);
  }
  esm_InStream& read(esm_InStream& inA) override;

  // So many values of 1 to 32 bits, all 0.
  void init(int32 sizeA, int32 bitsA);
  int32 size() const { return sizeE; }
  int32 bits() const { return bitsE; }
  // Sets bits of a value, which has to exist. The others keep what they are.
  void setBits(int32 indexA, uint32 bitsA);
  uint32 value(int32 indexA) const;
  // The values, as many as fit into each word, the first in the lowest bits.
  const ebs_IntArr& data() const { return dataE; }

  int32 formatId() const override { return format; }
  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  int32 format = 0;
  float invNorm = 1;  // Brings the similarity with itself to 1.
  uint32 stamp = 0;   // Of the image, 0 if nobody knows.

 private:
  bool isConsistent() const;

  int32 sizeE = 0;
  int32 bitsE = 0;
  int32 packSizeE = 0;  // Values in a word.
  ebs_IntArr dataE;
};

// Such a cue with 4 bits for each value, which always is the template that
// others store: see vqc_AdvancedCueWord. It notices damage, and a
// vqc_AdvancedRelator can repair a bit.
class vqc_AdvancedCue : public ebs_TmplRecord<vqc_AdvancedCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vqc_AdvancedCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("data = ", selfA.dataE);
  }

  // Takes a vqc_Cue of 4 bits, too, but not its image stamp.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override { dataE.free(); }

  // So many values, a multiple of 8, all 0, with the score -1.
  void alloc(int32 cueSizeA);
  // Raises if the template is empty or damaged. So does all that changes it.
  // Reading it from a stream does not.
  void checkConsistency() const;

  // The words of the template, for those who want it in place.
  const ebs_IntArr& data() const { return dataE; }
  const uint32* words() const {
    return reinterpret_cast<const uint32*>(dataE.data);
  }

  int32 formatId() const override;
  void formatId(int32 formatIdA);
  float score() const override;
  void score(float scoreA) override;
  void invNorm(float invNormA);

  int32 exportSize() const override { return dataE.size(); }
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

 private:
  void setWord(vqc_AdvancedCueWord indexA, uint32 wordA);
  void setupProtection();
  ebs_String findFault() const;  // Empty if there is none.

  ebs_IntArr dataE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUE_H_
