/*
 * Takes one pipeline call from the caller's Halide buffers to a finished run on the image
 * processor. Null buffers are refused first, since the later steps read them; then the pipeline
 * works out which region of each image it touches. If a buffer is a bounds query, the queries are
 * answered from those regions and nothing runs. Otherwise the images are checked, constants go
 * into shared memory, the device gets its copies, and one run is executed. Images, regions and the
 * pipeline's image list share one index throughout, and the first error ends the call.
 */
#include "korvane/apps/halide/pipeline_entry.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>

#include "absl/strings/str_cat.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/pipeline_run.h"
#include "korvane/apps/halide/embedded_graphs.h"

namespace korvane::halide {
namespace {

using Images = std::vector<halide_buffer_t*>;

constexpr int64_t kMaxSize = std::numeric_limits<int32_t>::max();

int CountDimensions(const Image& image) {
  return image.num_components > 0 ? 3 : 2;
}

// Empty for a dimension that is missing.
Range RangeOf(const halide_buffer_t& buffer, int dimension) {
  // Also reached before the dimension count has been checked; {0, -1} has an extent of 0.
  if (dimension >= buffer.dimensions) return {0, -1};
  const halide_dimension_t& d = buffer.dim[dimension];
  // In 64 bits, as the sum may pass the 32-bit limit: min 2147483647 with extent 10 ends at
  // 2147483656.
  return {d.min, int64_t{d.min} + d.extent - 1};
}

int32_t ToInt(int64_t value) { return static_cast<int32_t>(value); }

// The checks of one call, in the order in which callers know them. All return 0
// or Halide's error code.
class ArgumentCheck {
 public:
  ArgumentCheck(void* user_context, const Pipeline& pipeline,
                const Images& buffers)
      : user_context_(user_context), pipeline_(pipeline), buffers_(buffers) {}

  // Goes from the last image to the first, so of several bad ones the last is reported. It has to
  // come before the other steps, because RangeOf reads dim of each image. A missing dim array is
  // reported as 0 dimensions.
  int CheckPresence() const {
    for (size_t i = buffers_.size(); i-- > 0;) {
      if (buffers_[i] == nullptr) {
        return halide_error_buffer_argument_is_null(
            user_context_, pipeline_.images[i].name.c_str());
      }
      if (buffers_[i]->dim == nullptr) {
        return halide_error_bad_dimensions(
            user_context_, LabelOf(i).c_str(), 0,
            CountDimensions(pipeline_.images[i]));
      }
    }
    return 0;
  }

  int CheckImages(const std::vector<Region>& accessed) const {
    using Check = int (ArgumentCheck::*)(size_t, const Region&) const;
    // Each check goes through all images before the next one starts: a wrong type in the last
    // image is reported ahead of a bad region in the first. CheckType leads because the later
    // checks index dim by the count that it has confirmed.
    for (const Check check :
         {&ArgumentCheck::CheckType, &ArgumentCheck::CheckRegion,
          &ArgumentCheck::CheckStrides, &ArgumentCheck::CheckSize}) {
      for (size_t i = 0; i < buffers_.size(); ++i) {
        const int error = (this->*check)(i, accessed[i]);
        if (error != 0) return error;
      }
    }
    return 0;
  }

 private:
  std::string LabelOf(size_t i) const {
    return absl::StrCat(pipeline_.images[i].is_output ? "Output" : "Input",
                        " buffer ", pipeline_.images[i].name);
  }

  int CheckType(size_t i, const Region&) const {
    const Image& image = pipeline_.images[i];
    const halide_buffer_t& buffer = *buffers_[i];
    if (buffer.type != image.type) {
      return halide_error_bad_type(user_context_, LabelOf(i).c_str(),
                                   buffer.type.as_u32(), image.type.as_u32());
    }
    if (buffer.dimensions != CountDimensions(image)) {
      return halide_error_bad_dimensions(user_context_, LabelOf(i).c_str(),
                                         buffer.dimensions,
                                         CountDimensions(image));
    }
    return 0;
  }

  int CheckRegion(size_t i, const Region& accessed) const {
    const Image& image = pipeline_.images[i];
    for (int d = 0; d < CountDimensions(image); ++d) {
      const Range valid = RangeOf(*buffers_[i], d);
      // Components count from 0, so an image with 3 needs 0 to 2; columns and rows come from the
      // pipeline's accesses.
      const Range needed =
          d == 2 ? Range{0, int64_t{image.num_components} - 1} : accessed[d];
      // An output's columns and rows are not compared with a needed range; only a negative extent
      // is refused for them, and 0 passes.
      const bool is_callers_choice = image.is_output && d < 2;
      if (!is_callers_choice &&
          (needed.first < valid.first || needed.last > valid.last)) {
        return halide_error_access_out_of_bounds(
            user_context_, LabelOf(i).c_str(), d, ToInt(needed.first),
            ToInt(needed.last), ToInt(valid.first), ToInt(valid.last));
      }
      if (valid.extent() < 0) {
        return halide_error_buffer_extents_negative(
            user_context_, LabelOf(i).c_str(), d, ToInt(valid.extent()));
      }
    }
    return 0;
  }

  int Require(size_t i, const char* field, int dimension, int32_t value,
              int32_t required) const {
    if (value == required) return 0;
    const std::string name =
        absl::StrCat(pipeline_.images[i].name, ".", field, ".", dimension);
    return halide_error_constraint_violated(user_context_, name.c_str(), value,
                                            absl::StrCat(required).c_str(),
                                            required);
  }

  int CheckStrides(size_t i, const Region&) const {
    const Image& image = pipeline_.images[i];
    const halide_dimension_t* const dim = buffers_[i]->dim;
    // Neighbouring columns must be one element apart, or one whole pixel: 3 for three interleaved
    // components. The row stride is left free, so rows may have gaps between them.
    int error = Require(i, "stride", 0, dim[0].stride,
                        image.is_interleaved ? image.num_components : 1);
    if (error != 0 || image.num_components == 0) return error;
    if (image.is_interleaved) error = Require(i, "stride", 2, dim[2].stride, 1);
    if (error == 0) error = Require(i, "min", 2, dim[2].min, 0);
    if (error == 0) {
      error = Require(i, "extent", 2, dim[2].extent, image.num_components);
    }
    return error;
  }

  int CheckSize(size_t i, const Region&) const {
    const char* const name = pipeline_.images[i].name.c_str();
    int64_t elements = 1;
    for (int d = 0; d < buffers_[i]->dimensions; ++d) {
      const halide_dimension_t& dimension = buffers_[i]->dim[d];
      // A stride may be negative, so the absolute value counts; two 32-bit factors cannot overflow
      // 64 bits. 65536 rows with a stride of 32768 span 2147483648, one more than allowed.
      const int64_t span =
          std::abs(int64_t{dimension.extent} * dimension.stride);
      if (span > kMaxSize) {
        return halide_error_buffer_allocation_too_large(
            user_context_, name, static_cast<uint64_t>(span), kMaxSize);
      }
      // The limit is applied after each factor, so the product is below 2^31 before the next one
      // and cannot overflow. 46341 by 46341 elements would be 2147488281, which is too many.
      elements *= dimension.extent;
      if (elements > kMaxSize) {
        return halide_error_buffer_extents_too_large(user_context_, name,
                                                     elements, kMaxSize);
      }
    }
    return 0;
  }

  void* const user_context_;
  const Pipeline& pipeline_;
  const Images& buffers_;
};

// Without gaps, as the pipeline wants it.
void AnswerQuery(const Image& image, const Region& region,
                 halide_buffer_t* buffer) {
  const int64_t width = region[0].extent();
  const int64_t height = region[1].extent();
  const int32_t components = std::max(image.num_components, 1);
  // The distance between neighbouring columns, in elements. 64 by 64 pixels with 3 components get
  // strides of 3, 192 and 1 if interleaved, else 1, 64 and 4096.
  const int32_t step = image.is_interleaved ? components : 1;
  buffer->device = 0;
  buffer->device_interface = nullptr;
  buffer->flags = 0;
  buffer->type = image.type;
  buffer->dimensions = CountDimensions(image);
  buffer->dim[0] = {ToInt(region[0].first), ToInt(width), step};
  buffer->dim[1] = {ToInt(region[1].first), ToInt(height), ToInt(step * width)};
  if (image.num_components > 0) {
    buffer->dim[2] = {0, components,
                      image.is_interleaved ? 1 : ToInt(width * height)};
  }
}

// Whether there were any.
bool AnswerQueries(const Pipeline& pipeline,
                   const std::vector<Region>& accessed,
                   const std::vector<Region>& regions, const Images& buffers) {
  bool has_queries = false;
  for (size_t i = 0; i < buffers.size(); ++i) {
    if (!buffers[i]->is_bounds_query()) continue;
    has_queries = true;
    const Image& image = pipeline.images[i];
    // Left as it is, but it still counts as a query, so the pipeline does not run.
    if (image.is_output && pipeline.keeps_output_queries) continue;
    AnswerQuery(image, image.is_output ? regions[i] : accessed[i], buffers[i]);
  }
  return has_queries;
}

// A constant in memory that host and image processor share.
class ConstantBuffer {
 public:
  ConstantBuffer() { buffer_.type = halide_type_t(halide_type_int, 16); }
  // Frees the memory when RunPipeline leaves early; the result is dropped.
  ~ConstantBuffer() { Free(nullptr); }
  // A copy would free the same memory twice. As it cannot move either, a vector of these has to
  // get its size at the start.
  ConstantBuffer(const ConstantBuffer&) = delete;
  ConstantBuffer& operator=(const ConstantBuffer&) = delete;

  int Allocate(void* user_context, int16_t value) {
    const int error = halide_device_and_host_malloc(
        user_context, &buffer_, halide_ipu_device_interface());
    if (error != 0) return error;
    if (buffer_.host == nullptr)
      return halide_error_out_of_memory(user_context);
    *reinterpret_cast<int16_t*>(buffer_.host) = value;
    // Without this mark, the later copy to the device would find nothing to do.
    buffer_.set_host_dirty();
    return 0;
  }
  int Free(void* user_context) {
    return buffer_.device != 0
               ? halide_device_and_host_free(user_context, &buffer_)
               : 0;
  }

  halide_buffer_t* get() { return &buffer_; }

 private:
  halide_buffer_t buffer_ = {};
};

// The suffix takes part in the later sort: $ comes before the dot, so a$1.buffer precedes
// a.buffer, though a alone precedes a$1.
ipu_runtime::PipelineParameter MakeParameter(
    const std::string& name, ipu_runtime::PipelineParameter::Kind kind,
    ipu_runtime::Usage usage, int32_t stripe_tag, halide_buffer_t* buffer) {
  ipu_runtime::PipelineParameter parameter;
  parameter.name = name + ".buffer";
  parameter.kind = kind;
  parameter.type = buffer->type;
  parameter.usage = usage;
  parameter.stripe_tag = stripe_tag;
  parameter.buffer = buffer;
  return parameter;
}

// Scalars are the first parameters; RunPipeline appends the buffers behind them and counts on that
// order.
ipu_runtime::PipelineRun MakeRun(const Pipeline& pipeline,
                                 const Accesses& accesses) {
  ipu_runtime::PipelineRun run;
  run.name = pipeline.name;
  run.function_names = pipeline.function_names;
  run.pipeline_irs = FindEmbeddedGraphs(run.GetGraphName());
  for (const auto& [name, value] : accesses.scalars) {
    ipu_runtime::PipelineParameter parameter;
    parameter.name = name;
    parameter.value = ToInt(value);
    run.parameters.push_back(parameter);
  }
  for (const Accesses::Border& border : accesses.borders) {
    const auto& [columns, rows] = border.region;
    run.internal_buffers.push_back({border.name, border.padding, 0,
                                    ToInt(columns.first), ToInt(columns.last),
                                    ToInt(rows.first), ToInt(rows.last)});
  }
  return run;
}

int CopyAllToDevice(void* user_context, std::vector<ConstantBuffer>* constants,
                    const Images& buffers) {
  Images all;
  for (auto it = constants->rbegin(); it != constants->rend(); ++it) {
    all.push_back(it->get());
  }
  // Outputs are included, since the copy also gives device memory to a buffer that has none.
  all.insert(all.end(), buffers.begin(), buffers.end());
  for (halide_buffer_t* const buffer : all) {
    const int error = halide_copy_to_device(user_context, buffer,
                                            halide_ipu_device_interface());
    if (error != 0) return error;
  }
  return 0;
}

}  // namespace

int RunPipeline(void* user_context, const Pipeline& pipeline,
                const std::vector<halide_buffer_t*>& images,
                const std::vector<Constant>& constants) {
  const ArgumentCheck check(user_context, pipeline, images);
  int error = check.CheckPresence();
  if (error != 0) return error;

  std::vector<Region> regions;
  for (const halide_buffer_t* const image : images) {
    regions.push_back(
        ForBothAxes([image](int axis) { return RangeOf(*image, axis); }));
  }
  // Runs on unchecked regions, because queries have to be answered before the images can be
  // checked.
  const Accesses accesses = pipeline.get_accesses(regions, pipeline.level);
  if (AnswerQueries(pipeline, accesses.regions, regions, images)) return 0;
  error = check.CheckImages(accesses.regions);
  if (error != 0) return error;

  // From here on, an early return frees the constants through their destructors.
  std::vector<ConstantBuffer> constant_buffers(constants.size());
  for (size_t i = 0; i < constants.size(); ++i) {
    error = constant_buffers[i].Allocate(user_context,
                                         ToFixedPoint(constants[i].value));
    if (error != 0) return error;
  }
  error = CopyAllToDevice(user_context, &constant_buffers, images);
  if (error != 0) return error;

  using ipu_runtime::PipelineParameter;
  using ipu_runtime::Usage;
  ipu_runtime::PipelineRun run = MakeRun(pipeline, accesses);
  const auto num_scalars = static_cast<ptrdiff_t>(run.parameters.size());
  for (size_t i = 0; i < images.size(); ++i) {
    const Image& image = pipeline.images[i];
    run.parameters.push_back(
        MakeParameter(image.name,
                      image.is_output ? PipelineParameter::kOutput
                                      : PipelineParameter::kInput,
                      Usage::kInOut, image.stripe_tag, images[i]));
  }
  for (size_t i = 0; i < constants.size(); ++i) {
    run.parameters.push_back(
        MakeParameter(constants[i].name, PipelineParameter::kInput,
                      Usage::kConstant, 0, constant_buffers[i].get()));
  }
  // Puts constants among the images by name and leaves the scalars in front, in their given order.
  std::sort(run.parameters.begin() + num_scalars, run.parameters.end(),
            [](const PipelineParameter& a, const PipelineParameter& b) {
              return a.name < b.name;
            });
  error = ipu_runtime::Execute(user_context, std::move(run));
  if (error != 0) return error;
  // Only after a successful run: the newest pixels are now on the device, and a later copy to the
  // host has to fetch them.
  for (size_t i = 0; i < images.size(); ++i) {
    if (pipeline.images[i].is_output) images[i]->set_device_dirty();
  }
  // The last constant is freed here so that its error becomes the result; the destructors free the
  // others and drop theirs.
  return constant_buffers.empty() ? 0
                                  : constant_buffers.back().Free(user_context);
}

// With 14 bits behind the point, 1 becomes 16384. 2 would be 32768 and is held at 32767; -2 just
// fits as -32768.
int16_t ToFixedPoint(float value) {
  // NaN would pass through the clamp, and its conversion to an integer is undefined.
  if (std::isnan(value)) return 0;
  return static_cast<int16_t>(
      std::clamp(std::nearbyint(value * 16384), -32768.0f, 32767.0f));
}

}  // namespace korvane::halide
