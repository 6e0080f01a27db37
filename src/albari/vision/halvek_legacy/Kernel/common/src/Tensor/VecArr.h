#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// Lists of points, index triples and small matrices that data files can hold.
// As ebs_Objects, all arrays of one class are equal.

class ets_Float2DVecArr
    : public ebs_TmplArrObj<ets_Float2DVecArr, ets_Float2DVec> {
 public:
  FACE_CLASS_ID(ets_Float2DVecArr)

  // Takes integer points, and the x and y of points in space, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // Point by point, up to one part in ten thousand.
  bool operator==(const ets_Float2DVecArr& arrA) const;
  bool operator!=(const ets_Float2DVecArr& arrA) const {
    return !(*this == arrA);
  }
  using ebs_Object::operator==;
  using ebs_Object::operator!=;
};

class ets_Float3DVecArr
    : public ebs_TmplArrObj<ets_Float3DVecArr, ets_Float3DVec> {
 public:
  FACE_CLASS_ID(ets_Float3DVecArr)
  using ebs_TmplArrObj::operator=;

  esm_OutStream& write(esm_OutStream& outA) const override;
};

// The integer arrays also read the form of old files, which has no header.

class ets_Int2DVecArr : public ebs_TmplArrObj<ets_Int2DVecArr, ets_Int2DVec> {
 public:
  FACE_CLASS_ID(ets_Int2DVecArr)
  using ebs_TmplArrObj::operator=;

  esm_InStream& read(esm_InStream& inA) override;
};

class ets_Int3DVecArr : public ebs_TmplArrObj<ets_Int3DVecArr, ets_Int3DVec> {
 public:
  FACE_CLASS_ID(ets_Int3DVecArr)
  using ebs_TmplArrObj::operator=;

  esm_InStream& read(esm_InStream& inA) override;
};

class ets_Float3DMatArr
    : public ebs_TmplArrObj<ets_Float3DMatArr, ets_Float3DMat> {
 public:
  FACE_CLASS_ID(ets_Float3DMatArr)
  using ebs_TmplArrObj::operator=;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARR_H_
