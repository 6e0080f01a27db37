#ifndef EXAMPLES_CAMERA_HOST_WARP_MESH_H_
#define EXAMPLES_CAMERA_HOST_WARP_MESH_H_

#include <cstdint>
#include <vector>

#include "picture.h"
#include "quill_node.h"

namespace camera_host {

// How a frame has to be warped: what the nodes for steady videos and wide-angle
// pictures give back. 33 x 25 points lie evenly over the warped picture, and
// for each the mesh has the place in the camera's picture that it shows.
// Between them, places are interpolated; a phone's graphics processor does that
// by itself.
//
// Places are fractions of a picture's width and height.
class WarpMesh {
 public:
  static constexpr int kColumns = 33, kRows = 25;

  // Moves nothing.
  WarpMesh();
  // Takes the result of a processed frame.
  WarpMesh(QuillNode* node, int64_t frame);

  // What the warped picture shows at a place of its own, and where it shows a
  // place of the camera's.
  Vector2d SourceOf(const Vector2d& output) const;
  Vector2d OutputOf(const Vector2d& source) const;

  // Draws the points on the camera's picture, and lines between neighbours.
  void Draw(const Colour& colour, Picture* picture) const;

 private:
  Vector2d Point(int column, int row) const;

  // All x, then all y. The picture reaches from -32768 to 32768 and from -24576
  // to 24576.
  std::vector<float> values_;
};

}  // namespace camera_host

#endif  // EXAMPLES_CAMERA_HOST_WARP_MESH_H_
