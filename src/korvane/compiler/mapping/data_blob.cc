/*
 * Holds the host's copy of one list of constants or table, and finds 16-bit entries in it by
 * parameter name. A name leads to an entry in FindEntry, and the entry to a byte offset in
 * FindHalfWord, which reads and writes share and where the bounds are checked. Extents have to be
 * set before parameters, and the host buffer before values are read or written. Setters that can
 * refuse check everything before they change a member.
 */
#include "korvane/compiler/mapping/data_blob.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/affix.h"
#include "base/vlog.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {

namespace {

// Far more than the memories of a processor hold.
constexpr int64_t kMaxEntries = 1 << 24;

}  // namespace

using common::hardware::IpuMemoryLocation;

DataBlob::DataBlob(std::string name, std::string buffer_name)
    : name_(std::move(name)), buffer_name_(std::move(buffer_name)) {}

bool DataBlob::IsIpuParamsBlob() const {
  // The dot counts: "halve.ipu_params" matches, a plain "ipu_params" does not.
  return base::ends_with(buffer_name_, ".ipu_params");
}

util::Status DataBlob::SetExtents(std::vector<int32_t> extents) {
  // Without any extents the blob is a single entry.
  int64_t entries = 1;
  for (const int32_t extent : extents) {
    entries *= extent;
    // Checked after each factor, so the product is at most 2^24 before the next one and cannot
    // overflow 64 bits. An extent of 0 is allowed and leaves no entries.
    if (extent < 0 || entries > kMaxEntries || extents.size() > 4) {
      return util::MakeInvalidArgumentStatus()
             << "Data blob " << name_ << " has an extent of " << extent
             << " among " << extents.size();
    }
  }
  // Only reached when all extents fit, so a refused call keeps the old ones.
  num_entries_ = static_cast<int32_t>(entries);
  extents_ = std::move(extents);
  return util::OkStatus();
}

void DataBlob::SetPartitioning(const base::PartitionParameters& parameters,
                               int32_t minimum_size) {
  partition_parameters_ = parameters;
  minimum_size_for_partitioning_ = minimum_size;
}

util::Status DataBlob::AddIpuLocation(const IpuMemoryLocation& location) {
  for (const IpuMemoryLocation& other : ipu_locations_) {
    // The same memory at another offset is fine. Since the upload index takes the type from the
    // first location, all have to agree on it.
    if (location == other ||
        location.memory_identifier.type != other.memory_identifier.type) {
      return util::MakeInvalidArgumentStatus()
             << "Data blob " << name_ << " cannot lie in "
             << location.memory_identifier << "[" << location.offset
             << "] as well as in " << other.memory_identifier << "["
             << other.offset << "]";
    }
  }
  ipu_locations_.push_back(location);
  return util::OkStatus();
}

util::Status DataBlob::AddParameter(const std::string& name,
                                    int32_t base_index) {
  // With 7 entries, 0 to 6 are allowed. Before SetExtents there is just entry 0.
  if (base_index < 0 || base_index >= num_entries()) {
    return util::MakeInvalidArgumentStatus()
           << "Data blob " << name_ << " has no entry " << base_index << " for "
           << name;
  }
  // A known name keeps its entry, so a repeat passes only with the same one. Different names may
  // share an entry.
  const auto [parameter, is_new] = parameters_.emplace(name, base_index);
  if (!is_new && parameter->second != base_index) {
    return util::MakeInvalidArgumentStatus()
           << "Parameter " << name << " lies at entries " << parameter->second
           << " and " << base_index << " of data blob " << name_;
  }
  return util::OkStatus();
}

const uint8_t* DataBlob::host_address() const {
  // An empty vector's data() need not be null, so emptiness is tested instead. A buffer of no
  // bytes thus counts as not set.
  return host_buffer_.empty() ? nullptr : host_buffer_.data();
}

void DataBlob::SetHostBuffer(std::vector<uint8_t> buffer) {
  // Any size is taken here; FindHalfWord compares each access with it. Addresses from
  // host_address() end with the old buffer.
  host_buffer_ = std::move(buffer);
}

util::Status DataBlob::UpdateParameter(std::string_view name, int16_t value,
                                       int32_t index) {
  VLOG(1) << "Updating parameter in int16: name " << name << " value " << value
          << " array_index " << index << " in " << name_;
  ASSIGN_OR_RETURN(const int64_t entry, FindEntry(name, index));
  return UpdateInt16Entry(value, entry);
}

util::Status DataBlob::UpdateInt16Entry(int16_t value, int64_t index) {
  VLOG(1) << "Updating parameter in int16: value " << value << ", index "
          << index << " in " << name_;
  // Both checks come before the write, so a refused update leaves the buffer as it was.
  RETURN_IF_ERROR(CheckHoldsInt16());
  ASSIGN_OR_RETURN(const size_t offset, FindHalfWord(index));
  // The buffer is made of bytes, so the value is copied in the host's byte order instead of
  // written through a cast pointer.
  std::memcpy(&host_buffer_[offset], &value, sizeof(value));
  return util::OkStatus();
}

util::StatusOr<int16_t> DataBlob::ReadParameter(std::string_view name,
                                                int32_t index) const {
  VLOG(1) << "Reading parameter in int16: name " << name << ", index " << index;
  RETURN_IF_ERROR(CheckHoldsInt16());
  return ReadHalfWord(name, index);
}

util::StatusOr<int32_t> DataBlob::ReadParameterInt32(
    const std::string& name) const {
  VLOG(1) << "Reading parameter in int32: name " << name;
  ASSIGN_OR_RETURN(const int16_t low, ReadHalfWord(name + ".lo", 0));
  // A lone low half keeps its sign: a stored -1 is returned as -1.
  if (!HasParameter(name + ".hi")) return low;
  ASSIGN_OR_RETURN(const int16_t high, ReadHalfWord(name + ".hi", 0));
  // The low half must lose its sign before it is added. For 70000 the halves are 1 and 4464: 65536
  // + 4464. For -2 they are -1 and -2, and the latter counts as 65534: -65536 + 65534. Multiplying
  // avoids shifting a negative number, and the sum always fits into 32 bits.
  return high * (1 << 16) + static_cast<uint16_t>(low);
}

util::Status DataBlob::CheckHoldsInt16() const {
  // Unsigned blobs use the same 16 bits: 40000 is passed in and out as -25536.
  if (data_type_ == common::software::DATA_TYPE_INT16 ||
      data_type_ == common::software::DATA_TYPE_UINT16) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << "Data blob " << name_ << " holds " << data_type_ << ", not int16";
}

util::StatusOr<int64_t> DataBlob::FindEntry(std::string_view name,
                                            int32_t index) const {
  const auto parameter = parameters_.find(name);
  if (parameter == parameters_.end()) {
    return util::MakeInvalidArgumentStatus()
           << "Data blob " << name_ << " has no parameter " << name;
  }
  // Added in 64 bits, so a large index cannot wrap around into the blob. Whether the entry exists
  // is left to FindHalfWord, which knows the blob's bounds but not where a parameter ends.
  return int64_t{parameter->second} + index;
}

util::StatusOr<size_t> DataBlob::FindHalfWord(int64_t index) const {
  // The buffer may be shorter than the extents ask for, so both limits count. Entry 6 needs 2 * 6
  // + 2 = 14 bytes; without a buffer every entry is refused. The test against num_entries_ comes
  // first and keeps the doubling from overflowing.
  if (index < 0 || index >= num_entries_ ||
      2 * index + 2 > static_cast<int64_t>(host_buffer_.size())) {
    return util::MakeInvalidArgumentStatus()
           << "Entry " << index << " lies outside of the "
           << host_buffer_.size() << " bytes of data blob " << name_;
  }
  return static_cast<size_t>(2 * index);
}

util::StatusOr<int16_t> DataBlob::ReadHalfWord(std::string_view name,
                                               int32_t index) const {
  ASSIGN_OR_RETURN(const int64_t entry, FindEntry(name, index));
  ASSIGN_OR_RETURN(const size_t offset, FindHalfWord(entry));
  int16_t value;
  std::memcpy(&value, &host_buffer_[offset], sizeof(value));
  return value;
}

std::ostream& operator<<(std::ostream& stream, const DataBlob& blob) {
  stream << "[" << blob.name() << ":" << blob.buffer_name()
         << ":data:" << blob.data_type() << ":";
  if (blob.host_address() == nullptr) {
    stream << "null:";
  } else {
    // As a pointer to uint8_t, the stream would take it for text and print the buffer's bytes.
    stream << static_cast<const void*>(blob.host_address()) << ":";
  }
  stream << "size " << blob.host_size_in_bytes() << ":";
  for (const IpuMemoryLocation& location : blob.ipu_locations()) {
    stream << location.memory_identifier << "[" << location.offset << "]:";
  }
  return stream << "]";
}

}  // namespace korvane::mapping
