#ifndef IMAGE_WIMAGE_WIMAGE_H_
#define IMAGE_WIMAGE_WIMAGE_H_

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>
#include <utility>

#include "base/check.h"

// Typed images: C interleaved values of type T per pixel, over rows that may be
// longer than the image is wide. A buffer owns its pixels, a view looks into
// someone else's:
//
//   const WImageViewC<uint8_t, 1> luma(frame, 1920, 1080, 2048);
//   const WImageViewC<uint8_t, 1> cell(luma, 480, 270, 480, 270);
//   WImageBufferC<float, 2> gradient(cell.Width(), cell.Height());
//
// A view must not outlive the pixels. It does not remember whether they may be
// written: make it const where they must not be. Threads may read an image
// together; a writer needs it alone.
struct WImageHeader {
  uint8_t* imageData;
  int32_t width;
  int32_t height;
  int32_t nChannels;
  int32_t widthStep;  // From row to row, in bytes.
  int32_t depth;      // Bits per value; the top bit marks signed integers.
};

// The memory behind buffers. An image's bytes must fit a signed 32-bit count.
class WImageDataUtil {
 public:
  // Describes packed rows without pixels. Returns false, and leaves the header
  // as it is, when a size is negative or too large.
  static bool InitImageHeader(int width, int height, int nchannels, int depth,
                              WImageHeader* header);

  // Fails unless the product lies strictly between INT32_MIN and INT32_MAX.
  static bool SafeMultiply(int a, int b, int* result);

  // Gives *image_ptr, null or a previous image, a header and undefined pixels.
  // A previous image of at least this many bytes lends its memory. It stays as
  // it is when the size is impossible; when memory runs out, *image_ptr becomes
  // null.
  static bool TryAllocate(int width, int height, int nchannels, int depth,
                          WImageHeader** image_ptr);

  // The same, but failure ends the process.
  static void Allocate(int width, int height, int nchannels, int depth,
                       WImageHeader** image_ptr);

  static void ReleaseImage(WImageHeader** image_ptr);
};

template <typename T>
class WImage {
 public:
  WImage(const WImage&) = delete;
  WImage& operator=(const WImage&) = delete;
  virtual ~WImage() = 0;

  static constexpr int Depth() {
    constexpr bool kSigned = std::is_integral_v<T> && std::is_signed_v<T>;
    return static_cast<int>(8 * sizeof(T) | (kSigned ? 0x80000000u : 0));
  }

  // Whether there is no image at all, not even one of 0 x 0 pixels.
  bool IsNull() const { return image_ == nullptr; }
  int Width() const { return IsNull() ? 0 : image_->width; }
  int Height() const { return IsNull() ? 0 : image_->height; }
  int Channels() const { return IsNull() ? 0 : image_->nChannels; }
  int WidthStep() const { return IsNull() ? 0 : image_->widthStep; }
  const T* ImageData() const { return IsNull() ? nullptr : Row(0); }
  T* ImageData() { return IsNull() ? nullptr : Row(0); }

  // Pixel x begins at value x * Channels().
  const T* Row(int y) const {
    return reinterpret_cast<const T*>(image_->imageData +
                                      ptrdiff_t{image_->widthStep} * y);
  }
  T* Row(int y) { return const_cast<T*>(std::as_const(*this).Row(y)); }

  void SetZero() {
    for (int y = 0; y < Height(); ++y) std::memset(Row(y), 0, RowBytes());
  }

  void CopyFrom(const WImage& src) {
    CHECK_EQ(Width(), src.Width());
    CHECK_EQ(Height(), src.Height());
    CHECK_EQ(Channels(), src.Channels());
    for (int y = 0; y < Height(); ++y) {
      std::memcpy(Row(y), src.Row(y), RowBytes());
    }
  }

 protected:
  WImage() = default;

  WImageHeader* image_ = nullptr;

 private:
  size_t RowBytes() const { return sizeof(T) * Width() * Channels(); }
};

template <typename T>
WImage<T>::~WImage() = default;

template <typename T, int C>
class WImageC : public WImage<T> {
 public:
  ~WImageC() override = 0;
};

template <typename T, int C>
WImageC<T, C>::~WImageC() = default;

template <typename T, int C>
class WImageBufferC final : public WImageC<T, C> {
 public:
  WImageBufferC() = default;
  WImageBufferC(int width, int height) { Allocate(width, height); }
  ~WImageBufferC() override { WImageDataUtil::ReleaseImage(&this->image_); }

  // Leaves the pixels undefined, and is free unless the image grows.
  void Allocate(int width, int height) {
    WImageDataUtil::Allocate(width, height, C, this->Depth(), &this->image_);
  }
};

template <typename T, int C>
class WImageViewC final : public WImageC<T, C> {
 public:
  // Rows are `width_step` bytes apart, or packed when that is not positive.
  WImageViewC(const T* data, int width, int height, int width_step = 0) {
    CheckNotNegative(width, height);
    CHECK(WImageDataUtil::InitImageHeader(width, height, C, this->Depth(),
                                          &header_))
        << "Dimension are too large and result in overflow. width: " << width
        << ", height: " << height << ", channels: " << C;
    header_.imageData = reinterpret_cast<uint8_t*>(const_cast<T*>(data));
    if (width_step > 0) header_.widthStep = width_step;
    this->image_ = &header_;
  }

  // The part of `img` whose top left pixel is in column c, row r.
  WImageViewC(const WImageC<T, C>& img, int c, int r, int width, int height)
      : WImageViewC(PartAt(&img, c, r, width, height), width, height,
                    img.WidthStep()) {}

  WImageViewC(const WImageViewC& other)
      : WImageC<T, C>(), header_(other.header_) {
    this->image_ = &header_;
  }
  WImageViewC& operator=(const WImageViewC& other) {
    header_ = other.header_;
    return *this;
  }

 private:
  static void CheckNotNegative(int width, int height) {
    CHECK(width >= 0 && height >= 0)
        << "Negative size: width: " << width << ", height: " << height
        << ", channels: " << C;
  }

  static const T* PartAt(const WImageC<T, C>* img, int64_t c, int64_t r,
                         int width, int height) {
    CheckNotNegative(width, height);
    CHECK_LE(0, c);
    CHECK_LE(0, r);
    CHECK_LE(c + width, img->Width());
    CHECK_LE(r + height, img->Height());
    return img->IsNull() ? nullptr : img->Row(r) + C * c;
  }

  WImageHeader header_;
};

#endif  // IMAGE_WIMAGE_WIMAGE_H_
