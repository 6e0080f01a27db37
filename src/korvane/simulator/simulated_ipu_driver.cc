/*
 * Answers ioctl requests on a simulated device node by decoding raw byte records and passing them
 * on to a SimulatedIpu. Each open descriptor is a File, and that File is the user in whose name
 * units are allocated, used and, on close, freed. Ioctl first asks TakeFailure for an injected
 * error; then Handle serves requests whose argument is a plain id or mask, and HandleRecord those
 * whose argument is a record's address. Results go back into the same record or become ioctl's
 * return value. Descriptors share the image processor, and the driver's failures and platform
 * flags under its mutex.
 */
#include "korvane/simulator/simulated_ipu_driver.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <vector>

#include "absl/functional/function_ref.h"
#include "absl/numeric/bits.h"
#include "base/check.h"
#include "korvane/interfaces/software/buffer_description.h"
#include "korvane/simulator/driver_record.h"

namespace korvane {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::DmaChannelTerminal;
using common::hardware::HardwareVersionMajor;
using common::hardware::IpuMemoryType;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;

constexpr uint64_t kAll = ~uint64_t{0};

// Requests that allocate, free, bind or unbind are not listed here but in the two tables below,
// since they differ only in the unit they concern. A new request belongs in Handle if its argument
// is a bare id or mask, and in HandleRecord if it is the address of a record.
enum Request : uint32_t {
  kGetCapabilities = 0x80247001,
  kGetIpuCapabilities = 0x80246901,  // On "/dev/ipu".
  kResetIpu = 0x7052,
  kAllocateAll = 0x40287053,

  kResetDma = 0x7401,
  kResetDmaChannel = 0x40047402,
  kSetUpTransfer = 0x40787003,
  kSetUpTransferSecondForm = 0x40986102,
  kStartTransfer = 0x40047004,
  kGetReadBackStatus = 0x4004703a,
  kReadBack = 0x400c7023,

  kSetUpLineBuffer = 0x402c700e,
  kSetUpLineBufferSecondForm = 0x40306101,
  kWritePool = 0x40187018,
  kReadPool = 0xc0187019,

  kSetProgram = 0x400c7013,
  kStartProcessor = 0x40047014,
  kStopProcessor = 0x4004701c,
  kResumeProcessor = 0x4004701d,
  kResetProcessor = 0x4004701e,
  kResetAllProcessors = 0x703b,
  kGetProcessorState = 0xc008701f,
  kGetAllProcessorStates = 0x8010703c,
  kIsProcessorIdle = 0x40047016,
  kWaitForAllProcessorsIdle = 0x7017,
  kWriteScalars = 0x4018701a,
  kReadScalars = 0xc018701b,
  kWriteLanes = 0x40207020,
  kReadLanes = 0x40207022,
  kBroadcastToLanes = 0x40187021,
  kEnableHistograms = 0x40047042,
  kReadHistogram = 0xc00c7043,
  kClearHistograms = 0x40047044,

  kWaitForInterrupts = 0xc018700b,

  kConfigureCounter = 0x80347049,
  kReadCounter = 0xc020704a,
  kWriteCounter = 0x4020704b,
  kEnableCounters = 0x4018704c,

  kSetUpMipiInput = 0x40387026,
  kSetUpMipiOutput = 0x4038702f,
  kEnableMipiInputs = 0x400c704d,
  kDisableMipiInputs = 0x4008704e,
  kEnableMipiOutputs = 0x400c704f,
  kDisableMipiOutputs = 0x40087050,
  kResetMipiInput = 0x40047403,
  kResetMipiOutput = 0x40047404,
  kCleanUpMipiInput = 0x4004702a,
  kCleanUpMipiOutput = 0x40047033,
};

// Both requests take a bare id, so Handle can serve every row with one loop, and another kind of
// unit needs only another row.
struct OwnedUnit {
  uint32_t allocate, free;
  SimulatedIpu::Unit unit;
};
constexpr OwnedUnit kOwnedUnits[] = {
    {0x40047012, 0x40047015, SimulatedIpu::kProcessor},
    {0x4004700d, 0x40047011, SimulatedIpu::kLineBufferPool},
    {0x40047002, 0x40047007, SimulatedIpu::kDmaChannel},
    {0x40047008, 0x4004700c, SimulatedIpu::kInterrupt},
    {0x40047024, 0x40047025, SimulatedIpu::kMipiInputStream},
    {0x4004702d, 0x4004702e, SimulatedIpu::kMipiOutputStream},
    {0x80047047, 0x80047048, SimulatedIpu::kPerformanceMonitor}};

// The two requests of a row are served in different places: bind carries a record with the unit's
// id and the interrupt's, so HandleRecord looks for it, while unbind carries only the unit's id
// and is found by Handle.
struct InterruptSource {
  uint32_t bind, unbind;
  SimulatedIpu::Unit unit;
};
constexpr InterruptSource kInterruptSources[] = {
    {0x40087005, 0x40047006, SimulatedIpu::kDmaChannel},
    {0x4008703e, 0x4004703f, SimulatedIpu::kProcessor},
    {0x40087036, 0x40047037, SimulatedIpu::kMipiInputStream},
    {0x40087038, 0x40047039, SimulatedIpu::kMipiOutputStream}};

// An offset on phones, whose addresses have 4 bytes, and on this machine.
constexpr size_t Offset(size_t with_32_bits, size_t with_64_bits) {
  return sizeof(void*) == 4 ? with_32_bits : with_64_bits;
}

// The pointer is as wide as this machine's, so the fields behind it move. This is why offsets
// after a pointer go through Offset or add kLater.
void* GetPointer(const Record& record, size_t offset) {
  return reinterpret_cast<void*>(record.Get<uintptr_t>(offset));
}

// Expects a record that begins with a pointer followed by a size in bytes. The size is halved to
// count 16-bit values, rounding down: 32 bytes give 16 values, 7 bytes give 3 and the last byte is
// ignored.
std::vector<uint16_t> GetValues(const Record& record) {
  std::vector<uint16_t> values(record.Get<uint32_t>(4 + kLater) / 2);
  std::memcpy(values.data(), GetPointer(record, 0), 2 * values.size());
  return values;
}

// The two forms of a DMA channel's record.
struct DmaLayout {
  size_t source, destination, rest;
};
// A terminal's part is longest for DRAM, whose pointer and 64-bit length end at byte 24 with
// 4-byte pointers and at 32 with 8-byte ones. So the destination starts at 48 + 24 = 72 or 48 + 32
// = 80, and the rest at 72 + 24 = 96 or 80 + 32 = 112.
constexpr DmaLayout kFirstDmaLayout = {48, Offset(72, 80), Offset(96, 112)};
// Here the parts start at the same places for both pointer sizes, though DecodeTerminal still
// picks the fields inside a DRAM part by pointer size.
constexpr DmaLayout kSecondDmaLayout = {48, 88, 128};

// Takes the record from where its image part begins, 8 bytes into that of the transfer. Bytes 16
// to 23 are passed over, because DecodeTransfer reads them itself as the image offset, at 24 and
// 28 of the whole record.
BufferDescription DecodeImage(const Record& record) {
  using namespace common::software;
  BufferDescription image;
  image.width = record.Int(8);
  image.height = record.Int(12);
  image.rgba_packing = static_cast<BufferRgbaPacking>(record.Int(28));
  image.bits_per_component = record.Byte(32);
  image.planes = record.Byte(33);
  image.components_per_plane = record.Byte(34);
  image.layout =
      record.Byte(35) != 0 ? BUFFER_LAYOUT_TILED : BUFFER_LAYOUT_LINEAR;
  image.is_raw_packing = record.Byte(36) != 0;
  // Raw packing goes before the RGBA packings. Raw images of any depth other than 10 bits count as
  // RAW12, and an image that matches none of the branches keeps the encoding that
  // BufferDescription starts with.
  if (image.is_raw_packing) {
    image.encoding = image.bits_per_component == 10 ? BUFFER_ENCODING_RAW10
                                                    : BUFFER_ENCODING_RAW12;
  } else if (image.rgba_packing == BUFFER_RGBA_PACKING_RGBA) {
    image.encoding = BUFFER_ENCODING_RGBA1010102;
  } else if (image.rgba_packing == BUFFER_RGBA_PACKING_ARGB) {
    image.encoding = BUFFER_ENCODING_ARGB2101010;
  }
  // The record's own strides must be assigned after this call, so that they have the last word
  // over computed ones, for instance when rows are padded.
  image.ComputeStrides();
  image.plane_stride_in_bytes = record.Get<int64_t>(0);
  image.row_stride_in_bytes = record.Int(24);
  return image;
}

// Fills in only the fields that belong to one terminal, so it can run for the source and then for
// the destination on the same config. No transfer kind pairs two terminals that write the same
// fields: at most one is DRAM, and at most one is LBP or STP.
void DecodeTerminal(DmaChannelTerminal terminal, const Record& record,
                    DmaChannelConfig* config) {
  BufferDescription& image = config->buffer_description;
  switch (terminal) {
    case common::hardware::DMA_CHANNEL_TERMINAL_LBP:
      config->line_buffer_address.pool_id = record.Int(0);
      config->line_buffer_address.lb_id = record.Int(4);
      config->line_buffer_address.ptr_id = record.Int(8);
      config->line_buffer_offset = {record.Int(12), record.Int(16)};
      config->gather_mode = record.Byte(20) != 0;
      return;
    case common::hardware::DMA_CHANNEL_TERMINAL_STP:
      config->line_buffer_address.pool_id = record.Int(4);
      // The second coordinate is made of the number at 0, which counts from 1, and the byte at 12,
      // in steps of 4. With 1 and 0 it is 4 * (1 - 1 + 0) = 0, and with 3 and 1 it is 4 * (3 - 1 +
      // 1) = 12.
      config->line_buffer_offset = {record.Int(8),
                                    4 * (record.Int(0) - 1 + record.Byte(12))};
      return;
    case common::hardware::DMA_CHANNEL_TERMINAL_DRAM:
      // A value of 2 at the start means a shared buffer, given by file descriptor and offset; any
      // other value means a plain address. Both use the same bytes, so only one reading of them
      // makes sense.
      image.shareable = record.Int(0) == 2;
      if (image.shareable) {
        image.share_fd = record.Int(Offset(4, 8));
        image.share_offset_bytes = record.Get<uint32_t>(Offset(8, 16));
      } else {
        image.base_address = record.Get<uintptr_t>(Offset(4, 8));
      }
      config->length_in_bytes = record.Get<int64_t>(Offset(16, 24));
      return;
    case common::hardware::DMA_CHANNEL_TERMINAL_MIPI:
      return;
  }
}

DmaChannelConfig DecodeTransfer(const Record& record, const DmaLayout& layout) {
  using namespace common::hardware;
  // By transfer kind.
  static constexpr DmaChannelTerminal kTerminals[][2] = {
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_LBP},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_STP},
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_DRAM},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_LBP},
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_MIPI},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_DRAM}};
  const int32_t kind = record.Int(4);
  // An unknown kind ends the process instead of returning an errno value, as it would index past
  // the table. This happens while the record is decoded, before the image processor is asked about
  // the channel.
  CHECK(0 <= kind && kind < 6) << kind;
  DmaChannelConfig config;
  config.src_terminal = kTerminals[kind][0];
  config.dst_terminal = kTerminals[kind][1];
  // This replaces the whole buffer description, so it must come before DecodeTerminal, which adds
  // the address or file descriptor of a DRAM terminal to it. The other way round, these would be
  // lost.
  config.buffer_description = DecodeImage(record + 8);
  config.image_offset = {record.Int(24), record.Int(28)};
  DecodeTerminal(config.src_terminal, record + layout.source, &config);
  DecodeTerminal(config.dst_terminal, record + layout.destination, &config);
  // The bytes at 20 and 21 of this part are not in the config. SetUpTransfer reads them as the
  // notify and auto-start flags.
  const Record rest = record + layout.rest;
  config.sheet_size = {rest.Int(0), rest.Int(4)};
  config.stripe_height = rest.Int(8);
  config.noc_outstanding = rest.Int(12);
  config.retry_interval = rest.Int(16);
  return config;
}

// Bytes 12 and 13 are left out here because they name the pool and the line buffer, which
// SetUpLineBuffer reads to find out where the config goes.
LineBufferConfig DecodeLineBuffer(const Record& record, bool is_second_form) {
  LineBufferConfig config;
  config.image_offset = {record.Int(0), record.Int(4), record.Byte(17)};
  config.fb_offset = record.Int(8);
  config.num_consumers = record.Byte(14);
  config.num_reuse_rows = record.Byte(15);
  config.num_components = record.Byte(16);
  config.fb_rows = record.Get<uint16_t>(18);
  config.image_width = record.Get<uint16_t>(20);
  config.image_height = record.Get<uint16_t>(22);
  config.sb_rows = record.Get<uint16_t>(24);
  config.sb_cols = record.Get<uint16_t>(26);
  config.fb_base_address = record.Int(28);
  config.sb_base_address = record.Int(32);
  config.padding.method =
      static_cast<common::hardware::PaddingMethod>(record.Int(36));
  config.padding.value_or_period = record.Get<int16_t>(40);
  // Only the second form goes on to bytes 44 and 45. For the first form they are not read, and
  // chaining and address mode keep their defaults.
  if (!is_second_form) return config;
  config.enable_chaining = record.Byte(44) != 0;
  config.address_mode =
      static_cast<common::hardware::LineBufferAddressMode>(record.Byte(45));
  return config;
}

SimulatedIpu::Counter DecodeCounter(const Record& record) {
  return {record.Int(0), record.Int(4), record.Int(8)};
}

imx_hal::PerformanceMonitorCounterConfig DecodeCounterConfig(
    const Record& record) {
  // Each operand takes 16 bytes, so the second starts at 20 + 16 = 36. The initializer follows the
  // order of the struct and not of the record, hence 12, 0, 8, 4.
  const auto decode_operand = [](const Record& operand) {
    return imx_hal::PerformanceMonitorCounterConfig::Operand{
        operand.Byte(12) != 0, operand.Int(0), operand.Int(8), operand.Int(4)};
  };
  imx_hal::PerformanceMonitorCounterConfig config;
  config.mode = static_cast<imx_hal::PerformanceMonitorMode>(record.Int(12));
  config.threshold = record.Int(16);
  config.increment = decode_operand(record + 20);
  config.decrement = decode_operand(record + 36);
  return config;
}

}  // namespace

// An open descriptor.
class SimulatedIpuDriver::File : public platform::SimulatedFile {
 public:
  explicit File(SimulatedIpuDriver* driver)
      : driver_(driver), ipu_(driver->ipu_) {}

  int Ioctl(uint32_t request, uintptr_t argument) override {
    // An injected failure comes before the request is even looked at, so the image processor stays
    // untouched and requests that Handle doesn't know can fail this way too.
    int error = driver_->TakeFailure(request);
    if (error != 0) return Fail(error);
    int result = 0;
    error = Handle(request, argument, &result);
    // Most requests leave the result at 0. Those that answer with a number, such as
    // kIsProcessorIdle, return it as ioctl's own value.
    return error != 0 ? Fail(error) : result;
  }

  // The image processor is handed this File's address as the user, so all units must be given back
  // before the address stops being valid.
  void Close() override { ipu_->FreeAll(this); }

 private:
  // These return 0 or what errno becomes.
  int Handle(uint32_t request, uintptr_t argument, int* result);
  int HandleRecord(uint32_t request, const Record& record);
  int GetCapabilities(const Record& record);
  int AllocateAll(const Record& record);
  int SetUpTransfer(const Record& record, const DmaLayout& layout);
  int SetUpLineBuffer(const Record& record, bool is_second_form);
  int WaitForInterrupts(const Record& record);
  int GetAllProcessorStates(const Record& record);
  int ReadHistogram(const Record& record);
  int UseScalars(const Record& record, bool write);
  int UsePool(const Record& record, bool write);
  int UseLanes(const Record& record, bool write);
  int ReadCounter(const Record& record);
  int CheckStreams(SimulatedIpu::Unit unit, uint32_t mask);
  // FunctionRef only refers to the callable and doesn't own it. The lambdas passed in are
  // temporaries that live until the call returns, so they must not be kept for later.
  int UseProcessor(int32_t stp_id,
                   absl::FunctionRef<int(SimulatedProcessor*)> use) {
    return ipu_->UseProcessor(this, stp_id, use);
  }
  // Those of the mask that are this descriptor's.
  void UseProcessors(uint64_t mask,
                     absl::FunctionRef<void(SimulatedProcessor*)> use);

  SimulatedIpuDriver* const driver_;
  SimulatedIpu* const ipu_;
};

int SimulatedIpuDriver::File::Handle(uint32_t request, uintptr_t argument,
                                     int* result) {
  // Requests without a record take an id itself, or nothing.
  const auto id = static_cast<int32_t>(argument);
  // For a request with a record, this and the id are just bits of its address, and no branch that
  // leads to HandleRecord uses them.
  const auto mask = static_cast<uint32_t>(argument);
  for (const OwnedUnit& owned : kOwnedUnits) {
    if (request == owned.allocate) return ipu_->Allocate(this, owned.unit, id);
    if (request == owned.free) return ipu_->Free(this, owned.unit, id);
  }
  for (const InterruptSource& source : kInterruptSources) {
    if (request == source.unbind) {
      return ipu_->UnbindInterrupt(this, source.unit, id);
    }
  }
  switch (request) {
    case kResetIpu:
      ipu_->ResetAll(this);
      return 0;
    case kResetDma:
      // What each reset returns is dropped, so a channel that refuses doesn't keep the later ones
      // from being reset, and the request itself succeeds.
      for (int32_t channel = 0;
           channel < ipu_->description().dma_desc.num_channels; ++channel) {
        ipu_->ResetDmaChannel(this, channel);
      }
      return 0;
    case kResetDmaChannel:
      return ipu_->ResetDmaChannel(this, id);
    case kStartTransfer:
      return ipu_->StartTransfer(this, id);
    case kGetReadBackStatus:
      *result = ipu_->HasReadBack(this, id) ? 1 : 0;
      return 0;
    case kStartProcessor:
      return UseProcessor(id, [](auto* stp) { return stp->Start(); });
    case kStopProcessor:
      return UseProcessor(id, [](auto* stp) { return stp->Stop(); });
    case kResumeProcessor:
      return UseProcessor(id, [](auto* stp) { return stp->Resume(); });
    case kResetProcessor:
      return UseProcessor(id, [](auto* stp) { return stp->Reset(); });
    case kResetAllProcessors:
      UseProcessors(kAll, [](auto* stp) { stp->Reset(); });
      return 0;
    case kIsProcessorIdle:
      // The answer is taken after this wait, whose own error is dropped. It is 1 if the processor
      // is no longer enabled by then and 0 if it still is.
      ipu_->WaitForAllProcessorsIdle(this);
      return UseProcessor(id, [result](auto* stp) {
        *result = stp->enabled ? 0 : 1;
        return 0;
      });
    case kWaitForAllProcessorsIdle:
      return ipu_->WaitForAllProcessorsIdle(this);
    case kEnableHistograms:
      // The mask replaces the earlier choice instead of adding to it, so all histograms go off
      // first. Bit numbers are processor ids: mask 6 has bits 1 and 2 and leaves only processors 1
      // and 2 with a histogram.
      UseProcessors(kAll, [](auto* stp) { stp->has_histogram = false; });
      UseProcessors(mask, [](auto* stp) { stp->has_histogram = true; });
      return 0;
    case kClearHistograms:
      UseProcessors(mask, [](auto* stp) { stp->ClearHistogram(); });
      return 0;
    // For MIPI streams the outcome is just that of the user check; reset and clean-up change
    // nothing in the simulation. The set-up requests in HandleRecord do the same with the id from
    // their record.
    case kResetMipiInput:
    case kCleanUpMipiInput:
      return ipu_->CheckUser(this, SimulatedIpu::kMipiInputStream, id);
    case kResetMipiOutput:
    case kCleanUpMipiOutput:
      return ipu_->CheckUser(this, SimulatedIpu::kMipiOutputStream, id);
    default:
      // Wrapping the argument reads nothing yet. HandleRecord touches the memory only once it has
      // recognized the request, so an unknown one ends in ENOTTY whatever its argument is.
      return HandleRecord(request, Record(argument));
  }
}

int SimulatedIpuDriver::File::HandleRecord(uint32_t request,
                                           const Record& record) {
  for (const InterruptSource& source : kInterruptSources) {
    if (request == source.bind) {
      return ipu_->BindInterrupt(this, source.unit, record.Int(0),
                                 record.Int(4));
    }
  }
  // Each processor knows only one form of some records.
  const bool has_first_forms = ipu_->description().hardware_version_major <
                               HardwareVersionMajor::MIRLOX_MAJOR;
  switch (request) {
    case kGetCapabilities:
      return driver_->is_korvane_ ? GetCapabilities(record) : ENOTTY;
    case kGetIpuCapabilities:
      return driver_->is_korvane_ ? ENOTTY : GetCapabilities(record);
    case kAllocateAll:
      return AllocateAll(record);
    case kSetUpTransfer:
      return has_first_forms ? SetUpTransfer(record, kFirstDmaLayout) : ENOTTY;
    case kSetUpTransferSecondForm:
      return has_first_forms ? ENOTTY : SetUpTransfer(record, kSecondDmaLayout);
    case kReadBack:
      return ipu_->ReadBack(this, record.Int(0),
                            GetPointer(record, Offset(4, 8)),
                            record.Get<uint32_t>(Offset(8, 16)));
    case kSetUpLineBuffer:
      return has_first_forms ? SetUpLineBuffer(record, false) : ENOTTY;
    case kSetUpLineBufferSecondForm:
      return has_first_forms ? ENOTTY : SetUpLineBuffer(record, true);
    case kWaitForInterrupts:
      return WaitForInterrupts(record);
    case kSetProgram:
      return UseProcessor(record.Int(0), [&record](auto* stp) {
        return stp->SetProgram(GetPointer(record, Offset(4, 8)),
                               record.Get<uint32_t>(Offset(8, 16)));
      });
    // The record serves both ways: the id comes in at byte 4, and the program counter and the two
    // flags go out around it, at 0, 5 and 6.
    case kGetProcessorState:
      return UseProcessor(record.Byte(4), [&record](auto* stp) {
        record.Set<uint32_t>(0, stp->program_counter);
        record.Set<uint8_t>(5, stp->enabled);
        record.Set<uint8_t>(6, stp->stalled);
        return 0;
      });
    case kGetAllProcessorStates:
      return GetAllProcessorStates(record);
    case kReadHistogram:
      return ReadHistogram(record);
    case kWriteScalars:
    case kReadScalars:
      return UseScalars(record, request == kWriteScalars);
    case kWritePool:
    case kReadPool:
      return UsePool(record, request == kWritePool);
    case kWriteLanes:
    case kReadLanes:
      return UseLanes(record, request == kWriteLanes);
    case kBroadcastToLanes:
      return UseProcessor(record.Int(16 + kLater), [&record](auto* stp) {
        return stp->BroadcastToLanes(record.Int(8 + kLater), GetValues(record));
      });
    case kConfigureCounter:
      return ipu_->ConfigureCounter(this, DecodeCounter(record),
                                    DecodeCounterConfig(record));
    // The flags are listed in the order of the struct, hence byte 30 before 28 and 29. Their
    // places in the record have to agree with those that ReadCounter writes.
    case kWriteCounter:
      return ipu_->WriteCounter(
          this, DecodeCounter(record),
          {record.Get<int64_t>(16), record.Int(24), record.Byte(30) != 0,
           record.Byte(28) != 0, record.Byte(29) != 0});
    case kReadCounter:
      return ReadCounter(record);
    case kEnableCounters:
      return ipu_->EnableCounters(this, record.Int(0), record.Int(4),
                                  record.Byte(8) != 0);
    case kSetUpMipiInput:
      return ipu_->CheckUser(this, SimulatedIpu::kMipiInputStream,
                             record.Int(0));
    case kSetUpMipiOutput:
      return ipu_->CheckUser(this, SimulatedIpu::kMipiOutputStream,
                             record.Int(0));
    case kEnableMipiInputs:
    case kDisableMipiInputs:
      return CheckStreams(SimulatedIpu::kMipiInputStream, record.Int(0));
    case kEnableMipiOutputs:
    case kDisableMipiOutputs:
      return CheckStreams(SimulatedIpu::kMipiOutputStream, record.Int(0));
    default:
      return ENOTTY;
  }
}

int SimulatedIpuDriver::File::GetCapabilities(const Record& record) {
  const common::hardware::IpuDescription& ipu = ipu_->description();
  record.Set<uint32_t>(0, static_cast<uint32_t>(ipu.hardware_version_major));
  record.Set<uint32_t>(4, ipu.hardware_version_minor);
  record.Set<uint32_t>(8, ipu.hardware_version_increment);
  record.Set<uint32_t>(12, ipu.hardware_id);
  record.Set<uint32_t>(16, ipu.num_stencil_processors);
  record.Set<uint32_t>(20, ipu.controller_num_interrupts);
  record.Set<uint32_t>(24, ipu.num_line_buffer_pools);
  record.Set<uint32_t>(28, ipu.dma_desc.num_channels);
  // SetPlatform may change the two flags from another thread. Locking here is possible only
  // because TakeFailure has already released the mutex, since an absl::Mutex can't be taken twice
  // by one thread.
  absl::MutexLock lock(&driver_->mutex_);
  record.Set<uint8_t>(32, driver_->is_emulator_);
  record.Set<uint8_t>(33, driver_->is_fpga_);
  return 0;
}

// Bit 0 of the processors' mask is the first one, whose id is 1.
int SimulatedIpuDriver::File::AllocateAll(const Record& record) {
  return ipu_->Allocate(
      this,
      {{SimulatedIpu::kProcessor, record.Get<uint64_t>(0) << 1},
       {SimulatedIpu::kLineBufferPool, record.Get<uint64_t>(8)},
       {SimulatedIpu::kDmaChannel, record.Get<uint64_t>(16)},
       {SimulatedIpu::kInterrupt, record.Get<uint64_t>(24)}},
      absl::Nanoseconds(record.Get<uint64_t>(32)));
}

int SimulatedIpuDriver::File::SetUpTransfer(const Record& record,
                                            const DmaLayout& layout) {
  const Record rest = record + layout.rest;
  return ipu_->SetUpTransfer(this, record.Int(0),
                             DecodeTransfer(record, layout),
                             /*auto_start=*/rest.Byte(21) != 0,
                             /*notify=*/rest.Byte(20) != 0);
}

int SimulatedIpuDriver::File::SetUpLineBuffer(const Record& record,
                                              bool is_second_form) {
  return ipu_->UseLineBufferPool(this, record.Byte(12), [&](auto* pool) {
    return pool->SetUpLineBuffer(record.Byte(13),
                                 DecodeLineBuffer(record, is_second_form));
  });
}

// The record is a header of 24 bytes, with the number of entries at 0 and of required ones at 4,
// and then entries of 24 bytes each. An entry brings in its interrupt's id and flags, and takes
// back the timestamp, error and payload.
int SimulatedIpuDriver::File::WaitForInterrupts(const Record& record) {
  constexpr size_t kHeader = 24, kEntry = 24;
  std::map<int32_t, Record> entries;
  SimulatedIpu::Wait wait;
  for (int32_t i = 0; i < record.Int(0); ++i) {
    const Record entry = record + (kHeader + i * kEntry);
    const uint64_t mask = uint64_t{1} << entry.Int(16);
    // Entries are found again by id once interrupts were raised. If an id occurs twice, emplace
    // keeps the first entry, and only that one is filled in.
    entries.emplace(entry.Int(16), entry);
    wait.interrupts |= mask;
    if ((entry.Byte(20) & 2) != 0) wait.required |= mask;
    if ((entry.Byte(20) & 1) != 0) wait.priority |= mask;
    if (entry.Byte(21) != 0) wait.raised_before |= mask;
  }
  // The header must agree with the entries. Required ids 3 and 5 give the mask 0x28 with two bits,
  // so the header has to say 2. An id required twice counts once, because it sets the same bit.
  if (record.Int(4) != static_cast<int32_t>(absl::popcount(wait.required)))
    return EINVAL;
  const int64_t start_ns = ipu_->GetTimeNs();
  std::vector<SimulatedIpu::Interrupt> raised;
  const int error = ipu_->WaitForInterrupts(this, wait, &raised);
  // This runs whatever the wait returned, so interrupts that were raised are reported even along
  // with an error. Each must be one of those asked for, as at() throws for an unknown id.
  for (const SimulatedIpu::Interrupt& interrupt : raised) {
    const Record& entry = entries.at(interrupt.id);
    entry.Set(0, interrupt.timestamp_ns);
    entry.Set(8, interrupt.error);
    entry.Set(12, interrupt.payload);
    // The type is spelled out because it sets the width of the write. A plain 1 is an int, whose
    // four bytes from 21 on would run into the next entry.
    entry.Set<uint8_t>(21, 1);
  }
  // The value at 8 is written back less the time that went by on the image processor's clock, and
  // never below 0: 5000 with 1200 gone by leaves 3800, while 1000 with 1200 leaves 0.
  const int64_t time_left_ns =
      error == ETIMEDOUT
          ? 0
          : record.Get<int64_t>(8) - (ipu_->GetTimeNs() - start_ns);
  record.Set(8, std::max<int64_t>(0, time_left_ns));
  return error;
}

// Bit numbers are processor ids here, so bit 0 stays clear, unlike in AllocateAll's mask. A
// processor that UseProcessor refuses has both bits clear, and the request still succeeds.
int SimulatedIpuDriver::File::GetAllProcessorStates(const Record& record) {
  uint64_t enabled = 0, stalled = 0;
  for (int32_t id = 1; id <= ipu_->description().num_stencil_processors; ++id) {
    UseProcessor(id, [&, id](auto* stp) {
      if (stp->enabled) enabled |= uint64_t{1} << id;
      if (stp->stalled) stalled |= uint64_t{1} << id;
      return 0;
    });
  }
  record.Set(0, enabled);
  record.Set(8, stalled);
  return 0;
}

int SimulatedIpuDriver::File::ReadHistogram(const Record& record) {
  return UseProcessor(record.Int(0), [&record](auto* stp) {
    record.Set(4, stp->histogram.disabled);
    record.Set(8, stp->histogram.running);
    // The record has no fixed end: the caller needs room for 12 + 4 * stalled_at.size() bytes,
    // with entry 2, for example, at 12 + 8 = 20.
    for (size_t i = 0; i < stp->histogram.stalled_at.size(); ++i) {
      record.Set(12 + 4 * i, stp->histogram.stalled_at[i]);
    }
    return 0;
  });
}

int SimulatedIpuDriver::File::UseScalars(const Record& record, bool write) {
  void* const data = GetPointer(record, 0);
  const auto size = record.Get<uint32_t>(4 + kLater);
  const auto offset = record.Get<uint32_t>(8 + kLater);
  const int32_t kind = record.Int(16 + kLater);
  // Kinds count from 1 and IpuMemoryType from 0. The byte at the end repeats part of the kind and
  // must be 1 for kind 1 and 0 for kinds 2 and 3; if they disagree, the request fails before a
  // processor is looked up.
  if (kind < 1 || kind > 3 || record.Byte(20 + kLater) != (kind == 1)) {
    return EINVAL;
  }
  const auto memory = static_cast<IpuMemoryType>(kind - 1);
  return UseProcessor(record.Int(12 + kLater), [=](auto* stp) {
    return write ? stp->WriteMemory(memory, offset, data, size)
                 : stp->ReadMemory(memory, offset, data, size);
  });
}

int SimulatedIpuDriver::File::UsePool(const Record& record, bool write) {
  void* const data = GetPointer(record, 0);
  const auto size = record.Get<uint32_t>(4 + kLater);
  const auto offset = record.Get<uint32_t>(8 + kLater);
  return ipu_->UseLineBufferPool(
      this, record.Int(12 + kLater), [=](auto* pool) {
        return write ? pool->WriteMemory(offset, data, size)
                     : pool->ReadMemory(offset, data, size);
      });
}

int SimulatedIpuDriver::File::UseLanes(const Record& record, bool write) {
  const SimulatedLaneGroup group = {
      record.Byte(28 + kLater) != 0, record.Int(16 + kLater),
      record.Int(8 + kLater), record.Int(12 + kLater)};
  return UseProcessor(record.Int(24 + kLater), [&](auto* stp) {
    if (write) return stp->WriteLanes(group, GetValues(record));
    std::vector<uint16_t> values;
    const int error = stp->ReadLanes(group, &values);
    // The caller's size must match exactly, 32 bytes for 16 values, because the copy below goes by
    // the number of values and not by the size of the buffer.
    if (2 * values.size() != record.Get<uint32_t>(4 + kLater)) return EINVAL;
    std::memcpy(GetPointer(record, 0), values.data(), 2 * values.size());
    return error;
  });
}

int SimulatedIpuDriver::File::ReadCounter(const Record& record) {
  imx_hal::PerformanceMonitorValue value;
  const int error = ipu_->ReadCounter(this, DecodeCounter(record), &value);
  record.Set(16, value.count);
  record.Set(24, value.accumulator);
  record.Set<uint8_t>(28, value.accumulator_overflow);
  record.Set<uint8_t>(29, value.accumulator_underflow);
  record.Set<uint8_t>(30, value.count_overflow);
  return error;
}

// Enabling and disabling streams comes down to this check. It stops at the first stream that
// fails, and an empty mask succeeds. Bit 0 is stream 0, whereas processor ids start at 1.
int SimulatedIpuDriver::File::CheckStreams(SimulatedIpu::Unit unit,
                                           uint32_t mask) {
  for (int32_t id = 0; id < 32; ++id) {
    if ((mask >> id & 1) == 0) continue;
    const int error = ipu_->CheckUser(this, unit, id);
    if (error != 0) return error;
  }
  return 0;
}

void SimulatedIpuDriver::File::UseProcessors(
    uint64_t mask, absl::FunctionRef<void(SimulatedProcessor*)> use) {
  for (int32_t id = 1; id <= ipu_->description().num_stencil_processors; ++id) {
    if ((mask >> id & 1) == 0) continue;
    // The wrapper gives the callback the int result that UseProcessor wants. What UseProcessor
    // returns is ignored, which is how processors of other descriptors are skipped without an
    // error.
    UseProcessor(id, [use](SimulatedProcessor* stp) {
      use(stp);
      return 0;
    });
  }
}

// Any path other than "/dev/korvane" makes the driver answer the capabilities request of
// "/dev/ipu". Every File keeps a pointer to this object, which is why the driver has to outlive
// them.
SimulatedIpuDriver::SimulatedIpuDriver(SimulatedIpu* ipu,
                                       const std::string& path)
    : ipu_(ipu),
      is_korvane_(path == "/dev/korvane"),
      node_(path, [this](int) { return std::make_shared<File>(this); }) {}

// A second call for the same request replaces the first, including what was left of its count, so
// 0 times switches a failure off.
void SimulatedIpuDriver::Fail(uint32_t request, int error, int times) {
  absl::MutexLock lock(&mutex_);
  failures_[request] = {error, times};
}

void SimulatedIpuDriver::SetPlatform(bool is_emulator, bool is_fpga) {
  absl::MutexLock lock(&mutex_);
  is_emulator_ = is_emulator;
  is_fpga_ = is_fpga;
}

// Counts down only from positive numbers, so -1 lasts. With 2 times, two calls return the error
// and take the count to 1 and then 0; the third finds 0 and lets the request through. The lock
// ends with this method, so a request that waits doesn't hold up other descriptors.
int SimulatedIpuDriver::TakeFailure(uint32_t request) {
  absl::MutexLock lock(&mutex_);
  const auto found = failures_.find(request);
  if (found == failures_.end() || found->second.times == 0) return 0;
  if (found->second.times > 0) --found->second.times;
  return found->second.error;
}

}  // namespace korvane
