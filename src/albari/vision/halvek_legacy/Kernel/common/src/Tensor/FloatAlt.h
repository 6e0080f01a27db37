#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATALT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATALT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"

FACE_NAMESPACE_BEGIN

// Affine maps of vectors of any length, mat * v + vec, with a dense, a sparse
// or a compact matrix. An empty translation adds nothing.
template <typename Mat>
class ets_TmplAlt : public ets_VectorMap {
 public:
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  Mat mat;
  ets_FloatVec vec;
};

// Equal to another one when matrix and translation are.
class ets_FloatAlt : public ets_TmplAlt<ets_FloatMat> {
 public:
  FACE_CLASS_ID(ets_FloatAlt)

  // Takes the other two, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  void free() override;
};

class ets_SparseAlt : public ets_TmplAlt<ets_SparseMat> {
 public:
  FACE_CLASS_ID(ets_SparseAlt)

  // Takes an ets_FloatAlt, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override;
};

class ets_CompactAlt : public ets_TmplAlt<ets_CompactMat> {
 public:
  FACE_CLASS_ID(ets_CompactAlt)

  ebs_Object& operator=(const ebs_Object& objectA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATALT_H_
