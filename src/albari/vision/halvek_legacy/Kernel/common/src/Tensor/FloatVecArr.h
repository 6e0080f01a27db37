/*
 * Declares an array of float vectors that is a vector map as well, so that a matrix can build on
 * it. The elements come from ert_TmplArr and the mapping interface from ets_VectorMap;
 * ets_FloatMat overrides map() with a real product.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVECARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVECARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Vectors that may differ in length. Only as the rows of an ets_FloatMat do
// they map anything; here map() raises.
class ets_FloatVecArr : public ets_VectorMap, public ert_TmplArr<ets_FloatVec> {
 public:
  FACE_CLASS_ID(ets_FloatVecArr)

  ets_FloatVecArr() = default;
  // Sets the number of vectors, not their lengths.
  explicit ets_FloatVecArr(int32 sizeA) { size(sizeA, false); }
  ets_FloatVecArr(const ets_FloatVecArr&) = default;

  ets_FloatVecArr& operator=(const ets_FloatVecArr&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }

  using ets_VectorMap::map;
  // Would hide the other overloads of map() without the using line above; calls with the input
  // vector alone need them.
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVECARR_H_
