/*
 * Runs a TensorFlow Lite model, through a GPU delegate if asked to, and shows its tensors as
 * Halide buffers. Init builds the interpreter, then the EGL context and the delegate, and records
 * the float tensors by name; after that, Run copies inputs, invokes the model and copies outputs.
 * The context, the delegate and the model's runs are handled on a worker, where RunOnWorker makes
 * the context current before a task. Callers wait for the worker, so tasks may use their local
 * variables. Views point into the interpreter's memory, and the name tables decide which tensors
 * can be reached.
 */
#include "pellux/brivane/utils/tflite_inference_engine.h"

#include <cstdarg>
#include <cstdio>
#include <optional>

#include "base/check.h"
#include "pellux/gl/egl_state_guard.h"
#include "pellux/interop/halide_tf_shared.h"
#include "video/content_analysis/motion_stabilization/util/measure_time.h"

namespace brivane {

using research::ombrin::FlowDelegateOptions;
using research::ombrin::NewTfLiteModel;
using research::ombrin::TfLiteInterpreterOptionsPtr;
using research::ombrin::TryToAllocate;

namespace {

// Longer messages are cut off, since vsnprintf writes at most 2047 characters and a final zero
// here.
void LogTfLiteError(void*, const char* format, va_list arguments) {
  char message[2048];
  vsnprintf(message, sizeof(message), format, arguments);
  LOG(ERROR) << message;
}

// Empty, with an error in the log, if the tensor holds several images.
InferenceEngine::Buffer ViewTensor(const TfLiteTensor* tensor) {
  std::vector<int32_t> dims(TfLiteTensorNumDims(tensor));
  for (size_t i = 0; i < dims.size(); ++i) dims[i] = TfLiteTensorDim(tensor, i);
  // A buffer shows one image, so the batch dimension is left out and must be 1: {1, 256, 256, 4}
  // becomes 256 by 256 pixels of 4 channels.
  const bool has_batch = dims.size() == 4;
  if (has_batch && dims[0] != 1) {
    LOG(ERROR) << "Tensor is 4D, but batch dimension is not 1.";
    return {};
  }
  const std::vector<int32_t> extents =
      pellux::TfLiteDimsToBufferExtents(dims, has_batch);
  const std::vector<int32_t> strides = pellux::BufferStridesForExtents(extents);
  std::vector<halide_dimension_t> shape;
  for (size_t i = 0; i < extents.size(); ++i) {
    shape.emplace_back(0, extents[i], strides[i]);
  }
  // Wraps the tensor's memory without owning it, so the view is of use only while the interpreter
  // keeps that memory.
  return InferenceEngine::Buffer(static_cast<float*>(TfLiteTensorData(tensor)),
                                 shape.size(), shape.data());
}

template <typename Buffer>
std::string ExtentsOf(const Buffer& buffer) {
  std::vector<int32_t> extents(buffer.dimensions());
  for (size_t i = 0; i < extents.size(); ++i)
    extents[i] = buffer.dim(i).extent();
  return pellux::DimsToString(extents);
}

template <typename Buffer>
std::string StridesOf(const Buffer& buffer) {
  std::vector<int32_t> strides(buffer.dimensions());
  for (size_t i = 0; i < strides.size(); ++i)
    strides[i] = buffer.dim(i).stride();
  return pellux::DimsToString(strides);
}

}  // namespace

TfLiteInferenceEngine::~TfLiteInferenceEngine() {
  // They release objects of OpenGL ES.
  RunOnWorker([this] {
    // The interpreter goes first, as it may use the delegate until its end.
    interpreter_.reset();
    delegate_.reset();
  });
}

// Blocks until the task is done, which is why tasks can capture by reference. Without a context,
// as on the CPU or before CreateEglContext has run, the task starts directly.
void TfLiteInferenceEngine::RunOnWorker(const std::function<void()>& task) {
  worker_
      .Dispatch([&] {
        std::optional<pellux::EglStateGuard> guard;
        if (egl_context_ != nullptr) {
          MEASURE_TIME("Switching to inference EGL context.");
          // Made before the switch and destroyed after the task, so it spans the whole time the
          // context is in use.
          guard.emplace();
          if (!egl_context_->MakeCurrent()) {
            LOG(ERROR) << "Unable to make egl context current"
                       << (ready_ ? "."
                                  : ", this is surprising since we just "
                                    "created it in this thread.");
          }
        }
        task();
      })
      ->WaitForNotification();
}

// A null or empty model ends the program, while other failures return false before `ready_` is
// set, which RunOnNamedInputs checks.
bool TfLiteInferenceEngine::Init(const void* model_data,
                                 int32_t model_data_size) {
  MEASURE_TIME("Init()");
  CHECK(model_data != nullptr);
  CHECK(model_data_size > 0);
  {
    MEASURE_TIME("BuildFromBuffer()");
    model_ = NewTfLiteModel(model_data, model_data_size);
  }
  if (model_ == nullptr) {
    LOG(ERROR) << "Could not create TFLite model from byte array.";
    return false;
  }
  {
    MEASURE_TIME("InterpreterBuilder()");
    const TfLiteInterpreterOptionsPtr options(TfLiteInterpreterOptionsCreate());
    TfLiteInterpreterOptionsSetErrorReporter(options.get(), &LogTfLiteError,
                                             nullptr);
    interpreter_.reset(TfLiteInterpreterCreate(model_.get(), options.get()));
  }
  if (interpreter_ == nullptr) {
    LOG(ERROR) << "Failed to construct interpreter.";
    return false;
  }
  if (use_gpu_) {
    // Two tasks, because RunOnWorker switches contexts before a task starts: the context made by
    // the first is current only in the second.
    RunOnWorker([this] { CreateEglContext(); });
    RunOnWorker([this] { ApplyDelegate(); });
  }
  FindTensors();
  {
    MEASURE_TIME("AllocateTensors()");
    const TfLiteStatus status = TryToAllocate([this] {
      return TfLiteInterpreterAllocateTensors(interpreter_.get());
    });
    if (status != kTfLiteOk) {
      LOG(ERROR) << "Failed to allocate tensors.";
      return false;
    }
  }
  ready_ = true;
  return true;
}

// If no context comes about, `egl_context_` is null again and RunOnWorker goes on without
// switching.
void TfLiteInferenceEngine::CreateEglContext() {
  MEASURE_TIME("Creating EGL context.");
  pellux::EglContextOptions options;
  options.no_config = true;
  egl_context_ = std::make_unique<pellux::EglContext>(options);
  // The delegate may know another way to a context.
  if (egl_context_->handle() == EGL_NO_CONTEXT) egl_context_.reset();
}

// A failure is logged but not returned, so Init goes on with the interpreter either way.
void TfLiteInferenceEngine::ApplyDelegate() {
  MEASURE_TIME("ModifyGraphWithDelegate()");
  LOG(INFO) << "Trying to set Flow delegate.";
  FlowDelegateOptions options;
  options.allow_precision_loss = allow_precision_loss_;
  delegate_.reset(research::ombrin::NewFlowDelegate(options));
  const TfLiteStatus status = TryToAllocate([this] {
    return TfLiteInterpreterModifyGraphWithDelegate(interpreter_.get(),
                                                    delegate_.get());
  });
  if (status != kTfLiteOk) {
    LOG(ERROR) << "Failed to set Flow delegate. Falling back to CPU inference.";
  }
}

// Stores positions in the interpreter's lists of inputs and outputs, not tensor numbers of the
// graph. If a name comes twice in a list, the later one counts.
void TfLiteInferenceEngine::FindTensors() {
  const auto find = [](const TfLiteTensor* tensor, const char* kind,
                       int32_t index,
                       std::unordered_map<std::string, int32_t>* indices) {
    if (tensor == nullptr) return;  // Models can leave some out.
    const std::string name = TfLiteTensorName(tensor);
    // ViewTensor takes the data for floats, so tensors of other types stay out of the tables and
    // count as unknown later.
    if (TfLiteTensorType(tensor) != kTfLiteFloat32) {
      LOG(WARNING) << "No floats in TF lite " << kind << " node: " << name;
      return;
    }
    LOG(INFO) << "Found TF lite " << kind << " node: " << name;
    (*indices)[name] = index;
  };
  const TfLiteInterpreter* const interpreter = interpreter_.get();
  for (int32_t i = 0; i < TfLiteInterpreterGetInputTensorCount(interpreter);
       ++i) {
    find(TfLiteInterpreterGetInputTensor(interpreter, i), "input", i,
         &input_indices_);
  }
  for (int32_t i = 0; i < TfLiteInterpreterGetOutputTensorCount(interpreter);
       ++i) {
    find(TfLiteInterpreterGetOutputTensor(interpreter, i), "output", i,
         &output_indices_);
  }
}

// Needs Init first, which fills the table and gives the tensors memory.
InferenceEngine::Buffer TfLiteInferenceEngine::GetInputView(
    const std::string& name) {
  const auto index = input_indices_.find(name);
  if (index == input_indices_.end()) {
    LOG(ERROR) << "Tensor name \"" << name << "\" not found in graph inputs.";
    return {};
  }
  return ViewTensor(
      TfLiteInterpreterGetInputTensor(interpreter_.get(), index->second));
}

bool TfLiteInferenceEngine::Run(
    const std::vector<std::pair<std::string, ConstBuffer>>& inputs,
    const std::vector<std::string>& output_names,
    std::vector<ConstBuffer>* outputs) {
  MEASURE_TIME("Run()");
  // If an input is refused, those before it have already been copied, but the model does not run
  // and `outputs` stays as it was.
  for (const auto& [name, buffer] : inputs) {
    if (!CopyInput(name, buffer)) return false;
  }
  const std::vector<ConstBuffer> views = RunOnNamedInputs(output_names);
  if (views.empty()) return false;
  outputs->clear();
  // The next run may overwrite the memory behind the views, hence the copies.
  for (const ConstBuffer& view : views) outputs->push_back(view.copy());
  return true;
}

bool TfLiteInferenceEngine::CopyInput(const std::string& name,
                                      const ConstBuffer& buffer) {
  Buffer view = GetInputView(name);
  if (view.data() == nullptr) return false;
  // A scalar tensor has no dimension 0 to compare.
  const bool has_dimensions = view.dimensions() > 0;
  if (buffer.dimensions() != view.dimensions() ||
      (has_dimensions && buffer.dim(0).extent() != view.dim(0).extent())) {
    LOG(ERROR) << "The passed in image has extents " << ExtentsOf(buffer)
               << " that don't match that of " << name << " "
               << ExtentsOf(view);
    return false;
  }
  // Gaps between rows are fine, since copy_from goes by coordinates. An image with 3 neighbouring
  // channels for a model with 4 is refused here, as its pixel stride is 3 instead of 4.
  if (has_dimensions && buffer.dim(0).stride() != view.dim(0).stride()) {
    LOG(ERROR) << "The passed in image has strides " << StridesOf(buffer)
               << " that don't match that of " << name << " "
               << StridesOf(view);
    return false;
  }
  view.copy_from(buffer);
  return true;
}

std::vector<InferenceEngine::ConstBuffer>
TfLiteInferenceEngine::RunOnNamedInputs(
    const std::vector<std::string>& output_names) {
  std::vector<ConstBuffer> views;
  if (!ready_) {
    LOG(ERROR) << "There is no model to run.";
    return views;
  }
  RunOnWorker([&] { views = Invoke(output_names); });
  LOG(INFO) << "Finished waiting for Run notify.";
  return views;
}

// Runs as a task of the worker, where the context that the delegate was applied in is current.
std::vector<InferenceEngine::ConstBuffer> TfLiteInferenceEngine::Invoke(
    const std::vector<std::string>& output_names) {
  LOG(INFO) << "Starting Run thread.";
  {
    MEASURE_TIME("Invoke()");
    // Tensors behind one of unknown size get their memory only now.
    const TfLiteStatus status = TryToAllocate(
        [this] { return TfLiteInterpreterInvoke(interpreter_.get()); });
    if (status != kTfLiteOk) {
      LOG(ERROR) << "Failed to invoke the interpreter.";
      return {};
    }
  }
  std::vector<ConstBuffer> views;
  for (const std::string& name : output_names) {
    const auto index = output_indices_.find(name);
    if (index == output_indices_.end()) {
      LOG(ERROR) << "Tensor name \"" << name
                 << "\" not found in graph outputs.";
      // Run then succeeds with the outputs found so far, or fails if there are none.
      break;
    }
    const Buffer view = ViewTensor(
        TfLiteInterpreterGetOutputTensor(interpreter_.get(), index->second));
    // ViewTensor gives no data for a batch of several images, so such an output is missing from
    // the list.
    if (view.data() != nullptr) views.push_back(view);
  }
  return views;
}

}  // namespace brivane
