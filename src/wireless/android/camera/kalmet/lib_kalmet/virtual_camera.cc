/*
 * Finds the virtual camera's pose for a frame as a weighted least-squares problem for Ceres, and
 * remembers the last poses for the next frame. ChoosePose fills a PoseProblem with one term per
 * aim and solves it, without changing the camera. MoveTo or JumpTo must then store the pose that
 * was really used, since CarryAlong and the smoothness terms start from what they stored. Inside
 * the problem, offsets are fractions of the frame's width; outside they are pixels.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_camera.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/weighted_error.h"
#include "wireless/android/camera/kalmet/lib_kalmet/cost_terms.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::HomographyTransform;
using common::Rectangle;
using common::Vector2_32f;
using common::Vector3_32f;
using eis::Quaternion;

// The two kinds of quaternions, transforms and points.
Eigen::Quaterniond ToEigen(const Quaternion& q) {
  // Eigen's constructor takes w first.
  return Eigen::Quaterniond(q.w, q.x, q.y, q.z).normalized();
}

// The values lie row by row, while Eigen's matrices go by columns unless told otherwise; without
// RowMajor the result would be transposed.
Eigen::Matrix3d ToEigen(const HomographyTransform& transform) {
  return Eigen::Map<const Eigen::Matrix<float, 3, 3, Eigen::RowMajor>>(
             transform.Values().data())
      .cast<double>();
}

Eigen::Vector2d ToEigen(const Vector2_32f& v) { return {v.x(), v.y()}; }

// The pose as the solver's parameters.
class PoseProblem {
 public:
  // Limits the offset to the same share of width and height. With a margin of 0.075 and 640 x 360
  // pixels, the bounds are 0.075 and 0.0422 widths, or 48 and 27 pixels. The margin must not be
  // negative, or std::clamp would get its limits in the wrong order.
  PoseProblem(const VirtualPose& start, const Vector2_32f& frame_size,
              float margin)
      : width_(frame_size.x()) {
    // Known to the problem also when no term has a weight.
    problem_.AddParameterBlock(pose_, kNumPoseParameters);
    const Vector2_32f max_offset = frame_size * (margin / width_);
    for (int i = 0; i < 2; ++i) {
      problem_.SetParameterLowerBound(pose_, i, -max_offset[i]);
      problem_.SetParameterUpperBound(pose_, i, max_offset[i]);
      // Ceres refuses to start outside.
      pose_[i] =
          std::clamp(start.offset[i] / width_, -max_offset[i], max_offset[i]);
    }
    const Quaternion& q = start.rotation;
    std::copy_n(std::array<float, 4>{q.w, q.x, q.y, q.z}.begin(), 4, pose_ + 2);
  }

  // Leaves only the rotation to be found.
  void KeepOffset() {
    // The offset stays at its start value, after clamping. The problem takes ownership of the
    // manifold.
    problem_.SetManifold(pose_,
                         new ceres::SubsetManifold(kNumPoseParameters, {0, 1}));
  }

  template <int kNumResiduals, typename Error>
  void Add(const Error& error, double weight) {
    base::AddWeightedError<kNumResiduals, kNumPoseParameters>(error, weight,
                                                              pose_, &problem_);
  }

  // Takes what the solver reached, also when it ran out of iterations before it converged.
  VirtualPose Solve(const ceres::Solver::Options& options) {
    ceres::Solver::Summary summary;
    ceres::Solve(options, &problem_, &summary);
    // Nothing here holds the four numbers at unit length while solving, so the result is scaled to
    // it.
    const Eigen::Quaternionf q = PoseRotation(pose_).cast<float>().normalized();
    // Quaternion lists w last, unlike pose_.
    return {{q.x(), q.y(), q.z(), q.w()},
            Vector2_32f{static_cast<float>(pose_[0]),
                        static_cast<float>(pose_[1])} *
                width_};
  }

 private:
  const float width_;
  // Offset x and y in frame widths, then the rotation as w, x, y, z. Ceres keeps a pointer to this
  // array and writes the solution into it, so the object must stay where it is until Solve is
  // done.
  double pose_[kNumPoseParameters];
  ceres::Problem problem_;
};

}  // namespace

// Applies the real camera's turn since the last stored frame on top of the last pose. If the real
// camera went from 0.2 to 0.25 radians, a virtual one at 0.1 comes to 0.15. The offset stays as it
// was.
VirtualPose VirtualCamera::CarryAlong(const Quaternion& real_rotation) const {
  const VirtualPose last = pose_.value_or(VirtualPose());
  const Quaternion turn = eis::QuaternionMultiply(
      real_rotation, eis::QuaternionInverse(real_rotation_));
  return {eis::QuaternionMultiply(turn, last.rotation), last.offset};
}

VirtualPose VirtualCamera::ChoosePose(
    const VirtualPose& start, const Frame& frame,
    const KalmetOptimizationOptions& options) const {
  const Vector2_32f size = frame.cameras.frame_size.Cast<float>();
  const float width = size.x();
  const Eigen::Matrix3d intrinsics = ToEigen(frame.cameras.virtual_intrinsics);
  const std::vector<HomographyTransform>& rows = frame.cameras.row_projections;
  PoseProblem problem(start, size, options.crop_margin());
  // Nothing but a face would bring back a picture that the border pushed aside.
  if (frame.landmarks.empty()) problem.KeepOffset();

  // The first and last rows stand for the frame's extremes. Their inverses lead from pixels back
  // to directions.
  problem.Add<1>(
      PoseProtrusionError(
          {Rectangle(size.x(), size.y(), 0),
           Rectangle(size.x(), size.y(), options.pose_inner_bound_margin()),
           Rectangle(size.x(), size.y(), options.protrusion_bound_margin())},
          {ToEigen(rows.front()).inverse(), ToEigen(rows.back()).inverse()},
          intrinsics, ToEigen(size), options.pose_protrusion_scale()),
      options.pose_protrusion_weight());

  // The first frame has nothing to be smooth with, so these terms wait for a stored pose.
  if (pose_) {
    // In a shorter step, the same speed is a smaller change. The virtual camera
    // trails a turn by the same time then, and swings as little: what slows it
    // down are smoothness and following, two to one.
    const double steps = 1 / frame.step_size;
    // Is 1 at the usual step. At a doubled step, steps is 0.5 and this is (2 / 3)^2, or about
    // 0.44; at half the step it is (5 / 3)^2, or about 2.78.
    const double inertia = std::pow((2 * steps + 1) / 3, 2);
    const Eigen::Quaterniond rotation = ToEigen(pose_->rotation);
    // Slerp from the identity scales the angle of the last change, also beyond 1: a turn of 0.02
    // radians becomes 0.04 when the interval is twice as long.
    const Eigen::Quaterniond expected_change =
        Eigen::Quaterniond::Identity().slerp(frame.interval_ratio,
                                             ToEigen(rotation_change_));
    const Eigen::Vector2d offset = ToEigen(pose_->offset / width);
    problem.Add<4>(RotationSmoothnessError{rotation},
                   steps * options.rotation_smoothness_weight());
    problem.Add<4>(
        RotationC1SmoothnessError{expected_change, rotation.inverse()},
        inertia * options.rotation_c1_smoothness_weight());
    problem.Add<2>(OffsetSmoothnessError{offset},
                   steps * options.offset_smoothness_weight());
    // Missing after a single move. After a jump it equals the last pose, so that the offset is
    // expected to rest.
    if (pose_before_) {
      const Eigen::Vector2d before = ToEigen(pose_before_->offset / width);
      // The earlier offset is shifted as if the last interval had been as long as this one. With
      // offsets of 1 and then 3 pixels and a ratio of 2, it counts as -1.
      problem.Add<2>(
          OffsetC1SmoothnessError{
              offset, offset - frame.interval_ratio * (offset - before)},
          inertia * options.offset_c1_smoothness_weight());
    }
  }

  const Eigen::Quaterniond real_rotation = ToEigen(frame.real_rotation);
  // The same error as for smoothness, but measured from the real camera. It is no change per
  // frame, so its weight does not depend on the step.
  problem.Add<4>(RotationSmoothnessError{real_rotation},
                 options.rotation_following_weight());
  problem.Add<1>(SphericalAngleError{real_rotation.inverse(),
                                     options.spherical_angle_threshold(),
                                     options.spherical_angle_slope()},
                 options.spherical_angle_weight());

  // Shares the weight out, so that more landmarks do not pull harder. Without landmarks the loop
  // does not run and nothing is divided by zero.
  const float num_landmarks = static_cast<float>(frame.landmarks.size());
  for (const Vector3_32f& landmark : frame.landmarks) {
    // Rows are exposed at different times, so each landmark is led back to a direction by the
    // projection of a row near it.
    const int row = FindRowAbove(landmark.y(), static_cast<int>(rows.size()));
    const Eigen::Vector3d pixel(landmark.x() * size.x(),
                                landmark.y() * size.y(), 1);
    problem.Add<2>(FaceStablenessError{ToEigen(rows[row]).inverse() * pixel,
                                       ToEigen(frame.head_center / width),
                                       intrinsics, width},
                   options.face_stableness_weight() / num_landmarks);
  }

  ceres::Solver::Options solver_options;
  solver_options.linear_solver_type = ceres::DENSE_SCHUR;
  solver_options.logging_type = ceres::SILENT;
  solver_options.max_num_iterations = options.solver_max_iterations();
  solver_options.function_tolerance = options.solver_function_tolerance();
  return problem.Solve(solver_options);
}

// The change must be taken before pose_ is overwritten. On a first move there is none, and
// rotation_change_ keeps its value.
void VirtualCamera::MoveTo(const VirtualPose& pose,
                           const Quaternion& real_rotation) {
  if (pose_) {
    rotation_change_ = eis::QuaternionMultiply(
        pose.rotation, eis::QuaternionInverse(pose_->rotation));
  }
  pose_before_ = pose_;
  pose_ = pose;
  real_rotation_ = real_rotation;
}

void VirtualCamera::JumpTo(const VirtualPose& pose,
                           const Quaternion& real_rotation) {
  // Equal poses leave the offset without speed, while rotation_change_ is kept on purpose of the
  // next smoothness term.
  pose_ = pose_before_ = pose;
  real_rotation_ = real_rotation;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
