#ifndef KORVANE_COMPILER_MAPPING_TEST_STAGES_H_
#define KORVANE_COMPILER_MAPPING_TEST_STAGES_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/test_pipelines.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// Small pipelines for tests of mapping.
namespace korvane::mapping {

// An image that a stage reads, from some rows above its own place to some
// below.
struct TestInput {
  std::string buffer;
  int32_t first_row = 0;
  int32_t last_row = 0;
};

// The text of a stage that adds up the pixels of its inputs.
std::string SumStage(const std::string& name,
                     const std::vector<TestInput>& inputs,
                     const std::string& output);

// Stage a writes __x. Stage b reads it, from one row to another, for __out.
std::string TwoStages(int32_t first_row = 0, int32_t last_row = 0);

// Writes 3 * __in + 2. The second and the third stage read one component each
// of what the first has written.
extern const char kThreeStages[];

// Connects the stages, reads "__in" and "__in2" from memory and writes "__out"
// there, for images of this size. Everything goes in steps of 16 x 16.
TestPipeline MakeImagePipeline(const std::string& text, int32_t width,
                               int32_t height);

// A picture for them: 10 * y + x.
int64_t Gradient(int64_t x, int64_t y, int64_t z);

common::hardware::IpuDescription DescribeIpu(Chip chip);
// All of an image processor.
std::unique_ptr<IpuTarget> MakeWholeTarget(
    const common::hardware::IpuDescription& ipu);
// An image processor with a ring of these, and no line buffers.
std::unique_ptr<IpuTarget> MakeRingTarget(int num_processors, int num_channels);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_TEST_STAGES_H_
