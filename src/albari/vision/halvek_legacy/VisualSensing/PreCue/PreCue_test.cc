/*
 * Checks both kinds of pre-cue, their creators and the packed form of graphs on drawn pictures
 * instead of photos. drawRuler makes a face whose grey values tell the position in face units,
 * makeCreator sets up a creator that fits it, and expectRuler compares landmarks with the pixels
 * under them. A wrong scale, turn or shift of either image or graph thus shows up as a wrong grey
 * value. Typed tests run the same checks on both creators, and the last tests read older forms.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/GraphCode.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/JpvPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAreArray;
using testing::EndsWith;
using testing::HasSubstr;

TEST(PreCueLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vpt_create, 0x42B000, 0x42B006),
            "vpt_SclPreCue vpt_SclPreCueCreator vpt_JpvParam vpt_Jpv "
            "vpt_JpvPreCue vpt_JpvPreCueCreator ");
}

TEST(GraphCodeTest, GivesWhatFilesHold) {
  egp_SpatialGraph graph;
  graph.addNode(7, {-0.5f, 2, 0}).setGroups(ebs_BitField(1));
  const ebs_ByteArr data = vpt_graphEncode(graph);
  const std::vector<int32> expected = {
      0x3c, 0,    0,    0,    0x01, 0x81, 0x01, 0x0b, 0x80, 0x00,
      0x80, 0x80, 0x87, 0x81, 0x01, 0x09, 0x80, 0x82, 0x01, 0x02,
      0x80, 0x81, 0x01, 0x02, 0x80, 0x81, 0x01, 0x02, 0x80, 0x81,
      0x01, 0x12, 0x80, 0x8e, 0x1d, 0,    0};
  // Compares the bytes themselves, because a change made alike in encoder and decoder would pass a
  // round trip and still break stored data.
  EXPECT_THAT(std::vector<int32>(data.begin(), data.end()),
              ElementsAreArray(expected));
  EXPECT_EQ(written(vpt_graphDecode(data)), written(graph));
}

TEST(GraphCodeTest, CutsPositionsOffAndKeepsTheMatrix) {
  egp_SpatialGraph graph = testPersonLandmarks();
  graph.position(0) = {1.999f, -1.999f, 0.001f};
  // Gives the matrix entries that are no multiples of 1/256, so the exact comparison below shows
  // that they are not cut off as positions are.
  graph.principalMat.rotationZ(0.3f) *= 2;
  const egp_SpatialGraph decoded = vpt_graphDecode(vpt_graphEncode(graph));
  EXPECT_EQ(decoded.nodeCount(), 5);
  // Positions keep steps of 1/256 and are cut towards zero: 1.999 * 256 is 511.7, and 511 / 256 is
  // 1.99609375. The negative one would be -2 if it were rounded down.
  EXPECT_EQ(decoded.position(0).x, 1.99609375f);
  EXPECT_EQ(decoded.position(0).y, -1.99609375f);
  EXPECT_EQ(decoded.position(0).z, 0);
  EXPECT_EQ(decoded.principalMat, graph.principalMat);

  graph.connect(0, 1);
  EXPECT_THAT(errorOf([&] { vpt_graphEncode(graph); }),
              HasSubstr("graph has edges"));
}

// A face whose pixels tell how far they lie to its right: 128 in the middle,
// one more for each unit. It has so many pixels to a unit.
TestPicture drawRuler(float scaleA, float degreesA) {
  const int32 side = 400;
  ets_Float2DAlt place = ets_Float2DAlt().setScale(scaleA, {}) *
                         ets_Float2DAlt().setRotation(
                             degreesA * static_cast<float>(M_PI / 180), {});
  place.vec = {side / 2, side / 2};
  // Each pixel is taken back to face units to get its value. At scale 2 without a turn, x = 220
  // lies (220 - 200) / 2 = 10 units to the right and becomes 138.
  const ets_Float2DAlt inverse = place.inverse();
  TestPicture picture;
  picture.image.size(side, side);
  for (int32 i = 0; i < picture.image.pixelCount(); ++i) {
    const ets_Float2DVec pixel(ets_Int2DVec(i % side, i / side));
    // Small scales leave the range of a byte, and converting such a float would be undefined. At
    // 0.3 the left border lies about 667 units out.
    picture.image.data[i] = static_cast<uint8>(
        std::clamp(128 + inverse.mapVec(pixel).x, 0.f, 255.f));
  }
  picture.graph = testPersonLandmarks();
  picture.graph.mapXY(place);
  return picture;
}

template <typename Creator>
Creator makeCreator() {
  // The distance between the eyes is not set here, as the creators hold it in different types.
  // vpt_JpvPreCueCreator starts with 60, but vpt_SclPreCueCreator with 0, so its tests set 60
  // themselves.
  Creator creator;
  creator.refGraph.set(testPersonLandmarks());
  creator.refCenter = {0, -6, 0};
  creator.refWidth = 100;
  creator.refHeight = 130;
  return creator;
}

// Whether the landmarks are where the face has them.
void expectRuler(const evc_PreCue& preCueA) {
  eim_ByteImage image;
  egp_SpatialGraph graph;
  preCueA.getByteImage(image);
  preCueA.getGraph(graph);
  ASSERT_EQ(image.width(), preCueA.width());
  ASSERT_EQ(image.height(), preCueA.height());
  const egp_SpatialGraph landmarks = testPersonLandmarks();
  ASSERT_EQ(graph.nodeCount(), landmarks.nodeCount());
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    const ets_Int2DVec pixel{ets_Float2DVec(graph.position(i))};
    // Has to hold before the pixel is read. A landmark 10 units to the right must then lie on
    // about 138, however the crop was scaled or turned; the tolerance leaves room for cut-off
    // positions, filtering and lossy packing.
    ASSERT_TRUE(image.rect().contains(pixel));
    EXPECT_NEAR(image.pixel(pixel.x, pixel.y), 128 + landmarks.position(i).x, 4)
        << i;
  }
}

struct JpvCase {
  const char* name;
  float scale, degrees;
  bool upright;
  int32 width, height;
};

class JpvPreCueTest : public testing::TestWithParam<JpvCase> {};

TEST_P(JpvPreCueTest, HoldsTheFaceInTheSizeOfTheReference) {
  const JpvCase& c = GetParam();
  const TestPicture picture = drawRuler(c.scale, c.degrees);
  auto creator = makeCreator<vpt_JpvPreCueCreator>();
  creator.upright = c.upright;
  vpt_JpvPreCue preCue;
  creator.createPreCue(picture.image, picture.graph, 5, preCue);
  EXPECT_EQ(preCue.id(), 5);
  EXPECT_NEAR(preCue.width(), c.width, 1);
  EXPECT_NEAR(preCue.height(), c.height, 1);
  expectRuler(preCue);
}

// Without upright, a face on its side swaps width and height. At 45 degrees both come near the
// mean of 100 and 130, which is 115, and not near the 163 of a box around the turned crop. With
// upright the size stays that of the reference, even for a face drawn at half size.
INSTANTIATE_TEST_SUITE_P(
    PreCue, JpvPreCueTest,
    testing::Values(JpvCase{"Straight", 1.5f, 0, false, 100, 130},
                    JpvCase{"Small", 0.5f, 10, true, 100, 130},
                    JpvCase{"OnItsSide", 2, 90, false, 130, 100},
                    JpvCase{"TurnedUp", 2, 90, true, 100, 130},
                    JpvCase{"Halfway", 1, -45, false, 115, 115}),
    [](const auto& info) { return std::string(info.param.name); });

struct SclCase {
  const char* name;
  float scale, sclThr;
  int32 width, height;
};

class SclPreCueTest : public testing::TestWithParam<SclCase> {};

TEST_P(SclPreCueTest, MakesOnlyLargeFacesSmaller) {
  const SclCase& c = GetParam();
  const TestPicture picture = drawRuler(c.scale, 0);
  auto creator = makeCreator<vpt_SclPreCueCreator>();
  creator.refDistance = 60;
  creator.sclThr = c.sclThr;
  vpt_SclPreCue preCue;
  creator.createPreCue(picture.image, picture.graph, 5, preCue);
  EXPECT_NEAR(preCue.width(), c.width, 1);
  EXPECT_NEAR(preCue.height(), c.height, 1);
  expectRuler(preCue);
}

// Cut-outs are one pixel larger than the scaled size: 100 * 1.1 + 1 = 111. Shrinking uses the
// scale without its fraction, so 2.7 gives 271 / 2 = 135 and 3.9 divides by 3. There the height
// would be 508, but the picture ends at 400, and 400 / 3 is 133. NAN compares false with every
// scale, so that face is only cut out.
INSTANTIATE_TEST_SUITE_P(
    PreCue, SclPreCueTest,
    testing::Values(SclCase{"CutOut", 1.1f, 1.2f, 111, 144},
                    SclCase{"Warped", 1.3f, 1.2f, 100, 130},
                    SclCase{"Shrunk", 2.7f, 2.5f, 135, 176},
                    // Also cut off by the border of the picture.
                    SclCase{"FactorCutOff", 3.9f, 3, 130, 133},
                    SclCase{"NoThreshold", 0.5f, NAN, 51, 66}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PreCueTest, KeepsColorIfItIsWanted) {
  const TestPicture picture = drawRuler(1, 0);
  eim_SegmLCByteImage image;
  image.size(400, 400);
  image.yImage() = picture.image;
  image.uvImage().fill({90, 160});
  auto creator = makeCreator<vpt_JpvPreCueCreator>();
  // Colour comes back in the full size of the crop even if it was stored at a quarter of it. The
  // fill is uniform, so resampling does not change it and the tolerance is for packing.
  for (const float scale : {1.f, 0.25f}) {
    creator.uvScale = scale;
    const ebs_ObjectRef preCue = creator.createPreCue(image, picture.graph, 0);
    eim_UVByteImage color;
    preCue.object<evc_PreCue>().getUVByteImage(color);
    ASSERT_EQ(color.width(), 100);
    ASSERT_EQ(color.height(), 130);
    EXPECT_NEAR(color.pixel(50, 50).u, 90, 2);
    EXPECT_NEAR(color.pixel(50, 50).v, 160, 2);
  }
  creator.allowColor = false;
  EXPECT_FALSE(creator.createPreCue(image, picture.graph, 0)
                   .object<evc_PreCue>()
                   .hasUVByteImage());
}

template <typename Creator>
class CreatorTest : public testing::Test {};
using Creators = testing::Types<vpt_JpvPreCueCreator, vpt_SclPreCueCreator>;
TYPED_TEST_SUITE(CreatorTest, Creators);

TYPED_TEST(CreatorTest, SaysWhatItCannotUse) {
  const TestPicture picture = drawRuler(1, 0);
  // Each call below changes one argument of a set that works. The first call shows that this set
  // raises nothing, so later errors come from what was changed.
  const auto errorWith = [&](const egp_SpatialGraph& reference,
                             const eim_Image& image,
                             const egp_SpatialGraph& graph) {
    auto creator = makeCreator<TypeParam>();
    if constexpr (std::is_same_v<TypeParam, vpt_SclPreCueCreator>) {
      creator.refDistance = 60;
    }
    creator.refGraph.set(reference);
    return errorOf([&] { creator.createPreCue(image, graph, 0); });
  };
  const egp_SpatialGraph reference = testPersonLandmarks();
  EXPECT_EQ(errorWith(reference, picture.image, picture.graph), "");
  EXPECT_THAT(errorWith(reference, eim_FloatImage(), picture.graph),
              HasSubstr("unsupported imageA (eim_FloatImage)"));
  EXPECT_THAT(errorWith({}, picture.image, picture.graph),
              EndsWith("reference graph has no eye nodes"));
  EXPECT_THAT(errorWith(reference, picture.image, {}),
              EndsWith("reference graph does not fit to graphA"));
  // Nothing is set in this creator, not even a reference graph. The wording of the error is left
  // open.
  EXPECT_NE(errorOf([&] {
              TypeParam().createPreCue(picture.image, picture.graph, 0);
            }),
            "");
}

TYPED_TEST(CreatorTest, RefusesHugeCrops) {
  const TestPicture picture = drawRuler(1, 0);
  auto creator = makeCreator<TypeParam>();
  if constexpr (std::is_same_v<TypeParam, vpt_SclPreCueCreator>) {
    creator.refDistance = 60;
  }
  // vpt_SclPreCueCreator gets to the size check only when it warps. Its threshold is still 0 here,
  // so a face at scale 1 counts as large and takes that way.
  creator.refWidth = 30000;
  EXPECT_THAT(
      errorOf([&] { creator.createPreCue(picture.image, picture.graph, 0); }),
      EndsWith("a face of 30000 x 130 pixels is too large"));
}

TYPED_TEST(CreatorTest, MakesWhatComesBackFromFiles) {
  const TestPicture picture = drawRuler(0.3f, 0);
  auto creator = makeCreator<TypeParam>();
  creator.refWidth = 20;
  creator.refHeight = 20;
  if constexpr (std::is_same_v<TypeParam, vpt_SclPreCueCreator>) {
    creator.refDistance = 60;
  }
  const ebs_ObjectRef ref =
      creator.createPreCue(picture.image, picture.graph, 3);
  const auto& preCue = ref.object<evc_PreCue>();
  const std::string binary = written(preCue, esm_IO_BINARY);
  EXPECT_EQ(preCue.binarySize(), static_cast<int32>(binary.size()));
  EXPECT_EQ(written(*preCue.clone()), written(preCue));

  // Damaged ones raise and leave the old one, or can be used.
  forDamagedData(preCue, [&](const std::string& data, esm_IOType ioType) {
    ebs_ObjectRef read(creator.preCueClassId());
    const std::string old = written(*read.object());
    // Only a read that raised must leave the object as it was. One that went through may have
    // changed it.
    if (!errorOf([&] { readFrom(data, *read.object(), ioType); }).empty()) {
      EXPECT_EQ(written(*read.object()), old);
    }
    egp_SpatialGraph graph;
    eim_ByteImage image;
    // Damaged content may raise here too, so the messages are dropped; the calls make the getters
    // work on whatever was read.
    errorOf([&] { read.object<evc_PreCue>().getGraph(graph); });
    errorOf([&] { read.object<evc_PreCue>().getByteImage(image); });
  });
  std::string changed = binary;
  // Flipping the lowest bit changes one byte by exactly 1, and with it the sum over the block.
  changed[binary.size() / 2] ^= 1;
  EXPECT_THAT(errorOf([&] {
                ebs_ObjectRef read(creator.preCueClassId());
                readFrom(changed, *read.object(), esm_IO_BINARY);
              }),
              EndsWith("checksum test failed"));
}

// Its fields stand there without a block around them.
TEST(SclPreCueTest, ReadsOldBinaryForm) {
  vpt_SclPreCue preCue;
  preCue.set(9, eim_ByteImage(), testPersonLandmarks());
  std::string data = written(preCue, esm_IO_BINARY);
  // Version 100 is below kCheckedSince, so the reader expects bare fields.
  data[6] = 100;
  // Takes away the sum at the end and then the block size, which follows the version. Going from
  // back to front keeps the offset 10 valid.
  data.erase(data.size() - 4).erase(10, 4);
  EXPECT_EQ(written(readFrom<vpt_SclPreCue>(data, esm_IO_BINARY)),
            written(preCue));
}

TEST(JpvPreCueCreatorTest, ReadsADistanceWithoutNodes) {
  std::string text = written(vpt_JpvPreCueCreator());
  text.replace(text.find("1.01"), 4, "1.00");
  const size_t start = text.find("ref distance = ");
  // Replaces everything up to the next label, so nothing of the newer form of this field is left
  // for the reader to trip over.
  text.replace(start, text.find("ref center") - start, "ref distance = 55\n");
  const auto distance = readFrom<vpt_JpvPreCueCreator>(text).refDistance;
  EXPECT_EQ(distance.id1, 0);
  EXPECT_EQ(distance.id2, 1);
  EXPECT_EQ(distance.value, 55);
}

}  // namespace

FACE_NAMESPACE_END
