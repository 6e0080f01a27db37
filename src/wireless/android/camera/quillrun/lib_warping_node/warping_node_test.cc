/*
 * Checks the node from the host's side: a test sends metadata and properties, has a frame
 * processed, then reads back the mesh, the homography or the crop region. Other tests cover logged
 * warnings, recordings, threads that write during processing, and random input. The node remembers
 * what earlier frames told it, so the order of sends and calls matters and tests of frames start
 * with a new node. The selfie tests describe the phone's motion as a turning rate over time and
 * compare a few mesh points with the shift that this motion should give.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/lib_face/embedded_files.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_factory.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/recordings.h"
#include "wireless/android/camera/quillrun/lib_warping_node/selfie_video.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// The mesh has 33 columns and 25 rows, stored row by row. All x values come first and then all y
// values, so point i has its y at kNumPoints + i. An uncropped frame spans -32768 to 32768 across
// and -24576 to 24576 down.
constexpr int kNumPoints = 33 * 25;

// The margin can be read before any frame is processed, whereas a mesh exists only after
// processing.
TEST(WarpingNodeTest, TellsTheCropMarginFromTheStart) {
  TestHost host{std::make_unique<WarpingNode>()};
  EXPECT_THAT(host.Get<float>("eis_crop_margin", 0), ElementsAre(0.075f));
  EXPECT_THAT(host.Get<float>("realtime_grid_transform", 0), IsEmpty());
}

// The outcome is kept for the whole process, so this test needs to make the first call itself:
// after an earlier one, the messages expected below would not be logged again.
TEST(WarpingNodeTest, PreparesLandmarksOnce) {
  const aion::Standin ion;
  // The landmark model is not part of the sources.
  const int has_model =
      common::FindEmbeddedFile(lib_face::kShaderRepository,
                               "contours.tfl.json") != nullptr;
  {
    const base::LogCapture log;
    EXPECT_EQ(QuillNodeInitStatic(QUILL_WARPING_NODE), has_model);
    // Without the model, 1 - has_model is 1 and one warning is expected; with it, the list is
    // empty.
    EXPECT_EQ(log.Warnings(),
              std::vector<std::string>(1 - has_model,
                                       "Contour model cannot be initialized!"));
    EXPECT_THAT(log.Infos(),
                Contains(HasSubstr("Landmark Static Init total: ")));
  }
  // A second capture starts empty, so it shows that the repeated call gives the same answer
  // without doing or logging the work again.
  const base::LogCapture log;
  EXPECT_EQ(QuillNodeInitStatic(QUILL_WARPING_NODE), has_model);
  EXPECT_THAT(log.Warnings(), IsEmpty());
  EXPECT_THAT(log.Infos(), IsEmpty());
}

TEST(WarpingNodeTest, KeepsPropertiesAsTheyAre) {
  WarpingNode node;
  constexpr std::string_view kProcess = "persist.camera.warping.process";
  const uint32_t sent = 0;
  // A value that is neither the default nor the one sent, so the checks notice if nothing is
  // written here.
  uint32_t kept = 7;
  EXPECT_TRUE(node.HALGetProperty(kProcess, common::kUint32Code, 1, 0, &kept));
  EXPECT_EQ(kept, 2u);
  EXPECT_TRUE(node.HALSetProperty(kProcess, common::kUint32Code, 1, 0, &sent));
  EXPECT_TRUE(node.HALGetProperty(kProcess, common::kUint32Code, 1, 0, &kept));
  EXPECT_EQ(kept, 0u);

  const base::LogCapture log;
  // Three refusals, each with its warning: a wrong type for a known property, an unknown name, and
  // a metadata tag, which is not a property even though the node knows it.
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
  TestHost host{std::make_unique<WarpingNode>()};
  host.Process(0);
  std::vector<float> mesh = host.Get<float>("realtime_grid_transform", 0);
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  // The default margin of 0.075 on both sides leaves 1 - 2 * 0.075 = 0.85 of the width, and -32768
  // / 0.85 = -38550.6. Points beyond the frame's edge are how the mesh expresses a crop.
  EXPECT_NEAR(mesh[0], -38550.6, 0.05);
  EXPECT_THAT(host.Get<float>("eis_compensation_transform", 0),
              ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));

  // A stabilisation mode that needs no cropping.
  EXPECT_TRUE(host.SetProperty("persist.camera.warping.stabmode", 0u));
  host.Send<int64_t>("camera_id", 1, {3});
  const base::LogCapture log;
  // Frame 2 names no camera, so camera 3 still counts. The single warning below shows that the
  // node complains once and not for every frame.
  host.Process(1);
  host.Process(2);
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Frame 1 is only cropped: this node is for cameras 1 "
                          "and 2, not for camera 3."));
  mesh = host.Get<float>("realtime_grid_transform", 1);
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  EXPECT_EQ(mesh.front(), -32768);
  EXPECT_EQ(mesh.back(), 24576);
}

TEST(WarpingNodeTest, ShowsMoreOrLessThanTheStabilisationModeNeeds) {
  // In these cases a mode equal to the property gives scale 1, a lower one 0.85 and a higher one 1
  // / 0.85. If the host names no mode, the result is that of mode 1.
  const struct {
    uint32_t needs_no_crop;
    std::vector<int64_t> mode;  // Nothing if the host does not say.
    float scale;
  } cases[] = {{1, {1}, 1},         {1, {0}, 0.85f}, {1, {}, 1},
               {0, {1}, 1 / 0.85f}, {0, {0}, 1},     {2, {1}, 0.85f}};
  for (const auto& c : cases) {
    TestHost host{std::make_unique<WarpingNode>()};
    host.SetProperty("persist.camera.warping.forphoto", 1u);
    host.SetProperty("persist.camera.warping.stabmode", c.needs_no_crop);
    host.Send<int64_t>("camera_id", 0, {1});
    if (!c.mode.empty()) {
      host.Send<int64_t>("video_stabilization_mode", 0, c.mode);
    }
    host.Process(0);
    // A scale of 0.85 puts the first point at -38550.6, outside the frame. At 1 / 0.85 it is at
    // -27852.8, well inside, which shows more than the host's own crop would.
    EXPECT_NEAR(host.Get<float>("realtime_grid_transform", 0)[0],
                -32768 / c.scale, 0.05)
        << c.needs_no_crop << ", " << testing::PrintToString(c.mode);
  }
}

TEST(WarpingNodeTest, RemembersWhichCameraFilms) {
  std::vector<std::vector<float>> meshes;
  // Both runs film the same five frames. Only one repeats the camera and the mode for the sixth,
  // so equal meshes prove that the node kept them from before.
  for (const bool tells_again : {true, false}) {
    SelfieVideo video(std::make_unique<WarpingNode>());
    int id = SelfieVideo::kFirstFrame;
    for (; id < SelfieVideo::kFirstFrame + 5; ++id) {
      video.Mesh(id, [](int64_t) { return 0.2f; });
    }
    if (tells_again) {
      video.host_.Send<int64_t>("camera_id", id, {1});
      video.host_.Send<int64_t>("video_stabilization_mode", id, {1});
    }
    video.host_.Send<int64_t>(
        "soe_aligned_timestamp", id,
        {SelfieVideo::StartMs(id) * SelfieVideo::kMillisecond});
    meshes.push_back(video.Process(id));
  }
  EXPECT_EQ(meshes[0], meshes[1]);
}

TEST(WarpingNodeTest, IgnoresMarginsThatLeaveNothing) {
  // A margin of 0.5 takes both halves and leaves a width of 0, the huge negative one has no usable
  // size, and NaN fails every ordinary comparison. The host may send them all, but the default of
  // 0.075 stays in use.
  for (const float margin : {0.5f, -1e30f, std::nanf("")}) {
    TestHost host{std::make_unique<WarpingNode>()};
    EXPECT_TRUE(host.Send<float>("eis_crop_margin", 0, {margin}));
    host.Process(0);
    EXPECT_NEAR(host.Get<float>("realtime_grid_transform", 0)[0], -38550.6,
                0.05)
        << margin;
  }
}

TEST(WarpingNodeTest, SaysWhatPartOfTheSensorIsLeft) {
  TestHost host{std::make_unique<WarpingNode>()};
  host.BindGreyFrame(0, 4000, 3000);
  host.Send<int64_t>("camera_id", 0, {2});
  const std::vector<int64_t> modes[] = {{}, {0}, {1}};
  for (const int64_t id : {0, 1, 2}) {
    if (!modes[id].empty()) {
      host.Send<int64_t>("video_stabilization_mode", id, modes[id]);
    }
    host.Send<int64_t>("active_sensor_array_size", id, {4000, 3000});
    host.Send<int64_t>("scaler_crop_region", id, {0, 0, 4000, 3000});
    host.Process(id);
  }
  // The margin takes 0.075 * 4000 = 300 columns and 0.075 * 3000 = 225 rows from each side, which
  // leaves 3400 by 2550. Frame 0 has no mode and is cropped like frame 2 with mode 1, while mode 0
  // leaves the whole region.
  EXPECT_THAT(host.Get<int64_t>("scaler_crop_region", 0),
              ElementsAre(300, 225, 3400, 2550));
  EXPECT_THAT(host.Get<int64_t>("scaler_crop_region", 1),
              ElementsAre(0, 0, 4000, 3000));
  // A frame may take two calls.
  for (int call = 0; call < 2; ++call) {
    // The first pass reads the result of one call, the second that of two. If the node cropped its
    // own result again, the left edge would move to 300 + 0.075 * 3400 = 555.
    EXPECT_THAT(host.Get<int64_t>("scaler_crop_region", 2),
                ElementsAre(300, 225, 3400, 2550));
    host.Process(2);
  }
  // No region was sent for frame 3, and that of frame 2 must not be passed off as its own.
  host.Process(3);
  EXPECT_THAT(host.Get<int64_t>("scaler_crop_region", 3), IsEmpty());
}

// With the real engine.
class SelfieVideoTest : public testing::Test, protected SelfieVideo {
 protected:
  // The base class owns the host, so host_ is ready when the body sets the property, before a test
  // sends its first frame.
  SelfieVideoTest() : SelfieVideo(std::make_unique<WarpingNode>()) {
    // There are no models to track faces.
    host_.SetProperty("persist.camera.warping.ftmethod", 2u);
  }
};

TEST_F(SelfieVideoTest, StaysAsItIsWhileThePhoneStandsStill) {
  for (int id = kFirstFrame; id < kFirstFrame + 3; ++id) {
    EXPECT_THAT(
        Mesh(id, [](int64_t) { return 0; }),
        testing::Pointwise(testing::FloatNear(0.5f), MarginGridTransform(0)));
  }
}

// The rows of a frame are exposed one after the other.
TEST_F(SelfieVideoTest, IsNotSlantedWhileThePhoneTurns) {
  const std::vector<float> mesh = Mesh(kFirstFrame, [](int64_t) { return 1; });
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  // At a steady rate of 1 the top and bottom rows move by equal amounts in opposite directions
  // around the middle one. Their distance, 526 + 526 = 1052, is the slant that later tests look
  // for.
  EXPECT_NEAR(mesh[kTop], -526, 5);
  EXPECT_NEAR(mesh[kMiddle], 0, 5);
  EXPECT_NEAR(mesh[kBottom], 526, 12);
}

// The same for a frame late in a video, of which the host tells less often than
// usual, or earlier.
TEST_F(SelfieVideoTest, IsNotSlantedIfTheHostDescribesItsCameraOnce) {
  constexpr int64_t kLast = kFirstFrame + 100;
  // The phone turns only from the start of the last frame, so the slant there depends on samples
  // that are matched to the right time after 100 frames without a new camera description.
  const auto rate = [](int64_t time_ms) { return time_ms > StartMs(kLast); };
  host_.SetFrameSize(640, 360);
  for (int id = 0; id < kFirstFrame; ++id) SendGyro(id, 20, rate);
  SendCamera(kFirstFrame);
  std::vector<float> mesh;
  for (int64_t id = kFirstFrame; id <= kLast; ++id) {
    SendGyro(id, 7, rate);
    SendExposure(id);
    mesh = Process(id);
  }
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  // The difference alone is compared: it measures the slant even if the whole picture is shifted
  // as well.
  EXPECT_NEAR(mesh[kBottom] - mesh[kTop], 1052, 20);
}

TEST_F(SelfieVideoTest, IsNotSlantedIfTheHostIsFarAhead) {
  constexpr int kFramesAhead = 15;
  const auto turn = [](int64_t) { return 1; };
  host_.SetFrameSize(640, 360);
  for (int id = 0; id < kFirstFrame; ++id) SendGyro(id, 20, turn);
  // All metadata of 16 frames arrives before the first of them is processed. That frame must still
  // find its own samples and camera data among those of later frames.
  for (int id = kFirstFrame; id <= kFirstFrame + kFramesAhead; ++id) {
    SendGyro(id, 7, turn);
    SendExposure(id);
    SendCamera(id);
  }
  const std::vector<float> mesh = Process(kFirstFrame);
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  EXPECT_NEAR(mesh[kBottom] - mesh[kTop], 1052, 20);
}

// Where a face moves with the phone, it would wobble.
TEST_F(SelfieVideoTest, StaysSlantedWhereThereIsAFace) {
  // The box and the landmarks are centred on (2000, 1500), and all six face lists are sent because
  // the node ignores faces of which a part is missing.
  host_.Send<float>("face_rects", kFirstFrame, {1500, 900, 2500, 2100});
  host_.Send<int64_t>("face_ids", kFirstFrame, {7});
  host_.Send<float>("face_landmarks_xy", kFirstFrame,
                    {1800, 1300, 2200, 1300, 2000, 1500,  // Eyes and nose.
                     2000, 1700, 1600, 1500, 2400, 1500});
  host_.Send<float>("face_landmarks_z", kFirstFrame, std::vector<float>(6));
  host_.Send<int64_t>("face_num_landmarks", kFirstFrame, {6});
  host_.Send<float>("face_3d_pose", kFirstFrame, {0, 0, 0});
  const std::vector<float> mesh = Mesh(kFirstFrame, [](int64_t) { return 1; });
  ASSERT_THAT(mesh, SizeIs(2 * kNumPoints));
  // Without the face, the top and bottom points would be at -526 and 526, as in the test of the
  // turning phone.
  for (const int i : {kTop, kMiddle, kBottom}) EXPECT_NEAR(mesh[i], 0, 5);
}

TEST_F(SelfieVideoTest, ShowsNothingBeyondTheFrameHoweverThePhoneShakes) {
  // A fixed seed repeats the same shaking in every run, so a failure can be reproduced.
  std::mt19937 random(1);
  std::uniform_real_distribution<float> rate(-2, 2);
  for (int id = kFirstFrame; id < kFirstFrame + 600; ++id) {
    const std::vector<float> mesh =
        Mesh(id, [&](int64_t) { return rate(random); });
    // The central 85 %, which the host shows.
    for (int row = 2; row <= 22; ++row) {
      for (int col = 3; col <= 29; ++col) {
        const int i = row * 33 + col;
        ASSERT_LE(std::abs(mesh[i]), 1.02f * 32768) << id;
        ASSERT_LE(std::abs(mesh[kNumPoints + i]), 1.02f * 24576) << id;
      }
    }
  }
}

TEST_F(SelfieVideoTest, FollowsATurnOfThePhoneSlowly) {
  // 0.01 radians between the fourth frame and the fifth.
  const int64_t turn_ms = StartMs(kFirstFrame + 4);
  // A rate of 2 radians per second during 5 ms adds up to 0.01 radians. The rate is 0 at all other
  // times, so whatever moves afterwards is the node's smoothing.
  const auto rate = [turn_ms](int64_t time_ms) {
    return time_ms > turn_ms - 5 && time_ms <= turn_ms ? 2.0f : 0.0f;
  };
  int64_t id = kFirstFrame;
  for (; id < kFirstFrame + 4; ++id) EXPECT_NEAR(Mesh(id, rate)[kMiddle], 0, 1);
  // The picture first holds back most of the turn, then gives way frame by frame and slightly
  // overshoots. The tolerance is 3 % of the value but at least 4, since 3 % of 13 would be only
  // 0.39.
  for (const float x : {407, 320, 225, 138, 66, 13, -22}) {
    EXPECT_NEAR(Mesh(id++, rate)[kMiddle], x, std::max(0.03f * x, 4.0f)) << id;
  }
  EXPECT_NEAR(host_.Get<float>("eis_compensation_transform", id - 1)[8], 1,
              0.01);
}

TEST_F(SelfieVideoTest, TakesSamplesFromAnotherThread) {
  const auto still = [](int64_t) { return 0; };
  // The first ones come while the engine is made.
  std::thread sender([&] { SendGyro(0, 20, still); });
  host_.SetFrameSize(640, 360);
  sender.join();
  // The loop includes kFirstFrame, whose samples must be there before it is processed. From then
  // on, the thread sends those of the next frame while the current one is in work.
  for (int id = 1; id <= kFirstFrame; ++id) SendGyro(id, 20, still);
  for (int id = kFirstFrame; id < kFirstFrame + 20; ++id) {
    sender = std::thread([&] { SendGyro(id + 1, 7, still); });
    EXPECT_THAT(Mesh(id), SizeIs(2 * kNumPoints));
    // The thread reads id by reference; joining here, before the loop raises it, keeps it from
    // sending samples for the wrong frame.
    sender.join();
  }
}

// What is in use must not move when a list grows.
TEST(WarpingNodeTest, TheHostMayWriteResultsWhileAFrameIsProcessed) {
  TestHost host{std::make_unique<WarpingNode>()};
  constexpr int kNumFrames = 300;
  // It counts the processed frames and also tells the sender when to stop. Both threads use it,
  // hence the atomic.
  std::atomic<int> frame_id{0};
  std::thread sender([&] {
    for (int i = 0; frame_id < kNumFrames; ++i) {
      // Lengths run from 1 to 1650, which is exactly 2 * kNumPoints, so the list keeps growing
      // while the node may be filling it.
      host.Send("realtime_grid_transform", frame_id,
                std::vector<float>(1 + i % 1650));
    }
  });
  for (; frame_id < kNumFrames; ++frame_id) host.Process(frame_id);
  sender.join();
  // With the sender gone, one more frame shows that the node still writes a mesh of full size.
  host.Process(kNumFrames);
  EXPECT_THAT(host.Get<float>("realtime_grid_transform", kNumFrames),
              SizeIs(2 * kNumPoints));
}

// Any values of any tags, for frames around this one.
void SendAnything(int64_t frame_id, std::mt19937* random, TestHost* host) {
  // Besides ordinary values there are zero, a tiny number, a huge negative one, infinity and NaN,
  // to reach divisions and comparisons that fail on them.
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
    // The frame before, this one or the next.
    const int64_t id = frame_id + static_cast<int64_t>((*random)() % 3) - 1;
    // From no values at all to four more than the tag holds, so lists that are empty, short or too
    // long all occur.
    const uint32_t count = (*random)() % (tag.count + 5);
    if (tag.type_code == common::kFloatCode) {
      std::vector<float> values(count);
      for (float& value : values) value = pick(kFloats);
      host->Send<float>(tag.name, id, values);
    } else {
      std::vector<int64_t> values(count);
      for (int64_t& value : values) value = pick(kInts);
      host->Send<int64_t>(tag.name, id, values);
    }
  }
}

TEST(WarpingNodeTest, AnswersWhateverTheHostSends) {
  // The default seed is fixed, so each run sends the same data.
  std::mt19937 random;
  for (int round = 0; round < 300; ++round) {
    // Every third round starts at 2^40, which a frame id cut to 32 bits would not survive. The
    // others start near 0, where the id before the first may be -1.
    const int64_t first_id = round % 3 == 0 ? int64_t{1} << 40 : round % 20;
    TestHost host{std::make_unique<WarpingNode>()};
    // The casts give each property its own type, as a mismatch would be refused and the default
    // would stay.
    host.SetProperty("persist.camera.warping.liverf",
                     static_cast<uint8_t>(round % 2));
    host.SetProperty("persist.camera.warping.process",
                     static_cast<uint32_t>(round % 5));
    host.SetProperty("persist.camera.warping.vcmdelay",
                     round % 7 == 0 ? INT32_MIN : round % 4);
    for (int64_t id = first_id; id < first_id + 3; ++id) {
      if (round % 4 != 0) {
        // Sizes from 0 to 99, so frames without any area occur too.
        host.BindGreyFrame(id, random() % 100, random() % 100);
      }
      SendAnything(id, &random, &host);
      const int64_t camera_id = random() % 4;
      // Sent after the random data, so that it replaces any camera id this frame got there and the
      // check below knows which camera counts.
      host.Send<int64_t>("camera_id", id, {camera_id});
      host.Process(id);
      // Camera 1 only has to get through the call, as no mesh is promised for it here. The others
      // must have a full one whatever was sent.
      if (camera_id == 1) continue;
      ASSERT_THAT(host.Get<float>("realtime_grid_transform", id),
                  SizeIs(2 * kNumPoints))
          << "camera " << camera_id << ", round " << round;
    }
  }
}

TEST(RecordingTest, NotesSamplesFacesAndTimingOfEachFrame) {
  const Recordings recordings;
  TestHost host{std::make_unique<WarpingNode>()};
  host.SetProperty("persist.camera.warping.debug", uint8_t{1});
  host.Send<int64_t>("video_stream_on", 42, {1});
  host.Send<int64_t>("soe_aligned_timestamp", 42, {1000000000});
  host.Send<int64_t>("exposure_time", 42, {10000000});
  host.Send<int64_t>("rolling_shutter_skew", 42, {30000000});
  host.Send<int64_t>("active_sensor_array_size", 42, {4032, 3024});
  host.Send<int64_t>("sensor_crop_info", 42, {0, 378, 4032, 2268});
  host.Send<int64_t>("lens_vcm_position", 42, {350});
  host.Send<int64_t>("camera_id", 42, {1});
  host.Send<float>("gyro_azimuth", 42, {0.5f, 1});
  host.Send<float>("gyro_pitch", 42, {0, 0});
  host.Send<float>("gyro_roll", 42, {0, -1});
  host.Send<int64_t>("gyro_arrival_timestamp", 42,
                     {123456790000, 123461790000});
  host.Send<int64_t>("gyro_timestamp", 42, {123456789012, 123461789012});
  host.Process(42);
  // Without mesh there is nothing to note.
  host.Send<int64_t>("video_stream_on", 43, {1});
  host.SetProperty("persist.camera.warping.process", 0u);
  host.Process(43);
  host.Send<int64_t>("video_stream_on", 44, {0});
  host.Process(44);
  // Times are noted in microseconds: 123456789012 ns becomes 123456789. The three rates, the
  // arrival time and the frame id follow. Frame 43 adds no line.
  EXPECT_THAT(recordings.Read("gyro_log_"),
              ElementsAre("123456789 0.500000 0.000000 0.000000 123456790 42\n"
                          "123461789 1.000000 0.000000 -1.000000 123461790 "
                          "42\n"));
  EXPECT_THAT(recordings.Read("faceinfo_log_"), ElementsAre("0 \n"));
  // The crop keeps 2268 of 3024 rows, so its share of the 30000000 ns skew is 22500000. It starts
  // 378 rows down, which is 3750000 ns later; with the exposure of 10000000 this gives 1013750000.
  EXPECT_THAT(
      recordings.Read("frame_timestamps_"),
      ElementsAre("1013750000 10000000 350 22500000 5000000 1.0000 42\n"));

  // The stream was off in frame 44, so turning it on again begins a second recording instead of
  // adding to the first.
  host.Send<int64_t>("video_stream_on", 45, {1});
  host.Process(45);
  EXPECT_THAT(recordings.Read("gyro_log_"), SizeIs(2));
}

TEST(RecordingTest, NotesFacesEvenIfTheyHaveNoSay) {
  const Recordings recordings;
  TestHost host{std::make_unique<WarpingNode>()};
  host.SetFrameSize(4000, 2250);
  host.SetProperty("persist.camera.warping.debug", uint8_t{1});
  host.Send<int64_t>("video_stream_on", 0, {1});
  host.Send<int64_t>("camera_id", 0, {1});
  host.Send<int64_t>("video_stabilization_mode", 0, {0});
  host.Send<int64_t>("active_sensor_array_size", 0, {4000, 3000});
  host.Send<int64_t>("sensor_crop_info", 0, {0, 375, 4000, 2250});
  host.Send<int64_t>("sensor_fd_buffer_crop_info", 0, {0, 375, 4000, 2250});
  host.Send<float>("face_rects", 0, {1000, 875, 2000, 1625});
  host.Send<int64_t>("face_ids", 0, {7});
  host.Send<float>("face_3d_pose", 0, {10, 20, 30});
  host.Send<float>("face_landmarks_xy", 0, {0});
  host.Send<float>("face_landmarks_z", 0, {0});
  host.Send<int64_t>("face_num_landmarks", 0, {0});
  host.Process(0);
  // Point 8 lies a quarter of the way along the first row, at -16384 in an uncropped mesh, and
  // -16384 / 0.85 = -19275.3. It is where a plain crop puts it, so the face has not moved it.
  EXPECT_NEAR(host.Get<float>("realtime_grid_transform", 0)[8], -19275.3, 0.1);
  host.Send<int64_t>("video_stream_on", 1, {0});
  host.Process(1);
  // The box is noted as fractions of the crop: 1000 / 4000 = 0.25 and 2000 / 4000 = 0.5 across,
  // then (875 - 375) / 2250 = 0.222222 and (1625 - 375) / 2250 = 0.555556 down. The line ends with
  // the face's id.
  EXPECT_THAT(recordings.Read("faceinfo_log_"),
              ElementsAre("1 10.000000 20.000000 30.000000 1.000000 0.250000 "
                          "0.500000 0.222222 0.555556  0 1.000000 7 \n"));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
