#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// A chain of maps, applied in the order of a collection. An empty chain changes
// nothing. An element of the collection that is no such map raises when its
// turn comes.
template <typename Self, typename Map, typename Vec>
class ets_TmplVectorMapArr : public ebs_TmplRecord<Self, Map> {
 public:
  template <typename Arr, typename Visitor>
  static void forFields(Arr& selfA, const Visitor& visitA) {
    visitA("map arr ref = ", selfA.mapArrE);
  }

  // Takes a collection of maps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void collectivate() override;
  void free() override { mapArrE = ebs_ObjectRef(); }

  using Map::map;
  const Map& map(const Vec& inA, Vec& outA) const override;

 private:
  ebs_ObjectRef mapArrE;
};

class ets_VectorMapArr
    : public ets_TmplVectorMapArr<ets_VectorMapArr, ets_VectorMap,
                                  ets_FloatVec> {
 public:
  FACE_CLASS_ID(ets_VectorMapArr)
  using ets_TmplVectorMapArr::operator=;
};

class ets_VectorMap2DArr
    : public ets_TmplVectorMapArr<ets_VectorMap2DArr, ets_VectorMap2D,
                                  ets_Float2DVec> {
 public:
  FACE_CLASS_ID(ets_VectorMap2DArr)
  using ets_TmplVectorMapArr::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECTORMAPARR_H_
