#ifndef RESEARCH_OMBRIN_TOOL_TFL2MODEL_H_
#define RESEARCH_OMBRIN_TOOL_TFL2MODEL_H_

#include <cstdint>
#include <vector>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/shape.h"
#include "research/ombrin/tool/tflite_c_api.h"
#include "util/task/status.h"

// Turns models of TensorFlow Lite into graphs for the GPU:
//
//   flow::Model graph;
//   const util::Status status =
//       ConvertTfliteToModelWithTransforms(*model, &graph);
//
// After a failure, throw the graph away.
namespace research::ombrin {

// With sizes, one for each input of the model, the inputs are resized first.
util::Status ConvertTfliteToModel(const TfLiteModel& model,
                                  const std::vector<flow::HWC>* input_sizes,
                                  flow::Model* graph);

// The same, simplified by the general transformations.
util::Status ConvertTfliteToModelWithTransforms(const TfLiteModel& model,
                                                flow::Model* graph);
util::Status ConvertTfliteToModelWithTransforms(
    const TfLiteModel& model, const std::vector<flow::HWC>& input_sizes,
    flow::Model* graph);

// The rest is for delegates of TensorFlow Lite.

// The nodes with which an execution plan starts and which the graph can take
// over.
struct SupportedNodes {
  TfLiteIntArrayPtr nodes;
  int32_t plan_size = 0;
  // The first one that the graph cannot take over, or null.
  const TfLiteRegistration* obstacle = nullptr;
};

// Fails if the context refuses to tell about the plan or one of its nodes, or
// if a node writes what an earlier one reads or writes.
TfLiteStatus FindSupportedNodes(TfLiteContext* context,
                                SupportedNodes* supported);

// Which value of the graph holds which tensor of the context.
struct TensorValue {
  int32_t tensor_index;
  flow::ValueId value;
};

// What the graph exchanges with its surroundings. These values keep their ids
// when the graph is simplified.
struct GraphTensors {
  std::vector<TensorValue> inputs;
  std::vector<TensorValue> outputs;
};

// Translates the nodes that a delegate takes over. Whatever others need of
// their results is an output of the graph, even where the graph itself uses it,
// too.
util::Status BuildModel(TfLiteContext* context,
                        const TfLiteDelegateParams* params, flow::Model* graph,
                        GraphTensors* tensors = nullptr);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_TFL2MODEL_H_
