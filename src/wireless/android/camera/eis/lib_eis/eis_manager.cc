/*
 * Takes each frame through motion estimation, a wait for sensor samples and the motion filter, and
 * hands the result to the callback. Begin and End bracket a frame: a second frame that comes
 * meanwhile is turned away with empty results, and the destructor waits until End. Three mutexes
 * split the state: one for the idle flag and camera sizes, one for the gyro queue and one for the
 * lens queue. Samples can therefore arrive while a frame waits for them, but not while the filter
 * reads the queues.
 */
#include "wireless/android/camera/eis/lib_eis/eis_manager.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "base/log.h"
#include "wireless/android/camera/eis/lib_image/image_utils.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;

// Methods other than kLookAhead need no samples from the future. Ten frames ahead would give
// 333333330 ns, a third of a second.
int64_t LookaheadNs(const MotionFilteringParams& params) {
  return params.method == kLookAhead
             ? params.num_lookahead_frames * kFrameIntervalNs
             : 0;
}

// The frame as the filters see it.
FrameMetadata Complete(const FrameMetadata& metadata, const CameraInfo& camera,
                       int64_t frame_index) {
  FrameMetadata result = metadata;
  constexpr float kNoRatio = 1e-5f;
  // A ratio this close to zero counts as not given. The lock ratio is then replaced too, so that
  // both agree.
  if (std::abs(metadata.focal_ratio) < kNoRatio) {
    result.focal_ratio = result.lock_focal_ratio = camera.default_focal_ratio;
  }
  // The filters count accepted frames from 0, whatever index the caller uses. The callbacks still
  // get the caller's index.
  result.frame_index = frame_index;
  result.gyro_timestamp_ns -= 1000 * camera.timestamp_offset_us;
  result.lens_offset_timestamp_ns -= 1000 * camera.timestamp_offset_us;
  // Zooming in narrows the part of the sensor that is used: a region 4000 wide at zoom 2 leaves
  // 2000.
  result.crop_window_width = camera.crop_region_width / metadata.zoom_ratio;
  result.crop_window_height = camera.crop_region_height / metadata.zoom_ratio;
  return result;
}

bool CropIsOnSensor(const FrameMetadata& metadata, const CameraInfo& camera) {
  const float width = metadata.crop_window_width;
  const float height = metadata.crop_window_height;
  // The tests ask for what is valid, so a NaN size fails them as well and ends at the last
  // message.
  if (width > 0 && width <= camera.active_array_size_width && height > 0 &&
      height <= camera.active_array_size_height) {
    return true;
  }
  if (width > camera.active_array_size_width) {
    LOG(ERROR) << "frame crop width must be <= active array width";
    return false;
  }
  LOG(ERROR) << "Frame crop " << width << " x " << height
             << " is not part of the active array "
             << camera.active_array_size_width << " x "
             << camera.active_array_size_height;
  return false;
}

}  // namespace

// The lookahead is fixed here for the life of the manager. The camera info is kept twice: the
// filter gets it once, while the setters below change the manager's own copy.
EisManager::EisManager(const CameraInfo& camera_info, int width, int height,
                       const FastKLTParams& klt_params,
                       const MotionFilteringParams& filter_params,
                       EisCallbackBase* callback)
    : callback_(callback),
      motion_estimation_(width, height, klt_params),
      motion_filter_(width, height, filter_params, camera_info),
      lookahead_ns_(LookaheadNs(filter_params)),
      camera_info_(camera_info) {}

EisManager::~EisManager() {
  // Returning from here destroys the members, so a frame still in progress on another thread must
  // reach End first.
  absl::MutexLock lock(&mutex_, absl::Condition(&idle_));
}

void EisManager::ProcessFrame(const Luma& frame, const FrameMetadata& metadata,
                              bool skip_motion_estimation, int64_t timeout_ms) {
  // Taken before the motion estimation, so that its time counts against the timeout.
  const auto start = std::chrono::steady_clock::now();
  const int64_t frame_id = metadata.frame_index;
  CameraInfo camera_info;
  // The frame works on a copy of the camera info, so sizes set from now on count for the next
  // frame.
  if (!Begin(&camera_info)) {
    LOG(ERROR) << "EisManager is still busy with other jobs";
    callback_->OnMotionEstimated(frame_id, HomographyTransform::Empty());
    callback_->OnResult(frame_id, HomographyTransform::Empty(), VertexGrid());
    callback_->OnFrameDone(frame_id, frame);
    return;
  }
  const FrameMetadata completed =
      Complete(metadata, camera_info, frame_index_++);

  HomographyTransform motion;
  MotionRecord record;
  if (!skip_motion_estimation) {
    motion_estimation_.Estimate(frame, completed.focal_ratio);
    motion = motion_estimation_.motion();
    record = motion_estimation_.motion_record();
  }
  callback_->OnMotionEstimated(frame_id, motion);

  const MotionFilteringParams& params = motion_filter_.params();
  HomographyTransform compensation;
  VertexGrid mesh(params.vertex_grid_cols, params.vertex_grid_rows);
  bool stabilized = false;
  if (CropIsOnSensor(completed, camera_info)) {
    // This must come before the locks below, because the threads that add samples need those same
    // mutexes.
    WaitForSamples(completed, start, timeout_ms);
    absl::MutexLock gyro_lock(&gyro_mutex_);
    absl::MutexLock lens_offset_lock(&lens_offset_mutex_);
    // A lens that falls silent stays where it was.
    knows_lens_clock_ =
        knows_lens_clock_ ||
        lens_offset_queue_.HasSamplesNear(completed.lens_offset_timestamp_ns);
    // Until the lens has once reported near a frame's time, its samples can't be matched to
    // frames. The empty queue stands in, which means a lens at rest.
    const LensOffsetQueue& lens_offsets =
        knows_lens_clock_ ? lens_offset_queue_ : resting_lens_;
    // Samples that contradict each other may lead anywhere.
    stabilized = motion_filter_.Filter(motion, record, completed, gyro_queue_,
                                       lens_offsets, &compensation, &mesh) &&
                 IsFinite(compensation, mesh);
  }
  // This is reached if the crop is off the sensor, the filter fails or its result is not finite.
  // Both outputs are written again, whatever the filter left in them.
  if (!stabilized) {
    LOG(WARNING) << "Error in applying motion filter. Using crop only.";
    const float zoom = motion_filter_.GetZoomFactor();
    MakeZoomTransform(zoom, &compensation);
    MakeZoomVertexGrid(zoom, &mesh);
  }
  // Both sample mutexes are free again here, so a callback may add samples. The manager is still
  // busy, though, and would turn away a frame passed in from a callback.
  callback_->OnResult(frame_id, compensation, mesh);
  callback_->OnFrameDone(frame_id, frame);
  End();
}

void EisManager::WaitForSamples(const FrameMetadata& metadata,
                                std::chrono::steady_clock::time_point start,
                                int64_t timeout_ms) {
  // Worked out anew before each wait, so that the gyro and the lens share one timeout.
  const auto remaining_ms = [&] {
    const auto elapsed = std::chrono::steady_clock::now() - start;
    return timeout_ms -
           std::chrono::duration_cast<std::chrono::milliseconds>(elapsed)
               .count();
  };
  if (timeout_ms < 1 || remaining_ms() < 1) return;
  const int64_t readout_ns = metadata.readout_duration_ns;
  const int64_t exposure_ns = metadata.exposure_time_ns;
  // The filter reads the middle of each row's exposure. Of the frames ahead, it
  // also reads how far the middle row is blurred.
  int64_t end_ns = readout_ns;
  // The middle row is centred at half the readout and exposed for half the exposure after that.
  // With 20 ms of readout and 30 ms of exposure, that is 25 ms, later than the 20 ms of the last
  // row's middle.
  if (lookahead_ns_ > 0) {
    end_ns =
        lookahead_ns_ + std::max(readout_ns, (readout_ns + exposure_ns) / 2);
  }
  gyro_queue_.BlockTillTimeWithTimeout(metadata.gyro_timestamp_ns + end_ns,
                                       remaining_ms());
  if (!motion_filter_.params().use_ois_lens_offset) return;
  {
    // Held only for this look, since adding a sample needs the mutex too. If the lens is silent
    // around this frame, waiting for it would just use up the timeout.
    absl::MutexLock lock(&lens_offset_mutex_);
    if (!lens_offset_queue_.HasSamplesNear(metadata.lens_offset_timestamp_ns)) {
      return;
    }
  }
  // The lens counts for as long as the last row is exposed.
  lens_offset_queue_.BlockTillTimeWithTimeout(
      metadata.lens_offset_timestamp_ns +
          std::max(end_ns, readout_ns + exposure_ns / 2),
      remaining_ms());
}

bool EisManager::AddGyroSample(const GyroSample& sample) {
  absl::MutexLock lock(&gyro_mutex_);
  return gyro_queue_.ProcessAndEnqueGyro(sample, lookahead_ns_);
}

void EisManager::AddLensOffsetSample(const LensOffsetSample& sample) {
  const MotionFilteringParams& params = motion_filter_.params();
  absl::MutexLock lock(&lens_offset_mutex_);
  lens_offset_queue_.Enqueue(sample,
                             {params.lens_offset_x_raw_to_active_array_pixel,
                              params.lens_offset_y_raw_to_active_array_pixel,
                              params.lens_offset_time_delay_ns});
}

// A frame that begins between this call and SetCropRegionSize sees the new array with the old
// crop, so change both between frames.
void EisManager::SetActiveArraySize(float width, float height) {
  absl::MutexLock lock(&mutex_);
  camera_info_.active_array_size_width = width;
  camera_info_.active_array_size_height = height;
}

void EisManager::SetCropRegionSize(float width, float height) {
  absl::MutexLock lock(&mutex_);
  camera_info_.crop_region_width = width;
  camera_info_.crop_region_height = height;
}

// Never waits for the other frame. Each call that returns true needs an End, or later frames are
// refused and the destructor blocks.
bool EisManager::Begin(CameraInfo* camera_info) {
  absl::MutexLock lock(&mutex_);
  if (!idle_) return false;
  idle_ = false;
  *camera_info = camera_info_;
  return true;
}

void EisManager::End() {
  absl::MutexLock lock(&mutex_);
  // Releasing the mutex makes it check the destructor's condition again, so no signal is needed.
  idle_ = true;
}

}  // namespace eis
}  // namespace wireless_android_camera
