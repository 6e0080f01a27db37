/*
 * Tests LlvEngine from outside, with synthetic clips whose noise and motion are known. Much rests
 * on one property: the first frame of a video comes back unchanged, so equal input and output show
 * a restart or a failure, and a difference shows that the past was blended in. Other tests compare
 * two engines that must agree to the pixel, such as bad tuning against the defaults, or an
 * emulated GPU against the CPU. Captured logs tell which route, kernels or defaults were taken.
 */
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu_emulator.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Frame420;
using testing::Contains;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::StartsWith;

constexpr int32_t kWidth = 640;
constexpr int32_t kHeight = 520;
// 40 columns times 33 rows make 1320 tiles: 520 pixels are 32.5 tiles, and the part at the bottom
// counts as a row of its own. The width divides evenly and needs no rounding.
constexpr int32_t kTiles = (kWidth / 16) * ((kHeight + 15) / 16);

Frame420 MakeFrame(int32_t width = kWidth, int32_t height = kHeight) {
  return {{width, height}, {width / 2, height / 2}};
}

// The chroma consists of the luma's upper rows.
Frame420 MakeFrame(const TestClip::Luma& luma) {
  Frame420 frame = MakeFrame(luma.width, luma.height);
  luma.CopyTo(&frame.y);
  for (int32_t y = 0; y < frame.uv.height; ++y) {
    // A chroma row has half the pixels but two values in each, so it takes as many bytes as a luma
    // row. Only the first height / 2 luma rows are used.
    std::copy_n(luma.Row(y), luma.width, frame.uv.Row(y));
  }
  return frame;
}

bool SamePixels(const Frame420& a, const Frame420& b) {
  // Goes by rows, so that only pixels count and not what may lie between rows. Each chroma row is
  // compared twice, for an even y and the odd one after it. Both frames must have the same even
  // size.
  for (int32_t y = 0; y < a.y.height; ++y) {
    if (!std::equal(a.y.Row(y), a.y.Row(y) + a.y.width, b.y.Row(y)) ||
        !std::equal(a.uv.Row(y / 2), a.uv.Row(y / 2) + a.y.width,
                    b.uv.Row(y / 2))) {
      return false;
    }
  }
  return true;
}

std::unique_ptr<LlvEngine> MakeEngine(const std::string& tuning = "") {
  return LlvEngine::Create(kWidth, kHeight, tuning, k845Device);
}

LlvEngine::FrameInfo MakeInfo(int32_t frame_number) {
  LlvEngine::FrameInfo info;
  info.frame_number = frame_number;
  info.capture.crop = {4032, 3024, 0, 0, 4032, 3024};
  return info;
}

// By default, the denoiser sharpens, too.
constexpr char kWithoutContrastBoost[] =
    R"({"denoise": {"contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                    "contrast_boost_scale": [1, 1, 1]}})";

class MotionTest : public testing::TestWithParam<TestClip::Motion> {};

TEST_P(MotionTest, LosesMostOfItsNoise) {
  const TestClip clip(GetParam(), kWidth, kHeight);
  // Sharpening would raise the distance from the clean frame and hide what the denoising gains.
  const auto engine = MakeEngine(kWithoutContrastBoost);
  Frame420 output = MakeFrame();
  // The first frame has no past to be averaged with, so the gain comes with those that follow.
  for (int t = 0; t < 6; ++t) {
    engine->SetNoiseParam(0, {0, 0, 0, 0.09676});
    engine->SetFrameInfo(MakeInfo(t));
    ASSERT_TRUE(engine->Process(MakeFrame(clip.NoisyFrame(t)), &output,
                                /*displacement_map=*/nullptr));
  }
  // Leaves out 32 pixels at each side, where motion can bring in content that the previous frame
  // lacks.
  constexpr common::PixelBox kInside = {32, 32, kWidth - 32, kHeight - 32};
  const TestClip::Luma clean = clip.CleanFrame(5);
  EXPECT_LT(MeanSquaredError(clean, output.y, kInside),
            0.5 * MeanSquaredError(clean, clip.NoisyFrame(5), kInside));
}

INSTANTIATE_TEST_SUITE_P(LlvEngine, MotionTest,
                         testing::Values(TestClip::kStatic, TestClip::kPan,
                                         TestClip::kMovingSquare));

TEST(LlvEngineTest, TellsWhereTilesLay) {
  const TestClip clip(TestClip::kPan, kWidth, kHeight);
  const auto engine = MakeEngine();
  EXPECT_EQ(engine->displacement_map_info().tile_size, 16);
  EXPECT_EQ(engine->displacement_map_info().map_width *
                engine->displacement_map_info().map_height,
            kTiles);
  std::vector<int16_t> map(3 * kTiles);
  Frame420 output = MakeFrame();
  // SetFrameInfo() is not needed: without it no restart is requested, and the second frame follows
  // the first. Its map overwrites that of the first.
  for (int t = 0; t < 2; ++t) {
    ASSERT_TRUE(
        engine->Process(MakeFrame(clip.NoisyFrame(t)), &output, map.data()));
  }
  int moved = 0;
  for (int i = 0; i < kTiles; ++i) {
    // Counts tiles that lay 8 pixels further along x in the previous frame, at the same height,
    // and whose match is better than the worst weight, 255.
    moved += map[3 * i] == 8 && map[3 * i + 1] == 0 && map[3 * i + 2] < 255;
  }
  EXPECT_GT(moved, 0.9 * kTiles);
}

TEST(LlvEngineTest, CanLeaveMotionAlone) {
  const auto engine =
      MakeEngine(R"({"denoise": {"skip_motion_compensation": true}})");
  // A 9 that survives would show an entry that Process() did not write.
  std::vector<int16_t> map(3 * kTiles, 9);
  Frame420 output = MakeFrame();
  ASSERT_TRUE(engine->Process(MakeFrame(), &output, map.data()));
  for (int i = 0; i < kTiles; ++i) {
    ASSERT_EQ(map[3 * i], 0);
    ASSERT_EQ(map[3 * i + 1], 0);
    ASSERT_EQ(map[3 * i + 2], 1);
  }
}

// A new video's first frame comes back as it was.
TEST(LlvEngineTest, StartsAgainAfterAGap) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  const auto engine = MakeEngine();
  Frame420 output = MakeFrame();
  // The first frame starts a video because the engine is new, though its step from -1 is 1. After
  // that, the step of 3 to frame 5 still goes on, while 4 to frame 9, 0 to the second 9 and -2 to
  // frame 8 start again.
  const struct {
    int32_t frame_number;
    bool starts;
  } frames[] = {{0, true}, {1, false}, {2, false},  {5, false},
                {9, true}, {9, true},  {10, false}, {8, true}};
  for (const auto& frame : frames) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(frame.frame_number));
    engine->SetFrameInfo(MakeInfo(frame.frame_number));
    ASSERT_TRUE(engine->Process(input, &output, nullptr));
    // Checks both ways: frames that go on must differ from their input.
    EXPECT_EQ(SamePixels(input, output), frame.starts) << frame.frame_number;
  }
  engine->RequestRestart();
  const Frame420 input = MakeFrame(clip.NoisyFrame(9));
  ASSERT_TRUE(engine->Process(input, &output, nullptr));
  EXPECT_TRUE(SamePixels(input, output));
}

TEST(LlvEngineTest, WorksInPlace) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  const auto engine = MakeEngine(), in_place = MakeEngine();
  Frame420 output = MakeFrame();
  for (int t = 0; t < 3; ++t) {
    Frame420 frame = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(engine->Process(frame, &output, nullptr));
    // Comes second, because it overwrites the frame that the other engine reads.
    ASSERT_TRUE(in_place->Process(frame, &frame, nullptr));
    EXPECT_TRUE(SamePixels(frame, output));
  }
}

TEST(LlvEngineTest, HandsOutTheInputIfItFails) {
  const TestClip small_clip(TestClip::kStatic, 512, 512);
  const Frame420 small = MakeFrame(small_clip.NoisyFrame(0));
  Frame420 small_output = MakeFrame(512, 512), output = MakeFrame();
  std::vector<int16_t> map(3 * kTiles);
  const auto engine = MakeEngine();
  // 512 x 512 is not the engine's size, so the frame is only copied, which counts as success. The
  // map's last number is the weight of the last tile, 255 for no match.
  EXPECT_TRUE(engine->Process(small, &small_output, map.data()));
  EXPECT_TRUE(SamePixels(small, small_output));
  EXPECT_EQ(map.back(), 255);
  // The copy needs equal sizes, too: from 512 x 512 to 640 x 520 there is nothing to hand out.
  EXPECT_FALSE(engine->Process(small, &output, nullptr));

  // No filter has this speed.
  const auto broken = MakeEngine(R"({"denoise": {"speedup_factor": [3]}})");
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  // The sizes fit this time and the denoiser itself fails, so each output must be the copied
  // input, not just the first.
  for (int t = 0; t < 3; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    EXPECT_TRUE(broken->Process(input, &output, nullptr));
    EXPECT_TRUE(SamePixels(input, output));
  }
}

// The aligner has seen the frame that failed, the denoiser has not.
TEST(LlvEngineTest, BeginsAnewAfterAFailure) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  const auto engine = MakeEngine();
  Frame420 output = MakeFrame(), small_output = MakeFrame(512, 512);
  // The third input has the right size and is aligned, but its output is too small for the
  // denoiser and for the copy, so Process() returns false.
  for (const bool fails : {false, false, true}) {
    EXPECT_EQ(engine->Process(MakeFrame(clip.NoisyFrame(0)),
                              fails ? &small_output : &output, nullptr),
              !fails);
  }
  // Blending with the frames before would change the pixels, so equality shows that the failure
  // left a restart pending.
  const Frame420 input = MakeFrame(clip.NoisyFrame(1));
  EXPECT_TRUE(engine->Process(input, &output, nullptr));
  EXPECT_TRUE(SamePixels(input, output));
}

TEST(LlvEngineTest, NeedsAFrameWithEnoughTilesAndAKnownDevice) {
  const base::LogCapture log;
  EXPECT_EQ(LlvEngine::Create(500, 500, "", k845Device), nullptr);
  EXPECT_EQ(LlvEngine::Create(0, -1, "", k845Device), nullptr);
  EXPECT_EQ(LlvEngine::Create(kWidth, kHeight, "", Device{3}), nullptr);
  EXPECT_THAT(log.Errors(),
              IsSupersetOf({"Align create failed.", "Unknown device ID"}));
}

TEST(LlvEngineTest, TellsItsRouteAndWhatHasNoEffect) {
  const base::LogCapture log;
  // Both processor flags are set, so LoadTuning() keeps them, and the constructor asks for the
  // image processor, gets none and takes the CPU.
  const auto engine = MakeEngine(
      R"({"align": {"enable_hvx": true, "ipu_align_flag": true},
          "denoise": {"use_iir": false, "ipu_denoise_flag": true}})");
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  Frame420 output = MakeFrame();
  for (int t = 0; t < 2; ++t) {
    engine->Process(MakeFrame(clip.NoisyFrame(t)), &output, nullptr);
  }
  // Logged once, by the constructor: a switch in the middle of the video would log it a second
  // time.
  EXPECT_THAT(log.Infos(), Contains("Use CPU+GPU denoiser.").Times(1));
  EXPECT_THAT(
      log.Warnings(),
      IsSupersetOf({"There is no image processor: ipu_align_flag and "
                    "ipu_denoise_flag have no effect.",
                    "enable_hvx has no effect.", "use_iir has no effect."}));
}

struct TuningCase {
  const char* name;
  std::string text;
  const char* error;
};

class BadTuningTest : public testing::TestWithParam<TuningCase> {};

TEST_P(BadTuningTest, IsLoggedAndReplacedByDefaults) {
  const base::LogCapture log;
  const auto engine = MakeEngine(GetParam().text);
  EXPECT_THAT(log.Errors(), Contains(HasSubstr(GetParam().error)));
  ASSERT_NE(engine, nullptr);
  const auto expected = MakeEngine();
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  Frame420 output = MakeFrame(), expected_output = MakeFrame();
  // Takes two frames, because the first comes back unchanged from either engine; the second shows
  // whether the parameters equal the defaults.
  for (int t = 0; t < 2; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(engine->Process(input, &output, nullptr));
    ASSERT_TRUE(expected->Process(input, &expected_output, nullptr));
  }
  EXPECT_TRUE(SamePixels(output, expected_output));
}

// "{}" is valid JSON but lacks both sections. The 5000 open brackets must end as a parse error and
// not exhaust the stack. A first stride of 8 clashes with tiles of 16, and a lone ipu_denoise_flag
// with an ipu_align_flag that is false by default.
INSTANTIATE_TEST_SUITE_P(
    LlvEngine, BadTuningTest,
    testing::Values(
        TuningCase{"NoJson", "align: fast", "not a valid json string"},
        TuningCase{"NoObject", "[1, 2]", "not a valid json string"},
        TuningCase{"TooDeep", std::string(5000, '['),
                   "not a valid json string"},
        TuningCase{"Empty", "{}", "Some (or all) parameters"},
        TuningCase{"SectionsOfWrongKind", R"({"align": 1, "denoise": "x"})",
                   "Some (or all) parameters"},
        TuningCase{"OtherTiles",
                   R"({"align": {"ilk_tile_stride": [8, 16, 16, 16, 12]}})",
                   "Using default ilk_tile_stride"},
        TuningCase{"OneProcessorFlag",
                   R"({"denoise": {"ipu_denoise_flag": true}})",
                   "ipu_align_flag and ipu_denoise_flag differ"}),
    [](const auto& info) { return std::string(info.param.name); });

// What becomes of a pan, on the GPU if there is one.
std::vector<Frame420> DenoisePan(const std::string& tuning,
                                 LlvGpuEmulator* gpu) {
  const TestClip clip(TestClip::kPan, kWidth, kHeight);
  const auto engine = MakeEngine(tuning);
  std::vector<Frame420> outputs;
  for (int t = 0; t < 4; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    Frame420& output = outputs.emplace_back(MakeFrame());
    if (gpu != nullptr) {
      gpu->ShareFrame(input);
      gpu->ShareFrame(output);
    }
    EXPECT_TRUE(engine->Process(input, &output, nullptr));
  }
  return outputs;
}

struct GpuCase {
  const char* name;
  const char* tuning;
  const char* kernels;
  // Beginnings of calls that must be among those made, each with the space after the name, so that
  // a longer name does not match.
  std::vector<const char*> steps;
};

class GpuTest : public testing::TestWithParam<GpuCase> {};

TEST_P(GpuTest, GivesTheSamePixelsAsTheCpu) {
  // Runs before the emulator exists and so on the CPU alone.
  const std::vector<Frame420> expected = DenoisePan(GetParam().tuning, nullptr);
  LlvGpuEmulator gpu;
  const base::LogCapture log;
  const std::vector<Frame420> outputs = DenoisePan(GetParam().tuning, &gpu);
  EXPECT_THAT(log.Infos(),
              Contains(absl::StrCat("Use ", GetParam().kernels,
                                    " kernels for Laplace Processing.")));
  for (size_t t = 0; t < expected.size(); ++t) {
    EXPECT_TRUE(SamePixels(outputs[t], expected[t])) << "frame " << t;
  }
  const std::vector<std::string> calls = gpu.TakeCalls();
  for (const char* step : GetParam().steps) {
    EXPECT_THAT(calls, Contains(StartsWith(step)));
  }
}

// The cases shift steps between CPU and GPU, which must not change the pixels. EveryOtherStep and
// TheOtherSteps have opposite lists of flags, such as [0, 1, 0, 1] and [1, 0, 1, 0], so that data
// changes sides in both directions. "3in1", "2in1" and "separate" are the kernels that the log has
// to name for each tuning.
INSTANTIATE_TEST_SUITE_P(
    LlvEngine, GpuTest,
    testing::Values(
        GpuCase{"ThreeStepsInOne",
                "",
                "3in1",
                {"GLlvGaussUp ", "GLlvLapDownDenoisePyrDown "}},
        GpuCase{"TwoStepsInOne",
                R"({"denoise": {"gpu_lap_down_denoise_pyr_down": false,
                                "gpu_lap_denoise_pyr_down": true}})",
                "2in1",
                {"GLlvLaplaceDown ", "GLlvLapDenoisePyrDown "}},
        GpuCase{"SingleSteps",
                R"({"denoise": {"gpu_lap_down_denoise_pyr_down": false,
                                "chroma_denoise": true,
                                "gpu_denoise_gauss_flag": true,
                                "pyramid_levels": 4}})",
                "separate",
                {"GLlvProfiledGaussWienerFilter ",
                 "GLlvProfiledLaplaceWienerFilter ", "GLlvPyramidDown ",
                 "GLlvProfiledUVWienerFilter "}},
        GpuCase{"EveryOtherStep",
                R"({"align": {"gpu_gauss_up_flag": [0, 1, 0, 1],
                              "gpu_laplace_down_flag": [1, 0, 1, 0]},
                    "denoise": {"gpu_lap_down_denoise_pyr_down": false,
                                "gpu_denoise_gauss_flag": true,
                                "gpu_denoise_laplace_flag": [0, 1, 0],
                                "gpu_collapse_flag": [1, 0, 1]}})",
                "separate",
                {"GLlvProfiledLaplaceWienerFilter ", "GLlvPyramidDown "}},
        GpuCase{"TheOtherSteps",
                R"({"align": {"gpu_gauss_up_flag": [1, 0, 1, 0],
                              "gpu_laplace_down_flag": [0, 1, 0, 1]},
                    "denoise": {"gpu_lap_down_denoise_pyr_down": false,
                                "gpu_denoise_laplace_flag": [1, 0, 1],
                                "gpu_collapse_flag": [0, 1, 0]}})",
                "separate",
                {"GLlvProfiledLaplaceWienerFilter ", "GLlvPyramidDown "}},
        GpuCase{"LaplaceLevelOfTheCpusGaussianLevels",
                R"({"align": {"gpu_gauss_up_flag": [0, 0, 0, 0],
                              "gpu_laplace_down_flag": [0, 1, 0, 0]},
                    "denoise": {"gpu_lap_down_denoise_pyr_down": false}})",
                "separate",
                {"GLlvLaplaceDown "}},
        GpuCase{"PyramidsOfTheCpu",
                R"({"align": {"gpu_gauss_up_flag": [0, 0, 0, 0],
                              "gpu_laplace_down_flag": [0, 0, 0, 0]}})",
                "3in1",
                {"GLlvLapDownDenoisePyrDown "}},
        // The search also reads the level below the finest that it searches.
        GpuCase{"TestForFlatness",
                R"({"align": {"last_process_level": 2,
                              "valid_gradient_intensity": [0, 0, 255, 0, 0]}})",
                "3in1",
                {"GLlvGaussUp "}},
        GpuCase{"MotionOfTheWholeFrame",
                R"({"align": {"use_single_translation_align": true,
                              "single_translation_align_level": 2}})",
                "3in1",
                {"GLlvGaussUp "}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
