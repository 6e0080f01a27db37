/*
 * Wraps each block in a larger raw one, with a Header before the aligned samples that records what
 * to release and how much to subtract. The byte counters change under a mutex, while allocating
 * and releasing happen outside it.
 */
#include "pellux/base/image_allocator.h"

#include <algorithm>

#include "pellux/base/error_report.h"

namespace pellux {
namespace {

constexpr uintptr_t kAlignment = 64;

// Stands directly before the samples.
struct Header {
  size_t bytes;
  size_t raw_bytes;
  void* raw;
};
static_assert(TrackedImageAllocator::kOverhead == kAlignment + sizeof(Header));
static_assert(sizeof(void*) != 4 || TrackedImageAllocator::kOverhead == 76);

Header* HeaderOf(void* samples) { return static_cast<Header*>(samples) - 1; }

void* AlignSamples(void* raw) {
  const uintptr_t first = reinterpret_cast<uintptr_t>(raw) + sizeof(Header);
  // Rounds up to the next multiple of 64. With a 24-byte Header, raw 0x1000 gives 0x1018 and then
  // 0x1040, which leaves room for the Header in front.
  return reinterpret_cast<void*>((first + kAlignment - 1) & ~(kAlignment - 1));
}

}  // namespace

TrackedImageAllocator* TrackedImageAllocator::Get() {
  // Never destroyed, so it can still be used while the process exits.
  static TrackedImageAllocator* const allocator = new TrackedImageAllocator;
  return allocator;
}

void* TrackedImageAllocator::RawAllocate(size_t bytes) {
  const size_t raw_bytes = bytes + kOverhead;
  // A sum that wraps around is smaller than kOverhead.
  const bool fits = raw_bytes >= kOverhead;
  void* const raw = fits ? allocate_(raw_bytes) : nullptr;
  if (raw == nullptr) {
    PrintBaseLibraryError(
        "tracked_image_allocator", __LINE__, __func__,
        "TImage tracked memory allocation (%zu bytes) failed!",
        fits ? raw_bytes : bytes);
    return nullptr;
  }
  CountBytes(raw_bytes);
  void* const samples = AlignSamples(raw);
  *HeaderOf(samples) = {bytes, raw_bytes, raw};
  return samples;
}

void TrackedImageAllocator::RawDeallocate(void* samples, size_t) {
  if (samples == nullptr) return;
  // Copied, because the Header lies in the memory released next.
  const Header header = *HeaderOf(samples);
  release_(header.raw);
  CountBytes(-static_cast<int64_t>(header.raw_bytes));
}

int64_t TrackedImageAllocator::bytes_in_use() const {
  absl::MutexLock lock(&mutex_);
  return bytes_in_use_;
}

int64_t TrackedImageAllocator::peak_bytes_in_use() const {
  absl::MutexLock lock(&mutex_);
  return peak_bytes_in_use_;
}

void TrackedImageAllocator::CountBytes(int64_t bytes) {
  absl::MutexLock lock(&mutex_);
  bytes_in_use_ += bytes;
  peak_bytes_in_use_ = std::max(peak_bytes_in_use_, bytes_in_use_);
}

void* AllocateImageSamples(size_t bytes) {
  return TrackedImageAllocator::Get()->RawAllocate(bytes);
}

void ReleaseImageSamples(void* samples) {
  // The size is not needed, as the Header holds it.
  TrackedImageAllocator::Get()->RawDeallocate(samples, SIZE_MAX);
}

}  // namespace pellux
