/*
 * Tells how the image processor sees an argument of a pipeline and writes arguments out as text.
 * GetElementType puts that text into its report, so printing has to cope with types that the
 * processor refuses, such as handles.
 */
#include "ipu_runtime/pipeline_parameter.h"

#include "absl/strings/str_cat.h"
#include "absl/strings/strip.h"
#include "base/text_stream.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// By their numbers.
constexpr const char* kKinds[] = {"scalar", "inbuf", "outbuf"};
constexpr const char* kTypes[] = {"int", "uint", "float", "handle"};
// Indexed by Usage, 0 to 6. A new usage needs its name here, at its number, or printing reads past
// the end.
constexpr const char* kUsages[] = {"none",  "inout", "accum", "histogram",
                                   "const", "lut",   "block"};

}  // namespace

bool PipelineParameter::IsTransferred() const {
  return usage == Usage::kInOut || usage == Usage::kAccumulator ||
         usage == Usage::kHistogram;
}

// A name without the suffix just gets the prefix: "addend" becomes "__addend".
std::string PipelineParameter::GetSymbolName() const {
  return absl::StrCat("__", absl::StripSuffix(name, ".buffer"));
}

std::optional<ImxNumericType> PipelineParameter::GetElementType() const {
  const auto is = [this](halide_type_code_t code, int bits) {
    return type.code == code && type.bits == bits;
  };
  if (is(halide_type_int, 8)) return IMX_INT8;
  if (is(halide_type_int, 16)) return IMX_INT16;
  if (is(halide_type_int, 32)) return IMX_INT32;
  if (is(halide_type_uint, 8)) return IMX_UINT8;
  if (is(halide_type_uint, 16)) return IMX_UINT16;
  if (is(halide_type_uint, 32)) return IMX_UINT32;
  if (is(halide_type_float, 32)) return IMX_FLOAT32;
  // Tells a wrong width from a wrong type: int64 is reported as a bitwidth, but a 64-bit float or
  // a handle as a parameter type.
  const bool is_integer = type.code <= halide_type_uint;
  Report(absl::StrCat("Unsupported ",
                      is_integer ? "bitwidth " : "parameter type ",
                      ToText(*this), "\n"));
  return std::nullopt;
}

std::ostream& operator<<(std::ostream& stream,
                         const PipelineParameter& parameter) {
  // The bits are a byte, which a stream would write as a character, hence the cast to int.
  stream << "[" << parameter.index << ":" << parameter.name << ":"
         << kKinds[parameter.kind] << ":" << kTypes[parameter.type.code]
         << static_cast<int>(parameter.type.bits) << ":";
  if (parameter.is_scalar()) {
    stream << parameter.value;
  } else {
    stream << static_cast<const void*>(parameter.buffer);
  }
  return stream << ":" << kUsages[static_cast<int>(parameter.usage)]
                << (parameter.is_early ? ":early" : ":late")
                << (parameter.is_tiled ? ":tiled" : "") << ":stripe_width"
                << parameter.stripe_tag << "]";
}

std::string ToText(const PipelineParameter& parameter) {
  base::TextStream text;
  text << parameter;
  return text.str();
}

}  // namespace ipu_runtime
