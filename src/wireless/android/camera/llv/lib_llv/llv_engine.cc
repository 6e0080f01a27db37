/*
 * Denoises a video frame by frame: each frame is aligned to the previous one, then blended with
 * earlier results along the displacements found. Creation puts the JSON tuning over the device's
 * defaults, picks the image processor or the CPU as the route and allocates the displacement map.
 * SetFrameInfo() may note a break in the video, which the next Process() turns into a reset of
 * aligner and denoiser. When a step fails, Process() hands out the input, requests a restart and,
 * if the image processor was in use, moves to the CPU for good.
 */
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

#include <json/value.h>

#include <cstdlib>
#include <optional>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/common/json_utils.h"
#include "wireless/android/camera/llv/lib_align/align_ilk.h"
#include "wireless/android/camera/llv/lib_llv/visible_region.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// The level that has a pixel per tile.
constexpr int32_t kTileLevel = 4;
constexpr int32_t kTileSize = 1 << kTileLevel;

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
                  "parameters.";
    if (!error.empty()) LOG(ERROR) << error;
    return;
  }
  // Both sections are read before the results are combined, so a bad "align" does not keep
  // "denoise" from being loaded. A missing section is a null value here, which is why "{}" ends in
  // the error below while an empty text does not.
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
    // Replaces the whole array, not just its first entry. The optional holds a value, because
    // TryToCreate() has already returned for a device without one.
    align_param->ilk_tile_stride =
        AlignParam::ForDevice(device)->ilk_tile_stride;
  }
  // A route brings its aligner and denoiser together, and the constructor asks only
  // ipu_denoise_flag, so the two must agree. With just one of them set, both become false and the
  // CPU is used.
  if (align_param->ipu_align_flag != denoise_param->ipu_denoise_flag) {
    LOG(ERROR) << "ipu_align_flag and ipu_denoise_flag differ. Using neither.";
    align_param->ipu_align_flag = denoise_param->ipu_denoise_flag = false;
  }
}

}  // namespace

std::unique_ptr<LlvEngine> LlvEngine::Create(int32_t width, int32_t height,
                                             std::string_view tuning,
                                             Device device,
                                             const std::string& debug_path) {
  LOG(INFO) << "LlvCreateWithIdentifier";
  // For whoever offloads work to the DSP.
  setenv("ADSP_LIBRARY_PATH", "/vendor/lib/adsp_camera;/dsp", /*overwrite=*/1);
  std::unique_ptr<LlvEngine> engine =
      TryToCreate({width, height}, tuning, device, debug_path);
  if (engine == nullptr) LOG(ERROR) << "LlvCreateWithIdentifier failed.";
  return engine;
}

std::unique_ptr<LlvEngine> LlvEngine::TryToCreate(
    const common::Vector2_32i& frame_size, std::string_view tuning,
    Device device, const std::string& debug_path) {
  std::optional<AlignParam> align_param = AlignParam::ForDevice(device);
  if (!align_param) return nullptr;
  DenoiseParam denoise_param(device);
  LoadTuning(tuning, device, &*align_param, &denoise_param);
  // Comes after the tuning, which can change the parameters that the size is checked against.
  if (!AlignILK::CheckInputSize(*align_param, frame_size.x(), frame_size.y())) {
    LOG(ERROR) << "Align create failed.";
    return nullptr;
  }
  if (align_param->enable_hvx) LOG(WARNING) << "enable_hvx has no effect.";
  if (!denoise_param.use_iir) LOG(WARNING) << "use_iir has no effect.";

  std::unique_ptr<LlvEngine> engine(new LlvEngine(
      *align_param, denoise_param, frame_size, device, debug_path));
  return engine->displacements_.data == nullptr ? nullptr : std::move(engine);
}

LlvEngine::LlvEngine(const AlignParam& align_param,
                     const DenoiseParam& denoise_param,
                     const common::Vector2_32i& frame_size, Device device,
                     const std::string& debug_path)
    : align_param_(align_param),
      denoise_param_(denoise_param),
      frame_size_(frame_size),
      noise_model_(frame_size.x(), frame_size.y(), device) {
  if (denoise_param_.ipu_denoise_flag) {
    route_ =
        MakeIpuRoute(align_param_, denoise_param_, frame_size_, debug_path);
  }
  is_on_ipu_ = route_ != nullptr;
  if (is_on_ipu_) {
    LOG(INFO) << "Use IPU denoiser.";
  } else {
    UseCpu(debug_path);
  }
  const Align& aligner = route_->aligner();
  // UseCpu() does not make this map again when it replaces the route later, so the aligners of
  // both routes have to work with the same layout.
  alignment_map_ = aligner.CreateAlignmentMap(frame_size.x(), frame_size.y());
  LOG(INFO) << "LlvQueryDisplacementMap";
  if (!aligner.QueryDisplacementMapInfo(frame_size.x(), frame_size.y(),
                                        &map_info_) ||
      !memory_.Allocate(map_info_.map_width, map_info_.map_height,
                        &displacements_)) {
    LOG(ERROR) << "The engine has no memory.";
  }
}

LlvEngine::~LlvEngine() {
  LOG(INFO) << "LlvDestroy";
  // No member is destroyed yet, so the route can still report, and gpu_library_, which goes last,
  // is still loaded for the pool.
  route_->aligner().ReportTimers();
  GpuLlvResetBufferPool();
  LOG(INFO) << "llv_obj deleted.";
}

void LlvEngine::UseCpu(const std::string& debug_path) {
  is_on_ipu_ = false;
  route_ = nullptr;  // Its memory may be needed.
  route_ = MakeCpuRoute(align_param_, denoise_param_, frame_size_, debug_path);
  LOG(INFO) << "Use CPU+GPU denoiser.";
}

void LlvEngine::SetNoiseParam(int32_t camera_id,
                              const std::array<double, 4>& noise_param) {
  noise_model_.SetNoiseParam(camera_id, noise_param);
}

void LlvEngine::SetFrameInfo(const FrameInfo& info) {
  // A few frames may be missing.
  constexpr int64_t kMaxStep = 3;
  // last_frame_number_ starts at -1, so a video that begins with frame 0 has step 1 and needs no
  // restart. A repeated number gives 0 and a lower one a negative step, and both count as a new
  // video.
  const int64_t step = info.frame_number - last_frame_number_;
  last_frame_number_ = info.frame_number;
  if (step < 1 || step > kMaxStep) {
    LOG(INFO) << "zenv_llv restart triggered.";
    RequestRestart();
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
  // Also done after a failure: if the alignment failed, the caller gets zero motion with kNoMatch
  // in each tile.
  if (displacement_map != nullptr) {
    DenoisingRoute::Displacements packed(displacement_map, displacements_.width,
                                         displacements_.height);
    displacements_.CopyTo(&packed);
  }
  if (denoised) return true;
  restart_pending_ = true;
  GpuLlvWaitFinish();  // It may still be at work on any of this.
  // A frame of another size fails on the CPU, too, so it is no reason to give up the image
  // processor.
  if (is_on_ipu_ && input.y.Size() == frame_size_ &&
      output->y.Size() == frame_size_) {
    LOG(ERROR) << "The image processor failed.";
    UseCpu(/*debug_path=*/"");
  }
  return input.CopyTo(output);
}

bool LlvEngine::AlignToPrevious(const common::Frame420& frame) {
  // Aligner and denoiser must forget the same frames, or the displacements would lead into a frame
  // that the denoiser does not hold.
  if (std::exchange(restart_pending_, false)) {
    route_->aligner().Reset();
    route_->denoiser().Reset();
  }
  if (!route_->aligner().CalcAlignmentMap(frame.y, &alignment_map_)) {
    displacements_.Fill({0, 0, AlignmentMapEntry::kNoMatch});
    return false;
  }
  ConvertAlignmentMap(alignment_map_, &displacements_);
  // The alignment above still has to run, since the denoiser shares the pyramids it builds. Weight
  // 1 stands for the best match.
  if (denoise_param_.skip_motion_compensation) displacements_.Fill({0, 0, 1});
  return true;
}

bool LlvEngine::Denoise(const common::Frame420& input,
                        common::Frame420* output) {
  // Needs the alignment of this frame, which provides the Gaussian level. The update changes
  // denoise_param_, so the denoiser gets the parameters only afterwards.
  noise_model_.UpdateNoiseProfile(route_->GaussianLevel(kTileLevel),
                                  &denoise_param_);
  route_->denoiser().UpdateParameters(denoise_param_);
  if (route_->Denoise(input, displacements_, noise_model_.noise_profile(),
                      output)) {
    return true;
  }
  LOG(ERROR) << "denoiser doesn't write out";
  return false;
}

}  // namespace llv
}  // namespace wireless_android_camera
