#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_NODE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_NODE_H_

#include <array>
#include <cstdint>
#include <string_view>

#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_need.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"
#include "wireless/android/camera/quillrun/lib_warping_node/correction_step.h"
#include "wireless/android/camera/quillrun/lib_warping_node/face_stabilizer.h"
#include "wireless/android/camera/quillrun/lib_warping_node/stabilization_step.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_logs.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// Gives the host a warp for every video frame: the mesh
// "realtime_grid_transform", the homography "eis_compensation_transform" and
// the "scaler_crop_region" that is left to see. The camera's id decides how:
//
//   1 films its user, whose face stays steady.
//   2 is a wide-angle one, whose picture is straightened.
//
// All others, and frames that lack the data for it, are only cropped.
//
// One thread may send metadata while another processes frames.
class WarpingNode : public Node {
 public:
  // Compiles, once for the process, the GPU programs that find face landmarks,
  // so that later detectors need not. 1 if that worked; the first answer stays.
  static int InitStatic();

  WarpingNode();
  // For tests, with an engine of their own.
  explicit WarpingNode(FaceStabilizerFactory make_stabilizer);

  void HALSetupFrameDimension(const FrameDimension* dims,
                              uint32_t count) override;
  void HALCallProcessFrame(int64_t frame_id) override;

  bool HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                              uint32_t count, uint32_t offset, int64_t frame_id,
                              const void* data) override;
  bool HALReceiveDataFromQuillNode(uint32_t tag_id, int32_t type_code,
                                   uint32_t count, uint32_t offset,
                                   int64_t frame_id, void* data) override;

  // Only the debug properties, which keep their type.
  bool HALSetProperty(std::string_view name, int32_t type_code, uint32_t count,
                      uint32_t offset, const void* data) override;
  bool HALGetProperty(std::string_view name, int32_t type_code, uint32_t count,
                      uint32_t offset, void* data) override;

 private:
  void RegisterAll();

  // Those of a frame from `begin` to `end`.
  void ForwardGyroSamples(uint64_t begin, uint64_t end, int64_t frame_id)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(intake_mutex_);

  // Sizes that are not above 0 say nothing.
  void SetFrameSize(const common::Vector2_32i& size);
  float CropMargin() const;
  // How much of the picture's width stabilisation leaves, see CropScaleFactor.
  float CropScale(uint32_t stabilization_mode) const;

  FrameWarp WarpFrame(int64_t frame_id, const eis::FrameMetadata& params);
  void StoreWarp(int64_t frame_id, FrameWarp warp);
  void ReportMissingForSelfie(int64_t frame_id);
  void ReportMissingForWideAngle(int64_t frame_id);
  void UpdateCropRegion(int64_t frame_id,
                        const std::array<float, 9>& compensation);

  void SwitchLogs(int64_t frame_id);
  void WriteLogs(int64_t frame_id, const eis::FrameMetadata& params);

  // Held while metadata is written, as samples are forwarded once all that
  // belongs to them is there. The crop margin's memory may go to a later frame.
  // Also held to use results: the host may write them, which moves their
  // memory.
  mutable absl::Mutex intake_mutex_;
  WarpingMetadata metadata_;
  OncePerVideo is_camera_unknown_;  // When samples come.
  OncePerVideo is_other_camera_;
  FrameSeries frame_in_{1};
  WarpingProperties properties_;

  MetadataNeed camera_need_{{"camera_id"}, "It is only cropped."};
  MetadataNeed view_need_{{"active_sensor_array_size", "sensor_crop_info"},
                          "It is only cropped."};
  MetadataNeed focal_need_{{"sensor_width_mm", "focal_length_mm"},
                           "It is only cropped."};
  MetadataNeed time_need_{
      {"soe_aligned_timestamp", "rolling_shutter_skew", "exposure_time"},
      "They count as 0."};
  MetadataNeed gyro_need_{
      {"gyro_azimuth", "gyro_pitch", "gyro_roll", "gyro_timestamp"},
      "Its gyro samples are not used."};
  MetadataNeed lens_need_{
      {"lens_distortion_coefficients", "lens_distortion_optical_center",
       "lens_distortion_normalization", "lens_distortion_active_rectangle",
       "lens_distortion_valid_rectangle"},
      "It is only cropped."};
  MetadataNeed mode_need_{{"distortion_correction_mode"},
                          "The lens is not corrected."};
  MetadataNeed face_need_{
      {"face_rects", "face_ids", "face_landmarks_xy", "face_landmarks_z",
       "face_num_landmarks", "face_3d_pose"},
      "Its faces are not used.",
      MetadataNeed::kAllOrNone};

  const float default_crop_margin_;
  common::Vector2_32i frame_size_;  // 0 until the host tells it.
  StabilizationStep stabilization_;
  CorrectionStep correction_;

  lib_face::FaceInfo logged_faces_;
  WarpingLogs logs_;
  bool logging_ = false;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_NODE_H_
