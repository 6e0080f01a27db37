/*
 * Runs AlignILK with the CPU search on synthetic clips and checks the maps, the refusals and the
 * logged errors. Most cases share one scheme: MakeAlign builds an aligner for a frame size, frames
 * of a TestClip go through CalcAlignmentMap, and ShareOf tells which part of the tiles got the
 * expected displacement. The panning clip shifts by 8 pixels from frame to frame, hence the
 * recurring (8, 0). Other cases change one tuning value, or feed an unusable frame and check that
 * the aligner recovers.
 */
#include "wireless/android/camera/llv/lib_align/align_ilk.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <memory>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/llv/lib_align/cpu_motion_search.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::unique_ptr<AlignILK> MakeAlign(const AlignParam& param, int32_t width,
                                    int32_t height,
                                    const std::string& debug_path = "") {
  return AlignILK::Create(
      param, std::make_unique<CpuMotionSearch>(param, width, height),
      debug_path);
}

// The share of tiles that lay (dx, dy) away and were recognised.
double ShareOf(const AlignmentMap& map, float dx, float dy) {
  const auto tiles = std::count_if(
      map.entries.begin(), map.entries.end(), [&](const auto& entry) {
        // Exact comparison of floats works because the aligner rounds sources to whole pixels. The
        // upper bound of 10 leaves out tiles with a poor match or a strong motion penalty.
        return entry.fx - entry.x == dx && entry.fy - entry.y == dy &&
               entry.weight > 0 && entry.weight < 10;
      });
  return static_cast<double>(tiles) / map.entries.size();
}

class AlignClipTest : public testing::TestWithParam<Device> {};

TEST_P(AlignClipTest, FollowsMotionThroughNoise) {
  constexpr int32_t kWidth = 1920, kHeight = 1080;
  const auto align =
      MakeAlign(*AlignParam::ForDevice(GetParam()), kWidth, kHeight);
  ASSERT_NE(align, nullptr);
  AlignmentMap map = align->CreateAlignmentMap(kWidth, kHeight);

  const TestClip pan(TestClip::kPan, kWidth, kHeight);
  ASSERT_TRUE(align->CalcAlignmentMap(pan.NoisyFrame(0), &map));
  // The first frame is compared with itself, so not even noise can move a tile.
  EXPECT_EQ(ShareOf(map, 0, 0), 1);
  for (int t = 1; t < 4; ++t) {
    ASSERT_TRUE(align->CalcAlignmentMap(pan.NoisyFrame(t), &map));
    // A shift of 8 pushes the last column and the last row out of the frame in FillAlignmentMap.
    // That leaves 119 * 67 of 120 * 68 tiles, about 0.977, which is why the bound is not closer to
    // 1.
    EXPECT_GT(ShareOf(map, 8, 0), 0.95) << "frame " << t;
  }

  // Another video.
  align->Reset();
  const TestClip still(TestClip::kStatic, kWidth, kHeight);
  for (int t = 0; t < 2; ++t) {
    ASSERT_TRUE(align->CalcAlignmentMap(still.NoisyFrame(t), &map));
    EXPECT_GT(ShareOf(map, 0, 0), 0.99) << "frame " << t;
  }
}

INSTANTIATE_TEST_SUITE_P(AlignILK, AlignClipTest,
                         testing::Values(kTolva2017Device, k845ChromaDevice,
                                         k845Device),
                         [](const auto& info) {
                           // GoogleTest wants letters and digits in these names, so the device's
                           // number is appended to a word.
                           return "Device" + std::to_string(info.param);
                         });

TEST(AlignILKTest, ComparesTheFirstFrameWithTheGivenOne) {
  const TestClip pan(TestClip::kPan, 640, 512);
  const auto align = MakeAlign(*AlignParam::ForDevice(k845Device), 640, 512);
  AlignmentMap map;
  // Frames 1, 4 and 7 each come with their direct predecessor. Without the Reset at the end, frame
  // 4 would be compared with frame 1 and show a shift of 24 instead of 8.
  for (int t = 1; t < 8; t += 3) {
    ASSERT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(t),
                                        pan.CleanFrame(t - 1), &map));
    EXPECT_GT(ShareOf(map, 8, 0), 0.9) << "frame " << t;
    align->Reset();
  }
}

TEST(AlignILKTest, LimitsMotion) {
  const TestClip pan(TestClip::kPan, 640, 512);
  AlignParam param = *AlignParam::ForDevice(k845Device);
  // One pixel less than the clip's motion of 8. A tile beyond the limit is expected to point at
  // itself with the largest weight.
  param.max_motion_radius = 7;
  AlignmentMap map;
  ASSERT_TRUE(
      MakeAlign(param, 640, 512)
          ->CalcAlignmentMap(pan.CleanFrame(1), pan.CleanFrame(0), &map));
  EXPECT_EQ(map.At(10, 10).fx, map.At(10, 10).x);
  EXPECT_EQ(map.At(10, 10).weight, 255);
}

TEST(AlignILKTest, LargeMotionWeakensEveryTile) {
  const TestClip pan(TestClip::kPan, 640, 512);
  AlignParam param = *AlignParam::ForDevice(kTolva2017Device);
  // The middle of the sigmoid.
  param.motion_sigmoid_theta = 8;
  AlignmentMap map;
  ASSERT_TRUE(
      MakeAlign(param, 640, 512)
          ->CalcAlignmentMap(pan.CleanFrame(1), pan.CleanFrame(0), &map));
  EXPECT_NEAR(map.At(10, 10).weight, 128, 10);
}

TEST(AlignILKTest, CanMoveTheWholeFrameInsteadOfTiles) {
  const AlignILK::Luma previous =
      TestClip(TestClip::kStatic, 640, 512).CleanFrame(0);
  AlignILK::Luma current(640, 512);
  for (int y = 0; y < 512; ++y) {
    for (int x = 0; x < 640; ++x) {
      // Adding 504 modulo 512 is the same as subtracting 8, so the content lay at (16, -8) in the
      // previous frame, wrapped around the edges.
      current.At(x, y) = previous.At((x + 16) % 640, (y + 504) % 512);
    }
  }
  AlignParam param = *AlignParam::ForDevice(k845Device);
  param.use_single_translation_align = true;
  // A pixel of level 3 covers 8 frame pixels, so 16 and 8 are whole steps of 2 and 1 there. At the
  // default level 4, a shift of 8 would be half a pixel.
  param.single_translation_align_level = 3;
  AlignmentMap map;
  ASSERT_TRUE(
      MakeAlign(param, 640, 512)->CalcAlignmentMap(current, previous, &map));
  // Sources must lie strictly inside the frame. x + 16 + 16 < 640 leaves columns 0 to 37, and y -
  // 8 >= 0 drops row 0, so 38 * 31 of the 40 * 32 tiles remain.
  EXPECT_EQ(ShareOf(map, 16, -8), 38.0 * 31 / (40 * 32));
}

TEST(AlignILKTest, WithoutSearchedLevelsNothingMoves) {
  const TestClip pan(TestClip::kPan, 640, 512);
  AlignParam param = *AlignParam::ForDevice(k845Device);
  // One past the coarsest level, so each level is skipped before its search and the zero flow
  // reaches level 0.
  param.last_process_level = kNumPyramidLevel;
  AlignmentMap map;
  ASSERT_TRUE(
      MakeAlign(param, 640, 512)
          ->CalcAlignmentMap(pan.CleanFrame(1), pan.CleanFrame(0), &map));
  EXPECT_EQ(ShareOf(map, 0, 0), 1);
}

TEST(AlignILKTest, RefusesFramesOfImpossibleSize) {
  base::LogCapture log;
  // Both sizes miss their limit by one: 32 tiles of 16 pixels need 512, and displacements of 16
  // bits end at 32767.
  EXPECT_EQ(MakeAlign(*AlignParam::ForDevice(k845Device), 511, 1080), nullptr);
  EXPECT_EQ(MakeAlign(*AlignParam::ForDevice(k845Device), 1920, 32768),
            nullptr);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("The input size is too small! minimum dimension is (512, "
                  "512), while current resolution is (511, 1080)",
                  "The input size is too large! maximum dimension is (32767, "
                  "32767), while current resolution is (1920, 32768)"));
}

TEST(AlignILKTest, TellsTheGridOfTiles) {
  // The grid depends on the arguments and the tile stride, not on the aligner's own 512 x 512
  // frames, so other sizes can be asked for.
  const auto align = MakeAlign(*AlignParam::ForDevice(k845Device), 512, 512);
  DisplacementMapInfo info;
  EXPECT_TRUE(align->QueryDisplacementMapInfo(1920, 1080, &info));
  EXPECT_EQ(info.tile_size, 16);
  EXPECT_EQ(info.map_width, 120);
  EXPECT_EQ(info.map_height, 68);
  const AlignmentMap map = align->CreateAlignmentMap(1920, 1080);
  EXPECT_EQ(map.columns, 120);
  EXPECT_EQ(map.rows, 68);
  EXPECT_EQ(map.entries.size(), 120 * 68);

  EXPECT_FALSE(align->QueryDisplacementMapInfo(1920, 500, &info));
  EXPECT_EQ(info.map_width, 0);
  EXPECT_EQ(info.map_height, 0);
}

TEST(AlignILKTest, RefusesFramesOfAnotherSizeAndGoesOn) {
  const TestClip pan(TestClip::kPan, 640, 512);
  const auto align = MakeAlign(*AlignParam::ForDevice(k845Device), 640, 512);
  AlignmentMap map;
  base::LogCapture log;
  const AlignILK::Luma wide(656, 512);
  // The size check comes before any change of state, so the map stays empty and the next frame
  // still counts as the first.
  EXPECT_FALSE(align->CalcAlignmentMap(wide, &map));
  EXPECT_THAT(map.entries, IsEmpty());
  EXPECT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(0), &map));
  // A refusal in the middle of a video does not touch the search either. Frame 1 is therefore
  // still compared with frame 0 and shows the shift of 8.
  EXPECT_FALSE(align->CalcAlignmentMap(wide, &map));
  EXPECT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(1), &map));
  EXPECT_GT(ShareOf(map, 8, 0), 0.9);
  EXPECT_THAT(log.Errors(), testing::SizeIs(2));
}

TEST(AlignILKTest, StartsAnewAfterAFrameThatNoPipelineTakes) {
  const TestClip pan(TestClip::kPan, 640, 512);
  const auto align = MakeAlign(*AlignParam::ForDevice(k845Device), 640, 512);
  AlignmentMap map;
  ASSERT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(0), &map));
  AlignILK::Luma frame = pan.CleanFrame(1);
  // Rows so far apart that 32 bits cannot count the pixels.
  const AlignILK::Luma sparse(frame.Row(0), 640, 512, /*stride=*/1 << 23);
  {
    const base::LogCapture log;
    EXPECT_FALSE(align->CalcAlignmentMap(sparse, &map));
    EXPECT_THAT(log.Errors(),
                testing::Contains("Cannot build the pyramids of a frame"));
  }
  EXPECT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(2), &map));
  // Frame 2 was compared with itself, because the failed update made it the start of a new video.
  // Compared with frame 0 it would have shown a shift of 16.
  EXPECT_EQ(ShareOf(map, 0, 0), 1);
  EXPECT_TRUE(align->CalcAlignmentMap(pan.CleanFrame(3), &map));
  EXPECT_GT(ShareOf(map, 8, 0), 0.9);
}

TEST(AlignILKTest, DoesNothingWithoutMemory) {
  base::LogCapture log;
  // This is the largest size that passes the check, so an aligner is created although its search
  // could not get its memory. That shows when a frame comes in.
  const auto align =
      MakeAlign(*AlignParam::ForDevice(k845Device), 32767, 32767);
  ASSERT_NE(align, nullptr);
  AlignmentMap map;
  // The frame has the wrong size too, but the memory is checked first, so the log has no message
  // about the size.
  EXPECT_FALSE(align->CalcAlignmentMap(AlignILK::Luma(640, 512), &map));
  EXPECT_THAT(log.Errors(),
              ElementsAre("Failed to allocate memory for laplace pyramid image",
                          "Does not have valid memory for processing"));
}

TEST(AlignILKTest, CreatesTheDebugFile) {
  const std::string path = testing::TempDir() + "align_ilk_debug";
  base::LogCapture log;
  // The temporary aligner is destroyed at the end of this statement, which closes the file before
  // the test looks for it.
  MakeAlign(*AlignParam::ForDevice(k845Device), 512, 512, path);
  EXPECT_TRUE(std::ifstream(path).good());
  std::remove(path.c_str());
  EXPECT_THAT(log.Errors(), IsEmpty());
  // No directory of that name exists, so the file cannot be created. A failed debug stream is
  // logged but does not prevent the aligner.
  EXPECT_NE(
      MakeAlign(*AlignParam::ForDevice(k845Device), 512, 512, path + "/file"),
      nullptr);
  EXPECT_THAT(log.Errors(), ElementsAre("Debugging stream open failed"));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
