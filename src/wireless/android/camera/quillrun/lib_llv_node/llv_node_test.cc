/*
 * Sends synthetic video through LlvNode and judges the pixels that come back, the messages it logs
 * and the files it writes. The clip tests score full HD frames against their clean originals. Most
 * of the others call Denoises(), which runs up to three noisy frames and tells whether the luma
 * changed, while properties, metadata and frame ids vary. LlvTestHost supplies tuning, chroma and
 * metadata. Tests that need an unusual order of binding, a bool property or a second frame size
 * drive a bare TestHost instead.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/llv_node.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_llv/clip_score.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_test_host.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using llv::ClipScore;
using llv::MeanSquaredError;
using llv::TestClip;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

constexpr int32_t kWidth = 640;
constexpr int32_t kHeight = 512;

template <int C>
bool SamePixels(const common::Plane<uint8_t, C>& a,
                const common::Plane<uint8_t, C>& b) {
  // Only the size of a is read, so b must be at least as large. The values are compared in one
  // run, which counts on rows without padding: 640 * 512 = 327680 for luma, 2 * 320 * 256 = 163840
  // for chroma.
  return std::equal(a.data, a.data + C * a.width * a.height, b.data);
}

struct ClipCase {
  const char* name;
  TestClip::Motion motion;
  std::string tuning;
  // What ClipScore::gain_db() should give, within 0.3: 6.5 accepts about 6.2 to 6.8. The pan
  // without alignment is expected to score below zero.
  double gain_db;
};

class LlvNodeClipTest : public testing::TestWithParam<ClipCase> {};

TEST_P(LlvNodeClipTest, LosesNoiseAndKeepsItsBrightness) {
  constexpr int32_t kFullWidth = 1920, kFullHeight = 1080;
  const TestClip clip(GetParam().motion, kFullWidth, kFullHeight);
  LlvTestHost host(kFullWidth, kFullHeight, GetParam().tuning);
  ClipScore score;
  for (int t = 0; t < 12; ++t) {
    const TestClip::Luma noisy = clip.NoisyFrame(t);
    host.Process(t, noisy);
    // Chroma has to come through bit by bit, from the very first frame on; the expected gain is in
    // luma alone.
    EXPECT_TRUE(SamePixels(host.input().uv, host.output().uv));
    // Frames 0 to 2 still go through the node, since later results build on them. Only the scoring
    // skips them, which leaves nine frames, 3 to 11.
    if (t < 3) continue;  // It has seen too little.
    score.Add(clip.CleanFrame(t), noisy, host.output().y, clip.Square(t));
  }
  EXPECT_NEAR(score.gain_db(), GetParam().gain_db, 0.3);
  // The coarsest level loses its fractions.
  EXPECT_NEAR(score.brightening(), -0.55, 0.1);
  // There are no ghosts.
  EXPECT_LT(score.error_behind_square(), 1.3);
  // The error bounds are the same for all four cases, so even the pan without alignment has to
  // keep them.
  EXPECT_LT(score.error_on_square(), 1.7);
}

// The lambda turns the case's name into the end of the test's name, as in ".../Pan". GoogleTest
// needs these to be unique and free of spaces and dashes.
INSTANTIATE_TEST_SUITE_P(
    LlvNode, LlvNodeClipTest,
    testing::Values(
        ClipCase{"Still", TestClip::kStatic, LlvTestHost::kPlainTuning, 6.5},
        ClipCase{"Pan", TestClip::kPan, LlvTestHost::kPlainTuning, 6.2},
        ClipCase{"PanWithoutAlignment", TestClip::kPan,
                 R"({"denoise": {"contrast_boost_region": [1],
                                 "contrast_boost_scale": [1],
                                 "skip_motion_compensation": true}})",
                 -1.4},
        ClipCase{"MovingSquare", TestClip::kMovingSquare,
                 LlvTestHost::kPlainTuning, 6.2}),
    [](const auto& info) { return std::string(info.param.name); });

// Gives each test a camera data directory of its own making, where the node looks for its tuning
// file and leaves its debug output.
class LlvNodeTest : public testing::Test {
 protected:
  // Members are initialized before this body runs, so dir_ is ready although it is declared
  // further down.
  LlvNodeTest() { platform::SetCameraDataDir(dir_); }
  ~LlvNodeTest() override {
    platform::SetCameraDataDir("");
    // A tuning file left behind would be found by later tests, and ShowsWhatItDoes would count
    // three files instead of two. Removing a directory that was never created does no harm.
    std::filesystem::remove_all(dir_);
  }

  // Whether the node changes a video, whose first frame it always leaves alone,
  // by more than this squared error.
  bool Denoises(LlvTestHost* host, int64_t first_id = 0,
                double largest_change = 0.0) {
    // Stops at the first frame that changed enough, so a true result may have used only two ids,
    // while a false one has used all three.
    for (int t = 0; t < 3; ++t) {
      host->Process(first_id + t, clip_.NoisyFrame(t));
      EXPECT_TRUE(SamePixels(host->input().uv, host->output().uv));
      const double change = MeanSquaredError(host->input().y, host->output().y,
                                             {0, 0, kWidth, kHeight});
      // With the default limit of 0, a single changed pixel is enough to go on to the return
      // below.
      if (change <= largest_change) continue;
      // A change in the first frame fails the test, even though the method still returns true.
      // This also holds for a run that starts at a later id, after the node was switched on again.
      EXPECT_GT(t, 0);
      return true;
    }
    return false;
  }

  // Frames without noise lose some fractions, too.
  static constexpr double kFractions = 1.0;

  const std::string dir_ = testing::TempDir() + "llv_node_test";
  // Nothing moves in it, so frames differ by their noise alone and CleanFrame(0) can stand for any
  // moment.
  const TestClip clip_{TestClip::kStatic, kWidth, kHeight};
};

TEST_F(LlvNodeTest, WorksOnIonMemory) {
  // Must exist before the host: the session is counted before any frame is sent, so the node has
  // to open it while it is being constructed.
  const aion::Standin ion;
  LlvTestHost host(kWidth, kHeight);
  EXPECT_EQ(ion.counts().sessions, 1);
  EXPECT_TRUE(Denoises(&host));
}

TEST_F(LlvNodeTest, StartsWithAnyFrame) {
  LlvTestHost host(kWidth, kHeight);
  // The ids are 1000 to 1002. The node must not wait for the frames before them.
  EXPECT_TRUE(Denoises(&host, 1000));
}

TEST_F(LlvNodeTest, LeavesFastVideosAlone) {
  LlvTestHost host(kWidth, kHeight);
  // 16.6 ms are about 60 frames per second; the host's default of 33.3 ms is about 30. Both the
  // timestamps and the frame duration in the metadata follow from this.
  host.frame_duration_ns = 16600000;
  EXPECT_FALSE(Denoises(&host));
}

TEST_F(LlvNodeTest, CanBeSwitchedOff) {
  LlvTestHost host(kWidth, kHeight);
  host.SetProperty("persist.camera.llv.enable", 0);
  EXPECT_FALSE(Denoises(&host));
  host.SetProperty("persist.camera.llv.enable", 1);
  // The same host goes on with frame 3, as ids 0 to 2 were used up while the node was off. The
  // switch thus has to work in the middle of a video.
  EXPECT_TRUE(Denoises(&host, 3));
}

TEST_F(LlvNodeTest, KeepsAStillPictureWithoutNoise) {
  LlvTestHost host(kWidth, kHeight);
  for (int t = 0; t < 4; ++t) {
    host.Process(t, clip_.CleanFrame(0));
    // Exact equality is asked for although the host still reports its default noise, which gives
    // the node a reason to filter.
    EXPECT_TRUE(SamePixels(host.input().y, host.output().y)) << "frame " << t;
  }
}

TEST_F(LlvNodeTest, ForgetsTheSceneFromBeforeAPause) {
  LlvTestHost host(kWidth, kHeight);
  const TestClip::Luma after = clip_.CleanFrame(0);
  TestClip::Luma before = clip_.CleanFrame(0);
  // The shadow is faint, 6 levels on 100 x 100 pixels. If old frames were still mixed in, it would
  // leave a trace that the exact comparison below finds.
  for (int32_t y = 200; y < 300; ++y) {
    for (int32_t x = 200; x < 300; ++x) before.At(x, y) -= 6;  // A shadow.
  }
  for (int t = 0; t < 3; ++t) host.Process(t, before);
  // Only the timestamps jump; the ids go on without a gap. Frame 2 was taken at 66.6 ms and frame
  // 3 now comes at 300 + 99.9 = 399.9 ms, 333.3 ms later instead of 33.3 ms.
  host.start_ns = 300000000;
  for (int t = 3; t < 8; ++t) {
    host.Process(t, after);
    EXPECT_TRUE(SamePixels(host.input().y, host.output().y)) << "frame " << t;
  }
}

TEST_F(LlvNodeTest, ExpectsTheNoiseThatTheHostKnows) {
  LlvTestHost host(kWidth, kHeight);
  // The pictures are as noisy as ever, but the host now calls the sensor free of noise. The node
  // has to believe it and may change the luma by no more than kFractions.
  host.noise_offset = 0;
  EXPECT_FALSE(Denoises(&host, 0, kFractions));
}

TEST_F(LlvNodeTest, ExpectsTheSameNoiseInFramesWithoutMetadata) {
  LlvTestHost host(kWidth, kHeight);
  host.noise_offset = 0;
  EXPECT_FALSE(Denoises(&host, 0, kFractions));
  host.sends_metadata = false;
  // Starts only now, so that warnings from the first three frames don't count. From frame 3 on,
  // the node has to use the noise it last heard of.
  const base::LogCapture log;
  EXPECT_FALSE(Denoises(&host, 3, kFractions));
  EXPECT_THAT(log.Warnings(), Not(Contains(HasSubstr("only guessed"))));
}

TEST_F(LlvNodeTest, RemembersTheNoiseWhileItIsSwitchedOff) {
  LlvTestHost host(kWidth, kHeight);
  host.noise_offset = 0;
  EXPECT_FALSE(Denoises(&host, 0, kFractions));
  host.sends_metadata = false;
  host.SetProperty("persist.camera.llv.enable", 0);
  // Frames 3 to 29 pass without metadata while the node is off. What it learned up to frame 2 must
  // therefore last until frame 30, far longer than in the test above.
  for (int t = 3; t < 30; ++t) host.Process(t, clip_.NoisyFrame(t % 3));
  host.SetProperty("persist.camera.llv.enable", 1);
  EXPECT_FALSE(Denoises(&host, 30, kFractions));
}

TEST_F(LlvNodeTest, TakesItsTuningFromAFileIfAsked) {
  // The round without a file has to come first, because the file stays until the fixture is
  // destroyed.
  for (const bool has_file : {false, true}) {
    if (has_file) {
      std::filesystem::create_directories(dir_ + "/llv");
      // No filter has this speed.
      std::ofstream(dir_ + "/llv/parameter.txt")
          << R"({"denoise": {"speedup_factor": [3]}})";
    }
    const base::LogCapture log;
    LlvTestHost host(kWidth, kHeight);
    host.SetProperty("persist.camera.llv.loadtuning", 1);
    // Without the file the node falls back to its defaults and denoises. With it, the impossible
    // speed has to stop the denoising, which proves that the file was read.
    EXPECT_EQ(Denoises(&host), !has_file);
    const std::string error =
        "Cannot open " + dir_ + "/llv/parameter.txt. Use default parameters.";
    EXPECT_EQ(testing::Matches(Contains(error))(log.Errors()), !has_file);
  }
}

TEST_F(LlvNodeTest, KeepsHowTilesMovedWhereverTheHostCounts) {
  TestHost host(std::make_unique<LlvNode>());
  // Needs the bare TestHost, since LlvTestHost::SetProperty() passes nothing but int32_t and this
  // property is a bool.
  ASSERT_TRUE(host.SetProperty("output_displacement_map", true));
  HostFrame input(kWidth, kHeight), output(kWidth, kHeight);
  const base::LogCapture log;
  // The ids jump back from 100 to 0 and then count up. The series that keeps the displacements has
  // to follow without an error.
  for (const int64_t id : {100, 0, 1, 2}) {  // Frame 0 may be a mistake.
    host.BindFrame("frame_in", id, &input);
    host.BindFrame("frame_out", id, &output);
    host.Process(id);
  }
  EXPECT_THAT(log.Errors(), Not(Contains(HasSubstr("DataSeries"))));
}

TEST_F(LlvNodeTest, ShowsWhatItDoes) {
  LlvTestHost host(kWidth, kHeight);
  host.SetProperty("persist.camera.llv.debug", LlvDebugOutput::kInputVideo);
  host.SetProperty("persist.camera.llv.mode", LlvDebugOutput::kSplitView);
  EXPECT_TRUE(Denoises(&host));
  const TestClip::Luma& input = host.input().y;
  const TestClip::Luma& output = host.output().y;
  // The split view shows the input in rows 0 to 255 and the result in rows 256 to 511. Both are
  // taken from the last frame that Denoises() sent.
  EXPECT_EQ(MeanSquaredError(input, output, {0, 0, kWidth, kHeight / 2}), 0);
  EXPECT_GT(MeanSquaredError(input, output, {0, kHeight / 2, kWidth, kHeight}),
            1);
  // The metadata and the input.
  const std::filesystem::directory_iterator files(dir_ + "/llv");
  EXPECT_EQ(std::distance(begin(files), end(files)), 2);
}

TEST_F(LlvNodeTest, HandsFramesOnThatAreTooSmall) {
  const base::LogCapture log;
  LlvTestHost host(64, 64);
  host.Process(0, TestClip(TestClip::kStatic, 64, 64).NoisyFrame(0));
  // The host clears the output before each frame, so equal pixels mean that the node really copied
  // them.
  EXPECT_TRUE(SamePixels(host.input().y, host.output().y));
  EXPECT_TRUE(SamePixels(host.input().uv, host.output().uv));
  EXPECT_THAT(log.Errors(),
              Contains("Cannot initialize Llv. Fallback to bypass mode."));
}

TEST_F(LlvNodeTest, SaysOnceThatFramesAreBoundTooEarly) {
  const base::LogCapture log;
  TestHost host(std::make_unique<LlvNode>());
  // Each binding gets a frame of its own that lives until the end. The pointers handed to the host
  // stay valid while the vector grows, as only the unique_ptrs move.
  std::vector<std::unique_ptr<HostFrame>> frames;
  for (int id = 0; id < 5; ++id) {
    for (const char* const port : {"frame_in", "frame_out"}) {
      frames.push_back(std::make_unique<HostFrame>(kWidth, kHeight));
      EXPECT_TRUE(host.BindFrame(port, id, frames.back().get()));
    }
    // Runs one frame behind: frame 0 is processed when frame 1 is already bound. Four frames are
    // processed this way, but only one warning may appear, and no other.
    if (id > 0) host.Process(id - 1);
  }
  EXPECT_THAT(log.Warnings(),
              ElementsAre(HasSubstr("Frame 0 gives no result:")));
}

TEST_F(LlvNodeTest, CopiesFramesOfAnotherSizeAndSaysSoOnce) {
  constexpr int32_t kOtherSize = 576;
  const base::LogCapture log;
  TestHost host(std::make_unique<LlvNode>());
  host.SetFrameSize(kWidth, kHeight, {"frame_in", "frame_out"});
  host.SetFrameSize(kOtherSize, kOtherSize, {"frame_in", "frame_out"});
  HostFrame input(kOtherSize, kOtherSize), output(kOtherSize, kOtherSize);
  for (int t = 0; t < 3; ++t) {
    // The output is reused without being cleared, so every frame gets another value, 50, 51 and
    // 52. A frame that was not copied would still show the one before.
    std::fill(input.pixels.begin(), input.pixels.end(), 50 + t);
    ASSERT_TRUE(host.BindFrame("frame_in", t, &input));
    ASSERT_TRUE(host.BindFrame("frame_out", t, &output));
    host.Process(t);
    EXPECT_EQ(output.pixels, input.pixels);
  }
  const std::string sizes =
      " dimension is not matched! orig_width = 640, orig_height = 512, "
      "new_width = 576, new_height = 576";
  EXPECT_THAT(log.Errors(), IsSupersetOf({"HALSetFrameDimension" + sizes,
                                          "First frame" + sizes}));
  // One message is for the second call of SetFrameSize() and one for the first frame. Frames 1 and
  // 2 must add none, while errors that don't mention the size are let through.
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("576")).Times(2));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
