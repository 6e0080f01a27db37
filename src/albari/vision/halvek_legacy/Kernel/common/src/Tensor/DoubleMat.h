#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEMAT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEMAT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleVec.h"

FACE_NAMESPACE_BEGIN

// Vectors that may differ in length. The class records name ets_DoubleVec as
// the base, which it is not.
class ets_DoubleVecArr : public ebs_Object, public ert_TmplArr<ets_DoubleVec> {
 public:
  FACE_CLASS_ID(ets_DoubleVecArr)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { clear(); }
};

// A matrix of any size, held as an array of rows. See ets_FloatMat, which can
// do more.
class ets_DoubleMat : public ets_DoubleVecArr {
 public:
  FACE_CLASS_ID(ets_DoubleMat)

  ets_DoubleMat() = default;
  ets_DoubleMat(int32 widthA, int32 heightA) { size(widthA, heightA); }

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // The header and the version may be missing.
  esm_InStream& read(esm_InStream& inA) override;

  int32 width() const { return height() == 0 ? 0 : data[0].size(); }
  int32 height() const { return ets_DoubleVecArr::size(); }
  // The elements are lost.
  void size(int32 widthA, int32 heightA);
  void fill(double valueA);
  ets_DoubleMat& setIdentity(int32 sizeA);

  ets_DoubleVec operator*(const ets_DoubleVec& vecA) const;
  // Of a singular matrix something unfinished, and false in the flag, which may
  // be null.
  ets_DoubleMat inverse(bool* successPtrA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEMAT_H_
