#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

class ebs_AbsPhaseArr;
class ebs_ComplexArr;
class ebs_DoubleArr;
class ebs_IntArr;

// Floats as an object: scores, features, coefficients.
//
// Text "ebs_FloatArr size = 2 ( 1.5, 2 )"; lists like "( 1.5 2 )" are read,
// too. Of an empty array, min(), max(), maxIndex() and mean() warn and give 0.
class ebs_FloatArr : public ebs_TmplArrObj<ebs_FloatArr, float> {
 public:
  FACE_CLASS_ID(ebs_FloatArr)

  ebs_FloatArr() = default;
  ebs_FloatArr(const ebs_FloatArr&) = default;
  ebs_FloatArr& operator=(const ebs_FloatArr&) = default;
  using ebs_TmplArrObj::operator=;
  // Rounded numbers, and magnitudes.
  ebs_FloatArr& operator=(const ebs_DoubleArr& arrA);
  ebs_FloatArr& operator=(const ebs_ComplexArr& arrA);
  ebs_FloatArr& operator=(const ebs_AbsPhaseArr& arrA);

  // To one part in ten thousand. As an ebs_Object it equals every other float
  // array.
  bool operator==(const ebs_FloatArr& arrA) const;
  bool operator!=(const ebs_FloatArr& arrA) const { return !(*this == arrA); }
  using ebs_Object::operator==;
  using ebs_Object::operator!=;

  esm_InStream& read(esm_InStream& inA) override;

  using ert_TmplArr::append;
  ebs_FloatArr& append(const ebs_FloatArr& arrA);
  ebs_FloatArr& operator*=(float factorA);

  float min() const;
  float max() const;
  int32 maxIndex() const;  // The first of several.
  float sum() const;
  float norm2() const;  // The sum of the squares.
  float mean() const;
  // The element that a fraction of the others, from 0 to 1, does not exceed.
  float percentile(float fractionA) const;
  int32 countGreater(float valueA) const;

  // A sorted copy of another array: ascending for 0, descending for 1, as it is
  // for other orders. indexArrA receives the places that the elements had
  // there.
  ebs_FloatArr& sort(const ebs_FloatArr& srcA, int32 orderA);
  ebs_FloatArr& sort(const ebs_FloatArr& srcA, int32 orderA,
                     ebs_IntArr& indexArrA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARR_H_
