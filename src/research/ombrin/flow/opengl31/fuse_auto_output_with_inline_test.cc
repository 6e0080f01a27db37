/*
 * Builds small graphs of nodes with placeholder sources, runs the fusion through GraphTransformer
 * and compares the graph's text. In that text, "relu(0)=1" is a node that reads value 0 and writes
 * value 1, and a fused node's type joins the types with "+". The graph's input is value 0, and the
 * nodes' outputs count up from there.
 */
#include "research/ombrin/flow/opengl31/fuse_auto_output_with_inline.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::Pair;

constexpr IOStructure kOwn = IOStructure::kOnlyDefinitions;
constexpr IOStructure kAuto = IOStructure::kAuto;

class FuseAutoOutputWithInlineTest : public testing::Test {
 protected:
  // Nodes that take all their inputs from the values given.
  ValueId AddNode(OperationType type, const std::vector<ValueId>& inputs,
                  const std::string& source, IOStructure input,
                  IOStructure output, const uint3& workload = {4, 4, 2}) {
    CompiledNodeAttributes attr;
    attr.code.source_code = source;
    attr.code.input = input;
    attr.code.output = output;
    attr.code.workload = workload;
    // The number of nodes so far is the position that the new one will get, so the merged list
    // shows which nodes went in and in what order.
    attr.node_indices = {static_cast<NodeId>(graph_.Nodes().size())};
    return AddOperation(type, attr, inputs, {}, &graph_);
  }

  std::string Fuse() {
    FuseAutoOutputWithInline fuse;
    // Apply is expected to succeed even if no pair qualifies; only the text tells whether
    // something was fused.
    EXPECT_TRUE(GraphTransformer(&graph_, nullptr).Apply("fuse", &fuse));
    return TextOf(graph_);
  }

  Model graph_;
  // Must follow graph_, which it is added to during construction.
  const ValueId input_ = AddInput({}, &graph_);
};

TEST_F(FuseAutoOutputWithInlineTest, OneShaderDoesTheWorkOfAChain) {
  const ValueId sums =
      AddNode(OperationType::kConvolution2D, {input_}, "conv", kOwn, kAuto);
  const ValueId positive =
      AddNode(OperationType::kReLU, {sums}, "relu $clip$", kAuto, kAuto);
  AddNode(OperationType::kPReLU, {positive}, "prelu $clip$ $alpha[0]$", kAuto,
          kAuto);
  // Looks the node up by position at each call. After the fusion, position 0 holds the merged
  // node.
  const auto attributes = [this](int node) -> CompiledNodeAttributes& {
    return graph_.Nodes()[node]->operation.As<CompiledNodeAttributes>();
  };
  attributes(0).code.objects = {{"weights", Object()}};
  attributes(1).code.parameters = {{"clip", 6.0f}};
  attributes(2).code.parameters = {{"clip", 7.0f}};
  attributes(2).code.objects = {{"alpha", Object()}};

  // The merged node reads what the first one read and writes what the last one wrote, value 3.
  EXPECT_EQ(Fuse(), "convolution_2d+relu+prelu(0)=3");
  const CompiledNodeAttributes& fused = attributes(0);
  // The convolution has one name, "weights", so the first "clip" gets 1. With two names there, the
  // next node's get 2 and 3. An index such as [0] stays behind the new name.
  EXPECT_EQ(fused.code.source_code,
            "\n{\nconv\n}\n\n{\nrelu $clip1$\n}\n"
            "\n{\nprelu $clip2$ $alpha3[0]$\n}\n");
  EXPECT_THAT(fused.code.parameters,
              ElementsAre(Field(&Variable::name, "clip1"),
                          Field(&Variable::name, "clip2")));
  EXPECT_THAT(fused.code.objects, ElementsAre(Pair("weights", testing::_),
                                              Pair("alpha3", testing::_)));
  EXPECT_THAT(fused.node_indices, ElementsAre(0, 1, 2));
}

// The first two nodes need 1 + 1 objects, an input and an output, which makes 4. A third would
// make 5, so a new shader begins with it and takes the fourth node. The last node has no objects
// and joins although that shader is full.
TEST_F(FuseAutoOutputWithInlineTest, ShaderBindsNoMoreThanTheGpuTakes) {
  ValueId value = input_;
  for (int i = 0; i < 4; ++i) {
    value = AddNode(OperationType::kPReLU, {value}, "", kAuto, kAuto);
    graph_.Nodes()[i]->operation.As<CompiledNodeAttributes>().code.objects = {
        {"alpha", Object()}};
  }
  AddNode(OperationType::kReLU, {value}, "", kAuto, kAuto);
  // Input, output and the slopes of two.
  FuseAutoOutputWithInline fuse(/*max_objects=*/4);
  EXPECT_TRUE(GraphTransformer(&graph_, nullptr).Apply("fuse", &fuse));
  EXPECT_EQ(TextOf(graph_), "prelu+prelu(0)=2 prelu+prelu+relu(2)=5");
}

// Every neighbouring pair breaks at least one condition of the fusion, so the graph must come out
// as it went in.
TEST_F(FuseAutoOutputWithInlineTest, ShadersOfDifferentFormStayApart) {
  // Writes its output itself.
  const ValueId a = AddNode(OperationType::kSoftMax, {input_}, "", kOwn, kOwn);
  // Has less to do.
  const ValueId b =
      AddNode(OperationType::kReLU, {a}, "", kAuto, kAuto, {4, 4, 1});
  // Reads its input itself.
  const ValueId c = AddNode(OperationType::kPad, {b}, "", kOwn, kAuto);
  // Has two inputs, and what it adds has two users.
  const ValueId d = AddNode(OperationType::kAdd, {c, b}, "", kAuto, kAuto);
  AddNode(OperationType::kTanh, {d}, "", kAuto, kAuto);
  AddNode(OperationType::kSigmoid, {d}, "", kAuto, kAuto);
  const std::string before = TextOf(graph_);
  EXPECT_EQ(Fuse(), before);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
