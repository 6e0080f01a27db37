#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FAST_KLT_MOTION_ESTIMATION_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FAST_KLT_MOTION_ESTIMATION_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"
#include "vision/tracking/klt_tracker.h"
#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/motion_model_estimation.h"

namespace wireless_android_camera {
namespace eis {

struct FastKLTParams {
  // Features are sought in cells, so that they cover the whole frame.
  int32_t grid_cols = 4;
  int32_t grid_rows = 4;
  int32_t max_features_per_cell = 10;
  int32_t num_detection_threads = 1;

  // FAST corners, or the points that the tracker itself finds easiest.
  bool use_fast_detector = true;
  int32_t fast_threshold = 20;
  float klt_detector_threshold = 100;
  int32_t klt_detector_window_size = 7;
  int32_t nonmax_suppression_radius = 5;

  int32_t pyramid_type = 0;  // 1: Laplacian, otherwise Gaussian.
  int32_t pyramid_num_levels = 3;
  float pyramid_blur_sigma = 1;
  int32_t tracker_num_threads = 1;
  int32_t tracker_window_size = 7;
  int32_t tracker_max_iterations = 5;

  // New features are sought when less than this part of the last ones is left,
  // or fewer than model.min_num_correspondences.
  float redetection_ratio = 0.75f;
  MotionModelOptions model;
};

// Estimates from the images alone how the camera moves from frame to frame:
//
//   FastKLTMotionEstimation estimation(1920, 1080, FastKLTParams());
//   for (const Frame& frame : video) {
//     estimation.Estimate(frame.luma, frame.focal_ratio);
//     Stabilise(frame, estimation.motion());
//   }
class FastKLTMotionEstimation {
 public:
  FastKLTMotionEstimation(int width, int height, const FastKLTParams& params);

  // Takes the next frame, which must have the size given above, and its width
  // over its focal length.
  void Estimate(const common::Plane<uint8_t, 1>& luma, float focal_ratio);

  // From the previous frame to this one, in normalised coordinates. The
  // identity when it is unknown, as for the first frame; the record says so.
  const common::HomographyTransform& motion() const { return motion_; }
  const MotionRecord& motion_record() const { return model_.record(); }

 private:
  using Image = WImageViewC<uint8_t, 1>;

  struct Cell {
    std::unique_ptr<vision::features::FeatureDetectorInterface> detector;
    std::vector<vision::features::Feature> features;
  };

  void DetectFeatures(const Image& image);
  // `x0` and `y0` are the place of the view in the frame.
  void DetectInCell(Image view, Cell* cell, int x0, int y0) const;
  bool LostTooManyTracks() const;

  const int width_;
  const int height_;
  const FastKLTParams params_;
  std::vector<Cell> cells_;                          // Row by row.
  std::vector<vision::features::Feature> features_;  // Of the last detection.
  vision::tracking::KLTTracker tracker_;
  int detected_count_ = 0;  // Tracks after the last detection.
  float previous_focal_ratio_ = 0;
  MotionModelEstimation model_;
  common::HomographyTransform motion_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FAST_KLT_MOTION_ESTIMATION_H_
