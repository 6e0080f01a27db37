#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_METADATA_H_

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

  WarpingMetadata() : GyroMetadata(3) {}

  // Results.
  Series<std::vector<float>> realtime_grid_transform{3};
  Series<std::vector<float>> eis_compensation_transform{3};
  // The part of the array that the output shows: first as the host sees it,
  // then as the node leaves it.
  Series<int32_t[4]> scaler_crop_region{30};

  Series<uint32_t> video_stabilization_mode{30};
  Series<uint8_t> video_stream_on{30};
  Series<long long> time_budget_in_ms{30};

  Series<long long> soe_aligned_timestamp{30};  // Start of exposure.
  Series<long long> rolling_shutter_skew{30};   // Of the whole array.
  Series<uint32_t> exposure_time{30};

  Series<int32_t[2]> active_sensor_array_size{3};
  Series<int32_t[4]> sensor_crop_info{30};
  Series<int32_t[4]> sensor_fd_buffer_crop_info{30};

  Series<float> sensor_width_mm{3};
  Series<float> focal_length_mm{3};
  Series<int32_t> lens_vcm_position{30};
  Series<float[12]> lens_distortion_coefficients{3};
  Series<float[2]> lens_distortion_optical_center{3};
  Series<float[2]> lens_distortion_normalization{3};  // Focal length in pixels.
  // (left, top, right, bottom).
  Series<uint32_t[4]> lens_distortion_active_rectangle{3};
  Series<uint32_t[4]> lens_distortion_valid_rectangle{3};
  Series<uint32_t> distortion_correction_mode{3};

  Series<float[40]> face_rects{30};  // (left, top, right, bottom) of each face.
  Series<int32_t[10]> face_ids{30};
  Series<float[20]> face_landmarks_xy{30};
  Series<float[10]> face_landmarks_z{30};
  Series<int32_t> face_num_landmarks{30};  // Of each face.
  Series<float[30]> face_3d_pose{30};

  Series<uint32_t> face_count{30};  // Noted by the node.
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
