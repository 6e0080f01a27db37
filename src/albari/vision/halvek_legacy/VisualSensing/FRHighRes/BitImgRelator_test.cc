/*
 * Checks both relators on noise pictures, whose patches are found again where the noise was
 * shifted to and end up scattered in other noise. Expected scores follow from the size of the
 * groups less two, over the size of the grid. The helpers give cues and relator the same graph, so
 * the nodes stay where makeGrid puts them, and the error tests spoil one field of a working
 * relator at a time.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgRelator.h"

#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Has to equal the default patchBit, which makeRelator leaves alone.
constexpr int32 kGridGroup = 12;

// A grid of 3 x 3 places, 44 pixels from each other.
egp_SpatialGraph makeGrid() {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < 9; ++i) {
    // Nodes lie at 36, 80 and 124 in both directions, row by row as the relator expects.
    egp_SpatialNode& node =
        graph.addNode(i, {static_cast<float>(i % 3 * 44 + 36),
                          static_cast<float>(i / 3 * 44 + 36), 0});
    node.groups.setBit(kGridGroup, true);
  }
  return graph;
}

vfh_BitImgCue makeCue(const eim_ByteImage& imageA) {
  vfh_BitImgCue cue;
  cue.binarize(imageA, 4);
  cue.refGraph.set(makeGrid());
  return cue;
}

vfh_BitImgRelator makeRelator(int32 patchWidthA) {
  vfh_BitImgRelator relator;
  relator.patchWidth = patchWidthA;
  // With patches of 32 pixels the margin is 32, so in 160 pixels places from 32 to 128 are allowed
  // and no node of the grid gets shifted.
  relator.searchWidth = 30;
  relator.maxDev = 2;
  relator.refGraph.set(makeGrid());
  relator.cols = 3;
  return relator;
}

class BitImgRelatorTest : public testing::TestWithParam<int32> {};

TEST_P(BitImgRelatorTest, CountsWhatMovedTogether) {
  const vfh_BitImgRelator relator = makeRelator(GetParam());
  const vfh_BitImgCue cue = makeCue(noise(160, 160));
  // All nine places form one group, which counts 9 - 2.
  EXPECT_FLOAT_EQ(relator.sim(cue, cue), 7 / 9.0f);
  eim_ByteImage moved = noise(160, 160, 5, -3);
  EXPECT_FLOAT_EQ(relator.sim(cue, makeCue(moved)), 7 / 9.0f);
  // The patch at 36 lies inside the square even after its move, while the next one begins at 64
  // and moves to 59 at the least. So only one place leaves the group: 8 - 2 of 9.
  drawNoise(moved, {0, 0, 58, 58}, -5, -3);  // One corner went elsewhere.
  EXPECT_FLOAT_EQ(relator.sim(cue, makeCue(moved)), 6 / 9.0f);
  EXPECT_LT(relator.sim(cue, makeCue(noise(160, 160, 1000))), 0.2f);
}

INSTANTIATE_TEST_SUITE_P(PatchWidths, BitImgRelatorTest,
                         testing::Values(16, 32),
                         testing::PrintToStringParamName());

// There, all patches would be the same one.
TEST(BitImgRelatorTest, RefusesPicturesWithoutRoomToSearch) {
  vfh_BitImgRelator relator = makeRelator(32);
  // Now the margin is 65, and 2 * 65 is more than either side.
  relator.searchWidth = 96;
  const vfh_BitImgCue cue = makeCue(noise(120, 128));
  EXPECT_THAT(errorOf([&] { relator.sim(cue, makeCue(noise(120, 128, 999))); }),
              HasSubstr("search width 96 is out of range for a picture of 120 "
                        "x 128 pixels"));
  // One side of 160 is enough. All centres share column 65, but the rows become 65, 80 and 95. The
  // three equal patches of a row always agree, so even other noise scores at least 3 / 9, against
  // 7 / 9 for the picture itself.
  const vfh_BitImgCue high = makeCue(noise(120, 160));
  EXPECT_GT(relator.sim(high, high),
            relator.sim(high, makeCue(noise(120, 160, 999))));
}

TEST(BitImgRelatorTest, SaysWhatIsMissing) {
  const vfh_BitImgCue cue = makeCue(noise(160, 160));
  const auto errorWith = [&](const auto& spoilA) {
    vfh_BitImgRelator relator = makeRelator(32);
    spoilA(relator);
    return errorOf([&] { relator.sim(cue, cue); });
  };
  EXPECT_THAT(errorWith([](auto& relator) { relator.patchWidth = 24; }),
              HasSubstr("patch width 24 is not supported"));
  // Nine places do not divide into rows of 2. They would into rows of -3, which only the test for
  // cols < 1 catches.
  for (const int32 cols : {0, 2, -3}) {
    EXPECT_THAT(errorWith([cols](auto& relator) { relator.cols = cols; }),
                HasSubstr("cols, rows mismatch"));
  }
  // No node is in this group, so the grid is empty.
  EXPECT_THAT(errorWith([](auto& relator) { relator.patchBit = 3; }),
              HasSubstr("cols, rows mismatch"));
  EXPECT_THAT(errorWith([](auto& relator) { relator.refGraph.ptr.release(); }),
              HasSubstr("egp_SpatialGraph"));
  EXPECT_THAT(
      errorWith([](auto& relator) { relator.searchWidth = 0x7FFFFFFF; }),
      HasSubstr("out of range"));
  EXPECT_THAT(errorOf([&] { makeRelator(32).sim(cue, makeFloatCue({1})); }),
              HasSubstr("cues must be vfh_BitImgCue"));
  // Only the first cue has to have a graph, as the grid is laid on that one alone.
  vfh_BitImgCue bare = cue;
  bare.refGraph.ptr.release();
  EXPECT_THAT(errorOf([&] { makeRelator(32).sim(bare, cue); }),
              HasSubstr("egp_SpatialGraph"));
}

vfh_BitImgRigid32Relator makeRigidRelator() {
  // Text of record 1.00 does not have the field symmetric, which stays false.
  return readFrom<vfh_BitImgRigid32Relator>(
      "vfh_BitImgRigid32Relator 1.00 xb = 1 yb = 1 cols = 3 rows = 2 max dev = "
      "2");
}

TEST(BitImgRigid32RelatorTest, FindsBlocksNearby) {
  vfh_BitImgRigid32Relator relator = makeRigidRelator();
  const vfh_BitImgCue cue = makeCue(noise(160, 128));
  // The picture has 5 x 4 blocks, of which 3 x 2 have a neighbour on every side. All six move
  // together and count 4.
  EXPECT_FLOAT_EQ(relator.sim(cue, cue), 4 / 6.0f);
  // The farthest offsets that are still searched.
  for (const int32 d : {-32, 32}) {
    EXPECT_FLOAT_EQ(relator.sim(cue, makeCue(noise(160, 128, d, -d))),
                    4 / 6.0f);
  }
  // Only the first one finds the blocks of the other.
  eim_ByteImage half = noise(160, 128);
  // Blocks in columns 1 and 2 cover pixels 32 to 95 and stay the same. Column 3 begins at 96 and
  // meets other noise, so four of six blocks are sure to agree.
  drawNoise(half, {96, 0, 160, 128}, 1000);
  const float oneWay = relator.sim(cue, makeCue(half));
  const float otherWay = relator.sim(makeCue(half), cue);
  relator.symmetric = true;
  EXPECT_FLOAT_EQ(relator.sim(cue, makeCue(half)), (oneWay + otherWay) / 2);
}

TEST(BitImgRigid32RelatorTest, RefusesGridsBeyondTheImage) {
  const vfh_BitImgCue cue = makeCue(noise(160, 128));
  const auto errorWith = [&](const auto& spoilA) {
    vfh_BitImgRigid32Relator relator = makeRigidRelator();
    spoilA(relator);
    return errorOf([&] { relator.sim(cue, cue); });
  };
  EXPECT_THAT(errorWith([](auto& relator) { relator.xb = 0; }),
              HasSubstr("grid does not fit into image: xb = 0, cols = 3, width "
                        "= 5"));
  EXPECT_THAT(errorWith([](auto& relator) { relator.cols = 0x7FFFFFFF; }),
              HasSubstr("xb = 1, cols = 2147483647"));
  // 1 + 3 + 1 is more than the 4 blocks of the height.
  EXPECT_THAT(errorWith([](auto& relator) { relator.rows = 3; }),
              HasSubstr("yb = 1, rows = 3, height = 128"));
  EXPECT_THAT(errorWith([](auto& relator) { relator.cols = -1; }),
              HasSubstr("cols = -1"));
  EXPECT_THAT(
      errorOf([&] { makeRigidRelator().sim(cue, makeCue(noise(128, 160))); }),
      HasSubstr("cues have different size"));
}

}  // namespace

FACE_NAMESPACE_END
