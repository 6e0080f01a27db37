#ifndef KORVANE_SYSTEM_COMM_LINK_DRIVER_INTERFACE_H_
#define KORVANE_SYSTEM_COMM_LINK_DRIVER_INTERFACE_H_

#include <cstdint>

// What the driver of the link between two chips understands. Records contain
// addresses; the driver knows those of 4 bytes, so with Address = uint32_t
// everything lies where it expects it. Make records with ().
namespace tavik::driver {

constexpr char kClientNode[] = "/dev/tavikcomm-client";
constexpr char kServerNode[] = "/dev/tavikcomm-server";

enum Request : uint32_t {
  kRegisterService = 0x4004ea00,  // Takes the service's id itself.
  kShutDown = 0x0000ea08,         // Wakes all who wait.

  kSendMessage = 0xc004ea01,      // Message
  kWriteData = 0x4004ea03,        // Buffer
  kSendDma = 0x4004ea04,          // Buffer
  kSendDmaExtended = 0x4028ea0c,  // Buffer that is a part of another.

  kWaitForMessage = 0xc004ea07,  // Message
  kReadData = 0x4004ea02,        // Buffer
  kReceiveDma = 0x4004ea05,      // Buffer. Without a size, it drops the data.
  kReceiveDmaExtended = 0x4028ea0d,  // The same.
};

struct Message {
  uint64_t id;  // From the driver.
  uint64_t reserved;
  uint32_t size;
  uint32_t dma_size;  // What follows, if anything.
  uint32_t reserved2[2];
  int32_t timeout_ms;  // -1 for none.
  uint32_t reserved3;
};

enum BufferKind : uint32_t {
  kMessageBuffer = 0,
  kUserMemory = 1,
  kIonBuffer = 2,
};

template <typename Address>
struct Buffer {
  uint64_t message_id;
  Address address;
  int32_t ion_fd;  // -1 for memory.
  uint32_t kind;
  uint32_t size;
  int32_t timeout_ms;  // -1 for none.
  uint32_t ion_offset;
  uint32_t width;  // These two equal the size.
  uint32_t stride;
};

}  // namespace tavik::driver

#endif  // KORVANE_SYSTEM_COMM_LINK_DRIVER_INTERFACE_H_
