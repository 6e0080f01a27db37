#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SPARSEMAT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SPARSEMAT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// A matrix whose rows begin and end with many zeros: of each it keeps only the
// span from the first to the last element that matters. An element matters from
// a hundred thousandth of the row's root mean square on.
class ets_SparseMat : public ets_VectorMap {
 public:
  FACE_CLASS_ID(ets_SparseMat)

  ets_SparseMat() = default;
  ets_SparseMat(const ets_SparseMat&) = default;

  ets_SparseMat& operator=(const ets_SparseMat&) = default;
  // Takes an ets_FloatMat, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { *this = ets_SparseMat(); }

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }
  // All zero.
  void size(int32 widthA, int32 heightA);

  void row(int32 indexA, const ets_FloatVec& vecA);
  // Raise if that would take more than 256 MiB.
  ets_FloatVec row(int32 indexA) const;
  void expand(ets_FloatMat& matA) const;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

 private:
  friend class ets_CompactMat;

  int32 widthE = 0;
  int32 heightE = 0;
  ets_FloatVecArr vecArrE;  // The spans.
  ebs_IntArr offsArrE;      // The columns in which they begin.
};

// The same with each span in a few bits per element. Such matrices come from
// files.
class ets_CompactMat : public ets_VectorMap {
 public:
  FACE_CLASS_ID(ets_CompactMat)

  ets_CompactMat() = default;
  ets_CompactMat(const ets_CompactMat&) = default;

  ets_CompactMat& operator=(const ets_CompactMat&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }
  void expand(ets_SparseMat& matA) const;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

 private:
  int32 widthE = 0;
  int32 heightE = 0;
  ert_TmplArr<ets_CompactVec> vecArrE;
  ebs_IntArr offsArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SPARSEMAT_H_
