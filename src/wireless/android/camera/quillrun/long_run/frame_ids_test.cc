// Films with nodes of the finished library whose host has counted frames for a
// while. Links none of its units.

#include <cstdint>
#include <deque>
#include <string_view>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/careless_host/camera_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr uint32_t kSize = 512;  // The least for the low-light engine.
constexpr int kNumFrames = 12;

class Film {
 public:
  explicit Film(NodeType type)
      : frames_ahead(type == kEisNode ? 8 : 1), type_(type), host_(type) {
    // Else results depend on how busy the machine is.
    if (type == kWarpingNode) {
      host_.SetProperty("persist.camera.warping.timeout", int32_t{0});
    }
    host_.SetFrameSize(kSize, kSize, {"frame_in"});
  }

  // What belongs to a frame of the scene, under any id.
  void SendMetadata(int frame, int64_t id) {
    for (uint32_t tag = 0; tag < kNumMetadataTags; ++tag) {
      const std::string_view name = kMetadataTags[tag].name;
      const bool is_result = name == "realtime_grid_transform" ||
                             name == "eis_compensation_transform";
      if (is_result && !HasPicture()) continue;
      std::vector<double> values = CameraMetadata(tag, frame);
      if (name == "camera_id") values = {type_ == kWarpingNode ? 1.0 : 0.0};
      host_.Send(name, id, values);
    }
  }

  // The picture or the warp that comes out.
  std::vector<float> Process(int frame, int64_t id) {
    HostFrame& input = frames_.emplace_back(kSize, kSize);
    HostFrame& output = frames_.emplace_back(kSize, kSize);
    for (size_t i = 0; i < input.pixels.size(); ++i) {
      input.pixels[i] = 60 + i / 7 % 90 + (i * 7919 + frame * 104729) % 13;
    }
    host_.BindFrame("frame_in", id, &input);
    if (HasPicture()) host_.BindFrame("frame_out", id, &output);
    host_.Process(id);
    if (!HasPicture()) return host_.Get<float>("realtime_grid_transform", id);
    return {output.pixels.begin(), output.pixels.end()};
  }

  // The results of several frames.
  std::vector<std::vector<float>> Run(int first_frame, int64_t first_id) {
    std::vector<std::vector<float>> results;
    for (int i = 0; i < kNumFrames + frames_ahead; ++i) {
      SendMetadata(first_frame + i, first_id + i);
      if (i < frames_ahead) continue;
      results.push_back(
          Process(first_frame + i - frames_ahead, first_id + i - frames_ahead));
    }
    return results;
  }

  const int frames_ahead;  // By which metadata comes earlier.

 private:
  bool HasPicture() const {
    return type_ == kBareboneNode || type_ == kLlvNode;
  }

  const NodeType type_;
  std::deque<HostFrame> frames_;
  TestHost host_;
};

class FrameIdsHostTest : public testing::TestWithParam<NodeType> {};

INSTANTIATE_TEST_SUITE_P(Nodes, FrameIdsHostTest,
                         testing::Values(kBareboneNode, kLlvNode, kWarpingNode,
                                         kEisNode),
                         [](const auto& info) {
                           switch (info.param) {
                             case kBareboneNode:
                               return "Barebone";
                             case kLlvNode:
                               return "Llv";
                             case kWarpingNode:
                               return "Warping";
                             default:
                               return "Eis";
                           }
                         });

TEST_P(FrameIdsHostTest, MayBeginAnywhere) {
  const std::vector<std::vector<float>> expected = Film(GetParam()).Run(0, 0);
  // Soon, every frame has a result of its own.
  for (int i = 3; i < kNumFrames; ++i) ASSERT_NE(expected[i], expected[i - 1]);
  for (const int exponent : {20, 31, 40}) {
    EXPECT_EQ(Film(GetParam()).Run(0, int64_t{1} << exponent), expected)
        << "2^" << exponent;
  }
}

TEST_P(FrameIdsHostTest, MayGoAstrayForAFrame) {
  const std::vector<std::vector<float>> expected = Film(GetParam()).Run(0, 0);
  Film film(GetParam());
  for (int i = 0; i < film.frames_ahead; ++i) film.SendMetadata(i, i);
  for (int i = 0; i < kNumFrames; ++i) {
    film.SendMetadata(i + film.frames_ahead, i + film.frames_ahead);
    if (i == 5) {
      constexpr int64_t kStray = int64_t{1} << 50;
      film.SendMetadata(i, kStray);
      film.Process(i, kStray);
    }
    EXPECT_EQ(film.Process(i, i), expected[i]) << i;
  }
}

TEST_P(FrameIdsHostTest, MayLeap) {
  Film film(GetParam());
  film.Run(0, 0);
  constexpr int64_t kFar = int64_t{1} << 40;
  const int next = kNumFrames + film.frames_ahead;
  film.SendMetadata(next, kFar);
  film.Process(next, kFar);  // May be a stray one.
  const std::vector<std::vector<float>> results = film.Run(next + 1, kFar + 1);
  for (int i = 3; i < kNumFrames; ++i) EXPECT_NE(results[i], results[i - 1]);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
