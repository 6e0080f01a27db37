#ifndef KORVANE_HOST_SW_API_STORED_PIPELINE_H_
#define KORVANE_HOST_SW_API_STORED_PIPELINE_H_

#include "korvane/compiler/mapping/pipeline_shape.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/host_sw/api/proto/pipeline_graph.pb.h"
#include "util/task/statusor.h"

// What the compiler has decided for a graph, as the graph's file keeps it: with
// that, a loaded graph can be fitted to other images like a new one. Whatever
// comes from a file may be wrong, and gives an error then; of two entries for
// the same thing, the first counts.
namespace imx_internal {

precompiled_graph_proto::TranslatorOptions TranslatorOptionsToProto(
    const korvane::translation::TranslatorOptions& options);
// Those that the file doesn't name keep their defaults.
util::StatusOr<korvane::translation::TranslatorOptions>
ProtoToTranslatorOptions(
    const precompiled_graph_proto::TranslatorOptions& stored);

precompiled_graph_proto::PipelineMapping PipelineMappingToProto(
    const korvane::mapping::PipelineMapping& mapping);
korvane::mapping::PipelineMapping ProtoToPipelineMapping(
    const precompiled_graph_proto::PipelineMapping& stored);

precompiled_graph_proto::PipelineShape PipelineShapeToProto(
    const korvane::mapping::PipelineShape& shape);
util::StatusOr<korvane::mapping::PipelineShape> ProtoToPipelineShape(
    const precompiled_graph_proto::PipelineShape& stored);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STORED_PIPELINE_H_
