#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/DirectFeatureVectorCreator.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "void vfr_DirectFeatureVectorCreator::process( const eim_Image& imageA, "
    "const egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const";

// Both from their border inwards.
void copyHalves(const eim_ByteImage& faceA, float* toA) {
  const int32 half = faceA.width() / 2;
  for (int32 y = 0; y < faceA.height(); ++y) {
    toA = std::copy_n(faceA.row(y), half, toA);
  }
  for (int32 y = 0; y < faceA.height(); ++y) {
    const uint8* const row = faceA.row(y);
    toA = std::reverse_copy(row + half, row + faceA.width(), toA);
  }
}

}  // namespace

float vfr_DirectFeatureVectorCreator::process(const eim_Image& imageA,
                                              const egp_SpatialGraph& graphA,
                                              ets_FloatVec& vecA) const {
  const eim_ByteImage& image = vfr_requireByteImage(imageA, kProcess);
  if (separateSymmetricHalves && imageWidth % 2 != 0) {
    throw ert_Error("%s:\nwidth of working image (imageWidthE) must be even",
                    kProcess);
  }
  const egp_SpatialGraph reference =
      vfr_centeredReference(refGraph, eyeDistance, imageWidth, kProcess);
  eim_ByteImage face;
  if (normalizeLandmarks) {
    vfs_bendFace(image, graphA, reference, imageWidth, imageWidth, face);
  } else {
    vfs_alignFace(image, graphA, reference, imageWidth, imageWidth, face);
  }

  vecA.size(face.pixelCount(), false);
  if (separateSymmetricHalves) {
    copyHalves(face, vecA.data);
  } else {
    std::copy(face.begin(), face.end(), vecA.begin());
  }
  const float mean = vecA.mean();
  for (float& value : vecA) value -= mean;
  if (normalizeVector) vecA.normalize();
  ets_mapVector(vectorMap, vecA);
  return 1;
}

FACE_NAMESPACE_END
