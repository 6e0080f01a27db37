// Stabilises videos of a synthetic camera through the finished library, as a
// phone's camera host does. Links none of its units.

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <thread>
#include <tuple>
#include <utility>
#include <vector>

#include "Eigen/Core"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using Eigen::Vector2d;
using Eigen::Vector3d;
using eis::SyntheticCamera;
using ::testing::ElementsAre;

constexpr int kWidth = SyntheticCamera::kWidth;
constexpr int kHeight = SyntheticCamera::kHeight;

// The lens has a clock of its own.
constexpr int64_t kLensClockOffsetNs = -2000000000;

// The warp of a frame: for each node of a mesh over the output, where in the
// frame it comes from. All x come first, then all y.
using Grid = std::vector<float>;
// The 32 by 24 cells are 2048 grid units wide and high, with the origin in the middle of the
// frame: x runs from -32768 to 32768 and y from -24576 to 24576.
constexpr int kCols = 33, kRows = 25;
constexpr double kGridWidth = 65536, kGridHeight = 49152;

Vector2d AtNode(const Grid& grid, int col, int row) {
  const int node = row * kCols + col;
  return {grid[node], grid[kCols * kRows + node]};
}

// Where a node lies in a grid that changes nothing. Node (0, 0) is at (-32768, -24576) and node
// (16, 12) at the origin.
Vector2d Regular(int col, int row) {
  return {(col / (kCols - 1.0) - 0.5) * kGridWidth,
          (row / (kRows - 1.0) - 0.5) * kGridHeight};
}

// The same between nodes, in pixels.
Vector2d SourceOf(const Grid& grid, const Vector2d& output) {
  const double x = output.x() / kWidth * (kCols - 1);
  const double y = output.y() / kHeight * (kRows - 1);
  // The last cell also serves the right and bottom edges: at the full width x is 32, col stays 31,
  // and the weights become 0 and 1. Points outside the frame are extrapolated from the nearest
  // cell.
  const int col = std::clamp<int>(x, 0, kCols - 2);
  const int row = std::clamp<int>(y, 0, kRows - 2);
  // The return type is spelled out because Eigen would otherwise return an expression that refers
  // to the temporaries of AtNode, which are gone by then.
  const auto in_row = [&](int r) -> Vector2d {
    return (col + 1 - x) * AtNode(grid, col, r) +
           (x - col) * AtNode(grid, col + 1, r);
  };
  const Vector2d source =
      (row + 1 - y) * in_row(row) + (y - row) * in_row(row + 1);
  return {(source.x() / kGridWidth + 0.5) * kWidth,
          (source.y() / kGridHeight + 0.5) * kHeight};
}

// Inverts SourceOf by fixed-point iteration: the output moves by as much as its source misses the
// wanted one. A plain shift is solved in one step. Otherwise the error shrinks only while the grid
// stays close to an unchanged picture.
Vector2d OutputOf(const Grid& grid, const Vector2d& source) {
  Vector2d output = source;
  for (int i = 0; i < 20; ++i) output += source - SourceOf(grid, output);
  return output;
}

// The defaults describe a host that makes no mistakes. Frames count from 0, so -1 stands for no
// frame, and the largest int means that numbers do not begin again.
struct Settings {
  bool is_4k_video = false;
  int32_t lens_position = 0;
  eis::FilmSpeed speed;

  // What the host does badly.
  bool tells_sensor_once = false;
  bool tells_lens_late = false;
  int frame_with_impossible_gyro_time = -1;
  int frame_with_impossible_lens_time = -1;
  int numbered_anew_from = std::numeric_limits<int>::max();
};

// Feeds the library through tags alone. Callers count frames from 0 without a break, and Number
// turns that into what the library is told. SendFrame has to be called in frame order, because
// next_sample_ only moves forward and a sample goes out once. For the same reason, a Host serves
// for a single Run.
class Host {
 public:
  // Turns of the camera in radians per second, and the place of its lens.
  using Gyro = std::function<Vector3d(int sample)>;
  using Lens = std::function<Vector2d(int sample)>;

  Host(const Settings& settings, Gyro gyro, Lens lens)
      : settings_(settings), gyro_(std::move(gyro)), lens_(std::move(lens)) {
    EXPECT_TRUE(host_.SetProperty("persist.camera.eis.stabmode", 1u));
    EXPECT_TRUE(host_.SetProperty("persist.camera.eis.is4kvideo",
                                  uint8_t{settings.is_4k_video}));
    host_.SetFrameSize(kWidth, kHeight);
  }
  // Both lambdas hold a reference to the camera, so it must outlive the Host.
  Host(const Settings& settings, const SyntheticCamera& camera)
      : Host(
            settings,
            [&camera](int i) {
              const eis::GyroSample sample = camera.Gyro(i);
              return Vector3d(sample.x, sample.y, sample.z);
            },
            [&camera](int i) {
              const eis::LensOffsetSample offset = camera.LensOffset(i);
              return Vector2d(offset.x, offset.y);
            }) {}

  // Every value passes here, so frames are renumbered in one place, and a tag or type that is
  // refused fails the test with its name.
  template <typename T>
  void Send(std::string_view tag, int frame, const std::vector<T>& values) {
    EXPECT_TRUE(host_.Send(tag, Number(frame), values)) << tag;
  }

  // All that belongs to a frame, with the samples that come before the next.
  void SendFrame(int frame, int64_t time_budget_ms = 0) {
    const int64_t start_ns =
        SyntheticCamera::FrameStartNs(frame, settings_.speed);
    Send<uint32_t>("camera_id", frame, {0});
    Send<uint32_t>("video_stabilization_mode", frame, {1});
    Send<uint8_t>("video_stream_on", frame, {1});
    Send<int64_t>("time_budget_in_ms", frame, {time_budget_ms});
    Send<int64_t>("soe_aligned_timestamp", frame, {start_ns});
    // On the clock of the lens, like the times of its samples. Lens times compared with the
    // aligned start instead would be two seconds off.
    Send<int64_t>("soe_hal_timestamp", frame, {start_ns + kLensClockOffsetNs});
    Send<int64_t>("rolling_shutter_skew", frame,
                  {settings_.speed.rolling_shutter_skew_ns});
    Send<uint32_t>("exposure_time", frame, {SyntheticCamera::kExposureNs});
    if (frame == 0 || !settings_.tells_sensor_once) SendSensor(frame);
    // Frame 30 brings the position for frame 0 once more. Run has processed that one long before,
    // as it stays at most a quarter of a second behind.
    if (settings_.tells_lens_late && frame >= 30) {
      Send<int32_t>("lens_vcm_position", frame - 30, {settings_.lens_position});
    }
    SendSamples(frame);
  }

  // Reads the results, too.
  void Process(int frame) {
    host_.Process(Number(frame));
    grid = host_.Get<float>("realtime_grid_transform", Number(frame));
    compensation =
        host_.Get<float>("eis_compensation_transform", Number(frame));
    // The checks after a Run index into these lists. A failed assertion leaves just this method,
    // so Run still goes on to the next frame.
    ASSERT_EQ(grid.size(), 2u * kCols * kRows);
    ASSERT_EQ(compensation.size(), 9u);
  }

  // The grids of all frames. The host asks for one when it has sent the next
  // quarter of a second.
  std::vector<Grid> Run(int num_frames) {
    // Rounded up: 6 frames at 24 per second, 8 at 30, 15 at 60 and 60 at 240. With 8, the loop
    // sends frames 0 to 8 before it processes frame 0, and grids[i] belongs to frame i.
    const int frames_ahead = (settings_.speed.frames_per_second + 3) / 4;
    std::vector<Grid> grids;
    for (int frame = 0; frame < num_frames + frames_ahead; ++frame) {
      SendFrame(frame);
      if (frame < frames_ahead) continue;
      Process(frame - frames_ahead);
      grids.push_back(grid);
    }
    return grids;
  }

  Grid grid;
  std::vector<float> compensation;

 private:
  // If numbers begin again from frame 5, frames 0 to 4 keep theirs and frame 5 becomes 0. With 8
  // frames sent ahead, that overwrites what was told of frame 0 before it was processed.
  int Number(int frame) const {
    const int first = settings_.numbered_anew_from;
    return frame < first ? frame : frame - first;
  }

  void SendSensor(int frame) {
    // The crop is centred: 376 + 2272 + 376 = 3024 rows.
    Send<int32_t>("sensor_crop_info", frame, {0, 376, 4032, 2272});
    Send<int32_t>("active_sensor_array_size", frame, {4032, 3024});
    Send<uint32_t>("sensor_binning_factor", frame, {1, 1});
    Send<float>("sensor_width_mm", frame, {6.17f});
    Send<float>("focal_length_mm", frame, {4.38f});
    Send<int32_t>("lens_vcm_position", frame, {settings_.lens_position});
  }

  void SendSamples(int frame) {
    std::vector<int64_t> times, lens_times;
    std::vector<float> azimuth, pitch, roll, lens_x, lens_y;
    const int64_t end_ns =
        SyntheticCamera::FrameStartNs(frame + 1, settings_.speed);
    // Takes up where the previous frame stopped and ends before the next one starts, so that no
    // sample is lost or sent twice.
    for (; SyntheticCamera::SampleTimeNs(next_sample_) < end_ns;
         ++next_sample_) {
      const int64_t time_ns = SyntheticCamera::SampleTimeNs(next_sample_);
      const Vector3d turn = gyro_(next_sample_);
      const Vector2d offset = lens_(next_sample_);
      times.push_back(time_ns);
      lens_times.push_back(time_ns + kLensClockOffsetNs);
      // The gyro's y is the azimuth, its x the pitch and its z the roll.
      azimuth.push_back(turn.y());
      pitch.push_back(turn.x());
      roll.push_back(turn.z());
      lens_x.push_back(offset.x());
      lens_y.push_back(offset.y());
    }
    // A longer batch fails the test here, and none of it is sent.
    ASSERT_LE(times.size(), 20u);
    // About 73 years in nanoseconds, still within 64 bits. It replaces the last time of the batch,
    // and for the gyro the arrival time as well, as both tags get the same list.
    constexpr int64_t kFarFutureNs = int64_t{1} << 61;
    if (frame == settings_.frame_with_impossible_gyro_time) {
      times.back() = kFarFutureNs;
    }
    if (frame == settings_.frame_with_impossible_lens_time) {
      lens_times.back() = kFarFutureNs;
    }
    Send("gyro_arrival_timestamp", frame, times);
    Send("gyro_azimuth", frame, azimuth);
    Send("gyro_pitch", frame, pitch);
    Send("gyro_roll", frame, roll);
    Send("gyro_timestamp", frame, times);
    Send("ois_x_readout", frame, lens_x);
    Send("ois_y_readout", frame, lens_y);
    Send("ois_timestamp", frame, lens_times);
  }

  const Settings settings_;
  const Gyro gyro_;
  const Lens lens_;
  TestHost host_{QUILL_STABILIZER_NODE};
  int next_sample_ = 0;
};

// Full HD video is smoothed with samples from after the frame, 4K video
// without.
class EisHostTest : public testing::TestWithParam<bool> {
 protected:
  static Settings VideoSettings() {
    Settings settings;
    settings.is_4k_video = GetParam();
    return settings;
  }
};

INSTANTIATE_TEST_SUITE_P(Video, EisHostTest, testing::Bool(),
                         [](const auto& info) {
                           return info.param ? "Uhd" : "FullHd";
                         });

// The part of the shake that is left from frame `begin` up to `end`.
double ShakeLeft(const SyntheticCamera& camera, const std::vector<Grid>& grids,
                 int begin, int end) {
  // Leaves pixels where they are, so the quotient compares the stabilised video with the one that
  // came in: 0.02 means that 2% of the shake is left.
  const auto input = [](const Vector2d& pixel, int) { return pixel; };
  const auto output = [&grids](const Vector2d& pixel, int frame) {
    return OutputOf(grids[frame], pixel);
  };
  return eis::MeasureShake(camera, output, begin, end) /
         eis::MeasureShake(camera, input, begin, end);
}

TEST_P(EisHostTest, SeesAlmostNoShake) {
  const SyntheticCamera camera;
  // Gives grids 0 to 239. Those before frame 90 are not judged, which leaves the smoothing time to
  // settle.
  const std::vector<Grid> grids = Host(VideoSettings(), camera).Run(240);
  EXPECT_LE(ShakeLeft(camera, grids, 90, 239), 0.02);
}

TEST_P(EisHostTest, SeesAlmostNoShakeInSlowMotion) {
  Settings settings = VideoSettings();
  settings.speed = {240, 3500000};
  // The camera has to get the same speed as the host, or the frame times sent would not match the
  // frames whose shake is measured.
  const SyntheticCamera camera(nullptr, settings.speed);
  const std::vector<Grid> grids = Host(settings, camera).Run(480);
  EXPECT_LE(ShakeLeft(camera, grids, 240, 479), 0.1);
}

TEST_P(EisHostTest, SeesNoShakeWhereNumbersBeginAgain) {
  const SyntheticCamera camera;
  // Some of these restarts come while numbers told ahead are still waiting, others after many
  // frames. Each run goes 40 frames beyond the restart, and the shake is measured once the first 4
  // or 12 of them have passed.
  for (const int first : {1, 5, 12, 19, 60}) {
    Settings settings = VideoSettings();
    settings.numbered_anew_from = first;
    const std::vector<Grid> grids = Host(settings, camera).Run(first + 40);
    // After few frames, some of what was told of those ahead is lost.
    const int num_lost = first == 12 || first == 19 ? 12 : 4;
    EXPECT_LE(ShakeLeft(camera, grids, first + num_lost, first + 39), 0.1)
        << first;
  }
}

struct CarelessHostCase {
  const char* name;
  std::function<void(Settings*)> make_careless;
};

// The mode and the frame rate of the video.
class CarelessHostTest
    : public testing::TestWithParam<std::tuple<CarelessHostCase, bool, int>> {};

TEST_P(CarelessHostTest, SeesAlmostNoShake) {
  const auto& [host_case, is_4k_video, frames_per_second] = GetParam();
  Settings settings;
  settings.is_4k_video = is_4k_video;
  settings.speed.frames_per_second = frames_per_second;
  host_case.make_careless(&settings);
  const SyntheticCamera camera(nullptr, settings.speed);
  // Eight seconds, judged from the third on. The impossible times come in frame 40, which is 1.7 s
  // after the start at 24 frames per second and sooner at higher rates, so what is tested is that
  // later frames recover.
  const int num_frames = 8 * frames_per_second;
  const std::vector<Grid> grids = Host(settings, camera).Run(num_frames);
  EXPECT_LE(ShakeLeft(camera, grids, 3 * frames_per_second, num_frames - 1),
            0.02);
}

INSTANTIATE_TEST_SUITE_P(
    Video, CarelessHostTest,
    testing::Combine(
        testing::Values(
            CarelessHostCase{"Careful", [](Settings*) {}},
            CarelessHostCase{"TellsSensorOnce",
                             [](Settings* s) { s->tells_sensor_once = true; }},
            CarelessHostCase{"TellsLensLate",
                             [](Settings* s) { s->tells_lens_late = true; }},
            CarelessHostCase{
                "ImpossibleGyroTime",
                [](Settings* s) { s->frame_with_impossible_gyro_time = 40; }},
            CarelessHostCase{
                "ImpossibleLensTime",
                [](Settings* s) { s->frame_with_impossible_lens_time = 40; }}),
        testing::Bool(), testing::Values(24, 30, 60)),
    [](const auto& info) {
      // Names look like TellsLensLateUhd24. The 5 hosts, 2 modes and 3 frame rates make 30 tests.
      return std::get<0>(info.param).name +
             std::string(std::get<1>(info.param) ? "Uhd" : "FullHd") +
             std::to_string(std::get<2>(info.param));
    });

TEST_P(EisHostTest, SeesASmoothPan) {
  const SyntheticCamera camera(
      [](double t) { return 20 * std::max(t - 4, 0.0); });
  const std::vector<Grid> grids = Host(VideoSettings(), camera).Run(300);
  // More may be left in 4K, which has to follow the pan without samples from after the frame.
  EXPECT_LE(ShakeLeft(camera, grids, 180, 299), GetParam() ? 0.25 : 0.08);
}

TEST_P(EisHostTest, SeesNoSlideWhenSteadyingIsBack) {
  constexpr int kOff = 60, kOn = 95;
  // The phone turns by 17 degrees meanwhile.
  const SyntheticCamera camera(
      [](double t) { return 17 * std::clamp(t - 2, 0.0, 1.0); });
  Host host(VideoSettings(), camera);
  constexpr int kFramesAhead = 8;
  for (int frame = 0; frame < kOn + 40; ++frame) {
    host.SendFrame(frame);
    const bool is_on = frame < kOff || frame >= kOn;
    // Has to come after SendFrame, which sets the mode to 1 for the same frame.
    host.Send<uint32_t>("video_stabilization_mode", frame, {is_on});
    if (frame < kFramesAhead) continue;
    host.Process(frame - kFramesAhead);
    if (frame - kFramesAhead < kOn) continue;
    const Vector2d middle(kWidth / 2, kHeight / 2);
    // With this lens, 17 degrees are tan(17°) * 4.38 / 6.17, or about a fifth of the frame's
    // width. A view still held where it was before the turn would be far beyond 45 pixels.
    EXPECT_LT((SourceOf(host.grid, middle) - middle).norm(), 45)
        << frame - kFramesAhead;
  }
}

TEST_P(EisHostTest, NeverSeesBeyondTheFrame) {
  // 60 degrees within 0.3 s, far more than the margin can make up for, so the grid has to give way
  // to stay inside the frame.
  const SyntheticCamera camera(
      [](double t) { return 200 * std::clamp(t - 2, 0.0, 0.3); });
  double beyond = 0;
  for (const Grid& grid : Host(VideoSettings(), camera).Run(120)) {
    // The host cuts off the outer tenth on each side.
    for (double y = 0.1; y < 0.901; y += 0.05) {
      for (double x = 0.1; x < 0.901; x += 0.05) {
        const Vector2d source = SourceOf(grid, {x * kWidth, y * kHeight});
        // The largest distance in pixels by which a source lies outside on one of the four sides.
        // Points inside the frame give negative values and leave it at 0.
        beyond = std::max({beyond, -source.x(), source.x() - kWidth,
                           -source.y(), source.y() - kHeight});
      }
    }
  }
  EXPECT_LE(beyond, 1);
}

TEST_P(EisHostTest, WaitsForLateSamples) {
  const SyntheticCamera camera;
  constexpr int kNumFrames = 40;
  const std::vector<Grid> prompt =
      Host(VideoSettings(), camera).Run(kNumFrames);

  Host host(VideoSettings(), camera);
  // How many later frames must have been sent before one can be processed without waiting. The 40
  // frames sent up front therefore last until frame 32 in full HD and until frame 39 in 4K.
  const int frames_needed = GetParam() ? 1 : 8;
  for (int frame = 0; frame < kNumFrames; ++frame) {
    host.SendFrame(frame, 10000);
  }
  int next_frame = kNumFrames;
  for (int frame = 0; frame < kNumFrames; ++frame) {
    std::thread sender;
    if (frame + frames_needed >= next_frame) {
      // The number is captured by value, as it is raised right after. SendFrame and Process may
      // overlap because, within Host, the one changes next_sample_ and the other the two results.
      sender = std::thread([&host, next_frame] {
        // Gives Process time to begin and run out of samples. The budget of 10000 ms is long
        // enough to outlast the delay.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        host.SendFrame(next_frame, 10000);
      });
      ++next_frame;
    }
    host.Process(frame);
    if (sender.joinable()) sender.join();
    // The lens may have moved on while the last rows were exposed: that counts
    // if it is known by then.
    constexpr float kPixel = 65536.0f / kWidth;
    // Waiting must give the same grid as samples in time, within one pixel's width in grid units.
    EXPECT_THAT(host.grid,
                testing::Pointwise(testing::FloatNear(kPixel), prompt[frame]))
        << frame;
  }
  // Makes sure that a late sender ran at all, or the comparison would prove nothing about waiting.
  EXPECT_GT(next_frame, kNumFrames);
}

Vector3d NoTurn(int) { return Vector3d::Zero(); }
Vector2d NoOffset(int) { return Vector2d::Zero(); }

constexpr int32_t kLensInFocusAtInfinity = 333;  // Needs no correction.

TEST(EisHostFrameTest, ShowsWhereTheLensIs) {
  Settings settings;
  settings.lens_position = kLensInFocusAtInfinity;
  Host host(settings, NoTurn, [](int) { return Vector2d(12, 9); });
  const Grid grid = host.Run(1)[0];
  for (int row = 0; row < kRows; ++row) {
    for (int col = 0; col < kCols; ++col) {
      const Vector2d shift = AtNode(grid, col, row) - Regular(col, row);
      // The offset counts sensor pixels: 12 * 65536 / 4032 = 195.0 across, and 9 * 49152 / 2272 =
      // 194.7 down. As nothing turns, it is the same at every node.
      EXPECT_NEAR(shift.x(), 195.0, 3);
      EXPECT_NEAR(shift.y(), 194.7, 3);
    }
  }
}

TEST(EisHostFrameTest, UndoesTheRollingShutter) {
  Settings settings;
  settings.lens_position = kLensInFocusAtInfinity;
  Host host(
      settings, [](int) { return Vector3d(0, 0.1, 0); }, NoOffset);
  const Grid grid = host.Run(1)[0];
  // The first and last rows lie 105.2 units apart. At a focal length of 46523 units that is
  // 0.00226 rad, or 22.6 ms at 0.1 rad/s. The middle row is the reference, so the two shifts are
  // equal but opposite.
  EXPECT_NEAR(AtNode(grid, 16, 0).x(), -52.6, 1);
  EXPECT_NEAR(AtNode(grid, 16, 12).x(), 0, 1);
  EXPECT_NEAR(AtNode(grid, 16, 24).x(), 52.6, 1);
}

TEST(EisHostFrameTest, GetsOneTransformForAllRowsReadAtOnce) {
  Settings settings;
  // Without a delay between rows, one matrix can describe the whole warp. With one, rows would
  // need different matrices, and the comparison below could not hold.
  settings.speed.rolling_shutter_skew_ns = 0;
  const SyntheticCamera camera;
  Host host(settings, camera);
  host.Run(60);
  const std::vector<float>& h = host.compensation;
  double shift = 0;
  // Without the outer tenth, which the host cuts off.
  for (int row = 3; row < kRows - 3; ++row) {
    for (int col = 4; col < kCols - 4; ++col) {
      const Vector2d source = AtNode(host.grid, col, row);
      // From normalised coordinates, where y points up, and back.
      const double x = source.x() / (kGridWidth / 2);
      const double y = -source.y() / (kGridHeight / 2);
      // The matrix leads from the frame to the output, the opposite way to the grid, so a node's
      // source has to land on the node's regular place.
      const double w = h[6] * x + h[7] * y + h[8];
      const Vector2d output(
          (h[0] * x + h[1] * y + h[2]) / w * kGridWidth / 2,
          -(h[3] * x + h[4] * y + h[5]) / w * kGridHeight / 2);
      EXPECT_LT((output - Regular(col, row)).norm(), 3) << col << " " << row;
      shift = std::max(shift, (source - output).norm());
    }
  }
  // An identity matrix with an unchanged grid would pass the loop, too. This demands that
  // something was really moved.
  EXPECT_GT(shift, 100);
}

TEST(EisHostFrameTest, GetsASimpleGridWithoutStabilisation) {
  Host host({}, NoTurn, NoOffset);
  // The first entry is the x of the top left node and entry 32 that of the top right one. The
  // matrix has to stay the identity in all three cases.
  const auto expect_grid_of_width = [&host](float width) {
    EXPECT_NEAR(host.grid[0], -width / 2, 1);
    EXPECT_NEAR(host.grid[kCols - 1], width / 2, 1);
    EXPECT_THAT(host.compensation, ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));
  };
  // Only the first camera is stabilised,
  host.Send<uint32_t>("camera_id", 0, {1});
  host.Send<uint32_t>("video_stabilization_mode", 0, {1});
  host.Process(0);
  expect_grid_of_width(kGridWidth);
  // and only if the host wants it. Then the whole frame is shown.
  host.Send<uint32_t>("camera_id", 1, {0});
  host.Send<uint32_t>("video_stabilization_mode", 1, {0});
  host.Process(1);
  // 65536 / 0.8 = 81920 units, of which the host's cut leaves 65536, the width of the frame.
  expect_grid_of_width(kGridWidth / 0.8f);
  // Without a word from the host, nothing changes.
  host.Process(2);
  expect_grid_of_width(kGridWidth / 0.8f);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
