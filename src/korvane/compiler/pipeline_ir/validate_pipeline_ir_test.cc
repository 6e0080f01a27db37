#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/halving_pipeline.h"

namespace pipeline_ir {
namespace {

TEST(ValidatePipelineIrTest, AcceptsACompletePipeline) {
  const util::Status status = ValidatePipelineIr(HalvingPipeline());
  EXPECT_TRUE(status.ok()) << status;
}

}  // namespace
}  // namespace pipeline_ir
