#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_POSEFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_POSEFEATURE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

// Features for heads in several poses, but at one roll.
class vpf_PyramidSatFeature
    : public ebs_TmplRecord<vpf_PyramidSatFeature, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_PyramidSatFeature)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pre scan stride =   ", selfA.preScanStride);
    visitA("pre scan activity = ", selfA.preScanActivity);
    visitA("pre feature ref =   ", selfA.preFeatureRef);
    visitA("main feature ref =  ", selfA.mainFeatureRef);
    visitA("main pose list =    ", selfA.poses);
    visitA("main graph list =   ", selfA.graphs);
    visitA("main weight arr =   ", selfA.weights, 102);
  }

  // Takes features out of whole detectors, which old files have in their place.
  // Raises also if the data contradict each other. Then there are no features.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override;
  int32 patchHeight() const override;
  bool hasRollFeatures() const override;
  // Only vbs_MIRROR_X: looks for the other side, and for what the roll leaves
  // to 90 degrees.
  void turn(vbs_Turn turnA) override;

  // What sees the poses at one roll.
  struct Variant {
    float roll;
    std::vector<ert_TmplPtr<vpf_Feature>> main;
    ert_TmplPtr<vpf_Feature> pre;  // Looks first, at a few places. Or null.
  };
  // That for a roll to which the features have to be turned to the right by so
  // many times 90 degrees.
  Variant variant(float rollA, int32 turnsA, bool compactA) const;
  // Adds the faces of one scale.
  void scan(const vpf_SatScanner& scannerA, const Variant& variantA,
            float minContrastA, vde_DetInfoArr& infoArrA,
            vde_DetInfo& strongestA) const;

  int32 preScanStride = 1;  // See vpf_SatFeature.
  float preScanActivity = 0;
  ebs_ObjectRef preFeatureRef;   // A vpf_Feature, or none.
  ebs_ObjectRef mainFeatureRef;  // A vpf_Feature, or a collection.
  // These three for each main feature.
  ets_Float3DVecArr poses;  // Tilt, pan and roll in degrees.
  ebs_ObjectList graphs;    // An egp_SpatialGraph each.
  ebs_FloatArr weights;
  int32 firstGraph = 0;  // Where the graphs stand in a detector's list.

 private:
  // Raises unless there are a pose and a graph for each main feature, and at
  // most one that looks first.
  void complete();
  std::vector<ert_TmplPtr<vpf_Feature>> mainFeatures() const;
};

// The same at all rolls: those for equal steps from 0 up to 90 degrees, from
// which the others are made. A channel of vpf_PyramidSatDetector.
class vpf_PoseFeature : public ebs_TmplRecord<vpf_PoseFeature, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_PoseFeature)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pyramid feature list = ", selfA.features);
    visitA("roll estimator ref = ", selfA.rollEstimatorRef);
    visitA("ref id 1 = ", selfA.refId1);
    visitA("ref id 2 = ", selfA.refId2);
    visitA("ref graph = ", selfA.refGraph);
    visitA("hit limit = ", selfA.hitLimit);
    visitA("mirror X flag = ", selfA.needsMirror, 102);
    visitA("ref distance scale factor = ", selfA.distanceFactor, 102);
  }

  int32 patchWidth() const override {
    return feature(0, "int32 vpf_PoseFeature::patchWidth() const").patchWidth();
  }
  int32 patchHeight() const override {
    return feature(0, "int32 vpf_PoseFeature::patchHeight() const")
        .patchHeight();
  }
  bool hasRollFeatures() const override { return features.size() > 0; }
  // Only vbs_MIRROR_X.
  void turn(vbs_Turn turnA) override;

  // What one of the features looks with. It has to live on.
  struct Variant {
    const vpf_PyramidSatFeature* feature;
    vpf_PyramidSatFeature::Variant variant;
  };
  // Those for a range of rolls, in degrees.
  std::vector<Variant> variants(float rollStartA, float rollExtentA,
                                bool compactA) const;
  // Finds the faces of one scale, and the strongest window of all.
  void scan(const vpf_SatScanner& scannerA,
            const std::vector<Variant>& variantsA, float overlapThrA,
            float minContrastA, vde_DetInfoArr& infoArrA,
            vde_DetInfo& strongestA) const;
  // Adds the graphs of all poses to a list, by which detections name them.
  void listGraphs(ebs_ObjectList& graphsA);

  ebs_ObjectList features;         // Of vpf_PyramidSatFeature.
  ebs_ObjectRef rollEstimatorRef;  // A vpf_RollEstimator, or none.
  int32 refId1 = 0;                // The landmarks by which faces are measured.
  int32 refId2 = 1;
  egp_SpatialGraph refGraph;
  int32 hitLimit = 3;  // How many windows a face has to be seen in.
  // Whether the detector adds one for the other side.
  bool needsMirror = false;
  float distanceFactor = 1;  // Of the smallest faces.

 private:
  const vpf_PyramidSatFeature& feature(
      int32 indexA,
      const char* signatureA = "void vpf_PoseFeature::init() const") const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_POSEFEATURE_H_
