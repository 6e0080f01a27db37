#ifndef KORVANE_COMPILER_DRIVER_GRAPH_COMPILER_H_
#define KORVANE_COMPILER_DRIVER_GRAPH_COMPILER_H_

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "korvane/compiler/assembler/assembler.h"
#include "korvane/compiler/mapping/buffer_paddings.h"
#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/mapping/striping.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "util/task/statusor.h"

namespace korvane::translation {

struct GraphCompilerOptions {
  common::hardware::TranslatorConfig config =
      common::hardware::TranslatorConfig::API_DEFAULT;
  bool has_stripes = false;  // Which are planned for images of any size.
  bool uses_assembler = true;
  std::string dump_path;  // Without one, developers get no files.
};

// What an image processor, or its host, needs of a compiled pipeline besides
// the pipeline itself.
struct CompiledGraph {
  TranslatorOptions options;  // With what the programs say.
  // Of the whole images, and that for which the line buffers have room.
  mapping::PipelineShape image_shape, shape;
  std::vector<mapping::Stripe> stripes;
  mapping::PipelineMapping mapping;
  std::unique_ptr<mapping::CompiledApplication> application;
  std::map<int32_t, assembler::AssembledProgram> programs;  // By processor.
};

// Compiles the pipeline of a graph, with its transfers, in all steps of
// compile_driver.h. Needs no device: the target is made of a description.
//
//   const auto target = mapping::IpuTarget::Create(ipu, resources);
//   ASSIGN_OR_RETURN(const CompiledGraph graph,
//                    CompileGraph(images, options, target.get(), &pipeline));
//
// The pipeline is finished and has a description for each of its images. An
// error says what is wrong with it; it is of no use then.
util::StatusOr<CompiledGraph> CompileGraph(
    const std::vector<mapping::GraphImage>& images,
    const GraphCompilerOptions& options, mapping::IpuTarget* target,
    Pipeline* pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_GRAPH_COMPILER_H_
