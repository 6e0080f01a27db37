/*
 * Picks a rigid fit by two flags that read() takes from a stream. With both off the fit is made in
 * space, with both on in the image plane, and with only limitDstToXY on by egp_rigidAlt. Limiting
 * the source alone raises.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RigidFit.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

esm_InStream& egp_StdRigidFit::read(esm_InStream& inA) {
  if (!inA.isText()) return ebs_TmplRecord::read(inA);
  egp_RigidFit::read(inA);
  ebs_version(inA, egp_StdRigidFit::staticClassId(), kRecord);
  if (inA.accept("limit src to xy =")) inA >> limitSrcToXY;
  if (inA.accept("limit dst to xy =")) inA >> limitDstToXY;
  return inA;
}

ets_Float3DAlt egp_StdRigidFit::alt(const egp_SpatialGraph& srcA,
                                    const egp_SpatialGraph& dstA) const {
  if (!limitSrcToXY) {
    return limitDstToXY ? egp_rigidAlt(srcA, dstA)
                        : egp_alt3D(srcA, dstA, ets_RIGID);
  }
  if (!limitDstToXY) {
    throw ert_Error(
        "ets_Float3DAlt egp_StdRigidFit::alt( const egp_SpatialGraph& srcA, "
        "const egp_SpatialGraph& dstA ) const:\nlimitSrcToXYE && "
        "!limitDstToXYE is not implemented");
  }
  // Depths are scaled like the image.
  ets_Float3DAlt alt(egp_alt(srcA, dstA, ets_RIGID));
  // The root turns an area factor into a length: with a planar scale of 2 and a depth entry of 1,
  // the determinant is 4 and the depth scale 2. A negative determinant gives 0 instead of NaN.
  alt.mat.m[2][2] = std::sqrt(std::max(alt.mat.det(), 0.0f));
  return alt;
}

FACE_NAMESPACE_END
