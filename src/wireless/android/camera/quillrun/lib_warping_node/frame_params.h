#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PARAMS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PARAMS_H_

#include <cstdint>

#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// When the rows of a frame were exposed, in the middle of their exposure, and
// how wide the camera sees. The sensor crop is taken to lie in the middle of
// the array. `lens_delay` says how many frames late the lens reports its
// position.
//
// What the host's data does not tell keeps its default. Without sizes or focal
// length the focal ratios are 0.
eis::FrameMetadata GetFrameParams(const WarpingMetadata& metadata,
                                  int64_t frame_id, int32_t lens_delay);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PARAMS_H_
