#ifndef KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_ORDER_H_
#define KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_ORDER_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// When a translated program begins and ends to read and write each buffer, at
// one place of its image: as its transfers say. Whoever simulates a pipeline
// finds out from it how many lines the buffers must hold. Keep it with
// Program::set_buffer_accesses().
BufferAccessLists FindBufferAccesses(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_ORDER_H_
