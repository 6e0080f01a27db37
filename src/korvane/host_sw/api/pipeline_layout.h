#ifndef KORVANE_HOST_SW_API_PIPELINE_LAYOUT_H_
#define KORVANE_HOST_SW_API_PIPELINE_LAYOUT_H_

#include <memory>

#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/host_sw/api/proto/pipeline_graph.pb.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "util/task/statusor.h"

namespace imx_internal {

// What the compiler has decided for a graph. With that, images of other sizes
// can be cut into stripes for it.
struct PipelineLayout {
  precompiled_graph_proto::PipelineGraph pipeline;  // Without its code.
  korvane::mapping::PipelineMapping mapping;
  // For which the line buffers have room.
  korvane::mapping::PipelineShape shape;
  korvane::translation::TranslatorOptions options;
};

void StorePipelineLayout(const PipelineLayout& layout,
                         precompiled_graph_proto::PrecompiledGraph* stored);
// Refuses what contradicts itself: files may be damaged.
util::StatusOr<std::shared_ptr<const PipelineLayout>> LoadPipelineLayout(
    const precompiled_graph_proto::PrecompiledGraph& stored);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PIPELINE_LAYOUT_H_
