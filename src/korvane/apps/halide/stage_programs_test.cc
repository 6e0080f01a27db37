#include "korvane/apps/halide/stage_programs.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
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

// Where images differ, and how.
std::string Compare(const Picture& actual, const Picture& expected) {
  int32_t count = 0;
  std::string first;
  for (int32_t c = 0; c < expected.num_components; ++c) {
    for (int32_t y = 0; y < expected.height; ++y) {
      for (int32_t x = 0; x < expected.width; ++x) {
        const int32_t is = actual.At(x, y, c), should_be = expected.At(x, y, c);
        if (is != should_be && ++count < 5) {
          absl::StrAppend(&first, "\n  (", x, ", ", y, ", ", c, ") is ", is,
                          ", not ", should_be);
        }
      }
    }
  }
  return count == 0 ? "" : absl::StrCat(count, " pixels differ:", first);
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
void RunGraph(const Graph& graph, int32_t hardware_id, Pictures* pictures) {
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
  ASSERT_TRUE(imx_internal::RunGraph(compiled.get(), bindings));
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

}  // namespace
}  // namespace korvane::halide
