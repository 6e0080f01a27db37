/*
 * Checks the energy of vtp_Topology, its form as matrix and vector, and what transform, scale and
 * read do to it. Expected energies come from pairs with simple precisions, where they can be
 * worked out by hand. Faulty input must raise and leave the topology as it was.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"

#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

ets_FloatVec shapeOf(const egp_SpatialGraph& graphA) {
  ets_FloatVec shape;
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const ets_Float3DVec& position = graphA.position(i);
    for (const float value : {position.x, position.y, position.z}) {
      shape.append(value);
    }
  }
  return shape;
}

TEST(TopologyTest, KnowsHowMuchShapesDiffer) {
  const vtp_Topology topology = makeTopology({{0, 0, 0}, {10, 0, 0}});
  ets_FloatVec shape = topology.posVec;
  // The nodes are now 12 apart instead of 10. With the identity as precision, the energy is 2 * 2
  // = 4.
  shape[3] = 12;
  EXPECT_FLOAT_EQ(topology.error(shape), 4);
  shape[0] = 2;  // Where it lies does not count.
  EXPECT_FLOAT_EQ(topology.error(shape), 0);
  shape.size(3, true);
  EXPECT_THAT(errorOf([&] { topology.error(shape); }),
              HasSubstr("pA has incorrect size"));
}

TEST(TopologyTest, WritesTheEnergyAsMatrixAndVector) {
  vtp_Topology topology = makeFaceShape();
  // Each pair has six values: xx, xy, xz, yy, yz and zz. The first two are changed, so that a
  // mix-up of rows or axes shows.
  for (int32 i = 0; i < topology.precVec.size(); i += 6) {
    topology.precVec[i] = 3;  // Less free in x, which goes with y.
    topology.precVec[i + 1] = 0.5f;
  }
  const ets_FloatVec& mean = topology.posVec;
  ets_FloatMat mat;
  ets_FloatVec vec;
  topology.precisionMatrix(mat);
  topology.precisionVector(vec);
  const ets_FloatVec product = mat * mean;
  for (int32 i = 0; i < vec.size(); ++i) {
    EXPECT_NEAR(product[i], vec[i], 1e-3) << i;
  }
  const ets_FloatVec other = shapeOf(makeTurnedFace());
  const ets_FloatVec pull = mat * (other - mean);
  double energy = 0;
  for (int32 i = 0; i < pull.size(); ++i) energy += pull[i] * (other - mean)[i];
  // Compared as a ratio, since the rounding of floats grows with the energy.
  EXPECT_NEAR(topology.error(other) / energy, 1, 1e-5);
}

TEST(TopologyTest, KeepsItsEnergyWhenItIsTurned) {
  const vtp_Topology topology = makeFaceShape();
  vtp_Topology turned = topology;
  // Lengths double, so precisions must fall to a quarter: a difference of 3 becomes 6, and 36 / 4
  // is 9 again.
  const ets_Float3DMat mat = vde_poseMat({10, 20, 15}, vde_EULER_ZXY) * 2;
  turned.transform(mat);
  egp_SpatialGraph shape = topology.graph();
  shape.position(2).x += 3;
  const float energy = topology.error(shapeOf(shape));
  EXPECT_FLOAT_EQ(energy, 45);  // 9 for each other node.
  for (int32 i = 0; i < shape.nodeCount(); ++i) {
    shape.position(i) = mat.mapVec(shape.position(i));
  }
  EXPECT_NEAR(turned.error(shapeOf(shape)), energy, 0.01);
}

TEST(TopologyTest, IsScaledToADistance) {
  vtp_Topology topology = makeFaceShape();
  topology.scale(vde_RefDistance(0, 1, 120));
  // The y of node 5 equals the distance between nodes 0 and 1, so it must become 120 too.
  EXPECT_NEAR(topology.graph().position(5).y, 120, 1e-4);
  for (const auto& [reference, fault] :
       {std::pair(vde_RefDistance(0, 9, 120), "nodes (0,9) not found"),
        std::pair(vde_RefDistance(1, 1, 120), "no distance between nodes"),
        std::pair(vde_RefDistance(0, 1, 0), "no distance between nodes")}) {
    // Lambdas cannot capture structured bindings before C++20, hence the reference r.
    EXPECT_THAT(errorOf([&, &r = reference] { topology.scale(r); }),
                HasSubstr(fault));
  }
  // The refused calls have changed nothing.
  EXPECT_NEAR(topology.graph().position(5).y, 120, 1e-4);
}

TEST(TopologyTest, RefusesListsThatDoNotFit) {
  const vtp_Topology topology = makeFaceShape();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vtp_Topology>(written(topology, ioType), ioType);
    EXPECT_EQ(written(copy), written(topology));
  }
  vtp_Topology noPosition = topology;
  // Six nodes need 3 * 6 = 18 coordinates and 15 pairs * 6 = 90 precisions. One coordinate is
  // missing here, and one whole pair below.
  noPosition.posVec.size(17, true);
  vtp_Topology noPrecision = topology;
  noPrecision.precVec.size(84, true);
  for (const vtp_Topology& faulty : {noPosition, noPrecision}) {
    vtp_Topology read;
    EXPECT_THAT(errorOf([&] { readFrom(written(faulty), read); }),
                HasSubstr("do not fit 6 nodes"));
    EXPECT_EQ(read.size(), 0);
  }
}

}  // namespace

FACE_NAMESPACE_END
