// What the trained features make of a face.

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GaborGenderFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/RectGenderFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// The tests below read records back from text, so the classes of this library have to be
// registered before the first test runs.
testing::Environment* const library = startBeforeTests(&vgc_initLib);

// Squashed, this is what faceFeature() says where it sees the test face.
const float kSeen = vgc_valueOf(300);

// Places nodes 0, 1 and 45 as they lie in an 8 x 8 window whose corner is at leftA and topA,
// enlarged by scaleA. For (32, 16, 2) they come to (34, 22), (46, 22) and (40, 30).
egp_SpatialGraph landmarks(float leftA, float topA, float scaleA) {
  egp_SpatialGraph graph;
  graph.addNode(0, {leftA + 1 * scaleA, topA + 3 * scaleA, 0});
  graph.addNode(1, {leftA + 7 * scaleA, topA + 3 * scaleA, 0});
  graph.addNode(45, {leftA + 4 * scaleA, topA + 7 * scaleA, 0});
  // It stays at this spot whatever the arguments are, so a fit that took it in would miss the
  // expected corner and scale.
  graph.addNode(2, {1000, 0, 0});  // Not to be looked at.
  return graph;
}

vgc_RectGenderFeature rectGenderFeature() {
  vgc_RectGenderFeature feature;
  feature.featureArr.append().set(faceFeature());
  feature.patchWidth = 8;
  feature.patchHeight = 8;
  // With corner 0 and scale 1 as the reference, the fit in value() gives back just the corner and
  // scale that a test passes to landmarks().
  feature.refGraph = landmarks(0, 0, 1);
  return feature;
}

TEST(GenderFeatureTest, SquashesActivities) {
  EXPECT_EQ(vgc_valueOf(0), 0);
  // 200 times 0.01, halved, is 1, and tanh(1) is about 0.7616. As tanh is odd, -200 gives the same
  // with the sign turned.
  EXPECT_NEAR(vgc_valueOf(200), 0.7616, 1e-4);
  EXPECT_NEAR(vgc_valueOf(-200), -0.7616, 1e-4);
}

TEST(RectGenderFeatureTest, LooksWhereTheFaceIs) {
  vgc_RectGenderFeature feature = rectGenderFeature();
  const eim_ByteImage image = twoTestFaces();
  for (const bool useSubimage : {false, true}) {
    // Cutting the face out and equalising it must not move the window, so both ways are held to
    // the same values.
    feature.useSubimage = useSubimage;
    EXPECT_NEAR(feature.value(image, landmarks(8, 8, 1)), kSeen, 1e-5);
    EXPECT_NEAR(feature.value(image, landmarks(32, 16, 2)), kSeen, 1e-5);
    // Less than 0 and not 0 shows that the feature was asked here, since value() returns 0 where
    // it does not look.
    EXPECT_LT(feature.value(image, landmarks(20, 30, 1)), 0);
    // A scale of 0.8 is below 1 by more than the rounding that value() allows, so it gives up
    // before it scans.
    EXPECT_EQ(feature.value(image, landmarks(8, 8, 0.8f)), 0);
    // Near 1e9 floats lie 64 apart, so the three x positions fall together and the fit is poor.
    // Any value in range will do here.
    for (const float outside : {-100.f, 1e9f}) {
      EXPECT_LE(std::abs(feature.value(image, landmarks(outside, 8, 1))), 1);
    }
    // The window would be 8 million pixels wide, far more than the image.
    EXPECT_EQ(feature.value(image, landmarks(8, 8, 1e6f)), 0);
  }
}

// Some know nothing of the sums of these.
TEST(RectGenderFeatureTest, ShowsFeaturesTheirPixels) {
  vpf_Sequence sequence;
  sequence.featureArr.append().set(faceFeature());
  std::string text = written(sequence);
  for (const char* const size : {"width =  0", "height = 0"}) {
    // Both labels have ten characters with the digit at the end, so offset 9 hits the 0 and the
    // sequence becomes 8 x 8, which still fits the window of the feature.
    text[text.find(size) + 9] = '8';
  }
  vgc_RectGenderFeature feature = rectGenderFeature();
  feature.featureArr[0].set(readFrom<vpf_Sequence>(text));
  EXPECT_NEAR(feature.value(twoTestFaces(), landmarks(8, 8, 1)), kSeen, 1e-5);
}

// Their rows are not summed up all at once.
TEST(RectGenderFeatureTest, LooksAnywhereInHighPhotos) {
  eim_ByteImage photo(64, 2200);
  photo.fill(140);
  // The face at (8, 8) of the small image comes to row 2108, so valueAt() has to go on through
  // scanner.next() until the section with that row is there.
  photo.copy(0, 2100, twoTestFaces());
  EXPECT_NEAR(rectGenderFeature().value(photo, landmarks(8, 2108, 1)), kSeen,
              1e-5);
}

// At once, not after it has cut them out.
TEST(RectGenderFeatureTest, RefusesHugeBorders) {
  vgc_RectGenderFeature feature = rectGenderFeature();
  // Without this, value() returns before it comes to its own check of the borders.
  feature.useSubimage = true;
  // These are the first value too low, the first too high and one that would add two million
  // pixels to either side of the cut-out.
  for (const int32 border : {-1, 32, 1000000}) {
    feature.borderWidth = feature.borderHeight = border;
    EXPECT_THAT(
        errorOf([&] { feature.value(twoTestFaces(), landmarks(8, 8, 1)); }),
        HasSubstr("no border of"));
  }
}

TEST(RectGenderFeatureTest, ReadsOldData) {
  vgc_RectGenderFeature feature = rectGenderFeature();
  std::string text = written(feature);
  text.replace(text.find("1.01"), 4, "1.00");
  // The flag is the last field and dates from version 101. A reader of version 1.00 does not ask
  // for it, so the default stays.
  text.erase(text.find("use subimage"));
  EXPECT_FALSE(readFrom<vgc_RectGenderFeature>(text).useSubimage);
}

// Waves from left to right.
eim_ByteImage waves(double wavelengthA) {
  eim_ByteImage image(128, 128);
  for (int32 y = 0; y < 128; ++y) {
    for (int32 x = 0; x < 128; ++x) {
      // The values run from 28 to 228, so they fit a uint8 without wrapping.
      image.pixel(x, y) = static_cast<uint8>(
          std::lround(128 + 100 * std::cos(2 * M_PI * x / wavelengthA)));
    }
  }
  return image;
}

egp_SpatialGraph threeLandmarks() {
  egp_SpatialGraph graph;
  graph.addNode(0, {40, 40, 0});
  graph.addNode(1, {88, 40, 0});
  graph.addNode(2, {64, 90, 0});
  return graph;
}

vgc_LogLossGaborFeature logLossFeature() {
  vgc_LogLossGaborFeature feature;
  feature.refGraph = threeLandmarks();
  feature.gaborLocations.add({64, 64});
  feature.featureDimension = 64;
  // A second index of -1 leaves the response by itself, while two valid ones multiply, as the {0,
  // 0} case of the next test shows.
  feature.featureIndices.append({3, -1});
  feature.featureWeights.append(2);
  return feature;
}

TEST(LogLossGaborFeatureTest, AddsUpWeightedResponses) {
  vgc_LogLossGaborFeature feature = logLossFeature();
  const eim_ByteImage image = waves(2 * M_PI / 1.4);
  const auto responseOf = [&](int32 firstA, int32 secondA) {
    feature.featureIndices[0] = {firstA, secondA};
    // Takes the constant factor out, so that the bare response can be compared with its own square
    // below.
    return feature.value(image, threeLandmarks()) / 0.2f;
  };
  // The first wavelet has just this length, and the fifth one lies across.
  const float alike = responseOf(0, -1);
  const float across = responseOf(4, -1);
  EXPECT_GT(alike, 10 * across);
  EXPECT_NEAR(responseOf(0, 0), alike * alike, 1e-4 * alike * alike);
}

TEST(LogLossGaborFeatureTest, RefusesNumbersThatDoNotFit) {
  // Writes the feature and reads it back, since it is reading that checks the numbers.
  const auto errorOfRead = [](const vgc_LogLossGaborFeature& featureA) {
    return errorOf(
        [&] { readFrom<vgc_LogLossGaborFeature>(written(featureA)); });
  };
  EXPECT_EQ(errorOfRead(logLossFeature()), "");
  vgc_LogLossGaborFeature feature = logLossFeature();
  feature.featureDimension = 100;
  EXPECT_THAT(errorOfRead(feature), HasSubstr("parameters dimension"));
  // The responses are numbered 0 to 63, so 64 is the first too many. For the second index -1 means
  // none and -2 is too low; the first one may not be -1.
  for (const ets_Int2DVec& term : {ets_Int2DVec(64, -1), {5, -2}, {-1, 0}}) {
    feature = logLossFeature();
    feature.featureIndices[0] = term;
    EXPECT_THAT(errorOfRead(feature), HasSubstr("contains invalid index"));
  }
  feature = logLossFeature();
  feature.featureWeights.append(1);
  EXPECT_THAT(errorOfRead(feature), HasSubstr("featureWeightsE.size()"));
  feature = logLossFeature();
  feature.workSize = 30000;
  EXPECT_THAT(errorOfRead(feature), HasSubstr("workSizeE is not supported"));
}

TEST(GaborGenderFeatureTest, PaintsAMosaicOfResponses) {
  vgc_GaborGenderFeature feature;
  feature.refGraph = threeLandmarks();
  // The reference is a quarter of the face in size, so the 32 pixels of the window span the 128 of
  // the image.
  feature.refGraph.scale(0.25f, {});
  // Compares the blocks of the shortest and the longest upright waves.
  feature.featureArr.append().set(rectFeature(
      32, 32, {{{{0, 0, 4, 4, 1}, {28, 0, 4, 4, -1}}, 0, {-200, 200}}}));
  for (const auto& [wavelength, value] :
       {std::pair(4.5, 0.7616), {16., -0.7616}}) {
    EXPECT_NEAR(feature.value(waves(wavelength), threeLandmarks()), value, 1e-4)
        << wavelength;
  }
}

TEST(GaborGenderFeatureTest, RefusesMosaicsThatDoNotFit) {
  const struct {
    int32 width, height, levels, orientations;
    bool fits;
  } kCases[] = {{32, 32, 8, 8, true},  {32, 32, 0, 8, false},
                {32, 32, 8, 0, false}, {32, 16, 8, 8, false},
                {32, 32, 4, 8, false}, {0, 32, 8, 8, false},
                {32, 64, 8, 8, true}};
  for (const auto& c : kCases) {
    vgc_GaborGenderFeature feature;
    feature.patchWidth = c.width;
    feature.patchHeight = c.height;
    feature.levels = c.levels;
    feature.orientations = c.orientations;
    const std::string error =
        errorOf([&] { readFrom<vgc_GaborGenderFeature>(written(feature)); });
    // Holds both ways: a mosaic that fits must read without an error, and one that does not must
    // raise.
    EXPECT_EQ(error.empty(), c.fits) << error;
  }
}

}  // namespace

FACE_NAMESPACE_END
