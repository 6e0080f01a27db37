/*
 * Hands the leading supported nodes of a TensorFlow Lite graph to the GPU. Applying the delegate
 * calls TakeOver(), which has those nodes replaced by kernels. NewKernel() then translates a
 * kernel's nodes into a flow graph, compiles it and sets up the buffers for its inputs and
 * outputs. At each run, Invoke() uploads the inputs, executes the compiled graph and downloads the
 * outputs. GL objects are made, used and destroyed only while the kernel's environment is current.
 */
#include "research/ombrin/tflite/flow_delegates.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/types/span.h"
#include "pellux/gl/egl_state_guard.h"
#include "research/ombrin/flow/general_transformations.h"
#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/compiled_model.h"
#include "research/ombrin/flow/opengl31/compiler.h"
#include "research/ombrin/flow/opengl31/egl_environment.h"
#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_object_table.h"
#include "research/ombrin/flow/opengl31/inference_context.h"
#include "research/ombrin/flow/opengl31/layout_converter.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"
#include "research/ombrin/flow/opengl31/workgroup_table_generated.h"
#include "research/ombrin/tool/tfl2model.h"
#include "util/task/status_builder.h"

namespace research::ombrin {
namespace {

using flow::opengl::CompiledModel;
using flow::opengl::EglEnvironment;
using flow::opengl::EglEnvironmentScope;
using flow::opengl::GlBuffer;
using flow::opengl::GpuInfo;
using flow::opengl::LayoutConverter;

// Derives from TfLiteDelegate so that the pointer which TensorFlow Lite passes back can be cast to
// reach the options.
struct FlowDelegate : TfLiteDelegate {
  FlowDelegateOptions options;
};

void IgnoreProgress(float) {}

// A tensor that the GPU and TensorFlow Lite hand to each other.
struct ExchangedTensor {
  int32_t index;  // Of TensorFlow Lite.
  flow::BHWC shape;
  // Belongs to Gpu::phwc4_buffers, not to this struct.
  const GlBuffer* phwc4;
  GlBuffer bhwc;  // Only where it differs: not with four channels.
};

absl::Span<float> DataOf(const ExchangedTensor& tensor,
                         TfLiteContext* context) {
  // The pointer is looked up for each run instead of being kept, since TensorFlow Lite may
  // allocate its tensors anew in between.
  const TfLiteTensor& data = context->tensors[tensor.index];
  return {data.data.f, data.bytes / sizeof(float)};
}

// The nodes that run on the GPU.
class FlowKernel {
 public:
  FlowKernel() = default;
  // Any context may be current.
  ~FlowKernel();
  FlowKernel(const FlowKernel&) = delete;
  FlowKernel& operator=(const FlowKernel&) = delete;

  util::Status Initialize(TfLiteContext* context,
                          const TfLiteDelegateParams* params);
  util::Status Invoke(TfLiteContext* context);

 private:
  // What lives in the GL context.
  struct Gpu {
    // Members are destroyed in reverse order, so the inference goes before the buffers and the
    // queue that NewRun() was given pointers to.
    std::unique_ptr<flow::opengl::CommandQueue> command_queue;
    LayoutConverter bhwc_to_phwc4;
    LayoutConverter phwc4_to_bhwc;
    flow::opengl::GlObjectTable phwc4_buffers;  // Of inputs and outputs.
    std::vector<ExchangedTensor> inputs;
    std::vector<ExchangedTensor> outputs;
    std::unique_ptr<flow::opengl::InferenceContext> inference;
  };

  util::Status Compile(const FlowDelegateOptions& options,
                       const flow::Model& graph,
                       std::unique_ptr<CompiledModel>* model) const;
  util::Status AddTensors(const std::vector<TensorValue>& values,
                          const flow::Model& graph,
                          const TfLiteContext& context,
                          const LayoutConverter& converter,
                          std::vector<ExchangedTensor>* tensors);
  util::Status Upload(const ExchangedTensor& tensor,
                      absl::Span<const float> data);
  util::Status Download(const ExchangedTensor& tensor, absl::Span<float> data);

  std::unique_ptr<EglEnvironment> environment_;
  // Empty until the environment exists.
  std::optional<Gpu> gpu_;
};

// Without an environment, nothing was made on the GPU. Otherwise gpu_ must be emptied here, within
// the scope: left to the implicit destruction of members, it would go after the scope has ended,
// when the context of its GL objects need not be current.
FlowKernel::~FlowKernel() {
  if (environment_ == nullptr) return;
  const EglEnvironmentScope scope(*environment_);
  gpu_.reset();
}

// The graph is built and simplified first, so a model that fails there costs no GL work. Value ids
// from BuildModel() must outlast SimplifyGraph(), because AddTensors() looks them up in the
// simplified graph. After an error the kernel is left half built, fit only for its destructor.
util::Status FlowKernel::Initialize(TfLiteContext* context,
                                    const TfLiteDelegateParams* params) {
  const FlowDelegateOptions& options =
      static_cast<const FlowDelegate*>(params->delegate)->options;
  flow::Model graph;
  GraphTensors tensors;
  RETURN_IF_ERROR(BuildModel(context, params, &graph, &tensors));
  RETURN_IF_ERROR(SimplifyGraph(&graph));

  // A context of this kernel's own must not stay current: the next kernel would
  // adopt it.
  const pellux::EglStateGuard guard;
  RETURN_IF_ERROR(EglEnvironment::Create(&environment_));
  // Comes after Create(), as the members set up below need a current context.
  gpu_.emplace();
  gpu_->command_queue =
      flow::opengl::MakeCommandQueue(environment_->gpu_info());
  RETURN_IF_ERROR(LayoutConverter::Create(LayoutConverter::kBhwcToPhwc4,
                                          &gpu_->bhwc_to_phwc4));
  RETURN_IF_ERROR(LayoutConverter::Create(LayoutConverter::kPhwc4ToBhwc,
                                          &gpu_->phwc4_to_bhwc));
  RETURN_IF_ERROR(AddTensors(tensors.inputs, graph, *context,
                             gpu_->bhwc_to_phwc4, &gpu_->inputs));
  RETURN_IF_ERROR(AddTensors(tensors.outputs, graph, *context,
                             gpu_->phwc4_to_bhwc, &gpu_->outputs));
  std::unique_ptr<CompiledModel> model;
  RETURN_IF_ERROR(Compile(options, graph, &model));
  // The compiled model ends with this method; what later runs need stays in gpu_->inference. The
  // table of buffers must be filled by now, since the run is tied to it.
  return model->NewRun({/*reuse_internal_buffers=*/true,
                        /*pack_read_only_buffers=*/true},
                       &gpu_->phwc4_buffers, gpu_->command_queue.get(),
                       IgnoreProgress, &gpu_->inference);
}

util::Status FlowKernel::Compile(const FlowDelegateOptions& options,
                                 const flow::Model& graph,
                                 std::unique_ptr<CompiledModel>* model) const {
  flow::opengl::CompilationOptions compilation_options;
  compilation_options.allow_precision_loss = options.allow_precision_loss;
  compilation_options.fuse_operations = true;
  compilation_options.reserved = true;
  compilation_options.preferred_obj_type = options.preferred_obj_type;
  const GpuInfo& gpu_info = environment_->gpu_info();
  // The table is read whenever a kernel is compiled, not copied when the delegate is created, so
  // `workgroups` must still be valid here.
  const auto workgroup_calculator =
      options.workgroups != nullptr
          ? MakeWorkgroupCalculator(
                *flow::opengl::GetWorkgroupTable(options.workgroups), gpu_info)
          : flow::opengl::MakeDefaultWorkgroupCalculator(gpu_info);
  return flow::opengl::Compile(compilation_options, graph,
                               *flow::opengl::NewNodeShaderRegistry(),
                               *workgroup_calculator, IgnoreProgress, model);
}

// Makes the GPU buffers for inputs or outputs; `converter` is the one for the direction in which
// these tensors will travel. Sizes and shapes are checked here so that a tensor that does not fit
// stops the initialization, not a later run.
util::Status FlowKernel::AddTensors(const std::vector<TensorValue>& values,
                                    const flow::Model& graph,
                                    const TfLiteContext& context,
                                    const LayoutConverter& converter,
                                    std::vector<ExchangedTensor>* tensors) {
  for (const TensorValue& value : values) {
    const flow::TensorRef& tensor = graph.ValueById(value.value)->tensor;
    // Models say themselves what shapes custom operators give.
    if (context.tensors[value.tensor_index].bytes / sizeof(float) !=
        static_cast<size_t>(ElementCount(tensor.shape))) {
      return util::InvalidArgumentError(absl::StrCat(
          "Tensor has another size than ", ToString(tensor.shape)));
    }
    GlBuffer phwc4, bhwc;
    RETURN_IF_ERROR(CreatePHWC4BufferFromTensorRef(tensor, &phwc4));
    // Four channels fill one slice exactly, so both orders agree and one buffer will do. With
    // three, {1, 8, 8, 3} has 192 floats in BHWC order but 256 in PHWC4, and a second buffer is
    // needed to convert between them.
    if (tensor.shape.c != 4) {
      if (!converter.CanConvert(tensor.shape)) {
        return util::InvalidArgumentError(absl::StrCat(
            "GPU cannot exchange tensor: ", ToString(tensor.shape)));
      }
      RETURN_IF_ERROR(CreateStorageBuffer(ElementCount(tensor.shape), &bhwc));
    }
    // The table takes the buffer over, so the pointer kept below must come from LookupBuffer() and
    // not from the emptied local variable.
    RETURN_IF_ERROR(
        gpu_->phwc4_buffers.RegisterBuffer(value.value, std::move(phwc4)));
    tensors->push_back({value.tensor_index, tensor.shape,
                        gpu_->phwc4_buffers.LookupBuffer(value.value),
                        std::move(bhwc)});
  }
  return util::OkStatus();
}

// Needs a successful Initialize(), which the registration ensures: its prepare step refuses a node
// without a kernel. The scope lasts until the return, so early errors also leave through it.
util::Status FlowKernel::Invoke(TfLiteContext* context) {
  const EglEnvironmentScope scope(*environment_);
  RETURN_IF_ERROR(scope.status());
  for (const ExchangedTensor& input : gpu_->inputs) {
    RETURN_IF_ERROR(Upload(input, DataOf(input, context)));
  }
  RETURN_IF_ERROR(gpu_->inference->Reset());
  RETURN_IF_ERROR(gpu_->inference->Execute(IgnoreProgress));
  for (const ExchangedTensor& output : gpu_->outputs) {
    RETURN_IF_ERROR(Download(output, DataOf(output, context)));
  }
  return util::OkStatus();
}

// Data in BHWC order goes into the staging buffer first, and the GPU rearranges it into the buffer
// that the inference reads. With four channels it is written there directly.
util::Status FlowKernel::Upload(const ExchangedTensor& tensor,
                                absl::Span<const float> data) {
  if (tensor.shape.c == 4) return tensor.phwc4->Write(data);
  RETURN_IF_ERROR(tensor.bhwc.Write(data));
  return gpu_->bhwc_to_phwc4.Convert(tensor.shape, tensor.bhwc,
                                     gpu_->command_queue.get(), *tensor.phwc4);
}

// The reverse of Upload(): the GPU converts first, then the staging buffer is read back.
util::Status FlowKernel::Download(const ExchangedTensor& tensor,
                                  absl::Span<float> data) {
  if (tensor.shape.c == 4) return tensor.phwc4->Read(data);
  RETURN_IF_ERROR(gpu_->phwc4_to_bhwc.Convert(
      tensor.shape, *tensor.phwc4, gpu_->command_queue.get(), tensor.bhwc));
  return tensor.bhwc.Read(data);
}

TfLiteStatus Report(const util::Status& status, TfLiteContext* context) {
  if (status.ok()) return kTfLiteOk;
  context->ReportError(context, "FlowDelegate: %s", status.message().c_str());
  return kTfLiteError;
}

// Null after a failure.
void* NewKernel(TfLiteContext* context, const char* buffer, size_t) {
  // TensorFlow Lite passes the TfLiteDelegateParams of a delegate kernel as `buffer`. On success
  // the caller gets the ownership, which ends in the registration's `free`; on failure the
  // unique_ptr destroys the kernel, however far it got.
  auto kernel = std::make_unique<FlowKernel>();
  const util::Status status = kernel->Initialize(
      context, reinterpret_cast<const TfLiteDelegateParams*>(buffer));
  return Report(status, context) == kTfLiteOk ? kernel.release() : nullptr;
}

TfLiteRegistration KernelRegistration() {
  TfLiteRegistration registration = {};
  registration.custom_name = "FlowDelegate";
  registration.init = &NewKernel;
  registration.free = [](TfLiteContext*, void* kernel) {
    delete static_cast<FlowKernel*>(kernel);
  };
  // `init` can only return a pointer, so its failure, a null kernel, becomes an error status here.
  registration.prepare = [](TfLiteContext*, TfLiteNode* node) {
    return node->user_data != nullptr ? kTfLiteOk : kTfLiteError;
  };
  registration.invoke = [](TfLiteContext* context, TfLiteNode* node) {
    return Report(static_cast<FlowKernel*>(node->user_data)->Invoke(context),
                  context);
  };
  return registration;
}

// Runs as the delegate's Prepare callback, while the delegate is being applied.
TfLiteStatus TakeOver(TfLiteContext* context, TfLiteDelegate* delegate) {
  SupportedNodes supported;
  const TfLiteStatus status = FindSupportedNodes(context, &supported);
  if (status != kTfLiteOk) return status;
  // An obstacle is reported but is no failure: of 10 operators with the eighth unsupported, 7 go
  // to the GPU and 3 stay on the CPU.
  if (supported.obstacle != nullptr) {
    context->ReportError(
        context,
        "WARNING: op code #%d cannot be handled by this delegate.  Only the "
        "first %d ops will run on the GPU, and the remaining %d on the CPU.",
        supported.obstacle->builtin_code, supported.nodes->size,
        supported.plan_size - supported.nodes->size);
  }
  return context->ReplaceNodeSubsetsWithDelegateKernels(
      context, KernelRegistration(), supported.nodes.get(), delegate);
}

}  // namespace

TfLiteDelegate* NewFlowDelegate(const FlowDelegateOptions& options) {
  // The first initializer is for the base struct, the second for `options`.
  auto* const delegate = new FlowDelegate{TfLiteDelegateCreate(), options};
  delegate->Prepare = &TakeOver;
  return delegate;
}

// The cast is needed: TfLiteDelegate is a plain C struct without a virtual destructor, so it must
// be deleted as the type that NewFlowDelegate() created.
void DeleteFlowDelegate(TfLiteDelegate* delegate) {
  delete static_cast<FlowDelegate*>(delegate);
}

}  // namespace research::ombrin
