#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include "base/check.h"

namespace wireless_android_camera {
namespace quillrun {

float ForwardMeshScale(float forward_mesh_scale) {
  CHECK(forward_mesh_scale > 0.f) << "Mesh scale should be positive.";
  return 0.5f - 0.5f / forward_mesh_scale;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
