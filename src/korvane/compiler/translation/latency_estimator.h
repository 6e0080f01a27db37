#ifndef KORVANE_COMPILER_TRANSLATION_LATENCY_ESTIMATOR_H_
#define KORVANE_COMPILER_TRANSLATION_LATENCY_ESTIMATOR_H_

#include <cstdint>
#include <functional>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Guesses how many cycles pass until the data of a transfer can be used. A
// stall costs what the transfer costs that it waits for.
class LatencyEstimator {
 public:
  virtual ~LatencyEstimator() = default;

  // For line buffer accesses and stalls.
  virtual int32_t Latency(const Instruction* instruction) = 0;
};

// Looks at the instruction alone: a start-up time, and one cycle for each 4 x 4
// elements that have to travel.
class StaticLatencyEstimator : public LatencyEstimator {
 public:
  explicit StaticLatencyEstimator(
      const common::hardware::StencilProcessorDescription& processor)
      : processor_(processor) {}

  int32_t Latency(const Instruction* instruction) override;

 private:
  int64_t TransferTime(const Instruction* transfer) const;

  const common::hardware::StencilProcessorDescription processor_;
};

// Also lets a transfer wait until earlier ones have left its channel. Asking
// takes the channel: ask once for each transfer.
class StatefulLatencyEstimator final : public StaticLatencyEstimator {
 public:
  // The clock tells the current cycle.
  StatefulLatencyEstimator(
      const common::hardware::StencilProcessorDescription& processor,
      std::function<int32_t()> clock)
      : StaticLatencyEstimator(processor), clock_(std::move(clock)) {}

  int32_t Latency(const Instruction* instruction) override;

 private:
  const std::function<int32_t()> clock_;
  // When the channel for transfers with and without data inputs is free again.
  int32_t busy_until_[2] = {};
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LATENCY_ESTIMATOR_H_
