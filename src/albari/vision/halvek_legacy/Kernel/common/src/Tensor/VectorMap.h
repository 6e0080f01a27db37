#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

class ets_FloatVec;

// Maps from vectors to vectors: matrices, affine maps, networks and others,
// which data files can put together without the caller knowing their classes. A
// map provides map( in, out ), and has
//
//   using ets_VectorMap::map;
//
// to keep the others. The interfaces hold no data; copy() assigns through them.

// Any two of them count as equal unless their class compares more.
class ets_VectorMap : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_VectorMap)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;

  virtual ets_FloatVec map(const ets_FloatVec& inVecA) const;
  virtual const ets_VectorMap& map(const ets_FloatVec& inVecA,
                                   ets_FloatVec& outVecA) const = 0;

 protected:
  ets_VectorMap() = default;
  ets_VectorMap(const ets_VectorMap&) = default;
  ets_VectorMap& operator=(const ets_VectorMap&) = default;
};

// Of the plane. mapVec() is the fastest way to map a point; the last bit may
// differ.
class ets_VectorMap2D : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_VectorMap2D)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  virtual ets_Float2DVec mapVec(const ets_Float2DVec& vecA) const {
    return map(vecA);
  }
  virtual ets_Float2DVec map(const ets_Float2DVec& vecA) const;
  virtual const ets_VectorMap2D& map(const ets_Float2DVec& inA,
                                     ets_Float2DVec& outA) const = 0;

 protected:
  ets_VectorMap2D() = default;
  ets_VectorMap2D(const ets_VectorMap2D&) = default;
  ets_VectorMap2D& operator=(const ets_VectorMap2D&) = default;
};

// Of space.
class ets_VectorMap3D : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_VectorMap3D)

  ebs_Object& operator=(const ebs_Object& objectA) override;

  virtual ets_Float3DVec mapVec(const ets_Float3DVec& vecA) const {
    return map(vecA);
  }
  virtual ets_Float3DVec map(const ets_Float3DVec& vecA) const;
  virtual const ets_VectorMap3D& map(const ets_Float3DVec& inA,
                                     ets_Float3DVec& outA) const = 0;

 protected:
  ets_VectorMap3D() = default;
  ets_VectorMap3D(const ets_VectorMap3D&) = default;
  ets_VectorMap3D& operator=(const ets_VectorMap3D&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAP_H_
