/*
 * Builds small pipelines for tests from program text. ReadPipeline parses the stages, the caller
 * may add transfers of its own, and FinalizeTestPipeline completes and connects them. A failure to
 * parse or to finalize ends the process with the status, so callers get no error to handle.
 */
#include "korvane/compiler/representation/test_pipelines.h"

#include "base/check.h"
#include "korvane/compiler/representation/pipeline_construction.h"
#include "korvane/compiler/representation/pipeline_parser.h"

namespace korvane {
namespace {

std::unique_ptr<DmaOperation> MakeOperation(const std::string& name) {
  auto operation = std::make_unique<DmaOperation>();
  operation->name = name + "_transfer";
  operation->buffer.emplace(64, 48, 1, 16);
  return operation;
}

}  // namespace

TestPipeline ReadPipeline(const std::string& text) {
  TestPipeline pipeline(new Pipeline);
  const util::Status status = ParsePipelineFromString(text, pipeline.get());
  CHECK(status.ok()) << status << "\n" << text;
  return pipeline;
}

std::unique_ptr<DmaOperation> MakeInputOperation(const std::string& buffer) {
  auto operation = MakeOperation(buffer);
  // Named from the transfer's side: it puts out what a program takes in.
  operation->output_name = buffer;
  return operation;
}

std::unique_ptr<DmaOperation> MakeOutputOperation(const std::string& buffer) {
  auto operation = MakeOperation(buffer);
  operation->input_name = buffer;
  return operation;
}

void FinalizeTestPipeline(Pipeline* pipeline) {
  AddDmaStagesForPrograms(pipeline);
  const util::Status status = FinalizePipeline(pipeline);
  CHECK(status.ok()) << status;
}

TestPipeline MakeTestPipeline() {
  TestPipeline pipeline = ReadPipeline(kPipelineText);
  // The order fixes the stage numbers: the programs are 0 and 1, these two become 2 and 3, and the
  // transfer for __k, which comes with finalizing, is 4.
  pipeline->AddDmaStage(MakeInputOperation("__in"));
  pipeline->AddDmaStage(MakeOutputOperation("__out"));
  FinalizeTestPipeline(pipeline.get());
  return pipeline;
}

// The shared name __mid joins the two programs: halve writes it and add reads it. Everything up to
// the closing delimiter is program text, so a C++ comment inside would reach the parser too.
const char kPipelineText[] = R"([halve]
!visa
.buffer __in IN[0].b16 2/1:2/1 [0..1][0..1][0..0][0..-1][0..-1] 0 1 16
.buffer __mid OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
input t0 <- __in[x*2][y*2][0];
output __mid[x][y][0] <- t0;
[add]
!visa
.buffer __mid IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __k CONST[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
input t0 <- __mid[x][y][0];
ldc st0 <- __k, 0;
add t1 <- t0, st0;
output __out[x][y][0] <- t1;
)";

}  // namespace korvane
