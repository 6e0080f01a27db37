/*
 * Does the arithmetic behind the warps: the lens formula for single points, and tables that scale
 * a point's distance from a centre. The formula runs directly, while its radial inverse is sampled
 * at whole radii, swapped and interpolated by LagrangianInterpolator. Tables hold factors, new
 * radius over old, and not radii. Both fill functions write entry 0 and so need a table that is
 * not empty.
 */
#include "wireless/android/camera/orthane/lib_orthane/warpfield.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "base/check.h"

namespace wireless_android_camera {
namespace orthane {

using common::Vector2_32f;

namespace {

// The coefficients, followed by zeros.
std::array<float, LensCorrection::kMaxDistortionModelLength>
DistortionCoefficients(const GeometricCalibration& calibration) {
  std::array<float, LensCorrection::kMaxDistortionModelLength> coefficients{};
  const int count =
      std::min<int>(calibration.radial_distortion_size(), coefficients.size());
  std::copy_n(calibration.radial_distortion().begin(), count,
              coefficients.begin());
  return coefficients;
}

// The index of a whole radius, or of the last entry.
size_t TableIndex(float radius, size_t size) {
  // NaN fails the comparison and takes the last entry, so the cast sees just numbers that fit.
  return radius < size - 1 ? static_cast<size_t>(radius) : size - 1;
}

}  // namespace

Vector2_32f LensCorrection::Distort(const Vector2_32f& p) const {
  const Vector2_32f pixel = similarity.offset + p * similarity.inverse_scale;
  const std::array<float, 9>& k = inverse_intrinsics;
  // With the last row {0, 0, 1} from CreateLensCorrection the divisor is 1, and w is the zoom
  // alone.
  const float w = zoom / (k[6] * pixel.x() + k[7] * pixel.y() + k[8]);
  const float x = (k[0] * pixel.x() + k[1] * pixel.y() + k[2]) * w;
  const float y = (k[3] * pixel.x() + k[4] * pixel.y() + k[5]) * w;

  const float r2 = x * x + y * y;
  // For k1 = -0.1 alone and a point at x = 0.8, y = 0: r2 = 0.64 and radial = 1 - 0.064 = 0.936.
  const float radial = (1 + r2 * (k1 + r2 * (k2 + r2 * k3))) /
                       (1 + r2 * (k4 + r2 * (k5 + r2 * k6)));
  const Vector2_32f distorted{
      x * radial + 2 * p1 * x * y + p2 * (r2 + 2 * x * x) + r2 * (s1 + s2 * r2),
      y * radial + p1 * (r2 + 2 * y * y) + 2 * p2 * x * y +
          r2 * (s3 + s4 * r2)};
  return (principal_point + focal_length * distorted - similarity.offset) *
         similarity.scale;
}

Vector2_32f RadialMapping::Apply(const Vector2_32f& p) const {
  const Vector2_32f v =
      p * similarity.inverse_scale - centre + similarity.offset;
  const float radius = std::hypot(v.x(), v.y());
  // The fraction of the radius is dropped: 1999.7 uses entry 1999.
  const float factor = table[TableIndex(radius, table.size())];
  return (centre + v * factor - similarity.offset) * similarity.scale;
}

util::StatusOr<LensCorrection> CreateLensCorrection(
    const GeometricCalibration& calibration) {
  if (calibration.radial_distortion_size() >
      LensCorrection::kMaxDistortionModelLength) {
    return util::InvalidArgumentError("Too many distortion coefficients.");
  }
  const float fx = calibration.focal_length_x();
  const float fy = calibration.focal_length_y();
  const float cx = calibration.principal_point_x();
  const float cy = calibration.principal_point_y();
  if (fx == 0 || fy == 0) {
    return util::InvalidArgumentError("Invalid focal length.");
  }

  LensCorrection lens;
  lens.focal_length = {fx, fy};
  lens.principal_point = {cx, cy};
  // p1 and p2 sit between k2 and k3, so the numbers of the radial terms do not follow their
  // indices.
  const auto c = DistortionCoefficients(calibration);
  lens.k1 = c[0];
  lens.k2 = c[1];
  lens.p1 = c[2];
  lens.p2 = c[3];
  lens.k3 = c[4];
  lens.k4 = c[5];
  lens.k5 = c[6];
  lens.k6 = c[7];
  lens.s1 = c[8];
  lens.s2 = c[9];
  lens.s3 = c[10];
  lens.s4 = c[11];
  lens.inverse_intrinsics = {1 / fx, 0, -cx / fx, 0, 1 / fy, -cy / fy, 0, 0, 1};
  return lens;
}

util::StatusOr<RadialMapping> CreateUndistortionTable(
    const GeometricCalibration& calibration, float max_radius, float scale) {
  // This form of the test refuses NaN too, before the cast to size_t below.
  if (!(max_radius >= 0 && max_radius <= kMaxRadius)) {
    return util::InvalidArgumentError("Invalid calibration region.");
  }
  RadialMapping undistortion;
  undistortion.similarity = ImageSimilarity(
      {calibration.image_offset_x(), calibration.image_offset_y()},
      calibration.image_scale());
  undistortion.centre = {calibration.principal_point_x(),
                         calibration.principal_point_y()};
  undistortion.table.resize(static_cast<size_t>(max_radius + 4));
  const util::Status status =
      FillInverseTable(CreateLensDistortionRadialMapping(calibration, scale),
                       &undistortion.table);
  if (!status.ok()) return status;
  return undistortion;
}

// The result holds copies, so it may outlive the calibration. It carries the radial terms alone:
// p1, p2 and s1 to s4 shift points by direction, which a radius does not tell.
RadiusFunction CreateLensDistortionRadialMapping(
    const GeometricCalibration& calibration, float scale) {
  const auto c = DistortionCoefficients(calibration);
  const float k1 = c[0], k2 = c[1], k3 = c[4], k4 = c[5], k5 = c[6], k6 = c[7];
  const float inverse_focal_length =
      2 / (calibration.focal_length_x() + calibration.focal_length_y());
  return [=](float radius) {
    const float rho = radius * scale;
    const float t = (rho * inverse_focal_length) * (rho * inverse_focal_length);
    return rho * (1 + t * (k1 + t * (k2 + t * k3))) /
           (1 + t * (k4 + t * (k5 + t * k6)));
  };
}

void FillForwardTable(const RadiusFunction& f, std::vector<float>* table) {
  (*table)[0] = 1;
  for (size_t k = 1; k < table->size(); ++k) (*table)[k] = f(k) / k;
}

// Samples f at whole radii, swaps the pairs and interpolates, to find the radius that f carries to
// each whole k. INVALID_ARGUMENT if fewer than four samples rise or the last is infinite.
util::Status FillInverseTable(const RadiusFunction& f,
                              std::vector<float>* table) {
  const size_t size = table->size();
  // Where the curve turns back, its inverse ends.
  std::vector<float> values = {0};
  std::vector<float> radii = {0};
  for (size_t radius = 1; radius <= size + 2; ++radius) {
    const float value = f(radius);
    // The interpolator needs rising values. NaN ends the run as well.
    if (!(value > values.back())) break;
    values.push_back(value);
    radii.push_back(radius);
  }
  if (values.size() < 4 || !std::isfinite(values.back())) {
    return util::InvalidArgumentError("Invalid distortion curve.");
  }

  // Past the last sample the factor stays constant. For k1 = -0.1, a focal length of 2500 and 2504
  // entries, the samples end at f(2506) = 2254.2, so entries from 2255 on repeat entry 2254. This
  // has to be read before the vectors are moved.
  const size_t cliff =
      std::ceil(std::min(values.back(), static_cast<float>(size)));
  const LagrangianInterpolator inverse(std::move(values), std::move(radii));
  (*table)[0] = 1;
  for (size_t k = 1; k < cliff; ++k) (*table)[k] = inverse(k) / k;
  std::fill(table->begin() + cliff, table->end(), (*table)[cliff - 1]);
  return util::OkStatus();
}

LagrangianInterpolator::LagrangianInterpolator(std::vector<float> x,
                                               std::vector<float> y)
    : x_(std::move(x)), y_(std::move(y)) {
  CHECK(x_.size() == y_.size()) << "data size mistmatch";
  CHECK(x_.size() >= 4) << "too few points";
}

float LagrangianInterpolator::operator()(float v) const {
  const ptrdiff_t next = std::lower_bound(x_.begin(), x_.end(), v) - x_.begin();
  const ptrdiff_t last_start = static_cast<ptrdiff_t>(x_.size()) - 4;
  // Takes four points, starting with the one before v: for x = 0, 1, 2, ... and v = 5.5 these are
  // 5 to 8. Near the end the last four serve, and beyond it they extrapolate. Signed types let
  // next - 1 be -1.
  const ptrdiff_t start = std::clamp<ptrdiff_t>(next - 1, 0, last_start);
  float result = 0;
  for (ptrdiff_t node = start; node < start + 4; ++node) {
    // Each weight is 1 at its own point and 0 at the other three, so the curve meets the samples.
    // Equal x values would divide by zero.
    float numerator = 1;
    float denominator = 1;
    for (ptrdiff_t other = start; other < start + 4; ++other) {
      if (other == node) continue;
      numerator *= v - x_[other];
      denominator *= x_[node] - x_[other];
    }
    result += y_[node] * (numerator / denominator);
  }
  return result;
}

}  // namespace orthane
}  // namespace wireless_android_camera
