/*
 * Tests alignment and projection on drawn faces, where dark spots on a light ground mark the
 * nodes. The face and the reference have the same node ids but different shapes, which tells
 * bending from mere aligning. The projector tests use an identity map, so that the features are
 * the normed pixels themselves.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/ImageProjector.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatAlt.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SplitMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

egp_SpatialGraph makeGraph(std::initializer_list<ets_Float3DVec> positionsA) {
  egp_SpatialGraph graph;
  for (const ets_Float3DVec& position : positionsA) {
    // Ids count up from 0, so nodes at the same place in two lists belong together.
    graph.addNode(graph.nodeCount(), position);
  }
  return graph;
}

// Dark spots of 5 x 5 pixels at the nodes.
eim_ByteImage draw(const egp_SpatialGraph& graphA) {
  eim_ByteImage image(64, 64);
  image.fill(200);
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const auto x = static_cast<int32>(graphA.position(i).x);
    const auto y = static_cast<int32>(graphA.position(i).y);
    for (int32 j = 0; j < 25; ++j) {
      // Index j runs through the spot row by row, from (x - 2, y - 2) to (x + 2, y + 2). A node
      // therefore has to lie at least 2 pixels inside the image.
      image.pixel(x - 2 + j % 5, y - 2 + j / 5) = 0;
    }
  }
  return image;
}

egp_SpatialGraph makeReference() {
  return makeGraph({{4, 4, 0}, {12, 4, 0}, {8, 12, 0}});
}

// Twice as large, and the last node lies elsewhere.
egp_SpatialGraph makeFace() {
  // Twice the reference and 12 pixels further on would put the last node at (28, 36). It is 12
  // pixels to the right of that, so no turning and scaling can bring all three nodes into place.
  return makeGraph({{20, 20, 0}, {36, 20, 0}, {40, 36, 0}});
}

class AlignmentTest : public testing::Test {
 protected:
  const egp_SpatialGraph referenceE = makeReference();
  const egp_SpatialGraph faceE = makeFace();
};

using ImageProjectorTest = AlignmentTest;

TEST_F(AlignmentTest, BendsTheFaceToTheReference) {
  eim_ByteImage face;
  vfs_bendFace(draw(faceE), faceE, referenceE, 16, 16, face);
  for (int32 i = 0; i < 3; ++i) {
    const ets_Float3DVec& place = referenceE.position(i);
    EXPECT_EQ(
        face.pixel(static_cast<int32>(place.x), static_cast<int32>(place.y)), 0)
        << i;
  }
  // Halfway between the first two nodes the ground must show. A face that is dark all over would
  // pass the loop, but not this.
  EXPECT_EQ(face.pixel(8, 4), 200);
}

TEST_F(AlignmentTest, MovesTheReferenceToTheFace) {
  eim_ByteImage face;
  egp_SpatialGraph reference = referenceE;
  vfs_alignFaceAndReference(draw(faceE), faceE, 16, 16, face, reference);
  for (int32 i = 0; i < 3; ++i) {
    const ets_Float3DVec& place = reference.position(i);
    // Adding 0.5 rounds to the nearest pixel. The limit leaves some room above the 0 of the spots,
    // far from the 200 of the ground.
    EXPECT_LT(face.pixel(static_cast<int32>(place.x + 0.5f),
                         static_cast<int32>(place.y + 0.5f)),
              20)
        << i;
  }
  // As before, the face is nothing but turned and scaled.
  const double eyes = (reference.position(1) - reference.position(0)).norm();
  const double cheek = (reference.position(2) - reference.position(1)).norm();
  // The face has 16.49 / 16 = 1.03 here, but the reference had 8.94 / 8 = 1.12 before, so an
  // unmoved reference would fail.
  EXPECT_NEAR(cheek / eyes, std::hypot(4, 16) / 16, 1e-4);
}

TEST_F(AlignmentTest, RefusesWhatCannotBeAligned) {
  egp_SpatialGraph stranger = faceE;
  // Only the last node, with id 2, is still shared.
  stranger.node(0).id = 7;
  stranger.node(1).id = 8;
  eim_ByteImage face;
  EXPECT_THAT(errorOf([&] {
                vfs_bendFace(draw(faceE), stranger, referenceE, 16, 16, face);
              }),
              HasSubstr("only 1 nodes of the reference graph are in the face"));
  EXPECT_THAT(errorOf([&] {
                vfs_alignFace(draw(faceE), faceE, referenceE, 0, 16, face);
              }),
              HasSubstr("array is empty"));
  EXPECT_THAT(errorOf([&] {
                vfs_alignFace(draw(faceE), faceE, referenceE, 40000, 40000,
                              face);
              }),
              HasSubstr("a face of 40000 x 40000 pixels is too large"));
}

vfs_ImageProjector makeProjector() {
  vfs_ImageProjector projector;
  projector.width = 16;
  // Other than the width, so that mixing them up would show. The last node of the reference, at y
  // = 12, lies just below the 12 rows.
  projector.height = 12;
  projector.graph = makeReference();
  projector.vectorMap.set(vfs_IdentityMap());
  return projector;
}

TEST_F(ImageProjectorTest, GivesFeaturesOfTheFaceWhereverItIs) {
  vfs_ImageProjector projector = makeProjector();
  egp_SpatialGraph moved = faceE;
  moved.translate(ets_Float2DVec(7, 5));
  for (const bool normalizes : {true, false}) {
    projector.normalizeLandmarks = normalizes;
    ets_FloatVec features, others;
    projector.project(draw(faceE), faceE, features);
    EXPECT_EQ(features.size(), 16 * 12);
    // Features with sum 0 and length 1 make the product below a correlation, which is 1 for equal
    // faces.
    EXPECT_NEAR(features.sum(), 0, 1e-4);
    EXPECT_NEAR(features.norm(), 1, 1e-5);
    projector.project(draw(moved), moved, others);
    EXPECT_GT(features.dotPrd(others), 0.99f);
  }
}

TEST_F(ImageProjectorTest, GivesZerosForAnEvenFace) {
  eim_ByteImage even(64, 64);
  even.fill(77);
  ets_FloatVec features;
  makeProjector().project(even, faceE, features);
  // Equal pixels have no contrast that could be brought to length 1, and the answer must be zeros
  // rather than a division by 0.
  EXPECT_THAT(features, testing::Each(0));
}

TEST_F(ImageProjectorTest, ReadsOldFiles) {
  const std::string sizeAndGraph =
      "width = 16\nheight = 12\ngraph = " + written(referenceE);
  // Version 1.00 has the affine map first, and neither of the later fields.
  const auto first = readFrom<vfs_ImageProjector>(
      "vfs_ImageProjector 1.00\nalt = " + written(ets_FloatAlt()) +
      sizeAndGraph);
  EXPECT_EQ(first.vectorMap.object()->classId().name,
            std::string("ets_FloatAlt"));
  EXPECT_EQ(first.width, 16);
  // Version 1.01 has a vector map but not the choice of bending, which keeps its default.
  const auto second = readFrom<vfs_ImageProjector>(
      "vfs_ImageProjector 1.01\n" + sizeAndGraph + "vector map = NULL\n");
  EXPECT_TRUE(second.normalizeLandmarks);
  ets_FloatVec features;
  // Reading accepts a missing vector map; only its use raises.
  EXPECT_NE(errorOf([&] { second.project(draw(faceE), faceE, features); }), "");
  const vfs_ImageProjector present = makeProjector();
  EXPECT_EQ(written(readFrom<vfs_ImageProjector>(written(present))),
            written(present));
}

}  // namespace

FACE_NAMESPACE_END
