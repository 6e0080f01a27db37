#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_

namespace wireless_android_camera {
namespace quillrun {

// The part of the image, on each side, that a mesh scaled by this factor about
// the centre cuts away. A scale that is not above 0 is fatal: check numbers that
// come from the host first.
float ForwardMeshScale(float forward_mesh_scale);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
