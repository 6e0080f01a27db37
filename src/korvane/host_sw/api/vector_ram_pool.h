#ifndef KORVANE_HOST_SW_API_VECTOR_RAM_POOL_H_
#define KORVANE_HOST_SW_API_VECTOR_RAM_POOL_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/ram_image.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace imx_internal {

// The images with which jobs tell processors their parameters, made in advance
// so that no job has to get memory:
//
//   VectorRamImage* image = pool->Acquire(timeout);
//   if (image == nullptr) return IMX_FAILURE;
//   Fill(image->GetHostDescription());
//   if (pool->Commit(&image, hal) == IMX_SUCCESS) Upload(*image);
//   pool->Release(image);
//
// Jobs whose images are equal share one, which is copied to the device once.
// Any thread may call.
class VectorRamPool {
 public:
  // Null if there is not enough memory.
  static std::unique_ptr<VectorRamPool> Create(
      const MemoryAllocator& allocator,
      const common::hardware::StencilProcessorDescription& stp,
      size_t num_images);

  // A locked image full of zeros, the one that was freed last. Null if there is
  // none in time.
  VectorRamImage* Acquire(absl::Duration timeout);
  // Unlocks the image and sees to it that the device has it, or else an equal
  // one: then the caller's is freed in exchange.
  ImxError Commit(VectorRamImage** image, imx_hal::HalInterface* hal);
  void Release(VectorRamImage* image);

 private:
  struct Entry {
    std::unique_ptr<VectorRamImage> image;
    int32_t num_users = 0;
    // Of what the device has; nothing as long as that is being written.
    std::optional<uint64_t> hash;
  };

  explicit VectorRamPool(std::vector<Entry> entries);

  Entry& Find(const VectorRamImage* image) ABSL_SHARED_LOCKS_REQUIRED(mutex_);
  // The device has the same bytes there.
  Entry* FindEqual(const VectorRamImage& image, uint64_t hash)
      ABSL_SHARED_LOCKS_REQUIRED(mutex_);
  void RemoveUser(Entry* entry) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  absl::Mutex mutex_;
  std::vector<Entry> entries_ ABSL_GUARDED_BY(mutex_);
  std::vector<Entry*> free_ ABSL_GUARDED_BY(mutex_);  // Used from the back.
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_VECTOR_RAM_POOL_H_
