#ifndef KORVANE_COMPILER_TRANSLATION_CODE_VECTORIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_CODE_VECTORIZATION_H_

#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Lets each lane compute for a sheet of its own what code without blocks has
// computed once for all lanes: lane (x, y) does the work for the sheet in
// column x and row y. The instructions stand in one program, in this order.
// Fails for those that would mean something else then.
util::Status VectorizeScalarCode(
    const common::hardware::StencilProcessorDescription& processor,
    const std::vector<Instruction*>& instructions);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_CODE_VECTORIZATION_H_
