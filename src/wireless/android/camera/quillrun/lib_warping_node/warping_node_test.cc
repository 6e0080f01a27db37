#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

#include <cmath>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/quillrun/lib_warping_node/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int kNumPoints = 33 * 25;

TEST(WarpingNodeTest, TellsTheCropMarginFromTheStart) {
  TestHost host;
  EXPECT_THAT(host.GetFloats("eis_crop_margin", 0), ElementsAre(0.075f));
  EXPECT_THAT(host.GetFloats("realtime_grid_transform", 0), IsEmpty());
}

TEST(WarpingNodeTest, KeepsPropertiesAsTheyAre) {
  WarpingNode node;
  constexpr std::string_view kProcess = "persist.camera.warping.process";
  const uint32_t sent = 0;
  uint32_t kept = 7;
  EXPECT_TRUE(node.HALGetProperty(kProcess, common::kUint32Code, 1, 0, &kept));
  EXPECT_EQ(kept, 2u);
  EXPECT_TRUE(node.HALSetProperty(kProcess, common::kUint32Code, 1, 0, &sent));
  EXPECT_TRUE(node.HALGetProperty(kProcess, common::kUint32Code, 1, 0, &kept));
  EXPECT_EQ(kept, 0u);

  const base::LogCapture log;
  EXPECT_FALSE(node.HALSetProperty(kProcess, common::kInt32Code, 1, 0, &sent));
  EXPECT_FALSE(node.HALSetProperty("persist.camera.eis.debug",
                                   common::kUint8Code, 1, 0, &sent));
  EXPECT_FALSE(
      node.HALGetProperty("camera_id", common::kUint32Code, 1, 0, &kept));
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre("data type or data size mismatch for "
                  "persist.camera.warping.process",
                  "Node does not have property persist.camera.eis.debug",
                  "Node does not have property camera_id"));
}

TEST(WarpingNodeTest, OnlyCropsFramesOfOtherCameras) {
  TestHost host;
  host.Process(0);
  std::vector<float> mesh = host.GetFloats("realtime_grid_transform", 0);
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  EXPECT_NEAR(mesh[0], -38550.6, 0.05);
  EXPECT_THAT(host.GetFloats("eis_compensation_transform", 0),
              ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));

  // A stabilisation mode that needs no cropping.
  EXPECT_TRUE(host.SetProperty("stabmode", 0u));
  host.SendInts("camera_id", 1, {3});
  host.Process(1);
  mesh = host.GetFloats("realtime_grid_transform", 1);
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  EXPECT_EQ(mesh.front(), -32768);
  EXPECT_EQ(mesh.back(), 24576);
}

TEST(WarpingNodeTest, IgnoresMarginsThatLeaveNothing) {
  for (const float margin : {0.5f, 1e30f, std::nanf("")}) {
    TestHost host;
    EXPECT_TRUE(host.SendFloats("eis_crop_margin", 0, {margin}));
    host.Process(0);
    EXPECT_NEAR(host.GetFloats("realtime_grid_transform", 0)[0], -38550.6, 0.05)
        << margin;
  }
}

TEST(WarpingNodeTest, SaysWhatPartOfTheSensorIsLeft) {
  TestHost host;
  host.BindFrame(0, 4000, 3000);
  for (const int64_t id : {0, 1}) {
    host.SendInts("video_stabilization_mode", id, {id});
    host.SendInts("active_sensor_array_size", id, {4000, 3000});
    host.SendInts("scaler_crop_region", id, {0, 0, 4000, 3000});
    host.Process(id);
  }
  EXPECT_THAT(host.GetInts("scaler_crop_region", 0),
              ElementsAre(0, 0, 4000, 3000));
  EXPECT_THAT(host.GetInts("scaler_crop_region", 1),
              ElementsAre(300, 225, 3400, 2550));
  host.SendInts("video_stabilization_mode", 2, {1});
  host.Process(2);
  EXPECT_THAT(host.GetInts("scaler_crop_region", 2), IsEmpty());
}

// Any values of any tags, for frames around this one.
void SendAnything(int64_t frame_id, std::mt19937* random, TestHost* host) {
  constexpr float kFloats[] = {0,      1,      -1,        0.5f, 4000,
                               1e-38f, -3e38f, HUGE_VALF, NAN};
  constexpr int64_t kInts[] = {0,    1,         2,         -1,       30,
                               4000, INT32_MAX, INT64_MIN, INT64_MAX};
  const auto pick = [random](const auto& from) {
    return from[(*random)() % std::size(from)];
  };
  for (const MetadataTag& tag : kMetadataTags) {
    // The host only reads the mesh.
    if ((*random)() % 4 == 0 || tag.name == "realtime_grid_transform") continue;
    const int64_t id = frame_id + static_cast<int64_t>((*random)() % 3) - 1;
    const uint32_t count = (*random)() % (tag.count + 5);
    if (tag.type_code == common::kFloatCode) {
      std::vector<float> values(count);
      for (float& value : values) value = pick(kFloats);
      host->SendFloats(tag.name, id, values);
    } else {
      std::vector<int64_t> values(count);
      for (int64_t& value : values) value = pick(kInts);
      host->SendInts(tag.name, id, values);
    }
  }
}

TEST(WarpingNodeTest, AnswersWhateverTheHostSends) {
  std::mt19937 random;
  for (int round = 0; round < 300; ++round) {
    const int64_t first_id = round % 3 == 0 ? int64_t{1} << 40 : round % 20;
    TestHost host;
    host.SetProperty("liverf", static_cast<uint8_t>(round % 2));
    host.SetProperty("process", static_cast<uint32_t>(round % 5));
    host.SetProperty("vcmdelay", round % 7 == 0 ? INT32_MIN : round % 4);
    for (int64_t id = first_id; id < first_id + 3; ++id) {
      if (round % 4 != 0) host.BindFrame(id, random() % 100, random() % 100);
      SendAnything(id, &random, &host);
      const int64_t camera_id = random() % 4;
      host.SendInts("camera_id", id, {camera_id});
      host.Process(id);
      if (camera_id == 1) continue;
      ASSERT_THAT(host.GetFloats("realtime_grid_transform", id),
                  SizeIs(2 * kNumPoints))
          << "camera " << camera_id << ", round " << round;
    }
  }
}

// Records two videos in a folder of their own.
class RecordingTest : public testing::Test {
 protected:
  RecordingTest() {
    std::filesystem::create_directories(dir_ + "/warping");
    platform::SetCameraDataDir(dir_);
  }
  ~RecordingTest() override {
    platform::SetCameraDataDir("");
    std::filesystem::remove_all(dir_);
  }

  // The contents of all logs with this name, oldest first.
  std::vector<std::string> Read(const std::string& name) const {
    std::map<std::string, std::string> logs;
    for (const auto& file :
         std::filesystem::directory_iterator(dir_ + "/warping")) {
      const std::string file_name = file.path().filename();
      if (file_name.rfind(name, 0) != 0) continue;
      std::ifstream stream(file.path());
      logs[file_name] = {std::istreambuf_iterator<char>(stream), {}};
    }
    std::vector<std::string> contents;
    for (const auto& [file_name, content] : logs) contents.push_back(content);
    return contents;
  }

  const std::string dir_ = testing::TempDir() + "warping_node_test";
};

TEST_F(RecordingTest, NotesSamplesFacesAndTimingOfEachFrame) {
  TestHost host;
  host.SetProperty("debug", uint8_t{1});
  host.SendInts("video_stream_on", 42, {1});
  host.SendInts("soe_aligned_timestamp", 42, {1000000000});
  host.SendInts("exposure_time", 42, {10000000});
  host.SendInts("rolling_shutter_skew", 42, {30000000});
  host.SendInts("active_sensor_array_size", 42, {4032, 3024});
  host.SendInts("sensor_crop_info", 42, {0, 378, 4032, 2268});
  host.SendInts("lens_vcm_position", 42, {350});
  host.SendInts("camera_id", 42, {1});
  host.SendFloats("gyro_azimuth", 42, {0.5f, 1});
  host.SendFloats("gyro_pitch", 42, {0, 0});
  host.SendFloats("gyro_roll", 42, {0, -1});
  host.SendInts("gyro_arrival_timestamp", 42, {123456790000, 123461790000});
  host.SendInts("gyro_timestamp", 42, {123456789012, 123461789012});
  host.Process(42);
  // Without mesh there is nothing to note.
  host.SendInts("video_stream_on", 43, {1});
  host.SetProperty("process", 0u);
  host.Process(43);
  host.SendInts("video_stream_on", 44, {0});
  host.Process(44);
  EXPECT_THAT(Read("gyro_log_"),
              ElementsAre("123456789 0.500000 0.000000 0.000000 123456790 42\n"
                          "123461789 1.000000 0.000000 -1.000000 123461790 "
                          "42\n"));
  EXPECT_THAT(Read("faceinfo_log_"), ElementsAre("0 \n"));
  EXPECT_THAT(
      Read("frame_timestamps_"),
      ElementsAre("1013750000 10000000 350 22500000 5000000 1.0000 42\n"));

  host.SendInts("video_stream_on", 45, {1});
  host.Process(45);
  EXPECT_THAT(Read("gyro_log_"), SizeIs(2));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
