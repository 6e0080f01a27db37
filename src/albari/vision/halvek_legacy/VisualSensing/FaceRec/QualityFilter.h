#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_QUALITYFILTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_QUALITYFILTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

// How usable the picture of a face is.
struct vfr_FaceQuality {
  int32 minGrey = 255;  // These four of the face in the picture.
  int32 maxGrey = 0;
  int32 greyLevelBits = 0;  // How many bits it takes to count its grey levels,
  int32 rangeBits = 0;      // and to hold the difference of the two limits.
  // Around the landmarks that count, in the aligned face. The variance is
  // divided by the square of rangeBits.
  float featureMean = 0;
  float featureVariance = 0;
  int32 nearSaturatedCount = 0;  // Pixels there that are almost as bright.
  float frequencyRatio = 0;  // How much of the face is neither flat nor noisy.
  float quality = 0;
  bool isSaturated = false;  // Whether too much of it is too bright.
  ebs_IntArr usableNodes;    // For each node 1, or 0 where it is too bright.
  // Only if the filter is asked for more: the reference graph on the aligned
  // face, and the picture with 0 where the face is too bright and else 1.
  egp_SpatialGraph fittedGraph;
  eim_ByteImage saturationMask;
};

// Measures the face in a carrier:
//
//   filter.in(carrier);
//   if (filter.result().quality > limit) enrol(carrier);
//
// The carrier stays as it is.
class vfr_QualityFilter : public ebs_TmplRecord<vfr_QualityFilter, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_QualityFilter)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =\t\t\t\t", selfA.refGraph);
    visitA("scale factor =\t\t\t\t", selfA.scaleFactor);
    visitA("work width =\t\t\t\t", selfA.workWidth);
    visitA("low frequency band =\t\t", selfA.lowFrequencyBand);
    visitA("middle frequency band =\t", selfA.middleFrequencyBand);
    visitA("high frequency band =\t\t", selfA.highFrequencyBand);
    visitA("saturation range =\t\t\t", selfA.saturationRange);
    visitA("feature node on/off =\t\t", selfA.featureNodeOnOff);
    visitA("saturation intensity threshold = ",
           selfA.saturationIntensityThreshold);
    visitA("saturation area threshold = ", selfA.saturationAreaThreshold);
    visitA("output further info = ", selfA.outputFurtherInfo);
  }

  esm_InStream& read(esm_InStream& inA) override;

  void collectivate() override {
    if (refGraph.ptr) refGraph.ptr->collectivate();
  }

  // Of the last face.
  const vfr_FaceQuality& result() const { return resultE; }

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph, onto which faces are aligned.
  float scaleFactor = 1.3f;  // Of that graph.
  int32 workWidth = 128;  // Of the square that shows the face; a power of two.
  // Distances from frequency 0 in the spectrum. What lies between the last two
  // counts for the face, and the rest against it. The first is only stored.
  int32 lowFrequencyBand = 0;
  int32 middleFrequencyBand = 20;
  int32 highFrequencyBand = 60;
  int32 saturationRange = 10;   // Below the brightest pixel.
  ebs_IntArr featureNodeOnOff;  // 1 for each node that counts.
  int32 saturationIntensityThreshold = 200;
  int32 saturationAreaThreshold = 20;  // In pixels.
  bool outputFurtherInfo = false;

 protected:
  void inProcess() override;

 private:
  void measureFeatures(const eim_ByteImage& faceA,
                       const egp_SpatialGraph& nodesA,
                       vfr_FaceQuality& resultA) const;
  void measureFrequencies(const eim_FloatImage& faceA,
                          vfr_FaceQuality& resultA) const;
  void judgeSaturation(const eim_ByteImage& faceA,
                       const egp_SpatialGraph& nodesA,
                       const eim_ByteImage& imageA,
                       const egp_SpatialGraph& graphA,
                       vfr_FaceQuality& resultA) const;
  void markSaturation(const eim_ByteImage& imageA,
                      const ets_FloatPolygon& outlineA,
                      vfr_FaceQuality& resultA) const;

  vfr_FaceQuality resultE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_QUALITYFILTER_H_
