/*
 * Turns an interrupt id back into the unit it belongs to. GetInterruptType compares the id with
 * where each kind of unit begins, from the highest range down. The three methods that return a
 * processor or stream call it first to refuse ids of other units, then subtract the base of their
 * range. When they refuse, the names written by the stream operator show up in the message.
 */
#include "korvane/interfaces/hardware/interrupt_description.h"

#include "base/check.h"

namespace common::hardware {

std::ostream& operator<<(std::ostream& stream, IpuInterruptType type) {
  switch (type) {
    case IpuInterruptType::DMA_CHANNEL_INTERRUPT:
      return stream << "dma_channel_interrupt";
    case IpuInterruptType::STP_INTERRUPT:
      return stream << "stp_interrupt";
    case IpuInterruptType::BIF_INTERRUPT:
      return stream << "bif_interrupt";
    case IpuInterruptType::MMU_INTERRUPT:
      return stream << "mmu_interrupt";
    case IpuInterruptType::MIPI_INPUT_INTERRUPT:
      return stream << "mipi_input_interrupt";
    case IpuInterruptType::MIPI_OUTPUT_INTERRUPT:
      return stream << "mipi_output_interrupt";
    case IpuInterruptType::UNKNOWN_INTERRUPT:
      break;
  }
  return stream << "Unknown interrupt";
}

IpuInterruptType InterruptDescription::GetInterruptType(
    int32_t interrupt_id) const {
  // The range tests below have no upper end, so without these checks an id past the last one would
  // pass for a unit of the last kind.
  CHECK_GE(interrupt_id, 0);
  CHECK_LT(interrupt_id, num_interrupts);
  // From the last unit to the first.
  if (mipi_output_interrupt_base != 0 &&
      interrupt_id >= mipi_output_interrupt_base) {
    return IpuInterruptType::MIPI_OUTPUT_INTERRUPT;
  }
  // Must come after the outputs: with bases 8 and 10, id 11 is above both and would be taken for
  // an input. A base of 0 has to be skipped, or a missing range would claim every id.
  if (mipi_input_interrupt_base != 0 &&
      interrupt_id >= mipi_input_interrupt_base) {
    return IpuInterruptType::MIPI_INPUT_INTERRUPT;
  }
  if (interrupt_id == mmu_interrupt) return IpuInterruptType::MMU_INTERRUPT;
  if (interrupt_id == bif_interrupt) return IpuInterruptType::BIF_INTERRUPT;
  // Ids above the BIF's that are neither the MMU's nor in a MIPI range.
  if (interrupt_id > bif_interrupt) return IpuInterruptType::UNKNOWN_INTERRUPT;
  return interrupt_id >= stp_interrupt_base
             ? IpuInterruptType::STP_INTERRUPT
             : IpuInterruptType::DMA_CHANNEL_INTERRUPT;
}

int32_t InterruptDescription::GetStpIdForInterrupt(int32_t interrupt_id) const {
  CHECK_EQ(IpuInterruptType::STP_INTERRUPT, GetInterruptType(interrupt_id));
  // Undoes GetInterruptForStp: with the base at 4, id 5 is processor 2.
  return interrupt_id - stp_interrupt_base + 1;
}

int32_t InterruptDescription::GetMipiInputStreamForInterrupt(
    int32_t interrupt_id) const {
  CHECK_EQ(IpuInterruptType::MIPI_INPUT_INTERRUPT,
           GetInterruptType(interrupt_id));
  return interrupt_id - mipi_input_interrupt_base;
}

int32_t InterruptDescription::GetMipiOutputStreamForInterrupt(
    int32_t interrupt_id) const {
  CHECK_EQ(IpuInterruptType::MIPI_OUTPUT_INTERRUPT,
           GetInterruptType(interrupt_id));
  return interrupt_id - mipi_output_interrupt_base;
}

}  // namespace common::hardware
