#ifndef KORVANE_INTERFACES_HARDWARE_INTERRUPT_DESCRIPTION_H_
#define KORVANE_INTERFACES_HARDWARE_INTERRUPT_DESCRIPTION_H_

#include <cstdint>
#include <ostream>

namespace common::hardware {

enum class IpuInterruptType : int32_t {
  UNKNOWN_INTERRUPT = 0,
  DMA_CHANNEL_INTERRUPT = 1,
  STP_INTERRUPT = 2,
  BIF_INTERRUPT = 3,  // Bus interface.
  MMU_INTERRUPT = 4,
  MIPI_INPUT_INTERRUPT = 5,
  MIPI_OUTPUT_INTERRUPT = 6,
};

// "stp_interrupt"; "Unknown interrupt" for other numbers.
std::ostream& operator<<(std::ostream& stream, IpuInterruptType type);

// Sets of interrupts are masks with a bit for each id.
constexpr int32_t kMaxInterrupts = 64;

// The numbers of an image processor's interrupts: its units in the order of the
// types, from 0 on without gaps. Ids handed in must be among them; those that a
// driver names are looked at first (Contains).
struct InterruptDescription {
  bool Contains(int32_t interrupt_id) const {
    return 0 <= interrupt_id && interrupt_id < num_interrupts;
  }
  IpuInterruptType GetInterruptType(int32_t interrupt_id) const;

  int32_t GetInterruptForDmaChannel(int32_t channel) const {
    return dma_interrupt_base + channel;
  }
  // Stencil processors count from 1.
  int32_t GetInterruptForStp(int32_t stp_id) const {
    return stp_interrupt_base + stp_id - 1;
  }
  int32_t GetInterruptForMipiInputStream(int32_t stream) const {
    return mipi_input_interrupt_base + stream;
  }
  int32_t GetInterruptForMipiOutputStream(int32_t stream) const {
    return mipi_output_interrupt_base + stream;
  }

  // The interrupt must be one of such a unit.
  int32_t GetStpIdForInterrupt(int32_t interrupt_id) const;
  int32_t GetMipiInputStreamForInterrupt(int32_t interrupt_id) const;
  int32_t GetMipiOutputStreamForInterrupt(int32_t interrupt_id) const;

  int32_t num_interrupts = 0;
  int32_t dma_interrupt_base = 0;
  int32_t stp_interrupt_base = 0;
  int32_t bif_interrupt = 0;
  int32_t mmu_interrupt = 0;
  int32_t mipi_input_interrupt_base = 0;   // 0 without such streams.
  int32_t mipi_output_interrupt_base = 0;  // The same.
};

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_INTERRUPT_DESCRIPTION_H_
