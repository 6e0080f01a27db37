/*
 * Runs the halide pipelines through the host runtime on a simulated image processor and compares
 * what they write with pixels computed on the host. The fixture puts a simulated processor behind
 * a driver before a test begins. The helpers then copy pictures into the images of a call, run it,
 * copy the outputs back and compare them. The runtime's hardware object and the switch for
 * asynchronous runs outlive a test, so tests that run a pipeline on the simulated device set the
 * switch themselves. Those that use precompiled graphs preload them first.
 */
#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/pipeline_run.h"
#include "korvane/apps/halide/expected_pixels.h"
#include "korvane/apps/halide/pipeline_calls.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "korvane/simulator/simulated_program.h"

namespace korvane::halide {
namespace {

using testing::Contains;
using testing::HasSubstr;

// The first one: the others find an image processor later.
TEST(NoImageProcessorTest, EndsCallsAndNotTheProcess) {
  // No fixture exists yet, so there is no simulated driver to find. An earlier test with a fixture
  // would spoil this premise.
  EXPECT_EQ(preload_precompiled_graphs(), -1);
  // Room for 64 x 64 elements of two bytes. The images can share it, as the call is expected to
  // fail and their contents are not looked at.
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
class SimulatedPipelinesTest : public testing::TestWithParam<Chip> {
 protected:
  // Runs after the members are initialized, so the processor exists and gets its runner before a
  // test body starts.
  SimulatedPipelinesTest() { ipu_.SetProgramRunner(MakeProgramRunner({})); }
  // The members are destroyed after this body, so the driver still answers here. Even after a test
  // that made jobs fail, the hardware must be there to acquire and to release again.
  ~SimulatedPipelinesTest() override {
    auto& hardware = ipu_runtime::IpuHardware::GetInstance();
    EXPECT_EQ(hardware.AcquireCounted(), 0);
    EXPECT_EQ(hardware.ReleaseCounted(), 0);
  }

  SimulatedIon& ion_ = SimulatedIon::GetInstance();
  // Must stay above the driver, which takes its address: members are initialized in the order of
  // their declaration and destroyed in the reverse one.
  SimulatedIpu ipu_{GetParam()};
  SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
};

INSTANTIATE_TEST_SUITE_P(HardwareId, SimulatedPipelinesTest,
                         testing::Values(kTavik, kMirlox),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

TEST_P(SimulatedPipelinesTest, FindTheirPrograms) {
  // Has to exist before the graphs are preloaded, else it misses the message.
  const base::LogCapture log;
  EXPECT_EQ(preload_precompiled_graphs(), 0);
  // Both parts must stand in one and the same message, and the numbers are the same for either
  // chip.
  EXPECT_THAT(log.Infos(),
              Contains(AllOf(HasSubstr("Preloaded 20 built-in graphs"),
                             HasSubstr("(120 graphs for all"))));
}

// Square images, in the order of a pipeline's inputs. Returns its outputs,
// which have these sizes and begin where the entry says.
std::vector<Picture> RunPipeline(PipelineEntry entry,
                                 const std::vector<Picture>& inputs,
                                 const std::vector<int32_t>& output_sizes) {
  // The last coordinate is inclusive: 61 columns end at 60. One number serves both axes because
  // the images are square.
  for (size_t i = 0; i < inputs.size(); ++i) {
    entry.inputs[i].last = inputs[i].width - 1;
  }
  // Outputs keep the first coordinate of their entry: one that begins at 4 and has 57 columns ends
  // at 60.
  for (size_t i = 0; i < output_sizes.size(); ++i) {
    entry.outputs[i].last = entry.outputs[i].first + output_sizes[i] - 1;
  }
  PipelineCall call(entry);
  call.Allocate();
  for (size_t i = 0; i < inputs.size(); ++i) {
    const Picture& picture = inputs[i];
    for (int32_t c = 0; c < picture.num_components; ++c) {
      for (int32_t y = 0; y < picture.height; ++y) {
        for (int32_t x = 0; x < picture.width; ++x) {
          call.image(i).Set(x, y, c, picture.At(x, y, c));
        }
      }
    }
  }
  const FilterSettings settings;
  // An ASSERT would not compile in a function that returns a value. After a failure the outputs
  // are still read, and the comparison fails as well.
  EXPECT_EQ(call.Run({settings.noise_factor, 1, settings.current_weight}), 0);
  std::vector<Picture> outputs;
  for (size_t i = 0; i < output_sizes.size(); ++i) {
    // The images of a call are its inputs followed by its outputs: with four inputs, the first
    // output is image 4.
    TestImage& image = call.image(inputs.size() + i);
    // In an asynchronous run, a job that failed may show here for the first time, although Run()
    // returned 0.
    EXPECT_EQ(halide_copy_to_host(nullptr, image.get()), 0);
    // An entry may give 0 components for an image without that dimension, which still has one to
    // read. The reference holds until the next picture is added, so it must not leave this round.
    Picture& picture =
        outputs.emplace_back(output_sizes[i], output_sizes[i],
                             std::max(entry.outputs[i].num_components, 1));
    // Pictures begin at 0, images where their entry says: for an output that begins at 4, pixel
    // (0, 0) is read from (4, 4).
    picture.Fill([&image](int32_t x, int32_t y, int32_t component) {
      return image.Get(image.first() + x, image.first() + y, component);
    });
  }
  return outputs;
}

// The first level is the scene itself, so output i belongs to level i + 1. The Laplace layer gets
// its half from the expected levels and not from the pipeline before it, so that an error in one
// doesn't show up in the other.
void CheckPyramids(int32_t size) {
  const Picture scene = MakeScene(size, size);
  std::vector<Picture> levels = {scene};
  std::vector<int32_t> sizes;
  for (int i = 0; i < 4; ++i) {
    levels.push_back(Halve(levels.back()));
    sizes.push_back(levels.back().width);
  }
  const std::vector<Picture> halves =
      RunPipeline(GaussianPyramidEntry(), {scene}, sizes);
  for (size_t i = 0; i < halves.size(); ++i) {
    EXPECT_EQ(Compare(halves[i], levels[i + 1]), "") << i;
  }
  EXPECT_EQ(
      Compare(RunPipeline(LaplaceLayerEntry(), {scene, levels[1]}, {size})[0],
              Laplace(scene, levels[1])),
      "");
}

TEST_P(SimulatedPipelinesTest, WriteAnyPartOfAnImage) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  set_use_async_ipu_runtime(false);
  constexpr int32_t kSize = 61;
  const Picture scene = MakeScene(kSize, kSize), half = Halve(scene);
  const Picture whole = Laplace(scene, half);
  // The output goes from here to the last pixel, 60: 57 columns are left from 4 on, and 25 from 36
  // on. The inputs remain whole, and the expected part is cut out of the whole layer.
  for (const int32_t first : {4, 8, 20, 36}) {
    PipelineEntry entry = LaplaceLayerEntry();
    entry.outputs[0].first = first;
    const int32_t size = kSize - first;
    const Picture part = Picture::Draw(size, size, [&](int32_t x, int32_t y) {
      return whole.At(first + x, first + y);
    });
    EXPECT_EQ(Compare(RunPipeline(entry, {scene, half}, {size})[0], part), "")
        << first;
  }
}

// Tiles have moved by up to so many pixels.
void CheckFilter(const PipelineEntry& entry, int level, int32_t size,
                 int32_t distance) {
  SCOPED_TRACE(entry.name);
  const Picture current =
      MakeScene(size, size, std::max(entry.outputs[0].num_components, 1));
  // Noise keeps the two images apart, so that a filter that returned one of them unchanged would
  // be noticed.
  const Picture previous = ToBytes(AddNoise(current, 6));
  const Picture map = MakeAlignmentMap(size, size, level, distance);
  const Picture noise_profile = MakeNoiseProfile(map);
  // The programs compute gains with 16 bits and the expected ones come from floats, so a few
  // pixels may be rounded to another number. Filtered images are therefore compared in a mode of
  // their own.
  EXPECT_EQ(
      Compare(RunPipeline(entry, {current, previous, map, noise_profile},
                          {size})[0],
              ToBytes(Denoise(current, previous, map, noise_profile, level)),
              /*is_filtered=*/true),
      "");
}

void CheckDenoiser(int level, int32_t size, int32_t distance) {
  SCOPED_TRACE(level);
  const Picture scene = MakeScene(size, size), half = Halve(scene);
  const Picture laplace = Laplace(scene, half);
  const Picture previous = AddNoise(laplace, 6);
  // Differs from the plain half, so that a pipeline that mixes up these two inputs gives other
  // pixels.
  const Picture denoised_half = ToBytes(AddNoise(half, 3));
  const Picture map = MakeAlignmentMap(size, size, level, distance);
  const Picture noise_profile = MakeNoiseProfile(map);
  const std::vector<Picture> outputs = RunPipeline(
      DenoiserEntry(level),
      {scene, half, denoised_half, previous, map, noise_profile}, {size, size});
  EXPECT_EQ(
      Compare(outputs[0], Denoise(laplace, previous, map, noise_profile, level),
              /*is_filtered=*/true),
      "");
  // Starts from the layer that the pipeline itself has filtered, not from the expected one.
  // Deviations of the filter then don't spread into this sum, and it has to match exactly.
  EXPECT_EQ(Compare(outputs[1], Collapse(outputs[0], denoised_half)), "");
}

TEST_P(SimulatedPipelinesTest, GiveThePixelsOfTheOtherProcessor) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  // The same pixels have to come out whether a call waits for its job or leaves that to the copy
  // to the host.
  for (const bool is_async : {false, true}) {
    SCOPED_TRACE(is_async ? "later" : "");
    set_use_async_ipu_runtime(is_async);
    CheckPyramids(61);
    CheckFilter(ChromaFilterEntry(), /*level=*/1, 45, 20);
    // Levels 0 to 4 have tiles of 16, 8, 4, 2 and 1 pixels. 45 is no multiple of the first four,
    // so the last tile is cut off: at level 0, two whole ones and 13 pixels remain.
    for (int level = 0; level < 5; ++level) {
      CheckFilter(GaussFilterEntry(level), level, 45, 20);
    }
    // One level fewer than above, since a Laplace layer also needs an image of half its size.
    for (int level = 0; level < 4; ++level) CheckDenoiser(level, 45, 20);
  }
}

// Small tiles have small steps, but whole sheets are read for them.
TEST_P(SimulatedPipelinesTest, FindTilesFarBelowTheImage) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  set_use_async_ipu_runtime(false);
  // Tiles of 8 and 4 pixels, for which the programs limit a displacement to 48 pixels either way.
  for (const int level : {1, 2}) {
    CheckFilter(GaussFilterEntry(level), level, /*size=*/97, /*distance=*/48);
  }
}

// The guess is right, so that nothing is left to find.
TEST_P(SimulatedPipelinesTest, SearchesKeepWhatFits) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  set_use_async_ipu_runtime(false);
  constexpr int32_t kSize = 48;
  const Picture before = MakeScene(kSize, kSize);
  // Pixel (10, 10) now shows what was at (7, 12) before: all tiles have come from 3 to the left
  // and 2 below.
  const Picture now = Picture::Draw(kSize, kSize, [&](int32_t x, int32_t y) {
    return before.At(x - 3, y + 2);
  });
  for (const PipelineEntry& entry : AllPipelineEntries()) {
    if (!absl::StrContains(entry.name, "Search")) continue;
    const bool has_small_tiles = entry.name == SmallTileSearchEntry().name;
    const int32_t num_tiles = has_small_tiles ? 4 : 3;
    Picture places(num_tiles, num_tiles, 3);
    // Places are in 256ths of a pixel: -768 and 512 for a move by -3 and 2. The same picture is
    // the guess that goes in and the result that must come out.
    places.Fill([](int32_t, int32_t, int32_t component) {
      return component == 0 ? -3 * 256 : component == 1 ? 2 * 256 : 0;
    });
    EXPECT_EQ(Compare(RunPipeline(entry, {before, now, places}, {num_tiles})[0],
                      places),
              "")
        << entry.name;
  }
}

// Cameras that film side by side share the image processor and its graphs.
TEST_P(SimulatedPipelinesTest, ServeSeveralThreads) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  for (const bool is_async : {false, true}) {
    SCOPED_TRACE(is_async);
    // Changes while no other thread of this test runs: those of the round before have been joined.
    set_use_async_ipu_runtime(is_async);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
      // A thread has calls and images of its own, so that the runtime and the device are what they
      // share. That makes 80 runs in a round.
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

// A job that fails takes along all others until somebody acquires a new device.
TEST_P(SimulatedPipelinesTest, GoOnAfterAFailure) {
  namespace driver = imx_hal::driver;
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  driver_.SetPlatform(/*is_emulator=*/false, /*is_fpga=*/false);
  // The chips set up their channels with different requests. A failure of the other one's request
  // would not be met by this chip's jobs.
  const driver::Request set_up_channel = GetParam() == 6
                                             ? driver::kSetUpDmaChannel
                                             : driver::kSetUpDmaChannelSecond;
  // Both steps count: an asynchronous run can return 0 and report its failure when the output, the
  // last argument, is copied. If the run itself fails, nothing is copied.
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
      // The first call meets the failure, the second is refused although no further one was set up
      // for it, and the third runs on the new device.
      PipelineCall failing(LaplaceLayerEntry()), refused(LaplaceLayerEntry()),
          next(LaplaceLayerEntry());
      driver_.Fail(request, error);
      EXPECT_FALSE(run(&failing));
      EXPECT_FALSE(run(&refused));
      // Has to come after the refused call, which would otherwise find a working device.
      EXPECT_EQ(ipu_runtime::IpuHardware::GetInstance().Acquire(), 0);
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
  // Returns before the outcome of the job is known, so this is no sign of success.
  EXPECT_EQ(lost.Run(), 0);
  EXPECT_EQ(other.Run(), 0);
  EXPECT_NE(halide_copy_to_host(nullptr, other.arguments().back()), 0);
  EXPECT_EQ(ipu_runtime::IpuHardware::GetInstance().Acquire(), 0);
  EXPECT_EQ(other.Run(), 0);
  other.ExpectOutputs();
  // The device works again by now, but this output was never written. The error must stay with the
  // image until its pipeline runs once more.
  EXPECT_NE(halide_copy_to_host(nullptr, lost.arguments().back()), 0);
  EXPECT_EQ(lost.Run(), 0);
  lost.ExpectOutputs();
}

// A pipeline that is compiled on the device. Older ones cannot write tiles.
TEST_P(SimulatedPipelinesTest, CountPixelsInAHistogram) {
  set_use_async_ipu_runtime(false);
  pipeline_ir::PipelineIr ir;
  (*ir.mutable_pipeline_graph()->mutable_stage_map())[0]
      .mutable_program()
      ->set_visa_text(
          "[count]\n!visa\ninput.b8 t0 <- __image[x][y][0];\n"
          "aadd __bins[x/64][y/64][t0] <- 1;\nterminate;\n");
  // The run keeps a pointer to these bytes, so they must live until it has been executed.
  const std::string text = ir.SerializeAsString();

  TestImage image(ImageSpec{});
  image.Allocate();
  std::vector<int32_t> expected(256);
  for (int32_t y = 0; y < 64; ++y) {
    for (int32_t x = 0; x < 64; ++x) {
      // Values stay below 200, so the last 56 bins must come out as 0. At x = 10 and y = 20, it is
      // 230 % 200 = 30.
      const int32_t pixel = (x * y + 3 * x) % 200;
      image.Set(x, y, 0, pixel);
      ++expected[pixel];
    }
  }
  // The program divides both coordinates by 64, so the whole image falls into one histogram. Its
  // 4096 pixels fit into a bin of 16 bits even if they are all equal.
  TestImage bins({halide_type_t(halide_type_uint, 16), 0, 0, 0, 256});
  bins.Allocate();

  ipu_runtime::PipelineRun run;
  run.name = "count";
  run.compilation_mode = ipu_runtime::CompilationMode::kDynamic;
  // Filed under the number of the chip under test.
  run.pipeline_irs = {{static_cast<int32_t>(GetParam()), text.data(),
                       static_cast<int32_t>(text.size())}};
  run.parameters.resize(2);
  ipu_runtime::PipelineParameter& input = run.parameters[0];
  input.name = "image.buffer";
  input.kind = ipu_runtime::PipelineParameter::kInput;
  input.usage = ipu_runtime::Usage::kInOut;
  input.buffer = image.get();
  ipu_runtime::PipelineParameter& output = run.parameters[1];
  output.name = "bins.buffer";
  output.kind = ipu_runtime::PipelineParameter::kOutput;
  output.usage = ipu_runtime::Usage::kHistogram;
  output.is_tiled = true;
  output.buffer = bins.get();
  // Needs the buffers, so it comes after they have been assigned.
  for (auto* parameter : {&input, &output}) {
    parameter->type = parameter->buffer->type;
  }
  // The run is put together by hand, without a generated pipeline around it, so the pixels are
  // brought to the device here.
  ASSERT_EQ(halide_copy_to_device(nullptr, image.get(),
                                  halide_ipu_device_interface()),
            0);
  const bool has_run = ipu_runtime::Execute(nullptr, run) == 0;
  // The older chip has to turn the run down with an error, and then there are no bins to read.
  EXPECT_EQ(has_run, GetParam() == kMirlox);
  if (!has_run) return;
  EXPECT_EQ(halide_copy_to_host(nullptr, bins.get()), 0);
  for (int32_t i = 0; i < 256; ++i) {
    EXPECT_EQ(bins.Get(0, 0, i), expected[i]) << i;
  }
}

// The graphs were compiled for 480 and 192 columns. Where a stripe has 184, the
// next one begins within a block of the alignment map, and needs more of it.
TEST_P(SimulatedPipelinesTest, WideImagesPassInStripes) {
  ASSERT_EQ(preload_precompiled_graphs(), 0);
  set_use_async_ipu_runtime(false);
  // 512 columns are more than 480, and the 360 below more than 192, so neither image passes in one
  // piece. At level 1, a stripe of 184 columns covers 23 tiles of 8 pixels.
  CheckFilter(GaussFilterEntry(0), /*level=*/0, 512, 48);
  CheckFilter(ChromaFilterEntry(), /*level=*/1, 360, 48);
}

}  // namespace
}  // namespace korvane::halide
