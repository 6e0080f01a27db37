#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_SHAPE_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_SHAPE_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <utility>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/base/range.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"

// What the compiler decided for a pipeline, so that it can be stored, compared
// and given to another copy of it. Stages and buffers are known by their ids.
namespace korvane::mapping {

// Which part of the image each stage and buffer covers, and what line buffers
// keep of it.
class PipelineShape {
 public:
  struct BufferShape {
    int64_t SizeInBytes() const;

    base::ImageRegion region;
    base::Range component_range;
    common::hardware::LineBufferSize size;
  };

  PipelineShape() = default;
  explicit PipelineShape(const Pipeline& pipeline);

  std::map<int32_t, base::ImageRegion>& stages() { return stages_; }
  const std::map<int32_t, base::ImageRegion>& stages() const { return stages_; }
  std::map<int32_t, BufferShape>& buffers() { return buffers_; }
  const std::map<int32_t, BufferShape>& buffers() const { return buffers_; }

  // The shape must know all stages, and all buffers that it would record.
  void ApplyTo(bool with_sizes, Pipeline* pipeline) const;
  // Grows until it also serves the other one, which must know as much.
  void Merge(const PipelineShape& other);

 private:
  std::map<int32_t, base::ImageRegion> stages_;
  std::map<int32_t, BufferShape> buffers_;
};

std::ostream& operator<<(std::ostream& stream, const PipelineShape& shape);

// Where the stages and buffers of a pipeline are on the image processor.
class PipelineMapping {
 public:
  struct Slice {
    int32_t lbp_id;
    int32_t lb_id;
    int32_t fb_base_address;
    int32_t sb_base_address;  // Of a sliding buffer's window, else 0.
    int64_t size_in_bytes;
  };
  using SliceKey = std::pair<int32_t, int32_t>;  // Buffer and slice.

  PipelineMapping() = default;
  // Everything must be mapped, and have its channels and line buffers.
  explicit PipelineMapping(const Pipeline& pipeline);

  std::map<int32_t, int32_t>& stencil_processors() { return processors_; }
  const std::map<int32_t, int32_t>& stencil_processors() const {
    return processors_;
  }
  std::map<int32_t, std::vector<int32_t>>& dma_channels() { return channels_; }
  const std::map<int32_t, std::vector<int32_t>>& dma_channels() const {
    return channels_;
  }
  std::map<SliceKey, Slice>& slices() { return slices_; }
  const std::map<SliceKey, Slice>& slices() const { return slices_; }

 private:
  std::map<int32_t, int32_t> processors_;
  std::map<int32_t, std::vector<int32_t>> channels_;
  std::map<SliceKey, Slice> slices_;
};

std::ostream& operator<<(std::ostream& stream, const PipelineMapping& mapping);

// Gives the buffers that need one their line-buffer sizes, by their ids. The
// sizes may come from images of other heights.
void ApplyBufferSizes(
    const std::map<int32_t, common::hardware::LineBufferSize>& sizes,
    Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_SHAPE_H_
