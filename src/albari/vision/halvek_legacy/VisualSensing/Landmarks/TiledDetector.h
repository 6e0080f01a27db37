#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BoolArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/HitLogger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

// How a tiled detector works. Copies take all of it.
struct vlf_TiledSettings {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min distance =           ", selfA.minDistance);
    visitA("max distance =           ", selfA.maxDistance);
    visitA("quadrants =              ", selfA.quadrants);
    visitA("scales per octave =      ", selfA.scalesPerOctave);
    visitA("tile size =              ", selfA.tileSize);
    visitA("min image size =         ", selfA.minImageSize);
    visitA("scan tracer =            ", selfA.scanTracer);
    visitA("local tracer =           ", selfA.localTracer);
    visitA("sensitivity =            ", selfA.sensitivity);
    visitA("local logger =           ", selfA.localLogger);
    visitA("global logger =          ", selfA.globalLogger);
    visitA("log2 scale to distance = ", selfA.log2ScaleToDistance);
    visitA("stage base =             ", selfA.stageBase);
    visitA("min stage =              ", selfA.minStage);
    visitA("sens scl op =            ", selfA.sensSclOp);
    visitA("patch width =            ", selfA.patchWidth, 101);
    visitA("patch height =           ", selfA.patchHeight, 101);
    visitA("shared data =            ", selfA.sharedData, 102);
    visitA("tiled method = ", selfA.tiledMethod, 103);
  }

  // Sizes of faces in pixels, by the reference distance of the scan tracer.
  // Negative for any.
  float minDistance = 10;
  float maxDistance = -1;
  ebs_BoolArr quadrants;  // See Quadrant.h. Only the first one without flags.
  int32 scalesPerOctave = 2;
  vlf_PatchSize tileSize;              // Has to be set.
  vlf_PatchSize minImageSize{-1, -1};  // Negative for 0.7 of a tile.
  ebs_ObjectRef scanTracer;            // Two of vlf_Tracer.
  ebs_ObjectRef localTracer;
  float sensitivity = 0;
  vlf_HitLogger localLogger;       // Of each size.
  vlf_HitLogger globalLogger;      // Of all faces.
  float log2ScaleToDistance = 10;  // How much sizes count beside positions.
  float stageBase = 2;             // How much more a hit counts for each stage.
  int32 minStage = -1;  // From which even rejected hits count; -1 for never.
  ebs_ObjectRef sensSclOp;  // An ets_ScalarOperator that makes it a threshold.
  int32 patchWidth = 28;
  int32 patchHeight = 28;
  ebs_ObjectRef sharedData;  // Handed to the tracers.
  int32 tiledMethod = 1;     // 2 if the scan tracer tells size and roll, too.

  // Files do not hold these.
  float confThresh = 0;  // Activities exceed it, for the face tracker.
  bool ensembleMode = vde_isForTracking;
  bool ensembleSsdMode = false;  // Without effect.
};

// What it is told about one frame.
struct vlf_TiledFrame {
  struct Proposal {
    ets_IntRect rect;  // Of the image, as are those below.
    ebs_BoolArr quadrants;
  };

  int32 orientation = -1;
  std::vector<Proposal> proposals;
  std::vector<ets_IntRect> exclusions;
};

// Finds faces with two tracers. One looks at every tile of the image in all
// sizes and quadrants; where it sees something, the other one looks closely.
//
// Another detector can propose where to look. In ensemble mode, in which it
// begins when it serves the face tracker, it looks nowhere else.
//
// What finds nothing reports where it was closest to, with an activity of -1.
class vlf_TiledDetector
    : public ebs_TmplRecord<vlf_TiledDetector, vde_Detector>,
      public vlf_TiledSettings {
 public:
  FACE_CLASS_ID(vlf_TiledDetector)
  static constexpr ebs_RecordTraits kRecord{103, ebs_REC_BRACES};
  using vlf_TiledSettings::forFields;

  vlf_TiledDetector() = default;
  vlf_TiledDetector(const vlf_TiledDetector& detectorA) : vlf_TiledDetector() {
    *this = detectorA;
  }
  vlf_TiledDetector& operator=(const vlf_TiledDetector& detectorA);
  using ebs_TmplRecord::operator=;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  int32 width() const override { return patchWidth; }
  int32 height() const override { return patchHeight; }
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override;
  using vde_Detector::process;

  // Changes of up to 0.1 do not count.
  bool setScaleRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  // 0 and 2 for faces that stand, 1 and 3 for faces that lie; -1 if unknown.
  bool setOrientation(int32 orientationA) override;
  // It looks at twice their width and height, and 30 degrees about their roll.
  bool setProposals(const ert_TmplArr<ets_IntRect>& rectsA,
                    const ebs_IntArr& rollsA, int32 widthA,
                    int32 heightA) override;
  bool setEnsembleMode(bool onA) override;
  bool setEnsembleSsdMode(bool onA) override;
  bool setSensitivity(float sensitivityA) override;
  bool setConfThresh(float threshA) override;
  bool addRegion(const ets_IntRect& regionA) override;
  bool clearRegions() override;

  bool createGraph(const vde_DetInfo& infoA,
                   egp_SpatialGraph& graphA) const override;
  using vde_Detector::createGraph;
  float mapActivity(float actA, float newSensitivityA,
                    float oldSensitivityA) const override;
  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

 private:
  void shareData();

  vlf_TiledFrame frameE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDDETECTOR_H_
