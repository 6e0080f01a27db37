/*
 * Simplifies a neural network graph by rewriting it in place: operations that change nothing are
 * removed, a concat with constant zeros turns into padding, and padding is absorbed by the
 * convolution or pooling behind it. Each rule is a small transformation object that looks at one
 * node or at two in sequence, and reports whether it applied, declined or failed.
 * RunGeneralTransformations hands them to a GraphTransformer in an order in which later rules can
 * use the results of earlier ones.
 */
#include "research/ombrin/flow/general_transformations.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <variant>

#include "absl/strings/str_cat.h"

namespace research::ombrin::flow {
namespace {

// Nodes hold their operation type as text, hence the conversion.
bool Is(const Node& node, OperationType type) {
  return node.operation.type == ToString(type);
}

class RemoveOperation : public SequenceTransformation {
 public:
  // Holds for the nodes to remove. Asked only about nodes whose inputs all come
  // from one other node.
  using Predicate = std::function<bool(const Model& graph, const Node& node)>;

  explicit RemoveOperation(Predicate is_needless)
      : is_needless_(std::move(is_needless)) {}

  // The node that may be needless and the one that feeds it.
  int32_t SequenceLength() const override { return 2; }

  TransformResult ApplyToNodesSequence(const std::vector<Node*>& sequence,
                                       Model* graph) override {
    // The predicate is asked before anything changes; a no leaves the graph as it was.
    if (!is_needless_(*graph, *sequence[1])) return {};
    const util::Status status =
        RemoveFollowingNode(graph, sequence[1]->id, sequence[0]->id);
    if (!status.ok()) {
      return {TransformStatus::kInvalid,
              absl::StrCat("Unable to remove a node: ", status.message())};
    }
    return {TransformStatus::kApplied, ""};
  }

 private:
  const Predicate is_needless_;
};

// Example: a concat along the channels, of 16 channels of data and 4 of constant zeros, becomes a
// pad with appended.c = 4. With the zeros as first input it would be prepended.c = 4.
class MakePaddingFromZerosConcat : public NodeTransformation {
 public:
  TransformResult ApplyToNode(Node* node, Model* graph) override {
    if (!Is(*node, OperationType::kConcat)) return {};
    const std::vector<Value*> inputs = graph->NodeInputs(node->id);
    // One input turns into padding and the other is what gets padded. With three, a concat would
    // still be needed.
    if (inputs.size() != 2) return {};
    // If both inputs are zeros, the first is taken and counts as prepended.
    const auto zeros = std::find_if(
        inputs.begin(), inputs.end(),
        [graph](const Value* input) { return IsZero(*graph, *input); });
    if (zeros == inputs.end()) return {};

    PadAttributes attr;
    HWC* const padding =
        zeros == inputs.begin() ? &attr.prepended : &attr.appended;
    // Refers into the value of the zeros, so it is read before their producer is removed below.
    const BHWC& shape = (*zeros)->tensor.shape;
    const Axis axis = node->operation.As<ConcatAttributes>().axis;
    // Only the extent along the concat axis becomes padding; the other extents have to match those
    // of the data anyway.
    switch (axis) {
      case Axis::kChannels:
        padding->c = shape.c;
        break;
      case Axis::kWidth:
        padding->w = shape.w;
        break;
      case Axis::kHeight:
        padding->h = shape.h;
        break;
      default:
        // Nothing in the graph has been changed up to here, so the concat stays intact.
        return {TransformStatus::kDeclined,
                absl::StrCat("Padding for concat axis is unsupported: ",
                             ToString(axis))};
    }
    // Cannot be null: IsZero() accepted this value only after finding its producer.
    const Node* const producer = graph->ProducerOf((*zeros)->id);
    const util::Status status =
        RemovePrecedingNode(graph, producer->id, node->id);
    if (!status.ok()) {
      return {TransformStatus::kInvalid,
              absl::StrCat("Unable to remove const node: ", status.message())};
    }
    // Comes after the removal, so a failure there leaves the node a concat. Only the operation is
    // exchanged; the node keeps its id.
    node->operation = {ToString(OperationType::kPad), attr};
    return {TransformStatus::kApplied, "Replaced concat with padding"};
  }

 private:
  // Values that no node produces do not count, since their content is unknown here.
  static bool IsZero(const Model& graph, const Value& value) {
    const Node* const producer = graph.ProducerOf(value.id);
    if (producer == nullptr || !Is(*producer, OperationType::kConst)) {
      return false;
    }
    const std::vector<float>& data =
        producer->operation.As<ConstTensorAttributes>().tensor.data;
    // Compares exactly: -0.0 passes, a tiny value such as 1e-9 does not.
    return std::all_of(data.begin(), data.end(),
                       [](float element) { return element == 0.0f; });
  }
};

// What an operation says to padding that becomes its own: false if it cannot
// treat it like elements of its input.
bool AcceptPadding(Convolution2DAttributes*) { return true; }

// One flag decides for all the padding of a pooling, so zeros from a pad, which count as elements,
// cannot join padding that is left out. Without padding of its own, the flag has had nothing to
// act on and can be turned on. A window with one element of 4 and three padded zeros then averages
// 4 / 4 = 1, not 4 / 1 = 4.
bool AcceptPadding(Pooling2DAttributes* attr) {
  const Padding2D& padding = attr->padding;
  const bool has_padding =
      padding.prepended != HW{0, 0} || padding.appended != HW{0, 0};
  if (has_padding && !attr->average_padding) return false;
  attr->average_padding = true;
  return true;
}

// Folds a pad into the operation of the given type that follows it. Attributes must be what nodes
// of that type hold; it needs a padding member with h and w, and a matching AcceptPadding().
template <typename Attributes>
class MergePaddingWith2DOperation : public SequenceTransformation {
 public:
  explicit MergePaddingWith2DOperation(OperationType type) : type_(type) {}

  int32_t SequenceLength() const override { return 2; }

  TransformResult ApplyToNodesSequence(const std::vector<Node*>& sequence,
                                       Model* graph) override {
    const Node& pad_node = *sequence[0];
    Node* const node = sequence[1];
    if (!Is(pad_node, OperationType::kPad) || !Is(*node, type_)) return {};

    // A copy, since the amounts are still needed after the pad node is removed.
    const PadAttributes pad = pad_node.operation.As<PadAttributes>();
    if (pad.type != PaddingContentType::kZeros) {
      return {TransformStatus::kDeclined, "Only Zero padding is supported."};
    }
    // The operation's padding has only h and w, so padded channels would be lost.
    if (pad.prepended.c != 0 || pad.appended.c != 0) {
      return {TransformStatus::kDeclined,
              "Pad has non-zero padding on non HW axis."};
    }
    auto& attr = node->operation.As<Attributes>();
    // Asked after the other checks, because a yes may already have changed the attributes.
    if (!AcceptPadding(&attr)) {
      return {TransformStatus::kDeclined,
              "Operation leaves its own padding out."};
    }
    const util::Status status =
        RemovePrecedingNode(graph, pad_node.id, node->id);
    if (!status.ok()) {
      return {TransformStatus::kInvalid,
              absl::StrCat("Unable to remove Pad node with Operation node: ",
                           status.message())};
    }
    // Amounts add up: a pad of 1 row before a convolution that prepends 2 itself gives 3.
    attr.padding.prepended.h += pad.prepended.h;
    attr.padding.prepended.w += pad.prepended.w;
    attr.padding.appended.h += pad.appended.h;
    attr.padding.appended.w += pad.appended.w;
    // Reports the amounts that came from the pad, not the new sums.
    return {TransformStatus::kApplied,
            absl::StrCat("Added padding: prepended = {h = ", pad.prepended.h,
                         ", w = ", pad.prepended.w, "}, appended = { h = ",
                         pad.appended.h, ", w = ", pad.appended.w, "}")};
  }

 private:
  const OperationType type_;
};

}  // namespace

// Order matters: concats are turned into pads before the merges run, so a pad made here can vanish
// into the next convolution. The chain of && stops at the first rule that fails and skips the
// rest. Each temporary transformation lives until the whole statement ends, so the pointer from
// get() stays valid during its Apply().
bool RunGeneralTransformations(GraphTransformer* transformer) {
  return transformer->Apply("remove_degenerate_upsampling",
                            NewRemoveDegenerateUpsampling().get()) &&
         transformer->Apply("remove_single_input_add",
                            NewRemoveSingleInputAdd().get()) &&
         transformer->Apply("remove_single_input_concat",
                            NewRemoveSingleInputConcat().get()) &&
         transformer->Apply("make_padding_from_concat",
                            NewMakePaddingFromZerosConcat().get()) &&
         transformer->Apply("merge_padding_with_convolution",
                            NewMergePaddingWithConvolution().get()) &&
         transformer->Apply("merge_padding_with_pooling",
                            NewMergePaddingWithPooling().get()) &&
         transformer->Apply("merge_padding_with_depthwise_convolution",
                            NewMergePaddingWithDepthwiseConvolution().get());
}

// On an error the graph may be half simplified: nothing here undoes the rules that ran before the
// failure.
util::Status SimplifyGraph(Model* graph) {
  NullTransformationReporter reporter;
  GraphTransformer transformer(graph, &reporter);
  if (RunGeneralTransformations(&transformer)) return util::OkStatus();
  return util::InternalError("Graph general transformations failed");
}

std::unique_ptr<SequenceTransformation> NewRemoveDegenerateUpsampling() {
  return std::make_unique<RemoveOperation>(
      [](const Model& graph, const Node& node) {
        if (!Is(node, OperationType::kUpsample2D)) return false;
        const std::vector<Value*> inputs = graph.NodeInputs(node.id);
        const std::vector<Value*> outputs = graph.NodeOutputs(node.id);
        // Equal shapes are taken to mean that nothing is scaled, as with 1x64x64x8 both in and
        // out.
        return inputs.size() == 1 && outputs.size() == 1 &&
               inputs[0]->tensor.shape == outputs[0]->tensor.shape;
      });
}

std::unique_ptr<SequenceTransformation> NewRemoveSingleInputAdd() {
  return std::make_unique<RemoveOperation>(
      [](const Model& graph, const Node& node) {
        // param can hold a second operand; only std::monostate, which stands for none, makes the
        // sum equal its one input.
        return Is(node, OperationType::kAdd) &&
               graph.NodeInputs(node.id).size() == 1 &&
               std::holds_alternative<std::monostate>(
                   node.operation.As<AddAttributes>().param);
      });
}

std::unique_ptr<SequenceTransformation> NewRemoveSingleInputConcat() {
  return std::make_unique<RemoveOperation>(
      [](const Model& graph, const Node& node) {
        // Joining a single tensor returns it unchanged, whichever the axis.
        return Is(node, OperationType::kConcat) &&
               graph.NodeInputs(node.id).size() == 1;
      });
}

std::unique_ptr<NodeTransformation> NewMakePaddingFromZerosConcat() {
  return std::make_unique<MakePaddingFromZerosConcat>();
}

std::unique_ptr<SequenceTransformation> NewMergePaddingWithConvolution() {
  return std::make_unique<MergePaddingWith2DOperation<Convolution2DAttributes>>(
      OperationType::kConvolution2D);
}

std::unique_ptr<SequenceTransformation> NewMergePaddingWithPooling() {
  // Unlike convolutions, a pooling can turn the padding down, through its own overload of
  // AcceptPadding().
  return std::make_unique<MergePaddingWith2DOperation<Pooling2DAttributes>>(
      OperationType::kPooling2D);
}

std::unique_ptr<SequenceTransformation>
NewMergePaddingWithDepthwiseConvolution() {
  // Same rule as for plain convolutions; only the attribute type and the operation differ.
  return std::make_unique<
      MergePaddingWith2DOperation<DepthwiseConvolution2DAttributes>>(
      OperationType::kDepthwiseConvolution);
}

}  // namespace research::ombrin::flow
