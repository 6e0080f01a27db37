/*
 * Checks the flow on drawn squares whose true place is known, so that the graph it returns can be
 * measured against squareFace() of the same place. Other tests give it settings and faces that it
 * has to refuse, and read it back from both formats and from the older version.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_video.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

TEST(GaborFlowTest, FollowsASquareUntilItIsGone) {
  vtr_GaborFlow flow = makeSquareFlow();
  flow.init(squareAt(60, 90), squareFace(60, 90));
  egp_SpatialGraph face;
  // The square goes from x = 62 to 140, two pixels a frame. Errors that added up from frame to
  // frame would pass the limit of 1.5.
  for (int32 frame = 1; frame <= 40; ++frame) {
    const int32 x = 60 + 2 * frame;
    EXPECT_GT(flow.process(squareAt(x, 90), face), 0.2) << frame;
    EXPECT_LT(distance(face, squareFace(static_cast<float>(x), 90)), 1.5)
        << frame;
  }
  eim_ByteImage empty(320, 240);
  empty.fill(20);
  EXPECT_LE(flow.process(empty, face), 0);
}

TEST(GaborFlowTest, EndsWhateverFilesAskFor) {
  vtr_GaborFlow flow = makeSquareFlow();
  // The largest int32: the test ends in useful time only if the flow stops before it has made that
  // many steps.
  flow.dispIterations = 0x7fffffff;
  flow.init(squareAt(60, 90), squareFace(60, 90));
  egp_SpatialGraph face;
  EXPECT_GT(flow.process(squareAt(62, 90), face), 0.2);
  EXPECT_LT(distance(face, squareFace(62, 90)), 1.5);
}

TEST(GaborFlowTest, TellsWhatItCannotUse) {
  vtr_GaborFlow flow = makeSquareFlow();
  EXPECT_THAT(errorOf([&] { flow.init(eim_RGBByteImage(), squareFace(0, 0)); }),
              HasSubstr("eim_ByteImage or eim_SegmLCByteImage required"));
  flow.workWidth = 30000;
  EXPECT_THAT(errorOf([&] { flow.init(squareAt(0, 0), squareFace(0, 0)); }),
              HasSubstr("30000 x 30000 pixels is too large"));
  // Each case first puts back what the last one spoiled, so that every error comes from one cause
  // alone.
  flow.workWidth = 64;
  flow.refDistance = vde_RefDistance(0, 9, 20);
  EXPECT_THAT(errorOf([&] { flow.init(squareAt(0, 0), squareFace(0, 0)); }),
              HasSubstr("no distance between nodes 0 and 9"));
  flow.refDistance = vde_RefDistance(0, 1, 20);
  egp_SpatialGraph face = squareFace(0, 0);
  // The nodes stay where they are and only get the ids 10, 11 and 12, which leaves none in common
  // with the reference graph.
  for (int32 i = 0; i < 3; ++i) face.node(i).id = 10 + i;
  EXPECT_THAT(errorOf([&] { flow.init(squareAt(0, 0), face); }),
              EndsWith("the face has no node of the reference graph"));
}

TEST(GaborFlowTest, ReadsDataThatHasOnlyADistance) {
  const vtr_GaborFlow flow = makeSquareFlow();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vtr_GaborFlow>(written(flow, ioType), ioType);
    EXPECT_EQ(written(copy), written(flow));
  }
  const std::string text = written(flow);
  // The old text ends before the track type and the coordinate adjustment, which forFields() lists
  // only from 101 and 102 on.
  const auto old = readFrom<vtr_GaborFlow>(
      "vtr_GaborFlow 1.00 gabor param = " + written(flow.gaborParam) +
      " ref graph = NULL ref distance = 30 work width = 64 y offs = 0 "
      "init cluster = " +
      written(flow.initCluster) +
      " disp iterations = 4 sim thr = 0.5 conf offset = 0");
  // Only the 30 comes from the text. The node ids have to come from the class itself.
  EXPECT_EQ(old.refDistance.value, 30);
  EXPECT_EQ(old.refDistance.id2, 1);
  EXPECT_EQ(old.workWidth, 64);
}

}  // namespace

FACE_NAMESPACE_END
