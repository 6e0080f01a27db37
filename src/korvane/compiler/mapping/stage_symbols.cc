/*
 * Works out the named integers that the program of each compute stage needs: loop bounds and
 * steps, region bounds, and, for the images it reads, the update bound, borders and padding.
 * CollectStageMetadataSymbols gathers most of them in one map, to which an ImageSymbols per input
 * image adds its entries, and Define hands such a map to the program. Names can first be declared
 * as late bound with zeros and get fixed values afterwards. Image coordinates become the program's
 * own positions through the axes of its ProgramBuffer, except for constant padding, whose edges
 * stay in image elements.
 */
#include "korvane/compiler/mapping/stage_symbols.h"

#include <algorithm>
#include <optional>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/translation/accumulate_subsample.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using base::ImageRegion;
using common::hardware::LineBufferSize;
using common::hardware::PaddingMethod;
using common::software::LoopBound;
using common::software::MakeInputSymbolName;
using common::software::MakeLoopBoundSymbolName;
using Span = BufferAxis::Span;

// The words that tell the sides of an axis apart in symbol names, so that the same code serves
// columns and rows.
struct AxisNames {
  int32_t dimension;
  const char* first_side;
  const char* last_side;
};
constexpr AxisNames kColumns = {0, "left", "right"};
constexpr AxisNames kRows = {1, "top", "bottom"};

// The methods for which AddPadding also tells an overhang. PERIODIC isn't among them: it gets its
// sides only.
bool IsMirroredOrRepeated(PaddingMethod method) {
  return method == PaddingMethod::MIRROR_IMAGE ||
         method == PaddingMethod::MIRROR_INTERIOR ||
         method == PaddingMethod::REPEAT_IMAGE;
}

// The first row that a later step no longer needs. None if the buffer has no
// size yet.
std::optional<int64_t> FirstUpdatedRow(const PipelineBuffer& buffer) {
  const LineBufferSize& size = buffer.preferred_size();
  // A constant buffer passes only without a valid size, and so has no updated row.
  CHECK(size.type != common::hardware::MAPPING_CONSTANT || !size.IsValid())
      << "Invalid line buffer size: " << size;
  if (!size.IsValid()) return std::nullopt;
  // A region that starts at row 0 with 2 reused rows gives row 2. If the buffer slides and its
  // fb_offset is 4, the same region gives 6.
  const bool is_sliding = size.type == common::hardware::MAPPING_SLIDING;
  return buffer.image_region().top + size.reuse_rows +
         (is_sliding ? size.fb_offset : 0);
}

// Collects the symbols for one of the images that a stage reads.
class ImageSymbols {
 public:
  // Holds references to the stage, the buffer and the caller's map, and writes straight into that
  // map, so it must not outlive them.
  ImageSymbols(const PipelineStage& stage, const PipelineBuffer& buffer,
               bool collect_name_only, StageSymbols* symbols)
      : stage_(stage),
        buffer_(buffer),
        program_buffer_(buffer.GetProgramBuffer(&stage)),
        collect_name_only_(collect_name_only),
        symbols_(*symbols) {}

  // The entry is made even if the row isn't known, so that its name can be declared; its value is
  // 0 then. A caller that wants values must have given the buffer a size, or the process ends
  // here.
  void AddUpdateBound() {
    const std::optional<int64_t> row = FirstUpdatedRow(buffer_);
    CHECK(row.has_value() || collect_name_only_) << buffer_;
    symbols_[common::software::MakeUpdateBoundSymbolName(
        program_name(), buffer_name(), "top")] =
        row.has_value() ? program_buffer_.y.PositionOf(*row) : 0;
  }

  // The padding decides which symbols there are: none without padding or with a constant of 0,
  // edges in image elements for other constants, and sides in program positions for the rest.
  // Mirrored and repeated images get an overhang as well.
  void AddPadding(bool x_only) {
    const auto& padding = buffer_.padding();
    if (padding.method == PaddingMethod::DO_NOT_PAD) return;
    if (padding.method == PaddingMethod::CONSTANT) {
      if (padding.value_or_period == 0) return;
      const ImageRegion& padded = padding.padding_region;
      AddEdges(kColumns, {padded.left, padded.right});
      if (!x_only) AddEdges(kRows, {padded.top, padded.bottom});
      return;
    }
    const ImageRegion& image = buffer_.image_region();
    AddSides(kColumns, program_buffer_.x, {image.left, image.right});
    if (!x_only) AddSides(kRows, program_buffer_.y, {image.top, image.bottom});
    if (!IsMirroredOrRepeated(padding.method)) return;

    AddOverhang(kColumns, Dimension::kColumns, program_buffer_.x);
    if (!x_only) AddOverhang(kRows, Dimension::kRows, program_buffer_.y);
  }

 private:
  const std::string& program_name() const { return stage_.program()->name(); }
  const std::string& buffer_name() const {
    return buffer_.program_buffer_name();
  }

  // Where the image begins and ends, for programs that draw its border.
  void AddEdges(const AxisNames& names, const Span& elements) {
    symbols_[MakeInputSymbolName(program_name(), buffer_name(),
                                 names.first_side)] = elements.first;
    // The span includes its last element, hence the 1: elements 0 to 639 give the symbols 0 and
    // 640.
    symbols_[MakeInputSymbolName(program_name(), buffer_name(),
                                 names.last_side)] = elements.last + 1;
  }

  // The same in the program's positions.
  void AddSides(const AxisNames& names, const BufferAxis& axis,
                const Span& elements) {
    const auto& padding = buffer_.padding();
    // A method outside of this list with a nonzero value gets no symbol for its first side. The
    // last side below is told either way.
    if (padding.method == PaddingMethod::PERIODIC ||
        IsMirroredOrRepeated(padding.method) || padding.value_or_period == 0) {
      symbols_[MakeInputSymbolName(program_name(), buffer_name(),
                                   names.first_side)] =
          axis.PositionOf(elements.first);
    }
    int64_t last = axis.PositionOf(elements.last);
    // Several positions may share the last element.
    if (axis.scale == 1) {
      // Moves on to the last position that still falls on the same element. With a divisor of 2
      // and a min_offset of -1, position 7 gives 6 / 2 = 3, then (3 + 1) * 2 - 1 + 1 = 8, since 7
      // and 8 both read element 3; the symbol becomes 9. With a divisor of 1 the position stays as
      // it is.
      last = (base::FloorOfRatio(last + axis.min_offset, axis.divisor) + 1) *
                 axis.divisor -
             1 - axis.min_offset;
    }
    // Holds the result from both sides: this position must not begin behind the last element, and
    // the next one must. The second is asked only of accesses that aren't fractional.
    CHECK_LE(axis.FirstElementAt(last), elements.last) << buffer_;
    if (!program_buffer_.IsFractional()) {
      CHECK_GT(axis.FirstElementAt(last + 1), elements.last) << buffer_;
    }
    symbols_[MakeInputSymbolName(program_name(), buffer_name(),
                                 names.last_side)] = last + 1;
  }

  // How many positions at the image's end are needed again behind it.
  void AddOverhang(const AxisNames& names, Dimension dimension,
                   const BufferAxis& axis) {
    // Without a valid region nothing can be counted, but the name is still made, with a count of 0
    // elements.
    const bool is_known = buffer_.image_region().IsValid();
    const int64_t num_elements =
        is_known ? LinesReadBeyondImage(dimension, stage_, buffer_) : 0;
    // Turns elements into positions and rounds up, so that a partly covered position counts: 3
    // elements with a divisor of 1 and a scale of 2 make 2. The result is at least 1, also if
    // nothing is read beyond the image.
    const int64_t beyond = std::max<int64_t>(
        1, base::CeilOfRatio(axis.divisor * num_elements, axis.scale));
    // Steps along a row read as many sheets ahead as a window reaches.
    int64_t ahead = 0;
    if (dimension == Dimension::kColumns) {
      // Rounds the window's reach up to whole steps and adds one more step. With a step of 16 and
      // offsets from -1 to 1 the reach is 2, which becomes 16, so ahead is 32; with one position
      // beyond the image the symbol is 33.
      const int32_t step = stage_.Stride().x;
      ahead = step + base::RoundUpToCongruent(
                         base::CeilOfRatio(axis.max_offset - axis.min_offset,
                                           axis.scale),
                         step, 0);
    }
    // Mirroring that skips the edge pixel starts one position further inside, so one more has to
    // be kept.
    const bool skips_edge =
        buffer_.padding().method == PaddingMethod::MIRROR_INTERIOR;
    symbols_[common::software::MakePaddingSymbolName(
        program_name(), buffer_name(), names.last_side)] =
        beyond + ahead + (skips_edge ? 1 : 0);
  }

  const PipelineStage& stage_;
  const PipelineBuffer& buffer_;
  const ProgramBuffer& program_buffer_;
  const bool collect_name_only_;
  StageSymbols& symbols_;
};

// Gives the program each pair of the map, either all late bound or all fixed.
void Define(const StageSymbols& symbols, bool late_bound, Program* program) {
  for (const auto& [name, value] : symbols) {
    program->DefineSymbol(name, value, late_bound);
  }
}

// Ends the process if the stage's region is larger than what its program can add up. Programs tell
// their limits as integer properties; without the property there is no check, and a size equal to
// the limit passes. Only the definition of values comes through here, so names can be declared
// before the sizes fit.
void CheckRoomForSums(const PipelineStage& stage) {
  const ProgramProperties& properties = stage.program()->properties();
  const auto check = [&](const char* property, int64_t size, const char* how) {
    if (!properties.HasIntegerProperty(property)) return;
    const int64_t room = properties.GetIntegerProperty(property);
    CHECK_LE(size, room) << stage.program()->name() << " adds up " << size
                         << " pixels " << how;
  };
  const ImageRegion& region = stage.image_region();
  check(translation::kMaxSummedWidth, region.GetWidth(),
        "in each row: its cells must be as wide, or the option "
        "reduction_input_width must tell");
  check(translation::kMaxSummedHeight, region.GetHeight(),
        "in each column: its cells must be as high");
}

// The steps of the program's loops, and its region with inclusive bounds.
StageSymbols StepAndRegionSymbols(const PipelineStage& stage) {
  const std::string& name = stage.program()->name();
  const Pixels step = stage.Stride();
  const ImageRegion& region = stage.image_region();
  CheckRoomForSums(stage);
  return {{MakeLoopBoundSymbolName(name, LoopBound::kStep, 0), step.x},
          {MakeLoopBoundSymbolName(name, LoopBound::kStep, 1), step.y},
          {"__meta_image_region_left", region.left},
          {"__meta_image_region_right", region.right},
          {"__meta_image_region_top", region.top},
          {"__meta_image_region_bottom", region.bottom}};
}

}  // namespace

// The region includes its right and bottom, hence the + 1: columns 0 to 639 start at 0 and end at
// 640. Each input image then adds symbols under its program buffer name; other inputs add none.
StageSymbols CollectStageMetadataSymbols(const PipelineStage& stage,
                                         bool collect_name_only, bool x_only) {
  const std::string& name = stage.program()->name();
  const ImageRegion& region = stage.image_region();
  StageSymbols symbols = {
      {MakeLoopBoundSymbolName(name, LoopBound::kStart, 0), region.left},
      {MakeLoopBoundSymbolName(name, LoopBound::kEnd, 0), region.right + 1}};
  if (!x_only) {
    symbols[MakeLoopBoundSymbolName(name, LoopBound::kStart, 1)] = region.top;
    symbols[MakeLoopBoundSymbolName(name, LoopBound::kEnd, 1)] =
        region.bottom + 1;
  }
  for (const PipelineBuffer* input : stage.input_buffers()) {
    if (!input->IsImage()) continue;
    ImageSymbols image(stage, *input, collect_name_only, &symbols);
    if (!x_only) image.AddUpdateBound();
    image.AddPadding(x_only);
  }
  return symbols;
}

// Collects in the same way as the definition does later, so both come to the same names as long as
// the padding doesn't change in between. Buffers needn't have sizes yet. Values that are known
// already become 0 too. Steps and region bounds aren't declared here.
void DeclareStageMetadataSymbols(Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    StageSymbols symbols = CollectStageMetadataSymbols(
        *stage, /*collect_name_only=*/true, /*x_only=*/false);
    for (auto& [name, value] : symbols) value = 0;
    Define(symbols, /*late_bound=*/true, stage->program());
  }
}

// Steps and regions get fixed values in any case. Without the buffer symbols, loop bounds and
// image symbols stay as they were, so that names declared late remain late; with them, they are
// defined again and are no longer late bound.
void DefineStageMetadataSymbols(Pipeline* pipeline,
                                bool include_buffer_symbols) {
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    Define(StepAndRegionSymbols(*stage), /*late_bound=*/false,
           stage->program());
    if (!include_buffer_symbols) continue;
    Define(CollectStageMetadataSymbols(*stage, /*collect_name_only=*/true,
                                       /*x_only=*/false),
           /*late_bound=*/false, stage->program());
  }
}

}  // namespace korvane::mapping
