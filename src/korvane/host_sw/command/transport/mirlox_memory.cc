/*
 * Allocates chip memory as descriptors, registers them with the image processor's driver, and
 * keeps a table from the driver's ids to descriptors and sizes. Write and Read both go through
 * Copy, which looks up the id and hands the host address to the copying driver. Open must come
 * first, since it supplies the descriptors the other calls use. The mutex guards the table, and no
 * ioctl is made under it.
 */
#include "korvane/host_sw/command/transport/mirlox_memory.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "platform/device_node.h"

namespace ipu {
namespace {

// The driver's answer, or a negative errno, which is logged.
template <typename Argument>
int Request(int fd, mirlox::Request request, Argument argument,
            const char* name, const std::string& detail = "") {
  const int answer =
      TEMP_FAILURE_RETRY(platform::DeviceNodeIoctl(fd, request, argument));
  if (answer >= 0) return answer;
  // Saved before logging, which may itself change errno.
  const int error = errno;
  PLOG(ERROR) << name << " ioctl failed." << detail;
  return -error;
}

int OpenNode(const char* path) {
  const int fd = platform::OpenDeviceNode(path, O_RDWR | O_CLOEXEC);
  if (fd >= 0) return fd;
  const int error = errno;
  PLOG(ERROR) << "Open '" << path + 1 << "' failed.";  // As "dev/...".
  return -error;
}

}  // namespace

// Free erases the entry whether or not the driver then unregisters it, so the loop ends even on
// errors. The image processor's descriptor is left to its owner.
MirloxMemory::~MirloxMemory() {
  while (!buffers_.empty()) Free(buffers_.begin()->first);
  if (copy_fd_ >= 0) platform::CloseDeviceNode(copy_fd_);
  if (memory_fd_ >= 0) platform::CloseDeviceNode(memory_fd_);
}

int MirloxMemory::Open(int ipu_fd) {
  ipu_fd_ = ipu_fd;
  memory_fd_ = OpenNode(mirlox::kMemoryNode);
  if (memory_fd_ < 0) return memory_fd_;
  copy_fd_ = OpenNode(mirlox::kCopyNode);
  return copy_fd_ < 0 ? copy_fd_ : 0;
}

int MirloxMemory::Allocate(uint32_t size, int32_t* handle) {
  const int fd =
      Request(memory_fd_, mirlox::kAllocateMemory, size,
              "QD_DRAM_ALLOCATE_MEMORY", absl::StrCat(" size:", size));
  if (fd < 0) return fd;
  mirlox::BufferRegistration record = {fd, 0, -1};
  int error = Request(ipu_fd_, mirlox::kRegisterBuffer, &record,
                      "IPU_REGISTER_DMA_BUF");
  absl::MutexLock lock(&mutex_);
  // A duplicate id leaves the older entry in place and becomes an error, so the new descriptor is
  // closed below.
  if (error >= 0 &&
      !buffers_.emplace(record.buffer_id, Buffer{fd, size}).second) {
    LOG(ERROR) << "insertion failed: buffer id already mapped";
    error = -EEXIST;
  }
  if (error < 0) {
    platform::CloseDeviceNode(fd);
    return error;
  }
  *handle = record.buffer_id;
  return 0;
}

int MirloxMemory::Free(int32_t handle) {
  int fd;
  {
    absl::MutexLock lock(&mutex_);
    const auto found = buffers_.find(handle);
    if (found == buffers_.end()) return -EINVAL;
    fd = found->second.fd;
    // Once the entry is gone, a second Free of the handle gets -EINVAL and can't close the
    // descriptor twice.
    buffers_.erase(found);
  }
  const int error =
      Request(ipu_fd_, mirlox::kUnregisterBuffer, static_cast<uint32_t>(handle),
              "IPU_UNREGISTER_DMA_BUF");
  platform::CloseDeviceNode(fd);
  return error < 0 ? error : 0;
}

int MirloxMemory::Write(int32_t handle, const void* data, uint32_t size) {
  return Copy(handle, data, size, mirlox::kToChip);
}

int MirloxMemory::Read(int32_t handle, void* data, uint32_t size) {
  return Copy(handle, data, size, mirlox::kToHost);
}

int MirloxMemory::Copy(int32_t handle, const void* data, uint32_t size,
                       mirlox::Direction direction) {
  Buffer buffer = {-1, 0};
  {
    absl::MutexLock lock(&mutex_);
    const auto found = buffers_.find(handle);
    if (found != buffers_.end()) buffer = found->second;
  }
  // A missing handle still has fd -1 here. For a buffer of 4096 bytes, 4096 pass and 4097 don't.
  if (buffer.fd < 0 || size > buffer.size) {
    LOG(ERROR) << "No buffer " << handle << " with " << size << " bytes";
    return -EINVAL;
  }
  // The parentheses zero the reserved fields. With uintptr_t the layout follows the process: size
  // lies at offset 8 with four-byte pointers, at 16 with eight-byte ones.
  auto record = mirlox::Copy<uintptr_t>();
  record.host_address = reinterpret_cast<uintptr_t>(data);
  record.size = size;
  record.one = 1;
  record.chip_fd = buffer.fd;
  record.direction = direction;
  record.direction_again = direction;
  const int error = Request(copy_fd_, mirlox::kCopy, &record,
                            "QDX_PCIE_DMA_IOC_POST_DMA_XFER");
  return error < 0 ? error : 0;
}

}  // namespace ipu
