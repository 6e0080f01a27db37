/*
 * Binds the quad, rect and wave templates of the cascade to vlf_Feature, one class for each kind
 * of element. The templates bring the behaviour, and the classes add their ids. Two of them also
 * have forFields(), which hands the fields of the base to a visitor with their labels and in the
 * order of the data. Self is a template parameter, so one list can serve a const object as well as
 * one that is being filled.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_COMPACTFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_COMPACTFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Quad.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Rect.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Wave.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

// The features that were trained for faces and landmarks. What they compare are
// squares of 4 x 4 cells, rectangles side by side, or waves.

class vlf_CompactQuadFeature
    : public vbs_TmplQuadFeature<vlf_CompactQuadFeature, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_CompactQuadFeature)
};

class vlf_CompactRectFeature
    : public vbs_TmplRectFeature<vlf_CompactRectFeature, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_CompactRectFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("inv area =        ", selfA.invAreaE);
    // Data before version 101 does not have this field.
    visitA("ground variance = ", selfA.groundVarianceE, 101);
    visitA("min variance =    ", selfA.minVarianceE);
    visitA("stage size arr =  ", selfA.stageSizeArrE);
    visitA("rej thr arr =     ", selfA.rejThrArrE);
    visitA("fpr arr = ", selfA.fprArrE);
    visitA("specs =   ", selfA.specsE);
    // The elements of the stages follow this number in the data, so it has to stay last.
    visitA("active stages = ", selfA.activeStagesE);
  }
};

class vlf_CompactWaveFeature
    : public vbs_TmplWaveFeature<vlf_CompactWaveFeature, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_CompactWaveFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =    ", selfA.patchWidthE);
    visitA("patch height =   ", selfA.patchHeightE);
    visitA("min variance =   ", selfA.minVarianceE);
    visitA("cols =           ", selfA.columnsE);
    visitA("stage size arr = ", selfA.stageSizeArrE);
    // With these a window can be accepted before the last stage. The array may be empty, and then
    // stages can only reject.
    visitA("acc thr arr =    ", selfA.accThrArrE);
    visitA("rej thr arr =    ", selfA.rejThrArrE);
    visitA("fpr arr = ", selfA.fprArrE);
    visitA("specs =   ", selfA.specsE);
    visitA("active stages = ", selfA.activeStagesE);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_COMPACTFEATURE_H_
