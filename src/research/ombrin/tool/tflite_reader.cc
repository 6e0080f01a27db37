/*
 * Translates the tensors of a TensorFlow Lite node into values and constants of a flow graph.
 * Tensors that are not constant become graph values, made on first use and kept by tensor index in
 * the table behind values_, so that a tensor met again gives the same value and thereby connects
 * its producer with its consumers. Constants are copied out with their shapes instead, once their
 * type, size and data have been checked. FuseActivation works on the finished links, so a node's
 * outputs must be linked before it is called.
 */
#include "research/ombrin/tool/tflite_reader.h"

#include <algorithm>
#include <cstring>

#include "absl/strings/str_cat.h"
#include "absl/types/span.h"
#include "research/ombrin/tool/tflite_operators.h"
#include "util/task/status_builder.h"

namespace research::ombrin {
namespace {

using flow::BHWC;
using flow::HW;
using flow::Linear;
using flow::Model;
using flow::Node;
using flow::NodeId;
using flow::OHWI;
using flow::OperationType;
using flow::Value;

using Dimensions = absl::Span<const int32_t>;

Dimensions DimensionsOf(const TfLiteTensor& tensor) {
  // Without dimensions the span is empty, which the SetShape overloads and SetValueShape refuse.
  if (tensor.dims == nullptr) return {};
  return Dimensions(tensor.dims->data, tensor.dims->size);
}

std::string NameOf(const TfLiteTensor& tensor) {
  // A std::string must not be made from a null pointer.
  return tensor.name != nullptr ? tensor.name : "";
}

util::Status OutOfRangeError(const char* what, int32_t index) {
  return util::OutOfRangeError(absl::StrCat(what, index));
}

// Takes the last dimension as the length and wants 1 in the others: {1, 1, 8} gives 8, while {2,
// 8} is refused.
util::Status SetShape(Dimensions dimensions, Linear* shape) {
  // Has to come first, because size() - 1 would wrap around for an empty span.
  if (dimensions.empty()) {
    return util::InvalidArgumentError("Dimension is empty.");
  }
  for (const int32_t dimension : dimensions.first(dimensions.size() - 1)) {
    if (dimension != 1) {
      return util::InvalidArgumentError(
          "Dimension can not be reduced to linear.");
    }
  }
  *shape = {dimensions.back()};
  return util::OkStatus();
}

util::Status SetShape(Dimensions dimensions, HW* shape) {
  if (dimensions.size() != 2) {
    return util::InvalidArgumentError("Dimensions are not HW");
  }
  *shape = {dimensions[0], dimensions[1]};
  return util::OkStatus();
}

util::Status SetShape(Dimensions dimensions, OHWI* shape) {
  if (dimensions.size() != 4) {
    return util::InvalidArgumentError(
        absl::StrCat("Dimensions are not OHWI: ", dimensions.size()));
  }
  *shape = {dimensions[0], dimensions[1], dimensions[2], dimensions[3]};
  return util::OkStatus();
}

util::Status SetShape(Dimensions dimensions, BHWC* shape) {
  if (dimensions.size() != 4) {
    return util::InvalidArgumentError("Dimensions are not BHWC");
  }
  if (dimensions[0] != 1) {
    return util::UnimplementedError("Batch size is not equal to 1.");
  }
  *shape = {1, dimensions[1], dimensions[2], dimensions[3]};
  return util::OkStatus();
}

// A tensor with fewer dimensions lacks the ones in front of the channels.
util::Status SetValueShape(Dimensions dimensions, BHWC* shape) {
  // Empty dimensions pass this check and the next one, and end as an error in the default case
  // below.
  if (!dimensions.empty() && dimensions[0] != 1) {
    return util::InvalidArgumentError(
        "First dimension is supposed to be BATCH and always equal to 1.");
  }
  if (std::any_of(dimensions.begin(), dimensions.end(),
                  [](int32_t dimension) { return dimension < 1; })) {
    return util::InvalidArgumentError("Tensor ref has an empty dimension.");
  }
  switch (dimensions.size()) {
    // The only dimension is the batch, which is known to be 1 by now.
    case 1:
      *shape = {1, 1, 1, 1};
      return util::OkStatus();
    // {1, 8} becomes 1 x 1 x 1 x 8, so the 8 are channels.
    case 2:
      *shape = {1, 1, 1, dimensions[1]};
      return util::OkStatus();
    // {1, 5, 8} becomes 1 x 1 x 5 x 8: width 5, 8 channels and a height of 1.
    case 3:
      *shape = {1, 1, dimensions[1], dimensions[2]};
      return util::OkStatus();
    case 4:
      *shape = {1, dimensions[1], dimensions[2], dimensions[3]};
      return util::OkStatus();
    default:
      return util::InvalidArgumentError(
          absl::StrCat("Tensor ref has unsupported number of dimensions: ",
                       dimensions.size()));
  }
}

// Has no case for kTfLiteNoActivation, which would be an error here; FuseActivation returns before
// it gets this far. The operation is written only on success.
util::Status SetActivation(int32_t activation, flow::Operation* operation) {
  flow::ReLUAttributes relu;
  switch (activation) {
    // Keeps the attributes as they are by default.
    case kTfLiteActivationReLU:
      break;
    case kTfLiteActivationReLUN1To1:
      relu.clip = 1.0f;
      relu.floor = -1.0f;
      break;
    case kTfLiteActivationReLU6:
      relu.clip = 6.0f;
      break;
    // Returns at once, since the ReLU attributes do not apply to it.
    case kTfLiteActivationTanh:
      *operation = {ToString(OperationType::kTanh), {}};
      return util::OkStatus();
    default:
      return util::NotFoundError(
          absl::StrCat("Unsupported fused activation: ", activation));
  }
  *operation = {ToString(OperationType::kReLU), relu};
  return util::OkStatus();
}

// Puts a node between another one and its output.
util::Status InsertPassThroughNode(Model* graph, NodeId node,
                                   const Value& output,
                                   const flow::Operation& operation) {
  Node* const pass_through = graph->AddNode();
  pass_through->operation = operation;
  // Node -> output turns into node -> value -> pass-through -> output. The output stays the same
  // value, so those who read it need no new links and get the activated result. It goes to its new
  // producer before the old one is given a value of its own.
  RETURN_IF_ERROR(graph->LinkProducer(pass_through->id, output.id));
  Value* const value = graph->AddValue();
  // An activation keeps the shape, so the value between the nodes can copy the whole tensor
  // description. Only the name changes: "out" becomes "out_PassThrough_" and the type of the node.
  value->tensor = output.tensor;
  absl::StrAppend(&value->tensor.name, "_PassThrough_",
                  graph->NodeById(node)->operation.type);
  RETURN_IF_ERROR(graph->LinkProducer(node, value->id));
  return graph->LinkConsumer(pass_through->id, value->id);
}

}  // namespace

int32_t TfLiteNodeReader::InputCount() const { return node_->inputs->size; }

// Gives 0 for an input that is left out as well as for a tensor without dimensions.
int32_t TfLiteNodeReader::InputRank(int32_t position) const {
  if (!HasInput(position)) return 0;
  return DimensionsOf(context_->tensors[node_->inputs->data[position]]).size();
}

// Inputs are left out in two ways, by a shorter list or by a negative index, and both count here.
// The position itself must not be negative.
bool TfLiteNodeReader::HasInput(int32_t position) const {
  return position < node_->inputs->size && node_->inputs->data[position] >= 0;
}

bool TfLiteNodeReader::IsConstantInput(int32_t position) const {
  // HasInput goes first, as it keeps the lookup from using an index of -1.
  return HasInput(position) &&
         context_->tensors[node_->inputs->data[position]].allocation_type ==
             kTfLiteMmapRo;
}

// Finds the graph value of a tensor or makes it. An entry of the table is null until its tensor is
// first used, and the checks of the tensor run only then. A refused tensor leaves its entry null,
// so it is checked again at the next use. The table must not be longer than the context's list of
// tensors, because its size is the bound for both.
util::Status TfLiteNodeReader::ValueOfTensor(int32_t tensor_index,
                                             Value** value) {
  if (tensor_index < 0 ||
      static_cast<size_t>(tensor_index) >= values_->size()) {
    return OutOfRangeError("ReadValue: input tensor index: ", tensor_index);
  }
  // A reference, so that the assignment below fills the table itself.
  Value*& known = (*values_)[tensor_index];
  if (known == nullptr) {
    const TfLiteTensor& tensor = context_->tensors[tensor_index];
    // Constants have no graph value; they are read with ReadConstTensor or ReadConstIntegers.
    if (tensor.allocation_type == kTfLiteMmapRo) {
      return util::NotFoundError(absl::StrCat(
          "ReadValue: value is a constant tensor: ", tensor_index));
    }
    if (tensor.type != kTfLiteFloat32) {
      return util::InvalidArgumentError("Unsupported tensor type");
    }
    BHWC shape;
    RETURN_IF_ERROR(SetValueShape(DimensionsOf(tensor), &shape));
    if (!FitsIntoGpuBuffer(shape)) {
      return util::InvalidArgumentError(
          absl::StrCat("Tensor is too large: ", ToString(shape)));
    }
    // Comes after the checks, so a refused tensor leaves no unused value in the graph.
    known = graph_->AddValue();
    known->tensor = {NameOf(tensor), shape};
  }
  *value = known;
  return util::OkStatus();
}

// Checks only the upper end of the position. An input left out as -1 passes here and is refused by
// ValueOfTensor.
util::Status TfLiteNodeReader::ValueOfInput(int32_t position, Value** value) {
  if (position >= node_->inputs->size) {
    return OutOfRangeError("ReadValue: input tensor index: ", position);
  }
  return ValueOfTensor(node_->inputs->data[position], value);
}

// Fails for constant inputs, since ValueOfInput does, so callers can ask IsConstantInput first. A
// null `value` means that only the link is wanted.
util::Status TfLiteNodeReader::ConsumeInput(NodeId node, int32_t position,
                                            Value** value) {
  Value* input;
  RETURN_IF_ERROR(ValueOfInput(position, &input));
  if (value != nullptr) *value = input;
  return graph_->LinkConsumer(node, input->id);
}

util::Status TfLiteNodeReader::ProduceOutput(NodeId node, int32_t position,
                                             Value** value) {
  if (position >= node_->outputs->size) {
    return util::InvalidArgumentError(absl::StrCat(
        "Data id ", position, " must be less than tflite node outputs size ",
        node_->outputs->size));
  }
  Value* output;
  // Outputs use the same table as inputs, which is how a later node that reads this tensor gets
  // linked to this producer.
  RETURN_IF_ERROR(ValueOfTensor(node_->outputs->data[position], &output));
  if (value != nullptr) *value = output;
  return graph_->LinkProducer(node, output->id);
}

// Stops at the first failure; outputs before it stay linked.
util::Status TfLiteNodeReader::ProduceOutputs(NodeId node) {
  for (int32_t i = 0; i < node_->outputs->size; ++i) {
    RETURN_IF_ERROR(ProduceOutput(node, i));
  }
  return util::OkStatus();
}

// What is not constant has no data before the model runs, or old ones.
util::Status TfLiteNodeReader::FindConstant(int32_t position, TfLiteType type,
                                            const TfLiteTensor** tensor) const {
  if (position >= node_->inputs->size) {
    return OutOfRangeError("Input tensor index: ", position);
  }
  const int32_t index = node_->inputs->data[position];
  // The sign is checked before the cast, which would turn -1 into a huge number.
  if (index < 0 || static_cast<size_t>(index) >= context_->tensors_size) {
    return OutOfRangeError("Tensor index: ", index);
  }
  const TfLiteTensor& found = context_->tensors[index];
  if (found.allocation_type != kTfLiteMmapRo || found.data.data == nullptr) {
    return util::InvalidArgumentError(
        absl::StrCat("Missing tensor data: ", index));
  }
  // The element types read here, float and int32_t, both take 4 bytes. A size of 10 would leave
  // half an element over.
  if (found.bytes % 4 != 0) {
    return util::InvalidArgumentError(
        absl::StrCat("Input data size ", found.bytes,
                     " is not aligned to expected type: ", 4));
  }
  if (found.type != type) {
    return util::InvalidArgumentError("Unsupported tensor type");
  }
  *tensor = &found;
  return util::OkStatus();
}

// Copies a constant, so that the result does not depend on how long the library keeps its data.
// The type of `shape` picks the SetShape overload and with it the dimensions that are accepted. As
// OHWI, {1, 3, 3, 8} makes 72 elements and needs exactly 288 bytes. After an error `shape` may
// already be set, but `data` is unchanged.
template <typename Shape, typename Element>
util::Status TfLiteNodeReader::ReadConstant(int32_t position, TfLiteType type,
                                            Shape* shape,
                                            std::vector<Element>* data) const {
  // FindConstant checks sizes against 4 bytes, so other elements would need a change there too.
  static_assert(sizeof(Element) == 4);
  const TfLiteTensor* tensor;
  RETURN_IF_ERROR(FindConstant(position, type, &tensor));
  RETURN_IF_ERROR(SetShape(DimensionsOf(*tensor), shape));
  // Sparse tensors leave elements out.
  if (flow::ElementCount(*shape) !=
      static_cast<int64_t>(tensor->bytes / sizeof(Element))) {
    return util::InvalidArgumentError(
        absl::StrCat("Input data size ", tensor->bytes,
                     " does not match shape ", ToString(*shape)));
  }
  data->resize(tensor->bytes / sizeof(Element));
  memcpy(data->data(), tensor->data.data, tensor->bytes);
  return util::OkStatus();
}

// Reads the shape and data straight into the tensor and adds its name.
template <typename Shape>
util::Status TfLiteNodeReader::ReadFloats(int32_t position,
                                          flow::Tensor<Shape>* tensor) const {
  RETURN_IF_ERROR(
      ReadConstant(position, kTfLiteFloat32, &tensor->shape, &tensor->data));
  // ReadConstant has checked the position and the index by now, so the lookup needs no checks of
  // its own.
  tensor->name = NameOf(context_->tensors[node_->inputs->data[position]]);
  return util::OkStatus();
}

// The templates are defined in this source file, so callers elsewhere go through these overloads.
// Another shape needs an overload here and a SetShape of its own.
util::Status TfLiteNodeReader::ReadConstTensor(int32_t position,
                                               flow::Tensor<Linear>* tensor) {
  return ReadFloats(position, tensor);
}

util::Status TfLiteNodeReader::ReadConstTensor(int32_t position,
                                               flow::Tensor<HW>* tensor) {
  return ReadFloats(position, tensor);
}

util::Status TfLiteNodeReader::ReadConstTensor(int32_t position,
                                               flow::Tensor<OHWI>* tensor) {
  return ReadFloats(position, tensor);
}

util::Status TfLiteNodeReader::ReadConstTensor(int32_t position,
                                               flow::Tensor<BHWC>* tensor) {
  return ReadFloats(position, tensor);
}

// Integers come back as a separate shape and vector, without the tensor's name.
util::Status TfLiteNodeReader::ReadConstIntegers(int32_t position,
                                                 Linear* shape,
                                                 std::vector<int32_t>* data) {
  return ReadConstant(position, kTfLiteInt32, shape, data);
}

// Wants exactly two dimensions: {4, 2} gives 8 integers, in the order in which the tensor stores
// them.
util::Status TfLiteNodeReader::ReadConstIntegers(int32_t position, HW* shape,
                                                 std::vector<int32_t>* data) {
  return ReadConstant(position, kTfLiteInt32, shape, data);
}

// Reads one number per channel. A single number stands for all channels: 0.5 with 3 channels
// becomes {0.5, 0.5, 0.5}. Any other length has to match, so 2 numbers for 3 channels are an
// error.
util::Status TfLiteNodeReader::ReadChannelConstant(
    int32_t position, int32_t channels, flow::Tensor<Linear>* tensor) {
  RETURN_IF_ERROR(ReadConstTensor(position, tensor));
  // ReadConstTensor has matched the shape with the data, so a length of 1 means that data[0]
  // exists.
  if (tensor->shape.v == 1) {
    tensor->data.resize(channels, tensor->data[0]);
    tensor->shape.v = channels;
  }
  if (tensor->shape.v != channels) {
    return util::InvalidArgumentError(
        absl::StrCat("Constant of ", tensor->shape.v,
                     " channels does not fit input of ", channels));
  }
  return util::OkStatus();
}

// Adds the activation as a node of its own behind each output of `node`. Without an activation the
// graph stays as it is, even if the node has no outputs yet; otherwise missing outputs are an
// error.
util::Status FuseActivation(int32_t activation, Model* graph, NodeId node) {
  if (activation == kTfLiteNoActivation) return util::OkStatus();
  // A copy of the list, which the loop can walk while the links of the node change.
  const std::vector<Value*> outputs = graph->NodeOutputs(node);
  RET_CHECK(!outputs.empty());
  flow::Operation operation;
  // Done before the first insertion, so an unsupported activation leaves the graph untouched.
  RETURN_IF_ERROR(SetActivation(activation, &operation));
  for (const Value* output : outputs) {
    RETURN_IF_ERROR(InsertPassThroughNode(graph, node, *output, operation));
  }
  return util::OkStatus();
}

}  // namespace research::ombrin
