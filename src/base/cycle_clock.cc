#include "base/cycle_clock.h"

#include <cmath>

#include "absl/base/internal/cycleclock.h"
#include "base/check.h"

namespace {

// The smallest reciprocal that turns x cycles into a whole unit.
double UnitsPerCycle(int32_t x) {
  CHECK(x >= 1);
  double units = 1.0 / x;
  while (static_cast<int>(units * x) < 1) units = std::nextafter(units, 1.0);
  return units;
}

}  // namespace

// Abseil's scale depends on how a file is compiled, so that Now and Frequency
// only agree when one file calls both.
int64_t CycleClock::Now() { return absl::base_internal::CycleClock::Now(); }

double CycleClock::Frequency() {
  return absl::base_internal::CycleClock::Frequency();
}

CycleTimer::CycleTimer(double frequency)
    : cycles_per_second(frequency),
      seconds_per_cycle(1 / frequency),
      cycles_per_millisecond(static_cast<int32_t>(frequency / 1000)),
      milliseconds_per_cycle(UnitsPerCycle(cycles_per_millisecond)),
      cycles_per_microsecond(static_cast<int32_t>(frequency / 1000000)),
      microseconds_per_cycle(UnitsPerCycle(cycles_per_microsecond)) {}

const CycleTimer& CycleTimerInit() {
  static const CycleTimer timer(CycleClock::Frequency());
  return timer;
}
