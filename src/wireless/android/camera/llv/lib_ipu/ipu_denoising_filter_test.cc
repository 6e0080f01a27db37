/*
 * Checks that each level number reaches its own pipeline and that a level outside the table ends
 * the process. ExpectRuns takes a ready-made pipeline entry whose call has been replaced by the
 * function under test. It silences all graphs but the expected one, so the outputs come out right
 * just when the level has led to that graph.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_denoising_filter.h"

#include <string>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "korvane/apps/halide/pipeline_calls.h"
#include "korvane/apps/halide/stand_in_pipelines.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using korvane::halide::Images;
using korvane::halide::PipelineCall;
using korvane::halide::PipelineEntry;
using korvane::halide::Tuning;

class IpuDenoisingFilterTest : public ipu_runtime::FakeHardwareTest {
 protected:
  // Only this graph does anything.
  void ExpectRuns(const PipelineEntry& entry, const std::string& graph) {
    SCOPED_TRACE(graph);
    // Needed on each call, because the loop below has turned the graphs of the level before into
    // no-ops.
    korvane::halide::AddStandInPipelines(&fake_);
    for (auto& [name, function] : fake_.graphs) {
      if (name != graph) function = [](ipu_runtime::FakeRun*) {};
    }
    PipelineCall call(entry);
    call.Allocate();
    EXPECT_EQ(call.Run({/*noise_factor=*/0.25f}), 0);
    call.ExpectOutputs();

    const base::LogCapture log;
    // A null image has to come back as Halide's own error code, which shows that the function
    // returns the pipeline's result unchanged.
    call.arguments()[0] = nullptr;
    EXPECT_EQ(call.Run(), halide_error_code_buffer_argument_is_null);
  }
};

TEST_F(IpuDenoisingFilterTest, EachGaussianLevelHasItsPipeline) {
  for (PipelineEntry entry : korvane::halide::AllPipelineEntries()) {
    for (int32_t level = 0; level <= 4; ++level) {
      // The list has entries for other pipelines too, so this picks the one of this level by name.
      if (entry.name != absl::StrCat("Filter", level)) continue;
      entry.run = [level](const Images& i, const Tuning& t) {
        return IpuGaussWienerFilter(i[0], i[1], i[2], i[3], t.noise_factor,
                                    t.min_current_weight, level, i[4]);
      };
      ExpectRuns(entry, absl::StrCat("ipu_FxpProfiledGaussWienerFilterL", level,
                                     "Halide_cluster0"));
    }
  }
}

TEST_F(IpuDenoisingFilterTest, EachLaplacianLevelHasItsPipeline) {
  for (int32_t level = 0; level <= 3; ++level) {
    PipelineEntry entry = korvane::halide::DenoiserEntry(level);
    entry.run = [level](const Images& i, const Tuning& t) {
      return IpuLaplaceDenoisePyrDown(i[0], i[1], i[2], i[3], i[4], i[5],
                                      t.noise_factor, t.contrast_boost,
                                      t.min_current_weight, level, i[6], i[7]);
    };
    ExpectRuns(entry, absl::StrCat("ipu_FxpLaplaceDenoiseDownL", level,
                                   "Halide_cluster0"));
  }
}

TEST(IpuDenoisingFilterDeathTest, OtherLevelsAreFatal) {
  // Null buffers will do, since the level is checked before a pipeline gets them.
  halide_buffer_t* const b = nullptr;
  for (const int32_t level : {-1, 5}) {
    EXPECT_DEATH(IpuGaussWienerFilter(b, b, b, b, 1, 1, level, b),
                 absl::StrCat("invalid pyr_level: ", level));
  }
  // Here 4 is already too high, as the Laplacian table has one level less.
  for (const int32_t level : {-1, 4}) {
    EXPECT_DEATH(
        IpuLaplaceDenoisePyrDown(b, b, b, b, b, b, 1, 1, 1, level, b, b),
        absl::StrCat("invalid pyr_level: ", level));
  }
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
