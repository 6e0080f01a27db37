#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] =
    "void vde_DownscaleImageTrafo::process( const eim_Image& inImageA, const "
    "egp_SpatialGraph& inGraphA, eim_Image& outImageA, egp_SpatialGraph& "
    "outGraphA ) const";

// Rounds as the two loops did with which detectors were trained: half up for
// blocks of four, to even for larger ones.
uint8 meanOf(int32 sumA, int32 factorA, float weightA) {
  if (factorA == 1) return static_cast<uint8>(sumA);
  if (factorA == 2) return static_cast<uint8>((sumA + 2) >> 2);
  return static_cast<uint8>(
      ebs_roundToInt32(static_cast<float>(sumA) * weightA));
}

// Pixels are runs of so many bytes.
template <int32 Channels, typename Image>
void shrink(const Image& inA, const ets_IntRect& rectA, int32 factorA,
            Image& outA) {
  Image result;
  result.size(rectA.width() / factorA, rectA.height() / factorA);
  const float weight =
      static_cast<float>(1.0 / (double{1} * factorA * factorA));
  std::vector<int32> sums(size_t{Channels} * result.width());
  const auto* const in = reinterpret_cast<const uint8*>(inA.begin());
  auto* out = reinterpret_cast<uint8*>(result.begin());
  for (int32 y = 0; y < result.height(); ++y) {
    std::fill(sums.begin(), sums.end(), 0);
    for (int32 row = 0; row < factorA; ++row) {
      const int64 first =
          int64{rectA.vecMin.y + y * factorA + row} * inA.width() +
          rectA.vecMin.x;
      const uint8* pixel = in + first * Channels;
      for (int32 x = 0; x < result.width(); ++x) {
        int32* const sum = &sums[size_t{Channels} * x];
        for (int32 column = 0; column < factorA; ++column) {
          for (int32 c = 0; c < Channels; ++c) sum[c] += *pixel++;
        }
      }
    }
    for (const int32 sum : sums) *out++ = meanOf(sum, factorA, weight);
  }
  outA = result;
}

}  // namespace

bool vde_DownscaleImageTrafo::accepts(const ebs_ClassId& inClassA,
                                      const ebs_ClassId& outClassA) const {
  for (const ebs_ClassId* const cid :
       {&eim_ByteImage::staticClassId(), &eim_RGBByteImage::staticClassId()}) {
    if (inClassA.isDerivedFrom(*cid) && outClassA.isDerivedFrom(*cid)) {
      return true;
    }
  }
  return false;
}

void vde_DownscaleImageTrafo::process(const eim_Image& inImageA,
                                      const egp_SpatialGraph& inGraphA,
                                      eim_Image& outImageA) const {
  egp_SpatialGraph unused;
  process(inImageA, inGraphA, outImageA, unused);
}

void vde_DownscaleImageTrafo::process(const eim_Image& inImageA,
                                      const egp_SpatialGraph& inGraphA,
                                      eim_Image& outImageA,
                                      egp_SpatialGraph& outGraphA) const {
  if (factor <= 0) {
    throw ert_Error("%s:\nfactorE (%i) must be larger 0", kFunction, factor);
  }
  ets_IntRect rect = inImageA.rect();
  if (int64{region.width()} * region.height() >= 1) {
    rect = region.intersect(rect);
  }
  if (!accepts(inImageA.classId(), outImageA.classId())) {
    throw ert_Error("%s:\ncannot handle image formats (%s) --> (%s)", kFunction,
                    inImageA.classId().name, outImageA.classId().name);
  }
  if (const auto* const grey = ebs_cast<eim_ByteImage>(inImageA)) {
    shrink<1>(*grey, rect, factor, *ebs_cast<eim_ByteImage>(outImageA));
  } else {
    shrink<3>(*ebs_cast<eim_RGBByteImage>(inImageA), rect, factor,
              *ebs_cast<eim_RGBByteImage>(outImageA));
  }
  egp_SpatialGraph graph = inGraphA;
  graph.translate(ets_Float2DVec(static_cast<float>(-rect.vecMin.x),
                                 static_cast<float>(-rect.vecMin.y)));
  graph.scale(static_cast<float>(1.0 / factor), {});
  outGraphA = graph;
}

FACE_NAMESPACE_END
