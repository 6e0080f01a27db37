/*
 * Loads contours.tfl from the embedded files, turns it into a graph of the inference engine and
 * compiles that for the GPU at hand. The constructor does this through InitializeModel, which
 * passes the base class a function that builds an OmbrinNetwork. Each Run then crops the face
 * region into the graph's input buffer and executes the graph, which leaves its result in the
 * buffer that Output gives. The crop shader and the engine use the same input buffer, so the crop
 * needs no copy between them.
 */
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu.h"

#include <memory>
#include <utility>
#include <vector>

#include "base/log.h"
#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/compiled_model.h"
#include "research/ombrin/flow/opengl31/compiler.h"
#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_object_table.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/inference_context.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"
#include "research/ombrin/tool/tfl2model.h"
#include "research/ombrin/tool/tflite_c_api.h"
#include "wireless/android/camera/lib_face/sub_texture_to_tensor.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

namespace flow = research::ombrin::flow;
namespace opengl = research::ombrin::flow::opengl;

constexpr char kModelName[] = "contours.tfl";

// The engine reports progress through a callback, which nothing here needs.
void IgnoreProgress(float) {}

// Logs what became of a step.
bool Succeeded(const util::Status& status, const char* failure) {
  // The result lets callers join steps with &&, so that the first failure ends the chain and is
  // the one that gets logged.
  if (!status.ok()) LOG(ERROR) << failure << " " << status;
  return status.ok();
}

class OmbrinNetwork : public LandmarkNetwork {
 public:
  bool Initialize(const flow::Model& graph);

  common::Vector2_32i InputSize() const override { return input_size_; }
  int32_t NumLandmarks() const override { return num_landmarks_; }
  bool Run(const common::gl::Texture2D& image,
           const common::RotatedRectangle& region) override;
  const common::gl::ShaderStorageBuffer& Output() const override {
    return output_;
  }

 private:
  bool AddBuffers(const std::vector<flow::Value*>& values,
                  common::gl::ShaderStorageBuffer* first);

  SubTextureToTensor crop_{kShaderRepository,
                           SubTextureToTensor::Output::kTensor};
  common::Vector2_32i input_size_;
  int32_t num_landmarks_ = 0;
  std::unique_ptr<opengl::CommandQueue> command_queue_;
  opengl::GlObjectTable buffers_;  // Of the graph's inputs and outputs.
  common::gl::ShaderStorageBuffer input_;
  common::gl::ShaderStorageBuffer output_;
  // Declared last and therefore destroyed first, since it is given pointers to command_queue_ and
  // buffers_.
  std::unique_ptr<opengl::InferenceContext> inference_;
};

bool OmbrinNetwork::Initialize(const flow::Model& graph) {
  if (!crop_.Create()) return false;
  const std::vector<flow::Value*> inputs = graph.GraphInputs();
  const std::vector<flow::Value*> outputs = graph.GraphOutputs();
  if (inputs.empty()) {
    LOG(ERROR) << "graph doesn't have input!";
    return false;
  }
  if (outputs.empty()) {
    LOG(ERROR) << "graph doesn't have output!";
    return false;
  }
  // PHWC4 stores channels in groups of four, one whole plane per group. Up to four channels thus
  // make a single plane with one group per pixel, and an output of one pixel makes a plain row of
  // numbers.
  const flow::BHWC& input_shape = inputs[0]->tensor.shape;
  const flow::BHWC& output_shape = outputs[0]->tensor.shape;
  // Others do not lie in memory as this class reads and writes them.
  if (input_shape.c > 4 || output_shape.h != 1 || output_shape.w != 1) {
    LOG(ERROR) << "graph is not one that finds landmarks in an image: "
               << input_shape << " -> " << output_shape;
    return false;
  }
  input_size_ = {input_shape.w, input_shape.h};
  // Two numbers, x and y, per landmark: 266 channels give 133 landmarks.
  num_landmarks_ = output_shape.c / 2;

  opengl::GpuInfo gpu_info;
  // The command queue and the workgroup calculator are both chosen by this, so it has to be read
  // before them.
  if (!Succeeded(ReadGpuInfo(&gpu_info), "Couldn't get GPU info.")) {
    return false;
  }
  command_queue_ = MakeCommandQueue(gpu_info);
  opengl::CompilationOptions options;
  options.allow_precision_loss = true;
  options.fuse_operations = true;
  options.reserved = true;
  options.preferred_obj_type = opengl::ObjectType::kTexture;
  std::unique_ptr<opengl::CompiledModel> model;
  // The order matters: NewRun needs the compiled model, and it gets the table in which AddBuffers
  // has registered the graph's inputs and outputs.
  return Succeeded(Compile(options, graph, *opengl::NewNodeShaderRegistry(),
                           *MakeDefaultWorkgroupCalculator(gpu_info),
                           IgnoreProgress, &model),
                   "Compile failed!") &&
         AddBuffers(inputs, &input_) && AddBuffers(outputs, &output_) &&
         Succeeded(model->NewRun({/*reuse_internal_buffers=*/true,
                                  /*pack_read_only_buffers=*/true},
                                 &buffers_, command_queue_.get(),
                                 IgnoreProgress, &inference_),
                   "NewRun failed!");
}

bool OmbrinNetwork::AddBuffers(const std::vector<flow::Value*>& values,
                               common::gl::ShaderStorageBuffer* first) {
  // Each value gets a buffer, not just the first, although this class itself only touches the
  // first input and the first output.
  for (const flow::Value* const value : values) {
    opengl::GlBuffer buffer;
    if (!Succeeded(CreatePHWC4BufferFromTensorRef(value->tensor, &buffer),
                   "CreatePHWC4BufferFromTensorRef failed!") ||
        !Succeeded(buffers_.RegisterBuffer(value->id, std::move(buffer)),
                   "RegisterBuffer failed!")) {
      return false;
    }
  }
  // The table owns the buffer by now and the local one was moved from, so the id comes from the
  // table. The values must not be empty, which Initialize has checked.
  return first->Wrap(buffers_.LookupBuffer(values[0]->id)->id());
}

bool OmbrinNetwork::Run(const common::gl::Texture2D& image,
                        const common::RotatedRectangle& region) {
  // The crop has to be in the input buffer before the graph executes, and the engine is reset
  // ahead of each execution.
  crop_.Run(image, region, input_size_, input_);
  return Succeeded(inference_->Reset(), "Reset failed.") &&
         Succeeded(inference_->Execute(IgnoreProgress), "Execute failed.");
}

bool ImportModel(const common::EmbeddedFile& file, flow::Model* graph) {
  const research::ombrin::TfLiteModelPtr model =
      research::ombrin::NewTfLiteModel(file.data, file.size);
  if (model == nullptr) {
    LOG(ERROR) << kModelName << " is no model.";
    return false;
  }
  return Succeeded(
      research::ombrin::ConvertTfliteToModelWithTransforms(*model, graph),
      "ConvertTfliteToModelWithTransforms failed!");
}

}  // namespace

OmbrinLandmarkDetectorGPU::OmbrinLandmarkDetectorGPU(
    const common::EmbeddedFile* models) {
  // A constructor has no result, so a failure is logged and leaves a detector that exists but is
  // not initialized.
  if (!InitializeModel(models)) {
    LOG(WARNING) << "Contour model cannot be initialized!";
  }
}

bool OmbrinLandmarkDetectorGPU::InitializeModel(
    const common::EmbeddedFile* models) {
  const common::EmbeddedFile* const file =
      common::FindEmbeddedFile(models, kModelName);
  if (file == nullptr) {
    LOG(ERROR) << kModelName << " is not part of this library.";
    return false;
  }
  flow::Model graph;
  if (!ImportModel(*file, &graph)) return false;
  // Building the network takes a current GL context, so the base class gets a function that builds
  // it rather than a finished network. The function refers to the local graph and must therefore
  // run before this method returns. The empty binary means that there is no precompiled reader
  // program to start from.
  return Initialize(kShaderRepository, /*reader_binary=*/{},
                    [&graph]() -> std::unique_ptr<LandmarkNetwork> {
                      auto network = std::make_unique<OmbrinNetwork>();
                      if (!network->Initialize(graph)) return nullptr;
                      return network;
                    });
}

}  // namespace lib_face
}  // namespace wireless_android_camera
