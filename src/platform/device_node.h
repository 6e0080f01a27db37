#ifndef PLATFORM_DEVICE_NODE_H_
#define PLATFORM_DEVICE_NODE_H_

#include <sys/types.h>

#include <cstddef>
#include <cstdint>

// Kernel drivers, reached through their nodes ("/dev/ion"). These are the
// system's calls, with its results and errno:
//
//   const int fd = platform::OpenDeviceNode("/dev/ion", O_RDONLY | O_CLOEXEC);
//   if (fd < 0) return -errno;
//   if (platform::DeviceNodeIoctl(fd, kAllocate, &record) < 0) ...
//   platform::CloseDeviceNode(fd);
//
// Any thread may call. Memory behind a descriptor is mapped with mmap, as ever.
namespace platform {

bool DeviceNodeExists(const char* path);
int OpenDeviceNode(const char* path, int flags);
int CloseDeviceNode(int fd);
// Closes only the file, and has the descriptor stand for that of another one
// from then on. So threads that are just about to use it do not meet a file
// that somebody opens meanwhile.
int ReplaceDeviceNode(int fd, int by_fd);
int DeviceNodeIoctl(int fd, uint32_t request, void* record);
// For requests that take a number itself, or nothing.
int DeviceNodeIoctl(int fd, uint32_t request, uint32_t number = 0);
ssize_t ReadDeviceNode(int fd, void* data, size_t size);
ssize_t WriteDeviceNode(int fd, const void* data, size_t size);

// What stands behind these functions: by itself, the system. Tests derive from
// it, so that they run without the phone's drivers.
class DeviceNodes {
 public:
  virtual ~DeviceNodes() = default;
  virtual bool Exists(const char* path);
  virtual int Open(const char* path, int flags);
  virtual int Close(int fd);
  virtual int Replace(int fd, int by_fd);
  virtual int Ioctl(int fd, uint32_t request, uintptr_t argument);
  virtual ssize_t Read(int fd, void* data, size_t size);
  virtual ssize_t Write(int fd, const void* data, size_t size);
};

// Must outlive all calls. Null restores the system.
void SetDeviceNodes(DeviceNodes* nodes);

}  // namespace platform

#endif  // PLATFORM_DEVICE_NODE_H_
