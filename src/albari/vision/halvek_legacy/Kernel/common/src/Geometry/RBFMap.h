#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFType.h"

FACE_NAMESPACE_BEGIN

// Smooth maps that take the points of one cluster to those of another, and what
// lies between them along:
//
//   ege_RBFMap2D smile;
//   smile.setSrcCluster(neutralFace);
//   smile.setDstCluster(smilingFace);
//   neutralMouth.map(smile);
//
// They are an affine map, and for each source point a pull that closes the gap
// which the affine map leaves there. The *_AUTO_LOCAL types close it only
// roughly, and fewer than three points (four in space) have no pulls.
//
// A map is fitted when it is first used after a change. Threads that share one
// have to call init() before.
template <typename Self, typename Cluster, typename Alt, typename VectorMap>
class ege_TmplRBFMap : public ebs_TmplRecord<Self, VectorMap> {
 public:
  using Vec = typename Cluster::Vec;

  static constexpr ebs_RecordTraits kRecord{
      101, ebs_REC_NAME | ebs_REC_BLANK | ebs_REC_COMPARE};
  template <typename Map, typename Visitor>
  static void forFields(Map& selfA, const Visitor& visitA) {
    visitA("src cluster = ", selfA.srcClusterE);
    visitA("dst cluster = ", selfA.dstClusterE);
    visitA("type = ", selfA.typeE);
    visitA("alt type = ", selfA.altTypeE);
    visitA("sigma = ", selfA.sigmaE);
  }
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // A cluster that equals the present one is left out unless forced: equal
  // points may still differ a little.
  void setSrcCluster(const Cluster& clusterA, bool forceA = false) {
    set(srcClusterE, clusterA, forceA);
  }
  void setDstCluster(const Cluster& clusterA, bool forceA = false) {
    set(dstClusterE, clusterA, forceA);
  }
  void setType(ege_RBFType typeA) { set(typeE, typeA); }
  // Of the affine map.
  void setAltType(ets_AltType altTypeA) { set(altTypeE, altTypeA); }
  // The width of the pulls. The *_AUTO types set it to the smallest distance
  // between two source points.
  void setSigma(float sigmaA) { set(sigmaE, sigmaA); }
  float sigma() const { return sigmaE; }

  // Fits the map. Raises when the clusters differ in size, when there are
  // thousands of points, and when one place goes to two that lie far apart.
  void init() const;
  // The affine map.
  const Alt& alt() const;

  using VectorMap::map;
  const VectorMap& map(const Vec& inA, Vec& outA) const override;
  void project(const Cluster& inA, Cluster& outA) const {
    outA = inA;
    outA.map(*this);
  }

 private:
  template <typename T>
  void set(T& fieldA, const T& valueA, bool forceA = false) {
    if (!forceA && fieldA == valueA) return;
    fieldA = valueA;
    isFittedE = false;
  }
  Cluster takePoints() const;
  void fitWidths() const;
  void fitPulls(const Cluster& targetsA) const;

  ege_RBFType typeE = ege_RBF_LINEAR;
  ets_AltType altTypeE = ets_LINEAR;
  Cluster srcClusterE;
  Cluster dstClusterE;
  mutable float sigmaE = 1;

  mutable bool isFittedE = false;
  mutable Alt altE;
  // The source points that pull, if there are pulls at all.
  mutable Cluster pointsE;
  mutable ert_TmplArr<Vec> pullsE;
  mutable ert_TmplArr<float> squaredWidthsE;
};

class ege_RBFMap2D : public ege_TmplRBFMap<ege_RBFMap2D, ege_Cluster2D,
                                           ets_Float2DAlt, ets_VectorMap2D> {
 public:
  FACE_CLASS_ID(ege_RBFMap2D)
  using ebs_TmplRecord::operator=;
};

class ege_RBFMap3D : public ege_TmplRBFMap<ege_RBFMap3D, ege_Cluster3D,
                                           ets_Float3DAlt, ets_VectorMap3D> {
 public:
  FACE_CLASS_ID(ege_RBFMap3D)
  using ebs_TmplRecord::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_RBFMAP_H_
