/*
 * Plays the host of a stabiliser node: values go in under a tag and a frame number, the host
 * processes that frame, and the warp grid and the matrix are read back under tags of their own. A
 * typical test sets the frame size, sends metadata and gyro samples, then judges the grid by the
 * part of the frame it shows or by how far its first and last rows are apart. The node needs
 * samples from well after a frame, so tests send those of later frames before they ask for a grid.
 * The last group turns on the debug logs and reads the files back.
 */
#include "wireless/android/camera/quillrun/lib_eis_node/eis_node.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <limits>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::FloatNear;
using ::testing::HasSubstr;
using ::testing::IsSupersetOf;
using ::testing::Not;
using ::testing::Pointwise;
using ::testing::StartsWith;

constexpr int64_t kMillisecond = 1000000;
constexpr int64_t kStart = 1000 * kMillisecond;

class EisNodeTest : public testing::Test {
 protected:
  // One sample every 5 ms, up to and including the start of the next frame.
  void SendGyro(int64_t frame_id, float azimuth, int64_t delay_ns = 0) {
    // Frame 1 starts at 1040 ms, so its eight samples run from 1035 to 1070 ms, and those of frame
    // 2 go on at 1075 ms. Consecutive frame numbers thus give one stream without gaps or
    // duplicates.
    std::vector<int64_t> times;
    for (int i = 0; i < 8; ++i) {
      times.push_back(FrameStart(frame_id) + (i - 1) * 5 * kMillisecond +
                      delay_ns);
    }
    const std::vector<float> none(times.size());
    host_.Send("gyro_timestamp", frame_id, times);
    host_.Send("gyro_arrival_timestamp", frame_id, times);
    host_.Send("gyro_azimuth", frame_id,
               std::vector<float>(times.size(), azimuth));
    host_.Send("gyro_pitch", frame_id, none);
    host_.Send("gyro_roll", frame_id, none);
  }

  static int64_t FrameStart(int64_t frame_id) {
    return kStart + frame_id * 40 * kMillisecond;
  }

  void SendFrame(int64_t frame_id) {
    host_.Send<uint32_t>("camera_id", frame_id, {0});
    host_.Send<uint32_t>("video_stabilization_mode", frame_id, {1});
    host_.Send<uint8_t>("video_stream_on", frame_id, {1});
    host_.Send<int64_t>("soe_aligned_timestamp", frame_id,
                        {FrameStart(frame_id)});
    // Equal to the aligned time, so lens and gyro share one clock in these tests.
    host_.Send<int64_t>("soe_hal_timestamp", frame_id, {FrameStart(frame_id)});
    host_.Send<int64_t>("rolling_shutter_skew", frame_id, {20 * kMillisecond});
    host_.Send<int32_t>("sensor_crop_info", frame_id, {0, 0, 4032, 3024});
    host_.Send<int32_t>("active_sensor_array_size", frame_id, {4032, 3024});
    host_.Send<float>("sensor_width_mm", frame_id, {6.17f});
    host_.Send<float>("focal_length_mm", frame_id, {4.38f});
    host_.Send<int32_t>("lens_vcm_position", frame_id, {333});
  }

  std::vector<float> Grid(int64_t frame_id) {
    // The grid is a result of this call, so it has to come first. Tests may process the same frame
    // again after they changed a value.
    host_.Process(frame_id);
    return host_.Get<float>("realtime_grid_transform", frame_id);
  }

  // A width of 0.8 is a margin of 0.1 on both sides, 1 is the whole frame, and 1.25 is a margin of
  // -0.125, which reaches beyond it. Entries may differ by one grid unit.
  static auto ShowsPart(float width) {
    return Pointwise(FloatNear(1), MarginGridTransform((1 - width) / 2));
  }

  TestHost host_{std::make_unique<EisNode>()};
};

TEST_F(EisNodeTest, OnlyHasItsProperties) {
  uint8_t check_tripod = 0;
  EXPECT_TRUE(
      host_.GetProperty("persist.camera.eis.checktripod", &check_tripod));
  EXPECT_EQ(check_tripod, 1);
  EXPECT_TRUE(host_.SetProperty<int32_t>("persist.camera.eis.vcmdelay", 2));

  // Begins after the calls that succeed, as exactly three warnings are expected below, in this
  // order.
  base::LogCapture log;
  uint32_t mode = 0;
  // The property is a uint32_t. An int32_t has the same size, so the type alone is reason to
  // refuse it, and the old value of 1 stays.
  EXPECT_FALSE(host_.SetProperty<int32_t>("persist.camera.eis.stabmode", 7));
  EXPECT_TRUE(host_.GetProperty("persist.camera.eis.stabmode", &mode));
  EXPECT_EQ(mode, 1u);
  EXPECT_FALSE(host_.SetProperty<int32_t>("frame_in", 7));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("data type or data size mismatch for "
                          "persist.camera.eis.stabmode",
                          "Failed to set property persist.camera.eis.stabmode",
                          "Node does not have property frame_in"));
}

TEST_F(EisNodeTest, TellsTheHostHowMuchToCrop) {
  // Read before anything was sent or processed: the margin is there from the start.
  EXPECT_THAT(host_.Get<float>("eis_crop_margin", 0), ElementsAre(0.1f));
}

TEST_F(EisNodeTest, ScalesWhatIsShownInAnotherMode) {
  host_.SetFrameSize(1920, 1080);
  SendFrame(0);
  EXPECT_THAT(Grid(0), ShowsPart(1));
  // With the property at 1 and the frame at 0, the grid is 1 / 0.8 = 1.25 wide. Once the host has
  // cut a tenth off each side, 1.25 * 0.8 = 1 is left, the whole frame. With the two values
  // swapped, further down, the grid is 0.8 wide instead.
  host_.Send<uint32_t>("video_stabilization_mode", 0, {0});
  EXPECT_THAT(Grid(0), ShowsPart(1.25f));
  host_.SetProperty<uint32_t>("persist.camera.eis.stabmode", 0);
  EXPECT_THAT(Grid(0), ShowsPart(1));
  host_.Send<uint32_t>("video_stabilization_mode", 0, {1});
  EXPECT_THAT(Grid(0), ShowsPart(0.8f));

  // The host can write the margin, too.
  host_.Send<float>("eis_crop_margin", 0, {0.25f});
  EXPECT_THAT(Grid(0), ShowsPart(0.5f));
  // The largest margin below one half still counts and leaves a width of practically 0. From 0.5
  // on, nothing would be left to show, so the node uses 0.1 again, as it does for negative values
  // and NAN.
  host_.Send<float>("eis_crop_margin", 0, {std::nextafter(0.5f, 0.0f)});
  EXPECT_THAT(Grid(0), ShowsPart(0));
  for (const float nonsense : {0.5f, 0.7f, -0.1f, NAN}) {
    host_.Send<float>("eis_crop_margin", 0, {nonsense});
    EXPECT_THAT(Grid(0), ShowsPart(0.8f)) << nonsense;
  }
}

TEST_F(EisNodeTest, TakesTheFrameSizeFromTheFirstFrameIfNobodyTellsIt) {
  SendFrame(0);
  HostFrame unknown(0, 0), frame(1920, 1080);
  base::LogCapture log;
  host_.SetFrameSize(0, 0);
  host_.BindFrame("frame_in", 0, &unknown);
  EXPECT_THAT(Grid(0), ShowsPart(1));
  EXPECT_THAT(log.Warnings(),
              Contains("EIS manager is not set yet. Returning default mesh."));

  host_.BindFrame("frame_in", 0, &frame);
  // Holds what is logged from here on, so the warning from the first call does not count.
  base::LogCapture new_log;
  Grid(0);
  EXPECT_THAT(new_log.Warnings(),
              Not(Contains(StartsWith("EIS manager is not set yet"))));
}

TEST_F(EisNodeTest, RepeatsTheLastGridWithoutMetadata) {
  host_.SetFrameSize(1920, 1080);
  SendFrame(0);
  // Mode 0 gives a grid 1.25 wide, which cannot be mistaken for the one of width 1 that frame 1
  // would get with sound metadata.
  host_.Send<uint32_t>("video_stabilization_mode", 0, {0});
  const std::vector<float> grid = Grid(0);

  SendFrame(1);
  host_.Send<float>("focal_length_mm", 1, {0});
  base::LogCapture log;
  EXPECT_EQ(Grid(1), grid);
  EXPECT_THAT(log.Errors(),
              ElementsAre(StartsWith("Impossible metadata of frame 1"),
                          "EIS fallback: repeating previous result."));
  EXPECT_EQ(Grid(2), grid);  // Without any.
}

TEST_F(EisNodeTest, RepeatsNoMatrix) {
  host_.SetFrameSize(1920, 1080);
  // The turn changes direction every four frames, with 0.2 for frames 24 to 27 and -0.2 for 28 to
  // 31, so there is a shake to compensate. The samples go on to frame 44, well past the last
  // processed frame with metadata, 29.
  for (int id = 20; id < 45; ++id) SendGyro(id, id % 8 < 4 ? 0.2f : -0.2f);
  constexpr int kLast = 29;
  for (int id = 20; id <= kLast; ++id) {
    SendFrame(id);
    Grid(id);
  }
  const auto matrix = [this](int64_t frame_id) {
    return host_.Get<float>("eis_compensation_transform", frame_id);
  };
  // Entry 2 is the horizontal shift of the row-major matrix. Without this check, the identity
  // expected below could just as well be a repeated matrix.
  EXPECT_GT(std::abs(matrix(kLast)[2]), 0.005f);
  Grid(kLast + 1);  // Without metadata.
  EXPECT_THAT(matrix(kLast + 1), ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));
}

// How far the first row is from the last, because the camera turned meanwhile.
float Skew(const std::vector<float>& grid) {
  // The x of all nodes come first, row by row, so both entries are x values of the middle column.
  // A turn of 0.2 rad/s makes 0.004 rad in the 20 ms between first and last row. Times a focal
  // length of 4.38 / 6.17 * 65536 = 46523 grid units, that is about 186, well above the limit of
  // 100 in the tests.
  constexpr int kMiddle = kGridTransformCols / 2;
  return std::abs(
      grid[kMiddle] -
      grid[(kGridTransformRows - 1) * kGridTransformCols + kMiddle]);
}

TEST_F(EisNodeTest, PassesSamplesOnWhenTheirLastPartArrives) {
  host_.SetFrameSize(1920, 1080);
  SendFrame(20);
  // SendGyro sends the timestamps first and the roll last. Tests further down send the timestamps
  // last, so no fixed part may be taken for the end of a sample.
  for (int id = 20; id < 30; ++id) SendGyro(id, 0.2f);
  EXPECT_GT(Skew(Grid(20)), 100);

  // Orientations add up. One sample that is no number must not spoil them.
  SendFrame(40);
  // If these entered the sum, the orientations after them would be NAN as well, and so would the
  // skew of frame 40, which then fails the comparison.
  SendGyro(30, NAN);
  for (int id = 31; id < 50; ++id) SendGyro(id, 0.2f);
  EXPECT_GT(Skew(Grid(40)), 100);
}

TEST_F(EisNodeTest, TakesNewSamplesWhereTheHostBeginsAgain) {
  host_.SetFrameSize(1920, 1080);
  // The first round ends at 2190 ms and the second begins at 1795 + 400 = 2195 ms, under the same
  // frame numbers. Frame 20 is moved to 2200 ms, so it shows a skew only if the second round was
  // taken.
  constexpr int64_t kDelayNs = 400 * kMillisecond;
  for (int id = 20; id < 30; ++id) SendGyro(id, 0);
  for (int id = 20; id < 30; ++id) SendGyro(id, 0.2f, kDelayNs);
  SendFrame(20);
  host_.Send<int64_t>("soe_aligned_timestamp", 20, {FrameStart(20) + kDelayNs});
  EXPECT_GT(Skew(Grid(20)), 100);
}

TEST_F(EisNodeTest, TakesSamplesOneByOne) {
  host_.SetFrameSize(1920, 1080);
  SendFrame(20);
  const float none = 0;
  for (int id = 20; id < 30; ++id) {
    for (uint32_t i = 0; i < 8; ++i) {
      const int64_t time = FrameStart(id) + i * 5 * kMillisecond;
      // Index 0 gets no turn: a node that read just the first value of each list would see a
      // camera at rest. The timestamp completes the sample, and no arrival time is sent.
      host_.SendOne("gyro_azimuth", id, i, i == 0 ? none : 0.2f);
      host_.SendOne("gyro_pitch", id, i, none);
      host_.SendOne("gyro_roll", id, i, none);
      host_.SendOne("gyro_timestamp", id, i, time);
    }
  }
  EXPECT_GT(Skew(Grid(20)), 100);
}

TEST_F(EisNodeTest, DropsSamplesThatComeBeforeTheFrameSize) {
  // These reach to 1790 ms and would do for frame 0, with a skew of about 186. The grid stays
  // straight because they are dropped.
  for (int id = 0; id < 20; ++id) SendGyro(id, 0.2f);
  host_.Send<float>("ois_x_readout", 0, {1});
  host_.Send<float>("ois_y_readout", 0, {1});
  host_.Send<int64_t>("ois_timestamp", 0, {kStart});
  host_.SetFrameSize(1920, 1080);
  SendFrame(0);
  EXPECT_LT(Skew(Grid(0)), 0.1f);
}

TEST_F(EisNodeTest, DoesNotWaitForeverForSamples) {
  host_.SetFrameSize(1920, 1080);
  SendFrame(0);
  // So many milliseconds do not fit into 64 bits as nanoseconds. The node has to report that and
  // return, as no samples will come.
  host_.Send<int64_t>("time_budget_in_ms", 0,
                      {std::numeric_limits<int64_t>::max()});
  base::LogCapture log;
  EXPECT_THAT(Grid(0), ShowsPart(1));
  EXPECT_THAT(log.Errors(), Contains(StartsWith("Impossible time budget")));
}

// Whatever the frame rate.
TEST_F(EisNodeTest, TellsUntilWhenItNeedsSamples) {
  host_.SetFrameSize(1920, 1080);
  // The last sample is at 1040 + 30 = 1070 ms. Frame 2 starts at 1080 ms, and the time it asks for
  // is 243333331 ns later.
  for (int id = 0; id < 2; ++id) SendGyro(id, 0.2f);
  SendFrame(2);
  const base::LogCapture log;
  Grid(2);
  EXPECT_THAT(log.Warnings(),
              Contains("Frame 2 keeps the last mesh. It needs gyro samples "
                       "until 1323333331 ns, but they came until 1070000000 "
                       "ns."));
}

// What a gyro reports that does not move.
constexpr float kDrift = 0.003f;

TEST_F(EisNodeTest, IgnoresTheGyroOnATripod) {
  host_.SetFrameSize(1920, 1080);
  // Taken for a turn, the drift would give a skew of 0.003 * 0.02 * 46523 = 2.8 units. The tripod
  // check is on by default.
  for (int id = 0; id < 40; ++id) SendGyro(id, kDrift);
  SendFrame(20);
  EXPECT_LT(Skew(Grid(20)), 0.1f);
}

TEST_F(EisNodeTest, BelievesTheGyroWithoutATripodDetector) {
  host_.SetProperty<uint8_t>("persist.camera.eis.checktripod", 0);
  host_.SetFrameSize(1920, 1080);
  for (int id = 0; id < 40; ++id) SendGyro(id, kDrift);
  SendFrame(20);
  EXPECT_GT(Skew(Grid(20)), 2);
}

// What is in use must not move when a list grows.
TEST_F(EisNodeTest, TheHostMayWriteResultsWhileAFrameIsProcessed) {
  host_.SetFrameSize(1920, 1080);
  constexpr int kNumFrames = 300;
  // Both threads use it: the main loop moves it on, and the sender reads it to pick a frame and to
  // know when to stop.
  std::atomic<int> frame_id{0};
  std::thread sender([&] {
    for (int i = 0; frame_id < kNumFrames; ++i) {
      // Lengths run from 1 to 1650, the 2 * 33 * 25 values of a full grid, so the list changes its
      // size while the node may be writing to it.
      host_.Send("realtime_grid_transform", frame_id,
                 std::vector<float>(1 + i % 1650));
    }
  });
  for (; frame_id < kNumFrames; ++frame_id) Grid(frame_id);
  sender.join();
  // Comes after the join, as the sender can still write to this frame number when the loop has
  // ended.
  SendFrame(kNumFrames);
  EXPECT_THAT(Grid(kNumFrames), ShowsPart(1));
}

class EisDebugLogTest : public EisNodeTest {
 protected:
  EisDebugLogTest() {
    // Members are initialised before this body runs, so dir_ is ready. Its subdirectory is left to
    // the tests that want files; the last test depends on its absence.
    platform::SetCameraDataDir(dir_);
    host_.SetFrameSize(1920, 1080);
    host_.SetProperty<uint8_t>("persist.camera.eis.debug", 1);
  }
  ~EisDebugLogTest() override {
    platform::SetCameraDataDir("");
    std::filesystem::remove_all(dir_);
  }

  // The contents of all files whose names begin like this.
  std::vector<std::string> Files(const std::string& prefix) const {
    // The directory must exist, or the iterator throws. Its order is unspecified, so tests expect
    // one file for a prefix.
    std::vector<std::string> contents;
    for (const auto& entry :
         std::filesystem::directory_iterator(dir_ + "/eis")) {
      const std::string name = entry.path().filename();
      if (name.compare(0, prefix.size(), prefix) != 0) continue;
      std::ifstream file(entry.path());
      contents.emplace_back(std::istreambuf_iterator<char>(file),
                            std::istreambuf_iterator<char>());
    }
    return contents;
  }

  // The process ID keeps test processes that run at the same time out of each other's files.
  const std::string dir_ =
      testing::TempDir() + "eis_debug_log_test" + std::to_string(getpid());
};

TEST_F(EisDebugLogTest, HoldsSamplesAndTimesWhileTheVideoStreamIsOn) {
  std::filesystem::create_directories(dir_ + "/eis");
  SendFrame(1);
  // Gyro times are logged in microseconds without the rest: 6999 ns becomes 6, and an arrival at
  // 7999 ns becomes 7. Lens offsets are cut towards zero, so -0.9 becomes 0 and -3.2 becomes -3,
  // while lens times stay in nanoseconds.
  host_.Send<float>("gyro_azimuth", 1, {0.5f, 0.25f});
  host_.Send<float>("gyro_pitch", 1, {1, 2});
  host_.Send<float>("gyro_roll", 1, {3, 4});
  host_.Send<int64_t>("gyro_arrival_timestamp", 1, {7999, 8000});
  host_.Send<int64_t>("gyro_timestamp", 1, {5000, 6999});
  host_.Send<float>("ois_x_readout", 1, {-0.9f, 12.7f});
  host_.Send<float>("ois_y_readout", 1, {-3.2f, 1});
  host_.Send<int64_t>("ois_timestamp", 1, {10, 20});
  Grid(1);
  Grid(2);  // Of which the host said nothing.
  SendFrame(3);
  host_.Send<uint8_t>("video_stream_on", 3, {0});
  Grid(3);
  EXPECT_THAT(Files("gyro_log_"),
              ElementsAre("5 0.500000 1.000000 3.000000 7 1\n"
                          "6 0.250000 2.000000 4.000000 8 1\n"));
  EXPECT_THAT(Files("ois_log_"), ElementsAre("1 0 -3 10\n1 12 1 20\n"));
  // Expected twice: frame 2 has no metadata and repeats the line of frame 1, and frame 3 adds none
  // because its stream is off.
  const std::string line = "1040000000 0 333 20000000 1040000000 1.0000 1\n";
  EXPECT_THAT(Files("frame_timestamps_"), ElementsAre(line + line));
}

TEST_F(EisDebugLogTest, HoldsAllSamplesOfAFrameOrNoneIfTheyComeLate) {
  std::filesystem::create_directories(dir_ + "/eis");
  constexpr int kNumFrames = 50;
  for (int id = 0; id < kNumFrames; ++id) {
    SendFrame(id);
    // Runs while Grid processes the same frame, so samples may arrive before, during or after
    // that. It is joined before id changes, which it reads by reference.
    std::thread sender([&] {
      const std::vector<float> offsets(8);
      host_.Send("ois_x_readout", id, offsets);
      host_.Send("ois_y_readout", id, offsets);
      host_.Send("ois_timestamp", id, std::vector<int64_t>(8, FrameStart(id)));
      SendGyro(id, 0);
    });
    Grid(id);
    sender.join();
  }
  SendFrame(kNumFrames);
  host_.Send<uint8_t>("video_stream_on", kNumFrames, {0});
  Grid(kNumFrames);
  for (const char* const log : {"gyro_log_", "ois_log_"}) {
    const std::vector<std::string> files = Files(log);
    ASSERT_EQ(files.size(), 1u);
    // Eight samples of each kind belong to a frame, so a remainder means that a frame was logged
    // in part. A frame left out entirely is fine.
    EXPECT_EQ(std::count(files[0].begin(), files[0].end(), '\n') % 8, 0);
  }
}

TEST_F(EisDebugLogTest, CannotStopTheVideo) {
  base::LogCapture log;
  // The log directory was not created here, so the files cannot be opened. That must cost log
  // lines, but not the grid.
  SendFrame(0);
  EXPECT_THAT(Grid(0), ShowsPart(1));
  EXPECT_THAT(
      log.Errors(),
      IsSupersetOf({HasSubstr("/eis/gyro_log_"),
                    HasSubstr("Frame metadata log file is not open.")}));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
