#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANDETECTOR_H_

#include <functional>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Scanner.h"

FACE_NAMESPACE_BEGIN

// Looks for faces in grey images: the first feature at every window of every
// scale, the others at what it leaves. All have to agree; the activity tells
// how sure they are. To save time, only the first stages of the first feature
// may look at some of the windows, and all of them closely around those that
// pass.
//
// One that finds no face reports the window that came closest, with an activity
// of 0 or less. It serves one thread at a time.
class vbf_ScanDetector : public ebs_TmplRecord<vbf_ScanDetector, vbf_Detector> {
 public:
  FACE_CLASS_ID(vbf_ScanDetector)
  static constexpr ebs_RecordTraits kRecord{104};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =   ", selfA.patchWidth);
    visitA("patch height =  ", selfA.patchHeight);
    visitA("min def scale = ", selfA.minDefScale);
    visitA("max def scale = ", selfA.maxDefScale);
    visitA("scale step =    ", selfA.scaleStep);
    visitA("overlap thr =   ", selfA.overlapThr);
    visitA("border width =  ", selfA.borderWidth, 101);
    visitA("border height = ", selfA.borderHeight, 101);
    visitA("bit param =     ", selfA.bitParam);
    visitA("feature =       ", selfA.feature);
    visitA("ref graph = ", selfA.graph);
    visitA("ref id 1 =  ", selfA.refId1, 102);
    visitA("ref id 2 =  ", selfA.refId2, 102);
    visitA("pre scan stride = ", selfA.preScanStride, 103);
    visitA("pre scan level =  ", selfA.preScanLevel, 103);
    visitA("pre filter = ", selfA.preFilter, 104);
  }
  // Forgets the range.
  esm_InStream& read(esm_InStream& inA) override;

  // Without sizes of their own, those of the first feature.
  int32 width() const override;
  int32 height() const override;
  const egp_SpatialGraph& refGraph() const override;
  using vde_Detector::refGraph;
  void setRange(float minDistA, float maxDistA) override;
  void forgetRange() { minScaleE = maxScaleE = -1; }
  int32 process(const eim_ByteImage& imageA, ets_Float3DVecArr& ulsArrA,
                ebs_FloatArr& actArrA) const override;
  int32 process(const eim_ByteImage& imageA, const ets_Float3DVecArr& inUlsArrA,
                ets_Float3DVecArr& outUlsArrA,
                ebs_FloatArr& outActArrA) const override;
  using vbf_Detector::process;

  // For detectors that look once more at the windows that all features confirm.
  // Of those that fail, only what the last step saw counts. Without a look it
  // does nothing else.
  using Look = std::function<float(const vbf_Scanner& scannerA, int32 indexA)>;
  int32 process(const eim_ByteImage& imageA, const Look& lookA,
                ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA) const;

  // Between the two landmarks, not above 0 if one is missing.
  float refDistance() const;

  int32 patchWidth = -1;
  int32 patchHeight = -1;
  // Used until there is a range. The largest is negative for as large as the
  // image allows.
  float minDefScale = 1;
  float maxDefScale = -1;
  float scaleStep = 1.07177f;
  float overlapThr = 0.25f;  // How much of their area two faces may share.
  int32 borderWidth = 6;     // How far windows may reach beyond the image.
  int32 borderHeight = 8;
  ebs_ObjectRef bitParam;  // A vbf_BitParam and a vbf_Feature, or arrays of as
  ebs_ObjectRef feature;   // many of them.
  ebs_ObjectRef graph;     // An egp_SpatialGraph: the landmarks in the window.
  int32 refId1 = 0;        // Two of them, by which faces are measured.
  int32 refId2 = 1;
  int32 preScanStride = 1;  // From 2 on, how far the first windows are apart,
  int32 preScanLevel = 0;   // and how many stages look at them.
  bool preFilter = false;   // Sharpens the image.
  // Of the detector that this is part of, for errors.
  const char* family = "vbf";

 private:
  class Search;
  struct Step {
    const vbf_Feature* feature;
    vbf_BitParam bitParam;
  };
  const vbf_Feature* firstFeature() const;
  // Raises unless all can look at the detector's windows.
  std::vector<Step> steps() const;
  // False if the picture has no room for the bits of that scale.
  bool startScanner(const eim_ByteImage& imageA,
                    const std::vector<Step>& stepsA, float minScaleA) const;
  int32 scan(const eim_ByteImage& imageA, const Look* lookA,
             ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA) const;

  float minScaleE = -1;  // Negative without a range.
  float maxScaleE = -1;
  mutable ebs_Temporary<vbf_Scanner> scannerE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_SCANDETECTOR_H_
