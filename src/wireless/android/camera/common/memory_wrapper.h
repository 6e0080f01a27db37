#ifndef WIRELESS_ANDROID_CAMERA_COMMON_MEMORY_WRAPPER_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_MEMORY_WRAPPER_H_

#include <cstddef>
#include <memory>

namespace wireless_android_camera {
namespace common {

// Owns memory that the elements of a data series live in or point to. The
// series collects the wrappers and destroys them with itself, so that an
// element that it once handed out never dangles before.
class DynamicMemoryWrapper {
 public:
  virtual ~DynamicMemoryWrapper() = default;
};

// Elements, which start as zeros or empty.
template <typename T>
class ArrayMemoryWrapper : public DynamicMemoryWrapper {
 public:
  explicit ArrayMemoryWrapper(size_t count) : elements_(new T[count]()) {}

  T* element(size_t index) { return &elements_[index]; }

 private:
  const std::unique_ptr<T[]> elements_;
};

// A block from aion::Alloc: the pixels of a frame.
class AIonMemoryWrapper : public DynamicMemoryWrapper {
 public:
  explicit AIonMemoryWrapper(void* block) : block_(block) {}
  AIonMemoryWrapper(const AIonMemoryWrapper&) = delete;
  AIonMemoryWrapper& operator=(const AIonMemoryWrapper&) = delete;
  ~AIonMemoryWrapper() override;

 private:
  void* const block_;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_MEMORY_WRAPPER_H_
