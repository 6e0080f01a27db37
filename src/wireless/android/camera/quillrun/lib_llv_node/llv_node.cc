#include "wireless/android/camera/quillrun/lib_llv_node/llv_node.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstddef>
#include <limits>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/file_path.h"
#include "base/log.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Frame420;

const NodeRegistration<LlvNode> registration(QUILL_LOW_LIGHT_NODE);

// What the host sent for a frame, or null.
template <typename T, size_t N>
const T* ReadList(const common::DataSeries<T[N]>& series, int64_t frame_id) {
  const T(*const list)[N] = series.Read(frame_id);
  return list == nullptr ? nullptr : *list;
}

// The same, but leaves `value` alone if there is nothing.
template <typename T, typename Value>
void ReadInto(const common::DataSeries<T>& series, int64_t frame_id,
              Value* value) {
  if (const T* const sent = series.Read(frame_id)) *value = *sent;
}

void LogOtherSize(const char* source, const common::Vector2_32i& engine_size,
                  const common::Vector2_32i& size) {
  LOG(ERROR) << source
             << " dimension is not matched! orig_width = " << engine_size.x()
             << ", orig_height = " << engine_size.y()
             << ", new_width = " << size.x() << ", new_height = " << size.y();
}

}  // namespace

LlvNode::LlvNode() : has_ion_memory_(aion::Init() == 0) {
  RegisterFramePort("frame_in", &frame_in_);
  RegisterFramePort("frame_out", &frame_out_);
  RegisterProperty("displacement_map", &displacement_map_);
  RegisterNotes(&displacement_map_);

  RegisterProperty("persist.camera.llv.enable", &enable_, true);
  RegisterProperty("persist.camera.llv.mode", &mode_, LlvDebugOutput::kResult);
  RegisterProperty("persist.camera.llv.loadtuning", &load_tuning_, false);
  RegisterProperty("tuning_data", &tuning_data_);
  RegisterProperty("persist.camera.llv.debug", &debug_, 0);
  RegisterProperty("persist.camera.llv.fuse", &fuse_, FrameSelector::kWarn);
  RegisterProperty("thermal_fuse_threshold", &thermal_fuse_threshold_,
                   std::numeric_limits<float>::max());
  RegisterProperty("offline_process", &offline_process_, false);
  RegisterProperty("output_displacement_map", &output_displacement_map_, false);

  const std::pair<std::string_view, common::DataSeriesBase*> metadata[] = {
      {"camera_id", &metadata_.camera_id},
      {"noise_param", &metadata_.noise_param},
      {"active_sensor_array_size", &metadata_.active_sensor_array_size},
      {"sensor_crop_info", &metadata_.sensor_crop_info},
      {"lux_index", &metadata_.lux_index},
      {"exposure_time", &metadata_.exposure_time},
      {"total_gain", &metadata_.total_gain},
      {"digital_gain", &metadata_.digital_gain},
      {"white_balance_gains", &metadata_.white_balance_gains},
      {"color_correction_matrix", &metadata_.color_correction_matrix},
      {"gtm_lut_845", &metadata_.gtm_lut_845},
      {"gamma_lut_845", &metadata_.gamma_lut_845},
      {"lens_shading_map", &metadata_.lens_shading_map},
      {"sof_hal_timestamp", &metadata_.sof_hal_timestamp},
      {"noise_reduction_mode", &metadata_.noise_reduction_mode},
      {"sensor_frame_duration", &metadata_.sensor_frame_duration},
      {"ltm_curve_lut_845", &metadata_.ltm_curve_lut_845},
      {"ltm_scale_lut_845", &metadata_.ltm_scale_lut_845},
      {"eis_crop_margin", &metadata_.eis_crop_margin},
      {"eis_compensation_transform", &metadata_.eis_compensation_transform}};
  for (const auto& [name, series] : metadata) {
    RegisterMetadata(TagId(name), series);
  }

  events_.HookInvokeFunction(SingleSeriesConditions(&frame_in_, 0, 0),
                             [this](int64_t frame_id) { Process(frame_id); });
}

LlvNode::~LlvNode() { aion::Deinit(); }

void LlvNode::HALSetupFrameDimension(const FrameDimension* dims,
                                     uint32_t count) {
  Node::HALSetupFrameDimension(dims, count);
  const int32_t width = frame_in_.GetSideInfo("width");
  const int32_t height = frame_in_.GetSideInfo("height");
  const int32_t output_width = frame_out_.GetSideInfo("width");
  const int32_t output_height = frame_out_.GetSideInfo("height");
  if (width != output_width || height != output_height) {
    LOG(ERROR) << "HALSetFrameDimension I/O dimension is not matched! "
                  "input_width = "
               << width << ", input_height = " << height
               << ", output_width = " << output_width
               << ", output_height = " << output_height;
  }
  const common::Vector2_32i size = {width, height};
  if (engine_ != nullptr && engine_->frame_size() != size) {
    LogOtherSize("HALSetFrameDimension", engine_->frame_size(), size);
  }
  CreateEngine(width, height);
}

// The engine stays as it is. Frames of other sizes are only copied.
void LlvNode::CreateEngine(int32_t width, int32_t height) {
  if (tried_engine_ || width < 1 || height < 1) return;
  tried_engine_ = true;
  engine_ =
      llv::LlvEngine::Create(width, height, ReadTuning(), llv::k845Device);
  if (engine_ == nullptr) {
    LOG(ERROR) << "Cannot initialize Llv. Fallback to bypass mode.";
    return;
  }
  if (offline_process_[0]) LOG(WARNING) << "offline_process has no effect.";
  if (thermal_fuse_threshold_[0] != std::numeric_limits<float>::max()) {
    LOG(WARNING) << "thermal_fuse_threshold has no effect.";
  }
  const llv::DisplacementMapInfo& info = engine_->displacement_map_info();
  displacements_ = {info.map_width, info.map_height};
  displacement_map_.SetSideInfo("tile_size", info.tile_size);
  displacement_map_.SetSideInfo("width", info.map_width);
  displacement_map_.SetSideInfo("height", info.map_height);
}

// Empty for the engine's defaults.
std::string LlvNode::ReadTuning() const {
  if (*load_tuning_.Read(0)) {
    const std::string path =
        base::JoinPath(platform::CameraDataDir(), "llv/parameter.txt");
    LOG(INFO) << "Create Llv with tuning parameters: " << path;
    const auto text = pellux::ReadFileToVector(path);
    if (text) return std::string(text->begin(), text->end());
    LOG(ERROR) << "Cannot open " << path << ". Use default parameters.";
    return "";
  }
  const common::StringView* const text = tuning_data_.Read(0);
  if (text != nullptr && text->data != nullptr) {
    return std::string(text->data, text->length);
  }
  LOG(INFO) << "Create Llv with default parameters.";
  return "";
}

void LlvNode::HALCallProcessFrame(int64_t frame_id) {
  if (std::exchange(first_frame_, false)) {
    SetFrameSideInfo(&frame_in_, frame_id);
    SetFrameSideInfo(&frame_out_, frame_id);
  }
  ReportUnbound(frame_in_, frame_id, &is_unbound_);
  events_.MarkReady(&frame_in_, frame_id);
  events_.ProcessEvents();
}

void LlvNode::Process(int64_t frame_id) {
  const common::QuillFrame* const frame = frame_in_.Read(frame_id);
  if (frame == nullptr) {
    debug_output_.CloseFiles();
    return;
  }
  metadata_.KeepForFrame(frame_id);  // Also for a frame that is only copied.
  if (!HasEvenSize(*frame, frame_id, &is_odd_)) return;
  const std::optional<Frame420> input = Frame420::FromQuillFrame(*frame);
  const common::QuillFrame& result = frame_out_[frame_id];
  std::optional<Frame420> output = Frame420::FromQuillFrame(result);
  if (!input || !output) return;

  CreateEngine(input->y.width, input->y.height);
  debug_output_.StartFiles(debug_[0]);
  if (has_ion_memory_) InvalidateFrame(*frame);
  const bool written =
      FitsEngine(frame_id, input->y.Size()) && IsWorthDenoising(frame_id)
          ? Denoise(frame_id, *input, &*output)
          : input->CopyTo(&*output);
  if (!written) return;
  if (has_ion_memory_) FlushFrame(result);
  events_.MarkReady(&frame_out_, frame_id);
}

bool LlvNode::FitsEngine(int64_t frame_id,
                         const common::Vector2_32i& frame_size) {
  if (engine_ == nullptr) return false;
  const bool fits = frame_size == engine_->frame_size();
  if (has_other_size_.Check(frame_id, !fits)) {
    LogOtherSize("First frame", engine_->frame_size(), frame_size);
  }
  return fits;
}

bool LlvNode::IsWorthDenoising(int64_t frame_id) {
  FrameSelector::Timing timing;
  for (int i = 0; i < 3; ++i) {
    ReadInto(metadata_.sof_hal_timestamp, frame_id - i, &timing.start[i]);
  }
  ReadInto(metadata_.sensor_frame_duration, frame_id, &timing.duration);
  ReadInto(metadata_.noise_reduction_mode, frame_id,
           &timing.noise_reduction_mode);
  const FrameSelector::Decision decision =
      selector_.Select(frame_id, timing, fuse_[0]);
  if (decision.starts_video) engine_->RequestRestart();
  return decision.denoise && enable_[0];
}

void LlvNode::DescribeFrame(int64_t frame_id) {
  ReportMissing(frame_id, &noise_need_);
  ReportMissing(frame_id, &tone_need_);
  ReportMissing(frame_id, &stabilization_need_);
  if (const double* noise = ReadList(metadata_.noise_param, frame_id)) {
    engine_->SetNoiseParam(ReadOrZero(metadata_.camera_id, frame_id),
                           {noise[0], noise[1], noise[2], noise[3]});
  }

  llv::LlvEngine::FrameInfo info;
  info.frame_number = frame_id;
  llv::CaptureInfo& capture = info.capture;
  const auto& array = ReadOrZero(metadata_.active_sensor_array_size, frame_id);
  const auto& crop = ReadOrZero(metadata_.sensor_crop_info, frame_id);
  capture.crop = {array[0], array[1], crop[0], crop[1], crop[2], crop[3]};
  ReadInto(metadata_.lux_index, frame_id, &capture.lux_index);
  ReadInto(metadata_.total_gain, frame_id, &capture.total_gain);
  ReadInto(metadata_.digital_gain, frame_id, &capture.digital_gain);
  capture.wb_gains = ReadList(metadata_.white_balance_gains, frame_id);
  capture.ccm = ReadList(metadata_.color_correction_matrix, frame_id);
  capture.gamma = ReadList(metadata_.gamma_lut_845, frame_id);
  capture.lens_shading = ReadList(metadata_.lens_shading_map, frame_id);

  std::array<uint64_t, 64> gtm;
  if (const auto* entries = ReadList(metadata_.gtm_lut_845, frame_id)) {
    std::copy_n(entries, gtm.size(), gtm.begin());
    capture.gtm = gtm.data();
  }
  const uint32_t* const ltm_curve =
      ReadList(metadata_.ltm_curve_lut_845, frame_id);
  const uint32_t* const ltm_scale =
      ReadList(metadata_.ltm_scale_lut_845, frame_id);
  if (ltm_curve != nullptr && ltm_scale != nullptr) {
    capture.ltm_count = 64;
    capture.ltm_curve = reinterpret_cast<const int32_t*>(ltm_curve);
    capture.ltm_scale = reinterpret_cast<const int32_t*>(ltm_scale);
  }

  ReadInto(metadata_.eis_crop_margin, frame_id, &info.crop_margin);
  const std::vector<float>* const transform =
      metadata_.eis_compensation_transform.Read(frame_id);
  if (transform != nullptr && transform->size() == 9) {
    info.compensation_transform = transform->data();
  }
  engine_->SetFrameInfo(info);
}

bool LlvNode::Denoise(int64_t frame_id, const Frame420& input,
                      Frame420* output) {
  DescribeFrame(frame_id);
  debug_output_.TakeInput(mode_[0], metadata_, frame_id, input);
  if (output_displacement_map_[0]) {
    displacement_map_[frame_id] = displacements_.data;
  }

  const auto start = std::chrono::steady_clock::now();
  const bool written = engine_->Process(input, output, displacements_.data);
  const auto runtime = std::chrono::steady_clock::now() - start;
  selector_.AddRuntime(
      std::chrono::duration_cast<std::chrono::microseconds>(runtime).count());

  if (written) {
    debug_output_.TakeOutput(mode_[0], displacements_,
                             engine_->displacement_map_info().tile_size,
                             output);
  }
  return written;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
