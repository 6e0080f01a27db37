#ifndef RESEARCH_OMBRIN_TOOL_TFLITE_READER_H_
#define RESEARCH_OMBRIN_TOOL_TFLITE_READER_H_

#include <cstdint>
#include <cstring>
#include <optional>
#include <vector>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/operations.h"
#include "research/ombrin/tool/tflite_c_api.h"
#include "util/task/status.h"

// What a node of TensorFlow Lite says about the nodes and values of a graph.
namespace research::ombrin {

// The value that holds each tensor, by tensor index; null until one does.
using TensorValues = std::vector<flow::Value*>;

// Reads one node. Positions count the node's inputs or its outputs.
//
// Tensors that exist only while the model runs become values of the graph: one
// for each tensor, whoever asks for it. Constants become attributes.
class TfLiteNodeReader {
 public:
  TfLiteNodeReader(flow::Model* graph, TfLiteContext* context,
                   const TfLiteNode* node, TensorValues* values)
      : graph_(graph), context_(context), node_(node), values_(values) {}

  int32_t InputCount() const;
  int32_t InputRank(int32_t position) const;  // Its number of dimensions.
  // Optional inputs can be left out in front of others.
  bool HasInput(int32_t position) const;
  bool IsConstantInput(int32_t position) const;

  // The value of a tensor, which is added to the graph at first. NOT_FOUND if
  // the tensor is a constant.
  util::Status ValueOfTensor(int32_t tensor_index, flow::Value** value);
  util::Status ValueOfInput(int32_t position, flow::Value** value);

  // Link a node of the graph. The value is returned if wanted.
  util::Status ConsumeInput(flow::NodeId node, int32_t position,
                            flow::Value** value = nullptr);
  util::Status ProduceOutput(flow::NodeId node, int32_t position,
                             flow::Value** value = nullptr);
  util::Status ProduceOutputs(flow::NodeId node);

  // Constants whose dimensions fit the shape.
  util::Status ReadConstTensor(int32_t position,
                               flow::Tensor<flow::Linear>* tensor);
  util::Status ReadConstTensor(int32_t position,
                               flow::Tensor<flow::HW>* tensor);
  util::Status ReadConstTensor(int32_t position,
                               flow::Tensor<flow::OHWI>* tensor);
  util::Status ReadConstTensor(int32_t position,
                               flow::Tensor<flow::BHWC>* tensor);
  util::Status ReadConstIntegers(int32_t position, flow::Linear* shape,
                                 std::vector<int32_t>* data);
  util::Status ReadConstIntegers(int32_t position, flow::HW* shape,
                                 std::vector<int32_t>* data);

  // One number for each of `channels`; a single one holds for all.
  util::Status ReadChannelConstant(int32_t position, int32_t channels,
                                   flow::Tensor<flow::Linear>* tensor);

  // Those of the operator, or nothing if it has none.
  template <typename Options>
  std::optional<Options> BuiltinOptions() const {
    return CopyOptions<Options>(node_->builtin_data, sizeof(Options));
  }
  template <typename Options>
  std::optional<Options> CustomOptions() const {
    return CopyOptions<Options>(node_->custom_initial_data,
                                node_->custom_initial_data_size);
  }

 private:
  // The data may lie anywhere in the model's file.
  template <typename Options>
  static std::optional<Options> CopyOptions(const void* data, size_t size) {
    if (data == nullptr || size < sizeof(Options)) return std::nullopt;
    Options options;
    memcpy(&options, data, sizeof(Options));
    return options;
  }

  util::Status FindConstant(int32_t position, TfLiteType type,
                            const TfLiteTensor** tensor) const;
  template <typename Shape, typename Element>
  util::Status ReadConstant(int32_t position, TfLiteType type, Shape* shape,
                            std::vector<Element>* data) const;
  template <typename Shape>
  util::Status ReadFloats(int32_t position, flow::Tensor<Shape>* tensor) const;

  flow::Model* const graph_;
  TfLiteContext* const context_;
  const TfLiteNode* const node_;
  TensorValues* const values_;
};

// Puts a fused activation behind every output of a node: the node then produces
// a new value, from which the activation makes the old one.
util::Status FuseActivation(int32_t activation, flow::Model* graph,
                            flow::NodeId node);

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_TFLITE_READER_H_
