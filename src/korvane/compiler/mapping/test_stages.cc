/*
 * Builds small pipelines from program text, and targets to map them to. SumStage and TwoStages
 * write the text, and MakeImagePipeline reads it, adds the transfers and gives stages and buffers
 * the region of the image. MakeWholeTarget takes all the resources of a description, such as one
 * from DescribeIpu, while MakeRingTarget makes do with a bare ring.
 */
#include "korvane/compiler/mapping/test_stages.h"

#include <numeric>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::mapping {

// For an input of 5, the first stage writes 5 and 6, the second doubles the 6 to 12, and the third
// adds the 5 to give 17.
const char kThreeStages[] = R"([a]
!visa
input t0 <- __in[x][y][0];
add t1 <- t0, 1;
output __a[x][y][0] <- t0;
output __a[x][y][1] <- t1;
terminate;
[b]
!visa
input t0 <- __a[x][y][1];
shl t1 <- t0, 1;
output __b[x][y][0] <- t1;
terminate;
[c]
!visa
input t0 <- __a[x][y][0];
input t1 <- __b[x][y][0];
add t2 <- t0, t1;
output __out[x][y][0] <- t2;
terminate;
)";

std::string SumStage(const std::string& name,
                     const std::vector<TestInput>& inputs,
                     const std::string& output) {
  base::TextStream text;
  text << "[" << name << "]\n!visa\nmov t0 <- 0;\n";
  for (const TestInput& input : inputs) {
    // Both ends count, so rows -1 to 1 give three reads, the first written as [y+-1]. The register
    // t1 is used again for each.
    for (int32_t row = input.first_row; row <= input.last_row; ++row) {
      text << "input t1 <- " << input.buffer << "[x][y+" << row
           << "][0];\nadd t0 <- t0, t1;\n";
    }
  }
  text << "output " << output << "[x][y][0] <- t0;\nterminate;\n";
  return text.str();
}

std::string TwoStages(int32_t first_row, int32_t last_row) {
  return SumStage("a", {{"__in"}}, "__x") +
         SumStage("b", {{"__x", first_row, last_row}}, "__out");
}

TestPipeline MakeImagePipeline(const std::string& text, int32_t width,
                               int32_t height) {
  TestPipeline pipeline = ReadPipeline(text);
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    translation::PreprocessProgram(stage->program());
  }
  for (const char* name : {"__in", "__in2"}) {
    // The bracket keeps "__in" from being found in a text that reads just "__in2".
    if (text.find(std::string(name) + "[") == std::string::npos) continue;
    pipeline->AddDmaStage(MakeInputOperation(name));
  }
  pipeline->AddDmaStage(MakeOutputOperation("__out"));
  FinalizeTestPipeline(pipeline.get());
  const base::ImageRegion image = {0, width - 1, 0, height - 1};
  for (PipelineStage* stage : pipeline->stages()) {
    // Stages get the bare image, without extra rows that their readers may need.
    stage->set_image_region(image);
    if (!stage->IsDmaStage()) continue;
    stage->dma_operation()->stride = {16, 16};
    stage->dma_operation()->buffer.emplace(width, height, 1, 16);
  }
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    buffer->set_image_region(image);
    buffer->set_component_range({0, 0});
  }
  return pipeline;
}

// Values repeat from one row to the next: (10, 0) and (0, 1) both give 10.
int64_t Gradient(int64_t x, int64_t y, int64_t /*z*/) { return 10 * y + x; }

common::hardware::IpuDescription DescribeIpu(Chip chip) {
  const auto config = HardwareConfigForHardwareId(chip);
  const auto ipu = BuildIpuDescription(*config);
  CHECK(ipu.ok()) << ipu.status();
  return *ipu;
}

std::unique_ptr<IpuTarget> MakeWholeTarget(
    const common::hardware::IpuDescription& ipu) {
  IpuResources resources;
  for (int i = 0; i < ipu.num_stencil_processors; ++i) {
    // Processors count from 1, pools and channels from 0.
    resources.stencil_processors.push_back(i + 1);
  }
  for (int i = 0; i < ipu.num_line_buffer_pools; ++i) {
    resources.line_buffer_pools.push_back(i);
  }
  for (int i = 0; i < ipu.dma_desc.num_channels; ++i) {
    resources.dma_channels.push_back(i);
  }
  return IpuTarget::Create(ipu, resources);
}

std::unique_ptr<IpuTarget> MakeRingTarget(int num_processors,
                                          int num_channels) {
  common::hardware::IpuDescription ipu;
  // The ring has one place more than there are processors, whose ids start at 1: for 8 of them it
  // is made with 9.
  ipu.noc_desc = std::make_unique<common::hardware::BidirRingNocDescription>(
      num_processors + 1);
  IpuResources resources;
  resources.stencil_processors.resize(num_processors);
  std::iota(resources.stencil_processors.begin(),
            resources.stencil_processors.end(), 1);
  resources.dma_channels.resize(num_channels);
  std::iota(resources.dma_channels.begin(), resources.dma_channels.end(), 0);
  return IpuTarget::Create(ipu, resources);
}

}  // namespace korvane::mapping
