/*
 * Checks the tracked allocator's bookkeeping: a live block counts its requested bytes plus
 * kOverhead, and releasing it takes the same amount off again. Most tests use an allocator of
 * their own, so absolute counts hold; the last one goes through the process-wide instance and
 * compares with a starting value.
 */
#include "pellux/base/image_allocator.h"

#include <cstring>

#include "gtest/gtest.h"

namespace pellux {
namespace {

constexpr int64_t kOverhead = TrackedImageAllocator::kOverhead;

TEST(TrackedImageAllocatorTest, BlocksAreAlignedWritableAndCounted) {
  TrackedImageAllocator allocator;
  for (const size_t bytes : {0, 1, 63, 64, 100, 100000}) {
    void* const samples = allocator.RawAllocate(bytes);
    ASSERT_NE(samples, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(samples) % 64, 0u);
    memset(samples, 0xff, bytes);
    EXPECT_EQ(allocator.bytes_in_use(),
              static_cast<int64_t>(bytes) + kOverhead);
    // The count must return to 0 despite this wrong size, so it can't be derived from the
    // argument.
    allocator.RawDeallocate(samples, SIZE_MAX);
    EXPECT_EQ(allocator.bytes_in_use(), 0);
  }
  // Blocks lived one at a time, so the peak is the largest one and not the sum.
  EXPECT_EQ(allocator.peak_bytes_in_use(), 100000 + kOverhead);
  allocator.RawDeallocate(nullptr, 0);
}

TEST(TrackedImageAllocatorTest, FailureIsReportedAndNotCounted) {
  TrackedImageAllocator allocator([](size_t) -> void* { return nullptr; });
  testing::internal::CaptureStdout();
  EXPECT_EQ(allocator.RawAllocate(100), nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "ERROR: RawAllocate: TImage tracked memory allocation (" +
                std::to_string(100 + kOverhead) + " bytes) failed!\n");
  EXPECT_EQ(allocator.bytes_in_use(), 0);
  EXPECT_EQ(allocator.peak_bytes_in_use(), 0);
}

TEST(TrackedImageAllocatorTest, SizeThatLeavesNoRoomForTheHeaderFails) {
  TrackedImageAllocator allocator;
  EXPECT_EQ(allocator.RawAllocate(SIZE_MAX), nullptr);
  // The smallest request that overflows: adding kOverhead gives SIZE_MAX + 1, which wraps to 0.
  EXPECT_EQ(allocator.RawAllocate(SIZE_MAX - kOverhead + 1), nullptr);
  EXPECT_EQ(allocator.bytes_in_use(), 0);
}

TEST(TrackedImageAllocatorTest, ImagesShareTheProcessesAllocator) {
  // Other code in the process may hold samples already, so only the difference counts.
  const int64_t before = TrackedImageAllocator::Get()->bytes_in_use();
  void* const samples = AllocateImageSamples(10);
  EXPECT_EQ(TrackedImageAllocator::Get()->bytes_in_use(),
            before + 10 + kOverhead);
  ReleaseImageSamples(samples);
  EXPECT_EQ(TrackedImageAllocator::Get()->bytes_in_use(), before);
}

}  // namespace
}  // namespace pellux
