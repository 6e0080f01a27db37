/*
 * Allocates, configures, enables, resets and frees camera streams in both directions. Each public
 * method picks the table of its direction and passes it to a shared helper, which sends the
 * request and reports a failure under the direction's name. Requests for a single stream mostly
 * carry a plain id, while enabling and disabling take a set of streams as a bit mask, with a
 * separate flag for all of them. Interrupts are bound through the class's general BindInterrupt().
 * The stream helpers here keep nothing in the object between calls.
 */
#include "absl/strings/str_cat.h"
#include "korvane/host_sw/hal/driver_answer.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"

// Streams from and to cameras.

namespace imx_hal {
namespace {

// Shared by enabling and disabling, which both refuse a list without entries.
constexpr char kNoStreams[] = "no streams specified\n";

// None for all of them.
uint32_t MaskOf(std::optional<absl::Span<const uint8_t>> stream_ids) {
  // Ids 0 and 3 give 1 | 8 = 9, and an id that is repeated changes nothing. A missing list leaves
  // 0, so the caller must also set the record's flag for all streams.
  uint32_t mask = 0;
  for (const uint8_t id : stream_ids.value_or(absl::Span<const uint8_t>())) {
    // Shifting a 32-bit value by 32 or more is undefined, so larger ids must not reach the shift.
    if (id < 32) mask |= 1u << id;
  }
  return mask;
}

}  // namespace

// Inputs and outputs have the same requests under other numbers.
struct IpuHardwareHal::MipiDirection {
  // Used in error messages only; the code tells directions apart by the table's address.
  const char* name;
  // Both tables fill these by position and all have the same type. A change of order here still
  // compiles, but sends the wrong requests unless both tables are changed with it.
  driver::Request allocate, free, set_up, enable, disable, reset, clean_up;
  driver::Request bind_interrupt, unbind_interrupt;
};

const IpuHardwareHal::MipiDirection IpuHardwareHal::kMipiInput = {
    "input",
    driver::kAllocateMipiInput,
    driver::kFreeMipiInput,
    driver::kSetUpMipiInput,
    driver::kEnableMipiInputs,
    driver::kDisableMipiInputs,
    driver::kResetMipiInput,
    driver::kCleanUpMipiInput,
    driver::kBindMipiInputInterrupt,
    driver::kUnbindMipiInputInterrupt};

// Must list its requests in the same order as the input table, since the helpers pick them by
// member.
const IpuHardwareHal::MipiDirection IpuHardwareHal::kMipiOutput = {
    "output",
    driver::kAllocateMipiOutput,
    driver::kFreeMipiOutput,
    driver::kSetUpMipiOutput,
    driver::kEnableMipiOutputs,
    driver::kDisableMipiOutputs,
    driver::kResetMipiOutput,
    driver::kCleanUpMipiOutput,
    driver::kBindMipiOutputInterrupt,
    driver::kUnbindMipiOutputInterrupt};

// Serves the requests that need nothing but a stream id, which is passed as the argument itself
// and not in a record. The last parameter is only a word for the error message, so the caller must
// choose one that fits the request.
int32_t IpuHardwareHal::RequestForStream(const MipiDirection& direction,
                                         driver::Request request,
                                         int32_t stream_id, const char* what) {
  return Report(Request(request, stream_id), "mipi ", direction.name, " stream",
                stream_id, ": unable to ", what, " stream ");
}

int32_t IpuHardwareHal::SetUpStream(const MipiDirection& direction,
                                    int32_t stream_id,
                                    const MipiStreamConfig& config) {
  // Checked before the record is built, so a refused configuration never reaches the driver. Zero
  // is refused along with negative heights.
  if (config.stripe_height <= 0) {
    return Refuse(absl::StrCat("mipi ", direction.name, " stream", stream_id,
                               ": no stripe height"));
  }
  // Starts from initial values, because not every field is assigned for both directions.
  auto record = driver::MipiStream();
  record.stream_id = stream_id;
  record.virtual_channel = config.virtual_channel;
  record.mipi_data_type = config.mipi_data_type;
  record.processor_data_type = config.processor_data_type;
  record.image_width = config.image_width;
  record.image_height = config.image_height;
  record.segment_start = config.segment_start;
  record.segment_end = config.segment_end;
  record.stripe_height = config.stripe_height;
  // Compares addresses and not contents, which works because the public methods pass the static
  // tables themselves. For outputs the two fields keep their initial values.
  if (&direction == &kMipiInput) {
    record.segment_words_per_row = config.segment_words_per_row;
    record.segments_per_row = config.segments_per_row;
  }
  record.one = 1;
  return Report(Request(direction.set_up, &record), "mipi ", direction.name,
                " stream", stream_id, ": unable to configure ");
}

int32_t IpuHardwareHal::EnableStreams(
    const MipiDirection& direction,
    std::optional<absl::Span<const uint8_t>> stream_ids, int32_t interrupt_id,
    bool to_line_buffers) {
  // Without this test an empty list would go out as mask 0 with the flag for all streams unset, a
  // request that names no stream.
  if (stream_ids.has_value() && stream_ids->empty()) return Refuse(kNoStreams);
  // Filled by position: mask, interrupt, whether there is no interrupt, whether all streams are
  // meant, and the line buffer choice. For streams 1 and 2 the mask is 6 and the flag for all is
  // false; without a list they are 0 and true.
  driver::MipiEnabling record = {MaskOf(stream_ids), interrupt_id,
                                 interrupt_id == kNoInterrupt,
                                 !stream_ids.has_value(), to_line_buffers};
  return Report(Request(direction.enable, &record), "unable to enable mipi ",
                direction.name, " streams");
}

int32_t IpuHardwareHal::DisableStreams(
    const MipiDirection& direction,
    std::optional<absl::Span<const uint8_t>> stream_ids) {
  if (stream_ids.has_value() && stream_ids->empty()) return Refuse(kNoStreams);
  // Streams 0 and 4 give 17 and false, and a missing list gives 0 and true.
  driver::MipiDisabling record = {MaskOf(stream_ids), !stream_ids.has_value()};
  return Report(Request(direction.disable, &record), "unable to disable mipi ",
                direction.name, " streams");
}

int32_t IpuHardwareHal::AllocateMipiInputStream(int32_t stream_id) {
  return RequestForStream(kMipiInput, kMipiInput.allocate, stream_id,
                          "allocate");
}

int32_t IpuHardwareHal::FreeMipiInputStream(int32_t stream_id) {
  return RequestForStream(kMipiInput, kMipiInput.free, stream_id, "release");
}

int32_t IpuHardwareHal::SetupMipiInputStream(int32_t stream_id,
                                             const MipiStreamConfig& config) {
  return SetUpStream(kMipiInput, stream_id, config);
}

int32_t IpuHardwareHal::EnableMipiInputStreams(
    absl::Span<const uint8_t> stream_ids, int32_t interrupt_id,
    bool to_line_buffers) {
  // The span becomes an optional that holds a value even when the span is empty. An empty list is
  // therefore refused and not widened to all streams.
  return EnableStreams(kMipiInput, stream_ids, interrupt_id, to_line_buffers);
}

int32_t IpuHardwareHal::EnableAllMipiInputStreams(int32_t interrupt_id,
                                                  bool to_line_buffers) {
  return EnableStreams(kMipiInput, std::nullopt, interrupt_id, to_line_buffers);
}

int32_t IpuHardwareHal::DisableMipiInputStreams(
    absl::Span<const uint8_t> stream_ids) {
  return DisableStreams(kMipiInput, stream_ids);
}

int32_t IpuHardwareHal::DisableAllMipiInputStreams() {
  // The missing list is what selects all streams; an empty span in its place would be refused.
  return DisableStreams(kMipiInput, std::nullopt);
}

int32_t IpuHardwareHal::ResetMipiInputStream(int32_t stream_id) {
  return RequestForStream(kMipiInput, kMipiInput.reset, stream_id, "reset");
}

int32_t IpuHardwareHal::CleanupMipiInputStream(int32_t stream_id) {
  return RequestForStream(kMipiInput, kMipiInput.clean_up, stream_id,
                          "cleanup");
}

int32_t IpuHardwareHal::BindMipiInputInterrupt(int32_t stream_id,
                                               int32_t interrupt_id) {
  // Does not go through RequestForStream(), because a binding needs two ids and a pair of
  // requests.
  return BindInterrupt(kMipiInput.bind_interrupt, kMipiInput.unbind_interrupt,
                       "mipi", stream_id, interrupt_id);
}

int32_t IpuHardwareHal::AllocateMipiOutputStream(int32_t stream_id) {
  return RequestForStream(kMipiOutput, kMipiOutput.allocate, stream_id,
                          "allocate");
}

int32_t IpuHardwareHal::FreeMipiOutputStream(int32_t stream_id) {
  return RequestForStream(kMipiOutput, kMipiOutput.free, stream_id, "release");
}

int32_t IpuHardwareHal::SetupMipiOutputStream(int32_t stream_id,
                                              const MipiStreamConfig& config) {
  return SetUpStream(kMipiOutput, stream_id, config);
}

int32_t IpuHardwareHal::EnableMipiOutputStreams(
    absl::Span<const uint8_t> stream_ids, int32_t interrupt_id) {
  // Outputs share the record with inputs but offer no choice of line buffers, so that field is
  // sent as false.
  return EnableStreams(kMipiOutput, stream_ids, interrupt_id, false);
}

int32_t IpuHardwareHal::EnableAllMipiOutputStreams(int32_t interrupt_id) {
  return EnableStreams(kMipiOutput, std::nullopt, interrupt_id, false);
}

int32_t IpuHardwareHal::DisableMipiOutputStreams(
    absl::Span<const uint8_t> stream_ids) {
  return DisableStreams(kMipiOutput, stream_ids);
}

int32_t IpuHardwareHal::DisableAllMipiOutputStreams() {
  return DisableStreams(kMipiOutput, std::nullopt);
}

int32_t IpuHardwareHal::ResetMipiOutputStream(int32_t stream_id) {
  return RequestForStream(kMipiOutput, kMipiOutput.reset, stream_id, "reset");
}

int32_t IpuHardwareHal::CleanupMipiOutputStream(int32_t stream_id) {
  return RequestForStream(kMipiOutput, kMipiOutput.clean_up, stream_id,
                          "cleanup");
}

int32_t IpuHardwareHal::BindMipiOutputInterrupt(int32_t stream_id,
                                                int32_t interrupt_id) {
  return BindInterrupt(kMipiOutput.bind_interrupt, kMipiOutput.unbind_interrupt,
                       "mipi", stream_id, interrupt_id);
}

}  // namespace imx_hal
