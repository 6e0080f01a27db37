// What finders of faces hand out.

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfFaceFinder.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeFaceFinder.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr int32 kCell = 8;

// Finds each white cell with a black one at its right. Cannot look for rolls.
class CellDetector : public TestObject<CellDetector, vbf_Detector> {
 public:
  CellDetector() { refGraphE.addNode(7, {kCell / 2, kCell / 2, 0}); }

  int32 width() const override { return 2 * kCell; }
  int32 height() const override { return kCell; }
  const egp_SpatialGraph& refGraph() const override { return refGraphE; }
  void setRange(float minDistA, float maxDistA) override {
    range = {minDistA, maxDistA};
  }
  int32 process(const eim_ByteImage& imageA, ets_Float3DVecArr& ulsArrA,
                ebs_FloatArr& actArrA) const override {
    const int32 last = kCell - 1;
    for (int32 y = 0; y + last < imageA.height(); ++y) {
      for (int32 x = 0; x + kCell + last < imageA.width(); ++x) {
        const auto cellIs = [&](int32 leftA, auto isColorA) {
          return isColorA(imageA.pixel(leftA, y)) &&
                 isColorA(imageA.pixel(leftA + last, y + last));
        };
        if (!cellIs(x, [](int32 greyA) { return greyA > 200; })) continue;
        if (!cellIs(x + kCell, [](int32 greyA) { return greyA < 50; }))
          continue;
        ulsArrA.append({static_cast<float>(x), static_cast<float>(y), 1});
        actArrA.append(0.5f);
      }
    }
    return ulsArrA.size();
  }
  int32 process(const eim_ByteImage& imageA, const ets_IntRect&,
                vde_DetInfoArr& infoArrA) const override {
    ets_Float3DVecArr ulsArr;
    ebs_FloatArr activities;
    process(imageA, ulsArr, activities);
    for (const ets_Float3DVec& uls : ulsArr) infoArrA.append({uls, 0.5f});
    return infoArrA.size();
  }
  using vbf_Detector::process;

  ets_Float2DVec range;

 private:
  egp_SpatialGraph refGraphE;
};

void drawCell(eim_ByteImage& imageA, int32 xA, int32 yA, uint8 greyA) {
  for (int32 y = yA; y < yA + kCell; ++y) {
    for (int32 x = xA; x < xA + kCell; ++x) imageA.pixel(x, y) = greyA;
  }
}

epi_CommonDCR carrierWith(const eim_ByteImage& imageA) {
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE, imageA);
  carrier.setTopFlag(true);
  return carrier;
}

template <typename Finder>
class FaceFinderTest : public testing::Test {};
using Finders = testing::Types<vfr_VdeFaceFinder, vfr_VbfFaceFinder>;
TYPED_TEST_SUITE(FaceFinderTest, Finders);

// One face is upright, the other one lies on its side.
TYPED_TEST(FaceFinderTest, FindsRolledFacesInTurnedImages) {
  eim_ByteImage image(64, 48);
  image.fill(128);
  drawCell(image, 8, 8, 255);
  drawCell(image, 16, 8, 0);
  drawCell(image, 40, 8, 255);
  drawCell(image, 40, 16, 0);
  TypeParam finder;
  finder.detector.set(CellDetector());
  const float rolls[] = {90, 90};
  for (const std::vector<float>& expected :
       {std::vector<float>{12}, std::vector<float>{12, 44}}) {
    finder.in(carrierWith(image));
    std::vector<float> places;
    for (epi_CommonDCR face = finder.out(); face.topFlag();
         face = finder.out()) {
      const auto& graph =
          face.template object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
      EXPECT_NEAR(graph.position(0).y, 12, 1);
      EXPECT_EQ(graph.node(0).id, 7);
      places.push_back(graph.position(0).x);
    }
    std::sort(places.begin(), places.end());
    EXPECT_THAT(places, testing::Pointwise(testing::FloatNear(1), expected));
    finder.execute("set roll step range", rolls);
  }
}

TYPED_TEST(FaceFinderTest, HandsNothingOutOfAnEmptyImage) {
  TypeParam finder;
  EXPECT_THAT(errorOf([&] { finder.in(carrierWith(eim_ByteImage(32, 32))); }),
              EndsWith("detector is missing"));
  finder.detector.set(eim_ByteImage());
  EXPECT_THAT(errorOf([&] { finder.in(carrierWith(eim_ByteImage(32, 32))); }),
              HasSubstr("incorrect detector attached (eim_ByteImage)"));
  finder.detector.set(CellDetector());
  eim_ByteImage image(32, 32);
  image.fill(128);
  finder.in(carrierWith(image));
  EXPECT_FALSE(finder.out().topFlag());
}

TYPED_TEST(FaceFinderTest, HandsNothingOutOfTheImageBefore) {
  TypeParam finder;
  finder.detector.set(CellDetector());
  eim_ByteImage image(32, 32);
  image.fill(128);
  for (const int32 y : {0, 20}) {
    drawCell(image, 8, y, 255);
    drawCell(image, 16, y, 0);
  }
  finder.in(carrierWith(image));
  EXPECT_TRUE(finder.out().topFlag());  // One face is left.
  finder.in(epi_CommonDCR());           // It doesn't look at this one.
  EXPECT_FALSE(finder.out().topFlag());
}

TYPED_TEST(FaceFinderTest, LooksForRollsToBothSides) {
  const struct {
    float step, reach;
    int32 steps;
    float start;
    const char* error;
  } kCases[] = {
      {22.5f, 30, 3, -22.5f, ""},
      {22.5f, 10, 0, 0, ""},
      {22.5f, 400, 17, -180, ""},
      {15, 0, 0, 0, ""},
      {0, 30, 17, -180, "roll step must be positive"},
      {15, -1, 17, -180, "roll angle must be positive or zero"},
      {1e-3f, 180, 17, -180, "roll step 0.001 is too small"},
  };
  TypeParam finder;
  for (const auto& c : kCases) {
    if (c.steps == 17) finder.rolls = {-180, 22.5f, 17};
    const float argument[] = {c.step, c.reach};
    EXPECT_THAT(
        errorOf([&] { finder.execute("set roll step range", argument); }),
        EndsWith(c.error));
    EXPECT_EQ(finder.rolls.steps, c.steps) << c.step << " " << c.reach;
    EXPECT_EQ(finder.rolls.start, c.start) << c.step << " " << c.reach;
  }
  finder.rolls.step = 0;
  const float roll = 5;
  EXPECT_THAT(errorOf([&] { finder.execute("set roll", &roll); }),
              HasSubstr("module is not configured for roll adjustment"));
}

TYPED_TEST(FaceFinderTest, RefusesToLookForMillionsOfRolls) {
  TypeParam finder;
  finder.detector.set(CellDetector());
  finder.rolls = {-180, 1e-6f, 360000000};
  EXPECT_THAT(errorOf([&] { finder.in(carrierWith(eim_ByteImage(32, 32))); }),
              EndsWith("360000000 rolls are too many"));
}

TYPED_TEST(FaceFinderTest, HandsSizesOnToItsDetector) {
  TypeParam finder;
  const float range[] = {80, 40};
  EXPECT_NE(errorOf([&] { finder.execute("set range", range); }), "");
  finder.detector.set(CellDetector());
  EXPECT_THAT(errorOf([&] { finder.execute("set range", nullptr); }),
              EndsWith("'set range' needs an argument"));
  finder.execute("set range", range);
  EXPECT_EQ(dynamic_cast<CellDetector&>(finder.worker()).range.y, 80);
  EXPECT_FALSE(finder.executes("set max objects"));
}

// Finds faces at set places.
class SetDetector : public TestObject<SetDetector, vde_Detector> {
 public:
  explicit SetDetector(std::initializer_list<vde_DetInfo> infosA) {
    for (const vde_DetInfo& info : infosA) infosE.append(info);
    refGraphE.addNode(0, {2, 4, 0});
  }
  int32 width() const override { return 10; }
  int32 height() const override { return 20; }
  const egp_SpatialGraph& refGraph() const override { return refGraphE; }
  bool setRollRange(float, float) override { return true; }
  int32 process(const eim_Image&, const ets_IntRect&,
                vde_DetInfoArr& infoArrA) const override {
    infoArrA = infosE;
    return infoArrA.size();
  }
  using vde_Detector::process;

 private:
  vde_DetInfoArr infosE;
  egp_SpatialGraph refGraphE;
};

TEST(VdeFaceFinderTest, HandsOutTheMostCertainFaceFirst) {
  vfr_VdeFaceFinder finder;
  finder.placeGraphListIntoDcr = true;
  finder.detector.set(SetDetector({{{100, 50, 2}, 0.2f},
                                   {{10, 20, 2}, 0.8f, 10, 20, 90},
                                   {{0, 0, 1}, -0.4f}}));
  epi_CommonDCR input = carrierWith(eim_ByteImage(8, 8));
  input.set<ebs_ObjectSet>(epi_CLASS_INFO);
  finder.in(input);
  const epi_CommonDCR first = finder.out();
  EXPECT_TRUE(first.topFlag());
  EXPECT_FLOAT_EQ(first.confidence(), 0.9f);
  EXPECT_FALSE(first.contains(epi_CLASS_INFO));
  const auto& box = first.object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX);
  EXPECT_TRUE(box == ets_FloatRect(10, 20, 30, 60));
  const auto& pose = first.object<ebs_FloatArr>(epi_POSE_INFO);
  EXPECT_THAT(std::vector<float>(pose.begin(), pose.end()),
              testing::ElementsAre(10, 20, 90, 1));
  // From (14, 28), a quarter turn about (20, 40).
  const auto& graph = first.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
  EXPECT_NEAR(graph.position(0).x, 32, 1e-3);
  EXPECT_NEAR(graph.position(0).y, 34, 1e-3);
  EXPECT_NEAR(vde_poseVec(graph.principalMat, vde_EULER_ZYX).y, 20, 1e-3);
  EXPECT_EQ(first.object<ebs_ObjectList>(epi_GRAPH_LIST).size(), 2);

  EXPECT_TRUE(finder.out().topFlag());
  const epi_CommonDCR last = finder.out();
  EXPECT_FALSE(last.topFlag());
  EXPECT_FLOAT_EQ(last.confidence(), 0.3f);
  EXPECT_FLOAT_EQ(first.confidence(), 0.9f);
}

TEST(VdeFaceFinderTest, HandsOutOnlyTheBestGuessIfThereIsNoFace) {
  vfr_VdeFaceFinder finder;
  finder.detector.set(SetDetector({{{0, 0, 1}, -0.6f}, {{9, 0, 1}, -0.2f}}));
  finder.in(carrierWith(eim_ByteImage(8, 8)));
  const epi_CommonDCR guess = finder.out();
  EXPECT_FALSE(guess.topFlag());
  EXPECT_FLOAT_EQ(guess.confidence(), 0.4f);
  EXPECT_EQ(
      finder.out().object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX).vecMin.x, 9);
}

TEST(VdeFaceFinderTest, TurnsOnlyWholeGreyImages) {
  vfr_VdeFaceFinder finder;
  finder.detector.set(CellDetector());
  finder.rolls = {-90, 90, 3};
  const int32 region[] = {1, 1, 9, 9};
  finder.execute("set region", region);
  const auto errorOfImage = [&] {
    return errorOf([&] { finder.in(carrierWith(eim_ByteImage(32, 32))); });
  };
  EXPECT_THAT(errorOfImage(), EndsWith("Set region to (0,0,0,0)"));
  finder.allowColor = true;
  EXPECT_THAT(errorOfImage(), EndsWith("Set allowColorE = false"));
}

TEST(VdeFaceFinderTest, ReadsOldFiles) {
  const std::string detector = "detector = ebs_ObjectRef to NULL ";
  const std::string rolls =
      "slant start angle deg = -10 slant step angle deg = 5 slant steps = 5 ";
  for (const auto& [text, steps, placesList] :
       {std::tuple("1.00 " + detector, 0, false),
        {"1.01 " + detector + rolls, 5, false},
        {"1.02 " + detector + rolls + "place graph list into dcr = true", 5,
         true}}) {
    const auto finder =
        readFrom<vfr_VdeFaceFinder>("vfr_VdeFaceFinder " + text);
    EXPECT_EQ(finder.rolls.steps, steps) << text;
    EXPECT_EQ(finder.placeGraphListIntoDcr, placesList) << text;
    EXPECT_TRUE(finder.scanRegion.isEmpty()) << text;
  }
}

}  // namespace

FACE_NAMESPACE_END
