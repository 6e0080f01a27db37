#ifndef KORVANE_COMPILER_EXECUTION_IO_MODEL_H_
#define KORVANE_COMPILER_EXECUTION_IO_MODEL_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program_buffer.h"

namespace korvane {

// A transfer between a line buffer and the registers of all lanes, or word that
// a part of the buffer is no longer used. It asks for a rectangle of elements
// that begins at x, y, of which the first rows and columns can be skipped.
struct IoRequest {
  enum Type { kLoad, kStore, kCommit, kConsume };

  Type type;
  Processor* processor;
  // Open again when the transfer is done. Null if nobody waits for it.
  Operand* interlock = nullptr;
  // They receive the data or supply it. The rectangle's corner is that far from
  // lane (0, 0), in the ring that lanes and halo form.
  std::vector<Operand*> registers;
  int32_t shift_x = 0;
  int32_t shift_y = 0;

  const ProgramBuffer* buffer = nullptr;
  bool is_physical = false;
  int64_t x = 0;
  int64_t y = 0;
  int64_t z = 0;
  int32_t skip_x = 0;
  int32_t skip_y = 0;
  int32_t width = 0;
  int32_t height = 0;
  IoFlags flags;
};

// Serves the transfers of a processor.
class IoModel {
 public:
  virtual ~IoModel() = default;
  // The request exists for this call only.
  virtual void Handle(const IoRequest& request) = 0;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_IO_MODEL_H_
