/*
 * Does the arithmetic of 3 x 3 projective transforms stored row by row, and fits them to pairs of
 * quads. Products and inverses are built in a separate matrix before anything is stored, so a
 * result may overwrite its own operand. The quad functions and the two-edge warps all end in one 8
 * x 8 linear solve that fixes the last value at 1. The free functions change coordinates by
 * multiplying the transform from both sides with a conversion and its inverse.
 */
#include "wireless/android/camera/common/homography_transform.h"

#include <Eigen/LU>
#include <Eigen/SVD>
#include <algorithm>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace {

using Matrix = std::array<float, HomographyTransform::kDimension>;  // By rows.

Matrix Product(const Matrix& a, const Matrix& b) {
  Matrix product;
  // `row` is the index of a row's first value (0, 3, 6), so product[5], for example, is row 3 plus
  // column 2: a[3] * b[2] + a[4] * b[5] + a[5] * b[8].
  for (int row = 0; row < 9; row += 3) {
    for (int column = 0; column < 3; ++column) {
      product[row + column] = a[row] * b[column] + a[row + 1] * b[column + 3] +
                              a[row + 2] * b[column + 6];
    }
  }
  return product;
}

// The adjugate over the determinant.
Matrix Inverted(const Matrix& h) {
  // Expanded along the first column; the three brackets are also the first row of the adjugate
  // below.
  const float determinant = h[0] * (h[4] * h[8] - h[5] * h[7]) +
                            h[3] * (h[2] * h[7] - h[1] * h[8]) +
                            h[6] * (h[1] * h[5] - h[2] * h[4]);
  // A determinant of 0 is not caught: the quotient is infinite, and the result holds values that
  // are not finite.
  const float s = 1 / determinant;
  return {(h[4] * h[8] - h[5] * h[7]) * s, (h[2] * h[7] - h[1] * h[8]) * s,
          (h[1] * h[5] - h[2] * h[4]) * s, (h[5] * h[6] - h[3] * h[8]) * s,
          (h[0] * h[8] - h[2] * h[6]) * s, (h[2] * h[3] - h[0] * h[5]) * s,
          (h[3] * h[7] - h[4] * h[6]) * s, (h[1] * h[6] - h[0] * h[7]) * s,
          (h[0] * h[4] - h[1] * h[3]) * s};
}

// From the pixels of an image to normalised coordinates and back.
Matrix PixelsToNormalized(float width, float height) {
  // Pixel rows count downwards while normalised y points up, hence the minus. In a 640 x 480
  // image, pixel (640, 0) becomes (1, 1) and (0, 480) becomes (-1, -1).
  return {2 / width, 0, -1, 0, -2 / height, 1, 0, 0, 1};
}
Matrix NormalizedToPixels(float width, float height) {
  return {width / 2, 0, width / 2, 0, -height / 2, height / 2, 0, 0, 1};
}

Matrix Load(const float* transform) {
  Matrix h;
  std::copy_n(transform, h.size(), h.begin());
  return h;
}

void StoreWithLastValueOne(const Matrix& h, float* transform) {
  // A common factor does not change where points go, so dividing by h[8] keeps the mapping. The
  // last value is then written as a literal 1, free of rounding.
  for (int i = 0; i < 8; ++i) transform[i] = h[i] / h[8];
  transform[8] = 1;
}

Vector2_32f MapPoint(const HomographyTransform& transform,
                     const Vector2_32f& point) {
  // The third component 1 makes the translation column count; dividing by the resulting z brings
  // the point back to the plane.
  const Vector3_32f p = transform.TransformPoint({point.x(), point.y(), 1});
  return {p.x() / p.z(), p.y() / p.z()};
}

}  // namespace

HomographyTransform HomographyTransform::Empty() {
  HomographyTransform transform;
  // The identity from the constructor stays underneath. Only Values() looks at the flag;
  // operator[] and the arithmetic still work on the nine numbers.
  transform.empty_ = true;
  return transform;
}

void HomographyTransform::SetIdentity() {
  values_ = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  empty_ = false;
}

bool HomographyTransform::Set(absl::Span<const float> values) {
  // An empty transform hands over a span of length 0, so setting from one is refused here as well.
  if (values.size() != values_.size()) return false;
  std::copy(values.begin(), values.end(), values_.begin());
  empty_ = false;
  return true;
}

bool HomographyTransform::NormalizeBySingularValue() {
  // The transpose, which has the same singular values.
  const Eigen::Matrix3f matrix = Eigen::Map<Eigen::Matrix3f>(values_.data());
  const Eigen::JacobiSVD<Eigen::Matrix3f> svd(matrix);
  if (svd.info() != Eigen::Success) {  // Infinite or NaN values.
    LOG(ERROR) << "Values that are not finite have no singular value!";
    return false;
  }
  // Eigen sorts singular values in decreasing order, so index 1 is the middle one: a diagonal of
  // 1, 4, 2 gives 4, 2, 1 and is divided by 2. They are never negative, so unlike the last value
  // this divisor cannot flip signs.
  const float middle = svd.singularValues()[1];
  if (middle == 0) {
    LOG(ERROR) << "The second singular value can't be 0!";
    return false;
  }
  Scale(1 / middle);
  return true;
}

bool HomographyTransform::NormalizeByLastValue() {
  if (values_[8] == 0) {
    LOG(ERROR) << "The last value can't be 0!";
    return false;
  }
  Scale(1 / values_[8]);
  return true;
}

void HomographyTransform::PreMultiply(const HomographyTransform& other) {
  // With column vectors the right factor acts first, so `other` is applied after the present
  // transform.
  values_ = Product(other.values_, values_);
}

bool HomographyTransform::MultiplyByInverse(const HomographyTransform& other) {
  values_ = Product(values_, Inverted(other.values_));
  return true;
}

void HomographyTransform::Inverse(HomographyTransform* inv_transform) const {
  CHECK(inv_transform != nullptr);
  // The inverse is complete before Set writes it, so `inv_transform` may be this very object.
  // Setting nine values also ends its empty state.
  inv_transform->Set(Inverted(values_));
}

void HomographyTransform::Scale(float s) {
  for (float& value : values_) value *= s;
}

void HomographyTransform::AddScaled(const HomographyTransform& other, float s) {
  for (int i = 0; i < kDimension; ++i) values_[i] += s * other.values_[i];
}

Vector3_32f HomographyTransform::TransformPoint(const Vector3_32f& p) const {
  const Matrix& h = values_;
  return {h[0] * p.x() + h[1] * p.y() + h[2] * p.z(),
          h[3] * p.x() + h[4] * p.y() + h[5] * p.z(),
          h[6] * p.x() + h[7] * p.y() + h[8] * p.z()};
}

void HomographyTransform::TransformQuad(const Quad& src, Quad* dst) const {
  CHECK(dst != nullptr);
  for (int i = 0; i < Quad::kNumCorners; ++i) {
    dst->SetCorner(i, MapPoint(*this, src.Corner(i)));
  }
}

void HomographyTransform::ToQuad(Quad* quad) const {
  CHECK(quad != nullptr);
  // The default quad is the unit quad with corners (-1, -1), (1, -1), (-1, 1) and (1, 1), in that
  // order.
  TransformQuad(Quad(), quad);
}

void HomographyTransform::FromQuad(const Quad& quad) {
  FitQuadToQuad(this, Quad(), quad);
}

bool HomographyTransform::Zoom(float factor) {
  if (factor == 0) {
    LOG(ERROR) << "The zoom factor can't be 0!";
    return false;
  }
  // Dividing the bottom row shrinks w, which enlarges u / w and v / w. With the identity and
  // factor 2, (3, 4) gets w = 0.5 and lands on (6, 8). The last value changes too, from 1 to 0.5.
  for (int i = 6; i < kDimension; ++i) values_[i] /= factor;
  return true;
}

void FitQuadToQuad(HomographyTransform* out, const Quad& src, const Quad& dst) {
  // With the last value 1, each corner (x, y) -> (u, v) gives two equations:
  //   h0 x + h1 y + h2 - u (h6 x + h7 y) = u
  //   h3 x + h4 y + h5 - v (h6 x + h7 y) = v
  Eigen::Matrix<float, 8, 8> a;
  Eigen::Matrix<float, 8, 1> b;
  for (int i = 0; i < Quad::kNumCorners; ++i) {
    const float x = src.Corner(i).x(), y = src.Corner(i).y();
    const float u = dst.Corner(i).x(), v = dst.Corner(i).y();
    // Corner i fills rows 2i and 2i + 1, so four corners give exactly the eight equations needed
    // for h0 to h7.
    a.row(2 * i) << x, y, 1, 0, 0, 0, -u * x, -u * y;
    a.row(2 * i + 1) << 0, 0, 0, x, y, 1, -v * x, -v * y;
    b[2 * i] = u;
    b[2 * i + 1] = v;
  }
  // Columns of pixels and of ones differ by orders of magnitude; equal lengths
  // keep the solution exact.
  Eigen::Matrix<float, 8, 1> scale;
  for (int column = 0; column < 8; ++column) {
    const float norm = a.col(column).norm();
    // A column is all zero when, for instance, every source x is 0; the factor 1 avoids a division
    // by zero.
    scale[column] = norm == 0 ? 1 : 1 / norm;
  }
  // The scaled system yields h divided by `scale`, so the product at the end restores h. Full
  // pivoting copes with a singular matrix, so collapsed corners still give finite numbers.
  const Eigen::Matrix<float, 8, 1> h =
      (a * scale.asDiagonal()).fullPivLu().solve(b).cwiseProduct(scale);

  Matrix values;
  std::copy_n(h.data(), 8, values.begin());
  values[8] = 1;
  out->Set(values);
}

void HomographyNormalizedToPixels(float* transform, int length, float width,
                                  float height) {
  CHECK_EQ(length, HomographyTransform::kDimension);
  // Read from the right: pixels become normalised, the transform acts, and the result goes back to
  // pixels.
  const Matrix h =
      Product(NormalizedToPixels(width, height),
              Product(Load(transform), PixelsToNormalized(width, height)));
  std::copy(h.begin(), h.end(), transform);
}

void HomographyPixelsToNormalized(float* transform, int length, float width,
                                  float height) {
  CHECK_EQ(length, HomographyTransform::kDimension);
  StoreWithLastValueOne(
      Product(PixelsToNormalized(width, height),
              Product(Load(transform), NormalizedToPixels(width, height))),
      transform);
}

void RescaleHomographyAxes(float* transform, int length, float a, float b,
                           float c) {
  CHECK(transform != nullptr);
  CHECK_EQ(length, HomographyTransform::kDimension);
  // D * H * D^-1 with D = diag(1 / b, -1 / c, 1 / a).
  Matrix h = Load(transform);
  // Entry (i, j) is multiplied by d_i / d_j, which leaves the diagonal alone. With a = 1000 and b
  // = 500, h[2] doubles, so a value of 0.1 becomes a shift of 0.2.
  h[1] *= -c / b;
  h[2] *= a / b;
  h[3] *= -b / c;
  h[5] *= -a / c;
  h[6] *= b / a;
  h[7] *= -c / a;
  StoreWithLastValueOne(h, transform);
}

void TwoEdgeHomography(const Rectangle& rectangle, const HomographyTransform& A,
                       const HomographyTransform& B,
                       const HomographyTransform& C, HomographyTransform* out) {
  // Copies, because PreMultiply works in place and A and B must stay as they are.
  HomographyTransform upper = A, lower = B;
  upper.PreMultiply(C);
  lower.PreMultiply(C);
  Quad src_quad;
  CHECK(src_quad.SetTo(rectangle));
  Quad dst_quad;
  for (int i = 0; i < Quad::kNumCorners; ++i) {
    // Corners 0 and 1 are the upper ones, 2 and 3 the lower ones. The fit then spreads the
    // difference between the two edges over the rows in between.
    dst_quad.SetCorner(i, MapPoint(i < 2 ? upper : lower, src_quad.Corner(i)));
  }
  FitQuadToQuad(out, src_quad, dst_quad);
}

void TwoEdgeHomographyFromInverses(const Rectangle& rectangle,
                                   const HomographyTransform& A,
                                   const HomographyTransform& B,
                                   const HomographyTransform& C,
                                   HomographyTransform* out) {
  HomographyTransform inverse_a, inverse_b;
  A.Inverse(&inverse_a);
  B.Inverse(&inverse_b);
  TwoEdgeHomography(rectangle, inverse_a, inverse_b, C, out);
}

}  // namespace common
}  // namespace wireless_android_camera
