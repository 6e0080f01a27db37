#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_EIS_MANAGER_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_EIS_MANAGER_H_

#include <chrono>
#include <cstdint>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/eis/lib_eis/fast_klt_motion_estimation.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/eis/lib_eis/motion_filter.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

namespace wireless_android_camera {
namespace eis {

// Stabilises a video from its images, or from what the gyro and the stabilised
// lens report. Samples may come from any thread at any time; frames come from
// one thread, in order:
//
//   EisManager manager(camera_info, 1920, 1080, FastKLTParams(),
//                      GetMotionFilteringParams(kVideoDevice), &callback);
//   manager.AddGyroSample(sample);  // Again and again.
//   manager.ProcessFrame(luma, metadata, true, 30);
class EisManager {
 public:
  using Luma = common::Plane<uint8_t, 1>;

  // Receives what becomes of a frame, before ProcessFrame returns, with the
  // frame index that the caller gave.
  class EisCallbackBase {
   public:
    virtual ~EisCallbackBase() = default;

    // The manager no longer needs the frame.
    virtual void OnFrameDone(int64_t frame_id, const Luma& frame) {
      (void)frame_id, (void)frame;
    }
    // How the image moved since the last frame, in normalised coordinates.
    virtual void OnMotionEstimated(int64_t frame_id,
                                   const common::HomographyTransform& motion) {
      (void)frame_id, (void)motion;
    }
    // The transform that stabilises the frame, in normalised coordinates, and
    // the warp that does so row by row. Both are empty if the manager was busy.
    virtual void OnResult(int64_t frame_id,
                          const common::HomographyTransform& compensation,
                          const VertexGrid& mesh) = 0;
  };

  // The callback must outlive the manager.
  EisManager(const CameraInfo& camera_info, int width, int height,
             const FastKLTParams& klt_params,
             const MotionFilteringParams& filter_params,
             EisCallbackBase* callback);
  EisManager(const EisManager&) = delete;
  EisManager& operator=(const EisManager&) = delete;
  // Waits for a frame in progress.
  ~EisManager();

  // Stabilises a frame with the samples that come within `timeout_ms`, or are
  // there already. What cannot be stabilised is only cropped. `frame` is read
  // unless the motion estimation is skipped.
  void ProcessFrame(const Luma& frame, const FrameMetadata& metadata,
                    bool skip_motion_estimation, int64_t timeout_ms);

  // False for a sample that is not newer than the last.
  bool AddGyroSample(const GyroSample& sample);
  void AddLensOffsetSample(const LensOffsetSample& sample);

  // Of the coming frames, in pixels of the sensor.
  void SetActiveArraySize(float width, float height);
  void SetCropRegionSize(float width, float height);

  // Only for the thread that processes frames.
  MotionFilter* motion_filter() { return &motion_filter_; }

 private:
  bool Begin(CameraInfo* camera_info);
  void End();
  void WaitForSamples(const FrameMetadata& metadata,
                      std::chrono::steady_clock::time_point start,
                      int64_t timeout_ms);

  EisCallbackBase* const callback_;
  FastKLTMotionEstimation motion_estimation_;
  MotionFilter motion_filter_;
  const int64_t lookahead_ns_;  // By which samples should be ahead of frames.
  int64_t frame_index_ = 0;

  absl::Mutex mutex_;
  bool idle_ ABSL_GUARDED_BY(mutex_) = true;
  CameraInfo camera_info_ ABSL_GUARDED_BY(mutex_);

  // Held to add samples and to read them, not to wait for them. The gyro's
  // mutex comes first.
  absl::Mutex gyro_mutex_;
  GyroQueue gyro_queue_;
  absl::Mutex lens_offset_mutex_;
  LensOffsetQueue lens_offset_queue_;
  const LensOffsetQueue resting_lens_;  // Never gets any samples.
  // Whether the lens has ever reported near the time of a frame.
  bool knows_lens_clock_ ABSL_GUARDED_BY(lens_offset_mutex_) = false;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_EIS_MANAGER_H_
