#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTREAM_H_

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"

FACE_NAMESPACE_BEGIN

// The stream form of arrays, without the header that objects have: the size and
// the elements, in text "size = 2 ( 1.5, 2 )". Elements are numbers, or
// whatever has write( esm_OutStream& ) and read( esm_InStream& ).

// Numbers in binary form are one block. Not bool: other bytes than 0 and 1
// would be no booleans.
template <typename Type>
constexpr bool ebs_isBlock =
    std::is_arithmetic_v<Type> && !std::is_same_v<Type, bool>;

// What an element takes in binary form, at least. The smallest records have six
// bytes, as has the header of an object.
template <typename Type>
constexpr int64 ebs_minElementSize = std::is_arithmetic_v<Type> ? sizeof(Type)
                                                                : 6;

template <typename Type>
esm_OutStream& ebs_writeArr(esm_OutStream& outA, const ert_TmplArr<Type>& arrA,
                            const char* openA = " ( ",
                            const char* separatorA = ", ") {
  if (outA.isText()) {
    outA << "size = " << arrA.size() << openA;
    for (int32 i = 0; i < arrA.size(); ++i) {
      if (i > 0) outA << separatorA;
      outA << arrA[i];
    }
    return outA << " )";
  }
  outA << arrA.size();
  if constexpr (ebs_isBlock<Type>) {
    outA.writeBlock(arrA.data, arrA.size() * int64{sizeof(Type)});
  } else {
    for (const Type& element : arrA) outA << element;
  }
  return outA;
}

// In text, where bytes may stand as other numbers, of which the low eight bits
// count.
template <typename Type>
void ebs_readElement(esm_InStream& inA, Type& elementA) {
  if constexpr (std::is_same_v<Type, uint8>) {
    int16 number;
    inA >> number;
    elementA = static_cast<uint8>(number);
  } else {
    inA >> elementA;
  }
}

template <typename Type>
esm_InStream& ebs_readArr(esm_InStream& inA, ert_TmplArr<Type>& arrA) {
  if (inA.isText()) inA.expect("size =");
  arrA.size(inA.readCount(ebs_minElementSize<Type>), false);
  if (inA.isText()) {
    inA.expect("(");
    for (int32 i = 0; i < arrA.size(); ++i) {
      if (i > 0) inA.expect(",");
      ebs_readElement(inA, arrA[i]);
    }
    inA.expect(")");
  } else if constexpr (ebs_isBlock<Type>) {
    inA.readBlock(arrA.data, arrA.size() * int64{sizeof(Type)});
  } else {
    for (Type& element : arrA) inA >> element;
  }
  return inA;
}

// Also takes lists as people write them: "( 1, 2 3 )".
template <typename Type>
esm_InStream& ebs_readArrOrList(esm_InStream& inA, ert_TmplArr<Type>& arrA) {
  if (!inA.isText() || inA.lookAhead("size =")) return ebs_readArr(inA, arrA);
  arrA.size(0, false);
  inA.expect("(");
  while (!inA.accept(")")) {
    const int64 position = inA.tellg();
    Type element;
    ebs_readElement(inA, element);
    inA.accept(",");
    if (inA.tellg() == position) inA.expect(")");  // No number, and no end.
    arrA.append(element);
  }
  return inA;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTREAM_H_
