/*
 * Moves programs and parameters from host memory into stencil processors. UploadPrograms and
 * UploadParameters are the entry points; both hand their DMA work to Transfer, which puts all
 * images on one channel and waits once, and both write through the hardware layer where there is
 * no image or pool. Vector data is first laid out lane by lane in pooled images, one for each
 * processor, which LaneImages holds until they have been read. Scalar data is joined into runs and
 * written directly. With a command queue the transfers may finish after these functions return, so
 * their images must live on until then.
 */
#include "korvane/host_sw/api/processor_upload.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

#include "absl/types/span.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/imx_debug.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/ram_image.h"
#include "korvane/host_sw/api/vector_ram_pool.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"

namespace imx_internal {
namespace {

using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::hardware::StencilProcessorDescription;
using common::software::BufferDescription;
using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

// Everything for one memory of a processor.
struct RamTransfer {
  // Borrowed: whoever owns the image has to keep it until the transfer is over.
  const RamImage* image;
  int32_t stp_id;
  IpuMemoryType memory;
};

common::hardware::DmaChannelConfig MakeChannelConfig(
    const RamTransfer& transfer, const common::hardware::DmaDescription& dma) {
  // Zero in the flag means no override, so the default of the device applies.
  const int32_t retry_interval = FlagValue(FLAGS_dma_retry_interval_override);
  common::hardware::DmaChannelConfig config;
  config.src_terminal = common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
  config.dst_terminal = common::hardware::DMA_CHANNEL_TERMINAL_STP;
  config.line_buffer_address.pool_id = transfer.stp_id;
  // Selects the memory inside the processor by the number of its type, in steps of 4, so the
  // numeric values of IpuMemoryType matter here.
  config.line_buffer_offset = {0, 4 * transfer.memory};
  config.buffer_description = transfer.image->description();
  config.sheet_size = {64, 4};
  config.stripe_height = 4;
  config.noc_outstanding = dma.max_noc_outstanding;
  config.retry_interval =
      retry_interval != 0 ? retry_interval : dma.default_retry_interval;
  return config;
}

// Waits for the one interrupt of the channel and acknowledges it only after a successful wait.
// After a timeout it stays unacknowledged, and Transfer resets the channel.
ImxError WaitForChannel(int32_t channel, ImxDevice* device) {
  imx_hal::HalInterface* const hal = device->hal();
  const auto& interrupts = device->ipu_description().interrupt_desc;
  imx_hal::WaitInterrupts wait(interrupts);
  wait.AddWaitInterrupt(interrupts.GetInterruptForDmaChannel(channel),
                        /*required=*/true, /*priority=*/false);
  wait.set_timeout(GetJobTimeout());
  imx_hal::TriggeredInterrupts fired(interrupts);
  // Others hear later how it went.
  const bool is_remote = ipu::CommandQueueHal::From(hal) != nullptr;
  const ImxError error =
      ToImxError(hal->WaitForInterrupts(wait, is_remote ? nullptr : &fired));
  if (error != IMX_SUCCESS) return error;
  return ToImxError(hal->AcknowledgeInterrupts(wait.interrupts_mask()));
}

// When this returns, nobody reads the images any more, unless the hardware
// layer only collects commands.
ImxError Transfer(const std::vector<RamTransfer>& transfers,
                  ImxDevice* device) {
  // Has to come before the check for channels: a device without any can still take programs word
  // by word, and then the list is empty.
  if (transfers.empty()) return IMX_SUCCESS;
  if (device->resources().dma_channels.empty()) {
    LOG(ERROR) << "No general dma channels were allocated to device; cannot "
                  "perform STP Upload via DMA";
    return IMX_FAILURE;
  }
  const int32_t channel = device->resources().dma_channels.back();
  VLOG(2) << "DMA channel for STP parameters: " << channel;
  ImxError error = IMX_SUCCESS;
  for (const RamTransfer& transfer : transfers) {
    // Each transfer starts at once, but only the last one notifies, so that there is a single
    // interrupt to wait for: of three images, the third raises it. The last is recognized by its
    // address, so the loop variable must stay a reference.
    error = ToImxError(device->hal()->AttachDmaBuffer(
        channel,
        MakeChannelConfig(transfer, device->ipu_description().dma_desc),
        /*auto_start=*/true,
        /*notify_on_completion=*/&transfer == &transfers.back()));
    if (error != IMX_SUCCESS) break;
    if (!FlagValue(FLAGS_debug_dump_stp_config)) continue;
    const common::hardware::IpuMemoryIdentifier target = {
        {common::hardware::STP_NODE, transfer.stp_id}, transfer.memory};
    LOG(INFO) << "Configuring STP at location " << target << " via dma upload";
    LOG(INFO) << "DmaChannel " << channel
              << " information after dma configuration, before upload:";
    LogDmaChannelRegisters(channel);
  }
  if (error == IMX_SUCCESS) error = WaitForChannel(channel, device);
  // Also reached when attaching fails halfway. Transfers attached before that have already
  // started, and the reset stops them before the caller gives up the images.
  if (error != IMX_SUCCESS) {
    LOG(ERROR) << "Upload to stencil processors failed";
    device->hal()->ResetDmaChannel(channel);
  }
  return error;
}

// Puts values into the lanes' own memories, an entry after the other. A table
// that all lanes use is dealt out among the groups of lanes instead: each entry
// of the memory takes as much of it as a few neighbouring groups have room for,
// in turn, and the other groups have copies.
bool WriteLanes(const DataBlob& blob, const IpuMemoryLocation& location,
                const StencilProcessorDescription& stp,
                const BufferDescription& image) {
  const auto* const values =
      reinterpret_cast<const uint16_t*>(blob.host_address());
  const auto num_values =
      static_cast<int64_t>(blob.host_size_in_bytes() / sizeof(uint16_t));
  // Only this memory type holds a shared table. Other blobs have a separate value for each lane.
  const bool is_table = location.memory_identifier.type ==
                        common::hardware::STP_VECTOR_BROADCAST_MEMORY;
  // Partitioning pays no role below the minimum size: 40 values with a minimum of 64 stay in one
  // part, with a minimum of 32 they are split.
  const bool is_whole =
      blob.num_entries() < blob.minimum_size_for_partitioning();
  const int64_t num_parts =
      is_whole ? 1 : blob.partition_parameters().partitions();
  const int64_t lanes = int64_t{stp.simd_width} * stp.simd_height;
  // For 16 x 16 lanes in groups of 4 x 2, an entry takes 256 separate values, 8 values of an
  // undivided table, or 32 of a table in four parts.
  const int64_t values_per_entry =
      is_table ? num_parts * stp.lane_group_size() : lanes;
  const int64_t entry_size = lanes * int64_t{sizeof(uint16_t)};
  // Offsets count bytes over all lanes: with 256 lanes an entry has 512 bytes, so offset 512 is
  // entry 1.
  const int64_t first_entry = location.offset / entry_size;
  const int64_t num_entries =
      (num_values + values_per_entry - 1) / values_per_entry;
  // Checked before the first write, so a blob that is refused leaves the image as it was.
  if (location.offset % entry_size != 0 ||
      first_entry + num_entries > image.planes) {
    return false;
  }
  for (int64_t entry = 0; entry < num_entries; ++entry) {
    for (int64_t y = 0; y < stp.simd_height; ++y) {
      for (int64_t x = 0; x < stp.simd_width; ++x) {
        const int64_t lane_in_group =
            y % stp.lane_group_height * stp.lane_group_width +
            x % stp.lane_group_width;
        // Rows of groups take the parts in turn, and groups in the same row hold the same part.
        // With groups two lanes high and four parts, y = 2 belongs to part 1, and y = 8 is back at
        // part 0.
        const int64_t part = y / stp.lane_group_height % num_parts;
        // Neighbouring values of a table go to different parts. In lane (1, 0) of a table in four
        // parts, part is 0 and lane_in_group is 1, so entry 0 gets value 0 + 1 * 4 = 4.
        const int64_t i = entry * values_per_entry +
                          (is_table ? part + lane_in_group * num_parts
                                    : y * stp.simd_width + x);
        // The last entry may be filled only partly; lanes behind the end of the data are not
        // written.
        if (i < num_values) {
          image.WriteComponent(x, y, first_entry + entry, values[i]);
        }
      }
    }
  }
  return true;
}

// Images of lanes' memories, by processor, until they go back to their pool.
class LaneImages {
 public:
  explicit LaneImages(ImxDevice* device) : device_(device) {}
  ~LaneImages() { Release(); }
  LaneImages(const LaneImages&) = delete;
  // A copy would hold the same images and release them a second time.
  LaneImages& operator=(const LaneImages&) = delete;

  ImxError Fill(const std::vector<const DataBlob*>& blobs);
  ImxError Upload();
  void Release();

 private:
  ImxDevice* const device_;
  std::map<int32_t, VectorRamImage*> images_;
};

// Collects all blobs of a processor in one image, taken from the pool when its first blob comes
// up. A blob with several locations is written once for each. On failure the images acquired so
// far stay in images_, and Release returns them.
ImxError LaneImages::Fill(const std::vector<const DataBlob*>& blobs) {
  for (const DataBlob* const blob : blobs) {
    for (const IpuMemoryLocation& location : blob->ipu_locations()) {
      const int32_t stp_id = location.memory_identifier.node.id;
      auto image = images_.find(stp_id);
      if (image == images_.end()) {
        VectorRamImage* const new_image =
            device_->vector_ram()->Acquire(GetJobTimeout());
        if (new_image == nullptr) {
          LOG(ERROR) << "IMX Validation failed: vram_image != nullptr";
          return IMX_FAILURE;
        }
        image = images_.emplace(stp_id, new_image).first;
      }
      if (!WriteLanes(*blob, location, device_->ipu_description().stp_desc,
                      image->second->GetHostDescription())) {
        LOG(ERROR) << "No room for " << blob->name();
        return IMX_FAILURE;
      }
    }
  }
  return IMX_SUCCESS;
}

// Commits all images before the first transfer starts, then sends them together. Tables go the
// same way as separate values, because both were written into the lanes' own memories.
ImxError LaneImages::Upload() {
  std::vector<RamTransfer> transfers;
  // Commit gets the address of the pointer in the map, so the binding has to be a reference, and
  // ram() is read only afterwards.
  for (auto& [stp_id, image] : images_) {
    const ImxError error =
        device_->vector_ram()->Commit(&image, device_->hal());
    if (error != IMX_SUCCESS) return error;
    transfers.push_back(
        {&image->ram(), stp_id, common::hardware::STP_VECTOR_MEMORY});
  }
  const ImxError error = Transfer(transfers, device_);
  // The processors are reset whether or not the transfers succeeded.
  for (const RamTransfer& transfer : transfers) {
    device_->hal()->ResetProcessor(transfer.stp_id);
  }
  return error;
}

// Clearing the map makes a second call harmless: after the completion callback, the destructor
// finds nothing left to return.
void LaneImages::Release() {
  for (const auto& [stp_id, image] : images_) {
    device_->vector_ram()->Release(image);
  }
  images_.clear();
}

ImxError UploadVectorData(const std::vector<const DataBlob*>& blobs,
                          ImxDevice* device) {
  if (blobs.empty()) return IMX_SUCCESS;
  // Shared with the completion callback below. Without a command queue this is the only owner, and
  // the images return to the pool when the function ends.
  const auto images = std::make_shared<LaneImages>(device);
  ImxError error = images->Fill(blobs);
  if (error == IMX_SUCCESS) error = images->Upload();
  // Done after errors too, since commands that are already queued may still read the images.
  // Releasing them right away would let another upload overwrite them first.
  if (auto* const hal = ipu::CommandQueueHal::From(device->hal())) {
    // The transfers come later, but before this.
    auto flush = hal->queue()->CreateCtrlFlushStatuses();
    flush->SetCompletionCallback([images] { images->Release(); });
    hal->Send(std::move(flush));
  }
  return error;
}

// Describes the bytes in place, as 16-bit values, so they have to stay valid during the write.
// Returns what the hardware layer says, zero for success.
int32_t WriteBytes(absl::Span<const uint8_t> bytes,
                   const IpuMemoryLocation& start, imx_hal::HalInterface* hal) {
  // UploadScalarData counts on this: its first run is empty, and so is the part for constants when
  // everything fits.
  if (bytes.empty()) return 0;
  BufferDescription values(static_cast<int64_t>(bytes.size() / 2), 16);
  values.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  values.base_address =
      static_cast<int64_t>(reinterpret_cast<uintptr_t>(bytes.data()));
  const int32_t error = hal->WriteBlobToMemory(values, start);
  if (error != 0) {
    LOG(ERROR) << "IMX Validation failed: WriteStpCacheToMemory(stp_buf, dest, "
                  "extent_total, hal)";
  }
  return error;
}

// What lies side by side in one memory is written at once. Behind the memory
// for data, processors count on in that for constants.
ImxError UploadScalarData(
    const std::vector<CompiledApplication::Index::ScalarData>& data,
    const StencilProcessorDescription& stp, imx_hal::HalInterface* hal) {
  std::vector<uint8_t> run;
  IpuMemoryLocation start;
  // Writes the collected run. Only a run that starts in the data memory is split at the end of
  // that memory; the rest goes to offset 0 of the constants.
  const auto write = [&]() -> int32_t {
    const absl::Span<const uint8_t> bytes = run;
    if (start.memory_identifier.type !=
        common::hardware::STP_SCALAR_DATA_MEMORY) {
      return WriteBytes(bytes, start, hal);
    }
    // With 1024 entries the memory has 2048 bytes: of 4 bytes that start at 2046, 2 fit and the
    // other 2 become the first constant.
    const size_t room =
        std::min(bytes.size(), sizeof(uint16_t) * stp.scalar_memory_entries -
                                   static_cast<size_t>(start.offset));
    const int32_t error = WriteBytes(bytes.first(room), start, hal);
    if (error != 0) return error;
    IpuMemoryLocation constants = {start.memory_identifier, 0};
    constants.memory_identifier.type =
        common::hardware::STP_SCALAR_CONSTANT_MEMORY;
    return WriteBytes(bytes.subspan(room), constants, hal);
  };
  for (const auto& [blob, location] : data) {
    // Equal offsets are not enough, because data and constants count separately. Only blobs that
    // follow each other directly in the list are joined, so a different order costs more writes
    // but gives the same contents.
    const bool goes_on =
        location.memory_identifier == start.memory_identifier &&
        location.offset == start.offset + static_cast<int64_t>(run.size());
    if (run.empty() || !goes_on) {
      if (write() != 0) return IMX_FAILURE;
      run.clear();
      start = location;
    }
    run.insert(run.end(), blob->host_address(),
               blob->host_address() + blob->host_size_in_bytes());
  }
  // The loop writes a run only when the next one begins, so the last one is still waiting here.
  if (write() != 0) return IMX_FAILURE;
  VLOG(3) << "  Transferred to IPU location: " << start.memory_identifier << "["
          << start.offset << "]";
  return IMX_SUCCESS;
}

// Without DMA channels.
ImxError WriteVectorData(const std::vector<const DataBlob*>& blobs,
                         bool emulate_32bit_io, imx_hal::HalInterface* hal) {
  VLOG(2) << "Transferring Array Parameters via CSR; detailed timing info will "
             "not be available";
  for (const DataBlob* const blob : blobs) {
    VLOG(3) << "Transferring blob to IPU memory: " << *blob;
    const auto values = DescribeDataBlob(*blob, emulate_32bit_io);
    // The values go out as one unbroken piece, without the dealing out that WriteLanes does, so
    // partitioned tables are refused, even those below their minimum size.
    if (!values.ok() || blob->partition_parameters().partitions() != 1) {
      LOG(ERROR) << "Cannot write " << *blob << " word by word";
      return IMX_FAILURE;
    }
    for (const IpuMemoryLocation& location : blob->ipu_locations()) {
      if (hal->WriteBlobToMemory(*values, location) != 0) {
        LOG(ERROR) << "IMX Validation failed: hal->WriteBlobToMemory(desc, "
                      "location)";
        return IMX_FAILURE;
      }
      VLOG(3) << "  Transferred to IPU location: " << location.memory_identifier
              << "[" << location.offset << "]";
    }
  }
  return IMX_SUCCESS;
}

}  // namespace

// Any other result that is not zero, positive ones included, becomes a plain failure.
ImxError ToImxError(int32_t hal_result) {
  switch (hal_result) {
    case -ETIMEDOUT:
      return IMX_TIMEOUT;
    case -ECANCELED:
      return IMX_CANCELLED;
    default:
      return hal_result == 0 ? IMX_SUCCESS : IMX_FAILURE;
  }
}

// Programs that have an image are collected and sent together at the end; the others are written
// at once, in the loop.
ImxError UploadPrograms(
    const std::map<int32_t, ImxCompiledGraph::Program>& programs,
    ImxDevice* device, DeviceConfigurationTimers* timers) {
  std::vector<RamTransfer> transfers;
  for (const auto& [stp_id, program] : programs) {
    // For a program with an image this measures only the copy to the device, as the transfer
    // happens after the loop.
    const ScopedTimer timer(&timers->program[stp_id]);
    VLOG(3) << (program.ram != nullptr ? "VIA DMA" : "VIA CSR")
            << ": Configure processor " << stp_id << " with program "
            << program.name;
    device->hal()->SetProgramName(stp_id, program.name);
    ImxError error;
    if (program.ram != nullptr) {
      error = program.ram->CopyToDevice(device->hal());
      transfers.push_back({program.ram.get(), stp_id,
                           common::hardware::STP_INSTRUCTION_MEMORY});
    } else {
      error = ToImxError(device->hal()->SetupStencilProcessorBinary(
          stp_id, {reinterpret_cast<const uint8_t*>(program.words.data()),
                   program.words.size()}));
    }
    // Leaves before Transfer, so no collected image is sent, while programs written word by word
    // before the error are already in place.
    if (error != IMX_SUCCESS) return error;
  }
  return Transfer(transfers, device);
}

// Vector data goes first and scalars follow, so the processor resets at the end of
// LaneImages::Upload come before the scalars are written. The first error ends the upload and
// leaves earlier data in place.
ImxError UploadParameters(bool with_vector_data,
                          CompiledApplication* application, ImxDevice* device,
                          DeviceConfigurationTimers* timers) {
  const CompiledApplication::Index& index = application->GetIndex();
  if (with_vector_data) {
    // The presence of a pool decides the way: pooled images and DMA with it, single writes
    // without. Only the latter needs to know about 32-bit emulation.
    const ImxError error =
        device->vector_ram() != nullptr
            ? UploadVectorData(index.vector_data, device)
            : WriteVectorData(index.vector_data,
                              application->emulate_32bit_io(), device->hal());
    if (error != IMX_SUCCESS) return error;
  }
  for (const auto& [stp_id, data] : index.scalar_data) {
    const ScopedTimer timer(&timers->parameters[stp_id]);
    const ImxError error = UploadScalarData(
        data, device->ipu_description().stp_desc, device->hal());
    if (error != IMX_SUCCESS) return error;
  }
  return IMX_SUCCESS;
}

}  // namespace imx_internal
