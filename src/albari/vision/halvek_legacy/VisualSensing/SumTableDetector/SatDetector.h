#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATDETECTOR_H_

#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

class vpf_SatScanner;

// Looks for faces in a grey image with one or several features, in all places
// and rising scales. One that finds no face reports the strongest window, with
// an activity below 0.
class vpf_SatDetector : public ebs_TmplRecord<vpf_SatDetector, vde_Detector> {
 public:
  FACE_CLASS_ID(vpf_SatDetector)
  static constexpr ebs_RecordTraits kRecord{106};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    forFirstFields(selfA, visitA);
    visitA("hit limit = ", selfA.hitLimit);
    visitA("feature = ", selfA.feature);
    visitA("compact features = ", selfA.compactFeatures);
    visitA("min contrast = ", selfA.minContrast);
  }

  esm_InStream& read(esm_InStream& inA) override;

  int32 width() const override;
  int32 height() const override;
  const egp_SpatialGraph& refGraph() const override;
  const egp_SpatialGraph& refGraph(int32 indexA) const override;
  int32 process(const eim_ByteImage& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override;
  using vde_Detector::process;
  void setRange(float minDistA, float maxDistA) override;
  // False unless its features were made for several rolls.
  bool setRollRange(float startA, float extentA) override;

  int32 patchWidth = -1;  // Of the window. These two -1 for the feature's.
  int32 patchHeight = -1;
  float minDefScale = 1;   // Unless callers set a range.
  float maxDefScale = -1;  // Negative for as large as the image allows.
  float scaleStep = 1.07177f;
  float overlapThr = 0.25f;  // From which on two boxes are the same face.
  int32 borderWidth = 6;     // Of grey about the image.
  int32 borderHeight = 8;
  ebs_ObjectRef graph;  // An egp_SpatialGraph: the landmarks in the window.
  int32 refId1 = 0;     // Two of them, by which faces are measured.
  int32 refId2 = 1;
  int32 hitLimit = 1;            // How many windows a face has to be seen in.
  ebs_ObjectRef feature;         // A vpf_Feature, or a collection.
  bool compactFeatures = false;  // Needs a contrast of 1 at least.
  float minContrast = 0;         // The least standard deviation of a window.

 private:
  template <typename Self, typename Visitor>
  static void forFirstFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =   ", selfA.patchWidth);
    visitA("patch height =  ", selfA.patchHeight);
    visitA("min def scale = ", selfA.minDefScale);
    visitA("max def scale = ", selfA.maxDefScale);
    visitA("scale step =    ", selfA.scaleStep);
    visitA("overlap thr =   ", selfA.overlapThr);
    visitA("border width =  ", selfA.borderWidth);
    visitA("border height = ", selfA.borderHeight);
    visitA("ref graph = ", selfA.graph);
    visitA("ref id 1 =  ", selfA.refId1);
    visitA("ref id 2 =  ", selfA.refId2);
  }
  friend class vpf_PyramidSatDetector;

  // The class is that of the object, for errors.
  void readFields(esm_InStream& inA, const ebs_ClassId& cidA);
  void setRange(float minDistA, float maxDistA, const ebs_ClassId& cidA);
  // What later versions have no more raises if it was used.
  void readOldFields(esm_InStream& inA, int32 versionA,
                     const ebs_ClassId& cidA);

  // Calls the function with each scale, so that it adds what it finds to the
  // array, and merges that: with samePoseA, only faces in the same pose.
  int32 search(const eim_ByteImage& imageA, const ets_IntRect& regionA,
               bool samePoseA,
               const std::function<void(const vpf_SatScanner& scannerA,
                                        vde_DetInfo& strongestA)>& scanA,
               vde_DetInfoArr& infoArrA) const;

  float minScaleE = -1;  // These two -1 for the defaults.
  float maxScaleE = -1;
  float rollStartE = 0;
  float rollExtentE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATDETECTOR_H_
