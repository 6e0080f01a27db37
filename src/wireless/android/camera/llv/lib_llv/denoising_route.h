#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_DENOISING_ROUTE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_DENOISING_ROUTE_H_

#include <cstdint>
#include <memory>
#include <string>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/align.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"
#include "wireless/android/camera/llv/lib_denoise/video_denoising_reference.h"

namespace wireless_android_camera {
namespace llv {

// An aligner and a denoiser that share the pyramids of one processor. For each
// frame:
//
//   if (!route->aligner().CalcAlignmentMap(input.y, &map)) return false;
//   ConvertAlignmentMap(map, &displacements);
//   return route->Denoise(input, displacements, noise_profile, &output);
class DenoisingRoute {
 public:
  using Displacements = common::Plane<int16_t, 3>;
  using NoiseProfile = VideoDenoisingReference::NoiseProfile;

  virtual ~DenoisingRoute() = default;

  virtual Align& aligner() = 0;
  virtual VideoDenoisingReference& denoiser() = 0;

  // Of the frame that was aligned last.
  virtual const common::Plane<uint8_t, 1>& GaussianLevel(int32_t level) = 0;
  virtual bool Denoise(const common::Frame420& input,
                       const Displacements& displacements,
                       const NoiseProfile* noise_profile,
                       common::Frame420* output) = 0;
};

// For frames of a size that AlignILK takes. A debug path names a file for
// whoever debugs the aligner.
//
// The CPU, which the GPU helps if it can.
std::unique_ptr<DenoisingRoute> MakeCpuRoute(
    const AlignParam& align_param, const DenoiseParam& denoise_param,
    const common::Vector2_32i& frame_size, const std::string& debug_path);
// The image processor. Null, with the reason in the log, if there is none, or
// too little of its memory.
std::unique_ptr<DenoisingRoute> MakeIpuRoute(
    const AlignParam& align_param, const DenoiseParam& denoise_param,
    const common::Vector2_32i& frame_size, const std::string& debug_path);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_DENOISING_ROUTE_H_
