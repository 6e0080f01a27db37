#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Shrinking.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] =
    "void vde_DownscaleImageTrafo::process( const eim_Image& inImageA, const "
    "egp_SpatialGraph& inGraphA, eim_Image& outImageA, egp_SpatialGraph& "
    "outGraphA ) const";

// Rounds as the two loops did with which detectors were trained: half up for
// blocks of four, to even for larger ones.
template <int32 Channels, typename Image>
void shrink(const Image& inA, const ets_IntRect& rectA, int32 factorA,
            eim_Image& outA) {
  const eim_RoundedMean mean(factorA);
  const auto meanOf = [&](int64 sumA) {
    return factorA == 2 ? static_cast<uint8>((sumA + 2) >> 2) : mean(sumA);
  };
  eim_shrink<Channels>(inA, rectA, factorA, meanOf, *ebs_cast<Image>(outA));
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
  const ets_Int2DVec& begin = region.vecMin;
  const ets_Int2DVec& end = region.vecMax;
  if (begin.x < end.x && begin.y < end.y) rect = region.intersect(rect);
  if (!accepts(inImageA.classId(), outImageA.classId())) {
    throw ert_Error("%s:\ncannot handle image formats (%s) --> (%s)", kFunction,
                    inImageA.classId().name, outImageA.classId().name);
  }
  if (const auto* const grey = ebs_cast<eim_ByteImage>(inImageA)) {
    shrink<1>(*grey, rect, factor, outImageA);
  } else {
    shrink<3>(*ebs_cast<eim_RGBByteImage>(inImageA), rect, factor, outImageA);
  }
  egp_SpatialGraph graph = inGraphA;
  graph.translate(ets_Float2DVec(static_cast<float>(-rect.vecMin.x),
                                 static_cast<float>(-rect.vecMin.y)));
  graph.scale(static_cast<float>(1.0 / factor), {});
  outGraphA = graph;
}

FACE_NAMESPACE_END
