/*
 * Compares the driver's records with its request numbers while compiling, and adds nothing that
 * runs. SizeOf takes the size out of a number, and CHECK_RECORD holds it against the struct.
 * CHECK_FIELD pins single offsets, which catches changes that keep the total size, such as two
 * swapped fields. Records with addresses are checked with addresses of 4 bytes.
 */
#include "korvane/host_sw/hal/driver_interface.h"

#include <cstddef>

namespace imx_hal::driver {
namespace {

// The size is also part of a request's number. What it counts in a record, the
// driver reads or writes.
constexpr size_t SizeOf(Request request) { return request >> 16 & 0x3fff; }

// The type comes last and variadic, so that commas between template arguments would not split it.
#define CHECK_RECORD(request, ...) \
  static_assert(sizeof(__VA_ARGS__) == SizeOf(request))
#define CHECK_FIELD(offset, field, ...) \
  static_assert(offsetof(__VA_ARGS__, field) == offset)

using First = FirstTerminal<uint32_t>;
using Second = SecondTerminal<uint32_t>;

// 0x80247001 shifted by 16 is 0x8024, and the mask leaves 0x24, which is 36: eight numbers of 4
// bytes, two flags and two bytes of padding.
CHECK_RECORD(kGetCapabilities, Capabilities);
CHECK_RECORD(kAllocateBulk, BulkAllocation);
CHECK_RECORD(kBindDmaInterrupt, InterruptBinding);
CHECK_RECORD(kSetUpDmaChannel, DmaChannel<First>);
// Each terminal takes 40 bytes here instead of 24, so the record grows from 120 bytes to 152, or
// 0x98.
CHECK_RECORD(kSetUpDmaChannelSecond, DmaChannel<Second>);
CHECK_RECORD(kReadBack, UnitData<uint32_t>);
CHECK_RECORD(kSetProgram, UnitData<uint32_t>);
CHECK_RECORD(kSetUpLineBufferSecond, LineBuffer);
CHECK_RECORD(kWriteLineBufferPool, LinearMemory<uint32_t>);
CHECK_RECORD(kReadScalars, LinearMemory<uint32_t>);
CHECK_RECORD(kWriteLanes, LaneGroup<uint32_t>);
CHECK_RECORD(kBroadcastLanes, LaneBroadcast<uint32_t>);
CHECK_RECORD(kGetProcessorState, ProcessorState);
CHECK_RECORD(kGetAllProcessorStates, AllProcessorStates);
CHECK_RECORD(kReadHistogram, Histogram);
CHECK_RECORD(kConfigureCounter, CounterConfig);
CHECK_RECORD(kReadCounter, CounterValue);
CHECK_RECORD(kEnableCounters, CounterEnabling);
CHECK_RECORD(kSetUpMipiInput, MipiStream);
CHECK_RECORD(kEnableMipiInputs, MipiEnabling);
CHECK_RECORD(kDisableMipiInputs, MipiDisabling);

CHECK_FIELD(32, is_emulator, Capabilities);

CHECK_FIELD(8, image, DmaChannel<First>);
CHECK_FIELD(48, source, DmaChannel<First>);
CHECK_FIELD(72, destination, DmaChannel<First>);
CHECK_FIELD(96, sheet_width, DmaChannel<First>);
CHECK_FIELD(116, notify_on_completion, DmaChannel<First>);
CHECK_FIELD(48, source, DmaChannel<Second>);
CHECK_FIELD(88, destination, DmaChannel<Second>);
CHECK_FIELD(128, sheet_width, DmaChannel<Second>);
CHECK_FIELD(148, notify_on_completion, DmaChannel<Second>);
CHECK_FIELD(16, offset_x, Image);
CHECK_FIELD(28, rgba_packing, Image);
CHECK_FIELD(36, is_raw_packing, Image);
CHECK_FIELD(4, address_or_fd, DramTerminal<uint32_t>);
CHECK_FIELD(8, share_offset, DramTerminal<uint32_t>);
CHECK_FIELD(16, length, DramTerminal<uint32_t>);
CHECK_FIELD(20, gather_mode, LbpTerminal);
CHECK_FIELD(12, has_halo, StpTerminal);
// The older terminal ends after 21 bytes and is padded to 24, where the added fields begin.
CHECK_FIELD(24, lbp.noc_terminal_index, Second);
CHECK_FIELD(32, lbp.slice_id_width, Second);
CHECK_FIELD(16, stp.noc_terminal_index, Second);

// Older processors get the record without its second part.
static_assert(offsetof(LineBuffer, second) == SizeOf(kSetUpLineBuffer));
CHECK_FIELD(12, lbp_id, LineBuffer);
CHECK_FIELD(17, image_offset_z, LineBuffer);
CHECK_FIELD(26, sb_cols, LineBuffer);
CHECK_FIELD(28, fb_base_address, LineBuffer);
CHECK_FIELD(40, padding_value_or_period, LineBuffer);
// The second part starts at 44, and its second flag follows one byte later.
CHECK_FIELD(45, second.has_physical_addresses, LineBuffer);

CHECK_FIELD(16, memory, LinearMemory<uint32_t>);
CHECK_FIELD(21, pads_to_align, LinearMemory<uint32_t>);
CHECK_FIELD(24, stp_id, LaneGroup<uint32_t>);
CHECK_FIELD(28, in_registers, LaneGroup<uint32_t>);
CHECK_FIELD(16, stp_id, LaneBroadcast<uint32_t>);

// The number counts only the 24 bytes before the entries, so the size of an entry needs a check of
// its own.
static_assert(offsetof(InterruptWait, entries) == SizeOf(kWaitForInterrupts));
static_assert(sizeof(InterruptWait::Entry) == 24);
CHECK_FIELD(8, time_left_ns, InterruptWait);
CHECK_FIELD(12, payload, InterruptWait::Entry);
CHECK_FIELD(16, interrupt_id, InterruptWait::Entry);
CHECK_FIELD(21, fired, InterruptWait::Entry);

CHECK_FIELD(20, increment, CounterConfig);
CHECK_FIELD(36, decrement, CounterConfig);
// Three numbers end at 12, and the 8-byte count moves on to 16.
CHECK_FIELD(16, count, CounterValue);
CHECK_FIELD(30, count_overflow, CounterValue);
CHECK_FIELD(12, channel_id_0, CounterEnabling);

CHECK_FIELD(32, stripe_height, MipiStream);
CHECK_FIELD(40, segments_per_row, MipiStream);
CHECK_FIELD(52, one, MipiStream);

}  // namespace
}  // namespace imx_hal::driver
