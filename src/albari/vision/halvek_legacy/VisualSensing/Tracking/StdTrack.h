#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACK_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACK_H_

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Filter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Flow.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Revisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Track.h"

FACE_NAMESPACE_BEGIN

// Lets a flow follow the face, has a revisor look again from time to time and
// when the flow fails, and smooths what comes out.
class vtr_StdTrack : public ebs_TmplRecord<vtr_StdTrack, vtr_Track> {
 public:
  FACE_CLASS_ID(vtr_StdTrack)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("revisor =           ", selfA.revisor);
    visitA("flow =              ", selfA.flow);
    visitA("filter =            ", selfA.filter);
    visitA("graph sim thr =     ", selfA.graphSimThr);
    visitA("revision interval = ", selfA.revisionInterval);
    visitA("quality =           ", selfA.quality);
    visitA("smoothness =        ", selfA.smoothness);
  }
  esm_InStream& read(esm_InStream& inA) override;

  const egp_SpatialGraph& graph() const override { return stateE.graph; }
  // A face that no flow has begun to follow is lost, too.
  bool isLost() const override {
    return !stateE.isFlowing || !(stateE.confidence > 0);
  }
  // The face tracker's build tells how sure it was when it last looked.
  float confidence() const override;
  int32 trackId() const override { return stateE.id; }
  vde_TrackInfo trackInfo() const override;
  double timestamp() const override { return stateE.startTime; }
  void setTimestamp(double timeA) override { stateE.startTime = timeA; }

  void setQuality(float qualityA) override { quality = qualityA; }
  void setSmoothness(float smoothnessA) override;

  void init(vde_Detector* detectorPtrA, const eim_Image& imageA,
            const egp_SpatialGraph& graphA, float confidenceA, double timeA,
            int32 idA) override;
  void initDormant(vde_Detector* detectorPtrA, const eim_Image& imageA,
                   const egp_SpatialGraph& graphA, float confidenceA,
                   double timeA, int32 idA) override;
  float process(const eim_Image& imageA, double timeA, int32 warmUpA,
                const vde_BoxParam& boxParamA) override;
  void inject(const eim_Image& imageA, const egp_SpatialGraph& graphA,
              float confidenceA, double timeA) override;
  void confirm() override { ++stateE.confirmations; }

  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

  ebs_ObjectRef revisor;  // A vtr_Revisor.
  ebs_ObjectRef flow;     // A vtr_Flow.
  ebs_ObjectRef filter;   // A vtr_Filter, or none.
  // Graphs that are less similar are different places. By smoothness.
  vtr_Range graphSimThr;
  // After which time to look again, by quality. The face tracker's build knows
  // by itself.
  vtr_Range revisionInterval;
  float quality = 0.5f;
  float smoothness = 0.1f;

 private:
  struct State {
    bool hasDetector = false;
    double startTime = std::numeric_limits<float>::lowest();
    egp_SpatialGraph graph;
    // When it last looked, or was told.
    float baseConfidence = 0;
    float confidence = 0;
    bool isFlowing = false;  // Whether the flow has begun.
    int32 id = 0;

    // Only for the face tracker.
    egp_SpatialGraph revisionGraph;
    double revisionTime = -1;
    int32 confirmations = 0;
  };

  // Each build has its own: moves the graph into the next image, and sets the
  // confidence.
  void follow(const eim_Image& imageA, double timeA, int32 warmUpA,
              const vde_BoxParam& boxParamA);

  void requireRevisor(const char* functionA) const;
  float currentConfidence() const;
  bool isElsewhere(const egp_SpatialGraph& graphA) const;
  void restart(const egp_SpatialGraph& graphA, float confidenceA, double timeA);
  void startFlow(const eim_Image& imageA);
  void smooth(double timeA);

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_STDTRACK_H_
