/*
 * Keeps each image transfer that a program requests until its interlock is seen open, then copies
 * the data between the processor's memories and its registers. Handle only stores the request in
 * pending_; Finish takes it out and picks the routine for physical addresses, scalar blocks,
 * scalar vectors or sheets. For sheets, a Window per axis turns a column or row into a lane and a
 * memory element, and Move copies one register after another. Finish does nothing when no request
 * is pending.
 */
#include "korvane/simulator/sheet_transfers.h"

#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"
#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

// Of a window on one axis.
struct Window {
  // The raw flag counts only for an axis with a divisor or for a fractional buffer. Origin is the
  // element where this processor's part begins, rounded down: position 16 with scale 1 and divisor
  // 2 gives 8. Both read axis, so axis has to be declared before them.
  Window(const IoRequest& request, int32_t dimension)
      : axis(dimension == 0 ? request.buffer->x : request.buffer->y),
        start(dimension == 0 ? request.x : request.y),
        shift(dimension == 0 ? request.shift_x : request.shift_y),
        first(dimension == 0 ? request.skip_x : request.skip_y),
        end(dimension == 0 ? request.width : request.height),
        is_raw(request.flags.raw &&
               (axis.divisor != 1 || request.buffer->IsFractional())),
        is_flipped(dimension == 0 ? request.flags.flip_x
                                  : request.flags.flip_y),
        origin(base::FloorOfRatio(
            request.processor->GetPosition(dimension) * axis.scale,
            axis.divisor)) {}

  // As the processor's memories count: from its position.
  int32_t ElementAt(int32_t column, int64_t phase) const {
    // Mirrors within the window, not the whole sheet: with first 2 and end 6, column 2 becomes 5
    // and column 5 becomes 2.
    if (is_flipped) column = first + end - 1 - column;
    // Raw requests convert only the start and then step element by element. Others convert the
    // position of every column, so neighbouring columns can land on one element.
    const int64_t element = is_raw ? axis.FirstElementAt(start) + column
                                   : axis.FirstElementAt(start + column);
    return static_cast<int32_t>(element + phase - origin);
  }
  // With a divisor, several lanes share an element: the first one acts for all.
  bool IsFirstOfElement(int32_t column) const {
    // The first column has no neighbour in the window. Phase 0 will do, because a phase would
    // shift both sides equally.
    return column == first || ElementAt(column, 0) != ElementAt(column - 1, 0);
  }
  // Wraps round the ring, also for negative shifts: column 0 with shift -1 in a ring of 20 lands
  // on lane 19.
  int32_t LaneAt(int32_t column, int32_t ring) const {
    return static_cast<int32_t>(
        base::remainder_round_minus_inf(column + shift, ring));
  }

  const BufferAxis& axis;
  int64_t start;
  int32_t shift;
  int32_t first;
  int32_t end;
  bool is_raw;
  bool is_flipped;
  int64_t origin;
};

void Move(const IoRequest& request, Memory* memory, int64_t index,
          const Window& x, const Window& y, int64_t phase, Operand* sheet) {
  const LaneExtent ring = LanesOf(*request.processor, /*with_halo=*/true);
  const LaneExtent lanes = LanesOf(*sheet, *request.processor);
  // Registers go through the phases of x first: with a scale of 2 on both axes, register 3 gets
  // phase 1 in x and phase 1 in y.
  const int64_t phase_x = phase % x.axis.scale;
  const int64_t phase_y = phase / x.axis.scale;
  const auto place = static_cast<int32_t>(index);
  for (int32_t row = y.first; row < y.end; ++row) {
    for (int32_t column = x.first; column < x.end; ++column) {
      const ExecutionContext lane = {request.processor,
                                     x.LaneAt(column, ring.width),
                                     y.LaneAt(row, ring.height)};
      // The ring includes the halo, but a sheet may have fewer lanes; columns and rows that land
      // beyond them are dropped.
      if (lane.x >= lanes.width || lane.y >= lanes.height) continue;
      const int32_t element_x = x.ElementAt(column, phase_x);
      const int32_t element_y = y.ElementAt(row, phase_y);
      if (request.type == IoRequest::kLoad) {
        sheet->Write(lane, memory->Read(place, element_x, element_y, "load"));
      } else if (x.IsFirstOfElement(column) && y.IsFirstOfElement(row)) {
        memory->Write(place, element_x, element_y, sheet->Read(lane), "store");
      }
    }
  }
}

// Lanes that a load leaves out can hold anything. No pixel may depend on it.
void FillUnknownLanes(const IoRequest& request, const Operand& sheet) {
  constexpr int64_t kUnknown = 0x5A5A;
  const LaneExtent lanes = LanesOf(*request.processor, /*with_halo=*/false);
  if (request.shift_x == 0 && request.shift_y == 0 &&
      request.width - request.skip_x >= lanes.width &&
      request.height - request.skip_y >= lanes.height) {
    return;
  }
  Memory* const registers = request.processor->GetMemory(sheet.RegisterType());
  const auto index = static_cast<int32_t>(sheet.Index());
  for (int32_t y = 0; y < lanes.height; ++y) {
    for (int32_t x = 0; x < lanes.width; ++x) {
      // Only lanes not yet marked as initialized get the filler; the others keep their value.
      if (registers->IsInitialized(index, x, y)) continue;
      registers->Write(index, x, y, kUnknown, "load");
    }
  }
}

void MoveSheets(const IoRequest& request, const BufferPlace& place) {
  Memory* const memory = request.processor->GetDataMemory(place.memory);
  const Window x(request, 0);
  const Window y(request, 1);
  const int64_t index = place.first + request.z - request.buffer->min_z;
  int64_t phase = 0;
  for (Operand* sheet : request.registers) {
    Move(request, memory, index, x, y, phase++, sheet);
    if (request.type == IoRequest::kLoad) FillUnknownLanes(request, *sheet);
  }
}

// One word of every lane. Addresses count four elements.
void MoveLocalWord(const IoRequest& request, const BufferPlace& place) {
  Memory* const memory = request.processor->GetDataMemory(place.memory);
  const LaneExtent lanes = LanesOf(*request.processor, /*with_halo=*/false);
  // With 16 x 16 lanes, x = 64 means 256 elements, one for each lane, so it gives the word after
  // place.first.
  const auto word = static_cast<int32_t>(
      place.first +
      base::ExactRatio(request.x * 4, int64_t{lanes.width} * lanes.height));
  Operand* const sheet = request.registers.front();
  for (int32_t y = 0; y < lanes.height; ++y) {
    for (int32_t x = 0; x < lanes.width; ++x) {
      const ExecutionContext lane = {request.processor, x, y};
      if (request.type == IoRequest::kLoad) {
        sheet->Write(lane, memory->Read(word, x, y, "load"));
      } else {
        memory->Write(word, x, y, sheet->Read(lane), "store");
      }
    }
  }
}

// Blocks of 4 x 4 elements, which lie side by side in the image.
void LoadBlocks(const IoRequest& request, const BufferPlace& place) {
  constexpr int32_t kSize = 4;
  Memory* const memory = request.processor->GetDataMemory(place.memory);
  const Window x(request, 0);
  const Window y(request, 1);
  const auto index =
      static_cast<int32_t>(place.first + request.z - request.buffer->min_z);
  int32_t element = 0;
  for (Operand* value : request.registers) {
    const int32_t block = element / (kSize * kSize);
    // Sixteen registers fill a block row by row before the next block begins: element 21 is in
    // block 1, column 4 + 1 = 5, row 5 % 4 = 1.
    const int32_t column = block * kSize + element % kSize;
    const int32_t row = element / kSize % kSize;
    ++element;
    // Registers outside the window stay untouched. The element has been counted already, so later
    // ones keep their place.
    if (column >= x.end || row >= y.end) continue;
    value->Write({request.processor},
                 memory->Read(index, x.ElementAt(column, 0),
                              y.ElementAt(row, 0), "load"));
  }
}

// Vectors begin in blocks of 4 x 4 elements, which lie side by side.
void LoadVector(const IoRequest& request, const BufferPlace& place) {
  Memory* const memory = request.processor->GetDataMemory(place.memory);
  auto entry = static_cast<int32_t>(place.first + request.x * 4);
  for (Operand* element : request.registers) {
    element->Write({request.processor}, memory->Read(entry++, 0, 0, "load"));
  }
}

}  // namespace

void SheetTransfers::Handle(const IoRequest& request) {
  if (request.interlock == nullptr || request.registers.empty()) return;
  // The stored request still points to the processor, buffer and registers, which must live until
  // Finish. A second request for an interlock replaces one still pending, which then never runs.
  pending_.insert_or_assign(request.interlock->Index(), request);
}

void SheetTransfers::Finish(int32_t interlock) {
  const auto transfer = pending_.extract(interlock);
  if (transfer.empty()) return;
  const IoRequest& request = transfer.mapped();
  const BufferPlace place =
      PlaceOf(*request.processor->GetProgram(), *request.buffer);
  if (request.is_physical) {
    MoveLocalWord(request, place);
  } else if (request.registers.front()->IsScalar()) {
    request.buffer->IsStreamed() ? LoadBlocks(request, place)
                                 : LoadVector(request, place);
  } else {
    MoveSheets(request, place);
  }
}

}  // namespace korvane
