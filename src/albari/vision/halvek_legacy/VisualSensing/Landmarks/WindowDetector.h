#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WINDOWDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WINDOWDETECTOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/HitMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Scan.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ScanPyramid.h"

FACE_NAMESPACE_BEGIN

struct vlf_ScanPlan : vbs_TmplScanPlan<vlf_Feature> {
  float minScale = 1;
  float maxScale = -1;  // Negative for as large as the image allows.
  int32 hitLimit = 1;   // How many windows a face has to be seen in.
};

// The base of detectors that move a window over an image in many sizes. They
// tell by which features; the rest is done here. One that finds no face reports
// the strongest window, with an activity of -1.
class vlf_WindowDetector : public vde_Detector,
                           public vlf_ScanSettings,
                           public vbs_MergeSettings {
 public:
  int32 width() const override { return patchSize.width; }
  int32 height() const override { return patchSize.height; }
  const egp_SpatialGraph& refGraph() const override;
  using vde_Detector::refGraph;
  int32 process(const eim_ByteImage& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override;
  using vde_Detector::process;
  bool createGraph(const vde_DetInfo& infoA,
                   egp_SpatialGraph& graphA) const override;
  using vde_Detector::createGraph;

  float minVariance = 0;  // Windows with less contrast are left out.
  ebs_ObjectRef graph;    // An egp_SpatialGraph: the landmarks in the window.
  int32 refId1 = 0;       // Two of them, by which faces are measured.
  int32 refId2 = 0;
  bool rollRefinement = true;  // Turns the window until it shows most.

 protected:
  virtual vlf_ScanPlan plan() const = 0;
  // Of the two landmarks. Raises without them, in the name of the function.
  float refDistance(const char* functionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_WINDOWDETECTOR_H_
