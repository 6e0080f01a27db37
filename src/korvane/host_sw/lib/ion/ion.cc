/*
 * Wraps the ioctls of "/dev/ion" in functions that fill a record, send it and turn a failure into
 * a negated errno. Which requests the kernel takes is found out on first use by ion_is_legacy, and
 * known_interface keeps the answer for the whole process, whatever the descriptor. Legacy kernels
 * name memory by a handle, which ion_share turns into a descriptor and ion_import turns back.
 * ion_alloc_fd hides the difference: one request on newer kernels, and allocate, share and free in
 * turn on legacy ones.
 */
#include "korvane/host_sw/lib/ion/ion.h"

#include <fcntl.h>

#include <atomic>
#include <cerrno>
#include <limits>

#include "base/log.h"
#include "platform/device_node.h"

namespace korvane {
namespace {

// The records and numbers of the kernel's requests. Phones have 32-bit
// addresses.
enum Request : uint32_t {
  // The size of the record is part of each number, from bit 16 up: 0xC0144900 holds 0x14, or 20
  // bytes. A record that changes its size no longer matches its request, hence the assertions
  // below.
  kLegacyAllocate = 0xC0144900,
  kFree = 0xC0044901,
  kLegacyShare = 0xC0084904,
  kLegacyImport = 0xC0084905,
  kLegacyCustom = 0xC0084906,
  kAllocate = 0xC0184900,
  kQueryHeaps = 0xC0184908,
};

constexpr uint32_t kFlushInvalidate = 0x40084505;  // A custom command.

struct LegacyAllocation {
  uint32_t length;
  uint32_t alignment;
  uint32_t heap_mask;
  uint32_t flags;
  ion_user_handle_t handle;
};
static_assert(sizeof(LegacyAllocation) == 20);

struct SharedBuffer {
  ion_user_handle_t handle;
  int32_t fd;
};
static_assert(sizeof(SharedBuffer) == 8);

struct CustomCommand {
  uint32_t command;
  uintptr_t argument;
};
// The pointer-sized argument makes the record 16 bytes long on 64-bit hosts, so the size is
// checked just where pointers have 4 bytes.
static_assert(sizeof(void*) != 4 || sizeof(CustomCommand) == 8);

struct Allocation {
  uint64_t length;
  uint32_t heap_mask;
  uint32_t flags;
  int32_t fd;
  uint32_t unused;
};
static_assert(sizeof(Allocation) == 24);

struct HeapQuery {
  uint32_t count;
  uint32_t reserved0;
  uint64_t heaps;
  uint32_t reserved1;
  uint32_t reserved2;
};
static_assert(sizeof(HeapQuery) == 24);

enum class Interface { kUnknown, kNewer, kLegacy };
// Atomic, since several threads may ask for the first time at once; each of them then sends the
// probe and stores its result.
std::atomic<Interface> known_interface{Interface::kUnknown};

template <typename Record>
int ion_ioctl(int fd, Request request, Record* record) {
  const int result = platform::DeviceNodeIoctl(fd, request, record);
  return result < 0 ? -errno : result;
}

int Log(int result, const char* message) {
  if (result < 0) LOG(ERROR) << message << result;
  return result;
}

}  // namespace

bool ion_is_legacy(int fd) {
  if (known_interface == Interface::kUnknown) {
    // Newer kernels don't know the request.
    ion_user_handle_t none = 0;
    // Tries to free handle 0. ENOTTY means that the request is unknown; any other result, success
    // included, counts as legacy.
    known_interface = ion_ioctl(fd, kFree, &none) == -ENOTTY
                          ? Interface::kNewer
                          : Interface::kLegacy;
  }
  return known_interface == Interface::kLegacy;
}

int ion_open() {
  const int fd = platform::OpenDeviceNode("/dev/ion", O_RDONLY | O_CLOEXEC);
  return fd < 0 ? Log(-errno, "open /dev/ion failed; error = ") : fd;
}

int ion_close(int fd) { return platform::CloseDeviceNode(fd) < 0 ? -errno : 0; }

int ion_alloc(int fd, size_t length, size_t alignment, uint32_t heap_mask,
              uint32_t flags, ion_user_handle_t* handle) {
  constexpr size_t kLongest = std::numeric_limits<uint32_t>::max();
  // The legacy record has 32 bits for the length: without the check, a 64-bit length of
  // 0x100001000 would be cut to 0x1000 and give too little memory.
  if (handle == nullptr || !ion_is_legacy(fd) || length > kLongest)
    return -EINVAL;
  LegacyAllocation record = {static_cast<uint32_t>(length),
                             static_cast<uint32_t>(alignment), heap_mask, flags,
                             0};
  const int result = Log(ion_ioctl(fd, kLegacyAllocate, &record),
                         "ion alloc ioctl failed; ret: ");
  if (result >= 0) *handle = record.handle;
  return result;
}

int ion_free(int fd, ion_user_handle_t handle) {
  return Log(ion_ioctl(fd, kFree, &handle), "ion free ioctl failed; ret: ");
}

int ion_share(int fd, ion_user_handle_t handle, int* buffer_fd) {
  if (buffer_fd == nullptr || !ion_is_legacy(fd)) return -EINVAL;
  SharedBuffer record = {handle, 0};
  const int result = Log(ion_ioctl(fd, kLegacyShare, &record),
                         "ion share ioctl failed; ret: ");
  if (result < 0) return result;
  // Success of the request does not prove a usable descriptor, so a negative one becomes an error
  // and *buffer_fd stays as it was.
  if (record.fd < 0) {
    LOG(ERROR) << "share ioctl returned negative fd";
    return -EINVAL;
  }
  *buffer_fd = record.fd;
  return result;
}

int ion_alloc_fd(int fd, size_t length, size_t alignment, uint32_t heap_mask,
                 uint32_t flags, int* buffer_fd) {
  constexpr char kFailure[] = "ion alloc(fd) ioctl failed; ret: ";
  if (buffer_fd == nullptr) return -EINVAL;
  if (!ion_is_legacy(fd)) {
    // This record has no field for an alignment, so the caller's value is dropped here.
    Allocation record = {length, heap_mask, flags, 0, 0};
    const int result = Log(ion_ioctl(fd, kAllocate, &record), kFailure);
    if (result >= 0) *buffer_fd = record.fd;
    return result;
  }
  ion_user_handle_t handle;
  const int result = Log(
      ion_alloc(fd, length, alignment, heap_mask, flags, &handle), kFailure);
  if (result < 0) return result;
  const int share_result = Log(ion_share(fd, handle, buffer_fd),
                               "ion share(fd) ioctl failed; ret: ");
  // Runs after a failed share too, where the handle would otherwise be left with nobody to free
  // it. The caller gets the result of the share, not of this call.
  ion_free(fd, handle);  // The descriptor keeps the memory.
  return share_result;
}

int ion_import(int fd, int buffer_fd, ion_user_handle_t* handle) {
  if (handle == nullptr || !ion_is_legacy(fd)) return -EINVAL;
  SharedBuffer record = {0, buffer_fd};
  const int result = Log(ion_ioctl(fd, kLegacyImport, &record),
                         "ion import ioctl failed; ret: ");
  if (result >= 0) *handle = record.handle;
  return result;
}

int ion_query_heap_cnt(int fd, int* count) {
  HeapQuery record = {};
  // With no address in heaps, this asks for the count alone.
  const int result = ion_ioctl(fd, kQueryHeaps, &record);
  if (result >= 0) *count = static_cast<int>(record.count);
  return result;
}

int ion_query_get_heaps(int fd, int count, ion_heap_data* heaps) {
  HeapQuery record = {};
  record.count = static_cast<uint32_t>(count);
  // The array must have room for count entries, as the kernel fills it through this address.
  record.heaps = reinterpret_cast<uintptr_t>(heaps);
  return ion_ioctl(fd, kQueryHeaps, &record);
}

int ion_custom(int fd, uint32_t command, uintptr_t argument) {
  if (!ion_is_legacy(fd)) return -EINVAL;
  CustomCommand record = {command, argument};
  return Log(ion_ioctl(fd, kLegacyCustom, &record),
             "ion custom ioctl failed; ret: ");
}

int ion_flush_invalidate(int fd, ion_user_handle_t handle) {
  struct {
    ion_user_handle_t handle;
    uint32_t reserved;
  } record = {handle, 0};
  return Log(
      ion_custom(fd, kFlushInvalidate, reinterpret_cast<uintptr_t>(&record)),
      "ion flush-invalidate cache ioctl failed; ret: ");
}

}  // namespace korvane
