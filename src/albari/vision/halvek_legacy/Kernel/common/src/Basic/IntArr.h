#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Integers as an object: ids, counts, indices of other arrays.
//
// Text "ebs_IntArr size = 2 ( 1, 2 )"; lists like "( 1 2 )" are read, too.
// Takes float, double, byte, int64, complex and abs-phase arrays: fractions are
// cut off, and of int64 the low half is kept. Of an empty array, min(), max()
// and their indices warn and give 0.
class ebs_IntArr : public ebs_TmplArrObj<ebs_IntArr, int32> {
 public:
  FACE_CLASS_ID(ebs_IntArr)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  int32 min() const;
  int32 max() const;
  int32 minIndex() const;  // The first of several, here and below.
  int32 maxIndex() const;
  int32 sum() const;  // Wraps around.

  bool contains(int32 valueA) const { return find(valueA) < size(); }
  int32 find(int32 valueA) const;  // The size if there is none.
  int32 count(int32 valueA) const;
  int32 countGreater(int32 valueA) const;
  int32 countLess(int32 valueA) const;
  int32 countNotLess(int32 valueA) const;
  ebs_IntArr& replace(int32 oldA, int32 newA);

  // Where the elements of another array are that pass, in order.
  ebs_IntArr& indexesGreater(const ebs_IntArr& srcA, int32 valueA);
  ebs_IntArr& indexesLess(const ebs_IntArr& srcA, int32 valueA);
  ebs_IntArr& indexesNotLess(const ebs_IntArr& srcA, int32 valueA);

  // From 0 up to the size for 0, down to 0 for 1; nothing for other orders.
  ebs_IntArr& setIndexes(int32 orderA);
  // Both included, downwards if need be.
  ebs_IntArr& setRange(int32 fromA, int32 toA);
  // The elements of another array at these indices, which have to exist.
  ebs_IntArr& select(const ebs_IntArr& srcA, const ebs_IntArr& indexArrA);
  // At most so many elements from that position on.
  ebs_IntArr& subArr(const ebs_IntArr& intArrA, int32 positionA, int32 lengthA);
  // The elements of the first array that the second has, too.
  ebs_IntArr& intersect(const ebs_IntArr& aA, const ebs_IntArr& bA);

  // As for ebs_FloatArr.
  ebs_IntArr& sort(const ebs_IntArr& srcA, int32 orderA);
  ebs_IntArr& sort(const ebs_IntArr& srcA, int32 orderA, ebs_IntArr& indexArrA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTARR_H_
