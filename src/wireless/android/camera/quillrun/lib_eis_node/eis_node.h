#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_NODE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_NODE_H_

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/eis/lib_eis/eis_manager.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_eis/tripod_detector.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"
#include "wireless/android/camera/quillrun/lib_eis_node/eis_debug_logs.h"
#include "wireless/android/camera/quillrun/lib_eis_node/eis_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/debug_properties.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_need.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

namespace wireless_android_camera {
namespace quillrun {

// Stabilises the rear camera's video from gyro, lens and timing metadata. For
// each frame that it is asked to process the host reads back the warp
// ("realtime_grid_transform") and the homography nearest to it
// ("eis_compensation_transform"). The images themselves are not needed.
//
// The host sets properties first, then the frame size. From then on, one thread
// may send metadata while another processes frames: a frame waits for samples
// that are still to come as long as its "time_budget_in_ms" allows.
class EisNode : public Node {
 public:
  EisNode();

  void HALSetupFrameDimension(const FrameDimension* dims,
                              uint32_t count) override;
  void HALCallProcessFrame(int64_t frame_id) override;
  bool HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                              uint32_t count, uint32_t offset, int64_t frame_id,
                              const void* data) override;
  bool HALReceiveDataFromQuillNode(uint32_t tag_id, int32_t type_code,
                                   uint32_t count, uint32_t offset,
                                   int64_t frame_id, void* data) override;

  // These only reach the debug properties.
  bool HALSetProperty(std::string_view name, int32_t type_code, uint32_t count,
                      uint32_t offset, const void* data) override;
  bool HALGetProperty(std::string_view name, int32_t type_code, uint32_t count,
                      uint32_t offset, void* data) override;

 private:
  // Stores the manager's results where the host reads them.
  class ResultWriter : public eis::EisManager::EisCallbackBase {
   public:
    explicit ResultWriter(EisNode* node) : node_(node) {}
    void OnResult(int64_t frame_id,
                  const common::HomographyTransform& compensation,
                  const eis::VertexGrid& mesh) override;

   private:
    EisNode* const node_;
  };

  eis::MotionFilteringParams FilterParams() const;

  // Null until a frame size is known; then it stays the same.
  eis::EisManager* manager();
  void CreateManager(int32_t width, int32_t height);

  // Those of a frame from `begin` to `end`.
  void SendGyroSamples(uint64_t begin, uint64_t end, int64_t frame_id);
  void SendLensOffsets(uint64_t begin, uint64_t end, int64_t frame_id);

  // `frame` is none if the host did not send enough to stabilise it.
  void Stabilize(int64_t frame_id, uint32_t camera_id, uint32_t mode,
                 const std::optional<eis::FrameMetadata>& frame);
  void RunManager(int64_t frame_id, eis::FrameMetadata frame,
                  eis::EisManager* stabilizer);
  void ReportHold(int64_t frame_id, const eis::FrameMetadata& frame,
                  bool is_holding);
  // How much wider than the host expects the output shows the frame.
  float MeshScale(int64_t frame_id) const;
  float CropMargin() const;
  std::vector<float> DefaultGrid(int64_t frame_id) const;
  void RepeatLastGrid(int64_t frame_id);
  void StoreGrid(int64_t frame_id, std::vector<float> grid);

  FrameSeries frame_in_{EisMetadata::kNumFrames};
  EisMetadata metadata_;

  uint8_t debug_ = 0;
  uint8_t check_tripod_ = 1;
  uint8_t is_4k_video_ = 0;  // Only counts when the manager is made.
  uint32_t stabilization_mode_ = 1;
  int32_t lens_delay_ = 0;  // In frames.
  const DebugProperties properties_ = {
      {"persist.camera.eis.debug", &debug_},
      {"persist.camera.eis.checktripod", &check_tripod_},
      {"persist.camera.eis.stabmode", &stabilization_mode_},
      {"persist.camera.eis.vcmdelay", &lens_delay_},
      {"persist.camera.eis.is4kvideo", &is_4k_video_}};

  MetadataNeed kind_need_{{"camera_id", "video_stabilization_mode"},
                          "The last mesh stays."};
  MetadataNeed view_need_{
      {"soe_aligned_timestamp", "sensor_crop_info", "active_sensor_array_size",
       "sensor_width_mm", "focal_length_mm"},
      "The last mesh stays."};
  MetadataNeed detail_need_{
      {"soe_hal_timestamp", "rolling_shutter_skew", "exposure_time",
       "lens_vcm_position", "video_stream_on"},
      "They count as 0."};
  MetadataNeed gyro_need_{
      {"gyro_azimuth", "gyro_pitch", "gyro_roll", "gyro_timestamp"},
      "Its gyro samples are not used."};
  MetadataNeed lens_need_{{"ois_x_readout", "ois_y_readout", "ois_timestamp"},
                          "Its lens samples are not used."};
  OncePerVideo is_holding_;
  std::atomic<int64_t> newest_gyro_ns_{-1};

  eis::TripodDetector tripod_detector_{eis::TripodDetectorParams()};
  EisDebugLogs debug_logs_;
  ResultWriter result_writer_{this};
  // Held while metadata is written. Frames that are processed have theirs, but
  // samples may come late, and the margin's memory may go to a later frame.
  // Also held to use results: the host may write them, which moves their
  // memory.
  mutable absl::Mutex intake_mutex_;
  absl::Mutex manager_mutex_;
  std::unique_ptr<eis::EisManager> manager_ ABSL_GUARDED_BY(manager_mutex_);
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_NODE_H_
