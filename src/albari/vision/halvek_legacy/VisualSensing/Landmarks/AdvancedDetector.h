/*
 * Adds two sets of channels and an optional local detector to a detector that scans windows.
 * forFields() ties the fields, inherited ones too, to their labels, and read() goes through it for
 * old and new records alike. The base class gets the scales, hit limit and channels from plan(),
 * and createGraph() gives the landmarks and confidence of a find.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/FaceDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WindowDetector.h"

FACE_NAMESPACE_BEGIN

// Looks for faces with features for upright ones, in all rolls that it is asked
// for. Some features look first; where one of them sees a face, those for
// similar poses look closely. Another detector may then place the landmarks.
class vlf_AdvancedDetector
    : public ebs_TmplRecord<vlf_AdvancedDetector,
                            vbs_TmplFaceDetector<vlf_WindowDetector>> {
 public:
  FACE_CLASS_ID(vlf_AdvancedDetector)
  static constexpr ebs_RecordTraits kRecord{102};
  // Fields are read in this order, so they cannot be moved without breaking stored records. A
  // field that came later names its first version as the third argument, like 102 for the internal
  // sensitivity.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch size =                  ", selfA.patchSize);
    visitA("min distance =                ", selfA.minDistance);
    visitA("max distance =                ", selfA.maxDistance);
    visitA("min roll =                    ", selfA.minRoll);
    visitA("max roll =                    ", selfA.maxRoll);
    visitA("internal sensitivity =        ", selfA.internalSensitivity, 102);
    // read() knows this label by its beginning, so the two have to be changed together.
    visitA("external sensitivity =        ", selfA.externalSensitivity);
    visitA("min variance =                ", selfA.minVariance);
    visitA("scale step =                  ", selfA.scaleStep);
    visitA("border width =                ", selfA.borderWidth);
    visitA("border height =               ", selfA.borderHeight);
    visitA("border softening =            ", selfA.borderSoftening);
    visitA("use border in eff max scale = ", selfA.useBorderInEffMaxScale);
    visitA("section height =              ", selfA.sectionHeight);
    visitA("overlap thr =                 ", selfA.overlapThr);
    visitA("outlier roll dev =            ", selfA.outlierRollDev);
    visitA("outlier log scale dev =       ", selfA.outlierLogScaleDev);
    visitA("outlier center dev =          ", selfA.outlierCenterDev);
    visitA("roll refinement =             ", selfA.rollRefinement);
    visitA("ref graph =                   ", selfA.graph);
    visitA("ref id 1 =                    ", selfA.refId1);
    visitA("ref id 2 =                    ", selfA.refId2);
    visitA("pre channels =                ", selfA.preChannels);
    visitA("main channels =               ", selfA.mainChannels);
    visitA("pan map =                     ", selfA.panMap);
    visitA("tilt map =                    ", selfA.tiltMap);
    visitA("local detector =              ", selfA.localDetector, 101);
  }

  // Set in the body because the member belongs to a base class, which an initialiser list cannot
  // reach.
  vlf_AdvancedDetector() { externalSensitivity = -1; }

  esm_InStream& read(esm_InStream& inA) override;

  // Returns true in each case. confidenceA may be null if the caller does not need it. The using
  // line below keeps the base's overloads in sight, which this declaration would otherwise hide;
  // the function itself calls the one with two arguments.
  bool createGraph(const vde_DetInfo& infoA, const eim_Image& imageA,
                   egp_SpatialGraph& graphA, float* confidenceA) const override;
  using vlf_WindowDetector::createGraph;

  vlf_ChannelArr preChannels;
  vlf_ChannelArr mainChannels;
  ebs_ObjectRef localDetector;  // A vde_LocalDetector, or none.

 private:
  // Works from the fields as they are at the time of the call and changes none of them.
  vlf_ScanPlan plan() const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_ADVANCEDDETECTOR_H_
