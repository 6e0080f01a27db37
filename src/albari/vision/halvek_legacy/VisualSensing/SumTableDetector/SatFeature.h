#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATFEATURE_H_

#include <functional>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

// What sees faces at one roll.
struct vpf_RollVariant {
  float roll;
  ert_TmplPtr<vpf_Feature> main;
  ert_TmplPtr<vpf_Feature> pre;  // Looks first, at a few places. Or null.
};

// Features that see faces at all rolls: those for equal steps from 0 up to 90
// degrees, from which the others are made. A single one sees upright faces
// only.
class vpf_SatFeature : public ebs_TmplRecord<vpf_SatFeature, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_SatFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pre scan stride =   ", selfA.preScanStride);
    visitA("pre scan activity = ", selfA.preScanActivity);
    visitA("graph ref =         ", selfA.graphRef);
    visitA("pre feature ref =   ", selfA.preFeatureRef);
    visitA("main feature ref =  ", selfA.mainFeatureRef);
    visitA("roll estimator ref = ", selfA.rollEstimatorRef, 101);
  }

  // Takes the features and the graph out of whole detectors, which old files
  // have in their place.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override;
  int32 patchHeight() const override;
  bool hasGraph() const override { return static_cast<bool>(graphRef.ptr); }
  const egp_SpatialGraph& graph() const override;
  bool hasRollFeatures() const override { return rollFeatures() > 0; }
  // Only vbs_MIRROR_X: sees each roll as a mirror shows the opposite one.
  void turn(vbs_Turn turnA) override;

  // Those for a range of rolls, in degrees. Compact ones take less time.
  std::vector<vpf_RollVariant> variants(float rollStartA, float rollExtentA,
                                        bool compactA) const;
  // Finds the faces of one scale, and the strongest window of all.
  void scan(const vpf_SatScanner& scannerA,
            const std::vector<vpf_RollVariant>& variantsA, float overlapThrA,
            float minContrastA, vde_DetInfoArr& infoArrA,
            vde_DetInfo& strongestA) const;

  // The features that look first do so at each of so many places in both
  // directions, and have to see more than this.
  int32 preScanStride = 1;
  float preScanActivity = 0;
  ebs_ObjectRef graphRef;       // An egp_SpatialGraph, or none.
  ebs_ObjectRef preFeatureRef;  // These two a vpf_Feature or a collection.
  ebs_ObjectRef mainFeatureRef;
  ebs_ObjectRef rollEstimatorRef;  // A vpf_RollEstimator, or none.

 private:
  // 0 for a single one.
  int32 rollFeatures() const;
};

// Which of several features, made for equal steps from 0 up to 90 degrees, sees
// a roll, and how often it has to be turned to the right.
struct vpf_RollStep {
  float roll;
  int32 index;
  int32 turns;
};
std::vector<vpf_RollStep> vpf_rollSteps(int32 countA, float rollStartA,
                                        float rollExtentA);
// With an estimator, or none, for so many features.
void vpf_refineRolls(const vpf_SatScanner& scannerA,
                     const ebs_ObjectRef& estimatorA, int32 countA,
                     vde_DetInfoArr& infoArrA);

// Calls the function with all places of one scale, or only those about which a
// feature sees more than that. It looks at every so many places, but not at
// what these leave at the end.
void vpf_forPlaces(const vpf_SatScanner& scannerA, const vpf_Feature* preA,
                   int32 strideA, float preActivityA, float minContrastA,
                   const std::function<void(int32 xA, int32 yA)>& functionA);
// Looks at all places of one scale.
void vpf_scan(const vpf_SatScanner& scannerA, const vpf_Feature& featureA,
              float minContrastA, float rollA, vde_DetInfoArr& infoArrA,
              vde_DetInfo& strongestA);

// Features that a reference holds: one, or those of a collection.
std::vector<ert_TmplPtr<vpf_Feature>> vpf_featuresIn(const ebs_ObjectRef& refA);
ert_TmplPtr<vpf_Feature> vpf_featureAt(const ebs_ObjectRef& refA, int32 indexA);
// The first one. Raises, in the name of a function, if there is none.
ert_TmplPtr<vpf_Feature> vpf_mainFeature(const ebs_ObjectRef& refA,
                                         const char* signatureA);
// Old files have detectors in place of their features. Raises in the name of
// the container's class if there is anything else.
void vpf_unwrapFeatures(ebs_ObjectRef& refA, const ebs_ClassId& containerA);

// A face in a window of that width, as a mirror shows it.
void vpf_mirror(egp_SpatialGraph& graphA, int32 widthA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATFEATURE_H_
