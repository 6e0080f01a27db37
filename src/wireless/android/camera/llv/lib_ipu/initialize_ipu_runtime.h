#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_INITIALIZE_IPU_RUNTIME_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_INITIALIZE_IPU_RUNTIME_H_

namespace wireless_android_camera {
namespace llv {

// Makes the image processor ready for the engine's pipelines, as the flags
// simulator_options and use_async_ipu_runtime say. Call before the first one.
//
// Later calls only follow use_async_ipu_runtime and see to it that the image
// processor is there. False if it is not, or without its graphs: then the next
// call tries again.
[[nodiscard]] bool InitializeIpuRuntime();

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_INITIALIZE_IPU_RUNTIME_H_
