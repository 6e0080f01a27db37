#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanner.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"

FACE_NAMESPACE_BEGIN

// Places landmarks, each by a feature of its own. See vbs_LandmarkSearch, whose
// settings stay as they are but for the graph and the nodes. It serves one
// thread at a time.
class vbf_LocalScanDetector
    : public ebs_TmplRecord<vbf_LocalScanDetector, vbf_LocalDetector>,
      private vbs_LandmarkSearch {
 public:
  FACE_CLASS_ID(vbf_LocalScanDetector)

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  const ebs_FloatArr& actArr() const override { return activitiesE; }
  float process(const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;

  int32 patchWidth = 0;  // Of the features' windows.
  int32 patchHeight = 0;
  // How far to look around each landmark, in pixels of the upright face.
  int32 scanWidth = 0;
  int32 scanHeight = 0;
  using vbs_LandmarkSearch::refGraph;
  using vbs_LandmarkSearch::scanNodes;
  ebs_ObjectRef featureArr;  // An ebs_ObjectArr of vbf_Feature.
  ebs_ObjectRef bitParam;    // A vbf_BitParam.
  // The mean graph of all faces (2), how they vary (515) and their mean shape
  // (516) in an ebs_ObjectSet, to make the result likely; or none.
  ebs_ObjectRef shapes;
  int32 variationCount = 0;  // How many of the variations are used.
  // Of each scan node: its name, and another string, which is only stored.
  ebs_StringList names;
  ebs_StringList tags;

 private:
  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA);
  template <typename Self, typename Visitor>
  static void forLastFields(Self& selfA, const Visitor& visitA);
  void readNodes(esm_InStream& inA);
  // Raises unless there is one for each node that fits the window.
  std::vector<const vbf_Feature*> features() const;
  void look(const vbf_Feature& featureA, vbs_Landmark& landmarkA) const;

  mutable ebs_FloatArr activitiesE;
  mutable ebs_Temporary<vbf_LocalScanner> scannerE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANDETECTOR_H_
