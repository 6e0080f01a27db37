#ifndef WIRELESS_ANDROID_CAMERA_COMMON_PLANE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_PLANE_H_

#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "base/check.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// A rectangle of pixel coordinates. The right column and the bottom row no
// longer belong to it.
struct PixelBox {
  bool Empty() const { return right <= left || bottom <= top; }
  bool Contains(int32_t x, int32_t y) const {
    return x >= left && x < right && y >= top && y < bottom;
  }

  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;
};

// Something that has a width, a height and a value at every pixel; assigning it
// to a plane evaluates it. Plane arithmetic lives in plane_expression.h.
template <typename Expression>
struct PlaneExpression {
  const Expression& Self() const {
    return static_cast<const Expression&>(*this);
  }
};

// A rectangle of pixels, each of C interleaved values, that owns its memory or
// looks into someone else's:
//
//   Plane<uint8_t, 1> luma(1920, 1080);
//   Plane<uint8_t, 1> face;
//   if (luma.SubPlane(600, 200, 256, 256, &face)) face.Fill(0);
//
// A view writes through to its owner and must not outlive it. Threads may read
// a plane together; a writer needs it alone.
//
// Members that are not defined here exist for the element types listed at the
// end of plane.cc.
template <typename T, int C>
class Plane {
 public:
  static constexpr int kChannels = C;
  using Element = T;
  // A plain T for one channel.
  using Pixel = std::conditional_t<C == 1, T, Vector<T, C>>;

  Plane() = default;
  // All pixels are zero.
  Plane(int32_t width, int32_t height);
  // A view of the caller's buffer. `stride` counts pixels.
  Plane(T* data, int32_t width, int32_t height, int32_t stride);
  Plane(T* data, int32_t width, int32_t height)
      : Plane(data, width, height, width) {}

  // The copy owns its pixels, also when `other` is a view.
  Plane(const Plane& other);
  Plane(Plane&& other) noexcept { TakeFieldsOf(&other); }
  ~Plane() { Deallocate(); }

  // Copies the pixels: into the memory at hand if the size is the same, so that
  // a view passes them on to its owner, otherwise into new memory. Fatal
  // between planes on the same buffer.
  Plane& operator=(const Plane& other);
  // Takes over the memory: a view that is given a temporary leaves its owner.
  Plane& operator=(Plane&& other) noexcept;

  template <typename Expression>
  Plane& operator=(const PlaneExpression<Expression>& expression) {
    Evaluate(expression.Self());
    return *this;
  }

  // Gives the plane memory of its own, which starts with arbitrary content.
  // Refuses, changing nothing, while the plane already owns some.
  [[nodiscard]] bool Allocate(int32_t width, int32_t height, int32_t stride);
  [[nodiscard]] bool Allocate(int32_t width, int32_t height) {
    return Allocate(width, height, width);
  }

  // Makes the plane a view of the caller's buffer. Refuses, changing nothing,
  // while the plane owns memory.
  bool SetBuffer(T* data, int32_t width, int32_t height, int32_t stride);

  // Releases owned memory; a view stays as it is. The size is kept.
  void Deallocate();

  // Keeps the pixels if the size is the same already. 0 x 0 empties the plane.
  bool Resize(int32_t width, int32_t height);

  // Makes `out` a view of a part of this plane. Refuses, leaving `out` alone,
  // unless the part lies within this plane and `out` owns no memory.
  [[nodiscard]] bool SubPlane(int32_t x, int32_t y, int32_t width,
                              int32_t height, Plane* out) const;

  // Writes into the memory of `dst` if that has the same size, otherwise gives
  // it memory of its own; false if it already owns some of another size.
  bool CopyTo(Plane* dst) const;

  void Fill(const Pixel& value);
  // Sets every channel to `value`.
  template <int N = C, std::enable_if_t<(N > 1), int> = 0>
  void Fill(T value) {
    Pixel pixel;
    for (int c = 0; c < C; ++c) pixel[c] = value;
    Fill(pixel);
  }

  int32_t Width() const { return width; }
  int32_t Height() const { return height; }
  Vector2_32i Size() const { return {width, height}; }

  // How far the memory reaches around pixel (0, 0). It is the plane itself,
  // except for a sub-plane, which knows the whole plane that it was cut from.
  const PixelBox& Domain() const { return bounds; }

  // The first element of a row.
  T* Row(int32_t y) { return data + C * Index(0, y); }
  const T* Row(int32_t y) const { return data + C * Index(0, y); }

  Pixel& At(int32_t x, int32_t y) {
    return *reinterpret_cast<Pixel*>(data + C * Index(x, y));
  }
  const Pixel& At(int32_t x, int32_t y) const {
    return *reinterpret_cast<const Pixel*>(data + C * Index(x, y));
  }

  T* data = nullptr;
  bool owns_memory = false;
  int32_t width = 0;
  int32_t height = 0;
  int32_t stride = 0;  // In pixels, neither bytes nor elements.
  int32_t offset = 0;  // Of pixel (0, 0) from `data`, in pixels.
  PixelBox bounds;

 private:
  static_assert(sizeof(Pixel) == C * sizeof(T) && alignof(Pixel) == alignof(T),
                "a pixel is C elements in a row");

  ptrdiff_t Index(int32_t x, int32_t y) const {
    return offset + static_cast<ptrdiff_t>(y) * stride + x;
  }

  bool ReadyForOtherMemory() const;
  void TakeFieldsOf(Plane* other);
  void Clear();

  // The operands of the expression may include this plane.
  template <typename Expression>
  void Evaluate(const Expression& expr) {
    const bool same_size = width == expr.Width() && height == expr.Height();
    Plane previous;  // Operands may be views of its memory.
    if (!same_size || (data == nullptr && width > 0)) {
      if (owns_memory) previous.TakeFieldsOf(this);
      CHECK(Allocate(expr.Width(), expr.Height()))
          << "memory allocation fails at image assignment.";
    }
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) At(x, y) = expr.At(x, y);
    }
  }
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_PLANE_H_
