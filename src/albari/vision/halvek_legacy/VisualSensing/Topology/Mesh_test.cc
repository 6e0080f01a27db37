/*
 * Builds small meshes, changes them, and compares nodes, triangles and positions with expected
 * values. Many tests start from a square of two triangles; where the order of triangles and
 * corners matters, they read the list back as text. The tests of fitting move nodes onto landmarks
 * and measure how far they end up from the places they should reach. The last two feed altered
 * streams to read() and check what the mesh holds afterwards.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A square of 10 pixels, cut from the upper left to the lower right. The ids
// are 10 to 13, clockwise from the upper left.
vtp_Mesh makeSquare() {
  vtp_Mesh mesh;
  mesh.addNode({0, 0, 0}, 10);
  mesh.addNode({10, 0, 0}, 11);
  mesh.addNode({10, 10, 0}, 12);
  mesh.addNode({0, 10, 0}, 13);
  // Both triangles run the same way round, so both are seen from the front. For 0, 1, 2 the z of
  // the normal is 10 * 10 - 0 * 10 = 100.
  mesh.addTriangle({0, 1, 2});
  mesh.addTriangle({0, 2, 3});
  return mesh;
}

// The digits of a triangle are run together, so the text is only clear for nodes below 10.
std::string trianglesOf(const vtp_Mesh& meshA) {
  std::string text;
  for (const ets_Int3DVec& t : meshA.triangles()) {
    for (const int32 node : {t.x, t.y, t.z}) text += std::to_string(node);
    text += " ";
  }
  return text;
}

TEST(MeshTest, TellsTheSidesOfTriangles) {
  // Neighbours show the same side if they pass their common edge in opposite directions: here the
  // first goes from 0 to 1, the second from 1 to 0.
  EXPECT_TRUE(vtp_Mesh::commonSurface({0, 1, 2}, {1, 0, 3}));
  EXPECT_TRUE(vtp_Mesh::commonSurface({0, 1, 2}, {3, 0, 2}));
  // Both go from 0 to 1, so they show opposite sides.
  EXPECT_FALSE(vtp_Mesh::commonSurface({0, 1, 2}, {0, 1, 3}));
  EXPECT_THAT(errorOf([] {
                vtp_Mesh::commonSurface({0, 1, 2}, {0, 3, 4});
              }),
              HasSubstr("(0,1,2) and (0,3,4) have no common edge"));
}

TEST(MeshTest, FindsWhatIsSeenFromTheFront) {
  vtp_Mesh mesh = makeSquare();
  // The cut lies on x = y, so a point with x > y is in triangle 0 and one with x < y in triangle
  // 1.
  EXPECT_EQ(mesh.findTriangle({8, 2}), 0);
  EXPECT_EQ(mesh.findTriangle({2, 8}), 1);
  EXPECT_EQ(mesh.findTriangle({12, 8}), -1);
  // Half a turn about the vertical axis at x = 5 maps x to 10 - x. The square still covers (2, 2),
  // but its normals now point away.
  mesh.transform(ets_Float3DMat(-1, 0, 0, 0, 1, 0, 0, 0, -1), {5, 0, 0});
  EXPECT_EQ(mesh.findTriangle({2, 2}), -1);
}

TEST(MeshTest, IsSplit) {
  vtp_Mesh mesh = makeSquare();
  // Both triangles have the edge. Each keeps its index with node 0 replaced by 4, and its other
  // half, with 2 replaced by 4, is appended. Replacing a corner in place keeps the direction of
  // the triangle.
  mesh.splitEdge({0, 2}, {5, 5, 1}, 14);
  EXPECT_EQ(trianglesOf(mesh), "412 423 014 043 ");
  mesh = makeSquare();
  // Only triangle 0 has this edge, so 023 stays as it was and one half is appended.
  mesh.splitEdge({0, 1}, {5, 0, 1}, 14);
  EXPECT_EQ(trianglesOf(mesh), "412 023 042 ");
  mesh = makeSquare();
  // Each of the three parts is 023 with another corner replaced by 4; the first takes index 1 and
  // the others go to the end.
  mesh.splitTriangle(1, {2, 8, 1}, 14);
  EXPECT_EQ(trianglesOf(mesh), "012 423 043 024 ");
  EXPECT_EQ(mesh.ids()[4], 14);
  EXPECT_EQ(mesh.mirrorNode(4), -1);
  EXPECT_THAT(errorOf([&] { mesh.splitTriangle(4, {}, 15); }),
              HasSubstr("there is no triangle 4"));
}

TEST(MeshTest, GrowsAtItsBorder) {
  vtp_Mesh mesh = makeSquare();
  mesh.transform(ets_Float3DMat(1, 0, 0, 0, 1, 0, 2, 0, 1), {});  // z = 2 * x
  // The way from triangle 0 leaves the square through the edge from 1 to 2. The new triangle
  // passes it from 2 to 1 and so shows the same side. The depth of the new node continues the
  // plane of triangle 0: 2 * 20 = 40.
  ASSERT_TRUE(mesh.addSurface({8, 4}, {20, 4}, 14));
  EXPECT_EQ(trianglesOf(mesh), "012 023 421 ");
  EXPECT_EQ(mesh.positions()[4], ets_Float3DVec(20, 4, 40));
  // Another one below, and one between the two.
  ASSERT_TRUE(mesh.addSurface({4, 8}, {4, 20}, 15));
  // Both ends now lie on the two added triangles, which share node 2. The gap is closed with nodes
  // that exist, so the count stays at 6 and id 16 is not used.
  ASSERT_TRUE(mesh.addSurface({4, 12}, {13, 4}, 16));
  EXPECT_EQ(mesh.nodeCount(), 6);
  EXPECT_EQ(mesh.findTriangle({11, 11}), 4);
  // No way out, no start and no common corner.
  EXPECT_FALSE(mesh.addSurface({4, 8}, {4, 30}, 16));
  // The start lies beside the mesh, so there is no triangle to grow from.
  EXPECT_FALSE(mesh.addSurface({-5, 8}, {30, 8}, 16));
  // Both points lie in triangle 0, so there is no gap between them.
  EXPECT_FALSE(mesh.addSurface({8, 2}, {8, 3}, 16));
  EXPECT_EQ(mesh.triangles().size(), 5);
}

TEST(MeshTest, ForgetsRemovedNodes) {
  vtp_Mesh mesh = makeSquare();
  mesh.addNode({5, 15, 0}, 14);
  mesh.addTriangle({3, 2, 4});
  mesh.setMirrorNodes(1, 3);
  mesh.setMirrorNodes(2, 4);
  // Triangles 023 and 324 go with node 3. Node 4 then moves to index 3, and links to it have to
  // follow, while the link from 1 to the removed node is cleared.
  ASSERT_TRUE(mesh.removeNode(3));
  EXPECT_EQ(mesh.mirrorNode(1), -1);
  EXPECT_EQ(mesh.mirrorNode(2), 3);  // The last node has moved there.
  EXPECT_EQ(mesh.ids()[3], 14);
  EXPECT_EQ(trianglesOf(mesh), "012 ");
  EXPECT_FALSE(mesh.removeNode(4));
  EXPECT_FALSE(mesh.removeNode(-1));
  // Now the removed node is the last one itself, so no other has to move.
  ASSERT_TRUE(mesh.removeNode(3));
  EXPECT_EQ(mesh.mirrorNode(2), -1);
  EXPECT_EQ(trianglesOf(mesh), "012 ");
}

TEST(MeshTest, KnowsItsSize) {
  vtp_Mesh mesh = makeSquare();
  EXPECT_EQ(mesh.center(), ets_Float3DVec(5, 5, 0));
  EXPECT_EQ(mesh.bounds(), ets_FloatRect(0, 0, 10, 10));
  EXPECT_FLOAT_EQ(mesh.distance(10, 12), std::sqrt(200.0f));
  EXPECT_THAT(errorOf([&] { mesh.distance(9, 8); }), HasSubstr("id1 (9)"));
  EXPECT_THAT(errorOf([&] { mesh.distance(10, 8); }), HasSubstr("id2 (8)"));
  EXPECT_EQ(vtp_Mesh().center(), ets_Float3DVec());
}

TEST(MeshTest, RemembersHowItWasMoved) {
  const vtp_Mesh mesh = makeSquare();
  vtp_Mesh moved = mesh;
  // The order counts: node 0 goes to (1, 2, 3) and then, doubled about (5, 5, 5), to (-3, -1, 1).
  // The principal map has to chain the steps in the same order.
  moved.translate({1, 2, 3});
  moved.scale(2, {5, 5, 5});
  moved.transform(vde_poseMat({10, 20, 30}, vde_EULER_ZXY), {1, 0, 0});
  for (int32 i = 0; i < mesh.nodeCount(); ++i) {
    const ets_Float3DVec expected =
        moved.principalAlt().mapVec(mesh.positions()[i]);
    EXPECT_LT((moved.positions()[i] - expected).norm(), 1e-4) << i;
  }
}

TEST(MeshTest, FitsLandmarks) {
  const egp_SpatialGraph face = makeTurnedFace();
  const egp_SpatialGraph shape = makeFaceShape().graph();
  vtp_Mesh mesh;
  for (int32 i = 0; i < shape.nodeCount(); ++i) {
    mesh.addNode(shape.position(i), shape.node(i).id);
  }
  // Copied before the fit, so that it still has the old positions when the returned map is applied
  // to it.
  vtp_Mesh other = mesh;
  mesh.addNode({0, 0, 0}, -1);
  const ege_RBFMap3D map = mesh.fitToGraph(face);
  EXPECT_LT(distance(mesh.graph(false), face), 1e-2);
  EXPECT_EQ(mesh.principalAlt().mat, face.principalMat);
  EXPECT_EQ(mesh.principalAlt().vec, face.center());
  // What lies between the landmarks turns along.
  const ets_Float3DVec origin = mesh.positions()[6];
  EXPECT_LT(origin.norm(), 1e-2);
  other.transform(map);
  EXPECT_LT(distance(other.graph(false), face), 1e-2);
}

// As detectors find them in an image. With two or three, the pose counts, too.
TEST(MeshTest, FitsLandmarksWithoutTheirDepths) {
  const ets_Float3DMat pose = vde_poseMat({10, 20, 15}, vde_EULER_ZXY);
  for (const int32 landmarks : {2, 3, 5}) {
    SCOPED_TRACE(landmarks);
    vtp_Topology shape = makeFaceShape();
    const egp_SpatialGraph ahead = shape.graph();
    shape.transform(pose * 2);
    const egp_SpatialGraph truth = shape.graph();
    vtp_Mesh mesh;
    egp_SpatialGraph seen;
    seen.principalMat = pose;
    for (int32 i = 0; i < truth.nodeCount(); ++i) {
      mesh.addNode(ahead.position(i), i);
      const ets_Float3DVec& place = truth.position(i);
      // Landmarks beyond the given number are left out, yet the checks below cover all nodes, so
      // the fit has to place the unseen ones, too. The pose holds no size; the factor 2 has to
      // come from the landmarks.
      if (i < landmarks) seen.addNode(i, {place.x, place.y, 0});
    }
    mesh.fitToGraph(seen);
    const egp_SpatialGraph face = mesh.graph(false);
    EXPECT_LT(distanceInImage(face, truth), 0.1);
    // An image does not tell how far away a face is, so only the difference of two depths is
    // compared.
    EXPECT_NEAR(face.position(2).z - face.position(0).z,
                truth.position(2).z - truth.position(0).z, 0.1);
  }
}

// No other face has those of the mesh.
TEST(MeshTest, KeepsTheDepthsOfOthersFaces) {
  const egp_SpatialGraph shape = makeFaceShape().graph();
  vtp_Mesh mesh;
  egp_SpatialGraph face = shape;
  for (int32 i = 0; i < shape.nodeCount(); ++i) {
    mesh.addNode(shape.position(i), i);
    // Stretched before the turn, which mixes the depths into x and y.
    face.position(i).z *= 1.5f;
  }
  face.transform(vde_poseMat({10, 20, 15}, vde_EULER_ZXY) * 2, {});
  mesh.fitToGraph(face);
  EXPECT_LT(distance(mesh.graph(false), face), 1e-2);
}

TEST(MeshTest, MovesOntoASingleLandmark) {
  vtp_Mesh mesh;
  mesh.addNode({0, 0, 0}, 0);
  mesh.addNode({10, 0, 0}, 1);
  egp_SpatialGraph seen;
  // Without landmarks the mesh stays where it is.
  mesh.fitToGraph(seen);
  EXPECT_EQ(mesh.positions()[1], ets_Float3DVec(10, 0, 0));
  seen.addNode(0, {50, 60, 0});
  // One landmark only shifts the mesh, by (50, 60, 0), so node 1 goes from (10, 0, 0) to (60, 60,
  // 0).
  mesh.fitToGraph(seen);
  EXPECT_EQ(mesh.positions()[1], ets_Float3DVec(60, 60, 0));
}

TEST(MeshTest, BecomesAGraph) {
  vtp_Mesh mesh = makeSquare();
  mesh.addNode({5, 5, 5}, -1);
  EXPECT_EQ(mesh.graph(false).nodeCount(), 4);
  EXPECT_EQ(mesh.graph(false).edgeCount(), 0);
  EXPECT_EQ(mesh.graph(true).nodeCount(), 5);
  // Four sides and the cut, which counts once although two triangles share it.
  EXPECT_EQ(mesh.graph(true).edgeCount(), 5);
}

TEST(MeshTest, RefusesNodesThatAreNotThere) {
  vtp_Mesh mesh = makeSquare();
  mesh.setMirrorNodes(1, 3);
  const std::string text = written(mesh);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vtp_Mesh>(written(mesh, ioType), ioType);
    EXPECT_EQ(written(copy), text);
  }
  for (const auto& [from, to, fault] :
       {std::tuple("( 0, 2, 3 )", "( 0, 2, 4 )", "(0,2,4) lacks a node"),
        std::tuple("( 0, 2, 3 )", "( -1, 2, 3 )", "(-1,2,3) lacks a node"),
        std::tuple("( -1, 3, -1, 1 )", "( -1, 4, -1, 1 )", "no node 4"),
        std::tuple("size = 4 ( 10, 11, 12, 13 )", "size = 3 ( 10, 11, 12 )",
                   "3 ids and 4 sides do not fit 4 nodes")}) {
    std::string faulty = text;
    const size_t place = faulty.find(from);
    // Guards the test itself: if the text format changes, nothing would be replaced and the stream
    // would not be faulty.
    ASSERT_NE(place, std::string::npos) << from << text;
    faulty.replace(place, std::string(from).size(), to);
    vtp_Mesh read;
    EXPECT_THAT(errorOf([&] { readFrom(faulty, read); }), HasSubstr(fault));
    // A refused stream must not leave half a mesh behind.
    EXPECT_EQ(read.nodeCount(), 0);
  }
}

TEST(MeshTest, SurvivesDamagedData) {
  vtp_Mesh mesh = makeSquare();
  mesh.setMirrorNodes(1, 3);
  forDamagedData(mesh, [](const std::string& data, esm_IOType ioType) {
    vtp_Mesh read;
    // The message is ignored, because damaged data may be refused or still be readable. In both
    // cases the triangles that are there must be usable.
    errorOf([&] { readFrom(data, read, ioType); });
    ets_Int3DVec nodes;
    for (int32 i = 0; i < read.triangles().size(); ++i) {
      EXPECT_LT(read.triangles()[i].z, read.nodeCount());
      read.triangle(i);
      read.symTriangle(i, nodes);
    }
  });
}

}  // namespace

FACE_NAMESPACE_END
