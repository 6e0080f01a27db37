#include "wireless/android/camera/llv/lib_ipu/ipu_video_denoising_pyramid_fast.h"

#include <cstddef>
#include <limits>
#include <memory>
#include <random>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/stand_in_pipelines.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_pyramids.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Frame420;
using ipu_runtime::FakeRun;
using testing::Contains;
using testing::ElementsAre;

// Lies outside 0 to 255, so that it can't be mistaken for a pixel value.
constexpr int32_t kFailed = -1;
constexpr char kTopFilter[] =
    "ipu_FxpProfiledGaussWienerFilterL4Halide_cluster0";

// Half of each result is the frame, half the result before it.
DenoiseParam MakeParam() {
  DenoiseParam param(k845Device);
  param.pyramid_levels = 4;
  param.contrast_boost = {1};
  param.noise_factor = {1};
  param.min_current_weight = {0.5f};
  param.min_current_weight_uv = 0.5f;
  param.chroma_denoise = true;
  return param;
}

// Frames with the pyramid that the aligner makes of them.
class IpuVideoDenoisingPyramidFastTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuVideoDenoisingPyramidFastTest() {
    korvane::halide::AddStandInPipelines(&fake_);
    Start(200, 120, MakeParam());
  }

  void Start(int32_t width, int32_t height, const DenoiseParam& param) {
    denoiser_ = std::make_unique<IpuVideoDenoisingPyramidFast>(param);
    input_ = {{width, height}, {width / 2, height / 2}};
    output_ = {{width, height}, {width / 2, height / 2}};
    // One entry of three values for each tile of 16 x 16 pixels, rounded up: 200 x 120 pixels take
    // 13 x 8 entries.
    alignment_map_ = Halide::Runtime::Buffer<int16_t>::make_interleaved(
        (width + 15) / 16, (height + 15) / 16, 3);
    alignment_map_.fill(0);
    // Must have its full size before the loop, because pyramid_ keeps pointers to the elements and
    // a later reallocation would leave them dangling.
    layers_.resize(kNumGaussianPyramidLevels);
    pyramid_.clear();
    for (size_t level = 0; level < layers_.size(); ++level) {
      // Level 0 gets no memory here, as BuildPyramid puts the frame's own luma there.
      if (level > 0) {
        ASSERT_TRUE(AllocateIpuGaussianLayer(
            width, height, static_cast<int32_t>(level), &layers_[level]));
      }
      pyramid_.push_back(&layers_[level]);
    }
  }

  void SetInput(uint8_t value) {
    input_.y.Fill(value);
    input_.uv.Fill(value);
    BuildPyramid();
  }

  void SetTexturedInput() {
    // Seeded by default, so each call makes the same texture.
    std::minstd_rand random;
    for (int32_t y = 0; y < input_.y.height; ++y) {
      for (int32_t x = 0; x < input_.y.width; ++x) {
        // Even columns go to the first chroma channel and odd ones to the second. Two rows share
        // each chroma sample, and the lower one's value stays.
        input_.y.At(x, y) = input_.uv.At(x / 2, y / 2)[x % 2] =
            static_cast<uint8_t>(random() >> 8);
      }
    }
    BuildPyramid();
  }

  void BuildPyramid() {
    layers_[0] = common::PlaneBuffer(input_.y);
    // Tells Halide that the pixels in host memory are newer than any copy on the device; otherwise
    // the pyramid could be built from an earlier frame.
    layers_[0].set_host_dirty();
    ASSERT_EQ(IpuBuildGaussianPyramid(pyramid_), 0);
  }

  bool ProcessInput(Frame420* output) {
    return denoiser_->ProcessFrame(&input_, &alignment_map_, noise_profile_,
                                   &pyramid_, output);
  }

  // The value of the whole result, or kFailed.
  int32_t Process(uint8_t value) {
    // Filters a flat frame and checks that the output is flat too, in luma and in both chroma
    // channels. Clearing the output first keeps the last frame's values from passing for new ones.
    SetInput(value);
    output_.y.Fill(0);
    output_.uv.Fill(0);
    if (!denoiser_->ProcessFrame(&input_, &alignment_map_, noise_profile_,
                                 &pyramid_, &output_)) {
      return kFailed;
    }
    const uint8_t result = output_.y.At(0, 0);
    for (int32_t y = 0; y < output_.y.height; ++y) {
      for (int32_t x = 0; x < output_.y.width; ++x) {
        if (output_.y.At(x, y) != result ||
            output_.uv.At(x / 2, y / 2)[x % 2] != result) {
          ADD_FAILURE() << "Another value at " << x << ", " << y;
          return kFailed;
        }
      }
    }
    return result;
  }

  std::unique_ptr<IpuVideoDenoisingPyramidFast> denoiser_;
  Frame420 input_, output_;
  Halide::Runtime::Buffer<int16_t> alignment_map_;
  // Stays null; tests that need a profile pass their own to ProcessFrame.
  const common::Plane<float, 1>* noise_profile_ = nullptr;
  std::vector<Halide::Runtime::Buffer<uint8_t>> layers_;
  // Points into layers_, level by level.
  std::vector<Halide::Runtime::Buffer<uint8_t>*> pyramid_;
};

TEST_F(IpuVideoDenoisingPyramidFastTest, FiltersAgainstTheLastSuccess) {
  const base::LogCapture log;
  for (const bool is_async : {false, true}) {
    SCOPED_TRACE(is_async);
    set_use_async_ipu_runtime(is_async);
    if (is_async) Start(1920, 1080, MakeParam());  // As on phones.
    EXPECT_EQ(Process(100), 100);
    EXPECT_EQ(Process(200), 150);
    // The asynchronous pass fails while waiting for the queue; the other one fails at the first
    // job created after the top filter has begun.
    if (is_async) {
      fake_.Fail("ImxWaitForQueueEmpty", IMX_FAILURE);
    } else {  // The step after this one.
      fake_.SetGraph(kTopFilter, [this](FakeRun*) {
        fake_.Fail("ImxCreateJob", IMX_FAILURE);
      });
    }
    EXPECT_EQ(Process(200), kFailed);
    ASSERT_EQ(ipu_runtime::IpuHardware::GetInstance().Acquire(), 0);
    // Replaces the graph that injects the failure, which would otherwise spoil the next frame as
    // well.
    korvane::halide::AddStandInPipelines(&fake_);
    // Half of 200 and half of 150, the last success. Had the failed frame become the reference,
    // the result would be higher.
    EXPECT_EQ(Process(200), 175);
    denoiser_->Reset();
    // After Reset the frame counts as a first one and comes back unchanged, without a trace of
    // 175. The next is filtered against it: (60 + 100) / 2 = 80.
    EXPECT_EQ(Process(60), 60);
    EXPECT_EQ(Process(100), 80);
  }
  EXPECT_THAT(log.Errors(),
              Contains("Denoising Laplacian pyramid didn't succeed.").Times(2));
}

// Pairs each luma byte with the chroma byte of its column. Chroma samples appear once for each of
// their two rows, which does no harm when two frames are compared.
std::vector<uint8_t> BytesOf(const Frame420& frame) {
  std::vector<uint8_t> bytes;
  for (int32_t y = 0; y < frame.y.height; ++y) {
    for (int32_t x = 0; x < frame.y.width; ++x) {
      bytes.push_back(frame.y.At(x, y));
      bytes.push_back(frame.uv.At(x / 2, y / 2)[x % 2]);
    }
  }
  return bytes;
}

// Also where levels end within a tile.
TEST_F(IpuVideoDenoisingPyramidFastTest, LeavesStillFramesAsTheyAre) {
  for (const auto& [width, height] :
       {std::pair(1920, 1080), std::pair(1280, 720), std::pair(640, 480),
        std::pair(202, 126)}) {
    SCOPED_TRACE(width);
    Start(width, height, MakeParam());
    SetTexturedInput();
    // The first round only starts the video. The other two filter, and a frame blended with an
    // identical one must come out the same to the last bit.
    for (int i = 0; i < 3; ++i) {
      ASSERT_TRUE(ProcessInput(&output_));
      EXPECT_TRUE(BytesOf(output_) == BytesOf(input_));
    }
  }
}

TEST_F(IpuVideoDenoisingPyramidFastTest, AFailureSparesAFrameThatIsItsOutput) {
  for (const bool chroma_denoise : {false, true}) {
    DenoiseParam param = MakeParam();
    param.chroma_denoise = chroma_denoise;
    Start(200, 120, param);
    // Gives the denoiser a reference, since a first frame would not reach the filters.
    EXPECT_EQ(Process(100), 100);
    SetTexturedInput();
    const std::vector<uint8_t> original = BytesOf(input_);
    fake_.SetGraph(kTopFilter, [this](FakeRun*) {
      fake_.Fail("ImxCreateJob", IMX_FAILURE);
    });
    // The frame is input and output at once, and the failure strikes after the top filter has
    // started, so nothing may have been written to the frame by then.
    EXPECT_FALSE(ProcessInput(&input_));
    EXPECT_TRUE(BytesOf(input_) == original);
    korvane::halide::AddStandInPipelines(&fake_);
    // The pyramid is still valid for this second try because the failure left the luma alone. This
    // time the texture is blended with the flat 100, so the bytes must change.
    EXPECT_TRUE(ProcessInput(&input_));
    EXPECT_FALSE(BytesOf(input_) == original);
  }
}

TEST_F(IpuVideoDenoisingPyramidFastTest, CopiesChromaUnlessItIsToBeDenoised) {
  DenoiseParam param = MakeParam();
  param.chroma_denoise = false;
  Start(200, 120, param);
  EXPECT_EQ(Process(100), 100);
  SetInput(200);
  ASSERT_TRUE(denoiser_->ProcessFrame(&input_, &alignment_map_, nullptr,
                                      &pyramid_, &output_));
  EXPECT_EQ(output_.y.At(0, 0), 150);
  // The frame's own 200 rather than the blend of 150 that luma shows.
  EXPECT_EQ(output_.uv.At(0, 0)[0], 200);
}

// Frames of 100 x 60 chroma pixels lie in 112 x 64.
TEST_F(IpuVideoDenoisingPyramidFastTest, ContinuesChromaInItsPadding) {
  std::vector<int32_t> padding;
  fake_.SetGraph(
      "ipu_FxpProfiledUVWienerFilterHalide_cluster0", [&padding](FakeRun* run) {
        const auto& uv = run->images.at("previous_uv");
        // The first column right of the image, the first row below it and the far corner of the
        // padding. This graph only records; it writes no result, so the output's values are not
        // checked.
        padding = {uv.Get(100, 0, 0), uv.Get(0, 60, 1), uv.Get(111, 63, 1)};
      });
  // The second value shows that a new video renews the padding instead of keeping the 100 of the
  // one before.
  for (const uint8_t value : {100, 30}) {
    // Each round needs two frames: the first becomes previous_uv, and the second runs the filter
    // that reads it.
    denoiser_->Reset();
    EXPECT_EQ(Process(value), value);
    SetInput(value);
    EXPECT_TRUE(denoiser_->ProcessFrame(&input_, &alignment_map_, nullptr,
                                        &pyramid_, &output_));
    EXPECT_THAT(padding, ElementsAre(value, value, value));
  }
}

TEST_F(IpuVideoDenoisingPyramidFastTest, RefusedArgumentsChangeNothing) {
  const base::LogCapture log;
  SetInput(100);
  EXPECT_FALSE(denoiser_->ProcessFrame(nullptr, &alignment_map_, nullptr,
                                       &pyramid_, &output_));
  EXPECT_FALSE(
      denoiser_->ProcessFrame(&input_, nullptr, nullptr, &pyramid_, &output_));
  // The cast gives the null pointer a type, which selects the overload that takes a GaussPyramid.
  EXPECT_FALSE(denoiser_->ProcessFrame(
      &input_, &alignment_map_, nullptr,
      static_cast<IpuVideoDenoisingPyramidFast::GaussPyramid*>(nullptr),
      &output_));
  EXPECT_THAT(log.Errors(),
              ElementsAre("No input frame supplied. Abort processing.",
                          "No alignment map supplied. Abort processing.",
                          "No Gaussian pyramid supplied. Abort processing."));
  EXPECT_EQ(Process(100), 100);
}

TEST_F(IpuVideoDenoisingPyramidFastTest, GoesOnWithoutAnOutput) {
  const base::LogCapture log;
  EXPECT_EQ(Process(100), 100);
  SetInput(200);
  EXPECT_FALSE(denoiser_->ProcessFrame(&input_, &alignment_map_, nullptr,
                                       &pyramid_, nullptr));
  EXPECT_THAT(log.Errors(), ElementsAre("No output frame supplied."));
  // 175 proves that the frame without an output was kept as 150. Had it been dropped, this would
  // be 150.
  EXPECT_EQ(Process(200), 175);
}

TEST_F(IpuVideoDenoisingPyramidFastTest, StartsAgainAfterAFailedStart) {
  const base::LogCapture log;
  SetInput(50);
  fake_.Fail("ImxCreateJob", IMX_FAILURE);
  EXPECT_FALSE(denoiser_->ProcessFrame(&input_, &alignment_map_, nullptr,
                                       &pyramid_, &output_));
  // Were the failed 50 taken as a reference, this would be 75.
  EXPECT_EQ(Process(100), 100);
  EXPECT_EQ(Process(200), 150);
}

TEST_F(IpuVideoDenoisingPyramidFastTest, StartsAgainAfterALostStart) {
  const base::LogCapture log;
  // Here the failure shows only when the queue is waited for, not when a job is created.
  set_use_async_ipu_runtime(true);
  SetInput(50);
  fake_.Fail("ImxWaitForQueueEmpty", IMX_FAILURE);
  EXPECT_FALSE(ProcessInput(&output_));
  ASSERT_EQ(ipu_runtime::IpuHardware::GetInstance().Acquire(), 0);
  EXPECT_EQ(Process(100), 100);
  EXPECT_EQ(Process(200), 150);
}

TEST_F(IpuVideoDenoisingPyramidFastTest, TellsWhenMemoryRunsOut) {
  const base::LogCapture log;
  // The pyramid is built before allocations begin to fail, which leaves the failure to
  // ProcessFrame.
  SetInput(100);
  fake_.FailAlways("ImxCreateDeviceBuffer", IMX_OUT_OF_MEMORY);
  EXPECT_FALSE(ProcessInput(&output_));
  EXPECT_THAT(log.Errors(), Contains("The denoiser has no memory of the image "
                                     "processor."));
}

TEST_F(IpuVideoDenoisingPyramidFastTest, RoundsNoiseToWhatPipelinesCanRead) {
  std::vector<int32_t> values;
  fake_.SetGraph(kTopFilter, [&values](FakeRun* run) {
    const ipu_runtime::FakeImage& noise = run->images.at("noise_profile");
    values = {noise.Get(0, 0), noise.Get(1, 0), noise.Get(2, 0),
              noise.Get(3, 0)};
  });
  // As many cells as the alignment map of a 200 x 120 frame has; the smaller profile below lacks a
  // column.
  common::Plane<float, 1> profile(13, 8);
  profile.At(0, 0) = 2.5f;
  profile.At(1, 0) = -3;
  profile.At(2, 0) = 1e6f;
  profile.At(3, 0) = std::numeric_limits<float>::quiet_NaN();
  const common::Plane<float, 1> small(12, 8);
  // The first frame passes unfiltered, so the noise can be observed only from the second on.
  Process(100);
  for (const auto& [noise_profile, expected] : std::vector<
           std::pair<const common::Plane<float, 1>*, std::vector<int32_t>>>{
           {&profile, {3, 0, 65535, 0}},
           {&small, {1024, 1024, 1024, 1024}},
           {nullptr, {1024, 1024, 1024, 1024}}}) {
    SetInput(100);
    EXPECT_TRUE(denoiser_->ProcessFrame(&input_, &alignment_map_, noise_profile,
                                        &pyramid_, &output_));
    EXPECT_EQ(values, expected);
  }
}

TEST_F(IpuVideoDenoisingPyramidFastTest, OnlyTheCallersImagesNeedNewMemory) {
  // Takes the allocations of the first frame out of the count; clearing the calls after SetInput
  // does the same for the pyramid's.
  Process(100);
  SetInput(100);
  fake_.calls.clear();
  ASSERT_TRUE(denoiser_->ProcessFrame(&input_, &alignment_map_, nullptr,
                                      &pyramid_, &output_));
  // The alignment map, the chroma and the result; each of the six pipelines has
  // three constants of its own.
  EXPECT_EQ(fake_.Count("ImxCreateDeviceBuffer"), 3 + 6 * 3);
}

TEST_F(IpuVideoDenoisingPyramidFastTest, HasOneToFourLevels) {
  const base::LogCapture log;
  DenoiseParam param = MakeParam();
  // Six levels are cut to 4 with two warnings, 2 are taken silently, and -1 is raised to 1 with
  // one warning. The blend must not depend on the number of levels.
  for (const auto& [levels, expected] :
       {std::pair(6, 4), std::pair(2, 2), std::pair(-1, 1)}) {
    param.pyramid_levels = levels;
    Start(200, 120, param);
    EXPECT_EQ(denoiser_->pyramid_levels(), expected);
    EXPECT_EQ(Process(100), 100);
    EXPECT_EQ(Process(200), 150);
  }
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre("Maximum number of Laplacian pyramid levels allowed is: 4",
                  "Number of Laplacian pyramid levels set to max.",
                  "Number of Laplacian pyramid levels set to 1."));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
