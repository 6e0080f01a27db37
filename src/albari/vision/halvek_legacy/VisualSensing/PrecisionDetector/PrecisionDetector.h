#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PRECISIONDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PRECISIONDETECTOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/AngleMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ChannelArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/FaceDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/HitMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Image3C.h"

FACE_NAMESPACE_BEGIN

class vcf_AngleMap : public vbs_TmplAngleMap<vcf_AngleMap> {
 public:
  FACE_CLASS_ID(vcf_AngleMap)
};

class vcf_ChannelArr : public vbs_TmplChannelArr<vcf_ChannelArr, vcf_Feature> {
 public:
  FACE_CLASS_ID(vcf_ChannelArr)
  static constexpr char kNoFeature[] =
      "invalid feature (%s); must inherit vcf_Feature";
  static constexpr char kInit[] = "void vcf_PrecisionDetector::init() const";
};

// Looks for faces in colour images: segmented ones whose colour has full
// resolution. It has features for upright faces, and turns them for all rolls
// that it is asked for. Some features may look first; where one of them sees a
// face, those for similar poses look closely.
//
// One that finds no face reports the strongest window, with an activity of -1.
// It serves one thread at a time.
class vcf_PrecisionDetector
    : public ebs_TmplRecord<vcf_PrecisionDetector,
                            vbs_TmplFaceDetector<vde_Detector>>,
      public vbs_MergeSettings {
 public:
  FACE_CLASS_ID(vcf_PrecisionDetector)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch size =                  ", selfA.patchSize);
    visitA("min distance =                ", selfA.minDistance);
    visitA("max distance =                ", selfA.maxDistance);
    visitA("min roll =                    ", selfA.minRoll);
    visitA("max roll =                    ", selfA.maxRoll);
    visitA("internal sensitivity =        ", selfA.internalSensitivity);
    visitA("external sensitivity =        ", selfA.externalSensitivity);
    visitA("min variance =                ", selfA.minVariance);
    visitA("scale step =                  ", selfA.scaleStep);
    visitA("border width =                ", selfA.borderWidth);
    visitA("border height =               ", selfA.borderHeight);
    visitA("split size =                  ", selfA.splitSize);
    visitA("downscale exp =               ", selfA.downscaleExp);
    visitA("border softening =            ", selfA.borderSoftening);
    visitA("overlap thr =                 ", selfA.overlapThr);
    visitA("outlier roll dev =            ", selfA.outlierRollDev);
    visitA("outlier log scale dev =       ", selfA.outlierLogScaleDev);
    visitA("outlier center dev =          ", selfA.outlierCenterDev);
    visitA("ref graph =                   ", selfA.graph);
    visitA("ref distance =                ", selfA.refDistance);
    visitA("pre channels =                ", selfA.preChannels);
    visitA("main channels =               ", selfA.mainChannels);
    visitA("pan map =                     ", selfA.panMap);
    visitA("tilt map =                    ", selfA.tiltMap);
    visitA("max objects =                 ", selfA.maxObjects, 101);
    visitA("detections per object =       ", selfA.detectionsPerObject, 101);
  }

  int32 width() const override { return patchSize.width; }
  int32 height() const override { return patchSize.height; }
  const egp_SpatialGraph& refGraph() const override;
  using vde_Detector::refGraph;
  int32 process(const eim_Image& imageA, const ets_IntRect& regionA,
                vde_DetInfoArr& infoArrA) const override;
  using vde_Detector::process;
  bool createGraph(const vde_DetInfo& infoA,
                   egp_SpatialGraph& graphA) const override;
  using vde_Detector::createGraph;
  bool setMaxObjects(float countA) override;

  vcf_PatchSize patchSize;  // Of the window.
  float minVariance = 0;    // Windows with less contrast never open a gate.
  float scaleStep = 0;      // From one size to the next; above 1.
  // How far windows may reach beyond the region, in pixels of each size.
  int32 borderWidth = 0;
  int32 borderHeight = 0;
  float borderSoftening = 0;  // See vbs_softenBorder().
  // The image is searched in tiles of this size, in pixels of each size, or of
  // smaller ones if memory asks for it.
  int32 splitSize = 65000;
  // Halved images are used from 2 to the power of this, times their scale, on.
  int32 downscaleExp = 0;
  ebs_ObjectRef graph;    // An egp_SpatialGraph: the landmarks in the window.
  float refDistance = 0;  // How large its face is.
  vcf_ChannelArr preChannels;
  vcf_ChannelArr mainChannels;
  float maxObjects = -1;  // Negative for all.
  // So many windows times the objects end the search.
  float detectionsPerObject = 210;

 private:
  vbs_TmplScanPlan<vcf_Feature> plan() const;
  // Raises for settings that lead nowhere.
  void requireSound() const;
  void search(const eim_SegmLCByteImage& imageA, const ets_IntRect& regionA,
              const vbs_TmplScanPlan<vcf_Feature>& planA,
              vbs_TmplScan<vcf_Feature>& scanA) const;

  // Frames come one after the other, and new memory takes longer than they do.
  struct Memory {
    vcf_Image3C tile;
    vcf_PatchBuf sums;
  };
  mutable ebs_Temporary<Memory> memoryE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PRECISIONDETECTOR_H_
