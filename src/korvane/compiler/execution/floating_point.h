#ifndef KORVANE_COMPILER_EXECUTION_FLOATING_POINT_H_
#define KORVANE_COMPILER_EXECUTION_FLOATING_POINT_H_

#include <cstdint>

#include "korvane/compiler/execution/execution.h"

// Instructions on floating-point numbers. Their width decides: 32 bits are a
// float, 16 a half as in half_arithmetic.h.
namespace korvane {

// The result of an arithmetic instruction such as mulfp.
int64_t ComputeFloatingPoint(const Execution& execution, int64_t a, int64_t b,
                             int64_t c);
// The sum as a register of this width holds it.
int64_t AddFloatingPoint(const Execution& execution, int64_t a, int64_t b);

void ExecuteIntegerToFloat(const Execution& execution);
void ExecuteFloatToInteger(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_FLOATING_POINT_H_
