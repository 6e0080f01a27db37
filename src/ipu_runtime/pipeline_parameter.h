#ifndef IPU_RUNTIME_PIPELINE_PARAMETER_H_
#define IPU_RUNTIME_PIPELINE_PARAMETER_H_

#include <HalideRuntime.h>

#include <cstdint>
#include <optional>
#include <ostream>
#include <string>

#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// What the image processor does with a parameter. The numbers are those of
// pipelines.
enum class Usage : int32_t {
  kNone = 0,  // Passed on as a value.
  kInOut = 1,
  kAccumulator = 2,
  kHistogram = 3,
  kConstant = 4,
  kLookupTable = 5,
  kBlock = 6,
};

// One argument of a pipeline's programs: a number or a Halide buffer.
struct PipelineParameter {
  enum Kind { kScalar, kInput, kOutput };

  bool is_scalar() const { return kind == kScalar; }
  // Whether its elements pass through a line buffer. The others are bound as
  // values.
  bool IsTransferred() const;
  // "__gaussian_l0" for "gaussian_l0.buffer": the name in compiled graphs.
  std::string GetSymbolName() const;
  // Nothing, after a report, for what the image processor doesn't know.
  std::optional<ImxNumericType> GetElementType() const;

  int32_t index = -1;  // Among those of its run, which sets it.
  std::string name;
  Kind kind = kScalar;
  halide_type_t type = halide_type_t(halide_type_int, 32);
  Usage usage = Usage::kNone;
  int32_t stripe_tag = 0;
  bool is_early = false;  // Compiled into the graph.
  bool is_tiled = false;

  int64_t value = 0;                  // Of a scalar.
  halide_buffer_t* buffer = nullptr;  // Or else this.
};

// "[0:gaussian_l0.extent.0:scalar:int32:640:none:late:stripe_width0]"
std::ostream& operator<<(std::ostream& stream,
                         const PipelineParameter& parameter);
std::string ToText(const PipelineParameter& parameter);

// An image between programs that is read beyond its edges.
struct InternalBuffer {
  enum Padding { kRepeatEdge = 0, kConstant = 1 };

  std::string name;
  Padding padding = kRepeatEdge;
  int32_t padding_value = 0;
  // Inclusive. Line buffers begin at multiples of 4.
  int32_t left = 0, right = 0, top = 0, bottom = 0;
};

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PIPELINE_PARAMETER_H_
