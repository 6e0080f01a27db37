/*
 * Makes test images and computes with plain loops what pyramids and filters should give for them.
 * Laplace takes away the same upsampled image that Collapse adds again. Denoise looks up the tile
 * of each pixel in two small pictures, which must be made for the same level. Reads by coordinates
 * go through At, which takes care of places beyond the edges.
 */
#include "korvane/apps/halide/expected_pixels.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "absl/strings/str_cat.h"

namespace korvane::halide {
namespace {

// What lies around the image before is its mirrored image.
int32_t Mirror(int32_t place, int32_t size) {
  // With a size of 10, -1 becomes 0, -2 becomes 1 and 10 becomes 9. It mirrors just once: -12
  // becomes 11, which At then clamps to 9.
  return place < 0 ? -1 - place : place < size ? place : 2 * size - 1 - place;
}

}  // namespace

int32_t Picture::At(int32_t x, int32_t y, int32_t component) const {
  x = std::clamp(x, 0, width - 1);
  y = std::clamp(y, 0, height - 1);
  // Components are whole planes, one behind the other. The component isn't clamped, so it must
  // exist.
  return pixels[(size_t{1} * component * height + y) * width + x];
}

std::string Compare(const Picture& actual, const Picture& expected,
                    bool is_filtered) {
  constexpr double kRoundedShare = 0.003;
  int32_t num_rounded = 0, num_wrong = 0;
  std::string first;
  for (int32_t c = 0; c < expected.num_components; ++c) {
    for (int32_t y = 0; y < expected.height; ++y) {
      for (int32_t x = 0; x < expected.width; ++x) {
        const int32_t is = actual.At(x, y, c), should_be = expected.At(x, y, c);
        if (is == should_be) continue;
        ++(std::abs(is - should_be) == 1 ? num_rounded : num_wrong);
        if (num_rounded + num_wrong < 5) {
          absl::StrAppend(&first, "\n  (", x, ", ", y, ", ", c, ") is ", is,
                          ", not ", should_be);
        }
      }
    }
  }
  // A filtered picture of 4096 pixels has a limit of 12.288: 12 pixels that are off by one pass,
  // 13 don't.
  const double limit =
      is_filtered ? kRoundedShare * static_cast<double>(expected.pixels.size())
                  : 0;
  return num_wrong == 0 && num_rounded <= limit
             ? ""
             : absl::StrCat(num_wrong, " pixels differ, and ", num_rounded,
                            " by one:", first);
}

Picture MakeScene(int32_t width, int32_t height, int32_t num_components) {
  Picture scene(width, height, num_components);
  scene.Fill([](int32_t x, int32_t y, int32_t component) {
    return (7 * x + 13 * y + 3 * x * y / 16 + 90 * component) % 256;
  });
  return scene;
}

Picture AddNoise(Picture picture, int32_t strength) {
  int32_t i = 0;
  for (int16_t& pixel : picture.pixels) {
    // A strength of 2 adds -2, 0, 2, -1, 1 and then starts over. The sums aren't clamped to bytes.
    pixel =
        static_cast<int16_t>(pixel + i++ * 7 % (2 * strength + 1) - strength);
  }
  return picture;
}

Picture MakeAlignmentMap(int32_t width, int32_t height, int level,
                         int32_t distance) {
  const int32_t tile_size = 16 >> level;
  // Offsets count pixels of the finest level: a distance of 48 at level 2 is 192 there.
  const int32_t farthest = distance << level;
  Picture map((width - 1) / tile_size + 1, (height - 1) / tile_size + 1, 3);
  map.Fill([farthest](int32_t x, int32_t y, int32_t component) {
    const int32_t value = x * 37 + y * 91 + component * 53 + x * y * 7;
    // 11 of the 31 remainders become 0. The others go up to 20, which forces the gain in Denoise
    // to 1.
    return component == 2 ? std::max(value % 31 - 10, 0)
                          : value % (2 * farthest + 1) - farthest;
  });
  return map;
}

Picture MakeNoiseProfile(const Picture& alignment_map) {
  return Picture::Draw(
      alignment_map.width, alignment_map.height,
      [](int32_t x, int32_t y) { return (x * 977 + y * 3191) % 1500; });
}

Picture Halve(const Picture& fine) {
  return Picture::Draw(
      (fine.width + 1) / 2, (fine.height + 1) / 2, [&](int32_t x, int32_t y) {
        int32_t sum = 0;
        for (int32_t dy = -1; dy <= 1; ++dy) {
          for (int32_t dx = -1; dx <= 1; ++dx) {
            // 3 in the middle, 2 beside it and 1 at the corners add up to 15. Adding 7 before the
            // division rounds to the nearest value.
            const int32_t weight = 3 - std::abs(dx) - std::abs(dy);
            sum += weight * fine.At(2 * x + dx, 2 * y + dy);
          }
        }
        return (sum + 7) / 15;
      });
}

// At x = 3 it averages columns 1 and 2. At x = 2 both are column 1, so pixels with even x and y
// are copied.
int32_t Upsample(const Picture& coarse, int32_t x, int32_t y) {
  return (coarse.At(x / 2, y / 2) + coarse.At((x + 1) / 2, y / 2) +
          coarse.At(x / 2, (y + 1) / 2) + coarse.At((x + 1) / 2, (y + 1) / 2)) /
         4;
}

Picture Laplace(const Picture& fine, const Picture& coarse) {
  return Picture::Draw(fine.width, fine.height, [&](int32_t x, int32_t y) {
    return fine.At(x, y) - Upsample(coarse, x, y);
  });
}

Picture Collapse(const Picture& laplace, const Picture& coarse) {
  return ToBytes(
      Picture::Draw(laplace.width, laplace.height, [&](int32_t x, int32_t y) {
        return laplace.At(x, y) + Upsample(coarse, x, y);
      }));
}

Picture Denoise(const Picture& current, const Picture& previous,
                const Picture& alignment_map, const Picture& noise_profile,
                int level, const FilterSettings& settings) {
  const int32_t tile_size = 16 >> level;
  Picture result = current;
  result.Fill([&](int32_t x, int32_t y, int32_t component) {
    const auto tile = [&](int map_component) {
      return alignment_map.At(x / tile_size, y / tile_size, map_component);
    };
    const auto moved = [&](int32_t place, int axis) {
      // At level 2, an offset of 6 is 1.5 pixels and becomes 2; 10 is 2.5 and also becomes 2,
      // since nearbyint by default rounds halves to even.
      return place + static_cast<int32_t>(
                         std::nearbyint(std::ldexp(tile(axis), -level)));
    };
    const auto pixel = static_cast<float>(current.At(x, y, component));
    const auto aligned = static_cast<float>(
        previous.At(Mirror(moved(x, 0), previous.width),
                    Mirror(moved(y, 1), previous.height), component));
    const float noise =
        settings.noise_factor *
        static_cast<float>(noise_profile.At(x / tile_size, y / tile_size));
    // Rises from 1 without noise towards 17.
    const float threshold = 17 - 16 * std::exp(-noise / 256);
    const float difference = pixel - aligned;
    // Half where the difference equals the threshold, and close to 1 far above it. The map's third
    // component sets a lower bound: 10 means at least 0.5.
    const float gain =
        std::max(1 / (1 + std::exp(threshold - std::abs(difference))),
                 std::min(0.05F * static_cast<float>(tile(2)), 1.0F));
    // With weights that add up to 1, a gain of 1 gives back the current pixel, and a gain of 0
    // mixes both: 100 and 84 become 89.
    return std::floor(settings.current_weight * pixel +
                      settings.previous_weight * (gain * difference + aligned) +
                      0.5F);
  });
  return result;
}

Picture ToBytes(Picture picture) {
  for (int16_t& pixel : picture.pixels) {
    pixel = std::clamp<int16_t>(pixel, 0, 255);
  }
  return picture;
}

}  // namespace korvane::halide
