#include "korvane/compiler/mapping/buffer_paddings.h"

#include <algorithm>
#include <string_view>

#include "absl/strings/match.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

// The compiler may have made two buffers of one.
std::string_view StripSplitSuffix(std::string_view name) {
  for (const std::string_view suffix : {".splitted_one", ".splitted_two"}) {
    if (absl::EndsWith({name.data(), name.size()},
                       {suffix.data(), suffix.size()})) {
      return name.substr(0, name.size() - suffix.size());
    }
  }
  return name;
}

const GraphImage* FindImage(const std::vector<GraphImage>& images,
                            std::string_view name, GraphImage::Kind kind) {
  const auto found =
      std::find_if(images.rbegin(), images.rend(), [&](const auto& image) {
        return image.name == name && image.kind == kind;
      });
  return found == images.rend() ? nullptr : &*found;
}

}  // namespace

util::Status SetBufferPaddings(const std::vector<GraphImage>& images,
                               Pipeline* pipeline) {
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    BufferPadding padding;
    if (buffer->IsImage()) {
      const std::string_view name =
          StripSplitSuffix(buffer->program_buffer_name());
      const bool is_input = buffer->GetUniqueWriter()->IsDmaStage();
      const GraphImage* const image = FindImage(
          images, name,
          is_input ? GraphImage::Kind::kInput : GraphImage::Kind::kInternal);
      if (image != nullptr) {
        padding = image->padding;
        // What no image's description asks for, a program has enforced. Stored
        // pipelines have no programs that could do it again.
        if (buffer->padding().method > PaddingMethod::PERIODIC) {
          padding.method = buffer->padding().method;
          padding.value_or_period = buffer->padding().value_or_period;
        }
      } else if (is_input) {
        return util::MakeInvalidArgumentStatus()
               << "Cannot find transfer node for buffer " << name;
      }
    }
    VLOG(1) << "Setting padding " << padding << " to buffer " << buffer->name();
    buffer->set_padding(padding);
  }
  ApplyEnforcedPaddingMethods(pipeline);
  return util::OkStatus();
}

}  // namespace korvane::mapping
