#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARR_H_

#include <algorithm>
#include <memory>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

// The growable array behind the library's arrays, vectors, images and
// collections.
//
// Shrinking keeps the memory, and growing again within it shows the old
// elements: clear() first where that matters. Elements of built-in types start
// uninitialised. Indices are not checked.
template <typename Type>
class ert_TmplArr {
 public:
  using value_type = Type;
  using const_iterator = const Type*;

  ert_TmplArr() = default;
  ert_TmplArr(const ert_TmplArr& arrA) { *this = arrA; }
  ert_TmplArr& operator=(const ert_TmplArr& arrA) {
    if (this == &arrA) return *this;
    size(arrA.sizeE, false);
    std::copy(arrA.begin(), arrA.end(), data);
    return *this;
  }

  int32 size() const { return sizeE; }
  // Keeps the first elements if asked to; otherwise they may be lost.
  void size(int32 sizeA, bool keepA);
  // Frees the memory, too.
  void clear() { reset(nullptr, 0, 0); }
  void append(const Type& elementA);
  void fill(const Type& valueA) { std::fill(begin(), end(), valueA); }

  Type& operator[](int32 indexA) { return data[indexA]; }
  const Type& operator[](int32 indexA) const { return data[indexA]; }
  Type* begin() { return data; }
  Type* end() { return data + sizeE; }
  const Type* begin() const { return data; }
  const Type* end() const { return data + sizeE; }

  // How many elements fit without new memory.
  int32 allocatedSize() const { return allocatedSizeE; }
  bool ownData() const { return data != nullptr; }

  Type* data = nullptr;
  // Set it to have just the memory that the elements need, at the price of new
  // memory for every new size.
  bool exactSize = false;

 private:
  void reset(std::unique_ptr<Type[]> bufferA, int32 allocatedSizeA,
             int32 sizeA) {
    bufferE = std::move(bufferA);
    data = bufferE.get();
    allocatedSizeE = allocatedSizeA;
    sizeE = sizeA;
  }

  int32 sizeE = 0;
  int32 allocatedSizeE = 0;
  std::unique_ptr<Type[]> bufferE;
};

template <typename Type>
void ert_TmplArr<Type>::size(int32 sizeA, bool keepA) {
  if (sizeA < 0) {
    throw ert_RangeError(
        "void ert_TmplArr<Type>::size( int32 sizeA, bool keepA ): sizeA '%i' "
        "is negative",
        sizeA);
  }
  if (allocatedSizeE == sizeA || (allocatedSizeE > sizeA && !exactSize)) {
    sizeE = sizeA;
    return;
  }
  if (!keepA) clear();
  std::unique_ptr<Type[]> buffer(sizeA > 0 ? new Type[sizeA] : nullptr);
  std::move(data, data + std::min(sizeE, sizeA), buffer.get());
  reset(std::move(buffer), sizeA, sizeA);
}

template <typename Type>
void ert_TmplArr<Type>::append(const Type& elementA) {
  if (!exactSize && sizeE < allocatedSizeE) {
    data[sizeE++] = elementA;
    return;
  }
  const int32 doubled = sizeE < 0x40000000 ? 2 * sizeE : 0x7fffffff;
  const int32 allocated = exactSize ? sizeE + 1 : std::max(doubled, 1);
  std::unique_ptr<Type[]> buffer(new Type[allocated]);
  // First, because it may be one of the old elements.
  buffer[sizeE] = elementA;
  std::move(begin(), end(), buffer.get());
  reset(std::move(buffer), allocated, sizeE + 1);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARR_H_
