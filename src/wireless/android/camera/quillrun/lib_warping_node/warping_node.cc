/*
 * Takes metadata, gyro samples and frames from the host and returns a warp mesh, a compensation
 * transform and an adjusted crop region for each frame. Sent data is stored under the intake
 * mutex, and gyro samples go straight on to the stabiliser. Processing a frame first fills in
 * lasting metadata, then picks the path by camera: face-aware stabilisation for the selfie camera,
 * correction for the wide-angle one, a plain crop for others. The camera id must come before the
 * gyro data, and the stabiliser needs a frame size before it can be set up.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/vlog.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"
#include "wireless/android/camera/quillrun/lib_warping_node/frame_params.h"
#include "wireless/android/camera/quillrun/lib_warping_node/scaler_crop_region.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Constructed during static initialisation, which makes the class known to the node factory before
// a host asks for it.
const NodeRegistration<WarpingNode> registration(QUILL_WARPING_NODE,
                                                 WarpingNode::InitStatic);

// The selfie device's default serves as the fallback margin for all cameras.
float DefaultCropMargin() {
  kalmet::KalmetOptimizationOptions options;
  kalmet::KalmetDefaultOptions(&options, eis::kSelfieDevice);
  return options.crop_margin();
}

}  // namespace

int WarpingNode::InitStatic() {
  // The initialiser of a local static runs once per process, even if several threads arrive
  // together. Later calls return the first result, so a failure is not retried.
  static const bool stored = [] {
    common::NamedTimers* const timers = common::NamedTimers::Instance();
    timers->Start("Landmark Static Init");
    const bool success =
        lib_face::OmbrinLandmarkDetectorGPUOptimized().StoreProgramBinaries();
    timers->Stop("Landmark Static Init");
    timers->SaveLog("");
    return success;
  }();
  return stored;
}

WarpingNode::WarpingNode() : WarpingNode(MakeFaceStabilizer) {}

// Both helpers get the addresses of the node's own properties and metadata, so they work on what
// the host sets later without being told.
WarpingNode::WarpingNode(FaceStabilizerFactory make_stabilizer)
    : default_crop_margin_(DefaultCropMargin()),
      stabilization_(&properties_, &metadata_, std::move(make_stabilizer)),
      correction_(&properties_, &metadata_) {
  RegisterAll();
  metadata_.eis_crop_margin[0] = default_crop_margin_;
}

void WarpingNode::RegisterAll() {
  RegisterFramePort("frame_in", &frame_in_);
  WarpingMetadata& m = metadata_;
  const std::pair<std::string_view, common::DataSeriesBase*> tags[] = {
      {"realtime_grid_transform", &m.realtime_grid_transform},
      {"eis_compensation_transform", &m.eis_compensation_transform},
      {"scaler_crop_region", &m.scaler_crop_region},
      {"camera_id", &m.camera_id},
      {"video_stabilization_mode", &m.video_stabilization_mode},
      {"video_stream_on", &m.video_stream_on},
      {"time_budget_in_ms", &m.time_budget_in_ms},
      {"soe_aligned_timestamp", &m.soe_aligned_timestamp},
      {"rolling_shutter_skew", &m.rolling_shutter_skew},
      {"exposure_time", &m.exposure_time},
      {"active_sensor_array_size", &m.active_sensor_array_size},
      {"sensor_crop_info", &m.sensor_crop_info},
      {"sensor_fd_buffer_crop_info", &m.sensor_fd_buffer_crop_info},
      {"sensor_width_mm", &m.sensor_width_mm},
      {"focal_length_mm", &m.focal_length_mm},
      {"lens_vcm_position", &m.lens_vcm_position},
      {"lens_distortion_coefficients", &m.lens_distortion_coefficients},
      {"lens_distortion_optical_center", &m.lens_distortion_optical_center},
      {"lens_distortion_normalization", &m.lens_distortion_normalization},
      {"lens_distortion_active_rectangle", &m.lens_distortion_active_rectangle},
      {"lens_distortion_valid_rectangle", &m.lens_distortion_valid_rectangle},
      {"distortion_correction_mode", &m.distortion_correction_mode},
      {"gyro_azimuth", &m.gyro_azimuth},
      {"gyro_pitch", &m.gyro_pitch},
      {"gyro_roll", &m.gyro_roll},
      {"gyro_timestamp", &m.gyro_timestamp},
      {"gyro_arrival_timestamp", &m.gyro_arrival_timestamp},
      {"face_rects", &m.face_rects},
      {"face_ids", &m.face_ids},
      {"face_landmarks_xy", &m.face_landmarks_xy},
      {"face_landmarks_z", &m.face_landmarks_z},
      {"face_num_landmarks", &m.face_num_landmarks},
      {"face_3d_pose", &m.face_3d_pose},
  };
  // The names in the table are the host's tags; a new series needs an entry here before the host
  // can reach it.
  for (const auto& [name, series] : tags) RegisterMetadata(TagId(name), series);
  RegisterConstant(TagId("eis_crop_margin"), &m.eis_crop_margin);
  // These are registered without a tag id, as they are for the node's own use.
  RegisterNotes(&m.gyro_sample_count);
  RegisterNotes(&m.face_count);
  RegisterNotes(&m.host_crop_region);
}

bool WarpingNode::HALSetProperty(std::string_view name, int32_t type_code,
                                 uint32_t count, uint32_t /*offset*/,
                                 const void* data) {
  // The name is matched in full, with its "persist.camera.warping." prefix, and the offset is
  // ignored.
  return properties_.by_name.Set(name, type_code, count, data);
}

bool WarpingNode::HALGetProperty(std::string_view name, int32_t type_code,
                                 uint32_t count, uint32_t /*offset*/,
                                 void* data) {
  return properties_.by_name.Get(name, type_code, count, data);
}

bool WarpingNode::HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                                         uint32_t count, uint32_t offset,
                                         int64_t frame_id, const void* data) {
  // Held over both the storing and the follow-up below, so that nobody who takes the mutex sees
  // new data without the notes that belong to it.
  absl::MutexLock lock(&intake_mutex_);
  if (!Node::HALSendDataToQuillNode(tag_id, type_code, count, offset, frame_id,
                                    data)) {
    return false;
  }
  constexpr uint32_t kFaceIds = TagId("face_ids");
  constexpr uint32_t kCropRegion = TagId("scaler_crop_region");
  // A gyro sample is spread over several tags. Only the send that completes the parts for this
  // range passes the samples on.
  if (metadata_.gyro_parts.AreCompleteWith(tag_id, offset, frame_id)) {
    // The end is computed in 64 bits because the sum could wrap in 32: offset 4294967295 plus
    // count 1 gives 4294967296, not 0.
    ForwardGyroSamples(offset, uint64_t{offset} + count, frame_id);
  } else if (tag_id == kFaceIds) {
    // The number of ids sent is the number of faces, capped at the room there is: 12 ids count as
    // 10 faces.
    metadata_.face_count[frame_id] =
        std::min(count, WarpingMetadata::kMaxFaces);
  } else if (tag_id == kCropRegion) {
    // The node later overwrites this tag with its result, so the host's own region is kept apart
    // for UpdateCropRegion.
    std::copy_n(metadata_.scaler_crop_region[frame_id], 4,
                metadata_.host_crop_region[frame_id]);
  }
  return true;
}

bool WarpingNode::HALReceiveDataFromQuillNode(uint32_t tag_id,
                                              int32_t type_code, uint32_t count,
                                              uint32_t offset, int64_t frame_id,
                                              void* data) {
  absl::MutexLock lock(&intake_mutex_);
  return Node::HALReceiveDataFromQuillNode(tag_id, type_code, count, offset,
                                           frame_id, data);
}

// Runs with the intake mutex held by the sender. The samples in [begin, end) are dropped if no
// camera id is known, whether or not the warning is logged.
void WarpingNode::ForwardGyroSamples(uint64_t begin, uint64_t end,
                                     int64_t frame_id) {
  const uint32_t* const camera_id = metadata_.camera_id.FindLatest(frame_id);
  if (is_camera_unknown_.Check(frame_id, camera_id == nullptr)) {
    LOG(WARNING) << "Camera id metadata should be sent before gyro data. Not "
                    "using gyro.";
  }
  if (camera_id == nullptr) return;
  for (const eis::GyroSample& sample :
       metadata_.TakeSamples(begin, end, frame_id, *camera_id)) {
    stabilization_.AddGyroSample(sample);
  }
}

void WarpingNode::HALSetupFrameDimension(const FrameDimension* dims,
                                         uint32_t count) {
  Node::HALSetupFrameDimension(dims, count);
  // The base class has put the dimensions into the port by now, so they are read back from there.
  SetFrameSize({static_cast<int32_t>(frame_in_.GetSideInfo("width")),
                static_cast<int32_t>(frame_in_.GetSideInfo("height"))});
}

void WarpingNode::SetFrameSize(const common::Vector2_32i& size) {
  // A size with a zero or negative side is ignored and the previous one stays.
  if (!All(size > common::Vector2_32i::Zero())) return;
  frame_size_ = size;
  // The stabiliser is set up once. A later size still changes frame_size_, but does not set it up
  // again.
  if (!stabilization_.IsSetUp() && properties_.forphoto != 1) {
    stabilization_.SetUp(size);
  }
}

// Takes the intake mutex, which is not reentrant, so neither this nor CropScale may be called
// while holding it.
float WarpingNode::CropMargin() const {
  absl::MutexLock lock(&intake_mutex_);
  return metadata_.CropMargin(default_crop_margin_);
}

float WarpingNode::CropScale(uint32_t stabilization_mode) const {
  return CropScaleFactor(properties_.stabmode, stabilization_mode, CropMargin(),
                         true);
}

void WarpingNode::HALCallProcessFrame(int64_t frame_id) {
  const common::QuillFrame* const frame = frame_in_.Read(frame_id);
  // Without an earlier size from the host, the first bound frame supplies it.
  if (frame != nullptr && frame_size_ == common::Vector2_32i::Zero()) {
    SetFrameSize({static_cast<int32_t>(frame->width[0]),
                  static_cast<int32_t>(frame->height[0])});
  }
  {
    // The lock ends before the warp is computed, because the steps below take it themselves and
    // the host can go on sending gyro samples meanwhile.
    absl::MutexLock lock(&intake_mutex_);
    metadata_.KeepForFrame(frame_id);
  }
  // Comes after KeepForFrame, which may have repeated video_stream_on for this frame.
  SwitchLogs(frame_id);
  const eis::FrameMetadata params =
      GetFrameParams(metadata_, frame_id, properties_.vcmdelay);
  FrameWarp warp = WarpFrame(frame_id, params);
  // Must come before StoreWarp, which takes the warp's contents away.
  UpdateCropRegion(frame_id, warp.compensation);
  StoreWarp(frame_id, std::move(warp));
  WriteLogs(frame_id, params);
}

FrameWarp WarpingNode::WarpFrame(int64_t frame_id,
                                 const eis::FrameMetadata& params) {
  const uint32_t* const mode =
      metadata_.video_stabilization_mode.Read(frame_id);
  // With no stabilisation mode known for the frame, the scale is 1, which means no crop.
  const float crop_scale = mode == nullptr ? 1 : CropScale(*mode);
  ReportMissing(frame_id, &camera_need_);
  const uint32_t camera_id = ReadOrZero(metadata_.camera_id, frame_id);
  switch (camera_id) {
    case eis::kSelfieCamera:
      ReportMissingForSelfie(frame_id);
      return stabilization_.Run(frame_id, frame_in_, params, crop_scale,
                                &logged_faces_);
    case eis::kWideAngleCamera: {
      // Only the mesh is given, so the compensation keeps its default, the identity.
      FrameWarp warp = {correction_.Run(frame_id, crop_scale)};
      // Asked after Run, so the lens data is reported only if the correction is still not set up.
      ReportMissingForWideAngle(frame_id);
      return warp;
    }
    default:
      // An absent camera id reads as 0 and ends up here too, but gets no such warning, as
      // camera_need_ has already covered it.
      if (is_other_camera_.Check(
              frame_id, metadata_.camera_id.Read(frame_id) != nullptr)) {
        LOG(WARNING) << "Frame " << frame_id
                     << " is only cropped: this node is for cameras 1 and 2, "
                        "not for camera "
                     << camera_id << ".";
      }
      VLOG(1) << "Returning identity mesh without crop for current camera "
              << camera_id;
      return {MarginGridTransform(ForwardMeshScale(CropScale(0)))};
  }
}

void WarpingNode::StoreWarp(int64_t frame_id, FrameWarp warp) {
  absl::MutexLock lock(&intake_mutex_);
  metadata_.eis_compensation_transform[frame_id].assign(
      warp.compensation.begin(), warp.compensation.end());
  // A call that only looks for faces leaves the mesh to the next one.
  if (!warp.mesh.empty()) {
    metadata_.realtime_grid_transform[frame_id] = std::move(warp.mesh);
  }
}

void WarpingNode::ReportMissingForSelfie(int64_t frame_id) {
  // Without a stabiliser, as when forphoto is 1, its inputs are not needed and their absence is
  // not worth a report.
  if (!stabilization_.IsSetUp()) return;
  for (MetadataNeed* const need :
       {&view_need_, &focal_need_, &time_need_, &gyro_need_, &face_need_}) {
    ReportMissing(frame_id, need);
  }
}

void WarpingNode::ReportMissingForWideAngle(int64_t frame_id) {
  if (!correction_.IsSetUp()) ReportMissing(frame_id, &lens_need_);
  for (MetadataNeed* const need : {&view_need_, &mode_need_, &face_need_}) {
    ReportMissing(frame_id, need);
  }
}

void WarpingNode::UpdateCropRegion(int64_t frame_id,
                                   const std::array<float, 9>& compensation) {
  const auto* const seen = metadata_.host_crop_region.Read(frame_id);
  // With stabilisation off, or no region from the host for this frame, the tag is left as it is.
  if (!metadata_.IsStabilizationOn(frame_id) || seen == nullptr) return;
  const auto& array = ReadOrZero(metadata_.active_sensor_array_size, frame_id);
  auto& region = metadata_.scaler_crop_region[frame_id];
  // An earlier call for this frame may have left its result there.
  std::copy_n(*seen, 4, region);
  // Starting from the host's region keeps repeated calls for one frame from applying the
  // compensation on top of itself.
  StabilizeCropRegion({array[0], array[1]}, frame_size_, CropMargin(),
                      compensation, &region);
}

void WarpingNode::SwitchLogs(int64_t frame_id) {
  if (!properties_.debug) return;
  // An absent value counts as 0 and so ends a recording. The logs change only when the stream's
  // state does, not on every frame.
  const uint8_t stream_on = ReadOrZero(metadata_.video_stream_on, frame_id);
  if (stream_on == 1 && !logging_) {
    logs_.Open();
    logging_ = true;
  } else if (stream_on == 0 && logging_) {
    logs_.Close();
    logging_ = false;
  }
}

void WarpingNode::WriteLogs(int64_t frame_id,
                            const eis::FrameMetadata& params) {
  // A call that makes no mesh writes nothing, so a face-only call adds no lines for its frame.
  if (!logging_ || !MakesMesh(ToFilterMode(properties_.process))) return;
  {
    // The host may be adding gyro samples on another thread, so they are read under the mutex.
    absl::MutexLock lock(&intake_mutex_);
    logs_.WriteGyro(metadata_, frame_id);
  }
  logs_.WriteFaces(logged_faces_);
  logs_.WriteFrame(metadata_, params, frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
