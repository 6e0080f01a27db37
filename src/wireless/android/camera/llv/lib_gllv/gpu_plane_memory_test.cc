/*
 * Checks the layout, the allocating calls and the refusals of the plane memory, both on the heap
 * and with a fake GPU library that records its calls.
 */
#include "wireless/android/camera/llv/lib_gllv/gpu_plane_memory.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Plane;
using testing::Each;
using testing::ElementsAre;
using testing::StartsWith;

TEST(GpuPlaneMemoryTest, UsesTheHeapWithoutGpu) {
  GpuPlaneMemory memory;
  Plane<int16_t, 3> map;
  ASSERT_TRUE(memory.Allocate(30, 20, &map));
  EXPECT_EQ(map.Size(), (common::Vector2_32i{30, 20}));
  // The heap asks for no alignment, so the stride equals the width.
  EXPECT_EQ(map.stride, 30);
  map.Fill(1);
}

TEST(GpuPlaneMemoryTest, TakesWhatTheGpuWants) {
  LlvGpuStandin gpu;
  LoadGpuLlvLibrary();
  // Drops the calls made while loading, so that the next look shows only the allocations.
  gpu.TakeCalls();
  {
    // The inner scope ends the memory's life before the library is unloaded, as its frees must
    // still go there.
    GpuPlaneMemory shared, mostly_gpu(GpuPlaneMemory::kMostlyGpu);
    Plane<uint8_t, 1> gauss;
    Plane<int16_t, 1> laplace;
    ASSERT_TRUE(shared.Allocate(30, 20, &gauss));
    ASSERT_TRUE(mostly_gpu.Allocate(70, 20, &laplace));
    // With rows aligned to 64 pixels, 30 becomes 64 and 64 * 20 is 1280 bytes; 70 becomes 128 and
    // 128 * 20 * 2 is 5120.
    EXPECT_EQ(gauss.stride, 64);
    EXPECT_THAT(gpu.TakeCalls(),
                ElementsAre("GLlvMemAlloc 1280 30 20 2 64 20",
                            "GLlvGpuMemAlloc 5120 70 20 3 128 20"));
  }
  const std::vector<std::string> calls = gpu.TakeCalls();
  EXPECT_EQ(calls.size(), 2u);
  EXPECT_THAT(calls, Each(StartsWith("GLlvMemFree ")));
  UnloadGpuLlvLibrary();
}

TEST(GpuPlaneMemoryTest, RefusesWhatNoMemoryCanHold) {
  GpuPlaneMemory memory;
  Plane<int16_t, 1> plane;
  // 32768 * 32768 * 2 bytes are 2^31, just one more than INT32_MAX.
  EXPECT_FALSE(memory.Allocate(1 << 15, 1 << 15, &plane));
  EXPECT_FALSE(memory.Allocate(0, 20, &plane));
  EXPECT_EQ(plane.data, nullptr);
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
