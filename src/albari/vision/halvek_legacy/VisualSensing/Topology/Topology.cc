/*
 * Keeps a rest shape of nodes with a precision matrix for each pair of them, and measures how far
 * another shape departs from it. forPairs() walks the pairs in stored order, and the matrices, the
 * vectors and error() are sums over that walk. With M from precisionMatrix() and b from
 * precisionVector(), error() of a shape x equals x'Mx - 2x'b plus a constant, so the shape of
 * least error solves Mx = b.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"

FACE_NAMESPACE_BEGIN

namespace {

// A symmetric 3 x 3 matrix has six different numbers, stored here as its upper triangle, row by
// row.
constexpr int32 kPairNumbers = 6;

ets_Float3DMat matrixOf(const float* triangleA) {
  const float* const p = triangleA;
  return {p[0], p[1], p[2], p[1], p[3], p[4], p[2], p[4], p[5]};
}

void setZeros(int32 sizeA, ets_FloatVec& vecA) {
  vecA.size(sizeA, false);
  vecA.fill(0);
}

void setZeros(int32 sizeA, ets_FloatMat& matA) {
  matA.size(sizeA, sizeA);
  matA.fill(0);
}

float isotropic(const ets_Float3DMat& precisionA) {
  return (precisionA.m[0][0] + precisionA.m[1][1] + precisionA.m[2][2]) / 3;
}

}  // namespace

template <typename Function>
void vtp_Topology::forPairs(const Function& functionA) const {
  // Pairs come as (1, 0), (2, 0), (2, 1), (3, 0) and so on, so three nodes take 18 numbers. Code
  // that writes precVec must keep this order.
  const float* triangle = precVec.data;
  for (int32 i = 1; i < size(); ++i) {
    for (int32 j = 0; j < i; ++j, triangle += kPairNumbers) {
      functionA(i, j, matrixOf(triangle));
    }
  }
}

esm_InStream& vtp_Topology::read(esm_InStream& inA) {
  vtp_Topology topology = *this;
  topology.ebs_TmplRecord::read(inA);
  // 64 bits keep the product below from overflowing with many nodes. This object takes the new
  // values over as the last step, after the sizes were compared.
  const int64 size = topology.idArr.size();
  if (topology.posVec.size() != 3 * size ||
      topology.precVec.size() != kPairNumbers * size * (size - 1) / 2) {
    inA.raiseParseError("%i positions and %i precisions do not fit %i nodes",
                        topology.posVec.size(), topology.precVec.size(),
                        topology.idArr.size());
  }
  *this = topology;
  return inA;
}

void vtp_Topology::transform(const ets_Float3DMat& matA) {
  for (int32 i = 0; i < size(); ++i) {
    const ets_Float3DVec moved = matA.mapVec(position(i));
    float* const p = posVec.data + 3 * i;
    p[0] = moved.x;
    p[1] = moved.y;
    p[2] = moved.z;
  }
  const ets_Float3DMat back = matA.inverted();
  const ets_Float3DMat backTransposed = back.transposed();
  // Writing during the walk works because forPairs() hands out a copy of each matrix before its
  // six numbers are replaced.
  float* next = precVec.data;
  forPairs([&](int32, int32, const ets_Float3DMat& precisionA) {
    // The inverse on both sides keeps the error the same when both shapes go through matA, which
    // must have an inverse. At twice the size, precisions drop to a quarter.
    const ets_Float3DMat moved = backTransposed * precisionA * back;
    for (int32 row = 0; row < 3; ++row) {
      for (int32 column = row; column < 3; ++column) {
        *next++ = moved.m[row][column];
      }
    }
  });
}

void vtp_Topology::scale(const vde_RefDistance& refDistanceA) {
  constexpr const char* kSignature =
      "void vtp_Topology::scale( const vde_RefDistance& refDistanceA )";
  const int32 i = idArr.find(refDistanceA.id1);
  const int32 j = idArr.find(refDistanceA.id2);
  if (i == size() || j == size()) {
    throw ert_Error("%s:\nrefernce nodes (%i,%i) not found", kSignature,
                    refDistanceA.id1, refDistanceA.id2);
  }
  const double distance = (position(i) - position(j)).norm();
  // The negated form refuses NaN too. Two equal ids give distance 0 and also end here.
  if (!(distance > 0 && refDistanceA.value > 0)) {
    throw ert_Error("%s:\nno distance between nodes %i and %i", kSignature,
                    refDistanceA.id1, refDistanceA.id2);
  }
  // With 2 between the nodes and a reference of 6, everything grows threefold.
  transform(ets_Float3DMat().setIdentity() *
            static_cast<float>(refDistanceA.value / distance));
}

void vtp_Topology::precisionMatrix(ets_FloatMat& matA) const {
  setZeros(3 * size(), matA);
  forPairs([&](int32 i, int32 j, const ets_Float3DMat& precisionA) {
    for (int32 row = 0; row < 3; ++row) {
      for (int32 column = 0; column < 3; ++column) {
        const float p = precisionA.m[row][column];
        // Diagonal blocks add up over the pairs of a node, while a block beside the diagonal
        // belongs to one pair and is set once. Rows therefore sum to zero: moving all nodes alike
        // costs nothing, and the matrix alone has no inverse.
        matA[3 * i + row][3 * i + column] += p;
        matA[3 * j + row][3 * j + column] += p;
        matA[3 * i + row][3 * j + column] = -p;
        matA[3 * j + row][3 * i + column] = -p;
      }
    }
  });
}

void vtp_Topology::precisionVector(ets_FloatVec& vecA) const {
  setZeros(3 * size(), vecA);
  forPairs([&](int32 i, int32 j, const ets_Float3DMat& precisionA) {
    const ets_Float3DVec pull = precisionA.mapVec(position(i) - position(j));
    const float p[] = {pull.x, pull.y, pull.z};
    for (int32 row = 0; row < 3; ++row) {
      vecA[3 * i + row] += p[row];
      vecA[3 * j + row] -= p[row];
    }
  });
}

void vtp_Topology::isotropicMatrix(ets_FloatMat& matA) const {
  setZeros(size(), matA);
  forPairs([&](int32 i, int32 j, const ets_Float3DMat& precisionA) {
    // One weight for all directions separates x, y and z, so a matrix with one row for each node
    // serves all three.
    const float weight = isotropic(precisionA);
    matA[i][i] += weight;
    matA[j][j] += weight;
    matA[i][j] = -weight;
    matA[j][i] = -weight;
  });
}

void vtp_Topology::isotropicVectors(ets_FloatVec& xVecA, ets_FloatVec& yVecA,
                                    ets_FloatVec& zVecA) const {
  setZeros(size(), xVecA);
  setZeros(size(), yVecA);
  setZeros(size(), zVecA);
  forPairs([&](int32 i, int32 j, const ets_Float3DMat& precisionA) {
    // Each vector ends up as the isotropic matrix times one coordinate of the rest positions.
    const ets_Float3DVec pull =
        (position(i) - position(j)) * isotropic(precisionA);
    xVecA[i] += pull.x;
    xVecA[j] -= pull.x;
    yVecA[i] += pull.y;
    yVecA[j] -= pull.y;
    zVecA[i] += pull.z;
    zVecA[j] -= pull.z;
  });
}

float vtp_Topology::error(const ets_FloatVec& shapeA) const {
  if (shapeA.size() != posVec.size()) {
    throw ert_Error(
        "%s:\npA has incorrect size",
        "float vtp_Topology::error( const ets_FloatVec& pA ) const");
  }
  double energy = 0;
  forPairs([&](int32 i, int32 j, const ets_Float3DMat& precisionA) {
    // Just differences between nodes count. A single pair with the identity as precision that is 2
    // too long costs 2 * 2 = 4.
    const ets_Float3DVec rest = positionOf(shapeA, i) - positionOf(shapeA, j) -
                                (position(i) - position(j));
    energy += rest.dotPrd(precisionA.mapVec(rest));
  });
  return static_cast<float>(energy);
}

egp_SpatialGraph vtp_Topology::graph(const ets_FloatVec& shapeA) const {
  egp_SpatialGraph graph;
  graph.init(size());
  for (int32 i = 0; i < size(); ++i) {
    // Fills in ids and places without adding edges; shapeA needs three values for each node.
    graph.node(i).id = idArr[i];
    graph.setPosition(i, positionOf(shapeA, i));
  }
  return graph;
}

FACE_NAMESPACE_END
