/*
 * Carries frames, metadata and properties between the camera host and the data series that a node
 * type has registered. The register methods fill tables by name and by tag, and the host's calls
 * find their series there before they read or write. ProcessFrame has ports and metadata follow
 * the host to the frame, runs the node type's work, then lets the ports give up earlier frames.
 * Metadata from SendMetadata are written at once or wait until GoTo arrives near their frame;
 * arrival_mutex_ guards that choice. The tables have no lock, so registration must be over before
 * the host calls.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::DataInterface;
using common::DataSeriesBase;
using common::QuillFrame;

bool IsPossible(int64_t frame_id) {
  // No camera counts that far, and sums of ids stay in range.
  constexpr int64_t kMaxId = int64_t{1} << 62;
  if (frame_id >= 0 && frame_id <= kMaxId) return true;
  LOG(ERROR) << "No frame has the id " << frame_id << ".";
  return false;
}

// Whether the port has a place for the frame, or for each one on the way.
bool Reaches(const FrameSeries& port, int64_t frame_id) {
  DataInterface* const interface = port.GetDataInterface();
  const int64_t base_id = interface->get_base_id(interface);
  // With a base of 5, ids from 5 to 5 + kMaxAhead pass, both ends included, and 4 does not.
  return frame_id >= base_id && frame_id - base_id <= FrameIds::kMaxAhead;
}

// Has the port give up all other frames.
void BeginAt(int64_t frame_id, FrameSeries* port) {
  DataInterface* const interface = port->GetDataInterface();
  // The id before the base turns into the id before frame_id. With a base of 5 and a frame_id of
  // 100, 4 becomes 99, so the port begins at 100.
  port->Renumber(interface->get_base_id(interface) - 1, frame_id - 1);
}

// Lets the port have a frame that was not yet processed, whatever its id.
void Expect(int64_t frame_id, FrameSeries* port) {
  DataInterface* const interface = port->GetDataInterface();
  // MarkReady refuses an id that is not above the ready one. If the port is ready up to 7 and the
  // host comes with 3, the port must begin anew at 3; an 8 within reach changes nothing.
  if (!Reaches(*port, frame_id) ||
      frame_id <= interface->get_ready_id(interface)) {
    BeginAt(frame_id, port);
  }
}

bool HasData(const char* operation, const void* data) {
  if (data != nullptr) return true;
  LOG(ERROR) << operation << " has received nullptr data!";
  return false;
}

// Lists grow to what is written, so a wrong number could claim all memory.
bool HasRoom(const DataSeriesBase& series, uint32_t count, uint32_t offset) {
  constexpr uint64_t kMaxLength = 1 << 16;  // Of any list.
  // Added in 64 bits, because an offset of 4294967295 and a count of 2 would wrap to 1 in 32 bits
  // and pass. A length of exactly 65536 is still accepted.
  const uint64_t length = uint64_t{offset} + count;
  if (!series.HasVariableCount() || length <= kMaxLength) return true;
  LOG(ERROR) << "No list has " << length << " values.";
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
  // Null with a count of 0 is no error, as the loop then reads nothing.
  if (dims == nullptr && count > 0) {
    LOG(ERROR) << "HALSetupFrameDimension has received nullptr dims!";
    return;
  }
  for (uint32_t i = 0; i < count; ++i) {
    const common::StringView& name = dims[i].port_name;
    // A null name becomes an empty one, whatever its length says, and FindFramePort logs it. A bad
    // entry costs only its own port the size; the others still get theirs.
    FrameSeries* const port =
        FindFramePort("HALSetupFrameDimension",
                      {name.data, name.data == nullptr ? 0 : name.length});
    if (port == nullptr) continue;
    port->SetSideInfo("width", dims[i].width);
    port->SetSideInfo("height", dims[i].height);
  }
}

void Node::ProcessFrame(int64_t frame_id) {
  if (!IsPossible(frame_id)) return;
  // Ports and metadata must be in place before the work reads them. GoTo has unlocked
  // arrival_mutex_ when it returns, so metadata of later frames can come in while the work runs.
  GoTo(frame_id);
  HALCallProcessFrame(frame_id);
  for (const auto& [name, port] : frame_ports_) {
    DataInterface* const interface = port->GetDataInterface();
    // Gives up everything up to and including frame_id - 1. After frame 7, 6 and older are gone,
    // but 7 stays for the host to fetch with HALGetFrame.
    interface->release_before(interface, frame_id - 1);
  }
}

bool Node::SendMetadata(uint32_t tag_id, int32_t type_code, uint32_t count,
                        uint32_t offset, int64_t frame_id, const void* data) {
  if (!IsPossible(frame_id)) return false;
  absl::MutexLock lock(&arrival_mutex_);
  // Before any frame was processed, the first sample sets the place itself, so its distance is 0
  // and it counts as near.
  if (!present_id_) present_id_ = frame_id;
  // The host may be about to begin anew there. What follows waits, too, so that
  // samples stay in order.
  const bool may_be_new =
      !IsNear(frame_id) ||
      (new_id_ && FrameIds::AreOfOneVideo(*new_id_, frame_id));
  // Say the host is at 500 and sends a sample of frame 0, out of reach. It waits and new_id_
  // becomes 0; later samples of the same video as frame 0 then wait as well, even near ones.
  // Constants and unknown tags are not of frames and go straight on, the latter to be refused with
  // an error.
  if (may_be_new && IsOfFrames(tag_id)) {
    new_id_ = frame_id;
    return KeepWaiting(tag_id, type_code, count, offset, frame_id, data);
  }
  // Runs with arrival_mutex_ held, as does the call in GoTo. An override must not call
  // SendMetadata or ProcessFrame, since a thread cannot lock this mutex twice.
  return HALSendDataToQuillNode(tag_id, type_code, count, offset, frame_id,
                                data);
}

bool Node::KeepWaiting(uint32_t tag_id, int32_t type_code, uint32_t count,
                       uint32_t offset, int64_t frame_id, const void* data) {
  // The tag can be used as an index without a check, because SendMetadata has asked IsOfFrames
  // first.
  if (!HasRoom(*metadata_[tag_id], count, offset)) return false;
  // The cast turns a negative code into a huge one, so a single comparison refuses both ends.
  if (static_cast<uint32_t>(type_code) >= std::size(kTypeSizes)) {
    LOG(ERROR) << "HALSendDataToQuillNode received unknown type_code "
               << type_code << "!";
    return false;
  }
  uint32_t num_used = count;
  if (!metadata_[tag_id]->HasVariableCount()) {
    const uint32_t size = kMetadataTags[tag_id].count;
    // Copies no more than fits a series of fixed size. For a size of 4, an offset of 3 and a count
    // of 5 leave 1 value; an offset of 9 leaves 0 instead of wrapping below zero.
    num_used = std::min(count, size - std::min(offset, size));
  }
  const auto* const bytes = static_cast<const uint8_t*>(data);
  std::vector<uint8_t> values(bytes, bytes + num_used * kTypeSizes[type_code]);
  values.push_back(0);  // Else an empty list would lie nowhere.
  // The count is kept as it came, even if fewer values were copied, so the later write must not
  // read past the end of a fixed series.
  waiting_metadata_.Add(
      {tag_id, type_code, count, offset, frame_id, std::move(values)});
  return true;
}

bool Node::HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                                  uint32_t count, uint32_t offset,
                                  int64_t frame_id, const void* data) {
  constexpr char kOperation[] = "HALSendDataToQuillNode";
  if (!HasData(kOperation, data)) return false;
  DataSeriesBase* const series = FindMetadata(kOperation, tag_id);
  if (series == nullptr || !HasRoom(*series, count, offset)) return false;
  // Compared at frame 0 only, else a host that uses another type would cause a log line for every
  // frame.
  if (frame_id == 0) {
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
  if (frame_id == 0) {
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
  if (!IsPossible(frame_id)) return false;
  DataInterface* const interface = port->GetDataInterface();
  // Must come before bind, so that the port has a place for the id.
  Expect(frame_id, port);
  interface->bind(interface, frame_id, frame);
  // Reading the frame back tells whether the port now holds this very record.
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
  // The record is empty by now, so a failure from here on never leaves the host with an old frame.
  if (!IsPossible(frame_id)) return false;
  DataInterface* const interface = port->GetDataInterface();
  // Does not begin anew for an older frame, as Expect would: that would throw away the frames that
  // the host can still fetch.
  if (frame_id < interface->get_base_id(interface)) {
    LOG(ERROR) << "HALGetFrame: " << port_name << " no longer has frame "
               << frame_id << ".";
    return false;
  }
  // After the check above, only a frame too far ahead can be out of reach.
  if (!Reaches(*port, frame_id)) BeginAt(frame_id, port);
  *frame = (*port)[frame_id];
  return port->Read(frame_id) != nullptr;
}

bool Node::IsNear(int64_t frame_id) const {
  // Needs present_id_ to be set. Both ids have passed IsPossible, so their difference cannot
  // overflow.
  const int64_t distance = frame_id - *present_id_;
  return distance >= -FrameIds::kMaxBehind && distance <= FrameIds::kMaxAhead;
}

void Node::GoTo(int64_t frame_id) {
  // A frame that the host has already bound stays bound, since Expect changes nothing for an id
  // that is within reach and not yet ready.
  for (const auto& [name, port] : frame_ports_) Expect(frame_id, port);
  absl::MutexLock lock(&arrival_mutex_);
  const int64_t first_id = frame_id - FrameIds::kMaxBehind;
  // Has to be asked before present_id_ is replaced below, as it measures the distance from the old
  // place.
  if (present_id_ && !IsNear(frame_id)) {
    LOG(WARNING) << "Frame ids go on from " << frame_id << ".";
    // What the host told still holds, as though it had left a few frames out.
    for (DataSeriesBase* const series : series_of_frames_) {
      // Going from 500 back to 0, what held at 500 now holds at 0 - kMaxBehind, the oldest id near
      // the new frame. This has to precede the writes below, whose ids already follow the new
      // count.
      series->Renumber(*present_id_, first_id);
    }
  }
  present_id_ = frame_id;
  new_id_.reset();
  // The mutex stays locked until the waiting pieces are written, so no newer sample can slip in
  // ahead of them.
  for (const WaitingMetadata::Piece& piece :
       waiting_metadata_.Take(first_id, frame_id + FrameIds::kMaxAhead)) {
    HALSendDataToQuillNode(piece.tag_id, piece.type_code, piece.count,
                           piece.offset, piece.frame_id, piece.values.data());
  }
}

void Node::RegisterFramePort(std::string_view name, FrameSeries* series) {
  // A second port of the same name replaces the first.
  frame_ports_[name] = series;
  RegisterProperty(name, series);
}

void Node::RegisterMetadata(uint32_t tag_id, DataSeriesBase* series) {
  // The two calls differ in effect: only series in series_of_frames_ are renumbered by GoTo and
  // have samples wait. A series registered as a constant alone is written at once and keeps its
  // value through a new start.
  RegisterConstant(tag_id, series);
  RegisterNotes(series);
}

void Node::RegisterNotes(DataSeriesBase* series) {
  series_of_frames_.push_back(series);
}

bool Node::IsOfFrames(uint32_t tag_id) const {
  // The bound is tested first, as it guards the array access.
  return tag_id < kNumMetadataTags &&
         std::count(series_of_frames_.begin(), series_of_frames_.end(),
                    metadata_[tag_id]) > 0;
}

void Node::RegisterConstant(uint32_t tag_id, DataSeriesBase* series) {
  // Ends the program rather than write past the array. Tags from the host are refused with an
  // error in FindMetadata instead.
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
    // Every tag of the need must have been registered, as its series is used without a check for
    // null.
    if (series->read(series, frame_id) != nullptr) continue;
    if (num_missing++ > 0) missing += ", ";
    missing += kMetadataTags[id].name;
  }
  // For kAllOrNone with two tags, 0 or 2 missing is fine and 1 is not. For any other kind a single
  // missing tag is enough.
  const bool is_fine =
      num_missing == 0 || (need->kind == MetadataNeed::kAllOrNone &&
                           num_missing == need->tag_ids.size());
  // Called for complete frames too, so is_missing hears of both outcomes.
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
  // The tag exists, but this node type has no series for it. The null is returned below, and
  // callers have to check for it.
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
  // Compares characters, not addresses, so the host can pass a name from its own memory.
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

}  // namespace quillrun
}  // namespace wireless_android_camera
