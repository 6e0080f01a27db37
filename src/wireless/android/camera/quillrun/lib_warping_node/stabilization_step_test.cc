/*
 * Tests the stabilisation step inside a real warping node. A test host plays the phone: it sends
 * metadata, faces and gyro samples, binds frames and reads back meshes. The node's factory hands
 * out a RecordingStabilizer, which writes its input to a Record and answers with a fixed shift, so
 * tests can check both what reaches the engine and what becomes of its answer.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/stabilization_step.h"

#include <string>
#include <vector>

#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Vector2_32i;
using kalmet::FilterMode;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// A mesh has 33 columns and 25 rows. Index kNumPoints / 2 = 412 = 12 * 33 + 16 is the point in the
// middle.
constexpr int kNumPoints = 33 * 25;
constexpr char kFallback[] = "Fall back to gyro based filtering.";

// What the node asked of its engines.
struct Record {
  struct Frame {
    Vector2_32i luma_size;
    eis::FrameMetadata params;
    int num_faces;  // -1 if the host sent none.
    FilterMode mode;
  };

  std::vector<Vector2_32i> engine_sizes;
  std::vector<eis::GyroSample> samples;
  std::vector<Frame> frames;
  std::array<float, 4> face_crop = {};
  bool gyro_only = false;
  // How long the next call of Process sleeps; calls after it are quick again.
  absl::Duration next_runtime;
};

// Moves every picture right by a twentieth of its width.
class RecordingStabilizer : public FaceStabilizer {
 public:
  explicit RecordingStabilizer(Record* record) : record_(*record) {}

  void AddGyroSample(const eis::GyroSample& sample) override {
    record_.samples.push_back(sample);
  }

  Vector2_32i GridSize() const override { return {12, 12}; }

  void SetFaceCrop(const std::array<float, 4>& crop) override {
    record_.face_crop = crop;
  }

  void SetGyroOnly(bool gyro_only) override { record_.gyro_only = gyro_only; }

  void Process(const common::Plane<uint8_t, 1>& luma,
               const eis::FrameMetadata& params,
               const util::StatusOr<lib_face::FaceInfo>& faces, FilterMode mode,
               kalmet::KalmetResult* result) override {
    record_.frames.push_back(
        {luma.Size(), params, faces.ok() ? faces->NumFaces() : -1, mode});
    // The exchange resets the time while reading it, so one setting slows down one call.
    absl::SleepFor(std::exchange(record_.next_runtime, absl::ZeroDuration()));
    // Extracting faces yields no mesh; the call is recorded all the same.
    if (mode == FilterMode::kExtractFaceInfo) return;
    result->compensation[2] = 0.1f;
    eis::VertexGrid* const grid = &result->mesh;
    *grid = eis::VertexGrid(12, 12);
    grid->ResetToIdentity();
    for (int row = 0; row < 12; ++row) {
      for (int col = 0; col < 12; ++col) {
        eis::Vertex vertex = grid->GetVertex(col, row);
        vertex.warped_x += 0.05f;
        grid->SetVertex(vertex, col, row);
      }
    }
    if (faces.ok()) result->faces = *faces;
  }

 private:
  Record& record_;
};

class StabilizationStepTest : public testing::Test {
 protected:
  // All that stabilisation needs but the frame and gyro samples.
  void SendMetadata(int64_t frame_id, int64_t start_ns = 0) {
    host_.Send<int64_t>("camera_id", frame_id, {1});
    host_.Send<int64_t>("video_stabilization_mode", frame_id, {1});
    host_.Send<int64_t>("active_sensor_array_size", frame_id, {4000, 3000});
    host_.Send<int64_t>("sensor_crop_info", frame_id, {0, 375, 4000, 2250});
    // 6 / 4 gives a focal ratio of 1.5, as the crop is as wide as the array.
    host_.Send<float>("sensor_width_mm", frame_id, {6});
    host_.Send<float>("focal_length_mm", frame_id, {4});
    host_.Send<int64_t>("soe_aligned_timestamp", frame_id, {start_ns});
    host_.Send<int64_t>("exposure_time", frame_id, {10000000});
  }

  void SendFace(int64_t frame_id) {
    host_.Send<float>("face_rects", frame_id, {1000, 875, 2000, 1625});
    host_.Send<int64_t>("face_ids", frame_id, {7});
    // Six landmarks need 12 numbers for x and y and 6 for z.
    host_.Send<float>("face_landmarks_xy", frame_id, std::vector<float>(12));
    host_.Send<float>("face_landmarks_z", frame_id, std::vector<float>(6));
    host_.Send<int64_t>("face_num_landmarks", frame_id, {6});
    host_.Send<float>("face_3d_pose", frame_id, {0, 0, 0});
  }

  void SendGyro(const std::vector<const char*>& tags, int num_samples = 2,
                int64_t frame_id = 0) {
    for (const std::string tag : tags) {
      if (tag == "gyro_timestamp") {
        host_.Send<int64_t>(tag, frame_id,
                            std::vector<int64_t>(num_samples, 9));
      } else {
        // Different rates per axis show in the samples which tag ended up where.
        const float rate = tag == "gyro_azimuth" ? 1
                           : tag == "gyro_pitch" ? 2
                                                 : 3;
        host_.Send<float>(tag, frame_id, std::vector<float>(num_samples, rate));
      }
    }
  }

  std::vector<float> Mesh(int64_t frame_id) {
    return host_.Get<float>("realtime_grid_transform", frame_id);
  }

  Record record_;
  // The host takes ownership below; this pointer is for calls that go past the host. `host_` is
  // declared last and so destroyed first, which keeps `record_` alive for as long as the engine
  // may write to it.
  WarpingNode* const node_ = new WarpingNode(
      [this](const Vector2_32i& frame_size, const WarpingProperties&) {
        record_.engine_sizes.push_back(frame_size);
        return std::make_unique<RecordingStabilizer>(&record_);
      });
  TestHost host_{std::unique_ptr<Node>(node_)};
};

TEST_F(StabilizationStepTest, IsSetUpOnceAtTheFirstRealSize) {
  // A size with a zero in it must not create the engine, and a later change of size must not
  // create a second one.
  host_.SetFrameSize(0, 0);
  host_.SetFrameSize(1920, 0);
  host_.Process(0);
  EXPECT_THAT(record_.engine_sizes, IsEmpty());
  host_.BindGreyFrame(1, 1920, 1080);
  host_.Process(1);
  host_.SetFrameSize(640, 360);
  EXPECT_THAT(record_.engine_sizes, ElementsAre(Vector2_32i{1920, 1080}));
}

TEST_F(StabilizationStepTest, IsLeftOutForPhotos) {
  host_.SetProperty("persist.camera.warping.forphoto", 1u);
  host_.SetFrameSize(1920, 1080);
  SendMetadata(0);
  const base::LogCapture log;
  host_.Process(0);
  EXPECT_THAT(record_.engine_sizes, IsEmpty());
  // The left edge lies at -0.5, and meshes count in units of 1 / 65536: -0.5 * 65536 = -32768.
  EXPECT_EQ(Mesh(0)[0], -32768);
  EXPECT_THAT(log.Warnings(), IsEmpty());
  // No size is sent after this, so the engine is still missing, but now that deserves a warning.
  host_.SetProperty("persist.camera.warping.forphoto", 0u);
  host_.Process(0);
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Kalmet manager is not set yet. Returning default "
                          "mesh."));
}

TEST_F(StabilizationStepTest, GetsSamplesOnceAllOfAFrameAreThere) {
  host_.SetFrameSize(640, 360);
  host_.Send<int64_t>("camera_id", 0, {1});
  // The arrival time does not stand in for the missing pitch.
  SendGyro({"gyro_timestamp", "gyro_roll", "gyro_azimuth",
            "gyro_arrival_timestamp"});
  EXPECT_THAT(record_.samples, IsEmpty());
  SendGyro({"gyro_pitch"});
  ASSERT_THAT(record_.samples, SizeIs(2));
  // The axes are rearranged: x is the negated pitch, y the azimuth and z the negated roll.
  EXPECT_EQ(record_.samples[1].x, -2);
  EXPECT_EQ(record_.samples[1].y, 1);
  EXPECT_EQ(record_.samples[1].z, -3);
  EXPECT_EQ(record_.samples[1].timestamp, 9);

  SendGyro({"gyro_azimuth", "gyro_pitch", "gyro_roll", "gyro_timestamp"}, 25);
  // The second full set is delivered once, and of its 25 samples 20 arrive.
  EXPECT_THAT(record_.samples, SizeIs(2 + 20));
}

TEST_F(StabilizationStepTest, GetsNothingForDataThatTheNodeRefuses) {
  host_.SetFrameSize(640, 360);
  host_.Send<int64_t>("camera_id", 0, {1});
  SendGyro({"gyro_azimuth", "gyro_pitch", "gyro_roll", "gyro_timestamp"});
  // Text where numbers belong. The refused call must not deliver the samples of the complete set a
  // second time.
  const common::StringView texts[2];
  EXPECT_FALSE(node_->HALSendDataToQuillNode(
      TagId("gyro_roll"), common::kStringViewCode, 2, 0, 0, texts));
  EXPECT_THAT(record_.samples, SizeIs(2));
}

TEST_F(StabilizationStepTest, DoesNotGuessWhereSamplesComeFrom) {
  host_.SetFrameSize(640, 360);
  const base::LogCapture log;
  // Two full sets without a camera id lead to a single warning.
  for (const int64_t id : {0, 1}) {
    SendGyro({"gyro_azimuth", "gyro_pitch", "gyro_roll", "gyro_timestamp"}, 2,
             id);
  }
  EXPECT_THAT(record_.samples, IsEmpty());
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Camera id metadata should be sent before gyro data. "
                          "Not using gyro."));
}

TEST_F(StabilizationStepTest, WarpsTheFrameAsTheEngineSays) {
  host_.BindGreyFrame(5, 640, 360);
  SendMetadata(5, 1000000000);
  host_.Send<int64_t>("sensor_fd_buffer_crop_info", 5, {1000, 375, 2000, 2250});
  SendFace(5);
  host_.Process(5);

  ASSERT_THAT(record_.frames, SizeIs(1));
  const Record::Frame& frame = record_.frames[0];
  EXPECT_EQ(frame.luma_size, (Vector2_32i{640, 360}));
  // The exposure starts at 1 s and lasts 10 ms, so its middle is 5 ms later. Without a rolling
  // shutter skew nothing else is added.
  EXPECT_EQ(frame.params.gyro_timestamp_ns, 1005000000);
  EXPECT_EQ(frame.params.focal_ratio, 1.5f);
  // The face crop is relative to the array: 2000 of 4000 columns.
  EXPECT_EQ(record_.face_crop[2], 0.5f);
  EXPECT_EQ(frame.num_faces, 1);
  EXPECT_EQ(frame.mode, FilterMode::kExtractAndFilter);

  ASSERT_THAT(Mesh(5), SizeIs(2 * kNumPoints));
  // The mesh says where to read. A picture that moves right by 0.05 is read that much further
  // left, hence the minus sign.
  EXPECT_NEAR(Mesh(5)[kNumPoints / 2], -0.05 * 65536, 0.1);
  EXPECT_EQ(host_.Get<float>("eis_compensation_transform", 5)[2], 0.1f);

  // Faces belong to their frame, even if they are sent ahead.
  SendFace(7);
  SendMetadata(6);
  host_.Process(6);
  SendMetadata(7);
  host_.Process(7);
  EXPECT_EQ(record_.frames[1].num_faces, -1);
  EXPECT_EQ(record_.frames[2].num_faces, 1);
}

TEST_F(StabilizationStepTest, CountsFacesByTheIdsOfOneCall) {
  host_.BindGreyFrame(0, 640, 360);
  SendMetadata(0);
  SendFace(0);
  // The id lands at offset 4 in a call of its own, yet the count stays at one instead of growing
  // to two or five.
  host_.SendOne("face_ids", 0, /*offset=*/4, int64_t{8});
  host_.Process(0);
  ASSERT_THAT(record_.frames, SizeIs(1));
  EXPECT_EQ(record_.frames[0].num_faces, 1);
}

TEST_F(StabilizationStepTest, ScalesTheWarpToTheMargin) {
  host_.SetProperty("persist.camera.warping.stabmode", 0u);
  host_.BindGreyFrame(0, 640, 360);
  SendMetadata(0);
  host_.Process(0);
  // Enlarged by 1 / 0.85, the picture lies further right.
  EXPECT_NEAR(Mesh(0)[kNumPoints / 2], -0.05 * 65536, 0.1);
  // The next point lies 1 / 32 to the right, which the enlarged picture covers with 0.85 / 32 of
  // the source: (-0.05 + 0.0265625) * 65536 = -1536.
  EXPECT_NEAR(Mesh(0)[kNumPoints / 2 + 1], (-0.05 + 0.85 / 32) * 65536, 0.1);
}

TEST_F(StabilizationStepTest, SplitsAFrameIntoTwoCalls) {
  host_.BindGreyFrame(0, 640, 360);
  SendMetadata(0);
  // Process 0 extracts faces and process 1 filters with them, both for frame 0.
  host_.SetProperty("persist.camera.warping.process", 0u);
  host_.Process(0);
  EXPECT_THAT(Mesh(0), IsEmpty());
  host_.SetProperty("persist.camera.warping.process", 1u);
  host_.Process(0);
  EXPECT_THAT(Mesh(0), SizeIs(2 * kNumPoints));
  ASSERT_THAT(record_.frames, SizeIs(2));
  EXPECT_EQ(record_.frames[0].mode, FilterMode::kExtractFaceInfo);
  EXPECT_EQ(record_.frames[1].mode,
            FilterMode::kFilteringAfterFaceInfoExtracted);
}

TEST_F(StabilizationStepTest, OnlyCropsWhatItShouldNotOrCannotStabilise) {
  host_.BindGreyFrame(0, 640, 360);
  SendMetadata(0);
  host_.Send<int64_t>("video_stabilization_mode", 0, {0});
  host_.Process(0);
  // Column 8 of 32 lies at -0.25. Undoing the scale of 0.85 gives -0.25 / 0.85 * 65536 = -19275.3.
  EXPECT_NEAR(Mesh(0)[8], -19275.3, 0.1);
  // Where the picture ends, its last displacement goes on.
  EXPECT_NEAR(Mesh(0)[32], 37683, 1);
  EXPECT_EQ(host_.Get<float>("eis_compensation_transform", 0)[2], 0);

  SendMetadata(1);
  // Replaces the focal length just sent, which makes the focal ratio 0.
  host_.Send<float>("focal_length_mm", 1, {0});
  host_.Process(1);
  // No scale here: -0.25 * 65536.
  EXPECT_EQ(Mesh(1)[8], -16384);
  EXPECT_THAT(record_.frames, IsEmpty());
}

TEST_F(StabilizationStepTest, GivesUpWhenFramesComeIrregularly) {
  host_.SetFrameSize(640, 360);
  int64_t start_ns = 0;
  for (int id = 0; id < 12; ++id) {
    SendMetadata(id, start_ns);
    // Intervals alternate between 1 / 31 s and 1 / 26 s, so neighbouring rates differ throughout.
    start_ns += 1000000000 / (id % 2 == 0 ? 31 : 26);
    host_.Process(id);
  }
  // The first frame with ten rates before it is the last one.
  EXPECT_THAT(record_.frames, SizeIs(11));
  // The middle of the top row would show the engine's shift of 0.05; 0 means that the frame was
  // merely cropped.
  EXPECT_NEAR(Mesh(11)[16], 0, 0.01f);
}

TEST_F(StabilizationStepTest, DoesNotCountTheTimeBetweenTwoCalls) {
  host_.SetFrameSize(640, 360);
  host_.SetProperty("persist.camera.warping.fusemode", 1u);
  const base::LogCapture log;
  for (int64_t id = 0; id < 60; ++id) {
    SendMetadata(id, id * 33333333);
    host_.SetProperty("persist.camera.warping.process", 0u);
    host_.Process(id);
    // The pause falls between the two calls of frame 30. Counted in, its 1560 ms would raise the
    // average over 60 frames by 26 ms.
    if (id == 30) absl::SleepFor(absl::Milliseconds(60 * 26));
    host_.SetProperty("persist.camera.warping.process", 1u);
    host_.Process(id);
  }
  EXPECT_THAT(log.Errors(), IsEmpty());
}

struct SlowVideoCase {
  const char* name;
  int64_t first_id;
  bool gives_up_faces;
};

class SlowVideoTest : public StabilizationStepTest,
                      public testing::WithParamInterface<SlowVideoCase> {};

TEST_P(SlowVideoTest, GivesUpFacesOnlyLateInAVideo) {
  host_.SetFrameSize(640, 360);
  host_.SetProperty("persist.camera.warping.fusemode", 2u);
  const base::LogCapture log;
  // One long call stands for 60 slow ones: 60 * 26 ms spread over 60 frames is 26 ms for each.
  record_.next_runtime = absl::Milliseconds(60 * 26);
  for (int frame = 0; frame < 60; ++frame) {
    // Checked before each frame, so faces may be given up with the sixtieth at the earliest.
    EXPECT_FALSE(record_.gyro_only);
    const int64_t id = GetParam().first_id + frame;
    // Evenly spaced starts, about 30 per second, keep the frame rate check from ending
    // stabilisation first.
    SendMetadata(id, id * 33333333);
    host_.Process(id);
  }
  EXPECT_EQ(record_.gyro_only, GetParam().gives_up_faces);
  // The average is reported once in both cases; whether faces are given up depends on the frame
  // id.
  EXPECT_THAT(
      log.Errors(),
      ElementsAre(testing::StartsWith("Average runtime over budget: ")));
  EXPECT_THAT(log.Infos(), testing::Contains(kFallback).Times(
                               GetParam().gives_up_faces ? 1 : 0));
}

// The early video ends at frame 5059, before the limit of 7201, and the late one starts beyond it.
INSTANTIATE_TEST_SUITE_P(StabilizationStep, SlowVideoTest,
                         testing::Values(SlowVideoCase{"Early", 5000, false},
                                         SlowVideoCase{"Late", 8000, true}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
