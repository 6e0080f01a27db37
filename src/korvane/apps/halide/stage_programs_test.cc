#include "korvane/apps/halide/stage_programs.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/summing_graph.h"

// The programs become machine words, which run on a simulated image processor.
// What they compute is compared with the formulas of the processor that the
// library runs on.
namespace korvane::halide {
namespace {

using imx_internal::HostImage;

// An image whose outermost pixels go on beyond its edges.
struct Picture {
  Picture(int32_t width, int32_t height, int32_t num_components = 1)
      : width(width),
        height(height),
        num_components(num_components),
        pixels(static_cast<size_t>(width) * height * num_components) {}

  template <typename Function>
  static Picture Draw(int32_t width, int32_t height, const Function& color) {
    Picture picture(width, height);
    picture.Fill([&](int32_t x, int32_t y, int32_t) { return color(x, y); });
    return picture;
  }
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
  int32_t At(int32_t x, int32_t y, int32_t component = 0) const {
    x = std::clamp(x, 0, width - 1);
    y = std::clamp(y, 0, height - 1);
    return pixels[(size_t{1} * component * height + y) * width + x];
  }

  int32_t width, height, num_components;
  std::vector<int16_t> pixels;
};

using Pictures = std::map<std::string, Picture>;

// Where images differ, and how. A few pixels may have been rounded to the other
// side.
std::string Compare(const Picture& actual, const Picture& expected,
                    double rounded_share = 0) {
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
  const double num_pixels = static_cast<double>(expected.pixels.size());
  return num_wrong == 0 && num_rounded <= rounded_share * num_pixels
             ? ""
             : absl::StrCat(num_wrong, " pixels differ, and ", num_rounded,
                            " by one:", first);
}

Graph FindGraph(const std::string& name) {
  for (const Graph& graph : GetGraphCatalog()) {
    if (graph.name == name + "_cluster0") return graph;
  }
  ADD_FAILURE() << "No graph " << name;
  return {};
}

// Fills the outputs among the images. The others are what goes in, and how
// large images between programs are.
void RunGraph(
    const Graph& graph, int32_t hardware_id, Pictures* pictures,
    const std::vector<std::pair<const char*, int16_t>>& constants = {}) {
  const imx_internal::SummingGraph processor(hardware_id);
  std::map<std::string, std::unique_ptr<HostImage>> images;
  std::vector<std::string> names;
  std::vector<ImxNode*> nodes;
  std::vector<ImxTransferNodeBinding> bindings;
  const auto add = [&](const std::string& name, ImxTransferNodeType type) {
    const Picture& picture = pictures->at(name);
    auto image = std::make_unique<HostImage>(
        type, picture.width, picture.height,
        HostImage::Options{0, 0, 0, 0, true, picture.num_components});
    image->Write({picture.pixels.begin(), picture.pixels.end()});
    names.push_back("__" + name);
    nodes.push_back(image->node());
    bindings.push_back(image->binding());
    images[name] = std::move(image);
  };
  for (const GraphImage& input : graph.inputs) {
    add(input.name, IMX_DMA_INPUT_NODE);
  }
  for (const std::string& output : graph.outputs) {
    add(output, IMX_DMA_OUTPUT_NODE);
  }
  for (const auto& [name, picture] : *pictures) {
    if (images.count(name) != 0) continue;
    ImxCreateInternalNodeInfo info;
    info.border.mode = IMX_BORDER_REPEAT_EDGE;
    info.shape.dimensions = 2;
    info.shape.dimension[0] = {IMX_MAXIMUM_SIZE, picture.width, 0};
    info.shape.dimension[1] = {IMX_MAXIMUM_SIZE, picture.height, 0};
    names.push_back("__" + name);
    ASSERT_EQ(ImxCreateInternalNode(&info, &nodes.emplace_back()), IMX_SUCCESS);
  }
  std::vector<const char*> name_texts;
  for (const std::string& name : names) name_texts.push_back(name.c_str());

  const auto compiled = processor.Compile(
      imx_internal::CreateGraph(MakeStagePrograms(graph), name_texts, nodes));
  ASSERT_NE(compiled, nullptr);
  std::vector<ImxParameterSetting> settings;
  for (const auto& [name, value] : constants) {
    ImxParameterSetting& setting = settings.emplace_back();
    setting.name = name;
    setting.type.element_type = IMX_INT16;
    setting.type.shape.dimensions = 1;
    setting.type.shape.dimension[0].extent = 1;
    setting.value = &value;
  }
  ASSERT_TRUE(imx_internal::RunGraph(compiled.get(), bindings, settings));
  for (const std::string& output : graph.outputs) {
    const std::vector<uint16_t> pixels = images[output]->Read();
    pictures->at(output).pixels.assign(pixels.begin(), pixels.end());
  }
}

// --- Formulas

Picture Halve(const Picture& fine) {
  return Picture::Draw(
      (fine.width + 1) / 2, (fine.height + 1) / 2, [&](int32_t x, int32_t y) {
        int32_t sum = 0;
        for (int32_t dy = -1; dy <= 1; ++dy) {
          for (int32_t dx = -1; dx <= 1; ++dx) {
            const int32_t weight = 3 - std::abs(dx) - std::abs(dy);
            sum += weight * fine.At(2 * x + dx, 2 * y + dy);
          }
        }
        return (sum + 7) / 15;
      });
}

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

// --- Scenes

Picture MakeScene(int32_t width, int32_t height) {
  return Picture::Draw(width, height, [](int32_t x, int32_t y) {
    return (7 * x + 13 * y + 3 * x * y / 16) % 256;
  });
}

struct Device {
  const char* name;
  int32_t hardware_id;
};

class StageProgramsTest : public testing::TestWithParam<Device> {};

TEST_P(StageProgramsTest, HalveImagesFourTimes) {
  const Graph graph = FindGraph("ipu_PyramidGaussianAllLayersCombinedLaunch");
  for (const int32_t height : {96, 61}) {
    Pictures pictures = {{"gaussian_l0_in", MakeScene(130, height)}};
    Pictures expected;
    Picture picture = pictures.at("gaussian_l0_in");
    for (const GraphProgram& program : graph.programs) {
      picture = Halve(picture);
      for (const GraphImage& output : program.outputs) {
        pictures.emplace(output.name, Picture(picture.width, picture.height));
        expected.emplace(output.name, picture);
      }
    }
    RunGraph(graph, GetParam().hardware_id, &pictures);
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
  RunGraph(FindGraph("ipu_PyramidLaplaceLayer"), GetParam().hardware_id,
           &pictures);
  EXPECT_EQ(Compare(pictures.at("laplace"), Laplace(fine, coarse)), "");
}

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
  RunGraph(FindGraph("ipu_FxpCollapsePyramid3x3Halide"), GetParam().hardware_id,
           &pictures);
  EXPECT_EQ(Compare(pictures.at("gauss_array_0"), scene), "");
}

INSTANTIATE_TEST_SUITE_P(Devices, StageProgramsTest,
                         testing::Values(Device{"Tavik", 6}, Device{"Id11", 11},
                                         Device{"Id23", 23}),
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

// As 14 bits show them.
constexpr float kCurrentWeight = 0.3125, kPreviousWeight = 0.6875;
constexpr float kNoiseFactor = 0.5;
int16_t ToFixedPoint(double value) {
  return static_cast<int16_t>(std::lround(value * (1 << 14)));
}

// What lies around the image before is its mirrored image.
int32_t Mirror(int32_t place, int32_t size) {
  return place < 0 ? -1 - place : place < size ? place : 2 * size - 1 - place;
}

// The filter as the processor computes it that the library runs on.
class Filter {
 public:
  Filter(int level, const Pictures& pictures, const std::string& map)
      : level_(level),
        map_(pictures.at(map)),
        noise_profile_(pictures.at("noise_profile")) {}

  int32_t operator()(const Picture& previous, int32_t current, int32_t x,
                     int32_t y, int32_t component) const {
    const int32_t tile_x = x / (16 >> level_), tile_y = y / (16 >> level_);
    const auto moved = [&](int axis) {
      return static_cast<int32_t>(
          std::nearbyint(std::ldexp(map_.At(tile_x, tile_y, axis), -level_)));
    };
    const float aligned = static_cast<float>(
        previous.At(Mirror(x + moved(0), previous.width),
                    Mirror(y + moved(1), previous.height), component));
    const float noise =
        kNoiseFactor * static_cast<float>(noise_profile_.At(tile_x, tile_y));
    const float threshold = 17 - 16 * std::exp(-noise / 256);
    const float difference = static_cast<float>(current) - aligned;
    const float least_gain =
        0.05F * static_cast<float>(map_.At(tile_x, tile_y, 2));
    const float gain =
        std::max(1 / (1 + std::exp(threshold - std::abs(difference))),
                 std::min(least_gain, 1.0F));
    return static_cast<int32_t>(
        std::floor(kCurrentWeight * static_cast<float>(current) +
                   kPreviousWeight * (gain * difference + aligned) + 0.5F));
  }

 private:
  const int level_;
  const Picture &map_, &noise_profile_;
};

// Of the pixels, so many may be rounded to the other side than with floats.
constexpr double kRoundedShare = 0.003;

constexpr int32_t kWidth = 93, kHeight = 77;  // Ends within tiles.

// Tiles come from everywhere, also from beyond each edge and corner.
Picture MakeMap(int level) {
  const int32_t tile_size = 16 >> level;
  Picture map((kWidth - 1) / tile_size + 1, (kHeight - 1) / tile_size + 1, 3);
  // As far as line buffers let them.
  const int32_t farthest = (level == 3 ? 44 : 48) << level;
  map.Fill([farthest](int32_t x, int32_t y, int32_t component) {
    const int32_t value = x * 37 + y * 91 + component * 53 + x * y * 7;
    return component == 2 ? std::max(value % 31 - 10, 0)
                          : value % (2 * farthest + 1) - farthest;
  });
  return map;
}

Picture MakeNoiseProfile(const Picture& map) {
  return Picture::Draw(map.width, map.height, [](int32_t x, int32_t y) {
    return (x * 977 + y * 3191) % 1500;
  });
}

using FilterOnDevice = std::tuple<FilterCase, int32_t>;

class FilterProgramsTest : public testing::TestWithParam<FilterOnDevice> {
 protected:
  const FilterCase& filter() const { return std::get<0>(GetParam()); }
  void RunFilter(Pictures* pictures) const {
    RunGraph(FindGraph(filter().graph), std::get<1>(GetParam()), pictures,
             {{"__max_prev_weight_s_14", ToFixedPoint(kPreviousWeight)},
              {"__min_curr_weight_s_14", ToFixedPoint(kCurrentWeight)},
              {"__noise_factor_s_14", ToFixedPoint(kNoiseFactor)}});
  }
};

TEST_P(FilterProgramsTest, BlendTilesWithWhereTheyWere) {
  const Graph graph = FindGraph(filter().graph);
  const std::string &map = graph.inputs[0].name, &output = graph.outputs[0];
  Picture current(kWidth, kHeight, filter().num_components), previous = current;
  current.Fill([](int32_t x, int32_t y, int32_t component) {
    return (x + y * 2 + x * y / 32 + 90 * component) % 256;
  });
  previous.Fill([](int32_t x, int32_t y, int32_t component) {
    return (x + y * 2 + x * y / 32 + 90 * component + (x * 7 + y * 3) % 13) %
           256;
  });
  Pictures pictures = {{map, MakeMap(filter().level)},
                       {graph.inputs[1].name, current},
                       {graph.inputs[3].name, previous},
                       {output, current}};
  pictures.emplace("noise_profile", MakeNoiseProfile(pictures.at(map)));
  const Filter blend(filter().level, pictures, map);
  Picture expected = current;
  expected.Fill([&](int32_t x, int32_t y, int32_t component) {
    return std::clamp(
        blend(previous, current.At(x, y, component), x, y, component), 0, 255);
  });
  RunFilter(&pictures);
  EXPECT_EQ(Compare(pictures.at(output), expected, kRoundedShare), "");
}

constexpr FilterCase kFilters[] = {
    {"Gauss0", "ipu_FxpProfiledGaussWienerFilterL0Halide", 0},
    {"Gauss1", "ipu_FxpProfiledGaussWienerFilterL1Halide", 1},
    {"Gauss2", "ipu_FxpProfiledGaussWienerFilterL2Halide", 2},
    {"Gauss3", "ipu_FxpProfiledGaussWienerFilterL3Halide", 3},
    {"Gauss4", "ipu_FxpProfiledGaussWienerFilterL4Halide", 4},
    {"Chroma", "ipu_FxpProfiledUVWienerFilterHalide", 1, 2}};

std::string NameOf(const testing::TestParamInfo<FilterOnDevice>& info) {
  return absl::StrCat(std::get<0>(info.param).name, "On",
                      std::get<1>(info.param));
}

INSTANTIATE_TEST_SUITE_P(Levels, FilterProgramsTest,
                         testing::Combine(testing::ValuesIn(kFilters),
                                          testing::Values(6)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(
    Devices, FilterProgramsTest,
    testing::Combine(testing::Values(kFilters[0], kFilters[4], kFilters[5]),
                     testing::Values(11, 23)),
    NameOf);

class LaplaceDenoiserTest : public FilterProgramsTest {};

TEST_P(LaplaceDenoiserTest, FiltersLevelsAndPutsThemBack) {
  const std::string level = absl::StrCat("L", filter().level);
  const std::string gauss = "denoised_gauss_" + level;
  const std::string laplace = "denoised_laplace_copy_" + level;
  const Picture fine = MakeScene(kWidth, kHeight), coarse = Halve(fine);
  const Picture current = Laplace(fine, coarse);
  const Picture previous =
      Picture::Draw(kWidth, kHeight, [&](int32_t x, int32_t y) {
        return current.At(x, y) + (x * 7 + y * 3) % 13 - 6;
      });
  const Picture denoised_coarse = Picture::Draw(
      coarse.width, coarse.height,
      [&](int32_t x, int32_t y) { return std::min(coarse.At(x, y) + 5, 255); });
  Pictures pictures = {{"alignment_map", MakeMap(filter().level)},
                       {"curr_denoised_gauss_l1", denoised_coarse},
                       {"curr_gauss_l0", fine},
                       {"curr_gauss_l1", coarse},
                       {"prev_laplace", previous},
                       {gauss, fine},
                       {laplace, fine}};
  pictures.emplace("noise_profile",
                   MakeNoiseProfile(pictures.at("alignment_map")));
  const Filter blend(filter().level, pictures, "alignment_map");
  RunFilter(&pictures);
  EXPECT_EQ(Compare(pictures.at(laplace),
                    Picture::Draw(kWidth, kHeight,
                                  [&](int32_t x, int32_t y) {
                                    return blend(previous, current.At(x, y), x,
                                                 y, 0);
                                  }),
                    kRoundedShare),
            "");
  EXPECT_EQ(Compare(pictures.at(gauss),
                    Picture::Draw(kWidth, kHeight,
                                  [&](int32_t x, int32_t y) {
                                    return std::clamp(
                                        pictures.at(laplace).At(x, y) +
                                            Upsample(denoised_coarse, x, y),
                                        0, 255);
                                  })),
            "");
}

constexpr FilterCase kDenoisers[] = {
    {"Level0", "ipu_FxpLaplaceDenoiseDownL0Halide", 0},
    {"Level1", "ipu_FxpLaplaceDenoiseDownL1Halide", 1},
    {"Level2", "ipu_FxpLaplaceDenoiseDownL2Halide", 2},
    {"Level3", "ipu_FxpLaplaceDenoiseDownL3Halide", 3}};

INSTANTIATE_TEST_SUITE_P(Levels, LaplaceDenoiserTest,
                         testing::Combine(testing::ValuesIn(kDenoisers),
                                          testing::Values(6)),
                         NameOf);
INSTANTIATE_TEST_SUITE_P(Devices, LaplaceDenoiserTest,
                         testing::Combine(testing::Values(kDenoisers[0],
                                                          kDenoisers[1]),
                                          testing::Values(11, 23)),
                         NameOf);

}  // namespace
}  // namespace korvane::halide
