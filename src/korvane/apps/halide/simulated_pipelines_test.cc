#include <cerrno>
#include <cstdint>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/pipeline_calls.h"
#include "korvane/apps/halide/stand_in_kernels.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace korvane::halide {
namespace {

using testing::Contains;
using testing::HasSubstr;

// The first one: the others find an image processor later.
TEST(NoImageProcessorTest, EndsCallsAndNotTheProcess) {
  EXPECT_EQ(preload_precompiled_graphs(), -1);
  std::vector<uint8_t> memory(64 * 64 * 2);
  PipelineCall call(LaplaceLayerEntry());
  for (halide_buffer_t* const image : call.arguments()) {
    image->host = memory.data();
    image->set_host_dirty();
  }
  EXPECT_LT(call.Run(), 0);
}

// The pipelines with the whole host API, down to the image processor's driver:
// an older (6) and a newer (11) one.
class SimulatedPipelinesTest : public testing::TestWithParam<int32_t> {
 protected:
  SimulatedPipelinesTest() {
    ipu_.SetProgramRunner(MakeProgramRunner(GetStandInKernels()));
  }
  ~SimulatedPipelinesTest() override {
    auto& hardware = ipu_runtime::IpuHardware::GetInstance();
    EXPECT_EQ(hardware.AcquireCounted(), 0);
    EXPECT_EQ(hardware.ReleaseCounted(), 0);
  }

  SimulatedIon& ion_ = SimulatedIon::GetInstance();
  SimulatedIpu ipu_{GetParam()};
  SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
};

INSTANTIATE_TEST_SUITE_P(HardwareId, SimulatedPipelinesTest,
                         testing::Values(6, 11), [](const auto& info) {
                           return std::to_string(info.param);
                         });

TEST_P(SimulatedPipelinesTest, AllWriteTheirResults) {
  {
    const base::LogCapture log;
    EXPECT_EQ(preload_precompiled_graphs(), 0);
    EXPECT_THAT(log.Infos(),
                Contains(AllOf(HasSubstr("Preloaded 20 built-in graphs"),
                               HasSubstr("(120 graphs for all"))));
  }
  for (const bool is_async : {false, true}) {
    set_use_async_ipu_runtime(is_async);
    for (const PipelineEntry& entry : AllPipelineEntries()) {
      SCOPED_TRACE(absl::StrCat(entry.name, is_async ? ", later" : ""));
      PipelineCall call(entry);
      call.Allocate();
      EXPECT_EQ(call.Run(), 0);
      call.ExpectOutputs();
    }
  }
}

// Cameras that film side by side share the image processor and its graphs.
TEST_P(SimulatedPipelinesTest, ServeSeveralThreads) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  for (const bool is_async : {false, true}) {
    SCOPED_TRACE(is_async);
    set_use_async_ipu_runtime(is_async);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
      threads.emplace_back([] {
        for (int j = 0; j < 20; ++j) {
          PipelineCall call(LaplaceLayerEntry());
          call.Allocate();
          EXPECT_EQ(call.Run(), 0);
          call.ExpectOutputs();
        }
      });
    }
    for (std::thread& thread : threads) thread.join();
  }
}

// A job that fails takes along those behind it, but not the image processor.
TEST_P(SimulatedPipelinesTest, GoOnAfterAFailure) {
  namespace driver = imx_hal::driver;
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  driver_.SetPlatform(/*is_emulator=*/false, /*is_fpga=*/false);
  const driver::Request set_up_channel = GetParam() == 6
                                             ? driver::kSetUpDmaChannel
                                             : driver::kSetUpDmaChannelSecond;
  const auto run = [](PipelineCall* call) {
    call->Allocate();
    return call->Run() == 0 &&
           halide_copy_to_host(nullptr, call->arguments().back()) == 0;
  };
  for (const bool is_async : {false, true}) {
    set_use_async_ipu_runtime(is_async);
    for (const auto& [request, error] :
         {std::pair(driver::kWaitForInterrupts, ETIMEDOUT),
          std::pair(driver::kWaitForInterrupts, EIO),
          std::pair(set_up_channel, EIO),
          std::pair(driver::kStartProcessor, EIO)}) {
      SCOPED_TRACE(absl::StrCat(request, is_async ? ", later" : ""));
      PipelineCall failing(LaplaceLayerEntry()), next(LaplaceLayerEntry());
      driver_.Fail(request, error);
      EXPECT_FALSE(run(&failing));
      EXPECT_TRUE(run(&next));
      next.ExpectOutputs();
    }
  }
}

// Somebody else finds out that a job has failed, and gets a new device.
TEST_P(SimulatedPipelinesTest, NobodyTakesALostResultForGood) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  set_use_async_ipu_runtime(true);
  PipelineCall lost(LaplaceLayerEntry()), other(LaplaceLayerEntry());
  lost.Allocate();
  other.Allocate();
  driver_.Fail(imx_hal::driver::kWaitForInterrupts, EIO);
  EXPECT_EQ(lost.Run(), 0);
  EXPECT_EQ(other.Run(), 0);
  EXPECT_NE(halide_copy_to_host(nullptr, other.arguments().back()), 0);
  EXPECT_EQ(other.Run(), 0);
  other.ExpectOutputs();
  EXPECT_NE(halide_copy_to_host(nullptr, lost.arguments().back()), 0);
  EXPECT_EQ(lost.Run(), 0);
  lost.ExpectOutputs();
}

// The graph was compiled for 480 columns.
TEST_P(SimulatedPipelinesTest, WideImagesPassInStripes) {
  PipelineEntry entry = DenoiserEntry(1);
  for (auto* const specs : {&entry.inputs, &entry.outputs}) {
    for (ImageSpec& spec : *specs) spec.last = spec.last == 63 ? 511 : 255;
  }
  PipelineCall call(entry);
  call.Allocate();
  TestImage& current = call.image(0);
  for (int32_t y = 0; y < 512; ++y) {
    for (int32_t x = 0; x < 512; ++x) current.Set(x, y, 0, (3 * x + y) % 256);
  }
  ASSERT_EQ(call.Run(), 0);
  ASSERT_EQ(halide_copy_to_host(nullptr, call.arguments()[6]), 0);
  // The current image lacks what the one before adds, and both count half.
  for (const int32_t y : {0, 255, 511}) {
    for (int32_t x = 0; x < 512; ++x) {
      ASSERT_EQ(call.image(6).Get(x, y), current.Get(x, y) >> 1)
          << x << ", " << y;
    }
  }
}

}  // namespace
}  // namespace korvane::halide
