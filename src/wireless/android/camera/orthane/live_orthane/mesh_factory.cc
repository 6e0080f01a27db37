/*
 * Turns camera options and a frame's crop into grids of vertices in image pixels.
 * CreateIdentityMesh spreads the vertices evenly over the image; CreateTargetMesh starts from that
 * mesh and moves its vertices through a table that inverts a stereographic mapping around the
 * image centre. The options are read anew on each call, so changes to them take effect at once.
 * Sizes and focal length are checked before the table is built.
 */
#include "wireless/android/camera/orthane/live_orthane/mesh_factory.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "util/task/status_builder.h"
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"
#include "wireless/android/camera/orthane/lib_orthane/warpfield.h"

namespace wireless_android_camera {
namespace orthane {

using common::LookupMesh;
using common::Vector2_32f;
using common::Vector2_32i;

namespace {

float Length(const Vector2_32f& v) { return std::hypot(v.x(), v.y()); }

Vector2_32i ToVector(const Vec2i& v) { return {v.x(), v.y()}; }

// In pixels of the camera's image, which shows a part of the sensor.
float FocalLength(const CameraInfo& camera, const FrameRequest& frame_request) {
  // The focal length found for the whole sensor is scaled by image width over crop width: a crop
  // 4000 wide shown 1000 wide gives a quarter of it. A crop width of 0 makes the result infinite
  // or NaN, since the division is in floating point, and CreateTargetMesh refuses both.
  const Vector2_32f sensor_size =
      ToVector(camera.sensor_rect().size()).Cast<float>();
  return FocalLengthFromFov(camera.field_of_view(), sensor_size.x(),
                            sensor_size.y()) *
         static_cast<float>(camera.image_size().x()) /
         frame_request.crop_rect().size().x();
}

}  // namespace

Vector2_32i MeshFactory::ImageSize() const {
  return ToVector(options_->camera_info().image_size());
}

Vector2_32i MeshFactory::GridSize() const {
  return ToVector(options_->use_case_options().grid_size());
}

Vector2_32i MeshFactory::CellNum() const {
  return GridSize() - Vector2_32i{1, 1};
}

Vector2_32f MeshFactory::CellSize() const {
  // With 33 vertices over 4000 pixels this is 4000 / 32 = 125. A single vertex makes the divisor
  // 0, so CreateIdentityMesh looks at CellNum first.
  return ImageSize().Cast<float>() / CellNum().Cast<float>();
}

util::StatusOr<LookupMesh> MeshFactory::CreateIdentityMesh() const {
  if (!All(CellNum() > Vector2_32i::Zero())) {
    return util::InvalidArgumentError("Invalid cell number.");
  }
  if (!All(CellSize() > Vector2_32f::Zero())) {
    return util::InvalidArgumentError("Invalid cell size.");
  }
  return LookupMesh(CellNum().x(), CellNum().y(), CellSize());
}

util::StatusOr<LookupMesh> MeshFactory::CreateTargetMesh(
    const FrameRequest& frame_request) const {
  util::StatusOr<LookupMesh> mesh = CreateIdentityMesh();
  if (!mesh.ok()) return mesh;

  const Vector2_32f image_size = ImageSize().Cast<float>();
  const Vector2_32f centre = image_size / 2;
  const float half_diagonal = Length(centre);
  const float fixed_radius = std::min(image_size.x(), image_size.y());
  if (fixed_radius <= 1) {
    return util::InvalidArgumentError("Invalid fixed radius.");
  }
  if (half_diagonal > kMaxRadius) {
    return util::InvalidArgumentError("Invalid image size.");
  }

  const float focal_length =
      FocalLength(options_->camera_info(), frame_request);
  // NaN is not caught by the first comparison, so isfinite has to refuse it along with infinity.
  if (focal_length <= 1 || !std::isfinite(focal_length)) {
    return util::InvalidArgumentError("Invalid focal length.");
  }

  const StereographicalMapping mapping(fixed_radius, focal_length,
                                       /*strength=*/0);
  const std::optional<float> radius =
      SearchRadius(mapping, half_diagonal, 1, 3);
  if (!radius.has_value()) {
    return util::InvalidArgumentError("Invalid field of view.");
  }
  // From where the projection shows a point to where perspective shows it.
  RadialMapping to_perspective;
  to_perspective.centre = centre;
  to_perspective.table.resize(2 * static_cast<size_t>(*radius));
  RETURN_IF_ERROR(FillInverseTable(mapping, &to_perspective.table));

  // Vertices outnumber cells by one in each direction, hence <=. Each vertex still holds its even
  // position, which Apply needs as input, and is then overwritten in place.
  for (int32_t row = 0; row <= CellNum().y(); ++row) {
    for (int32_t column = 0; column <= CellNum().x(); ++column) {
      Vector2_32f& vertex = mesh->GridData().At(column, row);
      vertex = to_perspective.Apply(vertex);
    }
  }
  return mesh;
}

}  // namespace orthane
}  // namespace wireless_android_camera
