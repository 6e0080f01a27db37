/*
 * Checks the transforms against each other and at their limits. The parameterized tests run each
 * kind that egc_createTrafo() can be asked for in the table, with the cue image computed in space
 * as the measure. The others cover comparison, phases between pixels, failures, small images, and
 * where a kernel lies in the spectrum.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Transforms.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// What is asked of egc_createTrafo(), and the class of cue image that has to come of it. The name
// ends up in that of the test.
struct TrafoCase {
  const char* name;
  const char* cueClass;
  int32 precision;
  const char* cueImage;
};

class TransformTest : public testing::TestWithParam<TrafoCase> {
 protected:
  // Lets the transform name the class of its cue image, as a caller would. The result belongs to
  // the fixture, and the next call replaces it.
  const evc_CueImage& transform(const eim_Image& imageA) {
    const auto& evcTrafo = dynamic_cast<const evc_Trafo&>(*trafo);
    cueImage.create(evcTrafo.cueImageClassId());
    evcTrafo.transform(imageA, *cueImage);
    return *cueImage;
  }

  const ebs_ObjectPtr trafo =
      egc_createTrafo(ebs_classId(GetParam().cueClass), makeGaborParam(6),
                      GetParam().precision);
  evc_CueImagePtr cueImage;
};

// Every transform has to tell the same of the same picture.
TEST_P(TransformTest, AgreesWithTheSpatialOne) {
  const eim_ByteImage texture = makeTexture({});
  egc_APhSpcCueImg spatial;
  spatial.init(texture, makeGaborParam(6));
  const evc_CueImage& image = transform(texture);
  EXPECT_EQ(image.classId().name, std::string(GetParam().cueImage));
  // The position with x -3 lies outside of the picture, so going around the edge is compared too.
  for (const ets_Float2DVec& position :
       {ets_Float2DVec(20, 30), {7, 61}, {63, 0}, {-3, 70}}) {
    const egc_APhCue expected = spatial.cue(position.x, position.y);
    const evc_Cue& cue = image.cue(position);
    EXPECT_NEAR(cue.sim(expected), 1, 0.02);
    // Cues without phases can't tell a displacement, so for them the similarity has to do.
    if (ebs_cast<egc_APhCue>(cue) == nullptr) continue;
    ets_Float2DVec vec;
    // Both cues are from the same place, so the displacement between them has to be close to 0.
    EXPECT_NEAR(cue.disp(expected, vec), 1, 0.03);
    EXPECT_LT(vec.norm(), 0.15);
  }
}

TEST_P(TransformTest, IsStoredAndCompared) {
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    ebs_ObjectRef ref;
    readFrom(written(*trafo, ioType), ref, ioType);
    // In the second round the transform has been set up by an image, but the one just read has
    // not. They are equal because a width of 0 equals any other.
    EXPECT_TRUE(*ref.object() == *trafo);
    // Of the transform that works in space only the transform itself is stored here, not its cue
    // image.
    if (trafo->classId().number == egc_APhSpcTrf::staticClassId().number) {
      continue;
    }
    const evc_CueImage& image = transform(makeTexture({}));
    readFrom(written(image, ioType), ref, ioType);
    const auto& read = ref.object<evc_CueImage>();
    EXPECT_NEAR(read.cue(20, 30).sim(image.cue(20, 30)), 1, 1e-3);
  }
  evc_CueImagePtr other;
  other.adopt(new egc_AbsPyrCueImg);
  // For these cases the other image has the right class, and there would be no error.
  if (std::string(GetParam().cueImage) == "egc_AbsPyrCueImg") return;
  EXPECT_THAT(errorOf([&] {
                dynamic_cast<const evc_Trafo&>(*trafo).transform(
                    makeTexture({}), *other);
              }),
              HasSubstr("outCueImageA 'egc_AbsPyrCueImg' must be '"));
}

// The same precision can mean different things for the two cues: 2 gives an egc_AbsPyrCueImg for
// egc_AbsCue, but an egc_APhSpcCueImg for egc_APhCue.
INSTANTIATE_TEST_SUITE_P(
    Trafos, TransformTest,
    testing::Values(
        TrafoCase{"AbsNearest", "egc_AbsCue", 0, "egc_AbsPyrCueImg"},
        TrafoCase{"AbsEveryPixel", "egc_AbsCue", 1, "egc_AbsHomCueImg"},
        TrafoCase{"AbsBetweenPixels", "egc_AbsCue", 2, "egc_AbsPyrCueImg"},
        TrafoCase{"AbsOnDemand", "egc_AbsCue", 5, "egc_APhSpcCueImg"},
        TrafoCase{"APhNearest", "egc_APhCue", 0, "egc_APhPyrCueImg"},
        TrafoCase{"APhEveryPixel", "egc_APhCue", 1, "egc_APhHomCueImg"},
        TrafoCase{"APhOnDemand", "egc_APhCue", 2, "egc_APhSpcCueImg"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(TransformsTest, DifferForDifferentWidths) {
  egc_APhHomTrf trafo1, trafo2;
  trafo1.setGaborParam(makeGaborParam());
  trafo2.setGaborParam(makeGaborParam());
  egc_APhHomCueImg image;
  trafo1.transform(makeTexture({}), image);
  // Only the first has seen an image, so there are no two widths to differ yet.
  EXPECT_TRUE(trafo1 == trafo2);
  eim_ByteImage larger;
  larger.size(128, 128);
  larger.fill(0);
  trafo2.transform(larger, image);
  EXPECT_FALSE(trafo1 == trafo2);
  EXPECT_THAT(errorOf([] {
                egc_createTrafo(ebs_classId("evc_FloatCue"), makeGaborParam(),
                                0);
              }),
              HasSubstr("cannot create trfo object for cue 'evc_FloatCue'"));
}

TEST(CueImageTest, TurnsPhasesBetweenPixels) {
  egc_APhHomTrf trafo;
  trafo.setGaborParam(makeGaborParam());
  egc_APhHomCueImg image;
  trafo.transform(makeTexture({}), image);
  // Is a copy, so that the second call of cue() can't change it.
  const egc_APhCue there = image.cue(10, 4);
  const egc_APhCue& beside = image.cue(10.5f, 4);  // Rounds to the even one.
  for (int32 i = 0; i < there.size(); ++i) {
    EXPECT_EQ(beside.components[i].abs, there.components[i].abs);
    // Half a pixel to the right turns each phase by half of the wavelet's frequency in x, and the
    // magnitudes stay those of the nearest pixel.
    EXPECT_EQ(beside.components[i].phase - there.components[i].phase,
              ebs_Phase::fromRadians(0.5 * there.gaborParam.k(i).x));
  }
}

template <typename Trafo, typename CueImg>
void expectNoCuesAfterAFailure() {
  Trafo trafo;
  trafo.setGaborParam(makeGaborParam());
  CueImg image;
  // Has to succeed first. Otherwise the image would be empty anyway, and the last check would
  // prove nothing.
  trafo.transform(makeTexture({}), image);
  // Four pixels a side are too few for the engine, so the failure comes from within fill().
  eim_ByteImage small;
  small.size(4, 4);
  small.fill(0);
  EXPECT_THAT(errorOf([&] { trafo.transform(small, image); }),
              HasSubstr("image width < 8"));
  EXPECT_THAT(errorOf([&] { image.cue(20, 20); }),
              HasSubstr("there is no image"));
}

TEST(CueImageTest, HasNoCuesAfterAFailure) {
  expectNoCuesAfterAFailure<egc_AbsHomTrf, egc_AbsHomCueImg>();
  expectNoCuesAfterAFailure<egc_APhHomTrf, egc_APhHomCueImg>();
  expectNoCuesAfterAFailure<egc_AbsPyrTrf, egc_AbsPyrCueImg>();
  expectNoCuesAfterAFailure<egc_APhPyrTrf, egc_APhPyrCueImg>();
}

TEST(TransformsTest, TakeSmallImages) {
  // Starts at 8, the smallest width that is not refused.
  for (const int32 side : {8, 16, 32}) {
    eim_ByteImage small;
    small.size(side, side);
    small.fill(100);
    // One brighter pixel on an even ground, which the wavelets are centred on below.
    small.pixel(side / 2, side / 2) = 200;
    egc_APhHomTrf trafo;
    trafo.setGaborParam(makeGaborParam());
    egc_APhHomCueImg image;
    trafo.transform(small, image);
    const auto middle = static_cast<float>(side / 2);
    const egc_APhCue there = image.cue(middle, middle);
    // A lone spot has the phase 0 for every wavelet.
    for (int32 i = 0; i < there.size(); ++i) {
      EXPECT_GT(there.components[i].abs, 0) << side;
      EXPECT_NEAR(there.components[i].phase.steps, 0, 500) << side << ' ' << i;
    }
  }
}

TEST(CueImageTest, RefusesWaveletsThatAreNotSorted) {
  egc_GaborParam rising;
  rising.init(2, 8, 0.5, 2, 2 * M_PI, 2);
  egc_APhPyrTrf trafo;
  trafo.setGaborParam(rising);
  egc_APhPyrCueImg image;
  // The transform passes the error on and doesn't sort the wavelets itself.
  EXPECT_THAT(errorOf([&] { trafo.transform(makeTexture({}), image); }),
              HasSubstr("gabor parameters must be sorted"));
}

TEST(FrqKernelTest, StaysWithinTheSpectrum) {
  // The wavelet, and the square of the spectrum that its kernel should cover, with 32 as the
  // middle of 64. One step is 2 pi / 64, so pi / 2 lies 16 steps to the right, at 48, and a square
  // of 8 around it begins at 44.
  const struct {
    ets_Float2DVec k;
    float precision;
    int32 x, y, size;
  } kCases[] = {// As narrow as they get,
                {{static_cast<float>(M_PI / 2), 0}, 0.01f, 44, 28, 8},
                // moved inside,
                {{3.1f, 3.1f}, 0.01f, 56, 0, 8},
                {{1e9f, -1e9f}, 1e-11f, 56, 56, 8},
                // and as wide.
                {{1, 0}, 100, 0, 0, 64}};
  for (const auto& c : kCases) {
    egc_FrqKernel kernel;
    kernel.create(c.k, static_cast<float>(2 * M_PI), c.precision, 64);
    EXPECT_EQ(kernel.section(),
              ets_IntRect(c.x, c.y, c.x + c.size, c.y + c.size));
    EXPECT_EQ(1 << kernel.widthExp(), c.size);
    const double step = 2 * M_PI / 64;
    // The offset is the middle of the square, not the wavelet itself. For 3.1 the square is pushed
    // back to 56, and its middle is only 60 - 32 = 28 steps out.
    EXPECT_NEAR(kernel.kOffset().x, step * (c.x + c.size / 2 - 32), 1e-5);
    // Rows count downwards but frequencies upwards: the square at y 0 has an offset of 28 steps,
    // the one at 56 of -28.
    EXPECT_NEAR(kernel.kOffset().y, step * (32 - c.size / 2 - c.y), 1e-5);
  }
}

}  // namespace

FACE_NAMESPACE_END
