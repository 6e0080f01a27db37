#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SINGLELOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SINGLELOCALDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

class vlf_Feature;

// Finds a part of the face as a whole, such as an eye: looks over the upright
// face with one feature in several sizes, and puts a graph where it saw most.
// Where nothing is to be seen, the part stays where the face has it.
class vlf_SingleLocalDetector
    : public ebs_TmplRecord<vlf_SingleLocalDetector, vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vlf_SingleLocalDetector)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("image trafo = ", selfA.imageTrafo);
    visitA("feature =     ", selfA.feature);
    visitA("stage base =  ", selfA.stageBase);
    visitA("min scale =   ", selfA.minScale);
    visitA("max scale =   ", selfA.maxScale);
    visitA("scale step =  ", selfA.scaleStep);
    visitA("stride =      ", selfA.stride);
    visitA("dense stage drop = ", selfA.denseStageDrop);
    visitA("ref graph =    ", selfA.refGraph);
    visitA("graph merger = ", selfA.graphMerger);
    visitA("conf map =     ", selfA.confMap);
  }

  // Text may do without the stage drop and the merger.
  esm_InStream& read(esm_InStream& inA) override;

  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  using vde_LocalDetector::process;

  ebs_ObjectRef imageTrafo;  // A vde_ImageTrafo that makes the face upright.
  ebs_ObjectRef feature;     // A vlf_Feature.
  float stageBase = 0;       // See vlf_weigh.
  // How many pixels of the upright face are one for the feature. The largest is
  // left out.
  float minScale = 0;
  float maxScale = 0;
  float scaleStep = 0;
  int32 stride = 0;
  // How many stages a window may miss for its neighbours to be looked at.
  int32 denseStageDrop = -1;
  ebs_ObjectRef refGraph;     // An egp_SpatialGraph: the part in the window.
  ebs_ObjectRef graphMerger;  // An egp_GraphMerger, or none for the part alone.
  ebs_ObjectRef confMap;      // An ets_ScalarOperator, or none.

 private:
  struct Sums;

  void scan(const eim_ByteImage& imageA, const vlf_Feature& featureA,
            float scaleA, Sums& sumsA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SINGLELOCALDETECTOR_H_
