// The whole way from a host's frames to meshes that steady its selfie video.
// The models find drawn faces.

#include "wireless/android/camera/quillrun/lib_warping_node/face_stabilizer.h"

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/lib_face/drawn_face.h"
#include "wireless/android/camera/quillrun/lib_warping_node/recordings.h"
#include "wireless/android/camera/quillrun/lib_warping_node/selfie_video.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Vector2_32f;
using lib_face::DrawnFace;
using testing::Each;
using testing::SizeIs;

constexpr int64_t kFirstFrame = SelfieVideo::kFirstFrame;
// At the last of these frames the step is 24.
constexpr int kNumFrames = 25;

// The user moves a little.
DrawnFace FaceIn(int64_t frame_id) {
  // Frames are counted from the first one, so the same id gives the same face in all videos.
  const auto step = static_cast<int32_t>(frame_id - kFirstFrame);
  // Left, top and cell size in pixels of the 640 by 360 picture. A face is four cells wide and
  // high, so in the last frame it spans 268 to 448 across and 104 to 284 down, still wholly
  // inside.
  return {220 + 2 * step, 80 + step, 45};
}

// The face depends on nothing but the frame id, so the picture agrees with what SendFace reports
// for that id.
void ShowFace(SelfieVideo* video) {
  video->draw_ = [](int64_t frame_id, HostFrame* frame) {
    common::Plane<uint8_t, 1> luma(frame->pixels.data(), 640, 360, 640);
    DrawFace(FaceIn(frame_id), &luma);
  };
}

// What a host says that finds faces itself.
void SendFace(int64_t frame_id, TestHost* host) {
  // Maps picture pixels to the sensor array: 640 columns become 4032, and 360 rows become 2268,
  // starting at row 378. The first face, at 220 and 80, thus has its corner at 1386 and 882, and
  // its end, 180 pixels on, at 2520 and 2016.
  const auto on_sensor = [](float x, float y) {
    return Vector2_32f{6.3f * x, 378 + 6.3f * y};
  };
  const auto [left, top, cell_size] = FaceIn(frame_id);
  const Vector2_32f corner = on_sensor(left, top);
  const Vector2_32f end = on_sensor(left + 4 * cell_size, top + 4 * cell_size);
  std::vector<float> landmarks;
  for (const Vector2_32f& landmark : NeededLandmarksOf(FaceIn(frame_id))) {
    const Vector2_32f place = on_sensor(landmark.x(), landmark.y());
    // Points are stored as x, y pairs in a flat list, in the order in which NeededLandmarksOf
    // gives them.
    landmarks.insert(landmarks.end(), {place.x(), place.y()});
  }
  host->Send<float>("face_rects", frame_id,
                    {corner.x(), corner.y(), end.x(), end.y()});
  // The id stays the same over the frames, so the host reports one continuous face.
  host->Send<int64_t>("face_ids", frame_id, {7});
  host->Send<float>("face_landmarks_xy", frame_id, landmarks);
  host->Send<float>("face_landmarks_z", frame_id, std::vector<float>(6));
  host->Send<int64_t>("face_num_landmarks", frame_id, {6});
  host->Send<float>("face_3d_pose", frame_id, {0, 0, 0});
}

// Of two videos, over all points of all meshes.
float MeanDistance(const std::vector<std::vector<float>>& meshes1,
                   const std::vector<std::vector<float>>& meshes2) {
  // Differences are averaged per coordinate, not per point: one that is 3 off in x and 4 off in y
  // counts as 3.5, not 5. The second video needs at least as many frames and values as the first.
  // With no values at all the result is not a number, which fails the comparisons below.
  double sum = 0;
  size_t count = 0;
  for (size_t frame = 0; frame < meshes1.size(); ++frame) {
    for (size_t i = 0; i < meshes1[frame].size(); ++i) {
      sum += std::abs(meshes1[frame][i] - meshes2[frame][i]);
      ++count;
    }
  }
  return static_cast<float>(sum / static_cast<double>(count));
}

class FaceStabilizerTest : public testing::Test {
 protected:
  // A fatal failure here keeps the test body from running without models that know the drawn
  // faces.
  void SetUp() override { ASSERT_TRUE(lib_face::KnowDrawnFaces()); }

  // How far the meshes are from those of a host that finds the face itself, as
  // a part of how far they would be if nobody found it.
  static float MissingPart(const FaceStabilizerFactory& factory,
                           const SelfieVideo::Rate& rate) {
    // Three nodes see the same motion. The first has the picture alone, the second also the host's
    // data, and the third neither.
    SelfieVideo own{std::make_unique<WarpingNode>(factory)};
    SelfieVideo hosts{std::make_unique<WarpingNode>(factory)};
    SelfieVideo faceless{std::make_unique<WarpingNode>(factory)};
    ShowFace(&own);
    ShowFace(&hosts);
    std::vector<std::vector<float>> own_meshes, host_meshes, faceless_meshes;
    for (int64_t id = kFirstFrame; id < kFirstFrame + kNumFrames; ++id) {
      // Has to come before Mesh() for the same id, which processes the frame.
      SendFace(id, &hosts.host_);
      own_meshes.push_back(own.Mesh(id, rate));
      host_meshes.push_back(hosts.Mesh(id, rate));
      faceless_meshes.push_back(faceless.Mesh(id, rate));
    }
    // An x and a y for each point of a grid of 33 by 25, 1650 values in all.
    EXPECT_THAT(own_meshes, Each(SizeIs(2 * 33 * 25)));
    // 0 means as good as with the host's help, 1 as bad as with no face. If the face made no
    // difference to the meshes, the divisor would be 0 and the result infinite or not a number, so
    // the tests also fail then.
    return MeanDistance(own_meshes, host_meshes) /
           MeanDistance(faceless_meshes, host_meshes);
  }

  // Lets the face hold the camera, too.
  static std::unique_ptr<FaceStabilizer> MakeFaceAware(
      const common::Vector2_32i& frame_size,
      const WarpingProperties& properties) {
    std::unique_ptr<FaceStabilizer> stabilizer =
        MakeFaceStabilizer(frame_size, properties);
    // Done before the node receives the stabilizer, and so ahead of its first frame.
    stabilizer->SetGyroOnly(false);
    return stabilizer;
  }
};

TEST_F(FaceStabilizerTest, KeepsFacesFromWobblingWithoutTheHostsHelp) {
  // The camera turns steadily with a ripple on top: the rate swings between 0.7 and 1.3 about
  // every 314 ms.
  EXPECT_LT(MissingPart(MakeFaceStabilizer,
                        [](int64_t time_ms) {
                          return 1 + 0.3f * std::sin(0.02f * time_ms);
                        }),
            0.01f);
}

TEST_F(FaceStabilizerTest, KeepsFacesInPlaceWithoutTheHostsHelp) {
  // Here the rate swings around zero, so the camera shakes without panning. The face takes part in
  // the steadying, and the bound is ten times wider than above.
  EXPECT_LT(
      MissingPart(MakeFaceAware,
                  [](int64_t time_ms) { return std::sin(0.02f * time_ms); }),
      0.1f);
}

TEST_F(FaceStabilizerTest, KnowsTheFaceOfTheLastFrameAgain) {
  // Declared before the video and therefore destroyed after it.
  const Recordings recordings;
  SelfieVideo video{std::make_unique<WarpingNode>(MakeFaceAware)};
  ShowFace(&video);
  // Set before the first frame is processed, so that the log covers the video from its start.
  video.host_.SetProperty("persist.camera.warping.debug", uint8_t{1});
  int64_t id = kFirstFrame;
  for (; id < kFirstFrame + kNumFrames; ++id) {
    video.host_.Send<int64_t>("video_stream_on", id, {1});
    // The camera stands still; only the face moves, by two pixels across and one down per frame.
    video.Mesh(id, [](int64_t) { return 0; });
  }
  // One more frame, with the stream off, ends the recording before it is read.
  video.host_.Send<int64_t>("video_stream_on", id, {0});
  video.host_.Process(id);

  const std::vector<std::string> logs = recordings.Read("faceinfo_log_");
  ASSERT_THAT(logs, SizeIs(1));
  std::istringstream lines(logs[0]);
  int num_lines = 0;
  for (std::string line; std::getline(lines, line); ++num_lines) {
    // One face per line, with the number 0 throughout. A face taken for a new one and numbered
    // afresh would break the second check.
    EXPECT_THAT(line, testing::StartsWith("1 ")) << num_lines;
    // Its number comes last.
    EXPECT_THAT(line, testing::EndsWith(" 0 ")) << num_lines;
  }
  // Without this, an empty log would pass, as the loop would check nothing.
  EXPECT_EQ(num_lines, kNumFrames);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
