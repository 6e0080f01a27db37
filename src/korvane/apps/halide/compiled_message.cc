#include "korvane/apps/halide/compiled_message.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "korvane/apps/halide/stage_programs.h"
#include "korvane/base/image_region.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/driver/graph_compiler.h"
#include "korvane/compiler/driver/pipeline_ir_writer.h"
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_construction.h"
#include "korvane/compiler/representation/pipeline_parser.h"
#include "util/task/status_builder.h"

namespace korvane::halide {
namespace {

using base::ImageRegion;
using common::hardware::BufferPadding;
using common::hardware::IpuDescription;
using common::hardware::PaddingMethod;
using common::software::BufferDescription;
using Kind = mapping::GraphImage::Kind;

// An image, and the part of it for which the graph is compiled.
struct PlacedImage {
  GraphImage image;
  Kind kind = Kind::kInternal;
  ImageRegion region;
  bool is_read_around = false;  // Also beyond its edges.
};
using PlacedImages = std::map<std::string, PlacedImage>;

// What a program reads for a part of its output.
ImageRegion Apply(const Footprint& footprint, const ImageRegion& region) {
  const auto map = [&](int64_t element, int32_t offset) {
    return base::FloorOfRatio(element * footprint.scale + offset,
                              footprint.divisor);
  };
  return {map(region.left, footprint.first), map(region.right, footprint.last),
          map(region.top, footprint.first), map(region.bottom, footprint.last)};
}

void Include(const ImageRegion& part, ImageRegion* region) {
  if (!part.IsValid()) return;
  *region = region->IsValid() ? region->Union(part) : part;
}

// From the outputs back to the inputs.
PlacedImages PlaceImages(const Graph& graph) {
  PlacedImages images;
  for (const GraphImage& image : graph.inputs) {
    images[image.name].image = image;
    images[image.name].kind = Kind::kInput;
  }
  for (const GraphProgram& program : graph.programs) {
    for (const GraphImage& image : program.outputs) {
      images[image.name].image = image;
    }
  }
  for (size_t i = 0; i < graph.outputs.size(); ++i) {
    // Each output of a pyramid is half as large as the one before.
    const size_t halvings = graph.outputs.size() > 2 ? i : 0;
    PlacedImage& output = images.at(graph.outputs[i]);
    output.kind = Kind::kOutput;
    output.region = {0, (graph.width >> halvings) - 1, 0,
                     (graph.height >> halvings) - 1};
  }
  for (auto program = graph.programs.rbegin(); program != graph.programs.rend();
       ++program) {
    ImageRegion region;
    for (const GraphImage& output : program->outputs) {
      Include(images.at(output.name).region, &region);
    }
    for (const auto& [name, footprint] : program->inputs) {
      PlacedImage& input = images.at(name);
      Include(Apply(footprint, region), &input.region);
      input.is_read_around |= footprint.first != 0 || footprint.last != 0;
    }
  }
  return images;
}

BufferPadding GetPadding(const PlacedImage& placed) {
  const GraphImage& image = placed.image;
  const bool is_padded = placed.kind == Kind::kInput ||
                         (placed.is_read_around && !image.has_exterior);
  if (!is_padded) return {};
  if (image.border.has_value()) {
    return {PaddingMethod::CONSTANT, *image.border, placed.region};
  }
  return {PaddingMethod::PERIODIC, 1, placed.region};
}

std::unique_ptr<DmaOperation> MakeTransfer(const PlacedImage& placed) {
  const GraphImage& image = placed.image;
  const bool is_input = placed.kind == Kind::kInput;
  const std::string name = "__" + image.name;
  auto transfer = std::make_unique<DmaOperation>();
  transfer->name = mapping::MakeInternalNodeName(name, is_input);
  (is_input ? transfer->output_name : transfer->input_name) = name;
  BufferDescription pixels(placed.region.GetWidth(), placed.region.GetHeight(),
                           std::max(image.num_components, 1),
                           image.type == ElementType::kUint8 ? 8 : 16);
  pixels.numeric_type = image.type == ElementType::kInt16
                            ? common::software::BUFFER_NUMERIC_TYPE_SINT
                            : common::software::BUFFER_NUMERIC_TYPE_UINT;
  transfer->buffer = transfer->transfer_description = pixels;
  transfer->origin = {static_cast<int32_t>(placed.region.left),
                      static_cast<int32_t>(placed.region.top)};
  transfer->num_dimensions = image.num_components > 0 ? 3 : 2;
  return transfer;
}

util::Status BuildPipeline(const Graph& graph, const PlacedImages& images,
                           Pipeline* pipeline) {
  for (const std::string& program : MakeStagePrograms(graph)) {
    RETURN_IF_ERROR(ParsePipelineFromString(program, pipeline));
  }
  for (const auto& [name, placed] : images) {
    if (placed.kind != Kind::kInternal) {
      pipeline->AddDmaStage(MakeTransfer(placed));
    }
  }
  AddDmaStagesForPrograms(pipeline);
  return FinalizePipeline(pipeline);
}

// All of its units.
std::unique_ptr<mapping::IpuTarget> MakeTarget(const IpuDescription& ipu) {
  const auto number = [](int32_t count, int32_t first) {
    std::vector<int32_t> ids(count);
    std::iota(ids.begin(), ids.end(), first);
    return ids;
  };
  return mapping::IpuTarget::Create(ipu, {number(ipu.num_stencil_processors, 1),
                                          number(ipu.num_line_buffer_pools, 0),
                                          number(ipu.dma_desc.num_channels, 0),
                                          {}});
}

}  // namespace

util::StatusOr<CompiledMessage> CompileMessage(const Graph& graph,
                                               int32_t device_hash) {
  const auto config = HardwareConfigForHardwareId(device_hash);
  if (!config.has_value()) {
    return util::MakeInvalidArgumentStatus()
           << "No image processor " << device_hash;
  }
  ASSIGN_OR_RETURN(const IpuDescription ipu, BuildIpuDescription(*config));
  const PlacedImages images = PlaceImages(graph);
  CompiledMessage message;
  message.pipeline.reset(new Pipeline);
  Pipeline* const pipeline = message.pipeline.get();
  RETURN_IF_ERROR(BuildPipeline(graph, images, pipeline));

  std::vector<mapping::GraphImage> described;
  for (const auto& [name, placed] : images) {
    described.push_back({"__" + name, placed.kind, GetPadding(placed)});
  }
  translation::GraphCompilerOptions options;
  options.config = config->compiler_config.imx_api_translator_config;
  options.has_stripes = true;
  const auto target = MakeTarget(ipu);
  ASSIGN_OR_RETURN(
      const translation::CompiledGraph compiled,
      translation::CompileGraph(described, options, target.get(), pipeline));
  message.ir = translation::WritePipelineIr(compiled, *pipeline);
  message.ir.set_pipeline_name(graph.name);
  message.ir.set_target_device_hash(device_hash);
  return message;
}

}  // namespace korvane::halide
