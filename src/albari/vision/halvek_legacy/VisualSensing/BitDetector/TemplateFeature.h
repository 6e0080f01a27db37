#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEMPLATEFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEMPLATEFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Features that let several patterns vote: each for the window if at most so
// many pixels differ, else against it.

// Patterns of the whole window.
class vbf_CoverFeature : public vbf_TmplFeature<vbf_CoverFeature> {
 public:
  FACE_CLASS_ID(vbf_CoverFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("ptn arr =         ", selfA.patternsE);
    visitA("tfc arr =         ", selfA.votesE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const {
    return int64{votesE.size() / 2} * patchWidthE <= patternsE.size();
  }
  float activity(const uint32* columnWordsA) const override;

 private:
  ebs_IntArr patternsE;
  ebs_ShortArr votesE;  // For each pattern, how many may differ and its weight.
  float activityFactorE = 0;
};

// Patterns of some of its pixels.
class vbf_FullFeature : public vbf_TmplFeature<vbf_FullFeature> {
 public:
  FACE_CLASS_ID(vbf_FullFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("mp arr =       ", selfA.patternsE);
    visitA("thr arr =      ", selfA.thresholdsE);
    visitA("ffc arr =      ", selfA.weightsE);
  }
  bool isComplete() const {
    return int64{weightsE.size()} * patchWidthE * 2 <= patternsE.size() &&
           weightsE.size() <= thresholdsE.size();
  }
  float activity(const uint32* columnWordsA) const override;

 private:
  ebs_IntArr patternsE;  // For each column, which pixels, and what they are.
  ebs_ShortArr thresholdsE;
  ebs_FloatArr weightsE;
};

// Patterns of eight pixels anywhere in the window. Self tells how many columns
// these are in, and which they are:
//
//   static uint32 pixels(const uint32* columnsA, int32 rowA);
template <typename Self, int32 kColumns>
class vbf_TmplLooseFeature : public vbf_TmplFeature<Self> {
 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("data =            ", selfA.dataE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const;
  float activity(const uint32* columnWordsA) const override;

 private:
  // Column and row, pattern and how many pixels may differ, weight.
  static constexpr int32 kSize = 3;

  ebs_ShortArr dataE;
  float activityFactorE = 0;
};

class vbf_Loose1x8Feature
    : public vbf_TmplLooseFeature<vbf_Loose1x8Feature, 1> {
 public:
  FACE_CLASS_ID(vbf_Loose1x8Feature)
  static uint32 pixels(const uint32* columnsA, int32 rowA) {
    return columnsA[0] >> rowA & 255;
  }
};

class vbf_Loose2x4Feature
    : public vbf_TmplLooseFeature<vbf_Loose2x4Feature, 2> {
 public:
  FACE_CLASS_ID(vbf_Loose2x4Feature)
  static uint32 pixels(const uint32* columnsA, int32 rowA) {
    return (columnsA[0] >> rowA & 15) | (columnsA[1] >> rowA & 15) << 4;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEMPLATEFEATURE_H_
