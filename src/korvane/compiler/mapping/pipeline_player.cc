/*
 * Moves the stages of a pipeline down their images step by step, with one ring of rows per buffer
 * between them. Play goes through the stages in topological order, asks CanRun about each and lets
 * Run do one step, through Transfer or RunProgram. These read and write the shared rings, and the
 * cursors of a stage say which rows its step touches. Run has to mark the written rows as there
 * before it advances the cursors, since both use the same ranges. What leaves through output
 * transfers gathers in results_.
 */
#include "korvane/compiler/mapping/pipeline_player.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <utility>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using base::Range;

// No row lies beyond it, so a buffer without unfinished readers doesn't hold its writer back.
constexpr int32_t kNever = std::numeric_limits<int32_t>::max();

// The image that the processor finds at this place of its memory, and the
// component.
struct Image {
  // A reference and not a copy, so an Image is of use only while the program keeps this buffer.
  const ProgramBuffer& buffer;
  int64_t component;
};

// Each buffer takes up a run of indices, and the offset in that run plus min_z gives the
// component: with first 4, size 3 and min_z 0, index 5 is component 1. An index in no run ends the
// process.
Image ImageAt(const Program& program, DataMemory memory, int64_t index) {
  for (const ProgramBuffer& buffer : program.buffers()) {
    const BufferPlace place = PlaceOf(program, buffer);
    if (place.memory == memory && index >= place.first &&
        index < place.first + place.size) {
      return {buffer, index - place.first + buffer.min_z};
    }
  }
  LOG(FATAL) << program.name() << " has no image " << index;
  return {program.buffers().front(), 0};
}

// Rounds down and not towards zero, so that positions on both sides of 0 don't share an origin:
// with scale 1 and divisor 2, position -1 gives -1, and 3 gives 1.
int32_t OriginOf(const BufferAxis& axis, int64_t position) {
  return static_cast<int32_t>(
      base::FloorOfRatio(position * axis.scale, axis.divisor));
}

}  // namespace

// Row y of an image lies where row y - size did.
class PipelinePlayer::RingBuffer {
 public:
  explicit RingBuffer(const PipelineBuffer& buffer)
      : region_(buffer.image_region()),
        num_rows_(buffer.preferred_size().fb_rows),
        written_end_(region_.RowRange().start) {
    CHECK_GT(num_rows_, 0) << buffer;
  }

  // The result is empty, with its end before its start, when all rows lie outside: rows -2 to -1
  // of an image that starts at 0 become 0 to -1. As an input, such a range has nothing to wait
  // for.
  Range Clamp(const Range& rows) const {
    const Range image = region_.RowRange();
    return {std::max(rows.start, image.start), std::min(rows.end, image.end)};
  }
  int32_t written_end() const { return written_end_; }
  // The first row that is still there once these are written.
  int32_t OldestRowWith(const Range& rows) const {
    // Both ends are one past the last row. With 4 rows of space, rows up to 5 written and row 6 to
    // come, max(6, 7) - 4 leaves row 3 as the oldest.
    return std::max(written_end_, rows.end + 1) - num_rows_;
  }

  void Write(int64_t x, int64_t y, int64_t z, int64_t value) {
    // Elements outside the image are dropped. The row goes in with the value, so that Read can
    // tell whose element it finds.
    if (Contains(x, y)) elements_[{z, PlaceOf(y), x}] = {y, value};
  }
  void FinishWrite(const Range& rows) {
    written_end_ = std::max(written_end_, rows.end + 1);
  }

  int64_t Read(int64_t x, int64_t y, int64_t z) const {
    if (!Contains(x, y)) return 0;
    // at() throws if nothing was written to this place yet, while another row in the same place
    // fails the check: with 4 rows, row 5 replaces row 1.
    const auto [row, value] = elements_.at({z, PlaceOf(y), x});
    CHECK_EQ(row, y) << "Overwritten before it was read";
    return value;
  }

  const base::ImageRegion& region() const { return region_; }

 private:
  bool Contains(int64_t x, int64_t y) const {
    return region_.left <= x && x <= region_.right && region_.top <= y &&
           y <= region_.bottom;
  }
  // Negative rows need a place too, so the remainder rounds down: with 4 rows, row -1 goes to
  // place 3.
  int64_t PlaceOf(int64_t y) const {
    return base::remainder_round_minus_inf(y, num_rows_);
  }

  const base::ImageRegion region_;
  const int32_t num_rows_;
  // One past the last row written. It doesn't move back.
  int32_t written_end_;
  std::map<std::tuple<int64_t, int64_t, int64_t>, std::pair<int64_t, int64_t>>
      elements_;
};

// A stage on its way down the image.
struct PipelinePlayer::Player {
  // The rows that a buffer's next access needs.
  Range RowsOf(const PipelineBuffer& buffer, const RingBuffer& ring) const {
    return ring.Clamp(cursors.at(&buffer).buffer_range());
  }
  bool IsFinished() const {
    // The first cursor stands for all, since Run advances them together, so a stage needs at least
    // one buffer.
    return cursors.begin()->second.stage_range().start >
           stage->image_region().bottom;
  }

  const PipelineStage* stage;
  std::map<const PipelineBuffer*, StageCursor> cursors;
};

PipelinePlayer::PipelinePlayer(const Pipeline& pipeline, Picture picture)
    : pipeline_(pipeline), picture_(std::move(picture)) {
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    buffers_.emplace(buffer, std::make_unique<RingBuffer>(*buffer));
  }
  for (const PipelineStage* stage : pipeline.stages()) {
    auto player = std::make_unique<Player>();
    player->stage = stage;
    for (const PipelineBuffer* input : stage->input_buffers()) {
      player->cursors.emplace(input,
                              MakeReadCursor(Dimension::kRows, *stage, *input));
    }
    for (const PipelineBuffer* output : stage->output_buffers()) {
      player->cursors.emplace(
          output, MakeWriteCursor(Dimension::kRows, *stage, *output));
    }
    players_.emplace(stage, std::move(player));
  }
}

PipelinePlayer::~PipelinePlayer() = default;

bool PipelinePlayer::Play() {
  for (;;) {
    bool has_advanced = false;
    bool is_finished = true;
    // A stage that runs here makes rows available to those after it in the same pass, but takes
    // one step at most.
    for (const PipelineStage* stage : pipeline_.topological_order()) {
      Player* const player = players_.at(stage).get();
      if (player->IsFinished()) continue;
      is_finished = false;
      if (!CanRun(*player)) continue;
      Run(player);
      has_advanced = true;
    }
    if (is_finished) return true;
    // Nothing has changed in this pass, so another would find the same stages waiting. Results
    // gathered so far stay.
    if (!has_advanced) return false;
  }
}

bool PipelinePlayer::CanRun(const Player& player) const {
  for (const PipelineBuffer* input : player.stage->input_buffers()) {
    const RingBuffer& ring = *buffers_.at(input);
    // The range ends with the last row needed, but written_end is one past the last that is there,
    // so equality already means a missing row.
    if (player.RowsOf(*input, ring).end >= ring.written_end()) return false;
  }
  for (const PipelineBuffer* output : player.stage->output_buffers()) {
    const RingBuffer& ring = *buffers_.at(output);
    int32_t first_needed = kNever;
    for (const PipelineStage* reader : output->readers()) {
      const Player& other = *players_.at(reader);
      if (other.IsFinished()) continue;
      first_needed = std::min(first_needed, other.RowsOf(*output, ring).start);
    }
    // With 3 rows of space and rows 0 to 2 written, row 3 would leave row 1 as the oldest: a
    // reader still at row 0 blocks the step, one at row 1 doesn't.
    if (ring.OldestRowWith(player.RowsOf(*output, ring)) > first_needed) {
      return false;
    }
  }
  return true;
}

void PipelinePlayer::Run(Player* player) {
  if (player->stage->IsDmaStage()) {
    Transfer(*player);
  } else {
    RunProgram(*player);
  }
  for (const PipelineBuffer* output : player->stage->output_buffers()) {
    RingBuffer* const ring = buffers_.at(output).get();
    ring->FinishWrite(player->RowsOf(*output, *ring));
  }
  // Moving the input cursors is also what frees rows, as CanRun compares a writer's rows with
  // where its readers stand.
  for (auto& [buffer, cursor] : player->cursors) cursor.Advance();
}

void PipelinePlayer::Transfer(const Player& player) {
  for (const auto& [buffer, cursor] : player.cursors) {
    RingBuffer* const ring = buffers_.at(buffer).get();
    const Range rows = player.RowsOf(*buffer, *ring);
    const bool is_input = player.stage->IsInputDmaStage();
    for (int64_t z = 0; z < buffer->component_range().GetLength(); ++z) {
      for (int64_t y = rows.start; y <= rows.end; ++y) {
        for (int64_t x = ring->region().left; x <= ring->region().right; ++x) {
          if (is_input) {
            ring->Write(x, y, z, picture_(x, y, z));
          } else {
            results_[buffer->program_buffer_name()][{z, y, x}] =
                ring->Read(x, y, z);
          }
        }
      }
    }
  }
}

void PipelinePlayer::RunProgram(const Player& player) {
  const PipelineStage& stage = *player.stage;
  Program* const program = stage.program();
  MarkBlocks(program);
  const Pixels stride = stage.Stride();
  // The processor gets stride.x by stride.y lanes, so one run covers one stride, and the loop
  // below moves on by stride.x.
  LaneProcessor processor(LaneProcessor::ConfigForLanes(stride.x, stride.y));
  const auto connect = [&](DataMemory memory) {
    // Programs give places relative to their position. That is asked for at each access, so one
    // translation serves all runs: at x position 64, with scale 1 and divisor 2, place.x 3 becomes
    // 35.
    processor.GetDataMemory(memory)->set_translation(
        [program, memory, &processor](const SparseMemory::Place& place) {
          const ProgramBuffer& image =
              ImageAt(*program, memory, place.index).buffer;
          return SparseMemory::Place{
              place.index,
              place.x + OriginOf(image.x, processor.GetPosition(0)),
              place.y + OriginOf(image.y, processor.GetPosition(1))};
        });
  };
  connect(DATA_MEMORY_INPUT);
  connect(DATA_MEMORY_OUTPUT);
  processor.GetDataMemory(DATA_MEMORY_INPUT)
      ->set_source([&](const SparseMemory::Place& place) {
        const Image image = ImageAt(*program, DATA_MEMORY_INPUT, place.index);
        const PipelineBuffer* const buffer =
            stage.FindInputBufferByName(image.buffer.name);
        return std::optional<int64_t>(
            buffers_.at(buffer)->Read(place.x, place.y, image.component));
      });

  const int64_t y = player.cursors.begin()->second.stage_range().start;
  for (int64_t x = stage.image_region().left; x <= stage.image_region().right;
       x += stride.x) {
    processor.SetPosition(static_cast<int32_t>(x), static_cast<int32_t>(y));
    processor.ClearRegisters();
    const util::Status status = processor.Run(program);
    CHECK(status.ok()) << status << ": " << stage;
  }
  // The output memory has gathered the writes of all runs. With a stride of 32 and an image from 0
  // to 47, the second run starts at 32 and may reach 63; Write drops what lies past 47.
  for (const auto& [place, value] :
       processor.GetDataMemory(DATA_MEMORY_OUTPUT)->Contents()) {
    const Image image = ImageAt(*program, DATA_MEMORY_OUTPUT, place.index);
    buffers_.at(stage.FindOutputBufferByName(image.buffer.name))
        ->Write(place.x, place.y, image.component, value);
  }
}

}  // namespace korvane::mapping
