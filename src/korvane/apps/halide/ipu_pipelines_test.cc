#include "korvane/apps/halide/ipu_pipelines.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/pipeline_calls.h"
#include "korvane/apps/halide/stand_in_pipelines.h"

namespace korvane::halide {
namespace {

using ipu_runtime::FakeRun;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Lt;
using testing::Not;
using testing::Pair;

class IpuPipelinesTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuPipelinesTest() { AddStandInPipelines(&fake_); }

  // What the pipeline's programs are told.
  std::map<std::string, int64_t> GetValues(const PipelineEntry& pipeline,
                                           const Tuning& tuning = {}) {
    std::map<std::string, int64_t> values;
    for (auto& [name, function] : fake_.graphs) {
      function = [&values](FakeRun* run) { values = run->values; };
    }
    PipelineCall call(pipeline);
    call.Allocate();
    EXPECT_EQ(call.Run(tuning), 0);
    AddStandInPipelines(&fake_);
    return values;
  }
};

TEST_F(IpuPipelinesTest, AllWriteTheirResults) {
  // ExpectOutputs() copies the results to the host first, which makes it fit for both ways of
  // running.
  for (const bool is_async : {false, true}) {
    set_use_async_ipu_runtime(is_async);
    for (const PipelineEntry& pipeline : AllPipelineEntries()) {
      SCOPED_TRACE(absl::StrCat(pipeline.name, is_async ? ", later" : ""));
      PipelineCall call(pipeline);
      call.Allocate();
      ASSERT_EQ(call.Run(), 0);
      call.ExpectOutputs();
    }
  }
}

// --- What they read

struct AccessCase {
  // The regions below are put into this copy of the entry, in the order of its inputs and then its
  // outputs.
  PipelineEntry pipeline;
  // Of all images.
  std::vector<std::pair<int32_t, int32_t>> given;
  // By input.
  std::map<size_t, std::pair<int32_t, int32_t>> needed;
  // These need only be among the values that the graph receives; others are ignored.
  std::map<std::string, int64_t> values;
};

// Each case is run twice: first as a query, to see which regions the inputs get, then with memory,
// to see the values the graph gets. For the pyramid, the first pixel needed follows from 30 in the
// third level with one more pixel at each halving: 2 * 30 - 1 = 59, 2 * 59 - 1 = 117, 2 * 117 - 1
// = 233. The last one follows from the first level, 2 * 299 + 1 = 599.
TEST_F(IpuPipelinesTest, TellHowMuchTheyRead) {
  // Differs from the regions expected below, so an input that the query left alone would be
  // noticed.
  constexpr std::pair<int32_t, int32_t> kLarge = {-64, 511};
  for (AccessCase& c : std::vector<AccessCase>{
           {GaussianPyramidEntry(),
            {{0, 999}, {200, 299}, {60, 69}, {30, 34}, {20, 22}},
            {{0, {233, 599}}},
            {}},
           {DenoiserEntry(2),
            {{0, 480},
             kLarge,
             kLarge,
             kLarge,
             kLarge,
             kLarge,
             {100, 250},
             {100, 250}},
            {{1, {50, 125}}, {3, {48, 303}}, {4, {24, 63}}, {5, {25, 62}}},
            {}},
           {ChromaFilterEntry(),
            {kLarge, kLarge, kLarge, kLarge, {37, 150}},
            {{1, {-16, 207}}, {2, {4, 19}}, {3, {4, 18}}},
            {{"t400", 8}, {"t401", 32}}},
           {SmallTileSearchEntry(),
            {{0, 479}, {0, 479}, {3, 12}, {3, 12}},
            {{0, {2, 177}}},
            {{"t5055", 34}, {"t5031", 110}}}}) {
    SCOPED_TRACE(c.pipeline.name);
    size_t i = 0;
    for (auto* const specs : {&c.pipeline.inputs, &c.pipeline.outputs}) {
      for (ImageSpec& spec : *specs) {
        std::tie(spec.first, spec.last) = c.given[i++];
      }
    }
    // Nothing is allocated here, and this is what makes the call a query.
    PipelineCall query(c.pipeline);
    ASSERT_EQ(query.Run(), 0);
    for (const auto& [input, region] : c.needed) {
      EXPECT_EQ(query.image(input).first(), region.first) << input;
      EXPECT_EQ(query.image(input).last(), region.second) << input;
    }
    EXPECT_THAT(GetValues(c.pipeline), IsSupersetOf(c.values));
  }
}

TEST_F(IpuPipelinesTest, AnswerQueriesOfAnySize) {
  PipelineCall query(SmallTileSearchEntry());
  halide_buffer_t* const offset = query.arguments()[2];
  halide_buffer_t* const refined_offset = query.arguments()[3];
  // Together more than Halide can count.
  refined_offset->dim[0].extent = refined_offset->dim[1].extent = 100000;
  ASSERT_EQ(query.Run(), 0);
  EXPECT_EQ(offset->dim[0].extent, 100000);
  EXPECT_EQ(offset->dim[1].extent, 100000);
}

// One is 16384 here, and results are kept within 16 bits: a noise factor of 2 would be 32768 and
// becomes 32767. The least weight of the frame is multiplied by the contrast boost, as in 0.41 *
// 1.57 * 16384 = 10546.4. The greatest weight of the previous frame is the boost less that
// product, so a least weight of 1.5 makes it negative: (1 - 1.5) * 16384 = -8192.
TEST_F(IpuPipelinesTest, PassTuningOnWith14BitsBehindThePoint) {
  struct Case {
    Tuning tuning;
    int64_t noise_factor, max_previous_weight, min_current_weight;
  };
  const PipelineEntry denoiser = DenoiserEntry(0);
  for (const Case& c : {Case{{2.5f / 16384, 1.57f, 0.41f}, 2, 15177, 10546},
                        Case{{2, 1, 1.5f}, 32767, -8192, 24576},
                        Case{{-1, 3, 0}, -16384, 32767, 0}}) {
    auto values = GetValues(denoiser, c.tuning);
    EXPECT_EQ(values["noise_factor_s_14"], c.noise_factor);
    EXPECT_EQ(values["max_prev_weight_s_14"], c.max_previous_weight);
    EXPECT_EQ(values["min_curr_weight_s_14"], c.min_current_weight);
  }
}

// --- Pyramids

TEST_F(IpuPipelinesTest, GaussianPyramidSpreadsAPixel) {
  PipelineCall call(GaussianPyramidEntry());
  call.Allocate();
  call.image(0).Fill(0);
  // A pixel at even coordinates passes on half its value in each direction, a quarter in all: 255
  // / 4 is about 64 at (2, 2), and 64 / 4 = 16 at (1, 1) one level further.
  call.image(0).Set(4, 4, 0, 255);
  ASSERT_EQ(call.Run(), 0);
  EXPECT_EQ(call.image(1).Get(2, 2), 64);
  EXPECT_EQ(call.image(2).Get(1, 1), 16);
}

TEST_F(IpuPipelinesTest, LaplaceLayerIsWhatTheCoarseImageLacks) {
  PipelineCall call(LaplaceLayerEntry());
  call.Allocate();
  call.image(0).Fill(50);
  call.image(1).Fill(100);
  // Only the first column of the coarse image is black. Enlarged, its rows begin with 0, 50, 100,
  // 100, as the second pixel lies halfway between 0 and 100. Taken from 50, this leaves 50, 0,
  // -50, -50.
  for (int32_t y = 0; y < 32; ++y) call.image(1).Set(0, y, 0, 0);
  ASSERT_EQ(call.Run(), 0);
  std::vector<int32_t> row;
  for (int32_t x = 0; x < 4; ++x) row.push_back(call.image(2).Get(x, 1));
  EXPECT_THAT(row, ElementsAre(50, 0, -50, -50));
}

TEST_F(IpuPipelinesTest, PyramidsDescribeTheirArguments) {
  const halide_filter_metadata_t& metadata =
      *ipu_PyramidGaussianAllLayersCombinedLaunch_metadata();
  std::vector<std::string> names;
  for (int i = 0; i < metadata.num_arguments; ++i) {
    names.push_back(metadata.arguments[i].name);
  }
  EXPECT_THAT(names, ElementsAre("__user_context", "gaussian_l0_in",
                                 "gauss_layer_copy_0", "gauss_layer_copy_1",
                                 "gauss_layer_copy_2", "downsampling$3"));
  EXPECT_THAT(metadata.target, HasSubstr("-ipu2-ipu_static-ipu_v1-"));

  PipelineCall call(LaplaceLayerEntry());
  call.Allocate();
  void* context = nullptr;
  // Images are passed as they are, but the user context, like other plain values, by its address.
  void* arguments[] = {&context, call.arguments()[0], call.arguments()[1],
                       call.arguments()[2]};
  EXPECT_EQ(ipu_PyramidLaplaceLayer_argv(arguments), 0);
  call.ExpectOutputs();
}

// --- Failures

TEST_F(IpuPipelinesTest, GoOnAfterManyQueriesAndRefusedCalls) {
  // Neither kind of call gets as far as computing. If one of them kept something each time, a
  // thousand rounds should exhaust it and the complete call at the end would fail.
  set_use_async_ipu_runtime(true);
  const base::LogCapture log;
  PipelineCall query(LaplaceLayerEntry());
  PipelineCall refused(LaplaceLayerEntry());
  refused.arguments()[1] = nullptr;
  for (int i = 0; i < 1000; ++i) {
    ASSERT_EQ(query.Run(), 0);
    ASSERT_EQ(refused.Run(), halide_error_code_buffer_argument_is_null);
  }
  PipelineCall call(LaplaceLayerEntry());
  call.Allocate();
  EXPECT_EQ(call.Run(), 0);
  call.ExpectOutputs();
}

TEST_F(IpuPipelinesTest, RefuseImagesThatDoNotFit) {
  struct Case {
    std::function<void(halide_buffer_t*)> change;  // Of the coarse image.
    int error;
  };
  for (const Case& c :
       {Case{[](auto* b) { b->type.bits = 16; }, halide_error_code_bad_type},
        Case{[](auto* b) { b->dimensions = 1; },
             halide_error_code_bad_dimensions},
        Case{[](auto* b) { b->dim[0].min = 4; },
             halide_error_code_access_out_of_bounds},
        Case{[](auto* b) { b->dim[0].stride = 2; },
             halide_error_code_constraint_violated},
        Case{[](auto* b) { b->dim[1].stride = 1 << 28; },
             halide_error_code_buffer_allocation_too_large}}) {
    const base::LogCapture log;
    PipelineCall call(LaplaceLayerEntry());
    call.Allocate();
    halide_buffer_t changed = *call.arguments()[1];
    // A copied halide_buffer_t still points to the dimensions of the original. They are copied
    // too, so that a change does not reach the image that the call owns and frees.
    halide_dimension_t dimensions[] = {changed.dim[0], changed.dim[1]};
    changed.dim = dimensions;
    c.change(&changed);
    call.arguments()[1] = &changed;
    EXPECT_EQ(call.Run(), c.error);
    EXPECT_THAT(log.Errors(), Not(IsEmpty()));
  }
}

// Records which functions of the runtime a normal call uses, then repeats the call once for each
// of them while that function fails. An error has to be returned and logged unless the function is
// one that the call can do without, and no objects may be left over either way.
TEST_F(IpuPipelinesTest, SurviveEveryFailureOfTheHostApi) {
  PipelineCall call(DenoiserEntry(0));
  call.Allocate();
  ASSERT_EQ(call.Run(), 0);  // Later calls have a device.
  // Forgets what only the first call needs, such as getting the device, so that the list holds
  // what every later call does.
  fake_.calls.clear();
  ASSERT_EQ(call.Run(), 0);
  const std::set<std::string> functions(fake_.calls.begin(), fake_.calls.end());
  // Makes sure that the list is of a call that really computed; with an empty one the loop would
  // test nothing.
  EXPECT_THAT(functions, Contains("ImxExecuteJob"));
  const int num_objects = CountObjects();
  for (const std::string& function : functions) {
    SCOPED_TRACE(function);
    const base::LogCapture log;
    fake_.Fail(function, IMX_FAILURE);
    const int error = call.Run();
    // Graphs can be compiled anew; the rest that may fail only cleans up.
    const bool may_fail = function.find("Delete") != std::string::npos ||
                          function == "ImxUnlockDeviceBuffer" ||
                          function == "ImxStaticCreateCompiledGraph";
    EXPECT_EQ(error == 0, may_fail) << error;
    EXPECT_TRUE(error == 0 || !log.Errors().empty());
    EXPECT_EQ(CountObjects(), num_objects);
    fake_.Repair();
  }
  // After all these failures the same call, with the same images, has to work again.
  EXPECT_EQ(call.Run(), 0);
  call.ExpectOutputs();
}

TEST_F(IpuPipelinesTest, FailWithoutAnImageProcessor) {
  const base::LogCapture log;
  fake_.FailAlways("ImxGetDeviceWithOptionsBlocking", IMX_FAILURE);
  fake_.FailAlways("ImxGetDeviceWithOptions", IMX_FAILURE);
  EXPECT_EQ(preload_precompiled_graphs(), -1);
  std::vector<uint8_t> memory(64 * 64 * 2);
  for (const PipelineEntry& pipeline : AllPipelineEntries()) {
    PipelineCall call(pipeline);
    for (halide_buffer_t* const image : call.arguments()) {
      // Without a host address the call would be a query, which may succeed without a device.
      // Marked as changed on the host, the image has contents that the device lacks.
      image->host = memory.data();
      image->set_host_dirty();
    }
    EXPECT_THAT(call.Run(), Lt(0)) << pipeline.name;
  }
}

}  // namespace
}  // namespace korvane::halide
