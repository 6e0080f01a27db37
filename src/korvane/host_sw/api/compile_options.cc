/*
 * Turns what a caller passes for compilation into settings of the compiler and symbols of its
 * programs. Both functions go through an array in order, log the first bad entry and return
 * IMX_INVALID_ARGUMENT. Options read before a bad one stay changed, whereas programs get their
 * values only after the last parameter has passed its checks.
 */
#include "korvane/host_sw/api/compile_options.h"

#include <optional>

#include "base/log.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/parameter_type.h"

namespace imx_internal {
namespace {

using korvane::SymbolInfo;

// Whether programs may be compiled for a value of this name. They may also know
// it as a label, as an image, or as a parameter of each job.
bool CheckName(const std::string& name, const korvane::Pipeline& pipeline) {
  // A program that does not know the name is no obstacle, even if none does. One that knows it
  // must have it as an external symbol outside the buffer; a single other use refuses the value.
  for (const korvane::PipelineStage* stage : pipeline.compute_stages()) {
    const korvane::Program& program = *stage->program();
    if (!program.HasSymbol(name)) continue;
    const SymbolInfo& symbol = program.symbol_table().GetSymbol(name);
    if (symbol.kind == korvane::SYMBOL_EXTERNAL && !symbol.store_in_buffer) {
      continue;
    }
    LOG(ERROR) << "No program can be compiled for a value of " << name << ": "
               << program.name() << " knows it as "
               << (symbol.store_in_buffer ? "a parameter that each job gives it"
                                          : "something else");
    return false;
  }
  return true;
}

}  // namespace

ImxError ReadCompileOptions(const ImxCompileGraphInfo& info,
                            CompileOptions* options) {
  for (int32_t i = 0; i < info.num_options; ++i) {
    const auto& [key, value] = info.options[i];
    const bool is_text =
        key == IMX_OPTION_DUMP_PATH || key == IMX_OPTION_RESERVED_TEXT;
    bool is_good = value.type == (is_text ? IMX_OPTION_VALUE_TYPE_POINTER
                                          : IMX_OPTION_VALUE_TYPE_INT64);
    // Read only for options that carry a number. Whatever is not 0 counts as true, so 2 does, too.
    const bool flag = !is_text && value.int64_value != 0;
    switch (key) {
      case IMX_OPTION_DUMP_PATH:
        // A std::string cannot be made from a null pointer, so this is refused before the
        // assignment.
        is_good = is_good && value.pointer_value != nullptr;
        if (is_good) {
          options->dump_path = static_cast<const char*>(value.pointer_value);
        }
        break;
      // Accepted with a pointer, but changes nothing.
      case IMX_OPTION_RESERVED_TEXT:
        break;
      case IMX_OPTION_GENERATE_PISA:
        options->generates_pisa = flag;
        break;
      case IMX_OPTION_USE_ASSEMBLER:
        options->uses_assembler = flag;
        break;
      case IMX_OPTION_RUNTIME_STRIPING:
        options->has_stripes = flag;
        break;
      default:
        LOG(ERROR) << "Unknown option for a graph: " << key;
        return IMX_INVALID_ARGUMENT;
    }
    if (!is_good) {
      LOG(ERROR) << "Option " << key << " for a graph needs "
                 << (is_text ? "a text" : "a number");
      return IMX_INVALID_ARGUMENT;
    }
  }
  return IMX_SUCCESS;
}

ImxError DefineEarlyParameters(const ImxCompileGraphInfo& info,
                               korvane::Pipeline* pipeline,
                               std::map<std::string, int64_t>* parameters) {
  parameters->clear();
  for (int32_t i = 0; i < info.num_parameter_settings; ++i) {
    const ImxParameterSetting& setting = info.parameter_settings[i];
    const bool is_good = setting.node == nullptr && setting.name != nullptr &&
                         setting.value != nullptr &&
                         setting.type.shape.dimensions == 0;
    // The value is read only if the checks above hold, so not through a null pointer. A type that
    // gives no number ends in the same error.
    const std::optional<int64_t> value =
        is_good ? ReadScalarAsInt64(setting.type.element_type, setting.value)
                : std::nullopt;
    if (!value.has_value()) {
      LOG(ERROR) << "No program can be compiled for parameter " << i << ", "
                 << setting.type
                 << ": it needs a name, a single number and no node";
      return IMX_INVALID_ARGUMENT;
    }
    if (!CheckName(setting.name, *pipeline)) return IMX_INVALID_ARGUMENT;
    (*parameters)[setting.name] = *value;
  }
  // A name that was set twice is here once, with its last value.
  for (const auto& [name, value] : *parameters) {
    pipeline->DefineSymbolInAllPrograms(name, value);
  }
  return IMX_SUCCESS;
}

}  // namespace imx_internal
