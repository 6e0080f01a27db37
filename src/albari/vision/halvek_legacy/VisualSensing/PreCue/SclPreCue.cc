/*
 * Cuts a face out of the grey picture and makes it smaller if it has many pixels to a unit.
 * createPreCue copies the section as it is, warps it to one pixel a unit, or shrinks it by a whole
 * factor, and moves the landmarks in the same way. set then stores both and derives size and hash
 * from the binary form.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Shrinking.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/FaceCrop.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kCreatePreCue[] =
    "void vpt_SclPreCueCreator::createPreCue( const eim_Image& imageA, const "
    "egp_SpatialGraph& graphA, int32 idA, evc_PreCue& preCueA ) const";

uint32 hashOf(const ebs_ByteArr& bytesA) {
  uint32 hash = 0;
  // The shift depends on the place, so swapped neighbours are noticed: 1, 2 gives 1 + 4 = 5, but
  // 2, 1 gives 2 + 2 = 4. Overflow wraps around.
  for (int32 i = 0; i < bytesA.size(); ++i) hash += uint32{bytesA[i]} << i % 4;
  return hash;
}

// The part of a rectangle that is in the picture, with broken pixels whole.
ets_IntRect pixelsOf(ets_FloatRect rectA, const eim_ByteImage& imageA) {
  rectA.vecMax += ets_Float2DVec(1, 1);
  return ets_IntRect(rectA).intersect(imageA.rect());
}

}  // namespace

void vpt_SclPreCue::set(int32 idA, const eim_ByteImage& imageA,
                        const egp_SpatialGraph& graphA) {
  idE = idA;
  imageE = imageA;
  graphE = graphA;
  // Both fields are part of the form that is measured and hashed, so they must be 0 while it is
  // written.
  binarySizeE = 0;
  hashE = 0;
  ebs_ByteArr bytes;
  writeBytes(bytes, esm_IO_BINARY);
  binarySizeE = bytes.size();
  hashE = hashOf(bytes);
}

void vpt_SclPreCueCreator::createPreCue(const eim_Image& imageA,
                                        const egp_SpatialGraph& graphA,
                                        int32 idA, evc_PreCue& preCueA) const {
  auto* const preCue = ebs_cast<vpt_SclPreCue>(preCueA);
  if (preCue == nullptr) {
    throw ert_Error("%s:\ninvalid preCueA (%s); must be vpt_SclPreCue",
                    kCreatePreCue, preCueA.classId().name);
  }
  const eim_ByteImage& gray = vpt_requireGray(imageA, kCreatePreCue);
  const auto& reference = refGraph.object<egp_SpatialGraph>();
  // One unit in the measure of the reference graph. If its eyes are 30 apart and refDistance is
  // 60, this is 0.5, and a fit of 4 pixels to a graph unit gives a scale of 2.
  const float unit =
      1 / vde_RefDistance(0, 1, refDistance).factor(reference, kCreatePreCue);
  const vpt_FaceFit fit(reference, graphA, kCreatePreCue);
  const ets_Float3DVec center =
      fit.alt.mapVec(reference.center() + refCenter * unit);
  const auto scale = static_cast<float>(fit.scale * unit);  // Pixels to a unit.
  const ets_Float2DVec size = fit.cropSize(refWidth, refHeight);

  eim_ByteImage image;
  egp_SpatialGraph graph = graphA;
  const bool isLarge = sclThr <= scale;
  if (isLarge && sclThr < 2) {
    const ets_Int2DVec pixels = vpt_requireCropSize(size, kCreatePreCue);
    const ets_Float3DMat mat = ets_Float3DMat().setIdentity() * (1 / scale);
    const ets_Float3DAlt alt(ets_Float3DVec(size * 0.5f) - mat.mapVec(center),
                             mat);
    eim_filterWarp(image, gray, ets_Float2DAlt(alt), pixels.x, pixels.y, 3,
                   true, false);
    graph.map(alt);
  } else {
    const ets_IntRect section = pixelsOf(
        {ets_Float2DVec(center), size.x * scale, size.y * scale}, gray);
    // Moves before it scales, since the corner counts in picture pixels. With a corner at 200 and
    // a factor of 2, a landmark at 210 ends at 5.
    graph.translate(-ets_Float2DVec(section.vecMin));
    if (!isLarge) {
      image.copy(gray, section);
    } else {
      const int32 factor = ebs_toInt32(scale);  // At least 2.
      eim_shrink(gray, section, factor, image);
      graph.scale(1 / static_cast<float>(factor), {});
    }
  }
  preCue->set(idA, image, graph);
}

FACE_NAMESPACE_END
