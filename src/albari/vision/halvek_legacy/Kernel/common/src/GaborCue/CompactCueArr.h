#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"

FACE_NAMESPACE_BEGIN

class egc_APhReducedCueArr;

// What a template tells of the wavelets: those of a compact egc_GaborParam.
struct egc_Ladder {
  egc_Ladder() = default;
  // Of a free set, what it would be as a compact one.
  explicit egc_Ladder(const egc_GaborParam& gaborParamA);

  // The precision is not compared, nor is the width of the wavelets.
  bool matches(const egc_Ladder& ladderA) const;
  int64 size() const { return int64{levels} * directions; }

  int32 levels = 0;
  int32 directions = 0;
  float maximum = 0;
  float factor = 0;
  float sigma = 0;
  float precision = 0;
};

// The jets of a face in whole numbers, as faces are stored: 16 bits each for
// magnitude and phase. Magnitudes are those of jets of length 1, times 16384.
//
// Jets can be put in, but not taken out: an egc_APhCompactCueArrRelator
// compares them where they are. Templates have their length in words, not in
// bytes.
class egc_APhCompactCueArr
    : public ebs_TmplRecord<egc_APhCompactCueArr, egc_JetCollection> {
 public:
  FACE_CLASS_ID(egc_APhCompactCueArr)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("block size = ", selfA.blockSizeE);
    visitA("cues =       ", selfA.cuesE);
    visitA("levels =     ", selfA.ladderE.levels);
    visitA("directions = ", selfA.ladderE.directions);
    visitA("maximum =    ", selfA.ladderE.maximum);
    visitA("factor =     ", selfA.ladderE.factor);
    visitA("sigma =      ", selfA.ladderE.sigma);
    visitA("precision =  ", selfA.ladderE.precision);
    visitA("data =       ", selfA.dataE);
  }
  // Takes an egc_APhHomCueArr and an egc_APhReducedCueArr, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 size() const override { return cuesE; }
  // Not implemented.
  const evc_Cue& cue(int32 indexA) const override;

  void init(int32 countA, const egc_GaborParam& gaborParamA) override;
  void setCue(int32 indexA, const egc_APhCue& cueA) override;

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  // Takes the template of an egc_APhReducedCueArr, too.
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  const egc_Ladder& ladder() const { return ladderE; }
  // Magnitude and phase in turn, jet by jet.
  const ebs_ShortArr& data() const { return dataE; }

 private:
  int32 blockSizeE = 0;  // Components of each jet.
  int32 cuesE = 0;
  egc_Ladder ladderE;
  ebs_ShortArr dataE;
};

// The same in fewer bits: 1 to 14 for each magnitude, 1 to 16 for each phase.
//
//   egc_APhReducedCueArr reduced;
//   reduced.absBits = 5;
//   reduced.phsBits = 6;
//   reduced.copy(jets);
class egc_APhReducedCueArr
    : public ebs_TmplRecord<egc_APhReducedCueArr, evc_CueCollection> {
 public:
  FACE_CLASS_ID(egc_APhReducedCueArr)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  // Text has the precision behind the number of jets.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("abs bits =   ", selfA.absBits);
    visitA("phs bits =   ", selfA.phsBits);
    visitA("levels =     ", selfA.levelsE);
    visitA("directions = ", selfA.directionsE);
    visitA("maximum =    ", selfA.maximumE);
    visitA("factor =     ", selfA.factorE);
    visitA("sigma =      ", selfA.sigmaE);
    visitA("cues =       ", selfA.cuesE);
    visitA("precision =  ", selfA.precisionE);
    visitA("data =       ", selfA.dataE);
  }
  // Takes an egc_APhHomCueArr and an egc_APhCompactCueArr, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 size() const override { return cuesE; }
  // Not implemented.
  const evc_Cue& cue(int32 indexA) const override;

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  egc_Ladder ladder() const;
  // As data() of an egc_APhCompactCueArr.
  void extractCues(ebs_ShortArr& arrA) const;

  int16 absBits = 14;
  int16 phsBits = 16;

 private:
  void pack(const egc_APhCompactCueArr& cuesA);
  // Whether there is data for all jets.
  bool isWhole() const;

  int16 levelsE = 0;
  int16 directionsE = 0;
  float maximumE = 0;
  float factorE = 0;
  float sigmaE = 0;
  float precisionE = 0;
  int32 cuesE = 0;
  ebs_IntArr dataE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_COMPACTCUEARR_H_
