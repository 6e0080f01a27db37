/*
 * Checks and measures what is needed to cut a face out of a picture: its grey image, the crop size
 * in whole pixels, and the fit of a reference graph to the graph of the face. Failures raise in
 * the name of the calling function.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/FaceCrop.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPicture.h"

FACE_NAMESPACE_BEGIN

const eim_ByteImage& vpt_requireGray(const eim_Image& imageA,
                                     const char* functionA) {
  const eim_ByteImage* const gray = vpi_grayOf(imageA);
  if (gray != nullptr) return *gray;
  throw ert_Error(
      "%s:\nunsupported imageA (%s); must be eim_ByteImage or "
      "eim_SegmLCByteImage",
      functionA, imageA.classId().name);
}

ets_Int2DVec vpt_requireCropSize(const ets_Float2DVec& sizeA,
                                 const char* functionA) {
  const ets_Int2DVec size(ebs_roundToInt32(sizeA.x), ebs_roundToInt32(sizeA.y));
  // Checked after rounding, so the limit applies to the very pixels returned.
  eim_requireFaceSize(size.x, size.y, functionA);
  return size;
}

vpt_FaceFit::vpt_FaceFit(const egp_SpatialGraph& refGraphA,
                         const egp_SpatialGraph& graphA, const char* functionA)
    : alt(egp_rigidAlt(refGraphA, graphA)), scale(std::cbrt(alt.mat.det())) {
  // The determinant grows with the cube of a uniform scale, so 8 means a scale of 2. Written this
  // way round, the test also catches NaN.
  if (scale > 0) return;
  throw ert_Error("%s:\nreference graph does not fit to graphA", functionA);
}

// Blends the sides by the squared sine and cosine of the roll. At 30 degrees, 100 x 200 becomes
// 125 x 175; at 90 the sides swap. The scale is not applied here.
ets_Float2DVec vpt_FaceFit::cropSize(float widthA, float heightA) const {
  const float roll = vde_poseVec(alt.mat, vde_EULER_ZXY).z;
  const auto radians = static_cast<float>(roll * M_PI / 180);
  const float sin2 = std::sin(radians) * std::sin(radians);
  const float cos2 = std::cos(radians) * std::cos(radians);
  return {sin2 * heightA + cos2 * widthA, cos2 * heightA + sin2 * widthA};
}

FACE_NAMESPACE_END
