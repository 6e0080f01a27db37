/*
 * Manages the memory behind a pixel plane, either its own array or a view of someone else's, and
 * copies and fills pixels row by row. New memory enters through Allocate or SetBuffer, and both
 * ask ReadyForOtherMemory first, so an owner must be released before it can point elsewhere; a
 * move carries over all fields instead. Deallocate drops an owned array but keeps the size, so
 * code that needs pixels has to test data as well.
 */
#include "wireless/android/camera/common/plane.h"

#include <algorithm>
#include <limits>

#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace {

// More than any allocator grants if the true number does not fit.
size_t ElementCount(int32_t stride, int32_t height, int channels) {
  constexpr size_t kMax = std::numeric_limits<size_t>::max();
  // Allocate lets in positive sizes only, so the product of two 31-bit factors fits into 64 bits.
  // The channels are checked by division, because multiplying first could wrap round to a small
  // count that new would grant.
  const uint64_t pixels = static_cast<uint64_t>(stride) * height;
  return pixels > kMax / channels ? kMax : pixels * channels;
}

}  // namespace

template <typename T, int C>
Plane<T, C>::Plane(int32_t width, int32_t height) {
  if (!Allocate(width, height)) LOG(FATAL) << "failed to construct Plane";
  Fill(Pixel());
}

template <typename T, int C>
Plane<T, C>::Plane(T* data, int32_t width, int32_t height, int32_t stride) {
  if (!SetBuffer(data, width, height, stride)) {
    LOG(FATAL) << "failed to construct Plane with user buffer";
  }
}

template <typename T, int C>
Plane<T, C>::Plane(const Plane& other) {
  other.CopyTo(this);
}

template <typename T, int C>
Plane<T, C>& Plane<T, C>::operator=(const Plane& other) {
  // A sub-plane keeps the data pointer of its whole, so this also catches a plane and its own
  // part. Two empty planes pass.
  if (data != nullptr && data == other.data) LOG(FATAL) << "Shared buffers.";
  if (Size() != other.Size()) Deallocate();
  // Without memory in the source CopyTo copies nothing, and this plane has to become empty too,
  // even if it kept its pixels because the sizes agreed.
  if (!other.CopyTo(this)) Resize(0, 0);
  return *this;
}

template <typename T, int C>
Plane<T, C>& Plane<T, C>::operator=(Plane&& other) noexcept {
  if (data != nullptr && data == other.data) LOG(FATAL) << "Shared buffers.";
  Deallocate();
  TakeFieldsOf(&other);
  return *this;
}

template <typename T, int C>
bool Plane<T, C>::Allocate(int32_t width, int32_t height, int32_t stride) {
  if (height < 1 || width < 1 || stride < width) {
    LOG(ERROR) << "The target stride is smaller than the scanline width";
    return false;
  }
  if (!ReadyForOtherMemory()) return false;
  // If new throws, no field has been written yet and the plane is as before.
  data = new T[ElementCount(stride, height, C)];
  owns_memory = true;
  this->width = width;
  this->height = height;
  this->stride = stride;
  offset = 0;
  bounds = {0, 0, width, height};
  return true;
}

template <typename T, int C>
bool Plane<T, C>::SetBuffer(T* data, int32_t width, int32_t height,
                            int32_t stride) {
  if (!ReadyForOtherMemory()) return false;
  this->data = data;
  owns_memory = false;
  this->width = width;
  this->height = height;
  this->stride = stride;
  offset = 0;
  bounds = {0, 0, width, height};
  return true;
}

template <typename T, int C>
void Plane<T, C>::Deallocate() {
  if (!owns_memory) return;
  delete[] data;
  data = nullptr;
  owns_memory = false;
}

template <typename T, int C>
bool Plane<T, C>::Resize(int32_t width, int32_t height) {
  if (width == 0 && height == 0) {
    Deallocate();
    Clear();
    return true;
  }
  if (data != nullptr && Size() == Vector2_32i{width, height}) return true;
  LOG(WARNING) << "Memory re-allocation.";
  // An impossible size must not cost the pixels; Allocate refuses it.
  if (width > 0 && height > 0) Deallocate();
  return Allocate(width, height);
}

template <typename T, int C>
bool Plane<T, C>::SubPlane(int32_t x, int32_t y, int32_t width, int32_t height,
                           Plane* out) const {
  // Subtracting keeps huge sizes from overflowing: with x = 1 and width = 2147483647 in a plane 10
  // wide, x + width would overflow, while 10 - width is merely negative.
  if (x < 0 || y < 0 || width < 1 || height < 1 || x > this->width - width ||
      y > this->height - height) {
    return false;
  }
  if (data == nullptr) return false;
  // `out` may be this very plane.
  const int32_t first_pixel = Index(x, y);
  // The whole plane seen from the part's corner: cutting at (2, 3) from 10 x 8 gives left -2, top
  // -3, right 8, bottom 5.
  const PixelBox domain = {bounds.left - x, bounds.top - y, bounds.right - x,
                           bounds.bottom - y};
  // SetBuffer resets offset and bounds, so they are set after it.
  if (!out->SetBuffer(data, width, height, stride)) return false;
  out->offset = first_pixel;
  out->bounds = domain;
  return true;
}

template <typename T, int C>
bool Plane<T, C>::CopyTo(Plane* dst) const {
  // An empty plane is refused like any other size below one pixel.
  if (data == nullptr) return dst->Allocate(0, 0);
  const bool fits = dst->data != nullptr && dst->Size() == Size();
  if (!fits && !dst->Allocate(width, height)) return false;
  // Row by row, as the strides may differ; pixels between width and stride stay untouched.
  for (int32_t y = 0; y < height; ++y) {
    std::copy_n(Row(y), static_cast<ptrdiff_t>(width) * C, dst->Row(y));
  }
  return true;
}

template <typename T, int C>
void Plane<T, C>::Fill(const Pixel& value) {
  if (data == nullptr || height < 1) return;
  std::fill_n(&At(0, 0), width, Pixel(value));
  // Copying whole rows is several times as fast as writing pixels.
  for (int32_t y = 1; y < height; ++y) {
    std::copy_n(Row(0), static_cast<ptrdiff_t>(width) * C, Row(y));
  }
}

// Whether the plane may turn to other memory than it has now.
template <typename T, int C>
bool Plane<T, C>::ReadyForOtherMemory() const {
  // Turning elsewhere would lose the pointer needed to delete an owned array. A view has nothing
  // to delete, so a warning is enough.
  if (owns_memory) {
    LOG(ERROR) << "Plane still owns a chunk of memory. Please deallocate!";
    return false;
  }
  if (data != nullptr) {
    LOG(WARNING) << "previously pointed to a chunk of memory. Now "
                    "pointing to a different chunk";
  }
  return true;
}

template <typename T, int C>
void Plane<T, C>::TakeFieldsOf(Plane* other) {
  // This plane must own nothing by now, as its pointer is overwritten. Clearing the other one
  // leaves a single owner to delete the array.
  data = other->data;
  owns_memory = other->owns_memory;
  width = other->width;
  height = other->height;
  stride = other->stride;
  offset = other->offset;
  bounds = other->bounds;
  other->Clear();
}

// Forgets the memory without releasing it.
template <typename T, int C>
void Plane<T, C>::Clear() {
  data = nullptr;
  owns_memory = false;
  width = height = stride = offset = 0;
  bounds = {};
}

template class Plane<uint8_t, 1>;
template class Plane<uint8_t, 2>;
template class Plane<uint8_t, 3>;
template class Plane<uint8_t, 4>;
template class Plane<int16_t, 1>;
template class Plane<int16_t, 2>;
template class Plane<int16_t, 3>;
template class Plane<float, 1>;
template class Plane<float, 2>;
template class Plane<float, 3>;
template class Plane<float, 4>;
template class Plane<double, 1>;
template class Plane<double, 2>;

}  // namespace common
}  // namespace wireless_android_camera
