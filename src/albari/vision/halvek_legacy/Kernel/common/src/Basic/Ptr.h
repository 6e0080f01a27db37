#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PTR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PTR_H_

#include <atomic>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Counts who holds an object on the heap, from any thread. A new object counts
// its creator, and a copy is a new object.
class ert_RefCounter {
 public:
  ert_RefCounter() = default;
  ert_RefCounter(const ert_RefCounter&) noexcept {}
  ert_RefCounter& operator=(const ert_RefCounter&) { return *this; }
  virtual ~ert_RefCounter() = default;

  void hold() { refCount.fetch_add(1, std::memory_order_relaxed); }
  // True for the last one, who has to destroy the object.
  bool letGo() {
    // A single holder has nobody to agree with, which saves most of the time.
    return refCount.load(std::memory_order_acquire) == 1 ||
           refCount.fetch_sub(1, std::memory_order_acq_rel) == 1;
  }

  std::atomic<int32> refCount{1};
};

// Shares an object with other pointers. The last to let go destroys it.
//
//   ert_TmplPtr<ebs_String> key;
//   key.create();          // The only holder of a new string.
//   key.adopt(new ...);    // The only holder of what was made for it.
//   key = other;           // One more holder of what another pointer holds.
template <typename T>
class ert_TmplPtr {
 public:
  ert_TmplPtr() = default;
  ert_TmplPtr(const ert_TmplPtr& ptrA) { *this = ptrA.objectPtr; }
  ert_TmplPtr(ert_TmplPtr&& ptrA) noexcept
      : objectPtr(std::exchange(ptrA.objectPtr, nullptr)) {}
  // Holds the object beside its creator.
  explicit ert_TmplPtr(T* objectPtrA) { *this = objectPtrA; }
  ~ert_TmplPtr() { release(); }

  ert_TmplPtr& operator=(const ert_TmplPtr& ptrA) {
    return *this = ptrA.objectPtr;
  }
  ert_TmplPtr& operator=(T* objectPtrA) {
    if (objectPtrA == objectPtr) return *this;
    if (objectPtrA != nullptr) objectPtrA->hold();
    adopt(objectPtrA);
    return *this;
  }

  void adopt(T* newObjectPtrA) {
    release();
    objectPtr = newObjectPtrA;
  }
  void create() { adopt(new T); }
  void release() {
    T* const released = std::exchange(objectPtr, nullptr);
    if (released != nullptr && released->letGo()) delete released;
  }

  T& operator*() const { return *objectPtr; }
  T* operator->() const { return objectPtr; }
  explicit operator bool() const { return objectPtr != nullptr; }

  T* objectPtr = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PTR_H_
