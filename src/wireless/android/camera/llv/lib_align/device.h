#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_DEVICE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_DEVICE_H_

#include <cstdint>

namespace wireless_android_camera {
namespace llv {

// The phones that the low-light engine is tuned for.
enum Device : int32_t {
  kTolva2017Device = 0,
  k845ChromaDevice = 1,  // Like the next, but also denoises the chroma.
  k845Device = 2,
};

// Whether the phone's image signal processor is an 845, which describes its
// work in other tables than older ones.
constexpr bool Has845(Device device) {
  return device == k845ChromaDevice || device == k845Device;
}

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_DEVICE_H_
