/*
 * Turns the last step of tracked points into a homography and a relative camera pose, and notes in
 * one shared record how well each is supported. SetCorrespondences comes first: it fills a pixel
 * list for the homography and a list in focal lengths for the pose, and resets the record. After
 * that the two estimates may run in either order, as each reads its own list and writes its own
 * fields. The homography is fitted anew to the RANSAC inliers and tested for plausibility, while
 * the pose is taken as the solver gives it.
 */
#include "wireless/android/camera/eis/lib_eis/motion_model_estimation.h"

#include <algorithm>
#include <cmath>

#include "Eigen/Core"
#include "absl/types/span.h"
#include "base/check.h"
#include "base/log.h"
#include "vision/sfm/numeric/std_mt_random.h"
#include "vision/sfm/solvers/homography.h"
#include "vision/sfm/solvers/ransac_homography.h"
#include "vision/sfm/solvers/ransac_relative_pose.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using vision::sfm::PointMatch;
using vision::sfm::RansacOptions;
using vision::sfm::RansacSummary;

// The options keep the bare pointer to the generator, so the generator must outlive the RANSAC
// call. Both callers hold it as a local beside the options.
RansacOptions MakeRansacOptions(int min_iterations, int max_iterations,
                                double inlier_threshold, RandomBase* random) {
  RansacOptions options;
  options.min_iterations = min_iterations;
  options.max_iterations = max_iterations;
  options.expected_confidence = 0.999;
  options.inlier_threshold = inlier_threshold;
  options.use_truncated_cost = true;
  options.random = random;
  return options;
}

}  // namespace

MotionModelEstimation::MotionModelEstimation(int width, int height,
                                             const MotionModelOptions& options)
    : width_(width), height_(height), options_(options) {}

void MotionModelEstimation::SetCorrespondences(
    const std::vector<vision::tracking::KLTTrack>& tracks, int num_tracks,
    float previous_focal_ratio, float current_focal_ratio) {
  correspondences_.clear();
  normalized_correspondences_.clear();
  previous_focal_ratio_ = previous_focal_ratio;
  current_focal_ratio_ = current_focal_ratio;
  const float center_x = width_ / 2.0f, center_y = height_ / 2.0f;
  // A focal ratio is the frame width over the focal length, so this scale is one over the focal
  // length in pixels. Each frame has its own, since zoom may change between the two.
  const float previous_scale = previous_focal_ratio / width_;
  const float current_scale = current_focal_ratio / width_;
  for (int i = 0; i < num_tracks; ++i) {
    const auto& positions = tracks[i].positions;
    // With fewer than two positions, the index size - 2 would wrap around. The caller also has to
    // keep num_tracks within the size of the vector.
    CHECK_GE(positions.size(), 2u);
    const auto& from = positions[positions.size() - 2];
    const auto& to = positions.back();
    correspondences_.push_back({from.x, from.y, to.x, to.y});
    // With a width of 1280 and a ratio of 1.4, a point on the right edge gets x = 640 * 1.4 / 1280
    // = 0.7.
    normalized_correspondences_.push_back({(from.x - center_x) * previous_scale,
                                           (from.y - center_y) * previous_scale,
                                           (to.x - center_x) * current_scale,
                                           (to.y - center_y) * current_scale});
  }
  // Results of the previous frame pair must not survive, because an estimate that gives up early
  // leaves its fields untouched.
  record_ = MotionRecord();
  record_.num_correspondences = num_tracks;
}

HomographyTransform MotionModelEstimation::EstimateHomography() {
  HomographyTransform result;
  if (!HasEnough(correspondences_.size())) return result;

  // A fresh generator with a fixed seed in each call makes the result depend on the points alone,
  // not on earlier calls.
  vision::sfm::StdMTRandom random(0);
  const RansacOptions options = MakeRansacOptions(
      options_.homography_min_iterations, options_.homography_max_iterations,
      options_.homography_inlier_threshold, &random);
  // This matrix is not used further. RANSAC serves to pick the inliers, and FitHomography solves
  // again from those.
  Eigen::Matrix3d sample_homography;
  RansacSummary summary;
  vision::sfm::RansacHomography(options, correspondences_, &sample_homography,
                                &summary);

  HomographyTransform homography;
  // The order matters: the fit needs enough inliers, and the plausibility test needs a fitted
  // homography. A rejected fit stays in the local variable, so the caller gets the untouched
  // default result.
  record_.homography_valid = HasEnough(summary.inliers.size()) &&
                             FitHomography(summary.inliers, &homography) &&
                             IsPlausible(homography);
  if (record_.homography_valid) result = homography;
  // Count, confidence and spread are recorded for a rejected homography too, so the record shows
  // what the rejection was based on.
  record_.num_homography_inliers = summary.inliers.size();
  record_.homography_confidence = summary.confidence;
  DescribeInliers(summary.inliers);
  return result;
}

RelativePose MotionModelEstimation::EstimateRelativePose() {
  RelativePose pose;
  if (!HasEnough(normalized_correspondences_.size())) return pose;
  // Written as a negation so that NaN is turned away as well; a test for <= 0 would let it pass.
  if (!(previous_focal_ratio_ > 0 && current_focal_ratio_ > 0)) {
    LOG(ERROR)
        << "No relative pose without focal lengths: the focal ratios are "
        << previous_focal_ratio_ << " and " << current_focal_ratio_;
    return pose;
  }

  const float previous_focal_length = width_ / previous_focal_ratio_;
  const float current_focal_length = width_ / current_focal_ratio_;
  // The points are in focal lengths, so the pixel threshold is divided by the mean focal length of
  // both frames. The solver gets its square: 0.5 pixels at a focal length of 914 give about
  // 0.00055, squared 3e-7.
  const double threshold = options_.pose_inlier_threshold_px /
                           ((previous_focal_length + current_focal_length) / 2);
  vision::sfm::StdMTRandom random(0);
  const RansacOptions options = MakeRansacOptions(
      options_.pose_min_iterations, options_.pose_max_iterations,
      threshold * threshold, &random);
  Eigen::Matrix3d rotation = Eigen::Matrix3d::Identity();
  Eigen::Vector3d translation = Eigen::Vector3d::Zero();
  RansacSummary summary;
  vision::sfm::RansacRelativePose(options, normalized_correspondences_,
                                  &rotation, &translation, &summary);

  using RowMajorMatrix = Eigen::Matrix<float, 3, 3, Eigen::RowMajor>;
  // Eigen stores matrices by columns unless told otherwise. Mapping the array as row-major keeps
  // the promised row order; a plain Matrix3f map would store the transpose, which is the opposite
  // turn.
  Eigen::Map<RowMajorMatrix>(pose.rotation) = rotation.cast<float>();
  pose.translation = common::Vector3_32f{static_cast<float>(translation[0]),
                                         static_cast<float>(translation[1]),
                                         static_cast<float>(translation[2])};

  // The camera turns against the points that it sees.
  const RowMajorMatrix camera_rotation = rotation.transpose().cast<float>();
  RotationMatrixToEuler(camera_rotation.data(), &record_.angle_z,
                        &record_.angle_y, &record_.angle_x);
  record_.translation = pose.translation;
  record_.num_pose_inliers = summary.inliers.size();
  record_.pose_confidence = summary.confidence;
  record_.pose_valid = true;
  record_.focal_length = current_focal_length;
  record_.principal_x = width_ / 2.0f;
  record_.principal_y = height_ / 2.0f;
  return pose;
}

// The minimum itself is not enough: with the default of 16, 16 points fail and 17 pass. The cast
// keeps the comparison signed, as a negative option would otherwise turn into a huge unsigned
// number.
bool MotionModelEstimation::HasEnough(size_t num_points) const {
  return static_cast<int64_t>(num_points) > options_.min_num_correspondences;
}

// False if the points do not determine the homography.
bool MotionModelEstimation::FitHomography(
    const std::vector<int32_t>& inliers,
    HomographyTransform* homography) const {
  std::vector<Eigen::Vector2d> from, to;
  for (const int32_t i : inliers) {
    from.emplace_back(correspondences_[i].x1, correspondences_[i].y1);
    to.emplace_back(correspondences_[i].x2, correspondences_[i].y2);
  }
  Eigen::Matrix3d matrix;
  if (!vision::sfm::ComputeHomography(from.size(), from.data(), to.data(),
                                      &matrix)) {
    return false;
  }
  // A homography is known up to a factor, so the last element is scaled to 1. If it is 0, the
  // division gives values that are not finite, which IsPlausible looks for.
  Eigen::Matrix<float, 3, 3, Eigen::RowMajor> values =
      (matrix / matrix(2, 2)).cast<float>();
  common::HomographyPixelsToNormalized(values.data(), values.size(), width_,
                                       height_);
  return homography->Set(absl::MakeConstSpan(values.data(), values.size()));
}

bool MotionModelEstimation::IsPlausible(
    const HomographyTransform& homography) const {
  const auto values = homography.Values();
  if (!std::all_of(values.begin(), values.end(),
                   [](float value) { return std::isfinite(value); }) ||
      values[8] == 0) {
    LOG(INFO) << "degenerate homography";
    return false;
  }
  common::Quad corners;
  homography.ToQuad(&corners);
  // With the default limit of 4 degrees, a corner of 93 degrees passes and one of 95 rejects the
  // homography. One bad corner is enough.
  for (const float angle : corners.InteriorAngles()) {
    constexpr float kPi = 3.1415925f;
    const float deviation = std::abs(angle * 180 / kPi - 90);
    // Angles may be no numbers.
    if (!(deviation <= options_.max_corner_angle_deviation_deg)) return false;
  }
  return true;
}

// Where in the current frame the inliers are, and how far they spread along
// their longest and shortest axis, in units of the larger side of the frame.
void MotionModelEstimation::DescribeInliers(
    const std::vector<int32_t>& inliers) {
  // No points have no mean, so the spread is set to 0 and the centre is left as it is.
  if (inliers.empty()) {
    record_.spread_major = record_.spread_minor = 0;
    return;
  }
  // One divisor for both axes keeps the shape of the cloud. In a frame of 1280 x 720, x runs from
  // -0.5 to 0.5 and y from about -0.28 to 0.28.
  const double larger_side = std::max(width_, height_);
  Eigen::Array2Xd points(2, inliers.size());
  for (size_t i = 0; i < inliers.size(); ++i) {
    const PointMatch& match = correspondences_[inliers[i]];
    points.col(i) << (match.x2 - width_ / 2.0) / larger_side,
        (match.y2 - height_ / 2.0) / larger_side;
  }
  const Eigen::Array2d center = points.rowwise().mean();
  // The variance and covariance below are plain means of products, which holds only once the
  // centre has been taken away.
  points.colwise() -= center;
  const Eigen::Array2d variance = points.square().rowwise().mean();
  const double covariance = (points.row(0) * points.row(1)).mean();
  const double middle = variance.mean();
  // These are the eigenvalues of the 2 x 2 covariance matrix, so the spreads are variances, not
  // lengths. Points on a level line with variances 0.04 and 0 have middle and deviation 0.02,
  // giving 0.04 and 0.
  const double deviation =
      std::hypot((variance[0] - variance[1]) / 2, covariance);
  record_.center_x = center[0];
  record_.center_y = center[1];
  record_.spread_major = middle + deviation;
  record_.spread_minor = middle - deviation;
}

}  // namespace eis
}  // namespace wireless_android_camera
