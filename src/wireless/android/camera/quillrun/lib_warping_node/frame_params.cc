/*
 * Gathers the timing, zoom and focal ratios of a frame from the host's metadata for the
 * stabilizer. Times are set first, then the zoom and then the focal ratios, and the function
 * returns early with what it has once the values for the next step are missing. Timestamps and
 * readout times out of range count as zero, so that the arithmetic on them cannot overflow.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/frame_params.h"

#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/eis/lib_eis/fov_correction.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Sums and products of such times fit in 64 bits.
constexpr int64_t kMaxTimestampNs = int64_t{1} << 62;
// A readout up to this, times a crop height below 2^31, stays below 2^62.
constexpr int64_t kMaxReadoutNs = int64_t{1} << 31;

// Negative times become zero too, like those beyond the limit.
int64_t ZeroUnlessUpTo(int64_t max, int64_t time_ns) {
  return time_ns >= 0 && time_ns <= max ? time_ns : 0;
}

}  // namespace

eis::FrameMetadata GetFrameParams(const WarpingMetadata& metadata,
                                  int64_t frame_id, int32_t lens_delay) {
  const auto& array = ReadOrZero(metadata.active_sensor_array_size, frame_id);
  const auto& crop = ReadOrZero(metadata.sensor_crop_info, frame_id);
  // Both sizes serve as divisors below, so zero or negative ones rule out everything derived from
  // them.
  const bool has_sizes =
      array[0] > 0 && array[1] > 0 && crop[2] > 0 && crop[3] > 0;
  const int64_t start_ns = ZeroUnlessUpTo(
      kMaxTimestampNs, ReadOrZero(metadata.soe_aligned_timestamp, frame_id));
  const int64_t array_readout_ns = ZeroUnlessUpTo(
      kMaxReadoutNs, ReadOrZero(metadata.rolling_shutter_skew, frame_id));

  eis::FrameMetadata params;
  params.exposure_time_ns = ReadOrZero(metadata.exposure_time, frame_id);
  if (has_sizes) {
    // Only the rows of the crop count: 2250 of 3000 rows take 22.5 of 30 ms.
    params.readout_duration_ns = array_readout_ns * crop[3] / array[1];
  }
  // The middle of the exposure of the crop's first row, taking the crop to be centred vertically.
  // In the example above the crop starts 3.75 ms after the array; an exposure of 10 ms adds 5.
  params.gyro_timestamp_ns =
      start_ns + (array_readout_ns - params.readout_duration_ns) / 2 +
      params.exposure_time_ns / 2;
  if (!has_sizes) return params;

  const float shown_width =
      static_cast<float>(crop[2]) / static_cast<float>(array[0]);
  // A crop of 2000 out of 4000 columns shows half the width, a zoom of 2.
  params.zoom_ratio = 1 / shown_width;
  const float focal_length_mm = ReadOrZero(metadata.focal_length_mm, frame_id);
  // Written as a negation so that it catches NaN as well as zero and negative lengths.
  if (!(focal_length_mm > 0)) return params;

  params.lock_focal_ratio = ReadOrZero(metadata.sensor_width_mm, frame_id) *
                            shown_width / focal_length_mm;
  // The lens position is read from the frame that LensFrameId picks for the delay, the other
  // values from this frame.
  params.focal_ratio = eis::FovCorrectedFocalRatio(
      ReadOrZero(metadata.lens_vcm_position, LensFrameId(frame_id, lens_delay)),
      params.lock_focal_ratio, ReadOrZero(metadata.camera_id, frame_id),
      eis::kSelfieDevice);
  return params;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
