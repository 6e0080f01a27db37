#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// How the pull of a source point fades with the distance r: with the width s,
// and t = r / s.
enum ege_RBFType : int32 {
  ege_RBF_IDENTITY = 1,           // No pull at all.
  ege_RBF_LINEAR = 2,             // r
  ege_RBF_THIN_PLATE_SPLINE = 3,  // r * r * ln r
  ege_RBF_GAUSSIAN = 4,           // exp( -t * t )
  ege_RBF_GAUSSIAN_AUTO = 5,
  ege_RBF_GAUSSIAN_AUTO_LOCAL = 6,
  ege_RBF_TRANS_FUNC = 7,  // 1 - t * t * ( 3 - 2 * t ), 0 beyond s.
  // The same at 0 and s, with another slope between them.
  ege_RBF_ONE_SIDE_CUBIC_SPLINE = 8,
  ege_RBF_HAIRY = 9,  // sqrt( r * r + s * s )
  ege_RBF_HAIRY_AUTO = 10,
  ege_RBF_HAIRY_AUTO_LOCAL = 11
};

// Stored like ets_AltType.
ebs_String ets_string(ege_RBFType rbfTypeA);
ege_RBFType ege_rbfType(const ebs_String& stringA);
esm_OutStream& operator<<(esm_OutStream& outA, ege_RBFType rbfTypeA);
esm_InStream& operator>>(esm_InStream& inA, ege_RBFType& rbfTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFTYPE_H_
