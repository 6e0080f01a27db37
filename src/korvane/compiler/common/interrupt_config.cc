/*
 * Keeps two sets of interrupt ids, those a job waits for and those that have fired, each as a list
 * of entries beside a 64-bit mask. The waiting side turns processors and streams into ids and
 * passes them all through one checked insertion. The fired side accepts or refuses what is
 * reported to it. Its list and mask must be updated together, since queries for an id read only
 * the mask.
 */
#include "korvane/compiler/common/interrupt_config.h"

#include <algorithm>

#include "base/check.h"
#include "base/log.h"
#include "base/text_stream.h"

namespace imx_hal {

using common::hardware::IpuInterruptType;

uint64_t InterruptIdToMask(int32_t interrupt_id) {
  // C++ leaves a shift by a negative count, or by 64 and more, undefined, so the range is tested
  // first. Id 3 gives 8.
  return interrupt_id >= 0 && interrupt_id < common::hardware::kMaxInterrupts
             ? uint64_t{1} << interrupt_id
             : 0;
}

void WaitInterrupts::AddWaitInterrupt(int32_t interrupt_id, bool required,
                                      bool priority) {
  CHECK(!initialized_);
  CHECK(description_.Contains(interrupt_id)) << interrupt_id;
  const uint64_t mask = InterruptIdToMask(interrupt_id);
  // A repeat would put a second entry in the list for a single bit in the mask, so it stops the
  // program before anything is stored.
  CHECK((interrupts_mask_ & mask) == 0)
      << "AddWaitInterrupt called for already added interrupt id: "
      << interrupt_id;
  entries_.push_back({interrupt_id, required, priority});
  interrupts_mask_ |= mask;
  if (required) required_mask_ |= mask;
}

void WaitInterrupts::AddWaitStpInterrupt(int32_t stp_id, bool required) {
  AddWaitInterrupt(description_.GetInterruptForStp(stp_id), required,
                   /*priority=*/true);
}

void WaitInterrupts::AddWaitMipiInputInterrupt(int32_t stream) {
  AddWaitInterrupt(description_.GetInterruptForMipiInputStream(stream),
                   /*required=*/true, /*priority=*/true);
}

void WaitInterrupts::AddWaitMipiOutputInterrupt(int32_t stream) {
  AddWaitInterrupt(description_.GetInterruptForMipiOutputStream(stream),
                   /*required=*/true, /*priority=*/false);
}

bool TriggeredInterrupts::AddTriggeredInterrupt(int32_t interrupt_id,
                                                int64_t timestamp_ns,
                                                int32_t error,
                                                uint16_t payload) {
  if (!description_.Contains(interrupt_id)) {
    LOG(ERROR) << "Interrupt " << interrupt_id << " of "
               << description_.num_interrupts << " has fired";
    return false;
  }
  interrupts_.push_back({interrupt_id, timestamp_ns, error, payload});
  // This copy outlives removal. An id that fires twice gets two entries in both lists but one bit.
  current_interrupts_.push_back(interrupts_.back());
  interrupts_mask_ |= InterruptIdToMask(interrupt_id);
  return true;
}

void TriggeredInterrupts::RemoveTriggeredInterrupt(int32_t interrupt_id) {
  CHECK(HasInterrupt(interrupt_id)) << interrupt_id;
  // Takes out every entry of the id, not just the first, so that the bit cleared below agrees with
  // the list.
  interrupts_.erase(std::remove_if(interrupts_.begin(), interrupts_.end(),
                                   [interrupt_id](const Entry& entry) {
                                     return entry.interrupt_id == interrupt_id;
                                   }),
                    interrupts_.end());
  interrupts_mask_ &= ~InterruptIdToMask(interrupt_id);
}

void TriggeredInterrupts::Clear() {
  interrupts_.clear();
  current_interrupts_.clear();
  interrupts_mask_ = 0;
  wait_time_ = absl::ZeroDuration();
}

void TriggeredInterrupts::LogTriggeredInterrupts() const {
  // Two passes over the list put the stencil processors last, while entries keep their order of
  // arrival within each pass.
  for (const bool from_stp : {false, true}) {
    for (const Entry& entry : interrupts_) {
      const int32_t id = entry.interrupt_id;
      const IpuInterruptType type = description_.GetInterruptType(id);
      if ((type == IpuInterruptType::STP_INTERRUPT) != from_stp) continue;
      base::TextStream source;
      if (from_stp) {
        source << "STP Id: " << description_.GetStpIdForInterrupt(id)
               << " (Interrupt Id: " << id << ")";
      } else {
        source << "Interrupt Id: " << id;
      }
      LOG(INFO) << source.str() << " Timestamp (ns): " << entry.timestamp_ns
                << " Error: " << entry.error << " Payload: " << entry.payload;
    }
  }
}

}  // namespace imx_hal
