/*
 * Gives the fake processor functions that compute a graph's outputs directly from its input
 * images. AddStandInPipelines ties them to graph names; when a graph runs, its function looks up
 * images and weights by name in the run and fills whole outputs. The formulas for single pixels
 * come from stand_in_pixels.h, so images here only need a Get that accepts places outside of them.
 * Filters blend pixels at the same place in both frames, and searches return the offsets they were
 * given.
 */
#include "korvane/apps/halide/stand_in_pipelines.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "korvane/apps/halide/stand_in_pixels.h"

namespace korvane::halide {
namespace {

using ipu_runtime::FakeImage;
using ipu_runtime::FakeRun;

// A level of a pyramid, from its image's first pixel on.
class Level {
 public:
  // The size is halved and rounded up for each level: 61 rows become 31, 16, 8 and 4. The first
  // pixel's place isn't halved.
  Level(const FakeImage& image, int level)
      : first_x_(image.first_x()),
        first_y_(image.first_y()),
        width_(((image.width() - 1) >> level) + 1),
        height_(((image.height() - 1) >> level) + 1),
        pixels_(static_cast<size_t>(width_ * height_)) {}

  // Outside, the nearest pixel.
  int32_t Get(int64_t x, int64_t y) const {
    const int64_t column = std::clamp<int64_t>(x - first_x_, 0, width_ - 1);
    const int64_t row = std::clamp<int64_t>(y - first_y_, 0, height_ - 1);
    return pixels_[static_cast<size_t>(row * width_ + column)];
  }

  template <typename Function>
  void Fill(const Function& compute) {
    // Goes row by row, the order in which Get finds pixels, so a running index is enough.
    size_t i = 0;
    for (int64_t y = first_y_; y < first_y_ + height_; ++y) {
      for (int64_t x = first_x_; x < first_x_ + width_; ++x) {
        pixels_[i++] = compute(x, y);
      }
    }
  }

 private:
  // The sizes must be declared before the pixels, whose number is computed from them.
  int64_t first_x_, first_y_, width_, height_;
  std::vector<int32_t> pixels_;
};

template <typename Function>
void Fill(FakeImage* image, const Function& compute) {
  for (int64_t y = image->first_y(); y < image->first_y() + image->height();
       ++y) {
    for (int64_t x = image->first_x(); x < image->first_x() + image->width();
         ++x) {
      for (int64_t c = 0; c < image->num_components(); ++c) {
        image->Set(x, y, c, compute(x, y, c));
      }
    }
  }
}

// Each level is computed from the whole level before it, kept here as a Level, so no output image
// has to hold what the next step reads.
void ComputeGaussianPyramid(FakeRun* run) {
  const FakeImage& input = run->images.at("gaussian_l0_in");
  Level fine(input, 0);
  fine.Fill([&](int64_t x, int64_t y) { return input.Get(x, y); });
  int level = 0;
  // From the finest to the coarsest, levels 1 to 4. The order must stay, as each pass halves the
  // result of the last.
  for (const char* const name : {"gauss_layer_copy_0", "gauss_layer_copy_1",
                                 "gauss_layer_copy_2", "downsampling$3"}) {
    Level coarse(input, ++level);
    coarse.Fill([&](int64_t x, int64_t y) { return Downsample(fine, x, y); });
    // Get repeats the edge if the output is larger than the level.
    Fill(&run->images.at(name),
         [&](int64_t x, int64_t y, int64_t) { return coarse.Get(x, y); });
    fine = coarse;
  }
}

// Differences keep their sign: a pixel of 100 where the coarse image is 104 all around gives -4.
void ComputeLaplaceLayer(FakeRun* run) {
  const FakeImage& fine = run->images.at("gaussian_l0");
  const FakeImage& coarse = run->images.at("gaussian_l1");
  Fill(&run->images.at("laplace"), [&](int64_t x, int64_t y, int64_t) {
    return fine.Get(x, y) - Upsample(coarse, x, y);
  });
}

// In the order of Blend's fields, the previous weight first. Swapping them would still compile.
Blend ReadWeights(const FakeRun& run) {
  return {run.values.at("max_prev_weight_s_14"),
          run.values.at("min_curr_weight_s_14")};
}

ipu_runtime::FakeImx::GraphFunction MakeFilter(const std::string& current_name,
                                               const std::string& previous_name,
                                               const std::string& output_name) {
  // The names are captured by copy, because the function runs long after MakeFilter's arguments
  // are gone. Images are looked up anew in each run.
  return [=](FakeRun* run) {
    const FakeImage& current = run->images.at(current_name);
    const FakeImage& previous = run->images.at(previous_name);
    const Blend blend = ReadWeights(*run);
    Fill(&run->images.at(output_name), [&](int64_t x, int64_t y, int64_t c) {
      return ToPixel(blend(current.Get(x, y, c), previous.Get(x, y, c)));
    });
  };
}

ipu_runtime::FakeImx::GraphFunction MakeLaplaceDenoiser(int level) {
  return [level](FakeRun* run) {
    // The return type is spelled out so that callers get the run's own image; a plain deduced one
    // would be a copy, and outputs written to it would be lost.
    const auto image = [run](const std::string& name) -> FakeImage& {
      return run->images.at(name);
    };
    const FakeImage& fine = image("curr_gauss_l0");
    const FakeImage& coarse = image("curr_gauss_l1");
    const FakeImage& previous = image("prev_laplace");
    const FakeImage& denoised_coarse = image("curr_denoised_gauss_l1");
    const Blend blend = ReadWeights(*run);
    // The graph gets Gaussian levels only, so the current Laplacian is made here, before it is
    // blended with the previous one.
    const auto denoise = [&](int64_t x, int64_t y) {
      return blend(fine.Get(x, y) - Upsample(coarse, x, y), previous.Get(x, y));
    };
    Fill(&image(absl::StrCat("denoised_laplace_copy_L", level)),
         [&](int64_t x, int64_t y, int64_t) { return denoise(x, y); });
    // Computes the same differences again and adds the denoised coarse image. Only this sum is
    // limited to pixels.
    Fill(&image(absl::StrCat("denoised_gauss_L", level)),
         [&](int64_t x, int64_t y, int64_t) {
           return ToPixel(denoise(x, y) + Upsample(denoised_coarse, x, y));
         });
  };
}

// Tiles have come from where they were expected.
void SearchPatches(FakeRun* run) {
  // The expected offset in the first two components passes through; others become 0.
  const FakeImage& offset = run->images.at("offset");
  Fill(&run->images.at("out_out_out_offset_im"),
       [&](int64_t x, int64_t y, int64_t c) {
         return c < 2 ? offset.Get(x, y, c) : 0;
       });
}

}  // namespace

// Names must match the graphs' full names, with "_cluster0". The level goes only into names: all
// levels are computed alike.
void AddStandInPipelines(ipu_runtime::FakeImx* fake) {
  fake->SetGraph("ipu_PyramidGaussianAllLayersCombinedLaunch_cluster0",
                 &ComputeGaussianPyramid);
  fake->SetGraph("ipu_PyramidLaplaceLayer_cluster0", &ComputeLaplaceLayer);
  for (const char* const variant : {"", "_duplicated", "_stride12"}) {
    fake->SetGraph(
        absl::StrCat("ipu_search_patch", variant, "_halide_cluster0"),
        &SearchPatches);
  }
  for (int level = 0; level < 4; ++level) {
    fake->SetGraph(
        absl::StrCat("ipu_FxpLaplaceDenoiseDownL", level, "Halide_cluster0"),
        MakeLaplaceDenoiser(level));
  }
  for (int level = 0; level < 5; ++level) {
    fake->SetGraph(absl::StrCat("ipu_FxpProfiledGaussWienerFilterL", level,
                                "Halide_cluster0"),
                   MakeFilter("current_pyramid", "previous_pyramid",
                              absl::StrCat("output_gaussian_L", level)));
  }
  // Chroma uses the luma filter's function, which goes through however many components the output
  // has.
  fake->SetGraph("ipu_FxpProfiledUVWienerFilterHalide_cluster0",
                 MakeFilter("current_uv", "previous_uv", "output_uv"));
}

}  // namespace korvane::halide
