/*
 * Cuts a face out of a picture to the measure of a reference graph and packs the crop together
 * with its landmarks. createPreCue checks its target and image, fits the scaled reference to the
 * landmarks, and turns that fit into a Crop, which holds one mapping from picture to crop. The
 * grey image, the colour image and the graph all go through that mapping, so they stay in register
 * when encode packs them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/JpvPreCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/FaceCrop.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/GraphCode.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kCreatePreCue[] =
    "void vpt_JpvPreCueCreator::createPreCue( const eim_Image& imageA, const "
    "egp_SpatialGraph& graphA, int32 idA, evc_PreCue& preCueA ) const";

// From picture to crop, with the reference's origin in the middle.
struct Crop {
  ets_Float3DAlt alt;
  ets_Float2DVec size;
};

// Scales without turning, so that the fitted origin lands in the middle of the crop. With a scale
// of 2, an origin at 200 and a crop 100 wide, picture x goes to 50 + (x - 200) / 2.
Crop alongPicture(const vpt_FaceFit& fitA, const ets_Float2DVec& sizeA) {
  const ets_Float2DVec size = fitA.cropSize(sizeA.x, sizeA.y);
  const ets_Float3DMat mat =
      ets_Float3DMat().setIdentity() * static_cast<float>(1 / fitA.scale);
  return {{ets_Float3DVec(size * 0.5f) - mat.mapVec(fitA.alt.vec), mat}, size};
}

Crop turnedUpright(const vpt_FaceFit& fitA, const ets_Float2DVec& sizeA) {
  ets_FloatVec rigid = vde_rigidVec(fitA.alt.mat, vde_EULER_ZXY);
  rigid[0] = 0;
  rigid[1] = 0;
  ets_Float3DAlt alt(fitA.alt.vec, vde_rigidMat(rigid, vde_EULER_ZXY));
  // The fit leads from reference to picture, but a crop needs the way back. Half the size is added
  // after inverting, because it counts in crop pixels.
  alt.invert();
  alt.vec += ets_Float3DVec(sizeA * 0.5f);
  return {alt, sizeA};
}

template <typename Image>
Image cutOut(const Image& imageA, const Crop& cropA, float scaleA) {
  // The scale stands on the left, so it acts on crop pixels and has to go into the size too. At
  // 0.25 a crop of 100 x 130 is asked for as 25 x 32.5.
  const ets_Float2DAlt alt =
      ets_Float2DAlt().setScale(scaleA, {}) * ets_Float2DAlt(cropA.alt);
  const ets_Int2DVec size =
      vpt_requireCropSize(cropA.size * scaleA, kCreatePreCue);
  Image image;
  eim_filterWarp(image, imageA, alt, size.x, size.y, 3, true, false);
  return image;
}

}  // namespace

void vpt_JpvPreCue::getGraph(egp_SpatialGraph& graphA) const {
  graphA = vpt_graphDecode(graphDataE);
}

void vpt_JpvPreCue::encode(int32 idA, const eim_ByteImage& imageA,
                           const eim_UVByteImage* colorPtrA,
                           const egp_SpatialGraph& graphA,
                           const vpi_JpvSettings<vpt_JpvParam>& settingsA) {
  vpi_TmplJpvPicture::encode(imageA, colorPtrA, settingsA);
  idE = idA;
  graphDataE = vpt_graphEncode(graphA);
  // Comes last, because the size covers the graph data as well as the packed picture.
  updateBinarySize();
}

esm_InStream& vpt_JpvPreCueCreator::read(esm_InStream& inA) {
  evc_PreCueCreator::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    if constexpr (std::is_same_v<decltype(fieldA), vde_RefDistance&>) {
      // The old form is a bare number. Starting from a default keeps nodes 0 and 1, so 55 is read
      // as 55 between these two.
      if (version < 101) {
        fieldA = vde_RefDistance();
        return reader(labelA, fieldA.value);
      }
    }
    reader(labelA, fieldA);
  });
  return inA;
}

egp_SpatialGraph vpt_JpvPreCueCreator::scaledReference(
    const char* functionA) const {
  egp_SpatialGraph reference = refGraph.object<egp_SpatialGraph>();
  // Scaling comes first, since refCenter counts in crop pixels. The shift then brings the crop's
  // centre to the origin: with a graph centre of 10 and a refCenter of -6, the point 4 goes to 0.
  reference.scale(refDistance.factor(reference, functionA), {});
  return reference.translate(-refCenter - reference.center());
}

void vpt_JpvPreCueCreator::createPreCue(const eim_Image& imageA,
                                        const egp_SpatialGraph& graphA,
                                        int32 idA, evc_PreCue& preCueA) const {
  auto* const preCue = ebs_cast<vpt_JpvPreCue>(preCueA);
  if (preCue == nullptr) {
    throw ert_Error("%s:\nincorrect preCueA (%s)", kCreatePreCue,
                    preCueA.classId().name);
  }
  const eim_ByteImage& gray = vpt_requireGray(imageA, kCreatePreCue);
  const eim_UVByteImage* const color =
      vpi_colorOf(imageA, allowColor, kCreatePreCue);
  const vpt_FaceFit fit(scaledReference(kCreatePreCue), graphA, kCreatePreCue);
  const ets_Float2DVec size(refWidth, refHeight);
  const Crop crop =
      upright ? turnedUpright(fit, size) : alongPicture(fit, size);
  egp_SpatialGraph graph = graphA;
  graph.map(crop.alt);
  eim_UVByteImage colorCrop;
  if (color != nullptr) colorCrop = cutOut(*color, crop, uvScale);
  preCue->encode(idA, cutOut(gray, crop, 1),
                 color != nullptr ? &colorCrop : nullptr, graph, *this);
}

FACE_NAMESPACE_END
