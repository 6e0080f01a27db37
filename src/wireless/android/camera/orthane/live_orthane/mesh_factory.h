#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_MESH_FACTORY_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_MESH_FACTORY_H_

#include "util/task/statusor.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane.pb.h"

namespace wireless_android_camera {
namespace orthane {

// Makes the meshes that a face correction lies between. Both are in pixels and
// say INVALID_ARGUMENT for a camera or a frame that does not exist.
class MeshFactory {
 public:
  // The caller keeps the options and may change them.
  explicit MeshFactory(const LiveOrthaneProcessorOptions* options)
      : options_(options) {}

  common::Vector2_32i ImageSize() const;
  common::Vector2_32i GridSize() const;  // In vertices.
  common::Vector2_32i CellNum() const;
  common::Vector2_32f CellSize() const;

  // Moves nothing.
  util::StatusOr<common::LookupMesh> CreateIdentityMesh() const;

  // Gives what lies near the edges the shape that it has in the centre, at the
  // cost of straight lines.
  util::StatusOr<common::LookupMesh> CreateTargetMesh(
      const FrameRequest& frame_request) const;

 private:
  const LiveOrthaneProcessorOptions* const options_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_MESH_FACTORY_H_
