/*
 * Runs the checks on a small image pipeline in which stage a sums __in and __in2 into __x and
 * stage b turns __x into __out. Tests change one thing in it and expect the process to end with a
 * message about it, or read back the padding or description that results. Since each test gets a
 * new fixture, such changes don't reach the next test.
 */
#include "korvane/compiler/mapping/pipeline_checks.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::PaddingMethod;

class PipelineChecksTest : public testing::Test {
 protected:
  // In this style a death test runs in a newly started copy of the test program, which repeats the
  // test up to that statement, instead of in a plain fork.
  PipelineChecksTest() { testing::FLAGS_gtest_death_test_style = "threadsafe"; }

  // Static and without side effects on the fixture, so that a test can build a second, equal
  // pipeline to compare with pipeline_.
  static TestPipeline MakePipeline() {
    return MakeImagePipeline(SumStage("a", {{"__in"}, {"__in2"}}, "__x") +
                                 SumStage("b", {{"__x"}}, "__out"),
                             48, 64);
  }
  PipelineBuffer* Buffer(const std::string& name) {
    return pipeline_->FindBufferByProgramBufferName(name);
  }

  const TestPipeline pipeline_ = MakePipeline();
};

TEST_F(PipelineChecksTest, ProgramsUseBuffersAsWhatTheyAre) {
  VerifyPipelineBuffers(*pipeline_);
  // Stage a's program still has __x as a plain output, while an accumulator's writer must have it
  // as IO_ACCUMULATOR.
  Buffer("__x")->set_kind(PipelineBuffer::ACCUMULATOR);
  EXPECT_DEATH(VerifyPipelineBuffers(*pipeline_),
               "Buffer type mismatch for __x: tables for lut");
}

TEST_F(PipelineChecksTest, EveryStageHasAnOutput) {
  PipelineBuffer* const x = Buffer("__x");
  x->DisconnectWriter(x->GetUniqueWriter());
  EXPECT_DEATH(VerifyPipelineBuffers(*pipeline_), "is missing output buffers");
}

TEST_F(PipelineChecksTest, HostsGetWholePixels) {
  // Stage b writes component 0 alone, so the count is 1, which pixels of 2 components don't
  // divide.
  Buffer("__out")
      ->readers()
      .front()
      ->dma_operation()
      ->buffer->components_per_plane = 2;
  EXPECT_DEATH(VerifyPipelineBuffers(*pipeline_),
               "b writes 1 components of __out, whose pixels have 2");
}

TEST_F(PipelineChecksTest, PipelinesOfOneGraphMatch) {
  const TestPipeline other = MakePipeline();
  // The untouched pipelines must match first, so that the death below can only come from the
  // changed scale.
  CheckPipelinesMatch(*pipeline_, *other);
  other->FindBufferByProgramBufferName("__x")
      ->GetUniqueWriter()
      ->program()
      ->FindBuffer("__in")
      ->y.scale = 2;
  EXPECT_DEATH(CheckPipelinesMatch(*pipeline_, *other), "__in");
}

struct PaddingCase {
  const char* option;
  PaddingMethod method;
  int32_t value;
  base::ImageRegion region;
};

TEST_F(PipelineChecksTest, ProgramsChooseThePaddingOfTheirInputs) {
  const base::ImageRegion image = {0, 47, 0, 63};
  const PaddingCase kCases[] = {
      {"__in:none", PaddingMethod::DO_NOT_PAD, 0, {}},
      {"__in:zero", PaddingMethod::CONSTANT, 0, {}},
      {"__in:repeat", PaddingMethod::PERIODIC, 1, {}},
      {"__in:repeat_image", PaddingMethod::PERIODIC, 0, {}},
      {"__in:mirror_image", PaddingMethod::MIRROR_IMAGE, 0, image},
      {"__in:mirror_interior", PaddingMethod::MIRROR_INTERIOR, 0, image}};
  // Stage a reads both inputs, so its program's option can choose for both.
  ProgramProperties& properties =
      Buffer("__x")->GetUniqueWriter()->program()->properties();
  for (const PaddingCase& c : kCases) {
    properties.SetStringProperty("__translator_option_enforce_padding_method",
                                 {c.option});
    ApplyEnforcedPaddingMethods(pipeline_.get());
    // "__in" is also the beginning of "__in2", so one entry sets both paddings.
    for (const char* name : {"__in", "__in2"}) {
      const common::hardware::BufferPadding& padding = Buffer(name)->padding();
      EXPECT_EQ(padding.method, c.method) << c.option;
      EXPECT_EQ(padding.value_or_period, c.value) << c.option;
      EXPECT_EQ(padding.padding_region, c.region) << c.option;
    }
  }
  properties.SetStringProperty("__translator_option_enforce_padding_method",
                               {"__in:mirror"});
  EXPECT_DEATH(ApplyEnforcedPaddingMethods(pipeline_.get()),
               "Invalid padding method option: mirror");
}

TEST_F(PipelineChecksTest, TransfersAreDescribedByTheirImage) {
  auto operation = MakeInputOperation("__in");
  operation->origin = {4, 2};
  const DmaTransferDescription transfer =
      MakeDmaTransferDescription(*operation, 7);
  EXPECT_EQ(transfer.name, "__in_transfer");
  EXPECT_TRUE(transfer.is_input);
  // Bounds are inclusive: 4 + 64 - 1 = 67 and 2 + 48 - 1 = 49.
  EXPECT_EQ(transfer.region, (base::ImageRegion{4, 67, 2, 49}));
  EXPECT_EQ(transfer.id, 7);
  // With both names set, the transfer no longer has one direction, which ends the process with the
  // operation's name.
  operation->input_name = "__in";
  EXPECT_DEATH(MakeDmaTransferDescription(*operation, 7), "__in_transfer");
}

}  // namespace
}  // namespace korvane::mapping
