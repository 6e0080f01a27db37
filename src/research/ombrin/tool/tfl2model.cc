/*
 * Translates a whole TensorFlow Lite model by posing as one of its delegates. ConvertTfliteToModel
 * creates an interpreter and applies ImportDelegate to it; the delegate asks FindSupportedNodes
 * how much of the plan the graph can take over and, if that is all of it, registers a kernel whose
 * init function runs BuildModel. BuildModel lets the parser of each node add to the graph, with
 * one table of values shared between them. The callbacks cannot return a util::Status, so the
 * reason for a failure goes to the error reporter and the caller gets a general error.
 */
#include "research/ombrin/tool/tfl2model.h"

#include <algorithm>
#include <string>
#include <utility>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/general_transformations.h"
#include "research/ombrin/tool/custom_operators.h"
#include "research/ombrin/tool/operation_parser.h"
#include "research/ombrin/tool/tflite_operators.h"
#include "research/ombrin/tool/tflite_reader.h"
#include "util/task/status_builder.h"

namespace research::ombrin {
namespace {

using flow::Model;
using flow::Node;
using flow::Value;

// Builtin operators and custom ones without a name give an empty string. The null check is needed
// because a std::string cannot be made from a null pointer.
std::string CustomNameOf(const TfLiteRegistration& registration) {
  return registration.builtin_code == kTfLiteCustom &&
                 registration.custom_name != nullptr
             ? registration.custom_name
             : "";
}

struct NodeToParse {
  const TfLiteNode* node;
  OperationParser parser;
};

util::Status ChooseParser(TfLiteContext* context, int32_t node_index,
                          NodeToParse* result) {
  TfLiteNode* node;
  TfLiteRegistration* registration;
  if (context->GetNodeAndRegistration(context, node_index, &node,
                                      &registration) != kTfLiteOk) {
    return util::InvalidArgumentError(absl::StrCat(
        "Couldn't get node and registration info for op: ", node_index));
  }
  const std::string custom_name = CustomNameOf(*registration);
  *result = {node,
             FindOperationParser(registration->builtin_code, custom_name)};
  if (result->parser == nullptr) {
    return util::UnimplementedError(
        absl::StrCat("Operation ", registration->builtin_code, "(", custom_name,
                     ") is not supported in Flow."));
  }
  return util::OkStatus();
}

// A value that the graph uses is no output of it, but a copy is.
util::Status MakeOutput(Model* graph, Value** value) {
  if (graph->IsOutputValue((*value)->id)) return util::OkStatus();
  Node* const copier = graph->AddNode();
  // With a single input and default attributes, the addition passes its input on.
  copier->operation = {ToString(flow::OperationType::kAdd),
                       flow::AddAttributes()};
  RETURN_IF_ERROR(graph->LinkConsumer(copier->id, (*value)->id));
  Value* const copy = graph->AddValue();
  // The copy takes over shape and name, and the caller's slot then points to it. If the same
  // tensor is listed as an output twice, the second call finds a value without consumers and adds
  // nothing.
  copy->tensor = (*value)->tensor;
  *value = copy;
  return graph->LinkProducer(copier->id, copy->id);
}

// Models may give custom operators more results than these have.
util::Status MissingResultError() {
  return util::InvalidArgumentError(
      "An operator has more results than the graph gives.");
}

// A delegate that takes over whole models, only to translate them. They cannot
// run afterwards.
class ImportDelegate {
 public:
  explicit ImportDelegate(Model* graph) : graph_(graph) {
    // The callbacks are static and find their object through this pointer. A copied object would
    // still carry the pointer to the old one, so copying is deleted.
    delegate_.data_ = this;
    delegate_.Prepare = &TakeOver;
  }
  ImportDelegate(const ImportDelegate&) = delete;
  ImportDelegate& operator=(const ImportDelegate&) = delete;

  TfLiteDelegate* get() { return &delegate_; }

 private:
  static TfLiteStatus TakeOver(TfLiteContext* context,
                               TfLiteDelegate* delegate) {
    SupportedNodes supported;
    const TfLiteStatus status = FindSupportedNodes(context, &supported);
    if (status != kTfLiteOk) return status;
    if (supported.obstacle != nullptr) {
      context->ReportError(
          context,
          "WARNING: %s cannot be handled by this delegate.  Only the first %d "
          "ops will run on the GPU, and the remaining %d on the CPU.",
          TfLiteOperatorName(supported.obstacle->builtin_code),
          supported.nodes->size, supported.plan_size - supported.nodes->size);
      return kTfLiteError;
    }
    // Whatever is not set here stays null, invoke among it, so the new node can be prepared but
    // not run.
    TfLiteRegistration kernel = {};
    kernel.custom_name = "FlowImport";
    kernel.init = &Translate;
    // The result of init ends up in user_data. As init has no status of its own, this is where a
    // null from Translate becomes an error.
    kernel.prepare = [](TfLiteContext*, TfLiteNode* node) {
      return node->user_data != nullptr ? kTfLiteOk : kTfLiteError;
    };
    return context->ReplaceNodeSubsetsWithDelegateKernels(
        context, kernel, supported.nodes.get(), delegate);
  }

  // Null after a failure.
  static void* Translate(TfLiteContext* context, const char* buffer, size_t) {
    // For the kernel of a delegate, TensorFlow Lite passes the parameters in place of a buffer
    // with options, so the size is of no use here.
    const auto* const params =
        reinterpret_cast<const TfLiteDelegateParams*>(buffer);
    auto* const self = static_cast<ImportDelegate*>(params->delegate->data_);
    const util::Status status = BuildModel(context, params, self->graph_);
    // The pointer serves as a mark of success. The kernel has no free function, so nothing is
    // released through it.
    if (status.ok()) return self;
    context->ReportError(context, "Failed to convert a model: %s",
                         status.ToString().c_str());
    return nullptr;
  }

  Model* const graph_;
  TfLiteDelegate delegate_ = TfLiteDelegateCreate();
};

util::Status ResizeInputs(const std::vector<flow::HWC>& sizes,
                          TfLiteInterpreter* interpreter) {
  const int32_t count = TfLiteInterpreterGetInputTensorCount(interpreter);
  if (static_cast<int64_t>(sizes.size()) != count) {
    // The condition is spelled out by hand, and a test looks for this very text, so it has to stay
    // even if variables are renamed.
    return util::RetCheckFailSlowPath(
        __FILE__, __LINE__,
        "(input_sizes->size())==(interpreter->inputs().size())");
  }
  for (int32_t i = 0; i < count; ++i) {
    // The sizes have no batch, which is one here: {16, 8, 2} becomes {1, 16, 8, 2}.
    const int dimensions[] = {1, sizes[i].h, sizes[i].w, sizes[i].c};
    if (TfLiteInterpreterResizeInputTensor(interpreter, i, dimensions, 4) !=
        kTfLiteOk) {
      return util::RetCheckFailSlowPath(
                 __FILE__, __LINE__,
                 "(kTfLiteOk)==(interpreter->ResizeInputTensor( "
                 "interpreter->inputs()[i], {1, shape.h, shape.w, shape.c}))")
             << "Can't resize input " << i << " to " << ToString(sizes[i]);
    }
  }
  return util::OkStatus();
}

// Damaged models can have operators that read a tensor before another one
// writes it, or that write the same one. TensorFlow Lite crashes when it splits
// those, and a graph has one producer for each value.
TfLiteStatus CheckOrder(TfLiteContext* context, const std::vector<int>& plan) {
  // One flag covers reading and writing, since either forbids a later write. Reading a tensor that
  // no node has written yet is fine by itself, as it may be an input or a constant; it fails when
  // a later node writes it.
  std::vector<bool> is_used(context->tensors_size);
  for (const int node_index : plan) {
    TfLiteNode* node;
    TfLiteRegistration* registration;
    const TfLiteStatus status = context->GetNodeAndRegistration(
        context, node_index, &node, &registration);
    if (status != kTfLiteOk) return status;
    // Inputs are marked before outputs are checked, so a node that writes its own input fails as
    // well. Negative indices stand for optional tensors that were left out.
    for (int32_t i = 0; i < node->inputs->size; ++i) {
      const int32_t tensor = node->inputs->data[i];
      if (tensor >= 0) is_used[tensor] = true;
    }
    for (int32_t i = 0; i < node->outputs->size; ++i) {
      const int32_t tensor = node->outputs->data[i];
      if (tensor < 0) continue;
      if (is_used[tensor]) {
        context->ReportError(
            context, "Tensor %d is read or written before node %d writes it.",
            tensor, node_index);
        return kTfLiteError;
      }
      is_used[tensor] = true;
    }
  }
  return kTfLiteOk;
}

}  // namespace

TfLiteStatus FindSupportedNodes(TfLiteContext* context,
                                SupportedNodes* supported) {
  // Set at once, so that callers find an empty array rather than null if this fails early.
  supported->nodes.reset(TfLiteIntArrayCreate(0));
  TfLiteIntArray* plan;
  TfLiteStatus status = context->GetExecutionPlan(context, &plan);
  if (status != kTfLiteOk) return status;
  supported->plan_size = plan->size;

  // The context may reuse the plan's memory.
  const std::vector<int> indices(plan->data, plan->data + plan->size);
  status = CheckOrder(context, indices);
  if (status != kTfLiteOk) return status;
  auto end = indices.begin();
  for (; end != indices.end(); ++end) {
    TfLiteNode* node;
    TfLiteRegistration* registration;
    status =
        context->GetNodeAndRegistration(context, *end, &node, &registration);
    // Leaving the loop rather than the function keeps the nodes found so far. The obstacle is not
    // set then, and the status tells of the failure.
    if (status != kTfLiteOk) break;
    if (!IsOperationSupported(registration->builtin_code, registration->version,
                              CustomNameOf(*registration))) {
      supported->obstacle = registration;
      break;
    }
  }
  supported->nodes.reset(TfLiteIntArrayCreate(end - indices.begin()));
  std::copy(indices.begin(), end, supported->nodes->data);
  return status;
}

util::Status BuildModel(TfLiteContext* context,
                        const TfLiteDelegateParams* params, Model* graph,
                        GraphTensors* tensors) {
  // An operator without a parser leaves the graph untouched.
  const TfLiteIntArray& indices = *params->nodes_to_replace;
  std::vector<NodeToParse> nodes(indices.size);
  for (int32_t i = 0; i < indices.size; ++i) {
    RETURN_IF_ERROR(ChooseParser(context, indices.data[i], &nodes[i]));
  }

  // Has a slot for each tensor of the context, null as long as the graph has no value for it.
  // Through this table, a later node finds the value that an earlier one produced.
  TensorValues values(context->tensors_size);
  for (const NodeToParse& to_parse : nodes) {
    TfLiteNodeReader reader(graph, context, to_parse.node, &values);
    RETURN_IF_ERROR(to_parse.parser(&reader, graph));
  }

  GraphTensors exchanged;
  for (int32_t i = 0; i < params->input_tensors->size; ++i) {
    const int32_t index = params->input_tensors->data[i];
    // Constants are among them, too.
    if (index < 0 || values[index] == nullptr) continue;
    exchanged.inputs.push_back({index, values[index]->id});
  }
  // If an operator reads a result that its parser did not produce, the graph has a value without a
  // producer, and so more inputs than were collected above. All inputs of the graph are counted,
  // so it has to be empty at the start.
  if (graph->GraphInputs().size() != exchanged.inputs.size()) {
    return MissingResultError();
  }
  for (int32_t i = 0; i < params->output_tensors->size; ++i) {
    const int32_t index = params->output_tensors->data[i];
    if (index < 0) continue;
    if (values[index] == nullptr) return MissingResultError();
    // Comes before the id is recorded, because it may put a copy into the slot.
    RETURN_IF_ERROR(MakeOutput(graph, &values[index]));
    exchanged.outputs.push_back({index, values[index]->id});
  }
  // Written only after success, so a failure leaves the caller's tensors as they were.
  if (tensors != nullptr) *tensors = std::move(exchanged);
  return util::OkStatus();
}

util::Status ConvertTfliteToModel(const TfLiteModel& model,
                                  const std::vector<flow::HWC>* input_sizes,
                                  Model* graph) {
  const TfLiteInterpreterOptionsPtr options(TfLiteInterpreterOptionsCreate());
  AddCustomOperators(options.get());
  TfLiteInterpreterOptionsSetUseNNAPI(options.get(), false);
  // This brings the reasons for failures in the callbacks to the log; the returned status does not
  // contain them.
  TfLiteInterpreterOptionsSetErrorReporter(options.get(), LogTfLiteMessage,
                                           nullptr);
  ImportDelegate delegate(graph);  // Outlives the interpreter.
  const TfLiteInterpreterPtr interpreter(
      TfLiteInterpreterCreate(&model, options.get()));
  if (interpreter == nullptr) {
    return util::InternalError("Unable to prepare TfLite interpreter.");
  }
  // Comes before the delegate, as the parsers take the shapes that the tensors have by then.
  if (input_sizes != nullptr) {
    RETURN_IF_ERROR(ResizeInputs(*input_sizes, interpreter.get()));
  }
  const TfLiteStatus status = TryToAllocate([&] {
    return TfLiteInterpreterModifyGraphWithDelegate(interpreter.get(),
                                                    delegate.get());
  });
  if (status != kTfLiteOk) {
    return util::InternalError("Conversion from TfLite model failed.");
  }
  return util::OkStatus();
}

util::Status ConvertTfliteToModelWithTransforms(const TfLiteModel& model,
                                                Model* graph) {
  // Null keeps the input sizes of the model.
  RETURN_IF_ERROR(ConvertTfliteToModel(model, nullptr, graph));
  return SimplifyGraph(graph);
}

util::Status ConvertTfliteToModelWithTransforms(
    const TfLiteModel& model, const std::vector<flow::HWC>& input_sizes,
    Model* graph) {
  RETURN_IF_ERROR(ConvertTfliteToModel(model, &input_sizes, graph));
  return SimplifyGraph(graph);
}

}  // namespace research::ombrin
