#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TMPLCLUSTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TMPLCLUSTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

class egr_Graphics;

// What clusters of points in the plane and in space share. Self is the cluster,
// Base ege_Object2D or ege_Object3D.
template <typename Self, typename Base>
class ege_TmplCluster : public Base, public ert_TmplArr<typename Base::Vec> {
  using Arr = ert_TmplArr<typename Base::Vec>;

 public:
  using Vec = typename Base::Vec;

  // The same points in the same order. Classes that differ are never equal.
  bool operator==(const ebs_Object& objectA) const override {
    const Self* const other = ebs_cast<Self>(objectA);
    return other != nullptr && ebs_Object::operator==(objectA) &&
           std::equal(this->begin(), this->end(), other->begin(), other->end());
  }
  void free() override { this->clear(); }

  using Arr::size;
  // The points are undefined afterwards.
  virtual void size(int32 sizeA) { Arr::size(sizeA, false); }
  virtual void add(const Vec& pointA) { this->append(pointA); }
  virtual void add(const Self& clusterA) {
    const int32 count = clusterA.size();
    const int32 first = size();
    if (first > 0x7fffffff - count) {
      throw ert_RangeError("%s::add(): too many points",
                           Self::staticClassId().name);
    }
    Arr::size(first + count, true);
    std::copy_n(clusterA.begin(), count, this->begin() + first);
  }
  // Of another cluster, to a place in this one.
  virtual void copyPoint(int32 indexA, const Self& clusterA,
                         int32 clusterIndexA) {
    (*this)[indexA] = clusterA[clusterIndexA];
  }

  // The mean, of no points the origin.
  Vec center() const override {
    Vec sum;
    for (const Vec& point : *this) sum += point;
    return size() == 0 ? sum : sum * static_cast<float>(1.0 / size());
  }
  void translate(const Vec& offsetA) override {
    // Subtracting 0 leaves -0 as it is, adding it does not.
    const Vec back = Vec() - offsetA;
    for (Vec& point : *this) point -= back;
  }
  void scale(float factorA, const Vec& centerA) override {
    for (Vec& point : *this) point = centerA + (point - centerA) * factorA;
  }
  void map(const typename Base::VectorMap& mapA) override {
    for (Vec& point : *this) mapA.map(Vec(point), point);
  }

  using Base::paint;
  void paint(const egr_Graphics& graphicsA, int32 dxA,
             int32 dyA) const override;

 protected:
  template <typename Other>
  void takePoints(const ert_TmplArr<Other>& arrA) {
    size(arrA.size());
    std::transform(arrA.begin(), arrA.end(), this->begin(),
                   [](const Other& point) { return Vec(point); });
  }

  // Without a header or a version.
  void writePoints(esm_OutStream& outA) const {
    const char* const end = outA.isText() ? "\n" : "";
    if (outA.isText()) outA << "size = ";
    outA << size() << end;
    for (const Vec& point : *this) outA << point << end;
  }
  void readPoints(esm_InStream& inA) {
    free();
    if (inA.isText()) inA.expect("size =");
    size(inA.readCount(ebs_minElementSize<Vec>));
    for (Vec& point : *this) inA >> point;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TMPLCLUSTER_H_
