/*
 * Checks the sizes of the pyramids, the pixels of their levels, and the calls that an Update makes
 * to the GPU. The pixel tests run each Halide kernel again on the pyramids' own planes and compare
 * the results. The GPU tests compare recorded calls as text, in order, after putting names in
 * place of addresses. In both, the first Update is given a previous frame and builds two Gaussian
 * pyramids; later ones pass null and take over the levels of the frame before.
 */
#include "wireless/android/camera/llv/lib_align/alignment_pyramids.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "llv_pipelines/alignment.h"
#include "llv_pipelines/pyramid.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Plane;
using common::PlaneBuffer;
using common::Vector2_32i;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using Luma = AlignmentPyramids::GaussLevel;

template <typename T, int C>
bool SamePixels(const Plane<T, C>& a, const Plane<T, C>& b) {
  // Sizes must agree first, because the loop reads as many rows and values from `b` as `a` has.
  if (a.Size() != b.Size()) return false;
  for (int y = 0; y < a.height; ++y) {
    // A row holds C values for each pixel. Comparing row by row leaves out whatever a plane may
    // keep between its rows.
    if (!std::equal(a.Row(y), a.Row(y) + a.width * C, b.Row(y))) return false;
  }
  return true;
}

// Sizes round up at each level and are then padded to whole tiles of 16: the height of 1080 is
// 67.5 at level 4, so 68, and 80 with padding.
TEST(AlignmentPyramidsTest, HalvesAndPadsEachLevel) {
  const AlignmentPyramids pyramids(*AlignParam::ForDevice(k845Device), 1920,
                                   1080);
  ASSERT_TRUE(pyramids.valid());
  const std::vector<Vector2_32i> sizes = {
      {1920, 1080}, {960, 540}, {480, 270}, {240, 135}, {120, 68}};
  const std::vector<Vector2_32i> padded = {
      {1920, 1088}, {960, 544}, {480, 272}, {240, 144}, {128, 80}};
  for (int level = 0; level < kNumPyramidLevel; ++level) {
    EXPECT_EQ(pyramids.LevelSize(level), sizes[level]);
    // Level 0 is the frame itself, so only levels from 1 have Gaussian planes. A Laplacian plane
    // is as large as the finer of the two levels it is made from, hence the `level - 1` on both
    // sides.
    if (level > 0) {
      EXPECT_EQ(pyramids.CurrentGaussianLevel(level)->Size(), padded[level]);
      EXPECT_EQ(pyramids.PreviousGaussianLevel(level)->Size(), padded[level]);
      EXPECT_EQ(pyramids.laplace_pyramid()[level - 1].Size(),
                padded[level - 1]);
    }
    // On this device the gradients of levels 0 to 2 get no memory, so their data stays null.
    EXPECT_EQ(pyramids.gradient_pyramid()[level].data != nullptr, level >= 3);
  }

  // A level out of range gives null and an error in the log, so callers that dereference the
  // result must keep to the levels that exist.
  base::LogCapture log;
  EXPECT_EQ(pyramids.CurrentGaussianLevel(5), nullptr);
  EXPECT_EQ(pyramids.PreviousGaussianLevel(-1), nullptr);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Gaussian pyramid has fewer levels than 5",
                          "Gaussian pyramid has fewer levels than -1"));
}

using Reduction = int (*)(halide_buffer_t*, halide_buffer_t*);
using Subtraction = int (*)(halide_buffer_t*, halide_buffer_t*,
                            halide_buffer_t*);

// The kernels that one value of `use_gauss3x3` should select for each step.
struct KernelCase {
  const char* name;
  int32_t use_gauss3x3;
  Reduction first_previous;  // To level 1 of the frame before the first.
  // To level 1 of every later frame, which stays in use when that frame becomes the previous one.
  Reduction first;
  // To levels 2 to 4, in both pyramids.
  Reduction others;
  // Takes a Gaussian level and the next coarser one, and writes a plane of the finer one's size.
  Subtraction laplace;
};

class PyramidKernelTest : public testing::TestWithParam<KernelCase> {};

// Each expected plane is computed from the level below as the pyramids hold it, not from an
// expected plane, so a wrong level doesn't make the ones above it fail too.
TEST_P(PyramidKernelTest, BuildsEveryLevelFromTheOneBelow) {
  const KernelCase& c = GetParam();
  // Neither side is a multiple of 16, so the levels have padding, which is compared as well.
  const TestClip clip(TestClip::kPan, 600, 520);
  const Luma frames[] = {clip.NoisyFrame(0), clip.NoisyFrame(1),
                         clip.NoisyFrame(2)};
  // This device has gradients from level 2 on, which the last loop reads; k845Device starts at
  // level 3.
  AlignParam param = *AlignParam::ForDevice(k845ChromaDevice);
  param.use_gauss3x3 = c.use_gauss3x3;
  AlignmentPyramids pyramids(param, 600, 520);

  const auto expect_gauss = [&](const std::vector<const Luma*>& levels,
                                Reduction first) {
    for (int level = 1; level < kNumPyramidLevel; ++level) {
      Luma expected(levels[level]->width, levels[level]->height);
      (level == 1 ? first : c.others)(PlaneBuffer(*levels[level - 1]),
                                      PlaneBuffer(expected));
      EXPECT_TRUE(SamePixels(*levels[level], expected)) << "level " << level;
    }
  };
  // Puts the caller's frame in as level 0, since the pyramids have no plane for it. The list is
  // made anew after each Update, as the planes then belong to other frames.
  const auto current = [&](const Luma& frame) {
    std::vector<const Luma*> levels = {&frame};
    for (int i = 1; i < 5; ++i) {
      levels.push_back(pyramids.CurrentGaussianLevel(i));
    }
    return levels;
  };
  const auto previous = [&](const Luma& frame) {
    std::vector<const Luma*> levels = {&frame};
    for (int i = 1; i < 5; ++i) {
      levels.push_back(pyramids.PreviousGaussianLevel(i));
    }
    return levels;
  };

  // Builds both pyramids. Level 1 of the previous frame comes from `first_previous`, that of the
  // current one from `first`.
  pyramids.Update(frames[1], &frames[0]);
  expect_gauss(previous(frames[0]), c.first_previous);
  expect_gauss(current(frames[1]), c.first);
  // Without a previous frame, the levels of frames[1] must now be the previous ones. For Kernel4x4
  // the check can tell them from levels built again as a first previous frame, because their level
  // 1 came from the 4x4 kernel and not from the 3x3 one.
  pyramids.Update(frames[2], nullptr);
  expect_gauss(previous(frames[1]), c.first);
  const std::vector<const Luma*> levels = current(frames[2]);
  expect_gauss(levels, c.first);

  // Five Gaussian levels give four Laplacian ones: level n needs n and n + 1.
  for (int level = 0; level < 4; ++level) {
    const Plane<int16_t, 1>& laplace = pyramids.laplace_pyramid()[level];
    Plane<int16_t, 1> expected(laplace.width, laplace.height);
    c.laplace(PlaneBuffer(*levels[level]), PlaneBuffer(*levels[level + 1]),
              PlaneBuffer(expected));
    EXPECT_TRUE(SamePixels(laplace, expected)) << "level " << level;
  }
  // Gradients are made from the current frame only, with two values per pixel.
  for (int level = 2; level < 5; ++level) {
    const Plane<int16_t, 2>& gradient = pyramids.gradient_pyramid()[level];
    Plane<int16_t, 2> expected(gradient.width, gradient.height);
    llv_pipelines::GradientHalide(PlaneBuffer(*levels[level]),
                                  PlaneBuffer(expected));
    EXPECT_TRUE(SamePixels(gradient, expected)) << "level " << level;
  }
}

// The 5x5 case uses its large kernel from level 2 on; level 1 and the Laplacian levels stay with
// 3x3. The lambda makes the name of the case the name of the test.
INSTANTIATE_TEST_SUITE_P(
    AlignmentPyramids, PyramidKernelTest,
    testing::Values(
        KernelCase{"Kernel4x4", 0, llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidGaussUp4x4Halide,
                   llv_pipelines::PyramidGaussUp4x4Halide,
                   llv_pipelines::PyramidLaplaceDown4x4Halide},
        KernelCase{"Kernel3x3", 1, llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidLaplaceDown3x3Halide},
        KernelCase{"Kernel5x5", 2, llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidGaussUp3x3Halide,
                   llv_pipelines::PyramidGaussUp5x5Halide,
                   llv_pipelines::PyramidLaplaceDown3x3Halide}),
    [](const auto& info) { return std::string(info.param.name); });

// What the aligner asks of the GPU, with names in place of addresses:
// "current1" for a Gaussian level, "laplace0" for a Laplacian one.
class GpuPyramidsTest : public testing::Test {
 protected:
  // `gpu_` is constructed before this body runs and destroyed after the destructor's body, so it
  // is there both when the library is loaded and when it is unloaded.
  GpuPyramidsTest() : frame_(600, 520) { LoadGpuLlvLibrary(); }
  ~GpuPyramidsTest() override { UnloadGpuLlvLibrary(); }

  // Returns the calls of one Update only, with each known address replaced: a call with the
  // addresses of the frame and of level 1 reads "GLlvGaussUp frame 1 current1 1".
  std::vector<std::string> CallsOfUpdate(AlignmentPyramids* pyramids,
                                         const Luma* previous_frame) {
    // Drops what was recorded earlier, for instance while the pyramids were set up.
    gpu_.TakeCalls();
    pyramids->Update(frame_, previous_frame);
    // The keys are addresses as decimal text, the form in which they stand in the recorded calls.
    std::map<std::string, std::string> names;
    const auto name = [&](const void* address, const std::string& name) {
      names[std::to_string(reinterpret_cast<uintptr_t>(address))] = name;
    };
    name(frame_.data, "frame");
    // Names are given after the Update, when each plane has the role it plays for this frame. A
    // plane that was "current1" one frame ago can be "previous1" now.
    for (int i = 1; i < 5; ++i) {
      const std::string level = std::to_string(i);
      name(pyramids->PreviousGaussianLevel(i)->data, "previous" + level);
      name(pyramids->CurrentGaussianLevel(i)->data, "current" + level);
      name(pyramids->laplace_pyramid()[i - 1].data,
           "laplace" + std::to_string(i - 1));
    }
    std::vector<std::string> calls;
    for (const std::string& call : gpu_.TakeCalls()) {
      std::istringstream words(call);
      std::string word, named;
      while (words >> word) {
        // Words that are no known address, such as function names and flags, stay as they are.
        const auto found = names.find(word);
        named += (named.empty() ? "" : " ") +
                 (found == names.end() ? word : found->second);
      }
      calls.push_back(named);
    }
    return calls;
  }

  LlvGpuStandin gpu_;
  Luma frame_;
};

// Each level is invalidated just before the GPU writes it, and one wait separates the Gaussian
// levels from the Laplacian ones. No call concerns the gradients.
TEST_F(GpuPyramidsTest, DoesEverythingButGradientsOnTheGpu) {
  AlignmentPyramids pyramids(*AlignParam::ForDevice(k845Device), 600, 520);
  // The same frame serves as current and previous, so "frame" stands for level 0 of both pyramids
  // in these calls.
  const std::vector<std::string> first = CallsOfUpdate(&pyramids, &frame_);
  const std::vector<std::string> second = CallsOfUpdate(&pyramids, nullptr);
  EXPECT_THAT(
      second,
      ElementsAre(
          "GLlvInvalidate current1", "GLlvGaussUp frame 1 current1 1",
          "GLlvInvalidate current2", "GLlvGaussUp current1 1 current2 1",
          "GLlvInvalidate current3", "GLlvGaussUp current2 1 current3 1",
          "GLlvInvalidate current4", "GLlvGaussUp current3 1 current4 1",
          "GLlvWaitFinish",  //
          "GLlvInvalidate laplace0",
          "GLlvLaplaceDown frame current1 1 laplace0 1",
          "GLlvInvalidate laplace1",
          "GLlvLaplaceDown current1 current2 1 laplace1 1",
          "GLlvInvalidate laplace2",
          "GLlvLaplaceDown current2 current3 1 laplace2 1",
          "GLlvInvalidate laplace3",
          "GLlvLaplaceDown current3 current4 1 laplace3 1"));

  // The pyramid of the frame before comes first and waits for every step.
  std::vector<std::string> expected = {"GLlvInvalidate frame",
                                       "GLlvInvalidate previous1",
                                       "GLlvGaussUp frame 1 previous1 0",
                                       "GLlvInvalidate previous2",
                                       "GLlvGaussUp previous1 1 previous2 0",
                                       "GLlvInvalidate previous3",
                                       "GLlvGaussUp previous2 1 previous3 0",
                                       "GLlvInvalidate previous4",
                                       "GLlvGaussUp previous3 1 previous4 0"};
  // Once the previous pyramid is built, the first Update must do just what later ones do.
  expected.insert(expected.end(), second.begin(), second.end());
  EXPECT_EQ(first, expected);
}

// Mixes both processors within one pyramid. A level made by the CPU is flushed before the GPU
// reads it, and the GPU is waited for before the CPU reads what it wrote.
TEST_F(GpuPyramidsTest, HandsLevelsOverBetweenCpuAndGpu) {
  AlignParam param = *AlignParam::ForDevice(k845Device);
  // Entry i belongs to Gaussian level i + 1, so the 0 leaves level 3 to the CPU.
  param.gpu_gauss_up_flag = {1, 1, 0, 1};
  // Here entry i belongs to Laplacian level i, so the CPU makes level 3.
  param.gpu_laplace_down_flag = {1, 1, 1, 0};
  param.use_gpu_restart = false;
  AlignmentPyramids pyramids(param, 600, 520);
  pyramids.SetGpuLevelFlags({1, 0, -1, 1}, {-1, -1, -1, 0});
  // The first Update also builds the previous pyramid; its calls are ignored to leave those of an
  // ordinary frame.
  CallsOfUpdate(&pyramids, &frame_);
  EXPECT_THAT(CallsOfUpdate(&pyramids, nullptr),
              ElementsAre(  //
                  "GLlvGaussUp frame 1 current1 1", "GLlvInvalidate current2",
                  "GLlvGaussUp current1 1 current2 1",
                  "GLlvWaitFinish",  // Before the CPU makes level 3.
                  "GLlvFlush current3", "GLlvInvalidate current4",
                  "GLlvGaussUp current3 1 current4 1", "GLlvWaitFinish",
                  "GLlvLaplaceDown frame current1 1 laplace0 1",
                  "GLlvInvalidate laplace1",
                  "GLlvLaplaceDown current1 current2 1 laplace1 1",
                  // Nobody reads level 2; the CPU makes level 3.
                  "GLlvFlush laplace3"));
}

// Even with the switch off, the first Update still builds the Laplacian levels; only later ones
// skip them.
TEST_F(GpuPyramidsTest, CanLeaveLaplacianLevelsToTheDenoiser) {
  AlignParam param = *AlignParam::ForDevice(k845Device);
  param.build_laplace_pyramid = false;
  AlignmentPyramids pyramids(param, 600, 520);
  const auto is_laplace = testing::HasSubstr("GLlvLaplaceDown");
  EXPECT_THAT(CallsOfUpdate(&pyramids, &frame_), Contains(is_laplace));
  const std::vector<std::string> second = CallsOfUpdate(&pyramids, nullptr);
  EXPECT_THAT(second, Not(Contains(is_laplace)));
  // The search reads the Gaussian levels at once.
  EXPECT_EQ(second.back(), "GLlvWaitFinish");
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
