#ifndef KORVANE_COMPILER_COMMON_INTERRUPT_CONFIG_H_
#define KORVANE_COMPILER_COMMON_INTERRUPT_CONFIG_H_

#include <cstdint>
#include <vector>

#include "absl/time/time.h"
#include "korvane/interfaces/hardware/interrupt_description.h"

// A job is done when its transfers, programs and camera streams have raised
// their interrupts.
namespace imx_hal {

// An id's bit in a set. None if no set holds it.
uint64_t InterruptIdToMask(int32_t interrupt_id);

// The interrupts that a job waits for:
//
//   WaitInterrupts wait(ipu.interrupt_desc);
//   wait.AddWaitStpInterrupt(1, /*required=*/false);
//   wait.AddWaitMipiInputInterrupt(stream);
//   wait.set_initialized();
//
// Each may be added once.
class WaitInterrupts {
 public:
  struct Entry {
    int32_t interrupt_id;
    bool required;  // The wait goes on until it has fired.
    bool priority;
  };

  explicit WaitInterrupts(
      const common::hardware::InterruptDescription& description)
      : description_(description) {}

  void AddWaitInterrupt(int32_t interrupt_id, bool required, bool priority);
  void AddWaitStpInterrupt(int32_t stp_id, bool required);
  void AddWaitMipiInputInterrupt(int32_t stream);
  void AddWaitMipiOutputInterrupt(int32_t stream);

  // From then on, nothing may be added.
  void set_initialized() { initialized_ = true; }
  void set_timeout(absl::Duration timeout) { timeout_ = timeout; }

  absl::Duration timeout() const { return timeout_; }
  const std::vector<Entry>& entries() const { return entries_; }
  uint64_t interrupts_mask() const { return interrupts_mask_; }
  uint64_t required_mask() const { return required_mask_; }

 private:
  common::hardware::InterruptDescription description_;
  absl::Duration timeout_ = absl::InfiniteDuration();
  std::vector<Entry> entries_;
  bool initialized_ = false;
  uint64_t interrupts_mask_ = 0;
  uint64_t required_mask_ = 0;
};

// The interrupts that have fired. Whoever has handled one removes it.
class TriggeredInterrupts {
 public:
  struct Entry {
    int32_t interrupt_id;
    int64_t timestamp_ns;
    int32_t error;
    uint16_t payload;
  };

  explicit TriggeredInterrupts(
      const common::hardware::InterruptDescription& description)
      : description_(description) {}

  // Drivers name the ids. False, and nothing changes, if the processor has no
  // such interrupt.
  [[nodiscard]] bool AddTriggeredInterrupt(int32_t interrupt_id,
                                           int64_t timestamp_ns, int32_t error,
                                           uint16_t payload);
  // It must be there.
  void RemoveTriggeredInterrupt(int32_t interrupt_id);
  void Clear();

  bool HasInterrupt(int32_t interrupt_id) const {
    return (interrupts_mask_ & InterruptIdToMask(interrupt_id)) != 0;
  }
  bool HasAllInterrupts(uint64_t mask) const {
    return (mask & ~interrupts_mask_) == 0;
  }
  const std::vector<Entry>& interrupts() const { return interrupts_; }
  uint64_t interrupts_mask() const { return interrupts_mask_; }
  // All since the last Clear(), removed ones too.
  const std::vector<Entry>& current_interrupts() const {
    return current_interrupts_;
  }

  void set_wait_time(absl::Duration wait_time) { wait_time_ = wait_time; }
  absl::Duration wait_time() const { return wait_time_; }

  void LogTriggeredInterrupts() const;

 private:
  common::hardware::InterruptDescription description_;
  absl::Duration wait_time_;
  std::vector<Entry> interrupts_;
  std::vector<Entry> current_interrupts_;
  uint64_t interrupts_mask_ = 0;
};

}  // namespace imx_hal

#endif  // KORVANE_COMPILER_COMMON_INTERRUPT_CONFIG_H_
