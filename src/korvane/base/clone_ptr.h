#ifndef KORVANE_BASE_CLONE_PTR_H_
#define KORVANE_BASE_CLONE_PTR_H_

#include <memory>
#include <utility>

namespace base {

// Owns an object of a class family and copies it with the pointer, so that a
// struct with such a member stays a plain value:
//
//   base::clone_ptr<Topology> topology = std::make_unique<Ring>(9);
//   base::clone_ptr<Topology> copy = topology;  // Another ring.
//
// T::Clone() returns a std::unique_ptr<T> to a new object of the same class.
template <typename T>
class clone_ptr {
 public:
  clone_ptr() = default;
  template <typename U>
  clone_ptr(std::unique_ptr<U> object) : object_(std::move(object)) {}

  clone_ptr(const clone_ptr& other)
      : object_(other ? other->Clone() : nullptr) {}
  clone_ptr(clone_ptr&&) = default;
  clone_ptr& operator=(const clone_ptr& other) {
    return *this = clone_ptr(other);
  }
  clone_ptr& operator=(clone_ptr&&) = default;

  T* get() const { return object_.get(); }
  T& operator*() const { return *object_; }
  T* operator->() const { return object_.get(); }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  std::unique_ptr<T> object_;
};

}  // namespace base

#endif  // KORVANE_BASE_CLONE_PTR_H_
