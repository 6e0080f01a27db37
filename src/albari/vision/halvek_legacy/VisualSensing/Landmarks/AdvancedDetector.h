#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

FACE_NAMESPACE_BEGIN

// Looks for faces with features for upright ones, in all rolls that it is asked
// for. Some features look first; where one of them sees a face, those for
// similar poses look closely. Another detector may then place the landmarks.
class vlf_AdvancedDetector
    : public ebs_TmplRecord<vlf_AdvancedDetector, vlf_WindowDetector> {
 public:
  FACE_CLASS_ID(vlf_AdvancedDetector)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch size =                  ", selfA.patchSize);
    visitA("min distance =                ", selfA.minDistance);
    visitA("max distance =                ", selfA.maxDistance);
    visitA("min roll =                    ", selfA.minRoll);
    visitA("max roll =                    ", selfA.maxRoll);
    visitA("internal sensitivity =        ", selfA.internalSensitivity, 102);
    visitA("external sensitivity =        ", selfA.externalSensitivity);
    visitA("min variance =                ", selfA.minVariance);
    visitA("scale step =                  ", selfA.scaleStep);
    visitA("border width =                ", selfA.borderWidth);
    visitA("border height =               ", selfA.borderHeight);
    visitA("border softening =            ", selfA.borderSoftening);
    visitA("use border in eff max scale = ", selfA.useBorderInEffMaxScale);
    visitA("section height =              ", selfA.sectionHeight);
    visitA("overlap thr =                 ", selfA.overlapThr);
    visitA("outlier roll dev =            ", selfA.outlierRollDev);
    visitA("outlier log scale dev =       ", selfA.outlierLogScaleDev);
    visitA("outlier center dev =          ", selfA.outlierCenterDev);
    visitA("roll refinement =             ", selfA.rollRefinement);
    visitA("ref graph =                   ", selfA.graph);
    visitA("ref id 1 =                    ", selfA.refId1);
    visitA("ref id 2 =                    ", selfA.refId2);
    visitA("pre channels =                ", selfA.preChannels);
    visitA("main channels =               ", selfA.mainChannels);
    visitA("pan map =                     ", selfA.panMap);
    visitA("tilt map =                    ", selfA.tiltMap);
    visitA("local detector =              ", selfA.localDetector, 101);
  }

  esm_InStream& read(esm_InStream& inA) override;

  // Changes of up to 0.1 do not count in these two.
  void setRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  // Whole numbers. Each above 0 leaves out a stage of all features, but never
  // the last one; each below 0 asks for one more window per face.
  bool setSensitivity(float sensitivityA) override;
  bool addRegion(const ets_IntRect& regionA) override;
  bool clearRegions() override;

  bool createGraph(const vde_DetInfo& infoA, const eim_Image& imageA,
                   egp_SpatialGraph& graphA, float* confidenceA) const override;
  using vlf_WindowDetector::createGraph;

  // Sizes of faces in pixels, by the reference distance.
  float minDistance = 15;
  float maxDistance = 1e20f;
  float minRoll = -45;  // In degrees.
  float maxRoll = 45;
  int32 internalSensitivity = 0;  // Adds to the one that callers set.
  int32 externalSensitivity = -1;
  vlf_ChannelArr preChannels;
  vlf_ChannelArr mainChannels;
  ebs_ObjectRef localDetector;  // A vde_LocalDetector, or none.

 private:
  vlf_ScanPlan plan() const override;

  // Only of one image: a copy has none.
  ebs_Temporary<std::vector<ets_IntRect>> regionsE;
};

// What whole numbers of sensitivity mean for window detectors.
int32 vlf_hitLimit(int32 sensitivityA);
void vlf_clipStages(std::vector<vlf_FeaturePtr>& channelsA, int32 countA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_
