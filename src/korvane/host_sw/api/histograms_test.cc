/*
 * Compiles small programs that count or add up pixels per bin, runs them on several chips and
 * compares the host's memory with the result of plain loops. A Histogram describes one case;
 * ProgramOf turns it into program text and Count into the expected numbers. HostHistogram owns the
 * images for both ends, and its Compile and Run must be given the same copy image, or none. Tiled
 * histograms get tests of their own for stripes and for the forms that compiling refuses.
 */
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_check.h"
#include "korvane/host_sw/api/summing_graph.h"

// Histograms as hosts get them, beside the same ones from plain loops.
namespace imx_internal {
namespace {

using testing::Contains;
using testing::HasSubstr;

constexpr int32_t kWidth = 80, kHeight = 48;

struct Histogram {
  const char* name;
  int32_t num_bins;
  // Cells may be larger than the image, which then has a single cell.
  int32_t cell_width = kWidth, cell_height = kHeight;
  // May exceed num_bins; the bins beyond must then read as 0. With tiles it has to be a multiple
  // of 256, as it is divided into components of that size.
  int32_t room = num_bins;  // For bins, on the host.
  // A component has 256 of them, as pixels. Else each has one.
  bool has_tiles = false;
  // Counts fit in 16 bits, as the image has 80 * 48 = 3840 pixels. Sums could reach 3840 * 1008 =
  // 3870720 and need 32.
  ImxNumericType type = IMX_UINT16;
  bool adds_pixels = false;  // Else it counts them.
};

// Gives 0 to 1008, which fits in ten bits. Many pixels lie above the last bin of the smaller
// histograms, so the clamping is tested too.
int32_t PixelAt(int32_t x, int32_t y) {
  return (7 * x + 131 * y + 3 * x * y) % 1009;
}

// For "OfSheets" the lines are "min t1 <- t0, 39" and "aadd __out[x/16][y/16][t1] <- 1". The pixel
// stays in t0 for the copy, and the closing "terminate" is left to Compile, which may add a line
// before it.
std::string ProgramOf(const Histogram& histogram) {
  return absl::StrCat("[count]\n!visa\ninput t0 <- __in[x][y][0];\n",
                      "min t1 <- t0, ", histogram.num_bins - 1, ";\naadd",
                      histogram.type == IMX_UINT32 ? ".b32" : "", " __out[x/",
                      histogram.cell_width, "][y/", histogram.cell_height,
                      "][t1] <- ", histogram.adds_pixels ? "t0" : "1", ";\n");
}

// The bins of all cells, as they lie in the host's memory.
std::vector<uint32_t> Count(const Histogram& histogram) {
  // A cell of 4096 would give 80 / 4096 = 0 columns, hence the minimum of 1.
  const int32_t columns = std::max(kWidth / histogram.cell_width, 1);
  const int32_t rows = std::max(kHeight / histogram.cell_height, 1);
  std::vector<uint32_t> bins(size_t{1} * columns * rows * histogram.room);
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      const int32_t pixel = PixelAt(x, y);
      const int32_t bin = std::min(pixel, histogram.num_bins - 1);
      // Bins vary slowest, then rows, then columns. In "OfSheets", with 5 columns and 3 rows, the
      // pixel at x = 20, y = 35 is 771 and goes to bin 39, at (39 * 3 + 2) * 5 + 1 = 596. With a
      // single cell the index is the bin itself.
      bins[(bin * rows + y / histogram.cell_height) * columns +
           x / histogram.cell_width] += histogram.adds_pixels ? pixel : 1;
    }
  }
  return bins;
}

class HostHistogram {
 public:
  explicit HostHistogram(const Histogram& histogram)
      : histogram_(histogram),
        pixels_(IMX_DMA_INPUT_NODE, kWidth, kHeight, {}),
        bins_(IMX_DMA_OUTPUT_NODE,
              histogram.has_tiles ? 16 : kWidth / histogram.cell_width,
              histogram.has_tiles ? 16 : kHeight / histogram.cell_height,
              OptionsFor(histogram)) {
    // Set here, after the image is made, so a test can still put another layout in its place
    // before it compiles.
    if (histogram.has_tiles) bins_.node()->storage.layout = IMX_LAYOUT_TILED;
    std::vector<uint16_t> pixels;
    for (int32_t i = 0; i < kWidth * kHeight; ++i) {
      pixels.push_back(static_cast<uint16_t>(PixelAt(i % kWidth, i / kWidth)));
    }
    pixels_.Write(pixels);
    // Fills the memory with a pattern, so that bins which the graph leaves alone do not pass for
    // 0. Reading serves to learn the size in bytes.
    bins_.Write(std::vector<uint8_t>(bins_.Read<uint8_t>().size(), 0xAB));
  }

  ImxNode* node() const { return bins_.node(); }

  // The same program may also copy the image.
  CompiledGraphPtr Compile(const SummingGraph& summing,
                           const HostImage* copy = nullptr,
                           const std::vector<ImxOption>& options = {}) const {
    std::string program = ProgramOf(histogram_);
    // Names and nodes go in pairs by position, so both lists must grow together.
    std::vector<const char*> names = {"__in", "__out"};
    std::vector<ImxNode*> nodes = {pixels_.node(), bins_.node()};
    if (copy != nullptr) {
      program += "output __copy[x][y][0] <- t0;\n";
      names.push_back("__copy");
      nodes.push_back(copy->node());
    }
    return summing.Compile(
        CreateGraph({program + "terminate;\n"}, names, nodes), options);
  }

  std::vector<uint32_t> Run(ImxCompiledGraph* graph,
                            const HostImage* copy = nullptr) const {
    std::vector<ImxTransferNodeBinding> bindings = {pixels_.binding(),
                                                    bins_.binding()};
    if (copy != nullptr) bindings.push_back(copy->binding());
    // An empty result cannot equal that of Count, which has at least one bin, so a failed run
    // fails the test.
    if (!RunGraph(graph, bindings)) return {};
    if (histogram_.type == IMX_UINT32) return bins_.Read<uint32_t>();
    const std::vector<uint16_t> bins = bins_.Read();
    // Widened to 32 bits, so both types compare with Count.
    return {bins.begin(), bins.end()};
  }

 private:
  static HostImage::Options OptionsFor(const Histogram& histogram) {
    HostImage::Options options;
    // 768 bins in tiles make 3 components of 16 x 16; 64 planar bins make 64 components.
    options.num_components =
        histogram.has_tiles ? histogram.room / 256 : histogram.room;
    options.type = histogram.type;
    return options;
  }

  const Histogram histogram_;
  HostImage pixels_;
  HostImage bins_;
};

class HistogramsTest
    : public testing::TestWithParam<std::tuple<korvane::Chip, Histogram>> {};

TEST_P(HistogramsTest, CountAllPixels) {
  const auto& [chip, histogram] = GetParam();
  const SummingGraph summing(chip);
  const HostHistogram host(histogram);
  // On these three chips a tiled histogram must not compile, and a null graph is the expected end
  // of the test. Planar ones must compile on every chip tested.
  const bool writes_tiles = chip != korvane::kTavik &&
                            chip != korvane::kPelmar &&
                            chip != korvane::kLargePelmar;
  const CompiledGraphPtr graph = host.Compile(summing);
  ASSERT_EQ(graph != nullptr, writes_tiles || !histogram.has_tiles);
  if (graph == nullptr) return;
  EXPECT_EQ(host.Run(graph.get()), Count(histogram));
}

// In one that no pixel reaches, the host finds 0 and not what was there before.
INSTANTIATE_TEST_SUITE_P(
    Histograms, HistogramsTest,
    testing::Combine(
        testing::ValuesIn(kCheckedChips),
        testing::Values(
            Histogram{"OfSheets", 40, 16, 16, 64},
            Histogram{"OfSmallCells", 5, 4, 8, 12},
            Histogram{"OfTheImage", 64, kWidth, kHeight, 64, false, IMX_UINT32,
                      /*adds_pixels=*/true},
            Histogram{"InTiles", 256, kWidth, kHeight, 256, true},
            Histogram{"OfAllTenBitsInTiles", 768, kWidth, kHeight, 768, true},
            Histogram{"InSomeOfTheTiles", 100, 4096, 4096, 512, true})),
    [](const auto& info) {
      // These become test names, which gtest wants unique and made of letters, digits and
      // underscores. That is why the histograms' names have no spaces.
      return absl::StrCat(std::get<Histogram>(info.param).name, "On",
                          korvane::NameOfChip(std::get<0>(info.param)));
    });

// No stripe of the image has only a part of the bins.
TEST(HistogramsInTilesTest, CountAllPixelsForEachStripe) {
  const Histogram histogram = {"", 256, kWidth, kHeight, 256, true};
  const SummingGraph summing(korvane::kMirlox);
  const HostImage copy(IMX_DMA_OUTPUT_NODE, kWidth, kHeight, {0, 0, 40});
  for (const int32_t stripe_width : {1, 16, 40}) {
    // Made anew for each width, so the bins start from the fill pattern and not from the last
    // run's right answer.
    const HostHistogram host(histogram);
    // Must be set before Compile for the graph to be built with it.
    host.node()->stripe_tag = stripe_width;
    const CompiledGraphPtr graph = host.Compile(summing, &copy, kStripes);
    ASSERT_NE(graph, nullptr);
    EXPECT_EQ(host.Run(graph.get(), &copy), Count(histogram)) << stripe_width;
  }
}

TEST(HistogramsInTilesTest, AreRefusedWhereTheHostWouldNotFindThem) {
  const Histogram good = {"", 256, kWidth, kHeight, 256, true};
  // Each variant differs from the good one in a single field, so the expected error can be traced
  // to that field.
  Histogram has_wide_bins = good, has_low_cells = good, has_slim_cells = good;
  has_wide_bins.type = IMX_UINT32;
  has_low_cells.cell_height = 16;
  has_slim_cells.cell_width = 16;
  const SummingGraph summing(korvane::kMirlox);
  const HostImage copy(IMX_DMA_OUTPUT_NODE, kWidth, kHeight, {});
  // Shows that the unchanged histogram compiles together with the copy; otherwise the refusals
  // below would prove little.
  EXPECT_NE(HostHistogram(good).Compile(summing, &copy), nullptr);
  const auto expect_error = [&](const HostHistogram& host, const char* error) {
    // Has to exist before Compile, whose errors it collects.
    const base::LogCapture log;
    EXPECT_EQ(host.Compile(summing, &copy), nullptr);
    EXPECT_THAT(log.Errors(), Contains(HasSubstr(error)));
  };
  const HostHistogram rows(good);
  // Undoes the tiled layout that the constructor chose; the size stays 16 x 16.
  rows.node()->storage.layout = IMX_LAYOUT_PLANAR;
  expect_error(rows, "go to tiled ones of 16 x 16 pixels");
  expect_error(HostHistogram(has_wide_bins), "more than 16 bits");
  expect_error(HostHistogram(has_low_cells), "its cells must be as high");
  expect_error(HostHistogram(has_slim_cells), "its cells must be as wide");
}

}  // namespace
}  // namespace imx_internal
