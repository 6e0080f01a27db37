#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Chains of maps, applied in the order of a collection. An empty chain changes
// nothing. An element of the collection that is no such map raises when its
// turn comes.

class ets_VectorMapArr
    : public ebs_TmplRecord<ets_VectorMapArr, ets_VectorMap> {
 public:
  FACE_CLASS_ID(ets_VectorMapArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("map arr ref = ", selfA.mapArrE);
  }

  // Takes a collection of maps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void collectivate() override;
  void free() override { mapArrE = ebs_ObjectRef(); }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

 private:
  ebs_ObjectRef mapArrE;
};

class ets_VectorMap2DArr
    : public ebs_TmplRecord<ets_VectorMap2DArr, ets_VectorMap2D> {
 public:
  FACE_CLASS_ID(ets_VectorMap2DArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("map arr ref = ", selfA.mapArrE);
  }

  // Takes a collection of maps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void collectivate() override;
  void free() override { mapArrE = ebs_ObjectRef(); }

  using ets_VectorMap2D::map;
  const ets_VectorMap2D& map(const ets_Float2DVec& inA,
                             ets_Float2DVec& outA) const override;

 private:
  ebs_ObjectRef mapArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_
