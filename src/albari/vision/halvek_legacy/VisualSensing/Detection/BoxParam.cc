/*
 * Reads the box settings, in text or otherwise, and derives a face box from the centre and spread
 * of the landmarks.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

esm_InStream& vde_BoxParam::read(esm_InStream& inA) {
  if (!inA.isText()) return ebs_TmplRecord::read(inA);
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  const bool hasBraces = inA.accept("{");
  forFields(*this, [&inA](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    const ebs_FieldReader reader{inA};
    // A field with a version is read only if its label follows; otherwise it keeps its value.
    if (sinceA == 0 || inA.lookAhead("pose offset")) reader(labelA, fieldA);
  });
  if (hasBraces) inA.expect("}");
  return inA;
}

ets_FloatRect vde_BoxParam::box(const egp_SpatialGraph& graphA) const {
  if (graphA.nodeCount() == 0) return {};
  ets_Float3DVec center = graphA.center();
  float sum = 0;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    sum = static_cast<float>(sum + (graphA.position(i) - center).norm2());
  }
  // Nodes (0, 0) and (6, 8) lie 5 from their centre, so a scale of 2 gives 10.
  const float size =
      std::sqrt(sum / static_cast<float>(graphA.nodeCount())) * scale;
  center += ets_Float3DVec(offset * size);
  const ets_Float3DVec turned = graphA.principalMat.mapVec(poseOffset);
  center += ets_Float3DVec(turned.x * size, turned.y * size, 0);
  // The area stays size squared: 10 at ratio 0.8 becomes 8 by 12.5.
  return ets_FloatRect(ets_Float2DVec(center), size * aspectRatio,
                       size / aspectRatio);
}

FACE_NAMESPACE_END
