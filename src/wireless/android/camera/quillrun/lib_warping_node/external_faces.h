#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_EXTERNAL_FACES_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_EXTERNAL_FACES_H_

#include <cstdint>

#include "util/task/statusor.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// A part of the sensor crop, as fractions of its width and height.
struct RelativeCrop {
  float x = 0;
  float y = 0;
  float width = 1;
  float height = 1;
};

// The part in which the host looks for faces; all if it does not say.
RelativeCrop GetFaceDetectionCrop(const WarpingMetadata& metadata,
                                  int64_t frame_id);

// The faces that the host found in a frame, as fractions of `crop`. Faces whose
// landmarks the host did not send, or had no room for, have none. NOT_FOUND
// unless the host sent all that belongs to faces.
util::StatusOr<lib_face::FaceInfo> GetExternalFaces(
    const WarpingMetadata& metadata, int64_t frame_id,
    const RelativeCrop& crop);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_EXTERNAL_FACES_H_
