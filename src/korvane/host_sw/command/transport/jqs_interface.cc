/*
 * Makes the build fail if the compiler lays out a record otherwise than the chip expects. Nothing
 * here runs; the offsets are checked where a gap or a row of small fields could move what follows.
 */
#include "korvane/host_sw/command/transport/jqs_interface.h"

#include <cstddef>

namespace ipu::jqs {
namespace {

static_assert(sizeof(UnitCommand) == 16);
static_assert(sizeof(ReadRam) == 24);
static_assert(sizeof(WriteRam) == 28);
static_assert(sizeof(ReadCounter) == 24);
static_assert(sizeof(ConfigureCounter) == 64);
static_assert(sizeof(WriteCounter) == 40);
// The two structs before it take 12 bytes each, so the 64-bit count is aligned without a gap.
static_assert(offsetof(WriteCounter, count) == 24);
static_assert(sizeof(EnableCounters) == 36);
static_assert(offsetof(EnableCounters, channel_id_0) == 24);
static_assert(sizeof(WaitForInterrupts) == 48);
// Command ends at 12, and 4 bytes of gap align the timeout.
static_assert(offsetof(WaitForInterrupts, timeout_ns) == 16);
static_assert(sizeof(SetUpLineBuffer) == 60);
static_assert(offsetof(SetUpLineBuffer, fb_rows) == 36);
static_assert(offsetof(SetUpLineBuffer, padding_method) == 52);
static_assert(sizeof(Image) == 40);
// Five flag bytes end at 33, and the 64-bit stride rounds the size up to 40.
static_assert(offsetof(Image, bits_per_component) == 28);
static_assert(sizeof(Terminal) == 36);
static_assert(offsetof(Terminal, lbp.noc_terminal_index) == 24);
static_assert(offsetof(Terminal, stp.has_halo) == 16);
static_assert(sizeof(SetUpTransfer) == 160);
static_assert(offsetof(SetUpTransfer, image) == 24);
// 24 + 40 for the image + 36 for the source.
static_assert(offsetof(SetUpTransfer, destination) == 100);
static_assert(offsetof(SetUpTransfer, notify_on_done) == 156);

static_assert(sizeof(Status) == 16);
static_assert(sizeof(TimestampStatus) == 24);
static_assert(sizeof(WaitStatus) == 32);
static_assert(sizeof(ProcessorStatus) == 24);
static_assert(sizeof(AllProcessorsStatus) == 24);
static_assert(sizeof(CounterStatus) == 32);
static_assert(offsetof(CounterStatus, count_overflow) == 28);
static_assert(sizeof(RamStatus) == 20);

}  // namespace
}  // namespace ipu::jqs
