/*
 * Films with a synthetic camera, sends its frames and gyro samples through the filter and checks
 * how much movement is left in the warped picture. Stabilized does the work for most tests: Feed
 * hands over samples, Process filters a frame and stores both outputs, and ShakeLeft or Shift
 * measures the stored grids afterwards. Outputs are numbered by calls of Process, which matches
 * the frame numbers as long as a test leaves no frame out. The last tests call the filter
 * directly, to look at the transform or to use settings and metadata of their own.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_nonlinear_filter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using Eigen::Vector2d;

constexpr int kFramesAhead = 8;

// Sends a synthetic camera through the filter, its samples as many frames ahead
// as the look-ahead needs.
class Stabilized {
 public:
  // Keeps a reference to the camera, which must outlive it. filter_ is built from params_, so
  // params_ has to be declared first.
  Stabilized(const SyntheticCamera& camera, const MotionFilteringParams& params)
      : camera_(camera),
        params_(params),
        filter_(SyntheticCamera::kWidth, SyntheticCamera::kHeight, params_,
                CameraInfo()) {}
  Stabilized(const SyntheticCamera& camera, Device device)
      : Stabilized(camera, GetMotionFilteringParams(device)) {}

  // Goes on until there are so many frames.
  void Run(int num_frames, int64_t exposure_ns = SyntheticCamera::kExposureNs) {
    // num_frames is a total, so a second Run goes on where the first ended. Frame 0 gets samples
    // up to the start of frame 9, and after Run(30) they reach frame 38.
    for (int frame = static_cast<int>(grids_.size()); frame < num_frames;
         ++frame) {
      Feed(SyntheticCamera::FrameStartNs(frame + kFramesAhead + 1));
      FrameMetadata metadata = SyntheticCamera::Metadata(frame);
      metadata.exposure_time_ns = exposure_ns;
      Process(metadata);
    }
  }

  void RunWithoutSamples(int num_frames) {
    // Samples that Run fed ahead last for some more frames before the filter has to hold. A hold
    // counts as success, too.
    for (int frame = static_cast<int>(grids_.size()); frame < num_frames;
         ++frame) {
      EXPECT_TRUE(Process(SyntheticCamera::Metadata(frame)));
    }
  }

  bool Process(const FrameMetadata& metadata) {
    VertexGrid grid(params_.vertex_grid_cols, params_.vertex_grid_rows);
    HomographyTransform compensation;
    const bool ok =
        filter_.Filter(metadata, gyro_, lens_, &compensation, &grid);
    // Stored even on failure, so that the numbers of later outputs do not shift.
    grids_.push_back(grid);
    compensations_.push_back(compensation);
    return ok;
  }

  void Feed(int64_t until_ns) {
    const int64_t lookahead_ns =
        params_.method == kLookAhead
            ? params_.num_lookahead_frames * kFrameIntervalNs
            : 0;
    // Goes on from next_sample_, so samples keep their order and a call with an earlier time does
    // nothing.
    for (; SyntheticCamera::SampleTimeNs(next_sample_) < until_ns;
         ++next_sample_) {
      gyro_.ProcessAndEnqueGyro(camera_.Gyro(next_sample_), lookahead_ns);
      lens_.Enqueue(camera_.LensOffset(next_sample_), {1, 1, 0});
    }
  }

  // Drops samples for good: the next Feed begins behind them, which leaves a gap in the queue.
  void SkipSamples(int64_t until_ns) {
    while (SyntheticCamera::SampleTimeNs(next_sample_) < until_ns) {
      ++next_sample_;
    }
  }

  // Interpolates between the four vertices around the pixel. With 12 columns, the middle of the
  // width lies at 5.5, halfway between columns 5 and 6. The right border lies at 11, and the clamp
  // to 10 makes it the far end of the last cell instead of reading beyond the grid.
  Vector2d Warp(const Vector2d& pixel, int frame) const {
    const VertexGrid& grid = grids_[frame];
    const double x =
        pixel.x() / SyntheticCamera::kWidth * (grid.num_cols() - 1);
    const double y =
        pixel.y() / SyntheticCamera::kHeight * (grid.num_rows() - 1);
    const int col = std::clamp<int>(x, 0, grid.num_cols() - 2);
    const int row = std::clamp<int>(y, 0, grid.num_rows() - 2);
    const auto at = [&](int c, int r) {
      const Vertex v = grid.GetVertex(c, r);
      return Vector2d(v.warped_x * SyntheticCamera::kWidth,
                      v.warped_y * SyntheticCamera::kHeight);
    };
    const Vector2d top =
        at(col, row) + (x - col) * (at(col + 1, row) - at(col, row));
    const Vector2d bottom =
        at(col, row + 1) +
        (x - col) * (at(col + 1, row + 1) - at(col, row + 1));
    return top + (y - row) * (bottom - top);
  }

  // What is left of the shake.
  double ShakeLeft(int begin, int end) const {
    // 0 is perfectly steady, 1 as shaky as the raw video. Camera and grids are read with the same
    // frame numbers, so this fits just those runs that left no frame out.
    const auto still = [](const Vector2d& pixel, int) { return pixel; };
    const auto warped = [this](const Vector2d& pixel, int frame) {
      return Warp(pixel, frame);
    };
    return MeasureShake(camera_, warped, begin, end) /
           MeasureShake(camera_, still, begin, end);
  }

  // How far the middle of the picture has moved sideways.
  double Shift(int frame) const {
    const Vector2d middle(SyntheticCamera::kWidth / 2.0,
                          SyntheticCamera::kHeight / 2.0);
    return Warp(middle, frame).x() - middle.x();
  }

  double LastShift() const {
    return Shift(static_cast<int>(grids_.size()) - 1);
  }

  GyroNonlinearFilter& filter() { return filter_; }
  const VertexGrid& grid(int frame) const { return grids_[frame]; }
  const HomographyTransform& compensation(int frame) const {
    return compensations_[frame];
  }

 private:
  const SyntheticCamera& camera_;
  const MotionFilteringParams params_;
  GyroNonlinearFilter filter_;
  GyroQueue gyro_;
  LensOffsetQueue lens_;
  int next_sample_ = 0;
  std::vector<VertexGrid> grids_;
  std::vector<HomographyTransform> compensations_;
};

TEST(SyntheticCameraTest, ShakesAsMuchAsAHand) {
  // ShakeLeft divides by such a measure, so its size is pinned down here: a ratio of 0.02 leaves
  // about 0.17 of these 8.42.
  const auto still = [](const Vector2d& pixel, int) { return pixel; };
  EXPECT_NEAR(MeasureShake(SyntheticCamera(), still, 90, 239), 8.42, 0.02);
}

TEST(GyroNonlinearFilterTest, HandShakeVanishes) {
  const SyntheticCamera camera;
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    // The first three seconds, up to frame 90, are left for the smoother to settle.
    stabilized.Run(241);
    EXPECT_LT(stabilized.ShakeLeft(90, 239), 0.02) << device;
  }
}

TEST(GyroNonlinearFilterTest, APanStaysSmooth) {
  // 20 degrees a second from 4 seconds on, which is frame 120. Measuring starts two seconds into
  // the pan, so its beginning is not judged.
  const SyntheticCamera camera(
      [](double t) { return 20 * std::max(0.0, t - 4); });
  Stabilized ahead(camera, kVideoDevice), past(camera, k4kVideoDevice);
  ahead.Run(301);
  EXPECT_LT(ahead.ShakeLeft(180, 299), 0.055);
  past.Run(301);
  EXPECT_LT(past.ShakeLeft(180, 299), 0.25);
}

// The parameter tells whether neighbouring frames change places.
class QuickSwingTest : public testing::TestWithParam<bool> {};

TEST_P(QuickSwingTest, KeepsTheOutputInsideTheFrame) {
  const bool swaps_frames = GetParam();
  // 200 degrees a second for 0.3 seconds make 60 degrees, far more than the margins can hide, so
  // the virtual camera has to follow.
  const SyntheticCamera camera(
      [](double t) { return 200 * std::clamp(t - 2, 0.0, 0.3); });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    for (int i = 0; i < 99; ++i) {
      // Gives the order 0, 2, 1, 3, 5, 4 and so on. The last two of the 99 change places as well,
      // so no frame is left out or comes twice.
      const int late = i % 3 == 1 ? 1 : i % 3 == 2 ? -1 : 0;
      // A swapped frame may be i + 1, and still has kFramesAhead frames of samples before it.
      stabilized.Feed(SyntheticCamera::FrameStartNs(i + 1 + kFramesAhead));
      stabilized.Process(
          SyntheticCamera::Metadata(swaps_frames ? i + late : i));
    }
    const double w = SyntheticCamera::kWidth, h = SyntheticCamera::kHeight;
    double outside = 1e9;
    for (int frame = 30; frame < 99; ++frame) {
      for (double along = 0; along <= 1; along += 0.02) {
        for (const Vector2d& border :
             {Vector2d(0, along * h), Vector2d(w, along * h),
              Vector2d(along * w, 0), Vector2d(along * w, h)}) {
          // No part of the frame's border may land in the central 80 %.
          const Vector2d p = stabilized.Warp(border, frame);
          // The largest of the four differences tells how far a point lies beyond the central box;
          // inside it, all are negative. With w = 1000, a point at x = 50 lies 100 - 50 = 50
          // outside. The minimum keeps the worst point of all frames.
          outside =
              std::min(outside, std::max({0.1 * w - p.x(), p.x() - 0.9 * w,
                                          0.1 * h - p.y(), p.y() - 0.9 * h}));
        }
      }
    }
    EXPECT_GT(outside, -1) << device;
  }
}

INSTANTIATE_TEST_SUITE_P(GyroNonlinearFilter, QuickSwingTest, testing::Bool(),
                         [](const auto& info) {
                           return info.param ? "SwappedFrames" : "InOrder";
                         });

TEST(GyroNonlinearFilterTest, LookingAheadSoftensBumpsAndWhatFollows) {
  const SyntheticCamera bumped([](double t) {
    const double wave = std::sin(M_PI * std::clamp((t - 3) / 0.25, 0.0, 1.0));
    return 7 * wave * wave;
  });
  Stabilized bump(bumped, kVideoDevice);
  bump.Run(112);
  EXPECT_LT(bump.ShakeLeft(80, 110), 0.35);

  // The swing is over at 2.3 seconds, frame 69. Measuring from frame 80 judges what comes after
  // it, not the swing itself.
  const SyntheticCamera swung(
      [](double t) { return 200 * std::clamp(t - 2, 0.0, 0.3); });
  Stabilized swing(swung, kVideoDevice);
  swing.Run(122);
  EXPECT_LT(swing.ShakeLeft(80, 120), 0.01);
}

TEST(GyroNonlinearFilterTest, SamplesMayBeginWithAFastVideo) {
  constexpr FilmSpeed kSpeed = {60, 15000000};
  const SyntheticCamera camera(nullptr, kSpeed);
  Stabilized stabilized(camera, kVideoDevice);
  // The first sample is no earlier than the first frame, so nothing is known from before it.
  stabilized.SkipSamples(SyntheticCamera::FrameStartNs(0));
  stabilized.Feed(SyntheticCamera::FrameStartNs(kFramesAhead + 2));
  // The log alone decides, since a held frame would return true as well.
  const base::LogCapture log;
  for (int frame = 0; frame < 4; ++frame) {
    stabilized.Process(SyntheticCamera::Metadata(frame, kSpeed));
  }
  EXPECT_THAT(log.Errors(), testing::IsEmpty());
}

TEST(GyroNonlinearFilterTest, WithoutComingSamplesTheLastAnswerIsHeld) {
  const SyntheticCamera camera;
  Stabilized stabilized(camera, kVideoDevice);
  stabilized.Run(30);
  // Samples end at frame 38, so frames 43 and 44 are both held and their grids must match exactly.
  stabilized.RunWithoutSamples(45);
  std::vector<float> before, held;
  stabilized.grid(43).GetRawData(&before);
  stabilized.grid(44).GetRawData(&held);
  EXPECT_EQ(before, held);
}

TEST(GyroNonlinearFilterTest, MissedSamplesDuringAPanLeaveNoJump) {
  const SyntheticCamera camera(
      [](double t) { return 20 * std::max(0.0, t - 4); });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    stabilized.Run(200);
    // Samples from Run(200) end at frame 208. The next Run hands over the missed ones late, so the
    // filter can work out the turn it missed.
    stabilized.RunWithoutSamples(215);
    stabilized.Run(240);
    // Meanwhile the camera has turned by more than 100 px.
    EXPECT_NEAR(stabilized.Shift(215), stabilized.Shift(199), 30) << device;
    EXPECT_LT(stabilized.ShakeLeft(216, 236), 0.2) << device;
  }
}

TEST(GyroNonlinearFilterTest, SamplesMissingForLongLeaveNoJumpEither) {
  // The phone has turned a little, and swings round when they end.
  const SyntheticCamera camera([](double t) {
    // First 2.1 degrees, from frame 30 on, then 45 degrees from frame 66 to 96. Samples end at
    // frame 68 and begin again at 110, so most of the swing falls into the gap and its size cannot
    // be known.
    return 7 * std::clamp(t - 1, 0.0, 0.3) + 45 * std::clamp(t - 2.2, 0.0, 1.0);
  });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    stabilized.Run(60);
    constexpr int kFirst = 110;
    stabilized.SkipSamples(SyntheticCamera::FrameStartNs(kFirst));
    stabilized.RunWithoutSamples(kFirst);
    stabilized.Run(kFirst + 30);
    for (int frame = kFirst; frame < kFirst + 30; ++frame) {
      EXPECT_NEAR(stabilized.Shift(frame), stabilized.Shift(frame - 1), 40)
          << device << ", " << frame;
    }
  }
}

struct PauseCase {
  const char* name;
  bool has_samples;        // From the pause.
  int num_frames_without;  // Samples, behind it.
};

class PauseTest : public testing::TestWithParam<PauseCase> {};

TEST_P(PauseTest, LeavesNoJump) {
  // The phone has begun to turn by 90 degrees, and goes on meanwhile.
  const SyntheticCamera camera(
      [](double t) { return 45 * std::clamp(t - 1, 0.0, 2.0); });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    stabilized.Run(50);
    // Follows frame 49 by more than three seconds, so the filter must begin anew instead of
    // catching up.
    constexpr int kFirst = 150;
    if (!GetParam().has_samples) {
      stabilized.SkipSamples(SyntheticCamera::FrameStartNs(kFirst) -
                             SyntheticCamera::kGyroStepNs);
    }
    for (int frame = kFirst; frame < kFirst + 10; ++frame) {
      // With one frame to wait, the first after the pause has to be held, and the second brings
      // the samples.
      if (frame >= kFirst + GetParam().num_frames_without) {
        stabilized.Feed(
            SyntheticCamera::FrameStartNs(frame + kFramesAhead + 1));
      }
      stabilized.Process(SyntheticCamera::Metadata(frame));
      // Outputs are numbered without the pause: frame 150 is output 50.
      EXPECT_LT(std::abs(stabilized.Shift(50 + frame - kFirst)), 40)
          << device << " " << frame;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    GyroNonlinearFilter, PauseTest,
    testing::Values(PauseCase{"WithSamples", true, 0},
                    PauseCase{"WithoutSamples", false, 0},
                    PauseCase{"BeforeLateSamples", false, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(GyroNonlinearFilterTest, GoesOnWhereAPhoneStallsForLessThanASecond) {
  const SyntheticCamera camera([](double t) {  // To the side and back.
    return 30 * (std::clamp(t - 1, 0.0, 1.2) - std::clamp(t - 2.2, 0.0, 1.2));
  });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized expected(camera, device);
    expected.Run(100);
    // 28 missing frames put 29 intervals, about 0.97 seconds, between two frames, just short of a
    // pause. The steps for lost frames must then lead to nearly the same place as an undisturbed
    // run.
    for (const int num_missing : {5, 6, 15, 28}) {
      Stabilized stabilized(camera, device);
      stabilized.Run(50);
      for (int frame = 50 + num_missing; frame < 100; ++frame) {
        stabilized.Feed(
            SyntheticCamera::FrameStartNs(frame + kFramesAhead + 1));
        stabilized.Process(SyntheticCamera::Metadata(frame));
        EXPECT_NEAR(stabilized.LastShift(), expected.Shift(frame), 20)
            << device << ", " << frame << " after " << num_missing;
      }
    }
  }
}

TEST(GyroNonlinearFilterTest, BlurDuringAStallSpoilsNothing) {
  const SyntheticCamera camera(
      [](double t) { return 100 * t + 2 * std::sin(2 * M_PI * 4 * t); });
  Stabilized stabilized(camera, kVideoDevice);
  stabilized.Run(50);
  for (int frame = 78; frame < 90; ++frame) {
    stabilized.Feed(SyntheticCamera::FrameStartNs(frame + kFramesAhead + 1));
    stabilized.Process(SyntheticCamera::Metadata(frame));
    EXPECT_LT(std::abs(stabilized.LastShift()), 200) << frame;
  }
}

TEST(GyroNonlinearFilterTest, LostFramesLeaveNoJumpInAPan) {
  // In a slow pan, the virtual camera follows only partly.
  for (const double speed : {10, 24}) {
    const SyntheticCamera camera([speed](double t) { return speed * t; });
    for (const Device device : {kVideoDevice, k4kVideoDevice}) {
      Stabilized expected(camera, device);
      expected.Run(121);
      // One lost frame or three, as frame 79 was the last.
      for (const int next : {81, 83}) {
        Stabilized disturbed(camera, device);
        disturbed.Run(80);
        // All samples are there beforehand, so that just the frames are missing.
        disturbed.Feed(SyntheticCamera::FrameStartNs(120 + kFramesAhead));
        double last_offset = 0;
        for (int frame = next; frame < 120; ++frame) {
          disturbed.Process(SyntheticCamera::Metadata(frame));
          const double offset = disturbed.LastShift() - expected.Shift(frame);
          // The output may drift from the undisturbed run by up to 5 pixels a frame, but not leap.
          // last_offset starts at 0, so the first frame after the gap is checked, too.
          EXPECT_NEAR(offset, last_offset, 5)
              << speed << " on " << device << ", " << frame;
          last_offset = offset;
        }
      }
    }
  }
}

// As hosts may ask for it again.
TEST(GyroNonlinearFilterTest, AFrameThatComesTwiceGetsTheSameOutput) {
  const SyntheticCamera camera(
      [](double t) { return 20 * std::max(0.0, t - 1); });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized twice(camera, device), once(camera, device);
    once.Run(62);
    twice.Run(60);
    // 59 repeats the last frame of Run, 60 comes twice in a row, and 61 shows that the repeats
    // left no trace.
    for (const int frame : {59, 60, 60, 61}) {
      twice.Feed(SyntheticCamera::FrameStartNs(frame + kFramesAhead + 1));
      twice.Process(SyntheticCamera::Metadata(frame));
      // Repeats put the outputs of twice ahead of the frame numbers, hence LastShift. Equality is
      // exact because a repeat returns the stored output.
      EXPECT_EQ(twice.LastShift(), once.Shift(frame))
          << device << ", " << frame;
    }
  }
}

// A camera opens before the first samples come.
TEST(GyroNonlinearFilterTest, NothingIsHeldFromBeforeAPause) {
  const SyntheticCamera camera(
      [](double t) { return 20 * std::max(0.0, t - 1); });
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    Stabilized stabilized(camera, device);
    stabilized.Run(60);
    // The output must be shifted before the pause, or the 0 below would prove nothing.
    EXPECT_GT(std::abs(stabilized.LastShift()), 10) << device;
    // Much later and without samples: BeginAnew resets the grid to the identity, and the hold
    // shows just that.
    EXPECT_TRUE(stabilized.Process(SyntheticCamera::Metadata(1000)));
    EXPECT_EQ(stabilized.LastShift(), 0) << device;
  }
}

TEST(GyroNonlinearFilterTest, FullStrengthTakesASecondToReturn) {
  const SyntheticCamera camera;
  Stabilized stabilized(camera, kVideoDevice);
  stabilized.Run(100);
  stabilized.RunWithoutSamples(115);
  stabilized.Run(202);
  // Samples are back at frame 115. Shortly afterwards some shake must still show; a good second
  // later, from frame 150, the usual bound holds again.
  EXPECT_GT(stabilized.ShakeLeft(116, 140), 0.05);
  EXPECT_LT(stabilized.ShakeLeft(150, 200), 0.02);
}

TEST(GyroNonlinearFilterTest, StrengthDecidesHowMuchShakeStays) {
  const SyntheticCamera camera;
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    // Starts with the bound for full strength. Strength 0.5 must then leave more than 0.12, and
    // strength 0 over 0.1 more than 0.5 did.
    double less = 0.02;
    for (const float strength : {0.5f, 0.0f}) {
      Stabilized stabilized(camera, device);
      stabilized.filter().set_stabilization_strength(strength);
      stabilized.Run(241);
      const double shake = stabilized.ShakeLeft(90, 239);
      EXPECT_GT(shake, less + 0.1) << device << " at " << strength;
      less = shake;
    }
  }
}

// A still picture of blurred frames looks worse than one that moves with them.
TEST(GyroNonlinearFilterTest, BlurredFramesMayMove) {
  const SyntheticCamera camera;
  // The pointer to member picks one setting, and the rest stays as the device has it. An exposure
  // of 30 ms takes up most of a frame's 33 ms, which makes for strong blur.
  const auto shake = [&camera](Device device,
                               bool MotionFilteringParams::*setting, bool on) {
    MotionFilteringParams params = GetMotionFilteringParams(device);
    params.*setting = on;
    Stabilized stabilized(camera, params);
    stabilized.Run(241, /*exposure_ns=*/30000000);
    return stabilized.ShakeLeft(90, 239);
  };
  for (const auto& [device, setting] :
       {std::pair(kVideoDevice,
                  &MotionFilteringParams::motion_blur_smoothness_reduction),
        std::pair(k4kVideoDevice,
                  &MotionFilteringParams::exposure_smoothness_reduction)}) {
    EXPECT_LT(shake(device, setting, false), 0.02) << device;
    EXPECT_GT(shake(device, setting, true), 0.05) << device;
  }
}

struct Walk {
  // Half the swing: the angle goes from -degrees to +degrees.
  double degrees;
  int64_t exposure_ns;
  float strength;
};

// How many pixels the view of somebody who walks still sways, of 52 a degree.
double SwayLeftAt(const FilmSpeed& speed, Device device, const Walk& walk) {
  const SyntheticCamera camera(
      [&](double t) { return walk.degrees * std::sin(2 * M_PI * 2.3 * t); },
      speed);
  Stabilized stabilized(camera, device);
  stabilized.filter().set_stabilization_strength(walk.strength);
  double left = SyntheticCamera::kWidth, right = 0;
  // Five seconds at any speed, of which the first two are left to settle.
  for (int frame = 0; frame < 5 * speed.frames_per_second; ++frame) {
    FrameMetadata metadata = SyntheticCamera::Metadata(frame, speed);
    metadata.exposure_time_ns = walk.exposure_ns;
    // A fixed time and not a number of frames, since the look-ahead is a time as well: 0.3 seconds
    // are 9 frames at 30 a second, but 72 at 240.
    stabilized.Feed(metadata.gyro_timestamp_ns + 300000000);
    stabilized.Process(metadata);
    if (frame < 2 * speed.frames_per_second) continue;
    // Follows one fixed direction through the video. The distance between its leftmost and
    // rightmost place is the sway that is left.
    const double x =
        stabilized.Warp(camera.PixelOf({0, 0, 1}, frame), frame).x();
    left = std::min(left, x);
    right = std::max(right, x);
  }
  return right - left;
}

TEST(GyroNonlinearFilterTest, FasterVideosAreAsSteady) {
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    for (const Walk& walk : {Walk{1.5, 10000000, 1},
                             {1.5, 10000000, 0.8f},  // Before a recording.
                             {2, 1000000, 1}}) {     // In the sun.
      const double usual = SwayLeftAt({30, 15000000}, device, walk);
      for (const FilmSpeed& speed :
           {FilmSpeed{60, 15000000}, {120, 7000000}, {240, 3500000}}) {
        EXPECT_LT(SwayLeftAt(speed, device, walk), 1.1 * usual)
            << device << " at " << speed.frames_per_second << ", "
            << walk.degrees << " degrees";
      }
    }
  }
}

TEST(GyroNonlinearFilterTest, TheOffsetMethodStabilisesToo) {
  MotionFilteringParams params = GetMotionFilteringParams(k4kVideoDevice);
  params.gyro_nonlinear_method = kAdjustOffset;
  const SyntheticCamera camera;
  Stabilized stabilized(camera, params);
  stabilized.Run(241);
  EXPECT_LT(stabilized.ShakeLeft(90, 239), 0.05);
}

TEST(GyroNonlinearFilterTest, FramesWithImpossibleTimesAreHeldToo) {
  const SyntheticCamera camera;
  Stabilized stabilized(camera, k4kVideoDevice);
  stabilized.Run(30);
  constexpr int64_t kLargest = std::numeric_limits<int64_t>::max();
  for (int64_t FrameMetadata::*field :
       {&FrameMetadata::gyro_timestamp_ns, &FrameMetadata::exposure_time_ns,
        &FrameMetadata::readout_duration_ns,
        &FrameMetadata::lens_offset_timestamp_ns}) {
    for (const int64_t value : {kLargest, -kLargest}) {
      FrameMetadata metadata = SyntheticCamera::Metadata(30);
      metadata.*field = value;
      base::LogCapture log;
      EXPECT_TRUE(stabilized.Process(metadata));
      // A single error shows that the frame was turned away at once. As such times are not stored,
      // the eighth of these frames is treated like the first.
      EXPECT_EQ(log.Errors().size(), 1u);
    }
  }
}

// A camera that turns steadily about y, without any shake.
void Turn(float radians_per_second, int num_frames, GyroNonlinearFilter* filter,
          HomographyTransform* compensation, VertexGrid* grid) {
  GyroQueue gyro;
  LensOffsetQueue lens;
  FrameMetadata metadata;
  metadata.focal_ratio = metadata.lock_focal_ratio = 1.4f;
  metadata.crop_window_width = 4032;
  metadata.crop_window_height = 3024;
  metadata.readout_duration_ns = 20000000;
  GyroSample sample;
  sample.y = radians_per_second;
  for (int frame = 0; frame < num_frames; ++frame) {
    metadata.frame_index = frame;
    metadata.gyro_timestamp_ns = frame * kFrameIntervalNs;
    // Samples go one interval of 33 ms past the start of the frame, enough for its readout of 20
    // ms.
    for (; sample.timestamp < metadata.gyro_timestamp_ns + kFrameIntervalNs;
         sample.timestamp += SyntheticCamera::kGyroStepNs) {
      gyro.ProcessAndEnqueGyro(sample, 0);
    }
    ASSERT_TRUE(filter->Filter(metadata, gyro, lens, compensation, grid));
  }
}

TEST(GyroNonlinearFilterTest, AStillCameraSeesNoChange) {
  GyroNonlinearFilter filter(640, 480, GetMotionFilteringParams(kGyroDevice),
                             CameraInfo());
  HomographyTransform compensation;
  VertexGrid grid(12, 12);
  Turn(0, 20, &filter, &compensation, &grid);
  // Only the crop of 0.1 a side is made good.
  EXPECT_FLOAT_EQ(filter.zoom_factor(), 1.25f);
  const float zoomed[] = {1.25f, 0, 0, 0, 1.25f, 0, 0, 0, 1};
  for (int i = 0; i < 9; ++i)
    EXPECT_NEAR(compensation[i], zoomed[i], 1e-4) << i;
  // Around the middle, 0 moves to 0.5 - 0.5 * 1.25 = -0.125 and 1 to 0.5 + 0.5 * 1.25 = 1.125.
  EXPECT_NEAR(grid.GetVertex(0, 11).warped_x, -0.125f, 1e-4);
  EXPECT_NEAR(grid.GetVertex(0, 11).warped_y, 1.125f, 1e-4);
}

TEST(GyroNonlinearFilterTest, ASlowTurnTakesTheVirtualCameraAlong) {
  const auto shift = [](bool toward_real_pose) {
    MotionFilteringParams params = GetMotionFilteringParams(kGyroDevice);
    params.enable_toward_real_pose = toward_real_pose;
    GyroNonlinearFilter filter(640, 480, params, CameraInfo());
    HomographyTransform compensation;
    VertexGrid grid(12, 12);
    // 60 frames at 0.05 radians a second turn the camera by about 0.1 radians. The farther the
    // virtual camera stays behind, the larger the sideways shift in entry 2.
    Turn(0.05f, 60, &filter, &compensation, &grid);
    return std::abs(compensation[2]);
  };
  EXPECT_LT(shift(true), 0.7f * shift(false));
}

TEST(GyroNonlinearFilterTest, AHoldCanFadeToTheIdentity) {
  MotionFilteringParams params = GetMotionFilteringParams(k4kVideoDevice);
  params.gyro_nonlinear_recovery_method = kFadeWhileHolding;
  const SyntheticCamera camera(
      [](double t) { return 200 * std::clamp(t - 0.5, 0.0, 0.3); });
  GyroNonlinearFilter filter(SyntheticCamera::kWidth, SyntheticCamera::kHeight,
                             params, CameraInfo());
  GyroQueue gyro;
  LensOffsetQueue lens;
  for (int i = 0; i < 150; ++i) {
    gyro.ProcessAndEnqueGyro(camera.Gyro(i), 0);
    lens.Enqueue(camera.LensOffset(i), {1, 1, 0});
  }
  const auto distance_from_identity = [](const HomographyTransform& transform) {
    float sum = 0;
    for (int i = 0; i < 9; ++i) {
      // Entries can be compared, since the filter scales its transforms to a last entry of 1.
      sum += std::abs(transform[i] - HomographyTransform()[i]);
    }
    return sum;
  };
  HomographyTransform compensation;
  VertexGrid grid(12, 12);
  std::vector<float> distances;
  for (int frame = 0; frame < 40; ++frame) {
    ASSERT_TRUE(filter.Filter(SyntheticCamera::Metadata(frame), gyro, lens,
                              &compensation, &grid));
    distances.push_back(distance_from_identity(compensation));
  }
  // Samples end during the swing, at about frame 20.
  EXPECT_GT(distances[19], 0.05f);
  EXPECT_LT(distances[39], 1e-4f);
  // Read backwards from frame 39 to 21, distances must not fall, so the fade does not turn back.
  // The - 21 leaves out frames 0 to 20, which come before it.
  EXPECT_TRUE(std::is_sorted(distances.rbegin(), distances.rend() - 21));

  // Then it begins anew at the real orientation, however far that has turned.
  for (int i = 150; i < 350; ++i) {
    gyro.ProcessAndEnqueGyro(camera.Gyro(i), 0);
    lens.Enqueue(camera.LensOffset(i), {1, 1, 0});
  }
  // The fade has ended, so EndHold sets reinitialize_ and this one frame is enough to start at the
  // identity.
  ASSERT_TRUE(filter.Filter(SyntheticCamera::Metadata(40), gyro, lens,
                            &compensation, &grid));
  EXPECT_LT(distance_from_identity(compensation), 1e-4f);
}

TEST(GyroNonlinearFilterTest, OtherMethodsAreRefused) {
  GyroNonlinearFilter filter(640, 480, GetMotionFilteringParams(kUntunedDevice),
                             CameraInfo());
  base::LogCapture log;
  HomographyTransform compensation;
  // Refused before the metadata is looked at, so empty arguments will do.
  EXPECT_FALSE(filter.Filter(FrameMetadata(), GyroQueue(), LensOffsetQueue(),
                             &compensation, nullptr));
  EXPECT_THAT(log.Errors(),
              testing::ElementsAre("Not implemented for method: 0"));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
