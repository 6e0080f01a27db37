/*
 * Defines the request numbers and the memory layouts by which the host talks to the kernel driver.
 * The numbers are built like Linux ioctl numbers: two bits of direction, 14 bits of record size,
 * then a byte of type and a byte of number. A record therefore cannot change its size without a
 * new number, and the order and width of its fields are fixed as well. A transfer is the most
 * nested record: DmaChannel holds an Image and two terminals, and its kind tells which member of
 * each union counts.
 */
#ifndef KORVANE_HOST_SW_HAL_DRIVER_INTERFACE_H_
#define KORVANE_HOST_SW_HAL_DRIVER_INTERFACE_H_

#include <cstdint>

#include "korvane/interfaces/hardware/interrupt_description.h"

// What the image processor's kernel driver understands. Requests without a
// record take a number itself, or nothing. Records contain addresses; the
// driver knows those of 4 bytes, so with Address = uint32_t everything lies
// where it expects it. Zeros fill the gaps: make records with ().
namespace imx_hal::driver {

constexpr char kKorvaneNode[] = "/dev/korvane";
constexpr char kIpuNode[] = "/dev/ipu";

// For example, 0x40287053 splits into direction 1 (towards the driver), size 0x28 or 40 bytes,
// type 0x70 and number 0x53. Requests that take a bare number carry a size of 4, and those that
// take nothing carry 0.
enum Request : uint32_t {
  kGetCapabilities = 0x80247001,     // Capabilities
  // Only type and number differ from the request above; the size is 36 bytes in both.
  kGetIpuCapabilities = 0x80246901,  // The same on kIpuNode.
  kResetIpu = 0x00007052,
  kAllocateBulk = 0x40287053,  // BulkAllocation

  kAllocateDmaChannel = 0x40047002,
  kFreeDmaChannel = 0x40047007,
  kResetDma = 0x00007401,
  kResetDmaChannel = 0x40047402,
  // The two ways to set up a channel differ in the size of their terminals: 0x78 is 120 bytes,
  // 0x98 is 152. The record type must match the request, or fields after the source lie at the
  // wrong offsets.
  kSetUpDmaChannel = 0x40787003,        // DmaChannel<FirstTerminal>
  kSetUpDmaChannelSecond = 0x40986102,  // DmaChannel<SecondTerminal>
  kStartDmaTransfer = 0x40047004,
  kBindDmaInterrupt = 0x40087005,  // InterruptBinding, as others below.
  kUnbindDmaInterrupt = 0x40047006,
  kGetReadBackStatus = 0x4004703a,
  kReadBack = 0x400c7023,  // UnitData

  kAllocateLineBufferPool = 0x4004700d,
  kFreeLineBufferPool = 0x40047011,
  // 0x2c is 44 bytes, which ends just before the second part; the next request counts all 48.
  kSetUpLineBuffer = 0x402c700e,        // LineBuffer up to its second part.
  kSetUpLineBufferSecond = 0x40306101,  // LineBuffer
  kWriteLineBufferPool = 0x40187018,    // LinearMemory
  kReadLineBufferPool = 0xc0187019,     // LinearMemory

  kAllocateProcessor = 0x40047012,
  kFreeProcessor = 0x40047015,
  kSetProgram = 0x400c7013,  // UnitData
  kStartProcessor = 0x40047014,
  kStopProcessor = 0x4004701c,
  kResumeProcessor = 0x4004701d,
  kResetProcessor = 0x4004701e,
  kResetAllProcessors = 0x0000703b,
  kIsProcessorIdle = 0x40047016,
  kWaitForAllProcessorsIdle = 0x00007017,
  kGetProcessorState = 0xc008701f,      // ProcessorState
  kGetAllProcessorStates = 0x8010703c,  // AllProcessorStates
  kBindStpInterrupt = 0x4008703e,
  kUnbindStpInterrupt = 0x4004703f,
  kWriteScalars = 0x4018701a,     // LinearMemory
  kReadScalars = 0xc018701b,      // LinearMemory
  kWriteLanes = 0x40207020,       // LaneGroup
  kReadLanes = 0x40207022,        // LaneGroup
  kBroadcastLanes = 0x40187021,   // LaneBroadcast
  kEnableHistogram = 0x40047042,  // Takes a mask.
  kClearHistogram = 0x40047044,   // Takes a mask.
  kReadHistogram = 0xc00c7043,    // Histogram, and a number for each bin.

  kAllocateInterrupt = 0x40047008,
  kFreeInterrupt = 0x4004700c,
  // The size of 0x18 covers only the 24 bytes in front of the entries.
  kWaitForInterrupts = 0xc018700b,  // InterruptWait

  kAllocateCounters = 0x80047047,
  kFreeCounters = 0x80047048,
  kConfigureCounter = 0x80347049,  // CounterConfig
  kReadCounter = 0xc020704a,       // CounterValue
  kWriteCounter = 0x4020704b,      // CounterValue
  kEnableCounters = 0x4018704c,    // CounterEnabling

  kAllocateMipiInput = 0x40047024,
  kFreeMipiInput = 0x40047025,
  kSetUpMipiInput = 0x40387026,     // MipiStream
  kEnableMipiInputs = 0x400c704d,   // MipiEnabling
  kDisableMipiInputs = 0x4008704e,  // MipiDisabling
  kResetMipiInput = 0x40047403,
  kCleanUpMipiInput = 0x4004702a,
  kBindMipiInputInterrupt = 0x40087036,
  kUnbindMipiInputInterrupt = 0x40047037,

  kAllocateMipiOutput = 0x4004702d,
  kFreeMipiOutput = 0x4004702e,
  // Its size, 0x38 or 56 bytes, is that of MipiStream too.
  kSetUpMipiOutput = 0x4038702f,
  kEnableMipiOutputs = 0x400c704f,
  kDisableMipiOutputs = 0x40087050,
  kResetMipiOutput = 0x40047404,
  kCleanUpMipiOutput = 0x40047033,
  kBindMipiOutputInterrupt = 0x40087038,
  kUnbindMipiOutputInterrupt = 0x40047039,
};

struct Capabilities {
  uint32_t version_major;
  uint32_t version_minor;
  uint32_t version_build;
  uint32_t hardware_id;
  uint32_t num_stencil_processors;
  uint32_t num_interrupts;
  uint32_t num_line_buffer_pools;
  uint32_t num_dma_channels;
  uint8_t is_emulator;
  uint8_t is_fpga;
};

struct BulkAllocation {
  // Processor n thus has bit n - 1: processors 1 and 3 together are 0b101, or 5.
  uint64_t stp_mask;  // Bit 0 is processor 1.
  uint64_t lbp_mask;
  uint64_t dma_channel_mask;
  uint64_t interrupt_mask;
  uint64_t timeout_ns;
};

struct InterruptBinding {
  int32_t unit_id;
  int32_t interrupt_id;
};

enum TransferKind : uint32_t {
  kDramToLbp = 0,
  kDramToStp = 1,
  kLbpToDram = 2,
  kMipiToLbp = 3,
  kLbpToMipi = 4,
  kMipiToDram = 5,
};

// The 8-byte stride comes first, so no gap arises between the fields. The five single bytes end at
// 37, and padding brings the record to 40.
struct Image {
  uint64_t plane_stride;  // Strides are in bytes.
  uint32_t width;
  uint32_t height;
  int32_t offset_x;
  int32_t offset_y;
  uint32_t row_stride;
  uint32_t rgba_packing;
  uint8_t bits_per_component;
  uint8_t planes;
  uint8_t components_per_plane;
  uint8_t is_tiled;
  uint8_t is_raw_packing;
};

// Decides how address_or_fd is read: as a memory address, or as a file descriptor to which
// share_offset belongs.
enum DramKind : uint32_t { kAddress = 1, kSharedMemory = 2 };

template <typename Address>
struct DramTerminal {
  uint32_t kind;  // DramKind
  Address address_or_fd;
  uint32_t share_offset;
  // Needs an offset divisible by 8. With addresses of 4 bytes the fields before it end at 12, so
  // it lies at 16 after a gap.
  uint64_t length;
};

struct LbpTerminal {
  int32_t pool_id;
  int32_t lb_id;
  int32_t ptr_id;
  int32_t offset_x;
  int32_t offset_y;
  uint8_t gather_mode;
};

struct StpTerminal {
  uint32_t memory;  // 1 instructions, 2 constants, 3 data, 4 lanes.
  int32_t stp_id;
  int32_t offset_x;
  // Tells apart the two ways to reach the lanes, as memory is 4 for both.
  uint8_t has_halo;
};

// One end of a transfer, for older processors.
template <typename Address>
union FirstTerminal {
  DramTerminal<Address> dram;
  LbpTerminal lbp;
  StpTerminal stp;
};

// The same for newer ones, whose buffers may be spread over several pools.
template <typename Address>
union SecondTerminal {
  DramTerminal<Address> dram;
  // The older terminal is embedded whole, so its fields keep their offsets and the new ones
  // follow: at 24 here, at 16 for a processor's memory.
  struct {
    LbpTerminal first;
    int32_t noc_terminal_index;
    int32_t slice_id_lsb;
    int32_t slice_id_width;
  } lbp;
  struct {
    StpTerminal first;
    int32_t noc_terminal_index;
  } stp;
};

// Everything up to the source lies at the same offset for both terminal types. Behind it the
// larger union moves the destination from 72 to 88 and the sheet's width from 96 to 128.
template <typename Terminal>
struct DmaChannel {
  int32_t channel_id;
  uint32_t transfer_kind;
  Image image;
  Terminal source;
  Terminal destination;
  int32_t sheet_width;
  int32_t sheet_height;
  int32_t stripe_height;
  int32_t noc_outstanding;
  int32_t retry_interval;
  uint8_t notify_on_completion;
  uint8_t auto_start;
};

// Where a unit reads or writes data of the host.
template <typename Address>
struct UnitData {
  int32_t unit_id;
  Address data;
  uint32_t size;
};

// Many fields have only 8 or 16 bits, so wider numbers must be checked before they are stored.
// Order matters as well: the single bytes fill 12 to 17, and the 16-bit fields follow at 18
// without a gap.
struct LineBuffer {
  int32_t image_offset_x;
  int32_t image_offset_y;
  int32_t fb_offset;
  uint8_t lbp_id;
  uint8_t lb_id;
  uint8_t num_consumers;
  uint8_t num_reuse_rows;
  uint8_t num_components;
  uint8_t image_offset_z;
  uint16_t fb_rows;
  uint16_t image_width;
  uint16_t image_height;
  uint16_t sb_rows;
  uint16_t sb_cols;
  uint32_t fb_base_address;
  uint32_t sb_base_address;
  uint32_t padding_method;
  uint16_t padding_value_or_period;
  struct {
    // The alignment moves this part from 42 to 44, which is exactly where the older request's
    // record ends. Without it the two sizes would no longer agree.
    alignas(4) uint8_t enable_chaining;
    uint8_t has_physical_addresses;
  } second;
};

struct ProcessorState {
  uint32_t program_counter;
  uint8_t stp_id;
  uint8_t enabled;
  uint8_t stalled;
};

struct AllProcessorStates {
  uint64_t enabled_mask;
  uint64_t stalled_mask;
};

template <typename Address>
struct LinearMemory {
  Address data;
  uint32_t size;
  uint32_t offset;
  uint32_t unit_id;
  uint32_t memory;  // As in StpTerminal; 0 for pools.
  uint8_t has_instructions;
  uint8_t pads_to_align;
};

template <typename Address>
struct LaneGroup {
  Address values;  // Of 16 bits.
  uint32_t size;
  int32_t x;  // Counted in groups.
  int32_t y;
  uint32_t entry;
  uint32_t reserved;
  uint32_t stp_id;
  uint8_t in_registers;
};

template <typename Address>
struct LaneBroadcast {
  Address values;
  uint32_t size;
  uint32_t entry;
  uint32_t reserved;
  uint32_t stp_id;
  uint16_t reserved2;
};

struct Histogram {
  int32_t stp_id;
  uint32_t disabled;
  uint32_t running;
};

enum InterruptFlag : uint8_t { kPriority = 1, kRequired = 2 };

// The fields before the entries take 20 bytes; the entries hold 8-byte timestamps and so start at
// 24, the size in the request's number. The array has room for every interrupt.
struct InterruptWait {
  uint32_t num_entries;
  uint32_t num_required;
  int64_t time_left_ns;
  uint32_t reserved;
  struct Entry {
    int64_t timestamp_ns;
    int32_t error;
    uint16_t payload;
    uint32_t interrupt_id;
    uint8_t flags;  // InterruptFlag
    uint8_t fired;
  } entries[common::hardware::kMaxInterrupts];
};

struct CounterConfig {
  uint32_t block;
  int32_t core_id;
  int32_t counter_id;
  uint32_t mode;
  int32_t threshold;
  // Three numbers and a byte, padded to 16 bytes. Two operands after the first 20 bytes give 52,
  // the 0x34 in the request's number.
  struct Operand {
    int32_t sel;
    int32_t mask;
    int32_t match;
    uint8_t inv;
  } increment, decrement;
};

struct CounterValue {
  uint32_t block;
  int32_t core_id;
  int32_t counter_id;
  int64_t count;
  int32_t accumulator;
  uint8_t accumulator_overflow;
  uint8_t accumulator_underflow;
  uint8_t count_overflow;
};

struct CounterEnabling {
  uint32_t block;
  int32_t core_id;
  // Three bytes of padding follow, so the next field lies at 12.
  uint8_t enable;
  int32_t channel_id_0;
  int32_t channel_id_1;
  int32_t read_pointer;
};

struct MipiStream {
  int32_t stream_id;
  int32_t virtual_channel;
  int32_t mipi_data_type;
  int32_t processor_data_type;
  int32_t image_width;
  int32_t image_height;
  int32_t segment_start;
  int32_t segment_end;
  int32_t stripe_height;
  int32_t segment_words_per_row;  // Of inputs only, and the next.
  int32_t segments_per_row;
  // This and the next field hold bytes 44 to 51, so that the last one lies at 52.
  uint32_t reserved;
  uint8_t reserved2[4];
  uint32_t one;
};

struct MipiEnabling {
  uint32_t stream_mask;
  int32_t interrupt_id;
  uint8_t has_no_interrupt;
  uint8_t is_for_all;
  uint8_t to_line_buffers;
};

struct MipiDisabling {
  uint32_t stream_mask;
  uint8_t is_for_all;
};

}  // namespace imx_hal::driver

#endif  // KORVANE_HOST_SW_HAL_DRIVER_INTERFACE_H_
