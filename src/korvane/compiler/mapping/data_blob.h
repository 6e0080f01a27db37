#ifndef KORVANE_COMPILER_MAPPING_DATA_BLOB_H_
#define KORVANE_COMPILER_MAPPING_DATA_BLOB_H_

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/base/data_type.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/base/partition_parameters.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// Data that the host writes into the memories of stencil processors before a
// job: constants, or a look-up table. The host fills its own copy by the
// parameters' names:
//
//   DataBlob blob("blur.ipu_params.data", "blur.ipu_params");
//   blob.set_data_type(common::software::DATA_TYPE_INT16);
//   RETURN_IF_ERROR(blob.SetExtents({7}));
//   RETURN_IF_ERROR(blob.AddParameter("strength", 3));
//   RETURN_IF_ERROR(blob.AddIpuLocation(location));
//   blob.SetHostBuffer(std::vector<uint8_t>(14));
//   RETURN_IF_ERROR(blob.UpdateParameter("strength", 100));
//
// Names, indices and locations may come from stored files: what does not fit
// gives a status and changes nothing.
class DataBlob {
 public:
  // The buffer is the one of the pipeline that the blob fills.
  DataBlob(std::string name, std::string buffer_name);

  const std::string& name() const { return name_; }
  const std::string& buffer_name() const { return buffer_name_; }
  // Whether these are the graph's own scalars, not a parameter of the host.
  bool IsIpuParamsBlob() const;

  // The blob's position in its application, -1 outside of one.
  int32_t id() const { return id_; }
  void set_id(int32_t id) { id_ = id; }

  common::software::DataType data_type() const { return data_type_; }
  void set_data_type(common::software::DataType type) { data_type_ = type; }

  // The size along each of up to four dimensions, of which the first varies
  // fastest.
  const std::vector<int32_t>& extents() const { return extents_; }
  util::Status SetExtents(std::vector<int32_t> extents);
  int32_t num_entries() const { return num_entries_; }

  // For look-up tables of at least the minimum size.
  const base::PartitionParameters& partition_parameters() const {
    return partition_parameters_;
  }
  int32_t minimum_size_for_partitioning() const {
    return minimum_size_for_partitioning_;
  }
  void SetPartitioning(const base::PartitionParameters& parameters,
                       int32_t minimum_size);

  // The places of all copies: different ones, in memories of one type.
  const std::vector<common::hardware::IpuMemoryLocation>& ipu_locations()
      const {
    return ipu_locations_;
  }
  util::Status AddIpuLocation(
      const common::hardware::IpuMemoryLocation& location);

  // The first entry of each parameter, by name.
  const std::map<std::string, int32_t, std::less<>>& parameters() const {
    return parameters_;
  }
  bool HasParameter(std::string_view name) const {
    return parameters_.find(name) != parameters_.end();
  }
  // The same parameter may be added again.
  util::Status AddParameter(const std::string& name, int32_t base_index);

  // The host's copy; null until it is set.
  const uint8_t* host_address() const;
  size_t host_size_in_bytes() const { return host_buffer_.size(); }
  void SetHostBuffer(std::vector<uint8_t> buffer);

  // These need a blob of 16-bit integers. A parameter's index counts from its
  // first entry, the other one from the blob's.
  util::Status UpdateParameter(std::string_view name, int16_t value,
                               int32_t index = 0);
  util::Status UpdateInt16Entry(int16_t value, int64_t index);
  util::StatusOr<int16_t> ReadParameter(std::string_view name,
                                        int32_t index = 0) const;

  // Joins the parameters "<name>.lo" and "<name>.hi". Without the latter, the
  // former is the value.
  util::StatusOr<int32_t> ReadParameterInt32(const std::string& name) const;

 private:
  util::Status CheckHoldsInt16() const;
  // The parameter's entry, counted from the blob's first.
  util::StatusOr<int64_t> FindEntry(std::string_view name, int32_t index) const;
  // Where the host's copy holds 16 bits, in bytes.
  util::StatusOr<size_t> FindHalfWord(int64_t index) const;
  util::StatusOr<int16_t> ReadHalfWord(std::string_view name,
                                       int32_t index) const;

  std::string name_;
  std::string buffer_name_;
  int32_t id_ = -1;
  common::software::DataType data_type_ = common::software::DATA_TYPE_UNKNOWN;
  std::vector<int32_t> extents_;
  int32_t num_entries_ = 1;
  base::PartitionParameters partition_parameters_;
  int32_t minimum_size_for_partitioning_ = 0;
  std::vector<common::hardware::IpuMemoryLocation> ipu_locations_;
  std::map<std::string, int32_t, std::less<>> parameters_;
  std::vector<uint8_t> host_buffer_;
};

std::ostream& operator<<(std::ostream& stream, const DataBlob& blob);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_DATA_BLOB_H_
