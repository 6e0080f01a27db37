/*
 * Tests runs of pipelines from Execute down to the calls of the host API, against a fake device.
 * The first fixture gives the fake a graph that adds a number to pixels, and allocates an input
 * and an output of 8 by 1 bytes; tests then change the run that MakeRun returns or make calls
 * fail. The second fixture builds on it for graphs that are compiled on the device, steered by
 * environment variables. Queued runs change their output only in WaitForJobs, so tests look at
 * pixels and object counts before and after it.
 */
#include "ipu_runtime/pipeline_run.h"

#include <cstdlib>
#include <functional>

#include "absl/synchronization/mutex.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/dynamic_graph.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

// A pipeline that adds a number to each pixel.
class PipelineRunTest : public FakeHardwareTest {
 protected:
  // The graph works on the first row only, the one row that these buffers have. Host memory starts
  // as 0 to 7, so with the addend 10 pixel 7 becomes 17.
  PipelineRunTest() {
    fake_.SetGraph("adder_cluster0", [](FakeRun* run) {
      FakeImage& output = run->images.at("output");
      for (int64_t i = 0; i < output.width(); ++i) {
        output.Set(i, 0,
                   run->images.at("input").Get(i, 0) +
                       static_cast<int32_t>(run->values.at("addend")));
      }
    });
    for (halide_buffer_t* const buffer : {&input_, &output_}) {
      buffer->type = halide_type_t(halide_type_uint, 8);
      buffer->dimensions = 2;
      buffer->dim = dim_;
      EXPECT_EQ(halide_device_and_host_malloc(nullptr, buffer,
                                              halide_ipu_device_interface()),
                0);
      for (int i = 0; i < 8; ++i) buffer->host[i] = static_cast<uint8_t>(i);
    }
  }
  ~PipelineRunTest() override {
    fake_.Repair();
    halide_device_and_host_free(nullptr, &input_);
    halide_device_and_host_free(nullptr, &output_);
  }

  PipelineRun MakeRun() {
    PipelineRun run;
    run.name = "adder";
    run.parameters.resize(3);
    run.parameters[0].name = "addend";
    run.parameters[0].value = 10;
    run.parameters[1].name = "input.buffer";
    run.parameters[1].kind = PipelineParameter::kInput;
    run.parameters[1].buffer = &input_;
    run.parameters[2].name = "output.buffer";
    run.parameters[2].kind = PipelineParameter::kOutput;
    run.parameters[2].buffer = &output_;
    for (int i = 1; i < 3; ++i) {
      run.parameters[i].type = input_.type;
      run.parameters[i].usage = Usage::kInOut;
    }
    // Left 0, right 7, top and bottom 0: just the 8 by 1 pixels of the image, as bounds are
    // inclusive.
    run.internal_buffers = {{"input", InternalBuffer::kRepeatEdge, 0, 0, 7}};
    // The fake device matches the second, with hash 6. Tests that drop it leave a pipeline that
    // static runs cannot use but dynamic ones can.
    run.pipeline_irs = {{11, "ir11", 4}, {6, "ir6", 3}};
    return run;
  }

  halide_dimension_t dim_[2] = {{0, 8, 1}, {0, 1, 8}};
  halide_buffer_t input_ = {}, output_ = {};
};

// Pixel 7 goes from 7 to 17 at once. The queued run then reads 50 but leaves 17 in the output
// until the wait, after which it is 60 and the job is deleted.
TEST_F(PipelineRunTest, ComputesNowOrLater) {
  ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
  EXPECT_EQ(output_.host[7], 17);

  IpuHardware::GetInstance().SetAsync(true);
  input_.host[7] = 50;
  ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
  EXPECT_EQ(output_.host[7], 17);
  EXPECT_EQ(fake_.num_objects["job"], 1);
  EXPECT_EQ(IpuHardware::GetInstance().WaitForJobs(), 0);
  EXPECT_EQ(output_.host[7], 60);
  EXPECT_EQ(fake_.num_objects["job"], 0);
}

// The host fills its own memory anew before the image processor has read it.
TEST_F(PipelineRunTest, QueuedRunsKeepTheirPixels) {
  IpuHardware::GetInstance().SetAsync(true);
  uint8_t pixels[8] = {1};
  halide_buffer_t input = {};
  input.host = pixels;
  input.type = input_.type;
  input.dimensions = 2;
  input.dim = dim_;
  // Halide copies only a buffer whose host side is marked dirty, so the mark has to be set anew
  // each time.
  const auto copy = [&input] {
    input.set_host_dirty();
    return halide_copy_to_device(nullptr, &input,
                                 halide_ipu_device_interface());
  };
  ASSERT_EQ(copy(), 0);
  PipelineRun run = MakeRun();
  run.parameters[1].buffer = &input;
  ASSERT_EQ(Execute(nullptr, std::move(run)), 0);
  pixels[0] = 2;
  ASSERT_EQ(copy(), 0);
  EXPECT_EQ(IpuHardware::GetInstance().WaitForJobs(), 0);
  // This is 1 + 10. A 12 would mean that the second copy had reached the pixels of the queued run.
  EXPECT_EQ(output_.host[0], 11);
  EXPECT_EQ(halide_device_free(nullptr, &input), 0);
}

TEST_F(PipelineRunTest, CompilesNothingThatWasMadeInAdvance) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  IpuHardware::GetInstance().SetAsync(true);
  // Each wait ends the job, which gives the graph back for the next frame.
  for (int frame = 0; frame < 3; ++frame) {
    ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
    ASSERT_EQ(IpuHardware::GetInstance().WaitForJobs(), 0);
  }
  EXPECT_EQ(fake_.Count("ImxStaticCompileGraph"), 0);
  // The job of the first run still has it.
  ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
  ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
  EXPECT_EQ(fake_.Count("ImxStaticCompileGraph"), 1);
}

// Also when later ones are not queued any more.
TEST_F(PipelineRunTest, QueuedRunsKeepTheirImages) {
  IpuHardware::GetInstance().SetAsync(true);
  ASSERT_EQ(Execute(nullptr, MakeRun()), 0);
  IpuHardware::GetInstance().SetAsync(false);
  EXPECT_EQ(halide_device_and_host_free(nullptr, &input_), 0);
  // The freed input is still counted beside the output, because the queued job reads it; the wait
  // lets it go.
  EXPECT_EQ(fake_.num_objects["buffer"], 2);
  EXPECT_EQ(IpuHardware::GetInstance().WaitForJobs(), 0);
  EXPECT_EQ(fake_.num_objects["buffer"], 1);
  EXPECT_EQ(output_.host[7], 17);
}

// Lets calls of a run fail one after another. Each failure has to reach the log with the name of
// its call, and the objects that the run made before it must be gone again.
TEST_F(PipelineRunTest, EveryFailureIsReportedAndLeavesNothing) {
  for (const char* const function :
       {"ImxProfilerSetPhaseName", "ImxDefaultCreateTransferNodeInfo",
        "ImxCreateTransferNode", "ImxCreateInternalNode",
        "ImxStaticCreateGraphFromPipelineIr", "ImxStaticCompileGraph",
        "ImxCreateJob", "ImxSetJobBuffers", "ImxSetLateParameters",
        "ImxStaticUpdateImageDimensionsIfNecessary", "ImxExecuteJob"}) {
    SCOPED_TRACE(function);
    const base::LogCapture log;
    // The graphs that were made in advance are not there.
    fake_.FailAlways("ImxStaticCreateCompiledGraph", IMX_FAILURE);
    fake_.Fail(function, IMX_FAILURE);
    const int num_objects = CountObjects();
    EXPECT_EQ(Execute(nullptr, MakeRun()), kFailure);
    EXPECT_THAT(log.Errors(), testing::Contains(AllOf(HasSubstr(function),
                                                      HasSubstr(" error:"))));
    EXPECT_EQ(CountObjects(), num_objects);
  }
  // A run after all these failures works again, even though Execute gave up the device in some of
  // them.
  EXPECT_EQ(Execute(nullptr, MakeRun()), 0);
}

struct RefusedRun {
  const char* message;
  std::function<void(PipelineRun*)> change;
};

// Bounds of 6 and 2 both leave 2 when divided by 4, and an int64 scalar has no matching element
// type. The other runs lack a pipeline for the device, have one too many, or mark an image as
// compiled in.
TEST_F(PipelineRunTest, RefusesWhatTheProcessorCannotDo) {
  for (const RefusedRun& refused : {
           RefusedRun{"PIR does not exist for the target device.",
                      [](auto* run) { run->pipeline_irs.pop_back(); }},
           RefusedRun{"left % kIpuNocBlockWidth == 0",
                      [](auto* run) { run->internal_buffers[0].left = 6; }},
           RefusedRun{"top % kIpuNocBlockHeight == 0",
                      [](auto* run) { run->internal_buffers[0].top = 2; }},
           RefusedRun{"num_pipeline_ir_objects == 1",
                      [](auto* run) {
                        run->compilation_mode = CompilationMode::kDynamic;
                      }},
           RefusedRun{"Unsupported bitwidth [0:addend:scalar:int64:",
                      [](auto* run) { run->parameters[0].type.bits = 64; }},
           RefusedRun{"param.is_scalar_parameter()",
                      [](auto* run) { run->parameters[1].is_early = true; }},
       }) {
    SCOPED_TRACE(refused.message);
    const base::LogCapture log;
    ASSERT_EQ(IpuHardware::GetInstance().Acquire(), 0);
    PipelineRun run = MakeRun();
    refused.change(&run);
    EXPECT_EQ(Execute(nullptr, std::move(run)), kFailure);
    EXPECT_THAT(log.Errors(), testing::Contains(HasSubstr(refused.message)));
  }
}

// --- Graphs that are compiled on the device

class DynamicGraphTest : public PipelineRunTest {
 protected:
  // Forgets the graphs that earlier tests preloaded.
  DynamicGraphTest() {
    fake_.has_preloaded_graphs = false;
    EXPECT_EQ(preload_precompiled_graphs(), 0);
    fake_.has_preloaded_graphs = true;
  }
  ~DynamicGraphTest() override {
    // The environment belongs to the whole process, so a setting left here would steer later
    // tests.
    for (const char* const name :
         {"HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", "HL_IPU_PRECOMPILED_GRAPH_PATH",
          "HL_IPU_VERIFY_PRECOMPILED_GRAPH",
          "HL_IPU_GENERATE_UNIQUE_PRECOMPILED_GRAPH"}) {
      unsetenv(name);
    }
  }

  // Drops the pipeline with hash 6, since the dynamic mode wants just one and ignores its hash.
  // Clearing the calls makes counts refer to this run alone.
  int RunInMode(const char* mode) {
    setenv("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", mode, 1);
    PipelineRun run = MakeRun();
    run.compilation_mode = CompilationMode::kDynamic;
    run.pipeline_irs.pop_back();
    fake_.calls.clear();
    return Execute(nullptr, std::move(run));
  }
};

// The order matters: a mode in the wrong case only compiles, saving needs a root folder, and the
// loading modes use what the save has stored.
TEST_F(DynamicGraphTest, AreKeptWhereDevelopersSay) {
  EXPECT_EQ(RunInMode("Load"), 0);  // No mode.
  EXPECT_EQ(fake_.Count("ImxCompileGraph"), 1);
  EXPECT_EQ(fake_.Count("ImxSaveCompiledGraph"), 0);
  {
    const base::LogCapture log;
    EXPECT_EQ(RunInMode("save"), kFailure);
    EXPECT_THAT(log.Errors(), testing::Contains(HasSubstr("root_dir != NULL")));
  }
  setenv("HL_IPU_PRECOMPILED_GRAPH_PATH", "/graphs", 1);
  EXPECT_EQ(RunInMode("save"), 0);
  EXPECT_EQ(fake_.Count("ImxSaveCompiledGraph"), 1);
  EXPECT_EQ(RunInMode("load"), 0);
  EXPECT_EQ(fake_.Count("ImxCompileGraph"), 0);
  EXPECT_EQ(RunInMode("load_and_compare"), 0);
  EXPECT_EQ(fake_.Count("ImxCompareCompiledGraphs"), 1);
}

TEST_F(DynamicGraphTest, AreReloadedFromWhereTheyWereSaved) {
  setenv("HL_IPU_PRECOMPILED_GRAPH_PATH", "/graphs", 1);
  setenv("HL_IPU_GENERATE_UNIQUE_PRECOMPILED_GRAPH", "true", 1);
  EXPECT_EQ(RunInMode("reload"), 0);
  EXPECT_EQ(RunInMode("reload"), 0);
  EXPECT_EQ(fake_.stored_graphs.size(), 2);
}

TEST_F(DynamicGraphTest, ReportsSayForWhatAGraphIsMissing) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  fake_.Fail("ImxCreateCompiledGraph", IMX_FAILURE);
  const base::LogCapture log;
  EXPECT_EQ(RunInMode("load"), kFailure);
  // The address of the buffer stands between the two parts and varies, so they are matched apart.
  // The last part is the element type and both dimensions.
  EXPECT_THAT(log.Errors(),
              testing::Contains(AllOf(
                  HasSubstr("dma parameter: [2:output.buffer:outbuf:uint8:"),
                  HasSubstr(", uint8, {0, 8, 1}, {0, 1, 8})"))));
}

TEST_F(DynamicGraphTest, ReportBordersWithinImages) {
  // The image spans x from 0 to 7. A border at 7 covers it and is silent; one at 6 leaves out the
  // last pixel, which is reported though the run still succeeds.
  const auto run_with_border = [this](int32_t right) {
    const base::LogCapture log;
    PipelineRun run = MakeRun();
    run.compilation_mode = CompilationMode::kDynamic;
    run.pipeline_irs.pop_back();
    run.internal_buffers[0].right = right;
    EXPECT_EQ(Execute(nullptr, std::move(run)), 0);
    return log.Errors();
  };
  EXPECT_THAT(run_with_border(7), testing::IsEmpty());
  EXPECT_THAT(
      run_with_border(6),
      ElementsAre(HasSubstr(
          "Padding bounds on input buffer input are inside the buffer "
          "bounds. Padding x[0, 6] y[0, 0]; buffer x[0, 7] y[0, 0]. ")));
}

// An early value enters the name as an unsigned 64-bit number, so -1 becomes 18446744073709551615,
// which is 2^64 - 1. Without verification the value no longer counts and its part reads 0.
TEST_F(DynamicGraphTest, AreNamedAfterTheirSituation) {
  PipelineRun run = MakeRun();
  run.parameters[0].is_early = true;
  run.parameters[0].value = -1;
  IpuHardware& hardware = IpuHardware::GetInstance();
  absl::MutexLock lock(&hardware.pipeline_mutex());
  ImxDevice* const device = hardware.GetOrAcquireDevice();
  EXPECT_EQ(
      GetUniqueGraphId(run, device),
      "vhash_adder_cluster0_cid_0_ebp_18446744073709551615_dma_18_dev_23");
  for (const char* const nothing : {"none", ""}) {
    setenv("HL_IPU_VERIFY_PRECOMPILED_GRAPH", nothing, 1);
    EXPECT_EQ(GetUniqueGraphId(run, device),
              "vhash_adder_cluster0_cid_0_ebp_0_dma_22_dev_23");
  }
}

}  // namespace
}  // namespace ipu_runtime
