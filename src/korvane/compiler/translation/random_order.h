#ifndef KORVANE_COMPILER_TRANSLATION_RANDOM_ORDER_H_
#define KORVANE_COMPILER_TRANSLATION_RANDOM_ORDER_H_

#include <cstdint>

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// For tests: any order of the instructions that their dependencies allow. It
// differs from seed to seed.
void ShuffleInstructions(Program* program, uint32_t seed);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_RANDOM_ORDER_H_
