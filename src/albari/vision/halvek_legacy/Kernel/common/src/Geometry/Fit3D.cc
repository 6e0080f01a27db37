#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Svd.h"

FACE_NAMESPACE_BEGIN

namespace {

ets_Float3DMat identity() { return ets_Float3DMat().setIdentity(); }

ege_Cluster3D centered(ege_Cluster3D clusterA) {
  clusterA.translate(-clusterA.center());
  return clusterA;
}

ets_FloatMat toFloatMat(const ets_Float3DMat& matA) {
  ets_FloatMat mat(3, 3);
  for (int32 row = 0; row < 3; ++row) {
    std::copy_n(matA.m[row], 3, mat[row].begin());
  }
  return mat;
}

ets_Float3DMat toFloat3DMat(const ets_FloatMat& matA) {
  ets_Float3DMat mat;
  for (int32 row = 0; row < 3; ++row) {
    std::copy_n(matA[row].begin(), 3, mat.m[row]);
  }
  return mat;
}

// The turn, perhaps mirrored, that is in a sum of products. What lies outside
// the plane of points is left out.
ets_Float3DMat orthogonalPart(const ets_Float3DMat& matA) {
  ets_FloatMat u, v;
  ets_FloatVec w;
  ets_svd(toFloatMat(matA), u, w, v);
  ets_Float3DMat to = toFloat3DMat(u.transposed());
  const ets_Float3DMat from = toFloat3DMat(v.transposed());
  // The least value is often too small for floats, which would turn faces with
  // little depth by some degrees. Its direction follows from the others.
  const ets_Float3DVec normal = to.row(0).cross(to.row(1));
  const float depth = normal.dotPrd(matA.mapVec(from.row(2)));
  const float side =
      std::abs(depth) > 1e-5f * w[0] ? std::copysign(1.0f, depth) : 0;
  to.m[2][0] = side * normal.x;
  to.m[2][1] = side * normal.y;
  to.m[2][2] = side * normal.z;
  return to.transposed() * from;
}

float trace(const ets_Float3DMat& matA) {
  return matA.m[0][0] + matA.m[1][1] + matA.m[2][2];
}

// How much of space points fill for their size, by their products: 0 if they
// lie in a plane or on a line.
double fullness(const ets_Float3DMat& productsA) {
  return productsA.det() / std::pow(trace(productsA), 3);
}

// For two clusters about their centres.
ets_Float3DMat fittedMat(const ege_Cluster3D& srcA, const ege_Cluster3D& dstA,
                         ets_AltType altTypeA) {
  const ets_Float3DMat src = ege_productSum(srcA, srcA);
  const ets_Float3DMat dst = ege_productSum(dstA, dstA);
  const float scale = ege_fitScale(trace(src), trace(dst));
  switch (altTypeA) {
    case ets_TRANS:
      return identity();
    case ets_TRANS_SCALE:
      return identity() * scale;
    case ets_RIGID:
      return orthogonalPart(ege_productSum(dstA, srcA)) * scale;
    case ets_LINEAR: {
      if (fullness(src) > 1e-6) {  // Floats tell no less from rounding.
        return ege_productSum(dstA, srcA) *
               toFloat3DMat(toFloatMat(src).inverse(nullptr));
      }
      ert_warn("no success");  // The points lie in a plane.
      return identity() * scale;
    }
    case ets_TRANS_SCALE_XYZ: {
      ets_Float3DMat mat;
      for (int32 i = 0; i < 3; ++i) {
        mat.m[i][i] = ege_fitScale(src.m[i][i], dst.m[i][i]);
      }
      return mat;
    }
    default:
      throw ert_Error(
          "ets_Float3DAlt ege_Cluster3D::alt( const ege_Cluster3D& clusterA, "
          "ets_AltType altTypeA ) const: altType '%s' is not handled",
          ets_string(altTypeA).c_str());
  }
}

// What so many points are enough for.
ets_AltType possibleType(ets_AltType altTypeA, int32 countA) {
  if (countA < 4 && altTypeA == ets_LINEAR) altTypeA = ets_RIGID;
  if (countA < 3 && altTypeA == ets_RIGID) altTypeA = ets_TRANS_SCALE;
  if (countA < 2 && altTypeA == ets_TRANS_SCALE) altTypeA = ets_TRANS;
  return altTypeA;
}

// Makes two vectors orthogonal by moving both as far.
void orthogonalize(ets_Float3DVec& aA, ets_Float3DVec& bA) {
  const ets_Float3DVec sum = aA + bA;
  if (sum.norm2() < 1e-20) return;
  const double k = std::max(0.25 - aA.dotPrd(bA) / sum.norm2(), 0.0);
  const ets_Float3DVec part = sum * static_cast<float>(0.5 - std::sqrt(k));
  aA -= part;
  bA -= part;
}

}  // namespace

bool ege_isShallow(const ets_Float3DMat& productsA) {
  return !(fullness(productsA) > 1e-5);
}

ets_Float3DMat ege_productSum(const ege_Cluster3D& aA,
                              const ege_Cluster3D& bA) {
  ets_Float3DMat sum;
  for (int32 i = 0; i < aA.size(); ++i) {
    const float a[] = {aA[i].x, aA[i].y, aA[i].z};
    const float b[] = {bA[i].x, bA[i].y, bA[i].z};
    for (int32 row = 0; row < 3; ++row) {
      for (int32 column = 0; column < 3; ++column) {
        sum.m[row][column] += a[row] * b[column];
      }
    }
  }
  return sum;
}

ets_Float3DAlt ege_Cluster3D::alt(const ege_Cluster3D& clusterA,
                                  ets_AltType altTypeA) const {
  if (clusterA.size() != size()) {
    throw ert_Error(
        "ets_Float3DAlt ege_Cluster3D::alt( const ege_Cluster3D& clusterA, "
        "ets_AltType altTypeA ) const: clusterA.size() = '%i' differs from "
        "size() = '%i' ",
        clusterA.size(), size());
  }
  if (size() == 0 || altTypeA == ets_IDENTITY) return {{}, identity()};
  const ets_Float3DMat mat = fittedMat(centered(*this), centered(clusterA),
                                       possibleType(altTypeA, size()));
  return {clusterA.center() - mat.mapVec(center()), mat};
}

ets_Float3DAlt ege_rigidAlt(const ege_Cluster3D& srcA,
                            const ege_Cluster2D& dstA) {
  if (srcA.size() != dstA.size()) {
    throw ert_Error(
        "ets_Float3DAlt ege_rigidAlt( const ege_Cluster3D& srcA, const "
        "ege_Cluster2D& dstA ):\ncluster-sizes differ");
  }
  ege_Cluster3D dst;
  dst = dstA;
  const ege_Cluster3D src = centered(srcA);
  ets_Float3DMat products = ege_productSum(src, src);
  ets_Float3DMat seen = ege_productSum(centered(dst), src);
  auto& m = products.m;
  const float spread = m[0][0] + m[1][1];
  if (m[2][2] * 1e8 < spread) m[2][2] = spread;  // Without depth.
  // What so few landmarks leave open turns within the image. Seen from its end,
  // a line has no direction there.
  if (ege_isShallow(products) && spread > 1e-6 * m[2][2]) {
    const ets_Float3DMat open = identity() * (0.005f * trace(products));
    products += open;
    seen += ets_Float3DAlt(ege_Cluster2D(srcA).alt(dstA, ets_RIGID)).mat * open;
  }
  const ets_Float3DMat linear = seen * products.inverted();
  ets_Float3DVec a = linear.row(0);
  ets_Float3DVec b = linear.row(1);
  orthogonalize(a, b);
  const float scale =
      static_cast<float>(std::sqrt((a.norm2() + b.norm2()) / 2));
  if (a.norm2() >= ege_tiny) a.normalize();
  if (b.norm2() >= ege_tiny) b.normalize();
  const ets_Float3DVec c = a.cross(b);
  const ets_Float3DMat mat =
      ets_Float3DMat(a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z) * scale;
  return {dst.center() - mat.mapVec(srcA.center()), mat};
}

FACE_NAMESPACE_END
