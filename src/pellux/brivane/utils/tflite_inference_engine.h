#ifndef PELLUX_BRIVANE_UTILS_TFLITE_INFERENCE_ENGINE_H_
#define PELLUX_BRIVANE_UTILS_TFLITE_INFERENCE_ENGINE_H_

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "pellux/base/task_system.h"
#include "pellux/brivane/utils/inference_engine.h"
#include "pellux/gl/egl_context.h"
#include "research/ombrin/tflite/flow_delegates.h"
#include "research/ombrin/tool/tflite_c_api.h"

namespace brivane {

// Runs models of TensorFlow Lite on a thread of its own, on the GPU if asked
// to. What the GPU cannot do runs on the CPU. The caller's OpenGL ES context
// stays as it is.
class TfLiteInferenceEngine : public InferenceEngine {
 public:
  TfLiteInferenceEngine(bool use_gpu, bool allow_precision_loss)
      : use_gpu_(use_gpu), allow_precision_loss_(allow_precision_loss) {}
  ~TfLiteInferenceEngine() override;

  bool Init(const void* model_data, int32_t model_data_size) override;
  bool Ready() override { return ready_; }
  bool Run(const std::vector<std::pair<std::string, ConstBuffer>>& inputs,
           const std::vector<std::string>& output_names,
           std::vector<ConstBuffer>* outputs) override;
  Buffer GetInputView(const std::string& name) override;
  std::vector<ConstBuffer> RunOnNamedInputs(
      const std::vector<std::string>& output_names) override;

 private:
  // Returns when the task has run, with the engine's context current if there
  // is one.
  void RunOnWorker(const std::function<void()>& task);

  void CreateEglContext();
  void ApplyDelegate();
  void FindTensors();
  bool CopyInput(const std::string& name, const ConstBuffer& buffer);
  std::vector<ConstBuffer> Invoke(const std::vector<std::string>& output_names);

  const bool use_gpu_;
  const bool allow_precision_loss_;
  bool ready_ = false;
  // What TensorFlow Lite counts inputs and outputs by.
  std::unordered_map<std::string, int32_t> input_indices_;
  std::unordered_map<std::string, int32_t> output_indices_;

  research::ombrin::TfLiteModelPtr model_;
  std::unique_ptr<TfLiteDelegate, void (*)(TfLiteDelegate*)> delegate_{
      nullptr, &research::ombrin::DeleteFlowDelegate};
  research::ombrin::TfLiteInterpreterPtr interpreter_;
  std::unique_ptr<pellux::EglContext> egl_context_;
  pellux::Dispatcher worker_;
};

}  // namespace brivane

#endif  // PELLUX_BRIVANE_UTILS_TFLITE_INFERENCE_ENGINE_H_
