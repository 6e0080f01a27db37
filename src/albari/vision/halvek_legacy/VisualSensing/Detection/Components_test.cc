// The standard implementations of the interfaces, and the library.

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_head.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LinearPoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdGraphMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdSurfaceEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

struct ShrinkCase {
  int32 factor;
  uint8 first;  // The first pixel, from a 6 x 6 image of y * 6 + x.
  int32 size;
};

TEST(DownscaleImageTrafoTest, AveragesBlocks) {
  eim_ByteImage image(6, 6);
  for (int32 i = 0; i < 36; ++i) image.begin()[i] = static_cast<uint8>(i);
  for (const auto& [factor, first, size] :
       {ShrinkCase{1, 0, 6}, ShrinkCase{2, 4, 3}, ShrinkCase{3, 7, 2},
        ShrinkCase{4, 10, 1}}) {
    eim_ByteImage out;
    egp_SpatialGraph graph;
    vde_DownscaleImageTrafo({}, factor).process(image, head(), out, graph);
    EXPECT_EQ(out.width(), size) << factor;
    EXPECT_EQ(out.pixel(0, 0), first) << factor;
    EXPECT_FLOAT_EQ(graph.position(4).y, 6.0f / factor);
  }
}

TEST(DownscaleImageTrafoTest, CutsARegionOut) {
  eim_RGBByteImage image;
  image.size(10, 10);
  image.fill(ebs_RGBByte());
  eim_RGBByteImage out;
  egp_SpatialGraph graph;
  const vde_DownscaleImageTrafo trafo({2, 4, 100, 100}, 2);
  trafo.process(image, head(), out, graph);
  EXPECT_EQ(out.width(), 4);
  EXPECT_EQ(out.height(), 3);
  EXPECT_FLOAT_EQ(graph.position(4).x, -1);
  EXPECT_FLOAT_EQ(graph.position(4).y, 1);
  constexpr int32 kMax = std::numeric_limits<int32>::max();
  vde_DownscaleImageTrafo({-kMax, 4, kMax, 100}, 2).process(image, head(), out);
  EXPECT_EQ(out.width(), 5);
  EXPECT_EQ(out.height(), 3);
  eim_ByteImage grey;
  EXPECT_THAT(errorOf([&] { trafo.process(image, head(), grey); }),
              testing::EndsWith("cannot handle image formats "
                                "(eim_RGBByteImage) --> (eim_ByteImage)"));
  EXPECT_THAT(errorOf([&] {
                vde_DownscaleImageTrafo({}, 0).process(image, head(), out);
              }),
              testing::EndsWith("factorE (0) must be larger 0"));
}

TEST(LinearPoseEstimatorTest, FindsTheTurnOfAHead) {
  vde_LinearPoseEstimator estimator;
  ets_Float3DMat pose;
  EXPECT_THAT(errorOf([&] { estimator.process(head(), pose); }),
              testing::EndsWith("ref graph missing"));
  estimator.refGraph.set(head());
  const ets_Float3DMat turn = vde_poseMat({10, 20, 30}, vde_EULER_ZXY);
  egp_SpatialGraph seen = head();
  seen.map(turn * 4);
  estimator.process(seen, pose);
  for (int32 i = 0; i < 9; ++i) {
    EXPECT_NEAR(pose.m[i / 3][i % 3], turn.m[i / 3][i % 3], 1e-3);
  }
  egp_SpatialGraph eye;
  eye.addNode() = seen.node(0);
  estimator.process(eye, pose);
  EXPECT_EQ(pose, ets_Float3DMat().setIdentity());
}

TEST(StdSurfaceEstimatorTest, TurnsTheSurfaceWithTheHead) {
  vde_StdSurfaceEstimator estimator;
  estimator.graph.set(head());
  egp_SpatialGraph seen;
  seen.principalMat = ets_Float3DMat(0, -1, 0, 1, 0, 0, 0, 0, 1);
  const egp_SpatialGraph surface = estimator.surface(seen);
  EXPECT_EQ(surface.position(4).x, -6);
  EXPECT_TRUE(surface.principalMat == seen.principalMat);
}

TEST(InterfaceTest, EqualsItsWholeFamily) {
  const vde_PoseEstimator any;
  EXPECT_TRUE(any == vde_LinearPoseEstimator());
  EXPECT_TRUE(vde_LinearPoseEstimator() == any);
  EXPECT_FALSE(any == vde_StdSurfaceEstimator());
  EXPECT_TRUE(vde_SurfaceEstimator() == vde_StdSurfaceEstimator());
  EXPECT_FALSE(vde_StdSurfaceEstimator() == vde_SurfaceEstimator());
}

TEST(StdGraphMergerTest, BlendsByNode) {
  egp_SpatialGraph first, second, merged;
  first.addNode(1, {0, 0, 0});
  first.addNode(2, {5, 0, 0});
  second.addNode(1, {10, 0, 0});
  second.addNode(3, {7, 0, 0});
  vde_StdGraphMerger merger;
  merger.merge(first, second, merged);
  ASSERT_EQ(merged.nodeCount(), 2);
  EXPECT_EQ(merged.position(0).x, 5);
  EXPECT_EQ(merged.node(1).id, 2);
  readFrom("vde_StdGraphMerger 1.00 use unmatched 2 = true node balance = 1",
           merger);
  merger.merge(first, second, merged);
  ASSERT_EQ(merged.nodeCount(), 3);
  EXPECT_EQ(merged.position(0).x, 10);
  EXPECT_EQ(merged.node(2).id, 3);
}

TEST(BoxParamTest, FollowsFromTheLandmarks) {
  egp_SpatialGraph graph;
  graph.addNode(1, {0, 0, 0});
  graph.addNode(2, {6, 8, 0});
  vde_BoxParam param;
  param.aspectRatio = 0.8f;
  param.scale = 2;
  param.offset = {0.1f, 0};
  const ets_FloatRect box = param.box(graph);
  EXPECT_NEAR(box.vecMin.x, 0, 1e-5);
  EXPECT_NEAR(box.vecMin.y, -2.25f, 1e-5);
  EXPECT_NEAR(box.vecMax.x, 8, 1e-5);
  EXPECT_NEAR(box.vecMax.y, 10.25f, 1e-5);
  EXPECT_TRUE(param.box(egp_SpatialGraph()).isEmpty());
}

TEST(RefDistanceTest, IsMeasuredInSpaceAndInTheImage) {
  egp_SpatialGraph graph;
  graph.addNode(1, {0, 0, 0});
  graph.addNode(2, {6, 8, 24});
  EXPECT_EQ(vde_RefDistance(1, 2, 0).distance(graph), 26);
  EXPECT_EQ(vde_RefDistance(1, 2, 0).distanceInImage(graph), 10);
  EXPECT_EQ(vde_RefDistance(1, 1, 0).distance(graph), -1);
  EXPECT_EQ(vde_RefDistance(1, 3, 0).distanceInImage(graph), -1);
}

TEST(DetectionLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  EXPECT_EQ(createdClasses(&vde_create, 0x41F000, 0x41F018),
#ifdef FACE_NAMESPACE
            "vde_DetInfo vde_DetInfoArr vde_LinearPoseEstimator "
            "vde_DetectorModule vde_BoxParam vde_TrackerModule "
            "vde_TrackInfoArr vde_RefDistance vde_LandmarkerModule "
            "vde_StdSurfaceEstimator ");
#else
            "vde_DetInfo vde_DetInfoArr vde_LocalDetectorSequence "
            "vde_LocalDetectorPrlArr vde_LocalPoseDetector "
            "vde_LinearPoseEstimator vde_DetectorModule vde_BoxParam "
            "vde_TrackerModule vde_TrackInfoArr vde_RefDistance "
            "vde_StdGraphMerger vde_LandmarkerModule vde_DownscaleImageTrafo "
            "vde_StdSurfaceEstimator ");
#endif
  EXPECT_THAT(errorOf([] { vde_create(0x41FFFF); }),
              testing::HasSubstr("type number '4325375' class is not"));
}

}  // namespace

FACE_NAMESPACE_END
