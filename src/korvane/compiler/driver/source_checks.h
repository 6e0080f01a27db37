#ifndef KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_
#define KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_

#include "korvane/compiler/representation/pipeline.h"
#include "util/task/status.h"

namespace korvane::translation {

// Looks for what makes no sense in the texts of a pipeline's vISA programs,
// before any pass has touched them: operands that miss or are too many, blocks
// that don't match, loops without an end, places that no image has. The error
// names the line.
util::Status CheckSources(const Pipeline& pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_SOURCE_CHECKS_H_
