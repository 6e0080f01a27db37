#ifndef KORVANE_APPS_HALIDE_EXPECTED_PIXELS_H_
#define KORVANE_APPS_HALIDE_EXPECTED_PIXELS_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// What the pipelines should compute, by the formulas of those that run on the
// processor of the library itself. For tests.
namespace korvane::halide {

// An image whose outermost pixels go on beyond its edges.
struct Picture {
  Picture(int32_t width, int32_t height, int32_t num_components = 1)
      : width(width),
        height(height),
        num_components(num_components),
        pixels(static_cast<size_t>(width) * height * num_components) {}

  // Asks for the color of x and y.
  template <typename Function>
  static Picture Draw(int32_t width, int32_t height, const Function& color) {
    Picture picture(width, height);
    picture.Fill([&](int32_t x, int32_t y, int32_t) { return color(x, y); });
    return picture;
  }
  // Asks for that of x, y and component.
  template <typename Function>
  void Fill(const Function& color) {
    size_t i = 0;
    for (int32_t c = 0; c < num_components; ++c) {
      for (int32_t y = 0; y < height; ++y) {
        for (int32_t x = 0; x < width; ++x) {
          pixels[i++] = static_cast<int16_t>(color(x, y, c));
        }
      }
    }
  }
  int32_t At(int32_t x, int32_t y, int32_t component = 0) const;

  int32_t width, height, num_components;
  std::vector<int16_t> pixels;
};

// Where images differ, and how; nothing if they don't. Filtered pixels may be
// rounded to the other side than with floats, but hardly ever are.
std::string Compare(const Picture& actual, const Picture& expected,
                    bool is_filtered = false);

// --- Scenes with texture

Picture MakeScene(int32_t width, int32_t height, int32_t num_components = 1);
// The same with other pixels, by up to this much.
Picture AddNoise(Picture picture, int32_t strength);
// For the tiles of an image of this size. They come from everywhere up to so
// many of its pixels away, also from beyond each edge and corner.
Picture MakeAlignmentMap(int32_t width, int32_t height, int level,
                         int32_t distance);
Picture MakeNoiseProfile(const Picture& alignment_map);

// --- Pyramids

Picture Halve(const Picture& fine);
// An image of half the size at a pixel of the larger one.
int32_t Upsample(const Picture& coarse, int32_t x, int32_t y);
Picture Laplace(const Picture& fine, const Picture& coarse);
// Puts it back on an image of half the size.
Picture Collapse(const Picture& laplace, const Picture& coarse);

// --- Filters

struct FilterSettings {
  float noise_factor = 0.5;
  float current_weight = 0.3125;
  float previous_weight = 0.6875;
};

// Each tile has an entry in the alignment map, which says where it was in the
// previous image, and in the noise profile.
Picture Denoise(const Picture& current, const Picture& previous,
                const Picture& alignment_map, const Picture& noise_profile,
                int level, const FilterSettings& settings = {});
Picture ToBytes(Picture picture);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_EXPECTED_PIXELS_H_
