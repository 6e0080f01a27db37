#ifndef KORVANE_INTERFACES_HARDWARE_HAL_TYPES_H_
#define KORVANE_INTERFACES_HARDWARE_HAL_TYPES_H_

#include <cstdint>
#include <string>
#include <vector>

// What the hardware layer is told and answers, beside the configurations of
// line buffers and DMA channels.
namespace imx_hal {

enum DramType : int32_t { HOST_DRAM = 0, IPU_DRAM = 1 };

struct DramLocation {
  DramType dram_type = HOST_DRAM;
  int64_t address = 0;  // A pointer in host memory.
};

struct ProcessorState {
  bool enabled = false;
  bool stalled = false;
  int32_t program_counter = 0;
};

enum PerformanceMonitorBlock : int32_t {
  PERFORMANCE_MONITOR_BIF = 0,  // Bus interface.
  PERFORMANCE_MONITOR_MMU = 1,
  PERFORMANCE_MONITOR_DMA = 2,
  PERFORMANCE_MONITOR_LBP = 3,
  PERFORMANCE_MONITOR_STP = 4,
};

// When a counter goes on.
enum class PerformanceMonitorMode : int32_t {
  kDisabled = 0,
  kIncremented = 1,
  kAccumulate = 2,
  kLessThanThreshold = 3,
  kEqualToThreshold = 4,
  kGreaterThanThreshold = 5,
  kCountIncrement = 6,
};

struct PerformanceMonitorCounterConfig {
  // The events that match, or with `inv` all others.
  struct Operand {
    bool inv = false;
    int32_t sel = 0;
    int32_t match = 0;
    int32_t mask = 0;
  };

  PerformanceMonitorMode mode = PerformanceMonitorMode::kDisabled;
  std::string label;
  Operand decrement;
  Operand increment;
  int32_t threshold = 0;
};

struct PerformanceMonitorValue {
  int64_t count = 0;
  int32_t accumulator = 0;
  bool count_overflow = false;
  bool accumulator_overflow = false;
  bool accumulator_underflow = false;
};

// Where a stencil processor was whenever the hardware looked.
struct StencilProcessorPcHistogram {
  uint32_t disabled = 0;
  uint32_t running = 0;
  std::vector<uint32_t> stalled_at;  // By program counter.
};

// A camera stream on a MIPI interface. A segment is four rows of 32 words of
// 128 bits. What is not set is -1.
struct MipiStreamConfig {
  int32_t virtual_channel = -1;
  int32_t mipi_data_type = -1;       // On the link.
  int32_t processor_data_type = -1;  // In the line buffer.
  int32_t image_width = -1;
  int32_t image_height = -1;
  int32_t stripe_height = -1;
  int32_t segment_start = -1;
  int32_t segment_end = -1;
  int32_t segment_words_per_row = -1;
  int32_t segments_per_row = -1;
};

}  // namespace imx_hal

#endif  // KORVANE_INTERFACES_HARDWARE_HAL_TYPES_H_
