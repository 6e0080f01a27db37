#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_LLV_ENGINE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_LLV_ENGINE_H_

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_align/alignment_map.h"
#include "wireless/android/camera/llv/lib_align/device.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"
#include "wireless/android/camera/llv/lib_denoise/noise_model.h"
#include "wireless/android/camera/llv/lib_gllv/gpu_plane_memory.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"
#include "wireless/android/camera/llv/lib_llv/denoising_route.h"

namespace wireless_android_camera {
namespace llv {

// Takes the noise out of a video that was shot in low light:
//
//   std::unique_ptr<LlvEngine> engine =
//       LlvEngine::Create(width, height, tuning, llv::k845Device);
//   if (engine == nullptr) return false;  // The log says why.
//   for each frame:
//     engine->SetNoiseParam(camera_id, noise_param);
//     engine->SetFrameInfo(info);
//     engine->Process(input, &output, nullptr);
//
// Works on the image processor if the tuning wants that, and goes on with the
// CPU should it fail.
//
// For one thread at a time.
class LlvEngine {
 public:
  // What the camera says about a frame.
  struct FrameInfo {
    int64_t frame_number = 0;
    CaptureInfo capture;
    // What the stabiliser will leave of the frame, see VisibleRegion(). Without
    // a transform it is all.
    float crop_margin = 0.0f;
    const float* compensation_transform = nullptr;
  };

  // `tuning` is a JSON object with the sections "align" and "denoise", or
  // empty. What it lacks or has wrong keeps the defaults of the device. A debug
  // path names a file for whoever debugs the aligner.
  static std::unique_ptr<LlvEngine> Create(int32_t width, int32_t height,
                                           std::string_view tuning,
                                           Device device,
                                           const std::string& debug_path = "");
  ~LlvEngine();

  // See NoiseModel.
  void SetNoiseParam(int32_t camera_id,
                     const std::array<double, 4>& noise_param);
  // A frame number that does not follow the last one begins a new video.
  void SetFrameInfo(const FrameInfo& info);

  // The next frame begins a new video.
  void RequestRestart() { restart_pending_ = true; }

  // Denoises a frame, which may be its own output. If that fails, the output
  // becomes the input, the log says why, and the next frame begins a new video.
  // False if not even that is possible.
  //
  // `displacement_map` is null or has room for three numbers per tile: the way
  // to its place in the previous frame (x, y) and the weight of that match,
  // from 1 to 255, the worst.
  bool Process(const common::Frame420& input, common::Frame420* output,
               int16_t* displacement_map);

  // Frames of other sizes are only copied.
  const common::Vector2_32i& frame_size() const { return frame_size_; }
  const DisplacementMapInfo& displacement_map_info() const { return map_info_; }

 private:
  static std::unique_ptr<LlvEngine> TryToCreate(
      const common::Vector2_32i& frame_size, std::string_view tuning,
      Device device, const std::string& debug_path);

  // Keeps the GPU's library open.
  struct GpuLibrary {
    GpuLibrary() { LoadGpuLlvLibrary(); }
    ~GpuLibrary() { UnloadGpuLlvLibrary(); }
  };

  LlvEngine(const AlignParam& align_param, const DenoiseParam& denoise_param,
            const common::Vector2_32i& frame_size, Device device,
            const std::string& debug_path);

  void UseCpu(const std::string& debug_path);
  bool AlignToPrevious(const common::Frame420& frame);
  bool Denoise(const common::Frame420& input, common::Frame420* output);

  // First, because the others hold memory of it.
  const GpuLibrary gpu_library_;
  const AlignParam align_param_;
  DenoiseParam denoise_param_;  // Follows the scene.
  const common::Vector2_32i frame_size_;
  NoiseModel noise_model_;
  std::unique_ptr<DenoisingRoute> route_;
  bool is_on_ipu_ = false;

  DisplacementMapInfo map_info_;
  AlignmentMap alignment_map_;
  GpuPlaneMemory memory_;
  DenoisingRoute::Displacements displacements_;

  int64_t last_frame_number_ = -1;
  bool restart_pending_ = false;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_LLV_ENGINE_H_
