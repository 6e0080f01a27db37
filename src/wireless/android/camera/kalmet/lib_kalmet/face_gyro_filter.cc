/*
 * Computes for each frame the warp that steadies it, from gyro rotations and the face being
 * followed. A frame passes through ExtractFaceInfo(), FilterGyro(), FilterFaceGyro() and
 * ComputeMesh() in this order, and they gather its data in current_. If FilterGyro() returns
 * false, current_ already holds a complete result and FilterFaceGyro() is to be skipped.
 * ComputeMesh() turns the real and the virtual camera into the warp and keeps the frame as
 * previous_. A step that fails or runs out of time falls back on previous_ and sets
 * previous_result_used_, which makes the next pose a carried one instead of an optimized one.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/face_gyro_filter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/eis/lib_eis/motion_detectors.h"
#include "wireless/android/camera/eis/lib_image/image_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/protrusion_limiter.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using common::Vector2_32i;
using common::Vector3_32f;
using eis::Quaternion;
using lib_face::LandmarksById;

// How far the last row of a frame may lie beyond the newest gyro sample.
constexpr int64_t kMissingGyroNs = 2000000;

lib_face::HeadPoseOptions WithImageSize(lib_face::HeadPoseOptions options,
                                        const Vector2_32i& size) {
  options.image_width = size.x();
  options.image_height = size.y();
  return options;
}

// Looking ahead tells a pan from shaking hands by the ratio of the mean to the
// deviation alone.
eis::MotionFilteringParams ForPanning(eis::MotionFilteringParams params) {
  params.method = eis::kLookAhead;
  return params;
}

// Below 0 where two frames are swapped. Camera clocks are not absurd for long:
// such intervals count as even ones.
double IntervalRatio(int64_t last_ns, int64_t now_ns) {
  constexpr double kMaxRatio = 10;
  // An interval of 0 means that there was no earlier frame to measure from; it must not become a
  // divisor.
  if (last_ns == 0 || now_ns == 0) return 1;
  const double ratio =
      static_cast<double>(now_ns) / static_cast<double>(last_ns);
  const double size = std::abs(ratio);
  // With 33 ms before, 66 ms give 2 and -33 ms give -1, but 400 ms give about 12 and so count as
  // 1. A swapped frame loses its sign too if its size is out of range.
  return size > kMaxRatio || size < 1 / kMaxRatio ? 1 : ratio;
}

// As in VirtualCamera::Frame.
double StepSize(int64_t interval_ns, double interval_ratio) {
  constexpr double kShortest = 0.1;
  // The step is counted in usual frame intervals, without its sign. Three of them after an
  // interval of 1.5 have a ratio of 2, so the step is cut to 2. The upper bound is at least 1 and
  // thus above kShortest, as std::clamp requires.
  return std::clamp(std::abs(static_cast<double>(interval_ns)) /
                        static_cast<double>(eis::kFrameIntervalNs),
                    kShortest, std::max(1.0, std::abs(interval_ratio)));
}

std::vector<int32_t> NeededLandmarkIds() {
  std::vector<int32_t> ids;
  for (const lib_face::NeededLandmark& landmark :
       lib_face::GetNeededLandmarkIndices()) {
    ids.push_back(landmark.id);
  }
  return ids;
}

// The last instant may lie a little ahead of the samples.
bool GetRotations(const eis::GyroQueue& gyro_queue,
                  const std::vector<int64_t>& times_ns,
                  std::vector<Quaternion>* rotations) {
  rotations->assign(times_ns.size(), {});
  for (size_t i = 0; i < times_ns.size(); ++i) {
    const int64_t time_ns = times_ns[i];
    Quaternion& rotation = (*rotations)[i];
    if (gyro_queue.GetQuaternion(time_ns, &rotation, nullptr)) continue;
    // Only the last instant gets this leniency; a gap at an earlier one fails the whole call. With
    // the last row at 33 ms, a newest sample at 32 ms is taken as it is, but one at 30 ms is too
    // old.
    if (i + 1 == times_ns.size()) {
      const std::vector<eis::GyroSample> newest =
          gyro_queue.GetSamplesInRange(time_ns - kMissingGyroNs, time_ns);
      if (!newest.empty()) {
        rotation = newest.back().rotation;
        return true;
      }
    }
    LOG(ERROR) << "Error getting projection matrix at time(ns): " << time_ns;
    return false;
  }
  return true;
}

std::vector<HomographyTransform> MakeProjections(
    const std::vector<Quaternion>& rotations,
    const HomographyTransform& intrinsics) {
  std::vector<HomographyTransform> projections;
  for (const Quaternion& rotation : rotations) {
    projections.push_back(eis::MakeProjectionMatrix(rotation, intrinsics));
  }
  return projections;
}

Vector3_32f AnglesOf(const Quaternion& rotation) {
  Vector3_32f angles;
  eis::QuaternionToEuler(rotation, &angles.x(), &angles.y(), &angles.z());
  return angles;
}

}  // namespace

// Members are initialized in the order of their declaration, so options_ has to be declared before
// those that are made from it. crop_zoom_ enlarges what is left between the margins to the full
// size: a margin of 0.1 on each side leaves 0.8 and gives 1.25. The margin must stay below 0.5.
FaceGyroFilter::FaceGyroFilter(const Vector2_32i& frame_size,
                               const KalmetSettings& settings)
    : frame_size_(frame_size),
      grid_size_{settings.motion_filter.vertex_grid_cols,
                 settings.motion_filter.vertex_grid_rows},
      camera_(settings.camera),
      options_(settings.optimization),
      landmark_ids_(settings.face_tracker.landmark_ids().begin(),
                    settings.face_tracker.landmark_ids().end()),
      panning_params_(ForPanning(settings.motion_filter)),
      edge_box_(static_cast<float>(frame_size.x()),
                static_cast<float>(frame_size.y()),
                options_.pose_bound_margin()),
      crop_zoom_(settings.motion_filter.use_zoom_by_cropping_size
                     ? 1 / (1 - 2 * options_.crop_margin())
                     : 1),
      gyro_only_(options_.gyro_only()),
      budget_timer_(options_.time_budget_ms() > 0),
      face_follower_(settings.face_tracker, options_),
      landmark_smoother_(options_, static_cast<float>(frame_size.x()) /
                                       static_cast<float>(frame_size.y())),
      head_pose_tracker_(WithImageSize(settings.head_pose, frame_size)),
      motion_tracker_(options_),
      rolling_shutter_strength_(options_),
      cost_weights_(options_),
      head_center_(options_, frame_size) {
  // Both sides serve as divisors later on, for row times and for offsets as fractions of the
  // frame.
  CHECK(frame_size.x() > 0 && frame_size.y() > 0);
}

// Starts a frame, so it has to come before the other steps: they only add to current_ and go on
// with the time budget that is restarted here.
void FaceGyroFilter::ExtractFaceInfo(const FaceFollower::Luma& luma,
                                     const FaceFollower::Faces& detected,
                                     const FaceFollower::Faces& complete) {
  budget_timer_.Restart();
  const common::ScopedTimer timer("Filter: face tracking");
  // Clears what is left of a frame that never got through ComputeMesh().
  current_ = {};
  current_.followed = face_follower_.Follow(luma, detected, complete,
                                            !gyro_only_, budget_timer_);
  // Steadying by the gyro alone takes no time that is worth saving.
  if (gyro_only_) budget_timer_.Restart();
  // The host may do other things before it wants the mesh.
  budget_timer_.Pause();
}

HomographyTransform FaceGyroFilter::MakeIntrinsics(float focal_ratio) const {
  return eis::MakeIntrinsicMatrix(
      static_cast<float>(frame_size_.x()) / focal_ratio, frame_size_, camera_);
}

// Returns true if FilterFaceGyro() is to choose a new pose. Otherwise current_ has been filled
// from the previous result, and ComputeMesh() can follow at once.
bool FaceGyroFilter::FilterGyro(const eis::FrameMetadata& frame,
                                const eis::GyroQueue& gyro_queue) {
  budget_timer_.Resume();
  current_.zoom_ratio = frame.zoom_ratio;
  // The middle of the readout stands for the whole frame: with a start at 100 ms and a readout of
  // 20 ms this is 110 ms.
  const int64_t middle_ns =
      frame.gyro_timestamp_ns + frame.readout_duration_ns / 2;
  if (!eis::HasPlausibleTimes(frame) ||
      !gyro_queue.GetQuaternion(middle_ns, &current_.real_rotation, nullptr)) {
    LOG(WARNING)
        << "Gyro filtering failed. Skip the face motion filtering part.";
    ReusePreviousResult(frame);
    return false;
  }
  // If the last result was itself a reused one, the frame is not repeated but computed anew.
  if (frame.gyro_timestamp_ns == last_frame_ns_ && !previous_result_used_) {
    // The last frame again: the virtual camera had no time to move.
    ReusePreviousResult(frame);
    // ReusePreviousResult() has just set this. Left at true, it would keep the next frame from
    // being optimized although nothing had failed.
    previous_result_used_ = false;
    return false;
  }
  // Kept apart from current_, which ComputeMesh() empties, so that DebugInfo() can still report
  // it.
  real_orientation_ = current_.real_rotation;
  // Has to come before ComputeRealCameraPath(), which uses the probability to set the rolling
  // shutter strength. Without this option the probability keeps its value.
  if (options_.use_rotating_prob()) {
    const auto window_ns = static_cast<int64_t>(
        panning_params_.panning_logistic_regression_window_seconds * 1e9);
    eis::DetectPanning(gyro_queue, panning_params_, frame.gyro_timestamp_ns, 0,
                       window_ns, 0, &debug_info_.gyro_rotating_probability,
                       nullptr);
  }
  if (!ComputeRealCameraPath(frame, gyro_queue)) {
    LOG(WARNING)
        << "Cannot obtain required camera matrices for optimization at time "
        << frame.gyro_timestamp_ns;
    ReusePreviousResult(frame);
    return false;
  }
  // Frames that failed above did not update last_frame_ns_, so the interval spans them: after
  // frames at 100 ms and a failed one at 133 ms, a frame at 166 ms gives 66 ms. It is negative if
  // frames are swapped.
  const int64_t interval_ns =
      last_frame_ns_ > 0 ? frame.gyro_timestamp_ns - last_frame_ns_ : 0;
  const bool is_pause =
      virtual_camera_.pose() && eis::IsPause(interval_ns, last_interval_ns_);
  // After a pause the old motion says nothing about the new one. Setting the flag makes
  // ChoosePose() carry the pose along and FilterFaceGyro() jump to it.
  if (is_pause) {
    virtual_camera_.Rest();
    previous_result_used_ = true;
  }
  // Needs the interval before this one, so it has to be computed before last_interval_ns_ is
  // overwritten.
  interval_ratio_ = IntervalRatio(last_interval_ns_, interval_ns);
  // A virtual camera that is carried along keeps the speed that it had before.
  if (is_pause || !previous_result_used_) last_interval_ns_ = interval_ns;
  last_frame_ns_ = frame.gyro_timestamp_ns;
  return true;
}

bool FaceGyroFilter::ComputeRealCameraPath(const eis::FrameMetadata& frame,
                                           const eis::GyroQueue& gyro_queue) {
  current_.real_intrinsics = MakeIntrinsics(frame.focal_ratio);
  current_.virtual_intrinsics = MakeIntrinsics(frame.lock_focal_ratio);

  const int64_t start_ns = frame.gyro_timestamp_ns;
  const int64_t readout_ns = frame.readout_duration_ns;
  std::vector<int64_t> row_times_ns, edge_times_ns;
  for (int row = 0; row < grid_size_.y(); ++row) {
    // Spreads the grid's rows over the readout, from its start to its very end: five rows and 20
    // ms give 0, 5, 10, 15 and 20 ms. The grid needs at least two rows, or this divides by 0.
    row_times_ns.push_back(start_ns + readout_ns * row / (grid_size_.y() - 1));
  }
  // Top comes before bottom: GetRotations() is lenient only with the last instant, and
  // ComputeMesh() takes front() and back() as these two edges. In a frame 1080 rows high with a
  // readout of 20 ms, an edge at row 108 is read after 2 ms.
  for (const float y : {edge_box_.top, edge_box_.bottom}) {
    edge_times_ns.push_back(
        start_ns + static_cast<int64_t>(y * static_cast<float>(readout_ns)) /
                       frame_size_.y());
  }
  if (!GetRotations(gyro_queue, row_times_ns, &current_.row_rotations) ||
      !GetRotations(gyro_queue, edge_times_ns, &current_.edge_rotations)) {
    LOG(ERROR) << "Cannot get per-scanline camera poses.";
    return false;
  }

  // The stabilization ratio is still that of the last frame that FilterFaceGyro() finished, since
  // this frame's pose is not chosen yet.
  rolling_shutter_strength_.Apply(
      {frame_size_.Cast<float>(), current_.real_intrinsics,
       current_.real_rotation, LandmarksOfFace(),
       debug_info_.gyro_rotating_probability, stabilization_ratio_},
      &current_.row_rotations);
  // The edges use the same strength as the rows, read after Apply(), so that the single matrix and
  // the mesh describe the same camera.
  for (Quaternion& rotation : current_.edge_rotations) {
    rotation = eis::Slerp(rotation, current_.real_rotation,
                          rolling_shutter_strength_.strength(), rotation);
  }
  return true;
}

// Empty unless the face has all landmarks that are asked for.
LandmarksById FaceGyroFilter::LandmarksOfFace() const {
  const lib_face::FaceInfo& face = current_.followed.face;
  if (face.NumFaces() == 0 || face.landmarks[0].empty()) return {};
  // By gyro alone no landmarks are searched for, but a complete face from the host may bring some,
  // and these follow the needed ids instead of the configured ones.
  const std::vector<int32_t> ids =
      gyro_only_ ? NeededLandmarkIds() : landmark_ids_;
  if (face.landmarks[0].size() != ids.size()) {
    LOG(WARNING) << "Landmark size does not match index mapping size. This "
                    "should not happen!";
    return {};
  }
  return lib_face::MakeLandmarksById(ids, face.landmarks[0]);
}

void FaceGyroFilter::ReusePreviousResult(const eis::FrameMetadata& frame) {
  // Set aside first because the copy of previous_ below would overwrite it: the face belongs to
  // this frame even if the camera's path does not.
  FollowedFace followed = std::move(current_.followed);
  if (previous_.row_rotations.empty()) {
    // There never was a result: the camera stands still.
    previous_.row_rotations.assign(grid_size_.y(), previous_.real_rotation);
    // One for the top edge and one for the bottom.
    previous_.edge_rotations.assign(2, previous_.real_rotation);
    previous_.real_intrinsics = MakeIntrinsics(frame.focal_ratio);
    previous_.virtual_intrinsics = MakeIntrinsics(frame.lock_focal_ratio);
    previous_.virtual_projection = previous_.virtual_intrinsics;
  }
  // Copied and not moved, since a frame can fall back more than once, and later frames may need it
  // too.
  current_ = previous_;
  current_.followed = std::move(followed);
  // The lens may have moved; a different zoom would not fit the virtual camera.
  if (frame.zoom_ratio == previous_.zoom_ratio) {
    current_.real_intrinsics = MakeIntrinsics(frame.focal_ratio);
  }
  // Tells the next frame that its predecessor had no pose of its own, so the virtual camera is
  // carried along instead of optimized.
  previous_result_used_ = true;
}

void FaceGyroFilter::FilterFaceGyro(const eis::FrameMetadata& frame) {
  const common::ScopedTimer timer("Filter: face gyro filtering");
  // Checked before the smoothers and trackers below take in this frame, and again after the
  // optimization.
  if (budget_timer_.IsOver(options_.time_budget_ms())) {
    ReusePreviousResult(frame);
    LOG(WARNING) << "Face tracking and landmark detection took too long. "
                    "Returning the previous stabilization result.";
    return;
  }
  // Dropped only now, since ComputeRealCameraPath() could still use its landmarks. From here on
  // the frame counts as one without a face, also in the result.
  if (gyro_only_) current_.followed.face.Clear();
  // Has to come before MeasureFace(), which adds this frame's angles: those of another face would
  // look like a sudden turn.
  if (!current_.followed.same_as_before) motion_tracker_.ForgetFace();
  const lib_face::FaceInfo& face = current_.followed.face;
  // Called without a face as well, with an empty list, so that the smoother learns of the gap.
  const std::vector<Vector3_32f> landmarks = landmark_smoother_.Smooth(
      face.NumFaces() > 0 ? face.landmarks[0] : std::vector<Vector3_32f>());
  // DescribeMotion() reads the pose, confidence and jitter that this writes, so the order matters.
  if (options_.enable_head_pose()) MeasureFace(frame.gyro_timestamp_ns);
  const FrameMotion motion = DescribeMotion(frame.gyro_timestamp_ns);

  const FrameCameras cameras = {
      frame_size_,
      MakeProjections(current_.row_rotations, current_.real_intrinsics),
      current_.virtual_intrinsics};
  VirtualPose pose = ChoosePose(cameras, motion, landmarks);
  // The late pose is dropped before the virtual camera is moved to it.
  if (budget_timer_.IsOver(options_.time_budget_ms())) {
    ReusePreviousResult(frame);
    LOG(WARNING) << "Virtual camera pose optimization took too long. Returning "
                    "the previous stabilization result.";
    return;
  }
  // May change the pose, so the projection, the debug offset and the virtual camera take it only
  // afterwards.
  const bool inside = KeepInside(cameras, &pose);
  current_.virtual_pose = pose;
  current_.virtual_projection =
      MakeVirtualProjection(pose, current_.virtual_intrinsics);
  debug_info_.virtual_offset = pose.offset / frame_size_.Cast<float>();
  // The flag is still that of the pause or the earlier frame. In that case the pose was only
  // carried along, and the step to it is no motion of the virtual camera's own.
  if (previous_result_used_) {
    virtual_camera_.JumpTo(pose, current_.real_rotation);
  } else {
    virtual_camera_.MoveTo(pose, current_.real_rotation);
  }
  if (!inside) {
    LOG(WARNING) << "Cannot fully eliminate undefined regions of frame ID ("
                 << frame.frame_index
                 << "), with timestamp: " << frame.gyro_timestamp_ns << "(ns).";
    ReusePreviousResult(frame);
  }
  // Also undoes what ReusePreviousResult() set just above: the virtual camera did take this
  // frame's pose, so the next frame can be optimized from it.
  previous_result_used_ = false;
  stabilization_ratio_ = motion_tracker_.UpdateStabilizationRatio(
      current_.real_rotation, current_.virtual_pose.rotation,
      frame.gyro_timestamp_ns);
}

// False if the output shows what lies beyond the frame.
bool FaceGyroFilter::KeepInside(const FrameCameras& cameras,
                                VirtualPose* pose) {
  const ProtrusionLimiter limiter(options_, cameras, budget_timer_);
  debug_info_.protrusion = limiter.Measure(*pose);
  // Written as a negation so that a protrusion that is not a number also ends here and never
  // reaches Limit(). With the handling switched off the result is true whatever was measured.
  if (!(debug_info_.protrusion > 0) || !options_.enable_protrusion_handling()) {
    return true;
  }
  if (!limiter.Limit(current_.real_rotation, pose)) return false;
  // Measured again because Limit() changed the pose; the debug info should show what is left.
  debug_info_.protrusion = limiter.Measure(*pose);
  return true;
}

// Replaces what the tracker says about the face's pose by that of its
// landmarks.
void FaceGyroFilter::MeasureFace(int64_t timestamp_ns) {
  lib_face::FaceInfo& face = current_.followed.face;
  if (face.NumFaces() == 0) return;
  const auto& tracked = face.poses[0];
  const std::optional<Vector3_32f> angles = head_pose_tracker_.Track(
      lib_face::MakeLandmarksById(landmark_ids_, face.landmarks[0]),
      {tracked[0], tracked[1], tracked[2]});
  // The tracker's own pose and confidence then stay as they are.
  if (!angles) return;

  bool plausible = true;
  if (options_.face_tracker_method() ==
      static_cast<int32_t>(lib_face::Wrapper::kGpuLandmarks)) {
    plausible = std::abs(angles->x()) <= options_.max_face_angle_x() &&
                std::abs(angles->y()) <= options_.max_face_angle_y();
    const lib_face::FaceInfo& previous = previous_.followed.face;
    // The remainder takes the short way round the circle: from 179 to -179 degrees is a change of
    // 2, not of -358. Without a previous face there is nothing to compare, and the loop does not
    // run.
    for (int i = 0; i < 3 && previous.NumFaces() > 0; ++i) {
      const float change =
          std::remainder((*angles)[i] - previous.poses[0][i], 360.0f);
      plausible =
          plausible && std::abs(change) <= options_.max_face_angle_change();
    }
  }
  current_.face_jitter = motion_tracker_.AddFace(*angles, timestamp_ns);
  // The 1 at the end marks the angles as valid; DescribeMotion() looks for it. `tracked` refers to
  // this same entry and shows the new values from here on.
  face.poses[0] = {angles->x(), angles->y(), angles->z(), 1};
  // A jitter of 0.3 leaves a weight of 0.7. An implausible pose is kept but gets no weight.
  face.landmark_confidences[0] = plausible ? 1 - current_.face_jitter : 0;
}

FrameMotion FaceGyroFilter::DescribeMotion(int64_t timestamp_ns) {
  FrameMotion motion;
  const lib_face::FaceInfo& face = current_.followed.face;
  if (face.NumFaces() > 0) {
    motion.face_pose = face.poses[0];
    motion.face_weight = face.landmark_confidences[0];
  }
  const Vector3_32f angles = {motion.face_pose[0], motion.face_pose[1],
                              motion.face_pose[2]};
  motion.face_jitter = current_.face_jitter;
  motion.gyro_rotating_probability = debug_info_.gyro_rotating_probability;
  // Runs for frames without a valid face pose too, then with the camera's rotation alone. It
  // updates the tracker's state, so it should run once per frame.
  motion.motion_probability = motion_tracker_.UpdateMotionProbability(
      motion.face_pose[3] == 1 ? &angles : nullptr, current_.real_rotation,
      timestamp_ns);
  return motion;
}

VirtualPose FaceGyroFilter::ChoosePose(
    const FrameCameras& cameras, const FrameMotion& motion,
    const std::vector<Vector3_32f>& landmarks) {
  const common::ScopedTimer timer("Filter: virtual pose optimization");
  // The virtual camera has not moved yet, so this sees its pose from before this frame.
  Vector2_32f head_center =
      head_center_.Update(landmarks, current_.followed.same_as_before,
                          virtual_camera_.pose(), cameras);
  const KalmetOptimizationOptions weights = cost_weights_.Adapt(motion);
  VirtualPose pose = virtual_camera_.CarryAlong(current_.real_rotation);
  if (previous_result_used_) {
    // The head's target becomes the place where the carried pose already shows it. Storing it in
    // head_center_ lets the next frame start from there without a pull back to an older place.
    head_center = ProjectLandmarkCenter(landmarks, pose, cameras);
    head_center_.MoveTo(head_center);
  } else {
    // In this branch FilterGyro() has already put this frame's interval into last_interval_ns_, so
    // the step size is that of the present frame.
    pose = virtual_camera_.ChoosePose(
        pose,
        {cameras, current_.real_rotation, landmarks, head_center,
         interval_ratio_, StepSize(last_interval_ns_, interval_ratio_)},
        weights);
  }
  debug_info_.head_center = head_center / frame_size_.Cast<float>();
  return pose;
}

// Makes two forms of the same warp: one matrix from the top and bottom edges, and a mesh with a
// rotation for each grid row. Both get the same crop zoom. On failure the result may be partly
// written, while previous_ stays as it was.
bool FaceGyroFilter::ComputeMesh(KalmetResult* result) {
  const Vector2_32f size = frame_size_.Cast<float>();
  const std::vector<HomographyTransform> edges =
      MakeProjections(current_.edge_rotations, current_.real_intrinsics);
  HomographyTransform compensation =
      eis::MakeFrameWarp(edge_box_, edges.front(), edges.back(),
                         current_.virtual_projection, size);
  if (!compensation.Zoom(crop_zoom_) || !compensation.NormalizeByLastValue()) {
    LOG(WARNING) << "Cannot get the compensation transform matrix.";
    return false;
  }
  std::copy_n(compensation.Values().begin(), result->compensation.size(),
              result->compensation.begin());

  result->mesh = eis::VertexGrid(grid_size_.x(), grid_size_.y());
  eis::MakeRowWarp(
      MakeProjections(current_.row_rotations, current_.real_intrinsics),
      current_.virtual_projection, size, &result->mesh);
  result->mesh.ScaleAroundCenter(crop_zoom_);
  // Has to come before the frame becomes previous_, or else values that are not finite would
  // return with every later fallback.
  if (!eis::IsFinite(compensation, result->mesh)) {
    LOG(WARNING) << "The frame's data gives no finite warp.";
    return false;
  }

  result->faces = current_.followed.face;
  previous_ = std::move(current_);
  // A moved-from object has no certain content, so it is reset explicitly.
  current_ = {};
  return true;
}

// Needs only the zoom and the grid size, so it works even before the first frame, and it leaves
// the filter's state alone.
void FaceGyroFilter::MakeCropOnlyResult(KalmetResult* result) const {
  HomographyTransform zoom;
  eis::MakeZoomTransform(crop_zoom_, &zoom);
  std::copy_n(zoom.Values().begin(), result->compensation.size(),
              result->compensation.begin());
  result->mesh = eis::VertexGrid(grid_size_.x(), grid_size_.y());
  eis::MakeZoomVertexGrid(crop_zoom_, &result->mesh);
  result->faces.Clear();
}

FaceGyroFilterDebugInfo FaceGyroFilter::DebugInfo() const {
  FaceGyroFilterDebugInfo info = debug_info_;
  // Before the first frame there is no pose, and the angles are those of a default one.
  info.virtual_angles =
      AnglesOf(virtual_camera_.pose().value_or(VirtualPose()).rotation);
  info.real_angles = AnglesOf(real_orientation_);
  return info;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
