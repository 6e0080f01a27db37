#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_CARRIED_HALVES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_CARRIED_HALVES_H_

#include "absl/functional/function_ref.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Lets values of 32 bits that become two registers cross the ends of blocks in
// halves.
//
//   endif null, null, t3 <- handle0, null, t2;
//
// becomes
//
//   unpack t4, t5 <- t2;
//   endif null, null, t6, t7 <- handle0, null, t4, t5;
//   pack t3 <- t6, t7;
//
// Values that keep their name inside a block are not imported any more: import
// their halves instead.
void CarryHalvesThroughBlocks(
    Program* program, absl::FunctionRef<bool(const Operand* value)> has_halves);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_UTIL_CARRIED_HALVES_H_
