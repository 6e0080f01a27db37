/*
 * Writes and reads arrays of fixed size, nested ones by recursion, as well as the matrix and
 * translation of affine maps. Writer and reader are pairs: the text readers expect the punctuation
 * that the writers put out. The binary form holds neither counts nor separators, so both sides
 * must use the same component type and the same dimensions.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPONENTS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPONENTS_H_

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// What vectors, matrices and affine maps share: the stream forms of their
// components.

// Text "( 1.5, -2 )", for a matrix "( ( 1, 0 ), ( 0, 1 ) )"; binary only the
// numbers.
template <typename T, int N>
esm_OutStream& ets_writeComponents(esm_OutStream& outA,
                                   const T (&componentsA)[N]) {
  const char* separator = "( ";
  for (const T& component : componentsA) {
    if (outA.isText()) outA << separator;
    // A row of a matrix is an array itself and gets its own parentheses from the inner call.
    if constexpr (std::is_array_v<T>) {
      ets_writeComponents(outA, component);
    } else {
      outA << component;
    }
    // The opening parenthesis serves as the first separator, so 1.5 and -2 give "( ", 1.5, ", ",
    // -2 and finally " )".
    separator = ", ";
  }
  return outA.isText() ? outA << " )" : outA;
}

template <typename T, int N>
esm_InStream& ets_readComponents(esm_InStream& inA, T (&componentsA)[N]) {
  const char* separator = "(";
  for (T& component : componentsA) {
    if (inA.isText()) inA.expect(separator);
    if constexpr (std::is_array_v<T>) {
      ets_readComponents(inA, component);
    } else {
      inA >> component;
    }
    separator = ",";
  }
  if (inA.isText()) inA.expect(")");
  return inA;
}

// Members of affine maps: a matrix and a translation.
template <typename Mat, typename Vec>
esm_OutStream& ets_writeAlt(esm_OutStream& outA, const Mat& matA,
                            const Vec& vecA) {
  if (!outA.isText()) return outA << matA << vecA;
  return outA << "mat = " << matA << "\nvec = " << vecA << "\n";
}

template <typename Mat, typename Vec>
esm_InStream& ets_readAlt(esm_InStream& inA, Mat& matA, Vec& vecA) {
  // The matrix comes first, as ets_writeAlt puts it out.
  ebs_readField(inA, "mat =", matA);
  return ebs_readField(inA, "vec =", vecA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPONENTS_H_
