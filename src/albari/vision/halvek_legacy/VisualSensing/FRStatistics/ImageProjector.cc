/*
 * Reads projectors of several format versions, and turns a located face into features. The face is
 * warped to the reference graph, its pixels become a normed vector, and the vector map makes the
 * features from that.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/ImageProjector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatAlt.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vfs_ImageProjector::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  if (version < 101) {
    // Files of version 1.00 have this map ahead of the other fields, so it must be read first. It
    // then stays as the vector map, because forFields asks for that field only from 101 on.
    ets_FloatAlt alt;
    reader("alt =", alt);
    vectorMap.set(alt);
  }
  forFields(*this, reader);
  return inA;
}

void vfs_ImageProjector::project(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& graphA,
                                 ets_FloatVec& outVecA) const {
  eim_ByteImage face;
  if (normalizeLandmarks) {
    vfs_bendFace(imageA, graphA, graph, width, height, face);
  } else {
    vfs_alignFace(imageA, graphA, graph, width, height, face);
  }
  vectorMap.object<ets_VectorMap>().map(vfs_normVec(face), outVecA);
}

FACE_NAMESPACE_END
