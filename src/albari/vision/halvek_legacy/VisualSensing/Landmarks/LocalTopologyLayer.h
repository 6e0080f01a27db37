#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALTOPOLOGYLAYER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALTOPOLOGYLAYER_H_

#include <map>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

class ebs_IntAssoc;
class vtp_Detection;
class vtp_Topology;

// Place landmarks with a face shape in space: features look for each landmark
// near where the shape has it, and the shape is then fitted to what they saw.

// The features that look for each node.
using vlf_NodeFeatures = std::map<int32, std::vector<vlf_FeaturePtr>>;

// Does it once, in one size of the face.
class vlf_LocalTopologyLayer : public ebs_TmplRecord<vlf_LocalTopologyLayer> {
 public:
  FACE_CLASS_ID(vlf_LocalTopologyLayer)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("topology fit =       ", selfA.topologyFit);
    visitA("ref distance =       ", selfA.refDistance);
    visitA("scan width =         ", selfA.scanWidth);
    visitA("scan height =        ", selfA.scanHeight);
    visitA("feature set =        ", selfA.featureSet);
    visitA("stage base =         ", selfA.stageBase);
    visitA("max pan dev =        ", selfA.maxPanDev);
    visitA("max tilt dev =       ", selfA.maxTiltDev);
    visitA("input std dev =      ", selfA.inputStdDev);
    visitA("input activity =     ", selfA.inputActivity);
    visitA("precision =          ", selfA.precision);
    visitA("reset detection =    ", selfA.resetDetection);
    visitA("replace detections = ", selfA.replaceDetections);
  }

  // Those of the set. With partners, one made for a turned head also serves the
  // mirrored node. Raises if there are others than features.
  vlf_NodeFeatures features(const ebs_IntAssoc* partnersA) const;

  // Adds to the detections what the features see, and fits the graph to all of
  // them, if they determine a face. Returns how much the features saw.
  float process(const eim_ByteImage& imageA, const vtp_Topology& topologyA,
                const vlf_NodeFeatures& featuresA, egp_SpatialGraph& graphA,
                vtp_Detection& detectionA) const;

  ebs_ObjectRef topologyFit;    // A vtp_TopologyFit.
  vde_RefDistance refDistance;  // In pixels that features look at.
  int32 scanWidth = 12;         // How far they look for a node.
  int32 scanHeight = 12;
  ebs_ObjectISet featureSet;  // By node, one feature or several.
  float stageBase = 0.3f;     // See vlf_weigh.
  // How far the head may be turned from what a feature was made for.
  float maxPanDev = 360;
  float maxTiltDev = 360;
  // How much the place counts where the shape has a node, as if a feature had
  // seen it there, spread so far.
  float inputStdDev = 100;
  float inputActivity = 1;
  float precision = 200;           // Of all detections.
  bool resetDetection = false;     // Forgets what other layers saw,
  bool replaceDetections = false;  // or only that of its own nodes.

 private:
  struct Frame;
  float search(const Frame& frameA, const vlf_NodeFeatures& featuresA,
               vtp_Detection& detectionA) const;
  // With one feature, near a place. Returns how much it saw.
  double look(const Frame& frameA, const vlf_Feature& featureA,
              const ets_Float2DVec& placeA, int32 indexA,
              vtp_Detection& detectionA) const;
};

// Does it layer by layer, from coarse to fine.
class vlf_LocalTopologyLayerDetector
    : public ebs_TmplRecord<vlf_LocalTopologyLayerDetector, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vlf_LocalTopologyLayerDetector)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("topology =         ", selfA.topology);
    visitA("id assoc =         ", selfA.idAssoc);
    visitA("mirror pan =       ", selfA.mirrorPan);
    visitA("layer arr =        ", selfA.layerArr);
  }

  // Raises if others than layers are there, or names are missing for them.
  esm_InStream& read(esm_InStream& inA) override;

  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  // Call it whenever one of these has changed.
  void initFeatures();

  ebs_ObjectRef topology;  // A vtp_Topology.
  ebs_ObjectRef idAssoc;   // An ebs_IntAssoc that names the nodes.
  bool mirrorPan = true;   // Features serve mirrored nodes, too.
  ebs_ObjectArr layerArr;  // Of vlf_LocalTopologyLayer.

 private:
  std::vector<vlf_NodeFeatures> featuresE;  // Of each layer. Copies share them.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALTOPOLOGYLAYER_H_
