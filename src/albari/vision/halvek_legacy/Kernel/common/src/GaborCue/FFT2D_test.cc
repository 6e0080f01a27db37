/*
 * Checks that egc_FFT2D puts frequencies where its callers look for them, undoes its own transform
 * and refuses images that it can't handle. Two tests feed pictures whose spectrum is known and
 * read pixels of the result, one goes there and back with a single object, and the last compares
 * error texts.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FFT2D.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(FFT2DTest, PutsLightIntoTheMiddle) {
  egc_FFT2D fft;
  eim_ComplexImage spectrum;
  fft.transform(makePicture([](int32, int32) { return 0.5; }), spectrum);
  for (int32 y = 0; y < 64; ++y) {
    for (int32 x = 0; x < 64; ++x) {
      // A constant picture has no frequency but 0, which lies at 64 / 2 = 32 on both axes.
      EXPECT_NEAR(spectrum.pixel(x, y).abs(), x == 32 && y == 32 ? 178 : 0,
                  1e-3);
    }
  }
}

// A wave with 5 periods along x and 3 along y.
TEST(FFT2DTest, FindsAWave) {
  egc_FFT2D fft;
  eim_AbsPhaseImage spectrum;
  fft.transform(makePicture([](int32 x, int32 y) {
                  return std::cos(2 * M_PI / 64 * (5 * x + 3 * y) + 1);
                }),
                spectrum);
  // A real cosine splits into two peaks of half its amplitude, at (32 + 5, 32 + 3) and, mirrored,
  // at (32 - 5, 32 - 3).
  EXPECT_NEAR(spectrum.pixel(37, 35).abs, 50, 0.1);
  // 32768 steps are half a turn, so the shift of 1 radian is about 10430 steps.
  EXPECT_NEAR(spectrum.pixel(37, 35).phase.steps, 32768 / M_PI, 100);
  EXPECT_NEAR(spectrum.pixel(27, 29).abs, 50, 0.1);
  // Mirrored along y alone, where a mixed-up sign of one axis would put the peak.
  EXPECT_LT(spectrum.pixel(37, 29).abs, 0.1);
}

TEST(FFT2DTest, GivesTheImageBack) {
  egc_FFT2D fft;
  const eim_ByteImage texture = makeTexture({});
  eim_ComplexImage spectrum;
  eim_ByteImage back;
  fft.transform(texture, spectrum);
  fft.reverse(spectrum, back);
  EXPECT_TRUE(back == texture);
}

TEST(FFT2DTest, RefusesOtherImages) {
  egc_FFT2D fft;
  eim_FloatImage out;
  const struct {
    int32 width, height;
    const char* error;
  } kCases[] = {{16, 8, "( inImageA.width() = 16 ) != "},
                {12, 12, "width is not a power of 2 : 12"},
                {4, 4, "image width < 8: not implemented"},
                {0, 0, "widthA < 1"}};
  for (const auto& c : kCases) {
    eim_ByteImage image;
    image.size(c.width, c.height);
    EXPECT_THAT(errorOf([&] { fft.transform(image, out); }),
                HasSubstr(c.error));
  }
  // The size is fine here, so that only the type can be refused.
  eim_IntImage image;
  image.size(8, 8);
  EXPECT_THAT(errorOf([&] { fft.transform(image, out); }),
              HasSubstr("unhandled image type"));
}

}  // namespace

FACE_NAMESPACE_END
