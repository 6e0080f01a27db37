#ifndef RESEARCH_OMBRIN_FLOW_GENERAL_TRANSFORMATIONS_H_
#define RESEARCH_OMBRIN_FLOW_GENERAL_TRANSFORMATIONS_H_

#include <memory>

#include "research/ombrin/flow/graph_transformer.h"
#include "research/ombrin/flow/model.h"
#include "util/task/status.h"

// Simplifies a freshly imported graph: fewer nodes, the same result.
namespace research::ombrin::flow {

// All of the following, in this order. False if the graph may be broken.
[[nodiscard]] bool RunGeneralTransformations(GraphTransformer* transformer);

// The same for those who want no reports.
util::Status SimplifyGraph(Model* graph);

// Operations that hand on their only input as it is.
std::unique_ptr<SequenceTransformation> NewRemoveDegenerateUpsampling();
std::unique_ptr<SequenceTransformation> NewRemoveSingleInputAdd();
std::unique_ptr<SequenceTransformation> NewRemoveSingleInputConcat();

// A "concat" with constant zeros becomes a "pad".
std::unique_ptr<NodeTransformation> NewMakePaddingFromZerosConcat();

// A "pad" of rows and columns becomes part of the operation behind it.
std::unique_ptr<SequenceTransformation> NewMergePaddingWithConvolution();
std::unique_ptr<SequenceTransformation> NewMergePaddingWithPooling();
std::unique_ptr<SequenceTransformation>
NewMergePaddingWithDepthwiseConvolution();

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_GENERAL_TRANSFORMATIONS_H_
