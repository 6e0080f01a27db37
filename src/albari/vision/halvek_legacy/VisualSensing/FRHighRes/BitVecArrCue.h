#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITVECARRCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITVECARRCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SivCue.h"

FACE_NAMESPACE_BEGIN

// A row of bits for each of several places of a face, all of the same length.
// The similarity is the logistic function of the weighted sum of theirs. It is
// made of a vfr_SivCue whose parts are vfh_BitCues:
//
//   const vfh_BitVecArrCue cue(sivCue);
class vfh_BitVecArrCue : public ebs_TmplRecord<vfh_BitVecArrCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfh_BitVecArrCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("size =         ", selfA.sizeE);
    visitA("sub size =     ", selfA.subSizeE);
    visitA("block size =   ", selfA.blockSizeE);
    visitA("fermi center = ", selfA.fermiCenterE);
    visitA("fermi factor = ", selfA.fermiFactorE);
    visitA("wgt arr =      ", selfA.weightsE);
    visitA("data =         ", selfA.dataE);
  }

  vfh_BitVecArrCue() = default;
  explicit vfh_BitVecArrCue(const ebs_Object& objectA) { *this = objectA; }
  vfh_BitVecArrCue(const vfh_BitVecArrCue&) = default;

  vfh_BitVecArrCue& operator=(const vfh_BitVecArrCue&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  // With the weights of this one. The other one needs as many places.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;

 private:
  void assign(const vfr_SivCue& cueA);
  const uint32* block(int32 indexA) const {
    return reinterpret_cast<const uint32*>(dataE.data) +
           int64{indexA} * blockSizeE;
  }

  int32 sizeE = 0;
  int32 subSizeE = 0;    // Bits of a place.
  int32 blockSizeE = 0;  // Words of a place.
  float fermiCenterE = 0;
  float fermiFactorE = 0;
  ebs_FloatArr weightsE;
  ebs_IntArr dataE;
};

// Compares templates of such cues, and leaves cues to themselves.
class vfh_BitVecArrCueRelator
    : public ebs_TmplRecord<vfh_BitVecArrCueRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_BitVecArrCueRelator)

  // With the weights of the first one.
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;
  using evc_Relator::sim;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITVECARRCUE_H_
