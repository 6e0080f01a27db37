#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

// Places landmarks one by one: turns the face upright, looks around the place
// where each should be with a feature of its own, and bends the reference graph
// to what was found. Landmarks that were hard to see go with the others.
class vlf_LocalDetector
    : public ebs_TmplRecord<vlf_LocalDetector, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vlf_LocalDetector)
  static constexpr ebs_RecordTraits kRecord{101};

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  ets_Float2DVec pose() const override;
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;
  // Tells how sure it is of each landmark, too.
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA, ebs_FloatArr& confidencesA) const;

  // Of the landmark with that name. Raises if there is none.
  const vlf_Feature& feature(const ebs_String& tagA) const;
  // Its own, or else those of the first feature.
  const vlf_Specs& specs() const;

  vlf_PatchSize patchSize;  // Of the features' windows.
  // How far to look around each landmark, in pixels of the upright face.
  int32 scanWidth = 0;
  int32 scanHeight = 0;
  int32 stride = 1;
  // From which value on all places about one are looked at. See vlf_Opinion.
  float denseConfThr = 0;
  bool interpolatedWarping = true;  // See eim_filterWarp, as for the next one.
  float warpScaleThreshold = 2;
  ebs_ObjectRef refGraph;  // An egp_SpatialGraph: the upright face.
  // Of each landmark to look for: where it is in the upright face, its name,
  // and its feature, which may be missing.
  ege_Cluster2D scanNodes;
  ebs_StringList tags;
  ebs_ObjectRef featureArr;  // An ebs_ObjectCollection of vlf_Feature.
  float stageBase = 0.5f;    // See vlf_weigh.
  // How far a landmark may lie from where the others say. Negative for any.
  float outlierDistance = -1;
  bool resetUndetectedPositions = false;  // Or else leave them out.
  bool keepInputNodes = false;  // Also those that the reference graph lacks.
  ebs_ObjectRef specsRef;       // A vlf_Specs, or none.
  ebs_ObjectRef shapeMap;       // An egp_SpatialMap for the result, or none.

 private:
  struct Landmark {
    ets_Float2DVec start;  // Where it should be, and where it is.
    ets_Float2DVec found;
    float confidence = 0;
    bool isDetected = false;
  };

  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
  void readNodes(esm_InStream& inA);
  void readNodesWithFeatures(esm_InStream& inA);

  const vlf_Feature* featureOf(int32 indexA) const;
  void search(const eim_ByteImage& imageA,
              std::vector<Landmark>& landmarksA) const;
  void look(const vlf_Feature& featureA, vlf_Patch& patchA,
            Landmark& landmarkA) const;
  void dropOutliers(std::vector<Landmark>& landmarksA) const;
  void keepReliable(std::vector<Landmark>& landmarksA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_
