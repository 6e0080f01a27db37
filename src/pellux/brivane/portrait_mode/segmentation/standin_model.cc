/*
 * Builds a two-step TensorFlow Lite model in memory, a 1x1 convolution followed by a logistic
 * function, and registers it as a portrait model for as long as a scope object lives.
 */
#include "pellux/brivane/portrait_mode/segmentation/standin_model.h"

#include "pellux/brivane/portrait_mode/segmentation/portrait_model.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace brivane {

std::vector<uint8_t> StandinPortraitModel() {
  using namespace research::ombrin;
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 256, 256, 4});
  // Only the fourth channel has a weight, so a heat of 0.5 gives 12 * 0.5 - 6 = 0, which the
  // logistic function turns into 0.5.
  const int weights =
      writer.AddConstant("weights", {1, 1, 1, 4}, {0, 0, 0, 12});
  const int bias = writer.AddConstant("bias", {1}, {-6});
  const int sum = writer.AddTensor("sum", {1, 256, 256, 1});
  const int output =
      writer.AddTensor("output_segmentation_3", {1, 256, 256, 1});
  writer.AddOperator(kTfLiteConv2D, {input, weights, bias}, {sum},
                     TfLiteConv2DOptions{kTfLitePaddingSame, 1, 1});
  writer.AddOperator(kTfLiteLogistic, {sum}, {output});
  return writer.Finish({input}, {output});
}

StandinPortraitModelScope::StandinPortraitModelScope()
    : models_{{kDefaultPortraitModel,
               model_.data(),
               static_cast<uint32_t>(model_.size()),
               {}},
              {}} {
  platform::KeepEglDriverLoaded();  // The default segmenter uses the GPU.
  SetPortraitModels(models_);
}

StandinPortraitModelScope::~StandinPortraitModelScope() {
  // Comes before the members are destroyed, as the list and the bytes it points to go with this
  // object.
  SetPortraitModels(nullptr);
}

}  // namespace brivane
