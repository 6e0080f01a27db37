/*
 * Pairs an aligner with a denoiser that reads the aligner's own pyramids, so that they are built
 * once per frame. Each factory makes a motion search, keeps a plain pointer to it or its pyramids,
 * and moves the search into the aligner that will own it. A frame has to be aligned before Denoise
 * is called, because Denoise takes the current levels from that search. The CPU route may share
 * work with the GPU, while the other route can be refused, in which case its factory returns null.
 */
#include "wireless/android/camera/llv/lib_llv/denoising_route.h"

#include <utility>
#include <vector>

#include "base/log.h"
#include "korvane/apps/halide/common/ipu_path.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/align_ilk.h"
#include "wireless/android/camera/llv/lib_align/cpu_motion_search.h"
#include "wireless/android/camera/llv/lib_denoise/video_denoising_pyramid_fast.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"
#include "wireless/android/camera/llv/lib_ipu/initialize_ipu_runtime.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_motion_search.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_video_denoising_pyramid_fast.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Steps of the GPU that make the Laplacian levels by themselves spare the
// aligner the work.
AlignParam ShareLaplaceWork(AlignParam align_param,
                            const DenoiseParam& denoise_param) {
  if (!IsGpuLlvAvailable()) return align_param;
  // With gpu_lap_down_denoise_pyr_down the aligner builds no Laplacian levels but keeps GPU memory
  // for them. With only gpu_lap_denoise_pyr_down it does both, and with neither it builds them
  // without that memory.
  align_param.build_laplace_pyramid =
      !denoise_param.gpu_lap_down_denoise_pyr_down;
  align_param.laplace_gpu_memory =
      denoise_param.gpu_lap_down_denoise_pyr_down ||
      denoise_param.gpu_lap_denoise_pyr_down;
  LOG(INFO) << "Use "
            << (denoise_param.gpu_lap_down_denoise_pyr_down ? "3in1"
                : denoise_param.gpu_lap_denoise_pyr_down    ? "2in1"
                                                            : "separate")
            << " kernels for Laplace Processing.";
  return align_param;
}

// Sees to it that each processor gets the levels that it reads.
void TellWhatGpuReads(const DenoiseParam& param,
                      const VideoDenoisingPyramidFast& denoiser,
                      AlignmentPyramids* pyramids) {
  constexpr int32_t kUnread = -1, kReadByCpu = 0, kReadByGpu = 1;
  constexpr int32_t kNumLevels = kNumPyramidLevel - 1;
  const int32_t levels = denoiser.pyramid_levels();
  // Levels beyond those of the denoiser stay unread. The number of levels must lie between 1 and
  // kNumLevels, as it indexes both vectors.
  std::vector<int32_t> laplace(kNumLevels, kUnread);
  std::vector<int32_t> next_gauss(kNumLevels, kUnread);
  for (int32_t level = 0; level < levels; ++level) {
    laplace[level] = denoiser.FiltersOnGpu(level) ? kReadByGpu : kReadByCpu;
    if (param.gpu_lap_down_denoise_pyr_down) next_gauss[level] = kReadByGpu;
  }
  // Entry i stands for Gaussian level i + 1, so with 4 levels entry 3 is level 4, the one that
  // Denoise passes as the top. Both assignments must follow the loop, whose GPU marks they
  // override.
  next_gauss[levels - 1] = kReadByCpu;  // The top.
  next_gauss.back() = kReadByCpu;       // For the noise.
  pyramids->SetGpuLevelFlags(laplace, next_gauss);
}

class CpuRoute : public DenoisingRoute {
 public:
  CpuRoute(AlignmentPyramids* pyramids, std::unique_ptr<Align> aligner,
           const AlignParam& align_param, const DenoiseParam& denoise_param)
      : pyramids_(*pyramids),
        aligner_(std::move(aligner)),
        denoiser_(denoise_param),
        use_gauss3x3_(align_param.use_gauss3x3 > 0) {
    // Needs denoiser_ to be complete, since it asks which levels are filtered on the GPU.
    TellWhatGpuReads(denoise_param, denoiser_, pyramids);
  }

  Align& aligner() override { return *aligner_; }
  VideoDenoisingReference& denoiser() override { return denoiser_; }
  const common::Plane<uint8_t, 1>& GaussianLevel(int32_t level) override {
    return *pyramids_.CurrentGaussianLevel(level);
  }

  bool Denoise(const common::Frame420& input,
               const Displacements& displacements,
               const NoiseProfile* noise_profile,
               common::Frame420* output) override {
    auto displacement_map = common::PlaneBuffer(displacements);
    return denoiser_.ProcessFrame(
        &input, &displacement_map, noise_profile, &pyramids_.laplace_pyramid(),
        &pyramids_.gauss_pyramid(),
        pyramids_.CurrentGaussianLevel(denoiser_.pyramid_levels()),
        use_gauss3x3_, output);
  }

 private:
  const AlignmentPyramids& pyramids_;  // Belong to the aligner.
  const std::unique_ptr<Align> aligner_;
  VideoDenoisingPyramidFast denoiser_;
  const bool use_gauss3x3_;
};

class IpuRoute : public DenoisingRoute {
 public:
  IpuRoute(IpuMotionSearch* search, std::unique_ptr<Align> aligner,
           const DenoiseParam& denoise_param)
      : search_(*search),
        aligner_(std::move(aligner)),
        denoiser_(denoise_param) {}

  Align& aligner() override { return *aligner_; }
  VideoDenoisingReference& denoiser() override { return denoiser_; }
  const common::Plane<uint8_t, 1>& GaussianLevel(int32_t level) override {
    return search_.CurrentLevel(level);
  }

  bool Denoise(const common::Frame420& input,
               const Displacements& displacements,
               const NoiseProfile* noise_profile,
               common::Frame420* output) override {
    // A local is enough, here and for the pyramid's pointers: the image processor has finished
    // with them when ProcessFrame returns.
    auto displacement_map = common::PlaneBuffer(displacements);
    const IpuVideoDenoisingPyramidFast::GaussPyramid pyramid =
        search_.CurrentPyramid();
    return denoiser_.ProcessFrame(&input, &displacement_map, noise_profile,
                                  &pyramid, output);
  }

 private:
  // Declared before aligner_ but owned by it, so it must not be used once the aligner is gone.
  IpuMotionSearch& search_;  // Belongs to the aligner.
  const std::unique_ptr<Align> aligner_;
  IpuVideoDenoisingPyramidFast denoiser_;
};

}  // namespace

std::unique_ptr<DenoisingRoute> MakeCpuRoute(
    const AlignParam& align_param, const DenoiseParam& denoise_param,
    const common::Vector2_32i& frame_size, const std::string& debug_path) {
  const AlignParam param = ShareLaplaceWork(align_param, denoise_param);
  auto search =
      std::make_unique<CpuMotionSearch>(param, frame_size.x(), frame_size.y());
  // Fetched now because search is empty after the move below.
  AlignmentPyramids* const pyramids = search->pyramids();
  return std::make_unique<CpuRoute>(
      pyramids, AlignILK::Create(param, std::move(search), debug_path), param,
      denoise_param);
}

std::unique_ptr<DenoisingRoute> MakeIpuRoute(
    const AlignParam& align_param, const DenoiseParam& denoise_param,
    const common::Vector2_32i& frame_size, const std::string& debug_path) {
  // The runtime is initialized only if the path is allowed. Null tells the caller that this route
  // can't be had.
  if (!korvane::halide::IpuPathAllowed(/*refresh=*/true) ||
      !InitializeIpuRuntime()) {
    LOG(WARNING) << "There is no image processor: ipu_align_flag and "
                    "ipu_denoise_flag have no effect.";
    return nullptr;
  }
  // Only a warning: the route is still made, with the pyramid that the image processor supports.
  if (align_param.use_gauss3x3 != 1) {
    LOG(WARNING) << "IPU only support use_gauss3x3=1, construct pyramid with "
                    "use_gauss3x3=1 instead.";
  }
  auto search =
      std::make_unique<IpuMotionSearch>(frame_size.x(), frame_size.y());
  // Has to be checked while the search is still at hand, before the aligner takes it over.
  if (!search->valid()) {
    LOG(ERROR) << "The aligner has no memory of the image processor.";
    return nullptr;
  }
  // Stays valid after the move, which hands over ownership but leaves the object where it is.
  IpuMotionSearch* const pyramids = search.get();
  return std::make_unique<IpuRoute>(
      pyramids, AlignILK::Create(align_param, std::move(search), debug_path),
      denoise_param);
}

}  // namespace llv
}  // namespace wireless_android_camera
