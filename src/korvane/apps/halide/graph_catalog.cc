/*
 * Describes the graphs as plain data and compiles nothing itself. Programs and images are linked
 * by name alone, so a name must be spelled alike where an image is written, read and listed as an
 * output. MessageBuilder looks these names up while it goes through the programs in their order.
 * Sizes are given for the outputs; those of other images follow from the footprints.
 */
#include "korvane/apps/halide/graph_catalog.h"

#include "absl/strings/str_cat.h"

namespace korvane::halide {
namespace {

using Input = GraphProgram::Input;

constexpr ElementType kInt16 = ElementType::kInt16;
constexpr ElementType kUint16 = ElementType::kUint16;

constexpr Footprint kSame;
// Element 5 reads 9 to 11, the same pixels that Halve weighs.
constexpr Footprint kDownsampling = {2, 1, -1, 1};
// Between two elements of an image that is half as large.
constexpr Footprint kUpsampling = {1, 2, 0, 1};
// Blocks may have moved by 48 pixels.
constexpr Footprint kAlignment = {1, 1, -48, 63};

// Number 0 has no suffix: "downsampling", then "downsampling$1".
std::string Numbered(const char* name, int number) {
  return number == 0 ? name : absl::StrCat(name, "$", number);
}

// --- Where tiles have come from

// Around images is what no pixel can be: pixels count if they are in both.
constexpr int32_t kNoPixel = 256;

constexpr char kRefinedOffsets[] = "out_out_out_offset_im";

Graph MakeSearch(const std::string& name, int32_t stride) {
  // With a stride of 16, tile 1 reads pixels -20 to 65. These are 86, so neighboring tiles share
  // most of what they read.
  const Footprint tile = {stride, 1, -36, stride + 33};
  const auto iteration = [&](const std::string& output,
                             const std::string& offsets) {
    // The others also remember the best place so far.
    const int32_t num_components = output == kRefinedOffsets ? 3 : 6;
    // Each round reads the offsets of the one before it, and the same four images from the first
    // two programs.
    return GraphProgram{output,
                        "search",
                        {{offsets, kSame},
                         {"gradient", tile},
                         {"inverse_hessian", kSame},
                         {"constant_exterior$1", tile},
                         {"constant_exterior$2", tile}},
                        {},
                        {{output, kInt16, num_components}}};
  };
  // Tile 0 begins 36 pixels before the image, so the first program has to write these places too.
  const auto exterior = [](const std::string& image) {
    return GraphImage{image, ElementType::kUint8, 0, std::nullopt, true};
  };
  // 32 x 32 counts tiles, not pixels: with a stride of 16, the last one reads up to pixel 545.
  return {name + "_cluster0",
          {{"current", ElementType::kUint8, 0, kNoPixel},
           {"previous", ElementType::kUint8, 0, kNoPixel},
           {"offset", kInt16, 3}},
          {{"gradient.constant_exterior$2.constant_exterior$1",
            "gradient",
            {{"current", kSame}, {"previous", kSame}},
            {},
            {{"gradient", kInt16, 2, std::nullopt, true},
             exterior("constant_exterior$1"),
             exterior("constant_exterior$2")}},
           {"inverse_hessian",
            "hessian",
            {{"gradient", tile}},
            {},
            {{"inverse_hessian", kInt16, 6}}},
           iteration("out_offset_im", "offset"),
           iteration("out_out_offset_im", "out_offset_im"),
           iteration(kRefinedOffsets, "out_out_offset_im")},
          {kRefinedOffsets},
          32,
          32};
}

// --- Pyramids

// One halving by itself.
Graph MakeDownsampling(int cluster) {
  // Cluster 2 reads "downsampling$1" and writes "downsampling$2": the output of one graph has the
  // name of the next one's input.
  const std::string input =
      cluster == 0 ? "gaussian_l0_in" : Numbered("downsampling", cluster - 1);
  const std::string output = Numbered("downsampling", cluster);
  return {absl::StrCat("ipu_PyramidGaussianAllLayers_cluster", cluster),
          {{input}},
          {{output, "downsample", {{input, kDownsampling}}, {}, {{output}}}},
          {output},
          960,
          1024};
}

// Four of them. All but the last also go to the host.
Graph MakeGaussianPyramid() {
  Graph graph;
  graph.name = "ipu_PyramidGaussianAllLayersCombinedLaunch_cluster0";
  graph.inputs = {{"gaussian_l0_in"}};
  std::string input = "gaussian_l0_in";
  for (int level = 0; level < 4; ++level) {
    const std::string output = Numbered("downsampling", level);
    GraphProgram program = {
        output, "downsample", {{input, kDownsampling}}, {}, {{output}}};
    // The last level has no reader within the graph, so its image goes out directly. The others
    // feed the next program and get a second image for the host.
    if (level < 3) {
      const std::string copy = absl::StrCat("gauss_layer_copy_", level);
      program.name += "." + copy;
      program.outputs.push_back({copy});
      graph.outputs.push_back(copy);
    } else {
      graph.outputs.push_back(output);
    }
    graph.programs.push_back(program);
    input = output;
  }
  // The size of the first output, so the finest level has to be listed first. The fourth output is
  // then 128 x 128.
  graph.width = 1024;
  graph.height = 1024;
  return graph;
}

// Differences of bytes can be negative, hence the 16-bit output. Its element 3 needs element 3 of
// gaussian_l0, but 1 and 2 of gaussian_l1.
Graph MakeLaplaceLayer() {
  return {"ipu_PyramidLaplaceLayer_cluster0",
          {{"gaussian_l0"}, {"gaussian_l1"}},
          {{"laplace",
            "laplace",
            {{"gaussian_l0", kSame}, {"gaussian_l1", kUpsampling}},
            {},
            {{"laplace", kInt16}}}},
          {"laplace"},
          1920,
          1080};
}

Graph MakeCollapse() {
  const auto add = [](int level, const std::string& coarse) {
    const std::string output = absl::StrCat("gauss_array_", level);
    return GraphProgram{
        output,
        "collapse",
        {{absl::StrCat("laplacian_", level), kSame}, {coarse, kUpsampling}},
        {},
        {{output}}};
  };
  // From the coarsest level to the finest, since each program reads what the one before it wrote.
  // In another order, MessageBuilder would look up an image that it hasn't added yet.
  return {
      "ipu_FxpCollapsePyramid3x3Halide_cluster0",
      {{"gauss_top"},
       {"laplacian_0", kInt16},
       {"laplacian_1", kInt16},
       {"laplacian_2", kInt16}},
      {add(2, "gauss_top"), add(1, "gauss_array_2"), add(0, "gauss_array_1")},
      {"gauss_array_0"},
      480,
      1024};
}

// --- Denoising. Noise profile and alignment map have an entry for 16 x 16
// pixels of the finest level.

const std::vector<std::string> kWeights = {
    "max_prev_weight_s_14", "min_curr_weight_s_14", "noise_factor_s_14"};

// One entry for each element: at level 2, element 35 reads entry 8. Levels beyond 4 would make the
// divisor 0.
Footprint EntriesOf(int level) { return {1, 16 >> level, 0, 0}; }

// The footprint in the previous image is fixed at 48 before to 63 behind an element, however far
// its tile has moved.
GraphProgram MakeAligner(const std::string& previous, const GraphImage& aligned,
                         const std::string& alignment_map, int level) {
  return {"aligned",
          "align",
          {{previous, kAlignment}, {alignment_map, EntriesOf(level)}},
          {},
          {aligned}};
}

// Aligns in a program of its own, except on the finest level.
void AddFilter(GraphProgram filter, const std::string& previous,
               const GraphImage& aligned, const std::string& alignment_map,
               int level, Graph* graph) {
  // Either branch adds one input, so the alignment map and the noise profile keep their places in
  // the list. That matters because the program text names inputs by position.
  if (level == 0) {
    filter.name = "aligned." + filter.name;
    filter.inputs.push_back({previous, kAlignment});
  } else {
    // Has to stand before the filter, which looks up the aligned image by name.
    graph->programs.push_back(
        MakeAligner(previous, aligned, alignment_map, level));
    filter.inputs.push_back({aligned.name, kSame});
  }
  filter.inputs.push_back({alignment_map, EntriesOf(level)});
  filter.inputs.push_back({"noise_profile", EntriesOf(level)});
  // Their order decides their place in memory: MessageBuilder puts them at bytes 0, 2 and 4.
  filter.constants = kWeights;
  graph->programs.push_back(filter);
}

Graph MakeLaplaceDenoiser(int level) {
  const std::string gauss = absl::StrCat("denoised_gauss_L", level);
  const std::string laplace = absl::StrCat("denoised_laplace_copy_L", level);
  Graph graph = {
      absl::StrCat("ipu_FxpLaplaceDenoiseDownL", level, "Halide_cluster0"),
      {{"alignment_map", kInt16, 3},
       {"curr_denoised_gauss_l1"},
       {"curr_gauss_l0"},
       {"curr_gauss_l1"},
       {"noise_profile", kUint16},
       {"prev_laplace", kInt16}},
      {},
      {gauss, laplace},
      480,
      1024};
  // Brings one program at level 0 and two at the other levels, so the graph starts without any.
  // Both outputs come from the filter and have the same size.
  AddFilter({absl::StrCat("laplace_layer.denoised.denoised_laplace_L", level,
                          ".", gauss, ".", laplace),
             "denoise_laplace",
             {{"curr_gauss_l0", kSame},
              {"curr_gauss_l1", kUpsampling},
              {"curr_denoised_gauss_l1", kUpsampling}},
             {},
             {{gauss}, {laplace, kInt16}}},
            "prev_laplace", {"aligned", kInt16}, "alignment_map", level,
            &graph);
  return graph;
}

// The map's name ends in an underscore here, in the inputs as well as in the call of AddFilter. At
// level 4, each pixel has an entry of its own.
Graph MakeGaussFilter(int level) {
  const std::string output = absl::StrCat("output_gaussian_L", level);
  Graph graph = {absl::StrCat("ipu_FxpProfiledGaussWienerFilterL", level,
                              "Halide_cluster0"),
                 {{"alignment_map_", kInt16, 3},
                  {"current_pyramid"},
                  {"noise_profile", kUint16},
                  {"previous_pyramid"}},
                 {},
                 {output},
                 480,
                 1024};
  AddFilter({"denoised." + output,
             "denoise",
             {{"current_pyramid", kSame}},
             {},
             {{output}}},
            "previous_pyramid", {"aligned"}, "alignment_map_", level, &graph);
  return graph;
}

Graph MakeChromaFilter() {
  Graph graph = {"ipu_FxpProfiledUVWienerFilterHalide_cluster0",
                 {{"alignment_map", kInt16, 3},
                  {"current_uv", ElementType::kUint8, 2},
                  {"noise_profile", kUint16},
                  {"previous_uv", ElementType::kUint8, 2}},
                 {},
                 {"output_uv"},
                 192,
                 1024};
  // Level 1 gives one map entry to 8 x 8 elements and puts the alignment in a program of its own.
  // The aligned image needs both components as well.
  AddFilter({"denoised.output_uv",
             "denoise",
             {{"current_uv", kSame}},
             {},
             {{"output_uv", ElementType::kUint8, 2}}},
            "previous_uv", {"aligned", ElementType::kUint8, 2}, "alignment_map",
            /*level=*/1, &graph);
  return graph;
}

}  // namespace

std::vector<Graph> GetGraphCatalog() {
  // 3 + 4 + 1 + 4 + 5 + 3 make the 20 of kNumEmbeddedGraphs. The test matches the tables by index,
  // so order and count can't change without them.
  std::vector<Graph> graphs = {
      MakeSearch("ipu_search_patch_halide", 16),
      MakeSearch("ipu_search_patch_duplicated_halide", 16),
      MakeSearch("ipu_search_patch_stride12_halide", 12)};
  for (int i = 0; i < 4; ++i) graphs.push_back(MakeDownsampling(i));
  graphs.push_back(MakeGaussianPyramid());
  for (int i = 0; i < 4; ++i) graphs.push_back(MakeLaplaceDenoiser(i));
  for (int i = 0; i < 5; ++i) graphs.push_back(MakeGaussFilter(i));
  graphs.push_back(MakeCollapse());
  graphs.push_back(MakeChromaFilter());
  graphs.push_back(MakeLaplaceLayer());
  return graphs;
}

}  // namespace korvane::halide
