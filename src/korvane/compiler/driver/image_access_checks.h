#ifndef KORVANE_COMPILER_DRIVER_IMAGE_ACCESS_CHECKS_H_
#define KORVANE_COMPILER_DRIVER_IMAGE_ACCESS_CHECKS_H_

#include "korvane/compiler/representation/instruction.h"
#include "util/task/status.h"

namespace korvane::translation {

// What the place of an input, output or aadd can get wrong: columns, rows,
// ratios and components that no stage can reach.
util::Status CheckImageAccess(const Instruction& access);

// A stage accesses an image at a single ratio of elements to positions, and
// loads its blocks once, mirrored or not: as in its first access.
util::Status CheckSameGrid(const Instruction& first, const Instruction& access);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_IMAGE_ACCESS_CHECKS_H_
