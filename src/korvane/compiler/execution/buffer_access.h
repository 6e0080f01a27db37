#ifndef KORVANE_COMPILER_EXECUTION_BUFFER_ACCESS_H_
#define KORVANE_COMPILER_EXECUTION_BUFFER_ACCESS_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/representation/program_buffer.h"

// Loads and stores in the buffers that a program declares. Each has a place of
// its own in the memory for its type.
//
// Images are addressed relative to where the processor stands: at x = 8 and a
// scale of 2, lane 0 reads element 0, which is number 16 of the picture.
namespace korvane {

// The buffer that input 0 names by its place in the program's table. Null if
// there is none.
const ProgramBuffer* FindBuffer(const Execution& execution);

// load, ldc, lut and input. Nothing if the buffer has no value there.
std::optional<int64_t> ReadBuffer(const Execution& execution);
// store, daadd, aadd and output.
void WriteBuffer(const Execution& execution, int64_t value);

// Where a program's buffer lies: from its first component, entry or word on.
struct BufferPlace {
  DataMemory memory;
  int64_t first;
  int64_t size;  // Space for as many, whatever the buffer declares.
};
BufferPlace PlaceOf(const Program& program, const ProgramBuffer& buffer);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_BUFFER_ACCESS_H_
