/*
 * Translates TensorFlow Lite operators into nodes of a flow::Model. A table pairs an operator's
 * code, or its name if it is custom, with the highest version accepted and a parser, and both
 * public functions look it up through Find(). A parser adds its nodes, links their inputs and
 * outputs through the TfLiteNodeReader, and turns constant inputs and options into the node's
 * attributes. Where an activation is fused, that is the last step, after the node has its output.
 * Errors return at once and nothing here removes nodes added before them, so a failed parse can
 * leave the graph half built.
 */
#include "research/ombrin/tool/operation_parser.h"

#include <algorithm>
#include <any>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "research/ombrin/tool/tflite_operators.h"
#include "util/task/status_builder.h"

namespace research::ombrin {
namespace {

using flow::Axis;
using flow::BHWC;
using flow::HW;
using flow::HWC;
using flow::Linear;
using flow::Model;
using flow::Node;
using flow::NodeId;
using flow::OHWI;
using flow::OperationType;
using flow::Padding2D;
using flow::PoolingType;
using flow::Tensor;
using flow::Value;

// Parsers that learn the attributes later leave them empty here and set them through the returned
// pointer. ParseMaxPooling() still uses its first node after adding a second one, so nodes must
// keep their addresses while the graph grows.
Node* AddNode(Model* graph, OperationType type, std::any attributes = {}) {
  Node* const node = graph->AddNode();
  node->operation = {ToString(type), std::move(attributes)};
  return node;
}

// Options below 1 mean 1.
HW AtLeastOne(int32_t height, int32_t width) {
  return {std::max(1, height), std::max(1, width)};
}

// `shape` is the one that CalculateSamePadding() wants.
template <typename Attributes>
Padding2D PaddingFor(int32_t padding_code, const BHWC& shape,
                     const Attributes& attr) {
  // Every code other than SAME falls through to zero padding, VALID included.
  if (padding_code == kTfLitePaddingSame) {
    // `attr` goes in whole, so callers must have set its strides and its kernel or weights by now.
    return CalculateSamePadding(shape, attr);
  }
  return {{0, 0}, {0, 0}};
}

// Strides, dilations and padding of an operator that has its weights.
// TensorFlow Lite takes kernels that reach anywhere.
template <typename Options>
util::Status PlaceKernel(const Options& options, const HW& dilations,
                         const BHWC& input,
                         flow::Convolution2DAttributes* attr) {
  // A dilated kernel spans (size - 1) * dilation + 1 elements, and that has to fit into 32 bits.
  // Size 3 with dilation 2 gives 4, so it spans 5 and passes. Size 3 with dilation 2^30 gives 2^31
  // and is refused. The product is taken in 64 bits so that the test itself can't overflow.
  const auto fits = [](int32_t size, int32_t dilation) {
    return dilation >= 0 && int64_t{size - 1} * dilation < INT32_MAX;
  };
  const OHWI& kernel = attr->weights.shape;
  if (!fits(kernel.h, dilations.h) || !fits(kernel.w, dilations.w)) {
    return util::InvalidArgumentError(
        absl::StrCat("Unsupported dilations: ", ToString(dilations)));
  }
  attr->strides = AtLeastOne(options.stride_height, options.stride_width);
  attr->dilations = dilations;
  // Padding comes last because it is worked out from the weights, strides and dilations already in
  // `attr`.
  attr->padding = PaddingFor(options.padding, input, *attr);
  return util::OkStatus();
}

// An operator can do without, but not without one that it has.
util::Status ReadBias(TfLiteNodeReader* reader, int32_t position,
                      Tensor<Linear>* bias) {
  // A missing bias leaves the tensor as it was, with empty data. CheckChannels() relies on that to
  // tell that there is none.
  if (!reader->HasInput(position)) return util::OkStatus();
  return reader->ReadConstTensor(position, bias);
}

// The comparison is an exclusive or: two constants give false, and so do two tensors computed at
// run time. Testing the count first keeps the later calls from asking for inputs that aren't
// there.
bool HasOneConstantOfTwo(const TfLiteNodeReader& reader) {
  return reader.InputCount() == 2 &&
         reader.IsConstantInput(0) != reader.IsConstantInput(1);
}

// Links the operand that exists only while the model runs, and reads the other.
util::Status ReadOperands(TfLiteNodeReader* reader, NodeId node,
                          Tensor<Linear>* constant) {
  // With the constant at 0 the other operand is at 1, and the reverse. Swapping them does no harm,
  // as this serves only addition and multiplication.
  const int32_t constant_position = reader->IsConstantInput(0) ? 0 : 1;
  Value* input;
  // The running operand has to come first: its channel count is needed to read the constant.
  RETURN_IF_ERROR(reader->ConsumeInput(node, 1 - constant_position, &input));
  return reader->ReadChannelConstant(constant_position, input->tensor.shape.c,
                                     constant);
}

util::Status ConsumeSummands(TfLiteNodeReader* reader, NodeId node) {
  for (int32_t i = 0; i < reader->InputCount(); ++i) {
    const util::Status status = reader->ConsumeInput(node, i);
    if (status.ok()) continue;
    // With two inputs the reader's own error says what went wrong. For another number of inputs
    // the message below replaces it.
    if (reader->InputCount() == 2) return status;
    return util::InvalidArgumentError(
        "Broadcast Add should accept 2 inputs, one input tensor and "
        "broadcasted tensor");
  }
  return util::OkStatus();
}

util::Status ParseAdd(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kAdd);
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  flow::AddAttributes attr;
  // Two constants, two running tensors or another number of inputs all take the second branch, and
  // `param` then keeps its default value.
  if (HasOneConstantOfTwo(*reader)) {
    Tensor<Linear> constant;
    RETURN_IF_ERROR(ReadOperands(reader, node->id, &constant));
    attr.param = std::move(constant);
  } else {
    RETURN_IF_ERROR(ConsumeSummands(reader, node->id));
  }
  node->operation.attributes = std::move(attr);
  const auto tf_options = reader->BuiltinOptions<TfLiteArithmeticOptions>();
  RET_CHECK(tf_options);
  return FuseActivation(tf_options->activation, graph, node->id);
}

flow::Pooling2DAttributes ReadPooling(const TfLitePool2DOptions& options,
                                      PoolingType type, const BHWC& input) {
  flow::Pooling2DAttributes attr;
  attr.type = type;
  attr.strides = AtLeastOne(options.stride_height, options.stride_width);
  attr.kernel = AtLeastOne(options.filter_height, options.filter_width);
  // Strides and kernel must be set before this. `input` is the shape on the larger side of the
  // pooling, which is why unpooling first passes its output shape here.
  attr.padding = PaddingFor(options.padding, input, attr);
  return attr;
}

util::Status ParseAveragePooling(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kPooling2D);
  Value* input;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  const auto tf_options = reader->BuiltinOptions<TfLitePool2DOptions>();
  RET_CHECK(tf_options);
  // The shape comes from the linked input, so ConsumeInput() has to run before this.
  node->operation.attributes = ReadPooling(
      *tf_options, PoolingType::kAverageForward, input->tensor.shape);
  return FuseActivation(tf_options->activation, graph, node->id);
}

// Places in a window are floats, which tell only so many apart.
util::Status CheckWindow(const flow::Pooling2DAttributes& attr) {
  // A float holds every whole number up to 2^24 exactly, but not 2^24 + 1. A window of 4096 by
  // 4096 has exactly 2^24 places and passes, while 4096 by 4097 is refused. The 64-bit product
  // keeps huge kernels from overflowing into a small number.
  if (int64_t{attr.kernel.h} * attr.kernel.w > 1 << 24) {
    return util::InvalidArgumentError("Pooling window is too large.");
  }
  return util::OkStatus();
}

// TensorFlow Lite knows neither the shapes that custom operators give nor what
// makes sense in their options.
util::Status SetPooledShape(const BHWC& input,
                            const flow::Pooling2DAttributes& attr,
                            Value* output) {
  // The type in `attr` sets the direction. LinkMaxPooling() passes kMaxIndices and gets the pooled
  // shape, ParseMaxUnpooling() passes kMaxBackward and gets the unpooled one.
  const BHWC shape = CalculateOutputShape(input, attr);
  if (shape.h < 1 || shape.w < 1) {
    return util::InvalidArgumentError("Pooling leaves nothing of its input.");
  }
  if (!FitsIntoGpuBuffer(shape)) {
    return util::InvalidArgumentError("Unpooling gives too large a tensor.");
  }
  // This replaces the shape that the model gave, so parsers that look at this value later see the
  // computed one.
  output->tensor.shape = shape;
  return util::OkStatus();
}

// One node finds where the maxima are, another one gets them from there.
util::Status LinkMaxPooling(
    const std::optional<TfLitePool2DOptions>& tf_options, Node* finder,
    Node* getter, const Value& input, Value* indices, Value* output,
    Model* graph) {
  // The getter takes the tensor first and the indices second. The finder was linked to the same
  // tensor by the caller.
  RETURN_IF_ERROR(graph->LinkConsumer(getter->id, input.id));
  RETURN_IF_ERROR(graph->LinkConsumer(getter->id, indices->id));
  RET_CHECK(tf_options);
  const BHWC& shape = input.tensor.shape;
  getter->operation.attributes =
      ReadPooling(*tf_options, PoolingType::kMaxForward, shape);
  // Both nodes get the same strides, kernel and padding and differ only in type. If they differed
  // in more, the indices would point into other windows than the getter reads.
  const flow::Pooling2DAttributes attr =
      ReadPooling(*tf_options, PoolingType::kMaxIndices, shape);
  RETURN_IF_ERROR(CheckWindow(attr));
  finder->operation.attributes = attr;
  // The output needs its final shape before the next statement copies it to the indices, which
  // hold one entry for each maximum.
  RETURN_IF_ERROR(SetPooledShape(shape, attr, output));
  // For the custom operator the indices are an output of the model, and this overwrites the name
  // and shape they had.
  indices->tensor = {absl::StrCat(output->tensor.name, "_Indices"),
                     output->tensor.shape};
  // The activation goes to the getter alone, since it must change the maxima and not the indices.
  return FuseActivation(tf_options->activation, graph, getter->id);
}

util::Status ParseMaxPooling(TfLiteNodeReader* reader, Model* graph) {
  // The builtin operator has one output, but the work is split over two nodes. The finder is added
  // first because the getter consumes what it produces.
  Node* const finder = AddNode(graph, OperationType::kMaxPoolingIndices);
  Node* const getter = AddNode(graph, OperationType::kPooling2D);
  Value *input, *output;
  RETURN_IF_ERROR(reader->ConsumeInput(finder->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutput(getter->id, 0, &output));
  // The model has no tensor for the indices of this operator, so a new value carries them.
  // LinkMaxPooling() gives it a name and shape.
  Value* const indices = graph->AddValue();
  RETURN_IF_ERROR(graph->LinkProducer(finder->id, indices->id));
  return LinkMaxPooling(reader->BuiltinOptions<TfLitePool2DOptions>(), finder,
                        getter, *input, indices, output, graph);
}

// Works like ParseMaxPooling(), except that the indices are the operator's second output, so later
// operators such as an unpooling can consume them. The options come from the custom data.
util::Status ParseMaxPoolingWithArgmax(TfLiteNodeReader* reader, Model* graph) {
  Node* const finder = AddNode(graph, OperationType::kMaxPoolingIndices);
  Node* const getter = AddNode(graph, OperationType::kPooling2D);
  Value *input, *output, *indices;
  RETURN_IF_ERROR(reader->ConsumeInput(finder->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutput(getter->id, 0, &output));
  RETURN_IF_ERROR(reader->ProduceOutput(finder->id, 1, &indices));
  return LinkMaxPooling(reader->CustomOptions<TfLitePool2DOptions>(), finder,
                        getter, *input, indices, output, graph);
}

// Several sizes pool to the same one. Only the model knows which one it was.
bool PoolsTo(const BHWC& output, flow::Pooling2DAttributes attr,
             const BHWC& input) {
  // `attr` is a copy, so turning it into forward pooling leaves the caller's type alone. With
  // kernel 2, stride 2 and no padding, heights 4 and 5 both pool to 2, so either is a valid origin
  // for an input of height 2.
  attr.type = PoolingType::kMaxForward;
  return CalculateOutputShape(output, attr) == input;
}

util::Status ParseMaxUnpooling(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kMaxUnpoolingIndices);
  Value *input, *indices, *output;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 1, &indices));
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  const BHWC& shape = input->tensor.shape;
  // The two are matched element by element, so batch, height, width and channels must all agree.
  if (indices->tensor.shape != shape) {
    return util::InvalidArgumentError("Every value needs an index.");
  }
  const auto tf_options = reader->CustomOptions<TfLitePool2DOptions>();
  RET_CHECK(tf_options);
  // SAME padding depends on the size that was pooled, and here that is the output. This first
  // attempt trusts the output shape in the model, and PoolsTo() then tests it.
  flow::Pooling2DAttributes attr =
      ReadPooling(*tf_options, PoolingType::kMaxBackward, output->tensor.shape);
  RETURN_IF_ERROR(CheckWindow(attr));
  if (!PoolsTo(output->tensor.shape, attr, shape)) {
    // The output shape in the model doesn't pool to the input, so padding and shape are worked out
    // again from the input. Padding comes first, as SetPooledShape() computes the shape with it.
    attr = ReadPooling(*tf_options, PoolingType::kMaxBackward, shape);
    RETURN_IF_ERROR(SetPooledShape(shape, attr, output));
  }
  node->operation.attributes = attr;
  return util::OkStatus();
}

util::Status AddConstant(TfLiteNodeReader* reader, int32_t position,
                         Model* graph, Value** value) {
  Tensor<BHWC> tensor;
  RETURN_IF_ERROR(reader->ReadConstTensor(position, &tensor));
  *value = graph->AddValue();
  (*value)->tensor = {tensor.name, tensor.shape};
  // The value has its name and shape by now. Doing that after this statement would read a tensor
  // that has been moved into the node.
  const Node* const node =
      AddNode(graph, OperationType::kConst,
              flow::ConstTensorAttributes{std::move(tensor)});
  return graph->LinkProducer(node->id, (*value)->id);
}

// Along the axis, every input is smaller than the output.
Axis ConcatenationAxis(const std::vector<const Value*>& inputs,
                       const BHWC& output) {
  // The axis is derived from shapes and not taken from the options. Inputs of 1x8x8x16 and
  // 1x8x8x32 with an output of 1x8x8x48 agree in height and width and differ in channels, so the
  // result is kChannels. If nothing differs in these three, batch is what remains.
  for (const Value* input : inputs) {
    const BHWC& shape = input->tensor.shape;
    if (shape.h != output.h) return Axis::kHeight;
    if (shape.w != output.w) return Axis::kWidth;
    if (shape.c != output.c) return Axis::kChannels;
  }
  return Axis::kBatch;
}

util::Status ParseConcatenation(TfLiteNodeReader* reader, Model* graph) {
  std::vector<const Value*> inputs;
  for (int32_t i = 0; i < reader->InputCount(); ++i) {
    Value* input;
    // The node takes its inputs as values, so a constant becomes a node of its own with a value.
    // ValueOfInput() is used for the others because the concatenation node to link them to doesn't
    // exist yet.
    RETURN_IF_ERROR(reader->IsConstantInput(i)
                        ? AddConstant(reader, i, graph, &input)
                        : reader->ValueOfInput(i, &input));
    inputs.push_back(input);
  }
  Node* const node = AddNode(graph, OperationType::kConcat);
  Value* output;
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  // Linking follows the order of the operator's inputs, which is the order in which they are
  // joined.
  for (const Value* input : inputs) {
    RETURN_IF_ERROR(graph->LinkConsumer(node->id, input->id));
  }
  node->operation.attributes =
      flow::ConcatAttributes{ConcatenationAxis(inputs, output->tensor.shape)};
  const auto tf_options = reader->BuiltinOptions<TfLiteConcatenationOptions>();
  RET_CHECK(tf_options);
  return FuseActivation(tf_options->activation, graph, node->id);
}

util::Status ParseConv2D(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kConvolution2D);
  Value* input;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  flow::Convolution2DAttributes attr;
  // The weights have to be read before PlaceKernel(), which takes the kernel size from their
  // shape.
  RETURN_IF_ERROR(reader->ReadConstTensor(1, &attr.weights));
  RETURN_IF_ERROR(ReadBias(reader, 2, &attr.bias));
  const auto tf_options = reader->BuiltinOptions<TfLiteConv2DOptions>();
  RET_CHECK(tf_options);
  // The dilations go in as they are, so a negative one is an error here, unlike in
  // ParseDepthwiseConv2D().
  RETURN_IF_ERROR(PlaceKernel(
      *tf_options,
      {tf_options->dilation_height_factor, tf_options->dilation_width_factor},
      input->tensor.shape, &attr));
  node->operation.attributes = std::move(attr);
  return FuseActivation(tf_options->activation, graph, node->id);
}

util::Status ParseDepthwiseConv2D(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kDepthwiseConvolution);
  Value* input;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  flow::DepthwiseConvolution2DAttributes attr;
  RETURN_IF_ERROR(reader->ReadConstTensor(1, &attr.weights));
  RETURN_IF_ERROR(ReadBias(reader, 2, &attr.bias));
  const auto tf_options =
      reader->BuiltinOptions<TfLiteDepthwiseConv2DOptions>();
  RET_CHECK(tf_options);
  // In depthwise weights `o` counts the outputs made from one input channel and `i` the input
  // channels. With 32 input channels and a multiplier of 2, `o` is 2, `i` is 32 and the output has
  // 64 channels.
  if (tf_options->depth_multiplier != attr.weights.shape.o) {
    return util::InvalidArgumentError(
        absl::StrCat("depth_multiplier ", tf_options->depth_multiplier,
                     " != weights output channels ", attr.weights.shape.o));
  }
  // TensorFlow Lite goes by the shapes, whatever the options say.
  if (attr.weights.shape.i != input->tensor.shape.c) {
    return util::InvalidArgumentError(
        "Every input channel needs weights of its own.");
  }
  // Dilations below 1 are raised to 1 before PlaceKernel() sees them, so its test for negative
  // ones can't fail here.
  RETURN_IF_ERROR(PlaceKernel(*tf_options,
                              AtLeastOne(tf_options->dilation_height_factor,
                                         tf_options->dilation_width_factor),
                              input->tensor.shape, &attr));
  node->operation.attributes = std::move(attr);
  return FuseActivation(tf_options->activation, graph, node->id);
}

util::Status ParseFullyConnected(TfLiteNodeReader* reader, Model* graph) {
  const auto tf_options = reader->BuiltinOptions<TfLiteFullyConnectedOptions>();
  RET_CHECK(tf_options);
  if (tf_options->weights_format != 0) {
    return util::UnimplementedError(
        "Unsupported FullyConnected weights format.");
  }
  Tensor<HW> weights;
  RETURN_IF_ERROR(reader->ReadConstTensor(1, &weights));
  const int32_t input_size = weights.shape.w;
  flow::FullyConnectedAttributes attr;
  // A matrix with one row per output and one column per input becomes a 1x1 convolution kernel: 10
  // rows of 1280 turn into O=10, H=1, W=1, I=1280. The data keeps its order, so it can be moved
  // without copying.
  attr.weights = {weights.name,
                  {weights.shape.h, 1, 1, input_size},
                  std::move(weights.data)};
  RETURN_IF_ERROR(ReadBias(reader, 2, &attr.bias));

  Value* input;
  RETURN_IF_ERROR(reader->ValueOfInput(0, &input));
  const BHWC& shape = input->tensor.shape;
  // The whole input is multiplied as one row. An input of 1x7x7x64 has 3136 elements and needs
  // weights that are 3136 wide.
  if (ElementCount(shape) != input_size) {
    return util::UnimplementedError(
        "Amount of input data should match weights width");
  }
  // A tensor with height or width above 1 is flattened by a node of its own: 1x7x7x64 becomes
  // 1x1x1x3136.
  if (shape.h != 1 || shape.w != 1) {
    const BHWC row = {1, 1, 1, input_size};
    const Node* const reshape =
        AddNode(graph, OperationType::kReshape, flow::ReshapeAttributes{row});
    RETURN_IF_ERROR(graph->LinkConsumer(reshape->id, input->id));
    // From here on `input` is the flattened value, while `shape` still refers to the original one.
    input = graph->AddValue();
    input->tensor.shape = row;
    RETURN_IF_ERROR(graph->LinkProducer(reshape->id, input->id));
  }
  // Added after the reshape, so that the node comes behind the one that feeds it.
  const Node* const node =
      AddNode(graph, OperationType::kFullyConnected, std::move(attr));
  RETURN_IF_ERROR(graph->LinkConsumer(node->id, input->id));
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  return FuseActivation(tf_options->activation, graph, node->id);
}

// An operator without options or further inputs.
util::Status ParseSimple(TfLiteNodeReader* reader, Model* graph,
                         OperationType type, std::any attributes = {}) {
  // Only input 0 is linked. A caller whose operator has more inputs, such as ParsePad(), must have
  // read them into `attributes` already.
  const Node* const node = AddNode(graph, type, std::move(attributes));
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0));
  return reader->ProduceOutputs(node->id);
}

util::Status ParseLogistic(TfLiteNodeReader* reader, Model* graph) {
  return ParseSimple(reader, graph, OperationType::kSigmoid);
}

util::Status ParseReLU(TfLiteNodeReader* reader, Model* graph) {
  return ParseSimple(reader, graph, OperationType::kReLU,
                     flow::ReLUAttributes());
}

util::Status ParseReLU6(TfLiteNodeReader* reader, Model* graph) {
  // ReLU6 is the same operation with an upper limit: 8 becomes 6, 4 stays 4 and -1 becomes 0.
  return ParseSimple(reader, graph, OperationType::kReLU,
                     flow::ReLUAttributes{6.0f});
}

util::Status ParseMul(TfLiteNodeReader* reader, Model* graph) {
  Node* node;
  // The operation depends on the inputs, so the node is created inside the branches. Despite its
  // name, kMultiplyScalar takes a constant that ReadOperands() reads for the channels of the other
  // operand.
  if (HasOneConstantOfTwo(*reader)) {
    node = AddNode(graph, OperationType::kMultiplyScalar);
    Tensor<Linear> constant;
    RETURN_IF_ERROR(ReadOperands(reader, node->id, &constant));
    node->operation.attributes =
        flow::MultiplyScalarAttributes{std::move(constant)};
  } else {
    node = AddNode(graph, OperationType::kApplyMask);
    // Both factors are linked as they stand, the first as the tensor and the second as the mask.
    RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0));
    RETURN_IF_ERROR(reader->ConsumeInput(node->id, 1));
  }
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  const auto tf_options = reader->BuiltinOptions<TfLiteArithmeticOptions>();
  RET_CHECK(tf_options);
  return FuseActivation(tf_options->activation, graph, node->id);
}

util::Status ParsePad(TfLiteNodeReader* reader, Model* graph) {
  // For each dimension: elements in front and behind.
  HW shape;
  std::vector<int32_t> paddings;
  RETURN_IF_ERROR(reader->ReadConstIntegers(1, &shape, &paddings));
  // The check also guards the indexing below: four rows of two make eight numbers.
  if (shape != HW{4, 2}) {
    return util::InvalidArgumentError("Paddings tensor has unexpected shape.");
  }
  if (paddings[0] != 0 || paddings[1] != 0) {
    return util::UnimplementedError(
        "Padding for BATCH channel is not supported.");
  }
  // The numbers lie row by row, so dimension d has its front at 2d and its back at 2d + 1, with d
  // running over batch, height, width and channels. Paddings of 0,0,1,2,3,4,0,0 add 1 row above
  // and 2 below, 3 columns on the left and 4 on the right.
  return ParseSimple(
      reader, graph, OperationType::kPad,
      flow::PadAttributes{flow::PaddingContentType::kZeros,
                          {paddings[2], paddings[4], paddings[6]},
                          {paddings[3], paddings[5], paddings[7]}});
}

util::Status ParsePReLU(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kPReLU);
  Value* input;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  flow::PReLUAttributes attr;
  Tensor<Linear> channel_alpha;
  // A failure here isn't an error yet. It means that alpha isn't a plain list with one number per
  // channel, and the other branch tries to read it as a full tensor, whose error does count.
  if (reader->ReadConstTensor(1, &channel_alpha).ok()) {
    if (channel_alpha.shape.v != input->tensor.shape.c) {
      return util::InvalidArgumentError(
          "Linear alpha shape does not match the number of input channels.");
    }
    attr.alpha = std::move(channel_alpha);
  } else {
    Tensor<BHWC> alpha;
    RETURN_IF_ERROR(reader->ReadConstTensor(1, &alpha));
    // The comparison covers the batch too, although the batch is dropped from the shape below.
    if (alpha.shape != input->tensor.shape) {
      return util::InvalidArgumentError(
          "Alpha shape does not match input shape.");
    }
    attr.alpha = Tensor<HWC>{alpha.name, flow::ConvertShape<HWC>(alpha.shape),
                             std::move(alpha.data)};
  }
  node->operation.attributes = std::move(attr);
  return reader->ProduceOutputs(node->id);
}

util::Status ParseReshape(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kReshape);
  Value* output;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0));
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  // The target shape is the one of the output tensor. The operator's options and its shape input
  // aren't consulted.
  node->operation.attributes = flow::ReshapeAttributes{output->tensor.shape};
  return util::OkStatus();
}

util::Status ParseResizeBilinear(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kUpsample2D);
  Value* output;
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0));
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  const auto tf_options = reader->BuiltinOptions<TfLiteResizeBilinearOptions>();
  RET_CHECK(tf_options);
  if (tf_options->half_pixel_centers) {
    return util::UnimplementedError("Half pixel centers are not supported.");
  }
  // The new size is the output's height and width, so the size input isn't read.
  node->operation.attributes = flow::Upsample2DAttributes{
      flow::ConvertShape<HW>(output->tensor.shape),
      flow::UpsamplingType::kBilinear, tf_options->align_corners};
  return util::OkStatus();
}

util::Status ParseSoftmax(TfLiteNodeReader* reader, Model* graph) {
  const auto tf_options = reader->BuiltinOptions<TfLiteSoftmaxOptions>();
  RET_CHECK(tf_options);
  // Beta scales the values before the exponentials. The attributes below are given just an axis,
  // so another beta would be lost without this check.
  if (tf_options->beta != 1.0f) {
    return util::UnimplementedError("Softmax.beta != 1 is not supported.");
  }
  return ParseSimple(reader, graph, OperationType::kSoftMax,
                     flow::SoftMaxAttributes{Axis::kChannels});
}

// One number for each dimension of the input.
util::Status ReadSliceOperand(TfLiteNodeReader* reader, int32_t position,
                              std::vector<int32_t>* numbers) {
  Linear shape;
  RETURN_IF_ERROR(reader->ReadConstIntegers(position, &shape, numbers));
  // The length must equal the rank of the input as well. ParseStridedSlice() therefore gets three
  // lists of equal length and can use one index for all.
  if ((shape.v != 3 && shape.v != 4) || shape.v != reader->InputRank(0)) {
    return util::UnimplementedError(
        "Slicing is supported for 3 or 4 dimensional tensors only.");
  }
  // One test serves starts, ends and strides: a slice that keeps a batch of 1 has 0, 1 and 1
  // there. A list of three has no batch entry, and its first number is the height.
  if (shape.v == 4 && numbers->front() != 0 && numbers->front() != 1) {
    return util::UnimplementedError(
        "Slicing for BATCH channel is not supported. If you use batch it "
        "should be 0 or 1");
  }
  return util::OkStatus();
}

// These three masks change which entry belongs to which dimension, or which dimensions the result
// has. ParseStridedSlice() pairs entries and dimensions one to one, so none of them can be let
// through.
util::Status CheckSliceOptions(const TfLiteStridedSliceOptions& options) {
  if (options.ellipsis_mask != 0) {
    return util::UnimplementedError("Slice does not support ellipsis_mask.");
  }
  if (options.new_axis_mask != 0) {
    return util::UnimplementedError("Slice does not support new_axis_mask.");
  }
  if (options.shrink_axis_mask != 0) {
    return util::UnimplementedError("Slice does not support shrink_axis_mask.");
  }
  return util::OkStatus();
}

util::Status CheckSlice(const flow::SliceAttributes& attr, const BHWC& output) {
  const HWC& strides = attr.strides;
  if (strides.h < 0 || strides.w < 0 || strides.c < 0) {
    return util::UnimplementedError("Reverse slices are not supported.");
  }
  // The difference is taken in 64 bits because starts and ends come from the model and may be
  // extreme. Comparing it with the output also refuses steps that skip: rows 0 to 8 with stride 2
  // give 4 rows, and 8 isn't 4. A negative start fails too, as it isn't counted from the end here.
  if (int64_t{attr.ends.h} - attr.starts.h != output.h) {
    return util::UnimplementedError("Output height doesn't match");
  }
  if (int64_t{attr.ends.w} - attr.starts.w != output.w) {
    return util::UnimplementedError("Output width doesn't match");
  }
  if (int64_t{attr.ends.c} - attr.starts.c != output.c) {
    return util::UnimplementedError("Output channels don't match");
  }
  return util::OkStatus();
}

util::Status ParseStridedSlice(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kSlice);
  Value *input, *output;
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  const auto tf_options = reader->BuiltinOptions<TfLiteStridedSliceOptions>();
  RET_CHECK(tf_options);
  RETURN_IF_ERROR(CheckSliceOptions(*tf_options));
  std::vector<int32_t> starts, ends, strides;
  RETURN_IF_ERROR(ReadSliceOperand(reader, 1, &starts));
  RETURN_IF_ERROR(ReadSliceOperand(reader, 2, &ends));
  RETURN_IF_ERROR(ReadSliceOperand(reader, 3, &strides));

  flow::SliceAttributes attr;
  const HWC input_shape = flow::ConvertShape<HWC>(input->tensor.shape);
  // The index starts at 0 for three entries and at 1 for four, which skips the batch. Take a
  // 1x10x10x3 input with starts 0,2,0,0, ends 1,-1,0,0 and an end_mask of 12: height runs from 2
  // to 9, and width and channels end at 10 and 3 through the mask, so the output is 7x10x3.
  size_t i = starts.size() - 3;  // Height, width and channels come last.
  for (const auto& dimension : HWC::Dimensions()) {
    const int32_t size = input_shape.*dimension.size;
    // A negative end counts back from the size: -1 in a dimension of 10 means 9.
    const int32_t end = ends[i] < 0 ? ends[i] + size : ends[i];
    // Mask bits follow the position in the lists. Height is tested with 1 in a tensor of rank 3
    // and with 2 in one of rank 4.
    const int32_t bit = 1 << i;
    // A set bit means that the number in the list is ignored and the slice starts at the edge.
    attr.starts.*dimension.size = tf_options->begin_mask & bit ? 0 : starts[i];
    attr.ends.*dimension.size = tf_options->end_mask & bit ? size : end;
    attr.strides.*dimension.size = strides[i];
    ++i;
  }
  // The masks and negative ends must be resolved before this, since the check compares plain
  // differences with the output.
  RETURN_IF_ERROR(CheckSlice(attr, output->tensor.shape));
  node->operation.attributes = attr;
  return util::OkStatus();
}

util::Status ParseSub(TfLiteNodeReader* reader, Model* graph) {
  if (reader->InputCount() != 2) {
    return util::InvalidArgumentError("Applies only two input tensors");
  }
  Node* const node = AddNode(graph, OperationType::kSubtract);
  RETURN_IF_ERROR(reader->ProduceOutputs(node->id));
  // The order matters: the second input is subtracted from the first.
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0));
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 1));
  const auto tf_options = reader->BuiltinOptions<TfLiteArithmeticOptions>();
  // Missing options are no error here, unlike in ParseAdd() and ParseMul(). The node then simply
  // has no activation.
  if (!tf_options) return util::OkStatus();
  return FuseActivation(tf_options->activation, graph, node->id);
}

// TensorFlow Lite does not compare all of them.
util::Status CheckChannels(const flow::ConvolutionTransposedAttributes& attr,
                           const BHWC& input, const BHWC& output) {
  const OHWI& weights = attr.weights.shape;
  // For a transposed convolution `i` belongs to the input and `o` to the output. The bias counts
  // only if it was read, and it needs one number per output channel.
  if (weights.i != input.c || weights.o != output.c ||
      (!attr.bias.data.empty() && attr.bias.shape.v != weights.o)) {
    return util::InvalidArgumentError(
        "Weights do not match the channels of input and output.");
  }
  return util::OkStatus();
}

util::Status SetStridesAndPadding(const TfLiteTransposeConvOptions& options,
                                  const BHWC& output,
                                  flow::ConvolutionTransposedAttributes* attr) {
  // Strides below 1 are an error here and aren't raised to 1 as for the other convolutions.
  if (options.stride_height < 1 || options.stride_width < 1) {
    return util::InvalidArgumentError("Strides must be positive.");
  }
  attr->stride = {options.stride_height, options.stride_width};
  // The shape is that of the output, because a transposed convolution runs a normal one backwards
  // and its output is the side that gets padded. The stride must be set first.
  attr->padding = PaddingFor(options.padding, output, *attr);
  return util::OkStatus();
}

util::Status ParseTransposeConv(TfLiteNodeReader* reader, Model* graph) {
  Node* const node = AddNode(graph, OperationType::kConvolutionTransposed);
  Value *input, *output;
  // The operator has the output shape at input 0, the weights at 1, the data at 2 and an optional
  // bias at 3. Input 0 isn't read, as the output tensor has its shape.
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 2, &input));
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  const auto params = reader->BuiltinOptions<TfLiteTransposeConvOptions>();
  RET_CHECK(params);
  flow::ConvolutionTransposedAttributes attr;
  RETURN_IF_ERROR(reader->ReadConstTensor(1, &attr.weights));
  RETURN_IF_ERROR(ReadBias(reader, 3, &attr.bias));
  RETURN_IF_ERROR(
      CheckChannels(attr, input->tensor.shape, output->tensor.shape));
  RETURN_IF_ERROR(SetStridesAndPadding(*params, output->tensor.shape, &attr));
  node->operation.attributes = std::move(attr);
  return util::OkStatus();
}

util::Status ParseConvolution2DTransposeBias(TfLiteNodeReader* reader,
                                             Model* graph) {
  Node* const node = AddNode(graph, OperationType::kConvolutionTransposed);
  Value *input, *output;
  // Unlike in the builtin operator the data comes first, so weights and bias are at 1 and 2.
  RETURN_IF_ERROR(reader->ConsumeInput(node->id, 0, &input));
  RETURN_IF_ERROR(reader->ProduceOutput(node->id, 0, &output));
  flow::ConvolutionTransposedAttributes attr;
  RETURN_IF_ERROR(reader->ReadConstTensor(1, &attr.weights));
  RETURN_IF_ERROR(ReadBias(reader, 2, &attr.bias));
  RETURN_IF_ERROR(
      CheckChannels(attr, input->tensor.shape, output->tensor.shape));
  const auto params = reader->CustomOptions<TfLiteTransposeConvOptions>();
  // Without options the operator means no padding and strides of 1. Strides from options that are
  // present still have to pass the check.
  RETURN_IF_ERROR(SetStridesAndPadding(
      params.value_or(TfLiteTransposeConvOptions{kTfLitePaddingValid, 1, 1}),
      output->tensor.shape, &attr));
  node->operation.attributes = std::move(attr);
  return util::OkStatus();
}

// `custom_name` matters only where the code is kTfLiteCustom. `max_version` is the last version
// accepted, not the first one refused.
struct SupportedOperation {
  int32_t builtin_code;
  const char* custom_name;
  int32_t max_version;
  OperationParser parser;
};

// The largest number a version can have, so the comparison in IsOperationSupported() holds for
// every one.
constexpr int32_t kAnyVersion = std::numeric_limits<int32_t>::max();

// To support another operator, write its parser and add an entry. Find() returns the first match,
// so a second entry with the same code, or the same name for a custom one, would have no effect.
constexpr SupportedOperation kSupportedOperations[] = {
    {kTfLiteAdd, "", 1, ParseAdd},
    {kTfLiteAveragePool2D, "", 1, ParseAveragePooling},
    {kTfLiteConcatenation, "", 1, ParseConcatenation},
    {kTfLiteConv2D, "", 1, ParseConv2D},
    {kTfLiteDepthwiseConv2D, "", 2, ParseDepthwiseConv2D},
    {kTfLiteFullyConnected, "", 1, ParseFullyConnected},
    {kTfLiteLogistic, "", 1, ParseLogistic},
    {kTfLiteMaxPool2D, "", 1, ParseMaxPooling},
    {kTfLiteMul, "", 1, ParseMul},
    {kTfLiteReLU, "", 1, ParseReLU},
    {kTfLiteReLU6, "", 1, ParseReLU6},
    {kTfLiteReshape, "", 1, ParseReshape},
    {kTfLiteResizeBilinear, "", 1, ParseResizeBilinear},
    {kTfLiteSoftmax, "", 1, ParseSoftmax},
    {kTfLitePad, "", 1, ParsePad},
    {kTfLiteSub, "", 1, ParseSub},
    {kTfLiteStridedSlice, "", 1, ParseStridedSlice},
    {kTfLitePReLU, "", 1, ParsePReLU},
    {kTfLiteTransposeConv, "", 1, ParseTransposeConv},
    {kTfLiteCustom, kConvolution2DTransposeBias, kAnyVersion,
     ParseConvolution2DTransposeBias},
    {kTfLiteCustom, kMaxPoolingWithArgmax2D, kAnyVersion,
     ParseMaxPoolingWithArgmax},
    {kTfLiteCustom, kMaxUnpooling2D, kAnyVersion, ParseMaxUnpooling},
};

const SupportedOperation* Find(int32_t builtin_code,
                               const std::string& custom_name) {
  for (const SupportedOperation& operation : kSupportedOperations) {
    if (operation.builtin_code != builtin_code) continue;
    // One side is a std::string, so this compares the characters and not the pointers. All custom
    // operators share one code, and only the name tells them apart.
    if (builtin_code == kTfLiteCustom && operation.custom_name != custom_name) {
      continue;
    }
    return &operation;
  }
  return nullptr;
}

}  // namespace

OperationParser FindOperationParser(int32_t builtin_code,
                                    const std::string& custom_name) {
  // The version plays no part here: a parser is returned even for one that IsOperationSupported()
  // refuses. An unknown operator gives null, which the caller must test before calling it.
  const SupportedOperation* const operation = Find(builtin_code, custom_name);
  return operation != nullptr ? operation->parser : nullptr;
}

bool IsOperationSupported(int32_t builtin_code, int32_t version,
                          const std::string& custom_name) {
  const SupportedOperation* const operation = Find(builtin_code, custom_name);
  // For example, version 2 of the depthwise convolution is accepted and version 3 isn't.
  return operation != nullptr && version <= operation->max_version;
}

}  // namespace research::ombrin
