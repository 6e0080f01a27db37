/*
 * Aligns the face in a carrier to a scaled reference graph and rates its brightness, the contrast
 * at its landmarks and its spectrum. The order in inProcess matters: measureGreys gives the
 * rangeBits that measureFeatures divides by and the maxGrey from which the saturation limits are
 * taken, and judgeSaturation sets the flag that markSaturation obeys. Grey levels and the mask are
 * taken in the picture itself, while the landmark contrast, the spectrum and the near-saturated
 * count are taken in the aligned face.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/QualityFilter.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

namespace {

// Shifts until nothing is left: 31 takes 5 bits, 32 and 33 take 6. Zero and negative values give
// 0.
int32 bitLength(int32 valueA) {
  int32 bits = 0;
  for (; valueA > 0; valueA >>= 1) ++bits;
  return bits;
}

// A divisor of 0, as from a face without pixels or contrast, gives 0 instead of infinity or NaN,
// which would otherwise reach the quality.
double ratio(double aA, double bA) { return bA > 0 ? aA / bA : 0; }

// Calls a function with the place and the value of each pixel inside.
template <typename Function>
void forPixelsIn(const ets_FloatPolygon& polygonA, const eim_ByteImage& imageA,
                 const Function& function) {
  // Clipped before it is rounded, which makes it no larger than the image.
  ets_IntRect rect(polygonA.boundingRect().intersect(imageA.rect()));
  // The loops leave out vecMax, so it grows by one to take in the last row and column. The second
  // intersect keeps that from leading out of the image.
  rect.vecMax += {1, 1};
  rect = rect.intersect(imageA.rect());
  for (int32 y = rect.vecMin.y; y < rect.vecMax.y; ++y) {
    // The scan below only moves forward, so it needs the crossings in ascending order.
    const std::vector<float> xs = polygonA.crossings(static_cast<float>(y));
    auto next = xs.begin();
    for (int32 x = rect.vecMin.x; x < rect.vecMax.x; ++x) {
      while (next != xs.end() && *next < static_cast<float>(x)) ++next;
      // A pixel is inside if an odd number of crossings is still ahead. With crossings at 8 and
      // 56, x = 8 has two ahead and is outside, 9 to 56 have one and are inside, and 57 has none.
      if ((xs.end() - next) % 2 == 1) {
        function(x, y, int32{imageA.pixel(x, y)});
      }
    }
  }
}

// The same for the 3 x 3 pixels around a landmark.
template <typename Function>
void forPixelsAround(const ets_Float3DVec& placeA, const eim_ByteImage& imageA,
                     const Function& function) {
  // The clamp keeps the steps of one below from overflowing for far landmarks, and brings none
  // into the image: a centre at -2 covers columns -3 to -1, and one at width + 1 begins at column
  // width.
  const int32 centerX =
      std::clamp(ebs_toInt32(placeA.x), -2, imageA.width() + 1);
  const int32 centerY =
      std::clamp(ebs_toInt32(placeA.y), -2, imageA.height() + 1);
  for (int32 y = centerY - 1; y <= centerY + 1; ++y) {
    for (int32 x = centerX - 1; x <= centerX + 1; ++x) {
      // A landmark on the border gives fewer than nine pixels, and one outside gives none.
      if (imageA.rect().contains(x, y)) function(int32{imageA.pixel(x, y)});
    }
  }
}

void measureGreys(const eim_ByteImage& imageA, const ets_FloatPolygon& faceA,
                  vfr_FaceQuality& resultA) {
  // A grey counts as a level from 11 pixels on.
  constexpr int32 kMinPixels = 10;
  int32 histogram[256] = {};
  forPixelsIn(faceA, imageA, [&](int32, int32, int32 greyA) {
    ++histogram[greyA];
    resultA.minGrey = std::min(resultA.minGrey, greyA);
    resultA.maxGrey = std::max(resultA.maxGrey, greyA);
  });
  // White is no level of its own: it may be any brightness.
  resultA.greyLevelBits = bitLength(static_cast<int32>(
      std::count_if(histogram, histogram + 255,
                    [](int32 countA) { return countA > kMinPixels; })));
  // If no pixel is inside, the limits keep their starting values, and 0 - 255 gives 0 bits.
  resultA.rangeBits = bitLength(resultA.maxGrey - resultA.minGrey);
}

// The face about its mean, and 0 around it.
eim_FloatImage cutOut(const eim_ByteImage& faceA,
                      const ets_FloatPolygon& outlineA) {
  double sum = 0;
  double count = 0;
  forPixelsIn(outlineA, faceA, [&](int32, int32, int32 greyA) {
    sum += greyA;
    ++count;
  });
  // Without taking off the mean, the brightness of the face would stand out against the 0 around
  // it and add to the low frequencies.
  const float mean = static_cast<float>(ratio(sum, count));
  eim_FloatImage cut;
  cut.size(faceA.width(), faceA.height());
  cut.fill(0);
  forPixelsIn(outlineA, faceA, [&](int32 xA, int32 yA, int32 greyA) {
    cut.pixel(xA, yA) = static_cast<float>(greyA) - mean;
  });
  return cut;
}

}  // namespace

esm_InStream& vfr_QualityFilter::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    // Any blanks may follow.
    const std::string label(labelA);
    // The label is cut after its equals sign, so "work width =" is matched whatever tabs followed
    // it. A label without that sign would become empty, since npos + 1 wraps to 0.
    reader(label.substr(0, label.find('=') + 1).c_str(), fieldA);
  });
  return inA;
}

void vfr_QualityFilter::inProcess() {
  const epi_CommonDCR& carrier = commonDCR();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const auto& graph = carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  // A copy, since scaling the referenced graph itself would enlarge it again with each face.
  egp_SpatialGraph nodes = refGraph.object<egp_SpatialGraph>();
  nodes.scale(scaleFactor, nodes.center());
  eim_ByteImage face;
  const ets_Float2DAlt toFace =
      vfs_alignFace(image, graph, nodes, workWidth, workWidth, face);

  vfr_FaceQuality result;
  // Eyes alone have no outline. Then it is that of the reference.
  const ets_FloatPolygon outline =
      graph.nodeCount() > 2
          ? graph.convexHull()
          : egp_SpatialGraph(nodes).mapXY(toFace.inverse()).convexHull();
  measureGreys(image, outline, result);
  measureFeatures(face, nodes, result);
  measureFrequencies(cutOut(face, nodes.convexHull()), result);
  // Grows with the share of the middle band and falls with the variance at the landmarks: a ratio
  // of 1.5 and a variance of 50 give 3. A variance of 0 gives 0.
  result.quality = static_cast<float>(
      ratio(result.frequencyRatio * 100.0, result.featureVariance));
  judgeSaturation(face, nodes, image, graph, result);
  if (outputFurtherInfo) {
    egp_SpatialGraph aligned = graph;
    // Comes after the measurements, which work on the nodes as they are before this call.
    vfs_bendGraph(aligned.mapXY(toFace), nodes);
    result.fittedGraph = nodes;
    markSaturation(image, outline, result);
  }
  // Stored only when complete, so if a step above throws, result() still tells of the face before.
  resultE = result;
}

void vfr_QualityFilter::measureFeatures(const eim_ByteImage& faceA,
                                        const egp_SpatialGraph& nodesA,
                                        vfr_FaceQuality& resultA) const {
  double sum = 0;
  double squareSum = 0;
  double count = 0;
  for (int32 i = 0; i < nodesA.nodeCount(); ++i) {
    // Nodes beyond the end of the list are off, like those with a value other than 1. If none is
    // on, mean and variance both become 0.
    if (i >= featureNodeOnOff.size() || featureNodeOnOff[i] != 1) continue;
    forPixelsAround(nodesA.position(i), faceA, [&](int32 greyA) {
      sum += greyA;
      squareSum += greyA * greyA;
      ++count;
    });
  }
  const double mean = ratio(sum, count);
  // The mean of the squares less the square of the mean: greys of 90 and 110 give 10100 - 10000 =
  // 100, which a rangeBits of 5 then brings down to 4.
  const double variance = ratio(squareSum, count) - mean * mean;
  resultA.featureMean = static_cast<float>(mean);
  resultA.featureVariance = static_cast<float>(
      ratio(variance, resultA.rangeBits * resultA.rangeBits));
}

void vfr_QualityFilter::measureFrequencies(const eim_FloatImage& faceA,
                                           vfr_FaceQuality& resultA) const {
  eim_FloatImage spectrum;
  spectrum.size(faceA.width(), faceA.height());
  egc_FFT2D().transform(faceA, spectrum);
  // The radii below are distances from here, so the transform must put frequency 0 in the middle
  // of the spectrum.
  const int32 center = workWidth / 2;
  double inBand = 0;
  double rest = 0;
  for (int32 y = 0; y < spectrum.height(); ++y) {
    for (int32 x = 0; x < spectrum.width(); ++x) {
      const double radius = std::hypot(x - center, y - center);
      // Both limits are left out: by default, radii of exactly 20 and 60 go to the rest.
      const bool isInBand =
          radius > middleFrequencyBand && radius < highFrequencyBand;
      (isInBand ? inBand : rest) += spectrum.pixel(x, y);
    }
  }
  resultA.frequencyRatio = static_cast<float>(ratio(inBand, rest));
}

void vfr_QualityFilter::judgeSaturation(const eim_ByteImage& faceA,
                                        const egp_SpatialGraph& nodesA,
                                        const eim_ByteImage& imageA,
                                        const egp_SpatialGraph& graphA,
                                        vfr_FaceQuality& resultA) const {
  const int32 limit = resultA.maxGrey - saturationRange;
  forPixelsIn(nodesA.convexHull(), faceA, [&](int32, int32, int32 greyA) {
    if (greyA >= limit) ++resultA.nearSaturatedCount;
  });
  // Both must hold. In a dark, even face many pixels are close to its own maximum, but that
  // maximum stays under the intensity threshold.
  resultA.isSaturated = resultA.nearSaturatedCount > saturationAreaThreshold &&
                        resultA.maxGrey > saturationIntensityThreshold;
  // Filled before the early return, so there is one entry for each reference node even if nothing
  // is saturated.
  resultA.usableNodes.size(nodesA.nodeCount(), false);
  resultA.usableNodes.fill(1);
  if (!resultA.isSaturated) return;
  // Pairs nodes by their ids: indices1 counts in the reference, indices2 in the detected graph. A
  // reference node that was not detected keeps its 1.
  const egp_CommonNodes common(nodesA, graphA);
  for (int32 i = 0; i < common.indices1.size(); ++i) {
    forPixelsAround(graphA.position(common.indices2[i]), imageA,
                    [&](int32 greyA) {
                      // One pixel above the limit is enough to rule out a landmark. With a maxGrey
                      // of 230 and a range of 10, 221 does so, while 220 only adds to the count
                      // above.
                      if (greyA <= limit) return;
                      resultA.usableNodes[common.indices1[i]] = 0;
                    });
  }
}

void vfr_QualityFilter::markSaturation(const eim_ByteImage& imageA,
                                       const ets_FloatPolygon& outlineA,
                                       vfr_FaceQuality& resultA) const {
  resultA.saturationMask.size(imageA.width(), imageA.height());
  resultA.saturationMask.fill(1);
  // A face that is not saturated leaves the mask at 1 throughout, however bright single pixels
  // are.
  if (!resultA.isSaturated) return;
  const ets_IntRect box(commonDCR().boundingBox());
  const int32 limit = resultA.maxGrey - saturationRange;
  forPixelsIn(outlineA, imageA, [&](int32 xA, int32 yA, int32 greyA) {
    const bool isInBox = box.vecMin.x <= xA && xA <= box.vecMax.x &&
                         box.vecMin.y <= yA && yA <= box.vecMax.y;
    if (isInBox && greyA > limit) {
      resultA.saturationMask.pixel(xA, yA) = 0;
    }
  });
}

FACE_NAMESPACE_END
