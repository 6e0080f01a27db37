#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ADVANCEDLOCALSCANDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ADVANCEDLOCALSCANDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/NodeDetector.h"

FACE_NAMESPACE_BEGIN

// Has features for each node on one or several levels: a vbf_BitParam, or an
// ebs_ObjectArr of one for each level, and as many arrays of features. Either
// the best feature decides, or all have to agree, one after the other.
class vbf_AdvancedLocalScanDetector
    : public ebs_TmplRecord<vbf_AdvancedLocalScanDetector, vbf_NodeDetector> {
 public:
  FACE_CLASS_ID(vbf_AdvancedLocalScanDetector)
  static constexpr ebs_RecordTraits kRecord{105};

  vbf_AdvancedLocalScanDetector() { doubtsOutliersE = true; }

  esm_OutStream& write(esm_OutStream& outA) const override;
  // Leaves out landmarks with the name "-".
  esm_InStream& read(esm_InStream& inA) override;
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;

  int32 scaleExp = 0;             // How often the upright face is halved.
  bool sequentialFilter = false;  // Whether all have to agree.
  // Then landmarks may be at the mean of all windows that are left.
  bool weightedPosition = false;

 private:
  struct Level {
    vbf_BitParam bitParam;
    Features features;
  };
  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forMiddleFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
  void dropUnnamed();
  std::vector<Level> levels() const;
  void searchInParallel(const std::vector<Level>& levelsA,
                        std::vector<vbs_Landmark>& landmarksA) const;
  void searchInSequence(const std::vector<Level>& levelsA,
                        std::vector<vbs_Landmark>& landmarksA) const;
  ets_Float2DVec placeOf(const vbf_LocalScanInfo& infoA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ADVANCEDLOCALSCANDETECTOR_H_
