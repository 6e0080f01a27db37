#ifndef KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_
#define KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_

#include "korvane/compiler/representation/program.h"
#include "util/task/status.h"

namespace korvane::translation {

// Looks for what makes no sense in the text of a vISA program, before any pass
// has touched it: operands that miss or are too many, blocks that don't match,
// loops without an end, places that no image has. The error names the line.
util::Status CheckSource(const Program& program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_
