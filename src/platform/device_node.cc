/*
 * Forwards each free function to one DeviceNodes object, whose virtual methods make the system
 * calls unless a derived class overrides them. Nodes() chooses that object anew for every call, so
 * a replacement also gets descriptors that were opened before it was set.
 */
#include "platform/device_node.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>

namespace platform {
namespace {

std::atomic<DeviceNodes*> replaced_nodes = {nullptr};

DeviceNodes& Nodes() {
  static DeviceNodes* const system = new DeviceNodes;
  // One load serves both the check and the use, so another thread cannot turn it null in between.
  DeviceNodes* const replaced = replaced_nodes;
  return replaced != nullptr ? *replaced : *system;
}

}  // namespace

bool DeviceNodes::Exists(const char* path) {
  struct stat status;
  return stat(path, &status) == 0;
}

int DeviceNodes::Open(const char* path, int flags) { return open(path, flags); }

int DeviceNodes::Close(int fd) { return close(fd); }

int DeviceNodes::Replace(int fd, int by_fd) {
  // dup3 closes fd and reuses its number in one step, then returns that number; callers get 0
  // instead. The close-on-exec flag is not inherited from by_fd, so it is set here.
  return dup3(by_fd, fd, O_CLOEXEC) < 0 ? -1 : 0;
}

int DeviceNodes::Ioctl(int fd, uint32_t request, uintptr_t argument) {
  return ioctl(fd, request, argument);
}

ssize_t DeviceNodes::Read(int fd, void* data, size_t size) {
  return read(fd, data, size);
}

ssize_t DeviceNodes::Write(int fd, const void* data, size_t size) {
  return write(fd, data, size);
}

bool DeviceNodeExists(const char* path) { return Nodes().Exists(path); }

int OpenDeviceNode(const char* path, int flags) {
  return Nodes().Open(path, flags);
}

int CloseDeviceNode(int fd) { return Nodes().Close(fd); }

int ReplaceDeviceNode(int fd, int by_fd) { return Nodes().Replace(fd, by_fd); }

int DeviceNodeIoctl(int fd, uint32_t request, void* record) {
  // Pointers and numbers travel as one integer type, so a single virtual method serves both
  // overloads.
  return Nodes().Ioctl(fd, request, reinterpret_cast<uintptr_t>(record));
}

int DeviceNodeIoctl(int fd, uint32_t request, uint32_t number) {
  return Nodes().Ioctl(fd, request, number);
}

ssize_t ReadDeviceNode(int fd, void* data, size_t size) {
  return Nodes().Read(fd, data, size);
}

ssize_t WriteDeviceNode(int fd, const void* data, size_t size) {
  return Nodes().Write(fd, data, size);
}

void SetDeviceNodes(DeviceNodes* nodes) { replaced_nodes = nodes; }

}  // namespace platform
