#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_INTERFACE_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_INTERFACE_H_

#include <cstdint>

// What the job queues of a Mirlox chip take and give back: records that begin
// with their whole size. Types and errors are those of CommandMessage and
// CommandStatusMessage. Make records with (), so that gaps are zero.
namespace ipu::jqs {

constexpr uint32_t kMaxRecordSize = 1024;  // Statuses stay below it.

struct Command {
  uint32_t size;  // A multiple of 4.
  uint32_t type;
  uint32_t id;  // The low half.
};

// For most commands that concern one unit.
struct UnitCommand {
  Command command;
  uint32_t unit_id;
};

struct ReadRam {
  Command command;
  uint32_t unit_id;
  uint32_t size;
  uint32_t offset;
};

// The bytes follow.
struct WriteRam {
  Command command;
  uint32_t unit_id;
  uint32_t size;
  uint32_t offset;
  uint32_t reserved;
};
constexpr uint32_t kMaxWriteSize = kMaxRecordSize - sizeof(WriteRam);

struct Counter {
  uint32_t block;
  uint32_t core_id;
  uint32_t counter_id;
};

struct CounterOperand {
  uint32_t sel;
  uint32_t mask;
  uint32_t match;
  uint8_t inv;
};

struct ReadCounter {
  Command command;
  Counter counter;
};

struct ConfigureCounter {
  Command command;
  Counter counter;
  uint32_t mode;
  uint32_t threshold;
  CounterOperand increment;
  CounterOperand decrement;
};

struct WriteCounter {
  Command command;
  Counter counter;
  uint64_t count;
  uint32_t accumulator;
  uint8_t count_overflow;
  uint8_t accumulator_overflow;
  uint8_t accumulator_underflow;
};

struct EnableCounters {
  Command command;
  uint32_t block;
  uint32_t core_id;
  uint8_t enable;
  uint32_t channel_id_0;
  uint32_t channel_id_1;
  uint32_t read_pointer;
};

// Interrupts are those of DMA channels and of stencil processors, each with a
// bit for the unit.
enum InterruptGroup : uint32_t { kDmaChannels = 0, kProcessors = 1 };

struct WaitForInterrupts {
  Command command;
  uint64_t timeout_ns;
  struct {
    uint32_t interrupts;
    uint32_t required;
    uint32_t priority;
  } groups[2];
};

struct SetUpLineBuffer {
  Command command;
  uint32_t fb_base_address;
  uint32_t sb_base_address;
  uint32_t image_offset_x;
  uint32_t image_offset_y;
  uint32_t image_offset_z;
  uint32_t fb_offset;
  uint16_t fb_rows;
  uint16_t image_width;
  uint16_t image_height;
  uint16_t sb_rows;
  uint16_t sb_cols;
  uint16_t padding_value_or_period;
  uint16_t num_components;
  uint16_t lb_id;
  uint8_t padding_method;
  uint8_t lbp_id;
  uint8_t num_consumers;
  uint8_t num_reuse_rows;
  uint8_t enable_chaining;
  uint8_t address_mode;
};

enum TransferKind : uint32_t {
  kDramToLbp = 0,
  kDramToStp = 1,
  kLbpToDram = 2,
};

struct Image {
  uint64_t plane_stride;
  uint32_t width;
  uint32_t height;
  uint32_t offset_x;
  uint32_t offset_y;
  uint32_t row_stride;
  uint8_t bits_per_component;
  uint8_t planes;
  uint8_t components_per_plane;
  uint8_t is_tiled;
  uint8_t is_raw_packing;
};

union Terminal {
  struct {
    uint32_t pool_id;
    uint32_t lb_id;
    uint32_t ptr_id;
    uint32_t offset_x;
    uint32_t offset_y;
    uint8_t gather_mode;
    uint32_t noc_terminal_index;
    uint32_t slice_id_lsb;
    uint32_t slice_id_width;
  } lbp;
  struct {
    uint32_t noc_terminal_index;
    uint32_t stp_id;
    uint32_t offset_x;
    uint32_t memory;  // 1 instructions, 2 constants, 3 data, 4 lanes.
    uint8_t has_halo;
  } stp;
  struct {
    uint32_t buffer_id;
    uint32_t offset;
  } dram;
};

struct SetUpTransfer {
  Command command;
  uint32_t reserved;
  uint32_t channel_id;
  uint32_t kind;
  Image image;
  Terminal source;
  Terminal destination;
  uint32_t sheet_width;
  uint32_t sheet_height;
  uint32_t stripe_height;
  uint32_t noc_outstanding;
  uint32_t retry_interval;
  uint8_t notify_on_done;
  uint8_t auto_start;
};

struct Status {
  uint32_t size;
  uint32_t type;  // Of the command whose result follows, or 0.
  uint32_t id;
  uint32_t error;
};

struct TimestampStatus {
  Status status;
  uint64_t timestamp_ns;
};

struct WaitStatus {
  Status status;
  struct {
    uint32_t completed;
    uint32_t failed;
  } groups[2];
};

struct ProcessorStatus {
  Status status;
  uint32_t program_counter;
  uint8_t enabled;
  uint8_t stalled;
};

struct AllProcessorsStatus {
  Status status;
  uint32_t enabled_mask;
  uint32_t stalled_mask;
};

struct CounterStatus {
  Status status;
  uint64_t count;
  uint32_t accumulator;
  uint8_t count_overflow;
  uint8_t accumulator_overflow;
  uint8_t accumulator_underflow;
};

// The bytes follow.
struct RamStatus {
  Status status;
  uint32_t size;
};
constexpr uint32_t kMaxReadSize = kMaxRecordSize - sizeof(RamStatus) - 4;

}  // namespace ipu::jqs

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_JQS_INTERFACE_H_
