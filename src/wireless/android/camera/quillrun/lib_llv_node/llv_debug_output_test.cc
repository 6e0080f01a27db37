#include "wireless/android/camera/quillrun/lib_llv_node/llv_debug_output.h"

#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "absl/strings/match.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Frame420;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr int32_t kWidth = 32;
constexpr int32_t kHeight = 32;
constexpr int32_t kStride = 40;  // Also of the chroma, in bytes.
constexpr size_t kFrameBytes = kStride * kHeight * 3 / 2;

// A frame of one colour in padded memory.
class TestFrame {
 public:
  explicit TestFrame(uint8_t value)
      : pixels_(kFrameBytes, value),
        frame_{{pixels_.data(), kWidth, kHeight, kStride},
               {pixels_.data() + kStride * kHeight, kWidth / 2, kHeight / 2,
                kStride / 2}} {}

  Frame420& operator*() { return frame_; }
  Frame420* operator->() { return &frame_; }

 private:
  std::vector<uint8_t> pixels_;
  Frame420 frame_;
};

class LlvDebugOutputTest : public testing::Test {
 protected:
  LlvDebugOutputTest() {
    platform::SetCameraDataDir(dir_);
    // Everything lay 16 pixels further to the right, but the last tile nowhere.
    map_.Fill({16, 0, 1});
    map_.At(1, 1) = {0, 0, 0};
  }
  ~LlvDebugOutputTest() override {
    platform::SetCameraDataDir("");
    std::filesystem::remove_all(dir_);
  }

  void Process(int32_t view, uint8_t input_value, TestFrame* output) {
    TestFrame input(input_value);
    debug_output_.TakeInput(view, metadata_, input_value, *input);
    debug_output_.TakeOutput(view, map_, /*tile_size=*/16, &**output);
  }

  std::string ReadFile(const std::string& prefix) const {
    for (const auto& entry :
         std::filesystem::directory_iterator(dir_ + "/llv")) {
      if (!absl::StartsWith(entry.path().filename().string(), prefix)) continue;
      std::ifstream file(entry.path());
      return std::string(std::istreambuf_iterator<char>(file), {});
    }
    return "";
  }

  const std::string dir_ = testing::TempDir() + "llv_debug_output_test";
  const LlvMetadata metadata_;
  common::Plane<int16_t, 3> map_{2, 2};
  LlvDebugOutput debug_output_;
};

TEST_F(LlvDebugOutputTest, RecordsEightyFramesOfAVideo) {
  debug_output_.StartFiles(LlvDebugOutput::kInputVideo |
                           LlvDebugOutput::kOutputVideo |
                           LlvDebugOutput::kAlignedVideo);
  for (int t = 0; t < 160; ++t) {
    debug_output_.StartFiles(LlvDebugOutput::kInputVideo);  // Already done.
    TestFrame output(t + 50);
    Process(LlvDebugOutput::kResult, t, &output);
    EXPECT_EQ(output->y.At(0, 0), t < 70 || t >= 150 ? t + 50 : t + 49);
  }
  debug_output_.CloseFiles();

  const std::string input = ReadFile("llv_src"), output = ReadFile("llv_dst"),
                    aligned = ReadFile("llv_aligned_ref"),
                    log = ReadFile("llv_log");
  for (const std::string& video : {input, output, aligned}) {
    ASSERT_EQ(video.size(), 80 * kFrameBytes);
  }
  const auto pixel = [](const std::string& video, int t, int x, int y) {
    return static_cast<uint8_t>(video[t * kFrameBytes + y * kStride + x]);
  };
  for (const int t : {0, 79}) {
    EXPECT_EQ(pixel(input, t, kWidth - 1, kHeight - 1), 70 + t);
    EXPECT_EQ(pixel(output, t, 0, kHeight), 120 + t);  // Chroma.
    EXPECT_EQ(pixel(aligned, t, 0, 0), 119 + t);       // The previous output.
    EXPECT_EQ(pixel(aligned, t, 0, kHeight), 120 + t);
  }
  EXPECT_THAT(log, StartsWith("g_frame_id:   70\n"));
  EXPECT_THAT(log, HasSubstr("g_frame_id:  149\n"));
  EXPECT_THAT(log, Not(HasSubstr("g_frame_id:  150\n")));
}

TEST_F(LlvDebugOutputTest, TellsWhatItRecords) {
  const base::LogCapture log;
  debug_output_.StartFiles(LlvDebugOutput::kAlignedVideo);
  for (int t = 0; t < 71; ++t) {
    TestFrame output(0);
    Process(LlvDebugOutput::kResult, t, &output);
  }
  EXPECT_THAT(ReadFile("llv_log"), StartsWith("g_frame_id:   70\n"));
  debug_output_.CloseFiles();
  debug_output_.CloseFiles();  // Already done.
  const std::string dir = dir_ + "/llv/";
  EXPECT_THAT(
      log.Infos(),
      ElementsAre(StartsWith("Write debug information to " + dir + "llv_log_"),
                  StartsWith("Write aligned output yuv dump to " + dir +
                             "llv_aligned_ref_"),
                  "frame_aligned_output dumped.", "Debug log dump finish.",
                  "Debug YUV aligned output dump finish."));
}

TEST_F(LlvDebugOutputTest, EndsAVideoForWhichThereIsNoRoom) {
  rlimit limit;
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &limit), 0);
  const rlimit one_frame = {kFrameBytes, limit.rlim_max};
  const auto previous_handler = std::signal(SIGXFSZ, SIG_IGN);
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &one_frame), 0);
  const base::LogCapture log;
  debug_output_.StartFiles(LlvDebugOutput::kOutputVideo);
  for (int t = 0; t < 74; ++t) {
    TestFrame output(0);
    Process(LlvDebugOutput::kResult, t, &output);
  }
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, previous_handler);
  EXPECT_THAT(log.Infos(), Contains("frame_output dumped.").Times(1));
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("The output yuv dump ends early")));
}

TEST_F(LlvDebugOutputTest, ShowsTheInputAboveTheResult) {
  TestFrame output(9);
  Process(LlvDebugOutput::kSplitView, 1, &output);
  EXPECT_EQ(output->y.At(0, kHeight / 2 - 1), 1);
  EXPECT_EQ(output->y.At(0, kHeight / 2), 9);
  EXPECT_EQ(output->uv.At(0, kHeight / 4 - 1)[1], 1);
  EXPECT_EQ(output->uv.At(0, kHeight / 4)[1], 9);
}

TEST_F(LlvDebugOutputTest, ShowsHowTilesMoved) {
  TestFrame output(0);
  for (int32_t x = 0; x < kWidth; ++x) output->y.At(x, 5) = x;
  Process(LlvDebugOutput::kAlignedView, 1, &output);
  EXPECT_EQ(output->y.At(3, 5), 19);
  EXPECT_EQ(output->y.At(20, 5), kWidth - 1);
  EXPECT_EQ(output->y.At(16, 16), 255);
}

TEST_F(LlvDebugOutputTest, SaysOnceThatItCannotWrite) {
  std::ofstream(dir_) << "This is no folder.";
  const base::LogCapture log;
  for (int t = 0; t < 80; ++t) {
    debug_output_.StartFiles(7);
    TestFrame output(0);
    Process(LlvDebugOutput::kResult, 1, &output);
  }
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("failed")));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
