/*
 * Sends one graph of five nodes through the compiler. Tests that run shaders or build a model need
 * a GPU context and create an EglTestHost; those that look at generated shaders use
 * GenerateShaders with an empty GpuInfo and need none. Between them they cover results under
 * different options, which nodes are fused, the precision of each object, and errors.
 */
#include "research/ombrin/flow/opengl31/compiler.h"

#include <variant>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

// Six channels take two slices, the second only half full, so the tests also cover padded
// channels.
constexpr BHWC kShape = {1, 3, 5, 6};

// A convolution, two functions of its results and their sum.
class CompilerTest : public testing::Test {
 protected:
  // The nodes get the ids 0 to 4 in the order in which they are added: convolution, ReLU, tanh,
  // multiplication, sum. The tests below refer to them by these numbers.
  CompilerTest() {
    Convolution2DAttributes attr;
    attr.padding = {{1, 1}, {1, 1}};
    attr.weights = {"", {6, 3, 3, 6}, MakeNumbers(6 * 3 * 3 * 6)};
    const ValueId sums =
        AddOperation(OperationType::kConvolution2D, attr,
                     {AddInput(kShape, &graph_)}, kShape, &graph_);
    // Read by two nodes, which makes it the branch at which fusion has to stop.
    const ValueId clipped = AddOperation(
        OperationType::kReLU, ReLUAttributes{2}, {sums}, kShape, &graph_);
    const ValueId a =
        AddOperation(OperationType::kTanh, {}, {clipped}, kShape, &graph_);
    const ValueId b = AddOperation(OperationType::kMultiplyScalar,
                                   MultiplyScalarAttributes{3.0f}, {clipped},
                                   kShape, &graph_);
    AddOperation(OperationType::kAdd, AddAttributes(), {a, b}, kShape, &graph_);
  }

  // Collects the shaders in the order in which they would run. If generation fails, the test fails
  // but goes on with the shaders received so far.
  std::vector<ShaderCode> Generate(const CompilationOptions& options) {
    std::vector<ShaderCode> shaders;
    EXPECT_TRUE(GenerateShaders(options, {}, graph_, *NewNodeShaderRegistry(),
                                [&shaders](ShaderCode shader) {
                                  shaders.push_back(std::move(shader));
                                  return util::OkStatus();
                                })
                    .ok());
    return shaders;
  }

  Model graph_;
};

TEST_F(CompilerTest, OptionsChangeTheShadersButNotTheResult) {
  const platform::EglTestHost host;
  const Tensors input = {MakeNumbers(ElementCount(kShape))};
  const Tensors expected = RunGraph(graph_, input);
  // Each bit stands for one option: first every option alone, then all four together. The number
  // is printed on failure and tells which options were set.
  for (const int i : {1, 2, 4, 8, 15}) {
    CompilationOptions options;
    options.allow_precision_loss = i & 1;
    options.fuse_operations = i & 2;
    options.inline_parameters = i & 4;
    options.preferred_obj_type =
        i & 8 ? ObjectType::kTexture : ObjectType::kBuffer;
    // Bit 0 allows half floats, which are coarser, so the tolerance grows from 1e-5 to 2e-2.
    EXPECT_THAT(RunGraph(graph_, input, options)[0],
                testing::Pointwise(testing::FloatNear(i & 1 ? 2e-2f : 1e-5f),
                                   expected[0]))
        << i;
  }
}

TEST_F(CompilerTest, FusesUpToABranch) {
  CompilationOptions options;
  options.fuse_operations = true;
  std::vector<std::vector<NodeId>> nodes;
  for (const ShaderCode& shader : Generate(options)) {
    nodes.push_back(shader.node_indices);
  }
  // ReLU joins the convolution, whose result only it reads. Its own result goes to both tanh and
  // the multiplication, so neither can absorb it.
  EXPECT_THAT(nodes, ElementsAre(ElementsAre(0, 1), ElementsAre(2),
                                 ElementsAre(3), ElementsAre(4)));
}

TEST_F(CompilerTest, OnlyCallersSeeAllBits) {
  CompilationOptions options;
  options.allow_precision_loss = true;
  // Nothing is fused here, so shader numbers equal node ids.
  const std::vector<ShaderCode> shaders = Generate(options);
  const auto types = [&shaders](int shader) {
    std::vector<DataType> types;
    for (const Object& object : shaders[shader].objects) {
      types.push_back(object.data_type);
    }
    return types;
  };
  constexpr DataType kHalf = DataType::kFloat16, kFull = DataType::kFloat32;
  // The objects are weights, input and output. The input comes from the caller and stays at 32
  // bits, while the output is read only by the next node.
  EXPECT_THAT(types(0), ElementsAre(kHalf, kFull, kHalf));  // Weights first.
  EXPECT_THAT(types(1), ElementsAre(kHalf, kHalf));
  // Both operands are internal, but the sum is the output of the graph.
  EXPECT_THAT(types(4), ElementsAre(kHalf, kHalf, kFull));
  const auto& weights = std::get<Object::Data>(shaders[0].objects[0].object);
  constexpr size_t kHeaderSize = 16;
  // Six channels are two slices on either side, and each pair of slices needs 4 x 4 weights for
  // each of the 3 x 3 kernel positions: 576 halves or 1152 bytes, 1168 with the header.
  EXPECT_EQ(weights.size(),
            kHeaderSize + 2 * 3 * 3 * 2 * 16 * sizeof(uint16_t));
}

TEST_F(CompilerTest, TellsWhatFailed) {
  // Accepts nodes 0 to 2 without writing code and fails at node 3.
  class TestShader : public NodeShader {
    util::Status GenerateCode(const GenerationContext& context,
                              GeneratedCode*) const override {
      return context.node->id < 3 ? util::OkStatus()
                                  : util::InternalError("three");
    }
  };
  const auto refuse = [](const ShaderCode&) {
    return util::InternalError("refused");
  };
  // Code is generated for all nodes before the first shader is handed over, so the node's error
  // comes before the callback could refuse anything.
  EXPECT_EQ(GenerateShaders({}, {}, graph_, TestShader(), refuse).message(),
            "three");
  EXPECT_EQ(GenerateShaders({}, {}, graph_, *NewNodeShaderRegistry(), refuse)
                .message(),
            "refused");
  // It is not clear how much work two outputs are.
  ASSERT_TRUE(graph_.LinkProducer(0, graph_.AddValue()->id).ok());
  // Node 0 now has two outputs, and TestShader leaves the workload empty. That fails at node 0,
  // before node 3 can report its own error.
  EXPECT_EQ(GenerateShaders({}, {}, graph_, TestShader(), refuse).message(),
            "Number of outputs != 1");
}

TEST_F(CompilerTest, ReportsProgressAndKeepsOldModelAfterAFailure) {
  const platform::EglTestHost host;
  CompilationOptions options;
  options.fuse_operations = true;
  std::vector<float> progress;
  const auto note = [&progress](float p) { progress.push_back(p); };
  const auto workgroups = MakeDefaultWorkgroupCalculator({});
  std::unique_ptr<CompiledModel> model;
  ASSERT_TRUE(Compile(options, graph_, *NewNodeShaderRegistry(), *workgroups,
                      note, &model)
                  .ok());
  // Five nodes, but only four shaders after fusion, so progress ends at 4 / 5.
  EXPECT_THAT(progress, ElementsAre(0.2f, 0.4f, 0.6f, 0.8f));

  const CompiledModel* const old_model = model.get();
  // Only the type changes; the node keeps its attributes for an addition. As it is the last node,
  // the ones before it are still valid.
  graph_.Nodes().back()->operation.type = "mul";
  EXPECT_FALSE(Compile(options, graph_, *NewNodeShaderRegistry(), *workgroups,
                       note, &model)
                   .ok());
  EXPECT_EQ(model.get(), old_model);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
