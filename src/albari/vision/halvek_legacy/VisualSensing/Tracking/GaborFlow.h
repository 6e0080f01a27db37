#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GABORFLOW_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GABORFLOW_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Flow.h"

FACE_NAMESPACE_BEGIN

// Follows a face by how a few places of it look to wavelets.
//
// A small work image shows the face always in the same size and upright, so
// that the places hardly move there. Where they go, the map from the frame to
// the work image follows. The face is always the first graph, moved: it never
// loses its shape.
//
// The face tracker begins with three places. Only when these are lost, it tries
// those of the settings, with slower waves that see further.
class vtr_GaborFlow : public ebs_TmplRecord<vtr_GaborFlow, vtr_Flow> {
 public:
  FACE_CLASS_ID(vtr_GaborFlow)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gabor param =     ", selfA.gaborParam);
    visitA("ref graph =       ", selfA.refGraph);
    visitA("ref distance =    ", selfA.refDistance);
    visitA("work width =      ", selfA.workWidth);
    visitA("y offs =          ", selfA.yOffs);
    visitA("init cluster =    ", selfA.initCluster);
    visitA("disp iterations = ", selfA.dispIterations);
    visitA("sim thr =         ", selfA.simThr);
    visitA("conf offset =     ", selfA.confOffset);
    visitA("track type =      ", selfA.trackType, 101);
    visitA("filter warp coord adjust = ", selfA.filterWarpCoordAdjust, 102);
  }
  // Version 1.00 has only the value of the reference distance.
  esm_InStream& read(esm_InStream& inA) override;

  // Take byte and segmented images.
  void init(const eim_Image& imageA, const egp_SpatialGraph& graphA) override;
  float process(const eim_Image& imageA, egp_SpatialGraph& graphA) override;

  egc_GaborParam gaborParam;
  ebs_ObjectRef refGraph;  // An egp_SpatialGraph of an upright face.
  // How large that face is in the work image.
  vde_RefDistance refDistance;
  int32 workWidth = 0;        // The work image is a square.
  int32 yOffs = 0;            // How far the face is below its middle.
  ege_Cluster2D initCluster;  // Places in the work image.
  int32 dispIterations = 0;   // Steps after each place in a frame.
  float simThr = 0;           // How similar it has to look to count as found.
  float confOffset = 0;       // Added to the similarity of all places.
  ets_AltType trackType = ets_RIGID;  // How they may move together.
  bool filterWarpCoordAdjust = false;

 private:
  // Places that are followed, and how they looked at first and last.
  struct Anchors {
    void init(const ege_Cluster2D& placesA, const egc_APhSpcCueImg& cueImageA);

    ege_Cluster2D places;
    egc_APhHomCueArr firstJets;
    egc_APhHomCueArr jets;
  };
  struct State {
    egp_SpatialGraph firstGraph;
    // From the frame to the work image.
    ets_Float2DAlt firstMap;
    ets_Float2DAlt map;
    eim_ByteImage workImage;
    ebs_ByteArr buffer;
    egc_APhSpcCueImg cueImage;
    Anchors anchors;

    // Only for the face tracker's second try.
    eim_ByteImage firstImage;
    eim_ByteImage lastImage;  // In which the first try succeeded,
    ets_Float2DAlt lastMap;   // through this map.
    Anchors secondAnchors;
    bool hasSecondAnchors = false;
  };

  // Each build has its own: where to begin in the first work image, and what to
  // do in the next. The second one moves the map of the state, tells the map
  // that the face follows, and returns the similarity without the offset.
  void start();
  float follow(ets_Float2DAlt& faceMapA);

  // What the frame looks like through the map.
  void setWorkImage(const eim_ByteImage& imageA);
  // Moves the map so that the places are where they should be, and returns how
  // similar they look there.
  float follow(Anchors& anchorsA, const ege_Cluster2D& placesA,
               const egc_APhSpcCueImg& cueImageA, ets_Float2DAlt& mapA) const;

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GABORFLOW_H_
