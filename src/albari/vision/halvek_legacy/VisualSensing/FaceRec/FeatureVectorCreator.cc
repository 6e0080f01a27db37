/*
 * Helpers shared by feature vector creators: one scales and centres a reference graph, the other
 * checks the image type and throws an error that starts with the caller's signature.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

FACE_NAMESPACE_BEGIN

egp_SpatialGraph vfr_centeredReference(const ebs_ObjectRef& refGraphA,
                                       float eyeDistanceA, int32 widthA,
                                       const char* signatureA) {
  egp_SpatialGraph reference = refGraphA.object<egp_SpatialGraph>();
  vfr_setEyeDistance(reference, eyeDistanceA, signatureA);
  // Whole-number division, so widths 128 and 129 both give 64. The centre is taken after scaling,
  // which may have moved it.
  const auto middle = static_cast<float>(widthA / 2);
  return reference.translate(ets_Float3DVec(middle, middle, 0) -
                             reference.center());
}

const eim_ByteImage& vfr_requireByteImage(const eim_Image& imageA,
                                          const char* signatureA) {
  if (const auto* const image = ebs_cast<eim_ByteImage>(imageA)) return *image;
  throw ert_Error("%s:\nimageA must be eim_ByteImage", signatureA);
}

FACE_NAMESPACE_END
