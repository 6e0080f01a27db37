#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_IMAGE_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_IMAGE_UTILS_H_

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

namespace wireless_android_camera {
namespace eis {

// Makes the grid the warp of a homography in normalised coordinates ([-1, 1],
// y pointing up). False, and an error in the log, without a grid of at least
// 2 x 2 vertices.
bool ApplyHomographyToVertexGrid(const common::HomographyTransform& transform,
                                 VertexGrid* vertex_grid);

// Whether a warp, in both forms, carries every point somewhere.
bool IsFinite(const common::HomographyTransform& transform,
              const VertexGrid& vertex_grid);

// The warp that only scales about the centre of the image, in both forms. A
// zoom of 0 has no transform: that stays the identity, and an error is logged.
void MakeZoomTransform(float zoom, common::HomographyTransform* transform);
void MakeZoomVertexGrid(float zoom, VertexGrid* vertex_grid);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_IMAGE_UTILS_H_
