/*
 * Turns what the host told about a frame into the times, crop and focal ratio that the stabiliser
 * needs. KeepForFrame carries slowly changing values over to a frame, and GetFrameMetadata then
 * combines them with the frame's own start time. It returns nothing, and logs an error, if that
 * time is missing or the numbers can't be right.
 */
#include "wireless/android/camera/quillrun/lib_eis_node/eis_metadata.h"

#include <cmath>

#include "base/log.h"
#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/eis/lib_eis/fov_correction.h"
#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Sums of such times fit in 64 bits, and no camera exceeds them.
constexpr int64_t kMaxTimestampNs = int64_t{1} << 62;
// About 8.6 seconds.
constexpr int64_t kMaxReadoutNs = int64_t{1} << 33;

bool IsTime(int64_t time_ns, int64_t max_ns) {
  return time_ns >= 0 && time_ns <= max_ns;
}

// Where the lens was for a frame. The first frames come before the host has
// told that, so where it is by now must do.
int32_t LensPosition(const EisMetadata& metadata, int64_t frame_id,
                     int32_t lens_delay) {
  const int32_t* const position =
      metadata.lens_vcm_position.FindLatest(LensFrameId(frame_id, lens_delay));
  return position != nullptr ? *position
                             : ReadLatest(metadata.lens_vcm_position, frame_id);
}

}  // namespace

// The aligned start time is not among these, because GetFrameMetadata has to notice when a frame
// has none.
void EisMetadata::KeepForFrame(int64_t frame_id) {
  RepeatLatest(frame_id, &soe_hal_timestamp);
  RepeatLatest(frame_id, &rolling_shutter_skew);
  RepeatLatest(frame_id, &exposure_time);
  RepeatLatest(frame_id, &sensor_width_mm);
  RepeatLatest(frame_id, &focal_length_mm);
  RepeatLatest(frame_id, &sensor_crop_info);
  RepeatLatest(frame_id, &active_sensor_array_size);
  RepeatLatest(frame_id, &lens_vcm_position);
  RepeatLatest(frame_id, &video_stream_on);
  RepeatLatest(frame_id, &time_budget_in_ms);
}

std::optional<eis::FrameMetadata> GetFrameMetadata(const EisMetadata& metadata,
                                                   int64_t frame_id,
                                                   int32_t lens_delay) {
  // There is no other frame's value that could stand in for this one.
  const long long* const start_ns =
      metadata.soe_aligned_timestamp.Read(frame_id);
  if (start_ns == nullptr) {
    LOG(ERROR) << "Nobody told when frame " << frame_id << " was exposed.";
    return std::nullopt;
  }
  const int64_t lens_start_ns =
      ReadLatest(metadata.soe_hal_timestamp, frame_id);
  const int64_t skew_ns = ReadLatest(metadata.rolling_shutter_skew, frame_id);
  const uint32_t exposure_ns = ReadLatest(metadata.exposure_time, frame_id);
  const auto& crop = ReadLatest(metadata.sensor_crop_info, frame_id);
  const auto& array = ReadLatest(metadata.active_sensor_array_size, frame_id);
  const float sensor_width_mm = ReadLatest(metadata.sensor_width_mm, frame_id);
  const float focal_length_mm = ReadLatest(metadata.focal_length_mm, frame_id);
  const auto* const binning_factors =
      metadata.sensor_binning_factor.Read(frame_id);
  // Without a factor for this very frame, pixels count as not binned. The first factor is used for
  // both directions.
  const double binning = binning_factors == nullptr ? 1 : (*binning_factors)[0];

  // The crop counts binned pixels.
  const double shown_width = crop[2] * binning;
  const double shown_height = crop[3] * binning;
  // The skew is for all rows of the array, and the crop takes its share: 20 ms for 3000 rows make
  // 15 ms for 2250. The division is in floating point, so an array height of 0 gives infinity or
  // NaN, which the check below turns down.
  const double readout_ns = skew_ns * shown_height / array[1];
  const float focal_ratio =
      sensor_width_mm * (shown_width / array[0]) / focal_length_mm;
  // Comparisons such as !(x > 0) also reject NaN, which x <= 0 would let through. The limits on
  // times keep the sums further down from overflowing.
  if (!IsTime(*start_ns, kMaxTimestampNs) ||
      !IsTime(lens_start_ns, kMaxTimestampNs) ||
      !IsTime(skew_ns, kMaxReadoutNs) || !(readout_ns <= kMaxReadoutNs) ||
      crop[2] <= 0 || crop[3] <= 0 || array[0] <= 0 || array[1] <= 0 ||
      !(focal_length_mm > 0) || !(focal_ratio > 0) ||
      !std::isfinite(focal_ratio)) {
    LOG(ERROR) << "Impossible metadata of frame " << frame_id << ": exposed at "
               << *start_ns << " and " << lens_start_ns << ", skew " << skew_ns
               << ", crop " << crop[2] << " x " << crop[3] << " by " << binning
               << ", array " << array[0] << " x " << array[1]
               << ", sensor width " << sensor_width_mm << ", focal length "
               << focal_length_mm;
    return std::nullopt;
  }

  eis::FrameMetadata frame;
  frame.readout_duration_ns = readout_ns;
  // The middle of the first shown row's exposure, counted from the frame's start, for a crop in
  // the middle of the array. With a skew of 20 ms, a readout of 15 ms and an exposure of 10 ms,
  // that is 2.5 + 5 = 7.5 ms.
  const int64_t first_row_ns =
      (skew_ns - frame.readout_duration_ns) / 2 + exposure_ns / 2;
  // Gyro and lens samples are matched by start times of their own, so the same offset is added to
  // each.
  frame.gyro_timestamp_ns = *start_ns + first_row_ns;
  frame.lens_offset_timestamp_ns = lens_start_ns + first_row_ns;
  frame.exposure_time_ns = exposure_ns;
  frame.crop_window_width = shown_width;
  frame.crop_window_height = shown_height;
  frame.lock_focal_ratio = focal_ratio;
  // Starts from the same ratio as lock_focal_ratio, but corrects it for the lens position, which
  // may come from another frame's metadata.
  frame.focal_ratio = eis::FovCorrectedFocalRatio(
      LensPosition(metadata, frame_id, lens_delay), focal_ratio,
      ReadLatest(metadata.camera_id, frame_id), eis::kVideoDevice);
  return frame;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
