#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_FEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Quad.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Rect.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Wave.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Patch.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Specs.h"

FACE_NAMESPACE_BEGIN

// What features think of a window. Each adds to it, so that one opinion can sum
// up several features; callers start with a new one.
class vcf_Opinion : public ebs_TmplRecord<vcf_Opinion> {
 public:
  FACE_CLASS_ID(vcf_Opinion)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("activity =   ", selfA.activity);
    visitA("stage =      ", selfA.stage);
    visitA("stages =     ", selfA.stages);
    visitA("status =     ", selfA.status);
    visitA("confidence = ", selfA.confidence);
  }

  float activity = 0;
  uint32 stage = 0;   // How many stages were passed,
  uint32 stages = 0;  // of how many.
  int32 status = vbs_PASSED;
  float confidence = 0;  // By how much, stage by stage.
};

// Looks at a window of a colour image for a face. Elements name one of the
// three channels, or the fourth, which is always 0.
class vcf_Feature
    : public vbs_TmplFeature<vcf_Feature, vcf_Patch, vcf_Opinion, vcf_Specs> {
 public:
  FACE_CLASS_ID(vcf_Feature)
  static constexpr uint32 kChannels = 4;
};

class vcf_QuadFeature
    : public vbs_TmplQuadFeature<vcf_QuadFeature, vcf_Feature> {
 public:
  FACE_CLASS_ID(vcf_QuadFeature)
};

// The contrast of the window is that of the first channel, whichever channels
// its elements look at.
class vcf_RectFeature
    : public vbs_TmplRectFeature<vcf_RectFeature, vcf_Feature> {
 public:
  FACE_CLASS_ID(vcf_RectFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =    ", selfA.patchWidthE);
    visitA("patch height =   ", selfA.patchHeightE);
    visitA("inv area =       ", selfA.invAreaE);
    visitA("min variance =   ", selfA.minVarianceE);
    visitA("stage size arr = ", selfA.stageSizeArrE);
    visitA("rej thr arr =    ", selfA.rejThrArrE);
    visitA("fpr arr = ", selfA.fprArrE);
    visitA("specs =   ", selfA.specsE);
    visitA("active stages = ", selfA.activeStagesE);
  }
};

class vcf_WaveFeature
    : public vbs_TmplWaveFeature<vcf_WaveFeature, vcf_Feature> {
 public:
  FACE_CLASS_ID(vcf_WaveFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =    ", selfA.patchWidthE);
    visitA("patch height =   ", selfA.patchHeightE);
    visitA("min variance =   ", selfA.minVarianceE);
    visitA("cols =           ", selfA.columnsE);
    visitA("stage size arr = ", selfA.stageSizeArrE);
    visitA("acc thr arr =    ", selfA.accThrArrE);
    visitA("rej thr arr =    ", selfA.rejThrArrE);
    visitA("fpr arr =        ", selfA.fprArrE);
    visitA("specs =          ", selfA.specsE);
    visitA("active stages =  ", selfA.activeStagesE);
  }
};

class vcf_Sequence : public vbs_TmplSequence<vcf_Sequence, vcf_Feature> {
 public:
  FACE_CLASS_ID(vcf_Sequence)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_FEATURE_H_
