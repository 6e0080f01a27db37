#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Object2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/TmplCluster.h"

FACE_NAMESPACE_BEGIN

class ege_Cluster3D;

// Points in the plane whose order tells which is which: point i of one cluster
// belongs to point i of another.
//
//   const ets_Float2DAlt upright = seen.alt(model, ets_RIGID);
//   seen.map(upright);
class ege_Cluster2D : public ege_TmplCluster<ege_Cluster2D, ege_Object2D> {
 public:
  FACE_CLASS_ID(ege_Cluster2D)

  ege_Cluster2D() = default;
  ege_Cluster2D(const ege_Cluster2D&) = default;
  // Without z.
  explicit ege_Cluster2D(const ege_Cluster3D& clusterA);

  virtual ege_Cluster2D& operator=(const ege_Cluster2D& clusterA);
  // Takes clusters in space, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  // Row by row, from the given point on or over a rectangle.
  virtual void grid(float xA, float yA, int32 columnsA, int32 rowsA, float dxA,
                    float dyA);
  void grid(float xA, float yA, int32 columnsA, int32 rowsA, float stepA) {
    grid(xA, yA, columnsA, rowsA, stepA, stepA);
  }
  void grid(int32 columnsA, int32 rowsA, const ets_FloatRect& rectA);

  void rotate(float angleA, const ets_Float2DVec& centerA) override;
  // These raise for objects that are no clusters.
  void rescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA,
               float widthA, float heightA) override;
  void invRescale(const ege_Object2D& objectA, const ets_FloatRect& sectionA,
                  float widthA, float heightA) override;

  // Of no points, an empty rectangle at the origin.
  ets_FloatRect boundingBox() const;
  // The root mean square distance from the centre.
  float rmsRadius() const;

  // The map of a kind that takes these points closest to those of the other
  // cluster. Too few points for the kind give a simpler one. Raises when the
  // sizes differ, and for ets_TRANS_SCALE_XYZ.
  ets_Float2DAlt alt(const ege_Cluster2D& clusterA, ets_AltType altTypeA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_CLUSTER2D_H_
