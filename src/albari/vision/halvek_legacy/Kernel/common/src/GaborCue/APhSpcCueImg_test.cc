/*
 * Checks the jets that an image gives at single places, and the wavelets behind them, on pictures
 * whose answer is known, such as waves, a shifted texture and even light. The image tests call
 * init() and then ask for jets, alone or as a collection; the kernel tests create one wavelet and
 * apply it to pixels directly. Input that cannot work has to raise an error, whose text errorOf()
 * hands back for comparison.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(APhSpcCueImgTest, FindsWaves) {
  // Phases have 65536 steps a turn. At (5, 9) the first wave has gone 5 / 8 of a turn, which is -3
  // / 8 or -24576; the second -4 / 8 or -32768. The third, 14 / 8, comes to -16384, with the sign
  // turned here because a cosine also fits the opposite wave.
  const struct {
    int32 kx, ky, largest;
    float abs;
    int32 phase;
  } kCases[] = {{1, 0, 8, 0.92f, -24576},
                {1, -1, 2, 0.82f, -32768},
                {1, 1, 6, 0.83f, 16384}};
  for (const auto& c : kCases) {
    egc_APhSpcCueImg image;
    image.init(makePicture([&](int32 x, int32 y) {
                 return std::cos(M_PI / 4 * (c.kx * x + c.ky * y));
               }),
               makeGaborParam());
    const egc_APhCue& jet = image.cue(5, 9);
    egc_AbsCue abs;
    abs.copy(jet);
    ASSERT_EQ(abs.components.maxIndex(), c.largest);
    EXPECT_NEAR(abs.components[c.largest], c.abs, 0.01);
    // Phases go round, so the difference has to wrap as well: 32767 and -32768 are one step apart,
    // not 65535.
    const auto off =
        static_cast<int16>(jet.components[c.largest].phase.steps - c.phase);
    EXPECT_NEAR(off, 0, 600);
  }
}

// No wavelet is larger than a small image.
TEST(APhSpcCueImgTest, TakesAnyPrecision) {
  egc_APhSpcCueImg image;
  image.init(makeTexture({}), makeGaborParam(1e30));
  EXPECT_EQ(image.cue(20, 30).size(), 16);
}

TEST(APhSpcCueImgTest, HasNoJetsOfRefusedWavelets) {
  egc_APhSpcCueImg image;
  image.init(makeTexture({}), makeGaborParam());
  egc_GaborParam flat;
  flat.init(1, 2, 1, 1, 0, 1);
  EXPECT_THAT(errorOf([&] { image.init(makeTexture({}), flat); }),
              HasSubstr("sigma^2 = 0"));
  // Components 8 to 15 existed with the first parameters, so the refused init() must not leave the
  // old wavelets in use.
  EXPECT_THAT(errorOf([&] {
                image.cueRange({20, 30}, 8, 8);
              }),
              HasSubstr("no 8 components"));
  EXPECT_NE(errorOf([&] { image.cue(20, 30); }), "");

  // With this precision a wavelet grows with the image, here to 2047 pixels, which is refused.
  EXPECT_THAT(errorOf([&] {
                image.init(eim_ByteImage(2048, 8), makeGaborParam(1e30));
              }),
              HasSubstr("covers 2047 pixels"));
}

TEST(APhSpcCueImgTest, FollowsATexture) {
  egc_APhSpcCueImg before, after;
  before.init(makeTexture({}), makeGaborParam(6));
  after.init(makeTexture({3, -2}), makeGaborParam(6));
  for (const ets_Float2DVec& start :
       {ets_Float2DVec(20, 30), {5.25f, 9.25f}, {62, 1}}) {
    const egc_APhCue model = before.cue(start.x, start.y);
    ets_Float2DVec position = start;
    float sim = 0;
    // Each round looks again at the place that the last one found, so that the error of the first
    // estimate shrinks. From (62, 1) the way leads across two borders, to (65, -1).
    for (int32 i = 0; i < 5; ++i) {
      ets_Float2DVec vec;
      sim = model.disp(after.cue(position.x, position.y), vec);
      if (i == 0) {
        EXPECT_GT(vec.x, 0);
        EXPECT_LT(vec.y, 0);
      }
      position += vec;
    }
    EXPECT_NEAR(position.x, start.x + 3, 0.05) << start.x;
    EXPECT_NEAR(position.y, start.y - 2, 0.05) << start.x;
    EXPECT_GT(sim, 0.99);
  }
}

TEST(APhSpcCueImgTest, GoesOnBehindItsBorders) {
  egc_APhSpcCueImg image;
  image.init(makeTexture({}), makeGaborParam());
  const egc_APhCue jet = image.cue(3, 60);
  // The image repeats every 64 pixels: 67 - 64 = 3, -4 + 64 = 60, -61 + 64 = 3 and 124 - 64 = 60.
  for (const ets_Float2DVec& other :
       {ets_Float2DVec(67, 60), {3, -4}, {-61, 124}}) {
    EXPECT_EQ(written(image.cue(other.x, other.y)), written(jet));
  }
}

TEST(APhSpcCueImgTest, FillsCollectionsOfJets) {
  egc_APhSpcCueImg image;
  image.init(makeTexture({}), makeGaborParam());
  ege_Cluster2D points;
  points.add({10, 20});
  points.add({30.5f, 40});
  egc_APhHomCueArr jets;
  egc_AbsHomCueArr abs;
  image.extractCues(points, jets);
  image.extractCues(points, abs);
  EXPECT_NEAR(jets.cue(1).sim(image.cue(30.5f, 40)), 1, 1e-5);
  EXPECT_NEAR(abs.cue(0).sim(image.cue(10, 20)), 1, 1e-5);
  evc_CueArr other;
  EXPECT_THAT(errorOf([&] { image.extractCues(points, other); }),
              HasSubstr("cannot store cues in 'evc_CueArr'"));

  const egc_APhCue jet = image.cue(10, 20);
  // Components 2, 3 and 4, so 1 and 5 are the nearest ones outside.
  const egc_APhCue& range = image.cueRange({10, 20}, 2, 3);
  EXPECT_EQ(range.components[1].abs, 0);
  EXPECT_EQ(range.components[5].abs, 0);
  EXPECT_EQ(range.components[3].phase, jet.components[3].phase);
  EXPECT_GT(range.components[3].abs, 1);  // Not of length 1.
}

TEST(APhSpcCueImgTest, RefusesWhatHasNoJets) {
  egc_APhSpcCueImg image;
  EXPECT_THAT(errorOf([&] { image.cue(0, 0); }),
              HasSubstr("there is no image"));
  eim_ByteImage odd;
  odd.size(60, 64);
  EXPECT_THAT(errorOf([&] { image.init(odd, makeGaborParam()); }),
              HasSubstr("cannot allocate pyramid of depth 4"));
}

TEST(SpcKernelTest, IsHalvedAsOftenAsItsWaveAllows) {
  // Halving an image doubles the k of a wave in it: 0.2 becomes 0.4 and 0.8, but 1.6 is too much,
  // so the first case stops at 2 although 3 are allowed. Two halvings turn 35 pixels into about 9.
  const struct {
    float k, precision;
    int32 width, maxShrink, shrink, size;
  } kCases[] = {{0.2f, 1, 64, 3, 2, 9},
                {0.2f, 1, 64, 0, 0, 35},
                {1.5f, 1, 64, 3, 0, 5},
                {0.2f, 9, 64, 2, 2, 15},
                {0.4f, 1, 4, 2, 1, 1}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.k);
    egc_SpcKernel kernel;
    kernel.create({c.k, 0}, static_cast<float>(2 * M_PI), c.precision, c.width,
                  c.maxShrink);
    EXPECT_EQ(kernel.shrink(), c.shrink);
    EXPECT_EQ(kernel.size(), c.size);
    // Light alone gives no response, of a single pixel neither.
    const std::vector<int16> light(static_cast<size_t>(c.size * c.size), 200);
    EXPECT_LT(kernel.response(light.data(), 1, 2).abs(), 0.5);
  }
}

TEST(SpcKernelTest, CopiesCanBeUsed) {
  egc_SpcKernel kernel, copy;
  kernel.create({1, 0}, 6, 1, 64, 0);
  copy = kernel;
  copy.create({1, 0}, 6, 1, 64, 0);
  std::vector<int16> edge(static_cast<size_t>(copy.size() * copy.size()), 0);
  // The middle pixel, as the size is odd: of 5 * 5 pixels it is number 12, in row 2 and column 2,
  // counted from 0.
  edge[edge.size() / 2] = 255;
  EXPECT_GT(copy.response(edge.data(), 0, 0).re, 1);
  EXPECT_THAT(errorOf([&] {
                kernel.create({0, 0}, 6, 1, 64, 0);
              }),
              HasSubstr("k^2 = 0 (approx)"));
}

}  // namespace

FACE_NAMESPACE_END
