#ifndef KORVANE_COMPILER_TESTING_RANDOM_COMPUTATIONS_H_
#define KORVANE_COMPILER_TESTING_RANDOM_COMPUTATIONS_H_

#include "korvane/compiler/testing/random_stage.h"

namespace korvane {

// Makes something new of what the stage has: by an instruction, a table, a
// memory, floats, a loop or a branch. There must be a value.
void WriteComputation(RandomStage* stage);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_RANDOM_COMPUTATIONS_H_
