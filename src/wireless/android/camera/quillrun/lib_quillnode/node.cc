#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::DataInterface;
using common::DataSeriesBase;
using common::QuillFrame;

bool HasData(const char* operation, const void* data) {
  if (data != nullptr) return true;
  LOG(ERROR) << operation << " has received nullptr data!";
  return false;
}

void LogConversion(const char* operation, std::string_view name,
                   int32_t type_code, const DataSeriesBase& series) {
  if (type_code == series.GetTypeCode()) return;
  LOG(INFO) << operation << "(" << name << ") receives mismatched type ("
            << type_code << " vs " << series.GetTypeCode()
            << "). Type conversion is enforced.";
}

}  // namespace

void Node::HALSetupFrameDimension(const FrameDimension* dims, uint32_t count) {
  if (dims == nullptr && count > 0) {
    LOG(ERROR) << "HALSetupFrameDimension has received nullptr dims!";
    return;
  }
  for (uint32_t i = 0; i < count; ++i) {
    const common::StringView& name = dims[i].port_name;
    FrameSeries* const port =
        FindFramePort("HALSetupFrameDimension",
                      {name.data, name.data == nullptr ? 0 : name.length});
    if (port == nullptr) continue;
    port->SetSideInfo("width", dims[i].width);
    port->SetSideInfo("height", dims[i].height);
  }
}

void Node::ProcessFrame(int64_t frame_id) {
  if (!AdmitFrame(frame_id)) return ReleaseFrames(last_processed_id_);
  HALCallProcessFrame(frame_id);
  ReleaseFrames(frame_id - 1);
  last_processed_id_ = frame_id;
}

bool Node::HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                                  uint32_t count, uint32_t offset,
                                  int64_t frame_id, const void* data) {
  constexpr char kOperation[] = "HALSendDataToQuillNode";
  if (!HasData(kOperation, data)) return false;
  DataSeriesBase* const series = FindMetadata(kOperation, tag_id);
  if (series == nullptr || !HasRoom(*series, count, offset)) return false;
  if (!frame_ids_.MayFollow(frame_id)) {
    LOG(ERROR) << kOperation << " received " << kMetadataTags[tag_id].name
               << " of stray frame id " << frame_id << ".";
    return false;
  }
  if (frame_id == frame_ids_.first()) {
    LogConversion(kOperation, kMetadataTags[tag_id].name, type_code, *series);
  }
  return series->WriteData(data, type_code, count, offset, frame_id);
}

bool Node::HALReceiveDataFromQuillNode(uint32_t tag_id, int32_t type_code,
                                       uint32_t count, uint32_t offset,
                                       int64_t frame_id, void* data) {
  constexpr char kOperation[] = "HALReceiveDataFromQuillNode";
  if (!HasData(kOperation, data)) return false;
  const DataSeriesBase* const series = FindMetadata(kOperation, tag_id);
  if (series == nullptr) return false;
  if (frame_id == frame_ids_.first()) {
    LogConversion(kOperation, kMetadataTags[tag_id].name, type_code, *series);
  }
  return series->ReadData(data, type_code, count, offset, frame_id);
}

bool Node::HALSetProperty(std::string_view name, int32_t type_code,
                          uint32_t count, uint32_t offset, const void* data) {
  constexpr char kOperation[] = "HALSetProperty";
  if (!HasData(kOperation, data)) return false;
  DataSeriesBase* const series = FindProperty(kOperation, name);
  if (series == nullptr || !HasRoom(*series, count, offset)) return false;
  LogConversion(kOperation, name, type_code, *series);
  return series->WriteData(data, type_code, count, offset, 0);
}

bool Node::HALGetProperty(std::string_view name, int32_t type_code,
                          uint32_t count, uint32_t offset, void* data) {
  constexpr char kOperation[] = "HALGetProperty";
  if (!HasData(kOperation, data)) return false;
  const DataSeriesBase* const series = FindProperty(kOperation, name);
  if (series == nullptr) return false;
  LogConversion(kOperation, name, type_code, *series);
  return series->ReadData(data, type_code, count, offset, 0);
}

bool Node::HALBindFrame(std::string_view port_name, int64_t frame_id,
                        QuillFrame* frame) {
  FrameSeries* const port = FindFramePort("HALBindFrame", port_name);
  if (port == nullptr) return false;
  if (frame == nullptr) {
    LOG(ERROR) << "HALBindFrame has received nullptr frame!";
    return false;
  }
  if (!AdmitFrame(frame_id)) return false;
  DataInterface* const interface = port->GetDataInterface();
  interface->bind(interface, frame_id, frame);
  return port->Read(frame_id) == frame;
}

bool Node::HALGetFrame(std::string_view port_name, int64_t frame_id,
                       QuillFrame* frame) {
  FrameSeries* const port = FindFramePort("HALGetFrame", port_name);
  if (port == nullptr) return false;
  if (frame == nullptr) {
    LOG(ERROR) << "HALGetFrame has received nullptr frame!";
    return false;
  }
  *frame = {};
  if (!AdmitFrame(frame_id)) return false;
  DataInterface* const interface = port->GetDataInterface();
  if (frame_id < interface->get_base_id(interface)) {
    LOG(ERROR) << "HALGetFrame: " << port_name << " no longer has frame "
               << frame_id << ".";
    return false;
  }
  *frame = (*port)[frame_id];
  return port->Read(frame_id) != nullptr;
}

bool Node::AdmitFrame(int64_t frame_id) {
  const FrameIds::Verdict verdict = frame_ids_.Admit(frame_id);
  if (verdict == FrameIds::kBegins) {
    for (const auto& [name, port] : frame_ports_) port->BeginAt(frame_id);
    for (DataSeriesBase* const series : metadata_) {
      if (series == nullptr) continue;
      DataInterface* const interface = series->GetDataInterface();
      // A stray id that came before any frame would keep out all others.
      if (!frame_ids_.MayFollow(interface->get_base_id(interface))) {
        series->BeginAt(frame_id);
      }
    }
  }
  return verdict != FrameIds::kRefused;
}

void Node::ReleaseFrames(int64_t last_id) {
  for (const auto& [name, port] : frame_ports_) {
    DataInterface* const interface = port->GetDataInterface();
    interface->release_before(interface, last_id);
  }
}

void Node::RegisterFramePort(std::string_view name, FrameSeries* series) {
  frame_ports_[name] = series;
  RegisterProperty(name, series);
}

void Node::RegisterMetadata(uint32_t tag_id, DataSeriesBase* series) {
  CHECK_LT(tag_id, kNumMetadataTags);
  metadata_[tag_id] = series;
  RegisterProperty(kMetadataTags[tag_id].name, series);
}

void Node::RegisterProperty(std::string_view name, DataSeriesBase* series) {
  named_series_[name] = series;
}

void Node::ReportMissing(int64_t frame_id, MetadataNeed* need) const {
  std::string missing;
  size_t num_missing = 0;
  for (const uint32_t id : need->tag_ids) {
    DataInterface* const series = metadata_[id]->GetDataInterface();
    if (series->read(series, frame_id) != nullptr) continue;
    if (num_missing++ > 0) missing += ", ";
    missing += kMetadataTags[id].name;
  }
  const bool is_fine =
      num_missing == 0 || (need->kind == MetadataNeed::kAllOrNone &&
                           num_missing == need->tag_ids.size());
  if (need->is_missing.Check(frame_id, !is_fine)) {
    LOG(WARNING) << "Frame " << frame_id << " comes without " << missing << ". "
                 << need->consequence;
  }
}

DataSeriesBase* Node::FindMetadata(const char* operation,
                                   uint32_t tag_id) const {
  if (tag_id >= kNumMetadataTags) {
    LOG(ERROR) << operation << " received unknown tag_id " << tag_id << "!";
    return nullptr;
  }
  if (metadata_[tag_id] == nullptr) {
    LOG(ERROR) << operation << " received unexpected metadata: "
               << kMetadataTags[tag_id].name;
  }
  return metadata_[tag_id];
}

DataSeriesBase* Node::FindProperty(const char* operation,
                                   std::string_view name) const {
  if (name.empty()) {
    LOG(ERROR) << operation << " has received nullptr property_name!";
    return nullptr;
  }
  const auto found = named_series_.find(name);
  if (found != named_series_.end()) return found->second;
  LOG(ERROR) << operation << " received unknown property_name = " << name
             << "!";
  return nullptr;
}

FrameSeries* Node::FindFramePort(const char* operation,
                                 std::string_view name) const {
  if (name.empty()) {
    LOG(ERROR) << operation << " has received nullptr port_name!";
    return nullptr;
  }
  const auto found = frame_ports_.find(name);
  if (found != frame_ports_.end()) return found->second;
  LOG(ERROR) << operation << " received unknown port_name = " << name << "!";
  return nullptr;
}

// Lists grow to what is written, so a wrong number could claim all memory.
bool Node::HasRoom(const DataSeriesBase& series, uint32_t count,
                   uint32_t offset) const {
  if (!series.HasVariableCount()) return true;
  const auto* const found =
      std::find(std::begin(metadata_), std::end(metadata_), &series);
  if (found == std::end(metadata_)) return true;
  const MetadataTag& tag = kMetadataTags[found - std::begin(metadata_)];
  if (uint64_t{offset} + count <= tag.count) return true;
  LOG(ERROR) << tag.name << " has " << tag.count << " values, not "
             << uint64_t{offset} + count << ".";
  return false;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
