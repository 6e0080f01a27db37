#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_RECTFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_RECTFEATURE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Variants.h"

FACE_NAMESPACE_BEGIN

// A rectangle whose pixels are added up, with its weight.
struct vpf_Rect : vbs_Grid {
  float weight;
};

// Adds up the activities of many weak classifiers. Each looks at the weighted
// sums of a few rectangles, and finds its activity for that in a table. Some of
// them may end a stage, after which windows with too little activity are
// rejected.
class vpf_RectFeature : public ebs_TmplRecord<vpf_RectFeature, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_RectFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("tbl size =     ", selfA.tableSizeE);
    visitA("idx arr =      ", selfA.cornerArrE);
    visitA("cnt arr =      ", selfA.countArrE);
    visitA("wgt arr =      ", selfA.weightArrE);
    visitA("thr arr =      ", selfA.thresholdArrE);
    visitA("act arr =      ", selfA.activityArrE);
    visitA("rej arr =      ", selfA.rejectionArrE);
    visitA("prp trn fpr = ", selfA.errorRatesE[0], 101);
    visitA("prp trn fnr = ", selfA.errorRatesE[1], 101);
    visitA("prp tst fpr = ", selfA.errorRatesE[2], 101);
    visitA("prp tst fnr = ", selfA.errorRatesE[3], 101);
  }

  // Raises also if the data contradict each other. Then it sees nothing.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }

  // A window that passes all stages has its mean margin over their thresholds.
  // One that is rejected in the n-th stage has -1 / n. The second function does
  // so for each classifier, in place of the stages.
  float activity(const vbs_Window& windowA, float invDevA) const override;
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;
  Neighbours activities(const vbs_Window& windowA,
                        const Neighbours& invDevsA) const override;

  void turn(vbs_Turn turnA) override;
  const vpf_Variants* keptVariants() const override { return &variantsE; }

  // What it is made of.
  int32 classifiers() const { return countArrE.size(); }
  int32 tableSize() const { return tableSizeE; }
  float threshold(int32 classifierA) const {
    return thresholdArrE[classifierA];
  }
  const float* activities(int32 classifierA) const {
    return activityArrE.data + int64{classifierA} * tableSizeE;
  }
  // Of all classifiers, one after the other.
  const std::vector<vpf_Rect>& rects() const { return rectsE; }
  int32 rects(int32 classifierA) const { return countArrE[classifierA]; }
  bool hasStages() const;
  bool endsStage(int32 classifierA) const {
    return rejectionArrE.size() > 0 && rejectionArrE[classifierA] > -1e20f;
  }
  float rejection(int32 classifierA) const {
    return rejectionArrE[classifierA];
  }

 private:
  bool isConsistent() const;
  // False if one is not inside the window.
  bool findRects();
  // How far a window has come.
  struct Progress {
    int32 classifier = 0;  // The next one.
    const vpf_Rect* rect;  // Its first one.
    int32 stages = 0;      // That the window has passed.
    float sum = 0;
    float margins = 0;
  };
  float goOn(Progress progressA, const vbs_Window& windowA,
             float invDevA) const;
  // What a classifier adds. Goes on to the rectangles of the next one.
  float look(int32 classifierA, const vpf_Rect*& rectA,
             const vbs_Window& windowA, float invDevA) const;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  int32 tableSizeE = 0;        // Of each classifier.
  ebs_ShortArr cornerArrE;     // Four of each rectangle, counted row by row.
  ebs_ShortArr countArrE;      // How many rectangles each classifier has.
  ebs_FloatArr weightArrE;     // By rectangle.
  ebs_FloatArr thresholdArrE;  // These three by classifier.
  ebs_FloatArr activityArrE;
  ebs_FloatArr rejectionArrE;  // Empty without stages.
  float errorRatesE[4] = {1, 0, 1,
                          0};  // In training and in tests. Only stored.
  std::vector<vpf_Rect> rectsE;
  vpf_Variants variantsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_RECTFEATURE_H_
