#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

float vfr_eyeDistance(const egp_SpatialGraph& graphA) {
  const egp_SpatialNode* eyes[2] = {};
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const egp_SpatialNode& node = graphA.node(i);
    if (node.id != 0 && node.id != 1) continue;
    eyes[node.id] = &node;
    if (eyes[0] == nullptr || eyes[1] == nullptr) continue;
    return static_cast<float>(
        (ets_Float2DVec(eyes[0]->position) - ets_Float2DVec(eyes[1]->position))
            .norm());
  }
  return -1;
}

egp_SpatialGraph vfr_scaledReference(const ebs_ObjectRef& refGraphA,
                                     float eyeDistanceA,
                                     const char* signatureA) {
  egp_SpatialGraph reference = refGraphA.object<egp_SpatialGraph>();
  const float distance = vfr_eyeDistance(reference);
  if (!(distance > 0)) {
    throw ert_Error("%s:\nreference graph has no eye nodes", signatureA);
  }
  return reference.scale(eyeDistanceA / distance, reference.center());
}

egp_SpatialGraph vfr_centeredReference(const ebs_ObjectRef& refGraphA,
                                       float eyeDistanceA, int32 widthA,
                                       const char* signatureA) {
  egp_SpatialGraph reference =
      vfr_scaledReference(refGraphA, eyeDistanceA, signatureA);
  const auto middle = static_cast<float>(widthA / 2);
  return reference.translate(ets_Float3DVec(middle, middle, 0) -
                             reference.center());
}

const eim_ByteImage& vfr_requireByteImage(const eim_Image& imageA,
                                          const char* signatureA) {
  if (const auto* const image = ebs_cast<eim_ByteImage>(imageA)) return *image;
  throw ert_Error("%s:\nimageA must be eim_ByteImage", signatureA);
}

void vfr_mapVector(const ebs_ObjectRef& vectorMapA, ets_FloatVec& vecA) {
  if (vectorMapA.object() == nullptr) return;
  vecA = vectorMapA.object<ets_VectorMap>().map(vecA);
}
