#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

#include <json/value.h>

#include <optional>
#include <utility>
#include <vector>

#include "base/log.h"
#include "wireless/android/camera/common/json_utils.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/align_ilk.h"
#include "wireless/android/camera/llv/lib_llv/visible_region.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// The level that has a pixel per tile.
constexpr int32_t kTileLevel = 4;
constexpr int32_t kTileSize = 1 << kTileLevel;

// How the aligner wants to know who reads a level.
constexpr int32_t kUnread = -1;
constexpr int32_t kReadByCpu = 0;
constexpr int32_t kReadByGpu = 1;

void LoadTuning(std::string_view text, Device device, AlignParam* align_param,
                DenoiseParam* denoise_param) {
  if (text.empty()) {
    LOG(INFO) << "Use default parameters";
    return;
  }
  std::string error;
  const Json::Value tuning = common::ParseJsonObject(std::string(text), &error);
  if (tuning.isNull()) {
    LOG(ERROR) << "The input is not a valid json string. Using default "
                  "parameters. "
               << error;
    return;
  }
  const bool has_align = align_param->Load(tuning["align"]);
  const bool has_denoise = denoise_param->Parse(tuning["denoise"]);
  if (has_align && has_denoise) {
    LOG(INFO) << "Successfully parse all parameters.";
  } else {
    LOG(ERROR) << "Cannot parse all parameters in \n" << text;
    LOG(ERROR) << "Some (or all) parameters will have default values.";
  }

  // What the sections cannot know of each other.
  if (align_param->ilk_tile_stride[0] != kTileSize) {
    LOG(ERROR) << "The denoiser has tiles of " << kTileSize << " pixels, not "
               << align_param->ilk_tile_stride[0]
               << ". Using default ilk_tile_stride.";
    align_param->ilk_tile_stride =
        AlignParam::ForDevice(device)->ilk_tile_stride;
  }
  if (align_param->ipu_align_flag != denoise_param->ipu_denoise_flag) {
    LOG(ERROR) << "ipu_align_flag and ipu_denoise_flag differ. Using neither.";
    align_param->ipu_align_flag = denoise_param->ipu_denoise_flag = false;
  }
}

// Steps of the GPU that make the Laplacian levels by themselves spare the
// aligner the work.
void ShareLaplaceWork(const DenoiseParam& denoise_param,
                      AlignParam* align_param) {
  if (!IsGpuLlvAvailable()) return;
  align_param->build_laplace_pyramid =
      !denoise_param.gpu_lap_down_denoise_pyr_down;
  align_param->laplace_gpu_memory =
      denoise_param.gpu_lap_down_denoise_pyr_down ||
      denoise_param.gpu_lap_denoise_pyr_down;
}

// Tells which processors do the work, and what the tuning asks for in vain.
void LogRoute(const AlignParam& align_param,
              const DenoiseParam& denoise_param) {
  LOG(INFO) << "Use CPU+GPU denoiser.";
  if (denoise_param.ipu_denoise_flag) {
    LOG(WARNING) << "ipu_align_flag and ipu_denoise_flag have no effect.";
  }
  if (align_param.enable_hvx) LOG(WARNING) << "enable_hvx has no effect.";
  if (!denoise_param.use_iir) LOG(WARNING) << "use_iir has no effect.";
}

}  // namespace

std::unique_ptr<LlvEngine> LlvEngine::Create(int32_t width, int32_t height,
                                             std::string_view tuning,
                                             Device device,
                                             const std::string& debug_path) {
  std::optional<AlignParam> align_param = AlignParam::ForDevice(device);
  if (!align_param) return nullptr;
  DenoiseParam denoise_param(device);
  LoadTuning(tuning, device, &*align_param, &denoise_param);

  auto gpu_library = std::make_unique<GpuLibrary>();
  ShareLaplaceWork(denoise_param, &*align_param);
  std::unique_ptr<Align> aligner =
      AlignILK::Create(*align_param, width, height, debug_path);
  if (aligner == nullptr) {
    LOG(ERROR) << "Align create failed.";
    return nullptr;
  }
  std::unique_ptr<LlvEngine> engine(
      new LlvEngine(std::move(gpu_library), std::move(aligner), *align_param,
                    denoise_param, width, height, device));
  if (engine->displacements_.data == nullptr) {
    LOG(ERROR) << "The engine has no memory.";
    return nullptr;
  }
  LogRoute(*align_param, denoise_param);
  return engine;
}

LlvEngine::LlvEngine(std::unique_ptr<GpuLibrary> gpu_library,
                     std::unique_ptr<Align> aligner,
                     const AlignParam& align_param,
                     const DenoiseParam& denoise_param, int32_t width,
                     int32_t height, Device device)
    : gpu_library_(std::move(gpu_library)),
      aligner_(std::move(aligner)),
      use_gauss3x3_(align_param.use_gauss3x3 > 0),
      denoise_param_(denoise_param),
      denoiser_(denoise_param),
      noise_model_(width, height, device),
      alignment_map_(aligner_->CreateAlignmentMap(width, height)) {
  if (!aligner_->QueryDisplacementMapInfo(width, height, &map_info_) ||
      !memory_.Allocate(map_info_.map_width, map_info_.map_height,
                        &displacements_)) {
    return;
  }
  TellAlignerWhatGpuReads();
}

LlvEngine::~LlvEngine() {
  aligner_->ReportTimers();
  GpuLlvResetBufferPool();
}

// The aligner sees to it that each processor gets the levels that it reads.
void LlvEngine::TellAlignerWhatGpuReads() {
  const int32_t levels = denoiser_.pyramid_levels();
  std::vector<int32_t> laplace(kTileLevel, kUnread);
  std::vector<int32_t> next_gauss(kTileLevel, kUnread);
  for (int32_t level = 0; level < levels; ++level) {
    laplace[level] = denoiser_.FiltersOnGpu(level) ? kReadByGpu : kReadByCpu;
    if (denoise_param_.gpu_lap_down_denoise_pyr_down) {
      next_gauss[level] = kReadByGpu;
    }
  }
  next_gauss[levels - 1] = kReadByCpu;      // The top.
  next_gauss[kTileLevel - 1] = kReadByCpu;  // For the noise.
  aligner_->SetGpuLevelFlags(laplace, next_gauss);
}

void LlvEngine::SetNoiseParam(int32_t camera_id,
                              const std::array<double, 4>& noise_param) {
  noise_model_.SetNoiseParam(camera_id, noise_param);
}

void LlvEngine::SetFrameInfo(const FrameInfo& info) {
  // A few frames may be missing.
  constexpr int64_t kMaxStep = 3;
  const int64_t step = info.frame_number - last_frame_number_;
  last_frame_number_ = info.frame_number;
  if (step < 1 || step > kMaxStep) {
    LOG(INFO) << "zenv_llv restart triggered.";
    restart_pending_ = true;
    noise_model_.Restart();
  }

  CaptureInfo capture = info.capture;
  if (info.compensation_transform != nullptr) {
    capture.crop = VisibleRegion(capture.crop, info.crop_margin,
                                 info.compensation_transform);
  }
  noise_model_.SetCaptureInfo(capture);
}

bool LlvEngine::Process(const common::Frame420& input, common::Frame420* output,
                        int16_t* displacement_map) {
  const bool denoised = AlignToPrevious(input) && Denoise(input, output);
  if (displacement_map != nullptr) {
    Displacements packed(displacement_map, displacements_.width,
                         displacements_.height);
    displacements_.CopyTo(&packed);
  }
  return denoised || input.CopyTo(output);
}

bool LlvEngine::AlignToPrevious(const common::Frame420& frame) {
  if (std::exchange(restart_pending_, false)) {
    aligner_->Reset();
    denoiser_.Reset();
  }
  if (!aligner_->CalcAlignmentMap(frame.y, &alignment_map_)) {
    displacements_.Fill({0, 0, AlignmentMapEntry::kNoMatch});
    return false;
  }
  ConvertAlignmentMap(alignment_map_, &displacements_);
  if (denoise_param_.skip_motion_compensation) displacements_.Fill({0, 0, 1});
  return true;
}

bool LlvEngine::Denoise(const common::Frame420& input,
                        common::Frame420* output) {
  const AlignmentPyramids& pyramids = aligner_->pyramids();
  noise_model_.UpdateNoiseProfile(*pyramids.CurrentGaussianLevel(kTileLevel),
                                  &denoise_param_);
  denoiser_.UpdateParameters(denoise_param_);
  VideoDenoisingReference::DisplacementMap displacement_map =
      common::PlaneBuffer(displacements_);
  return denoiser_.ProcessFrame(
      &input, &displacement_map, noise_model_.noise_profile(),
      &pyramids.laplace_pyramid(), &pyramids.gauss_pyramid(),
      pyramids.CurrentGaussianLevel(denoiser_.pyramid_levels()), use_gauss3x3_,
      output);
}

}  // namespace llv
}  // namespace wireless_android_camera
