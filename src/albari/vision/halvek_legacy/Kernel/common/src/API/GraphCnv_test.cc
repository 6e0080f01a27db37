// Modules that work on the graph of a face.

#include <cmath>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/AltCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CrpRszCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/DetectorTest.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/MotionCor.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PosCorCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PoseEst.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SpcGrpCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_head.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// The photo is an even grey of 640 x 480 pixels. Without boxA the bounding box is left at its
// default, which epi_CrpRszCnv refuses as zero if it must use it.
epi_CommonDCR carrierWith(const egp_SpatialGraph& graphA,
                          const ets_FloatRect& boxA = {}) {
  epi_CommonDCR carrier;
  epi_putImage(eim_ByteImage(640, 480), carrier);
  carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).fill(100);
  carrier.set<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBox = boxA;
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(graphA);
  return carrier;
}

// Refers to the graph inside the carrier. Modules may put another graph there, so call this after
// in(), and keep the carrier as long as the result.
const egp_SpatialGraph& graphOf(const epi_CommonDCR& carrierA) {
  return carrierA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
}

TEST(CrpRszCnvTest, CutsTheFaceOut) {
  epi_CrpRszCnv converter;
  const epi_CommonDCR carrier = carrierWith(head(), {100, 100, 200, 200});
  // Taken before the module runs, to have the photo at hand after the carrier got another one.
  const ebs_ObjectPtr photo = carrier.entries().objectPtr(epi_MAIN_BYTE_IMAGE);
  converter.in(carrier);
  const ets_FloatRect& section =
      carrier.object<ets_FloatRectObj>(epi_MAIN_ROI).rect;
  // The section is 142 pixels wide and becomes 128, a scale of 0.9014. The box follows: (100 - 79)
  // * 0.9014 = 18.93 and (200 - 79) * 0.9014 = 109.07.
  EXPECT_TRUE(section == ets_FloatRect(79, 79, 221, 221));
  const auto& box =
      carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBox;
  EXPECT_NEAR(box.vecMin.x, 18.93f, 0.01f);
  EXPECT_NEAR(box.vecMax.y, 109.07f, 0.01f);
  EXPECT_EQ(carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 128);
  // Whoever gave the photo still has it.
  EXPECT_EQ(ebs_cast<eim_ByteImage>(*photo)->width(), 640);
}

// Else those who look for colours would find those of the whole photo.
TEST(CrpRszCnvTest, KeepsColoursOnlyWithTheirImage) {
  eim_RGBByteImage photo;
  photo.size(640, 480);
  for (const epi_DCRID place : {epi_TEMP_IMAGE, epi_MAIN_BYTE_IMAGE}) {
    epi_CrpRszCnv cut;
    cut.outImageId = place;
    epi_AltCnv warp;
    warp.transfers.pairs = {{epi_MAIN_BYTE_IMAGE, place}};
    for (epi_Module* const module : std::vector<epi_Module*>{&cut, &warp}) {
      epi_CommonDCR carrier = carrierWith(head(), {100, 100, 200, 200});
      epi_putImage(photo, carrier);
      module->in(carrier);
      // A result in epi_TEMP_IMAGE leaves the photo and its colours together. One in
      // epi_MAIN_BYTE_IMAGE replaces the luminance, so the colours no longer fit and have to go.
      EXPECT_EQ(carrier.contains(epi_MAIN_UV_IMAGE), place == epi_TEMP_IMAGE);
    }
  }
}

TEST(CrpRszCnvTest, LooksElsewhereOnlyIfItMay) {
  epi_CrpRszCnv converter;
  converter.imageSectionType = epi_GRAPH_BOUNDING_BOX;
  epi_CommonDCR carrier = carrierWith(head());
  carrier.remove(epi_MAIN_SPATIAL_GRAPH);
  converter.in(carrier);
  // Without a graph the module falls back to the whole image, which is 640 pixels wide.
  EXPECT_EQ(carrier.object<ets_FloatRectObj>(epi_MAIN_ROI).rect.width(), 640);

  // From here on the module has to use the section it is told to, and raises where it fell back
  // before.
  converter.actionType = epi_ENFORCE;
  carrier = carrierWith(head());
  converter.imageSectionType = epi_BOUNDING_BOX;
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::EndsWith("bounding box of image info is zero"));
  converter.imageSectionType = epi_BOUNDING_POLYGON;
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::EndsWith("section type 'epi_BOUNDING_POLYGON'"));
  // The ratio is looked at just for sections that it enlarges, so 0 raises here but not with the
  // whole image below.
  converter.objectSizeRatio = 0;
  converter.imageSectionType = epi_GRAPH_BOUNDING_BOX;
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::HasSubstr("object size ratio 0 is"));
  converter.imageSectionType = epi_WHOLE_IMAGE;  // Makes no use of it.
  converter.in(carrier);
}

TEST(CrpRszCnvTest, FadesWhatLiesBeyondTheImage) {
  epi_CrpRszCnv converter;
  converter.cropOnly = true;
  converter.width = converter.height = 64;
  // The centre of the box is (10.7, 10.2). Half of 64 less gives -21.3 and -21.8, which both end
  // as -21, and 64 more is 43. The section begins outside the image.
  const epi_CommonDCR carrier = carrierWith(head(), {5.7f, 5.2f, 15.7f, 15.2f});
  converter.in(carrier);
  EXPECT_TRUE(carrier.object<ets_FloatRectObj>(epi_MAIN_ROI).rect ==
              ets_FloatRect(-21, -21, 43, 43));
  expectStored(converter);

  converter.height = 30000;
  EXPECT_THAT(errorOf([&] { converter.in(carrier); }),
              testing::EndsWith("64 x 30000 pixels is too large"));
}

// A tracker that moves the face by 10 pixels, and tells where it found it.
class MovingModule : public esa_TestModule {
 public:
  // The module is handed over as a temporary, so what is kept is a copy. It has to be a
  // MovingModule again, or inProcess() would be lost.
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr clone;
    clone.adopt(new MovingModule(*this));
    return clone;
  }

 private:
  void inProcess() override {
    auto& graph = commonDCR().object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
    // The start has to be noted before the loop below overwrites it.
    commonDCR().set<ebs_FloatObj>(epi_USER1).value = graph.position(0).x;
    for (int32 i = 0; i < graph.nodeCount(); ++i) {
      graph.position(i).x = commonDCR().object<ebs_FloatObj>(epi_USER2).value;
    }
  }
};

// Where the tracker begins in the third of three frames.
float thirdStart(const float (&timesA)[3], bool useTimeStampsA,
                 bool isCollectiveA) {
  epi_MotionCor module;
  module.processModule = MovingModule();
  module.useTimeStamps = useTimeStampsA;
  module.estimateCollectiveMotion = isCollectiveA;
  egp_SpatialGraph graph;
  // Both nodes have x = 0, and the tracker gives them a common x again, so they stay on one
  // upright line in each frame.
  graph.addNode(1, {0, 0, 0});
  graph.addNode(2, {0, 5, 0});
  epi_CommonDCR carrier = carrierWith(graph);
  float start = 0;
  for (int32 i = 0; i < 3; ++i) {
    carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).acquisitionTime =
        ebs_Time(timesA[i]);
    // The tracker will find the face at 0, 10 and 20 in the three frames, whatever position it
    // starts from.
    carrier.set<ebs_FloatObj>(epi_USER2).value = static_cast<float>(10 * i);
    // The same carrier goes in three times, so it is marked as approved anew for each frame.
    carrier.setTopFlag(true);
    module.in(carrier);
    start = carrier.object<ebs_FloatObj>(epi_USER1).value;
  }
  return start;
}

TEST(MotionCorTest, MovesTheFaceOnAsItMovedBefore) {
  // The face went from 0 to 10 between the first two frames. Nine tenths of that are added to 10,
  // so the third search starts at 19.
  EXPECT_FLOAT_EQ(thirdStart({0, 1, 2}, false, false), 10 + 9);
  // The second gap is twice as long as the first, so with time stamps the step doubles from 9 to
  // 18.
  EXPECT_FLOAT_EQ(thirdStart({0, 1, 3}, true, false), 10 + 18);
  // The nodes are on one line, which tells nothing about a turn.
  EXPECT_FLOAT_EQ(thirdStart({0, 1, 2}, false, true), 10 + 9);
}

TEST(MotionCorTest, ReadsOldFiles) {
  epi_MotionCor module;
  // Version 2.01 has the older names of ids and modes, and names the file of the tracker instead
  // of holding an object. Writing the module gives the present version.
  readFrom(
      "epi_MotionCor epi_MotionCor version = 2.01\n"
      "in image info id = MainImageInfo out image info id = MainImageInfo\n"
      "in graph id = MainSpatialGraph out graph id = MainSpatialGraph\n"
      "select group mask = 0X1 motion correction mode = StdMomentum\n"
      "factor = 0.5 use time stamps = true\n"
      "estimate collective motion = true\n"
      "process module file = tracker.emd\n",
      module);
  EXPECT_EQ(module.factor, 0.5f);
  EXPECT_EQ(module.processModule.frPtr.fileName(), "tracker.emd");
  EXPECT_THAT(written(module),
              testing::HasSubstr("epi_MotionCor version =  2.03\n"));
}

TEST(MotionCorTest, NeedsATracker) {
  epi_MotionCor module;
  EXPECT_THAT(errorOf([&] { module.in(carrierWith(head())); }),
              testing::HasSubstr("no tracking module accessible"));
  module.processModule = esa_TestModule();
  expectStored(module);
}

// Triangles give nodes of the reference graph by index. It has 5 nodes, so 0 to 4 are valid. Both
// triangles share nodes 0 and 2.
epi_PoseEst poseEstimator() {
  epi_PoseEst module;
  module.referenceGraph = head();
  module.triangles.append({0, 1, 2});
  module.triangles.append({0, 4, 2});
  return module;
}

TEST(PoseEstTest, FindsTheTurnOfAHead) {
  ets_Float3DMat turn;
  turn.rotation({0.2f, -0.3f, 0.1f});
  // The size belongs to the result, too: principalMat has to come out as the rotation times 2.
  turn *= 2;
  egp_SpatialGraph seen = head();
  seen.map(turn);
  // A photo shows no depth. Without z and with principalMat reset, the module has to find the turn
  // from x and y alone.
  for (int32 i = 0; i < seen.nodeCount(); ++i) seen.position(i).z = 0;
  seen.principalMat = ets_Float3DMat();

  epi_PoseEst module = poseEstimator();
  for (const float maxDeviation : {0.0f, 0.5f}) {
    module.maxDeviation = maxDeviation;
    // Two triangles give two poses to combine, one gives a single pose. The order matters, as
    // shrinking drops the second triangle.
    for (const int32 triangles : {2, 1}) {
      module.triangles.size(triangles, true);
      const epi_CommonDCR carrier = carrierWith(seen);
      module.in(carrier);
      const ets_Float3DMat& found = graphOf(carrier).principalMat;
      // Walks the matrix row by row: 5 is row 1, column 2.
      for (int32 i = 0; i < 9; ++i) {
        EXPECT_NEAR(found.m[i / 3][i % 3], turn.m[i / 3][i % 3], 1e-3);
      }
    }
    // Brings back the triangle that the inner loop dropped, which growing the array again would
    // not.
    module = poseEstimator();
  }
}

// Eyes alone, or eyes and chin, are no triangle that the module knows.
TEST(PoseEstTest, FindsTheTurnOfFewLandmarks) {
  const ets_Float3DMat turn = ets_Float3DMat().rotationZ(0.35f) * 2;
  for (const int32 count : {2, 3}) {
    egp_SpatialGraph seen;
    for (const int32 id : {0, 1, 4}) {
      // A count of 2 takes nodes 0 and 1, a count of 3 also node 4.
      if (seen.nodeCount() < count) seen.addNode(id, head().position(id));
    }
    // Where the face lies in the image must not change the turn that is found.
    seen.map(turn).translate(ets_Float2DVec(200, 150));
    const epi_CommonDCR carrier = carrierWith(seen);
    poseEstimator().in(carrier);
    const ets_Float3DMat& found = graphOf(carrier).principalMat;
    for (int32 i = 0; i < 9; ++i) {
      EXPECT_NEAR(found.m[i / 3][i % 3], turn.m[i / 3][i % 3], 1e-3) << count;
    }
  }
}

// In pictures that are upside down, and where the y axis of the reference graph
// points up.
TEST(PoseEstTest, FindsTheMeanOfPosesAboutHalfATurn) {
  constexpr float kHalfTurn = static_cast<float>(M_PI);
  epi_PoseEst module = poseEstimator();
  module.maxDeviation = 0.5f;
  for (const ets_Float3DVec& axis :
       {ets_Float3DVec(1, 0, 0), ets_Float3DVec(0, 0, 1)}) {
    ets_Float3DMat turn;
    // Close to half a turn, almost equal poses can have angles of opposite sign. 3.1 and -3.1 are
    // just 0.08 apart, yet their plain mean is 0, no turn at all.
    turn.rotation(axis * kHalfTurn);
    egp_SpatialGraph seen = head();
    seen.map(turn);
    const epi_CommonDCR carrier = carrierWith(seen);
    module.in(carrier);
    const ets_Float3DMat& found = graphOf(carrier).principalMat;
    for (int32 i = 0; i < 9; ++i) {
      EXPECT_NEAR(found.m[i / 3][i % 3], turn.m[i / 3][i % 3], 0.05);
    }
  }
}

// Nothing tells how a head is turned that is seen in one point.
TEST(PoseEstTest, LeavesAPointUnturned) {
  egp_SpatialGraph seen = head();
  // All nodes fall on one point, so the triangles have no sides to measure. The result has to be
  // the identity exactly, not a matrix of zeros or NaN.
  for (int32 i = 0; i < seen.nodeCount(); ++i) seen.position(i) = {7, 8, 0};
  epi_PoseEst module = poseEstimator();
  for (const float maxDeviation : {0.0f, 0.5f}) {
    module.maxDeviation = maxDeviation;
    const epi_CommonDCR carrier = carrierWith(seen);
    module.in(carrier);
    EXPECT_TRUE(graphOf(carrier).principalMat ==
                ets_Float3DMat().setIdentity());
  }
}

TEST(PoseEstTest, RefusesWhatItCannotUse) {
  epi_PoseEst module = poseEstimator();
  const epi_CommonDCR carrier = carrierWith(head());
  expectStored(module);
  // One behind the last valid index.
  module.triangles.append({0, 1, 5});
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              testing::EndsWith("node 5 of a graph with 5 nodes"));
  // Replaces the triangle appended above. A node given twice leaves no area, whether it is the
  // second and third or, as below, the first and second.
  module.triangles[2] = {0, 1, 1};
  EXPECT_NE(errorOf([&] { module.in(carrier); }), "");
  module.triangles[2] = {0, 0, 1};
  // As often as it is asked.
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_THAT(errorOf([&] { module.in(carrier); }),
                testing::HasSubstr("vectors are colinear"));
  }
  module.triangles.free();
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              testing::HasSubstr("triangle array is empty"));
}

TEST(AltCnvTest, BringsABoxIntoPlace) {
  epi_AltCnv module;
  module.srcRefObjId = epi_MAIN_IMAGE_INFO;
  module.dstRefObjRef = ets_FloatRect(0, 0, 128, 128);
  module.altType = ets_TRANS_SCALE;
  // Each pair is a source and a destination. The image and its information go to new places, the
  // graph is mapped where it is.
  module.transfers.pairs = {{epi_MAIN_BYTE_IMAGE, epi_TEMP_IMAGE},
                            {epi_MAIN_SPATIAL_GRAPH, epi_MAIN_SPATIAL_GRAPH},
                            {epi_MAIN_IMAGE_INFO, epi_TEMP_IMAGE_INFO}};
  epi_CommonDCR carrier = carrierWith(head(), {100, 100, 164, 164});
  module.in(carrier);
  const auto& map = carrier.object<ets_Float3DAlt>(epi_TEMP_ALT);
  // The box is 64 wide and has to fill 128, so the scale is 2. Its left edge at 100 has to go to
  // 0, so the shift is -2 * 100 = -200.
  EXPECT_FLOAT_EQ(map.mat.m[0][0], 2);
  EXPECT_FLOAT_EQ(map.vec.x, -200);
  EXPECT_EQ(carrier.object<eim_ByteImage>(epi_TEMP_IMAGE).width(), 128);
  EXPECT_FLOAT_EQ(graphOf(carrier).position(1).x, -194);
  // The new box is that of the mapped landmarks, not the mapped old box: 2 * 164 - 200 would be
  // 128, while node 1 at x = 3 gives -194.
  EXPECT_FLOAT_EQ(
      carrier.object<eim_ImageInfo>(epi_TEMP_IMAGE_INFO).boundingBox.vecMax.x,
      -194);
  expectStored(module);

  module.width = 40000;
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              testing::EndsWith("40000 x 128 pixels is too large"));
  // A string has no place in the image that could be mapped, so the module raises and names its
  // class.
  module.transfers.pairs = {{epi_IMAGE_TAG, epi_IMAGE_TAG}};
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              testing::EndsWith("'ebs_StringObj' and cannot be converted"));
}

TEST(AltCnvTest, KeepsTheFaceOfATurnedPhotoInItsBox) {
  const egp_SpatialGraph upright = head();
  // From no turn to almost half a turn, and a quarter turn in both directions. Corners change
  // places on the way, so mapping just two of them would not do.
  for (const float angle : {0.f, 0.8f, 1.6f, 3.1f, -1.6f}) {
    egp_SpatialGraph graph = upright;
    graph.map(ets_Float3DMat().rotationZ(angle));
    epi_AltCnv module;
    module.dstRefObjRef = upright;
    module.transfers.pairs = {{epi_MAIN_IMAGE_INFO, epi_MAIN_IMAGE_INFO}};
    const epi_CommonDCR carrier = carrierWith(graph, graph.boundingBox());
    module.in(carrier);
    const ets_FloatRect& box =
        carrier.object<eim_ImageInfo>(epi_MAIN_IMAGE_INFO).boundingBox;
    // The common area equals that of the upright box only if the result covers it whole. A larger
    // result passes.
    EXPECT_NEAR(box.intersect(upright.boundingBox()).area(),
                upright.boundingBox().area(), 0.01)
        << angle;
  }
}

TEST(AltCnvTest, PutsOneThingInThePlaceOfAnother) {
  epi_AltCnv module;
  // Three classes go to the same place one after the other. Each has to replace the one before, so
  // the image remains.
  module.transfers.pairs = {{epi_MAIN_IMAGE_INFO, epi_USER1},
                            {epi_MAIN_SPATIAL_GRAPH, epi_USER1},
                            {epi_MAIN_BYTE_IMAGE, epi_USER1}};
  const epi_CommonDCR carrier = carrierWith(head());
  module.in(carrier);
  EXPECT_EQ(carrier.object<eim_ByteImage>(epi_USER1).width(), 128);
}

TEST(AltCnvTest, AppliesTheFirstMapFirst) {
  epi_AltCnv module;
  ets_Float3DAlt shift, scale;
  shift.setIdentity();
  shift.vec.x = 1;
  scale.setScale(2, {});
  module.preAltRef.set(shift);
  module.postAltRef.set(scale);
  epi_CommonDCR carrier;
  module.in(carrier);
  // Shifting first gives (0 + 1) * 2 = 2. The other order would give 0 * 2 + 1 = 1.
  EXPECT_EQ(carrier.object<ets_Float3DAlt>(epi_TEMP_ALT).vec.x, 2);
}

TEST(PosCorCnvTest, TurnsTheFaceUpright) {
  epi_PosCorCnv module;
  egp_SpatialGraph graph = head();
  graph.map(ets_Float3DMat().rotationZ(0.5f));
  graph.translate(ets_Float3DVec(100, 80, 0));
  const epi_CommonDCR carrier = carrierWith(graph);
  module.in(carrier);
  const egp_SpatialGraph& upright = graphOf(carrier);
  // Nodes 0 and 1 are level in head(), so they must have the same y again after the turn is
  // undone.
  EXPECT_NEAR(upright.position(0).y, upright.position(1).y, 1e-3);
  EXPECT_NEAR(upright.roll(), 0, 1e-4);
  expectStored(module);

  epi_CommonDCR faceless = carrierWith(graph);
  faceless.remove(epi_MAIN_SPATIAL_GRAPH);
  EXPECT_THAT(
      errorOf([&] { module.in(faceless); }),
      testing::EndsWith("input graph 'epi_MAIN_SPATIAL_GRAPH' not found "
                        "in data carrier"));
}

TEST(PosCorCnvTest, TurnsTheColoursAlong) {
  egp_SpatialGraph graph = head();
  graph.map(ets_Float3DMat().rotationZ(0.5f));
  graph.translate(ets_Float3DVec(100, 80, 0));
  epi_CommonDCR carrier = carrierWith(graph);
  auto& photo = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  auto& colors = carrier.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE);
  colors.size(photo.width(), photo.height());
  for (int32 i = 0; i < photo.pixelCount(); ++i) {
    // Brightness grows by 1 every 4 columns up to 639 / 4 = 159, which fits into a byte. The
    // colours repeat it, once as it is and once as its complement, so each pixel tells whether
    // both images were turned alike.
    photo.data[i] = static_cast<uint8>(i % photo.width() / 4);
    colors.data[i] = {photo.data[i], static_cast<uint8>(255 - photo.data[i])};
  }
  const eim_UVByteImage before = colors;
  epi_PosCorCnv().in(carrier);
  const auto& turned = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  const auto& after = carrier.object<eim_UVByteImage>(epi_MAIN_UV_IMAGE);
  // If nothing had been turned, the comparison of pixels below would hold as well.
  EXPECT_FALSE(after == before);
  for (int32 i = 0; i < turned.pixelCount(); ++i) {
    ASSERT_EQ(after.data[i].u, turned.data[i]);
    // Rounding between pixels may differ for a value and its complement, hence the tolerance of 1.
    ASSERT_NEAR(after.data[i].v, 255 - turned.data[i], 1);
  }
}

TEST(SpcGrpCnvTest, ReplacesTheLandmarks) {
  epi_SpcGrpCnv module;
  const epi_CommonDCR carrier = carrierWith(head());
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              testing::HasSubstr("cannot access output graph"));
  egp_SpatialGraph other;
  other.addNode(70, {0, 0, 0});
  module.outGraph = other;
  // Ties the single node 70 to the landmarks of head(). The face is head() moved by (10, 20), so
  // the node moves from the origin to that point.
  module.inReferenceGraph = head();
  egp_SpatialGraph moved = head();
  moved.translate(ets_Float3DVec(10, 20, 0));
  const epi_CommonDCR face = carrierWith(moved);
  module.in(face);
  ASSERT_EQ(graphOf(face).nodeCount(), 1);
  EXPECT_NEAR(graphOf(face).position(0).x, 10, 1e-3);
  EXPECT_NEAR(graphOf(face).position(0).y, 20, 1e-3);
  expectStored(module);
}

// Whoever keeps a face while a module goes on with it: its photo, landmarks and
// information have to go together still.
TEST(GraphCnvTest, LeavesTheFacesOfOthersAlone) {
  epi_CrpRszCnv cut;
  epi_PosCorCnv turn;
  epi_PoseEst estimate = poseEstimator();
  epi_SpcGrpCnv replace;
  replace.outGraph = replace.inReferenceGraph = head();
  epi_MotionCor move;
  move.processModule = esa_TestModule();
  egp_SpatialGraph graph = head();
  graph.map(ets_Float3DMat().rotationZ(0.5f) * 9);
  graph.translate(ets_Float3DVec(100, 80, 0));
  for (epi_Module* const module :
       std::vector<epi_Module*>{&cut, &turn, &estimate, &replace, &move}) {
    epi_CommonDCR carrier = carrierWith(graph, {90, 70, 120, 110});
    epi_CommonDCR kept = carrier;
    // From here on, what a module puts into carrier or removes from it does not reach the entries
    // of kept.
    kept.unshareEntries();
    const std::string before = written(kept);
    // A module may go by earlier frames, as epi_MotionCor does, so one pass would not show all it
    // changes.
    for (int32 i = 0; i < 3; ++i) {
      carrier.setTopFlag(true);
      module->in(carrier);
    }
    // Makes sure that the module did something, or the next line would prove nothing.
    EXPECT_FALSE(written(carrier) == before) << module->classId().name;
    EXPECT_TRUE(written(kept) == before) << module->classId().name;
  }
}

// Finds the faces at these places, one after the other.
class FindingModule : public esa_TestModule {
 public:
  // The detector test works on copies of its module, which have to find the same faces.
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr clone;
    clone.adopt(new FindingModule(*this));
    return clone;
  }
  // Takes "set range" and "set roll" from the detector test and ignores them.
  const void* execute(const ebs_String&, const void*) override {
    return nullptr;
  }

 private:
  // Starts over for each image.
  void inProcess() override { next = 0; }
  void outProcess() override {
    // Off at the fourth call, which ends the loop of the detector test.
    commonDCR().setTopFlag(next < 3);
    if (next >= 3) return;
    egp_SpatialGraph graph = head();
    // The first two graphs lie at 100, the third at 900. The index moves on within this
    // expression.
    graph.translate(ets_Float3DVec(next++ == 2 ? 900.0f : 100.0f, 0, 0));
    commonDCR().set(epi_MAIN_SPATIAL_GRAPH).set(graph);
  }

  int32 next = 0;
};

TEST(DetectorTestTest, CountsWhatIsMissedAndMadeUp) {
  const std::string file = testing::TempDir() + "detector_test.ppm";
  // The image has 1000 x 1000 pixels of 3 bytes, one megapixel. The stream is a temporary, so the
  // file is closed and complete after this statement.
  std::ofstream(file) << "P6 1000 1000 255\n" << std::string(3000000, 'x');
  ebs_ObjectSet image;
  image.set(0, ebs_makeObj<ebs_StringObj>(ebs_String(file)));
  ebs_ObjectList faces;
  // Both graphs found at 100 match the first face, so neither is wrong. Nothing is found at 500,
  // so 1 of 2 faces is missed, and the graph at 900 is the one wrong face in a megapixel.
  for (const float x : {100.0f, 500.0f}) {
    egp_SpatialGraph graph = head();
    graph.translate(ets_Float3DVec(x, 0, 0));
    ebs_ObjectSet face;
    face.set(2, graph);
    faces.append(face);
  }
  image.set(9, faces);
  ebs_ObjectList images;
  images.append(image);

  epi_DetectorTest test;
  test.out = nullptr;
  EXPECT_THAT(errorOf([&] { test.run(); }),
              testing::EndsWith("no module defined"));
  test.module.set(FindingModule());
  test.groundTruth.set(images);
  test.graphSimThreshold = 0.9f;
  test.maxFpr = 0.5f;
  test.maxFnr = 0.4f;
  EXPECT_THAT(errorOf([&] { test.run(); }),
              testing::EndsWith("FPR (1) exceeds expected maximum (0.5)"));
  // The wrong faces are checked first, so their limit has to be met before the missed ones can
  // raise. A rate equal to its limit passes.
  test.maxFpr = 1;
  EXPECT_THAT(errorOf([&] { test.run(); }),
              testing::EndsWith("FNR (0.5) exceeds expected maximum (0.4)"));
  test.maxFnr = 0.5f;
  test.run();
  std::filesystem::remove(file);
}

}  // namespace

FACE_NAMESPACE_END
