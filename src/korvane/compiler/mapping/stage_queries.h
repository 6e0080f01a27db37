#ifndef KORVANE_COMPILER_MAPPING_STAGE_QUERIES_H_
#define KORVANE_COMPILER_MAPPING_STAGE_QUERIES_H_

#include <map>
#include <string>
#include <string_view>

#include "korvane/base/graph.h"
#include "korvane/base/range.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program.h"

// What mappers and those who transform pipelines ask about stages and buffers.
namespace korvane::mapping {

// Whether the stage needs a place on the image processor. Transfers do unless
// all that they bring stays in the memory of stencil processors. The buffers of
// one transfer must agree.
bool DoesRequireMapping(const PipelineStage& stage);

// The components that the buffer's writer, or else its readers, use. With
// `emulate_32bit_io` pixels of 32 bits take two.
base::Range ComponentRange(const PipelineBuffer& buffer, bool emulate_32bit_io);
// Tells them to all buffers.
void UpdateComponentRanges(bool emulate_32bit_io, Pipeline* pipeline);

// The transfers that bring places, and the pixels that are there.
bool IsGatherCoordinateStage(const PipelineStage& stage);
bool IsGatherDataStage(const PipelineStage& stage);
bool IsGatherStage(const PipelineStage& stage);

// Whether it adds up so much that 256 and more positions along each axis end in
// one element.
bool IsReducingAccumulator(const PipelineBuffer& buffer);
bool HasReducingAccumulatorOutput(const PipelineStage& stage);

// Whether it reads back an output, and also what lies around its image.
bool HasPaddedSelfReadOutput(const PipelineStage& stage);

// Whether readers see the whole image again on each side of it, so that they
// may need any part of it; or its mirror image.
bool RepeatsWholeImage(const PipelineBuffer& buffer);
bool IsMirrored(const PipelineBuffer& buffer);

// Whether a program computes where in the buffer it reads or writes.
bool IsIndexedDynamically(const PipelineBuffer& buffer);

// Whether a program reads it at fractions, such as 2 / 3, which only one can.
bool HasFractionalReader(const PipelineBuffer& buffer);

// Of the compute stages that ask for one.
std::map<const PipelineStage*, StartAddressAlignment> CollectStageAlignments(
    const Pipeline& pipeline);
// How far apart the places are at which the stage may begin: whole steps that
// keep its alignment.
Pixels DistanceOfStarts(const PipelineStage& stage);
// "4:4/1:0" for logs: the steps, then the offsets.
std::string AlignmentToString(const StartAddressAlignment& alignment);

// The reader that is furthest down the pipeline, of those that don't follow the
// writer directly. Null if all do. Needs the distances of the stage graph.
PipelineStage* FindDistantReader(const PipelineBuffer& buffer,
                                 const base::Graph<PipelineStage*>& stages);

// For the nodes of a graph that its user has not named.
std::string MakeInternalNodeName(std::string_view name, bool is_input);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_QUERIES_H_
