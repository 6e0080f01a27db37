/*
 * Passes gyro and lens samples on to the EIS manager as they arrive, and has it compute a warp for
 * each frame from the frame's timing and crop. Samples come in through HALSendDataToQuillNode,
 * frames through HALCallProcessFrame, and results return through ResultWriter::OnResult into the
 * metadata that the host reads. A frame that cannot be stabilised gets the previous grid or a
 * plain one. Both threads share the metadata under intake_mutex_, which must be free while the
 * manager works on a frame. The manager itself exists only once a valid frame size is known.
 */
#include "wireless/android/camera/quillrun/lib_eis_node/eis_node.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::HomographyTransform;

const NodeRegistration<EisNode> registration(QUILL_STABILIZER_NODE);

template <typename T>
int64_t BaseId(const common::DataSeries<T>& series) {
  common::DataInterface* const interface = series.GetDataInterface();
  return interface->get_base_id(interface);
}

// The time for a frame must never be all the time there is.
int64_t CheckedTimeBudget(int64_t budget_ms) {
  // Ten seconds is the most a frame may wait: 10000 passes unchanged, 10001 becomes 0.
  constexpr int64_t kMaxBudgetMs = 10000;
  if (budget_ms <= kMaxBudgetMs) return budget_ms;
  LOG(ERROR) << "Impossible time budget of " << budget_ms
             << " ms. Not waiting for samples.";
  return 0;
}

}  // namespace

EisNode::EisNode() {
  RegisterFramePort("frame_in", &frame_in_);
  const std::pair<std::string_view, common::DataSeriesBase*> series[] = {
      {"realtime_grid_transform", &metadata_.realtime_grid_transform},
      {"eis_compensation_transform", &metadata_.eis_compensation_transform},
      {"soe_aligned_timestamp", &metadata_.soe_aligned_timestamp},
      {"soe_hal_timestamp", &metadata_.soe_hal_timestamp},
      {"rolling_shutter_skew", &metadata_.rolling_shutter_skew},
      {"exposure_time", &metadata_.exposure_time},
      {"sensor_width_mm", &metadata_.sensor_width_mm},
      {"focal_length_mm", &metadata_.focal_length_mm},
      {"sensor_crop_info", &metadata_.sensor_crop_info},
      {"active_sensor_array_size", &metadata_.active_sensor_array_size},
      {"sensor_binning_factor", &metadata_.sensor_binning_factor},
      {"lens_vcm_position", &metadata_.lens_vcm_position},
      {"camera_id", &metadata_.camera_id},
      {"video_stabilization_mode", &metadata_.video_stabilization_mode},
      {"video_stream_on", &metadata_.video_stream_on},
      {"time_budget_in_ms", &metadata_.time_budget_in_ms},
      {"gyro_azimuth", &metadata_.gyro_azimuth},
      {"gyro_pitch", &metadata_.gyro_pitch},
      {"gyro_roll", &metadata_.gyro_roll},
      {"gyro_timestamp", &metadata_.gyro_timestamp},
      {"gyro_arrival_timestamp", &metadata_.gyro_arrival_timestamp},
      {"ois_x_readout", &metadata_.ois_x_readout},
      {"ois_y_readout", &metadata_.ois_y_readout},
      {"ois_timestamp", &metadata_.ois_timestamp}};
  // The series are registered by address, so metadata_ has to stay in place as long as the node
  // lives.
  for (const auto& [name, one] : series) RegisterMetadata(TagId(name), one);
  RegisterConstant(TagId("eis_crop_margin"), &metadata_.eis_crop_margin);
  // These counts have no tag: the node fills them in itself when it takes samples.
  RegisterNotes(&metadata_.gyro_sample_count);
  RegisterNotes(&metadata_.ois_sample_count);
  // No property is set yet, so this is the ratio for kVideoDevice.
  metadata_.eis_crop_margin[0] = FilterParams().cropping_ratio;
}

void EisNode::HALSetupFrameDimension(const FrameDimension* dims,
                                     uint32_t count) {
  // The base class has to see the dimensions first, since the port is asked for them right after.
  // If they are not positive, no manager is made here and HALCallProcessFrame tries again with the
  // size of the frame itself.
  Node::HALSetupFrameDimension(dims, count);
  CreateManager(frame_in_.GetSideInfo("width"),
                frame_in_.GetSideInfo("height"));
}

void EisNode::HALCallProcessFrame(int64_t frame_id) {
  if (const common::QuillFrame* const frame = frame_in_.Read(frame_id)) {
    CreateManager(frame->width[0], frame->height[0]);
  }
  {
    absl::MutexLock lock(&intake_mutex_);
    // The identity, set in advance because the fallbacks store only a grid. It stays unless
    // OnResult replaces it.
    metadata_.eis_compensation_transform[frame_id] = {1, 0, 0, 0, 1,
                                                      0, 0, 0, 1};
    // Has to come before the metadata is read below, so that values sent only for an earlier frame
    // are found for this one.
    metadata_.KeepForFrame(frame_id);
  }
  const uint32_t* const camera_id = metadata_.camera_id.Read(frame_id);
  const uint32_t* const mode =
      metadata_.video_stabilization_mode.Read(frame_id);
  std::optional<eis::FrameMetadata> frame;
  ReportMissing(frame_id, &kind_need_);
  if (camera_id != nullptr && mode != nullptr) {
    // Also made when the frame will not be stabilised, since the debug log gets it too.
    frame = GetFrameMetadata(metadata_, frame_id, lens_delay_);
    Stabilize(frame_id, *camera_id, *mode, frame);
  } else {
    LOG(ERROR) << "EIS camera_id_ and stabilization_mode_ is not found for "
                  "frame "
               << frame_id
               << ", camera_id_ base = " << BaseId(metadata_.camera_id)
               << ", stabilization_mode_ base = "
               << BaseId(metadata_.video_stabilization_mode);
    RepeatLastGrid(frame_id);
  }

  if (debug_ != 0) {
    debug_logs_.FollowVideoStream(
        ReadLatest(metadata_.video_stream_on, frame_id));
  }
  // The log reads samples and results, which the other thread may be writing.
  absl::MutexLock lock(&intake_mutex_);
  debug_logs_.Write(metadata_, frame_id, frame);
}

// Another camera, a missing manager and mode 0 all end in the default grid. Only a frame that
// should be stabilised but lacks data repeats the last grid, as a sudden jump to the default would
// show in the video.
void EisNode::Stabilize(int64_t frame_id, uint32_t camera_id, uint32_t mode,
                        const std::optional<eis::FrameMetadata>& frame) {
  eis::EisManager* const stabilizer = manager();
  if (camera_id != eis::kRearCamera) {
    LOG(WARNING) << "EIS node does not support current camera " << camera_id;
  } else if (stabilizer == nullptr) {
    LOG(WARNING) << "EIS manager is not set yet. Returning default mesh.";
  } else if (mode != 0) {
    // Reported only here, because the consequences that these messages name do not apply to frames
    // that get the default grid.
    ReportMissing(frame_id, &view_need_);
    ReportMissing(frame_id, &detail_need_);
    if (frame.has_value()) {
      RunManager(frame_id, *frame, stabilizer);
    } else {
      RepeatLastGrid(frame_id);
    }
    // Going on would overwrite the grid just stored with the default one.
    return;
  }
  StoreGrid(frame_id, DefaultGrid(frame_id));
}

void EisNode::RunManager(int64_t frame_id, eis::FrameMetadata frame,
                         eis::EisManager* stabilizer) {
  // What is not recorded may follow the camera more closely.
  const bool recording = ReadLatest(metadata_.video_stream_on, frame_id) == 1;
  stabilizer->motion_filter()->SetStabilizationStrength(recording ? 1 : 0.8f);
  const auto& array = ReadLatest(metadata_.active_sensor_array_size, frame_id);
  stabilizer->SetActiveArraySize(array[0], array[1]);
  // Both sizes are in pixels of the array. Binned pixels were already counted several times, so a
  // crop 2016 wide with a binning of 2 arrives here as 4032.
  stabilizer->SetCropRegionSize(frame.crop_window_width,
                                frame.crop_window_height);
  // OnResult stores its results by frame id, so the manager must know the frame by the host's
  // number.
  frame.frame_index = frame_id;
  // There is no image, hence the empty first argument and no motion estimation. intake_mutex_ must
  // not be held here: the samples that this call may wait for need it to get in, and OnResult
  // locks it as well.
  stabilizer->ProcessFrame(
      {}, frame, /*skip_motion_estimation=*/true,
      CheckedTimeBudget(ReadLatest(metadata_.time_budget_in_ms, frame_id)));
  // Samples may have come in the meantime.
  ReportMissing(frame_id, &gyro_need_);
  ReportMissing(frame_id, &lens_need_);
  ReportHold(frame_id, frame, stabilizer->motion_filter()->IsHolding());
}

void EisNode::ReportHold(int64_t frame_id, const eis::FrameMetadata& frame,
                         bool is_holding) {
  // Keeps a hold that lasts for many frames from filling the log.
  if (!is_holding_.Check(frame_id, is_holding)) return;
  const eis::MotionFilteringParams params = FilterParams();
  // Counted from the middle of the exposure of the crop's first row. With a readout of 22.5 ms the
  // last row follows 22.5 ms later. Looking ahead instead aims at the middle row, 11.25 ms later,
  // of the frame that is num_lookahead_frames further on.
  const int64_t needed_ns =
      params.method == eis::kLookAhead
          ? frame.readout_duration_ns / 2 +
                params.num_lookahead_frames * eis::kFrameIntervalNs
          : frame.readout_duration_ns;
  // The newest time is -1 if the manager has not accepted any sample so far.
  LOG(WARNING) << "Frame " << frame_id
               << " keeps the last mesh. It needs gyro samples until "
               << frame.gyro_timestamp_ns + needed_ns
               << " ns, but they came until " << newest_gyro_ns_ << " ns.";
}

void EisNode::ResultWriter::OnResult(int64_t frame_id,
                                     const HomographyTransform& compensation,
                                     const eis::VertexGrid& mesh) {
  if (mesh.num_cols() == 0) {  // The manager was busy.
    return node_->StoreGrid(frame_id, node_->DefaultGrid(frame_id));
  }
  std::vector<float> grid;
  // Has to come before the lock below: MeshScale locks intake_mutex_ itself by way of CropMargin,
  // and the mutex cannot be locked twice by one thread.
  const float scale = node_->MeshScale(frame_id);
  if (scale == 1) {
    VertexGridToGridTransform(mesh, &grid);
  } else {
    // The mesh belongs to the manager and is const, so only a copy can be scaled.
    eis::VertexGrid scaled_mesh = mesh;
    scaled_mesh.ScaleAroundCenter(scale);
    VertexGridToGridTransform(scaled_mesh, &grid);
  }
  absl::MutexLock lock(&node_->intake_mutex_);
  node_->metadata_.realtime_grid_transform[frame_id] = std::move(grid);
  node_->metadata_.eis_compensation_transform[frame_id].assign(
      compensation.Values().begin(), compensation.Values().end());
}

float EisNode::MeshScale(int64_t frame_id) const {
  const uint32_t* const mode =
      metadata_.video_stabilization_mode.Read(frame_id);
  // Without a mode there is nothing to compare with, and the mesh keeps its size.
  if (mode == nullptr) return 1;
  return CropScaleFactor(stabilization_mode_, *mode, CropMargin(), true);
}

float EisNode::CropMargin() const {
  // The host may send a new margin from the other thread at the same time.
  absl::MutexLock lock(&intake_mutex_);
  return metadata_.CropMargin(FilterParams().cropping_ratio);
}

// Locks intake_mutex_ on the way through MeshScale, so callers must have released it.
std::vector<float> EisNode::DefaultGrid(int64_t frame_id) const {
  return MarginGridTransform(ForwardMeshScale(MeshScale(frame_id)));
}

// Looks back by one frame only, but that is enough for a run of bad frames, as each stores what it
// repeats: if 7 and 8 fail, 7 takes the grid of 6 and 8 takes the same one from 7.
void EisNode::RepeatLastGrid(int64_t frame_id) {
  std::vector<float> grid;
  {
    // Released at the end of this block, before DefaultGrid and StoreGrid lock it again.
    absl::MutexLock lock(&intake_mutex_);
    const std::vector<float>* const last =
        metadata_.realtime_grid_transform.Read(frame_id - 1);
    // Copied, since the vector may be replaced once the lock is gone.
    if (last != nullptr) grid = *last;
  }
  if (!grid.empty()) {
    LOG(ERROR) << "EIS fallback: repeating previous result.";
  } else {
    LOG(ERROR) << "EIS fallback: apply identity result.";
    grid = DefaultGrid(frame_id);
  }
  StoreGrid(frame_id, std::move(grid));
}

void EisNode::StoreGrid(int64_t frame_id, std::vector<float> grid) {
  absl::MutexLock lock(&intake_mutex_);
  metadata_.realtime_grid_transform[frame_id] = std::move(grid);
}

bool EisNode::HALSendDataToQuillNode(uint32_t tag_id, int32_t type_code,
                                     uint32_t count, uint32_t offset,
                                     int64_t frame_id, const void* data) {
  // Held across storing and passing on, so that samples reach the manager in the order in which
  // they came.
  absl::MutexLock lock(&intake_mutex_);
  if (!Node::HALSendDataToQuillNode(tag_id, type_code, count, offset, frame_id,
                                    data)) {
    return false;
  }
  // Added in 64 bits, as the sum of two uint32_t could wrap around: 4294967295 + 1 would become 0.
  const uint64_t end = uint64_t{offset} + count;
  // Samples leave as soon as nothing of them is missing.
  if (metadata_.gyro_parts.AreCompleteWith(tag_id, offset, frame_id)) {
    SendGyroSamples(offset, end, frame_id);
  } else if (metadata_.lens_parts.AreCompleteWith(tag_id, offset, frame_id)) {
    SendLensOffsets(offset, end, frame_id);
  }
  return true;
}

bool EisNode::HALReceiveDataFromQuillNode(uint32_t tag_id, int32_t type_code,
                                          uint32_t count, uint32_t offset,
                                          int64_t frame_id, void* data) {
  absl::MutexLock lock(&intake_mutex_);
  return Node::HALReceiveDataFromQuillNode(tag_id, type_code, count, offset,
                                           frame_id, data);
}

void EisNode::SendGyroSamples(uint64_t begin, uint64_t end, int64_t frame_id) {
  eis::EisManager* const stabilizer = manager();
  if (stabilizer == nullptr) return;
  const uint32_t* const camera_id = metadata_.camera_id.Read(frame_id);
  // Not knowing the camera does not stop the samples, because a gap in them would harm later
  // frames too.
  if (camera_id == nullptr) {
    LOG(WARNING) << "Camera id is unknown! Using default RearCameraZero.";
  }
  constexpr uint32_t kDefaultCamera = eis::kRearCamera;
  const uint32_t camera = camera_id == nullptr ? kDefaultCamera : *camera_id;
  for (eis::GyroSample& sample :
       metadata_.TakeSamples(begin, end, frame_id, camera)) {
    // Orientations are sums, which one such value would spoil for good.
    if (!std::isfinite(sample.x + sample.y + sample.z)) continue;
    if (check_tripod_ != 0) {
      // The detector gets the values before they are set to 0, or it could not notice that the
      // camera moves again. The zeroed sample is still sent, so that the manager sees time go on.
      tripod_detector_.Update({sample.x, sample.y, sample.z});
      if (tripod_detector_.in_tripod_mode()) sample.x = sample.y = sample.z = 0;
    }
    // Only accepted samples count. The value is atomic because ReportHold reads it on the thread
    // that processes frames.
    if (stabilizer->AddGyroSample(sample)) newest_gyro_ns_ = sample.timestamp;
  }
}

void EisNode::SendLensOffsets(uint64_t begin, uint64_t end, int64_t frame_id) {
  eis::EisManager* const stabilizer = manager();
  if (stabilizer == nullptr) return;
  const auto& x = ReadOrZero(metadata_.ois_x_readout, frame_id);
  const auto& y = ReadOrZero(metadata_.ois_y_readout, frame_id);
  const auto& timestamp = ReadOrZero(metadata_.ois_timestamp, frame_id);
  // The arrays hold kMaxSamples values each, so the loop must stop there whatever count was sent.
  end = std::min<uint64_t>(end, EisMetadata::kMaxSamples);
  for (uint64_t i = begin; i < end; ++i) {
    if (!std::isfinite(x[i] + y[i])) continue;
    stabilizer->AddLensOffsetSample({x[i], y[i], timestamp[i]});
  }
  // Counts places in the arrays, including samples skipped above: 3 samples at offset 4 make 7.
  metadata_.ois_sample_count[frame_id] = end;
}

bool EisNode::HALSetProperty(std::string_view name, int32_t type_code,
                             uint32_t count, uint32_t /*offset*/,
                             const void* data) {
  if (properties_.Set(name, type_code, count, data)) return true;
  // A known name that fails has a wrong type or count or no usable data, which is worth a warning.
  // An unknown one is just refused.
  if (properties_.Has(name)) LOG(WARNING) << "Failed to set property " << name;
  return false;
}

bool EisNode::HALGetProperty(std::string_view name, int32_t type_code,
                             uint32_t count, uint32_t /*offset*/, void* data) {
  return properties_.Get(name, type_code, count, data);
}

// Looked up anew at each call, whereas the manager keeps the parameters it was made with. The
// property therefore has to be set before the frame size.
eis::MotionFilteringParams EisNode::FilterParams() const {
  return eis::GetMotionFilteringParams(is_4k_video_ != 0 ? eis::k4kVideoDevice
                                                         : eis::kVideoDevice);
}

// The pointer may be used after the lock is released, since a manager, once made, is not replaced.
eis::EisManager* EisNode::manager() {
  absl::MutexLock lock(&manager_mutex_);
  return manager_.get();
}

void EisNode::CreateManager(int32_t width, int32_t height) {
  absl::MutexLock lock(&manager_mutex_);
  // The first valid size wins. Later calls, one for each frame that has a buffer, change nothing.
  if (manager_ != nullptr || width <= 0 || height <= 0) return;
  // The manager gets a pointer to result_writer_, which is declared before manager_ and so is
  // destroyed after it.
  manager_ = std::make_unique<eis::EisManager>(eis::CameraInfo(), width, height,
                                               eis::FastKLTParams(),
                                               FilterParams(), &result_writer_);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
