/*
 * Works out where a face shall stay in the steady picture and eases that place along from frame to
 * frame. Update has two ways: a face that was there before, or one without a last pose, goes to
 * Follow, where Ceres weighs the last place against the new one; any other face is projected
 * through the last virtual pose. center_ carries the place to the next call in pixels, while
 * Follow computes in fractions of the frame.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/head_center.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/weighted_error.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/kalmet/lib_kalmet/cost_terms.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;

}  // namespace

Vector2_32f ProjectLandmarkCenter(const std::vector<Vector3_32f>& landmarks,
                                  const VirtualPose& pose,
                                  const FrameCameras& cameras) {
  if (landmarks.empty()) {
    LOG(INFO) << "No landmark available for head center calculation.";
    return {};
  }
  const int num_rows = static_cast<int>(cameras.row_projections.size());
  const Vector2_32f size = cameras.frame_size.Cast<float>();
  const common::HomographyTransform virtual_projection =
      MakeVirtualProjection({eis::Normalized(pose.rotation), pose.offset},
                            cameras.virtual_intrinsics);
  Vector2_32f sum;
  for (const Vector3_32f& landmark : landmarks) {
    // The shutter rolls, so a landmark's height picks the real camera's projection for the row
    // that saw it.
    const common::HomographyTransform& row =
        cameras.row_projections[FindRowAbove(landmark.y(), num_rows)];
    const Vector3_32f p = eis::ComputeRelativeTransform(row, virtual_projection)
                              .TransformPoint({landmark.x() * size.x(),
                                               landmark.y() * size.y(), 1});
    // The perspective division comes before the sum; dividing the summed points instead would
    // weigh the landmarks by their z.
    sum += Vector2_32f{p.x(), p.y()} / p.z();
  }
  return sum / static_cast<float>(landmarks.size());
}

Vector2_32f HeadCenter::Update(const std::vector<Vector3_32f>& landmarks,
                               bool same_face,
                               const std::optional<VirtualPose>& last_pose,
                               const FrameCameras& cameras) {
  // center_ stays, but the cleared flag makes the next face count as new, even if the caller says
  // it is the same.
  if (landmarks.empty()) {
    had_landmarks_ = false;
    return {};
  }
  // Without a pose there is nothing to project with, so even a new face then follows the old
  // centre, if there is one.
  if ((had_landmarks_ && same_face) || !last_pose) {
    Vector2_32f sum;
    for (const Vector3_32f& landmark : landmarks) {
      sum += Vector2_32f{landmark.x(), landmark.y()};
    }
    center_ = Follow(sum / static_cast<float>(landmarks.size()));
  } else {
    center_ = ProjectLandmarkCenter(landmarks, *last_pose, cameras);
  }
  had_landmarks_ = true;
  return *center_;
}

// `face` is a fraction of the frame.
Vector2_32f HeadCenter::Follow(const Vector2_32f& face) const {
  // A frame with an impossible lens leaves no place.
  if (!center_ || !std::isfinite(center_->x() + center_->y())) {
    return face * frame_size_;
  }
  // In fractions, the margin and the two errors do not depend on the resolution.
  const Vector2_32f previous = *center_ / frame_size_;
  double center[kNumHeadCenterParameters];
  ceres::Problem problem;
  problem.AddParameterBlock(center, kNumHeadCenterParameters);
  base::AddWeightedError<2, kNumHeadCenterParameters>(
      HeadCenterSmoothnessError{{previous.x(), previous.y()}},
      options_.head_center_smoothness_weight(), center, &problem);
  base::AddWeightedError<1, kNumHeadCenterParameters>(
      HeadCenterProtrusionError{{face.x(), face.y()},
                                options_.head_center_protrusion_scale(),
                                options_.head_center_protrusion_power()},
      options_.head_center_protrusion_weight(), center, &problem);
  // The box around the face is a hard limit, whatever the weights say. With a margin of 0.075, a
  // face at 0.6 allows 0.525 to 0.675, so a last centre of 0.5 starts at 0.525.
  for (int i = 0; i < 2; ++i) {
    const float from = face[i] - options_.crop_margin();
    const float to = face[i] + options_.crop_margin();
    problem.SetParameterLowerBound(center, i, from);
    problem.SetParameterUpperBound(center, i, to);
    // Ceres refuses to start outside.
    center[i] = std::clamp(previous[i], from, to);
  }
  ceres::Solver::Options solver_options;
  solver_options.linear_solver_type = ceres::DENSE_SCHUR;
  solver_options.logging_type = ceres::SILENT;
  ceres::Solver::Summary summary;
  ceres::Solve(solver_options, &problem, &summary);
  return Vector2_32f{static_cast<float>(center[0]),
                     static_cast<float>(center[1])} *
         frame_size_;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
