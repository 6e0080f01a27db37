/*
 * Runs whole videos of a simulated phone through the manager and checks the meshes that come out.
 * A test turns the phone with Turn, which adds gyro samples, then hands over frames with Process,
 * and reads with SourceX how far the output looks aside. Samples must normally reach the end of a
 * frame's readout before that frame is processed; tests that break this rule do so to see the last
 * result repeated. Derived fixtures change settings for borders, call order, time budget and
 * faces. A test's time only runs forward, since gyro_ns_ is shared by its calls.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_manager.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/android_log.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;
using lib_face::FaceInfo;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::FloatNear;
using testing::Ge;
using testing::Le;
using testing::Pointwise;
using testing::Truly;

constexpr int kWidth = 640;
constexpr int kHeight = 360;
constexpr int64_t kSecondNs = 1000000000;
// 200 samples per second, so six or seven fall between two frames at 30 per second.
constexpr int64_t kGyroStepNs = 5000000;
constexpr int64_t kReadoutNs = 22500000;

constexpr FilterMode kExtract = FilterMode::kExtractFaceInfo;
constexpr FilterMode kFilter = FilterMode::kFilteringAfterFaceInfoExtracted;
constexpr FilterMode kBoth = FilterMode::kExtractAndFilter;

const util::StatusOr<FaceInfo> kNoFaces = util::NotFoundError("");

KalmetSettings Settings() {
  KalmetSettings settings;
  KalmetDefaultFaceTrackerOptions(&settings.face_tracker);
  KalmetDefaultOptions(&settings.optimization, eis::kSelfieDevice);
  settings.optimization.set_time_budget_ms(0);
  settings.optimization.set_face_tracker_method(2);
  settings.motion_filter = eis::GetMotionFilteringParams(eis::kSelfieDevice);
  return settings;
}

// A frontal face with the nine landmarks that stabilisation follows. The centre
// is a fraction of the frame.
FaceInfo Face(const Vector2_32f& center) {
  FaceInfo faces;
  faces.face_boxes = {{center.x() - 0.1f, center.x() + 0.1f, center.y() - 0.2f,
                       center.y() + 0.2f}};
  faces.poses = {{0, 0, 0, 1}};
  faces.track_ids = {1};
  faces.landmark_confidences = {1};
  faces.landmarks.emplace_back();
  // Units of the head model, of which 25 pixels make one.
  for (const Vector2_32f& place : {Vector2_32f{-0.6f, -0.92f},
                                   {0.6f, -0.92f},
                                   {-1.39f, -0.94f},
                                   {1.39f, -0.94f},
                                   {-1, -0.97f},
                                   {1, -0.97f},
                                   {0, 0.18f},
                                   {0.57f, 0.35f},
                                   {-0.57f, 0.35f}}) {
    // The offset is in pixels until it is divided by the frame's size. Around the middle, {0.6,
    // -0.92} is 15 pixels right and 23 up, which gives (0.523, 0.436).
    const Vector2_32f p = center + place * 25.0f / Vector2_32f{kWidth, kHeight};
    faces.landmarks[0].push_back({p.x(), p.y(), 1});
  }
  return faces;
}

// A phone in a hand. Its camera takes 30 frames per second and needs two thirds
// of that time to read one out.
class KalmetManagerTest : public testing::Test {
 protected:
  explicit KalmetManagerTest(const KalmetSettings& settings = Settings())
      : manager_(kWidth, kHeight, settings) {}

  static eis::FrameMetadata Frame(int frame) {
    eis::FrameMetadata metadata;
    metadata.focal_ratio = metadata.lock_focal_ratio = 6.17f / 4.38f;
    // The first frame comes after one second, so that samples can precede it. Multiplying before
    // dividing keeps rounding from adding up: frame 3 is at exactly 1.1 s.
    metadata.gyro_timestamp_ns = kSecondNs + frame * kSecondNs / 30;
    metadata.readout_duration_ns = kReadoutNs;
    return metadata;
  }

  // Adds samples up to a time.
  void Turn(const Vector3_32f& radians_per_second, int64_t until_ns) {
    // The rate holds for each step of 5 ms, and the last step may pass until_ns. A time already
    // reached adds nothing. Since gyro_ns_ stays, the next call goes on where this one ended.
    while (gyro_ns_ < until_ns) {
      gyro_ns_ += kGyroStepNs;
      ASSERT_TRUE(manager_.AddGyroSample(
          {radians_per_second.x(), radians_per_second.y(),
           radians_per_second.z(), gyro_ns_, eis::Quaternion()}));
    }
  }

  KalmetResult Process(const eis::FrameMetadata& frame, FilterMode mode = kBoth,
                       const util::StatusOr<FaceInfo>& detected = kNoFaces,
                       const util::StatusOr<FaceInfo>& complete = kNoFaces) {
    // A new result for each call: if the mode only extracts, its mesh stays empty, which
    // SequenceTest relies on.
    KalmetResult result;
    manager_.Process(luma_, frame, detected, complete, mode, 0, &result);
    return result;
  }

  // From how far right of the frame's centre the middle of an output row comes,
  // in units of 1 / 65536 of the width. The output has 25 rows.
  static float SourceX(const KalmetResult& result, int row) {
    // Column 16 is the middle of 33, and the rows run from 0 to 24. A source at 0.508 of the width
    // gives 0.008 * 65536, about 524.
    return (eis::ComputeInverseMesh(result.mesh, 33, 25)
                .GridData()
                .At(16, row)
                .x() -
            0.5f) *
           65536;
  }

  // Whether what remains when the node cuts 0.075 off each side lies in the
  // frame.
  static bool StaysInside(const KalmetResult& result) {
    // 41 vertices make 40 cells of 0.025 each, so vertices 3 and 37 lie at 0.075 and 0.925, just
    // on the edge of what remains.
    const common::WarpMesh source =
        eis::ComputeInverseMesh(result.mesh, 41, 41);
    for (int row = 3; row <= 37; ++row) {
      for (int col = 3; col <= 37; ++col) {
        for (const float v : source.GridData().At(col, row).values) {
          // Written as a negated range so that a NaN fails as well.
          if (!(v >= -0.01f && v <= 1.01f)) return false;
        }
      }
    }
    return true;
  }

  // In cells of the 12 x 12 vertices.
  static common::PlacementMesh Warp(const KalmetResult& result) {
    common::PlacementMesh mesh;
    result.mesh.ToWarpMesh({11, 11}, &mesh);
    return mesh;
  }

  KalmetManager manager_;
  int64_t gyro_ns_ = 0;
  common::Plane<uint8_t, 1> luma_ = {kWidth, kHeight};
};

TEST_F(KalmetManagerTest, LeavesAStillCameraAlone) {
  for (int i = 0; i < 5; ++i) {
    const eis::FrameMetadata frame = Frame(i);
    Turn({}, frame.gyro_timestamp_ns + kReadoutNs);
    const KalmetResult result = Process(frame);
    std::vector<float> vertices;
    result.mesh.GetRawData(&vertices);
    // Four floats make a vertex: two positions, which are equal where the warp changes nothing.
    for (size_t v = 0; v < vertices.size(); v += 4) {
      EXPECT_NEAR(vertices[v], vertices[v + 2], 1e-5f);
      EXPECT_NEAR(vertices[v + 1], vertices[v + 3], 1e-5f);
    }
    EXPECT_THAT(result.compensation,
                Pointwise(FloatNear(1e-5f),
                          std::vector<float>{1, 0, 0, 0, 1, 0, 0, 0, 1}));
  }
}

TEST_F(KalmetManagerTest, StraightensWhatTheRollingShutterSkews) {
  const eis::FrameMetadata frame = Frame(0);
  Turn({0, 1, 0}, frame.gyro_timestamp_ns + kReadoutNs);
  const KalmetResult result = Process(frame);
  // The top row is read 11.25 ms before the middle one, in which the phone turns 0.01125 radians.
  // At about 465 units per 0.01 radians that is some 523. Row 23 lies 11/24 of the readout after
  // the middle: 10.3 ms, or 480.
  EXPECT_NEAR(SourceX(result, 0), -526, 5);
  EXPECT_NEAR(SourceX(result, 12), 0, 5);
  EXPECT_NEAR(SourceX(result, 23), 482, 5);
}

TEST_F(KalmetManagerTest, LeavesTheSkewWhereThereIsAFace) {
  FaceInfo faces = Face({0.5f, 0.5f});
  faces.landmarks = {{{0.45f, 0.45f, 1},
                      {0.55f, 0.45f, 1},
                      {0.5f, 0.55f, 1},
                      {0.5f, 0.6f, 1},
                      {0.42f, 0.5f, 1},
                      {0.58f, 0.5f, 1}}};
  const eis::FrameMetadata frame = Frame(0);
  Turn({0, 1, 0}, frame.gyro_timestamp_ns + kReadoutNs);
  const KalmetResult result = Process(frame, kBoth, faces);
  // The phone turns as in the test before, yet no row may be shifted against another. The
  // landmarks alone bring this about, for the result reports no face.
  for (const int row : {0, 12, 24}) EXPECT_NEAR(SourceX(result, row), 0, 5);
  EXPECT_EQ(result.faces.NumFaces(), 0);
}

// With the default weights, each angle v of the virtual camera is
// v = 1.5 v' - 0.625 v" + 0.125 r, where r is that of the real one.
TEST_F(KalmetManagerTest, FollowsATurnSmoothly) {
  // Four frames at rest give the filter a settled past, so v' and v" are both 0 when the turn
  // comes.
  for (int i = 0; i < 4; ++i) {
    Turn({}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    Process(Frame(i));
  }
  Turn({0, 2, 0}, gyro_ns_ + kGyroStepNs);  // 0.01 radians, between frames.
  int frame = 4;
  // What remains is r - v, with r = 0.01. At first v = 0.125 * 0.01 = 0.00125, which leaves
  // 0.00875, or 407 units. Then v = 1.5 * 0.00125 + 0.00125 = 0.003125, which leaves 320. In the
  // last frame v has swung past r to 0.01047, hence -22.
  for (const float x : {407, 320, 225, 138, 66, 13, -22}) {
    Turn({}, Frame(frame).gyro_timestamp_ns + kReadoutNs);
    const KalmetResult result = Process(Frame(frame));
    EXPECT_NEAR(SourceX(result, 12), x, std::max(3.0f, 0.02f * x));
    // To the right in the source is to the left in the output.
    EXPECT_NEAR(result.compensation[2], -2 * x / 65536, 0.0003f);
    ++frame;
  }
}

TEST_F(KalmetManagerTest, ComesBackToTheMiddleAfterAFastTurn) {
  float x = 0;
  for (int i = 0; i < 90; ++i) {
    // One second at 1.5 radians per second, far more than the margin can hide, then two seconds at
    // rest in which the virtual camera must catch up.
    const float rate = i < 30 ? 1.5f : 0.0f;
    Turn({0, rate, 0}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    x = SourceX(Process(Frame(i)), 12);
  }
  EXPECT_NEAR(x, 0, 50);
}

TEST_F(KalmetManagerTest, KeepsFasterVideosAsSteadyAndSlowOnesMore) {
  float usual = 0;
  eis::FrameMetadata frame = Frame(0);
  // A readout of 7 ms still fits between two frames at 120 per second, which are 8.3 ms apart.
  frame.readout_duration_ns = 7000000;
  // 30 comes first because it sets the sway with which the other rates are compared.
  for (const int rate : {30, 15, 60, 120}) {
    float sway = 0;
    for (int i = 0; i < 2 * rate; ++i) {
      while (gyro_ns_ < frame.gyro_timestamp_ns + frame.readout_duration_ns) {
        const float seconds = 1e-9f * static_cast<float>(gyro_ns_);
        // The hand shakes about four times a second, by 0.3 / 25 = 0.012 radians to each side. The
        // rate must change with each sample, so each call adds just one.
        Turn({0, 0.3f * std::cos(25 * seconds), 0}, gyro_ns_ + kGyroStepNs);
      }
      const float angle = Process(frame).debug_info.virtual_angles.y();
      // The first second is left out, as the filter still settles from the rate before.
      if (i >= rate) sway = std::max(sway, std::abs(angle));
      frame.gyro_timestamp_ns += kSecondNs / rate;
    }
    if (rate == 30) usual = sway;
    // The slow video must sway less than half as much; the fast ones may come near the usual sway
    // but not reach twice of it.
    EXPECT_LT(sway, (rate < 30 ? 0.5f : 1.8f) * usual) << rate;
  }
}

TEST_F(KalmetManagerTest, TrailsTurnsByTheSameTimeInFasterVideos) {
  eis::FrameMetadata frame = Frame(0);
  frame.readout_duration_ns = 7000000;
  float speed = 0.4f;
  for (const int rate : {30, 60, 120}) {
    // Turning the other way each time brings the phone back instead of ever further round.
    speed = -speed;
    FaceGyroFilterDebugInfo info;
    for (int i = 0; i < 2 * rate; ++i) {
      Turn({0, speed, 0}, frame.gyro_timestamp_ns + frame.readout_duration_ns);
      info = Process(frame).debug_info;
      frame.gyro_timestamp_ns += kSecondNs / rate;
    }
    const float lead = info.real_angles.y() - info.virtual_angles.y();
    // In an even turn, v = 1.5 v' - 0.625 v" + 0.125 r settles two frames behind r: for a lag of L
    // frames it gives 0.125 L = 0.25. At 30 frames per second that is 2 / 30 s, and faster videos
    // must keep this time, not the number of frames.
    EXPECT_NEAR(lead / speed, 2 / 30.0f, 0.003f) << rate;
  }
}

TEST_F(KalmetManagerTest, PansEvenlyWhenAFrameIsLost) {
  constexpr int kLost = 30;
  float last = 0;
  for (int i = 0; i < 40; ++i) {
    Turn({0, 0.3f, 0}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    // The lost frame's samples have been added before this, so the phone turns on while the filter
    // sees a gap of two intervals.
    if (i == kLost) continue;
    const float x = SourceX(Process(Frame(i)), 12);
    // The phone turns by 465 from frame to frame.
    if (i > kLost - 5) {
      // A filter that took the gap for one interval would fall behind by up to a frame's turn of
      // 465; 150 leaves no room for that.
      EXPECT_NEAR(x, last, 150) << i;
    }
    last = x;
  }
}

TEST_F(KalmetManagerTest, PansEvenlyWhenAFrameComesTwice) {
  constexpr int kTwice = 30;
  float last = 0;
  for (int i = 0; i < 40; ++i) {
    Turn({0, 0.3f, 0}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    const float x = SourceX(Process(Frame(i)), 12);
    if (i >= kTwice) {
      EXPECT_NEAR(x, last, 150) << i;
    }
    // The repeated frame has the same timestamp, so no time has passed and the answer must be
    // exactly equal. The next frame is then compared with the repeat, to show that the virtual
    // camera did not stop or take an extra step.
    last = i == kTwice ? SourceX(Process(Frame(i)), 12) : x;
    EXPECT_EQ(last, x);
  }
}

TEST_F(KalmetManagerTest, KeepsPanningWhenTwoFramesAreSwapped) {
  constexpr int kSwapped = 30;
  float usual = 0;
  for (int i = 0; i < 40; ++i) {
    // The frames arrive as 29, 31, 30, 32, so time runs backwards once.
    const int frame = i == kSwapped ? i + 1 : i == kSwapped + 1 ? i - 1 : i;
    // Samples reach one frame further than usual, or frame 31 would come without its own when it
    // is handed over early.
    Turn({0, 0.3f, 0}, Frame(i + 1).gyro_timestamp_ns + kReadoutNs);
    const float x = SourceX(Process(Frame(frame)), 12);
    if (i < kSwapped) {
      usual = x;
    } else {
      EXPECT_NEAR(x, usual, 300) << frame;
    }
  }
}

TEST_F(KalmetManagerTest, PansEvenlyWhenGyroSamplesComeLate) {
  constexpr int kLate = 30;
  float last = 0;
  for (int i = 0; i < 40; ++i) {
    const eis::FrameMetadata frame = Frame(i);
    // The late frame has samples only up to the start of its readout, so its lower rows have no
    // known rotation.
    Turn({0, 0.3f, 0}, frame.gyro_timestamp_ns + (i == kLate ? 0 : kReadoutNs));
    const float x = SourceX(Process(frame), 12);
    if (i >= kLate) {
      // The late frame repeats the last mesh, and the one after it must go on from there. 50 is
      // about a tenth of a frame's turn.
      EXPECT_NEAR(x, last, 50) << i;
    }
    last = x;
  }
}

TEST_F(KalmetManagerTest, DoesNotJumpAfterAPause) {
  for (int i = 0; i < 10; ++i) {
    Turn({}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    Process(Frame(i));
  }
  for (const int first_frame : {16, 76}) {  // After 0.2 and 1.7 s.
    // The phone turns only while no frames come, by about 0.18 radians in the first pause. A
    // camera that eased over from its old pose would look thousands of units aside, but the frames
    // after the pause must start straight.
    Turn({0, 1, 0}, Frame(first_frame - 1).gyro_timestamp_ns);
    for (int i = first_frame; i < first_frame + 10; ++i) {
      Turn({}, Frame(i).gyro_timestamp_ns + kReadoutNs);
      EXPECT_NEAR(SourceX(Process(Frame(i)), 12), 0, 5) << i;
    }
  }
}

TEST_F(KalmetManagerTest, NeverShowsWhatLiesBeyondTheFrame) {
  // A fixed seed, so that a failing frame can be met again.
  std::mt19937 random(1);
  std::uniform_real_distribution<float> rate(-2, 2);
  for (int i = 0; i < 600; ++i) {
    const eis::FrameMetadata frame = Frame(i);
    while (gyro_ns_ < frame.gyro_timestamp_ns + kReadoutNs) {
      // New rates for each sample shake all three axes within a single readout, which bends the
      // rows as well as moving the whole picture.
      Turn({rate(random), rate(random), rate(random)}, gyro_ns_ + kGyroStepNs);
    }
    ASSERT_TRUE(StaysInside(Process(frame))) << i;
  }
}

// The virtual camera's search, which only prefers to stay inside, is told
// nothing about the border here.
class BorderLimitTest : public KalmetManagerTest {
 protected:
  BorderLimitTest() : KalmetManagerTest(CarelessSettings()) {}

  static KalmetSettings CarelessSettings() {
    KalmetSettings settings = Settings();
    // Without this weight, only the limit applied after the search can keep the border hidden.
    settings.optimization.set_pose_protrusion_weight(0);
    return settings;
  }
};

TEST_F(BorderLimitTest, HoldsTheVirtualCameraBackWhenThePhoneSwings) {
  for (int i = 0; i < 30; ++i) {
    const eis::FrameMetadata frame = Frame(i);
    // 2 radians per second are about 3100 units per frame. Trailing by two frames would take 6200,
    // but the margin of 0.075 is only 4915 units wide, so the limit must act.
    const float rate = i >= 10 && i < 20 ? 2.0f : 0.0f;
    Turn({0, rate, 0}, frame.gyro_timestamp_ns + kReadoutNs);
    ASSERT_TRUE(StaysInside(Process(frame))) << i;
  }
}

TEST_F(KalmetManagerTest, OnlyCropsFramesOfAnImpossibleLens) {
  int frame_index = 0;
  // Usable lenses come in between to show that a bad frame leaves nothing behind that spoils the
  // next.
  for (const float focal_ratio : {1e-25f, 1.4f, 1e25f, 1.4f}) {
    eis::FrameMetadata frame = Frame(frame_index++);
    Turn({0, 0.1f, 0}, frame.gyro_timestamp_ns + kReadoutNs);
    frame.focal_ratio = frame.lock_focal_ratio = focal_ratio;
    const KalmetResult result = Process(frame);
    std::vector<float> vertices;
    result.mesh.GetRawData(&vertices);
    // The range also catches what is not a number, since NaN satisfies neither comparison.
    EXPECT_THAT(vertices, Each(AllOf(Ge(-1), Le(2)))) << focal_ratio;
    EXPECT_THAT(result.compensation, Each(AllOf(Ge(-1), Le(2)))) << focal_ratio;
  }
}

// Its middle row has samples, so that the others must be asked for.
TEST_F(KalmetManagerTest, LeavesFramesAloneThatTakeYears) {
  eis::FrameMetadata frame = Frame(0);
  Turn({0, 0.1f, 0}, frame.gyro_timestamp_ns + kReadoutNs);
  frame.readout_duration_ns = int64_t{1} << 62;
  // 2^62 ns are some 146 years. Going back by half of them puts the middle row at the usual time
  // of frame 0, where samples exist, while the first and last rows are decades away from any.
  frame.gyro_timestamp_ns -= frame.readout_duration_ns / 2;
  const KalmetResult result = Process(frame);
  EXPECT_THAT(result.compensation,
              Pointwise(FloatNear(1e-5f),
                        std::vector<float>{1, 0, 0, 0, 1, 0, 0, 0, 1}));
}

struct SequenceCase {
  const char* name;
  std::vector<FilterMode> modes;
  // Of the last call: whether it answers, and whether it only crops.
  bool answers;
  bool refused;
};

class SequenceTest : public KalmetManagerTest,
                     public testing::WithParamInterface<SequenceCase> {
 protected:
  SequenceTest() : KalmetManagerTest(ZoomingSettings()) {}

  static KalmetSettings ZoomingSettings() {
    KalmetSettings settings = Settings();
    // With this zoom the cut margin shows in the result, so cropping can be told from a warp that
    // changes nothing.
    settings.motion_filter.use_zoom_by_cropping_size = true;
    return settings;
  }
};

TEST_P(SequenceTest, FilteringFollowsExtraction) {
  // Samples for ten frames, more than the longest sequence needs, so that a refusal can only come
  // from the order of modes.
  Turn({}, Frame(9).gyro_timestamp_ns);
  KalmetResult result;
  int refusals = 0;
  for (size_t i = 0; i < GetParam().modes.size(); ++i) {
    // A new capture for each call, so that refusals ends up with the errors of the last one alone.
    const base::LogCapture log;
    result = Process(Frame(static_cast<int>(i)), GetParam().modes[i]);
    refusals = static_cast<int>(log.Errors().size());
  }
  // The flag counts as 0 or 1, so a refused call must log exactly one error.
  EXPECT_EQ(refusals, GetParam().refused);
  if (!GetParam().answers) {
    EXPECT_EQ(result.mesh.num_cols(), 0u);
    return;
  }
  // The margin is cut away, with or without stabilisation.
  constexpr float kZoom = 1 / 0.85f;
  EXPECT_THAT(result.compensation,
              Pointwise(FloatNear(1e-5f),
                        std::vector<float>{kZoom, 0, 0, 0, kZoom, 0, 0, 0, 1}));
  // 0.075 off each side leaves 0.85 of the picture, which is enlarged by 1.176. The corner
  // therefore moves to 0.5 - 0.588 = -0.088.
  EXPECT_NEAR(result.mesh.GetVertex(0, 0).warped_x, 0.5f - 0.5f * kZoom, 1e-5f);
}

// A refused call still answers with a crop, even where it asked only to extract. BothAfterRefusal
// shows that a refusal ends the sequence, so the next frame is free again. CropOnly counts as
// refused because asking for it logs the same error.
INSTANTIATE_TEST_SUITE_P(
    KalmetManager, SequenceTest,
    testing::Values(
        SequenceCase{"Both", {kBoth, kBoth}, true, false},
        SequenceCase{"ExtractionAlone", {kExtract}, false, false},
        SequenceCase{"InTwoSteps", {kExtract, kFilter}, true, false},
        SequenceCase{"AgainInTwoSteps",
                     {kExtract, kFilter, kExtract, kFilter},
                     true,
                     false},
        SequenceCase{"FilterFirst", {kFilter}, true, true},
        SequenceCase{"FilterTwice", {kExtract, kFilter, kFilter}, true, true},
        SequenceCase{"ExtractTwice", {kExtract, kExtract}, true, true},
        SequenceCase{"BothAfterExtraction", {kExtract, kBoth}, true, true},
        SequenceCase{"BothAfterRefusal", {kFilter, kBoth}, true, false},
        SequenceCase{"CropOnly", {FilterMode::kCropOnly}, true, true}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(KalmetManagerTest, RepeatsTheLastResultWithoutGyroSamples) {
  const base::LogCapture log;
  // The camera opens before its first sample arrives.
  EXPECT_NEAR(SourceX(Process(Frame(0)), 12), 0, 0.1f);
  EXPECT_THAT(log.Warnings(), Contains("Gyro filtering failed. Skip the face "
                                       "motion filtering part."));
  for (int i = 0; i < 4; ++i) {
    Turn({}, Frame(i).gyro_timestamp_ns + kReadoutNs);
    Process(Frame(i));
  }
  Turn({0, 2, 0}, gyro_ns_ + kGyroStepNs);
  Turn({}, Frame(4).gyro_timestamp_ns + kReadoutNs);
  const float last = SourceX(Process(Frame(4)), 12);
  EXPECT_NEAR(last, 407, 8);
  // No sample was added since frame 4's readout, so frame 5 has none and must show the same
  // picture again.
  EXPECT_NEAR(SourceX(Process(Frame(5)), 12), last, 0.1f);
  // The virtual camera goes on with the real one, which did not turn since.
  Turn({}, Frame(6).gyro_timestamp_ns + kReadoutNs);
  EXPECT_NEAR(SourceX(Process(Frame(6)), 12), last, 0.1f);
}

TEST_F(KalmetManagerTest, IgnoresTheNoiseOfAGyroAtRest) {
  // Half a second tells that the phone stands on a tripod.
  Turn({0, 0.003f, 0}, 10 * kSecondNs);
  // At 0.003 radians per second, half a second gives 0.0015 before the samples are set to zero.
  // Without tripod detection the angle would have grown to about 0.023 by frame 200, which is 7.7
  // s in.
  EXPECT_LT(Process(Frame(200)).debug_info.real_angles.y(), 0.0016f);
}

TEST_F(KalmetManagerTest, RefusesBrokenGyroSamples) {
  Turn({}, kSecondNs / 2);
  // The time is new, so only the NaN can be the reason to refuse this one. The next sample has
  // good values but the last one's time.
  EXPECT_FALSE(manager_.AddGyroSample(
      {std::nanf(""), 0, 0, gyro_ns_ + 1, eis::Quaternion()}));
  EXPECT_FALSE(manager_.AddGyroSample({0, 0, 0, gyro_ns_, eis::Quaternion()}));
  // The refused samples must leave the queue usable: later ones are accepted, and the frame comes
  // out straight.
  Turn({}, Frame(0).gyro_timestamp_ns + kReadoutNs);
  EXPECT_NEAR(SourceX(Process(Frame(0)), 12), 0, 0.1f);
}

class BudgetTest : public KalmetManagerTest {
 protected:
  BudgetTest() : KalmetManagerTest(HastySettings()) {}

  static KalmetSettings HastySettings() {
    KalmetSettings settings = Settings();
    settings.optimization.set_time_budget_ms(200);
    settings.optimization.set_gyro_only(false);
    return settings;
  }

  KalmetResult ProcessSlowly(const eis::FrameMetadata& frame) {
    // The log is slow, and two kinds of faces at once are worth a line.
    platform::SetAndroidLogSink([](int, const char*, const char*) {
      // The sink removes itself before it sleeps, so only the first log line is slow.
      platform::SetAndroidLogSink(nullptr);
      // 210 ms are just longer than the budget of 200, so this one pause is enough to use it up.
      std::this_thread::sleep_for(std::chrono::milliseconds(210));
    });
    const FaceInfo face = Face({0.5f, 0.5f});
    return Process(frame, kBoth, face, face);
  }
};

TEST_F(BudgetTest, RepeatsTheLastResultWhenAFrameTakesTooLong) {
  Turn({0, 1, 0}, Frame(9).gyro_timestamp_ns + kReadoutNs);
  const KalmetResult first = Process(Frame(0));
  const base::LogCapture log;
  const KalmetResult late = ProcessSlowly(Frame(1));
  // The phone turned on by 0.033 radians, so only a repeated mesh can be this close to the first.
  EXPECT_NEAR(SourceX(late, 0), SourceX(first, 0), 0.1f);
  // It tells all the same how the phone turned.
  EXPECT_NEAR(
      late.debug_info.real_angles.y() - first.debug_info.real_angles.y(),
      1 / 30.0f, 1e-3f);
  EXPECT_THAT(log.Warnings(),
              Contains("Face tracking and landmark detection took too long. "
                       "Returning the previous stabilization result."));
}

TEST_F(BudgetTest, SteadiesByGyroHoweverLongFacesTake) {
  manager_.SetGyroOnly(true);
  Turn({0, 1, 0}, Frame(9).gyro_timestamp_ns + kReadoutNs);
  const KalmetResult first = Process(Frame(0));
  const KalmetResult late = ProcessSlowly(Frame(1));
  // Between the frames the phone turns by about 1550 units, of which the virtual camera follows
  // only a part at once. A difference above 500 therefore proves that this frame was filtered and
  // not repeated.
  EXPECT_GT(std::abs(SourceX(late, 0) - SourceX(first, 0)), 500);
}

// Until it knows how the phone turned, the host may wait for the next frame.
TEST_F(BudgetTest, DoesNotCountTheTimeBetweenTwoCalls) {
  Turn({0, 1, 0}, Frame(0).gyro_timestamp_ns + kReadoutNs);
  Process(Frame(0), kExtract);
  // Longer than the whole budget. The filtering half must still give its own result, with the same
  // skew taken out as for a frame processed in one call.
  std::this_thread::sleep_for(std::chrono::milliseconds(210));
  EXPECT_NEAR(SourceX(Process(Frame(0), kFilter), 0), -526, 5);
}

TEST_F(KalmetManagerTest, TakesGyroSamplesWhileItWorks) {
  // The samples reach 3 s, past the end of the last frame just before 2 s, so no call waits for
  // one that never comes.
  std::thread gyro([this] { Turn({0, 0.5f, 0}, 3 * kSecondNs); });
  KalmetResult result;
  for (int i = 0; i < 30; ++i) {
    manager_.Process(luma_, Frame(i), kNoFaces, kNoFaces, kBoth, 1000, &result);
    // At 0.5 radians per second the first frame, at 1 s, has turned by half a radian. A smaller
    // angle would mean that Process did not wait for the thread's samples.
    EXPECT_GT(result.debug_info.real_angles.y(), 0.45f);
  }
  gyro.join();
}

// Even where faces are looked for in a smaller copy.
TEST_F(KalmetManagerTest, EveryFrameHasARow) {
  // Scaled down with its width, a height of 2 would become 0 and leave no row to compute with. The
  // meshes must still hold finite numbers.
  KalmetManager manager(1 << 16, 2, Settings());
  const common::Plane<uint8_t, 1> luma(1 << 16, 2);
  KalmetResult result;
  manager.Process(luma, Frame(0), kNoFaces, kNoFaces, kBoth, 0, &result);
  std::vector<float> vertices;
  result.mesh.GetRawData(&vertices);
  EXPECT_THAT(vertices, Each(Truly([](float v) { return std::isfinite(v); })));
}

class FaceAwareTest : public KalmetManagerTest {
 protected:
  FaceAwareTest() : KalmetManagerTest(FaceSettings()) {}

  static KalmetSettings FaceSettings() {
    KalmetSettings settings = Settings();
    // Here the face holds the camera as well as the gyro, so that tests can compare both ways by
    // switching with SetGyroOnly.
    settings.optimization.set_gyro_only(false);
    settings.optimization.set_face_tracker_method(1);
    return settings;
  }

  // By half a turn and a little more, in radians.
  static void TurnOver(float tilt, FaceInfo* face) {
    const Vector2_32f size = {kWidth, kHeight};
    for (Vector3_32f& landmark : face->landmarks[0]) {
      // The turn is made in pixels around the middle, since equal fractions are not equal lengths
      // in a frame of 640 x 360.
      const Vector2_32f p =
          (Vector2_32f{landmark.x(), landmark.y()} - Vector2_32f{0.5f, 0.5f}) *
          size;
      // For a small tilt its cosine is taken as 1 and its sine as the tilt itself; the minus signs
      // are the half turn.
      const Vector2_32f turned =
          Vector2_32f{-p.x() + tilt * p.y(), -p.y() - tilt * p.x()} / size;
      landmark = {0.5f + turned.x(), 0.5f + turned.y(), 1};
    }
  }

  // How far a face moves in the output, in frame widths, that always is in the
  // middle of the frame while the hand swings. In every tenth frame some of its
  // landmarks may be missing.
  double MeasureTravelOfFace(int num_missing = 0) {
    constexpr float kSwing = 0.05f;
    constexpr float kSpeed = 6;
    double travel = 0, last = 0.5;
    for (int i = 0; i < 120; ++i) {
      // frame_ goes on between measurements, so a test can measure twice with one manager and its
      // time stays in order.
      const eis::FrameMetadata frame = Frame(frame_++);
      while (gyro_ns_ < frame.gyro_timestamp_ns + kReadoutNs) {
        const float seconds = 1e-9f * static_cast<float>(gyro_ns_);
        // This rate is that of an angle which swings by 0.05 radians to each side, about once a
        // second.
        Turn({0, kSwing * kSpeed * std::sin(kSpeed * seconds), 0},
             gyro_ns_ + kGyroStepNs);
      }
      FaceInfo face = Face({0.5f, 0.5f});
      // The first landmarks become all zero, confidence included; with num_missing at 0 nothing
      // changes.
      if (i % 10 == 0)
        std::fill_n(&face.landmarks[0][0], num_missing, Vector3_32f());
      if (upside_down_) TurnOver(i % 2 == 0 ? 0.01f : -0.01f, &face);
      const KalmetResult result = Process(frame, kBoth, kNoFaces, face);
      EXPECT_EQ(result.faces.NumFaces(), gyro_only_ ? 0 : 1);
      // 12 vertices make 11 cells, so 5.5 is the middle of the frame, where the face is. Divided
      // by 11, its place in the output is a fraction of the width.
      const double place =
          common::SampleMesh(Warp(result), {5.5f, 5.5f}).x() / 11;
      travel += std::abs(place - last);
      last = place;
    }
    return travel;
  }

  int frame_ = 0;
  bool gyro_only_ = false;
  bool upside_down_ = false;
};

TEST_F(FaceAwareTest, KeepsTheFaceInItsPlace) {
  const double travel = MeasureTravelOfFace();
  manager_.SetGyroOnly(gyro_only_ = true);
  // The same swing is measured again by gyro alone. Following the face must save more than 60
  // percent of the travel, or the landmarks have no real effect.
  EXPECT_LT(travel, 0.4 * MeasureTravelOfFace());
}

// Its angle is now 179 degrees, now -179.
TEST_F(FaceAwareTest, KeepsAFaceInItsPlaceThatIsUpsideDown) {
  const double travel = MeasureTravelOfFace();
  upside_down_ = true;
  // The upright face of the first run sets the measure. If the step from 179 to -179 degrees were
  // taken for a full turn, the travel would grow far beyond a tenth more.
  EXPECT_LT(MeasureTravelOfFace(), 1.1 * travel);
}

TEST_F(FaceAwareTest, DoesNotJumpWhereLandmarksAreMissing) {
  const double travel = MeasureTravelOfFace();
  // Two of the nine landmarks are gone in 12 of the 120 frames. Their zeros must not pull the
  // face's middle towards the corner, which would add a jump there and back each time.
  EXPECT_LT(MeasureTravelOfFace(/*num_missing=*/2), 1.5 * travel);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
