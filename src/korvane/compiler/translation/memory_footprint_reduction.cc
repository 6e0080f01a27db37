/*
 * Trims the rows that sheet stores write to accumulators which no other program reads. For each
 * such buffer, Translate takes the written and read regions from TraversalInfo, lets FindLiveRows
 * work out which written rows are read at this or another vertical position, and narrows skip_y
 * and height of the stores to these. Where there is no single run of live rows, or it is all that
 * is written, the stores remain unchanged.
 */
#include "korvane/compiler/translation/memory_footprint_reduction.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

// Both ends belong to it.
struct Rows {
  explicit Rows(const base::ImageRegion& region)
      : first(region.top), last(region.bottom) {}
  Rows(int64_t first, int64_t last) : first(first), last(last) {}

  int64_t first;
  int64_t last;
};

std::ostream& operator<<(std::ostream& stream, const Rows& rows) {
  return stream << "(" << rows.first << ":" << rows.last << ")";
}

// Which of the written rows are read, now or when the program is further down.
// Nothing if these rows have gaps, or if there are none.
std::optional<Rows> FindLiveRows(const Rows& written, const Rows& read,
                                 int32_t step) {
  // Without a positive step, the loops below might not end.
  if (step <= 0 || written.last < written.first || read.last < read.first) {
    return {};
  }
  // Moves the read up until it begins above the written rows. With rows 0 to 15 written, 4 to 11
  // read and a step of 4, distance begins at -8, and the reads cover 0 to 3, 0 to 7, 4 to 11, 8 to
  // 15 and 12 to 15, so all rows are live.
  int64_t distance = 0;
  while (read.first + distance >= written.first) distance -= step;
  std::vector<bool> is_live(written.last - written.first + 1);
  for (; read.first + distance <= written.last; distance += step) {
    const int64_t first = std::max(read.first + distance, written.first);
    const int64_t last = std::min(read.last + distance, written.last);
    for (int64_t row = first; row <= last; ++row) {
      is_live[row - written.first] = true;
    }
  }
  // The first run of live rows, with end just behind it. A live row after that means a gap, which
  // a store cannot leave out, as it is cut only at its two ends.
  const auto begin = std::find(is_live.begin(), is_live.end(), true);
  const auto end = std::find(begin, is_live.end(), false);
  if (begin == is_live.end() ||
      std::find(end, is_live.end(), true) != is_live.end()) {
    return {};
  }
  return Rows(written.first + (begin - is_live.begin()),
              written.first + (end - is_live.begin()) - 1);
}

// Whether only the program itself reads what it writes there.
bool IsPrivate(const Program& program, const ProgramBuffer& buffer) {
  if (buffer.type != IO_ACCUMULATOR) return false;
  if (program.pipeline() == nullptr) return true;
  const std::vector<PipelineStage*>& readers =
      PipelineBufferOf(program, buffer.name)->readers();
  // A single reader has to be this program itself, or rows that another stage needs would be lost.
  CHECK(readers.size() != 1 ||
        readers.front() == program.pipeline()->FindStageByProgram(&program))
      << buffer.name << " of " << program.name();
  return readers.size() <= 1;
}

}  // namespace

void MemoryFootprintReduction::Translate() {
  const TraversalInfo info(program_);
  for (size_t i = 0; i < program_->buffers().size(); ++i) {
    const ProgramBuffer& buffer = program_->buffers()[i];
    if (!IsPrivate(*program_, buffer)) continue;
    const Rows written(info.Writes(i).region);
    const Rows read(info.Reads(i).region);
    const std::optional<Rows> live =
        FindLiveRows(written, read, program_->traversal_method().block_height);
    if (!live.has_value() ||
        (live->first == written.first && live->last == written.last)) {
      continue;
    }
    VLOG(2) << "Processing buffer " << buffer.name << ", write " << written
            << ", read " << read << ", live write " << *live;
    for (Instruction* store : info.Writes(i).sheets) {
      const Rows rows(info.RegionOf(store));
      // Both count from the top of the sheet, and height is where the rows end, not how many are
      // stored. For a sheet of rows 0 to 15 with 12 to 15 live, skip_y becomes 12 and height stays
      // 16; with 0 to 3 live, height becomes 4.
      const int64_t skip_y = store->ReadConstantInput(IO_INPUT_SKIP_Y) +
                             std::max<int64_t>(live->first - rows.first, 0);
      const int64_t height = store->ReadConstantInput(IO_INPUT_HEIGHT) -
                             std::max<int64_t>(rows.last - live->last, 0);
      if (skip_y >= height) continue;  // Nobody reads any of its rows.
      VLOG(2) << "Reduce footprint: skip_y " << skip_y << ", height " << height
              << ", orig inst: " << *store;
      SetInput(store, IO_INPUT_SKIP_Y, program_->GetConstantOperand(skip_y));
      SetInput(store, IO_INPUT_HEIGHT, program_->GetConstantOperand(height));
    }
  }
}

}  // namespace korvane::translation
