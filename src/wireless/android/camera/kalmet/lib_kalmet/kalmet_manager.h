#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_MANAGER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_MANAGER_H_

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/tripod_detector.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_result.h"
#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace kalmet {

class FaceGyroFilter;

// What to do with a frame. After an extraction alone, the next call must filter
// that frame.
enum class FilterMode : int32_t {
  kExtractFaceInfo = 0,
  kFilteringAfterFaceInfoExtracted = 1,
  kExtractAndFilter = 2,
  kCropOnly = 3,
};

// Steadies the video of a camera that films its user: a virtual camera follows
// the real one smoothly, never looks past the picture's border, and keeps the
// face in its place.
//
//   KalmetManager manager(1920, 1080, settings);
//   manager.AddGyroSample(sample);  // Again and again, from any thread.
//   manager.Process(luma, params, detected_faces, util::NotFoundError(""),
//                   FilterMode::kExtractAndFilter, 0, &result);
//
// A frame that cannot be stabilised gets the last result again, or is only
// cropped; the log says why.
class KalmetManager {
 public:
  KalmetManager(int32_t width, int32_t height, const KalmetSettings& settings);
  KalmetManager(const KalmetManager&) = delete;
  KalmetManager& operator=(const KalmetManager&) = delete;
  ~KalmetManager();

  // False for a sample that is not newer than the last.
  bool AddGyroSample(const eis::GyroSample& sample);

  // The vertices of the meshes that Process makes.
  common::Vector2_32i GridSize() const;

  // For the coming frames: the part of the picture in which faces are detected
  // (x, y, width and height, as fractions of it), and whether faces hold the
  // camera.
  void SetFaceCrop(const std::array<float, 4>& crop);
  void SetGyroOnly(bool gyro_only);

  // At most one of the two may be OK: `detected_faces`, whose landmarks the
  // manager looks for itself, or `complete_faces`, which it takes as they are.
  // Without either it looks for faces in `luma`. Waits for the frame's gyro
  // samples, but not longer than `gyro_wait_ms`. `result`, which may be null,
  // stays as it is if the mode only extracts.
  void Process(const common::Plane<uint8_t, 1>& luma,
               const eis::FrameMetadata& params,
               const util::StatusOr<lib_face::FaceInfo>& detected_faces,
               const util::StatusOr<lib_face::FaceInfo>& complete_faces,
               FilterMode mode, int64_t gyro_wait_ms, KalmetResult* result);

 private:
  void Filter(const eis::FrameMetadata& frame, KalmetResult* result)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(process_mutex_);

  const eis::CameraInfo camera_;

  // Held for a whole frame. Taken before the gyro's.
  mutable absl::Mutex process_mutex_;
  std::unique_ptr<FaceGyroFilter> filter_ ABSL_PT_GUARDED_BY(process_mutex_);
  int64_t frame_count_ ABSL_GUARDED_BY(process_mutex_) = 0;
  FilterMode last_mode_ ABSL_GUARDED_BY(process_mutex_) =
      FilterMode::kExtractAndFilter;

  // Held to add samples and to read them, so that samples keep coming while
  // faces are searched and the virtual camera is chosen.
  absl::Mutex gyro_mutex_;
  eis::GyroQueue gyro_queue_;
  std::optional<eis::TripodDetector> tripod_detector_
      ABSL_GUARDED_BY(gyro_mutex_);
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_MANAGER_H_
