#ifndef WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_TEST_FILES_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_TEST_FILES_H_

#include "wireless/android/camera/common/embedded_file.h"

namespace wireless_android_camera {
namespace common {

// The folder of that name, as the build embeds it.
extern const EmbeddedFile kEmbeddedTestFiles[];

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_TEST_FILES_H_
