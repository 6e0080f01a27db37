/*
 * Adds to the common array class what single element types need: conversion between point arrays,
 * comparison by points, and stream forms of their own. Assignment picks its way by the class of
 * the source at run time. The integer arrays look at the start of their input before taking it, to
 * tell the two stored forms apart; both then go on to the same element reading.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

#include <string>

FACE_NAMESPACE_BEGIN

namespace {

// Old files have the name of the elements in place of the header, in binary
// form four zeros. The blanks after "(" and "," are part of the form.
template <typename Arr>
esm_InStream& readIntArr(esm_InStream& inA, Arr& arrA,
                         const std::string& elementA) {
  if (!inA.isText()) {
    int32 start = 0;
    // Only looks, so that a start other than zero is still there for the header.
    if (inA._peek(&start, sizeof(start)) == sizeof(start) && start == 0) {
      inA >> start;
    } else {
      // The qualified call is needed: the read() of arrA leads back into this function and would
      // never end.
      arrA.ebs_Object::read(inA);
    }
    return ebs_readArr(inA, arrA);
  }
  if (inA.lookAhead(elementA.c_str())) {
    // The name is expected again here, as lookAhead() leaves it in the stream.
    inA.expect((elementA + " array size = ").c_str());
  } else {
    arrA.ebs_Object::read(inA);
    inA.expect("size = ");
  }
  arrA.size(inA.readCount(sizeof(int32)), false);
  inA.expect("( ");
  for (int32 i = 0; i < arrA.size(); ++i) {
    // The comma stands between elements only; an empty array is "( " followed directly by ")".
    if (i > 0) inA.expect(", ");
    inA >> arrA[i];
  }
  inA.expect(")");
  return inA;
}

}  // namespace

ebs_Object& ets_Float2DVecArr::operator=(const ebs_Object& objectA) {
  if (const auto* arrPtr = ebs_cast<ets_Int2DVecArr>(objectA)) {
    convertFrom(*arrPtr,
                [](const ets_Int2DVec& vec) { return ets_Float2DVec(vec); });
    return *this;
  }
  if (const auto* arrPtr = ebs_cast<ets_Float3DVecArr>(objectA)) {
    convertFrom(*arrPtr,
                [](const ets_Float3DVec& vec) { return ets_Float2DVec(vec); });
    return *this;
  }
  // Arrays of this same class, too, are left to the base.
  return ebs_TmplArrObj::operator=(objectA);
}

bool ets_Float2DVecArr::operator==(const ets_Float2DVecArr& arrA) const {
  // With both ends given, arrays of different length are unequal and nothing is read past the
  // shorter one.
  return std::equal(begin(), end(), arrA.begin(), arrA.end());
}

esm_OutStream& ets_Float3DVecArr::write(esm_OutStream& outA) const {
  ebs_TmplArrObj::write(outA);
  // Binary output gets no line break, since an extra byte would shift whatever follows.
  return outA.isText() ? outA << "\n" : outA;
}

esm_InStream& ets_Int2DVecArr::read(esm_InStream& inA) {
  return readIntArr(inA, *this, "Int2DVec");
}

esm_InStream& ets_Int3DVecArr::read(esm_InStream& inA) {
  return readIntArr(inA, *this, "Int3DVec");
}

esm_OutStream& ets_Float3DMatArr::write(esm_OutStream& outA) const {
  if (!outA.isText()) return ebs_TmplArrObj::write(outA);
  ebs_Object::write(outA) << "size = " << size() << "\n";
  for (const ets_Float3DMat& mat : *this) outA << mat << "\n";
  return outA;
}

esm_InStream& ets_Float3DMatArr::read(esm_InStream& inA) {
  if (!inA.isText()) return ebs_TmplArrObj::read(inA);
  ebs_Object::read(inA).expect("size =");
  // The size must be set first, as the loop fills the matrices in place.
  size(inA.readCount(sizeof(float)), false);
  for (ets_Float3DMat& mat : *this) inA >> mat;
  return inA;
}

FACE_NAMESPACE_END
