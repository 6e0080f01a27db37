/*
 * Takes gyro samples and frames from different threads and leads each frame through the face
 * filter. Process checks the order of modes, extracts the face, then filters or only crops. Its
 * mutex covers the whole call, whereas the gyro's is held just while samples are added or read.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_manager.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "wireless/android/camera/kalmet/lib_kalmet/face_gyro_filter.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

// Ten minutes.
constexpr int kMaxGyroSamples = 120000;

// Face tracking needs no more, and all lengths are relative. Of a very long
// frame one row remains.
common::Vector2_32i ScaleForFaces(int32_t width, int32_t height,
                                  int32_t max_size) {
  // Frames are only made smaller. With a max_size of 640, 1920 x 1080 becomes 640 x 360.
  const float scale =
      std::min(1.0f, static_cast<float>(max_size) /
                         static_cast<float>(std::max(width, height)));
  return {
      std::max(1, static_cast<int32_t>(scale * static_cast<float>(width))),
      std::max(1, static_cast<int32_t>(scale * static_cast<float>(height)))};
}

// A frame whose face was extracted must be filtered next, and no other may.
bool IsInOrder(FilterMode last, FilterMode mode) {
  // kCropOnly counts as out of order too, so a request for it takes the same path as a refusal,
  // log line included.
  return mode != FilterMode::kCropOnly &&
         (last == FilterMode::kExtractFaceInfo) ==
             (mode == FilterMode::kFilteringAfterFaceInfoExtracted);
}

}  // namespace

KalmetManager::KalmetManager(int32_t width, int32_t height,
                             const KalmetSettings& settings)
    : camera_(settings.camera),
      filter_(std::make_unique<FaceGyroFilter>(
          ScaleForFaces(width, height, settings.face_tracker.max_image_size()),
          settings)),
      gyro_queue_(kMaxGyroSamples) {
  if (settings.optimization.use_tripod_detection()) {
    tripod_detector_.emplace(eis::TripodDetectorParams());
  }
}

// Defined here because the header only declares FaceGyroFilter, and unique_ptr needs the whole
// type to delete it.
KalmetManager::~KalmetManager() = default;

bool KalmetManager::AddGyroSample(const eis::GyroSample& sample) {
  if (!std::isfinite(sample.x + sample.y + sample.z)) {
    LOG(ERROR) << "Ignoring a gyro sample that is not a number.";
    return false;
  }
  eis::GyroSample steady = sample;
  absl::MutexLock lock(&gyro_mutex_);
  if (tripod_detector_) {
    // The detector gets the measured rates even in tripod mode; fed with zeros, it could not
    // notice that the phone moves again.
    tripod_detector_->Update({sample.x, sample.y, sample.z});
    if (tripod_detector_->in_tripod_mode()) steady.x = steady.y = steady.z = 0;
  }
  return gyro_queue_.ProcessAndEnqueGyro(steady, 0);
}

common::Vector2_32i KalmetManager::GridSize() const {
  absl::MutexLock lock(&process_mutex_);
  return filter_->grid_size();
}

void KalmetManager::SetFaceCrop(const std::array<float, 4>& crop) {
  absl::MutexLock lock(&process_mutex_);
  filter_->SetFaceCrop(crop);
}

void KalmetManager::SetGyroOnly(bool gyro_only) {
  absl::MutexLock lock(&process_mutex_);
  filter_->SetGyroOnly(gyro_only);
}

void KalmetManager::Process(
    const common::Plane<uint8_t, 1>& luma, const eis::FrameMetadata& params,
    const util::StatusOr<lib_face::FaceInfo>& detected_faces,
    const util::StatusOr<lib_face::FaceInfo>& complete_faces, FilterMode mode,
    int64_t gyro_wait_ms, KalmetResult* result) {
  absl::MutexLock lock(&process_mutex_);
  eis::FrameMetadata frame = params;
  // The count rises only when a frame is answered, so both halves of a split frame get the same
  // index.
  frame.frame_index = frame_count_;
  frame.gyro_timestamp_ns -= camera_.timestamp_offset_us * 1000;

  if (!IsInOrder(last_mode_, mode)) {
    LOG(ERROR) << "kExtractFaceInfo must be folloed by "
                  "kFilteringAfterFaceInfoExtracted. Using crop only.";
    // The replaced mode is also what last_mode_ remembers, so after a refusal a new frame may
    // start normally.
    mode = FilterMode::kCropOnly;
  }
  last_mode_ = mode;
  if (mode == FilterMode::kExtractFaceInfo ||
      mode == FilterMode::kExtractAndFilter) {
    // gyro_mutex_ must not be held here, since AddGyroSample needs it to deliver the samples
    // waited for. They must reach the end of the readout.
    if (gyro_wait_ms > 0) {
      gyro_queue_.BlockTillTimeWithTimeout(
          frame.gyro_timestamp_ns + frame.readout_duration_ns, gyro_wait_ms);
    }
    filter_->ExtractFaceInfo(luma, detected_faces, complete_faces);
  }
  if (mode == FilterMode::kExtractFaceInfo) return;

  KalmetResult unused;
  if (result == nullptr) result = &unused;
  if (mode == FilterMode::kCropOnly) {
    filter_->MakeCropOnlyResult(result);
  } else {
    Filter(frame, result);
  }
  result->debug_info = filter_->DebugInfo();
  ++frame_count_;
}

void KalmetManager::Filter(const eis::FrameMetadata& frame,
                           KalmetResult* result) {
  bool know_real_camera;
  {
    absl::MutexLock lock(&gyro_mutex_);
    know_real_camera = filter_->FilterGyro(frame, gyro_queue_);
  }
  if (know_real_camera) filter_->FilterFaceGyro(frame);
  // This runs even if the real camera's path is unknown, as the filter then has the last result to
  // give.
  if (!filter_->ComputeMesh(result)) {
    LOG(WARNING) << "Error in applying motion filter. Using crop only.";
    filter_->MakeCropOnlyResult(result);
  }
}

}  // namespace kalmet
}  // namespace wireless_android_camera
