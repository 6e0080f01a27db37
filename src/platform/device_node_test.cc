/*
 * Exercises the node functions against the real /dev/zero and /dev/null and against simulated
 * files. Notebook is the simulated driver: it remembers one number and one text, and reports its
 * closing through a flag owned by the test. The tests follow a descriptor through copying,
 * replacing and closing, and check which file answers at each stage.
 */
#include "platform/device_node.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "platform/simulated_device_node.h"

namespace platform {
namespace {

constexpr uint32_t kSetNumber = 0x40045501;
constexpr uint32_t kGetNumber = 0x80045502;

// Keeps one number and the last bytes written.
class Notebook : public SimulatedFile {
 public:
  // The flag must outlive the file, because Close() writes to it.
  explicit Notebook(bool* closed) : closed_(closed) {}

 private:
  int Ioctl(uint32_t request, uintptr_t argument) override {
    if (request == kSetNumber) {
      // Here the argument is the number itself; for kGetNumber it is the address to write to.
      number_ = static_cast<uint32_t>(argument);
      return 0;
    }
    if (request == kGetNumber) {
      *reinterpret_cast<uint32_t*>(argument) = number_;
      return 0;
    }
    return Fail(ENOTTY);
  }

  ssize_t Read(void* data, size_t size) override {
    // Never copies more than was written, so a short text gives a short read.
    size = std::min(size, text_.size());
    std::memcpy(data, text_.data(), size);
    return static_cast<ssize_t>(size);
  }

  ssize_t Write(const void* data, size_t size) override {
    text_.assign(static_cast<const char*>(data), size);
    return static_cast<ssize_t>(size);
  }

  void Close() override { *closed_ = true; }

  bool* const closed_;
  uint32_t number_ = 0;
  std::string text_;
};

TEST(DeviceNodeTest, PassesEverythingToTheSystem) {
  EXPECT_FALSE(DeviceNodeExists("/dev/no_such_node"));
  EXPECT_EQ(OpenDeviceNode("/dev/no_such_node", O_RDWR), -1);
  EXPECT_EQ(errno, ENOENT);

  ASSERT_TRUE(DeviceNodeExists("/dev/zero"));
  const int fd = OpenDeviceNode("/dev/zero", O_RDWR);
  ASSERT_GE(fd, 0);
  char bytes[] = "abc";
  EXPECT_EQ(WriteDeviceNode(fd, bytes, 3), 3);
  EXPECT_EQ(ReadDeviceNode(fd, bytes, 3), 3);
  // Reading /dev/zero has put a zero in place of the c.
  EXPECT_EQ(bytes[2], '\0');
  EXPECT_EQ(DeviceNodeIoctl(fd, kSetNumber, 5), -1);
  // Emulators refuse requests that they don't know before any driver sees them.
  EXPECT_TRUE(errno == ENOTTY || errno == ENOSYS) << errno;
  EXPECT_EQ(CloseDeviceNode(fd), 0);
  // The number no longer stands for an open file.
  EXPECT_EQ(CloseDeviceNode(fd), -1);
}

TEST(DeviceNodeTest, SimulatedNodesAnswerAsLongAsTheyExist) {
  bool closed = false;
  int fd;
  {
    const SimulatedDeviceNode node("/dev/notebook", [&closed](int flags) {
      if (flags == O_RDWR) return std::make_shared<Notebook>(&closed);
      errno = EACCES;
      // Spelled out, since both returns of the lambda must have the same type.
      return std::shared_ptr<Notebook>();
    });
    EXPECT_TRUE(DeviceNodeExists("/dev/notebook"));
    EXPECT_EQ(OpenDeviceNode("/dev/notebook", O_RDONLY), -1);
    EXPECT_EQ(errno, EACCES);
    fd = OpenDeviceNode("/dev/notebook", O_RDWR);
    ASSERT_GE(fd, 0);
  }
  // Gone by name only; fd was opened earlier and still works below.
  EXPECT_FALSE(DeviceNodeExists("/dev/notebook"));

  uint32_t number = 0;
  // Copied by the system, without the simulation's knowledge; both numbers lead to the same
  // Notebook.
  const int copy = dup(fd);
  EXPECT_EQ(DeviceNodeIoctl(fd, kSetNumber, 5), 0);
  EXPECT_EQ(DeviceNodeIoctl(copy, kGetNumber, &number), 0);
  EXPECT_EQ(number, 5u);
  char bytes[8];
  EXPECT_EQ(WriteDeviceNode(fd, "text", 4), 4);
  EXPECT_EQ(ReadDeviceNode(fd, bytes, sizeof(bytes)), 4);

  // The copy does not count as a second file.
  EXPECT_EQ(CountOpenSimulatedFiles(), 1);
  EXPECT_EQ(CloseDeviceNode(fd), 0);
  EXPECT_TRUE(closed);
  EXPECT_EQ(CountOpenSimulatedFiles(), 0);
  // The copy is still open, but its Notebook was forgotten with the first close, so the request
  // reaches the bare memory file, which refuses it.
  EXPECT_EQ(DeviceNodeIoctl(copy, kGetNumber, &number), -1);
  EXPECT_EQ(close(copy), 0);
}

TEST(DeviceNodeTest, ReplacedFilesKeepTheirDescriptor) {
  bool closed = false;
  const int fd = OpenSimulatedFile(std::make_shared<Notebook>(&closed));
  ASSERT_GE(fd, 0);
  const int empty = OpenDeviceNode("/dev/null", O_RDWR);
  EXPECT_EQ(ReplaceDeviceNode(fd, empty), 0);
  EXPECT_TRUE(closed);
  char byte;
  EXPECT_EQ(WriteDeviceNode(fd, "a", 1), 1);
  // 0 is the end of file that /dev/null reports. The Notebook would have returned the byte just
  // written.
  EXPECT_EQ(ReadDeviceNode(fd, &byte, 1), 0);
  EXPECT_EQ(CloseDeviceNode(fd), 0);
  EXPECT_EQ(CloseDeviceNode(empty), 0);
  // Both descriptors are closed by now, so there is nothing to duplicate.
  EXPECT_EQ(ReplaceDeviceNode(fd, empty), -1);
}

TEST(DeviceNodeTest, SimulatedMemoryCanBeMapped) {
  const int fd = OpenSimulatedFile(std::make_shared<SimulatedFile>(), 4096);
  ASSERT_GE(fd, 0);
  // Mapping bypasses the simulation: the descriptor is a real file of 4096 bytes.
  void* const memory =
      mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0);
  ASSERT_NE(memory, MAP_FAILED);
  std::strcpy(static_cast<char*>(memory), "shared");
  char bytes[7];
  // Seven bytes take in the terminating null that EXPECT_STREQ needs.
  EXPECT_EQ(pread(fd, bytes, 7, 0), 7);
  EXPECT_STREQ(bytes, "shared");
  EXPECT_EQ(munmap(memory, 4096), 0);
  EXPECT_EQ(CloseDeviceNode(fd), 0);
}

}  // namespace
}  // namespace platform
