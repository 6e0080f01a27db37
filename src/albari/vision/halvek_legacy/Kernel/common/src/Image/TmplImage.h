#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TMPLIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TMPLIMAGE_H_

#include <new>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"

FACE_NAMESPACE_BEGIN

// The pixels of an image, row by row from the top, without gaps. Indices are
// not checked.
template <typename Pixel>
class eim_TmplImage : private ert_TmplArr<Pixel> {
  using Arr = ert_TmplArr<Pixel>;

 public:
  eim_TmplImage() = default;
  eim_TmplImage(const eim_TmplImage& imageA) : Arr() { *this = imageA; }
  eim_TmplImage& operator=(const eim_TmplImage& imageA) {
    if (this == &imageA) return *this;
    size(imageA.widthE, imageA.heightE);
    std::copy(imageA.begin(), imageA.end(), begin());
    return *this;
  }

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }
  int32 pixelCount() const { return Arr::size(); }
  // Keeps the first pixels if there will be no more of them; otherwise all are
  // undefined afterwards. Negative sizes raise, and those that no memory can
  // hold.
  void size(int32 widthA, int32 heightA);
  // Frees the memory, too.
  void clear() {
    Arr::clear();
    widthE = 0;
    heightE = 0;
  }

  Pixel* row(int32 yA) { return data + int64{yA} * widthE; }
  const Pixel* row(int32 yA) const { return data + int64{yA} * widthE; }
  Pixel& pixel(int32 xA, int32 yA) { return row(yA)[xA]; }
  const Pixel& pixel(int32 xA, int32 yA) const { return row(yA)[xA]; }

  // All pixels.
  using Arr::begin;
  using Arr::data;
  using Arr::end;
  using Arr::fill;
  using typename Arr::const_iterator;
  using typename Arr::value_type;

  // See ert_TmplArr.
  using Arr::allocatedSize;
  using Arr::ownData;
  bool exactSize() const { return Arr::exactSize; }
  void exactSize(bool exactSizeA) { Arr::exactSize = exactSizeA; }

 private:
  int32 widthE = 0;
  int32 heightE = 0;
};

template <typename Pixel>
void eim_TmplImage<Pixel>::size(int32 widthA, int32 heightA) {
  const int64 count = int64{widthA} * heightA;
  if (widthA < 0 || heightA < 0 || count > 0x7fffffff) {
    throw ert_RangeError(
        "void eim_TmplImage<T>::size( int32 widthA, int32 heightA ): no room "
        "for %i x %i pixels",
        widthA, heightA);
  }
  try {
    Arr::size(static_cast<int32>(count), count <= pixelCount());
  } catch (const std::bad_alloc&) {
    clear();
    throw ert_Error(
        "void eim_TmplImage<T>::size( int32 widthA, int32 heightA ): no memory "
        "for %i x %i pixels",
        widthA, heightA);
  }
  widthE = widthA;
  heightE = heightA;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TMPLIMAGE_H_
