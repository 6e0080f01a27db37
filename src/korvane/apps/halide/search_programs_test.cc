#include "korvane/apps/halide/search_programs.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/host_sw/api/summing_graph.h"

// The programs become machine words, which run on a simulated image processor.
namespace korvane::halide {
namespace {

using imx_internal::HostImage;

constexpr int32_t kTileSize = 16;

// Where a tile was in the image before, from its place now on.
struct Place {
  double x = 0;
  double y = 0;
};

struct FoundTile {
  Place place;
  double error = 0;
};

struct Picture {
  using Color = std::function<double(double x, double y)>;

  Picture(int32_t width, int32_t height, const Color& color)
      : width(width), height(height) {
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) {
        pixels.push_back(static_cast<uint16_t>(std::lround(color(x, y))));
      }
    }
  }

  const uint16_t* Find(int32_t x, int32_t y) const {
    const bool is_inside = x >= 0 && x < width && y >= 0 && y < height;
    return is_inside ? &pixels[static_cast<size_t>(y) * width + x] : nullptr;
  }

  int32_t width, height;
  std::vector<uint16_t> pixels;
};

double Waves(double x, double y) {
  return 128 + 40 * std::sin(x * 0.35 + 0.3 * std::sin(y * 0.11)) +
         40 * std::cos(y * 0.29 + x * 0.07) + 20 * std::sin((x + y) * 0.13);
}

// Looks for the tiles of a picture, row by row.
std::vector<FoundTile> Search(const Picture& before, const Picture& now,
                              const Place& guess, int32_t square_size = 16,
                              int32_t hardware_id = 6) {
  const imx_internal::SummingGraph processor(hardware_id);
  const int32_t columns = (now.width + square_size - 1) / square_size;
  const int32_t rows = (now.height + square_size - 1) / square_size;
  HostImage::Options marked, entries;
  marked.border = 256;
  entries.num_components = 3;
  HostImage current(IMX_DMA_INPUT_NODE, now.width, now.height, marked);
  HostImage previous(IMX_DMA_INPUT_NODE, now.width, now.height, marked);
  HostImage offset(IMX_DMA_INPUT_NODE, columns, rows, entries);
  HostImage found(IMX_DMA_OUTPUT_NODE, columns, rows, entries);
  current.Write(now.pixels);
  previous.Write(before.pixels);
  const auto num_tiles = static_cast<size_t>(columns) * rows;
  std::vector<uint16_t> guesses(3 * num_tiles);
  std::fill_n(guesses.begin(), num_tiles, std::lround(256 * guess.x));
  std::fill_n(guesses.begin() + num_tiles, num_tiles,
              std::lround(256 * guess.y));
  offset.Write(guesses);

  const std::vector<Graph> graphs = GetGraphCatalog();
  const auto graph = processor.Compile(imx_internal::CreateGraph(
      MakeSearchPrograms(graphs[square_size == kTileSize ? 0 : 2]),
      {"__current", "__previous", "__offset", "__out_out_out_offset_im"},
      {current.node(), previous.node(), offset.node(), found.node()}));
  if (graph == nullptr ||
      !imx_internal::RunGraph(
          graph.get(), {current.binding(), previous.binding(), offset.binding(),
                        found.binding()})) {
    ADD_FAILURE() << "The search does not run.";
    return {};
  }
  const std::vector<uint16_t> values = found.Read();
  const auto value = [&](size_t i) { return static_cast<int16_t>(values[i]); };
  std::vector<FoundTile> tiles;
  for (size_t i = 0; i < num_tiles; ++i) {
    tiles.push_back({{value(i) / 256.0, value(i + num_tiles) / 256.0},
                     value(i + 2 * num_tiles) / 16.0});
  }
  return tiles;
}

// The root of the mean squared difference, over the pixels that are in both
// images.
double ErrorOf(int32_t column, int32_t row, const Place& place,
               const Picture& before, const Picture& now) {
  const auto left = static_cast<int32_t>(std::floor(place.x));
  const auto top = static_cast<int32_t>(std::floor(place.y));
  const double x_weight = place.x - left, y_weight = place.y - top;
  double sum = 0;
  int32_t count = 0;
  for (int32_t y = row * kTileSize; y < (row + 1) * kTileSize; ++y) {
    for (int32_t x = column * kTileSize; x < (column + 1) * kTileSize; ++x) {
      const uint16_t* const pixel = now.Find(x, y);
      const uint16_t* const upper = before.Find(x + left, y + top);
      const uint16_t* const lower = before.Find(x + left + 1, y + top + 1);
      if (pixel == nullptr || upper == nullptr || lower == nullptr) continue;
      const double blended =
          (1 - y_weight) * ((1 - x_weight) * upper[0] + x_weight * upper[1]) +
          y_weight * ((1 - x_weight) * lower[-1] + x_weight * lower[0]);
      sum += std::pow(blended - *pixel, 2);
      ++count;
    }
  }
  return std::sqrt(sum / count);
}

struct MotionCase {
  const char* name;
  int32_t hardware_id;
  int32_t square_size;
  Place place;
  Place guess;
};

class MotionTest : public testing::TestWithParam<MotionCase> {};

// Tiles at the right and lower edges have few pixels, and some of those were
// not in the image before.
TEST_P(MotionTest, IsFoundInFractionsOfPixels) {
  const MotionCase& c = GetParam();
  const Picture now(40, 28, Waves);
  const Picture before(40, 28, [&](double x, double y) {
    return Waves(x - c.place.x, y - c.place.y);
  });
  for (const FoundTile& tile :
       Search(before, now, c.guess, c.square_size, c.hardware_id)) {
    EXPECT_NEAR(tile.place.x, c.place.x, 0.2);
    EXPECT_NEAR(tile.place.y, c.place.y, 0.2);
    EXPECT_LT(tile.error, 1.5);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Search, MotionTest,
    testing::Values(MotionCase{"Fraction", 6, 16, {-1.5, -0.75}, {0, 0}},
                    MotionCase{"Id11", 11, 16, {-1.5, -0.75}, {0, 0}},
                    MotionCase{"Id23", 23, 16, {-1.5, -0.75}, {0, 0}},
                    MotionCase{"Far", 6, 16, {-9.5, -6.25}, {-8, -6}},
                    MotionCase{"SmallSquares", 6, 12, {-1.5, -0.75}, {0, 0}},
                    MotionCase{"SmallSquaresId23", 23, 12, {0.5, 1}, {0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SearchProgramsTest, StayWithAGuessThatIsBest) {
  const Picture now(32, 16, Waves);
  const Picture before(32, 16,
                       [](double x, double y) { return Waves(x + 3, y - 2); });
  for (const FoundTile& tile : Search(before, now, {-3, 2})) {
    EXPECT_EQ(tile.place.x, -3);
    EXPECT_EQ(tile.place.y, 2);
    EXPECT_EQ(tile.error, 0);
  }
}

TEST(SearchProgramsTest, LeaveFlatTilesWhereTheyWereExpected) {
  const Picture gray(32, 16, [](double, double) { return 100; });
  for (const FoundTile& tile : Search(gray, gray, {-3, 2})) {
    EXPECT_EQ(tile.place.x, -3);
    EXPECT_EQ(tile.place.y, 2);
    EXPECT_EQ(tile.error, 0);
  }
}

// Here steps lead anywhere.
TEST(SearchProgramsTest, NeverMakeTheErrorLarger) {
  std::mt19937 random(1);
  const auto noise = [&](double, double) { return random() % 256; };
  const Picture before(64, 32, noise), now(64, 32, noise);
  const Place guess = {2, -1};
  const std::vector<FoundTile> tiles = Search(before, now, guess);
  for (int32_t i = 0; i < static_cast<int32_t>(tiles.size()); ++i) {
    const auto error = [&, i](const Place& place) {
      return ErrorOf(i % 4, i / 4, place, before, now);
    };
    constexpr double kTolerance = 0.5;
    EXPECT_NEAR(tiles[i].error, error(tiles[i].place), kTolerance) << i;
    EXPECT_LT(tiles[i].error, error(guess) + kTolerance) << i;
    EXPECT_LT(tiles[i].error, error({0, 0}) + kTolerance) << i;
  }
}

}  // namespace
}  // namespace korvane::halide
