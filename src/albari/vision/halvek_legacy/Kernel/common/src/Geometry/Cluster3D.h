#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Object3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/TmplCluster.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

FACE_NAMESPACE_BEGIN

class ege_Cluster2D;

// Points in space whose order tells which is which.
class ege_Cluster3D : public ege_TmplCluster<ege_Cluster3D, ege_Object3D> {
 public:
  FACE_CLASS_ID(ege_Cluster3D)

  ege_Cluster3D() = default;
  ege_Cluster3D(const ege_Cluster3D&) = default;

  ege_Cluster3D& operator=(const ege_Cluster3D& clusterA);
  // Takes clusters in the plane, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // Row by row, and plane by plane.
  void grid(float xA, float yA, float zA, int32 columnsA, int32 rowsA,
            int32 planesA, float dxA, float dyA, float dzA);
  void grid(float xA, float yA, float zA, int32 columnsA, int32 rowsA,
            int32 planesA, float stepA) {
    grid(xA, yA, zA, columnsA, rowsA, planesA, stepA, stepA, stepA);
  }

  // As that of ege_Cluster2D, but for other kinds: those that mirror or have L2
  // in their name raise. ets_RIGID mirrors where that fits better, and takes
  // points of one plane to a map that flattens what lies outside.
  ets_Float3DAlt alt(const ege_Cluster3D& clusterA, ets_AltType altTypeA) const;
};

// The sum of a * transpose of b over the points of two clusters of the same
// size.
ets_Float3DMat ege_productSum(const ege_Cluster3D& aA, const ege_Cluster3D& bA);

// The turn in space with a scale and a translation whose x and y take points in
// space closest to those seen in the plane.
ets_Float3DAlt ege_rigidAlt(const ege_Cluster3D& srcA,
                            const ege_Cluster2D& dstA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER3D_H_
