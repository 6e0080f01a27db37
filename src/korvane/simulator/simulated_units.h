#ifndef KORVANE_SIMULATOR_SIMULATED_UNITS_H_
#define KORVANE_SIMULATOR_SIMULATED_UNITS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "korvane/base/ipu_memory.h"
#include "korvane/interfaces/hardware/hal_types.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"

// The units of a simulated image processor. Functions that return an int return
// 0 or what errno would be.
namespace korvane {

// 16-bit values in planes.
class SimulatedImage {
 public:
  SimulatedImage() = default;
  SimulatedImage(int32_t width, int32_t height, int32_t planes);

  bool Contains(int64_t x, int64_t y, int64_t plane) const;
  // The place must be inside.
  uint16_t& At(int64_t x, int64_t y, int64_t plane);

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  int32_t planes() const { return planes_; }

 private:
  int32_t width_ = 0;
  int32_t height_ = 0;
  int32_t planes_ = 0;
  std::vector<uint16_t> values_;
};

// The lanes of one group, and which of their values.
struct SimulatedLaneGroup {
  bool registers;  // Or else their memory.
  int32_t entry;
  int32_t x, y;  // Counted in groups.
};

struct SimulatedProcessor {
  explicit SimulatedProcessor(
      const common::hardware::StencilProcessorDescription& description);

  int Start();
  int Resume();
  int Stop();
  int Reset();  // Keeps the memories.

  // As long as it may be, in place of all instructions.
  int SetProgram(const void* data, size_t size);
  // Instructions, constants and data.
  int WriteMemory(common::hardware::IpuMemoryType memory, size_t offset,
                  const void* data, size_t size);
  int ReadMemory(common::hardware::IpuMemoryType memory, size_t offset,
                 void* data, size_t size) const;

  int WriteLanes(const SimulatedLaneGroup& group,
                 const std::vector<uint16_t>& values);
  int ReadLanes(const SimulatedLaneGroup& group, std::vector<uint16_t>* values);
  // Gives all groups the same values, and goes on in the next entries.
  int BroadcastToLanes(int32_t entry, const std::vector<uint16_t>& values);
  void ClearHistogram();

  common::hardware::StencilProcessorDescription description;
  std::array<std::vector<uint8_t>, 3> memories;  // By IpuMemoryType.
  // What each lane has for itself, a plane for each entry. There is room for
  // the halo to the right and below.
  SimulatedImage lane_memory;
  SimulatedImage lane_registers;  // The shift registers, then the others.

  int32_t num_starts = 0;
  bool enabled = false;  // Started, and not yet at its end.
  bool stalled = false;  // Waits to be resumed.
  int32_t program_counter = 0;
  uint16_t interrupt_payload = 0;  // What it says when it stalls.

  bool has_histogram = false;
  imx_hal::StencilProcessorPcHistogram histogram;
};

// Holds whole images, however little its configuration asks for: one is written
// at once, and the next one when all readers have had it.
struct SimulatedLineBuffer {
  static constexpr int32_t kMaxConsumers = 31;

  bool CanBeFilled() const { return image.planes() > 0 && unread == 0; }
  void SetFilled() { unread = (uint64_t{1} << num_readers()) - 1; }
  // Never by a read pointer that there isn't.
  bool CanBeRead(int32_t read_pointer) const {
    return read_pointer >= 0 && read_pointer < num_readers() &&
           (unread >> read_pointer & 1) != 0;
  }
  void SetRead(int32_t read_pointer) {
    unread &= ~(uint64_t{1} << read_pointer);
  }

  int32_t num_readers() const {
    return config.num_consumers + num_chained_consumers;
  }

  common::hardware::LineBufferConfig config;
  int32_t num_chained_consumers = 0;  // Of the next one, which has no image.
  SimulatedImage image;
  uint64_t unread = 0;  // By read pointer.
};

struct SimulatedLineBufferPool {
  explicit SimulatedLineBufferPool(
      const common::hardware::LineBufferPoolDescription& description);

  int SetUpLineBuffer(int32_t lb_id,
                      const common::hardware::LineBufferConfig& config);
  int WriteMemory(size_t offset, const void* data, size_t size);
  int ReadMemory(size_t offset, void* data, size_t size) const;

  std::vector<uint8_t> memory;
  std::vector<SimulatedLineBuffer> line_buffers;
};

struct SimulatedUnits {
  explicit SimulatedUnits(const common::hardware::IpuDescription& description);

  // Processors count from 1.
  SimulatedProcessor& processor(int32_t stp_id) {
    return processors[stp_id - 1];
  }
  // Null if there is none.
  SimulatedLineBuffer* FindLineBuffer(int32_t lbp_id, int32_t lb_id);
  // Leads those who read the second line buffer of a chain to the first one,
  // and to the read pointer that they have there.
  void FollowChain(int32_t lbp_id, int32_t* lb_id, int32_t* read_pointer);

  std::vector<SimulatedProcessor> processors;
  std::vector<SimulatedLineBufferPool> pools;
  // Nobody can go on unless he finds out that he waits for himself.
  bool all_wait = false;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_UNITS_H_
