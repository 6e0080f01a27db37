/*
 * Runs the ion functions against a simulated allocator of either kind, and checks both the memory
 * they hand out and what they leave behind. The legacy test takes a buffer from descriptor to
 * handle and flushes it, then forces failures to look for leftover handles. The newer one also
 * checks that calls based on handles are refused.
 */
#include "korvane/host_sw/lib/ion/ion.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/simulator/simulated_ion.h"

namespace korvane {
namespace {

using testing::ElementsAre;

constexpr uint32_t kHeaps = 1;

// Memory that somebody else sees through a descriptor of their own.
void ExpectSharedMemory(int buffer_fd, size_t size) {
  const int other_fd = dup(buffer_fd);
  const auto map = [size](int fd) {
    return static_cast<char*>(
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0));
  };
  char* const mine = map(buffer_fd);
  char* const theirs = map(other_fd);
  ASSERT_NE(mine, MAP_FAILED);
  ASSERT_NE(theirs, MAP_FAILED);
  // Uses the last byte so that the whole length has to be mapped: for 5000 bytes it is byte 4999,
  // beyond a first page of 4096.
  mine[size - 1] = 7;
  EXPECT_EQ(theirs[size - 1], 7);
  munmap(mine, size);
  munmap(theirs, size);
  close(other_fd);
}

TEST(IonTest, OlderKernelsShareHandles) {
  SimulatedIon ion(/*is_legacy=*/true);
  const int fd = ion_open();
  ASSERT_GE(fd, 0);
  EXPECT_TRUE(ion_is_legacy(fd));
  int buffer_fd = -1;
  ASSERT_GE(ion_alloc_fd(fd, 5000, 0, kHeaps, 0, &buffer_fd), 0);
  EXPECT_EQ(ion.CountHandles(), 0);
  ExpectSharedMemory(buffer_fd, 5000);

  ion_user_handle_t handle;
  ASSERT_GE(ion_import(fd, buffer_fd, &handle), 0);
  EXPECT_GE(ion_flush_invalidate(fd, handle), 0);
  EXPECT_EQ(ion.CountFlushes(), 1);
  EXPECT_GE(ion_free(fd, handle), 0);
  EXPECT_EQ(ion.CountHandles(), 0);
  close(buffer_fd);

  const base::LogCapture log;
  ion.SetLimit(1000);
  // 5000 bytes exceed the limit of 1000. The inner ion_alloc and ion_alloc_fd each log the error,
  // hence two messages with -12 for ENOMEM.
  EXPECT_EQ(ion_alloc_fd(fd, 5000, 0, kHeaps, 0, &buffer_fd), -ENOMEM);
  EXPECT_THAT(log.Errors(),
              ElementsAre("ion alloc ioctl failed; ret: -12",
                          "ion alloc(fd) ioctl failed; ret: -12"));
  // The number is that of the legacy share request. 500 bytes fit the limit, so the allocation
  // succeeds and the share fails, after which no handle may be left.
  ion.Fail(0xC0084904, EMFILE);
  EXPECT_EQ(ion_alloc_fd(fd, 500, 0, kHeaps, 0, &buffer_fd), -EMFILE);
  EXPECT_EQ(ion.CountHandles(), 0);
  EXPECT_EQ(ion_close(fd), 0);
}

// Each process takes all kernels for the first one that it met.
TEST(IonTest, NewerKernelsShareDescriptors) {
  base::RunInNewProcess([] {
    SimulatedIon ion(/*is_legacy=*/false);
    const int fd = ion_open();
    EXPECT_FALSE(ion_is_legacy(fd));
    int buffer_fd = -1;
    EXPECT_GE(ion_alloc_fd(fd, 5000, 0, kHeaps, 0, &buffer_fd), 0);
    ExpectSharedMemory(buffer_fd, 5000);
    int count = 0;
    EXPECT_GE(ion_query_heap_cnt(fd, &count), 0);
    // Stops here on another count, since the array below has room for three heaps.
    ASSERT_EQ(count, 3);
    ion_heap_data heaps[3];
    EXPECT_GE(ion_query_get_heaps(fd, count, heaps), 0);
    EXPECT_STREQ(heaps[1].name, "contiguous");
    EXPECT_EQ(heaps[1].type, 1u);
    EXPECT_EQ(heaps[1].heap_id, 3u);

    ion_user_handle_t handle = 0;
    EXPECT_EQ(ion_alloc(fd, 5000, 0, kHeaps, 0, &handle), -EINVAL);
    EXPECT_EQ(ion_share(fd, handle, &buffer_fd), -EINVAL);
    EXPECT_EQ(ion_import(fd, buffer_fd, &handle), -EINVAL);
    EXPECT_EQ(ion_flush_invalidate(fd, handle), -EINVAL);
  });
}

TEST(IonTest, SaysThatThereIsNoDriver) {
  const base::LogCapture log;
  EXPECT_EQ(ion_open(), -ENOENT);
  EXPECT_THAT(log.Errors(), ElementsAre("open /dev/ion failed; error = -2"));
}

}  // namespace
}  // namespace korvane
