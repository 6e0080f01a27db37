#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_TOOLKIT_PELLUX_MODULE_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_TOOLKIT_PELLUX_MODULE_H_

#include <cstddef>
#include <memory>

#include "wireless/android/camera/lib_face/face_tracker_pellux.h"

namespace wireless_android_camera {
namespace lib_face {

// Reads modules by the face library's toolkit. It is registered when the
// library is loaded.
std::unique_ptr<PelluxModule> ReadToolkitModule(const void* data, size_t size);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_TOOLKIT_PELLUX_MODULE_H_
