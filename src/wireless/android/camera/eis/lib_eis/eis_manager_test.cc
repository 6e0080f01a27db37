/*
 * Feeds EisManager the gyro samples, lens offsets and frame metadata of a synthetic camera and
 * checks the compensation it hands back through its callback. The fixture puts lens samples and
 * frame metadata on one shifted clock, so a manager that mixed the lens clock with the gyro clock
 * would be two seconds off. Many tests run two managers side by side, one fed in a plain way and
 * one under the condition being tested, and compare their results frame by frame. Others read the
 * captured log, since a wait that timed out or a fall back to cropping shows up there.
 */
#include "wireless/android/camera/eis/lib_eis/eis_manager.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <functional>
#include <thread>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/evaluation/moving_texture.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using ::testing::Contains;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::FloatNear;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::Pointwise;
using ::testing::Truly;

constexpr int kWidth = SyntheticCamera::kWidth;
constexpr int kHeight = SyntheticCamera::kHeight;
// The lens reports on a clock of its own.
constexpr int64_t kLensClockOffsetNs = -2000000000;

// One OnResult call, copied out so that it can be compared after the callback has returned. A
// frame refused because the manager is busy leaves compensation empty and mesh_size 0.
struct Result {
  int64_t frame_id;
  std::vector<float> compensation;
  int mesh_size;
};

// Keeps what the manager reports in the order of the calls, so tests can check the sequence as
// well as the values. It takes no lock, and the tests call ProcessFrame from the test's own thread
// only.
class Recorder : public EisManager::EisCallbackBase {
 public:
  void OnMotionEstimated(int64_t, const HomographyTransform& motion) override {
    motion_ = motion;
    // The hook is taken out before it runs, so it fires once. Without that, a hook that calls
    // ProcessFrame again could be entered a second time from within itself.
    if (on_motion_estimated) std::exchange(on_motion_estimated, nullptr)();
  }
  void OnResult(int64_t frame_id, const HomographyTransform& compensation,
                const VertexGrid& mesh) override {
    const auto values = compensation.Values();
    results.push_back({frame_id,
                       {values.begin(), values.end()},
                       static_cast<int>(mesh.num_cols() * mesh.num_rows())});
  }
  void OnFrameDone(int64_t frame_id, const EisManager::Luma&) override {
    done.push_back(frame_id);
  }

  const HomographyTransform& motion() const { return motion_; }

  std::function<void()> on_motion_estimated;
  std::vector<Result> results;
  std::vector<int64_t> done;

 private:
  HomographyTransform motion_;
};

class EisManagerTest : public testing::Test {
 protected:
  // Sends the samples from first_sample up to but not including last_sample, so Feed(0, 20)
  // followed by Feed(20, 40) leaves no gap and repeats nothing. Each gyro sample goes in just
  // before the lens sample of the same index.
  void Feed(EisManager* manager, int first_sample, int last_sample) {
    for (int i = first_sample; i < last_sample; ++i) {
      manager->AddGyroSample(camera_.Gyro(i));
      LensOffsetSample offset = camera_.LensOffset(i);
      offset.timestamp += kLensClockOffsetNs;
      manager->AddLensOffsetSample(offset);
    }
  }

  // Moves the lens timestamp by the same amount as Feed moves the samples, so the two agree. Tests
  // that want a lens clock that matches nothing take SyntheticCamera::Metadata directly.
  static FrameMetadata Metadata(int frame) {
    FrameMetadata metadata = SyntheticCamera::Metadata(frame);
    metadata.lens_offset_timestamp_ns += kLensClockOffsetNs;
    return metadata;
  }

  // Passes an empty image, which will do for the tests driven by samples. With the default timeout
  // of 0, whatever the frame needs has to be fed before the call.
  static void Process(EisManager* manager, const FrameMetadata& metadata,
                      int64_t timeout_ms = 0) {
    manager->ProcessFrame(EisManager::Luma(), metadata, true, timeout_ms);
  }

  const SyntheticCamera camera_;
  Recorder recorder_;
};

// The first manager gets complete metadata. The second gets a focal ratio of 0 and timestamps 5 ms
// late, and has to make up for both from its CameraInfo: default_focal_ratio supplies the 1.4, and
// timestamp_offset_us takes the delay away again.
TEST_F(EisManagerTest, CompletesWhatFramesDoNotSay) {
  CameraInfo plain, particular;
  particular.default_focal_ratio = 1.4f;
  particular.timestamp_offset_us = 5000;
  EisManager expected(plain, kWidth, kHeight, {},
                      GetMotionFilteringParams(k4kVideoDevice), &recorder_);
  Recorder recorder;
  EisManager manager(particular, kWidth, kHeight, {},
                     GetMotionFilteringParams(k4kVideoDevice), &recorder);
  Feed(&expected, 0, 400);
  Feed(&manager, 0, 400);
  for (int frame = 0; frame < 30; ++frame) {
    FrameMetadata metadata = Metadata(frame);
    metadata.focal_ratio = metadata.lock_focal_ratio = 1.4f;
    Process(&expected, metadata);
    metadata.focal_ratio = metadata.lock_focal_ratio = 0;
    // 5000000 ns is the 5000 us of timestamp_offset_us; the two fields differ in unit and must be
    // changed together.
    metadata.gyro_timestamp_ns += 5000000;
    metadata.lens_offset_timestamp_ns += 5000000;
    metadata.frame_index = 100 + frame;
    Process(&manager, metadata);
  }
  // Shows that the compensation varies over the frames; otherwise the equality below would also
  // hold for two managers that always give the same answer.
  EXPECT_NE(recorder_.results[29].compensation,
            recorder_.results[0].compensation);
  EXPECT_EQ(recorder.results[29].compensation,
            recorder_.results[29].compensation);
  // The reported id is the frame_index of the metadata and not a count of the calls, which would
  // start at 0.
  EXPECT_EQ(recorder.results[0].frame_id, 100);
}

TEST_F(EisManagerTest, AnswersAtOnceWhileBusy) {
  EisManager manager(CameraInfo(), kWidth, kHeight, {},
                     GetMotionFilteringParams(kVideoDevice), &recorder_);
  // Runs inside the ProcessFrame call of frame 1, so frame 2 arrives on the same thread while that
  // call is still going on. A manager that waited here for its own work to end would hang.
  recorder_.on_motion_estimated = [&] { Process(&manager, Metadata(2)); };
  base::LogCapture log;
  Process(&manager, Metadata(1));
  EXPECT_THAT(log.Errors(),
              Contains("EisManager is still busy with other jobs"));
  // Ends the test on a wrong count, because the lines below index both results.
  ASSERT_EQ(recorder_.results.size(), 2u);
  // Frame 2 is answered first, from within the call for frame 1, and with nothing to apply. It
  // still gets both OnResult and OnFrameDone, so a host that waits for either is not left hanging.
  EXPECT_EQ(recorder_.results[0].frame_id, 2);
  EXPECT_THAT(recorder_.results[0].compensation, IsEmpty());
  EXPECT_EQ(recorder_.results[0].mesh_size, 0);
  EXPECT_EQ(recorder_.results[1].frame_id, 1);
  EXPECT_EQ(recorder_.results[1].mesh_size, 144);
  EXPECT_THAT(recorder_.done, ElementsAre(2, 1));
}

TEST_F(EisManagerTest, OnlyCropsWhatItCannotStabilise) {
  EisManager manager(CameraInfo(), kWidth, kHeight, {},
                     GetMotionFilteringParams(kGyroDevice), &recorder_);
  Feed(&manager, 0, 100);
  // A wrong host may say so, and must not end the camera's process.
  constexpr char kNotPart[] = "is not part of the active array";
  const std::pair<common::Vector2_32i, const char*> impossible_crops[] = {
      {{5000, 2272}, "frame crop width must be <= active array width"},
      {{4032, 3025}, kNotPart},
      {{0, 0}, kNotPart},
      {{-100, 100}, kNotPart}};
  // One manager goes through all the crops, so an error in one round must not keep the next from
  // being reported in its turn.
  for (const auto& [crop, error] : impossible_crops) {
    SCOPED_TRACE(crop);
    // A new capture for each round, so ElementsAre sees the one error and the one warning of this
    // crop alone.
    base::LogCapture log;
    manager.SetCropRegionSize(crop.x(), crop.y());
    Process(&manager, Metadata(1));
    EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr(error)));
    EXPECT_THAT(
        log.Warnings(),
        ElementsAre("Error in applying motion filter. Using crop only."));
    // A plain scale of 1.25 in x and y, with no shift, rotation or perspective: the crop margin
    // without any stabilisation.
    EXPECT_THAT(recorder_.results.back().compensation,
                Pointwise(FloatNear(1e-6f),
                          {1.25f, 0.f, 0.f, 0.f, 1.25f, 0.f, 0.f, 0.f, 1.f}));
  }
}

TEST_F(EisManagerTest, AlwaysAnswersWithNumbers) {
  EisManager manager(CameraInfo(), kWidth, kHeight, {},
                     GetMotionFilteringParams(k4kVideoDevice), &recorder_);
  Feed(&manager, 0, 20);
  LensOffsetSample far_away = camera_.LensOffset(20);
  far_away.timestamp += kLensClockOffsetNs;
  // Close to the largest float, about 3.4e38, so multiplying it by as little as 1.2 gives
  // infinity, and a difference of two infinities is not a number.
  far_away.x = 3e38f;
  manager.AddLensOffsetSample(far_away);
  // Starts at 20 again, so a normal sample with the timestamp of the extreme one follows it.
  Feed(&manager, 20, 40);
  for (int frame = 0; frame < 3; ++frame) Process(&manager, Metadata(frame));
  for (const Result& result : recorder_.results) {
    // isfinite rejects infinities as well as NaN.
    EXPECT_THAT(result.compensation,
                Each(Truly([](float value) { return std::isfinite(value); })));
  }
}

TEST_F(EisManagerTest, WaitsForSamplesOnBothClocks) {
  // Captures from before the first frame to the end of the test, so the last check also covers the
  // log of the frames that were served in time.
  base::LogCapture log;
  EisManager manager(CameraInfo(), kWidth, kHeight, {},
                     GetMotionFilteringParams(kVideoDevice), &recorder_);
  // One thread sends each frame's samples late, another wants them at once.
  std::thread host([&] {
    for (int i = 0; i < 100; i += 4) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
      Feed(&manager, i, i + 4);
    }
  });
  // The 10 seconds are far more than the host needs for its 25 batches, so a timeout means that
  // the manager missed samples that had arrived.
  for (int frame = 0; frame < 3; ++frame) {
    Process(&manager, Metadata(frame), 10000);
  }
  // Must come before the last Process call, which relies on no more samples coming in, and before
  // the log is read.
  host.join();
  EXPECT_THAT(log.Infos(), IsEmpty());     // No wait timed out,
  EXPECT_THAT(log.Warnings(), IsEmpty());  // and nothing was only cropped.

  // Without samples, the second wait only gets what the first has left.
  Process(&manager, Metadata(20), 50);
  // The wait for gyro samples uses up the 50 ms and is reported by the name of its queue. The
  // second message must name a different timeout, which shows that both waits share one budget and
  // a frame is not held up for twice the time asked for.
  EXPECT_THAT(log.Infos(),
              ElementsAre(HasSubstr("GyroQueue"),
                          Not(HasSubstr("timeout in 50 milliseconds"))));
}

TEST_F(EisManagerTest, WaitsForNoLensThatNeverMovesOrHasStopped) {
  // With 0 the lens never reports, as Feed then does nothing; with 30 it stops after sample 29.
  // The gyro goes on to sample 399 in both cases, so only the lens could make the manager wait.
  for (const int num_reports : {0, 30}) {
    EisManager manager(CameraInfo(), kWidth, kHeight, {},
                       GetMotionFilteringParams(kVideoDevice), &recorder_);
    Feed(&manager, 0, num_reports);
    for (int i = num_reports; i < 400; ++i) {
      manager.AddGyroSample(camera_.Gyro(i));
    }
    // Made after the feeding, so it holds only what processing the frame logs.
    const base::LogCapture log;
    Process(&manager, Metadata(40), 50);
    EXPECT_THAT(log.Infos(), IsEmpty()) << num_reports;
  }
}

TEST_F(EisManagerTest, LensOnAnUnknownClockCountsAsAtRest) {
  Recorder recorder;
  EisManager manager(CameraInfo(), kWidth, kHeight, {},
                     GetMotionFilteringParams(kVideoDevice), &recorder);
  EisManager lensless(CameraInfo(), kWidth, kHeight, {},
                      GetMotionFilteringParams(kVideoDevice), &recorder_);
  Feed(&manager, 0, 100);
  for (int i = 0; i < 100; ++i) lensless.AddGyroSample(camera_.Gyro(i));
  for (int frame = 0; frame < 3; ++frame) {
    // The lens timestamp in this metadata is not shifted, so it lies 2 s after the samples that
    // Feed sent for the same moment. The gyro timestamps still match.
    Process(&manager, SyntheticCamera::Metadata(frame));
    Process(&lensless, SyntheticCamera::Metadata(frame));
    // Exact equality: the unusable lens samples must have no effect at all, as if none had been
    // sent.
    EXPECT_EQ(recorder.results[frame].compensation,
              recorder_.results[frame].compensation);
  }
}

TEST_F(EisManagerTest, LensThatComesToRestAndFallsSilentStaysWhereItWas) {
  constexpr int kAtRest = 50, kSilent = 60;
  // Runs without exposure as well as with the camera's own, since the time of exposure may decide
  // which lens samples a frame reads.
  for (const int64_t exposure_ns : {int64_t{0}, SyntheticCamera::kExposureNs}) {
    Recorder expected, recorder;
    EisManager reporting(CameraInfo(), kWidth, kHeight, {},
                         GetMotionFilteringParams(kVideoDevice), &expected);
    EisManager silent(CameraInfo(), kWidth, kHeight, {},
                      GetMotionFilteringParams(kVideoDevice), &recorder);
    for (int i = 0; i < 500; ++i) {
      // The position stops changing at sample 50 while time goes on: sample 200 has the position
      // of sample 50 and its own timestamp, which the next line puts in.
      LensOffsetSample offset = camera_.LensOffset(std::min(i, kAtRest));
      offset.timestamp = camera_.LensOffset(i).timestamp + kLensClockOffsetNs;
      reporting.AddGyroSample(camera_.Gyro(i));
      reporting.AddLensOffsetSample(offset);
      silent.AddGyroSample(camera_.Gyro(i));
      // The silent lens still sends samples 50 to 59, ten at the same position, before it stops.
      // From then on its last position has to stand in for the reports that the other manager
      // keeps getting.
      if (i < kSilent) silent.AddLensOffsetSample(offset);
    }
    for (int frame = 0; frame < 60; ++frame) {
      FrameMetadata metadata = Metadata(frame);
      metadata.exposure_time_ns = exposure_ns;
      Process(&reporting, metadata);
      Process(&silent, metadata);
      EXPECT_THAT(
          recorder.results[frame].compensation,
          Pointwise(FloatNear(1e-3f), expected.results[frame].compensation))
          << frame << " with an exposure of " << exposure_ns << " ns";
    }
  }
}

// The next sample comes when somebody waits for it.
TEST_F(EisManagerTest, WaitsForAllThatItReads) {
  // The first manager has all its samples before the first frame, the second gets about one per
  // millisecond while it is being asked. Their results agree only if the second waits for the last
  // sample that it reads; had it gone ahead too early, it would have worked with less. A longer
  // readout makes a frame reach further in time, so several durations are tried for each device.
  for (const Device device : {kVideoDevice, k4kVideoDevice}) {
    for (const int64_t readout_ms : {0, 1, 4, 7, 12}) {
      SCOPED_TRACE(testing::Message() << device << ", " << readout_ms << " ms");
      Recorder prompt, just_in_time;
      EisManager expected(CameraInfo(), kWidth, kHeight, {},
                          GetMotionFilteringParams(device), &prompt);
      EisManager manager(CameraInfo(), kWidth, kHeight, {},
                         GetMotionFilteringParams(device), &just_in_time);
      Feed(&expected, 0, 200);
      // Read by the host thread and written by this one, hence atomic.
      std::atomic<bool> done = false;
      base::LogCapture log;
      std::thread host([&] {
        // Goes on until the last frame is through rather than to a fixed count, so a wait cannot
        // run dry however late the samples are that it asks for.
        for (int i = 0; !done; ++i) {
          Feed(&manager, i, i + 1);
          std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
      });
      for (int frame = 0; frame < 15; ++frame) {
        FrameMetadata metadata = Metadata(frame);
        metadata.readout_duration_ns = readout_ms * 1000000;
        Process(&expected, metadata);
        Process(&manager, metadata, 10000);
        EXPECT_THAT(
            just_in_time.results.back().compensation,
            Pointwise(FloatNear(1e-3f), prompt.results.back().compensation))
            << frame;
      }
      // Has to be set before join, since the host loop ends only when it sees this.
      done = true;
      host.join();
      EXPECT_THAT(log.Errors(), IsEmpty());
      EXPECT_THAT(log.Infos(), IsEmpty());
    }
  }
}

TEST_F(EisManagerTest, SteadiesFramesWithoutALookAhead) {
  EisManager manager({}, kWidth, kHeight, {},
                     GetMotionFilteringParams(kVideoDevice), &recorder_);
  const base::LogCapture log;
  int num_sent = 0;
  for (int frame = 0; frame < 30; ++frame) {
    // When a frame is processed, the samples up to the start of the second frame after it have
    // been sent and no later ones. For frame 0 these are the samples before the start of frame 2.
    const int64_t sent_until_ns = SyntheticCamera::FrameStartNs(frame + 2);
    // num_sent carries over from frame to frame, so each sample is sent once and in order.
    for (; SyntheticCamera::SampleTimeNs(num_sent) < sent_until_ns;
         ++num_sent) {
      Feed(&manager, num_sent, num_sent + 1);
    }
    Process(&manager, Metadata(frame));
    // Checked after each frame, as holding for a single frame would already show as a jerk.
    EXPECT_FALSE(manager.motion_filter()->IsHolding()) << frame;
  }
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST_F(EisManagerTest, PansSmoothlyAlongACurve) {
  EisManager manager({}, kWidth, kHeight, {},
                     GetMotionFilteringParams(kVideoDevice), &recorder_);
  for (int i = 0; i < 1100; ++i) {
    // The speed stays at 0.1 while its direction turns by 0.004 radians per sample. Over 1100
    // samples this is 4.4 radians, so both axes change sign along the way.
    const float direction = 0.004f * static_cast<float>(i);
    GyroSample sample;
    sample.x = 0.1f * std::cos(direction);
    sample.y = 0.1f * std::sin(direction);
    sample.timestamp = SyntheticCamera::SampleTimeNs(i);
    manager.AddGyroSample(sample);
  }
  for (int frame = 0; frame < 150; ++frame) Process(&manager, Metadata(frame));
  // Reads back to frame - 2, so frames 0 to 29 are left out as the time that the filter needs to
  // settle.
  for (int frame = 32; frame < 150; ++frame) {
    // The nine values are stored row by row, so 2 and 5 are the shifts in x and y.
    for (const int shift : {2, 5}) {
      const auto at = [&](int n) {
        return recorder_.results[n].compensation[shift];
      };
      // Compares two successive steps, that is, the change in speed. A steady pan passes however
      // fast it is, while a jump or a stop between frames does not.
      EXPECT_NEAR(at(frame) - at(frame - 1), at(frame - 1) - at(frame - 2),
                  2e-4)
          << frame;
    }
  }
}

TEST_F(EisManagerTest, StabilisesByTheImages) {
  constexpr int kFrameWidth = 640, kFrameHeight = 360;
  vision::evaluation::MovingTexture video(kFrameWidth, kFrameHeight, 3);
  MotionFilteringParams params = GetMotionFilteringParams(kImageMotionDevice);
  // Locked to the first image, the compensation has to undo all the motion since then, which gives
  // a result that can be worked out independently.
  params.method = kLockFirstImage;
  EisManager manager(CameraInfo(), kFrameWidth, kFrameHeight, {}, params,
                     &recorder_);
  HomographyTransform all_motion;
  for (auto& image : video.frames) {
    const EisManager::Luma luma(image.Row(0), kFrameWidth, kFrameHeight,
                                image.WidthStep());
    // No samples are fed and each frame gets the same metadata, so the motion can only come from
    // the images.
    manager.ProcessFrame(luma, Metadata(0), false, 0);
    // Later motions are multiplied from the left: after three frames the product is m2 * m1 * m0,
    // where m0 is the identity since the first frame has no predecessor.
    all_motion.PreMultiply(recorder_.motion());
  }
  HomographyTransform expected;
  all_motion.Inverse(&expected);
  // Makes sure that the video has moved; with no motion found, two identities would compare equal
  // below.
  EXPECT_GT(std::abs(expected[2]) + std::abs(expected[5]), 0.01f);
  EXPECT_THAT(recorder_.results.back().compensation,
              Pointwise(FloatNear(1e-5f), expected.Values()));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
