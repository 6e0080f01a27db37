#ifndef BASE_CYCLE_CLOCK_H_
#define BASE_CYCLE_CLOCK_H_

#include <cstdint>

// The processor's cycle counter, the cheapest clock there is. It runs at a
// steady rate and never goes back:
//
//   const CycleTimer& timer = CycleTimerInit();
//   const int64_t start = CycleClock::Now();
//   ...
//   double ms = (CycleClock::Now() - start) * timer.milliseconds_per_cycle;
//
// Any thread may read it.
struct CycleClock {
  static int64_t Now();
  static double Frequency();  // Cycles per second.
};

// Conversions. `cycles_per_millisecond` cycles make at least one whole
// millisecond again, in spite of rounding; so do microseconds.
struct CycleTimer {
  explicit CycleTimer(double cycles_per_second);

  double cycles_per_second;
  double seconds_per_cycle;
  int32_t cycles_per_millisecond;
  double milliseconds_per_cycle;
  int32_t cycles_per_microsecond;
  double microseconds_per_cycle;
};

// The conversions of CycleClock, measured at the first call.
const CycleTimer& CycleTimerInit();

#endif  // BASE_CYCLE_CLOCK_H_
