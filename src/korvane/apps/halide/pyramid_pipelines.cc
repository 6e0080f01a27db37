/*
 * Works out which parts of their inputs two pyramid pipelines read for the outputs a caller wants,
 * and offers each pipeline through three entry points: a direct call, one with an argument array,
 * and one that returns metadata. A direct call puts its buffers into the order of the pipeline's
 * image list and hands them to RunPipeline, which calls back into the access function here. The
 * access functions, the direct calls and the index lists for the metadata all depend on the order
 * of that list, so they have to change together.
 */
#include <algorithm>
#include <array>
#include <vector>

#include "korvane/apps/halide/ipu_pipelines.h"
#include "korvane/apps/halide/pipeline_entry.h"

namespace korvane::halide {
namespace {

const halide_type_t kUint8(halide_type_uint, 8);
const halide_type_t kInt16(halide_type_int, 16);

// --- Gaussian pyramid

// Images 0 to 4 are level 4, levels 1 to 3 and the input.
constexpr size_t kInput = 4;

// What one axis of each level reads of the one above it: three neighbours of
// every second element. Beyond its last element, each level goes on with that.
struct GaussianAxis {
  // Goes from level 4 back to the input: each level must supply what the next one reads, together
  // with what the caller wants of it. With input 0 to 63 and level 4 wanted from 0 to 3, level 3
  // needs -1 to 7, clamped to 0 to 7; then level 2 needs 0 to 15, level 1 0 to 31 and the input 0
  // to 63, if the caller wants no more of them.
  GaussianAxis(const std::vector<Region>& images, int axis)
      : input(images[kInput][axis]) {
    needed[4] = images[0][axis];
    for (int level = 3; level >= 0; --level) {
      needed[level] = LevelRange(level).Clamp(
          {2 * needed[level + 1].first - 1, 2 * needed[level + 1].last + 1});
      // The input is not written, and images[0] is level 4, so the lines below must not run for
      // level 0.
      if (level == 0) break;
      const Range& wanted = images[static_cast<size_t>(level)][axis];
      // Not clamped to the level: the next round clamps what it reads for this one.
      needed[level] = {std::min(needed[level].first, wanted.first),
                       std::max(needed[level].last, wanted.last)};
    }
  }

  // Each level begins where the input does and has half the elements of the one above, rounded up:
  // 65 become 33, then 17, then 9.
  Range LevelRange(int level) const {
    return {input.first, input.first + ((input.extent() - 1) >> level)};
  }

  Range input;
  std::array<Range, 5> needed;  // By level.
};

Accesses GetGaussianAccesses(const std::vector<Region>& images, int) {
  const GaussianAxis x(images, 0), y(images, 1);
  const auto level_region = [&](int level) {
    return Region{x.LevelRange(level), y.LevelRange(level)};
  };
  const Region& half = images[1];
  Accesses accesses;
  accesses.regions = images;
  accesses.regions[kInput] = {x.needed[0], y.needed[0]};
  // t179 and t180 lie one past the input's last element, and t181 and t182 are lengths less one;
  // the others are first or last coordinates. Those from half are what the caller wants of level
  // 1, which can be less than what is computed of it.
  accesses.scalars = {{"downsampling$2.s0.x.min", x.needed[3].first},
                      {"downsampling$2.s0.y.min", y.needed[3].first},
                      {"gauss_layer_copy_0.min.0", half[0].first},
                      {"gauss_layer_copy_0.min.1", half[1].first},
                      {"gaussian_l0_in.min.0", x.input.first},
                      {"gaussian_l0_in.min.1", y.input.first},
                      {"t158", y.needed[2].last},
                      {"t159", y.needed[2].first},
                      {"t160", x.needed[2].last},
                      {"t161", x.needed[2].first},
                      {"t162", y.LevelRange(1).last},
                      {"t163", half[1].last},
                      {"t164", x.LevelRange(1).last},
                      {"t165", half[0].last},
                      {"t177", x.LevelRange(3).last},
                      {"t178", y.LevelRange(3).last},
                      {"t179", x.input.last + 1},
                      {"t180", y.input.last + 1},
                      {"t181", x.needed[3].last - x.needed[3].first},
                      {"t182", y.needed[3].last - y.needed[3].first},
                      {"t184", x.LevelRange(2).last},
                      {"t186", y.LevelRange(2).last}};
  // Levels 0 to 3 are read, so each gets a border, at the edge of the whole level and not of the
  // part that is needed.
  accesses.borders = {{"gaussian_l0_in", level_region(0)},
                      {"downsampling", level_region(1)},
                      {"downsampling$1", level_region(2)},
                      {"downsampling$2", level_region(3)}};
  return accesses;
}

const Pipeline& GetGaussianPyramid() {
  static const Pipeline* const pipeline =
      new Pipeline{"ipu_PyramidGaussianAllLayersCombinedLaunch",
                   "downsampling,downsampling$1,downsampling$2,downsampling$3,"
                   "gauss_layer_copy_0,gauss_layer_copy_1,gauss_layer_copy_2,",
                   {{"downsampling$3", true, kUint8, 0, false, 128},
                    {"gauss_layer_copy_0", true, kUint8, 0, false, 1024},
                    {"gauss_layer_copy_1", true, kUint8, 0, false, 512},
                    {"gauss_layer_copy_2", true, kUint8, 0, false, 256},
                    {"gaussian_l0_in", false, kUint8}},
                   &GetGaussianAccesses};
  return *pipeline;
}

// --- Laplacian level

Accesses GetLaplaceAccesses(const std::vector<Region>& images, int) {
  // The coarse image's own region plays no part here; CheckImages later compares it with the
  // result.
  const Region &fine = images[0], &laplace = images[2];
  // The coarse image counts from 0, wherever the fine one begins.
  const Region last_coarse = ForBothAxes([&](int axis) {
    return Range{0, (fine[axis].extent() - 1) >> 1};
  });
  Accesses accesses;
  accesses.regions = images;
  accesses.regions[0] =
      ForBothAxes([&](int axis) { return fine[axis].Clamp(laplace[axis]); });
  accesses.regions[1] = ForBothAxes([&](int axis) {
    const Range whole = {0, fine[axis].extent() - 1};
    // Covers x >> 1 and (x + 1) >> 1 for each output element x. With fine columns 0 to 63, output
    // 10 to 20 reads 5 to 10. For output up to 63, the clamp holds 64 at 63, so the end is 31, the
    // last coarse column, and not 32.
    return Range{whole.Clamp(laplace[axis].first) >> 1,
                 whole.Clamp(laplace[axis].last + 1) >> 1};
  });
  // t83 and t87 differ once the fine image does not begin at 0: for columns 16 to 79 they are 79
  // and 63.
  accesses.scalars = {{"gaussian_l0.extent.0", fine[0].extent()},
                      {"gaussian_l0.extent.1", fine[1].extent()},
                      {"gaussian_l0.min.0", fine[0].first},
                      {"gaussian_l0.min.1", fine[1].first},
                      {"t81", last_coarse[0].last},
                      {"t82", last_coarse[1].last},
                      {"t83", fine[0].last},
                      {"t84", fine[1].last},
                      {"t87", fine[0].extent() - 1},
                      {"t88", fine[1].extent() - 1}};
  accesses.borders = {{"gaussian_l1", last_coarse}, {"gaussian_l0", fine}};
  return accesses;
}

const Pipeline& GetLaplaceLayer() {
  static const Pipeline* const pipeline =
      new Pipeline{"ipu_PyramidLaplaceLayer",
                   "laplace,",
                   {{"gaussian_l0", false, kUint8},
                    {"gaussian_l1", false, kUint8},
                    {"laplace", true, kInt16, 0, false, 1920}},
                   &GetLaplaceAccesses};
  return *pipeline;
}

// --- What callers learn of arguments

constexpr char kTarget[] =
    "arm-32-android-c_plus_plus_name_mangling-ipu2-ipu_static-ipu_v1-ipu_v2-"
    "ipu_v3-ipu_v4-ipu_v5-ipu_v6-legacy_buffer_wrappers-no_runtime-"
    "user_context";

halide_filter_argument_t DescribeContext() {
  halide_filter_argument_t argument = {};
  argument.name = "__user_context";
  argument.kind = halide_argument_kind_input_scalar;
  argument.type = halide_type_t(halide_type_handle, 64);
  return argument;
}

halide_filter_argument_t DescribeImage(const Image& image) {
  halide_filter_argument_t argument = {};
  // Points into the image, which has to outlive the description; the pipelines here are never
  // deleted.
  argument.name = image.name.c_str();
  argument.kind = image.is_output ? halide_argument_kind_output_buffer
                                  : halide_argument_kind_input_buffer;
  // Holds for both pipelines here, whose images have no components.
  argument.dimensions = 2;
  argument.type = image.type;
  return argument;
}

// Lasts as long as the process. The order is that of the arguments.
const halide_filter_metadata_t* Describe(const Pipeline& pipeline,
                                         const std::vector<size_t>& order) {
  auto* const arguments = new halide_filter_argument_t[1 + order.size()];
  arguments[0] = DescribeContext();
  for (size_t i = 0; i < order.size(); ++i) {
    arguments[1 + i] = DescribeImage(pipeline.images[order[i]]);
  }
  return new halide_filter_metadata_t{
      halide_filter_metadata_t::VERSION, static_cast<int32_t>(1 + order.size()),
      arguments, kTarget, pipeline.name.c_str()};
}

halide_buffer_t* BufferOf(void* argument) {
  return static_cast<halide_buffer_t*>(argument);
}

}  // namespace
}  // namespace korvane::halide

using korvane::halide::BufferOf;

// The arguments run from the input to level 4, while the pipeline's images begin with level 4 and
// end with the input; levels 1 to 3 keep their order.
int ipu_PyramidGaussianAllLayersCombinedLaunch(void* user_context,
                                               halide_buffer_t* gaussian_l0_in,
                                               halide_buffer_t* level1,
                                               halide_buffer_t* level2,
                                               halide_buffer_t* level3,
                                               halide_buffer_t* level4) {
  return korvane::halide::RunPipeline(
      user_context, korvane::halide::GetGaussianPyramid(),
      {level4, level1, level2, level3, gaussian_l0_in});
}

// args[0] points to the context pointer and is read through once more; the others are the buffers
// themselves.
int ipu_PyramidGaussianAllLayersCombinedLaunch_argv(void** args) {
  return ipu_PyramidGaussianAllLayersCombinedLaunch(
      *static_cast<void**>(args[0]), BufferOf(args[1]), BufferOf(args[2]),
      BufferOf(args[3]), BufferOf(args[4]), BufferOf(args[5]));
}

const halide_filter_metadata_t*
ipu_PyramidGaussianAllLayersCombinedLaunch_metadata() {
  // The list gives the image index of each argument: 4 for the input, 1 to 3 for those levels, 0
  // for level 4. It is built at the first call, and later calls return the same pointer.
  static const halide_filter_metadata_t* const metadata =
      korvane::halide::Describe(korvane::halide::GetGaussianPyramid(),
                                {4, 1, 2, 3, 0});
  return metadata;
}

// Argument order and image order agree here, so nothing is rearranged, and the metadata lists 0,
// 1, 2.
int ipu_PyramidLaplaceLayer(void* user_context, halide_buffer_t* gaussian_l0,
                            halide_buffer_t* gaussian_l1,
                            halide_buffer_t* laplace) {
  return korvane::halide::RunPipeline(user_context,
                                      korvane::halide::GetLaplaceLayer(),
                                      {gaussian_l0, gaussian_l1, laplace});
}

// Expects four entries: the context, then the three buffers.
int ipu_PyramidLaplaceLayer_argv(void** args) {
  return ipu_PyramidLaplaceLayer(*static_cast<void**>(args[0]),
                                 BufferOf(args[1]), BufferOf(args[2]),
                                 BufferOf(args[3]));
}

const halide_filter_metadata_t* ipu_PyramidLaplaceLayer_metadata() {
  static const halide_filter_metadata_t* const metadata =
      korvane::halide::Describe(korvane::halide::GetLaplaceLayer(), {0, 1, 2});
  return metadata;
}
