#ifndef KORVANE_SIMULATOR_SHEET_GENERATOR_TRANSFER_H_
#define KORVANE_SIMULATOR_SHEET_GENERATOR_TRANSFER_H_

#include <cstdint>
#include <limits>

#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/simulator/simulated_units.h"
#include "util/task/status.h"

namespace korvane {

// Where the writer of a line buffer goes on, or one of its readers. Rows before
// `y` are ready for others, or gone, and left of `x` also those before
// `next_y`.
struct LineBufferPointer {
  static constexpr int64_t kBegin = std::numeric_limits<int64_t>::min();

  bool HasPassed(int64_t column, int64_t row) const {
    return row < (column < x ? next_y : y);
  }

  int64_t x = kBegin;
  int64_t y = kBegin;
  int64_t next_y = kBegin;
};

// A piece of an image on its way between a line buffer and the lanes of a
// processor, as a sheet generator moves it.
//
// Column c of the piece belongs to lane array_x + c of the ring that the lanes
// form with their halo. A scale of 2 fills two registers in turn with the even
// and the odd columns; upsampling by 2 gives each column to two lanes.
class SheetGeneratorTransfer {
 public:
  // In the image, before the sheet generator's own offsets.
  struct Place {
    int64_t x, y, component;
  };

  SheetGeneratorTransfer(
      const common::hardware::StencilProcessorDescription& stp,
      const SheetGeneratorRegisters& registers, const Place& place)
      : stp_(&stp), registers_(registers), place_(place) {}

  // Fails where only real sheet generators can help.
  util::Status Check() const;

  bool is_load() const { return registers_.IsLoad(); }
  int32_t pool_id() const { return registers_.lbp_id; }
  int32_t line_buffer_id() const { return registers_.lb_id; }
  int32_t read_pointer() const { return registers_.rdptr_id; }

  // The transfer begins where the pointer is, and moves it if it is told to.
  void Begin(const IoFlags& flags, LineBufferPointer* pointer);
  // Outside the image, loads follow the padding and stores do nothing. False if
  // the pointer had passed some of the elements.
  bool Run(SimulatedLineBuffer* line_buffer, Processor* lanes) const;

 private:
  // A register of all lanes, or an entry of their memories.
  struct Storage {
    Memory* memory;
    int32_t index;
  };
  void LoadBlocks(SimulatedLineBuffer* line_buffer, Processor* lanes) const;
  Storage GetStorage(int32_t number, Processor* lanes) const;
  // Like Run().
  bool MoveElement(int64_t x, int64_t y, const Storage& storage, int32_t lane_x,
                   int32_t lane_y, SimulatedLineBuffer* line_buffer) const;

  const common::hardware::StencilProcessorDescription* stp_;
  SheetGeneratorRegisters registers_;
  Place place_;
  LineBufferPointer pointer_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SHEET_GENERATOR_TRANSFER_H_
