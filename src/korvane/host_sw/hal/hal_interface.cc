/*
 * Supplies the defaults for operations that only some image processors offer, so that an
 * implementation overrides just those its hardware has. They run through Missing(), which logs the
 * operation's name and yields -ENOSYS without looking at the arguments. The calls therefore
 * compile against any HalInterface, and a caller finds out at run time, from the result, whether
 * an operation exists. GetProgramCounter() is different: it is not virtual and gets its answer
 * from GetProcessorState(), which implementations have to provide.
 */
#include "korvane/host_sw/hal/hal_interface.h"

#include <cerrno>

#include "base/log.h"

namespace imx_hal {
namespace {

// The result is always a failure, so a default can return it directly. No output argument is
// passed in here, and what a caller's pointers refer to stays as it was.
int32_t Missing(const char* operation) {
  LOG(ERROR) << operation << " is not implemented";
  return -ENOSYS;
}

}  // namespace

// Allocation is pure virtual in the interface, but freeing is not. A HAL that cannot free single
// units still compiles; its callers get -ENOSYS and the unit stays allocated.
int32_t HalInterface::FreeProcessor(int32_t) {
  return Missing("FreeProcessor");
}

int32_t HalInterface::FreeLineBufferPool(int32_t) {
  return Missing("FreeLineBufferPool");
}

int32_t HalInterface::FreeDmaChannel(int32_t) {
  return Missing("FreeDmaChannel");
}

int32_t HalInterface::FreeInterrupt(int32_t) {
  return Missing("FreeInterrupt");
}

int32_t HalInterface::ResetDma() { return Missing("ResetDma"); }

int32_t HalInterface::ResetDmaChannel(int32_t) {
  return Missing("ResetDmaChannel");
}

int32_t HalInterface::WriteToBuffer(void*, size_t, const void*) {
  return Missing("WriteToBuffer");
}

int32_t HalInterface::ReadFromBuffer(const void*, size_t, void*) {
  return Missing("ReadFromBuffer");
}

int32_t HalInterface::SetupStencilProcessor(int32_t, const std::string&) {
  return Missing("SetupStencilProcessor");
}

// Compare the result with 0 rather than by its sign: this default is negative, while
// IpuHardwareHal returns failures for encoded programs as positive errno values.
int32_t HalInterface::SetupStencilProcessorBinary(int32_t,
                                                  absl::Span<const uint8_t>) {
  return Missing("SetupStencilProcessorBinary");
}

int32_t HalInterface::StopProcessor(int32_t) {
  return Missing("StopProcessor");
}

int32_t HalInterface::ResumeProcessor(int32_t) {
  return Missing("ResumeProcessor");
}

// A bool has no room for -ENOSYS, so the error is only logged. To the caller, a processor that
// cannot be asked looks like a busy one, and a loop that polls until it is idle would not end.
bool HalInterface::IsProcessorIdle(int32_t) {
  Missing("IsProcessorIdle");
  return false;
}

int32_t HalInterface::StencilProcessorPcHistogramEnable(uint64_t) {
  return Missing("StencilProcessorPcHistogramEnable");
}

int32_t HalInterface::StencilProcessorPcHistogramClear(uint64_t) {
  return Missing("StencilProcessorPcHistogramClear");
}

int32_t HalInterface::StencilProcessorPcHistogramRead(
    int32_t, StencilProcessorPcHistogram*) {
  return Missing("StencilProcessorPcHistogramRead");
}

// For camera links even allocation has a default, unlike for the other units. A HAL without such
// links overrides none of this group, and a caller already gets -ENOSYS when it asks for a stream.
int32_t HalInterface::AllocateMipiInputStream(int32_t) {
  return Missing("AllocateMipiInputStream");
}

int32_t HalInterface::AllocateMipiOutputStream(int32_t) {
  return Missing("AllocateMipiOutputStream");
}

int32_t HalInterface::FreeMipiInputStream(int32_t) {
  return Missing("FreeMipiInputStream");
}

int32_t HalInterface::FreeMipiOutputStream(int32_t) {
  return Missing("FreeMipiOutputStream");
}

int32_t HalInterface::SetupMipiInputStream(int32_t, const MipiStreamConfig&) {
  return Missing("SetupMipiInputStream");
}

int32_t HalInterface::SetupMipiOutputStream(int32_t, const MipiStreamConfig&) {
  return Missing("SetupMipiOutputStream");
}

int32_t HalInterface::EnableMipiInputStreams(absl::Span<const uint8_t>, int32_t,
                                             bool) {
  return Missing("EnableMipiInputStreams");
}

int32_t HalInterface::EnableMipiOutputStreams(absl::Span<const uint8_t>,
                                              int32_t) {
  return Missing("EnableMipiOutputStreams");
}

int32_t HalInterface::EnableAllMipiInputStreams(int32_t, bool) {
  return Missing("EnableAllMipiInputStreams");
}

int32_t HalInterface::EnableAllMipiOutputStreams(int32_t) {
  return Missing("EnableAllMipiOutputStreams");
}

int32_t HalInterface::DisableMipiInputStreams(absl::Span<const uint8_t>) {
  return Missing("DisableMipiInputStreams");
}

int32_t HalInterface::DisableMipiOutputStreams(absl::Span<const uint8_t>) {
  return Missing("DisableMipiOutputStreams");
}

int32_t HalInterface::DisableAllMipiInputStreams() {
  return Missing("DisableAllMipiInputStreams");
}

int32_t HalInterface::DisableAllMipiOutputStreams() {
  return Missing("DisableAllMipiOutputStreams");
}

int32_t HalInterface::ResetMipiInputStream(int32_t) {
  return Missing("ResetMipiInputStream");
}

int32_t HalInterface::ResetMipiOutputStream(int32_t) {
  return Missing("ResetMipiOutputStream");
}

int32_t HalInterface::CleanupMipiInputStream(int32_t) {
  return Missing("CleanupMipiInputStream");
}

int32_t HalInterface::CleanupMipiOutputStream(int32_t) {
  return Missing("CleanupMipiOutputStream");
}

int32_t HalInterface::BindMipiInputInterrupt(int32_t, int32_t) {
  return Missing("BindMipiInputInterrupt");
}

int32_t HalInterface::BindMipiOutputInterrupt(int32_t, int32_t) {
  return Missing("BindMipiOutputInterrupt");
}

int32_t HalInterface::GetProgramCounter(int32_t stp_id,
                                        int32_t* program_counter) {
  ProcessorState state;
  const int32_t result = GetProcessorState(stp_id, &state);
  // Copied only on success. After a failure *program_counter keeps its old value and the error
  // goes to the caller unchanged.
  if (result == 0) *program_counter = state.program_counter;
  return result;
}

}  // namespace imx_hal
