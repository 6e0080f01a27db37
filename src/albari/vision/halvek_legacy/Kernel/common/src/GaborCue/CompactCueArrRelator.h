#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARRRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARRRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Compares the jets of two faces in whole numbers, node by node, and takes the
// mean of their similarities. Those below the threshold count as 0.
class egc_APhCompactCueArrRelator
    : public ebs_TmplRecord<egc_APhCompactCueArrRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(egc_APhCompactCueArrRelator)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("threshold =   ", selfA.threshold);
    visitA("use disp sim = ", selfA.useDispSim, 101);
  }
  // Takes the threshold of an egc_DispCueArrThrRelator, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  bool isCue1Class(const ebs_ClassId& classIdA) const override;
  bool isCue2Class(const ebs_ClassId& classIdA) const override;

  // Compact or reduced jets. Of other collections the best one counts.
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;

  float threshold = 0;
  // By magnitudes and phases, where the jets fit best; else by magnitudes.
  bool useDispSim = true;

 private:
  // What is prepared for some wavelets: their wave vectors, times 4096.
  struct Waves {
    egc_Ladder ladder;
    ert_TmplArr<int16> x, y;
  };

  float compare(const egc_APhCompactCueArr& cues1A,
                const egc_APhCompactCueArr& cues2A) const;
  void prepare(const egc_Ladder& ladderA) const;
  int32 absSim(const int16* jet1A, const int16* jet2A) const;
  int32 dispSim(const int16* jet1A, const int16* jet2A) const;

  mutable ebs_Temporary<Waves> wavesE;
  // What cues and templates are turned into.
  mutable ebs_Temporary<egc_APhCompactCueArr> cues1E;
  mutable ebs_Temporary<egc_APhCompactCueArr> cues2E;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARRRELATOR_H_
