#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GABORGENDERFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GABORGENDERFEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GenderFeature.h"

FACE_NAMESPACE_BEGIN

// Paints what wavelets see of a face as a mosaic, a block for each wavelet with
// a pixel for each place, and has a trained feature look at that.
class vgc_GaborGenderFeature
    : public ebs_TmplRecord<vgc_GaborGenderFeature, vgc_GenderFeature> {
 public:
  FACE_CLASS_ID(vgc_GaborGenderFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr = ", selfA.featureArr);
    visitA("patch width = ", selfA.patchWidth);
    visitA("patch height = ", selfA.patchHeight);
    visitA("ref graph = ", selfA.refGraph);
    visitA("levels = ", selfA.levels);
    visitA("orientations = ", selfA.orientations);
  }

  // Raises if the blocks do not fit into the mosaic.
  esm_InStream& read(esm_InStream& inA) override;

  float value(const eim_ByteImage& imageA,
              const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArr featureArr;  // The first one is a vpf_Feature for the mosaic.
  int32 patchWidth = 32;     // Of the mosaic.
  int32 patchHeight = 32;
  egp_SpatialGraph refGraph;  // A face as large as the mosaic.
  int32 levels = 8;
  int32 orientations = 8;

 private:
  void requireFits() const;
  int32 blockSize() const { return patchWidth / orientations; }
};

// Adds up what wavelets see of a face at some places, and products of two of
// these responses, by trained weights.
class vgc_LogLossGaborFeature
    : public ebs_TmplRecord<vgc_LogLossGaborFeature, vgc_GenderFeature> {
 public:
  FACE_CLASS_ID(vgc_LogLossGaborFeature)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature dimension = ", selfA.featureDimension);
    visitA("feature indices = ", selfA.featureIndices);
    visitA("feature weights = ", selfA.featureWeights);
    visitA("gabor locations = ", selfA.gaborLocations);
    visitA("ref graph = ", selfA.refGraph);
    visitA("levels = ", selfA.levels);
    visitA("orientations = ", selfA.orientations);
    visitA("maximum = ", selfA.maximum);
    visitA("factor = ", selfA.factor);
    visitA("sigma = ", selfA.sigma);
    visitA("precision = ", selfA.precision);
    visitA("work size = ", selfA.workSize);
    visitA("score adjust factor = ", selfA.scoreAdjustFactor);
  }

  // Raises if the numbers do not fit each other.
  esm_InStream& read(esm_InStream& inA) override;

  float value(const eim_ByteImage& imageA,
              const egp_SpatialGraph& graphA) const override;

  int32 featureDimension = 0;  // How many responses there are in all.
  // Two responses for each weight. The second is -1 for none.
  ets_Int2DVecArr featureIndices;
  ebs_FloatArr featureWeights;
  ege_Cluster2D gaborLocations;  // In the square that shows the face.
  egp_SpatialGraph refGraph;     // The same.
  // See egc_GaborParam.
  int32 levels = 8;
  int32 orientations = 8;
  float maximum = 1.4f;
  float factor = 0.8333f;
  float sigma = 4.63f;
  float precision = 6;
  int32 workSize = 128;  // Of the square; a multiple of 8.
  float scoreAdjustFactor = 0.1f;

 private:
  void requireConsistent() const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_GABORGENDERFEATURE_H_
