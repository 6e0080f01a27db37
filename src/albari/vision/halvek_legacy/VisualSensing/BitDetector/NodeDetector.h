#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_NODEDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_NODEDETECTOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanner.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"

FACE_NAMESPACE_BEGIN

// What detectors have in common that look for each landmark by features of its
// own. See vbs_LandmarkSearch. They serve one thread at a time.
class vbf_NodeDetector : public vbf_LocalDetector, public vbs_LandmarkSearch {
 public:
  const ebs_FloatArr& actArr() const override { return activitiesE; }

  int32 patchWidth = 0;  // Of the features' windows.
  int32 patchHeight = 0;
  // How far to look around each landmark, in pixels of the upright face.
  int32 scanWidth = 0;
  int32 scanHeight = 0;
  ebs_ObjectRef featureArr;
  ebs_ObjectRef bitParam;
  // What makes the result likely: see vop_EigenShapes::assign. Or none.
  ebs_ObjectRef shapes;
  int32 variationCount = 0;  // How many of the variations are used.

 protected:
  using Features = std::vector<const vbf_Feature*>;

  // Of each landmark its name, and another word, which is only stored.
  static constexpr Columns kColumns = {
      {&vbs_LandmarkTable::names, &vbs_LandmarkTable::tags},
      {&vbs_LandmarkTable::tags, &vbs_LandmarkTable::names}};
  // Raises unless there is one for each node that fits the window.
  Features features(const ebs_ObjectArr& arrA) const;

  // Searches in an image that is halved so many times. The function gets the
  // upright face. Returns the confidence.
  float placeNodes(const eim_ByteImage& imageA,
                   const egp_SpatialGraph& inGraphA, int32 scaleExpA,
                   const Look& lookA, egp_SpatialGraph& outGraphA) const;
  // Goes to the first window around the landmark. False if there is no room.
  bool goNear(const vbs_Landmark& landmarkA) const;
  // Where the landmark is that the scanner's window with that index shows.
  ets_Float2DVec centerOf(int32 indexA) const;
  // Takes the best window around the landmark, if it is better than before.
  void look(const vbf_Feature& featureA, vbs_Landmark& landmarkA) const;

  mutable ebs_Temporary<vbf_LocalScanner> scannerE;

 private:
  mutable ebs_FloatArr activitiesE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_NODEDETECTOR_H_
