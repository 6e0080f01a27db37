#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_INT8NETDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_INT8NETDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"

FACE_NAMESPACE_BEGIN

// Finds all landmarks of a face with one network. The network sees the face
// upright and in a fixed size, and gives a map for each landmark, with large
// numbers where it may be.
class vin_Int8NetDetector
    : public ebs_TmplRecord<vin_Int8NetDetector, vtp_Detector> {
 public:
  FACE_CLASS_ID(vin_Int8NetDetector)
  static constexpr ebs_RecordTraits kRecord{101, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("name = ", selfA.name);
    visitA("pose estimator =  ", selfA.poseEstimator);
    visitA("ref graph =       ", selfA.refGraph);
    visitA("ref distance =    ", selfA.refDistance);
    visitA("net =             ", selfA.net);
    visitA("one act =         ", selfA.oneAct);
    visitA("zero act =        ", selfA.zeroAct);
    visitA("id arr =          ", selfA.idArr);
    visitA("alt arr =         ", selfA.altArr);
    visitA("input std dev =   ", selfA.inputStdDev);
    visitA("input activity =  ", selfA.inputActivity);
    visitA("precision =       ", selfA.precision);
    visitA("allow mirroring = ", selfA.allowsMirroring);
    visitA("filter warp coord adjust = ", selfA.filterWarpCoordAdjust, 101);
  }

  // Takes some settings from an ebs_ObjectSSet, too: "input std dev",
  // "input activity", "precision" and "allow mirroring", as far as it has them.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  bool allowMirroring() const override { return allowsMirroring; }
  // Raises, and adds nothing, if the detection lacks one of the nodes.
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                vtp_Detection& detectionA) const override;
  virtual int32 nodeCount() const { return idArr.size(); }
  virtual int32 nodeId(int32 indexA) const { return idArr[indexA]; }

  // What the network sees, and where in it the nodes should be. The matrix is
  // for the face's own plane. Returns the map from the image to the sample.
  ets_Float2DAlt createSample(const eim_Image& imageA,
                              const egp_SpatialGraph& graphA,
                              const vin_ImageSize& sizeA,
                              const ets_Float2DMat& matA,
                              eim_ByteImage& sampleA,
                              ege_Cluster2D& clusterA) const;

  ebs_String name;              // For people.
  ebs_ObjectRef poseEstimator;  // A vde_PoseEstimator. Else the graph's pose.
  ebs_ObjectRef refGraph;       // An upright face in space.
  vde_RefDistance refDistance;  // In pixels of the sample.
  ebs_ObjectRef net;            // A vin_Int8Net.
  // Numbers of the maps: what counts as sure, and up to where they count as
  // nothing.
  float oneAct = 0.6f;
  float zeroAct = -0.6f;
  ebs_IntArr idArr;  // The landmarks, in the order of their maps.
  // An ets_Float2DAlt for each, from the sample to its map.
  ebs_ObjectArr altArr;
  // How much the place counts where a landmark should be, as if the map had
  // such a number there, spread so far.
  float inputStdDev = 1;
  float inputActivity = 1;
  float precision = 1;  // Of all landmarks, beside other detectors.
  bool allowsMirroring = false;
  bool filterWarpCoordAdjust = false;  // See eim_filterWarp.

 private:
  ets_Float3DMat pose(const egp_SpatialGraph& graphA) const;
};

// What a map tells about one landmark, in its own coordinates.
struct vin_Spot {
  ets_Float2DVec mean;
  ets_Float2DMat precision;
  float evidence = 0;
};

// The map with this index. Landmarks take turns from column to column.
vin_Spot vin_findSpot(const vin_Int8NetDetector& detectorA,
                      const vin_Int8Image& mapsA, int32 indexA,
                      const ets_Float2DVec& expectedA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_INT8NETDETECTOR_H_
