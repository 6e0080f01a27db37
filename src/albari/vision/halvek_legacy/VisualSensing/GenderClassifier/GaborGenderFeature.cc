/*
 * Computes gender features from the magnitudes of Gabor wavelets. Both classes let responses()
 * warp the face into a square where its landmarks match a reference graph and read the jets at
 * given places. vgc_GaborGenderFeature paints the jets into a small grey image and has a
 * vpf_Feature judge it; vgc_LogLossGaborFeature sums weighted responses and products of them.
 * Their settings are checked after reading and again in value(), as the fields are public.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GaborGenderFeature.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMosaicWorkSize = 128;
constexpr int32 kLargestWorkSize = 1024;  // Of files; they need about 128.

// The responses of the wavelets, place by place, in a square that shows the
// face like the reference.
egc_AbsHomCueArr responses(const eim_ByteImage& imageA,
                           const egp_SpatialGraph& graphA,
                           const egp_SpatialGraph& referenceA, int32 workSizeA,
                           const ege_Cluster2D& placesA,
                           const egc_GaborParam& paramA) {
  // The places count in pixels of this square, so the reference must be given in the same unit.
  eim_ByteImage face;
  face.warp(imageA, egp_alt(graphA, referenceA, ets_RIGID), workSizeA,
            workSizeA);
  egc_APhSpcCueImg cueImage;
  cueImage.init(face, paramA);
  egc_AbsHomCueArr jets;
  cueImage.extractCues(placesA, jets);
  return jets;
}

// The middles of so many squares in each row and column.
ege_Cluster2D grid(int32 countA) {
  const int32 step = kMosaicWorkSize / countA;
  ege_Cluster2D places;
  for (int32 y = 0; y < countA; ++y) {
    for (int32 x = 0; x < countA; ++x) {
      places.add({static_cast<float>(x * step + step / 2),
                  static_cast<float>(y * step + step / 2)});
    }
  }
  return places;
}

}  // namespace

esm_InStream& vgc_GaborGenderFeature::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  requireFits();
  return inA;
}

void vgc_GaborGenderFeature::requireFits() const {
  // The first two tests guard the divisions after them. Blocks are square, with one column for
  // each level and one row for each orientation. The defaults just fit: 32 / 8 gives blocks of 4
  // pixels, and 8 * 4 fills the height of 32. The product is taken in 64 bits so that large
  // numbers from a file cannot overflow.
  const bool fits = levels > 0 && orientations > 0 && blockSize() > 0 &&
                    patchWidth / levels == blockSize() &&
                    int64{orientations} * blockSize() <= patchHeight &&
                    blockSize() <= kMosaicWorkSize;
  if (fits) return;
  throw ert_Error(
      "vgc_GaborGenderFeature:\nno room for %i levels and %i orientations in "
      "%i x %i pixels",
      levels, orientations, patchWidth, patchHeight);
}

float vgc_GaborGenderFeature::value(const eim_ByteImage& imageA,
                                    const egp_SpatialGraph& graphA) const {
  requireFits();
  egp_SpatialGraph reference = refGraph;
  const ets_Float3DVec center = reference.center();
  // The reference is in pixels of the mosaic. It is centred on the origin, enlarged, by 128 / 32 =
  // 4 with the default width, and moved to the middle of the work square at (64, 64).
  reference.translate(ets_Float3DVec(-center.x, -center.y, -center.z));
  reference.scale(
      static_cast<float>(kMosaicWorkSize) / static_cast<float>(patchWidth), {});
  reference.translate({kMosaicWorkSize / 2, kMosaicWorkSize / 2, 0});

  const int32 size = blockSize();
  egc_GaborParam param;
  param.init(levels, orientations, 1.4, 0.8333, 4.63, 6);
  const egc_AbsHomCueArr jets =
      responses(imageA, graphA, reference, kMosaicWorkSize, grid(size), param);
  eim_ByteImage mosaic(patchWidth, patchHeight);
  // The blocks need not cover the whole mosaic, for example if patchHeight is larger than they
  // need. The rest stays 0.
  mosaic.fill(0);
  for (int32 wavelet = 0; wavelet < param.size(); ++wavelet) {
    // With 8 levels and blocks of 4 pixels, wavelet 9 starts at (4, 4), and its place 6 is the
    // pixel (4 + 2, 4 + 1).
    const int32 left = wavelet % levels * size;
    const int32 top = wavelet / levels * size;
    for (int32 place = 0; place < jets.size(); ++place) {
      const int32 grey = ebs_toInt32(jets.jet(place)[wavelet] * 255);
      // A response above 1 gives more than 255 and would wrap around in a uint8 without the limit.
      mosaic.pixel(left + place % size, top + place / size) =
          static_cast<uint8>(std::min(grey, 255));
    }
  }
  const auto& feature = featureArr.elementAs<vpf_Feature>(0);
  // The feature gets just a pointer to the first row and the width, so its patch has to fit into
  // the mosaic.
  if (feature.patchWidth() > patchWidth ||
      feature.patchHeight() > patchHeight) {
    throw ert_Error("vgc_GaborGenderFeature:\n%s needs %i x %i pixels",
                    feature.classId().name, feature.patchWidth(),
                    feature.patchHeight());
  }
  return vgc_valueOf(feature.activity({mosaic.row(0), patchWidth}));
}

esm_InStream& vgc_LogLossGaborFeature::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  requireConsistent();
  return inA;
}

void vgc_LogLossGaborFeature::requireConsistent() const {
  constexpr ert_Require require{
      "void vgc_LogLossGaborFeature::prepare() const"};
  // For example, 2 locations with 8 levels and 8 orientations need a featureDimension of 128.
  require(levels > 0 && orientations > 0 &&
              int64{gaborLocations.size()} * levels * orientations ==
                  featureDimension,
          "vgc_LogLossGaborFeature:: parameters dimension do not match\n");
  require(workSize > 0 && workSize <= kLargestWorkSize,
          "vgc_LogLossGaborFeature:: workSizeE is not supported\n");
  require(featureIndices.size() == featureWeights.size(),
          "vgc_LogLossGaborFeature:: featureIndicesE.size() != "
          "featureWeightsE.size() \n");
  // value() uses these indices unchecked. Only the second may be -1, which stands for no partner.
  for (const ets_Int2DVec& term : featureIndices) {
    require(
        term.x >= 0 && term.x < featureDimension && term.y >= -1 &&
            term.y < featureDimension,
        "vgc_LogLossGaborFeature:: featureIndicesE contains invalid index\n");
  }
}

float vgc_LogLossGaborFeature::value(const eim_ByteImage& imageA,
                                     const egp_SpatialGraph& graphA) const {
  requireConsistent();
  egc_GaborParam param;
  param.init(levels, orientations, maximum, factor, sigma, precision);
  // Here refGraph is used as it stands, so it must already be in pixels of the work square.
  const egc_AbsHomCueArr jets =
      responses(imageA, graphA, refGraph, workSize, gaborLocations, param);
  const auto& magnitudes = jets.components();
  float score = 0;
  for (int32 i = 0; i < featureWeights.size(); ++i) {
    const ets_Int2DVec& term = featureIndices[i];
    // With weight 2 the term (3, -1) adds twice response 3, the term (3, 5) twice the product of
    // responses 3 and 5. A term (3, 3) gives a square.
    score += featureWeights[i] * magnitudes[term.x] *
             (term.y == -1 ? 1 : magnitudes[term.y]);
  }
  return score * scoreAdjustFactor;
}

FACE_NAMESPACE_END
