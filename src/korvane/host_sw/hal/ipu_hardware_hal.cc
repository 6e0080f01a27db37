#include "korvane/host_sw/hal/ipu_hardware_hal.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>
#include <optional>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/time/time.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "platform/device_node.h"

DEFINE_FLAG(bool, sram_write_pad_to_align, false,
            "Pad unaligned or short SRAM writes through the "
            "WriteBlobToMemory() and WriteBlobToLineBufferMemory() with zeros "
            "instead of doing a read-modify-write.");

namespace imx_hal {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::DmaChannelTerminal;
using common::hardware::HardwareVersionMajor;
using common::hardware::IpuDescription;
using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::hardware::IsaVersion;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;

using Address = uintptr_t;

constexpr char kRecoverable[] = " (Note: IPU Runtime may be able to recover)";

// Turns what the driver answered into a result: 0, or a negative errno, which
// is logged after the text.
template <typename... Text>
int32_t Report(int answer, const Text&... text) {
  if (answer >= 0) return 0;
  const int32_t error = -errno;
  LOG(ERROR) << absl::StrCat(text...) << ", error = " << error;
  return error;
}

// The same for what others may have allocated.
template <typename... Text>
int32_t ReportAllocation(int answer, const Text&... text) {
  if (answer >= 0) return 0;
  const int32_t error = -errno;
  LOG(WARNING) << absl::StrCat(text...) << ", error = " << error
               << kRecoverable;
  return error;
}

int32_t Refuse(const std::string& reason) {
  LOG(ERROR) << reason;
  return -EINVAL;
}

Address ToAddress(const void* data) { return reinterpret_cast<Address>(data); }

template <typename T>
bool Fits(int64_t number) {
  return 0 <= number &&
         static_cast<uint64_t>(number) <= std::numeric_limits<T>::max();
}

std::optional<driver::TransferKind> KindOf(const DmaChannelConfig& config) {
  using namespace common::hardware;
  struct Row {
    DmaChannelTerminal source, destination;
    driver::TransferKind kind;
  };
  static constexpr Row kRows[] = {
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_DRAM, driver::kLbpToDram},
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_MIPI, driver::kLbpToMipi},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_LBP, driver::kDramToLbp},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_STP, driver::kDramToStp},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_LBP, driver::kMipiToLbp},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_DRAM,
       driver::kMipiToDram}};
  for (const Row& row : kRows) {
    if (row.source == config.src_terminal &&
        row.destination == config.dst_terminal) {
      return row.kind;
    }
  }
  return std::nullopt;
}

bool FitsIntoRecord(const BufferDescription& image) {
  return Fits<uint32_t>(image.width) && Fits<uint32_t>(image.height) &&
         Fits<uint32_t>(image.row_stride_in_bytes) &&
         Fits<uint64_t>(image.plane_stride_in_bytes) &&
         Fits<uint8_t>(image.bits_per_component) &&
         Fits<uint8_t>(image.planes) &&
         Fits<uint8_t>(image.components_per_plane) &&
         Fits<uint32_t>(image.ComputeSize());
}

// Why a transfer cannot be done, or null. Sizes come from hosts and stored
// applications.
const char* FindFault(const DmaChannelConfig& config, const IpuDescription& ipu,
                      bool has_slices) {
  const BufferDescription& image = config.buffer_description;
  const bool fills_dram =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
  const bool fills_stp =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_STP;
  if (!KindOf(config).has_value()) return "Unsupported DMA configuration";
  if (image.layout != common::software::BUFFER_LAYOUT_LINEAR &&
      image.layout != common::software::BUFFER_LAYOUT_TILED) {
    return "Invalid layout";
  }
  if (fills_dram && image.layout == common::software::BUFFER_LAYOUT_TILED &&
      (!has_slices || ipu.isa_version < IsaVersion::MIRLOX)) {
    return "TILED_4x4 layout is not supported for DRAM writes";
  }
  if (!has_slices && config.line_buffer_address.slice_id_width != 0) {
    return "LBP spanning not supported for DMA";
  }
  const int32_t memory = config.line_buffer_offset.y;
  if (fills_stp && (memory % 4 != 0 || memory < 0 || memory > 16)) {
    return "Invalid STP SRAM type";
  }
  if (!image.shareable &&
      image.memory_space == common::software::BUFFER_MEMORY_SPACE_NONE &&
      (fills_dram ||
       config.src_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM)) {
    return "Invalid memory space";
  }
  if (image.rgba_packing > common::software::BUFFER_RGBA_PACKING_ARGB) {
    return "Invalid packing format";
  }
  if (!FitsIntoRecord(image)) return "Image is too large";
  if (config.sheet_size.x <= 0 || config.sheet_size.y <= 0 ||
      config.stripe_height <= 0) {
    return "No sheet size or stripe height";
  }
  if (config.noc_outstanding <= 0 ||
      config.noc_outstanding > ipu.dma_desc.max_noc_outstanding ||
      config.retry_interval <= 0) {
    return "Impossible network settings";
  }
  return nullptr;
}

driver::Image MakeImage(const DmaChannelConfig& config) {
  const BufferDescription& image = config.buffer_description;
  const bool is_tiled = image.layout == common::software::BUFFER_LAYOUT_TILED;
  auto record = driver::Image();
  record.plane_stride = image.plane_stride_in_bytes;
  record.width = static_cast<uint32_t>(image.width);
  record.height = static_cast<uint32_t>(image.height);
  record.offset_x = config.image_offset.x;
  record.offset_y = config.image_offset.y;
  record.row_stride = static_cast<uint32_t>(image.row_stride_in_bytes);
  record.rgba_packing = image.rgba_packing;
  record.bits_per_component = static_cast<uint8_t>(image.bits_per_component);
  record.planes = static_cast<uint8_t>(image.planes);
  record.components_per_plane =
      is_tiled ? 1 : static_cast<uint8_t>(image.components_per_plane);
  record.is_tiled = is_tiled;
  record.is_raw_packing = image.is_raw_packing;
  return record;
}

driver::DramTerminal<Address> MakeDramTerminal(const DmaChannelConfig& config) {
  const BufferDescription& image = config.buffer_description;
  auto record = driver::DramTerminal<Address>();
  if (image.shareable) {
    record.kind = 2;
    record.address_or_fd = image.share_fd;
    record.share_offset = static_cast<uint32_t>(image.share_offset_bytes);
  } else {
    record.kind = 1;
    record.address_or_fd = static_cast<Address>(image.base_address);
  }
  record.length = config.length_in_bytes != 0 ? config.length_in_bytes
                                              : image.ComputeSize();
  return record;
}

driver::LbpTerminal MakeLbpTerminal(const DmaChannelConfig& config) {
  const auto& address = config.line_buffer_address;
  return {address.pool_id,
          address.lb_id,
          address.ptr_id,
          config.line_buffer_offset.x,
          config.line_buffer_offset.y,
          config.gather_mode};
}

// The row says which memory is meant. The last two are both the lanes'.
driver::StpTerminal MakeStpTerminal(const DmaChannelConfig& config) {
  const auto memory = static_cast<uint32_t>(config.line_buffer_offset.y / 4);
  return {std::min(memory, 3u) + 1, config.line_buffer_address.pool_id,
          config.line_buffer_offset.x, memory == 4};
}

void SetLbp(const DmaChannelConfig& config,
            driver::FirstTerminal<Address>* record) {
  record->lbp = MakeLbpTerminal(config);
}
void SetLbp(const DmaChannelConfig& config,
            driver::SecondTerminal<Address>* record) {
  record->lbp = {MakeLbpTerminal(config), config.noc_terminal_index,
                 config.line_buffer_address.slice_id_lsb,
                 config.line_buffer_address.slice_id_width};
}
void SetStp(const DmaChannelConfig& config,
            driver::FirstTerminal<Address>* record) {
  record->stp = MakeStpTerminal(config);
}
void SetStp(const DmaChannelConfig& config,
            driver::SecondTerminal<Address>* record) {
  record->stp = {MakeStpTerminal(config), config.noc_terminal_index};
}

template <typename Terminal>
Terminal MakeTerminal(DmaChannelTerminal terminal,
                      const DmaChannelConfig& config) {
  auto record = Terminal();
  switch (terminal) {
    case common::hardware::DMA_CHANNEL_TERMINAL_LBP:
      SetLbp(config, &record);
      break;
    case common::hardware::DMA_CHANNEL_TERMINAL_STP:
      SetStp(config, &record);
      break;
    case common::hardware::DMA_CHANNEL_TERMINAL_DRAM:
      record.dram = MakeDramTerminal(config);
      break;
    case common::hardware::DMA_CHANNEL_TERMINAL_MIPI:
      break;
  }
  return record;
}

// Each interrupt once, also if the wait had to go on. The ids are the caller's
// own, whatever the driver has done to them.
void AddFired(const WaitInterrupts& wait, const driver::InterruptWait& record,
              TriggeredInterrupts* fired) {
  for (size_t i = 0; i < wait.entries().size(); ++i) {
    const auto& entry = record.entries[i];
    const int32_t id = wait.entries()[i].interrupt_id;
    if (entry.fired == 0 || fired->HasInterrupt(id)) continue;
    CHECK(fired->AddTriggeredInterrupt(id, entry.timestamp_ns, entry.error,
                                       entry.payload));
  }
}

driver::LineBuffer MakeLineBuffer(int32_t lbp_id, int32_t lb_id,
                                  const LineBufferConfig& config) {
  auto record = driver::LineBuffer();
  record.image_offset_x = config.image_offset.x;
  record.image_offset_y = config.image_offset.y;
  record.fb_offset = config.fb_offset;
  record.lbp_id = static_cast<uint8_t>(lbp_id);
  record.lb_id = static_cast<uint8_t>(lb_id);
  record.num_consumers = static_cast<uint8_t>(config.num_consumers);
  record.num_reuse_rows = static_cast<uint8_t>(config.num_reuse_rows);
  record.num_components = static_cast<uint8_t>(config.num_components);
  record.image_offset_z = static_cast<uint8_t>(config.image_offset.z);
  record.fb_rows = static_cast<uint16_t>(config.fb_rows);
  record.image_width = static_cast<uint16_t>(config.image_width);
  record.image_height = static_cast<uint16_t>(config.image_height);
  record.sb_rows = static_cast<uint16_t>(config.sb_rows);
  record.sb_cols = static_cast<uint16_t>(config.sb_cols);
  record.fb_base_address = config.fb_base_address;
  record.sb_base_address = config.sb_base_address;
  record.padding_method = static_cast<uint32_t>(config.padding.method);
  record.padding_value_or_period =
      static_cast<uint16_t>(config.padding.value_or_period);
  record.second.enable_chaining = config.enable_chaining;
  record.second.has_physical_addresses =
      config.address_mode == common::hardware::LineBufferAddressMode::PHYSICAL;
  return record;
}

bool FitsIntoRecord(int32_t lbp_id, int32_t lb_id,
                    const LineBufferConfig& config) {
  return Fits<uint8_t>(lbp_id) && Fits<uint8_t>(lb_id) &&
         Fits<uint8_t>(config.num_consumers) &&
         Fits<uint8_t>(config.num_reuse_rows) &&
         Fits<uint8_t>(config.num_components) &&
         Fits<uint16_t>(config.image_width) &&
         Fits<uint16_t>(config.image_height);
}

constexpr char kNoStreams[] = "no streams specified\n";

// None for all of them.
uint32_t MaskOf(std::optional<absl::Span<const uint8_t>> stream_ids) {
  uint32_t mask = 0;
  for (const uint8_t id : stream_ids.value_or(absl::Span<const uint8_t>())) {
    if (id < 32) mask |= 1u << id;
  }
  return mask;
}

uint32_t NumberOf(PerformanceMonitorBlock block) {
  CHECK_LE(block, PERFORMANCE_MONITOR_STP) << "Unreachable code ";
  return block;
}

driver::CounterConfig::Operand MakeOperand(
    const PerformanceMonitorCounterConfig::Operand& operand) {
  return {operand.sel, operand.mask, operand.match, operand.inv};
}

bool IsScalarMemory(IpuMemoryType memory) {
  return memory == common::hardware::STP_INSTRUCTION_MEMORY ||
         memory == common::hardware::STP_SCALAR_CONSTANT_MEMORY ||
         memory == common::hardware::STP_SCALAR_DATA_MEMORY;
}

driver::LinearMemory<Address> MakeLinearMemory(
    const IpuMemoryLocation& location, Address data, uint32_t size) {
  const auto& [node, memory] = location.memory_identifier;
  auto record = driver::LinearMemory<Address>();
  record.data = data;
  record.size = size;
  record.offset = location.offset;
  record.unit_id = node.id;
  if (node.type == common::hardware::STP_NODE) {
    record.memory = memory + 1;
    record.has_instructions =
        memory == common::hardware::STP_INSTRUCTION_MEMORY;
  }
  return record;
}

int32_t NotSupported(const char* reason) {
  LOG(ERROR) << reason;
  return -EOPNOTSUPP;
}

// Why blobs cannot be moved between there and the host, or null.
const char* FindFault(const IpuMemoryLocation& location, bool is_host_memory) {
  if (!is_host_memory) {
    return "write blob from other than host RAM is not supported";
  }
  const auto node = location.memory_identifier.node.type;
  if (node != common::hardware::STP_NODE &&
      node != common::hardware::LBP_NODE) {
    return "write blob to unsupported node type";
  }
  return nullptr;
}

}  // namespace

// Lanes' memory and registers are each numbered through. An entry is a sheet: a
// value of 16 bits for each lane, and with a halo for some around them.
struct IpuHardwareHal::LaneMemory {
  int32_t sheet_size() const { return 2 * sheet_width * sheet_height; }

  int32_t sheet_width;
  int32_t sheet_height;
  bool in_registers;
  int32_t first_entry;
};

std::optional<IpuHardwareHal::LaneMemory> IpuHardwareHal::FindLaneMemory(
    IpuMemoryType memory) const {
  const auto& stp = ipu_desc_->stp_desc;
  const auto make = [&stp](bool has_halo, bool in_registers,
                           int32_t first_entry) {
    return LaneMemory{stp.GetSheetWidth(has_halo), stp.GetSheetHeight(has_halo),
                      in_registers, first_entry};
  };
  switch (memory) {
    case common::hardware::STP_VECTOR_MEMORY:
      return make(false, false, 0);
    case common::hardware::STP_SHEET_MEMORY:
      return make(true, false, 0);
    case common::hardware::STP_SPILL_MEMORY:
      return make(false, false, stp.private_memory_halo_entries);
    case common::hardware::STP_VECTOR_REGISTER:
      return make(false, true, 0);
    case common::hardware::STP_SHIFT_REGISTER:
      return make(true, true, 0);
    case common::hardware::STP_TEMP_REGISTER:
      return make(false, true,
                  stp.number_of_register[korvane::OPERAND_REGISTER_Shift]);
    default:
      return std::nullopt;
  }
}

// Inputs and outputs have the same requests under other numbers.
struct IpuHardwareHal::MipiDirection {
  const char* name;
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

IpuHardwareHal::IpuHardwareHal(int32_t fd, const IpuDescription* ipu_desc)
    : fd_(fd), ipu_desc_(ipu_desc) {
  CHECK(fd_ != -1);
}

IpuHardwareHal::~IpuHardwareHal() { platform::CloseDeviceNode(fd_); }

template <typename Argument>
int IpuHardwareHal::Request(driver::Request request, Argument argument) const {
  return platform::DeviceNodeIoctl(fd_, request, argument);
}

int IpuHardwareHal::Request(driver::Request request) const {
  return platform::DeviceNodeIoctl(fd_, request);
}

int32_t IpuHardwareHal::Initialize() {
  read_backs_.clear();
  auto capabilities = driver::Capabilities();
  int answer = Request(driver::kGetCapabilities, &capabilities);
  if (answer < 0 && errno == ENOTTY) {
    answer = Request(driver::kGetIpuCapabilities, &capabilities);
  }
  return Report(answer, "unable to get IPU capabilities");
}

int32_t IpuHardwareHal::ResetIpu() {
  read_backs_.clear();
  return Report(Request(driver::kResetIpu), "IPU reset failed");
}

int32_t IpuHardwareHal::AllocateProcessor(int32_t stp_id) {
  return ReportAllocation(Request(driver::kAllocateProcessor, stp_id), "stp",
                          stp_id, ": unable to allocate processor ");
}

int32_t IpuHardwareHal::AllocateLineBufferPool(int32_t lbp_id) {
  return ReportAllocation(Request(driver::kAllocateLineBufferPool, lbp_id),
                          "lbp", lbp_id,
                          ": unable to allocate line buffer pool");
}

int32_t IpuHardwareHal::AllocateDmaChannel(int32_t channel_id) {
  return ReportAllocation(Request(driver::kAllocateDmaChannel, channel_id),
                          "dma_ch", channel_id,
                          ": unable to allocate dma channel");
}

int32_t IpuHardwareHal::AllocateInterrupt(int32_t interrupt_id) {
  return ReportAllocation(Request(driver::kAllocateInterrupt, interrupt_id),
                          "int", interrupt_id,
                          ": unable to allocate interrupt ");
}

int32_t IpuHardwareHal::AllocateBulkResources(uint64_t stp_id_mask,
                                              uint64_t lbp_id_mask,
                                              uint64_t dma_channel_id_mask,
                                              uint64_t interrupt_id_mask,
                                              uint64_t timeout_ns) {
  driver::BulkAllocation record = {stp_id_mask >> 1, lbp_id_mask,
                                   dma_channel_id_mask, interrupt_id_mask,
                                   timeout_ns};
  return ReportAllocation(
      Request(driver::kAllocateBulk, &record),
      "Unable to allocate bulk resources; stp_id_mask = ",
      absl::Hex(stp_id_mask), " lbp_id_mask = ", absl::Hex(lbp_id_mask),
      " dma_channel_id_mask = ", absl::Hex(dma_channel_id_mask),
      " interrupt_id_mask = ", absl::Hex(interrupt_id_mask),
      " timeout_ns = ", absl::Hex(timeout_ns), " ");
}

int32_t IpuHardwareHal::FreeProcessor(int32_t stp_id) {
  return Report(Request(driver::kFreeProcessor, stp_id), "stp", stp_id,
                ": unable to release processor ");
}

int32_t IpuHardwareHal::FreeLineBufferPool(int32_t lbp_id) {
  return Report(Request(driver::kFreeLineBufferPool, lbp_id), "lbp", lbp_id,
                ": unable to release line buffer pool ");
}

int32_t IpuHardwareHal::FreeDmaChannel(int32_t channel_id) {
  read_backs_.erase(channel_id);
  return Report(Request(driver::kFreeDmaChannel, channel_id), "dma_ch",
                channel_id, ": unable to release dma channel ");
}

int32_t IpuHardwareHal::FreeInterrupt(int32_t interrupt_id) {
  return Report(Request(driver::kFreeInterrupt, interrupt_id), "int",
                interrupt_id, ": unable to release interrupt ");
}

int32_t IpuHardwareHal::ResetDma() {
  read_backs_.clear();
  return Report(Request(driver::kResetDma), "DMA reset failed");
}

int32_t IpuHardwareHal::ResetDmaChannel(int32_t channel_id) {
  read_backs_.erase(channel_id);
  return Report(Request(driver::kResetDmaChannel, channel_id),
                "dma channel reset failed");
}

int32_t IpuHardwareHal::AttachDmaBuffer(int32_t channel_id,
                                        const DmaChannelConfig& config,
                                        bool auto_start,
                                        bool notify_on_completion) {
  const BufferDescription& image = config.buffer_description;
  const bool needs_read_back =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM &&
      !image.shareable;
  if (needs_read_back && read_backs_.count(channel_id) != 0) {
    LOG(ERROR) << "dma" << channel_id
               << " still has data for the buffer before";
    return -EBUSY;
  }
  const int32_t error = HasFirstRecordForms()
                            ? SetUpDmaChannel<driver::FirstTerminal<Address>>(
                                  driver::kSetUpDmaChannel, channel_id, config,
                                  auto_start, notify_on_completion)
                            : SetUpDmaChannel<driver::SecondTerminal<Address>>(
                                  driver::kSetUpDmaChannelSecond, channel_id,
                                  config, auto_start, notify_on_completion);
  if (error == 0 && needs_read_back) {
    read_backs_[channel_id] = {image.GetBaseAddressAsPointer(),
                               static_cast<uint32_t>(image.ComputeSize())};
  }
  return error;
}

template <typename Terminal>
int32_t IpuHardwareHal::SetUpDmaChannel(driver::Request request,
                                        int32_t channel_id,
                                        const DmaChannelConfig& config,
                                        bool auto_start,
                                        bool notify_on_completion) {
  const char* const fault =
      FindFault(config, *ipu_desc_, /*has_slices=*/!HasFirstRecordForms());
  if (fault != nullptr) return Refuse(fault);
  const util::Status alignment =
      korvane::CheckDmaChannelConfigAlignment(config, ipu_desc_->dma_desc);
  if (!alignment.ok()) return Refuse(alignment.ToString());

  auto record = driver::DmaChannel<Terminal>();
  record.channel_id = channel_id;
  record.transfer_kind = *KindOf(config);
  record.image = MakeImage(config);
  record.source = MakeTerminal<Terminal>(config.src_terminal, config);
  record.destination = MakeTerminal<Terminal>(config.dst_terminal, config);
  record.sheet_width = config.sheet_size.x;
  record.sheet_height = config.sheet_size.y;
  record.stripe_height = config.stripe_height;
  record.noc_outstanding = config.noc_outstanding;
  record.retry_interval = config.retry_interval;
  record.notify_on_completion = notify_on_completion;
  record.auto_start = auto_start;
  return Report(Request(request, &record), "setup dma channel", channel_id,
                " failed");
}

// The description's version counts, not the driver's own.
bool IpuHardwareHal::HasFirstRecordForms() const {
  return ipu_desc_->hardware_version_major < HardwareVersionMajor::MIRLOX_MAJOR;
}

int32_t IpuHardwareHal::StartDmaTransfer(int32_t channel_id) {
  return Report(Request(driver::kStartDmaTransfer, channel_id),
                "start dma transfer failed");
}

int32_t IpuHardwareHal::BindDmaInterrupt(int32_t channel_id,
                                         int32_t interrupt_id) {
  return BindInterrupt(driver::kBindDmaInterrupt, driver::kUnbindDmaInterrupt,
                       "dma", channel_id, interrupt_id);
}

int32_t IpuHardwareHal::BindInterrupt(driver::Request bind,
                                      driver::Request unbind, const char* unit,
                                      int32_t id, int32_t interrupt_id) {
  if (interrupt_id != kNoInterrupt) {
    driver::InterruptBinding record = {id, interrupt_id};
    return Report(Request(bind, &record), unit, id, ": bind to int",
                  interrupt_id, " failed");
  }
  const int answer = Request(unbind, id);
  if (answer < 0 && errno == ENOENT) {
    LOG(WARNING) << unit << id << ": no interrupt to unbind";
    return 0;
  }
  return Report(answer, unit, id, ": unbind failed");
}

int32_t IpuHardwareHal::WriteToBuffer(void* device_address, size_t size,
                                      const void* data) {
  CHECK(device_address != nullptr);
  CHECK(data != nullptr);
  if (device_address != data) std::memcpy(device_address, data, size);
  return 0;
}

int32_t IpuHardwareHal::ReadFromBuffer(const void* device_address, size_t size,
                                       void* data) {
  return WriteToBuffer(data, size, device_address);
}

int32_t IpuHardwareHal::SetupLineBuffer(int32_t lbp_id, int32_t lb_id,
                                        const LineBufferConfig& config) {
  const util::Status status = korvane::CheckLineBufferConfig(config);
  if (!status.ok()) return Refuse(status.ToString());
  if (!FitsIntoRecord(lbp_id, lb_id, config)) {
    return Refuse(absl::StrCat("No line buffer ", lb_id, " of pool ", lbp_id,
                               " holds this image"));
  }
  driver::LineBuffer record = MakeLineBuffer(lbp_id, lb_id, config);
  return Report(Request(HasFirstRecordForms() ? driver::kSetUpLineBuffer
                                              : driver::kSetUpLineBufferSecond,
                        &record),
                "setup line buffer failed");
}

int32_t IpuHardwareHal::StartProcessor(int32_t stp_id) {
  return Report(Request(driver::kStartProcessor, stp_id),
                "start processor failed");
}

int32_t IpuHardwareHal::StopProcessor(int32_t stp_id) {
  return Report(Request(driver::kStopProcessor, stp_id),
                "stop processor failed");
}

int32_t IpuHardwareHal::ResumeProcessor(int32_t stp_id) {
  return Report(Request(driver::kResumeProcessor, stp_id),
                "resume processor failed");
}

int32_t IpuHardwareHal::ResetProcessor(int32_t stp_id) {
  return Report(Request(driver::kResetProcessor, stp_id),
                "reset processor failed");
}

int32_t IpuHardwareHal::ResetAllProcessors() {
  return Report(Request(driver::kResetAllProcessors),
                "reset all processors failed");
}

int32_t IpuHardwareHal::GetProcessorState(int32_t stp_id,
                                          ProcessorState* state) {
  auto record = driver::ProcessorState();
  record.stp_id = static_cast<uint8_t>(stp_id);
  const int32_t error = Report(Request(driver::kGetProcessorState, &record),
                               "get program state failed");
  if (error != 0) return error;
  *state = {record.enabled != 0, record.stalled != 0,
            static_cast<int32_t>(record.program_counter)};
  return 0;
}

int32_t IpuHardwareHal::GetAllProcessorStates(uint64_t* enabled_mask,
                                              uint64_t* stalled_mask) {
  auto record = driver::AllProcessorStates();
  const int32_t error = Report(Request(driver::kGetAllProcessorStates, &record),
                               "get all processor states failed");
  if (error != 0) return error;
  if (enabled_mask != nullptr) *enabled_mask = record.enabled_mask;
  if (stalled_mask != nullptr) *stalled_mask = record.stalled_mask;
  return 0;
}

bool IpuHardwareHal::WaitForAllProcessorsIdle() {
  return Report(Request(driver::kWaitForAllProcessorsIdle),
                "wait for all stps to go idle failed") == 0;
}

bool IpuHardwareHal::IsProcessorIdle(int32_t stp_id) {
  const int answer = Request(driver::kIsProcessorIdle, stp_id);
  return Report(answer, "get processor idle failed") == 0 && answer == 1;
}

int32_t IpuHardwareHal::BindStpInterrupt(int32_t stp_id, int32_t interrupt_id) {
  if (interrupt_id == kNoInterrupt) {
    return Report(Request(driver::kUnbindStpInterrupt, stp_id),
                  "unbind stp interrupt failed");
  }
  driver::InterruptBinding record = {stp_id, interrupt_id};
  return Report(Request(driver::kBindStpInterrupt, &record),
                "bind stp interrupt failed");
}

int32_t IpuHardwareHal::SetupStencilProcessor(int32_t stp_id,
                                              const std::string& program) {
  // With its final zero.
  return Report(SendProgram(stp_id, program.c_str(), program.size() + 1),
                "setup stencil processor failed");
}

int32_t IpuHardwareHal::SetupStencilProcessorBinary(
    int32_t stp_id, absl::Span<const uint8_t> program) {
  if (SendProgram(stp_id, program.data(), program.size()) >= 0) return 0;
  const int32_t error = errno;
  LOG(ERROR) << "setup stencil processor failed, error = " << error;
  return error;
}

int IpuHardwareHal::SendProgram(int32_t stp_id, const void* program,
                                size_t size) {
  driver::UnitData<Address> record = {stp_id, ToAddress(program),
                                      static_cast<uint32_t>(size)};
  return Request(driver::kSetProgram, &record);
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramEnable(uint64_t stp_mask) {
  return Report(
      Request(driver::kEnableHistogram, static_cast<uint32_t>(stp_mask)),
      "KV_STP_PC_HISTOGRAM_ENABLE failed");
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramClear(uint64_t stp_mask) {
  return Report(
      Request(driver::kClearHistogram, static_cast<uint32_t>(stp_mask)),
      "KV_STP_PC_HISTOGRAM_CLEAR failed");
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramRead(
    int32_t stp_id, StencilProcessorPcHistogram* histogram) {
  // The bins follow the record.
  constexpr size_t kHeaderWords = sizeof(driver::Histogram) / sizeof(uint32_t);
  std::vector<uint32_t> words(kHeaderWords +
                              ipu_desc_->stp_desc.instruction_memory_entries);
  driver::Histogram record = {stp_id, 0, 0};
  std::memcpy(words.data(), &record, sizeof(record));
  const int32_t error = Report(Request(driver::kReadHistogram, words.data()),
                               "KV_STP_PC_HISTOGRAM_READ failed");
  if (error != 0) return error;
  std::memcpy(&record, words.data(), sizeof(record));
  *histogram = {record.disabled,
                record.running,
                {words.begin() + kHeaderWords, words.end()}};
  return 0;
}

int32_t IpuHardwareHal::WaitForInterrupts(const WaitInterrupts& wait,
                                          TriggeredInterrupts* fired) {
  auto record = driver::InterruptWait();
  for (const WaitInterrupts::Entry& entry : wait.entries()) {
    auto& interrupt = record.entries[record.num_entries++];
    interrupt.interrupt_id = entry.interrupt_id;
    interrupt.flags = (entry.required ? 2 : 0) | (entry.priority ? 1 : 0);
    interrupt.fired = fired->HasInterrupt(entry.interrupt_id);
    if (entry.required) ++record.num_required;
  }
  const bool goes_on =
      time_left_ns_ != 0 && waited_mask_ == wait.interrupts_mask();
  record.time_left_ns =
      goes_on ? time_left_ns_ : absl::ToInt64Nanoseconds(wait.timeout());
  waited_mask_ = wait.interrupts_mask();

  int error;
  do {
    // Whatever the driver says, waits only get shorter.
    const int64_t longest_ns = std::max<int64_t>(record.time_left_ns, 0);
    error = Request(driver::kWaitForInterrupts, &record) < 0 ? errno : 0;
    record.time_left_ns =
        std::clamp<int64_t>(record.time_left_ns, 0, longest_ns);
    fired->set_wait_time(absl::Nanoseconds(record.time_left_ns));
    AddFired(wait, record, fired);
  } while (error == EINTR);

  const bool is_over =
      error == 0 && fired->HasAllInterrupts(wait.required_mask());
  time_left_ns_ = is_over || error == ECANCELED ? 0 : record.time_left_ns;
  if (error == 0) return FetchReadBacks();
  read_backs_.clear();
  return -error;
}

int32_t IpuHardwareHal::FetchReadBacks() {
  for (auto it = read_backs_.begin(); it != read_backs_.end();) {
    const auto [channel_id, buffer] = *it;
    const int is_ready = Request(driver::kGetReadBackStatus, channel_id);
    int32_t error = Report(is_ready, "error getting status for dma channel_id ",
                           channel_id);
    if (error == 0 && is_ready > 0) {
      driver::UnitData<Address> record = {channel_id, ToAddress(buffer.data),
                                          buffer.size};
      error = Report(Request(driver::kReadBack, &record),
                     "read dma transfer of channel ", channel_id, " failed");
    }
    if (error != 0) {
      read_backs_.clear();
      return error;
    }
    it = is_ready > 0 ? read_backs_.erase(it) : std::next(it);
  }
  return 0;
}

int32_t IpuHardwareHal::WriteBlobToMemory(const BufferDescription& blob,
                                          const IpuMemoryLocation& location) {
  const char* const fault =
      FindFault(location, blob.memory_space ==
                              common::software::BUFFER_MEMORY_SPACE_HOST);
  if (fault != nullptr) return NotSupported(fault);

  const auto& [node, memory] = location.memory_identifier;
  const int64_t size = blob.ComputeSize();
  if (!Fits<uint32_t>(size)) return Refuse("Blob is too large");
  auto linear =
      MakeLinearMemory(location, static_cast<Address>(blob.base_address),
                       static_cast<uint32_t>(size));
  linear.pads_to_align = FlagValue(FLAGS_sram_write_pad_to_align);
  if (node.type == common::hardware::LBP_NODE) {
    return Report(Request(driver::kWriteLineBufferPool, &linear),
                  "lbp write failed");
  }
  if (IsScalarMemory(memory)) {
    return Report(Request(driver::kWriteScalars, &linear),
                  "stp linear write failed");
  }
  if (memory == common::hardware::STP_VECTOR_BROADCAST_MEMORY) {
    return BroadcastToLanes(linear);
  }
  return WriteLanes(blob, location);
}

int32_t IpuHardwareHal::BroadcastToLanes(
    const driver::LinearMemory<Address>& data) {
  const int32_t sheet_size =
      FindLaneMemory(common::hardware::STP_VECTOR_MEMORY)->sheet_size();
  if (data.offset % sheet_size != 0)
    return Refuse("Broadcast does not start at an entry");
  auto record = driver::LaneBroadcast<Address>();
  record.values = data.data;
  record.size = data.size;
  record.entry = data.offset / sheet_size;
  record.stp_id = data.unit_id;
  return Report(Request(driver::kBroadcastLanes, &record),
                "stp broadcast write failed");
}

int32_t IpuHardwareHal::ReadBlobFromMemory(const IpuMemoryLocation& location,
                                           uint32_t size,
                                           const DramLocation& destination) {
  const char* const fault =
      FindFault(location, destination.dram_type == HOST_DRAM);
  if (fault != nullptr) return NotSupported(fault);

  const auto& [node, memory] = location.memory_identifier;
  auto linear = MakeLinearMemory(
      location, static_cast<Address>(destination.address), size);
  if (node.type == common::hardware::LBP_NODE) {
    VLOG(2) << "Reading blob from lbp memory " << location.offset << " "
            << size;
    return Report(Request(driver::kReadLineBufferPool, &linear),
                  "lbp read failed");
  }
  if (IsScalarMemory(memory)) {
    VLOG(2) << "Reading blob from stp scalar " << linear.memory << " "
            << location.offset << " " << size;
    return Report(Request(driver::kReadScalars, &linear),
                  "stp linear read failed");
  }
  return ReadLanes(location, size, destination.address);
}

int32_t IpuHardwareHal::ReadLanes(const IpuMemoryLocation& location,
                                  uint32_t size, int64_t destination) {
  const auto memory = FindLaneMemory(location.memory_identifier.type);
  if (!memory.has_value()) return NotSupported("unsupported memory type");
  if (size == 0 || size % memory->sheet_size() != 0) {
    return Refuse(absl::StrCat(size, " bytes are not whole sheets"));
  }
  BufferDescription sheets(common::software::BUFFER_LAYOUT_TILED,
                           memory->sheet_width, memory->sheet_height,
                           size / memory->sheet_size(), 16, 1);
  sheets.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  sheets.base_address = destination;
  return MoveLanes(driver::kReadLanes, sheets, location, *memory);
}

int32_t IpuHardwareHal::WriteLanes(const BufferDescription& blob,
                                   const IpuMemoryLocation& location) {
  const auto memory = FindLaneMemory(location.memory_identifier.type);
  if (!memory.has_value()) return NotSupported("unsupported memory type");
  const auto& stp = ipu_desc_->stp_desc;
  if (blob.width % stp.lane_group_width != 0 ||
      blob.height % stp.lane_group_height != 0) {
    return Refuse(absl::StrCat(blob.width, " x ", blob.height,
                               " values are not whole lane groups"));
  }
  return MoveLanes(driver::kWriteLanes, blob, location, *memory);
}

// Each plane of the blob is an entry of the memory.
int32_t IpuHardwareHal::MoveLanes(driver::Request request,
                                  const BufferDescription& blob,
                                  const IpuMemoryLocation& location,
                                  const LaneMemory& memory) {
  const bool writes = request == driver::kWriteLanes;
  const int32_t width = ipu_desc_->stp_desc.lane_group_width;
  const int32_t height = ipu_desc_->stp_desc.lane_group_height;
  std::vector<uint16_t> values(static_cast<size_t>(width) * height);
  auto record = driver::LaneGroup<Address>();
  record.values = ToAddress(values.data());
  record.size = static_cast<uint32_t>(values.size() * sizeof(values[0]));
  record.stp_id = location.memory_identifier.node.id;
  record.in_registers = memory.in_registers;
  const int32_t first_entry =
      memory.first_entry + location.offset / memory.sheet_size();
  for (int32_t plane = 0; plane < blob.planes; ++plane) {
    record.entry = first_entry + plane;
    for (record.y = 0; record.y < blob.height / height; ++record.y) {
      for (record.x = 0; record.x < blob.width / width; ++record.x) {
        const int64_t left = int64_t{record.x} * width;
        const int64_t top = int64_t{record.y} * height;
        for (int32_t i = 0; writes && i < width * height; ++i) {
          values[i] = static_cast<uint16_t>(
              blob.ReadComponent(left + i % width, top + i / width, plane));
        }
        const int32_t error = Report(Request(request, &record), "stp vector ",
                                     writes ? "write" : "read", " failed");
        if (error != 0) return error;
        for (int32_t i = 0; !writes && i < width * height; ++i) {
          blob.WriteComponent(left + i % width, top + i / width, plane,
                              values[i]);
        }
      }
    }
  }
  return 0;
}

int32_t IpuHardwareHal::PerformanceMonitorAllocate(
    PerformanceMonitorBlock block) {
  return Request(driver::kAllocateCounters, static_cast<int32_t>(block));
}

int32_t IpuHardwareHal::PerformanceMonitorRelease(
    PerformanceMonitorBlock block) {
  return Request(driver::kFreeCounters, static_cast<int32_t>(block));
}

int32_t IpuHardwareHal::PerformanceMonitorConfigWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorCounterConfig& config) {
  CHECK(config.mode <= PerformanceMonitorMode::kCountIncrement)
      << "Unreachable code ";
  driver::CounterConfig record = {NumberOf(block),
                                  core_id,
                                  counter_id,
                                  static_cast<uint32_t>(config.mode),
                                  config.threshold,
                                  MakeOperand(config.increment),
                                  MakeOperand(config.decrement)};
  return Report(Request(driver::kConfigureCounter, &record),
                "PerformanceMonitorConfigWrite failed");
}

int32_t IpuHardwareHal::PerformanceMonitorValueRead(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    PerformanceMonitorValue* value) {
  auto record = driver::CounterValue();
  record.block = NumberOf(block);
  record.core_id = core_id;
  record.counter_id = counter_id;
  const int32_t error = Report(Request(driver::kReadCounter, &record),
                               "PerformanceMonitorValueRead failed");
  if (error != 0) return error;
  *value = {record.count, record.accumulator, record.count_overflow != 0,
            record.accumulator_overflow != 0,
            record.accumulator_underflow != 0};
  return 0;
}

int32_t IpuHardwareHal::PerformanceMonitorValueWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorValue& value) {
  driver::CounterValue record = {NumberOf(block),
                                 core_id,
                                 counter_id,
                                 value.count,
                                 value.accumulator,
                                 value.accumulator_overflow,
                                 value.accumulator_underflow,
                                 value.count_overflow};
  return Report(Request(driver::kWriteCounter, &record),
                "PerformanceMonitorValueWrite failed");
}

int32_t IpuHardwareHal::PerformanceMonitorEnable(PerformanceMonitorBlock block,
                                                 int32_t core_id, bool enable,
                                                 int32_t channel_id_0,
                                                 int32_t channel_id_1,
                                                 int32_t read_pointer) {
  driver::CounterEnabling record = {NumberOf(block), core_id,
                                    enable,          channel_id_0,
                                    channel_id_1,    read_pointer};
  return Report(Request(driver::kEnableCounters, &record),
                "PerformanceMonitorEnable failed");
}

int32_t IpuHardwareHal::RequestForStream(const MipiDirection& direction,
                                         driver::Request request,
                                         int32_t stream_id, const char* what) {
  return Report(Request(request, stream_id), "mipi ", direction.name, " stream",
                stream_id, ": unable to ", what, " stream ");
}

int32_t IpuHardwareHal::SetUpStream(const MipiDirection& direction,
                                    int32_t stream_id,
                                    const MipiStreamConfig& config) {
  if (config.stripe_height <= 0) {
    return Refuse(absl::StrCat("mipi ", direction.name, " stream", stream_id,
                               ": no stripe height"));
  }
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
  if (stream_ids.has_value() && stream_ids->empty()) return Refuse(kNoStreams);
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
