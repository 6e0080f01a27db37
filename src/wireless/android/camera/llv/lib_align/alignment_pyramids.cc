/*
 * Builds the Gaussian, Laplacian and gradient pyramids of a video frame by frame, choosing the CPU
 * or the GPU for each Gaussian and Laplacian level. The constructor allocates all planes once;
 * Update then swaps or rebuilds the previous pyramid, builds the current one and derives the
 * Laplacian levels and gradients from it. Because neighbouring steps may run on different
 * processors, the code waits for queued GPU work and flushes or invalidates caches according to
 * who reads a level next. ReadByCpu and ReadByGpu answer that from the tuning flags and the
 * denoiser's flags.
 */
#include "wireless/android/camera/llv/lib_align/alignment_pyramids.h"

#include <cstddef>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "llv_pipelines/alignment.h"
#include "llv_pipelines/pyramid.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::PlaneBuffer;
using common::ScopedTimer;
using GaussLevel = AlignmentPyramids::GaussLevel;

// What makes a Gaussian level out of the one below.
struct Reduction {
  // Both members must stand for the same kernel, since the flags decide per level which of them
  // runs.
  GpuGaussKernel gpu_kernel;
  int (*pipeline)(halide_buffer_t* fine, halide_buffer_t* coarse);
};

constexpr Reduction k3x3 = {kGpuGauss3x3,
                            llv_pipelines::PyramidGaussUp3x3Halide};
constexpr Reduction k4x4 = {kGpuGauss4x4,
                            llv_pipelines::PyramidGaussUp4x4Halide};
constexpr Reduction k5x5 = {kGpuGauss5x5,
                            llv_pipelines::PyramidGaussUp5x5Halide};

// Zero or less gives 4x4 everywhere and 1 gives 3x3 everywhere; other positive values give 3x3 for
// level 1 and 5x5 above it.
Reduction ReductionTo(int32_t level, int32_t use_gauss3x3) {
  if (use_gauss3x3 <= 0) return k4x4;
  return level == 1 || use_gauss3x3 == 1 ? k3x3 : k5x5;
}

// How the GPU's library knows a plane.
template <typename T, int C>
void* Address(const common::Plane<T, C>& plane) {
  return const_cast<T*>(plane.Row(0));
}

// Level 0 passes the range check, although its plane is empty in both Gaussian pyramids.
const GaussLevel* LevelOf(const std::vector<GaussLevel>& pyramid,
                          int32_t level) {
  if (level >= 0 && level < static_cast<int32_t>(pyramid.size())) {
    return &pyramid[level];
  }
  LOG(ERROR) << "Gaussian pyramid has fewer levels than " << level;
  return nullptr;
}

}  // namespace

AlignmentPyramids::AlignmentPyramids(const AlignParam& param, int32_t width,
                                     int32_t height)
    : param_(param),
      width_(width),
      height_(height),
      laplace_memory_(param.laplace_gpu_memory ? GpuPlaneMemory::kMostlyGpu
                                               : GpuPlaneMemory::kShared),
      previous_(kNumPyramidLevel),
      current_(kNumPyramidLevel),
      laplace_(kNumReductions),
      gradient_(kNumPyramidLevel) {
  // The three groups are tried independently, so the log names each kind of pyramid that failed,
  // not just the first.
  const bool has_gauss =
      Allocate(1, &memory_, &previous_) && Allocate(1, &memory_, &current_);
  const bool has_laplace = Allocate(0, &laplace_memory_, &laplace_);
  const bool has_gradient =
      Allocate(param_.last_process_level, &memory_, &gradient_);
  if (!has_gauss) {
    LOG(ERROR) << "Failed to allocate memory for frame pyramid image";
  }
  if (!has_laplace) {
    LOG(ERROR) << "Failed to allocate memory for laplace pyramid image";
  }
  if (!has_gradient) {
    LOG(ERROR) << "Failed to allocate memory for gradient pyramid image";
  }
  valid_ = has_gauss && has_laplace && has_gradient;
}

template <typename Level>
bool AlignmentPyramids::Allocate(int32_t first_level, GpuPlaneMemory* memory,
                                 std::vector<Level>* pyramid) const {
  // Levels below first_level keep their empty planes, so an index into the vector is still the
  // level's number.
  for (size_t level = first_level; level < pyramid->size(); ++level) {
    const common::Vector2_32i size = LevelSize(level);
    // The size is halved first and padded afterwards: level 1 of a frame 1000 pixels wide needs
    // 500, which is padded to 512.
    if (!memory->Allocate(RoundUpToTiles(size.x()), RoundUpToTiles(size.y()),
                          &(*pyramid)[level])) {
      return false;
    }
  }
  return true;
}

void AlignmentPyramids::SetGpuLevelFlags(
    const std::vector<int32_t>& laplace_flags,
    const std::vector<int32_t>& gauss_flags) {
  for (size_t i = 0; i < kNumReductions; ++i) {
    // A level missing from one list is unused in both: with four Laplacian and two Gaussian flags,
    // the last two entries become -1 in each array. Until the first call all entries are 0, which
    // means read on the CPU.
    const bool known = i < laplace_flags.size() && i < gauss_flags.size();
    laplace_flags_[i] = known ? laplace_flags[i] : -1;
    gauss_flags_[i] = known ? gauss_flags[i] : -1;
  }
}

common::Vector2_32i AlignmentPyramids::LevelSize(int32_t level) const {
  return {UnpaddedLevelSize(width_, level), UnpaddedLevelSize(height_, level)};
}

const GaussLevel* AlignmentPyramids::CurrentGaussianLevel(int32_t level) const {
  return LevelOf(current_, level);
}

const GaussLevel* AlignmentPyramids::PreviousGaussianLevel(
    int32_t level) const {
  return LevelOf(previous_, level);
}

bool AlignmentPyramids::Update(const GaussLevel& frame,
                               const GaussLevel* previous_frame) {
  bool built = true;
  if (previous_frame != nullptr) {
    // The camera wrote it past the caches.
    if (param_.gpu_gauss_up_flag[0] > 0) {
      GpuLlvInvalidate(Address(*previous_frame));
    }
    built = BuildGaussianPyramid(*previous_frame, /*starts_video=*/true,
                                 &previous_);
  } else {
    // This must come before the current pyramid is built. The last frame's levels become the
    // previous ones, and the older planes are free to be overwritten.
    previous_.swap(current_);
  }
  built &= BuildGaussianPyramid(frame, /*starts_video=*/false, &current_);
  // Gaussian levels may still be queued on the GPU, while the steps below can read them on the
  // CPU.
  if (IsGpuLlvAvailable() && param_.use_gpu_nowait) GpuLlvWaitFinish();
  // Later the denoiser's GPU steps may make the Laplacian levels themselves.
  if (previous_frame != nullptr || param_.build_laplace_pyramid ||
      !IsGpuLlvAvailable()) {
    built &= BuildLaplacePyramid(frame);
  }
  // The call stands first so that the gradients are computed even when an earlier step failed.
  return BuildGradientPyramid() && built;
}

// `starts_video` marks the one before a video's first frame, which is in no
// hurry. Its level 1 always comes from the 3x3 kernel.
bool AlignmentPyramids::BuildGaussianPyramid(const GaussLevel& frame,
                                             bool starts_video,
                                             std::vector<GaussLevel>* pyramid) {
  // The pyramid before a video's first frame is built with waiting, so its levels are complete
  // when the next one is started.
  const bool no_wait = param_.use_gpu_nowait && !starts_video;
  const GaussLevel* fine = &frame;
  bool built = true;
  bool gpu_may_be_busy = false;
  for (int32_t level = 1; level < kNumPyramidLevel; ++level) {
    const ScopedTimer timer(absl::StrCat("build_pyrg_level[", level, "]"));
    const ScopedTimer layer_timer(absl::StrCat("BuildGaussLayer", level));
    GaussLevel* const coarse = &(*pyramid)[level];
    const Reduction reduction = starts_video && level == 1
                                    ? k3x3
                                    : ReductionTo(level, param_.use_gauss3x3);
    // Without use_gpu_restart, the pyramid that starts a video is built on the CPU whatever the
    // level flags say.
    if (IsGpuLlvAvailable() && param_.gpu_gauss_up_flag[level - 1] > 0 &&
        (param_.use_gpu_restart || !starts_video)) {
      // Without this, the CPU could read old cached pixels in place of what the GPU writes.
      if (ReadByCpu(level)) GpuLlvInvalidate(Address(*coarse));
      built &= GpuLlvGaussUp(Address(*fine), reduction.gpu_kernel,
                             Address(*coarse), no_wait) == 0;
      gpu_may_be_busy = no_wait;
    } else {
      // The finer level may still be in the GPU's queue. With flags 1, 1, 0, 1 and no waiting,
      // levels 1 and 2 are queued, level 3 waits for them here, and its result is flushed for
      // level 4.
      if (gpu_may_be_busy) GpuLlvWaitFinish();
      gpu_may_be_busy = false;
      built &=
          reduction.pipeline(PlaneBuffer(*fine), PlaneBuffer(*coarse)) == 0;
      if (ReadByGpu(level)) GpuLlvFlush(Address(*coarse));
    }
    fine = coarse;
  }
  return built;
}

bool AlignmentPyramids::BuildLaplacePyramid(const GaussLevel& frame) {
  // The 3x3 form serves all positive settings, also those whose upper Gaussian levels come from
  // 5x5. The GPU call gets the setting itself.
  const auto pipeline = param_.use_gauss3x3 > 0
                            ? llv_pipelines::PyramidLaplaceDown3x3Halide
                            : llv_pipelines::PyramidLaplaceDown4x4Halide;
  // Laplacian level n comes from Gaussian levels n and n + 1. The first step takes the frame
  // itself, because current_[0] is empty.
  const GaussLevel* fine = &frame;
  bool built = true;
  for (int32_t level = 0; level < kNumReductions; ++level) {
    const ScopedTimer timer(absl::StrCat("build_pyrl_level[", level + 1, "]"));
    const ScopedTimer layer_timer(absl::StrCat("BuildLaplaceLayer", level));
    const GaussLevel* const coarse = &current_[level + 1];
    const LaplaceLevel& laplace = laplace_[level];
    const int32_t denoiser = laplace_flags_[level];
    if (!IsGpuLlvAvailable() || param_.gpu_laplace_down_flag[level] < 1) {
      built &= pipeline(PlaneBuffer(*fine), PlaneBuffer(*coarse),
                        PlaneBuffer(laplace)) == 0;
      if (denoiser > 0) GpuLlvFlush(Address(laplace));
    } else if (denoiser >= 0) {
      if (denoiser == 0) GpuLlvInvalidate(Address(laplace));
      built &= GpuLlvLaplaceDown(Address(*fine), Address(*coarse),
                                 param_.use_gauss3x3, Address(laplace),
                                 param_.use_gpu_nowait) == 0;
    }
    fine = coarse;
  }
  return built;
}

bool AlignmentPyramids::BuildGradientPyramid() {
  bool built = true;
  // Starts where the constructor began to allocate; finer gradient planes are empty.
  for (int32_t level = param_.last_process_level; level < kNumPyramidLevel;
       ++level) {
    const ScopedTimer timer(absl::StrCat("gradient[", level, "]"));
    built &= llv_pipelines::GradientHalide(PlaneBuffer(current_[level]),
                                           PlaneBuffer(gradient_[level])) == 0;
  }
  return built;
}

// Whether the aligner or the denoiser reads a Gaussian level on the CPU.
bool AlignmentPyramids::ReadByCpu(int32_t gauss_level) const {
  const size_t level = gauss_level;
  const std::vector<int32_t>& gauss = param_.gpu_gauss_up_flag;
  const std::vector<int32_t>& laplace = param_.gpu_laplace_down_flag;
  // The flatness test reads one level finer than the search: with last_process_level 2, level 1
  // counts too.
  const int32_t finest_in_search =
      param_.last_process_level - (param_.TestsForFlatness() ? 1 : 0);
  const bool shows_global_motion =
      param_.use_single_translation_align &&
      gauss_level == param_.single_translation_align_level;
  // Entry level - 1 is the step that has this level as its coarse side, and entry level the step
  // that has it as its fine side. With four flags, level 4 has no such second step. Only the
  // Gaussian list's size is tested, so the Laplacian list must be at least as long.
  return gauss_level >= finest_in_search || shows_global_motion ||
         laplace[level - 1] < 1 ||
         (level < gauss.size() && (gauss[level] < 1 || laplace[level] < 1)) ||
         gauss_flags_[level - 1] == 0;
}

bool AlignmentPyramids::ReadByGpu(int32_t gauss_level) const {
  const size_t level = gauss_level;
  const std::vector<int32_t>& gauss = param_.gpu_gauss_up_flag;
  const std::vector<int32_t>& laplace = param_.gpu_laplace_down_flag;
  // This is no opposite of ReadByCpu: a level can have readers on both sides and then both are
  // true.
  return gauss_flags_[level - 1] > 0 || laplace[level - 1] > 0 ||
         (level < gauss.size() && (gauss[level] > 0 || laplace[level] > 0));
}

}  // namespace llv
}  // namespace wireless_android_camera
