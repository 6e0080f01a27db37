#ifndef EXAMPLES_CAMERA_HOST_STEADY_VIDEO_H_
#define EXAMPLES_CAMERA_HOST_STEADY_VIDEO_H_

#include <vector>

#include "phone.h"
#include "picture.h"
#include "quill_node.h"
#include "warp_mesh.h"

namespace camera_host {

// Plays a video of the phone through the node that steadies it. The node does
// not need the pictures, only how the phone moved. Its mesh says, for each
// place of the steady frame, where in the camera's frame it comes from.
struct SteadyVideo {
  SteadyVideo(const QuillLibrary& library, const Phone& phone, int num_frames);

  // Where a place in the room is seen in the steadied video.
  Vector2d PixelOf(const Vector3d& direction, int frame) const;

  Phone phone;
  std::vector<WarpMesh> meshes;
  double frame_ms;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_STEADY_VIDEO_H_
