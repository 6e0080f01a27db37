/*
 * Runs graphs from the catalog on simulated image processors and compares the pictures that come
 * out with those of reference functions. A test puts inputs and blank or prefilled outputs into
 * one map by image name, RunGraph works on that map, and the test reads the outputs back from it.
 * Compare gives its findings as text, so a match is an empty string. The filter tests share a
 * fixture that also makes the alignment map, the noise profile and the weights.
 */
#include "korvane/apps/halide/stage_programs.h"

#include <cstdint>
#include <string>
#include <tuple>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "korvane/apps/halide/expected_pixels.h"
#include "korvane/apps/halide/run_graph.h"

// The programs become machine words, which run on a simulated image processor.
namespace korvane::halide {
namespace {

// The catalog's names end in "_cluster0", which callers leave out. An unknown name marks the test
// as failed but doesn't stop it: the caller goes on with an empty graph.
Graph FindGraph(const std::string& name) {
  for (const Graph& graph : GetGraphCatalog()) {
    if (graph.name == name + "_cluster0") return graph;
  }
  ADD_FAILURE() << "No graph " << name;
  return {};
}

struct Device {
  const char* name;
  Chip chip;
};

class StageProgramsTest : public testing::TestWithParam<Device> {};

// Each program halves what the program before it made, so the reference is halved once per program
// too. Height 96 stays even down to 6 rows, while 61 is odd at once; width 130 becomes odd after
// one step, at 65.
TEST_P(StageProgramsTest, HalveImagesFourTimes) {
  const Graph graph = FindGraph("ipu_PyramidGaussianAllLayersCombinedLaunch");
  for (const int32_t height : {96, 61}) {
    Pictures pictures = {{"gaussian_l0_in", MakeScene(130, height)}};
    Pictures expected;
    Picture picture = pictures.at("gaussian_l0_in");
    for (const GraphProgram& program : graph.programs) {
      picture = Halve(picture);
      // A program may write its picture to several images. Each gets a blank one of the right size
      // to be filled, and the same expected pixels.
      for (const GraphImage& output : program.outputs) {
        pictures.emplace(output.name, Picture(picture.width, picture.height));
        expected.emplace(output.name, picture);
      }
    }
    RunGraph(graph, GetParam().chip, &pictures);
    // Only the graph's own outputs are compared; images that just pass between programs are in the
    // map as well.
    for (const std::string& output : graph.outputs) {
      EXPECT_EQ(Compare(pictures.at(output), expected.at(output)), "")
          << output << ", " << height << " rows";
    }
  }
}

TEST_P(StageProgramsTest, TakeTheHalfFromAnImage) {
  const Picture fine = MakeScene(93, 61), coarse = Halve(fine);
  Pictures pictures = {{"gaussian_l0", fine},
                       {"gaussian_l1", coarse},
                       {"laplace", Picture(fine.width, fine.height)}};
  RunGraph(FindGraph("ipu_PyramidLaplaceLayer"), GetParam().chip, &pictures);
  EXPECT_EQ(Compare(pictures.at("laplace"), Laplace(fine, coarse)), "");
}

// Takes a scene apart on the host and lets the graph put it together. Each Laplacian level keeps
// what its halved image lost, so adding the levels up from the top must give back the scene. 96 x
// 64 can be halved three times without a remainder, down to 12 x 8.
TEST_P(StageProgramsTest, PutPyramidsTogether) {
  const Picture scene = MakeScene(96, 64);
  Pictures pictures;
  Picture level = scene;
  for (int i = 0; i < 3; ++i) {
    const Picture coarse = Halve(level);
    pictures.emplace(absl::StrCat("laplacian_", i), Laplace(level, coarse));
    pictures.emplace(absl::StrCat("gauss_array_", i),
                     Picture(level.width, level.height));
    level = coarse;
  }
  pictures.emplace("gauss_top", level);
  RunGraph(FindGraph("ipu_FxpCollapsePyramid3x3Halide"), GetParam().chip,
           &pictures);
  EXPECT_EQ(Compare(pictures.at("gauss_array_0"), scene), "");
}

INSTANTIATE_TEST_SUITE_P(Devices, StageProgramsTest,
                         testing::Values(Device{"Tavik", kTavik},
                                         Device{"Mirlox", kMirlox},
                                         Device{"Ostrel", kOstrel}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

// --- Filters

struct FilterCase {
  const char* name;
  const char* graph;
  int level;
  int num_components = 1;
};

// With blocks of 16 pixels, 93 is 5 blocks and 13 pixels, 77 is 4 blocks and 13 pixels.
constexpr int32_t kWidth = 93, kHeight = 77;  // Ends within tiles.

using FilterOnDevice = std::tuple<FilterCase, Chip>;

class FilterProgramsTest : public testing::TestWithParam<FilterOnDevice> {
 protected:
  // Level 3 gets the smaller bound of 44 for its alignment map, other levels get 48.
  FilterProgramsTest()
      : filter_(std::get<0>(GetParam())),
        // As far as line buffers let tiles come.
        map_(MakeAlignmentMap(kWidth, kHeight, filter_.level,
                              filter_.level == 3 ? 44 : 48)),
        noise_profile_(MakeNoiseProfile(map_)) {}

  // Fills the outputs.
  void RunFilter(Pictures* pictures) const {
    // The alignment map is found by its place among the inputs because its name differs between
    // graphs. The caller must have put in the other images, outputs included.
    const Graph graph = FindGraph(filter_.graph);
    pictures->emplace(graph.inputs[0].name, map_);
    pictures->emplace("noise_profile", noise_profile_);
    // 1.0 becomes 16384 and 0.5 becomes 8192; the rest is cut off. Values have to stay below 2,
    // where an int16_t ends.
    const auto fixed_point = [](float value) {
      return static_cast<int16_t>(value * (1 << 14));
    };
    const FilterSettings settings;
    RunGraph(graph, std::get<1>(GetParam()), pictures,
             {{"__max_prev_weight_s_14", fixed_point(settings.previous_weight)},
              {"__min_curr_weight_s_14", fixed_point(settings.current_weight)},
              {"__noise_factor_s_14", fixed_point(settings.noise_factor)}});
  }

  // Members are initialized in the order of these declarations: map_ needs filter_, and
  // noise_profile_ needs map_.
  const FilterCase filter_;
  const Picture map_, noise_profile_;
};

// Inputs go by their place, 1 for the current and 3 for the previous image, since luma and chroma
// graphs name them differently. The output starts as a copy of the current image, which gives it
// the right size and number of components.
TEST_P(FilterProgramsTest, BlendTilesWithWhereTheyWere) {
  const Graph graph = FindGraph(filter_.graph);
  const std::string& output = graph.outputs[0];
  const Picture current = MakeScene(kWidth, kHeight, filter_.num_components);
  const Picture previous = ToBytes(AddNoise(current, 6));
  Pictures pictures = {{graph.inputs[1].name, current},
                       {graph.inputs[3].name, previous},
                       {output, current}};
  RunFilter(&pictures);
  EXPECT_EQ(Compare(pictures.at(output),
                    ToBytes(Denoise(current, previous, map_, noise_profile_,
                                    filter_.level)),
                    /*is_filtered=*/true),
            "");
}

// The order counts: the other chips pick entries 0, 4 and 5 from here, the finest level, the
// coarsest one and chroma.
constexpr FilterCase kFilters[] = {
    {"Gauss0", "ipu_FxpProfiledGaussWienerFilterL0Halide", 0},
    {"Gauss1", "ipu_FxpProfiledGaussWienerFilterL1Halide", 1},
    {"Gauss2", "ipu_FxpProfiledGaussWienerFilterL2Halide", 2},
    {"Gauss3", "ipu_FxpProfiledGaussWienerFilterL3Halide", 3},
    {"Gauss4", "ipu_FxpProfiledGaussWienerFilterL4Halide", 4},
    {"Chroma", "ipu_FxpProfiledUVWienerFilterHalide", 1, 2}};

std::string NameOf(const testing::TestParamInfo<FilterOnDevice>& info) {
  return absl::StrCat(std::get<0>(info.param).name, "On",
                      NameOfChip(std::get<1>(info.param)));
}

INSTANTIATE_TEST_SUITE_P(Levels, FilterProgramsTest,
                         testing::Combine(testing::ValuesIn(kFilters),
                                          testing::Values(kTavik)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(
    Devices, FilterProgramsTest,
    testing::Combine(testing::Values(kFilters[0], kFilters[4], kFilters[5]),
                     testing::Values(kMirlox, kOstrel)),
    NameOf);

// A suite of its own, so that the denoisers' cases run only the test below and not the one for
// plain filters.
class LaplaceDenoiserTest : public FilterProgramsTest {};

TEST_P(LaplaceDenoiserTest, FiltersLevelsAndPutsThemBack) {
  const std::string gauss = absl::StrCat("denoised_gauss_L", filter_.level);
  const std::string laplace =
      absl::StrCat("denoised_laplace_copy_L", filter_.level);
  const Picture fine = MakeScene(kWidth, kHeight), coarse = Halve(fine);
  const Picture current = Laplace(fine, coarse);
  // Unlike the filters' previous image, this one isn't turned into bytes, as differences can be
  // negative.
  const Picture previous = AddNoise(current, 6);
  const Picture denoised_coarse = ToBytes(AddNoise(coarse, 3));
  Pictures pictures = {{"curr_denoised_gauss_l1", denoised_coarse},
                       {"curr_gauss_l0", fine},
                       {"curr_gauss_l1", coarse},
                       {"prev_laplace", previous},
                       {gauss, fine},
                       {laplace, fine}};
  RunFilter(&pictures);
  const Picture& denoised = pictures.at(laplace);
  EXPECT_EQ(
      Compare(denoised,
              Denoise(current, previous, map_, noise_profile_, filter_.level),
              /*is_filtered=*/true),
      "");
  // The reference starts from the graph's own Laplacian output, so what the filter comparison
  // above tolerates can't add to the differences here.
  EXPECT_EQ(Compare(pictures.at(gauss), Collapse(denoised, denoised_coarse)),
            "");
}

constexpr FilterCase kDenoisers[] = {
    {"Level0", "ipu_FxpLaplaceDenoiseDownL0Halide", 0},
    {"Level1", "ipu_FxpLaplaceDenoiseDownL1Halide", 1},
    {"Level2", "ipu_FxpLaplaceDenoiseDownL2Halide", 2},
    {"Level3", "ipu_FxpLaplaceDenoiseDownL3Halide", 3}};

INSTANTIATE_TEST_SUITE_P(Levels, LaplaceDenoiserTest,
                         testing::Combine(testing::ValuesIn(kDenoisers),
                                          testing::Values(kTavik)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(Devices, LaplaceDenoiserTest,
                         testing::Combine(testing::Values(kDenoisers[0],
                                                          kDenoisers[1]),
                                          testing::Values(kMirlox, kOstrel)),
                         NameOf);

}  // namespace
}  // namespace korvane::halide
