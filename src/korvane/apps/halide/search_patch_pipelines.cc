/*
 * Describes three entry points that search tiles 16 or 12 pixels apart: which parts of the images
 * they read, and which scalars go with that. GetAccesses turns the regions of a call's four
 * buffers into one Search for each axis, and the two together give the regions, scalars and
 * borders. Ranges here include their last element.
 */
#include <algorithm>
#include <vector>

#include "korvane/apps/halide/ipu_pipelines.h"
#include "korvane/apps/halide/pipeline_entry.h"

namespace korvane::halide {
namespace {

const halide_type_t kUint8(halide_type_uint, 8);
const halide_type_t kInt16(halide_type_int, 16);

// This order is shared by MakePipeline's list and the buffers that the macro passes, so all three
// must change together. The entry points themselves take the previous image first.
enum ImageIndex : size_t { kCurrent, kOffset, kRefinedOffset, kPrevious };

// Where the tiles of one axis are searched.
struct Search {
  // What is read around the tiles of each image, and the first column of the
  // gradient.
  Search(const Range& tiles, const Range& current, int64_t stride)
      : stride(stride),
        tiles(tiles),
        current(current),
        last(std::max(stride * tiles.last, current.first)) {
    // Small tiles have a wider gradient.
    const int64_t margin = stride == 16 ? 0 : 2;
    // Only the upper end is bounded: for tile 0 and stride 12 this is -2, even if the image begins
    // at 0. An empty image counts as one pixel wide, so that the bound is its first column and not
    // the one before.
    gradient =
        std::min(stride * tiles.first - margin,
                 current.first + std::max<int64_t>(current.extent(), 1) - 1);
    // One pixel more than the gradient on either side, cut to the image: tiles 0 to 3 of stride 16
    // in columns 0 to 63 read 0 to 49. As max is applied last, an empty image gives its first
    // column and no reversed range.
    read_current = {
        std::max(std::min(stride * tiles.first - margin - 1, current.last - 1),
                 current.first),
        std::max(std::min(last + 1, current.last), current.first)};
    // The previous image is only read where the current one is.
    read_previous = current.Clamp(
        {stride * tiles.first - 32 - margin, stride * tiles.last + 33});
  }

  int64_t stride;
  Range tiles, current;
  int64_t last;
  int64_t gradient;
  Range read_current, read_previous;
};

// Both strides follow the same sums under different names. Four tiles from 0 with stride 16 span 0
// to 48, which is 16 * 4 - 15 = 49 long, and the previous image's window, before it is cut, spans
// -32 to 81, which is 16 * 4 + 50 = 114. With stride 12, the margin of 2 moves both starts: -2 to
// 36 makes 39, and -34 to 69 makes 104.
void AddScalars(const Search& x, const Search& y, Accesses* accesses) {
  const auto end = [](const Search& axis) { return axis.current.last + 1; };
  if (x.stride == 16) {
    accesses->scalars = {{"current.min.0", x.current.first},
                         {"current.min.1", y.current.first},
                         {"gradient.s0.x.min", x.gradient},
                         {"gradient.s0.y.min", y.gradient},
                         {"out_out_out_offset_im.extent.0", x.tiles.extent()},
                         {"out_out_out_offset_im.extent.1", y.tiles.extent()},
                         {"out_out_out_offset_im.min.0", x.tiles.first},
                         {"out_out_out_offset_im.min.1", y.tiles.first},
                         {"t4922", 16 * x.tiles.extent() - 15},
                         {"t4923", 16 * y.tiles.extent() - 15},
                         {"t4926", 16 * x.tiles.extent() + 50},
                         {"t4927", 16 * y.tiles.extent() + 50},
                         {"t4930", end(x)},
                         {"t4931", end(y)},
                         {"t4932", x.last - x.gradient},
                         {"t4933", x.last - x.gradient + 1},
                         {"t4934", y.last - y.gradient},
                         {"t4935", y.last - y.gradient + 1},
                         {"t4938", 16 * x.tiles.first},
                         {"t4939", 16 * y.tiles.first}};
    return;
  }
  accesses->scalars = {{"current.min.0", x.current.first},
                       {"current.min.1", y.current.first},
                       {"out_out_out_offset_im.extent.0", x.tiles.extent()},
                       {"out_out_out_offset_im.extent.1", y.tiles.extent()},
                       {"out_out_out_offset_im.min.0", x.tiles.first},
                       {"out_out_out_offset_im.min.1", y.tiles.first},
                       {"t5029", y.last - y.gradient},
                       {"t5031", x.last - x.gradient},
                       {"t5040", 12 * x.tiles.extent() - 9},
                       {"t5041", 12 * y.tiles.extent() - 9},
                       {"t5042", 12 * x.tiles.first - 2},
                       {"t5043", 12 * y.tiles.first - 2},
                       {"t5044", 12 * x.tiles.extent() + 56},
                       {"t5045", 12 * y.tiles.extent() + 56},
                       {"t5046", 12 * x.tiles.first - 34},
                       {"t5047", 12 * y.tiles.first - 34},
                       {"t5048", end(x)},
                       {"t5049", end(y)},
                       {"t5055", x.gradient},
                       {"t5057", y.gradient}};
}

Accesses GetAccesses(const std::vector<Region>& images, int stride) {
  const Region& tiles = images[kRefinedOffset];
  const Region& current = images[kCurrent];
  const Search x(tiles[0], current[0], stride);
  const Search y(tiles[1], current[1], stride);
  Accesses accesses;
  accesses.regions = images;
  accesses.regions[kCurrent] = {x.read_current, y.read_current};
  accesses.regions[kPrevious] = {x.read_previous, y.read_previous};
  // Guesses are read for just the tiles that are written.
  accesses.regions[kOffset] = tiles;
  AddScalars(x, y, &accesses);
  // The previous image gets the current one's region too, in line with the clamp in Search.
  accesses.borders = {
      {"previous", current},
      {"current", current},
      {"gradient", current, ipu_runtime::InternalBuffer::kConstant}};
  return accesses;
}

Pipeline MakePipeline(const char* name, int stride) {
  return {name,
          "constant_exterior$1,constant_exterior$2,gradient,inverse_hessian,"
          "out_offset_im,out_out_offset_im,out_out_out_offset_im,",
          {{"current", false, kUint8},
           {"offset", false, kInt16, 3},
           {"out_out_out_offset_im", true, kInt16, 3, false, 32},
           {"previous", false, kUint8}},
          &GetAccesses,
          stride,
          /*keeps_output_queries=*/true};
}

}  // namespace
}  // namespace korvane::halide

// The pipeline is made once, on the first call, even if threads race for it. It is never deleted,
// so nothing is torn down at exit. Names are qualified because the macro expands outside the
// namespace.
#define KORVANE_DEFINE_SEARCH(function, stride)                                \
  int function(void* user_context, halide_buffer_t* previous,                  \
               halide_buffer_t* current, halide_buffer_t* offset,              \
               halide_buffer_t* refined_offset) {                              \
    static const auto* const pipeline = new korvane::halide::Pipeline(         \
        korvane::halide::MakePipeline(#function, stride));                     \
    return korvane::halide::RunPipeline(                                       \
        user_context, *pipeline, {current, offset, refined_offset, previous}); \
  }
KORVANE_DEFINE_SEARCH(ipu_search_patch_halide, 16)
KORVANE_DEFINE_SEARCH(ipu_search_patch_duplicated_halide, 16)
KORVANE_DEFINE_SEARCH(ipu_search_patch_stride12_halide, 12)
#undef KORVANE_DEFINE_SEARCH
