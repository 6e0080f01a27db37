/*
 * Checks edge cases of the header at compile time and adds nothing to the running program.
 */
#include "korvane/base/wrapping_math.h"

namespace base {

static_assert(WrappingNegate(INT64_MIN) == INT64_MIN);
static_assert(ShiftLeft(3, 63) == INT64_MIN && ShiftLeft(3, 64) == 0);
static_assert(ShiftRight(-5, 64) == -1 && ShiftRight(5, 64) == 0);
static_assert(LowBits(-1, 8) == 255 && LowBits(-1, 64) == -1);

}  // namespace base
