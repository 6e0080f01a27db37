/*
 * Checks single cues: how wavelets answer to drawn waves, how views follow slanted surfaces, how
 * patches are cut and how cues are read and written. Most tests start from makeCue and change a
 * field or two, so their expected numbers follow from its values. The images are simple enough to
 * work these out by hand: a single wave, or pixels that hold their own column.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueView.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Gabor.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr auto kPi = static_cast<float>(M_PI);

// 128 + 100 * cos(wave * pixel).
eim_ByteImage drawWave(const ets_Float2DVec& waveA) {
  eim_ByteImage image(64, 64);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    const ets_Float2DVec pixel(ets_Int2DVec(i % 64, i / 64));
    // Stays between 28 and 228, so that no byte overflows.
    image.data[i] =
        static_cast<uint8>(128 + 100 * std::cos(waveA.dotPrd(pixel)));
  }
  return image;
}

TEST(GaborTest, AnswersToItsWaveOnly) {
  const eim_ByteImage image = drawWave({kPi / 4, kPi / 4});
  const auto magnitude = [&](const ets_Float2DVec& position,
                             const ets_Float2DVec& wave) {
    return std::abs(
        vfv_Gabor::response(image, position, wave, 2 * kPi, std::log(100.f)));
  };
  const ets_Float2DVec center(32.5f, 32.5f);
  EXPECT_NEAR(magnitude(center, {kPi / 4, kPi / 4}), 311, 1);
  // This wave is at right angles to the drawn one and equally long, so only the direction can tell
  // them apart.
  EXPECT_NEAR(magnitude(center, {kPi / 4, -kPi / 4}), 0.3, 1);
  // A wave of length 0 has to give exactly 0 and not NaN.
  EXPECT_EQ(magnitude(center, {0, 0}), 0);
  // Half the wavelet lies in the image, then nothing of it.
  EXPECT_NEAR(magnitude({0, 32.5f}, {kPi / 4, kPi / 4}), 155, 10);
  EXPECT_EQ(magnitude({-50, 32.5f}, {kPi / 4, kPi / 4}), 0);
  // Has a width but no rows, so there is no pixel to read.
  const eim_ByteImage empty(64, 0);
  EXPECT_EQ(vfv_Gabor::response(empty, center, {1, 1}, 1, 1), 0.f);
}

// Two levels of four directions, with waves of pi/2 and then pi/4. The position lies between
// pixels, in the middle of a patch with an even side.
vfv_CueInfo makeCue() {
  vfv_CueInfo cue;
  cue.position = {32.5f, 32.5f, 0};
  cue.surface = {0, 0, -1};
  cue.k = kPi / 2;
  cue.factor = 0.5;
  cue.sigma = 2 * kPi;
  cue.levels = 2;
  cue.spin = 4;
  cue.radius = 4;
  return cue;
}

// They turn by an eighth each from the y axis on.
TEST(CueViewTest, GivesJetsLevelByLevel) {
  const vfv_CueInfo cue = makeCue();
  // Both parts together have length pi/4, the k of the second level, at 45 degrees. That level
  // begins at index 4, and 45 degrees is its direction 1, hence the 5 below.
  const float diagonal = kPi / 4 * std::sqrt(0.5f);
  const eim_ByteImage image = drawWave({diagonal, diagonal});
  const auto strongest = [&](vfv_CueInfo changedCueA) {
    return vfv_jet(changedCueA, vfv_CueView(changedCueA), image, "f()")
        .maxIndex();
  };
  EXPECT_EQ(vfv_jet(cue, vfv_CueView(cue), image, "f()").size(), 8);
  EXPECT_EQ(strongest(cue), 5);
  vfv_CueInfo changed = cue;
  // The directions now run 0, -45, -90, -135. The last is opposite to the drawn wave, which has
  // the same magnitude, so the index is 4 + 3.
  EXPECT_EQ(strongest(changed.mirror(32.5f)), 7);
  changed = cue;
  changed.spin = -4;
  EXPECT_EQ(strongest(changed), 7);
  changed = cue;
  changed.ang = 45;
  // The first direction of the second level is now at 45 degrees itself.
  EXPECT_EQ(strongest(changed), 4);
  changed = cue;
  changed.axp = 1;
  // Steps of 22.5 degrees reach 45 at direction 2, so the index is 4 + 2.
  EXPECT_EQ(strongest(changed), 6);
}

TEST(CueViewTest, SeesSurfacesFromTheFront) {
  vfv_CueInfo cue = makeCue();
  cue.surface = {0.6f, 0, -0.8f};
  const ets_Float3DVec turned =
      cue.surfaceRotation().mapVec(ets_Float3DVec(0, 0, -1));
  EXPECT_NEAR(turned.x, 0.6, 1e-5);
  EXPECT_NEAR(turned.z, -0.8, 1e-5);
  // The same wave is closer on an image of the turned surface.
  const vfv_CueView view(cue);
  // The surface leans by 36.9 degrees around y, so its width shrinks to the cosine, 0.8, while its
  // height stays.
  EXPECT_NEAR(view.mat.m[0][0], 0.8, 1e-5);
  EXPECT_NEAR(view.mat.m[1][1], 1, 1e-5);

  // None, and one to the back.
  for (const ets_Float3DVec& surface : {ets_Float3DVec(), {0, 0, 1}}) {
    // In both cases the axis has length 0, so no rotation comes out, although the angle is 90
    // degrees for the first and 180 for the second.
    cue.surface = surface;
    EXPECT_EQ(cue.surfaceRotation(), ets_Float3DMat().setIdentity());
  }
}

TEST(CueViewTest, LimitsTheDepth) {
  const vfv_CueInfo cue = makeCue();
  // Turned by 60 degrees around y, so the width is cos(60) = 0.5. Limits of 180 and 70 don't touch
  // this, 45 leaves cos(45) = 0.707, and 0 the full width.
  const ets_Float3DAlt pose(
      {}, ets_Float3DMat().rotation(ets_Float3DVec(0, kPi / 3, 0)));
  const ets_Float2DAlt identity = ets_Float2DAlt().setIdentity();
  const auto width = [&](float maxAngle) {
    return vfv_CueView(cue, pose, identity, maxAngle).mat.m[0][0];
  };
  EXPECT_NEAR(width(180), 0.5, 1e-5);
  EXPECT_NEAR(width(70), 0.5, 1e-5);
  EXPECT_NEAR(width(45), std::sqrt(0.5), 1e-5);
  EXPECT_NEAR(width(0), 1, 1e-5);
}

TEST(CueViewTest, CutsPatchesAroundTheCue) {
  eim_ByteImage image(64, 64);
  // Each pixel holds its column, so the values in a patch tell where it was cut.
  for (int32 i = 0; i < image.pixelCount(); ++i) image.data[i] = i % 64;
  vfv_CueInfo cue = makeCue();
  const auto patch = [&] {
    return vfv_patch(cue, vfv_CueView(cue), image, "f()");
  };
  EXPECT_EQ(patch().width(), 8);
  // The patch is 8 wide around 32.5, so its first column is 32.5 - 3.5 = 29 and its last 36.
  EXPECT_EQ(patch().pixel(0, 0), 29);
  EXPECT_EQ(patch().pixel(7, 3), 36);
  cue.spin = -4;
  // A negative spin mirrors the patch, so the last column comes first.
  EXPECT_EQ(patch().pixel(0, 0), 36);
  cue.radius = 0.5;
  EXPECT_THAT(errorOf(patch), EndsWith("f():\nradius < 1"));
}

TEST(CueInfoTest, KnowsHowFarItReaches) {
  vfv_CueInfo cue = makeCue();
  // The second level has k = pi/4, and sigma / k = 2 * pi / (pi / 4) = 8.
  EXPECT_NEAR(cue.effRadius(), std::sqrt(2 * std::log(100.f)) * 8, 1e-3);
  cue.prec = 0.5;
  EXPECT_THAT(errorOf([&] { cue.effRadius(); }),
              EndsWith("effRadius() const:\nprecision < 1"));
}

TEST(CueInfoTest, TakesOneLine) {
  vfv_CueInfo cue = makeCue();
  // A radius of 0 is left out of the line, so the expected text has none.
  cue.radius = 0;
  const std::string text =
      "vfv_CueInfo 1.03 score=0.000 pos=(+32.50,+32.50, +0.00) "
      "surface=(+0.000,+0.000,-1.000) k=1.571 factor=0.500 sigma=6.283 ang=  "
      "0.0 axp=0.000 prec=  0.0 levels=2 spin=4";
  EXPECT_EQ(written(cue), text);
  cue.map.set(ets_Float2DMat());
  EXPECT_THAT(written(cue), HasSubstr("spin=4 map= ets_Float2DMat"));
  const auto read = readFrom<vfv_CueInfo>(written(cue));
  EXPECT_EQ(read.position.x, 32.5f);
  EXPECT_EQ(read.surface.z, -1);
  EXPECT_EQ(read.spin, 4);
  EXPECT_NE(read.map.object(), nullptr);
}

TEST(CueInfoTest, ReadsOldForms) {
  // Fields that are not in the text, such as surface and sigma, are skipped.
  const auto text = readFrom<vfv_CueInfo>(
      "vfv_CueInfo 1.00\nposition = ( 1, 2, 3 )\nk abs = 0.5\nlevels = 3\n"
      "precision = 50\n");
  EXPECT_EQ(text.position.z, 3);
  EXPECT_EQ(text.k, 0.5f);
  EXPECT_EQ(text.levels, 3);
  EXPECT_EQ(text.prec, 50);

  // Version 1.01 without radius, angle, exponent and maps.
  std::string binary = written(makeCue(), esm_IO_BINARY);
  // Byte 6 holds the version number, which was 103.
  binary[6] = 101;
  // The two maps are the last fields and empty here, so each takes the room of an empty reference.
  binary.erase(binary.size() -
               2 * written(ebs_ObjectRef(), esm_IO_BINARY).size());
  // After 10 bytes of header come nine floats: position, surface, k, factor and sigma. The next
  // three are radius, ang and axp. Spin lies behind them, so reading it as 4 shows that the rest
  // is still in line.
  binary.erase(10 + 9 * 4, 12);
  const auto old = readFrom<vfv_CueInfo>(binary, esm_IO_BINARY);
  EXPECT_EQ(old.spin, 4);
  EXPECT_EQ(old.radius, 0);
}

TEST(CueInfoTest, RefusesSizesThatCannotBe) {
  // A negative count, many levels without directions, many of both, and a radius above 1024. The
  // second would give no features at all, but is refused for its levels.
  for (const char* const sizes :
       {"levels=-1 spin=4", "levels=1000000000 spin=0",
        "levels=100000 spin=-100000", "radius=16000"}) {
    const std::string text = std::string("vfv_CueInfo 1.03 ") + sizes;
    EXPECT_THAT(errorOf([&] { readFrom<vfv_CueInfo>(text); }),
                HasSubstr("no cue has"));
  }
}

}  // namespace

FACE_NAMESPACE_END
