#ifndef KORVANE_COMPILER_REPRESENTATION_TEST_PIPELINES_H_
#define KORVANE_COMPILER_REPRESENTATION_TEST_PIPELINES_H_

#include <memory>
#include <string>

#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/owned_pipeline.h"
#include "korvane/compiler/representation/pipeline.h"

namespace korvane {

using TestPipeline = OwnedPipeline;

// Stages for these programs, which are still to be connected.
TestPipeline ReadPipeline(const std::string& text);

// A transfer of an image with one component.
std::unique_ptr<DmaOperation> MakeInputOperation(const std::string& buffer);
std::unique_ptr<DmaOperation> MakeOutputOperation(const std::string& buffer);

// Connects the stages, or ends the test.
void FinalizeTestPipeline(Pipeline* pipeline);

// Reads an image, halves it, and adds a constant:
//
//   stage 2 -> __in -> stage 0 -> __mid -> stage 1 -> __out -> stage 3
//                                 stage 4 -> __k -^
TestPipeline MakeTestPipeline();
extern const char kPipelineText[];

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_TEST_PIPELINES_H_
