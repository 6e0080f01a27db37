/*
 * Lends out a fixed set of images and lets jobs with equal contents share one. An entry is in
 * free_ exactly while it has no users. Its hash stays when it is freed, so a later Commit can take
 * it up again without a copy, until Acquire hands it out for new contents. The mutex guards this
 * bookkeeping but is not held while an image is hashed or copied to the device.
 */
#include "korvane/host_sw/api/vector_ram_pool.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

#include "absl/hash/hash.h"
#include "absl/memory/memory.h"
#include "base/check.h"
#include "base/log.h"

namespace imx_internal {
namespace {

std::string_view BytesOf(const VectorRamImage& image) {
  ImxDeviceBuffer& buffer = *image.ram().buffer();
  return {reinterpret_cast<const char*>(buffer.Map()), buffer.size()};
}

}  // namespace

std::unique_ptr<VectorRamPool> VectorRamPool::Create(
    const MemoryAllocator& allocator,
    const common::hardware::StencilProcessorDescription& stp,
    size_t num_images) {
  std::vector<Entry> entries(num_images);
  for (Entry& entry : entries) {
    entry.image = VectorRamImage::Create(allocator, stp);
    if (entry.image == nullptr) return nullptr;
  }
  return absl::WrapUnique(new VectorRamPool(std::move(entries)));
}

VectorRamPool::VectorRamPool(std::vector<Entry> entries)
    : entries_(std::move(entries)) {
  // The free list points into entries_, so that vector must never grow or shrink after this.
  for (Entry& entry : entries_) free_.push_back(&entry);
}

VectorRamImage* VectorRamPool::Acquire(absl::Duration timeout) {
  absl::MutexLock lock(&mutex_);
  const auto is_any_free = [this]() ABSL_SHARED_LOCKS_REQUIRED(mutex_) {
    return !free_.empty();
  };
  if (!mutex_.AwaitWithTimeout(absl::Condition(&is_any_free), timeout)) {
    LOG(ERROR) << "Timed out waiting for a VRAM buffer";
    return nullptr;
  }
  Entry& entry = *free_.back();
  RamImage& ram = entry.image->ram();
  // The entry is still in the free list here, so a failure loses nothing.
  if (ram.Lock() != IMX_SUCCESS) return nullptr;
  free_.pop_back();
  entry.num_users = 1;
  // The old contents are erased next, so no Commit may find them any more.
  entry.hash.reset();
  std::memset(ram.bytes().data(), 0, ram.bytes().size());
  ram.buffer()->MarkOnHost();
  return entry.image.get();
}

ImxError VectorRamPool::Commit(VectorRamImage** image,
                               imx_hal::HalInterface* hal) {
  // Until it is committed, only the caller knows it.
  RamImage& ram = (*image)->ram();
  ram.Unlock();
  const uint64_t hash = absl::HashOf(BytesOf(**image));
  {
    absl::MutexLock lock(&mutex_);
    if (Entry* const equal = FindEqual(**image, hash)) {
      // An equal image without users still waits in the free list and must leave it, or Acquire
      // could give it away while it is in use.
      if (equal->num_users++ == 0) {
        free_.erase(std::find(free_.begin(), free_.end(), equal));
      }
      // This needs the caller's own image, so it must come before the pointer is exchanged.
      RemoveUser(&Find(*image));
      *image = equal->image.get();
      return IMX_SUCCESS;
    }
  }
  if (ram.CopyToDevice(hal) != IMX_SUCCESS) {
    LOG(ERROR) << "IMX Validation failed: "
                  "device_buffer->CopyHostToDevice(nullptr, device)";
    return IMX_FAILURE;
  }
  absl::MutexLock lock(&mutex_);
  // Only now may others share the image: with a hash set before the copy, they could use it before
  // the device has the bytes. After a failed copy there is none, and the caller still has to
  // release the image.
  Find(*image).hash = hash;
  return IMX_SUCCESS;
}

void VectorRamPool::Release(VectorRamImage* image) {
  absl::MutexLock lock(&mutex_);
  RemoveUser(&Find(image));
}

VectorRamPool::Entry& VectorRamPool::Find(const VectorRamImage* image) {
  const auto found =
      std::find_if(entries_.begin(), entries_.end(),
                   [image](const Entry& e) { return e.image.get() == image; });
  CHECK(found != entries_.end()) << "No image of this pool";
  return *found;
}

VectorRamPool::Entry* VectorRamPool::FindEqual(const VectorRamImage& image,
                                               uint64_t hash) {
  const auto found =
      std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) {
        // Different bytes can have the same hash, so they are compared as well. The hash spares
        // that work for most entries, and one without a hash never matches.
        return entry.hash == hash && BytesOf(*entry.image) == BytesOf(image);
      });
  return found != entries_.end() ? &*found : nullptr;
}

void VectorRamPool::RemoveUser(Entry* entry) {
  CHECK_GT(entry->num_users, 0);
  if (--entry->num_users == 0) free_.push_back(entry);
}

}  // namespace imx_internal
