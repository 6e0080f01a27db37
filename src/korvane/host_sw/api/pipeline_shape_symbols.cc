/*
 * Computes the numbers that one stage's program needs to run on a given shape. The collector first
 * looks up the stage's shape, which the padding needs later, and writes the loop bounds; then it
 * goes through the input images and converts their edges from elements to the program's positions.
 * A position p reads from element floor((scale * p + offset) / divisor) on, and the code inverts
 * this. Values are computed in 64 bits, and all pass through Add, which refuses a second value for
 * a name.
 */
#include "korvane/host_sw/api/pipeline_shape_symbols.h"

#include <algorithm>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/interfaces/software/symbol_name.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

using base::FloorOfRatio;
using common::software::LoopBound;
using pipeline_ir::Buffer;
using pipeline_ir::FindOrNull;
using pipeline_ir::ImageShape;
using pipeline_ir::PaddingParameter;
using pipeline_ir::PipelineIr;
using pipeline_ir::PipelineShape;
using pipeline_ir::Range;
using DimensionParameters =
    pipeline_ir::StreamingCoordinateTransformParameters::DimensionParameters;

// These index the dimensions of shapes and transforms and also end up in names: "start.0" is for
// columns.
constexpr int kColumns = 0;
constexpr int kRows = 1;
// Programs read their images in sheets of this many columns and rows.
constexpr int32_t kLanes = 16;

bool IsMirrored(const Buffer& buffer) {
  const auto method = buffer.padding_parameter().method();
  return method == PaddingParameter::MIRROR_IMAGE ||
         method == PaddingParameter::MIRROR_INTERIOR;
}

// Periodic images get symbols for their sides but, unlike mirrored ones, none for padding.
bool IsPaddedByProgram(const Buffer& buffer) {
  return IsMirrored(buffer) ||
         buffer.padding_parameter().method() == PaddingParameter::PERIODIC;
}

// Collects the symbols of one stage.
class SymbolCollector {
 public:
  // Keeps references to the arguments, so the collector must not outlive them. The stage must
  // exist, since at() does not report its absence through a status.
  SymbolCollector(int32_t stage_id, const PipelineIr& ir,
                  const PipelineShape& shape,
                  const std::unordered_map<int32_t, int32_t>& fb_offsets,
                  bool is_later_stripe)
      : stage_id_(stage_id),
        ir_(ir),
        shape_(shape),
        fb_offsets_(fb_offsets),
        is_later_stripe_(is_later_stripe),
        stage_(ir.pipeline_graph().stage_map().at(stage_id)),
        program_(stage_.program().name()) {}

  util::StatusOr<ShapeSymbols> Collect() {
    ASSIGN_OR_RETURN(stage_shape_,
                     pipeline_ir::GetStageShape(shape_, stage_id_, kRows + 1));
    for (const int dimension : {kColumns, kRows}) {
      // The stripes of an image share their rows, so the first one has set these bounds already.
      if (dimension == kRows && is_later_stripe_) break;
      const Range& range = stage_shape_->dimension(dimension);
      RETURN_IF_ERROR(
          Add(MakeLoopBoundSymbolName(program_, LoopBound::kStart, dimension),
              range.start()));
      // Ranges include their last element, symbols name the place behind it: 639 becomes 640.
      // Widening comes before the addition, so the largest 32-bit end does not overflow.
      RETURN_IF_ERROR(
          Add(MakeLoopBoundSymbolName(program_, LoopBound::kEnd, dimension),
              int64_t{range.end()} + 1));
    }
    for (const int32_t buffer_id : stage_.input_buffer_id()) {
      const Buffer& buffer = ir_.pipeline_graph().buffer_map().at(buffer_id);
      if (pipeline_ir::IsImageBuffer(buffer))
        RETURN_IF_ERROR(AddBuffer(buffer_id, buffer));
    }
    // A member is not moved from implicitly, hence the move. It leaves the collector empty, so
    // Collect works once.
    return std::move(symbols_);
  }

 private:
  util::Status AddBuffer(int32_t buffer_id, const Buffer& buffer) {
    ASSIGN_OR_RETURN(const ImageShape* const shape,
                     pipeline_ir::GetBufferShape(shape_, buffer_id, kRows + 1));
    const auto& transform = pipeline_ir::GetInputEdgeCoordinateParameters(
        buffer_id, stage_id_, ir_.reshape_info());
    // Both scales are checked even if the program does no padding, because AddUpdateBound divides
    // by the one for rows.
    for (const int dimension : {kColumns, kRows}) {
      // Hosts choose some scales.
      if (transform.dimension(dimension).scale() < 1) {
        return util::MakeInvalidArgumentStatus()
               << "Bad scale for buffer " << buffer_id;
      }
      if (IsPaddedByProgram(buffer)) {
        RETURN_IF_ERROR(AddPadding(buffer, dimension,
                                   transform.dimension(dimension),
                                   shape->dimension(dimension)));
      }
    }
    if (is_later_stripe_) return util::OkStatus();
    return AddUpdateBound(buffer_id, buffer, transform.dimension(kRows),
                          shape->dimension(kRows));
  }

  // Where the image begins and ends, in the program's positions.
  util::Status AddPadding(const Buffer& buffer, int dimension,
                          const DimensionParameters& transform,
                          const Range& range) {
    using common::software::MakeInputSymbolName;
    const char* const first_side = dimension == kColumns ? "left" : "top";
    const char* const last_side = dimension == kColumns ? "right" : "bottom";
    const int64_t scale = transform.scale(), divisor = transform.divisor();
    const int64_t offset = transform.offset().start();
    // Rounds down, also below zero: with scale 2 and offset -1, row -4 gives floor(-3 / 2) = -2,
    // where plain division would give -1.
    const auto position = [&](int64_t element) {
      return FloorOfRatio(divisor * element - offset, scale);
    };
    int64_t last = position(range.end());
    // With a divisor above 1, several positions read the same element, and the image ends after
    // the last of them. For divisor 2, offset 0 and last column 1279, the position 2558 becomes
    // 2559, so the end symbol is 2560.
    if (scale == 1)
      last = (FloorOfRatio(offset + last, divisor) + 1) * divisor - 1 - offset;
    RETURN_IF_ERROR(
        Add(MakeInputSymbolName(program_, buffer.name(), first_side),
            position(range.start())));
    RETURN_IF_ERROR(
        Add(MakeInputSymbolName(program_, buffer.name(), last_side), last + 1));
    if (!IsMirrored(buffer)) return util::OkStatus();

    // How far the last step reads beyond the image.
    const int64_t stage_end = stage_shape_->dimension(dimension).end();
    // For columns, a last position of 639 is rounded up to 640 and then widened by another sheet
    // to 656.
    int64_t end = base::RoundUpToCongruent(stage_end, kLanes, 0);
    if (dimension == kColumns) {
      end += kLanes;
    } else {
      // A step can be shorter than the sheet it reads. If the last row is 367 and steps have 8
      // rows, the last step starts at 360 and reads up to 367 + 16 - 8 = 375, beyond the rounded
      // 368.
      end = std::max(end, stage_end + kLanes - RowsPerStep());
    }
    // Counted in elements and never below 1, even if the last step stays within the image.
    const int64_t beyond = std::max<int64_t>(
        FloorOfRatio(end * scale + transform.offset().end(), divisor) -
            range.end(),
        1);
    // Mirroring the interior does not repeat the edge element, which takes one more position.
    const bool skips_edge = buffer.padding_parameter().method() ==
                            PaddingParameter::MIRROR_INTERIOR;
    return Add(common::software::MakePaddingSymbolName(program_, buffer.name(),
                                                       last_side),
               FloorOfRatio(divisor * beyond, scale) + (skips_edge ? 1 : 0));
  }

  // It may be less than what the program reads at once.
  int32_t RowsPerStep() const {
    // A stage without a stride of its own moves by whole sheets.
    const auto* const stride = FindOrNull(
        ir_.pipeline_configurations().stage_traversal_strides(), stage_id_);
    return stride == nullptr ? kLanes : stride->y();
  }

  // From which row on the program lets go of the buffer's rows.
  util::Status AddUpdateBound(int32_t buffer_id, const Buffer& buffer,
                              const DimensionParameters& transform,
                              const Range& rows) {
    const auto* const size = FindOrNull(
        ir_.pipeline_configurations().line_buffer_size_parameters(), buffer_id);
    // Without a size, or with the cb_size kind, the buffer gets no such symbol.
    if (size == nullptr || size->has_cb_size()) return util::OkStatus();
    int64_t kept_rows = size->fb_size().reuse_rows();
    if (size->has_sb_size()) {
      const auto fb_offset = fb_offsets_.find(buffer_id);
      if (fb_offset == fb_offsets_.end()) {
        return util::MakeInvalidArgumentStatus()
               << "No offset for sliding buffer " << buffer_id;
      }
      // For sliding buffers this replaces the count from above. The offset may be negative; 8 kept
      // rows with an offset of -8 leave 0.
      kept_rows = int64_t{size->sb_size().reuse_rows()} + fb_offset->second;
    }
    return Add(common::software::MakeUpdateBoundSymbolName(
                   program_, buffer.name(), "top"),
               FloorOfRatio(transform.divisor() * (kept_rows + rows.start()) -
                                transform.offset().start(),
                            transform.scale()));
  }

  // emplace keeps the first value, so a clash is reported instead of overwritten. Two padded
  // inputs of the same name would cause one.
  util::Status Add(const std::string& name, int64_t value) {
    if (symbols_.emplace(name, value).second) return util::OkStatus();
    return util::MakeInvalidArgumentStatus() << "Two values for " << name;
  }

  const int32_t stage_id_;
  const PipelineIr& ir_;
  const PipelineShape& shape_;
  const std::unordered_map<int32_t, int32_t>& fb_offsets_;
  const bool is_later_stripe_;
  // The order of these members counts: stage_ is looked up through ir_ and stage_id_, and program_
  // refers to the name inside stage_.
  const pipeline_ir::Stage& stage_;
  const std::string& program_;
  const ImageShape* stage_shape_ = nullptr;
  ShapeSymbols symbols_;
};

}  // namespace

util::StatusOr<ShapeSymbols> PipelineShapeSymbols(
    int32_t stage_id, const PipelineIr& ir, const PipelineShape& shape,
    const std::unordered_map<int32_t, int32_t>& fb_offsets,
    bool is_later_stripe) {
  return SymbolCollector(stage_id, ir, shape, fb_offsets, is_later_stripe)
      .Collect();
}

}  // namespace korvane
