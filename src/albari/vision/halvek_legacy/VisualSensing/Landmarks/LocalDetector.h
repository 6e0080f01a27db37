#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

// Places landmarks one by one: turns the face upright, looks around the place
// where each should be with a feature of its own, and bends the reference graph
// to what was found. Landmarks that were hard to see go with the others.
class vlf_LocalDetector
    : public ebs_TmplRecord<vlf_LocalDetector, vde_LocalDetector>,
      public vbs_LandmarkSearch {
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
  // An ebs_ObjectCollection of vlf_Feature, one for each landmark or fewer. The
  // landmarks' names are their tags.
  ebs_ObjectRef featureArr;
  float stageBase = 0.5f;  // See vlf_weigh.
  ebs_ObjectRef specsRef;  // A vlf_Specs, or none.

 private:
  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
  void readNodesWithFeatures(esm_InStream& inA);

  const vlf_Feature* featureOf(int32 indexA) const;
  void search(const eim_ByteImage& imageA,
              std::vector<vbs_Landmark>& landmarksA) const;
  void look(const vlf_Feature& featureA, vlf_Patch& patchA,
            vbs_Landmark& landmarkA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_LOCALDETECTOR_H_
