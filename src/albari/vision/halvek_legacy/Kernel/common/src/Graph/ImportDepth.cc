/*
 * Sets the depths of a graph's nodes from a depth image. For each node, import() turns x and y
 * into a pixel and averages the known pixels around it, in a square that grows ring by ring until
 * it holds enough; the mean times factorA becomes z. A pixel of 0 counts as unknown, and a node
 * that finds no known pixel gets depth 0.
 */
#include <cstdlib>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// The mean of the known pixels around a place, from the smallest square that
// has enough of them, or of all that there are.
template <typename Image>
float meanAround(const Image& imageA, int32 xA, int32 yA, int32 minPixelsA) {
  float sum = 0;
  int32 count = 0;
  bool isInside = true;
  // Each radius adds one ring, so no pixel counts twice. A ring is always finished: with 2 pixels
  // asked for and all known, radius 0 gives 1 and radius 1 gives 8 more, so 9 are averaged.
  for (int64 radius = 0; isInside && count < minPixelsA; ++radius) {
    // Stays false when a whole ring lies outside the image, which ends a search that finds too few
    // pixels. A place outside the image ends it at radius 0.
    isInside = false;
    for (int64 dy = -radius; dy <= radius; ++dy) {
      // Whole rows above and below, else only both ends.
      const int64 step = std::abs(dy) == radius || radius == 0 ? 1 : 2 * radius;
      // At radius 2, the top and bottom rows take 5 pixels each and the 3 rows between take 2
      // each, 16 in all. Radius 0 needs a step of 1, since 2 * 0 would never advance.
      for (int64 dx = -radius; dx <= radius; dx += step) {
        // In 64 bits, so that places near the limits of int32 do not overflow.
        const int64 x = xA + dx;
        const int64 y = yA + dy;
        if (x < 0 || y < 0 || x >= imageA.width() || y >= imageA.height()) {
          continue;
        }
        isInside = true;
        const float depth = static_cast<float>(
            imageA.pixel(static_cast<int32>(x), static_cast<int32>(y)));
        if (depth == 0) continue;
        sum += depth;
        ++count;
      }
    }
  }
  return count == 0 ? 0 : sum / count;
}

}  // namespace

egp_SpatialGraph& egp_SpatialGraph::import(const eim_Image& imageA,
                                           float factorA,
                                           int32 minAveragePixelsA) {
  constexpr char kFunction[] =
      "egp_SpatialGraph::import( const eim_Image&, float, int32 )";
  // With 0, the search would not even start and every depth would become 0.
  if (minAveragePixelsA < 1) {
    throw ert_RangeError("%s: minAveragePixelsA < 1", kFunction);
  }
  const bool isKnown =
      eim_visit<eim_ByteImage, eim_FloatImage>(imageA, [&](const auto& image) {
        for (int32 i = 0; i < nodeCount(); ++i) {
          ets_Float3DVec& place = position(i);
          place.z =
              factorA * meanAround(image, ebs_toInt32(place.x),
                                   ebs_toInt32(place.y), minAveragePixelsA);
        }
      });
  if (!isKnown) {
    throw ert_Error("%s: unhandled image type: %s", kFunction,
                    eim_string(imageA.type()).c_str());
  }
  return *this;
}

FACE_NAMESPACE_END
