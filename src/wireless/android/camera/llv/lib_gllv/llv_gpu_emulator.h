#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_EMULATOR_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_EMULATOR_H_

#include <memory>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

namespace wireless_android_camera {
namespace llv {

// A phone's GPU library for tests of what comes out:
//
//   LlvGpuEmulator gpu;
//   LoadGpuLlvLibrary();
//   gpu.ShareFrame(frame);  // The library knows the host's frames.
//
// Its steps are the CPU's pipelines. But it works on a copy of each buffer,
// which only Flush and Invalidate keep up to date, and puts off what nobody
// waits for. So a forgotten call shows in the pixels. Flush finds what the CPU
// wrote by comparing: who writes the value that was there has written nothing.
class LlvGpuEmulator {
 public:
  LlvGpuEmulator();
  ~LlvGpuEmulator();

  // Takes the pixels for new from the camera.
  void ShareFrame(const common::Frame420& frame);

  // See LlvGpuStandin.
  std::vector<std::string> TakeCalls() { return library_.TakeCalls(); }

 private:
  class Device;

  const std::unique_ptr<Device> device_;
  LlvGpuStandin library_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_EMULATOR_H_
