/*
 * Tests the pairing of nodes by id, the maps between graphs, the similarity and
 * egp_transformMat(). A known face and a seen copy, moved by a given matrix and with its nodes in
 * another order, go through the map functions, so the right answer is known beforehand. The matrix
 * tests use positions that span space, lie in a plane or nearly do.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Mixes the axes and doubles lengths, so that swapped rows and columns or a lost scale show.
const ets_Float3DMat kDoubleTurn =
    ets_Float3DMat().rotation(ets_Float3DVec(0.3f, -0.2f, 0.5f)) * 2;

void expectNear(const ets_Float3DMat& matA, const ets_Float3DMat& expectedA) {
  for (int32 i = 0; i < 9; ++i) {
    // Entry i is in row i / 3 and column i % 3, so a failure that prints 5 means m[1][2].
    EXPECT_NEAR(matA.m[i / 3][i % 3], expectedA.m[i / 3][i % 3], 1e-4) << i;
  }
}

// Turned, scaled and moved, in another order and without the chin.
egp_SpatialGraph makeSeenFace(const ets_Float3DMat& matA) {
  egp_SpatialGraph face = makeFace();
  face.map(ets_Float3DAlt({5, -7, 9}, matA));
  egp_SpatialGraph seen;
  // Node 0 of the known face is seen at index 2, which the test of the map in space relies on.
  for (const int32 i : {2, 1, 0, 4, 3}) seen.addNode() = face.node(i);
  // A node with a negative id, which must not take part in any fit.
  seen.addNode().id = -1;
  return seen;
}

TEST(GraphPairTest, CarriesFacesBack) {
  egp_SpatialGraph known = makeFace();
  const egp_SpatialGraph seen = makeSeenFace(kDoubleTurn);
  egp_SpatialGraph back = seen;
  // Fitted from the seen face to the known one, so it has to undo the turn, the scale and the
  // move.
  back.map(egp_alt3D(seen, known, ets_RIGID));
  // Stops before the sixth node, whose id of -1 has no partner in the known face.
  for (int32 i = 0; i < 5; ++i) {
    EXPECT_LT(
        (back.position(i) - known.position(known.nodeIndex(seen.node(i).id)))
            .norm(),
        1e-3);
  }
  // The other direction gives the matrix itself, though only x and y of the seen face are used.
  expectNear(egp_rigidAlt(known, seen).mat, kDoubleTurn);
}

TEST(GraphPairTest, MapsInTheImage) {
  const egp_SpatialGraph known = makeFace();
  // A quarter turn about z with a scale of 2: (1, 0) goes to (0, 2). Depth does not enter x and y,
  // so a map in the image can be exact.
  const egp_SpatialGraph seen =
      makeSeenFace(ets_Float3DMat(0, -2, 0, 2, 0, 0, 0, 0, 2));
  egp_SpatialGraph byAlt = known;
  byAlt.mapXY(egp_alt(known, seen, ets_RIGID));
  egp_SpatialGraph byMap = known;
  byMap.mapXY(egp_rbfMap(known, seen, ets_RIGID, ege_RBF_LINEAR));
  // The rigid fit is already exact, which leaves the smooth map nothing to add.
  EXPECT_LT(distance(byAlt, byMap), 1e-3);
  EXPECT_NEAR(egp_sim(byAlt, seen), 1, 1e-4);
  ege_RBFMap3D map;
  egp_rbfMap3D(known, seen, map, ets_RIGID, ege_RBF_LINEAR);
  EXPECT_LT((map.map(known.position(0)) - seen.position(2)).norm(), 1e-3);
}

TEST(GraphPairTest, ComparesFacesAsTheyLie) {
  egp_SpatialGraph graph;
  graph.addNode().id = 1;
  graph.addNode().id = 2;
  // Two nodes 2 apart have a radius of 1 about their centre.
  graph.position(1).x = 2;
  EXPECT_EQ(egp_sim(graph, graph), 1);
  egp_SpatialGraph moved = graph;
  moved.translate(ets_Float2DVec(0, 1));
  // Both nodes are off by 1, so this is 1 / (1 + 1).
  EXPECT_EQ(egp_sim(graph, moved), 0.5f);
  EXPECT_EQ(egp_sim(graph, makeFace()), 0);
  // Leaves one common id, and a single place has no extent.
  moved.node(1).id = -1;
  EXPECT_EQ(egp_sim(moved, moved), 0);
}

TEST(GraphPairTest, FindsMatrices) {
  ets_Float3DVecArr src, dst, flat;
  for (const ets_Float3DVec& vec :
       {ets_Float3DVec(0, 0, 0), {3, 0, 1}, {0, 2, 0}, {1, 1, 4}}) {
    // Four positions that are not in one plane, the fewest that determine the matrix.
    src.append(vec);
    dst.append(kDoubleTurn.mapVec(vec));
    flat.append(ets_Float2DVec(dst[dst.size() - 1]));
  }
  ets_Float3DMat mat;
  egp_transformMat(mat, src, dst, false);
  expectNear(mat, kDoubleTurn);
  // The flat targets determine two rows, and completing the third brings back the whole matrix.
  egp_transformMat(mat, src, flat, true);
  expectNear(mat, kDoubleTurn);
  // As the source, the flat positions lie in a plane, so there is no fit.
  egp_transformMat(mat, flat, src, true);
  expectNear(mat, ets_Float3DMat());
  // In profile, nothing is seen of a head's width.
  const ets_Float3DMat profile(0, 0, 2, 0, 2, 0, -2, 0, 0);
  for (int32 i = 0; i < src.size(); ++i) {
    flat[i] = ets_Float2DVec(profile.mapVec(src[i]));
  }
  // Rows (0, 0, 2) and (0, 2, 0) have the cross product (-4, 0, 0), which at length 2 becomes the
  // missing row (-2, 0, 0).
  egp_transformMat(mat, src, flat, true);
  expectNear(mat, profile);
  // Both eyes and a corner of the mouth: no plane of the coordinates.
  ets_Float3DVecArr few, seen;
  for (const ets_Float3DVec& vec : {ets_Float3DVec(-31.2f, -20.1f, -12.3f),
                                    {32.4f, -21.3f, -12.7f},
                                    {-24.6f, 38.5f, -4.1f}}) {
    few.append(vec);
    seen.append(ets_Float2DVec(vec * 2));
    // Runs with one, two and three positions, none of which span space.
    egp_transformMat(mat, few, seen, true);
    expectNear(mat, ets_Float3DMat());
  }
  // With the other corner, which no model has quite in their plane.
  few.append({25.1f, 38.2f, -3.9f});
  // Twice the position would be (50.2, 76.4). The 0.7 on top acts as noise, which must not decide
  // what the matrix does across the near plane.
  seen.append({50.9f, 77.1f, 0});
  egp_transformMat(mat, few, seen, true);
  expectNear(mat, ets_Float3DMat());
  EXPECT_THAT(
      errorOf([&] { egp_transformMat(mat, src, ets_Float3DVecArr(), true); }),
      HasSubstr("different size"));
}

}  // namespace

FACE_NAMESPACE_END
