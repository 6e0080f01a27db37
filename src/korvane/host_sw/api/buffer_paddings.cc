/*
 * Gives the buffers of a pipeline the borders that were set on the nodes of a graph. For an image
 * it strips the split suffix from the buffer's name, finds the node of that name, and turns the
 * node's shape and border into a padding. Whether a DMA stage writes the image decides which nodes
 * are searched. Buffers without a node get the default padding, but an image from the host must
 * have one.
 */
#include "korvane/host_sw/api/buffer_paddings.h"

#include <algorithm>
#include <string_view>

#include "absl/strings/match.h"
#include "base/vlog.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/node.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;
using korvane::PipelineBuffer;

// The compiler may have made two buffers of one.
std::string_view StripSplitSuffix(std::string_view name) {
  for (const std::string_view suffix : {".splitted_one", ".splitted_two"}) {
    if (absl::EndsWith({name.data(), name.size()},
                       {suffix.data(), suffix.size()})) {
      // A view into the same characters, valid as long as the given name: "__in.splitted_one"
      // gives "__in".
      return name.substr(0, name.size() - suffix.size());
    }
  }
  return name;
}

util::StatusOr<BufferPadding> GetPadding(const ImxNode& node) {
  BufferPadding padding;
  ASSIGN_OR_RETURN(padding.padding_region,
                   GetImageRegion(node.parameter_type.shape));
  switch (node.border.mode) {
    case IMX_BORDER_ZERO:
      padding.method = PaddingMethod::CONSTANT;
      break;
    case IMX_BORDER_CONSTANT:
      padding.method = PaddingMethod::CONSTANT;
      padding.value_or_period = node.border.constant;
      break;
    case IMX_BORDER_REPEAT_EDGE:
      padding.method = PaddingMethod::PERIODIC;
      // With a period of 1, the edge pixel alone is repeated.
      padding.value_or_period = 1;
      break;
    case IMX_BORDER_PERIODIC:
      padding.method = PaddingMethod::PERIODIC;
      padding.value_or_period = node.border.period;
      break;
  }
  return padding;
}

// Of an image from the host, or of one inside. Later nodes replace earlier ones
// of the same name.
const ImxNode* FindNode(const NamedNodes& nodes, std::string_view name,
                        bool is_transfer) {
  // Searches from the back, so the first match is the latest node.
  const auto found =
      std::find_if(nodes.rbegin(), nodes.rend(), [&](const auto& node) {
        // A transfer node also has to be an input, so an output of the same name isn't taken for
        // one.
        return node.first == name && node.second->IsTransfer() == is_transfer &&
               (!is_transfer || node.second->is_input);
      });
  return found == nodes.rend() ? nullptr : found->second;
}

}  // namespace

util::Status SetBufferPaddings(const NamedNodes& nodes,
                               korvane::Pipeline* pipeline) {
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    BufferPadding padding;
    if (buffer->IsImage()) {
      const std::string_view name =
          StripSplitSuffix(buffer->program_buffer_name());
      const bool is_transferred = buffer->GetUniqueWriter()->IsDmaStage();
      const ImxNode* const node = FindNode(nodes, name, is_transferred);
      if (node != nullptr) {
        ASSIGN_OR_RETURN(padding, GetPadding(*node));
      } else if (is_transferred) {
        // Buffers before this one have their new padding by now, so an error leaves the pipeline
        // changed in part.
        return util::MakeInvalidArgumentStatus()
               << "Cannot find transfer node for buffer " << name;
      }
    }
    VLOG(1) << "Setting padding " << padding << " to buffer " << buffer->name();
    buffer->set_padding(padding);
  }
  // Has to come last: the loop sets the padding of all buffers and would overwrite what is
  // enforced here.
  korvane::mapping::ApplyEnforcedPaddingMethods(pipeline);
  return util::OkStatus();
}

}  // namespace imx_internal
