#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CAMERA_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CAMERA_METADATA_H_

#include <cstdint>
#include <vector>

namespace wireless_android_camera {
namespace quillrun {

// What a phone that somebody holds in the hand says about a frame of its video:
// the values of a metadata tag. There is one face to see.
std::vector<double> CameraMetadata(uint32_t tag_id, int64_t frame_id);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CAMERA_METADATA_H_
