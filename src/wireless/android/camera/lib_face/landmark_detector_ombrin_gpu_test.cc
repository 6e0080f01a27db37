#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu.h"

#include <vector>

#include "absl/strings/string_view.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/tool/tflite_test_model.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/lib_face/gpu_test_util.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

namespace ombrin = research::ombrin;

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// Adds up each quarter's pixels, weighted by their places.
std::vector<uint8_t> MakeSpotModel() {
  constexpr int32_t kSize = kSpotInputSize;
  constexpr int32_t kOutputs = 2 * kSpots.size();
  std::vector<float> weights;
  for (int32_t output = 0; output < kOutputs; ++output) {
    const int32_t spot = output / 2;
    for (int32_t y = 0; y < kSize; ++y) {
      for (int32_t x = 0; x < kSize; ++x) {
        const bool in_quarter =
            x * 2 / kSize == spot % 2 && y * 2 / kSize == spot / 2;
        // The last pixel's centre lies on the region's border.
        const float place = (output % 2 == 0 ? x : y) * kSize / (kSize - 1.0f);
        weights.push_back(in_quarter ? place / kSpotSum : 0);
        weights.insert(weights.end(), {0, 0});
      }
    }
  }
  ombrin::TfLiteModelWriter writer;
  const int image = writer.AddTensor("image", {1, kSize, kSize, 3});
  const int kernel =
      writer.AddConstant("kernel", {kOutputs, kSize, kSize, 3}, weights);
  const int bias =
      writer.AddConstant("bias", {kOutputs}, std::vector<float>(kOutputs));
  const int landmarks = writer.AddTensor("landmarks", {1, 1, 1, kOutputs});
  writer.AddOperator(
      ombrin::kTfLiteConv2D, {image, kernel, bias}, {landmarks},
      ombrin::TfLiteConv2DOptions{ombrin::kTfLitePaddingValid, 1, 1});
  return writer.Finish({image}, {landmarks});
}

absl::string_view TextOf(const std::vector<uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

class OmbrinLandmarkDetectorGPUTest : public testing::Test {
 protected:
  OmbrinLandmarkDetectorGPUTest() { aion::Init(); }
  ~OmbrinLandmarkDetectorGPUTest() override { aion::Deinit(); }

  const platform::EglTestHost host_;
  const aion::Standin ion_;
  std::vector<common::Vector3_32f> landmarks_;
};

TEST_F(OmbrinLandmarkDetectorGPUTest, FindsLandmarksInATiltedRegion) {
  const std::vector<uint8_t> model = MakeSpotModel();
  const common::EmbeddedFile models[] = {
      MakeEmbeddedFile("contours.tfl", TextOf(model)), {}};
  DieImage die;
  {
    OmbrinLandmarkDetectorGPU detector(models);
    EXPECT_TRUE(host_.Works());
    ASSERT_TRUE(detector.DetectLandmarks(die.plane(), kDie, &landmarks_));
    EXPECT_TRUE(host_.Works());
    EXPECT_THAT(landmarks_, SizeIs(kSpots.size()));
    ExpectSpots(landmarks_);

    // The next frame in the same memory.
    die.plane().Fill(0);
    aion::Flush(die.plane().Row(0));
    ASSERT_TRUE(detector.DetectLandmarks(die.plane(), kDie, &landmarks_));
    EXPECT_THAT(landmarks_, SizeIs(kSpots.size()));
    EXPECT_LT(landmarks_[3].x(), 0.5);
  }
  EXPECT_TRUE(host_.Works());
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  EXPECT_EQ(ion_.counts().blocks, 1);
}

TEST_F(OmbrinLandmarkDetectorGPUTest, FindsNothingWhereTheGpuCannotLook) {
  const std::vector<uint8_t> model = MakeSpotModel();
  const common::EmbeddedFile models[] = {
      MakeEmbeddedFile("contours.tfl", TextOf(model)), {}};
  OmbrinLandmarkDetectorGPU detector(models);
  landmarks_.resize(3);
  EXPECT_FALSE(detector.DetectLandmarks(common::Plane<uint8_t, 1>(64, 64), kDie,
                                        &landmarks_));
  EXPECT_THAT(landmarks_, IsEmpty());
}

TEST_F(OmbrinLandmarkDetectorGPUTest, SaysWhatIsMissing) {
  const common::EmbeddedFile models[] = {{}};
  const base::LogCapture log;
  OmbrinLandmarkDetectorGPU detector(models);
  EXPECT_FALSE(detector.initialized());
  DieImage die;
  landmarks_.resize(3);
  EXPECT_FALSE(detector.DetectLandmarks(die.plane(), kDie, nullptr));
  EXPECT_FALSE(detector.DetectLandmarks(die.plane(), kDie, &landmarks_));
  EXPECT_THAT(landmarks_, IsEmpty());
  EXPECT_THAT(log.Errors(),
              ElementsAre("contours.tfl is not part of this library."));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Contour model cannot be initialized!",
                          "Output landmark pointer is null.",
                          "Landmark detector is not initialized."));
}

TEST_F(OmbrinLandmarkDetectorGPUTest, RefusesABrokenModel) {
  const common::EmbeddedFile models[] = {
      MakeEmbeddedFile("contours.tfl", "nonsense"), {}};
  EXPECT_FALSE(OmbrinLandmarkDetectorGPU(models).initialized());
}

TEST_F(OmbrinLandmarkDetectorGPUTest, RefusesAModelForImagesOnly) {
  ombrin::TfLiteModelWriter writer;
  const int image = writer.AddTensor("image", {1, 8, 8, 3});
  const int result = writer.AddTensor("result", {1, 8, 8, 3});
  writer.AddOperator(ombrin::kTfLiteReLU, {image}, {result});
  const std::vector<uint8_t> model = writer.Finish({image}, {result});
  const common::EmbeddedFile models[] = {
      MakeEmbeddedFile("contours.tfl", TextOf(model)), {}};
  const base::LogCapture log;
  EXPECT_FALSE(OmbrinLandmarkDetectorGPU(models).initialized());
  EXPECT_THAT(log.Errors(),
              ElementsAre("graph is not one that finds landmarks in an image: "
                          "{bhwc, {1, 8, 8, 3}} -> {bhwc, {1, 8, 8, 3}}"));
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
