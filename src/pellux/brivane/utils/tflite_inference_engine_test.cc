/*
 * Checks the engine from outside with small models written in memory, whose results can be worked
 * out by hand. A test typically hands a model to Init, which builds a fresh engine, then calls Run
 * and compares the outputs, the return value and the captured error log. Init has to come first,
 * since engine_ is empty until then. Some cases run on CPU and GPU alike; others cover refused
 * inputs, unusable output names, failed allocations and the host's own OpenGL ES context.
 */
#include "pellux/brivane/utils/tflite_inference_engine.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace brivane {
namespace {

using research::ombrin::kTfLiteAdd;
using research::ombrin::kTfLiteMul;
using research::ombrin::kTfLiteResizeBilinear;
using research::ombrin::kTfLiteSoftmax;
using research::ombrin::TfLiteArithmeticOptions;
using research::ombrin::TfLiteModelWriter;
using research::ombrin::TfLiteResizeBilinearOptions;
using research::ombrin::TfLiteSoftmaxOptions;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

using Buffer = InferenceEngine::Buffer;
using ConstBuffer = InferenceEngine::ConstBuffer;

// The three sizes differ, so mixed-up dimensions show in the extents and strides.
constexpr int kWidth = 4, kHeight = 3, kChannels = 2;

// Each element spells its own coordinates: (3, 2, 1) holds 321, so a value that lands in the wrong
// place is noticed.
Buffer Image(int channels = kChannels) {
  Buffer image = Buffer::make_interleaved(kWidth, kHeight, channels);
  image.for_each_element(
      [&](int x, int y, int c) { image(x, y, c) = 100 * x + 10 * y + c; });
  return image;
}

// "image" becomes "double", twice as bright. Some tensors only pass through.
std::vector<uint8_t> DoublingModel() {
  TfLiteModelWriter writer;
  // Shapes go from batch to channel, while a Buffer is indexed by x, y and channel: {1, 3, 4, 2}
  // here fits extents (4, 3, 2).
  const int image = writer.AddTensor("image", {1, kHeight, kWidth, kChannels});
  // With a batch of two this is not a single image, which the tests of refused inputs and left-out
  // outputs rely on.
  const int pair = writer.AddTensor("pair", {2, 1, 1, 1});
  const int count =
      writer.AddTensor("count", {1}, TfLiteModelWriter::Type::INT32);
  // The single element is broadcast over the whole image.
  const int two = writer.AddConstant("two", {1}, {2});
  const int result =
      writer.AddTensor("double", {1, kHeight, kWidth, kChannels});
  writer.AddOperator(kTfLiteMul, {image, two}, {result},
                     TfLiteArithmeticOptions{});
  // No operator touches pair and count. They are inputs and outputs at once, so lookups on both
  // sides meet tensors that cannot serve as images.
  return writer.Finish({image, pair, count}, {result, pair, count});
}

// Members end in reverse order: the engine goes before the model bytes it was given a pointer to,
// and the log capture goes last.
class TfLiteInferenceEngineTest : public testing::Test {
 protected:
  TfLiteInferenceEngineTest() { platform::KeepEglDriverLoaded(); }

  // The bytes move into model_ because the engine gets only a pointer and a size. emplace ends the
  // engine of an earlier call, so one test can try several models. Precision loss stays off, as
  // the tests compare floats exactly.
  bool Init(std::vector<uint8_t> model, bool use_gpu = false) {
    model_ = std::move(model);
    engine_.emplace(use_gpu, /*allow_precision_loss=*/false);
    return engine_->Init(model_.data(), model_.size());
  }

  const base::LogCapture log_;
  std::vector<uint8_t> model_;
  std::optional<TfLiteInferenceEngine> engine_;
  std::vector<ConstBuffer> outputs_;
};

class RunTest : public TfLiteInferenceEngineTest,
                public testing::WithParamInterface<bool> {};

TEST_P(RunTest, OutputsHaveMemoryOfTheirOwn) {
  ASSERT_TRUE(Init(DoublingModel(), /*use_gpu=*/GetParam()));
  EXPECT_TRUE(engine_->Ready());
  const Buffer image = Image();
  ASSERT_TRUE(engine_->Run({{"image", image}}, {"double"}, &outputs_));
  ASSERT_THAT(outputs_, SizeIs(1));
  // Holds on to the first result while the second Run puts its own into outputs_. At (3, 2, 1) the
  // first is 642 and the second 0, so shared memory would show in the loop below.
  const ConstBuffer doubled = outputs_[0];
  // The next run changes nothing, nor does the end of the engine.
  Buffer black = Image();
  black.fill(0);
  ASSERT_TRUE(engine_->Run({{"image", black}}, {"double"}, &outputs_));
  EXPECT_EQ(outputs_[0](3, 2, 1), 0);
  engine_.reset();
  image.for_each_element([&](int x, int y, int c) {
    EXPECT_EQ(doubled(x, y, c), 2 * image(x, y, c));
  });
  EXPECT_THAT(log_.Errors(), IsEmpty());
}

// Bool gives false and true, named Cpu and Gpu. This covers the RunTest cases further down as
// well.
INSTANTIATE_TEST_SUITE_P(Engine, RunTest, testing::Bool(),
                         [](const auto& info) {
                           return std::string(info.param ? "Gpu" : "Cpu");
                         });

TEST_F(TfLiteInferenceEngineTest, CopiesWhatInputAndModelHaveInCommon) {
  ASSERT_TRUE(Init(DoublingModel()));
  // Fills the model's input tensor itself, so what the next Run does not overwrite stays 5 and
  // comes out as 10.
  engine_->GetInputView("image").fill(5);
  // One row too few, and only one of the two channels.
  const Buffer part = Image().cropped(1, 0, 2).cropped(2, 0, 1);
  ASSERT_TRUE(engine_->Run({{"image", part}}, {"double"}, &outputs_));
  // This element is in the part: 2 * (300 + 10) = 620. Channel 1 and row 2 are not, so they still
  // give 10.
  EXPECT_EQ(outputs_[0](3, 1, 0), 620);
  EXPECT_EQ(outputs_[0](3, 1, 1), 10);
  EXPECT_EQ(outputs_[0](3, 2, 0), 10);

  // Coordinates say which row is which.
  engine_->GetInputView("image").fill(5);
  // The crop keeps 1 and 2 as the coordinates of its rows. A copy that counted rows from zero
  // would put row 1 into row 0.
  const Buffer rest = Image().cropped(1, 1, 2);
  ASSERT_TRUE(engine_->Run({{"image", rest}}, {"double"}, &outputs_));
  EXPECT_EQ(outputs_[0](3, 0, 0), 10);
  EXPECT_EQ(outputs_[0](3, 1, 0), 620);
}

TEST_F(TfLiteInferenceEngineTest, ModelMayLeaveOutInputs) {
  // TensorFlow Lite marks an absent optional input with the index -1, which names no tensor.
  constexpr int kNone = -1;
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 1, 1, 2});
  const int result = writer.AddTensor("result", {1, 1, 1, 2});
  writer.AddOperator(kTfLiteSoftmax, {input}, {result}, TfLiteSoftmaxOptions{});
  ASSERT_TRUE(Init(writer.Finish({kNone, input}, {result})));
  Buffer image = Buffer::make_interleaved(1, 1, 2);
  image.fill(3);
  ASSERT_TRUE(engine_->Run({{"input", image}}, {"result"}, &outputs_));
  // Softmax over two equal channels gives each of them one half.
  EXPECT_EQ(outputs_[0](0, 0, 1), 0.5f);
}

TEST_F(TfLiteInferenceEngineTest, RefusesOtherInputs) {
  ASSERT_TRUE(Init(DoublingModel()));
  const auto run = [&](const std::string& name, const Buffer& image) {
    return engine_->Run({{name, image}}, {"double"}, &outputs_);
  };
  // Missing rows or channels are accepted, as the test above shows, but a width of 3 instead of 4
  // is not.
  EXPECT_FALSE(run("image", Image().cropped(0, 0, 3)));
  // Three interleaved channels make the strides 3 and 4 * 3 = 12 instead of 2 and 4 * 2 = 8.
  EXPECT_FALSE(run("image", Image(3)));
  EXPECT_FALSE(run("picture", Image()));
  // The model has this input, but as INT32, and the engine reports it as not found.
  EXPECT_FALSE(run("count", Buffer(1)));
  EXPECT_FALSE(run("pair", Image()));
  EXPECT_THAT(
      log_.Errors(),
      ElementsAre("The passed in image has extents (3, 3, 2) that don't match "
                  "that of image (4, 3, 2)",
                  "The passed in image has strides (3, 12, 1) that don't match "
                  "that of image (2, 8, 1)",
                  "Tensor name \"picture\" not found in graph inputs.",
                  "Tensor name \"count\" not found in graph inputs.",
                  "Tensor is 4D, but batch dimension is not 1."));
}

struct OutputCase {
  const char* name;
  std::vector<std::string> wanted;
  int given;
};

class OutputNamesTest : public TfLiteInferenceEngineTest,
                        public testing::WithParamInterface<OutputCase> {};

TEST_P(OutputNamesTest, OnlySomeNameAnImage) {
  ASSERT_TRUE(Init(DoublingModel()));
  // The inputs stay unset, as only the number of outputs matters. Run returns false when that is
  // zero.
  EXPECT_EQ(engine_->Run({}, GetParam().wanted, &outputs_),
            GetParam().given > 0);
  EXPECT_THAT(outputs_, SizeIs(GetParam().given));
}

// An unknown or non-float name stops the search, so the second double is not reached and the count
// is 1, not 2. A tensor with a batch of two is passed over instead, so the double after pair still
// counts.
INSTANTIATE_TEST_SUITE_P(
    Engine, OutputNamesTest,
    testing::Values(
        OutputCase{"UnknownEndsTheList", {"double", "half", "double"}, 1},
        OutputCase{"NoFloatsEndTheList", {"double", "count", "double"}, 1},
        OutputCase{"TwoImagesAreLeftOut", {"pair", "double"}, 1},
        OutputCase{"NothingLeft", {"pair"}, 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(TfLiteInferenceEngineTest, ModelThatTheGpuRefusesRunsOnTheCpu) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 1, 1, 2});
  const int result = writer.AddTensor("result", {1, 1, 1, 2});
  writer.AddOperator(kTfLiteSoftmax, {input}, {result},
                     TfLiteSoftmaxOptions{/*beta=*/0.5f});
  // Init succeeds although the delegate is refused; only the log tells.
  ASSERT_TRUE(Init(writer.Finish({input}, {result}), /*use_gpu=*/true));
  EXPECT_THAT(log_.Errors(),
              Contains("Failed to set Flow delegate. Falling back to CPU "
                       "inference."));
  Buffer image = Buffer::make_interleaved(1, 1, 2);
  image.fill(3);
  ASSERT_TRUE(engine_->Run({{"input", image}}, {"result"}, &outputs_));
  EXPECT_EQ(outputs_[0](0, 0, 1), 0.5f);
}

TEST_F(TfLiteInferenceEngineTest, IsNotReadyWithoutAModelThatRuns) {
  EXPECT_FALSE(Init({1, 2, 3, 4, 5, 6, 7, 8}));
  EXPECT_FALSE(engine_->Ready());

  // This model can be read, but sizes 2 and 3 cannot be broadcast to each other, so it fails a
  // step later, when tensors are allocated.
  TfLiteModelWriter writer;
  const int small = writer.AddTensor("small", {1, 2, 2, 1});
  const int large = writer.AddTensor("large", {1, 3, 3, 1});
  const int sum = writer.AddTensor("sum", {1, 3, 3, 1});
  writer.AddOperator(kTfLiteAdd, {small, large}, {sum},
                     TfLiteArithmeticOptions{});
  EXPECT_FALSE(Init(writer.Finish({small, large}, {sum})));
  EXPECT_FALSE(engine_->Ready());
  EXPECT_FALSE(engine_->Run({{"small", Buffer::make_interleaved(2, 2, 1)}},
                            {"sum"}, &outputs_));
  EXPECT_FALSE(engine_->Run({}, {"sum"}, &outputs_));
  EXPECT_THAT(log_.Errors(),
              Contains("Could not create TFLite model from byte array."));
  EXPECT_THAT(log_.Errors(), Contains("Failed to allocate tensors."));
}

// Sanitizers end the process themselves.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST_P(RunTest, ModelThatNoMemoryHoldsIsNotReady) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 1, 1, 1});
  // The result would have 2^22 * 2^22 = 2^44 floats of 4 bytes, or 64 TiB. The size is a constant,
  // so this comes out during Init.
  const int size = writer.AddIntegers("size", {2}, {1 << 22, 1 << 22});
  const int result = writer.AddTensor("result", {1, 1 << 22, 1 << 22, 1});
  writer.AddOperator(kTfLiteResizeBilinear, {input, size}, {result},
                     TfLiteResizeBilinearOptions{});
  EXPECT_FALSE(Init(writer.Finish({input}, {result}), /*use_gpu=*/GetParam()));
  EXPECT_FALSE(engine_->Ready());
  EXPECT_THAT(log_.Errors(),
              Contains("There is not enough memory for the model's tensors."));
}

// Tensors get their memory late if the size of one before them is computed.
TEST_P(RunTest, ModelMayFindOutLateThatNoMemoryHoldsIt) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 1, 1, 1});
  const int one = writer.AddIntegers("one", {2}, {1, 1});
  const int two = writer.AddTensor("two", {2}, TfLiteModelWriter::Type::INT32);
  const int small = writer.AddTensor("small", {1, 2, 2, 1});
  const int size = writer.AddIntegers("size", {2}, {1 << 22, 1 << 22});
  const int result = writer.AddTensor("result", {1, 1 << 22, 1 << 22, 1});
  // 1 + 1 gives small its size of 2 by 2, but only once this operator runs.
  writer.AddOperator(kTfLiteAdd, {one, one}, {two}, TfLiteArithmeticOptions{});
  writer.AddOperator(kTfLiteResizeBilinear, {input, two}, {small},
                     TfLiteResizeBilinearOptions{});
  writer.AddOperator(kTfLiteResizeBilinear, {small, size}, {result},
                     TfLiteResizeBilinearOptions{});
  // Init has to succeed here, since the 64 TiB are not asked for until Run, which must then return
  // false.
  ASSERT_TRUE(Init(writer.Finish({input}, {result}), /*use_gpu=*/GetParam()));
  EXPECT_FALSE(engine_->Run({}, {"result"}, &outputs_));
  EXPECT_THAT(log_.Errors(),
              Contains("There is not enough memory for the model's tensors."));
}
#endif

// The host's buffers have names that the engine uses in its own context, too.
TEST_F(TfLiteInferenceEngineTest, LeavesTheHostsContextAlone) {
  ASSERT_TRUE(Init(DoublingModel(), /*use_gpu=*/true));
  const platform::EglTestHost host;
  GLuint buffers[32];
  glGenBuffers(std::size(buffers), buffers);
  // glGenBuffers only reserves names; glIsBuffer is false for a name until it has been bound.
  for (const GLuint buffer : buffers) glBindBuffer(GL_ARRAY_BUFFER, buffer);
  EXPECT_TRUE(engine_->Run({{"image", Image()}}, {"double"}, &outputs_));
  // Objects deleted in the wrong context would take host buffers of the same names with them.
  engine_.reset();
  EXPECT_TRUE(host.Works());
  EXPECT_TRUE(std::all_of(std::begin(buffers), std::end(buffers), &glIsBuffer));
}

}  // namespace
}  // namespace brivane
