/*
 * Checks the records with which callers describe images and turns them into ImxNode objects, which
 * the caller owns until ImxDeleteNode(). Transfer nodes pass through FindFault(), which names the
 * first broken condition, and are allocated only if there is none; gather nodes are transfer nodes
 * with one more field. Internal nodes take just a shape and a border. A refused record leaves the
 * output pointer untouched.
 */
#include "korvane/host_sw/api/node.h"

#include <memory>

#include "base/check.h"
#include "base/log.h"
#include "korvane/host_sw/api/parameter_type.h"

using imx_internal::NodeKind;

namespace {

// Null, or what is wrong with it.
const char* FindFault(const ImxCreateTransferNodeInfo& info, ImxError* error) {
  *error = IMX_INVALID_ARGUMENT;
  // With IMX_ACTUAL_SIZE as the last kind, each dimension of a transferred image needs a known,
  // positive extent.
  if (!imx_internal::IsValidParameterType(info.parameter_type,
                                          IMX_ACTUAL_SIZE)) {
    return "imx_internal::is_parameter_type_valid(info->parameter_type, "
           "IMX_ACTUAL_SIZE)";
  }
  if (!imx_internal::IsValidStorage(info.storage, info.parameter_type.shape)) {
    return "imx_internal::is_storage_valid(info->storage, "
           "info->parameter_type.shape)";
  }
  if (info.conversion != IMX_CONVERT_NONE &&
      info.conversion != IMX_CONVERT_LOWBITS) {
    return "info->conversion == IMX_CONVERT_NONE || info->conversion == "
           "IMX_CONVERT_LOWBITS";
  }
  // The range relies on the order of the enum; IMX_BORDER_PERIODIC lies outside it.
  if (info.border.mode < IMX_BORDER_ZERO ||
      info.border.mode > IMX_BORDER_REPEAT_EDGE) {
    return "info->border.mode == IMX_BORDER_ZERO || info->border.mode == "
           "IMX_BORDER_CONSTANT || info->border.mode == IMX_BORDER_REPEAT_EDGE";
  }
  if (info.type < IMX_DMA_INPUT_NODE || info.type > IMX_MIPI_OUTPUT_NODE) {
    return "false";
  }
  *error = IMX_FAILURE;
  // Unlike the faults above, a negative height is reported as IMX_FAILURE. 0 passes.
  if (info.dma_stripe_height < 0) return "((info->dma_stripe_height) >= (0))";
  return nullptr;
}

}  // namespace

ImxError ImxDefaultCreateTransferNodeInfo(ImxCreateTransferNodeInfo* info) {
  CHECK(info != nullptr);
  *info = {};
  // All dimensions are in use but have no extents yet, so ImxCreateTransferNode() refuses the
  // record until the caller sets them for the dimensions it keeps.
  info->parameter_type.shape.dimensions = IMX_DIM_MAX;
  info->parameter_type.element_type = IMX_UINT16;
  info->storage.element_type = IMX_UINT16;
  return IMX_SUCCESS;
}

ImxError ImxCreateTransferNode(const ImxCreateTransferNodeInfo* info,
                               ImxNode** node) {
  ImxError error = IMX_FAILURE;
  // Without a record FindFault() is not called, and the error stays IMX_FAILURE.
  const char* const fault =
      info == nullptr ? "(info != nullptr)" : FindFault(*info, &error);
  if (fault != nullptr) {
    LOG(ERROR) << "IMX Validation failed: " << fault;
    return error;
  }
  auto new_node = std::make_unique<ImxNode>();
  new_node->is_input =
      info->type == IMX_DMA_INPUT_NODE || info->type == IMX_MIPI_INPUT_NODE;
  new_node->kind = NodeKind::kDmaTransfer;
  // Nodes for DMA keep default link settings, even if the record has others.
  if (info->type == IMX_MIPI_INPUT_NODE || info->type == IMX_MIPI_OUTPUT_NODE) {
    new_node->kind = NodeKind::kMipiTransfer;
    new_node->mipi = info->mipi;
  }
  new_node->parameter_type = info->parameter_type;
  new_node->border = info->border;
  new_node->storage = info->storage;
  new_node->conversion = info->conversion;
  new_node->stripe_tag = info->stripe_tag;
  new_node->dma_stripe_height = info->dma_stripe_height;
  new_node->overrides = info->transfer_node_overrides;
  *node = new_node.release();
  return IMX_SUCCESS;
}

ImxError imx_internal::CreateGatherTransferNode(
    const ImxCreateTransferNodeInfo& info, const GatherInfo& gather,
    ImxNode** node) {
  CHECK(gather.type == GatherInfo::kCoordinates ||
        gather.type == GatherInfo::kData)
      << "gather_info->type is not a valid enum!";
  const ImxError error = ImxCreateTransferNode(&info, node);
  // Nodes must not change once they are handed out; this one has not left yet.
  if (error == IMX_SUCCESS) (*node)->gather = gather;
  return error;
}

ImxError ImxCreateInternalNode(const ImxCreateInternalNodeInfo* info,
                               ImxNode** node) {
  // A null record gives IMX_INVALID_ARGUMENT here, but IMX_FAILURE in ImxCreateTransferNode().
  if (info == nullptr || !imx_internal::IsValidInternalNodeShape(info->shape) ||
      info->border.mode < IMX_BORDER_ZERO ||
      info->border.mode > IMX_BORDER_REPEAT_EDGE) {
    LOG(ERROR) << "IMX Validation failed: bad shape or border of an image "
                  "inside a graph";
    return IMX_INVALID_ARGUMENT;
  }
  auto new_node = std::make_unique<ImxNode>();
  new_node->kind = NodeKind::kInternal;
  new_node->parameter_type.shape = info->shape;
  new_node->border = info->border;
  *node = new_node.release();
  return IMX_SUCCESS;
}

ImxError ImxDeleteNode(ImxNode* node) {
  // Null is fine, as delete ignores it.
  delete node;
  return IMX_SUCCESS;
}
