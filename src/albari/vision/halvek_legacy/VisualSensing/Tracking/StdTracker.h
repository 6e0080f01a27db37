#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACKER_H_

#include <limits>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TrackerBase.h"

FACE_NAMESPACE_BEGIN

// Follows a single face: by a flow, a revisor that looks near its last place,
// and the detector when that one finds nothing. Any of them but the detector
// may be missing.
class vtr_StdTracker : public ebs_TmplRecord<vtr_StdTracker, vtr_TrackerBase> {
 public:
  FACE_CLASS_ID(vtr_StdTracker)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =            ", selfA.detector);
    visitA("revisor =             ", selfA.revisor);
    visitA("flow =                ", selfA.flow);
    visitA("filter =              ", selfA.filter);
    visitA("graph sim thr =       ", selfA.graphSimThr);
    visitA("detection interval =  ", selfA.detectionInterval);
    visitA("revision interval =   ", selfA.revisionInterval);
    visitA("region =              ", selfA.region);
    visitA("scale range =         ", selfA.scaleRange);
    visitA("roll range =          ", selfA.rollRange);
    visitA("pan range =           ", selfA.panRange);
    visitA("tilt range =          ", selfA.tiltRange);
    visitA("detector sensitivity =        ", selfA.sensitivity);
    visitA("detector sensitivity offset = ", selfA.sensitivityOffset);
    visitA("quality =             ", selfA.quality);
    visitA("smoothness =          ", selfA.smoothness);
    visitA("frame rate =          ", selfA.frameRate);
  }
  esm_InStream& read(esm_InStream& inA) override;

  void reset() override;
  int32 process(const eim_Image& imageA, double timeStampA,
                vde_TrackInfoArr& infoArrA,
                const vde_BoxParam& boxParamA) override;
  bool setSmoothness(float smoothnessA) override;

  ebs_ObjectRef revisor;  // A vtr_Revisor.
  ebs_ObjectRef flow;     // A vtr_Flow.
  ebs_ObjectRef filter;   // A vtr_Filter.
  // Graphs that are less similar are different places. By smoothness.
  vtr_Range graphSimThr;
  // After which time to use detector and revisor again. By quality.
  vtr_Range detectionInterval;
  vtr_Range revisionInterval;
  float sensitivityOffset = 0;

 private:
  static constexpr double kNever = std::numeric_limits<float>::lowest();
  struct State {
    bool isLost() const { return !(confidence > 0); }

    egp_SpatialGraph graph;
    float confidence = -1;
    double detectionTime = kNever;
    double revisionTime = kNever;
  };

  const char* qualityName() const override { return "quality"; }
  bool isElsewhere(const egp_SpatialGraph& graphA) const;
  void revise(const eim_Image& imageA, vde_Detector& detectorA);
  void detect(const eim_Image& imageA, vde_Detector& detectorA);
  void smooth(double timeA);
  void tellFilter();
  void resetFilter();

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACKER_H_
