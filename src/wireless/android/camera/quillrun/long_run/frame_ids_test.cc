// Films with nodes of the finished library whose host counts frames as it
// likes. Links none of its units.

#include <algorithm>
#include <cstdint>
#include <deque>
#include <iterator>
#include <limits>
#include <numeric>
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
// How many results Run() returns, whatever the node's frames_ahead.
constexpr int kNumFrames = 12;

// What a host need not repeat.
constexpr std::string_view kLasting[] = {"active_sensor_array_size",
                                         "digital_gain",
                                         "distortion_correction_mode",
                                         "focal_length_mm",
                                         "lens_distortion_active_rectangle",
                                         "lens_distortion_coefficients",
                                         "lens_distortion_normalization",
                                         "lens_distortion_optical_center",
                                         "lens_distortion_valid_rectangle",
                                         "lens_vcm_position",
                                         "lux_index",
                                         "noise_param",
                                         "rolling_shutter_skew",
                                         "sensor_crop_info",
                                         "sensor_width_mm",
                                         "total_gain"};

// A node and its host, filming a made-up scene. The scene's frame decides the content and the id
// is only its label, so the same scene can be filmed under different ids and the results compared.
// Metadata for an id goes out before Process() is called with it, as Run() does.
class Film {
 public:
  // The stabilizer is told of 8 frames ahead unless the video is 4K; everything else works with 1.
  explicit Film(QuillNodeType type, bool is_4k_video = false)
      : frames_ahead(type == QUILL_STABILIZER_NODE && !is_4k_video ? 8 : 1),
        type_(type),
        host_(type) {
    host_.SetProperty("persist.camera.eis.is4kvideo", uint8_t{is_4k_video});
    // Else results depend on how busy the machine is.
    if (type == QUILL_WARPING_NODE) {
      host_.SetProperty("persist.camera.warping.timeout", int32_t{0});
    }
    host_.SetFrameSize(kSize, kSize, {"frame_in"});
  }

  // What belongs to a frame of the scene, under any id.
  void SendMetadata(int frame, int64_t id) {
    for (uint32_t tag = 0; tag < kNumMetadataTags; ++tag) {
      const std::string_view name = kMetadataTags[tag].name;
      // Once StopRepeating() was called, lasting tags are left out, so SendMetadata() must have
      // run in full before that for the node to know them.
      if (!repeats_itself_ &&
          std::count(std::begin(kLasting), std::end(kLasting), name) > 0) {
        continue;
      }
      // Nodes that make a warp return it under such a tag, so only nodes that make pictures are
      // given these as input.
      const bool is_result = name == "realtime_grid_transform" ||
                             name == "eis_compensation_transform";
      if (is_result && !HasPicture()) continue;
      // Depends on the scene's frame, not on the id.
      std::vector<double> values = CameraMetadata(tag, frame);
      if (name == "camera_id")
        values = {type_ == QUILL_WARPING_NODE ? 1.0 : 0.0};
      host_.Send(name, id, values);
    }
  }

  // The picture or the warp that comes out.
  std::vector<float> Process(int frame, int64_t id) {
    // Frames stay here as long as the film, and a deque does not move them as it grows, so the
    // pointers bound below remain valid.
    HostFrame& input = frames_.emplace_back(kSize, kSize);
    HostFrame& output = frames_.emplace_back(kSize, kSize);
    for (size_t i = 0; i < input.pixels.size(); ++i) {
      // Values lie between 60 and 161. As 104729 % 13 is 1, the fine pattern takes one step per
      // frame: the first pixel is 60 in frame 0, 61 in frame 1, and 60 again in frame 13.
      // Neighbouring frames thus always differ.
      input.pixels[i] = 60 + i / 7 % 90 + (i * 7919 + frame * 104729) % 13;
    }
    host_.BindFrame("frame_in", id, &input);
    if (HasPicture()) host_.BindFrame("frame_out", id, &output);
    host_.Process(id);
    // Empty if the node gave no warp. Pictures are turned into floats below, so that the tests can
    // compare both alike.
    if (!HasPicture()) return host_.Get<float>("realtime_grid_transform", id);
    return {output.pixels.begin(), output.pixels.end()};
  }

  // The results of several frames.
  std::vector<std::vector<float>> Run(int first_frame, int64_t first_id) {
    std::vector<std::vector<float>> results;
    // With 8 frames ahead, i runs to 19: frame 0 is processed when i is 8, and frame 11 at the
    // end. Frames 12 to 19 are announced but never processed, so a following Run() has to begin at
    // scene frame 20.
    for (int i = 0; i < kNumFrames + frames_ahead; ++i) {
      SendMetadata(first_frame + i, first_id + i);
      if (i < frames_ahead) continue;
      results.push_back(
          Process(first_frame + i - frames_ahead, first_id + i - frames_ahead));
    }
    return results;
  }

  // Holds for the rest of the film.
  void StopRepeating() { repeats_itself_ = false; }

  const int frames_ahead;  // By which metadata comes earlier.

 private:
  // Whether the result is an output frame; the other nodes return a grid.
  bool HasPicture() const {
    return type_ == QUILL_COPY_NODE || type_ == QUILL_LOW_LIGHT_NODE;
  }

  const QuillNodeType type_;
  bool repeats_itself_ = true;
  // Declared before host_, so it is destroyed after the host that has pointers into it.
  std::deque<HostFrame> frames_;
  TestHost host_;
};

// Needs at least one value. Starting from 0.0 makes the sum a double.
double Mean(const std::vector<float>& values) {
  return std::accumulate(values.begin(), values.end(), 0.0) /
         static_cast<double>(values.size());
}

class FrameIdsHostTest : public testing::TestWithParam<QuillNodeType> {};

INSTANTIATE_TEST_SUITE_P(Nodes, FrameIdsHostTest,
                         testing::Values(QUILL_COPY_NODE, QUILL_LOW_LIGHT_NODE,
                                         QUILL_WARPING_NODE,
                                         QUILL_STABILIZER_NODE),
                         [](const auto& info) {
                           switch (info.param) {
                             case QUILL_COPY_NODE:
                               return "Barebone";
                             case QUILL_LOW_LIGHT_NODE:
                               return "Llv";
                             case QUILL_WARPING_NODE:
                               return "Warping";
                             default:
                               return "Eis";
                           }
                         });

TEST_P(FrameIdsHostTest,
       GetsTheResultOfEveryFrameThatItTellsBindsAndProcesses) {
  constexpr int64_t kMin = std::numeric_limits<int64_t>::min();
  constexpr int64_t kMax = std::numeric_limits<int64_t>::max();
  constexpr int64_t kLast = int64_t{1} << 62;  // Beyond, no frame counts.
  // Each row is filmed with a node of its own: gaps, new beginnings, one id for all frames,
  // repeated ids, ids out of order, far leaps, the highest ids, and ids outside the range from 0
  // to kLast.
  const std::vector<int64_t> sequences[] = {
      {7, 8, 10, 13, 23, 73, 74, 125, 126, 3000, 3001, 4000, 4400, 4800, 5200},
      {0, 0, 1, 2, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 0, 1, 2, 0, 1},
      {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0},
      {0, 1, 2, 3, 4, 5, 5, 6, 7, 8, 9, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18},
      {9, 9, 10, 10, 12, 11, 13, 12, 9, 8, 7, 6, 5, 60, 59, 110, 60, 10, 9, 60},
      {5, 900, 6, 7, 3, 8, 9, kLast, 10, 11, 12, 62, 13, 14, 15, 65, 64, 16},
      {kLast - 2, kLast - 1, kLast, kLast, 0, kLast, kLast - 60, kLast - 9, 1},
      {-1, 0, kMin, 1, -1, 2, kMax, 3, kLast + 1, 4, 5, -50, 6, -kLast, 7, 8}};

  std::vector<std::vector<float>> expected;
  Film careful(GetParam(), /*is_4k_video=*/true);
  // As many frames as the longest row above has ids, since each result is looked up by its frame.
  for (int frame = 0; frame < 24; ++frame) {
    careful.SendMetadata(frame, frame);
    expected.push_back(careful.Process(frame, frame));
    // It takes samples from before.
    if (frame < 3) continue;
    // If neighbours were equal, the comparison below could not tell a result from that of the
    // frame before.
    ASSERT_NE(expected[frame], expected[frame - 1]);
  }
  for (const std::vector<int64_t>& ids : sequences) {
    Film film(GetParam(), /*is_4k_video=*/true);
    int frame = 0;
    for (const int64_t id : ids) {
      film.SendMetadata(frame, id);
      const std::vector<float> result = film.Process(frame, id);
      // Such ids are processed, but their results are not checked and the scene does not move on.
      // In the last row, -1 and 0 both show frame 0, and only the second is compared.
      if (id < 0 || id > kLast) continue;
      // The first two ids tell the rows apart in a failure.
      const auto place = testing::Message()
                         << "frame " << frame << " with id " << id
                         << " after ids " << ids[0] << ", " << ids[1];
      if (GetParam() == QUILL_LOW_LIGHT_NODE) {
        // How much noise is left depends on the frames before.
        EXPECT_NEAR(Mean(result), Mean(expected[frame]), 1) << place;
      } else {
        EXPECT_TRUE(result == expected[frame]) << place;
      }
      // Counts only ids within the range, so that frame stays in step with the careful host.
      ++frame;
    }
  }
}

TEST_P(FrameIdsHostTest, MayBeginAnywhere) {
  // The reference counts from 0; what follows must match it exactly, even for the low-light node,
  // as both films show it the same frames in the same order.
  const std::vector<std::vector<float>> expected = Film(GetParam()).Run(0, 0);
  // Soon, every frame has a result of its own.
  for (int i = 3; i < kNumFrames; ++i) ASSERT_NE(expected[i], expected[i - 1]);
  // From 2^31 on, the ids no longer fit into a signed 32-bit number, and 2^40 does not fit into 32
  // bits at all.
  for (const int exponent : {20, 31, 40}) {
    EXPECT_EQ(Film(GetParam()).Run(0, int64_t{1} << exponent), expected)
        << "2^" << exponent;
  }
}

// It costs what the host had already told of the next frames.
TEST_P(FrameIdsHostTest, MayGoAstrayForAFrame) {
  constexpr int64_t kFirst = 5000;
  constexpr int kStray = 5;
  // One id from long ago, one a little ahead and two far ahead.
  for (const int64_t stray :
       {int64_t{3}, kFirst + 100, kFirst + 1000000, int64_t{1} << 50}) {
    Film film(GetParam());
    std::vector<float> last_result;
    for (int i = 0; i < 2 * (kNumFrames + film.frames_ahead); ++i) {
      film.SendMetadata(i, kFirst + i);
      // Metadata runs ahead of processing, as in Run().
      const int frame = i - film.frames_ahead;
      if (frame < 0) continue;
      // The stray id gets the picture of the current frame but no metadata of its own, and its
      // result is dropped. The same frame then follows under its right id.
      if (frame == kStray) film.Process(frame, stray);
      const std::vector<float> result = film.Process(frame, kFirst + frame);
      // With 8 frames ahead, the host has told of frames up to 13 when the stray comes at frame 5.
      // Those may suffer, so checks begin at 14. Two missing results in a row would be equal and
      // fail as well.
      if (frame > kStray + film.frames_ahead) {
        EXPECT_NE(result, last_result) << frame << " after " << stray;
      }
      last_result = result;
    }
  }
}

TEST_P(FrameIdsHostTest, MayMoveOnOrBeginAgain) {
  // The first run uses ids from 1000, so this goes back to 0, back to 40, on to 2000 and far
  // ahead.
  for (const int64_t next_id :
       {int64_t{0}, int64_t{40}, int64_t{2000}, int64_t{1} << 40}) {
    Film film(GetParam());
    film.Run(0, 1000);
    const std::vector<std::vector<float>> results =
        film.Run(kNumFrames + film.frames_ahead, next_id);
    // The first results after the change are not compared, as the node may still need frames from
    // before them.
    for (int i = 3; i < kNumFrames; ++i) {
      EXPECT_NE(results[i], results[i - 1]) << i << " after " << next_id;
    }
  }
}

TEST_P(FrameIdsHostTest, NeedNotRepeatWhatLasts) {
  // Begins again, overlaps the ids of the first run, or moves on.
  for (const int64_t next_id : {int64_t{0}, int64_t{1010}, int64_t{2000}}) {
    std::vector<std::vector<float>> results[2];
    for (const bool repeats : {true, false}) {
      Film film(GetParam());
      // Tells everything once, under the id that Run() then uses for the same frame. Done in both
      // films, so that they differ in nothing but the repeating.
      film.SendMetadata(0, 1000);
      if (!repeats) film.StopRepeating();
      film.Run(0, 1000);
      // Only the second run is compared: what was told once must outlast the change of ids. A
      // false index is 0 and a true one 1.
      results[repeats] = film.Run(kNumFrames + film.frames_ahead, next_id);
    }
    EXPECT_EQ(results[0], results[1]) << next_id;
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
