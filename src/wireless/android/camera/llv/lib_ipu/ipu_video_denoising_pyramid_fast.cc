/*
 * Denoises a video by blending each frame with the result for the one before. ProcessFrame checks
 * its arguments, has Prepare allocate memory for the first frame and turn down other sizes later,
 * and then starts the video or calls Denoise. Luma is filtered from the coarsest level down to
 * level 0, each step using the denoised level above it, while chroma takes a single filter.
 * Denoise swaps its results into the previous layers at the very end, so a frame that fails there
 * leaves the history as it was.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_video_denoising_pyramid_fast.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/log.h"
#include "korvane/apps/halide/common/zero_copy_buffer.h"
#include "korvane/apps/halide/ipu_pipelines.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_denoising_filter.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_pyramids.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::PlaneBuffer;
using common::ScopedTimer;
using korvane::halide::MakeZeroCopyIpuBuffer;

// What the image processor wrote to `to` before is of no more use.
void CopyOnHost(const Halide::Runtime::Buffer<uint8_t>& from,
                Halide::Runtime::Buffer<uint8_t>* to) {
  // Halide's copy_from asserts that the destination has no newer pixels on the device, so this
  // flag has to go first.
  to->set_device_dirty(false);
  to->copy_from(from);
  to->set_host_dirty();
}

// Chroma is padded to whole tiles. Where the camera moved, the filter also
// looks at the padding, so it continues the frame.
void PadChroma(int32_t width, int32_t height,
               Halide::Runtime::Buffer<uint8_t>* uv) {
  for (int32_t y = 0; y < uv->height(); ++y) {
    // Rows of the frame start at its right edge and rows below it at 0, so just the padding is
    // written. With a width of 100, x = 100 and beyond repeat pixel 99.
    for (int32_t x = y < height ? width : 0; x < uv->width(); ++x) {
      for (int32_t c = 0; c < uv->channels(); ++c) {
        (*uv)(x, y, c) =
            (*uv)(std::min(x, width - 1), std::min(y, height - 1), c);
      }
    }
  }
}

// Filters continue a coarser level beyond its last pixels. So it ends where
// that of the current frame is taken to end, and the rest of its memory is
// padding.
void EndWithHalfOf(const Halide::Runtime::Buffer<uint8_t>& finer,
                   Halide::Runtime::Buffer<uint8_t>* layer) {
  // Rounds up, so 135 rows become 68. The strides stay, and with them the layout in memory.
  for (int i = 0; i < 2; ++i) {
    layer->raw_buffer()->dim[i].extent = (finer.dim(i).extent() + 1) / 2;
  }
}

uint16_t ToNoiseValue(float noise) {
  if (!(noise > 0)) return 0;  // Nor for what is no number.
  // The limit comes before the cast, which is undefined for a float that uint16_t cannot hold.
  return static_cast<uint16_t>(std::min(std::round(noise), 65535.0f));
}

}  // namespace

IpuVideoDenoisingPyramidFast::IpuVideoDenoisingPyramidFast(
    const DenoiseParam& param)
    : VideoDenoisingReference(param) {
  LimitPyramidLevels();
}

bool IpuVideoDenoisingPyramidFast::ProcessFrame(
    const common::Frame420* input, DisplacementMap* alignment_map,
    const NoiseProfile* noise_profile, const GaussPyramid* gauss_pyramid,
    common::Frame420* output) {
  // Names the first pointer that is missing. The other two may be null: without a noise profile
  // the default applies, and without an output the frame still serves the next one.
  const char* const missing = input == nullptr           ? "input frame"
                              : alignment_map == nullptr ? "alignment map"
                              : gauss_pyramid == nullptr ? "Gaussian pyramid"
                                                         : nullptr;
  if (missing != nullptr) {
    LOG(ERROR) << "No " << missing << " supplied. Abort processing.";
    return false;
  }
  CHECK(!gauss_pyramid->empty() && gauss_pyramid->at(0) != nullptr)
      << "IPU implementation assumed that Y channel should save in L0 layer.";
  // With n levels, Gaussian layers 0 to n are read, so there must be at least n + 1.
  CHECK_GT(gauss_pyramid->size(), static_cast<size_t>(pyramid_levels()));

  Job job = {*input, *alignment_map, noise_profile, *gauss_pyramid, output};
  // Unless the image processor made the map itself, it has yet to get it.
  if (!job.alignment_map.device_dirty()) job.alignment_map.set_host_dirty();
  if (!Prepare(job)) return false;
  if (output == nullptr) LOG(ERROR) << "No output frame supplied.";
  if (starts_video_) {
    // After a failed start this stays true, and the next frame tries to start the video again.
    starts_video_ = !StartVideo(job);
    if (starts_video_) return false;
  } else if (!Denoise(&job)) {
    LOG(ERROR) << "Denoising Laplacian pyramid didn't succeed.";
    return false;
  }
  return output != nullptr;
}

// False, with the reason in the log, if there is no room for the frame.
bool IpuVideoDenoisingPyramidFast::Prepare(const Job& job) {
  // Allocate sets the width before anything can fail. So it is tried once, and lacks_memory_ turns
  // down all later frames if it failed.
  if (aligned_width_ == 0) lacks_memory_ = !Allocate(job);
  if (lacks_memory_) {
    LOG(ERROR) << "The denoiser has no memory of the image processor.";
    return false;
  }
  // The input's size is compared in whole tiles, but the output must match the input exactly.
  if (RoundUpToTiles(job.input.y.width) != aligned_width_ ||
      RoundUpToTiles(job.input.y.height) != aligned_height_ ||
      (job.output != nullptr && job.output->y.Size() != job.input.y.Size())) {
    LOG(ERROR) << "Cannot denoise a frame of " << job.input.y.Size()
               << " pixels after one of another size.";
    return false;
  }
  return true;
}

bool IpuVideoDenoisingPyramidFast::Allocate(const Job& job) {
  aligned_width_ = RoundUpToTiles(job.input.y.width);
  aligned_height_ = RoundUpToTiles(job.input.y.height);
  aligned_uv_width_ = RoundUpToTiles(job.input.uv.width);
  aligned_uv_height_ = RoundUpToTiles(job.input.uv.height);

  const int32_t levels = pyramid_levels();
  previous_laplace_.resize(levels);
  denoised_laplace_.resize(levels);
  // Has one entry more than the Laplacian layers, for the coarsest level. Entry 0 stays empty,
  // because level 0 is written to the output or to a temporary image.
  denoised_gauss_.resize(levels + 1);
  const auto allocate_laplace = [this](int32_t level, LaplaceLayer* layer) {
    return AllocateIpuLaplacianLayer(aligned_width_, aligned_height_, level,
                                     layer);
  };
  const auto allocate_gauss = [&](int32_t level, Image* layer) {
    if (!AllocateIpuGaussianLayer(aligned_width_, aligned_height_, level,
                                  layer)) {
      return false;
    }
    // Takes the shape from the next finer level, so level must be at least 1.
    EndWithHalfOf(*job.gauss_pyramid[level - 1], layer);
    return true;
  };
  for (int32_t level = 0; level < levels; ++level) {
    if (!allocate_laplace(level, &previous_laplace_[level]) ||
        !allocate_laplace(level, &denoised_laplace_[level]) ||
        !allocate_gauss(level + 1, &denoised_gauss_[level + 1])) {
      return false;
    }
  }
  const korvane::halide::ZeroCopyShape uv_shape = {
      aligned_uv_width_,   aligned_uv_height_, /*channels=*/2,
      /*fourth_extent=*/0, /*margin=*/0,       /*is_interleaved=*/true};
  // previous_top_ gets the same shape as the last of denoised_gauss_, since Denoise swaps the two.
  // The noise profile has one value for each entry of the alignment map.
  return allocate_gauss(levels, &previous_top_) &&
         MakeZeroCopyIpuBuffer(
             {job.alignment_map.width(), job.alignment_map.height()},
             &noise_profile_) &&
         (!param_.chroma_denoise ||
          (MakeZeroCopyIpuBuffer(uv_shape, &previous_uv_) &&
           MakeZeroCopyIpuBuffer(uv_shape, &denoised_uv_)));
}

// The frame itself becomes the first result.
bool IpuVideoDenoisingPyramidFast::StartVideo(const Job& job) {
  Image& top = *job.gauss_pyramid[pyramid_levels()];
  const bool has_top = top.copy_to_host() == 0;
  if (has_top) CopyOnHost(top, &previous_top_);
  if (param_.chroma_denoise) {
    // Copies the area that both images share, which leaves the padding to PadChroma.
    CopyOnHost(PlaneBuffer(job.input.uv), &previous_uv_);
    PadChroma(job.input.uv.width, job.input.uv.height, &previous_uv_);
  }
  bool has_layers =
      IpuBuildLaplacianPyramid(job.gauss_pyramid, &previous_laplace_) == 0;
  // If another thread has waited for the jobs, only the layers know of a
  // failure.
  for (LaplaceLayer& layer : previous_laplace_) {
    has_layers &= layer.device_sync() == 0;
  }
  // The output gets the frame even if the start has failed and false is returned.
  if (job.output != nullptr) job.input.CopyTo(job.output);
  if (has_top && has_layers) return true;
  LOG(ERROR) << "The image processor cannot start a video.";
  return false;
}

bool IpuVideoDenoisingPyramidFast::Denoise(Job* job) {
  const ScopedTimer timer("ProcessFrameTotal");
  SetNoiseProfile(job->noise_profile);
  Image luma;
  if (job->output != nullptr) {
    luma = PlaneBuffer(job->output->y);
  } else if (!AllocateIpuGaussianLayer(aligned_width_, aligned_height_, 0,
                                       &luma)) {
    return false;
  }
  // All steps run, whatever becomes of the others, and the last one waits. The
  // output may be the input, so it changes only when all have succeeded.
  bool succeeded = FilterLuma(job, &luma);
  succeeded &= FilterChroma(job);
  {
    const ScopedTimer copy_timer("Copy to host");
    // Without chroma denoising, FilterChroma returns at once, and this is the first step that
    // waits.
    succeeded &= noise_profile_.device_sync() == 0;
    succeeded = succeeded && luma.copy_to_host() == 0;
  }
  if (!succeeded) return false;
  if (job->output != nullptr) CopyChroma(job->input, job->output);
  // The new results become the history, and the next frame overwrites the old buffers. No pixels
  // are copied.
  previous_laplace_.swap(denoised_laplace_);
  std::swap(previous_top_, denoised_gauss_.back());
  std::swap(previous_uv_, denoised_uv_);
  return true;
}

void IpuVideoDenoisingPyramidFast::SetNoiseProfile(
    const NoiseProfile* profile) {
  // A profile that is smaller than the alignment map in either direction counts as none. Of a
  // larger one, the part that fits is used.
  if (profile == nullptr || profile->width < noise_profile_.width() ||
      profile->height < noise_profile_.height()) {
    LOG(INFO) << "No noise profile supplied. Use default noise profile.";
    noise_profile_.fill(ToNoiseValue(param_.noise_var));
  } else {
    noise_profile_.for_each_element([&](int x, int y) {
      noise_profile_(x, y) = ToNoiseValue(profile->At(x, y));
    });
  }
  noise_profile_.set_host_dirty();
}

// Filters the top level as a Gaussian image against previous_top_, then works its way down. With 3
// levels that is 3 first, then 2, 1 and 0. A level reads denoised_gauss_[level + 1] from the step
// before, so the order cannot change.
bool IpuVideoDenoisingPyramidFast::FilterLuma(Job* job, Image* denoised) {
  const int32_t top = pyramid_levels();
  bool succeeded = true;
  {
    const ScopedTimer timer("GaussWiener");
    succeeded &=
        IpuGaussWienerFilter(*job->gauss_pyramid[top], previous_top_,
                             job->alignment_map, noise_profile_,
                             EntryOrLast(param_.noise_factor, top),
                             EntryOrLast(param_.min_current_weight, top), top,
                             denoised_gauss_[top]) == 0;
  }
  for (int32_t level = top - 1; level >= 0; --level) {
    const ScopedTimer timer(absl::StrCat("LapDenoisePyrDownL", level));
    succeeded &= IpuLaplaceDenoisePyrDown(
                     *job->gauss_pyramid[level], *job->gauss_pyramid[level + 1],
                     denoised_gauss_[level + 1], previous_laplace_[level],
                     job->alignment_map, noise_profile_,
                     EntryOrLast(param_.noise_factor, level),
                     EntryOrLast(param_.contrast_boost, level),
                     EntryOrLast(param_.min_current_weight, level), level,
                     denoised_laplace_[level],
                     level > 0 ? denoised_gauss_[level] : *denoised) == 0;
  }
  return succeeded;
}

bool IpuVideoDenoisingPyramidFast::FilterChroma(Job* job) {
  if (!param_.chroma_denoise) return true;
  const ScopedTimer timer("UVWiener");
  Image current = PlaneBuffer(job->input.uv);
  current.set_host_dirty();
  // The result is kept for later, so that the wait below takes place even after a failed launch.
  const bool succeeded = ipu_FxpProfiledUVWienerFilterHalide(
                             nullptr, current, previous_uv_, job->alignment_map,
                             noise_profile_, param_.noise_factor_uv,
                             param_.min_current_weight_uv, denoised_uv_) == 0;
  // Waits, also for the luma.
  return denoised_uv_.copy_to_host() == 0 && succeeded;
}

void IpuVideoDenoisingPyramidFast::CopyChroma(const common::Frame420& input,
                                              common::Frame420* output) {
  if (param_.chroma_denoise) {
    // Copies the shared area, so the padding of denoised_uv_ stays behind.
    PlaneBuffer(output->uv).copy_from(denoised_uv_);
  } else if (output->uv.data != input.uv.data) {
    // Not needed if both frames use the same chroma memory, as when a frame is denoised in place.
    input.uv.CopyTo(&output->uv);
  }
}

}  // namespace llv
}  // namespace wireless_android_camera
