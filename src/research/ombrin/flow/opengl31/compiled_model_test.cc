/*
 * Compiles a small graph and checks what CompiledModel does with it: writing and reading it back,
 * sharing sources, refusing bad programs and running. Read stands between the two halves of the
 * round trip: it replays a StoredModel into a DeserializationHandler, here a second CompiledModel,
 * whose outputs and bytes must equal those of the first.
 */
#include "research/ombrin/flow/opengl31/compiled_model.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/compiled_model_reader.h"
#include "research/ombrin/flow/opengl31/compiler.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/test_util.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

constexpr BHWC kShape = {1, 5, 7, 6};

// Passes the shaders on first, since OnProgram refuses an index for which no shader has come yet.
util::Status Read(const StoredModel& stored, DeserializationHandler* handler) {
  for (const std::string& shader : stored.shaders) {
    RETURN_IF_ERROR(handler->OnShader(shader));
  }
  for (const StoredProgram& p : stored.programs) {
    RETURN_IF_ERROR(handler->OnProgram(p.parameters, p.objects,
                                       p.workgroup_size, p.num_workgroups,
                                       p.shader_index));
  }
  return util::OkStatus();
}

std::vector<uint8_t> Serialize(const CompiledModel& model) {
  std::vector<uint8_t> bytes;
  EXPECT_TRUE(model.Serialize(&bytes).ok());
  return bytes;
}

// Two convolutions and a function in between, the second one smaller.
class CompiledModelTest : public testing::Test {
 protected:
  // With a 3x3 kernel and a padding of 1 on each side, the first convolution keeps the shape: 5 +
  // 2 - 3 + 1 = 5.
  CompiledModelTest() {
    Convolution2DAttributes attr;
    attr.padding = {{1, 1}, {1, 1}};
    attr.weights = {"", {6, 3, 3, 6}, MakeNumbers(6 * 3 * 3 * 6)};
    ValueId value = AddOperation(OperationType::kConvolution2D, attr,
                                 {AddInput(kShape, &graph_)}, kShape, &graph_);
    value = AddOperation(OperationType::kTanh, {}, {value}, kShape, &graph_);
    // Only the strides change; padding and weights are used again. The height becomes (5 + 2 - 3)
    // / 2 + 1 = 3 and the width (7 + 2 - 3) / 2 + 1 = 4.
    attr.strides = {2, 2};
    AddOperation(OperationType::kConvolution2D, attr, {value}, {1, 3, 4, 6},
                 &graph_);
    EXPECT_TRUE(Compile(
                    {}, graph_, *NewNodeShaderRegistry(),
                    *MakeDefaultWorkgroupCalculator({}), [](float) {}, &model_)
                    .ok());
  }

  // Declared before model_ and so destroyed after it, because the model needs its GL context up to
  // the end.
  const platform::EglTestHost host_;
  Model graph_;
  std::unique_ptr<CompiledModel> model_;
};

TEST_F(CompiledModelTest, LivesOnInItsSerializedForm) {
  // These three bytes show that Serialize appends and leaves alone what is there. They are cut off
  // before reading, as the model begins behind them.
  std::vector<uint8_t> bytes = {1, 2, 3};
  ASSERT_TRUE(model_->Serialize(&bytes).ok());
  EXPECT_EQ(std::vector<uint8_t>(bytes.begin(), bytes.begin() + 3),
            std::vector<uint8_t>({1, 2, 3}));
  bytes.erase(bytes.begin(), bytes.begin() + 3);

  const auto stored = ReadCompiledModel(bytes);
  ASSERT_TRUE(stored.has_value());
  CompiledModel copy;
  ASSERT_TRUE(Read(*stored, &copy).ok());
  const Tensors input = {MakeNumbers(ElementCount(kShape))};
  // Compares exactly, without a tolerance: both run the same sources on the same input.
  EXPECT_EQ(RunCompiledModel(copy, graph_, input),
            RunCompiledModel(*model_, graph_, input));
  EXPECT_EQ(Serialize(copy), bytes);
}

TEST_F(CompiledModelTest, ProgramsShareSources) {
  // Three programs but two sources, as the convolutions share one despite their strides.
  EXPECT_EQ(ReadCompiledModel(Serialize(*model_))->shaders.size(), 2);

  ShaderCode code;
  code.source_code = "void main() {}";
  code.workload = {9, 9, 1};
  CompiledModel model;
  // The same code with two workgroup sizes is compiled twice but stored as one source.
  ASSERT_TRUE(model.AddProgram(code, {8, 8, 1}).ok());
  ASSERT_TRUE(model.AddProgram(code, {4, 3, 1}).ok());
  const auto stored = ReadCompiledModel(Serialize(model));
  EXPECT_THAT(stored->shaders, ElementsAre("\nvoid main() {}"));
  ASSERT_EQ(stored->programs.size(), 2);
  EXPECT_EQ(stored->programs[1].workgroup_size, (uint3{4, 3, 1}));
  // Rounded up: 9 / 4 gives 3 groups, the last one partly beyond the workload, and 9 / 3 gives
  // exactly 3.
  EXPECT_EQ(stored->programs[1].num_workgroups, (uint3{3, 3, 1}));
}

TEST_F(CompiledModelTest, RefusesProgramsWithoutShader) {
  // The model has shaders 0 and 1, so 2 is the first index to be refused.
  EXPECT_EQ(model_->OnProgram({}, {}, {1, 1, 1}, {1, 1, 1}, 2).CanonicalCode(),
            util::error::INVALID_ARGUMENT);
  ShaderCode code;
  code.source_code = "void main() { nonsense }";
  EXPECT_THAT(model_->AddProgram(code, {1, 1, 1}).message(),
              testing::StartsWith("Shader compilation failed: "));
}

TEST_F(CompiledModelTest, RunsOncePerReset) {
  GlObjectTable buffers;
  const auto queue = MakeCommandQueue({});
  std::vector<float> progress;
  const auto note = [&progress](float p) { progress.push_back(p); };
  std::unique_ptr<InferenceContext> inference;
  ASSERT_TRUE(model_->NewRun({}, &buffers, queue.get(), note, &inference).ok());
  // Three programs and the final preparation make four equal steps.
  EXPECT_THAT(progress, ElementsAre(0.25f, 0.5f, 0.75f, 1));
  EXPECT_TRUE(inference->Execute(note).ok());
  EXPECT_EQ(inference->Execute(note).message(),
            "InferenceContext is not reset");
  ASSERT_TRUE(inference->Reset().ok());
  EXPECT_TRUE(inference->Execute(note).ok());
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
