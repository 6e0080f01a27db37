/*
 * Moves data between host buffers and the memories of processors and line buffer pools.
 * WriteBlobToMemory() and ReadBlobFromMemory() first turn down what cannot be moved, then choose a
 * path by node and memory. Pools, scalar memories and broadcasts take one request for the whole
 * range. Lane memories and registers take one for each lane group: FindLaneMemory() gives their
 * shape and their place in the numbering, WriteLanes() and ReadLanes() check the sizes, and
 * MoveLanes() loops over the groups with a small buffer in between.
 */
#include <limits>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/flags.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/host_sw/hal/driver_answer.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"

// What processors and line buffer pools have in their memories.

DEFINE_FLAG(bool, sram_write_pad_to_align, false,
            "Pad unaligned or short SRAM writes through the "
            "WriteBlobToMemory() and WriteBlobToLineBufferMemory() with zeros "
            "instead of doing a read-modify-write.");

namespace imx_hal {
namespace {

using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::software::BufferDescription;

using Address = uintptr_t;

// These three are moved as one run of bytes. A processor memory not named here goes on to the
// broadcast or lane paths.
bool IsScalarMemory(IpuMemoryType memory) {
  return memory == common::hardware::STP_INSTRUCTION_MEMORY ||
         memory == common::hardware::STP_SCALAR_CONSTANT_MEMORY ||
         memory == common::hardware::STP_SCALAR_DATA_MEMORY;
}

// The host address goes into the record as it is and nothing is copied here, so the buffer must
// stay valid until the request has returned.
driver::LinearMemory<Address> MakeLinearMemory(
    const IpuMemoryLocation& location, Address data, uint32_t size) {
  // Binds by position, so it relies on the identifier holding its node before its memory type.
  const auto& [node, memory] = location.memory_identifier;
  auto record = driver::LinearMemory<Address>();
  record.data = data;
  record.size = size;
  record.offset = location.offset;
  record.unit_id = node.id;
  // The driver's number for a processor's memory is one above the enumerator's value. For a pool
  // both fields keep their initial values, and the memory type in the location plays no part.
  if (node.type == common::hardware::STP_NODE) {
    record.memory = memory + 1;
    record.has_instructions =
        memory == common::hardware::STP_INSTRUCTION_MEMORY;
  }
  return record;
}

// Why blobs cannot be moved between there and the host, or null.
const char* FindFault(const IpuMemoryLocation& location, bool is_host_memory) {
  // Tested first, so a buffer outside host memory gets this answer whatever the node is. The texts
  // are literals, so the caller has nothing to free.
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
  // In bytes, two for each value. A sheet of 16 by 16 takes 512, and one of 20 by 20, with a halo
  // of 2 on each side, takes 800.
  int32_t sheet_size() const { return 2 * sheet_width * sheet_height; }

  // FindLaneMemory() fills these fields by position, so their order must match the braces there.
  int32_t sheet_width;
  int32_t sheet_height;
  bool in_registers;
  // Where this memory begins in the shared numbering, counted in entries and not in bytes.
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
    // Spill memory shares its numbering with vector and sheet memory and begins after the first
    // private_memory_halo_entries entries.
    case common::hardware::STP_SPILL_MEMORY:
      return make(false, false, stp.private_memory_halo_entries);
    case common::hardware::STP_VECTOR_REGISTER:
      return make(false, true, 0);
    case common::hardware::STP_SHIFT_REGISTER:
      return make(true, true, 0);
    // Temporary registers are numbered on from the shift registers: with 8 of those, the first
    // temporary one is entry 8.
    case common::hardware::STP_TEMP_REGISTER:
      return make(false, true,
                  stp.number_of_register[korvane::OPERAND_REGISTER_Shift]);
    default:
      return std::nullopt;
  }
}

int32_t IpuHardwareHal::WriteBlobToMemory(const BufferDescription& blob,
                                          const IpuMemoryLocation& location) {
  const char* const fault =
      FindFault(location, blob.memory_space ==
                              common::software::BUFFER_MEMORY_SPACE_HOST);
  if (fault != nullptr) return NotSupported(fault);

  const auto& [node, memory] = location.memory_identifier;
  const int64_t size = blob.ComputeSize();
  // The record holds the size in 32 bits. Without this test a blob of 4 GiB and 16 bytes would be
  // sent as one of 16 bytes.
  if (size < 0 || size > std::numeric_limits<uint32_t>::max())
    return Refuse("Blob is too large");
  auto linear =
      MakeLinearMemory(location, static_cast<Address>(blob.base_address),
                       static_cast<uint32_t>(size));
  // Read on each call, so a changed flag counts from the next write. Broadcasts and lane writes
  // build records of their own and do not pass it on.
  linear.pads_to_align = FlagValue(FLAGS_sram_write_pad_to_align);
  if (node.type == common::hardware::LBP_NODE) {
    return Report(Request(driver::kWriteLineBufferPool, &linear),
                  "lbp write failed");
  }
  if (IsScalarMemory(memory)) {
    return Report(Request(driver::kWriteScalars, &linear),
                  "stp linear write failed");
  }
  // FindLaneMemory() has no case for this memory, so WriteLanes() would turn it down.
  if (memory == common::hardware::STP_VECTOR_BROADCAST_MEMORY) {
    return BroadcastToLanes(linear);
  }
  return WriteLanes(blob, location);
}

int32_t IpuHardwareHal::BroadcastToLanes(
    const driver::LinearMemory<Address>& data) {
  // The optional can be opened without a test, because vector memory has a case in
  // FindLaneMemory().
  const int32_t sheet_size =
      FindLaneMemory(common::hardware::STP_VECTOR_MEMORY)->sheet_size();
  if (data.offset % sheet_size != 0)
    return Refuse("Broadcast does not start at an entry");
  auto record = driver::LaneBroadcast<Address>();
  record.values = data.data;
  record.size = data.size;
  // With sheets of 512 bytes, offset 1024 becomes entry 2, while 1000 has been refused above.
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
    // The memory logged is the driver's number, one above the enumerator's value.
    VLOG(2) << "Reading blob from stp scalar " << linear.memory << " "
            << location.offset << " " << size;
    return Report(Request(driver::kReadScalars, &linear),
                  "stp linear read failed");
  }
  // Broadcast memory has no case of its own when reading, so it ends here and is answered as an
  // unsupported type.
  return ReadLanes(location, size, destination.address);
}

int32_t IpuHardwareHal::ReadLanes(const IpuMemoryLocation& location,
                                  uint32_t size, int64_t destination) {
  const auto memory = FindLaneMemory(location.memory_identifier.type);
  if (!memory.has_value()) return NotSupported("unsupported memory type");
  // A plane stands for a whole sheet, so part of one cannot be described. Zero would pass the
  // remainder test and needs its own.
  if (size == 0 || size % memory->sheet_size() != 0) {
    return Refuse(absl::StrCat(size, " bytes are not whole sheets"));
  }
  // Describes the destination without moving anything yet. For 1600 bytes from a memory with
  // sheets of 20 by 20, it has two planes of that size with 16 bits for each value.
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
  // The driver takes whole lane groups only. With groups of 4 by 4, a blob of 8 by 12 passes and
  // one of 10 by 12 does not.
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
  // One buffer serves all the requests. It is never resized, so the address put into the record
  // below stays good throughout the loops.
  std::vector<uint16_t> values(static_cast<size_t>(width) * height);
  auto record = driver::LaneGroup<Address>();
  record.values = reinterpret_cast<Address>(values.data());
  record.size = static_cast<uint32_t>(values.size() * sizeof(values[0]));
  record.stp_id = location.memory_identifier.node.id;
  record.in_registers = memory.in_registers;
  // Turns the offset in bytes into an entry. If the memory begins at entry 32 and a sheet takes
  // 512 bytes, offset 1024 leads to entry 34.
  const int32_t first_entry =
      memory.first_entry + location.offset / memory.sheet_size();
  for (int32_t plane = 0; plane < blob.planes; ++plane) {
    record.entry = first_entry + plane;
    // The counters are the record's own fields, so each request carries the current position, in
    // groups and not in lanes.
    for (record.y = 0; record.y < blob.height / height; ++record.y) {
      for (record.x = 0; record.x < blob.width / width; ++record.x) {
        const int64_t left = int64_t{record.x} * width;
        const int64_t top = int64_t{record.y} * height;
        // Fills the buffer row by row before the request. With groups of 4 by 4, the group at x 2,
        // y 1 starts at column 8, row 4, and its value 6 comes from column 10, row 5.
        for (int32_t i = 0; writes && i < width * height; ++i) {
          values[i] = static_cast<uint16_t>(
              blob.ReadComponent(left + i % width, top + i / width, plane));
        }
        const int32_t error = Report(Request(request, &record), "stp vector ",
                                     writes ? "write" : "read", " failed");
        // Groups moved before a failure stay moved; nothing is undone.
        if (error != 0) return error;
        // The buffer holds the device's values only once the request has succeeded, so this copy
        // must follow the test above.
        for (int32_t i = 0; !writes && i < width * height; ++i) {
          blob.WriteComponent(left + i % width, top + i / width, plane,
                              values[i]);
        }
      }
    }
  }
  return 0;
}

}  // namespace imx_hal
