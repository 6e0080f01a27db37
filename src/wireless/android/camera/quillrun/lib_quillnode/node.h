#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_H_

#include <cstdint>
#include <optional>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_need.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/waiting_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

using FrameSeries = common::DataSeries<common::QuillFrame>;

// The size of the frames at one port. Part of the host's interface.
struct FrameDimension {
  common::StringView port_name;
  int32_t width = 0;
  int32_t height = 0;
};
static_assert(sizeof(void*) != 4 || sizeof(FrameDimension) == 16);

// One processing step as the camera host sees it: it sends frames to ports and
// metadata to tags, lets the node process a frame, and fetches what came out.
// Properties are values that belong to no frame.
//
// A node type keeps each of these in a data series of its own, registers them
// in its constructor and does its work in HALCallProcessFrame:
//
//   FilterNode::FilterNode() {
//     RegisterFramePort("frame_in", &frame_in_);
//     RegisterMetadata(TagId("lux_index"), &lux_index_);
//     RegisterProperty("strength", &strength_);
//   }
//
// This class moves the data between the host and the series. Whatever it cannot
// do it logs, and returns false.
//
// The host calls a node from one thread at a time, unless the node type says
// otherwise.
class Node {
 public:
  Node() = default;
  Node(const Node&) = delete;
  Node& operator=(const Node&) = delete;
  virtual ~Node() = default;

  virtual void HALSetupFrameDimension(const FrameDimension* dims,
                                      uint32_t count);
  virtual void HALCallProcessFrame(int64_t frame_id) = 0;

  // Has the node process a frame, after which it is done with those before. An
  // id far from the last one, or before it, begins anew there.
  void ProcessFrame(int64_t frame_id);

  // Hands metadata to the node, at the latest when it processes their frame.
  // They are those of HALSendDataToQuillNode.
  bool SendMetadata(uint32_t tag_id, int32_t type_code, uint32_t count,
                    uint32_t offset, int64_t frame_id, const void* data);

  // `data` holds, or has room for, `count` values of the given type; `offset`
  // is where they begin in the node's own value. Types are converted.
  virtual bool HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                                      uint32_t count, uint32_t offset,
                                      int64_t frame_id, const void* data);
  virtual bool HALReceiveDataFromQuillNode(uint32_t tag_id, int32_t type_code,
                                           uint32_t count, uint32_t offset,
                                           int64_t frame_id, void* data);

  // Ports and tags are properties, too: these reach their frame 0.
  virtual bool HALSetProperty(std::string_view name, int32_t type_code,
                              uint32_t count, uint32_t offset,
                              const void* data);
  virtual bool HALGetProperty(std::string_view name, int32_t type_code,
                              uint32_t count, uint32_t offset, void* data);

  // The node uses the host's record and its pixels until it has processed the
  // next frame.
  virtual bool HALBindFrame(std::string_view port_name, int64_t frame_id,
                            common::QuillFrame* frame);
  // Copies the record, not the pixels. A frame that was never bound gets memory
  // from the node, one that the node has given up is empty.
  virtual bool HALGetFrame(std::string_view port_name, int64_t frame_id,
                           common::QuillFrame* frame);

 protected:
  // Neither names nor series are copied: both must live as long as the node.
  void RegisterFramePort(std::string_view name, FrameSeries* series);
  // The series should keep FrameIds::kNumKept frames.
  void RegisterMetadata(uint32_t tag_id, common::DataSeriesBase* series);
  // The value of frame 0 is that of all frames.
  void RegisterConstant(uint32_t tag_id, common::DataSeriesBase* series);
  // What the node itself notes about frames.
  void RegisterNotes(common::DataSeriesBase* series);
  void RegisterProperty(std::string_view name, common::DataSeriesBase* series);
  // The property has this value until the host sets it.
  template <typename T>
  void RegisterProperty(std::string_view name, common::DataSeries<T>* series,
                        const std::common_type_t<T>& value) {
    RegisterProperty(name, series);
    (*series)[0] = value;
  }

  // Warns, once per video, of what the host did not send for a frame:
  // "Frame 7 comes without lux_index. The scene counts as dark."
  void ReportMissing(int64_t frame_id, MetadataNeed* need) const;

 private:
  bool IsOfFrames(uint32_t tag_id) const;
  bool KeepWaiting(uint32_t tag_id, int32_t type_code, uint32_t count,
                   uint32_t offset, int64_t frame_id, const void* data)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(arrival_mutex_);
  // Whether the series have room for what the host tells of a frame.
  bool IsNear(int64_t frame_id) const
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(arrival_mutex_);
  // Lets the series follow the host to a frame, with what waits for it.
  void GoTo(int64_t frame_id);

  common::DataSeriesBase* FindMetadata(const char* operation,
                                       uint32_t tag_id) const;
  common::DataSeriesBase* FindProperty(const char* operation,
                                       std::string_view name) const;
  FrameSeries* FindFramePort(const char* operation,
                             std::string_view name) const;

  // Held while metadata come in, and while the node follows the host to another
  // frame.
  absl::Mutex arrival_mutex_;
  // Where the host is: the last frame that it had processed; at first, the
  // first that it told something of.
  std::optional<int64_t> present_id_ ABSL_GUARDED_BY(arrival_mutex_);
  // Of which other frame it told last, since then, that may be a new one.
  std::optional<int64_t> new_id_ ABSL_GUARDED_BY(arrival_mutex_);
  WaitingMetadata waiting_metadata_ ABSL_GUARDED_BY(arrival_mutex_);

  std::unordered_map<std::string_view, FrameSeries*> frame_ports_;
  common::DataSeriesBase* metadata_[kNumMetadataTags] = {};
  std::vector<common::DataSeriesBase*> series_of_frames_;
  // All of the above, and what belongs to no frame.
  std::unordered_map<std::string_view, common::DataSeriesBase*> named_series_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_H_
