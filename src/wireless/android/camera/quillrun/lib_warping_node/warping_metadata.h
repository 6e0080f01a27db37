#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_METADATA_H_

#include <array>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/quillrun/lib_quillnode/debug_properties.h"
#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host tells the warping node about each frame, and what it gets back,
// under the names of its tags. Values that the host did not send are absent, so
// read them with ReadOrZero.
//
// Rectangles are (x, y, width, height) unless they say otherwise, in pixels of
// the sensor's active array. Times are in nanoseconds.
struct WarpingMetadata : GyroMetadata {
  // How many faces the host may send with a frame. There is room for the
  // landmarks of one only.
  static constexpr uint32_t kMaxFaces = 10;
  static constexpr int32_t kMaxFacesWithLandmarks = 1;

  // Results.
  Series<std::vector<float>> realtime_grid_transform{kNumFrames};
  Series<std::vector<float>> eis_compensation_transform{kNumFrames};
  // The part of the array that the output shows: first as the host sees it,
  // then as the node leaves it.
  Series<int32_t[4]> scaler_crop_region{kNumFrames};

  Series<uint32_t> video_stabilization_mode{kNumFrames};
  Series<uint8_t> video_stream_on{kNumFrames};
  Series<long long> time_budget_in_ms{kNumFrames};

  Series<long long> soe_aligned_timestamp{kNumFrames};  // Start of exposure.
  Series<long long> rolling_shutter_skew{kNumFrames};   // Of the whole array.
  Series<uint32_t> exposure_time{kNumFrames};

  Series<int32_t[2]> active_sensor_array_size{kNumFrames};
  Series<int32_t[4]> sensor_crop_info{kNumFrames};
  Series<int32_t[4]> sensor_fd_buffer_crop_info{kNumFrames};

  Series<float> sensor_width_mm{kNumFrames};
  Series<float> focal_length_mm{kNumFrames};
  Series<int32_t> lens_vcm_position{kNumFrames};
  Series<float[12]> lens_distortion_coefficients{kNumFrames};
  Series<float[2]> lens_distortion_optical_center{kNumFrames};
  Series<float[2]> lens_distortion_normalization{
      kNumFrames};  // Focal length in pixels.
  // (left, top, right, bottom).
  Series<uint32_t[4]> lens_distortion_active_rectangle{kNumFrames};
  Series<uint32_t[4]> lens_distortion_valid_rectangle{kNumFrames};
  Series<uint32_t> distortion_correction_mode{kNumFrames};

  Series<float[40]> face_rects{
      kNumFrames};  // (left, top, right, bottom) of each face.
  Series<int32_t[10]> face_ids{kNumFrames};
  Series<float[20]> face_landmarks_xy{kNumFrames};
  Series<float[10]> face_landmarks_z{kNumFrames};
  Series<int32_t> face_num_landmarks{kNumFrames};  // Of each face.
  Series<float[30]> face_3d_pose{kNumFrames};

  // Noted by the node.
  Series<uint32_t> face_count{kNumFrames};
  // What the host sent as "scaler_crop_region", where the result now is.
  Series<int32_t[4]> host_crop_region{kNumFrames};

  // Repeats for this frame what the host told of the camera with an earlier one
  // and that still holds.
  void KeepForFrame(int64_t frame_id);

  // Stabilisation is on unless the host says otherwise.
  bool IsStabilizationOn(int64_t frame_id) const {
    const uint32_t* const mode = video_stabilization_mode.Read(frame_id);
    return mode == nullptr || *mode != 0;
  }
};

// What the host gets for a frame: the values of "realtime_grid_transform", or
// none, and of "eis_compensation_transform".
struct FrameWarp {
  std::vector<float> mesh;
  std::array<float, 9> compensation = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};

// What to do about face-aware stabilisation that takes too long.
enum FuseMode : uint32_t {
  kIgnoreRuntime = 0,
  kReportRuntime = 1,
  kGiveUpFaces = 2,  // Reports it, too.
};

// What the host sets for all frames.
struct WarpingProperties {
  WarpingProperties() = default;
  WarpingProperties(const WarpingProperties&) = delete;
  WarpingProperties& operator=(const WarpingProperties&) = delete;

  uint8_t debug = 0;      // 1 records videos in text files.
  uint32_t stabmode = 1;  // The stabilisation mode that needs no cropping.
  int32_t vcmdelay = 0;   // Frames by which the lens position comes late.
  uint32_t process = 2;   // What a call does: a kalmet::FilterMode.
  uint32_t fusemode = kIgnoreRuntime;
  uint32_t forphoto = 0;  // 1 does without face-aware stabilisation.
  uint8_t liverf = 0;     // 1 corrects faces at the edge of wide-angle frames.

  // Read when face-aware stabilisation is set up.
  int32_t timeout = 1;  // 0 gives it all the time it wants.
  uint32_t extfd = 0;   // 1 takes faces only from the host.
  // How to track faces: a lib_face::Wrapper.
  uint32_t ftmethod = 0;

  const DebugProperties by_name = {
      {"persist.camera.warping.debug", &debug},
      {"persist.camera.warping.stabmode", &stabmode},
      {"persist.camera.warping.vcmdelay", &vcmdelay},
      {"persist.camera.warping.process", &process},
      {"persist.camera.warping.fusemode", &fusemode},
      {"persist.camera.warping.forphoto", &forphoto},
      {"persist.camera.warping.liverf", &liverf},
      {"persist.camera.warping.timeout", &timeout},
      {"persist.camera.warping.extfd", &extfd},
      {"persist.camera.warping.ftmethod", &ftmethod}};
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_METADATA_H_
