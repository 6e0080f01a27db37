#ifndef PELLUX_BASE_IMAGE_ALLOCATOR_H_
#define PELLUX_BASE_IMAGE_ALLOCATOR_H_

#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace pellux {

// Gives memory to the samples of images.
class TImageSampleAllocator {
 public:
  virtual ~TImageSampleAllocator() = default;
  virtual void* RawAllocate(size_t bytes) = 0;
  // `bytes` may be SIZE_MAX if the caller has forgotten.
  virtual void RawDeallocate(void* samples, size_t bytes) = 0;
};

// Hands out blocks for vector instructions, aligned at 64 bytes, and knows how
// much is in use:
//
//   TrackedImageAllocator* const allocator = TrackedImageAllocator::Get();
//   void* const samples = allocator->RawAllocate(width * height);
//   if (samples == nullptr) return false;
//
// Any thread may call. No image asks it for memory yet.
class TrackedImageAllocator : public TImageSampleAllocator {
 public:
  // What a block takes beyond the bytes asked for. It counts as in use.
  static constexpr size_t kOverhead = 64 + 3 * sizeof(void*);

  // The process's allocator.
  static TrackedImageAllocator* Get();

  explicit TrackedImageAllocator(void* (*allocate)(size_t) = &malloc,
                                 void (*release)(void*) = &free)
      : allocate_(allocate), release_(release) {}

  // Null, with a report, if there is not enough memory.
  void* RawAllocate(size_t bytes) override;
  void RawDeallocate(void* samples, size_t bytes) override;

  int64_t bytes_in_use() const;
  int64_t peak_bytes_in_use() const;

 private:
  void CountBytes(int64_t bytes);

  void* (*const allocate_)(size_t);
  void (*const release_)(void*);
  mutable absl::Mutex mutex_;
  int64_t bytes_in_use_ ABSL_GUARDED_BY(mutex_) = 0;
  int64_t peak_bytes_in_use_ ABSL_GUARDED_BY(mutex_) = 0;
};

// Images that name no allocator of their own use these.
void* AllocateImageSamples(size_t bytes);
void ReleaseImageSamples(void* samples);

}  // namespace pellux

#endif  // PELLUX_BASE_IMAGE_ALLOCATOR_H_
