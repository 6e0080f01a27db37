#ifndef KORVANE_HOST_SW_API_NODE_H_
#define KORVANE_HOST_SW_API_NODE_H_

#include <cstdint>
#include <optional>

#include "korvane/host_sw/api/imx.h"

namespace imx_internal {

enum class NodeKind : int32_t {
  kDmaTransfer = 0,
  kMipiTransfer = 1,
  kInternal = 2,
};

// What an image processor fetches from an image out of order: places in it, or
// data at them.
struct GatherInfo {
  enum Type : int32_t { kCoordinates = 0, kData = 1 };

  Type type = kCoordinates;
  int32_t sheet_width = 0;
  int32_t sheet_height = 0;
  int32_t fifo_id = 0;
};

}  // namespace imx_internal

// An image that a graph gets or gives, or one inside that only needs a border.
// Never changes once it is handed out.
class ImxNode {
 public:
  bool IsTransfer() const { return kind != imx_internal::NodeKind::kInternal; }

  imx_internal::NodeKind kind = imx_internal::NodeKind::kInternal;
  ImxParameterType parameter_type;  // Inside a graph, only the shape.
  ImxBorder border;

  // The rest is about transfers.
  bool is_input = false;  // To the image processor.
  ImxStorage storage;
  ImxConversion conversion = IMX_CONVERT_NONE;
  ImxMipiSettings mipi;
  int32_t stripe_tag = 0;
  int32_t dma_stripe_height = 0;
  ImxTransferNodeOverrides overrides;
  std::optional<imx_internal::GatherInfo> gather;
};

namespace imx_internal {

// As ImxCreateTransferNode(), for an image that the compiler has found to be
// read out of order.
ImxError CreateGatherTransferNode(const ImxCreateTransferNodeInfo& info,
                                  const GatherInfo& gather, ImxNode** node);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_NODE_H_
