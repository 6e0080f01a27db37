#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// A row of bits, such as the signs of features. Two of them are as similar as
// the part of their bits that is equal:
//
//   const float similarity = vfh_BitCue(features).sim(vfh_BitCue(others));
class vfh_BitCue : public ebs_TmplRecord<vfh_BitCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfh_BitCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("size =    ", selfA.sizeE);
    visitA("bit arr = ", selfA.bitsE);
  }

  vfh_BitCue() = default;
  explicit vfh_BitCue(const ebs_Object& objectA) { *this = objectA; }
  vfh_BitCue(const vfh_BitCue&) = default;

  vfh_BitCue& operator=(const vfh_BitCue&) = default;
  // Takes numbers, too: a bit for each, set for positive ones.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // Compares as many bits as both have. Bits behind those in the last word
  // count against them.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;

  int32 size() const { return sizeE; }
  // Bit i is bit i % 32 of word i / 32. There may be more words than needed.
  int32 wordCount() const { return bitsE.size(); }
  const uint32* words() const {
    return reinterpret_cast<const uint32*>(bitsE.data);
  }

 private:
  int32 sizeE = 0;
  ebs_IntArr bitsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITCUE_H_
