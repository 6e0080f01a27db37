/*
 * Runs short synthetic clips through the denoiser, with pyramids built from each frame as the
 * aligner would build them. Results are measured against the clip's clean frames, or compared
 * pixel by pixel with a second denoiser that saw the same frames under undisturbed conditions.
 * Such a comparison shows whether the hidden reference from the previous frame is right, as a
 * wrong one would show in the next output. Since a video's first frame is merely copied, a test of
 * the filters needs at least two. The last test changes Halide's global thread settings and puts
 * them back.
 */
#include "wireless/android/camera/llv/lib_denoise/video_denoising_pyramid_fast.h"

#include <HalideRuntime.h>

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_align/alignment_pyramids.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Frame420;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

// No multiple of 16, like 1080.
constexpr int32_t kWidth = 200;
constexpr int32_t kHeight = 168;
// Where nothing comes from outside.
constexpr common::PixelBox kMiddle = {32, 32, 152, 136};

Frame420 MakeFrame() { return {{kWidth, kHeight}, {kWidth / 2, kHeight / 2}}; }

// The chroma consists of the luma's upper rows.
Frame420 MakeFrame(const TestClip::Luma& luma) {
  Frame420 frame = MakeFrame();
  luma.CopyTo(&frame.y);
  for (int32_t y = 0; y < kHeight / 2; ++y) {
    // A chroma row holds kWidth / 2 pairs of bytes, thus kWidth bytes, just like a luma row.
    std::copy_n(luma.Row(y), kWidth, frame.uv.Row(y));
  }
  return frame;
}

template <int C>
bool SamePixels(const common::Plane<uint8_t, C>& a,
                const common::Plane<uint8_t, C>& b) {
  for (int32_t y = 0; y < a.height; ++y) {
    // Compares the bytes of the pixels, C for each, and leaves out what may lie between the rows.
    if (!std::equal(a.Row(y), a.Row(y) + C * a.width, b.Row(y))) return false;
  }
  return a.Size() == b.Size();
}

bool SamePixels(const Frame420& a, const Frame420& b) {
  return SamePixels(a.y, b.y) && SamePixels(a.uv, b.uv);
}

DenoiseParam MakeParam() {
  DenoiseParam param(k845Device);
  // One entry serves all levels, in place of the device's own tuning.
  param.contrast_boost = {1.0f};
  return param;
}

// A video on its way through a denoiser, with a camera that moves evenly.
class Video {
 public:
  using DisplacementMap = VideoDenoisingReference::DisplacementMap;

  // `dx` is the displacement given for every tile; it has to fit the motion of the clip that is
  // fed in.
  explicit Video(const DenoiseParam& param, int32_t dx = 0)
      : denoiser_(param), map_(MakeMap(dx)) {
    noise_.Fill(1024.0f);
  }

  VideoDenoisingPyramidFast& denoiser() { return denoiser_; }
  void SetNoise(float variance) { noise_.Fill(variance); }
  // Makes the following calls pass null for the noise profile.
  void ForgetNoise() { knows_noise_ = false; }

  bool Process(const Frame420& input, Frame420* output) {
    return Process(input, &map_, output);
  }
  // Takes a map of the caller's, so that a test can make the filters fail.
  bool Process(const Frame420& input, DisplacementMap* map, Frame420* output) {
    // The denoiser filters the pyramids and not the luma itself, so they have to be rebuilt from
    // this very frame before the call.
    pyramids_.Update(input.y, &input.y);
    return denoiser_.ProcessFrame(
        &input, map, knows_noise_ ? &noise_ : nullptr,
        &pyramids_.laplace_pyramid(), &pyramids_.gauss_pyramid(),
        pyramids_.CurrentGaussianLevel(denoiser_.pyramid_levels()),
        /*use_gauss3x3=*/1, output);
  }

 private:
  // Tiles that are only partly covered count as well: 200 pixels make 13 columns, 168 make 11
  // rows.
  static constexpr int32_t kColumns = (kWidth + 15) / 16;
  static constexpr int32_t kRows = (kHeight + 15) / 16;

  // Gives all tiles the same displacement: component 0 holds `dx`, the other two are 0.
  static DisplacementMap MakeMap(int32_t dx) {
    DisplacementMap map = DisplacementMap::make_interleaved(kColumns, kRows, 3);
    map.for_each_element([&](int x, int y, int component) {
      map(x, y, component) = component == 0 ? dx : 0;
    });
    return map;
  }

  VideoDenoisingPyramidFast denoiser_;
  DisplacementMap map_;
  VideoDenoisingReference::NoiseProfile noise_{kColumns, kRows};
  bool knows_noise_ = true;
  // Made for the same device as MakeParam's parameters, and kept from frame to frame like the
  // denoiser.
  AlignmentPyramids pyramids_{*AlignParam::ForDevice(k845Device), kWidth,
                              kHeight};
};

struct MotionCase {
  const char* name;
  TestClip::Motion motion;
  int32_t dx;
};

class MotionTest : public testing::TestWithParam<MotionCase> {};

// The first frame passes as it is and five more are filtered against the result before them, so
// the noise averages out over time. An even mean of six frames would leave 1 / 6 of the variance;
// the bound of 0.4 leaves room for a filter that is more careful.
TEST_P(MotionTest, LosesMostOfItsNoise) {
  const TestClip clip(GetParam().motion, kWidth, kHeight);
  Video video(MakeParam(), GetParam().dx);
  Frame420 output = MakeFrame();
  for (int t = 0; t < 6; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(video.Process(input, &output));
    // Chroma filtering is off in these parameters, so chroma must arrive unchanged in each frame.
    EXPECT_TRUE(SamePixels(input.uv, output.uv));
  }
  const TestClip::Luma clean = clip.CleanFrame(5);
  // Compares the middle only, as a pan brings in picture at the border for which the previous
  // frame has no match.
  EXPECT_LT(MeanSquaredError(clean, output.y, kMiddle),
            0.4 * MeanSquaredError(clean, clip.NoisyFrame(5), kMiddle));
}

INSTANTIATE_TEST_SUITE_P(
    VideoDenoisingPyramidFast, MotionTest,
    testing::Values(MotionCase{"Still", TestClip::kStatic, 0},
                    MotionCase{"Pan", TestClip::kPan, 8}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(VideoDenoisingPyramidFastTest, LeavesAVideosFirstFrameAlone) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  DenoiseParam param = MakeParam();
  param.chroma_denoise = true;
  Video video(param);
  Frame420 output = MakeFrame();
  for (int t = 0; t < 4; ++t) {
    // Frame 2 starts a new video after the reset, as frame 0 did. Both come back unchanged, while
    // 1 and 3 are filtered and must differ.
    if (t == 2) video.denoiser().Reset();
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(video.Process(input, &output));
    EXPECT_EQ(SamePixels(input.y, output.y), t % 2 == 0);
    EXPECT_EQ(SamePixels(input.uv, output.uv), t % 2 == 0);
  }
}

// To the last row, although the filter works on whole tiles.
TEST(VideoDenoisingPyramidFastTest, DenoisesChromaIfAsked) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  DenoiseParam param = MakeParam();
  param.chroma_denoise = true;
  Video video(param);
  Frame420 output = MakeFrame();
  for (int t = 0; t < 6; ++t) {
    ASSERT_TRUE(video.Process(MakeFrame(clip.NoisyFrame(t)), &output));
  }
  // Reads the interleaved chroma as a luma plane of 200 x 84. MakeFrame filled it with the clip's
  // upper rows, so it can be compared with the clean frame at the same coordinates.
  const TestClip::Luma uv(output.uv.data, kWidth, kHeight / 2, kWidth);
  const TestClip::Luma clean = clip.CleanFrame(5);
  // Checks rows 0 to 3 and 80 to 83. 84 rows are ten and a half tiles of 8, so the second strip
  // lies in the tile that the frame fills by half.
  for (const int32_t top : {0, kHeight / 2 - 4}) {
    const common::PixelBox rows = {0, top, kWidth, top + 4};
    EXPECT_LT(MeanSquaredError(clean, uv, rows),
              0.5 * MeanSquaredError(clean, clip.NoisyFrame(5), rows));
  }
}

TEST(VideoDenoisingPyramidFastTest, ForgetsFramesThatFailed) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  DenoiseParam param = MakeParam();
  param.chroma_denoise = true;
  Video video(param), undisturbed(param);
  // Lacks the third dimension with the components, which the filters refuse. The frame thus fails
  // within Denoise, after the checks of the arguments and sizes.
  Video::DisplacementMap flat_map(4, 4);
  Frame420 output = MakeFrame(), expected = MakeFrame(), failed = MakeFrame();
  const base::LogCapture log;
  for (int t = 0; t < 4; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(undisturbed.Process(input, &expected));
    ASSERT_TRUE(video.Process(input, &output));
    EXPECT_TRUE(SamePixels(output, expected));
    // Follows a success, even at t = 0: a video's first frame is copied without a filter and would
    // not fail. The blank frame would spoil the next comparison if any of it had reached the
    // reference.
    EXPECT_FALSE(video.Process(MakeFrame(), &flat_map, &failed));
  }
  EXPECT_THAT(log.Errors(), Contains("Laplacian Pyramid unsuccessful."));
}

TEST(VideoDenoisingPyramidFastTest, CountsFramesWithoutOutput) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  Video video(MakeParam()), complete(MakeParam());
  Frame420 output = MakeFrame(), expected = MakeFrame();
  const base::LogCapture log;
  for (int t = 0; t < 4; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(complete.Process(input, &expected));
    // The first three calls return false for want of an output. The fourth can match the other
    // denoiser's result only if those frames became the reference all the same.
    EXPECT_EQ(video.Process(input, t < 3 ? nullptr : &output), t == 3);
  }
  EXPECT_TRUE(SamePixels(output, expected));
  EXPECT_THAT(log.Errors(), ElementsAre("No output frame supplied.",
                                        "No output frame supplied.",
                                        "No output frame supplied."));
}

TEST(VideoDenoisingPyramidFastTest, ExpectsTheTunedNoiseWhereNoneIsKnown) {
  const TestClip clip(TestClip::kStatic, kWidth, kHeight);
  DenoiseParam param = MakeParam();
  param.noise_var = 500.0f;
  Video video(param), informed(param);
  video.ForgetNoise();
  informed.SetNoise(500.0f);
  Frame420 output = MakeFrame(), expected = MakeFrame();
  const base::LogCapture log;
  // Frame 0 is copied and frame 1 is where the variance matters. The message comes twice because
  // the profile is made before it is known whether the frame will be filtered.
  for (int t = 0; t < 2; ++t) {
    const Frame420 input = MakeFrame(clip.NoisyFrame(t));
    ASSERT_TRUE(informed.Process(input, &expected));
    ASSERT_TRUE(video.Process(input, &output));
  }
  EXPECT_TRUE(SamePixels(output, expected));
  EXPECT_THAT(
      log.Infos(),
      Contains("No noise profile supplied. Generating one locally.").Times(2));
}

TEST(VideoDenoisingPyramidFastTest, RefusesIncompleteCalls) {
  Frame420 frame = MakeFrame();
  Video::DisplacementMap map(4, 4, 3);
  // Empty pyramids will do: the calls are turned down before a level is read.
  const std::vector<common::Plane<int16_t, 1>> laplace;
  const std::vector<common::Plane<uint8_t, 1>> gauss;
  VideoDenoisingPyramidFast denoiser(MakeParam());
  const base::LogCapture log;
  EXPECT_FALSE(denoiser.ProcessFrame(nullptr, &map, nullptr, &laplace, &gauss,
                                     &frame.y, 1, &frame));
  EXPECT_FALSE(denoiser.ProcessFrame(&frame, nullptr, nullptr, &laplace, &gauss,
                                     &frame.y, 1, &frame));
  EXPECT_FALSE(denoiser.ProcessFrame(&frame, &map, nullptr, nullptr, &gauss,
                                     &frame.y, 1, &frame));
  EXPECT_FALSE(denoiser.ProcessFrame(&frame, &map, nullptr, &laplace, &gauss,
                                     nullptr, 1, &frame));
  // The overload without pyramids fails although all its arguments are there.
  EXPECT_FALSE(denoiser.ProcessFrame(&frame, &map, nullptr, &frame));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre(
          "No input frame supplied. Abort processing.",
          "No alignment map supplied. Abort processing.",
          "No Laplacian pyramid supplied. Abort processing.",
          "No Gaussian pyramid supplied. Abort processing.",
          "This class needs the pyramid supplied from the outside. Abort."));
}

TEST(VideoDenoisingPyramidFastTest, RefusesFramesOfAnotherSize) {
  Video video(MakeParam());
  Frame420 output = MakeFrame();
  ASSERT_TRUE(video.Process(MakeFrame(), &output));
  // Differs from the input, which is enough for a refusal. The denoiser must go on working for
  // frames of the right size.
  Frame420 small{{64, 64}, {32, 32}};
  EXPECT_FALSE(video.Process(MakeFrame(), &small));
  ASSERT_TRUE(video.Process(MakeFrame(), &output));
}

// Tuning may ask for more levels than its lists have entries.
TEST(VideoDenoisingPyramidFastTest, HasOneToFourLevels) {
  // Numbers outside 1 to 4 are moved to the nearer end, so -1 becomes 1 and 7 becomes 4.
  const struct {
    int32_t wanted, levels;
  } cases[] = {{-1, 1}, {0, 1}, {1, 1}, {4, 4}, {7, 4}};
  const Frame420 input = MakeFrame();
  Frame420 output = MakeFrame();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.wanted);
    DenoiseParam param(k845Device);
    param.pyramid_levels = c.wanted;
    const base::LogCapture log;
    Video video(param);
    // The warning comes from the constructor, so the log has to be captured before the Video is
    // made.
    EXPECT_EQ(log.Warnings().empty(), c.wanted == c.levels);
    EXPECT_EQ(video.denoiser().pyramid_levels(), c.levels);
    EXPECT_TRUE(video.Process(input, &output));
    // The first call just stores the frame; this one runs the filters of all levels.
    EXPECT_TRUE(video.Process(input, &output));
  }
}

// How many threads the parallel loops may use, one after the other.
std::vector<int> loop_threads;

// Stands in for Halide's parallel loop, notes the number of threads and passes the work on. Halide
// takes a plain function here, hence the global list.
int NoteThreads(void* user_context, halide_task_t task, int min, int size,
                uint8_t* closure) {
  // Halide reports the number only while setting it, and 0 selects the default, so the old number
  // has to be put back at once.
  const int threads = halide_set_num_threads(0);
  halide_set_num_threads(threads);
  // Notes changes only: five stages with 2 threads leave a single 2 in the list.
  if (loop_threads.empty() || loop_threads.back() != threads) {
    loop_threads.push_back(threads);
  }
  return halide_default_do_par_for(user_context, task, min, size, closure);
}

TEST(VideoDenoisingPyramidFastTest, GivesEachStageItsThreads) {
  constexpr int kBefore = 5;  // Also for the pyramids.
  const struct {
    std::vector<int32_t> tuned;
    std::vector<int> expected;
  } cases[] = {{{0, 0, 0, 0, 0}, {kBefore}},
               {{}, {kBefore}},
               {{2, 2, 2, 2, 2}, {kBefore, 2}},
               {{1, 2, 3, 4, 6}, {kBefore, 4, 3, 2, 1, 6}}};
  const Frame420 input = MakeFrame();
  Frame420 output = MakeFrame();
  const int previous_threads = halide_set_num_threads(kBefore);
  for (const auto& c : cases) {
    DenoiseParam param = MakeParam();
    param.num_threads = c.tuned;
    Video video(param);
    ASSERT_TRUE(video.Process(input, &output));
    // The first frame ran no filters. Recording begins with the second, whose stages are all
    // passed through.
    loop_threads.clear();
    const auto previous_loop = halide_set_custom_do_par_for(NoteThreads);
    EXPECT_TRUE(video.Process(input, &output));
    halide_set_custom_do_par_for(previous_loop);
    EXPECT_EQ(loop_threads, c.expected);
    // Setting returns the number that was in force, which shows that the denoiser has restored it
    // after the frame.
    EXPECT_EQ(halide_set_num_threads(kBefore), kBefore);
  }
  // The number belongs to the whole process, so tests that run later would inherit it.
  halide_set_num_threads(previous_threads);
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
