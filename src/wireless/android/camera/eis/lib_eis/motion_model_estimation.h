#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_MODEL_ESTIMATION_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_MODEL_ESTIMATION_H_

#include <cstdint>
#include <vector>

#include "vision/sfm/ransac_solver.h"
#include "vision/tracking/klt_tracker.h"
#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"

namespace wireless_android_camera {
namespace eis {

struct MotionModelOptions {
  // By how much the corners of a frame may leave 90 degrees. More distortion
  // than that does not come from a camera.
  float max_corner_angle_deviation_deg = 4;
  // So many points do not suffice yet.
  int32_t min_num_correspondences = 16;
  float pose_inlier_threshold_px = 0.5f;
  int32_t pose_min_iterations = 4;
  int32_t pose_max_iterations = 8;
  float homography_inlier_threshold = 0.5f;  // In square pixels.
  int32_t homography_min_iterations = 20;
  int32_t homography_max_iterations = 100;
};

// A point at X before the previous frame's camera is at R X + t before the
// current one's. Images do not tell the length of t; it is 1, or 0 for an
// unknown pose.
struct RelativePose {
  float rotation[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};  // R, row by row.
  common::Vector3_32f translation;
};

// Finds the camera motion between two frames that explains how most of the
// tracked points moved:
//
//   estimation.SetCorrespondences(tracker.tracks(), tracker.NumTracks(),
//                                 previous.focal_ratio, current.focal_ratio);
//   const HomographyTransform motion = estimation.EstimateHomography();
//   estimation.EstimateRelativePose();
//   const MotionRecord& summary = estimation.record();
//
// The same points always give the same motion.
class MotionModelEstimation {
 public:
  MotionModelEstimation(int width, int height,
                        const MotionModelOptions& options);

  // Takes the last step of the first `num_tracks` tracks and starts a new
  // record.
  void SetCorrespondences(const std::vector<vision::tracking::KLTTrack>& tracks,
                          int num_tracks, float previous_focal_ratio,
                          float current_focal_ratio);

  // From the previous frame to the current one, in normalised coordinates. The
  // identity if no plausible motion was found; the record says so.
  common::HomographyTransform EstimateHomography();
  RelativePose EstimateRelativePose();

  const MotionRecord& record() const { return record_; }

 private:
  bool HasEnough(size_t num_points) const;
  bool FitHomography(const std::vector<int32_t>& inliers,
                     common::HomographyTransform* homography) const;
  bool IsPlausible(const common::HomographyTransform& homography) const;
  void DescribeInliers(const std::vector<int32_t>& inliers);

  const int width_;
  const int height_;
  const MotionModelOptions options_;
  // In pixels, and in focal lengths from the centre of the frame.
  std::vector<vision::sfm::PointMatch> correspondences_;
  std::vector<vision::sfm::PointMatch> normalized_correspondences_;
  float previous_focal_ratio_ = 0;
  float current_focal_ratio_ = 0;
  MotionRecord record_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_MODEL_ESTIMATION_H_
