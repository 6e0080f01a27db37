#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_COMPACTCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_COMPACTCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

class evc_FloatCue;

// What becomes of the product r of two vectors, with the centre c and the
// factor f of their logistic function. Results stay within 0..1.
enum evc_SimMapType : int32 {
  evc_SM_RAW_SIM = 0,        // ( r + 1 ) / 2
  evc_SM_STD_FERMI_SIM = 1,  // fermi( f * ( r - c ) )
  // 0.9 * fermi( f * ( r - c ) ) + 0.05 * ( r + 1 )
  evc_SM_SOFT_FERMI_SIM = 2,
};

// Other values and names raise.
const char* evc_name(evc_SimMapType typeA);
evc_SimMapType evc_simMapType(const char* nameA);

// Text has the name, without quotes.
esm_OutStream& operator<<(esm_OutStream& outA, evc_SimMapType typeA);
esm_InStream& operator>>(esm_InStream& inA, evc_SimMapType& typeA);

// An evc_FloatCue in 2 to 16 bits for each feature, packed as those of an
// ets_CompactVec. Files of faces hold these:
//
//   evc_CompactCue compact;
//   compact.create(features, 8);
//
// Two of them can be compared whose bits differ, and without making objects of
// their templates.
class evc_CompactCue : public ebs_TmplRecord<evc_CompactCue, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_CompactCue)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("format id = ", selfA.formatE);
    visitA("fermi center = ", selfA.fermiCenterE);
    visitA("fermi factor = ", selfA.fermiFactorE);
    visitA("size =     ", selfA.sizeE);
    visitA("bits =     ", selfA.bitsE);
    visitA("inv norm = ", selfA.invNormE);
    visitA("data arr = ", selfA.dataArrE);
  }
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // Of at most 4096 features.
  void create(const evc_FloatCue& cueA, int32 bitsA);

  int32 size() const { return sizeE; }
  int32 bits() const { return bitsE; }
  int32 formatId() const override { return formatE; }

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  float sim(const evc_Cue& cueA) const override {
    return sim(cueA, evc_SM_STD_FERMI_SIM);
  }
  float sim(const evc_Cue& cueA, evc_SimMapType mapTypeA) const;
  using evc_Cue::sim;
  // The product of the two vectors.
  float rawSim(const evc_Cue& cueA) const;

  // Of two templates. The sums of their words are not looked at.
  static float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
                   int32 arr2SizeA, evc_SimMapType mapTypeA);
  // Of packed features, as if both had 16 bits, in units of 4096. Different
  // sizes raise.
  static int64 rawCorrl(const void* data1A, int32 size1A, int32 bits1A,
                        const void* data2A, int32 size2A, int32 bits2A);

 private:
  int32 formatE = 0;
  float fermiCenterE = 0;
  float fermiFactorE = 20;
  int32 sizeE = 0;
  int32 bitsE = 16;
  // What the lowest of 16 bits means.
  float invNormE = 1;
  ebs_ShortArr dataArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_COMPACTCUE_H_
