/*
 * Checks the search programs on drawn pictures. Search builds the four pictures of a search graph,
 * has RunGraph run it, and turns the fixed-point results into a FoundTile for each tile. Most
 * tests draw the picture before as a shifted copy of the one now, so that the true place is known.
 * Noise has no true place, so there ErrorOf computes the errors again in floating point.
 */
#include "korvane/apps/halide/search_programs.h"

#include <cmath>
#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/apps/halide/run_graph.h"

// The programs become machine words, which run on a simulated image processor.
namespace korvane::halide {
namespace {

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

// Pictures cut what is behind the point.
double Waves(double x, double y) {
  // The waves add up to at most 100, so values stay between 28.5 and 228.5 and fit into 8 bits.
  return 128.5 + 40 * std::sin(x * 0.35 + 0.3 * std::sin(y * 0.11)) +
         40 * std::cos(y * 0.29 + x * 0.07) + 20 * std::sin((x + y) * 0.13);
}

// Looks for the tiles of a picture, row by row.
std::vector<FoundTile> Search(const Picture& before, const Picture& now,
                              const Place& guess, int32_t square_size = 16,
                              Chip chip = kTavik) {
  // Rounded up, so that tiles cut by the edge count: 40 by 28 pixels make 3 columns and 2 rows of
  // 16, or 4 and 3 of 12.
  const int32_t columns = (now.width + square_size - 1) / square_size;
  const int32_t rows = (now.height + square_size - 1) / square_size;
  Picture guesses(columns, rows, 3);
  guesses.Fill([&](int32_t, int32_t, int32_t component) {
    // Places have 8 bits behind the point: -1.5 becomes -384. The third component repeats y, but
    // ReadPlace takes only the first two.
    return std::lround(256 * (component == 0 ? guess.x : guess.y));
  });
  Pictures pictures = {{"current", now},
                       {"previous", before},
                       {"offset", guesses},
                       {"out_out_out_offset_im", Picture(columns, rows, 3)}};
  // An assertion that fails in there returns only from RunGraph. The lines below then read the
  // output picture as it was made above.
  RunGraph(GetGraphCatalog()[square_size == kTileSize ? 0 : 2], chip,
           &pictures);
  const Picture& found = pictures.at("out_out_out_offset_im");
  std::vector<FoundTile> tiles;
  for (int32_t y = 0; y < rows; ++y) {
    for (int32_t x = 0; x < columns; ++x) {
      // The root of a mean with 8 bits behind the point has 4: a mean of 2.25 is 576, its root 24,
      // which gives 1.5 here.
      tiles.push_back({{found.At(x, y, 0) / 256.0, found.At(x, y, 1) / 256.0},
                       found.At(x, y, 2) / 16.0});
    }
  }
  return tiles;
}

// The root of the mean squared difference, over the pixels that are in both
// images.
double ErrorOf(int32_t column, int32_t row, const Place& place,
               const Picture& before, const Picture& now) {
  // Rounding down keeps the weights from 0 to below 1 for negative places, too: -1.5 gives -2 and
  // a weight of 0.5.
  const auto left = static_cast<int32_t>(std::floor(place.x));
  const auto top = static_cast<int32_t>(std::floor(place.y));
  const double right_weight = place.x - left, bottom_weight = place.y - top;
  double sum = 0;
  int32_t count = 0;
  for (int32_t y = row * kTileSize; y < (row + 1) * kTileSize; ++y) {
    for (int32_t x = column * kTileSize; x < (column + 1) * kTileSize; ++x) {
      const int32_t u = x + left, v = y + top;
      // All four neighbours must exist, even those with a weight of 0, as in the programs'
      // Compare.
      if (u < 0 || v < 0 || u + 1 >= before.width || v + 1 >= before.height) {
        continue;
      }
      const auto blend = [&](int32_t v) {
        return (1 - right_weight) * before.At(u, v) +
               right_weight * before.At(u + 1, v);
      };
      const double blended =
          (1 - bottom_weight) * blend(v) + bottom_weight * blend(v + 1);
      sum += std::pow(blended - now.At(x, y), 2);
      ++count;
    }
  }
  return std::sqrt(sum / count);
}

struct MotionCase {
  const char* name;
  Chip chip;
  int32_t square_size;
  Place place;
  Place guess;
};

class MotionTest : public testing::TestWithParam<MotionCase> {};

// Tiles at the right and lower edges have few pixels, and some of those were
// not in the image before.
TEST_P(MotionTest, IsFoundInFractionsOfPixels) {
  const MotionCase& c = GetParam();
  const Picture now = Picture::Draw(40, 28, Waves);
  // A pixel that is now at x was at x + place.x, so the shift is subtracted here.
  const Picture before = Picture::Draw(40, 28, [&](double x, double y) {
    return Waves(x - c.place.x, y - c.place.y);
  });
  for (const FoundTile& tile :
       Search(before, now, c.guess, c.square_size, c.chip)) {
    EXPECT_NEAR(tile.place.x, c.place.x, 0.2);
    EXPECT_NEAR(tile.place.y, c.place.y, 0.2);
    EXPECT_LT(tile.error, 1.5);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Search, MotionTest,
    testing::Values(
        MotionCase{"Fraction", kTavik, 16, {-1.5, -0.75}, {0, 0}},
        MotionCase{"Mirlox", kMirlox, 16, {-1.5, -0.75}, {0, 0}},
        MotionCase{"Ostrel", kOstrel, 16, {-1.5, -0.75}, {0, 0}},
        MotionCase{"Far", kTavik, 16, {-9.5, -6.25}, {-8, -6}},
        MotionCase{"SmallSquares", kTavik, 12, {-1.5, -0.75}, {0, 0}},
        MotionCase{"SmallSquaresOstrel", kOstrel, 12, {0.5, 1}, {0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SearchProgramsTest, StayWithAGuessThatIsBest) {
  const Picture now = Picture::Draw(32, 16, Waves);
  const Picture before = Picture::Draw(
      32, 16, [](double x, double y) { return Waves(x + 3, y - 2); });
  // The guess is exact and on whole pixels, so its error is 0. Another place is taken only if its
  // error is strictly smaller.
  for (const FoundTile& tile : Search(before, now, {-3, 2})) {
    EXPECT_EQ(tile.place.x, -3);
    EXPECT_EQ(tile.place.y, 2);
    EXPECT_EQ(tile.error, 0);
  }
}

TEST(SearchProgramsTest, LeaveFlatTilesWhereTheyWereExpected) {
  const Picture gray =
      Picture::Draw(32, 16, [](double, double) { return 100; });
  // Every place has the error 0, the tile's own included, so nothing beats the guess. The gradient
  // sums are 0 as well, and the 3 added to xx and yy makes the determinant 9, which keeps the
  // division defined.
  for (const FoundTile& tile : Search(gray, gray, {-3, 2})) {
    EXPECT_EQ(tile.place.x, -3);
    EXPECT_EQ(tile.place.y, 2);
    EXPECT_EQ(tile.error, 0);
  }
}

TEST(SearchProgramsTest, BeginNoFartherAwayThanTheyCanSee) {
  const Picture now = Picture::Draw(64, 16, Waves);
  const Picture before = Picture::Draw(
      64, 16, [](double x, double y) { return Waves(x - 30, y); });
  // The guess goes in as 32765, close to the largest 16-bit number, and is cut to 32 pixels, from
  // where the steps lead back to 30. Only the first tile is checked, as the last one would leave
  // the picture.
  const FoundTile tile = Search(before, now, {127.99, 0})[0];
  EXPECT_NEAR(tile.place.x, 30, 0.2);
  EXPECT_NEAR(tile.place.y, 0, 0.2);
}

// Here steps lead anywhere.
TEST(SearchProgramsTest, NeverMakeTheErrorLarger) {
  std::mt19937 random(1);
  // Both pictures draw from one generator, so they differ, and its fixed seed repeats them in each
  // run.
  const auto noise = [&](double, double) { return random() % 256; };
  const Picture before = Picture::Draw(64, 32, noise);
  const Picture now = Picture::Draw(64, 32, noise);
  const Place guess = {2, -1};
  const std::vector<FoundTile> tiles = Search(before, now, guess);
  for (int32_t i = 0; i < static_cast<int32_t>(tiles.size()); ++i) {
    const auto error = [&, i](const Place& place) {
      // There are 4 tiles in a row: tile 5 is in column 1 and row 1.
      return ErrorOf(i % 4, i / 4, place, before, now);
    };
    constexpr double kTolerance = 0.5;
    EXPECT_NEAR(tiles[i].error, error(tiles[i].place), kTolerance) << i;
    // The guess and the tile's own place are both looked at, so neither may beat the result by
    // more than rounding.
    EXPECT_LT(tiles[i].error, error(guess) + kTolerance) << i;
    EXPECT_LT(tiles[i].error, error({0, 0}) + kTolerance) << i;
  }
}

}  // namespace
}  // namespace korvane::halide
