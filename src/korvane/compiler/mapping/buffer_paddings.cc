/*
 * Gives each buffer of a pipeline the padding that its image's description asks for, and refuses
 * pipelines that read beyond an image in a way the padding can't serve. SetBufferPaddings matches
 * buffers to images by name and kind, then lets the programs enforce their own methods.
 * CheckPaddings relies on the paddings set there: it walks from the outputs back to the inputs to
 * find which region each reader needs, then compares these regions with the image, by rules that
 * depend on the padding method.
 */
#include "korvane/compiler/mapping/buffer_paddings.h"

#include <algorithm>
#include <map>

#include "absl/strings/string_view.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/pipeline_checks.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

// The compiler may have split the image's buffer, even again and again, or
// copied it for a distant reader.
absl::string_view ImageNameOf(const PipelineBuffer& buffer) {
  // Whichever mark comes first ends the name, so __x.splitted_one.splitted_two gives __x. Without
  // a mark both searches yield npos, and the whole name stays.
  const absl::string_view name = buffer.program_buffer_name();
  return name.substr(0,
                     std::min(name.find(".splitted_"), name.find(".bypass.")));
}

// Searches from the back, so that the last of several matches wins. Null if there is none. The
// result points into images and lasts no longer than they do.
const GraphImage* FindImage(const std::vector<GraphImage>& images,
                            absl::string_view name, GraphImage::Kind kind) {
  const auto found =
      std::find_if(images.rbegin(), images.rend(), [&](const auto& image) {
        return image.name == name && image.kind == kind;
      });
  return found == images.rend() ? nullptr : &*found;
}

using RegionsByReader = std::map<const PipelineStage*, base::ImageRegion>;
using RegionsByBuffer = std::map<const PipelineBuffer*, RegionsByReader>;

// A region that isn't valid stands for nothing needed so far, so the first one replaces it instead
// of being joined with it.
void Add(const base::ImageRegion& region, base::ImageRegion* all) {
  *all = all->IsValid() ? all->Union(region) : region;
}

base::ImageRegion Join(const RegionsByReader& regions) {
  base::ImageRegion all;
  for (const auto& [reader, region] : regions) Add(region, &all);
  return all;
}

// What a pipeline needs of its images for the pixels that leave it, and not for
// others that it computes beside them.
RegionsByBuffer FindNeededRegions(const Pipeline& pipeline) {
  RegionsByBuffer needed;
  const std::vector<PipelineStage*>& stages = pipeline.topological_order();
  // Readers come before writers this way, so that needed[output] is complete when the stage that
  // writes it is reached.
  for (auto i = stages.rbegin(); i != stages.rend(); ++i) {
    const PipelineStage& stage = **i;
    if (stage.IsDmaStage()) {
      const DmaOperation& transfer = *stage.dma_operation();
      if (!transfer.buffer.has_value()) continue;
      const auto& [x, y] = transfer.origin;
      for (const PipelineBuffer* output : stage.input_buffers()) {
        Add({x, x + transfer.buffer->width - 1, y,
             y + transfer.buffer->height - 1},
            &needed[output][&stage]);
      }
      continue;
    }
    // Merged stages read back what they have written, for later outputs.
    const std::vector<PipelineBuffer*>& outputs = stage.output_buffers();
    for (auto o = outputs.rbegin(); o != outputs.rend(); ++o) {
      const PipelineBuffer* const output = *o;
      // An output that nobody needs gets an empty entry here and asks nothing of the stage's
      // inputs.
      const base::ImageRegion region = Join(needed[output]);
      if (!output->IsImage() || !region.IsValid()) continue;
      const base::ImageRegion positions =
          output->GetWriterProgramBuffer(&stage).IterationRangeForWrittenRegion(
              region);
      for (const PipelineBuffer* input : stage.GetInputBuffersOf(*output)) {
        if (!input->IsImage()) continue;
        Add(input->GetProgramBuffer(&stage).AccessedRegion(positions),
            &needed[input][&stage]);
      }
    }
  }
  return needed;
}

util::Status RefuseRatio(const PipelineBuffer& buffer,
                         const PipelineStage& reader, const char* border) {
  return util::MakeInvalidArgumentStatus()
         << reader.program()->name() << " reads " << ImageNameOf(buffer) << ", "
         << border
         << ", at another ratio than [x][y]. It can do so with a copy that "
            "another stage writes";
}

// Sheets of an image that repeats itself are put together of what each position
// reads.
util::Status CheckRepetitions(const PipelineBuffer& buffer,
                              const PipelineStage& reader,
                              const base::ImageRegion& needed) {
  const ProgramBuffer& access = buffer.GetProgramBuffer(&reader);
  if (needed.IsValid() && access.IsFractional()) {
    return RefuseRatio(buffer, reader, "which repeats itself");
  }
  const base::ImageRegion image =
      TransferRegion(*buffer.GetUniqueWriter()->dma_operation());
  if (!needed.IsValid() || image.DoesInclude(needed)) return util::OkStatus();
  // A whole number of positions must fit into the image, in both directions. With a width of 64
  // and a divisor of 1, a scale of 2 passes, while one of 3 leaves 64 % 3 = 1 and is refused.
  if (image.GetWidth() * access.x.divisor % access.x.scale == 0 &&
      image.GetHeight() * access.y.divisor % access.y.scale == 0) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << reader.program()->name() << " reads beside " << ImageNameOf(buffer)
         << ", which repeats its " << image.GetWidth() << " columns and "
         << image.GetHeight() << " rows, in steps that don't go into them";
}

// So are those beyond a mirrored edge, with the positions in reverse. Where
// each reads one of several columns, the outermost must be among these. And if
// that is left out, no position may share it with others.
bool CanMirror(const BufferAxis& axis, int64_t size, PaddingMethod method) {
  if (method == PaddingMethod::MIRROR_IMAGE) return axis.scale == 1;
  // With a scale of 2 and an offset of 0, 65 columns pass: positions read 0, 2 and so on up to 64,
  // the outermost, and go on in reverse with 62. Of 64 columns the last is 63, which none of them
  // reads.
  return axis.divisor == 1 &&
         (axis.scale == 1 ||
          (axis.min_offset == axis.max_offset &&
           axis.min_offset % axis.scale == 0 && (size - 1) % axis.scale == 0));
}

util::Status CheckReflections(const PipelineBuffer& buffer,
                              const PipelineStage& reader,
                              const base::ImageRegion& needed) {
  const base::ImageRegion image =
      TransferRegion(*buffer.GetUniqueWriter()->dma_operation());
  const PaddingMethod method = buffer.padding().method;
  const ProgramBuffer& access = buffer.GetProgramBuffer(&reader);
  // An axis along which nothing is read beyond the image needs no mirroring, so its scale doesn't
  // matter. These values mean nothing if the region isn't valid, which is why that is tested first
  // below.
  const bool is_right_beside =
      (needed.left >= image.left && needed.right <= image.right) ||
      CanMirror(access.x, image.GetWidth(), method);
  const bool is_right_above =
      (needed.top >= image.top && needed.bottom <= image.bottom) ||
      CanMirror(access.y, image.GetHeight(), method);
  if (!needed.IsValid() ||
      (is_right_beside && is_right_above && !access.IsFractional())) {
    return util::OkStatus();
  }
  return RefuseRatio(buffer, reader, "whose edges are mirrored");
}

// Beyond each edge lies the image once.
util::Status CheckReach(const PipelineBuffer& buffer,
                        const PipelineStage& reader,
                        const base::ImageRegion& needed) {
  const base::ImageRegion image =
      TransferRegion(*buffer.GetUniqueWriter()->dma_operation());
  // MIRROR_INTERIOR leaves out the outermost column and row, so an image from 0 to 63 reaches from
  // -63 to 126, and with MIRROR_IMAGE from -64 to 127.
  const int64_t hidden =
      buffer.padding().method == PaddingMethod::MIRROR_INTERIOR ? 1 : 0;
  const int64_t columns = image.GetWidth() - hidden;
  const int64_t rows = image.GetHeight() - hidden;
  if (!needed.IsValid() ||
      base::ImageRegion{image.left - columns, image.right + columns,
                        image.top - rows, image.bottom + rows}
          .DoesInclude(needed)) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << reader.program()->name() << " reads too far beside "
         << ImageNameOf(buffer) << ", whose mirrored edges have " << columns
         << " columns and " << rows << " rows";
}

}  // namespace

util::Status SetBufferPaddings(const std::vector<GraphImage>& images,
                               Pipeline* pipeline) {
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    BufferPadding padding;
    if (buffer->IsImage()) {
      const absl::string_view name = ImageNameOf(*buffer);
      // Descriptions of outputs are not looked for: what a program computes counts as internal.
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
        if (!is_input) {
          VLOG(1) << "Find padding parameter in Imxnode for buffer " << name
                  << ": " << padding;
        }
      } else if (is_input) {
        return util::MakeInvalidArgumentStatus()
               << "Cannot find transfer node for buffer " << name;
      }
    }
    VLOG(1) << "Setting padding " << padding << " to buffer " << buffer->name();
    // Buffers of other kinds and images without a description fall back to the default padding,
    // whatever they had.
    buffer->set_padding(padding);
  }
  // Must follow the loop, which would overwrite what the programs enforce.
  ApplyEnforcedPaddingMethods(pipeline);
  return util::OkStatus();
}

util::Status CheckPaddings(const Pipeline& pipeline) {
  for (const auto& [buffer, regions] : FindNeededRegions(pipeline)) {
    const base::ImageRegion needed = Join(regions);
    const BufferPadding& padding = buffer->padding();
    const base::ImageRegion& image = padding.padding_region;
    for (const auto& [reader, region] : regions) {
      // The checks below look into the writer's DMA operation, so buffers that programs write must
      // not get there.
      if (!buffer->GetUniqueWriter()->IsDmaStage()) break;
      if (RepeatsWholeImage(*buffer)) {
        RETURN_IF_ERROR(CheckRepetitions(*buffer, *reader, region));
      } else if (IsMirrored(*buffer)) {
        RETURN_IF_ERROR(CheckReflections(*buffer, *reader, region));
        RETURN_IF_ERROR(CheckReach(*buffer, *reader, region));
      }
    }
    if (padding.method == PaddingMethod::DO_NOT_PAD || !image.IsValid()) {
      continue;
    }
    // Only the left and top edges matter here. If an image begins at column 2, its first block
    // covers columns 0 to 3, and a program that reads column 1 would find the block's content
    // instead of padding. A begin at -8 passes.
    if ((needed.left < image.left &&
         image.left % common::hardware::kNocDataBlockWidth != 0) ||
        (needed.top < image.top &&
         image.top % common::hardware::kNocDataBlockHeight != 0)) {
      return util::MakeInvalidArgumentStatus()
             << ImageNameOf(*buffer) << " begins at column " << image.left
             << " and row " << image.top
             << ". Programs that read beside it need multiples of 4.";
    }
  }
  return util::OkStatus();
}

}  // namespace korvane::mapping
