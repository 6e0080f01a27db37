#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalScanner.h"

FACE_NAMESPACE_BEGIN

// Places landmarks, each by a feature of its own. See vbs_LandmarkSearch.
class vpf_LocalDetector
    : public ebs_TmplRecord<vpf_LocalDetector, vde_LocalDetector>,
      public vbs_LandmarkSearch {
 public:
  FACE_CLASS_ID(vpf_LocalDetector)
  static constexpr ebs_RecordTraits kRecord{103};

  vpf_LocalDetector() { doubtsOutliersE = true; }

  // Makes one of a collection of them, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  // Leaves out landmarks with the name "-".
  esm_InStream& read(esm_InStream& inA) override;

  ets_Float2DVec pose() const override { return {refPose.x, refPose.y}; }
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  // Also tells how sure it is of each landmark.
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA, ebs_FloatArr& activitiesA) const;
  using vde_LocalDetector::process;

  // Looks for the landmarks of the other one, too. Raises if that looks at them
  // in another way.
  void merge(const vpf_LocalDetector& detectorA);

  int32 patchWidth = 0;  // Of the features' windows.
  int32 patchHeight = 0;
  // How far to look around each landmark, in pixels of the upright face.
  int32 scanWidth = 0;
  int32 scanHeight = 0;
  ebs_ObjectRef featureArr;  // An ebs_ObjectCollection of vpf_Feature.
  // Landmarks are at the mean of all windows that see them, or at the best one.
  bool weightedPosition = false;
  bool compactFeatures = false;  // Needs a contrast of 1 at least.
  float minContrast = 0;         // The least standard deviation of a window.
  ets_Float3DVec refPose;        // Tilt, pan and roll in degrees.

 private:
  using Features = std::vector<ert_TmplPtr<vpf_Feature>>;

  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
  void readShapeMap(esm_InStream& inA, int32 versionA);
  // Many detectors as one.
  void readList(esm_InStream& inA);
  void dropUnnamed();
  // Raises unless there is one for each node.
  Features features() const;
  void look(const vpf_Feature& featureA, vpf_LocalScanner& scannerA,
            vbs_Landmark& landmarkA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALDETECTOR_H_
