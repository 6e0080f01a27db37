#ifndef KORVANE_HOST_SW_API_STORED_RECORDS_H_
#define KORVANE_HOST_SW_API_STORED_RECORDS_H_

#include <map>
#include <memory>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"
#include "util/task/statusor.h"

// What a compiled graph consists of, as its file keeps it. Whatever comes from
// a file may be wrong, and gives an error then.
namespace imx_internal {

precompiled_graph_proto::CompiledApplication ApplicationToProto(
    const korvane::mapping::CompiledApplication& application);
// Blobs get new ids, which follow the order of the old ones in the list.
util::StatusOr<std::unique_ptr<korvane::mapping::CompiledApplication>>
ProtoToApplication(const precompiled_graph_proto::CompiledApplication& stored);

using LineBufferConfigs = std::map<korvane::StripeConfig::LineBufferId,
                                   common::hardware::LineBufferConfig>;
precompiled_graph_proto::LinebufferConfigurations LineBuffersToProto(
    const LineBufferConfigs& configs);
util::StatusOr<LineBufferConfigs> ProtoToLineBuffers(
    const precompiled_graph_proto::LinebufferConfigurations& stored);

// Both with the application that the stripe puts values into.
precompiled_graph_proto::StripeConfiguration StripeToProto(
    const korvane::StripeConfig& stripe,
    const korvane::mapping::CompiledApplication& application);
util::StatusOr<korvane::StripeConfig> ProtoToStripe(
    const precompiled_graph_proto::StripeConfiguration& stored,
    const precompiled_graph_proto::CompiledApplication& stored_application,
    const korvane::mapping::CompiledApplication& application);

// An image of the host that a stored graph works with.
struct StoredNode {
  // Still without the host's node.
  ImxCompiledGraph::TransferNode transfer;
  ImxParameterType type;
  bool is_input;
};
precompiled_graph_proto::GraphTransferNode TransferNodeToProto(
    const ImxCompiledGraph::TransferNode& node);
util::StatusOr<StoredNode> ProtoToTransferNode(
    const precompiled_graph_proto::GraphTransferNode& stored);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STORED_RECORDS_H_
