/*
 * Warps video frames so that they look as if a smoothly moving virtual camera had taken them.
 * Filter first picks out the frames that just get the last output again. For the others it gathers
 * what the gyro queue knows, makes up for lost frames, and lets the smoother turn the virtual
 * camera. Where samples are missing, the hold methods repeat the last output or fade it to the
 * identity, and EndHold settles how to go on. These paths share last_compensation_ and last_grid_,
 * which are kept without the zoom; just the copies handed out get it.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_nonlinear_filter.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/eis/lib_eis/motion_detectors.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Rectangle;

// How far a corner may move a frame while fading.
constexpr float kHoldStep = 0.02f;

FrameBoxes MakeBoxes(int32_t width, int32_t height,
                     const MotionFilteringParams& params) {
  const float w = static_cast<float>(width);
  const float h = static_cast<float>(height);
  return {Rectangle(w, h, 0),
          Rectangle(w, h, params.gyro_nonlinear_outer_margin),
          Rectangle(w, h, params.gyro_nonlinear_inner_margin),
          Rectangle(w, h, params.gyro_nonlinear_src_box_margin)};
}

// Null marks a method that Filter refuses. BeginAnew calls this again to get rid of a smoother's
// history.
std::unique_ptr<GyroSmoother> MakeSmoother(
    const MotionFilteringParams& params) {
  switch (params.method) {
    case kSmoothGyroPath:
      return MakePastSmoother(params);
    case kLookAhead:
      return MakeLookaheadSmoother(params);
    default:
      return nullptr;
  }
}

// The `age`th newest frame time; there must be so many.
int64_t FrameTime(const common::RingBuffer<int64_t>& times_ns, int age) {
  return times_ns.At(times_ns.Size() - 1 - age);
}

// Whether the last frame comes so late that nobody compares it with the one
// before, while the phone may have turned anywhere. Up to then, lost frames and
// gyro samples are made up for.
bool ComesAfterPause(const common::RingBuffer<int64_t>& times_ns) {
  constexpr int64_t kShortestNs = 1000000000;
  return times_ns.Size() > 1 &&
         FrameTime(times_ns, 0) - FrameTime(times_ns, 1) > kShortestNs;
}

// Between the last two frames, in 30ths of a second.
float FrameInterval(const common::RingBuffer<int64_t>& times_ns) {
  // 1 serves where no interval is known: for the first frame, or one whose time equals the last.
  // Frames 16.7 ms apart give 0.5, and a frame out of order gives a negative value.
  if (times_ns.Size() < 2) return 1;
  const int64_t interval_ns = FrameTime(times_ns, 0) - FrameTime(times_ns, 1);
  return interval_ns == 0 ? 1
                          : static_cast<float>(interval_ns) /
                                static_cast<float>(kFrameIntervalNs);
}

// How many frames the camera has exposed since the last one, if they come as
// they did before.
int NumFramesDue(const common::RingBuffer<int64_t>& times_ns) {
  constexpr int64_t kMost = 30;  // Even for a second, these steps are short.
  if (times_ns.Size() < 4) return 1;
  // Where frames were swapped, one of two intervals is too long.
  const int64_t usual_ns =
      std::min(std::abs(FrameTime(times_ns, 1) - FrameTime(times_ns, 2)),
               std::abs(FrameTime(times_ns, 2) - FrameTime(times_ns, 3)));
  // Earlier frames may share a time, since ComesAgain lets a repeated frame through during a hold.
  // The division below cannot take 0.
  if (usual_ns == 0) return 1;
  const int64_t interval_ns = FrameTime(times_ns, 0) - FrameTime(times_ns, 1);
  // Half the usual interval is added to round to the nearest number. With 33 ms usual and 100 now,
  // (100 + 16) / 33 gives 3. A time that runs backwards is raised to 1.
  return static_cast<int>(
      std::clamp<int64_t>((interval_ns + usual_ns / 2) / usual_ns, 1, kMost));
}

}  // namespace

// The zoom makes up for what cropping takes off both sides: a ratio of 0.1 leaves 0.8 of the
// width, and 1 / 0.8 is 1.25.
GyroNonlinearFilter::GyroNonlinearFilter(int32_t width, int32_t height,
                                         const MotionFilteringParams& params,
                                         const CameraInfo& camera_info)
    : frame_size_{width, height},
      params_(params),
      camera_info_(camera_info),
      zoom_factor_(params.use_zoom_by_cropping_size
                       ? 1 / (1 - 2 * params.cropping_ratio)
                       : 1),
      boxes_(MakeBoxes(width, height, params)),
      smoother_(MakeSmoother(params)),
      last_grid_(params.vertex_grid_cols, params.vertex_grid_rows),
      frame_times_ns_(4) {
  // A hold can come before any frame has passed, and HoldOutput then reads this grid.
  last_grid_.ResetToIdentity();
  if (params.cropping_ratio != params.gyro_nonlinear_inner_margin) {
    LOG(WARNING) << "cropping ratio != inner margin";
  }
  if (params.max_num_history_info < params.domain_transform_window_len) {
    LOG(ERROR) << "domain_transform_window_len: "
               << params.domain_transform_window_len
               << " cannot exceed max_num_history_info: "
               << params.max_num_history_info;
  }
}

// The identity is what a hold shows until samples come. The old raw rotations may stay, since
// FindOrientation overwrites them while reinitialize_ is set.
void GyroNonlinearFilter::BeginAnew() {
  reinitialize_ = true;
  hold_count_ = 0;
  smoother_ = MakeSmoother(params_);
  last_compensation_.SetIdentity();
  last_grid_.ResetToIdentity();
}

bool GyroNonlinearFilter::Filter(const FrameMetadata& metadata,
                                 const GyroQueue& gyro_queue,
                                 const LensOffsetQueue& lens_queue,
                                 HomographyTransform* compensation_transform,
                                 VertexGrid* vertex_grid) {
  CHECK(compensation_transform != nullptr);
  if (smoother_ == nullptr) {
    LOG(ERROR) << "Not implemented for method: " << params_.method;
    return false;
  }
  // Must come before the push, or an impossible time would spoil the intervals of later frames.
  // The hold count stays, so such a frame does not advance a fade.
  if (!HasPlausibleTimes(metadata)) {
    LOG(ERROR) << "Frame with impossible times: begins at "
               << metadata.gyro_timestamp_ns << " ns, is exposed for "
               << metadata.exposure_time_ns << " ns and read out in "
               << metadata.readout_duration_ns << " ns";
    return HoldOutput(compensation_transform, vertex_grid);
  }
  if (ComesAgain(metadata)) {
    return HoldOutput(compensation_transform, vertex_grid);
  }
  // From here on, age 0 is this frame and age 1 the one before; StartHold and ReanchorAfterHold
  // rely on it.
  frame_times_ns_.Push(metadata.gyro_timestamp_ns);
  if (ComesAfterPause(frame_times_ns_)) BeginAnew();
  // A fade runs to its full length even if samples are back. With a length of 5, four more frames
  // raise the count from 1 to 5, and the next one looks for samples again. kCatchUp has a length
  // of 1 and looks at once.
  if (hold_count_ > 0 && hold_count_ != hold_length_) {
    ++hold_count_;
    return HoldOutput(compensation_transform, vertex_grid);
  }

  SmootherFrame frame = DescribeFrame(
      metadata, gyro_queue, lens_queue,
      vertex_grid == nullptr ? 0 : static_cast<int>(vertex_grid->num_rows()));
  if (!FindProjections(&frame)) {
    return StartHold(compensation_transform, vertex_grid);
  }
  // EndHold brings the virtual camera up to the frame before this one, and the steps below take it
  // from there. A fresh start has no earlier pose to move on from, so it leaves lost frames out.
  if (hold_count_ > 0) EndHold(metadata, gyro_queue);
  if (!reinitialize_) PassLostFrames(&frame, vertex_grid);
  if (!PassFrame(&frame, vertex_grid)) return false;

  // The caller's grid may be out of date here, as MoveVirtualCamera can keep the old output. If
  // last_grid_ itself were zoomed, a later hold would zoom it again.
  if (vertex_grid != nullptr) {
    *vertex_grid = last_grid_;
    vertex_grid->ScaleAroundCenter(zoom_factor_);
  }
  *compensation_transform = last_compensation_;
  return Finish(compensation_transform);
}

// Whether it is the last frame, which has its output. The virtual camera had no
// time to move.
bool GyroNonlinearFilter::ComesAgain(const FrameMetadata& metadata) const {
  // During a hold the frame goes through once more, as its samples may have come meanwhile.
  return frame_times_ns_.Size() > 0 &&
         metadata.gyro_timestamp_ns == FrameTime(frame_times_ns_, 0) &&
         hold_count_ == 0 && !reinitialize_;
}

// The frame's time must already be in frame_times_ns_. The result points to the caller's queue and
// to boxes_, so it must not outlive them. Focal lengths in pixels are the width over the ratio:
// 640 / 1.4 is about 457.
SmootherFrame GyroNonlinearFilter::DescribeFrame(
    const FrameMetadata& metadata, const GyroQueue& gyro_queue,
    const LensOffsetQueue& lens_queue, int mesh_rows) const {
  const float width = static_cast<float>(frame_size_.x());
  const HomographyTransform intrinsics = MakeIntrinsicMatrix(
      width / metadata.focal_ratio, frame_size_, camera_info_);
  return {&gyro_queue,
          frame_size_,
          metadata,
          FrameInterval(frame_times_ns_),
          &boxes_,
          mesh_rows,
          RollingShutterCamera(
              &gyro_queue, params_.use_ois_lens_offset ? &lens_queue : nullptr,
              frame_size_, intrinsics, metadata),
          intrinsics,
          MakeIntrinsicMatrix(width / metadata.lock_focal_ratio, frame_size_,
                              camera_info_)};
}

// False if samples are missing.
bool GyroNonlinearFilter::FindProjections(SmootherFrame* frame) const {
  // Checking this before anything has moved lets Filter hold, where FindOrientation could only
  // fail later.
  const bool need_decomposed = params_.method == kLookAhead;
  return frame->Projections(frame->camera, frame->mesh_rows,
                            &frame->projections) &&
         (!need_decomposed ||
          frame->gyro_queue->IsTimestampValid(frame->middle_ns(), true));
}

bool GyroNonlinearFilter::FindOrientation(SmootherFrame* frame) {
  if (!frame->gyro_queue->GetQuaternion(frame->middle_ns(), &frame->rotation,
                                        &frame->decomposed_rotation)) {
    LOG(ERROR) << "Cannot obtain gyro data for current timestamp "
               << frame->middle_ns();
    return false;
  }
  frame->real_intrinsics =
      frame->camera.IntrinsicsAt(frame->metadata.readout_duration_ns / 2);
  // Old and new are made equal before the exchange below, so the smoother sees no turn, however
  // far the phone has moved.
  if (reinitialize_) {  // No turn leads here.
    raw_rotation_ = frame->rotation;
    decomposed_rotation_ = frame->decomposed_rotation;
    frame->interval = 1;
  }
  frame->previous_rotation = std::exchange(raw_rotation_, frame->rotation);
  frame->previous_decomposed_rotation =
      std::exchange(decomposed_rotation_, frame->decomposed_rotation);
  return true;
}

// The order matters: panning and orientation must be those of this frame before the smoother
// observes it, and it must have observed the frame before it moves the virtual camera.
bool GyroNonlinearFilter::PassFrame(SmootherFrame* frame,
                                    VertexGrid* vertex_grid) {
  frame->metadata.frame_index = num_passed_++;  // Lost ones count, too.
  DetectPan(frame->metadata, *frame->gyro_queue);
  if (!FindOrientation(frame)) return false;
  smoother_->Observe(*frame);
  return MoveVirtualCamera(*frame, vertex_grid);
}

// Moves on as though the frames had come that were lost before this one. With a
// single step for all of them, the output would stumble in a pan.
void GyroNonlinearFilter::PassLostFrames(SmootherFrame* frame,
                                         VertexGrid* vertex_grid) {
  // With frames at 0, 33, 67 and 167 ms, three are due: two lost ones, placed 66 and 33 ms before
  // the last, and the last itself. Its own interval shrinks from 3 to 1, too, as it takes just the
  // final step.
  const int num_frames = NumFramesDue(frame_times_ns_);
  if (num_frames == 1) return;
  frame->interval /= static_cast<float>(num_frames);
  const int64_t interval_ns =
      (FrameTime(frame_times_ns_, 0) - FrameTime(frame_times_ns_, 1)) /
      num_frames;
  for (int age = num_frames - 1; age > 0; --age) {
    SmootherFrame lost = *frame;
    lost.metadata.gyro_timestamp_ns -= age * interval_ns;
    lost.camera = frame->camera.After(-age * interval_ns);
    // A lost frame without samples is left out, and one that fails does not stop the current
    // frame.
    if (FindProjections(&lost)) PassFrame(&lost, vertex_grid);
  }
}

// Makes the next output, or keeps the last if it would leave the frame anyway.
bool GyroNonlinearFilter::MoveVirtualCamera(const SmootherFrame& frame,
                                            VertexGrid* vertex_grid) {
  bool keep_output = false;
  // The exchange clears the flag, so a fresh start lasts one frame. The transform is then the
  // identity, while the grid below still undoes the rolling shutter.
  if (std::exchange(reinitialize_, false)) {
    virtual_camera_.rotation = frame.rotation;
    virtual_camera_.predicted_rotation = frame.rotation;
    virtual_camera_.rotation_offset = Quaternion();
    last_compensation_.SetIdentity();
  } else {
    virtual_camera_.rotation = smoother_->Smooth(frame, &virtual_camera_);
    // The virtual camera has moved even then, and the next frame goes on from there. Just the
    // transform and the grid stay.
    keep_output = virtual_camera_.safe_fraction > 1 &&
                  params_.gyro_nonlinear_detect_gs_violation;
    if (!keep_output && !ComputeCompensation(frame, virtual_camera_.rotation,
                                             &last_compensation_)) {
      LOG(ERROR) << "Cannot get the compensation transform matrix.";
      return false;
    }
  }
  // Stored after Smooth, which still has to find the values of the frame before.
  virtual_camera_.last_real_rotation = frame.rotation;
  virtual_camera_.previous_panning_probability =
      virtual_camera_.panning_probability;

  if (vertex_grid != nullptr && !keep_output) {
    MakeRowWarp(frame.projections,
                MakeProjectionMatrix(virtual_camera_.rotation,
                                     frame.virtual_intrinsics),
                frame_size_.Cast<float>(), vertex_grid);
    last_grid_ = *vertex_grid;
  }
  return true;
}

void GyroNonlinearFilter::DetectPan(const FrameMetadata& metadata,
                                    const GyroQueue& gyro_queue) {
  const bool look_ahead = params_.method == kLookAhead;
  const int64_t window_ns = static_cast<int64_t>(
      params_.panning_logistic_regression_window_seconds * 1e9f);
  float collinearity;
  const float speed = DetectPanning(
      gyro_queue, params_, metadata.gyro_timestamp_ns,
      look_ahead ? params_.num_lookahead_frames * kFrameIntervalNs : 0,
      window_ns, look_ahead ? kFrameIntervalNs - 1 : 0,
      &virtual_camera_.panning_probability, &collinearity);
  // From the threshold speed on, a low collinearity pulls the probability down. Slower movements
  // keep what DetectPanning gave.
  if (look_ahead &&
      speed >= params_.lookahead_threshold_to_use_collinearity_for_panning) {
    virtual_camera_.panning_probability *= collinearity;
  }
}

bool GyroNonlinearFilter::StartHold(HomographyTransform* compensation_transform,
                                    VertexGrid* vertex_grid) {
  // Further frames without samples come here again, and the time before the first of them must
  // survive for ReanchorAfterHold. This frame is already pushed, so the last good one has age 1.
  if (hold_count_ == 0) {
    last_good_timestamp_ =
        frame_times_ns_.Size() > 1 ? FrameTime(frame_times_ns_, 1) : -1;
  }
  // A homography means the same at any scale, but its blend with the identity does not, so the
  // scale is settled before HoldOutput blends.
  if (!last_compensation_.NormalizeBySingularValue()) return false;
  hold_length_ = ComputeHoldLength();
  hold_count_ = 1;
  return HoldOutput(compensation_transform, vertex_grid);
}

// Samples are back.
void GyroNonlinearFilter::EndHold(const FrameMetadata& metadata,
                                  const GyroQueue& gyro_queue) {
  hold_count_ = 0;
  // A finished fade has reached the identity, so starting at the real orientation joins on without
  // a jump. Catching up turns the virtual camera by what was missed; if that is unknown, all
  // history is dropped.
  if (params_.gyro_nonlinear_recovery_method == kFadeWhileHolding) {
    reinitialize_ = true;
  } else if (ReanchorAfterHold(metadata, gyro_queue)) {
    smoother_->RecoverSlowly();
  } else {
    BeginAnew();
  }
}

// In a fade of 4 frames, the first shows a quarter of the identity and three quarters of the last
// transform, the fourth the identity alone. The caller's grid may have no more rows or columns
// than last_grid_, from which its vertices are read.
bool GyroNonlinearFilter::HoldOutput(
    HomographyTransform* compensation_transform, VertexGrid* vertex_grid) {
  const bool fades =
      params_.gyro_nonlinear_recovery_method == kFadeWhileHolding;
  const float faded =
      fades ? static_cast<float>(hold_count_) / static_cast<float>(hold_length_)
            : 0;
  const bool last = hold_count_ == hold_length_;
  compensation_transform->SetIdentity();
  compensation_transform->Scale(faded);
  compensation_transform->AddScaled(last_compensation_, 1 - faded);
  // Stored at the end alone, since the steps all blend from the same start. Stored earlier, the
  // result would be faded twice.
  if (last) last_compensation_ = *compensation_transform;
  if (!Finish(compensation_transform)) return false;

  if (vertex_grid != nullptr) {
    for (uint32_t row = 0; row < vertex_grid->num_rows(); ++row) {
      for (uint32_t col = 0; col < vertex_grid->num_cols(); ++col) {
        Vertex v = last_grid_.GetVertex(col, row);
        v.warped_x += faded * (v.grid_x - v.warped_x);
        v.warped_y += faded * (v.grid_y - v.warped_y);
        vertex_grid->SetVertex(v, col, row);
      }
    }
    if (last) last_grid_ = *vertex_grid;
    vertex_grid->ScaleAroundCenter(zoom_factor_);
  }
  return true;
}

// The corner with the longest way sets the length. A way of 0.05 gives 2.5 + 1, cut to 3 frames of
// about 0.017 each. The added 1 keeps the length above 0, as HoldOutput divides by it.
int32_t GyroNonlinearFilter::ComputeHoldLength() const {
  if (params_.gyro_nonlinear_recovery_method == kCatchUp) return 1;
  const common::Quad unit;
  common::Quad moved;
  last_compensation_.ToQuad(&moved);
  float largest = 0;
  for (int i = 0; i < common::Quad::kNumCorners; ++i) {
    const common::Vector2_32f way = moved.Corner(i) - unit.Corner(i);
    largest = std::max(largest, std::hypot(way.x(), way.y()));
  }
  // A transform near a singular one throws corners very far.
  constexpr float kLongestHold = 1000;
  // Capped before the cast, which is undefined for values beyond the range of int32_t.
  return static_cast<int32_t>(std::min(largest / kHoldStep + 1, kLongestHold));
}

// The virtual camera catches up with what the real one did meanwhile. False if
// nobody knows that, since samples were missing for too long.
bool GyroNonlinearFilter::ReanchorAfterHold(const FrameMetadata& metadata,
                                            const GyroQueue& gyro_queue) {
  if (frame_times_ns_.Size() < 2 || last_good_timestamp_ < 1) return true;
  const int64_t half_readout_ns = metadata.readout_duration_ns / 2;
  // The frame before this one, as the turn since then reaches the smoother in the usual way,
  // through FindOrientation.
  const int64_t previous_ns = FrameTime(frame_times_ns_, 1) + half_readout_ns;
  const auto rotation_since = [&](int64_t from_ns, Quaternion* rotation) {
    if (gyro_queue.GetRelativeRotation(from_ns, previous_ns, rotation)) {
      return true;
    }
    LOG(ERROR) << "Error getting rotation between " << from_ns << " and "
               << previous_ns;
    return false;
  };
  Quaternion missed;
  if (!rotation_since(last_good_timestamp_ + half_readout_ns, &missed)) {
    return false;
  }
  // Turning the virtual camera by just what the real one turned keeps the angle between them, so
  // the picture stays where the hold left it.
  virtual_camera_.rotation =
      QuaternionMultiply(missed, virtual_camera_.rotation);
  // The missed rotation must not count again as that of the next frame.
  if (gyro_queue.GetQuaternion(previous_ns, &raw_rotation_,
                               &decomposed_rotation_)) {
    virtual_camera_.last_real_rotation = raw_rotation_;
  } else {
    LOG(ERROR) << "Error getting quat at time " << previous_ns;
  }
  // The offset spans the two frames before this one, which takes three times. A failure is logged
  // but undoes nothing.
  if (frame_times_ns_.Size() > 2) {
    rotation_since(FrameTime(frame_times_ns_, 2) + half_readout_ns,
                   &virtual_camera_.rotation_offset);
  }
  return true;
}

// Makes one warp for the whole frame from the projections at two edges of the source box. If they
// cannot be had, the old transform stays.
bool GyroNonlinearFilter::ComputeCompensation(
    const SmootherFrame& frame, const Quaternion& virtual_rotation,
    HomographyTransform* compensation) const {
  // With a mesh, the frame's projections are those of the mesh's rows.
  std::vector<HomographyTransform> edges;
  if (!frame.camera.EdgeProjections(boxes_.source, &edges)) return false;
  *compensation = MakeFrameWarp(
      boxes_.source, edges[0], edges[1],
      MakeProjectionMatrix(virtual_rotation, frame.virtual_intrinsics),
      frame_size_.Cast<float>());
  return true;
}

bool GyroNonlinearFilter::Finish(
    HomographyTransform* compensation_transform) const {
  return compensation_transform->Zoom(zoom_factor_) &&
         compensation_transform->NormalizeByLastValue();
}

}  // namespace eis
}  // namespace wireless_android_camera
