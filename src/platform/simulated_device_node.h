#ifndef PLATFORM_SIMULATED_DEVICE_NODE_H_
#define PLATFORM_SIMULATED_DEVICE_NODE_H_

#include <sys/types.h>

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

// Device nodes without a driver, for tests:
//
//   class Ion : public platform::SimulatedFile {
//     int Ioctl(uint32_t request, uintptr_t argument) override { ... }
//   };
//   const platform::SimulatedDeviceNode ion("/dev/ion", [](int flags) {
//     return std::make_shared<Ion>();
//   });
//
// All other nodes remain the system's. Any thread may call.
namespace platform {

// What an open descriptor does. Calls may come from several threads at once;
// they fail with -1 and errno.
class SimulatedFile {
 public:
  virtual ~SimulatedFile() = default;
  virtual int Ioctl(uint32_t /*request*/, uintptr_t /*argument*/) {
    return Fail(ENOTTY);
  }
  virtual ssize_t Read(void* /*data*/, size_t /*size*/) { return Fail(EINVAL); }
  virtual ssize_t Write(const void* /*data*/, size_t /*size*/) {
    return Fail(EINVAL);
  }
  // The descriptor is closed. Calls that still wait in other threads must end;
  // the object lives until they have.
  virtual void Close() {}

 protected:
  static int Fail(int error) {
    errno = error;
    return -1;
  }
};

class SimulatedDeviceNode {
 public:
  // Null means failure, with errno.
  using OpenFunction = std::function<std::shared_ptr<SimulatedFile>(int flags)>;

  // There must be no other simulated node at this path.
  SimulatedDeviceNode(std::string path, OpenFunction open);
  ~SimulatedDeviceNode();  // Descriptors go on working.
  SimulatedDeviceNode(const SimulatedDeviceNode&) = delete;
  SimulatedDeviceNode& operator=(const SimulatedDeviceNode&) = delete;

 private:
  const std::string path_;
};

// While it lives, a function sees every answer of a simulated driver before its
// caller does, and may spoil it. There may be one at a time.
class SpoiledAnswers {
 public:
  using SpoilFunction =
      std::function<void(uint32_t request, uintptr_t argument)>;

  explicit SpoiledAnswers(SpoilFunction spoil);
  ~SpoiledAnswers();
  SpoiledAnswers(const SpoiledAnswers&) = delete;
  SpoiledAnswers& operator=(const SpoiledAnswers&) = delete;
};

// A new descriptor, for drivers that hand out more. It is a file in memory of
// this size, which can be mapped, and copied with dup(). Closing the first copy
// with CloseDeviceNode() closes the simulated file.
int OpenSimulatedFile(std::shared_ptr<SimulatedFile> file, size_t size = 0);

// To see that nothing is left behind.
int CountOpenSimulatedFiles();

}  // namespace platform

#endif  // PLATFORM_SIMULATED_DEVICE_NODE_H_
