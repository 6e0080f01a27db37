#ifndef IPU_RUNTIME_PARAMETER_SHAPE_H_
#define IPU_RUNTIME_PARAMETER_SHAPE_H_

#include <optional>

#include "ipu_runtime/pipeline_parameter.h"
#include "korvane/host_sw/api/imx.h"

// How the host API sees the parameters of a pipeline. All of these report why
// they have no result.
namespace ipu_runtime {

// Constants and tables have one dimension, histograms come in tiles, images as
// they are.
std::optional<ImxParameterType> GetParameterType(
    const PipelineParameter& parameter);

// The image processor's end of a transfer.
std::optional<ImxCreateTransferNodeInfo> GetTransferNodeInfo(
    const PipelineParameter& parameter, const InternalBuffer* border);
ImxCreateInternalNodeInfo GetInternalNodeInfo(const InternalBuffer& buffer);

// The host's end of it.
std::optional<ImxTransferNodeBinding> GetBinding(
    const PipelineParameter& parameter, ImxNode* node);

// Everything that isn't transferred. The value stays where it is.
std::optional<ImxParameterSetting> GetSetting(
    const PipelineParameter& parameter, const char* symbol_name);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PARAMETER_SHAPE_H_
