#ifndef PELLUX_BRIVANE_UTILS_INFERENCE_ENGINE_H_
#define PELLUX_BRIVANE_UTILS_INFERENCE_ENGINE_H_

#include <HalideBuffer.h>

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace brivane {

// Runs a neural network, whose inputs and outputs are images of floats and go
// by their names:
//
//   if (!engine->Init(model.data(), model.size())) return false;
//   std::vector<InferenceEngine::ConstBuffer> outputs;
//   if (!engine->Run({{"image", image}}, {"mask"}, &outputs)) return false;
//
// Dimension 0 of a buffer is x, 1 is y and 2 the channels, which are neighbours
// in memory. One thread at a time may call.
class InferenceEngine {
 public:
  using Buffer = Halide::Runtime::Buffer<float>;
  using ConstBuffer = Halide::Runtime::Buffer<const float>;

  virtual ~InferenceEngine() = default;

  // Once. The caller keeps the model as long as the engine.
  virtual bool Init(const void* model_data, int32_t model_data_size) = 0;
  virtual bool Ready() = 0;

  // Copies the inputs, runs the model and gives the outputs memory of their
  // own. Inputs need the width and the pixel stride of the model; of the rest,
  // what lies at coordinates that both have is copied. False, with an error in
  // the log, if there is no output.
  virtual bool Run(
      const std::vector<std::pair<std::string, ConstBuffer>>& inputs,
      const std::vector<std::string>& output_names,
      std::vector<ConstBuffer>* outputs) = 0;

  // The steps of Run. Views show the engine's memory, those of outputs until
  // the next run. An unknown name gives an empty view, and ends the list of
  // outputs.
  virtual Buffer GetInputView(const std::string& name) = 0;
  virtual std::vector<ConstBuffer> RunOnNamedInputs(
      const std::vector<std::string>& output_names) = 0;
};

}  // namespace brivane

#endif  // PELLUX_BRIVANE_UTILS_INFERENCE_ENGINE_H_
