#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_COMPACTRECTFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_COMPACTRECTFEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Ptr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/RectFeature.h"

FACE_NAMESPACE_BEGIN

// A vpf_RectFeature in integers, which take less time. Windows need a standard
// deviation of 1 at least.
class vpf_CompactRectFeature
    : public ebs_TmplRecord<vpf_CompactRectFeature, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_CompactRectFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("tbl size =     ", selfA.tableSizeE);
    visitA("data =         ", selfA.dataE);
    visitA("act adjust =   ", selfA.activityUnitE);
  }

  vpf_CompactRectFeature() = default;
  // Raises unless it has stages, and numbers that fit.
  explicit vpf_CompactRectFeature(const vpf_RectFeature& featureA);

  // Takes features that are not compact, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Raises also if the data contradict each other. Then there are none.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }
  float activity(const vbs_Window& windowA, float invDevA) const override;
  // Raises.
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;
  Neighbours activities(const vbs_Window& windowA,
                        const Neighbours& invDevsA) const override;
  // Raises without data.
  void turn(vbs_Turn turnA) override;
  const vpf_Variants* keptVariants() const override { return &variantsE; }

 private:
  bool isConsistent() const;
  // How far a window has come.
  struct Progress {
    const int16* next;  // In the data.
    int32 stages = 0;   // That the window has passed.
    int32 sum = 0;
    int64 margins = 0;
  };
  float goOn(Progress progressA, const vbs_Window& windowA,
             float invDevA) const;

  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
  int32 tableSizeE = 0;
  // The scale of deviations, and the number of stages. Then, for each stage,
  // how many classifiers it has, and for each of these how many rectangles, all
  // rectangles by x, y, width, height and weight, the threshold and the table.
  ebs_ShortArr dataE;
  float activityUnitE = 0;
  vpf_Variants variantsE;
};

// The compact form of a feature, or the feature itself if it has none: only
// vpf_RectFeature with stages does.
ert_TmplPtr<vpf_Feature> vpf_compacted(
    const ert_TmplPtr<vpf_Feature>& featureA);

// Compact features raise in the name of a detector whose windows may have less
// contrast than they can take.
void vpf_requireContrast(bool compactA, float minContrastA,
                         const char* signatureA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_COMPACTRECTFEATURE_H_
