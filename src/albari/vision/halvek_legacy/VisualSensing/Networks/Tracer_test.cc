/*
 * Tests tracers with one network, with two networks and in sequences. Small networks with known
 * factors allow results worked out by hand, while the detector's networks on hashed images are
 * mostly used to compare two ways to the same result. Many tests evaluate a copy that went through
 * stored(), so that they cover the text and the binary format, too. Errors are compared by their
 * messages, which errorOf() returns, or an empty string if nothing was raised.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TracerSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// The same object, after it was stored.
template <typename T>
T stored(const T& objectA, esm_IOType typeA) {
  return readFrom<T>(written(objectA, typeA), typeA);
}

vlf_WayPoint at(float xA, float yA) {
  vlf_WayPoint wayPoint;
  wayPoint.pos = {xA, yA};
  return wayPoint;
}

eim_ByteImage flat(int32 widthA, int32 heightA, uint8 valueA) {
  eim_ByteImage image(widthA, heightA);
  image.fill(valueA);
  return image;
}

// A single pixel of this image is 0.78 to networks.
eim_ByteImage brightImage() { return flat(9, 9, 228); }

// The network multiplies the one pixel it sees by each of the numbers, so {1, 3} tells 0.78 and
// 2.34 of brightImage(). What they mean is up to the indices that the test sets; without them the
// tracer lets way points pass.
vin_NetTracer tellingTracer(std::initializer_list<float> numbersA) {
  vin_NetTracer tracer;
  tracer.net.set(factorNet(numbersA));
  return tracer;
}

TEST(NetTracerTest, TakesWhatTheNetworkTells) {
  vin_NetTracer tracer = tellingTracer({1, 2, 3, 4, 5, 6, 7});
  tracer.actIndex = 0;
  tracer.xIndex = 1;
  tracer.yIndex = 2;
  tracer.lScaleIndex = 3;
  tracer.rollIndex = 4;
  tracer.tiltIndex = 5;
  tracer.panIndex = 6;
  // The activity of 0.78 is 0.5 above this, and the confidence expected below is 1.5.
  tracer.rejThr = 0.28f;
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    vlf_WayPoint wayPoint = at(5, 5);
    // Values unlike 0, to show that what the network tells replaces scale and roll, while it is
    // added to the position.
    wayPoint.lScale = wayPoint.roll = 0.1f;
    EXPECT_EQ(stored(tracer, type).evaluate(brightImage(), wayPoint), 0);
    EXPECT_FLOAT_EQ(wayPoint.activity, 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.confidence, 1.5f);
    EXPECT_EQ(wayPoint.stage, 1);
    EXPECT_FLOAT_EQ(wayPoint.pos.x, 5 + 2 * 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.pos.y, 5 + 3 * 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.lScale, 4 * 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.roll, 5 * 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.tilt, 6 * 0.78f);
    EXPECT_FLOAT_EQ(wayPoint.pan, 7 * 0.78f);
  }
  // When the input is warped by the way point's roll, the network tells the rest of it, so its 3.9
  // is added to the 10.
  tracer.warpInput = true;
  vlf_WayPoint wayPoint = at(5, 5);
  wayPoint.roll = 10;
  tracer.evaluate(brightImage(), wayPoint);
  EXPECT_FLOAT_EQ(wayPoint.roll, 10 + 5 * 0.78f);
}

// Each case changes a tracer that tells the single number 0.78, and sets one limit just beside it.
TEST(NetTracerTest, RejectsWhatMovesTooFar) {
  struct Case {
    const char* name;
    std::function<void(vin_NetTracer&)> change;
    int32 status;
  };
  // The limit on movement is for the distance, not for x and y apart: 0.78 both ways is 0.78 *
  // 1.414 = 1.10, which is too far for 1 but not for 1.2. A cosine is rejected below its limit,
  // unlike the others, as it falls with a growing angle: 0.78 is less than 0.8.
  const Case cases[] = {
      {"nothing", [](auto&) {}, 0},
      {"activity", [](auto& t) { t.actIndex = 0, t.rejThr = 0.79f; }, -1},
      {"no limit", [](auto& t) { t.xIndex = t.yIndex = 0; }, 0},
      {"limit", [](auto& t) { t.xIndex = t.yIndex = 0, t.transLimit = 1; }, -1},
      {"far enough",
       [](auto& t) { t.xIndex = t.yIndex = 0, t.transLimit = 1.2f; }, 0},
      {"scale", [](auto& t) { t.lScaleIndex = 0, t.lScaleLimit = 0; }, -1},
      {"roll", [](auto& t) { t.rollIndex = 0, t.rollLimit = 0.7f; }, -1},
      {"cosine", [](auto& t) { t.cosRollIndex = 0, t.cosRollLimit = 0.8f; },
       -1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    vin_NetTracer tracer = tellingTracer({1});
    c.change(tracer);
    vlf_WayPoint wayPoint = at(5, 5);
    EXPECT_EQ(tracer.evaluate(brightImage(), wayPoint), c.status);
    // A status of 0 goes with stage 1, and -1 with stage 0, as a rejected way point doesn't get
    // on.
    EXPECT_EQ(wayPoint.stage, c.status + 1);
  }
}

TEST(NetTracerTest, LeavesWayPointsUsableAfterErrors) {
  vin_NetTracer tracer = tellingTracer({1});
  // The network tells one number, so 0 is the last valid index.
  tracer.actIndex = 1;
  vlf_WayPoint wayPoint = at(5, 5);
  EXPECT_THAT(errorOf([&] { tracer.evaluate(brightImage(), wayPoint); }),
              HasSubstr("does not tell number 1"));
  EXPECT_EQ(wayPoint.activity, 0);
  tracer.net = vin_NetRef();
  EXPECT_THAT(errorOf([&] { tracer.evaluate(brightImage(), wayPoint); }),
              HasSubstr("missing network"));
  // Raises if an evaluation that failed left something on the way point's stack.
  wayPoint.reset({1, 1});
}

// Two rows for the position. The larger a number, the more it counts.
vin_HmsTracer rowTracer() {
  vin_NetStack net = factorNet({1, 3, 0, 2});
  // The layer is copied to change its shape: the same four numbers are told as two rows of two, 1
  // and 3 for x, 0 and 2 for y, each times 0.78.
  vin_FullLayer layer = static_cast<const vin_FullLayer&>(net.layer(0));
  layer.rAreaE = {2, 2};
  vin_HmsTracer tracer;
  tracer.net.set(layer);
  tracer.netRowIdxArr = readFrom<ebs_IntArr>("ebs_IntArr size = 2 ( 0, 1 )");
  return tracer;
}

TEST(HmsTracerTest, TakesValuesFromThePlacesOfLargeNumbers) {
  vin_HmsTracer tracer = rowTracer();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    vlf_WayPoint wayPoint = at(5, 5);
    EXPECT_EQ(stored(tracer, type).evaluate(brightImage(), wayPoint), 0);
    // The sum of the four numbers is 6 * 0.78, and each of the two rows adds 0.1.
    EXPECT_FLOAT_EQ(wayPoint.activity, 6 * 0.78f + 0.2f);
    EXPECT_EQ(wayPoint.confidence, 1);
    // The two places of a row count as -1 and 1, weighted by their numbers: (3 - 1) * 0.78 / ((3 +
    // 1) * 0.78 + 0.1) = 0.48 for x. In the second row the first number is 0, so y moves further,
    // by 0.94.
    EXPECT_FLOAT_EQ(wayPoint.pos.x, 5 + 2 * 0.78f / (4 * 0.78f + 0.1f));
    EXPECT_FLOAT_EQ(wayPoint.pos.y, 5 + 2 * 0.78f / (2 * 0.78f + 0.1f));
  }
  vlf_WayPoint wayPoint = at(5, 5);
  // One number for two rows.
  tracer.diag = readFrom<ebs_FloatArr>("ebs_FloatArr size = 1 ( 1 )");
  EXPECT_THAT(errorOf([&] { tracer.evaluate(brightImage(), wayPoint); }),
              HasSubstr("do not fit"));
}

// A bright square of 24 x 24 pixels about the given center on a dark image. The center has to be
// at least 12 pixels from the borders, as whole rows of the square are written from their first
// pixel on.
eim_ByteImage squareAt(int32 xA, int32 yA) {
  eim_ByteImage image = flat(240, 192, 28);
  for (int32 y = yA - 12; y < yA + 12; ++y) {
    std::fill_n(&image.pixel(xA - 12, y), 24, uint8{228});
  }
  return image;
}

// The square's center lies on a corner of tiles, 4 * 24 and 3 * 24, so each of the four tiles
// about it holds a quarter of the square, 12 x 12 pixels. No tile sees it whole, so it takes the
// second network to find it.
TEST(TileTracerTest, FindsTheSquareBetweenItsTiles) {
  const eim_ByteImage image = squareAt(96, 72);
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    const vin_TileMergeScanTracer tracer = stored(squareTracer(), type);
    vlf_WayPoint wayPoint = at(96, 72);
    // Makes 10 x 8 tiles, which cover the image of 240 x 192 exactly.
    tracer.initTiling(image, 0, 0, 24, 24, 9, 7, wayPoint);
    EXPECT_EQ(tracer.evaluate(image, wayPoint), 0);
    EXPECT_NEAR(wayPoint.activity, 1.56, 0.001);
    EXPECT_EQ(wayPoint.stage, 1);
    // One corner further to the right, just the two left tiles hold a part of the square. The
    // assignment leaves the way point's tilings as they are, so the next evaluation needs no new
    // preparation.
    wayPoint = at(120, 72);
    EXPECT_EQ(tracer.evaluate(image, wayPoint), -1);
    EXPECT_NEAR(wayPoint.activity, -0.26, 0.001);
  }
}

TEST(TileTracerTest, CanDoWithoutPreparation) {
  const vin_TileMergeScanTracer source = squareTracer();
  vin_TileMergeScanInt8Tracer tracer;
  // The int8 versions of the same networks, hence the wider tolerance for the activity below.
  tracer.tileNet.set(
      *source.tileNet.object<vin_Net>().convertToInt8().object());
  tracer.mergeNet.set(
      *source.mergeNet.object<vin_Net>().convertToInt8().object());
  tracer.actIndex = 0;
  tracer.rejThr = 1;
  const eim_ByteImage image = squareAt(96, 72);
  vlf_WayPoint wayPoint = at(96, 72);
  EXPECT_THAT(errorOf([&] { tracer.evaluate(image, wayPoint); }),
              HasSubstr("tiling has not been initialized"));
  tracer.initTiling(image, 0, 0, 24, 24, 9, 7, wayPoint);
  EXPECT_EQ(tracer.evaluate(image, wayPoint), 0);
  EXPECT_NEAR(wayPoint.activity, 1.56, 0.1);
  tracer.optimizedTiling = false;
  vlf_WayPoint other = at(96, 72);
  // The stored copy has to keep optimizedTiling, or it would raise for want of a tiling.
  EXPECT_EQ(stored(tracer, esm_IO_TEXT).evaluate(image, other), 0);
  // Equal without a tolerance, because the position lies on a corner of the grid: the four tiles
  // cut about it begin at 96 - 24 = 72 = 3 * 24, and so hold the same pixels as the prepared ones.
  // Elsewhere the prepared tracer would take the nearest corner instead.
  EXPECT_EQ(other.activity, wayPoint.activity);
}

TEST(TileTracerTest, RefusesOtherTilesAndPlaces) {
  const eim_ByteImage image = squareAt(96, 72);
  const vin_TileMergeScanTracer tracer = squareTracer();
  vlf_WayPoint wayPoint;
  EXPECT_THAT(
      errorOf([&] { tracer.initTiling(image, 0, 0, 20, 24, 9, 7, wayPoint); }),
      HasSubstr("x-tile mismatch( 24 vs. 20)"));
  // Makes 4 x 4 tiles that tell 4 x 1 numbers each, hence the image of (16,4) in the message.
  tracer.initTiling(image, 0, 0, 24, 24, 3, 3, wayPoint);
  // The second network needs 8 x 2 of the results. Position 0 would begin a tile before the first,
  // at -4. Position 96 begins at 3 * 4 = 12 and would need numbers up to 20 of 16, and 120 is
  // below the last row. The last place is far outside in any case.
  for (const vlf_WayPoint& place : {at(0, 72), at(96, 120), at(1e9f, 72)}) {
    wayPoint = place;
    EXPECT_THAT(errorOf([&] { tracer.evaluate(image, wayPoint); }),
                HasSubstr("does not fit into image (16,4)"));
    wayPoint.reset({});
  }
}

// Tells all six values from what the first stage sees.
vin_HmsTileMergeScanInt8Tracer detectorTracer() {
  vin_HmsTileMergeScanInt8Tracer tracer;
  const vin_Int8NetStack tileNet = detectorNet(0);
  const vin_ImageSize& told = tileNet.rArea();
  vin_FullInt8Layer mergeNet;
  // nets() insists on this: twice what a tile tells, in both directions.
  mergeNet.fAreaE = {2 * told.w, 2 * told.h};
  // Six rows, one for each value that the tracer takes, with two places in each. That makes 12
  // numbers, and each gets its own image of weights.
  mergeNet.rAreaE = {2, 6};
  for (int32 i = 0; i < 12; ++i) {
    vin_Int8Image weights(mergeNet.fAreaE, 0, -9);
    for (int32 k = 0; k < weights.pixelCount(); ++k) {
      // The remainder is between 0 and 255, so the value fits into int8. The first one is 1 * 3 *
      // 37 - 128 = -17.
      weights.data[k] = static_cast<int8>((k + 1) * (i + 3) * 37 % 256 - 128);
    }
    mergeNet.weightImageArr.append(weights);
  }
  tracer.tileNet.set(tileNet);
  tracer.mergeNet.set(mergeNet);
  return tracer;
}

// Regions keep the tracer from looking at all tiles at once, which the face
// tracker's build does with a compiled network.
TEST(TileTracerTest, LooksAtAllTilesAtOnceOrOneByOne) {
  const eim_ByteImage image = hashedImage(320, 240);
  const vin_HmsTileMergeScanInt8Tracer tracer = detectorTracer();
  vlf_WayPoint first, second;
  tracer.initTiling(image, 4, 0, 24, 24, 12, 9, first);
  ert_TmplArr<ets_IntRect> regions;
  // Covers the whole grid, so no tile is skipped and just the way of looking differs.
  regions.append(ets_IntRect({-100, -100}, {500, 500}));
  tracer.initTiling(image, 4, 0, 24, 24, 12, 9, second, &regions);
  for (const ets_Float2DVec& place :
       {ets_Float2DVec(28, 24), {100, 120}, {290, 215}}) {
    // Each way point keeps the tiling it was prepared with, so the same place is judged from both.
    first = second = at(place.x, place.y);
    EXPECT_EQ(tracer.evaluate(image, first), tracer.evaluate(image, second));
    EXPECT_NEAR(first.activity, second.activity, 0.3);
    EXPECT_NEAR(first.pos.x, second.pos.x, 0.1);
    EXPECT_NEAR(first.tilt, second.tilt, 0.1);
  }

  // No tile touches this region, so the second network sees zeros. What is left of the activity is
  // the 0.1 that each of the six rows adds.
  regions[0] = ets_IntRect({-500, -500}, {-400, -400});
  vlf_WayPoint wayPoint = at(100, 120);
  tracer.initTiling(image, 4, 0, 24, 24, 12, 9, wayPoint, &regions);
  tracer.evaluate(image, wayPoint);
  EXPECT_FLOAT_EQ(wayPoint.activity, 0.6f) << "no tile was looked at";
}

// Side by side, the tiles of large pictures tell more than 65535 numbers.
TEST(TileTracerTest, LooksAtTheEndOfWideImages) {
  constexpr int32 kTiles = 1400;
  constexpr int32 kLeft = kTiles * 24;
  const eim_ByteImage image = hashedImage(72, 72);
  eim_ByteImage wide(kLeft + 72, 72);
  for (int32 y = 0; y < 72; ++y) {
    std::copy_n(image.row(y), 72, wide.row(y) + kLeft);
  }
  const vin_HmsTileMergeScanInt8Tracer tracer = detectorTracer();
  ert_TmplArr<ets_IntRect> regions;
  // The region covers all nine tiles. It is there to have them looked at one by one, as in the
  // wide image, so that both round in the same way.
  regions.append(image.rect());
  vlf_WayPoint expected = at(24, 24);
  tracer.initTiling(image, 0, 0, 24, 24, 2, 2, expected, &regions);
  tracer.evaluate(image, expected);
  // Moved along with the picture. The tiles to the left of it are skipped, so nothing depends on
  // what the wide image holds there, and the test stays quick.
  regions[0] += ets_Int2DVec(kLeft, 0);
  vlf_WayPoint wayPoint = at(kLeft + 24, 24);
  tracer.initTiling(wide, 0, 0, 24, 24, kTiles + 2, 2, wayPoint, &regions);
  tracer.evaluate(wide, wayPoint);
  EXPECT_EQ(wayPoint.activity, expected.activity);
  // Floats around 33600 are 1/256 = 0.004 apart, so the positions can't agree more closely.
  EXPECT_NEAR(wayPoint.pos.x, kLeft + expected.pos.x, 0.01);
}

// Tiles that cover more of the image than the network has pixels are cut from a
// smaller image, here from -35 * 24 / 112 = -7.5 on, which rounds to -8.
TEST(TileTracerTest, FindsItsTilesInASmallerImage) {
  const eim_ByteImage image = hashedImage(640, 480);
  vin_HmsTileMergeScanInt8Tracer tracer = detectorTracer();
  tracer.fArea = {112, 112};
  // The first corner with four tiles about it, -35 + 112 = 77. In the smaller image it is -8 + 24
  // = 16.
  vlf_WayPoint wayPoint = at(77, 77);
  tracer.initTiling(image, -35, -35, 112, 112, 5, 4, wayPoint);
  tracer.evaluate(image, wayPoint);

  eim_ByteImage smaller;
  vlf_scale(image, vlf_SCALE_ONE * 112 / 24, smaller);
  // Back to tiles of the network's own size, as this image is already scaled.
  tracer.fArea = {};
  vlf_WayPoint expected = at(16, 16);
  tracer.initTiling(smaller, -8, -8, 24, 24, 5, 4, expected);
  tracer.evaluate(smaller, expected);
  EXPECT_EQ(wayPoint.activity, expected.activity);
  EXPECT_EQ(wayPoint.roll, expected.roll);
}

// Each pixel becomes a block of 2 x 2 in the doubled image, so scaling this by half has to give
// back what the plain tracer sees, and the activities must be equal.
TEST(TileTracerTest, SeesLargerTilesInTheSizeOfTheNetwork) {
  const eim_ByteImage image = hashedImage(320, 240);
  eim_ByteImage doubled(640, 480);
  for (int32 i = 0; i < doubled.pixelCount(); ++i) {
    doubled.data[i] = image.pixel(i % 640 / 2, i / 640 / 2);
  }
  vin_HmsTileMergeScanInt8Tracer plain = detectorTracer();
  vin_HmsTileMergeScanInt8Tracer large = plain;
  large.fArea = {48, 48};
  for (const bool isPrepared : {true, false}) {
    SCOPED_TRACE(isPrepared);
    // Without preparation initTiling() returns at once, and the large tracer scales a window of 96
    // x 96 pixels about each way point instead of the whole image.
    plain.optimizedTiling = large.optimizedTiling = isPrepared;
    vlf_WayPoint one, two;
    plain.initTiling(image, 4, 0, 24, 24, 12, 9, one);
    // The origin is doubled, too, and 8 * 24 / 48 = 4 is the plain tracer's origin.
    large.initTiling(doubled, 8, 0, 48, 48, 12, 9, two);
    // These places have to be corners of the grid, such as 4 + 4 * 24 = 100, since the tracers
    // without preparation don't go to the nearest corner.
    for (const ets_Float2DVec& place :
         {ets_Float2DVec(28, 24), {100, 120}, {292, 216}}) {
      one = at(place.x, place.y);
      two = at(2 * place.x, 2 * place.y);
      plain.evaluate(image, one);
      large.evaluate(doubled, two);
      // Tiles full of zeros would give 0.6, so this shows that something was seen.
      EXPECT_GT(one.activity, 1);
      EXPECT_EQ(two.activity, one.activity);
      // Both move by the same number of pixels d: one goes from 28 to 28 + d, two from 56 to 56 +
      // d, and 28 less is the same again.
      EXPECT_FLOAT_EQ(two.pos.x - place.x, one.pos.x);
      EXPECT_EQ(two.roll, one.roll);
    }
  }
}

// The face detector's stages 2 to 4.
vin_TracerSequence detectorSequence() {
  vin_TracerSequence sequence;
  for (int32 stage = 2; stage <= 4; ++stage) {
    vin_HmsTracer tracer;
    tracer.net.set(detectorNet(stage));
    tracer.netRowIdxArr =
        readFrom<ebs_IntArr>("ebs_IntArr size = 6 ( 0, 1, 2, 3, 4, 5 )");
    sequence.append(tracer);
  }
  return sequence;
}

TEST(TracerSequenceTest, RunsTheFaceDetectorsNetworks) {
  const eim_ByteImage image = hashedImage(100, 90);
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    vlf_WayPoint wayPoint = at(50, 45);
    EXPECT_EQ(stored(detectorSequence(), type).evaluate(image, wayPoint), 0);
    // One for each of the three tracers that it passed.
    EXPECT_EQ(wayPoint.stage, 3);
    EXPECT_NEAR(wayPoint.pos.x, 49.857, 0.0006);
    EXPECT_NEAR(wayPoint.roll, -0.439, 0.0006);
    // Compiled networks round a little differently.
#ifdef FACE_NAMESPACE
    EXPECT_NEAR(wayPoint.pos.y, 44.160, 0.0006);
    EXPECT_NEAR(wayPoint.activity, 4.394, 0.0006);
    EXPECT_NEAR(wayPoint.tilt, -0.721, 0.0006);
#else
    EXPECT_NEAR(wayPoint.pos.y, 44.165, 0.0006);
    EXPECT_NEAR(wayPoint.activity, 4.347, 0.0006);
    EXPECT_NEAR(wayPoint.tilt, -0.694, 0.0006);
#endif
  }
}

TEST(TracerSequenceTest, StopsWhereAWayPointIsRejected) {
  vin_TracerSequence sequence;
  vlf_WayPoint wayPoint = at(5, 5);
  // An empty sequence has nothing to judge, so the status has to come back unchanged.
  wayPoint.status = -1;
  EXPECT_EQ(sequence.evaluate(brightImage(), wayPoint), -1) << "as it was";
  vin_NetTracer tracer = tellingTracer({1});
  tracer.actIndex = 0;
  // More than the 0.78 that the network tells, so the first tracer rejects the way point.
  tracer.rejThr = 1;
  // compile() makes stages for two, three or five tracers. Four of them run as they are in each
  // build.
  for (int32 i = 0; i < 4; ++i) sequence.append(tracer);
  wayPoint = at(5, 5);
  EXPECT_EQ(sequence.evaluate(brightImage(), wayPoint), -1);
  EXPECT_FLOAT_EQ(wayPoint.activity, 0.78f) << "of the first one only";
}

TEST(TracerSequenceTest, SharesNetworksByName) {
  vin_NetTracer tracer;
  // A name instead of a network. Until shared data with an object of that name arrives, the tracer
  // can neither tell its sample size nor evaluate.
  tracer.net.set(ebs_makeObj<ebs_StringObj>("eyes"));
  EXPECT_THAT(errorOf([&] { tracer.sampleSize(); }),
              HasSubstr("no network specified"));
  vin_TracerSequence sequence;
  sequence.append(tracer);
  vlf_WayPoint wayPoint = at(5, 5);
  const auto error = [&](const vin_TracerSequence& sequenceA) {
    return errorOf([&] { sequenceA.evaluate(brightImage(), wayPoint); });
  };
  EXPECT_THAT(error(sequence), HasSubstr("missing network"));
  ebs_ObjectSSet set;
  set.set("eyes", factorNet({1}));
  // Only passed on to the tracers and not kept by the sequence, so copies of the sequence don't
  // get it from there.
  sequence.setSharedData(&set);
  EXPECT_EQ(error(sequence), "");
  EXPECT_THAT(error(vin_TracerSequence(sequence)), HasSubstr("missing network"))
      << "which the copy's owner has to share, too";
  sequence.releaseSharedData(&set);
  EXPECT_THAT(error(sequence), HasSubstr("missing network"));

  // Unlike setSharedData(), this keeps the data in the sequence. Copies and stored sequences have
  // it, too, and link their tracers to it themselves.
  sequence.shareData(set);
  vin_TracerSequence other = sequence;
  // The new data replaces the old: shareData() releases what the tracers had before, so the
  // network must not be found any longer.
  other.shareData(ebs_ObjectSSet());
  EXPECT_THAT(error(other), HasSubstr("missing network")) << "any longer";
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    // read() has to link the tracers to the data that was stored with them.
    EXPECT_EQ(error(stored(sequence, type)), "");
  }
}

// Networks may send way points anywhere, and the next tracer looks there.
TEST(TracerSequenceTest, SurvivesWayPointsThatWentAstray) {
  const eim_ByteImage image = squareAt(96, 72);
  const vin_TileMergeScanTracer source = squareTracer();
  vin_TileMergeScanInt8Tracer tiles;
  tiles.tileNet.set(*source.tileNet.object<vin_Net>().convertToInt8().object());
  tiles.mergeNet.set(
      *source.mergeNet.object<vin_Net>().convertToInt8().object());
  vlf_WayPoint wayPoint;
  // Done once for all rounds, as assigning to the way point leaves its tilings alone.
  tiles.initTiling(image, 0, 0, 24, 24, 9, 7, wayPoint);
  // A copy has an address of its own and so no tiling, but it doesn't need one.
  vin_TileMergeScanInt8Tracer free = tiles;
  free.optimizedTiling = false;
  vin_HmsTileMergeScanInt8Tracer scaled = detectorTracer();
  scaled.optimizedTiling = false;
  // Makes lookAtFour() copy and scale a window about the position, which is where far positions
  // are clamped.
  scaled.fArea = {48, 48};
  vin_NetTracer warped = tellingTracer({1});
  warped.warpInput = true;
  vin_HmsTracer shrunk = rowTracer();
  shrunk.fArea = {3, 3};

  const float inf = std::numeric_limits<float>::infinity();
  // 1e9 still fits into int32, 1e30 and the infinities don't, and the last one equals no number at
  // all. Each goes into x, y, scale and roll in turn, which makes 6 * 4 * 5 = 120 evaluations with
  // the five tracers.
  for (const float far : {1e9f, -1e9f, 1e30f, inf, -inf, std::nanf("")}) {
    vlf_WayPoint wayPoints[] = {at(far, 72), at(96, far), at(96, 72),
                                at(96, 72)};
    wayPoints[2].lScale = far;
    wayPoints[3].roll = far;
    for (const vlf_WayPoint& start : wayPoints) {
      for (const vlf_Tracer* const tracer :
           std::initializer_list<const vlf_Tracer*>{&tiles, &free, &scaled,
                                                    &warped, &shrunk}) {
        wayPoint = start;
        // The message is ignored, as an error is as good as a result here.
        errorOf([&] { tracer->evaluate(image, wayPoint); });
        wayPoint.reset({96, 72});  // Raises if something stayed on its stack.
      }
    }
  }
}

// Whatever module files hold, it ends in an error or a result.
TEST(TracerSequenceTest, SurvivesDamagedData) {
  vin_TracerSequence sequence;
  sequence.append(rowTracer());
  vin_TileMergeScanInt8Tracer tiles;
  // A network from 2 x 2 pixels to one number. It can serve as both networks of the tracer, since
  // four tiles tell 2 x 2 numbers, which is what the second one has to see.
  vin_BundledConvLayer tileNet;
  tileNet.fBundle = tileNet.rBundle = 1;
  tileNet.kernelSize = {2, 2};
  tileNet.rSize = {1, 1};
  tileNet.fAreaE = {2, 2};
  tileNet.rAreaE = {1, 1};
  tileNet.weightImageArr.append(vin_Image({2, 2}, 0.1f));
  tiles.tileNet.set(*tileNet.convertToInt8().object());
  tiles.mergeNet.set(*tileNet.convertToInt8().object());
  // Nothing below calls initTiling(), and without a tiling the second tracer would just raise.
  tiles.optimizedTiling = false;
  tiles.actIndex = 0;
  sequence.append(tiles);

  const eim_ByteImage image = brightImage();
  const auto run = [&](const std::string& dataA, esm_IOType typeA) {
    return errorOf([&] {
      vlf_WayPoint wayPoint = at(5, 5);
      readFrom<vin_TracerSequence>(dataA, typeA).evaluate(image, wayPoint);
    });
  };
  // The undamaged data has to work first. Otherwise each damaged version might fail for the same
  // reason, long before the damage is reached.
  ASSERT_EQ(run(written(sequence), esm_IO_TEXT), "");
  forDamagedData(sequence, run);
}

}  // namespace

FACE_NAMESPACE_END
