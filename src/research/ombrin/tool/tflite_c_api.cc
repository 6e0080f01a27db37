/*
 * Screens models that TensorFlow Lite has accepted, and turns the library's failures and messages
 * into statuses and log lines. The IsWhole overloads go down from a model to its graphs and their
 * operators, looking for negative tensor indices where a tensor has to be. NewTfLiteModel hands
 * out the model only if they find none.
 */
#include "research/ombrin/tool/tflite_c_api.h"

#include <algorithm>
#include <cstdio>
#include <new>

#include "base/log.h"
#include "research/ombrin/tool/tflite_model_generated.h"

namespace research::ombrin {
namespace {

using Indices = flatbuffers::Vector<int32_t>;

// Some inputs can be left out, which -1 stands for, but no results.
bool HasAll(const Indices* results) {
  // A missing list passes, as there is nothing to look up in it; {3, -1} does not.
  return results == nullptr ||
         std::all_of(results->begin(), results->end(),
                     [](int32_t tensor) { return tensor >= 0; });
}

bool IsWhole(const schema::Operator& operation) {
  const Indices* const inputs = operation.inputs();
  // Only the first input is required: {-1, 2} is refused, while {0, -1} and an empty list pass.
  const bool lacks_first =
      inputs != nullptr && inputs->size() > 0 && inputs->Get(0) < 0;
  return !lacks_first && HasAll(operation.outputs());
}

bool IsWhole(const schema::Graph& graph) {
  return HasAll(graph.outputs()) &&
         (graph.operators() == nullptr ||
          std::all_of(
              graph.operators()->begin(), graph.operators()->end(),
              [](const auto* operation) { return IsWhole(*operation); }));
}

bool IsWhole(const schema::Model& model) {
  return model.graphs() != nullptr &&
         std::all_of(model.graphs()->begin(), model.graphs()->end(),
                     [](const auto* graph) { return IsWhole(*graph); });
}

}  // namespace

TfLiteModelPtr NewTfLiteModel(const void* data, size_t size) {
  TfLiteModelPtr model(TfLiteModelCreate(data, size));
  // GetModel merely casts the bytes, so it has to wait until the library has accepted them.
  if (model == nullptr || IsWhole(*schema::GetModel(data))) return model;
  LOG(ERROR) << "The model is damaged.";
  return nullptr;
}

TfLiteStatus TryToAllocate(const std::function<TfLiteStatus()>& function) {
  try {
    // Exceptions other than bad_alloc still reach the caller.
    return function();
  } catch (const std::bad_alloc&) {
    LOG(ERROR) << "There is not enough memory for the model's tensors.";
    return kTfLiteError;
  }
}

void LogTfLiteMessage(void*, const char* format, va_list arguments) {
  char message[1024];
  // Cuts messages after 1023 characters and terminates them.
  vsnprintf(message, sizeof(message), format, arguments);
  LOG(WARNING) << "TensorFlow Lite: " << message;
}

}  // namespace research::ombrin
