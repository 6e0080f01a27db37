/*
 * Builds the two corrections and runs points through them. Each Create checks its input, prepares
 * both directions and takes over the inner warper. ToCaptured does its own step and then the inner
 * one, while ToCorrected goes through the inner one first, so that a chain is undone in reverse
 * order. SetImageTransform gives both directions the same similarity and passes it inward, which
 * keeps all layers in the same pixels.
 */
#include "wireless/android/camera/orthane/lib_orthane/warper.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "util/task/status_builder.h"
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"

namespace wireless_android_camera {
namespace orthane {

using common::Vector2_32f;

namespace {

Vector2_32f Size(const AABB& box) {
  return {box.max_x() - box.min_x(), box.max_y() - box.min_y()};
}

// From the principal point to the farthest corner of the image.
float LargestRadius(const Vector2_32f& image_size,
                    const Vector2_32f& principal_point) {
  // The image starts at 0, so the principal point is itself the distance to the left and top
  // borders. With {1900, 1500} in 4000 x 3000 pixels the right side wins: hypot(2100, 1500).
  const Vector2_32f beyond = image_size - principal_point;
  return std::hypot(std::max(beyond.x(), principal_point.x()),
                    std::max(beyond.y(), principal_point.y()));
}

}  // namespace

util::StatusOr<std::unique_ptr<WarperBase>> LensCorrectionWarp::Create(
    std::unique_ptr<WarperBase> inner,
    const GeometricCalibration& calibration) {
  ASSIGN_OR_RETURN(LensCorrection lens, CreateLensCorrection(calibration));

  const Vector2_32f image_size = Size(calibration.calibration_region());
  const Vector2_32f shown = Size(calibration.target_region()) / image_size;
  // The smaller share rules, so that one zoom serves both axes: 3800 of 4000 and 3000 of 3000
  // pixels give min(0.95, 1) = 0.95.
  lens.zoom = std::min(shown.x(), shown.y());
  // Written as a negation to turn away NaN too, as from widths of 0 / 0.
  if (!(lens.zoom > 0)) {
    return util::InvalidArgumentError("Invalid calibration or target region.");
  }
  // An infinite zoom passes the check above and shows here, as do NaN coefficients that the radial
  // table does not read.
  for (const Vector2_32f& corner : {Vector2_32f{0, 0}, image_size}) {
    const Vector2_32f distorted = lens.Distort(corner);
    if (!std::isfinite(distorted.x()) || !std::isfinite(distorted.y())) {
      return util::InvalidArgumentError("Invalid distortion coefficients.");
    }
  }

  // The zoom goes into the table as well, since ToCorrected has no other step that would undo it.
  ASSIGN_OR_RETURN(
      RadialMapping undistortion,
      CreateUndistortionTable(calibration,
                              LargestRadius(image_size, lens.principal_point),
                              lens.zoom));
  return std::unique_ptr<WarperBase>(
      new LensCorrectionWarp(std::move(inner), lens, std::move(undistortion)));
}

Vector2_32f LensCorrectionWarp::ToCaptured(const Vector2_32f& p) const {
  return Decorator::ToCaptured(lens_.Distort(p));
}

Vector2_32f LensCorrectionWarp::ToCorrected(const Vector2_32f& p) const {
  return undistortion_.Apply(Decorator::ToCorrected(p));
}

void LensCorrectionWarp::SetImageTransform(const Vector2_32f& offset,
                                           float scale) {
  lens_.similarity = undistortion_.similarity = ImageSimilarity(offset, scale);
  Decorator::SetImageTransform(offset, scale);
}

util::StatusOr<std::unique_ptr<WarperBase>> StereographicWarp::Create(
    std::unique_ptr<WarperBase> inner, const Parameters& parameters) {
  const float width = parameters.width;
  const float height = parameters.height;
  const float max_radius = std::ceil(std::hypot(width * 0.5f, height * 0.5f));
  // Bounds the radius before a table is allocated: a width of 2000000000 would give about 1e9.
  if (width <= 0 || height <= 0 || max_radius > kMaxRadius) {
    return util::InvalidArgumentError("Invalid image size.");
  }
  const float focal_length =
      FocalLengthFromFov(parameters.diagonal_fov, width, height);
  const StereographicalMapping mapping(max_radius, focal_length,
                                       parameters.strength);
  const std::optional<float> perspective_radius =
      SearchRadius(mapping, max_radius, 1, 3);
  if (!perspective_radius.has_value()) {
    return util::InvalidArgumentError("Invalid field of view.");
  }

  RadialMapping from_perspective;
  from_perspective.centre = {width / 2, height / 2};
  from_perspective.table.resize(static_cast<size_t>(*perspective_radius));
  // Copied before the filling, so that both start with one centre and one length.
  RadialMapping to_perspective = from_perspective;
  FillForwardTable(mapping, &from_perspective.table);
  const util::Status status = FillInverseTable(mapping, &to_perspective.table);
  if (!status.ok()) return status;
  // Both tables have the same type, so exchanged arguments would compile: the inverse comes first.
  return std::unique_ptr<WarperBase>(
      new StereographicWarp(std::move(inner), std::move(to_perspective),
                            std::move(from_perspective)));
}

Vector2_32f StereographicWarp::ToCaptured(const Vector2_32f& p) const {
  return Decorator::ToCaptured(to_perspective_.Apply(p));
}

Vector2_32f StereographicWarp::ToCorrected(const Vector2_32f& p) const {
  return from_perspective_.Apply(Decorator::ToCorrected(p));
}

void StereographicWarp::SetImageTransform(const Vector2_32f& offset,
                                          float scale) {
  to_perspective_.similarity = from_perspective_.similarity =
      ImageSimilarity(offset, scale);
  Decorator::SetImageTransform(offset, scale);
}

}  // namespace orthane
}  // namespace wireless_android_camera
