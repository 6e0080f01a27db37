#ifndef KORVANE_APPS_HALIDE_PIPELINE_ENTRY_H_
#define KORVANE_APPS_HALIDE_PIPELINE_ENTRY_H_

#include <HalideRuntime.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "ipu_runtime/pipeline_parameter.h"

// What the entry points of all pipelines for the image processor have in
// common: they check their images, tell callers who ask how much of them they
// would read, and run the pipeline's graph.
namespace korvane::halide {

// --- Coordinates. Callers choose them, so they are computed in 64 bits.

// Inclusive.
struct Range {
  int64_t extent() const { return last - first + 1; }
  // The first wins if the range is empty.
  int64_t Clamp(int64_t value) const {
    return std::max(std::min(value, last), first);
  }
  Range Clamp(const Range& other) const {
    return {Clamp(other.first), Clamp(other.last)};
  }

  int64_t first = 0;
  int64_t last = 0;
};

using Region = std::array<Range, 2>;  // Columns and rows.

// A region whose columns and rows follow the same rule.
template <typename Function>
Region ForBothAxes(const Function& get_range) {
  return {get_range(0), get_range(1)};
}

// --- Pipelines

struct Image {
  std::string name;
  bool is_output;
  halide_type_t type;
  // Above 0, it has a third dimension for them.
  int32_t num_components = 0;
  bool is_interleaved = false;
  int32_t stripe_tag = 0;  // Of outputs.
};

// What a pipeline does with images of certain regions.
struct Accesses {
  // By image, in their order. What it writes is the caller's choice.
  std::vector<Region> regions;
  // Numbers that graphs may ask for, by names that are fixed. The library's own
  // graphs ask for none; those from elsewhere may.
  std::vector<std::pair<std::string, int64_t>> scalars;
  struct Border {
    const char* name;
    Region region;
    ipu_runtime::InternalBuffer::Padding padding =
        ipu_runtime::InternalBuffer::kRepeatEdge;
  };
  std::vector<Border> borders;
};

struct Pipeline {
  std::string name;
  std::string function_names;
  std::vector<Image> images;  // In the order of their names.
  // Pipelines with several levels share this function.
  Accesses (*get_accesses)(const std::vector<Region>& images, int level);
  int level = 0;
  // Whether callers who ask for the size of an output get it back as it is.
  bool keeps_output_queries = false;
};

// A number with 14 bits behind the point, which programs read as a constant.
struct Constant {
  const char* name;
  float value;
};

// One call of an entry point, with its images in the pipeline's order. Returns
// 0, an error code of Halide's, or -1; errors are reported. An image without
// memory asks for its size.
int RunPipeline(void* user_context, const Pipeline& pipeline,
                const std::vector<halide_buffer_t*>& images,
                const std::vector<Constant>& constants = {});

// -32768 to 32767; nearest, and to the even one if there are two.
int16_t ToFixedPoint(float value);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_PIPELINE_ENTRY_H_
