/*
 * Writes one host value into the data blobs of a compiled application that have a parameter of
 * that name. SetLateParameter checks the setting and chooses by the number of dimensions: none
 * leads to SetScalar, which tries the plain name and its two halves through SetScalar16, while
 * others lead to SetArray, which checks every blob with Fits before CopyArray fills them. A scalar
 * updates a single entry of a blob, but an array replaces its whole host buffer. Failures are
 * logged here and returned as ImxError codes.
 */
#include "korvane/host_sw/api/late_parameters.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

// A name without blobs is no error: the loop does not run and the result is OK, which lets
// SetScalar try names that no program uses. Blobs are updated one after the other, so a failure at
// a later one leaves the earlier ones with the new value.
util::Status SetScalar16(const std::string& name, int64_t value,
                         const CompiledApplication& application) {
  for (DataBlob* const blob : application.GetDataBlobsWithParameter(name)) {
    if (GetDataTypeSizeInBytes(blob->data_type()) != 2) {
      return util::MakeInvalidArgumentStatus()
             << "It is a table of " << blob->data_type()
             << ", whose shape has a dimension";
    }
    // The range joins those of signed and unsigned 16 bits, -32768 to 65535. So 40000 passes and
    // is stored with the bits of -25536, while 65536 is refused.
    if (value < INT16_MIN || value > UINT16_MAX) {
      return util::MakeInvalidArgumentStatus()
             << value << " needs more than 16 bits. Programs that say "
             << ".external_type " << name << " INT 32 take 32";
    }
    RETURN_IF_ERROR(blob->UpdateParameter(name, static_cast<int16_t>(value)));
  }
  return util::OkStatus();
}

ImxError SetScalar(const std::string& name, const ImxParameterSetting& setting,
                   const CompiledApplication& application) {
  const ImxNumericType type = setting.type.element_type;
  if (type == IMX_FLOAT16 || type == IMX_FLOAT32) {
    LOG(ERROR) << "Found a floating point type for late parameter. " << name;
    return IMX_INVALID_ARGUMENT;
  }
  const std::optional<int64_t> value = ReadScalarAsInt64(type, setting.value);
  if (!value.has_value()) {
    LOG(ERROR) << "Invalid parameter type: " << name << ", type "
               << setting.type;
    return IMX_INVALID_ARGUMENT;
  }
  // Processors compute with 16 bits, so wide values have two names. Each
  // program knows the parameter as wide as it needs it.
  util::Status status = SetScalar16(name, *value, application);
  // The halves come after the plain name, so a value too wide for a blob of the plain name stops
  // before they change. 65541 gives 5 for .lo and 1 for .hi; -2 gives 65534 and -1, since the
  // shift keeps the sign. Both halves of a 32 bit value pass the range check.
  if (status.ok()) {
    status = SetScalar16(name + ".lo", *value & 0xffff, application);
  }
  if (status.ok()) {
    status = SetScalar16(name + ".hi", *value >> 16, application);
  }
  if (status.ok()) return IMX_SUCCESS;
  LOG(ERROR) << "Cannot set " << name << ": " << status;
  return IMX_PARAMETER_MISMATCH;
}

// A list may be shorter or longer than what the program has room for. Of other
// arrays a program may only need the first parts along the last dimension; one
// of one is as good as none.
bool Fits(const ImxShape& shape, const DataBlob& blob) {
  const std::vector<int32_t>& extents = blob.extents();
  const auto dimensions = static_cast<size_t>(shape.dimensions);
  if (dimensions == 1 && extents.size() == 1) return true;
  // One more dimension in the blob is fine if its extent is 1: a shape of 2 by 2 fits a blob of 2
  // by 2 by 1.
  if (dimensions != extents.size() &&
      (dimensions + 1 != extents.size() || extents.back() != 1)) {
    return false;
  }
  for (size_t i = 0; i < dimensions; ++i) {
    const int64_t given = shape.dimension[i].extent;
    // Measured by the blob's dimensions, not the shape's. For a blob of 2 by 2 by 1, a shape of 2
    // by 2 has no last one and must match exactly, while 2 by 2 by 2 may give more than is needed.
    // CopyArray takes values from the front, so no other dimension can be cut.
    const bool is_last = i + 1 == extents.size();
    if (is_last ? extents[i] > given : extents[i] != given) return false;
  }
  return true;
}

// The processor's memory may hold wider values, or take two entries for each.
// What the host does not give is 0.
void CopyArray(const ImxParameterSetting& setting, DataBlob* blob) {
  const auto num_entries = static_cast<size_t>(blob->num_entries());
  const auto num_values = static_cast<size_t>(NumElements(setting.type.shape));
  const auto value_size =
      static_cast<size_t>(NumericTypeSizeInBytes(setting.type.element_type));
  const size_t entry_size = blob->host_size_in_bytes() / num_entries;
  // Starts as zeros, so a short list also clears what an earlier, longer one left behind.
  std::vector<uint8_t> bytes(blob->host_size_in_bytes());
  const auto* const values = static_cast<const uint8_t*>(setting.value);
  // Here the bytes can go over in one run. The smaller of both sizes keeps the copy within the
  // blob and within the host's values.
  if (entry_size <= value_size) {
    std::memcpy(bytes.data(), values,
                std::min(bytes.size(), num_values * value_size));
  } else {
    // Each value goes to the first bytes of its wider entry, and the remaining bytes stay 0. With
    // values of 2 bytes and entries of 4, value 3 starts at byte 12.
    for (size_t i = 0; i < std::min(num_entries, num_values); ++i) {
      std::memcpy(&bytes[i * entry_size], &values[i * value_size], value_size);
    }
  }
  blob->SetHostBuffer(std::move(bytes));
}

ImxError SetArray(const std::string& name, const ImxParameterSetting& setting,
                  const common::hardware::DmaConfig& limits,
                  const CompiledApplication& application) {
  const ImxParameterType& type = setting.type;
  VLOG(2) << "Cloning late bound parameter: " << name << ", type " << type;
  if (!IsValidParameterType(type, IMX_ACTUAL_SIZE) ||
      !IsWithinHardwareLimits(type, limits)) {
    LOG(ERROR) << "Imx Parameter Setting: " << name
               << " does not satisfy dma hardware restrictions.";
    return IMX_PARAMETER_MISMATCH;
  }
  const std::vector<DataBlob*> blobs =
      application.GetDataBlobsWithParameter(name);
  // No program needs it in the end.
  if (blobs.empty() && application.FindParameterInfo(name) != nullptr) {
    return IMX_SUCCESS;
  }
  if (blobs.empty()) {
    LOG(ERROR) << "Parameter not found in application blobs: " << name;
    return IMX_INVALID_ARGUMENT;
  }
  // This pass only checks, so a mismatch in the last blob leaves the others unchanged too.
  // CopyArray would overwrite all entries of a shared scalar blob, not just the named one.
  for (DataBlob* const blob : blobs) {
    // Scalars share theirs with others.
    if (blob->IsIpuParamsBlob() ||
        blob->data_type() != ToDataType(type.element_type) ||
        !Fits(type.shape, *blob)) {
      LOG(ERROR) << "Late bound parameter type doesn't match program type: "
                 << name << ", program type " << blob->data_type()
                 << ", parameter type " << type;
      return IMX_PARAMETER_MISMATCH;
    }
  }
  for (DataBlob* const blob : blobs) {
    CopyArray(setting, blob);
    VLOG(2) << "  Cloned data blob: " << *blob;
  }
  return IMX_SUCCESS;
}

}  // namespace

ImxError SetLateParameter(const ImxParameterSetting& setting,
                          const common::hardware::DmaConfig& limits,
                          CompiledApplication* application) {
  // Must come first: the name becomes a std::string below, which cannot be made from null, and the
  // value is read through its pointer.
  if (setting.node != nullptr || setting.name == nullptr ||
      setting.value == nullptr) {
    LOG(ERROR) << "IMX Validation failed: (!param.node), with a name and value";
    return IMX_INVALID_ARGUMENT;
  }
  // A list of one value has one dimension and thus counts as an array, not as a scalar.
  return setting.type.shape.dimensions == 0
             ? SetScalar(setting.name, setting, *application)
             : SetArray(setting.name, setting, limits, *application);
}

}  // namespace imx_internal
