/*
 * Defines the entry points of the filters that blend a frame with the one before it. Each builds
 * its Pipeline once, on the first call, and hands it to RunPipeline with the buffers and weights.
 * The Pipeline names the graph and its images and points to a function that turns the buffers'
 * regions into Accesses: the part of each image to be used, the numbers the graph asks for by
 * name, and the borders of its inputs. Buffers, image descriptions and the enums that index
 * regions must all keep the same order.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "korvane/apps/halide/ipu_pipelines.h"
#include "korvane/apps/halide/pipeline_entry.h"

namespace korvane::halide {
namespace {

const halide_type_t kUint8(halide_type_uint, 8);
const halide_type_t kUint16(halide_type_uint, 16);
const halide_type_t kInt16(halide_type_int, 16);

// --- Filters work on blocks of 16 x 16 pixels. The noise profile and the
// alignment map have an entry for each block of the finest level, so a level
// has more of them per block the coarser it is.

constexpr int64_t kBlockSize = 16;

// The shift rounds down for negative places too: pixel -1 is in block -1, where a division would
// give 0.
int64_t BlockOf(int64_t pixel) { return pixel >> 4; }

// An entry covers 16 >> level pixels, so at level 2 pixels 0 to 92 need entries 0 to 23. At level
// 4 each pixel has its own; a higher level would make the shift negative.
Range GetNoiseEntries(const Range& output, int level) {
  return {output.first >> (4 - level), output.last >> (4 - level)};
}

// Unlike the noise entries, these are rounded out to whole blocks. At level 2, pixels 20 to 40
// touch blocks 1 and 2, which have entries 4 to 11.
Range GetAlignmentEntries(const Range& output, int level) {
  const int64_t entries = int64_t{1} << level;
  return {BlockOf(output.first) * entries,
          (BlockOf(output.last) + 1) * entries - 1};
}

// Where pixels of the frame before may have been.
Range GetPreviousPixels(const Range& output) {
  // 48 pixels more on both sides of the blocks that the output touches; 63 is the last block's own
  // 15 and 48. Pixels 20 to 40 lie in blocks that span 16 to 47, which gives -32 to 95. The result
  // can leave the image, so callers clamp it.
  return {kBlockSize * BlockOf(output.first) - 48,
          kBlockSize * BlockOf(output.last) + 63};
}

// --- Names of numbers that graphs from elsewhere may ask for. They are fixed,
// numbered ones too: none of the library's own programs has a "t303".

using Scalars = std::vector<std::pair<std::string, int64_t>>;

// "prev_laplace.min.0" and ".1".
void AddMins(const std::string& image, const Region& region, Scalars* scalars) {
  scalars->emplace_back(image + ".min.0", region[0].first);
  scalars->emplace_back(image + ".min.1", region[1].first);
}

// Two numbers that follow each other: "t303" and "t304".
void AddPair(int number, int64_t x, int64_t y, Scalars* scalars) {
  scalars->emplace_back(absl::StrCat("t", number), x);
  scalars->emplace_back(absl::StrCat("t", number + 1), y);
}

// Takes up two numbers, the last column and then the last row, so calls in a row step by 2.
void AddLasts(int number, const Region& region, Scalars* scalars) {
  AddPair(number, region[0].last, region[1].last, scalars);
}

// How many blocks there are, rows first, and where the first one begins.
void AddBlocks(int number, const Region& output, Scalars* scalars) {
  // Counts blocks that are only touched as well. Pixels 20 to 40 give (56 >> 4) - (20 >> 4) = 2.
  const auto count = [](const Range& pixels) {
    return BlockOf(pixels.last + kBlockSize) - BlockOf(pixels.first);
  };
  // Takes up four numbers. The counts have rows first, but the beginnings after them have columns
  // first.
  AddPair(number, count(output[1]), count(output[0]), scalars);
  AddPair(number + 2, kBlockSize * BlockOf(output[0].first),
          kBlockSize * BlockOf(output[1].first), scalars);
}

// --- The filter of one level of a Gaussian pyramid, or of the chroma plane,
// which is as large as level 1

enum FilterImage : size_t {
  // These index the regions and must follow the order of images in MakeGaussFilter and
  // MakeChromaFilter, and of the buffers that the entry points pass.
  kAlignmentMap,
  kCurrent,
  kNoiseProfile,
  kOutput,
  kPrevious
};

void SetFilterRegions(const std::vector<Region>& images, int level,
                      Accesses* accesses) {
  const Region& output = images[kOutput];
  // Narrows an image's region to what the output needs, but within what the image has: near the
  // upper left corner, for example, the wanted previous pixels begin at -48.
  const auto clamp = [&](size_t image, auto get_range) {
    accesses->regions[image] = ForBothAxes([&](int axis) {
      return images[image][axis].Clamp(get_range(output[axis]));
    });
  };
  // Has to come before the clamps, as it overwrites all regions. The output keeps its whole
  // region, and the current image is left to the callers.
  accesses->regions = images;
  clamp(kPrevious, GetPreviousPixels);
  clamp(kNoiseProfile,
        [level](const Range& o) { return GetNoiseEntries(o, level); });
  clamp(kAlignmentMap,
        [level](const Range& o) { return GetAlignmentEntries(o, level); });
}

void AddOutputScalars(const std::string& name, const Region& output,
                      Scalars* scalars) {
  scalars->emplace_back(name + ".extent.0", output[0].extent());
  scalars->emplace_back(name + ".extent.1", output[1].extent());
  AddMins(name, output, scalars);
}

std::string WithLevel(const std::string& name, int level) {
  return absl::StrCat(name, "_L", level);
}

Accesses GetGaussFilterAccesses(const std::vector<Region>& images, int level) {
  Accesses accesses;
  SetFilterRegions(images, level, &accesses);
  // Taken over as it is, not clamped to the current image's region as for chroma. This graph also
  // gets no numbers and no border for the current image.
  accesses.regions[kCurrent] = images[kOutput];
  Scalars* const scalars = &accesses.scalars;
  AddMins("alignment_map_", images[kAlignmentMap], scalars);
  AddMins("noise_profile", images[kNoiseProfile], scalars);
  AddOutputScalars(WithLevel("output_gaussian", level), images[kOutput],
                   scalars);
  AddMins("previous_pyramid", images[kPrevious], scalars);
  // Only the first number depends on the level, the steps from it don't. Level 0 gets t303 to t308
  // for the last pixels and t310 to t313 for the blocks; t309 is left out.
  const int number = level == 0 ? 303 : level == 4 ? 327 : 329;
  AddLasts(number, images[kPrevious], scalars);
  AddLasts(number + 2, images[kNoiseProfile], scalars);
  AddLasts(number + 4, images[kAlignmentMap], scalars);
  AddBlocks(number + 7, images[kOutput], scalars);
  // Borders are those of the whole images, not of the narrowed regions: they tell where an image
  // really ends.
  accesses.borders = {{"previous_pyramid", images[kPrevious]},
                      {"noise_profile", images[kNoiseProfile]},
                      {"alignment_map_", images[kAlignmentMap]}};
  return accesses;
}

Accesses GetChromaFilterAccesses(const std::vector<Region>& images, int level) {
  Accesses accesses;
  SetFilterRegions(images, level, &accesses);
  // Here the current image may be smaller than the output, so the region is clamped, and the graph
  // is told the image's first and last pixels.
  accesses.regions[kCurrent] = ForBothAxes([&](int axis) {
    return images[kCurrent][axis].Clamp(images[kOutput][axis]);
  });
  Scalars* const scalars = &accesses.scalars;
  AddMins("alignment_map", images[kAlignmentMap], scalars);
  AddMins("current_uv", images[kCurrent], scalars);
  AddMins("noise_profile", images[kNoiseProfile], scalars);
  AddOutputScalars("output_uv", images[kOutput], scalars);
  AddMins("previous_uv", images[kPrevious], scalars);
  // The same scheme as for luma with one more image: t389 to t396 for the last pixels, then t399
  // to t402 for the blocks.
  AddLasts(389, images[kPrevious], scalars);
  AddLasts(391, images[kNoiseProfile], scalars);
  AddLasts(393, images[kCurrent], scalars);
  AddLasts(395, images[kAlignmentMap], scalars);
  AddBlocks(399, images[kOutput], scalars);
  accesses.borders = {{"previous_uv", images[kPrevious]},
                      {"noise_profile", images[kNoiseProfile]},
                      {"current_uv", images[kCurrent]},
                      {"alignment_map", images[kAlignmentMap]}};
  return accesses;
}

// The images are in the order of FilterImage. The level goes into the names and, through the
// pipeline, to GetGaussFilterAccesses, so one function serves all five levels.
Pipeline MakeGaussFilter(int level) {
  const std::string output = WithLevel("output_gaussian", level);
  return {absl::StrCat("ipu_FxpProfiledGaussWienerFilterL", level, "Halide"),
          absl::StrCat("aligned,denoised,", output, ","),
          {{"alignment_map_", false, kInt16, 3, true},
           {"current_pyramid", false, kUint8},
           {"noise_profile", false, kUint16},
           {output, true, kUint8, 0, false, 480},
           {"previous_pyramid", false, kUint8}},
          &GetGaussFilterAccesses,
          level};
}

// Level 1 makes a noise entry cover 8 x 8 pixels and gives a block two alignment entries along
// each axis.
Pipeline MakeChromaFilter() {
  return {"ipu_FxpProfiledUVWienerFilterHalide",
          "aligned,denoised,output_uv,",
          {{"alignment_map", false, kInt16, 3, true},
           {"current_uv", false, kUint8, 2, true},
           {"noise_profile", false, kUint16},
           {"output_uv", true, kUint8, 2, true, 192},
           {"previous_uv", false, kUint8, 2, true}},
          &GetChromaFilterAccesses,
          /*level=*/1};
}

// --- The filter of one level of a Laplacian pyramid, which also puts the
// Gaussian one together again

enum DenoiserImage : size_t {
  // Must follow the order of images in MakeDenoiser and of the buffers in the entry points' macro.
  kDenoiserAlignmentMap,
  kDenoisedGauss1,
  kGauss0,
  kGauss1,
  kDenoisedGauss,
  kDenoisedLaplace,
  kDenoiserNoiseProfile,
  kPreviousLaplace
};

// The smallest range that covers both; a gap between them is included.
Range Union(const Range& a, const Range& b) {
  return {std::min(a.first, b.first), std::max(a.last, b.last)};
}

Accesses GetDenoiserAccesses(const std::vector<Region>& images, int level) {
  // The graph computes both outputs in one go from the same denoised differences, so inputs must
  // suffice for either, even if the caller's two buffers cover different parts.
  const Region output = ForBothAxes([&](int axis) {
    return Union(images[kDenoisedGauss][axis], images[kDenoisedLaplace][axis]);
  });
  const Region& fine = images[kGauss0];
  // The fine image counted from 0: one of 93 columns that begins at 10 has 10 to 102 in its own
  // region, but 0 to 92 here.
  const Region whole = ForBothAxes([&](int axis) {
    return Range{0, fine[axis].extent() - 1};
  });
  const auto clamp = [&](size_t image, auto get_range) {
    return ForBothAxes(
        [&](int axis) { return images[image][axis].Clamp(get_range(axis)); });
  };

  Accesses accesses;
  accesses.regions = images;
  accesses.regions[kGauss0] =
      clamp(kGauss0, [&](int axis) { return output[axis]; });
  // The coarse image counts from 0, wherever the fine one begins.
  accesses.regions[kGauss1] = ForBothAxes([&](int axis) {
    // Upsampling reads coarse pixels x >> 1 and (x + 1) >> 1, hence the + 1 at the end. For output
    // columns 10 to 92 of a 93-column image, 93 is clamped to 92, and coarse columns 5 to 46 are
    // needed. Without the clamp, an even last column of the coarse image could be overrun when the
    // width is even.
    return Range{whole[axis].Clamp(output[axis].first) >> 1,
                 whole[axis].Clamp(output[axis].last + 1) >> 1};
  });
  // Only the Gaussian output adds this image back, so its region alone decides, not the union.
  // Columns 10 to 92 need 5 to 46, as far as the image has them.
  accesses.regions[kDenoisedGauss1] = clamp(kDenoisedGauss1, [&](int axis) {
    const Range& gauss = images[kDenoisedGauss][axis];
    return Range{gauss.first >> 1, (gauss.last + 1) >> 1};
  });
  // From here on it is as in the plain filters, but for the union of both outputs.
  accesses.regions[kPreviousLaplace] = clamp(kPreviousLaplace, [&](int axis) {
    return GetPreviousPixels(output[axis]);
  });
  accesses.regions[kDenoiserNoiseProfile] =
      clamp(kDenoiserNoiseProfile,
            [&](int axis) { return GetNoiseEntries(output[axis], level); });
  accesses.regions[kDenoiserAlignmentMap] =
      clamp(kDenoiserAlignmentMap,
            [&](int axis) { return GetAlignmentEntries(output[axis], level); });

  // The coarse image's extent follows from the fine one's, not from its own buffer: 93 fine
  // columns give 0 to 46.
  const Region last_coarse = ForBothAxes([&](int axis) {
    return Range{0, whole[axis].last >> 1};
  });
  Scalars* const scalars = &accesses.scalars;
  AddMins("alignment_map", images[kDenoiserAlignmentMap], scalars);
  AddMins("curr_denoised_gauss_l1", images[kDenoisedGauss1], scalars);
  // An input this time, not an output; it needs the same four numbers, its extents and its first
  // pixel.
  AddOutputScalars("curr_gauss_l0", fine, scalars);
  const std::string laplace = WithLevel("denoised_laplace", level);
  // The name is without "_copy", unlike the output image's, and the place is the first pixel of
  // the union.
  scalars->emplace_back(laplace + ".s0.x.min", output[0].first);
  scalars->emplace_back(laplace + ".s0.y.min", output[1].first);
  AddMins("noise_profile", images[kDenoiserNoiseProfile], scalars);
  AddMins("prev_laplace", images[kPreviousLaplace], scalars);
  // Level 0 gets t436 to t447 for the last pixels of six images, t448 and t449 for the extents,
  // t453 to t456 for the blocks and t457 and t458 for the end of the fine image counted from 0.
  // Levels 1 to 3 have the same layout from t466 on. The steps leave gaps on purpose of the
  // numbering, so they must not be closed up.
  const int number = level == 0 ? 436 : 466;
  AddLasts(number, images[kPreviousLaplace], scalars);
  AddLasts(number + 2, images[kDenoiserNoiseProfile], scalars);
  AddLasts(number + 4, last_coarse, scalars);
  AddLasts(number + 6, fine, scalars);
  AddLasts(number + 8, images[kDenoisedGauss1], scalars);
  AddLasts(number + 10, images[kDenoiserAlignmentMap], scalars);
  AddPair(number + 12, output[0].extent(), output[1].extent(), scalars);
  AddBlocks(number + 17, output, scalars);
  AddLasts(number + 21, whole, scalars);
  // The coarse image has the border computed above, the others have those of their buffers.
  accesses.borders = {{"prev_laplace", images[kPreviousLaplace]},
                      {"noise_profile", images[kDenoiserNoiseProfile]},
                      {"curr_gauss_l1", last_coarse},
                      {"curr_gauss_l0", fine},
                      {"curr_denoised_gauss_l1", images[kDenoisedGauss1]},
                      {"alignment_map", images[kDenoiserAlignmentMap]}};
  return accesses;
}

// Three names differ by little: the Laplacian output is the "_copy" one, while the one without it
// is only listed among the names in the second string and used for numbers in GetDenoiserAccesses.
Pipeline MakeDenoiser(int level) {
  const std::string gauss = WithLevel("denoised_gauss", level);
  const std::string laplace = WithLevel("denoised_laplace", level);
  const std::string laplace_copy = WithLevel("denoised_laplace_copy", level);
  return {absl::StrCat("ipu_FxpLaplaceDenoiseDownL", level, "Halide"),
          absl::StrCat("aligned,denoised,", gauss, ",", laplace, ",",
                       laplace_copy, ",laplace_layer,"),
          {{"alignment_map", false, kInt16, 3, true},
           {"curr_denoised_gauss_l1", false, kUint8},
           {"curr_gauss_l0", false, kUint8},
           {"curr_gauss_l1", false, kUint8},
           {gauss, true, kUint8, 0, false, 480},
           {laplace_copy, true, kInt16, 0, false, 480},
           {"noise_profile", false, kUint16},
           {"prev_laplace", false, kInt16}},
          &GetDenoiserAccesses,
          level};
}

// How much the frame and the one before it count.
std::vector<Constant> MakeConstants(float min_current_weight,
                                    float contrast_boost, float noise_factor) {
  // The two weights add up to contrast_boost. With a min_current_weight of 0.25 they are 0.75 and
  // 0.25 without a boost, and 1.125 and 0.375 with one of 1.5.
  return {{"max_prev_weight_s_14", (1 - min_current_weight) * contrast_boost},
          {"min_curr_weight_s_14", contrast_boost * min_current_weight},
          {"noise_factor_s_14", noise_factor}};
}

}  // namespace
}  // namespace korvane::halide

using korvane::halide::MakeConstants;
using korvane::halide::Pipeline;
using korvane::halide::RunPipeline;

// The level is pasted into the function's name and passed on as a number, so it must be a plain
// digit. Each function has a static pipeline of its own, which is initialized once even if threads
// race for it and is never deleted. The buffers are listed in the order of DenoiserImage, which
// isn't that of the parameters; mixing them up would still compile, as they share one type.
#define KORVANE_DEFINE_LAPLACE_DENOISER(level)                                 \
  int ipu_FxpLaplaceDenoiseDownL##level##Halide(                               \
      void* user_context, halide_buffer_t* curr_gauss_l0,                      \
      halide_buffer_t* curr_gauss_l1, halide_buffer_t* curr_denoised_gauss_l1, \
      halide_buffer_t* prev_laplace, halide_buffer_t* alignment_map,           \
      halide_buffer_t* noise_profile, float noise_factor,                      \
      float contrast_boost, float min_current_weight,                          \
      halide_buffer_t* denoised_laplace, halide_buffer_t* denoised_gauss) {    \
    static const auto* const pipeline =                                        \
        new Pipeline(korvane::halide::MakeDenoiser(level));                    \
    return RunPipeline(                                                        \
        user_context, *pipeline,                                               \
        {alignment_map, curr_denoised_gauss_l1, curr_gauss_l0, curr_gauss_l1,  \
         denoised_gauss, denoised_laplace, noise_profile, prev_laplace},       \
        MakeConstants(min_current_weight, contrast_boost, noise_factor));      \
  }
KORVANE_DEFINE_LAPLACE_DENOISER(0)
KORVANE_DEFINE_LAPLACE_DENOISER(1)
KORVANE_DEFINE_LAPLACE_DENOISER(2)
KORVANE_DEFINE_LAPLACE_DENOISER(3)
#undef KORVANE_DEFINE_LAPLACE_DENOISER

#define KORVANE_DEFINE_GAUSS_FILTER(level)                                     \
  int ipu_FxpProfiledGaussWienerFilterL##level##Halide(                        \
      void* user_context, halide_buffer_t* current_pyramid,                    \
      halide_buffer_t* previous_pyramid, halide_buffer_t* alignment_map,       \
      halide_buffer_t* noise_profile, float noise_factor,                      \
      float min_current_weight, halide_buffer_t* output) {                     \
    static const auto* const pipeline =                                        \
        new Pipeline(korvane::halide::MakeGaussFilter(level));                 \
    return RunPipeline(user_context, *pipeline,                                \
                       {alignment_map, current_pyramid, noise_profile, output, \
                        previous_pyramid},                                     \
                       MakeConstants(min_current_weight, 1, noise_factor));    \
  }
KORVANE_DEFINE_GAUSS_FILTER(0)
KORVANE_DEFINE_GAUSS_FILTER(1)
KORVANE_DEFINE_GAUSS_FILTER(2)
KORVANE_DEFINE_GAUSS_FILTER(3)
KORVANE_DEFINE_GAUSS_FILTER(4)
#undef KORVANE_DEFINE_GAUSS_FILTER

int ipu_FxpProfiledUVWienerFilterHalide(
    void* user_context, halide_buffer_t* current_uv,
    halide_buffer_t* previous_uv, halide_buffer_t* alignment_map,
    halide_buffer_t* noise_profile, float noise_factor,
    float min_current_weight, halide_buffer_t* output_uv) {
  // Kept for the life of the process, like the pipelines in the macros above.
  static const auto* const pipeline =
      new Pipeline(korvane::halide::MakeChromaFilter());
  // The buffers are in the order of FilterImage. A boost of 1 makes the two weights add up to 1,
  // so that the filter keeps the brightness.
  return RunPipeline(
      user_context, *pipeline,
      {alignment_map, current_uv, noise_profile, output_uv, previous_uv},
      MakeConstants(min_current_weight, 1, noise_factor));
}
