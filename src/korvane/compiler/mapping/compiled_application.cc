/*
 * Keeps the data blobs in the order in which they were added, together with one description per
 * parameter name, and answers searches over both. AddDataBlob numbers a blob and marks the index
 * as stale; GetIndex rebuilds it from the blobs' locations when next asked. The index and the
 * searches hand out plain pointers to blobs that the application owns, so these must not outlive
 * it.
 */
#include "korvane/compiler/mapping/compiled_application.h"

#include <algorithm>
#include <utility>

namespace korvane::mapping {

using common::hardware::IpuMemoryLocation;

// AddParameterInfo detects conflicts and GetUnneededTables finds its marks with this, so a field
// left out here would escape both.
bool operator==(const ParameterInfo& a, const ParameterInfo& b) {
  return a.type == b.type && a.early == b.early && a.scalar == b.scalar &&
         a.size == b.size;
}

std::ostream& operator<<(std::ostream& stream, const ParameterInfo& info) {
  return stream << "[" << info.type << ":early " << info.early << ":scalar "
                << info.scalar << ":size " << info.size << "]";
}

std::unique_ptr<CompiledApplication> CompiledApplication::Clone() const {
  // The index stays behind because it points to the blobs of the original; the clone builds its
  // own when asked.
  auto clone = std::make_unique<CompiledApplication>(program_type_);
  clone->emulate_32bit_io_ = emulate_32bit_io_;
  clone->parameter_infos_ = parameter_infos_;
  for (const auto& blob : data_blobs_) {
    // Adding in the same order gives each copy the id of its original.
    clone->AddDataBlob(std::make_unique<DataBlob>(*blob));
  }
  return clone;
}

DataBlob* CompiledApplication::AddDataBlob(std::unique_ptr<DataBlob> blob) {
  // The size before the blob goes in is its position: the first gets 0.
  blob->set_id(static_cast<int32_t>(data_blobs_.size()));
  index_is_valid_ = false;
  // The blob itself stays in place when the vector grows, so pointers given out earlier remain
  // good.
  return data_blobs_.emplace_back(std::move(blob)).get();
}

std::vector<DataBlob*> CompiledApplication::GetDataBlobsWithParameter(
    std::string_view name) const {
  std::vector<DataBlob*> blobs;
  for (const auto& blob : data_blobs_) {
    if (blob->HasParameter(name)) blobs.push_back(blob.get());
  }
  return blobs;
}

DataBlob* CompiledApplication::FindDataBlob(
    const common::hardware::IpuNodeIdentifier& node,
    std::string_view name) const {
  for (const auto& blob : data_blobs_) {
    const auto& locations = blob->ipu_locations();
    const bool is_there =
        std::any_of(locations.begin(), locations.end(),
                    [&node](const IpuMemoryLocation& location) {
                      return location.memory_identifier.node == node;
                    });
    if (is_there && blob->HasParameter(name)) return blob.get();
  }
  return nullptr;
}

const ParameterInfo* CompiledApplication::FindParameterInfo(
    const std::string& name) const {
  const auto info = parameter_infos_.find(name);
  return info == parameter_infos_.end() ? nullptr : &info->second;
}

bool CompiledApplication::AddParameterInfo(const std::string& name,
                                           const ParameterInfo& info) {
  // An entry that is already there survives emplace, so this compares the stored description with
  // the new one, and a repeat of the same one succeeds.
  return parameter_infos_.emplace(name, info).first->second == info;
}

std::vector<std::string> CompiledApplication::GetUnneededTables() const {
  std::vector<std::string> names;
  for (const auto& [name, info] : parameter_infos_) {
    // A description with all defaults is the mark that AddUnneededTable leaves.
    if (info == ParameterInfo()) names.push_back(name);
  }
  return names;
}

const CompiledApplication::Index& CompiledApplication::GetIndex() {
  if (!index_is_valid_) BuildIndex();
  return index_;
}

void CompiledApplication::BuildIndex() {
  index_ = Index();
  for (const auto& blob : data_blobs_) {
    // Without a location there is no memory type to sort by, and front() needs an element.
    if (blob->ipu_locations().empty()) continue;
    // All locations are in memories of one type.
    switch (blob->ipu_locations().front().memory_identifier.type) {
      case common::hardware::STP_VECTOR_MEMORY:
      case common::hardware::STP_VECTOR_BROADCAST_MEMORY:
        // Listed once, however many processors hold a copy, whereas scalar data get an entry for
        // each location.
        index_.vector_data.push_back(blob.get());
        break;
      case common::hardware::STP_SCALAR_CONSTANT_MEMORY:
      case common::hardware::STP_SCALAR_DATA_MEMORY:
        for (const IpuMemoryLocation& location : blob->ipu_locations()) {
          index_.scalar_data[location.memory_identifier.node.id].push_back(
              {blob.get(), location});
        }
        break;
      default:
        break;
    }
  }
  for (auto& [stp_id, data] : index_.scalar_data) {
    // Constant and data memories share one list per processor, so two entries may have equal
    // offsets; these keep the order in which their blobs were added.
    std::stable_sort(data.begin(), data.end(),
                     [](const auto& a, const auto& b) {
                       return a.location.offset < b.location.offset;
                     });
  }
  index_is_valid_ = true;
}

std::ostream& operator<<(std::ostream& stream,
                         const CompiledApplication& application) {
  stream << "Application: \n";
  for (const auto& blob : application.data_blobs()) {
    stream << "  " << *blob << "\n";
  }
  return stream << std::endl;
}

}  // namespace korvane::mapping
