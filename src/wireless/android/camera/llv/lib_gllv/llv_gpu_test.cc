#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"

#include <atomic>
#include <cstdint>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// An address to pass on.
void* Address(uintptr_t number) { return reinterpret_cast<void*>(number); }

struct Layout {
  // In pixels, whatever their size.
  int32_t stride;
  // In bytes, or -1 if the buffer would be too large.
  int32_t size;
};

Layout GetLayout(int32_t width, int32_t height, int32_t format) {
  Layout layout;
  GpuBufferStrideAndSize(width, height, format, &layout.stride, &layout.size);
  return layout;
}

TEST(LlvGpuTest, WorksOnTheHeapWithoutTheLibrary) {
  // Has to exist before the load, whose error it catches.
  base::LogCapture log;
  LoadGpuLlvLibrary();
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("Error loading libzenv_llv_gpu.so ")));
  EXPECT_FALSE(IsGpuLlvAvailable());

  // Without a library the rows are not padded: 100 * 10 pixels of 2 bytes make 2000.
  const Layout layout = GetLayout(100, 10, kGpuLaplaceLevel);
  EXPECT_EQ(layout.stride, 100);
  EXPECT_EQ(layout.size, 2000);
  for (const auto allocate : {GpuLlvMemAlloc, GpuLlvGpuMemAlloc}) {
    char* const buffer = static_cast<char*>(
        allocate(layout.size, 100, 10, kGpuLaplaceLevel, layout.stride, 10));
    ASSERT_NE(buffer, nullptr);
    // Touches the last byte, so a buffer that is too short can show up in a memory checker.
    buffer[layout.size - 1] = 1;
    GpuLlvMemFree(buffer);
    // A size of -1 is what GpuBufferStrideAndSize gives for a layout that is too large, so it can
    // be passed on and ends in a null pointer.
    EXPECT_EQ(allocate(-1, 1, 1, kGpuLaplaceLevel, 1, 1), nullptr);
  }
  EXPECT_EQ(GpuLlvGaussUp(Address(1), kGpuGauss3x3, Address(2), 0), 0);
  GpuLlvWaitFinish();
  UnloadGpuLlvLibrary();
}

TEST(LlvGpuTest, IsOpenFromTheFirstEngineToTheLast) {
  LlvGpuStandin gpu;
  UnloadGpuLlvLibrary();  // Nothing to do.
  LoadGpuLlvLibrary();
  // The second load only counts: a single GLlvInit is logged below.
  LoadGpuLlvLibrary();
  EXPECT_TRUE(IsGpuLlvAvailable());
  EXPECT_THAT(gpu.TakeCalls(), ElementsAre("GLlvInit"));

  UnloadGpuLlvLibrary();
  EXPECT_TRUE(IsGpuLlvAvailable());
  EXPECT_THAT(gpu.TakeCalls(), IsEmpty());
  UnloadGpuLlvLibrary();
  EXPECT_FALSE(IsGpuLlvAvailable());
  // Once closed, a call returns 0 and reaches nothing, so only GLlvDeinit is in the list.
  EXPECT_EQ(GpuLlvFlush(Address(1)), 0);
  EXPECT_THAT(gpu.TakeCalls(), ElementsAre("GLlvDeinit"));

  // The count starts anew, and the library can be initialized again.
  LoadGpuLlvLibrary();
  EXPECT_TRUE(IsGpuLlvAvailable());
  UnloadGpuLlvLibrary();
  EXPECT_THAT(gpu.TakeCalls(), ElementsAre("GLlvInit", "GLlvDeinit"));
}

// Between its own load and unload, an engine must find the library available whatever the other
// three threads do. The threads only count misses, and the test checks the sum after all have
// ended.
TEST(LlvGpuTest, EnginesComeAndGoOnSeveralThreads) {
  const LlvGpuStandin gpu;
  std::vector<std::thread> threads;
  std::atomic<int> missed = 0;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int engine = 0; engine < 1000; ++engine) {
        LoadGpuLlvLibrary();
        if (!IsGpuLlvAvailable()) ++missed;
        UnloadGpuLlvLibrary();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(missed, 0);
  EXPECT_FALSE(IsGpuLlvAvailable());
}

TEST(LlvGpuTest, StaysAwayFromEnginesThatBeganWithoutIt) {
  LoadGpuLlvLibrary();
  // Comes from the heap, as no library is open yet.
  void* const buffer = GpuLlvMemAlloc(1, 1, 1, kGpuGaussLevel, 1, 1);
  LlvGpuStandin gpu;
  // One engine is still alive, so this load must not switch to the library that has appeared.
  // Otherwise the buffer from the heap would be freed by GLlvMemFree.
  LoadGpuLlvLibrary();
  EXPECT_FALSE(IsGpuLlvAvailable());
  GpuLlvMemFree(buffer);
  UnloadGpuLlvLibrary();
  UnloadGpuLlvLibrary();
  EXPECT_THAT(gpu.TakeCalls(), IsEmpty());
}

TEST(LlvGpuTest, RefusesALibraryWithoutANeededFunction) {
  LlvGpuStandin gpu(LlvGpuStandin::kWithoutWaitFinish);
  base::LogCapture log;
  LoadGpuLlvLibrary();
  EXPECT_FALSE(IsGpuLlvAvailable());
  EXPECT_EQ(GpuLlvFlush(Address(1)), 0);
  UnloadGpuLlvLibrary();
  // Not even GLlvInit is called, so the functions are looked up before anything is started.
  EXPECT_THAT(gpu.TakeCalls(), IsEmpty());
  EXPECT_THAT(log.Errors(), ElementsAre("GLlvWaitFinish load failed"));
}

TEST(LlvGpuTest, DoesWithoutTheChromaFilter) {
  LlvGpuStandin gpu(LlvGpuStandin::kWithoutUvFilter);
  base::LogCapture log;
  LoadGpuLlvLibrary();
  EXPECT_TRUE(IsGpuLlvAvailable());
  EXPECT_FALSE(HasGpuLlvUVWienerFilter());
  EXPECT_EQ(GpuLlvProfiledUVWienerFilter(Address(1), Address(2), Address(3),
                                         Address(4), 5, 6, 7, 8, 9, 10,
                                         Address(11), Address(12), 13),
            0);
  UnloadGpuLlvLibrary();
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("GLlvProfiledUVWienerFilter load failed",
                  "GLlvProfiledUVWienerFilter called but not initialized."));
}

// The numbers rise, so a confused order shows.
TEST(LlvGpuTest, PassesArgumentsAndResultsOn) {
  LlvGpuStandin gpu;
  LoadGpuLlvLibrary();
  // Drops the GLlvInit of the load.
  gpu.TakeCalls();
  const auto a = Address;

  // The heap chooses the address, so the check below compares only the start of the GLlvMemFree
  // entries.
  GpuLlvMemFree(GpuLlvMemAlloc(64, 2, 3, 4, 5, 6));
  GpuLlvMemFree(GpuLlvGpuMemAlloc(64, 2, 3, 4, 5, 6));
  GpuLlvResetBufferPool();
  GpuLlvWaitFinish();
  EXPECT_THAT(
      gpu.TakeCalls(),
      ElementsAre("GLlvMemAlloc 64 2 3 4 5 6", StartsWith("GLlvMemFree "),
                  "GLlvGpuMemAlloc 64 2 3 4 5 6", StartsWith("GLlvMemFree "),
                  "GLlvResetBufferPool", "GLlvWaitFinish"));

  // A braced list is evaluated from left to right, so the calls are logged in the order written
  // here.
  const int32_t results[] = {
      GpuLlvInvalidate(a(1)),
      GpuLlvFlush(a(1)),
      GpuLlvFlushInvalidate(a(1)),
      GpuLlvGaussUp(a(1), 2, a(3), 4),
      GpuLlvLaplaceDown(a(1), a(2), 3, a(4), 5),
      GpuLlvPyramidDown(a(1), a(2), 3, a(4), 5),
      GpuLlvProfiledLaplaceWienerFilter(a(1), a(2), a(3), a(4), 5, 6, 7, 8, 9,
                                        10, 11, 12, 13, a(14), 15),
      GpuLlvProfiledGaussWienerFilter(a(1), a(2), a(3), a(4), 5, 6, 7, 8, 9, 10,
                                      11, a(12), 13),
      GpuLlvProfiledUVWienerFilter(a(1), a(2), a(3), a(4), 5, 6, 7, 8, 9, 10,
                                   a(11), a(12), 13),
      GpuLlvLaplacePassthrough(a(1), a(2), a(3)),
      GpuLlvLapDenoisePyrDown(a(1), a(2), a(3), a(4), a(5), 6, 7, 8, 9, 10, 11,
                              12, 13, 14, 15, a(16), a(17), 18),
      GpuLlvLapDownDenoisePyrDown(a(1), a(2), a(3), a(4), a(5), a(6), 7, 8, 9,
                                  10, 11, 12, 13, 14, 15, 16, a(17), a(18),
                                  19)};
  EXPECT_THAT(results, testing::Each(5));
  EXPECT_THAT(
      gpu.TakeCalls(),
      ElementsAre(
          "GLlvInvalidate 1", "GLlvFlush 1", "GLlvFlushInvalidate 1",
          "GLlvGaussUp 1 2 3 4", "GLlvLaplaceDown 1 2 3 4 5",
          "GLlvPyramidDown 1 2 3 4 5",
          "GLlvProfiledLaplaceWienerFilter 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15",
          "GLlvProfiledGaussWienerFilter 1 2 3 4 5 6 7 8 9 10 11 12 13",
          "GLlvProfiledUVWienerFilter 1 2 3 4 5 6 7 8 9 10 11 12 13",
          "GLlvLaplacePassthrough 1 2 3",
          "GLlvLapDenoisePyrDown 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18",
          "GLlvLapDownDenoisePyrDown 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 "
          "18 19"));
  UnloadGpuLlvLibrary();
}

// A width of 100 is padded to 128, which makes 1280 pixels in 10 rows. The sizes stand for 1.5, 1,
// 2, 4 and 6 bytes per pixel, and the unknown format 99 gets 1.
TEST(LlvGpuTest, LaysBuffersOutAsTheLibraryWants) {
  LlvGpuStandin gpu;
  LoadGpuLlvLibrary();
  const struct {
    int32_t format, size;
  } cases[] = {{kGpuFrame420, 1920},        {kGpuGaussLevel, 1280},
               {kGpuLaplaceLevel, 2560},    {kGpuGradientLevel, 5120},
               {kGpuDisplacementMap, 7680}, {99, 1280}};
  for (const auto& c : cases) {
    const Layout layout = GetLayout(100, 10, c.format);
    EXPECT_EQ(layout.stride, 128);
    EXPECT_EQ(layout.size, c.size) << c.format;
  }
  // The stride becomes 30016, and 30016 * 30000 * 4 = 3601920000 does not fit into an int32_t.
  EXPECT_EQ(GetLayout(30000, 30000, kGpuGradientLevel).size, -1);
  UnloadGpuLlvLibrary();
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
