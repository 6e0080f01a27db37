#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter.h"

#include <cstdio>
#include <fstream>
#include <memory>
#include <string>
#include <thread>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.h"
#include "pellux/brivane/portrait_mode/segmentation/standin_model.h"
#include "platform/egl_test_host.h"

namespace brivane {
namespace {

using Options = PortraitSegmenterOptions;
using testing::Contains;

const cv::Size kLandscape(640, 480);
const cv::Rect kFace(100, 100, 50, 50);

cv::Mat Image(const cv::Size& size) {
  return cv::Mat(size, CV_8UC3, cv::Scalar(50, 100, 150));
}

// The options for the default model's name turn the GPU on, so each test chooses for itself.
Options StandinOptions(bool use_gpu) {
  Options options = PortraitSegmenterOptionsForModel(kDefaultPortraitModel);
  options.set_use_gpu(use_gpu);
  return options;
}

// cv::Mat::at takes the row first, so x and y change places.
int At(const cv::Mat& mask, int x, int y) { return mask.at<uint8_t>(y, x); }

// Runs the stand-in, whose masks have known values.
class StandinTest : public testing::Test {
 protected:
  StandinTest() { platform::KeepEglDriverLoaded(); }

  // The segmenter has a mutex and can't be copied or moved, so this return relies on guaranteed
  // copy elision. The result gets a pointer into model_ and must not outlive the fixture.
  PortraitSegmenter Segmenter(const Options& options) const {
    return PortraitSegmenter(model_.data(), model_.size(), options);
  }

  const std::vector<uint8_t> model_ = StandinPortraitModel();
};

class PlacementTest
    : public StandinTest,
      public testing::WithParamInterface<
          std::tuple<bool, pellux::RotationType, Options::ResizeType>> {};

TEST_P(PlacementTest, MaskShowsTheOwnerOfTheFace) {
  const auto [use_gpu, rotation, resize_type] = GetParam();
  Options options = StandinOptions(use_gpu);
  options.mutable_input_tensor()->set_resize_type(resize_type);
  const PortraitSegmenter segmenter = Segmenter(options);
  for (const cv::Size& size : {kLandscape, cv::Size(480, 640)}) {
    cv::Mat mask;
    ASSERT_EQ(segmenter.SegmentPortrait(Image(size), rotation, {kFace},
                                        /*resize_mask_to_image=*/true, &mask),
              util::OkStatus());
    ASSERT_EQ(mask.size(), size);
    double peak;
    cv::Point position;
    cv::minMaxLoc(mask, nullptr, &peak, nullptr, &position);
    EXPECT_GT(peak, 250);
    // The center of kFace is 100 + 50 / 2 = 125. One mask pixel covers up to 640 / 256 = 2.5 image
    // pixels, so the peak can be off by a few.
    EXPECT_NEAR(position.x, 125, 4);
    EXPECT_NEAR(position.y, 125, 4);
    EXPECT_EQ(At(mask, 200, 200), 1);
  }
}

std::string PlacementName(
    const testing::TestParamInfo<PlacementTest::ParamType>& info) {
  const auto [use_gpu, rotation, resize_type] = info.param;
  // Indexed by the enum's number, like the array below, so the names must stand in the order of
  // the enums. STRETCH, for example, is 3.
  constexpr const char* kRotations[] = {"Clockwise", "HalfTurn",
                                        "CounterClockwise", "Upright"};
  constexpr const char* kResizeTypes[] = {"", "Centered", "TopLeft",
                                          "Stretched"};
  return absl::StrCat(use_gpu ? "Gpu" : "Cpu", kRotations[rotation],
                      kResizeTypes[resize_type]);
}

INSTANTIATE_TEST_SUITE_P(
    Portraits, PlacementTest,
    testing::Combine(
        testing::Bool(),
        testing::Values(pellux::kRotate90Clockwise, pellux::kRotate180,
                        pellux::kRotate90CounterClockwise, pellux::kNoRotation),
        testing::Values(Options::FIT_CENTERED, Options::FIT_UPRIGHT_TOP_LEFT,
                        Options::STRETCH)),
    PlacementName);

class DefaultSegmenterTest : public StandinTest,
                             public testing::WithParamInterface<bool> {
 protected:
  // Makes a new segmenter for each call, so a test can change options_ between calls.
  util::Status Segment(const cv::Size& size, pellux::RotationType rotation,
                       const std::vector<cv::Rect>& faces) {
    return Segmenter(options_).SegmentPortrait(
        Image(size), rotation, faces, /*resize_mask_to_image=*/false, &mask_);
  }

  Options options_ = StandinOptions(/*use_gpu=*/GetParam());
  cv::Mat mask_;
};

TEST_P(DefaultSegmenterTest, MaskIsAsLargeAsTheModelSawTheImage) {
  ASSERT_TRUE(Segment(kLandscape, pellux::kNoRotation, {kFace}).ok());
  // The scale is 256 / 640 = 0.4, so 480 rows become 192, and the face center moves from 125 to
  // 50.
  EXPECT_EQ(mask_.size(), cv::Size(256, 192));
  EXPECT_EQ(At(mask_, 50, 50), 254);
  EXPECT_EQ(At(mask_, 55, 50), 199);
  EXPECT_EQ(At(mask_, 150, 150), 1);

  ASSERT_TRUE(Segment({480, 640}, pellux::kRotate90Clockwise, {kFace}).ok());
  // The mask lies like the image again, not as the model saw it: 480 x 640 times 0.4 is 192 x 256,
  // with the face center at 50 as before.
  EXPECT_EQ(mask_.size(), cv::Size(192, 256));
  EXPECT_EQ(At(mask_, 50, 50), 254);
}

TEST_P(DefaultSegmenterTest, FifthFaceTakesAnotherRun) {
  // The default model takes four subjects per pass, so five equal faces make a pass of four and a
  // pass of one. Each gives 254 at the center and 1 far away. Summed, that is 508, cut to 255, and
  // 2; with MAX it stays 254 and 1.
  const std::vector<cv::Rect> faces(5, kFace);
  ASSERT_TRUE(Segment(kLandscape, pellux::kNoRotation, faces).ok());
  EXPECT_EQ(At(mask_, 50, 50), 255);
  EXPECT_EQ(At(mask_, 150, 150), 2);
  options_.set_mask_combination_operator(Options::MAX);
  ASSERT_TRUE(Segment(kLandscape, pellux::kNoRotation, faces).ok());
  EXPECT_EQ(At(mask_, 50, 50), 254);
  EXPECT_EQ(At(mask_, 150, 150), 1);
}

TEST_P(DefaultSegmenterTest, WithoutFacesItAssumesSomething) {
  // The status is an error, yet the mask is filled and has its usual size.
  EXPECT_EQ(Segment(kLandscape, pellux::kNoRotation, {}),
            util::InvalidArgumentError(
                "No acceptable faces found. Assuming all foreground."));
  EXPECT_EQ(mask_.size(), cv::Size(256, 192));
  EXPECT_EQ(cv::countNonZero(mask_ == 255), 256 * 192);
  options_.set_zero_faces_behavior(Options::ASSUME_ALL_BACKGROUND);
  EXPECT_EQ(Segment(kLandscape, pellux::kNoRotation, {}),
            util::InvalidArgumentError(
                "No acceptable faces found. Assuming all background."));
  EXPECT_EQ(mask_.size(), cv::Size(256, 192));
  EXPECT_EQ(cv::countNonZero(mask_), 0);
}

INSTANTIATE_TEST_SUITE_P(Portraits, DefaultSegmenterTest, testing::Bool(),
                         [](const auto& info) {
                           return std::string(info.param ? "Gpu" : "Cpu");
                         });

TEST_F(StandinTest, ComesFromTheBuildOrFromAFile) {
  const StandinPortraitModelScope standin;
  EXPECT_TRUE(CreateDefaultPortraitSegmenter()->Ready());

  Options options = StandinOptions(/*use_gpu=*/false);
  options.set_model_path(testing::TempDir() + kDefaultPortraitModel);
  // The temporary stream closes the file at the end of this statement, before the segmenter reads
  // it.
  std::ofstream(options.model_path(), std::ios::binary)
      .write(reinterpret_cast<const char*>(model_.data()), model_.size());
  EXPECT_TRUE(PortraitSegmenter(nullptr, 0, options).Ready());
  std::remove(options.model_path().c_str());
}

TEST_F(StandinTest, ThreadsShareASegmenter) {
  const PortraitSegmenter segmenter =
      Segmenter(StandinOptions(/*use_gpu=*/false));
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&segmenter, i] {
      // Each thread has its own face: a center at 125 + 100 * i in the image is at 50 + 40 * i in
      // the mask, so at 170 for the last. A mask mixed up between threads would miss its peak.
      const cv::Rect face = kFace + cv::Point(100 * i, 0);
      for (int run = 0; run < 10; ++run) {
        cv::Mat mask;
        EXPECT_TRUE(segmenter
                        .SegmentPortrait(Image(kLandscape), pellux::kNoRotation,
                                         {face}, false, &mask)
                        .ok());
        EXPECT_EQ(At(mask, 50 + 40 * i, 50), 254);
      }
    });
  }
  // Must come before `threads` goes away, as destroying a joinable thread ends the program.
  for (std::thread& thread : threads) thread.join();
}

// The picture has to cover the whole mask. STRETCH sees to that, as both are then 256 x 256; a 256
// x 192 mask would have no room for it. The gray is 0.299 * 50 + 0.587 * 100 + 0.114 * 150 =
// 90.75, rounded to 91.
TEST_F(StandinTest, CanShowWhatTheModelSaw) {
  Options options = StandinOptions(/*use_gpu=*/false);
  options.set_output_inference_image(true);
  options.mutable_input_tensor()->set_resize_type(Options::STRETCH);
  cv::Mat mask;
  ASSERT_TRUE(Segmenter(options)
                  .SegmentPortrait(Image(kLandscape), pellux::kNoRotation,
                                   {kFace}, false, &mask)
                  .ok());
  // 0.299 of red, 0.587 of green and 0.114 of blue.
  EXPECT_EQ(cv::countNonZero(mask == 91), 256 * 256);
}

// Gives every pixel the same probability until it fails.
class FakeEngine : public InferenceEngine {
 public:
  FakeEngine(int width, int successful_runs)
      : width_(width), successful_runs_(successful_runs) {}

  bool Init(const void*, int32_t) override { return true; }
  bool Ready() override { return true; }
  bool Run(const std::vector<std::pair<std::string, ConstBuffer>>&,
           const std::vector<std::string>&,
           std::vector<ConstBuffer>* outputs) override {
    // Counts down: with 1, the first run succeeds and leaves 0, and the second fails.
    if (successful_runs_-- == 0) return false;
    // The height is fixed at that of the input, so only width_ can make the output unfit.
    Buffer mask = Buffer::make_interleaved(width_, 256, 1);
    // RunSegmentationPass turns this into 200.
    mask.fill(200 / 255.0f);
    *outputs = {mask};
    return true;
  }
  Buffer GetInputView(const std::string&) override { return {}; }
  std::vector<ConstBuffer> RunOnNamedInputs(
      const std::vector<std::string>&) override {
    return {};
  }

 private:
  const int width_;
  int successful_runs_;
};

class FakeEngineTest : public testing::Test {
 protected:
  // Two faces and a model for one subject make two runs.
  util::Status Segment(std::unique_ptr<InferenceEngine> engine) {
    return PortraitSegmenter(std::move(engine), options_)
        .SegmentPortrait(Image(kLandscape), pellux::kNoRotation, {kFace, kFace},
                         false, &mask_);
  }

  Options options_ = PortraitSegmenterOptionsForModel("x_omb_single-subject_");
  // A recognizable mask, to see whether an error left it alone.
  cv::Mat mask_ = cv::Mat(1, 1, CV_8U, cv::Scalar(77));
};

TEST_F(FakeEngineTest, SecondRunMayFail) {
  EXPECT_EQ(Segment(std::make_unique<FakeEngine>(256, 1)),
            util::InternalError("InferenceEngine::Run() failed."));
  EXPECT_EQ(mask_.size(), cv::Size(1, 1));
  EXPECT_EQ(At(mask_, 0, 0), 77);
}

TEST_F(FakeEngineTest, SumsEndAt255) {
  EXPECT_TRUE(Segment(std::make_unique<FakeEngine>(256, 2)).ok());
  // The two runs add up to 400, which saturates.
  EXPECT_EQ(At(mask_, 100, 100), 255);
  options_.set_mask_combination_operator(Options::MAX);
  EXPECT_TRUE(Segment(std::make_unique<FakeEngine>(256, 2)).ok());
  EXPECT_EQ(At(mask_, 100, 100), 200);
  // Fewer than one face for each run is as good as one.
  options_.set_subjects_per_pass(0);
  EXPECT_TRUE(Segment(std::make_unique<FakeEngine>(256, 2)).ok());
}

TEST_F(FakeEngineTest, OutputMustBeAMask) {
  // 128 columns don't match the 256 of the input.
  EXPECT_EQ(Segment(std::make_unique<FakeEngine>(128, 2)).error_code(),
            util::error::INTERNAL);
  EXPECT_EQ(At(mask_, 0, 0), 77);
}

TEST(PortraitSegmenterTest, SaysThatItHasNoModel) {
  const base::LogCapture log;
  const wireless_android_camera::common::EmbeddedFile nothing[] = {{}};
  SetPortraitModels(nothing);
  const auto segmenter = CreateDefaultPortraitSegmenter();
  // The setter keeps just the address of the local array, so it is taken out again at once. The
  // segmenter has no engine and doesn't need the table any more.
  SetPortraitModels(nullptr);
  EXPECT_EQ(log.Warnings().size(), 1);
  EXPECT_FALSE(segmenter->Ready());
  cv::Mat mask;
  EXPECT_EQ(segmenter
                ->SegmentPortrait(Image(kLandscape), pellux::kNoRotation,
                                  {kFace}, false, &mask)
                .error_code(),
            util::error::FAILED_PRECONDITION);

  // The pointer is not null, so the constructor doesn't turn to a file but stops at the size of 0.
  const uint8_t end = 0;
  const wireless_android_camera::common::EmbeddedFile empty[] = {
      {kDefaultPortraitModel, &end, 0, {}}, {}};
  SetPortraitModels(empty);
  EXPECT_FALSE(CreateDefaultPortraitSegmenter()->Ready());
  SetPortraitModels(nullptr);
  EXPECT_THAT(log.Errors(), Contains("The model is empty."));

  Options options = StandinOptions(false);
  options.set_model_path("/nowhere");
  EXPECT_FALSE(PortraitSegmenter(nullptr, 0, options).Ready());
  EXPECT_THAT(log.Errors(), Contains("Could not read model data from file."));
  // The options are checked before the file is read, so the same bad path now gives another
  // message.
  options.clear_output_tensor();
  EXPECT_FALSE(PortraitSegmenter(nullptr, 0, options).Ready());
  EXPECT_THAT(log.Errors(), Contains("Incomplete options provided, all fields "
                                     "are required."));
}

}  // namespace
}  // namespace brivane
