// Films for a while, or a whole day, with nodes of the finished library whose
// host is careless: numbers leap, frames and samples get lost, cameras stop and
// go on. Links none of its units. Film for longer than usual with
//
//   long_run_careless_day_test 24    # Hours of video.
//   long_run_careless_day_test 24 1  # Another day.

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/careless_host/camera_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace {

// Set by the log function below and read by FilmFrame(), which then replaces the node. Atomic, so
// the line may be logged from another thread than the test's.
std::atomic<bool> has_given_up{false};

}  // namespace

// Stands in for the phone's log.
extern "C" int __android_log_write(int /*priority*/, const char* /*tag*/,
                                   const char* text) {
  // From here on, a selfie node only crops.
  if (std::string_view(text).find("Too many ") != std::string_view::npos) {
    has_given_up = true;
  }
  return 1;
}

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Length of the film in its own time, pauses included: 0.05 hours are 180 s. main() may overwrite
// both values before the tests run.
double hours = 0.05;
// Seeds the random generators, so the same day brings the same events again.
int day = 7;

constexpr double kPi = 3.14159265358979;
constexpr int64_t kMillisecond = 1000000;
constexpr int64_t kSampleStepNs = 5 * kMillisecond;
constexpr int64_t kExposureNs = 10 * kMillisecond;
constexpr int64_t kReadoutNs = 15 * kMillisecond;
// By width, for small angles.
constexpr double kPixelsPerRadian = 4.38 / 6.17;

struct Direction {
  double x = 0, y = 0;
};
Direction operator-(const Direction& a, const Direction& b) {
  return {a.x - b.x, a.y - b.y};
}
double Length(const Direction& d) { return std::hypot(d.x, d.y); }

// A phone in a shaking hand that often pans, by up to 60 degrees a second.
// Directions say by how much of the picture's width a thing has moved in it.
class Phone {
 public:
  // In radians per second.
  static Direction RateAt(int64_t sample) {
    // The hand shakes 5 times a second sideways and 4 times up and down; the pan only adds to x.
    // Both the gyro samples in Send() and the true path in DirectionAt() come from here, so they
    // agree.
    const double t = static_cast<double>(sample * kSampleStepNs) * 1e-9;
    return {PanAt(sample * kSampleStepNs) + 0.12 * std::sin(2 * kPi * 5 * t),
            0.08 * std::sin(2 * kPi * 4 * t)};
  }
  static double PanAt(int64_t time_ns) {
    // One wave takes 19 s. Where its size is below 0.4 the phone does not pan at all; beyond, the
    // rate grows evenly: 0.7 gives 0.5, or 30 degrees a second, and 1 gives the full 60.
    const double wave =
        std::sin(2 * kPi * static_cast<double>(time_ns) * 1e-9 / 19);
    return std::copysign(std::max(std::abs(wave) - 0.4, 0.0) / 0.6, wave) *
           kPi / 3;
  }

  // Of late: later calls may not ask for much earlier times.
  Direction DirectionAt(int64_t time_ns) {
    // Adds up the rates sample by sample until the entries on both sides of the time exist, then
    // interpolates: 12 ms lies between samples 2 and 3, at t = 0.4. The sample must not be older
    // than first_, or the index below leaves the deque.
    const int64_t sample = time_ns / kSampleStepNs;
    while (first_ + static_cast<int64_t>(directions_.size()) <= sample + 1) {
      const int64_t next = first_ + static_cast<int64_t>(directions_.size());
      const Direction rate = RateAt(next);
      Direction direction = directions_.back();
      // Turns a rate into the share of the picture's width passed in one sample of 5 ms: 1 radian
      // per second moves it by about 0.0035.
      const double step = 1e-9 * kSampleStepNs * kPixelsPerRadian;
      direction.x += rate.x * step;
      direction.y += rate.y * step;
      directions_.push_back(direction);
      // Keeps the last 10000 samples, or 50 s, so that a long film does not fill the memory.
      if (directions_.size() > 10000) {
        directions_.pop_front();
        ++first_;
      }
    }
    const Direction& from = directions_[sample - first_];
    const Direction& to = directions_[sample - first_ + 1];
    const double t =
        static_cast<double>(time_ns % kSampleStepNs) / kSampleStepNs;
    return {from.x + t * (to.x - from.x), from.y + t * (to.y - from.y)};
  }

 private:
  // The sample that the front of directions_ belongs to. Grows by one with each entry dropped
  // there.
  int64_t first_ = 0;
  // Begins with one entry at the origin, since DirectionAt() continues from back().
  std::deque<Direction> directions_ = {{}};
};

struct NodeCase {
  const char* name;
  QuillNodeType type;
  uint32_t camera_id;
  // How many later frames the node has been told of when it processes one. With 0, it knows just
  // the frame itself.
  int frames_ahead;
  double shake_left;  // At most, of the phone's.
};

// One node and its host through many scenes. Schedule() announces frames and moves the clock,
// FilmFrame() processes the oldest of them and compares how the real and the steady picture move,
// and FilmScene() judges the shake over many frames.
class CarelessDay {
 public:
  explicit CarelessDay(const NodeCase& node) : node_(node) { MakeNode(); }

  // Something happens, and then a video goes on for a while.
  void FilmScene() {
    // Must come before the trace, as the event may move the clock that the trace prints.
    const char* const event = Happen();
    SCOPED_TRACE(testing::Message()
                 << event << " at " << time_ns_ / 1000000000.0 << " s");
    std::vector<Direction> real, shown;
    bool pans = false;
    // The first 70 frames may lack results or shake while the node gets over the event. Only the
    // 30 after them count.
    constexpr int kFramesToRecover = 70, kFramesToCompare = 30;
    for (int i = 0; i < kFramesToRecover + kFramesToCompare; ++i) {
      FilmFrame();
      if (i < kFramesToRecover) continue;
      // Looks at the frame just processed; time_ns_ is already ahead by the frames announced. A
      // single panning frame keeps the scene from being judged for shake.
      pans = pans || Phone::PanAt(last_start_ns_) != 0;
      real.push_back(real_);
      shown.push_back(real_ - source_);
      EXPECT_TRUE(has_result_) << "frame " << i;
    }
    // In slower videos, the shake is too fast to be seen as such. In pans, even
    // careful hosts see much of it.
    if (interval_ns_ > 34 * kMillisecond || pans) return;
    // Reached at 30, 45 and 60 frames per second, not at 15, whose frames are 66 ms apart. A ratio
    // of 0.03 means that 3 % of the shake is left.
    const double shake_left = Shake(shown) / Shake(real);
    worst_shake_ = std::max(worst_shake_, shake_left);
    EXPECT_LE(shake_left, node_.shake_left);
  }

  int64_t time_ns() const { return time_ns_; }
  double worst_jump() const { return worst_jump_; }
  double worst_shake() const { return worst_shake_; }

 private:
  // Kept until processed, so that MakeNode() can tell a new node the same again.
  struct Frame {
    int64_t id;
    int64_t start_ns;
    std::vector<int64_t> samples;
  };

  // Both ends are included.
  int Random(int first, int last) {
    return std::uniform_int_distribution<int>(first, last)(random_);
  }

  // Changes what Schedule() will do next. Frames already announced keep their numbers, times and
  // samples, so a node with 16 frames ahead processes those before it meets most events.
  const char* Happen() {
    switch (Random(0, 7)) {
      case 0:
        next_id_ += Random(6, 1000000);
        return "numbers leap";
      case 1:
        next_id_ = 0;
        return "numbers begin again";
      case 2:
        num_strays_ = 1;
        return "a number goes astray";
      case 3:
        // The clock moves but the numbers go on without a gap. Schedule() later sends no more than
        // the last 20 samples, so most of the pause stays untold.
        time_ns_ += Random(100, 1000) * kMillisecond;
        return "a short pause";
      case 4:
        time_ns_ += Random(1000, 5000) * kMillisecond;
        // In about half of the long pauses, the numbers skip 150 as well.
        next_id_ += Random(0, 1) * 150;
        return "a long pause";
      case 5:
        num_without_samples_ = Random(1, 15);
        return "samples are lost";
      case 6:
        // Gives 15, 30, 45 or 60 frames per second, which lasts until this event comes again.
        interval_ns_ = 1000000000 / (15 * Random(1, 4));
        return "another frame rate";
      default:
        // Time passes for one to three frames, but their absence does not show in the numbers.
        time_ns_ += interval_ns_ * Random(1, 3);
        return "frames are lost";
    }
  }

  // Measures changes of speed, so even motion counts nothing: positions 0, 1, 2 give 0, while 0,
  // 1, 0 give 2. Paths of fewer than three points give 0.
  static double Shake(const std::vector<Direction>& path) {
    double sum = 0;
    for (size_t i = 2; i < path.size(); ++i) {
      const double change =
          Length((path[i] - path[i - 1]) - (path[i - 1] - path[i - 2]));
      sum += change * change;
    }
    return std::sqrt(sum);
  }

  // Also replaces a node that has given up. The old one takes its metadata along, so all frames
  // still in ahead_ are sent again. FilmFrame() therefore calls this before it takes the current
  // frame out.
  void MakeNode() {
    // Cleared before the new node exists, so that nothing the new one logs gets lost.
    has_given_up = false;
    host_.emplace(node_.type);
    host_->SetProperty("persist.camera.warping.timeout", int32_t{0});
    host_->SetFrameSize(1920, 1080);
    for (const Frame& frame : ahead_) Send(frame);
  }

  // Gives a frame the samples up to the start of the next one, about 6 or 7 at 30 frames per
  // second.
  void Schedule() {
    Frame& frame = ahead_.emplace_back();
    frame.id = next_id_++;
    frame.start_ns = time_ns_;
    time_ns_ += interval_ns_;
    // There is room for 20.
    constexpr int64_t kMaxSamples = 20;
    const int64_t end = time_ns_ / kSampleStepNs;
    // Skips what does not fit. The first frame ends at 1.033 s, before sample 206, so it gets
    // samples 186 to 205 rather than all since 0.
    next_sample_ = std::max(next_sample_, end - kMaxSamples);
    for (; next_sample_ < end; ++next_sample_) {
      // Lost samples still advance next_sample_, so no later frame brings them.
      if (num_without_samples_ == 0) frame.samples.push_back(next_sample_);
    }
    num_without_samples_ = std::max(num_without_samples_ - 1, 0);
    Send(frame);
  }

  void Send(const Frame& frame) {
    for (const char* const tag :
         {"active_sensor_array_size", "sensor_crop_info", "sensor_width_mm",
          "focal_length_mm", "distortion_correction_mode",
          "lens_distortion_coefficients", "lens_distortion_optical_center",
          "lens_distortion_normalization", "lens_distortion_active_rectangle",
          "lens_distortion_valid_rectangle"}) {
      // Always the values of frame 0: the lens and the sensor stay the same all day, whatever the
      // frame's number.
      host_->Send(tag, frame.id, CameraMetadata(TagId(tag), 0));
    }
    host_->Send<uint32_t>("camera_id", frame.id, {node_.camera_id});
    host_->Send<uint32_t>("video_stabilization_mode", frame.id, {1});
    host_->Send<uint32_t>("video_stream_on", frame.id, {1});
    host_->Send<int64_t>("soe_aligned_timestamp", frame.id, {frame.start_ns});
    host_->Send<int64_t>("rolling_shutter_skew", frame.id, {kReadoutNs});
    host_->Send<int64_t>("exposure_time", frame.id, {kExposureNs});
    host_->Send<int32_t>("lens_vcm_position", frame.id, {333});
    // A frame without samples lacks the gyro tags altogether, rather than having empty ones.
    if (frame.samples.empty()) return;
    std::vector<double> azimuth, pitch;
    std::vector<int64_t> times;
    for (const int64_t sample : frame.samples) {
      azimuth.push_back(Phone::RateAt(sample).x);
      // The picture on the other side moves down.
      const double up = -Phone::RateAt(sample).y;
      pitch.push_back(node_.camera_id == 1 ? -up : up);
      times.push_back(sample * kSampleStepNs);
    }
    host_->Send("gyro_azimuth", frame.id, azimuth);
    host_->Send("gyro_pitch", frame.id, pitch);
    // As many zeros as there are samples: the phone never rolls.
    host_->Send("gyro_roll", frame.id, std::vector<double>(times.size()));
    host_->Send("gyro_timestamp", frame.id, times);
  }

  // Tops up the announced frames, processes the oldest and measures how far the picture jumps. The
  // queue holds frames_ahead + 1 frames at its fullest, the current one included.
  void FilmFrame() {
    while (static_cast<int>(ahead_.size()) <= node_.frames_ahead) Schedule();
    if (has_given_up) MakeNode();
    // A copy, since pop_front() destroys the original.
    const Frame frame = ahead_.front();
    ahead_.pop_front();
    last_start_ns_ = frame.start_ns;
    if (num_strays_ > 0) {
      --num_strays_;
      // Lies from 999999 below the frame's number to 1000000 above, and may be negative. The node
      // gets only a timestamp for it, and its result is not looked at. The real number follows at
      // once.
      const int64_t stray = frame.id + Random(1, 2000000) - 1000000;
      host_->Send<int64_t>("soe_aligned_timestamp", stray, {frame.start_ns});
      host_->Process(stray);
    }
    host_->Process(frame.id);
    const std::vector<float> grid =
        host_->Get<float>("realtime_grid_transform", frame.id);
    has_result_ = !grid.empty();

    const Direction last_real = real_, last_source = source_;
    // The middle row is exposed around this time: half of the 10 ms exposure and half of the 15 ms
    // readout make 12.5 ms after the start.
    real_ = phone_.DirectionAt(frame.start_ns + (kExposureNs + kReadoutNs) / 2);
    // Without a result, hosts keep the last.
    if (has_result_) {
      // The grid holds 825 x values and then 825 y values; number 412 of each is the middle point,
      // with 412 on either side. Values are scaled to shares of width and height, and 9 / 16 turns
      // height into width: a y of 24576 is half the height, or 0.28 of the width.
      constexpr int kNumNodes = 33 * 25, kMiddle = kNumNodes / 2;
      source_ = {grid[kMiddle] / 65536.0,
                 grid[kNumNodes + kMiddle] / 49152.0 * 9 / 16};
    }
    const double real = Length(real_ - last_real);
    // What the viewer sees move is the scene's motion less that of the part shown.
    const double shown = Length((real_ - source_) - (last_real - last_source));

    // The first frame has none before it to compare with.
    if (num_frames_++ > 0) {
      // Only motion added by the node counts; where it calms the picture, the difference is
      // negative.
      worst_jump_ = std::max(worst_jump_, shown - real);
      // The picture begins in the middle where a second was missing.
      EXPECT_LE(shown - real, 0.035) << "frame " << frame.id;
    }
  }

  const NodeCase node_;
  std::mt19937 random_{static_cast<uint32_t>(day)};
  Phone phone_;
  std::optional<TestHost> host_;

  // Begins at 1 s, so that the first frame already has 20 samples behind it.
  int64_t time_ns_ = 1000000000;
  int64_t interval_ns_ = 33333333;
  int64_t next_id_ = 0;
  // The first sample not yet handed out, so that no two frames get the same one.
  int64_t next_sample_ = 0;
  int num_without_samples_ = 0;
  int num_strays_ = 0;
  std::deque<Frame> ahead_;  // Announced, not yet processed.

  int64_t num_frames_ = 0;
  int64_t last_start_ns_ = 0;
  bool has_result_ = false;
  Direction real_;    // Where things are in the camera's picture,
  Direction source_;  // and what the steady one shows in its middle.
  double worst_jump_ = 0, worst_shake_ = 0;
};

class CarelessDayTest : public testing::TestWithParam<NodeCase> {};

TEST_P(CarelessDayTest, StaysCalm) {
  CarelessDay day(GetParam());
  // The clock includes pauses and frames announced ahead. A scene once begun is filmed to its end.
  while (static_cast<double>(day.time_ns()) < hours * 3600e9) {
    day.FilmScene();
  }
  printf("worst jump %.2f %%, shake left %.0f %%\n", 100 * day.worst_jump(),
         100 * day.worst_shake());
}

// The last number bounds the shake left, judged per scene. A bound of 1 only asks that the node
// not add to the shake.
INSTANTIATE_TEST_SUITE_P(
    Nodes, CarelessDayTest,
    testing::Values(NodeCase{"Stabilizer", QUILL_STABILIZER_NODE, 0, 16, 0.03},
                    NodeCase{"Selfie", QUILL_WARPING_NODE, 1, 2, 0.32},
                    NodeCase{"WideAngle", QUILL_WARPING_NODE, 2, 0, 1}),
    [](const auto& info) { return std::string(info.param.name); });

class CarelessPicturesTest : public testing::TestWithParam<QuillNodeType> {};

TEST_P(CarelessPicturesTest, LoseNoFrame) {
  constexpr int kSize = 512, kNumFrames = 10;
  std::mt19937 random(static_cast<uint32_t>(day));
  const auto any = [&random](int64_t first, int64_t last) {
    return std::uniform_int_distribution<int64_t>(first, last)(random);
  };
  TestHost host(GetParam());
  host.SetFrameSize(kSize, kSize, {"frame_in", "frame_out"});
  // A deque, since the host is given pointers to the frames: adding at the back and removing at
  // the front leaves the others where they are. The last two pairs are kept.
  std::deque<HostFrame> pictures;
  // False if the node gives no picture.
  const auto film = [&](int64_t id, int64_t time_ns) {
    HostFrame& input = pictures.emplace_back(kSize, kSize, uint8_t{100});
    HostFrame& output = pictures.emplace_back(kSize, kSize, uint8_t{0});
    // Only this node is told of noise and time; the copy node gets nothing but frames.
    if (GetParam() == QUILL_LOW_LIGHT_NODE) {
      host.Send<double>("noise_param", id, {0, 0, 0, 0.1});
      host.Send<int64_t>("sof_hal_timestamp", id, {time_ns});
    }
    host.BindFrame("frame_in", id, &input);
    host.BindFrame("frame_out", id, &output);
    host.Process(id);
    // The output began as zeros and the input is 100 throughout, so any other value than 0 shows
    // that the node has drawn here.
    const bool has_picture = output.pixels[kSize] != 0;
    while (pictures.size() > 4) pictures.pop_front();
    return has_picture;
  };
  int64_t id = 0, time_ns = 0;
  while (static_cast<double>(time_ns) < hours * 3600e9) {
    // Before every ten frames, the numbers leap, begin again, or time passes; with 3, a stray
    // number comes before the fifth frame.
    const int64_t event = any(0, 3);
    if (event == 0) id += any(6, 1000000);
    if (event == 1) id = 0;
    if (event == 2) time_ns += any(100, 5000) * kMillisecond;
    for (int i = 0; i < kNumFrames; ++i) {
      if (event == 3 && i == 4) {
        // May lie before, after or on the current number. Even the stray must get its picture, and
        // the film then goes on with the number that was due.
        EXPECT_TRUE(film(any(0, 2 * id + 1000), time_ns));
      }
      EXPECT_TRUE(film(id, time_ns)) << "frame " << id << ", event " << event;
      ++id;
      time_ns += 33 * kMillisecond;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Nodes, CarelessPicturesTest,
                         testing::Values(QUILL_COPY_NODE, QUILL_LOW_LIGHT_NODE),
                         [](const auto& info) {
                           return info.param == QUILL_LOW_LIGHT_NODE
                                      ? "LowLight"
                                      : "Copy";
                         });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera

int main(int argc, char** argv) {
  // Takes gtest's own flags out of argv first, so that the hours and the day are found at 1 and 2
  // even when such flags are given.
  testing::InitGoogleTest(&argc, argv);
  if (argc > 1) wireless_android_camera::quillrun::hours = atof(argv[1]);
  if (argc > 2) wireless_android_camera::quillrun::day = atoi(argv[2]);
  return RUN_ALL_TESTS();
}
