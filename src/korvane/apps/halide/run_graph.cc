/*
 * Runs a graph once on pictures: its inputs and outputs become images of the host, and the other
 * pictures stand for images between programs, of which only the size is used. Names and nodes are
 * gathered, compiled with the stage programs, and run with bindings and constants. Outputs are
 * copied back last, so a failed assertion, which returns at once, leaves the pictures as they
 * came.
 */
#include "korvane/apps/halide/run_graph.h"

#include <memory>
#include <optional>

#include "gtest/gtest.h"
#include "korvane/apps/halide/stage_programs.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace korvane::halide {

using imx_internal::HostImage;

void RunGraph(const Graph& graph, Chip chip, Pictures* pictures,
              const std::vector<std::pair<const char*, int16_t>>& constants) {
  const imx_internal::SummingGraph processor(chip);
  std::map<std::string, std::unique_ptr<HostImage>> images;
  // Owns the nodes between programs. Declared before the compiled graph, it is destroyed after it.
  std::vector<std::unique_ptr<ImxNode, decltype(&ImxDeleteNode)>> inner_images;
  std::vector<std::string> names;
  std::vector<ImxNode*> nodes;
  std::vector<ImxTransferNodeBinding> bindings;
  const auto add = [&](const std::string& name, ImxTransferNodeType type,
                       std::optional<int32_t> border) {
    const Picture& picture = pictures->at(name);
    auto image = std::make_unique<HostImage>(
        type, picture.width, picture.height,
        HostImage::Options{0, 0, 0, border.value_or(0), !border.has_value(),
                           picture.num_components});
    // Negative values wrap on the way in: -384 becomes 65152.
    image->Write(
        std::vector<uint16_t>(picture.pixels.begin(), picture.pixels.end()));
    // Entry i of names belongs to entry i of nodes, so both must grow together.
    names.push_back("__" + name);
    nodes.push_back(image->node());
    bindings.push_back(image->binding());
    images[name] = std::move(image);
  };
  for (const GraphImage& input : graph.inputs) {
    add(input.name, IMX_DMA_INPUT_NODE, input.border);
  }
  for (const std::string& output : graph.outputs) {
    add(output, IMX_DMA_OUTPUT_NODE, std::nullopt);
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
    inner_images.emplace_back(nodes.back(), &ImxDeleteNode);
  }
  // Taken only once names is complete: a string that moves when the vector grows could leave its
  // pointer dangling.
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
    // Points into constants, not at a copy in the loop, so it still holds when the graph runs.
    setting.value = &value;
  }
  ASSERT_TRUE(imx_internal::RunGraph(compiled.get(), bindings, settings));
  for (const std::string& output : graph.outputs) {
    const std::vector<uint16_t> pixels = images[output]->Read();
    pictures->at(output).pixels.assign(pixels.begin(), pixels.end());
  }
}

}  // namespace korvane::halide
