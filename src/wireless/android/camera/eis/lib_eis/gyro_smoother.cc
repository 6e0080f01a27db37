/*
 * Tests how far an output reaches past its limits and makes the real projections those tests need.
 * A caller gets them from Projections, for this camera or another, and hands them to BorderTest or
 * OuterProtrusion. Both take the full box with a mesh and the source box without, so the
 * projections must be of the same kind.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_smoother.h"

namespace wireless_android_camera {
namespace eis {

using common::HomographyTransform;

CropProtrusion SmootherFrame::BorderTest(
    const std::vector<HomographyTransform>& real_projections) const {
  return CropProtrusion(
      size,
      {mesh_rows > 0 ? boxes->full : boxes->source, boxes->inner, boxes->full},
      real_projections);
}

float SmootherFrame::OuterProtrusion(
    const Quaternion& virtual_rotation,
    const std::vector<HomographyTransform>& real_projections) const {
  const CropProtrusion protrusion(
      size,
      {mesh_rows > 0 ? boxes->full : boxes->source, boxes->inner, boxes->outer},
      real_projections);
  return protrusion.ComputeMaxProtrusion(
      MakeProjectionMatrix(virtual_rotation, virtual_intrinsics));
}

bool SmootherFrame::Projections(const RollingShutterCamera& other_camera,
                                int other_mesh_rows,
                                std::vector<HomographyTransform>* other) const {
  // The row count is the other camera's own, but the edges are those of this frame's source box.
  return other_mesh_rows > 0
             ? other_camera.RowProjections(other_mesh_rows, other)
             : other_camera.EdgeProjections(boxes->source, other);
}

}  // namespace eis
}  // namespace wireless_android_camera
