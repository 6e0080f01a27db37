/*
 * Denoises a video by filtering each frame against the denoised result of the frame before.
 * ProcessFrame checks its arguments and bundles them in a Job; Prepare allocates the buffers at
 * the first frame; StartVideo then stores a frame as the first reference, and Denoise handles
 * those that follow. Denoise filters the coarsest Gaussian level, then the Laplacian levels from
 * coarse to fine, collapses them into the output's luma and goes on to chroma. Only when all of
 * this has succeeded do the new planes change places with the previous ones. CPU and GPU steps
 * share planes, so cache flushes, invalidations and waits stand between them.
 */
#include "wireless/android/camera/llv/lib_denoise/video_denoising_pyramid_fast.h"

#include <HalideBuffer.h>

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/half_float.h"
#include "base/log.h"
#include "halide_runtime/pipeline_threads.h"
#include "llv_pipelines/pyramid.h"
#include "llv_pipelines/wiener_filters.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::PlaneBuffer;
using common::ScopedTimer;

constexpr int32_t kTileSize = 16;
// Chroma has half the luma's width and height, so a tile of 8 covers the same part of the picture
// as a luma tile of 16.
constexpr int32_t kUvTileSize = kTileSize / 2;

constexpr int32_t kBadParameter = -1;  // Beside Halide's error codes.

// Chroma planes are padded, too, but nothing is known of the padding.
common::Plane<uint8_t, 2> VisiblePart(const common::Plane<uint8_t, 2>& padded,
                                      const common::Plane<uint8_t, 2>& frame) {
  // The part is a view into the memory of `padded`: StartVideo fills previous_uv_ through it. A
  // frame larger than the padded plane ends the process here.
  common::Plane<uint8_t, 2> part;
  CHECK(padded.SubPlane(0, 0, frame.width, frame.height, &part));
  return part;
}

// Gives every stage of a frame as many of the pipelines' threads as the
// parameters say. The runtime follows when there are fewer by now; it never
// stops any.
class StageThreads {
 public:
  explicit StageThreads(const std::vector<int32_t>& num_threads)
      : num_threads_(num_threads) {
    // An empty list, or one of zeros, leaves threads_ unset. Enter then does nothing, the number
    // of threads stays as it was, and EntryOrLast is not asked about an empty list.
    if (std::any_of(num_threads.begin(), num_threads.end(),
                    [](int32_t number) { return number != 0; })) {
      threads_.emplace(0);
    }
  }

  void Enter(int32_t stage) {
    if (threads_) threads_->Use(EntryOrLast(num_threads_, stage));
  }

 private:
  // Must outlive this object. FilterLuma passes a list of param_, which does.
  const std::vector<int32_t>& num_threads_;
  std::optional<halide_runtime::PipelineThreads> threads_;
};

}  // namespace

// Members are initialized in the order of their declaration, not of this list. gpu_ has to stay
// declared before gpu_combines_steps_, and that before laplace_memory_, or they would be computed
// from values not yet set. With combined steps the CPU doesn't touch the Laplacian planes kept
// here, StartVideo included, which is what allows kMostlyGpu for them.
VideoDenoisingPyramidFast::VideoDenoisingPyramidFast(const DenoiseParam& param)
    : VideoDenoisingReference(param),
      gpu_(IsGpuLlvAvailable()),
      gpu_filters_chroma_(param.gpu_denoise_uv_flag &&
                          HasGpuLlvUVWienerFilter()),
      gpu_combines_steps_(gpu_ && (param.gpu_lap_denoise_pyr_down ||
                                   param.gpu_lap_down_denoise_pyr_down)),
      laplace_memory_(gpu_combines_steps_ ? GpuPlaneMemory::kMostlyGpu
                                          : GpuPlaneMemory::kShared) {
  // Has to come before the first frame, as Allocate sizes the buffers by pyramid_levels().
  LimitPyramidLevels();
}

std::string VideoDenoisingPyramidFast::GetName() const {
  return "pyramid_fast";
}

bool VideoDenoisingPyramidFast::ProcessFrame(const common::Frame420*,
                                             DisplacementMap*,
                                             common::Frame420*) {
  LOG(ERROR)
      << "This class needs the pyramid supplied from the outside. Abort.";
  return false;
}

// Ends in the overload above, which fails whatever it gets; the noise profile is dropped on the
// way.
bool VideoDenoisingPyramidFast::ProcessFrame(const common::Frame420* input,
                                             DisplacementMap* displacement_map,
                                             const NoiseProfile*,
                                             common::Frame420* output) {
  return ProcessFrame(input, displacement_map, output);
}

bool VideoDenoisingPyramidFast::ProcessFrame(
    const common::Frame420* input, DisplacementMap* displacement_map,
    const NoiseProfile* noise_profile,
    const std::vector<LaplaceLevel>* laplace_pyramid,
    const std::vector<GaussLevel>* gauss_pyramid, const GaussLevel* pyramid_top,
    int32_t use_gauss3x3, common::Frame420* output) {
  // Names the first argument that is missing. A missing noise profile or output is no reason to
  // stop and is dealt with below.
  const char* const missing =
      input == nullptr                                     ? "input frame"
      : displacement_map == nullptr                        ? "alignment map"
      : laplace_pyramid == nullptr                         ? "Laplacian pyramid"
      : gauss_pyramid == nullptr || pyramid_top == nullptr ? "Gaussian pyramid"
                                                           : nullptr;
  if (missing != nullptr) {
    LOG(ERROR) << "No " << missing << " supplied. Abort processing.";
    return false;
  }

  // Declared out here because noise_profile, and through it the Job, may point to it until the
  // function returns.
  NoiseProfile uniform_profile;
  if (noise_profile == nullptr) {
    LOG(INFO) << "No noise profile supplied. Generating one locally.";
    // One value for each tile of the displacement map, all equal to the tuned variance.
    uniform_profile =
        NoiseProfile(displacement_map->width(), displacement_map->height());
    uniform_profile.Fill(param_.noise_var);
    noise_profile = &uniform_profile;
  }
  // Takes the result if the caller wants none. It has the input's size, so that Prepare accepts it
  // and the frame still becomes the reference for the next one.
  common::Frame420 unseen_output;
  if (output == nullptr) {
    LOG(ERROR) << "No output frame supplied.";
    unseen_output = {{input->y.width, input->y.height},
                     {input->uv.width, input->uv.height}};
  }
  // Holds references to the arguments and to locals, so it must not be kept beyond this call.
  const Job job = {*input,         *displacement_map,
                   *noise_profile, *laplace_pyramid,
                   *gauss_pyramid, *pyramid_top,
                   use_gauss3x3,   output != nullptr ? *output : unseen_output};

  if (!Prepare(job)) return false;
  GpuLlvWaitFinish();  // For the aligner's steps.
  // The flag falls after Prepare has succeeded, so a frame refused there doesn't use up the start
  // of the video. A failure in Denoise leaves it down: the old reference planes are still in place
  // for the next frame.
  if (starts_video_) {
    starts_video_ = false;
    StartVideo(job);
  } else if (!Denoise(job)) {
    return false;
  }
  return output != nullptr;
}

// False, with the reason in the log, if there is no room for the frame.
bool VideoDenoisingPyramidFast::Prepare(const Job& job) {
  // A width of 0 means that no frame has come yet. Allocate sets the width before it asks for
  // memory, so a failed allocation is not tried again and later frames fail here, too.
  if (aligned_width_ == 0) allocated_ = Allocate(job);
  if (!allocated_) {
    LOG(ERROR) << "The denoiser has no memory.";
    return false;
  }
  // The buffers depend on the rounded size, so that is what must stay the same from frame to
  // frame. Input and output have to agree to the pixel.
  if (RoundUpToTiles(job.input.y.width) != aligned_width_ ||
      RoundUpToTiles(job.input.y.height) != aligned_height_ ||
      job.output.y.Size() != job.input.y.Size()) {
    LOG(ERROR) << "Cannot denoise a frame of " << job.input.y.Size()
               << " pixels to one of " << job.output.y.Size()
               << " after one of another size.";
    return false;
  }
  return true;
}

bool VideoDenoisingPyramidFast::Allocate(const Job& job) {
  aligned_width_ = RoundUpToTiles(job.input.y.width);
  aligned_height_ = RoundUpToTiles(job.input.y.height);
  aligned_uv_width_ = RoundUpToTiles(job.input.uv.width);
  aligned_uv_height_ = RoundUpToTiles(job.input.uv.height);

  // For n levels there are Laplacian planes 0 to n - 1 and Gaussian planes 1 to n. Entry 0 of
  // denoised_gauss_ stays empty, so that the index is the level; DenoisedGauss puts the output in
  // its place.
  const int32_t levels = pyramid_levels();
  previous_laplace_.resize(levels);
  denoised_laplace_.resize(levels);
  denoised_gauss_.resize(levels + 1);
  for (int32_t level = 0; level <= levels; ++level) {
    const int32_t width = PyramidLevelSize(aligned_width_, level);
    const int32_t height = PyramidLevelSize(aligned_height_, level);
    if (level < levels &&
        !(laplace_memory_.Allocate(width, height, &previous_laplace_[level]) &&
          laplace_memory_.Allocate(width, height, &denoised_laplace_[level]))) {
      return false;
    }
    if (level > 0 &&
        !memory_.Allocate(width, height, &denoised_gauss_[level])) {
      return false;
    }
  }
  // Has to have the size of the last Gaussian level, because Denoise swaps the two after each
  // success.
  const GaussLevel& top = denoised_gauss_[levels];
  if (!memory_.Allocate(top.width, top.height, &previous_top_)) return false;
  // Sized once, by the first frame's displacement map. SendMapsToGpu reads the noise profile over
  // this area, so later profiles have to cover it as well.
  if (gpu_ &&
      !memory_.Allocate(job.displacement_map.width(),
                        job.displacement_map.height(), &half_noise_profile_)) {
    return false;
  }
  // Without chroma filtering both planes stay empty, and swapping them in Denoise has no effect.
  return !param_.chroma_denoise ||
         (memory_.Allocate(aligned_uv_width_, aligned_uv_height_,
                           &previous_uv_) &&
          memory_.Allocate(aligned_uv_width_, aligned_uv_height_,
                           &denoised_uv_));
}

// The frame itself becomes the first result.
void VideoDenoisingPyramidFast::StartVideo(const Job& job) {
  for (int32_t level = 0; level < pyramid_levels(); ++level) {
    const LaplaceLevel& current = job.laplace_pyramid[level];
    LaplaceLevel& previous = previous_laplace_[level];
    // Where the GPU filters, it also makes the copy: these planes may lie in memory that is mostly
    // the GPU's. Elsewhere the CPU copies and flushes.
    if (FiltersOnGpu(level)) {
      GpuLlvLaplacePassthrough(current.data, previous.data,
                               DenoisedGauss(job, level).data);
    } else {
      current.CopyTo(&previous);
      GpuLlvFlush(previous.data);
    }
  }
  job.pyramid_top.CopyTo(&previous_top_);
  GpuLlvFlush(previous_top_.data);
  if (param_.chroma_denoise) {
    // Copies through a view of the frame's size. The padding to the right and below keeps whatever
    // it held, which is why the CPU's chroma filter gets such a view as well.
    UvPlane previous = VisiblePart(previous_uv_, job.input.uv);
    job.input.uv.CopyTo(&previous);
    GpuLlvFlush(previous_uv_.data);
  }
  // Comes after the loop, since the GPU's pass at level 0 is handed the output's luma, too.
  job.input.CopyTo(&job.output);
  // The GPU writes this plane for the frames that follow, so what the CPU has just written must
  // not linger in its cache.
  if (LumaComesFromGpu()) GpuLlvFlushInvalidate(job.output.y.data);
}

bool VideoDenoisingPyramidFast::Denoise(const Job& job) {
  const ScopedTimer timer("ProcessFrameTotal");
  if (gpu_) SendMapsToGpu(job);
  // Chroma is not tried once luma has failed. If chroma fails, the output's luma is written
  // already, but the reference planes are still untouched.
  if (FilterLuma(job) != 0 || FilterChroma(job) != 0) {
    LOG(ERROR) << "Laplacian Pyramid unsuccessful.";
    return false;
  }
  const ScopedTimer swap_timer("SwapBuffers");
  // The reference changes by swapping, without a copy. The older planes become the scratch space
  // that the next frame overwrites.
  previous_laplace_.swap(denoised_laplace_);
  std::swap(previous_top_, denoised_gauss_.back());
  std::swap(previous_uv_, denoised_uv_);
  return true;
}

// The noise profile is converted to 16-bit floats for the GPU's filters, while the displacement
// map goes as it is. Both are flushed, as the CPU may have written them last.
void VideoDenoisingPyramidFast::SendMapsToGpu(const Job& job) {
  for (int32_t y = 0; y < half_noise_profile_.height; ++y) {
    for (int32_t x = 0; x < half_noise_profile_.width; ++x) {
      half_noise_profile_.At(x, y) = FloatToHalf(job.noise_profile.At(x, y));
    }
  }
  GpuLlvFlush(half_noise_profile_.data);
  GpuLlvFlush(job.displacement_map.data());
}

// Nothing is written to the output before all levels are filtered: it may be
// the input, too.
int32_t VideoDenoisingPyramidFast::FilterLuma(const Job& job) {
  const int32_t levels = pyramid_levels();
  StageThreads threads(param_.num_threads);
  // Stages are numbered by level: 0 to levels - 1 are the Laplacian levels, `levels` is the top
  // and levels + 1 the collapse. With 3 levels and the list 1, 2, 3, 4, 6 the top gets 4 threads,
  // the levels 3, 2 and 1, and the collapse 6.
  threads.Enter(levels);
  if (const int32_t result = FilterTop(job)) return result;
  // From coarse to fine, because a combined step at one level reads the finished Gaussian plane of
  // the level above it.
  for (int32_t level = levels - 1; level >= 0; --level) {
    threads.Enter(level);
    if (gpu_combines_steps_) {
      FilterAndCollapseLevel(job, level);
    } else if (const int32_t result = FilterLevel(job, level)) {
      return result;
    }
  }
  if (!gpu_combines_steps_) {
    const ScopedTimer timer("CollapseLaplacePyramid");
    threads.Enter(levels + 1);
    for (int32_t level = levels - 1; level >= 0; --level) {
      if (const int32_t result = CollapseLevel(job, level)) return result;
    }
  }
  // The caller may read the luma with the CPU, which must not find older contents in its cache.
  if (LumaComesFromGpu()) GpuLlvFlushInvalidate(job.output.y.data);
  return 0;
}

// The top of the pyramid is a small picture and not a difference, so it has a filter of its own
// and no contrast boost. Its result is where the collapse begins.
int32_t VideoDenoisingPyramidFast::FilterTop(const Job& job) {
  const ScopedTimer timer("GaussWiener");
  const int32_t level = pyramid_levels();
  const LevelParam param = ParamOf(level);
  const GaussLevel& output = denoised_gauss_[level];
  GpuLlvFlush(job.pyramid_top.data);  // Steps for the level below want it, too.
  if (gpu_ && param_.gpu_denoise_gauss_flag) {
    // Drops what the CPU's cache holds of the plane, so that no late write-back lands on the GPU's
    // result.
    GpuLlvInvalidate(output.data);
    const int32_t result = GpuLlvProfiledGaussWienerFilter(
        job.pyramid_top.data, previous_top_.data, job.displacement_map.data(),
        half_noise_profile_.data, param.noise_factor, 0, 0, param.tile_columns,
        param.tile_rows, param.min_current_weight, level, output.data,
        /*no_wait=*/0);
    GpuLlvWaitFinish();
    return result;
  }
  const int32_t result = llv_pipelines::kGaussWienerFilters[level](
      nullptr, PlaneBuffer(job.pyramid_top), PlaneBuffer(previous_top_),
      job.displacement_map, PlaneBuffer(job.noise_profile), param.noise_factor,
      0, 0, param.tile_columns, param.tile_rows, param.min_current_weight,
      PlaneBuffer(output));
  // The level below may be collapsed by the GPU, which reads this plane from memory.
  GpuLlvFlush(output.data);
  return result;
}

int32_t VideoDenoisingPyramidFast::FilterLevel(const Job& job, int32_t level) {
  const ScopedTimer timer(absl::StrCat("LaplaceWienerL", level));
  const LevelParam param = ParamOf(level);
  const LaplaceLevel& current = job.laplace_pyramid[level];
  const LaplaceLevel& previous = previous_laplace_[level];
  const LaplaceLevel& output = denoised_laplace_[level];
  if (FiltersOnGpu(level)) {
    GpuLlvInvalidate(output.data);
    // With use_gpu_nowait the result may still be on its way when this returns. CollapseLevel
    // waits before the CPU reads it.
    return GpuLlvProfiledLaplaceWienerFilter(
        current.data, previous.data, job.displacement_map.data(),
        half_noise_profile_.data, param.noise_factor, param.contrast_boost,
        param.speedup_factor, 0, 0, param.tile_columns, param.tile_rows,
        param.min_current_weight, level, output.data, param_.use_gpu_nowait);
  }
  // The factor picks a row of the table of filters, so it has to be checked first. The error ends
  // the frame like one of Halide's, and the reference stays as it was.
  if (param.speedup_factor < 0 ||
      param.speedup_factor >= llv_pipelines::kLaplaceWienerFilterSpeedups) {
    return kBadParameter;
  }
  const int32_t result =
      llv_pipelines::kLaplaceWienerFilters[param.speedup_factor][level](
          nullptr, PlaneBuffer(current), PlaneBuffer(previous),
          job.displacement_map, PlaneBuffer(job.noise_profile),
          param.noise_factor, param.contrast_boost, 0, 0, param.tile_columns,
          param.tile_rows, param.min_current_weight, PlaneBuffer(output));
  GpuLlvFlush(output.data);
  return result;
}

// Does the work of FilterLevel and CollapseLevel in one GPU call: `laplace` receives the filtered
// level for the next frame, `gauss` the level put together with next_gauss. The level above must
// therefore be complete. At level 0 `gauss` is the output's luma.
void VideoDenoisingPyramidFast::FilterAndCollapseLevel(const Job& job,
                                                       int32_t level) {
  const LevelParam param = ParamOf(level);
  const void* const previous = previous_laplace_[level].data;
  const void* const map = job.displacement_map.data();
  const void* const noise = half_noise_profile_.data;
  const void* const next_gauss = denoised_gauss_[level + 1].data;
  void* const laplace = denoised_laplace_[level].data;
  void* const gauss = DenoisedGauss(job, level).data;
  // Wins if both flags are set. This step gets two neighbouring Gaussian levels in place of a
  // Laplacian one, so laplace_pyramid is not read here.
  if (param_.gpu_lap_down_denoise_pyr_down) {
    const ScopedTimer timer(absl::StrCat("LapDownDenoisePyrDownL", level));
    // The frame's own luma serves as Gaussian level 0.
    const GaussLevel& current =
        level == 0 ? job.input.y : job.gauss_pyramid[level];
    GpuLlvLapDownDenoisePyrDown(
        current.data, job.gauss_pyramid[level + 1].data, previous, map, noise,
        next_gauss, param.noise_factor, param.contrast_boost,
        param.speedup_factor, 0, 0, param.tile_columns, param.tile_rows,
        param.min_current_weight, level, job.use_gauss3x3, laplace, gauss,
        /*no_wait=*/0);
  } else {
    const ScopedTimer timer(absl::StrCat("LapDenoisePyrDownL", level));
    GpuLlvLapDenoisePyrDown(
        job.laplace_pyramid[level].data, previous, map, noise, next_gauss,
        param.noise_factor, param.contrast_boost, param.speedup_factor, 0, 0,
        param.tile_columns, param.tile_rows, param.min_current_weight, level,
        job.use_gauss3x3, laplace, gauss, /*no_wait=*/0);
  }
}

// Adds a filtered Laplacian level to the finished Gaussian plane above it, giving the plane that
// the next finer level needs. Called from the coarsest level down to 0, where the result is the
// output.
int32_t VideoDenoisingPyramidFast::CollapseLevel(const Job& job,
                                                 int32_t level) {
  const ScopedTimer timer(absl::StrCat("CollapseLaplaceL", level));
  const GaussLevel& next_gauss = denoised_gauss_[level + 1];
  const LaplaceLevel& laplace = denoised_laplace_[level];
  const GaussLevel& output = DenoisedGauss(job, level);
  if (OnGpu(param_.gpu_collapse_flag, level)) {
    GpuLlvInvalidate(output.data);
    // Level 0 has to wait even with use_gpu_nowait, as FilterLuma hands the luma to the CPU right
    // after it.
    return GpuLlvPyramidDown(next_gauss.data, laplace.data, job.use_gauss3x3,
                             output.data, level > 0 && param_.use_gpu_nowait);
  }
  // The filters, or the collapse of the level above, may have been started on the GPU without
  // waiting, and the CPU is about to read their planes.
  GpuLlvWaitFinish();
  const auto collapse = job.use_gauss3x3 != 0
                            ? llv_pipelines::PyramidDown3x3Halide
                            : llv_pipelines::PyramidDown4x4Halide;
  const int32_t result = collapse(PlaneBuffer(next_gauss), PlaneBuffer(laplace),
                                  PlaneBuffer(output));
  // Level 0 is the output, which no GPU step reads after this. Other levels may be read by the GPU
  // when it collapses the next one.
  if (level > 0) GpuLlvFlush(output.data);
  return result;
}

int32_t VideoDenoisingPyramidFast::FilterChroma(const Job& job) {
  const UvPlane& current = job.input.uv;
  UvPlane& output = job.output.uv;
  if (!param_.chroma_denoise) {
    // A caller that denoises in place has its chroma where it belongs already.
    if (current.data != output.data) current.CopyTo(&output);
    return 0;
  }
  const ScopedTimer timer("UVWiener");
  const int32_t tile_columns = aligned_uv_width_ / kUvTileSize;
  const int32_t tile_rows = aligned_uv_height_ / kUvTileSize;
  // The GPU writes the next reference and the output in one call, so nothing is left to copy.
  if (gpu_filters_chroma_) {
    GpuLlvInvalidate(output.data);
    GpuLlvProfiledUVWienerFilter(
        current.data, previous_uv_.data, job.displacement_map.data(),
        half_noise_profile_.data, param_.noise_factor_uv, 0, 0, tile_columns,
        tile_rows, param_.min_current_weight_uv, denoised_uv_.data, output.data,
        /*no_wait=*/0);
    return 0;
  }
  const int32_t result = llv_pipelines::ProfiledUVWienerFilterHalide(
      nullptr, PlaneBuffer(current),
      PlaneBuffer(VisiblePart(previous_uv_, current)), job.displacement_map,
      PlaneBuffer(job.noise_profile), param_.noise_factor_uv, 0, 0,
      tile_columns, tile_rows, param_.min_current_weight_uv,
      PlaneBuffer(denoised_uv_));
  const ScopedTimer copy_timer("UVResultCopy");
  // The filter writes whole tiles into the padded plane, which becomes the next reference; the
  // output takes just the frame's part of it. Since the copy follows the filter, the input is read
  // in full before an output in the same memory changes.
  if (result == 0) VisiblePart(denoised_uv_, current).CopyTo(&output);
  return result;
}

VideoDenoisingPyramidFast::LevelParam VideoDenoisingPyramidFast::ParamOf(
    int32_t level) const {
  // A tile shrinks with its level, 16, 8, 4, 2, 1 for levels 0 to 4, and keeps covering the same
  // part of the picture. From level 5 on this would be 0 and the divisions below undefined, so the
  // limit on the levels matters here.
  const int32_t tile_size = kTileSize >> level;
  return {EntryOrLast(param_.noise_factor, level),
          EntryOrLast(param_.contrast_boost, level),
          EntryOrLast(param_.speedup_factor, level),
          PyramidLevelSize(aligned_width_, level) / tile_size,
          PyramidLevelSize(aligned_height_, level) / tile_size,
          EntryOrLast(param_.min_current_weight, level)};
}

bool VideoDenoisingPyramidFast::FiltersOnGpu(int32_t level) const {
  return gpu_combines_steps_ || OnGpu(param_.gpu_denoise_laplace_flag, level);
}

// Flags count from 1 up, and without a GPU they have no effect.
bool VideoDenoisingPyramidFast::OnGpu(const std::vector<int32_t>& flags,
                                      int32_t level) const {
  return gpu_ && EntryOrLast(flags, level) >= 1;
}

// The step that makes level 0 decides, wherever the levels above it come from.
bool VideoDenoisingPyramidFast::LumaComesFromGpu() const {
  return gpu_combines_steps_ || OnGpu(param_.gpu_collapse_flag, 0);
}

// Level 0 goes straight to the caller's plane, which spares a copy at the end. The reference is
// valid for the current Job only.
common::Plane<uint8_t, 1>& VideoDenoisingPyramidFast::DenoisedGauss(
    const Job& job, int32_t level) {
  return level == 0 ? job.output.y : denoised_gauss_[level];
}

}  // namespace llv
}  // namespace wireless_android_camera
