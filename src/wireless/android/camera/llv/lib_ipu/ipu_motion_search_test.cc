/*
 * Runs the motion search on fake hardware. Frames of a single value show which frame a pyramid
 * level was made from. For Refine, a substitute graph checks the offsets that arrive and writes
 * known results, which the flow field must then hold. Failed jobs have to make Update and Refine
 * return false.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_motion_search.h"

#include <memory>

#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "korvane/apps/halide/stand_in_pipelines.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using ipu_runtime::FakeImage;
using ipu_runtime::FakeRun;

// The width halves to 260, 130, 65 and 33, none of them whole tiles of 16 or 12 pixels, so the
// levels have padding for Refine to cut off.
constexpr int32_t kWidth = 520, kHeight = 512;

MotionSearch::Luma MakeFrame(uint8_t value) {
  MotionSearch::Luma frame(kWidth, kHeight);
  frame.Fill(value);
  return frame;
}

class IpuMotionSearchTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuMotionSearchTest() {
    korvane::halide::AddStandInPipelines(&fake_);
    search_ = std::make_unique<IpuMotionSearch>(kWidth, kHeight);
  }

  std::unique_ptr<IpuMotionSearch> search_;
};

TEST_F(IpuMotionSearchTest, KeepsThePreviousFrame) {
  ASSERT_TRUE(search_->valid());
  const MotionSearch::Luma first = MakeFrame(10), second = MakeFrame(20);
  const MotionSearch::Luma third = MakeFrame(30);
  ASSERT_TRUE(search_->Update(second, &first));
  EXPECT_EQ(search_->PreviousLevel(4).At(3, 5), 10);
  EXPECT_EQ(search_->CurrentLevel(4).At(3, 5), 20);
  // Without a previous frame, the pyramid of the second one has to move over, planes included.
  ASSERT_TRUE(search_->Update(third, nullptr));
  // This is the last pixel of level 1, which has 260 by 256.
  EXPECT_EQ(search_->PreviousLevel(1).At(259, 255), 20);
  EXPECT_EQ(search_->CurrentLevel(1).At(259, 255), 30);
  // The same address shows that level 0 is the frame itself and no copy.
  EXPECT_EQ(search_->CurrentPyramid()[0]->data(), third.Row(0));
}

// Each level has a pipeline, which takes where tiles came from in 256ths of a
// pixel. The images' padding is none of its business.
TEST_F(IpuMotionSearchTest, LetsThePipelinesRefineMotion) {
  const struct {
    int32_t level;
    const char* pipeline;
  } kCases[] = {{2, "ipu_search_patch_duplicated_halide_cluster0"},
                {3, "ipu_search_patch_halide_cluster0"},
                {4, "ipu_search_patch_stride12_halide_cluster0"}};
  const MotionSearch::Luma frame = MakeFrame(10);
  ASSERT_TRUE(search_->Update(frame, &frame));
  for (const auto& c : kCases) {
    const common::Vector2_32i size = search_->LevelSize(c.level);
    // Replaces the graph of this level alone. If Refine ran another one, the results checked below
    // would be missing.
    fake_.SetGraph(c.pipeline, [&](FakeRun* run) {
      for (const char* const name : {"previous", "current"}) {
        EXPECT_EQ(run->images.at(name).width(), size.x()) << name;
        EXPECT_EQ(run->images.at(name).height(), size.y()) << name;
      }
      const FakeImage& offset = run->images.at("offset");
      // The motion set below, 1.5 and -2 pixels, arrives with its sign turned and times 256.
      EXPECT_EQ(offset.Get(1, 0, 0), -384);
      EXPECT_EQ(offset.Get(1, 0, 1), 512);
      FakeImage& refined = run->images.at("out_out_out_offset_im");
      refined.Set(1, 0, 0, -256);
      refined.Set(1, 0, 1, 640);
      refined.Set(1, 0, 2, 8);
    });
    TileFlowField flow(size.x(), size.y(), c.level == 4 ? 12 : 16);
    // The 9 is there to be overwritten: the graph's 8 has to replace it as 0.5.
    flow.At(1, 0) = {1.5f, -2, 9};
    ASSERT_TRUE(search_->Refine(c.level, &flow)) << c.pipeline;
    EXPECT_EQ(flow.At(1, 0).dx, 1);
    EXPECT_EQ(flow.At(1, 0).dy, -2.5f);
    EXPECT_EQ(flow.At(1, 0).error, 0.5f);
  }
}

TEST_F(IpuMotionSearchTest, TellsOfFailures) {
  const MotionSearch::Luma frame = MakeFrame(10);
  // One failure is enough for Update to return false, and the next call succeeds with the same
  // buffers.
  fake_.Fail("ImxCreateJob", IMX_FAILURE);
  EXPECT_FALSE(search_->Update(frame, &frame));
  ASSERT_TRUE(search_->Update(frame, &frame));
  TileFlowField flow(33, 32, 12);
  fake_.Fail("ImxCreateJob", IMX_FAILURE);
  EXPECT_FALSE(search_->Refine(4, &flow));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
