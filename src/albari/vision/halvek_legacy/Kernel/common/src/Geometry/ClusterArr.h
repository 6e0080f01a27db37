/*
 * Declares arrays that hold clusters of the plane or of space and can be compared and stored as
 * objects; the template has the shared behaviour, and each final class passes itself in as Self.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTERARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTERARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"

FACE_NAMESPACE_BEGIN

// Arrays of whole clusters.
template <typename Self, typename Cluster>
class ege_TmplClusterArr : public ebs_TmplArrObj<Self, Cluster> {
 public:
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
};

// A class's own implicit assignment hides those of its bases, so the using line brings them back.
class ege_Cluster2DArr
    : public ege_TmplClusterArr<ege_Cluster2DArr, ege_Cluster2D> {
 public:
  // Supplies the class id that write and read use for the version line.
  FACE_CLASS_ID(ege_Cluster2DArr)
  using ebs_TmplArrObj::operator=;
};

class ege_Cluster3DArr
    : public ege_TmplClusterArr<ege_Cluster3DArr, ege_Cluster3D> {
 public:
  FACE_CLASS_ID(ege_Cluster3DArr)
  using ebs_TmplArrObj::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTERARR_H_
