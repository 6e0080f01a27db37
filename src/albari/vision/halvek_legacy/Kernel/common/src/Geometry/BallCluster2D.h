#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_BALLCLUSTER2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_BALLCLUSTER2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// Points with a radius each, which follows wherever the points go. Radii are
// not compared.
class ege_BallCluster2D : public ege_Cluster2D {
 public:
  FACE_CLASS_ID(ege_BallCluster2D)

  ege_BallCluster2D() = default;
  ege_BallCluster2D(const ege_BallCluster2D&) = default;

  ege_BallCluster2D& operator=(const ege_BallCluster2D&) = default;
  ege_Cluster2D& operator=(const ege_Cluster2D& clusterA) override;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  using ege_Cluster2D::size;
  void size(int32 sizeA) override;
  // New points get the radius 0.
  void add(const ets_Float2DVec& pointA) override;
  void add(const ege_Cluster2D& clusterA) override;
  void copyPoint(int32 indexA, const ege_Cluster2D& clusterA,
                 int32 clusterIndexA) override;

  void scale(float factorA) { scale(factorA, center()); }
  void scale(float factorA, const ets_Float2DVec& centerA) override;
  // Radii change with affine maps only, as the root of the area does.
  void map(const ets_VectorMap2D& mapA) override;
  void rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA,
               float widthA, float heightA) override;
  void invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA,
                  float widthA, float heightA) override;

  using ege_Cluster2D::paint;
  void paint(const egr_Graphics& graphicsA, int32 dxA,
             int32 dyA) const override;

  ets_FloatVec radii;  // As many as there are points.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_BALLCLUSTER2D_H_
