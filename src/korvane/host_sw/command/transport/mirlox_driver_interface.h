#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_DRIVER_INTERFACE_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_DRIVER_INTERFACE_H_

#include <cstdint>

// What the drivers of a Mirlox chip understand: that of its image processor,
// that of its memory, and that which copies between chip and host. Records
// contain addresses, as elsewhere.
namespace ipu::mirlox {

constexpr char kIpuNode[] = "/dev/ipu";
constexpr char kMemoryNode[] = "/dev/qd-dram";
constexpr char kCopyNode[] = "/dev/qdx-pcie-dma";

enum Request : uint32_t {
  kOpenJobQueue = 0x00006902,      // Returns a descriptor.
  kAllocateCores = 0x40206903,     // Cores
  kFreeCores = 0x00006904,         // All of this descriptor's.
  kRegisterBuffer = 0xc00c6905,    // BufferRegistration
  kUnregisterBuffer = 0x40046906,  // Takes the buffer's id itself.

  kAllocateMemory = 0x40046101,  // Takes a size itself, returns a descriptor.

  kCopy = 0x40045501,  // Copy
};

// Masks of ids.
struct Cores {
  uint64_t stp_mask;
  uint64_t lbp_mask;
  uint64_t dma_channel_mask;
  uint64_t timeout_ns;
};

struct BufferRegistration {
  int32_t fd;
  uint32_t reserved;
  int32_t buffer_id;  // -1, and then the driver's.
};

enum Direction : uint8_t { kToChip = 1, kToHost = 2 };

template <typename Address>
struct Copy {
  uint32_t reserved;
  Address host_address;
  uint32_t size;
  uint32_t one;
  int32_t chip_fd;
  uint32_t reserved2;
  uint32_t direction;
  uint8_t direction_again;
};

}  // namespace ipu::mirlox

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_DRIVER_INTERFACE_H_
