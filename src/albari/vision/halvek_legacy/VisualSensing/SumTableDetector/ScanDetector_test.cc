#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/ScanDetector.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PixelFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sees a face in every window as large as the test face.
vpf_PixelFeature patchFeature(float weightA) {
  ebs_FloatArr thresholds, weights;
  for (int32 i = 0; i < 64; ++i) {
    thresholds.append(-99);
    weights.append(weightA);
  }
  return readFrom<vpf_PixelFeature>(
      "vpf_PixelFeature 1.00 thr arr = " + written(thresholds) +
      "wgt arr = " + written(weights) + "patch width = 8 patch height = 8 ");
}

std::string found(const vpf_ScanDetector& detectorA) {
  ets_Float3DVecArr windows;
  ebs_FloatArr activities;
  detectorA.process(twoTestFaces(), windows, activities);
  std::string text;
  for (int32 i = 0; i < windows.size(); ++i) {
    text += ebs_format("(%g %g %g) %.2f  ", windows[i].x, windows[i].y,
                       windows[i].z, activities[i]);
  }
  return text;
}

TEST(PatchScanDetectorTest, TakesOverADetectorOfBits) {
  vbf_ScanDetector bits = ::faceDetector();
  bits.setRange(12, 100);
  vpf_ScanDetector detector;
  detector.patchFeature.set(patchFeature(1));
  detector.copy(bits);
  EXPECT_EQ(detector.patchFeature.object(), nullptr);
  EXPECT_EQ(found(detector), "(8 8 1) 1.00  (32 16 2) 1.00  ");
  detector.setRange(12, 100);
  EXPECT_EQ(found(detector), "(32 16 2) 1.00  ");
}

TEST(PatchScanDetectorTest, LooksAtGreyValuesInTheEnd) {
  vpf_ScanDetector detector;
  detector.copy(::faceDetector());
  detector.patchFeature.set(patchFeature(0));
  EXPECT_EQ(found(detector), "(8 8 1) 0.00  ");
  // Between 1 and tanh(64 * 0.02 / 2).
  detector.patchFeature.set(patchFeature(0.02f));
  const std::string both = "(8 8 1) 0.78  (32 16 2) 0.78  ";
  EXPECT_EQ(found(detector), both);
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(found(readFrom<vpf_ScanDetector>(written(detector, type), type)),
              both);
  }
}

TEST(PatchScanDetectorTest, RefusesWhatDoesNotFit) {
  vpf_ScanDetector detector;
  EXPECT_THAT(errorOf([&] { found(detector); }),
              testing::EndsWith("patch width not specified"));
  detector.copy(::faceDetector());
  detector.patchFeature.set(patchFeature(1));
  detector.bits.patchWidth = 7;
  EXPECT_THAT(errorOf([&] { found(detector); }),
              testing::EndsWith("feature needs a larger patch"));
}

TEST(PatchScannerTest, KeepsAllFieldsInItsFirstVersion) {
  vpf_Scanner scanner;
  scanner.bits.minHeight = 77;
  const std::string text = written(scanner);
  EXPECT_THAT(text, testing::HasSubstr("1.00"));
  EXPECT_EQ(readFrom<vpf_Scanner>(text).bits.minHeight, 77);
}

}  // namespace

FACE_NAMESPACE_END
