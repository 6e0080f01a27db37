#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_TEST_UTIL_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_TEST_UTIL_H_

#include <functional>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.pb.h"

namespace wireless_android_camera {
namespace orthane {

// The mesh with every vertex moved.
common::WarpMesh Moved(
    common::WarpMesh mesh,
    const std::function<common::Vector2_32f(const common::Vector2_32f&)>& move);

// Every vertex belongs to a face.
common::Plane<float, 1> FullWeights(const common::WarpMesh& mesh);

// The default options but for the padding on all sides.
MeshOptimizerOptions WithPadding(int padding);

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_TEST_UTIL_H_
