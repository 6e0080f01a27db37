/*
 * Holds the state of the simulated processors and line buffer pools, and changes it with range
 * checks that mostly answer EINVAL; no instruction is executed here. A processor has byte memories
 * for instructions, constants and data, and planes of 16-bit values for its lanes, which are
 * reached a group at a time. A line buffer has to be set up before it can take an image. The two
 * buffers of a chain share the image and the unread bits of the even one, so SetUpLineBuffer()
 * counts the readers of both there and FollowChain() leads the odd one's readers to it.
 */
#include "korvane/simulator/simulated_units.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "korvane/compiler/representation/isa_enums.h"

namespace korvane {
namespace {

using common::hardware::IpuDescription;
using common::hardware::IpuMemoryType;
using common::hardware::LineBufferConfig;
using common::hardware::LineBufferPoolDescription;
using common::hardware::StencilProcessorDescription;

// At two bytes for each value, this limits the image of one line buffer to 512 MiB.
constexpr int64_t kMaxImageValues = int64_t{1} << 28;

SimulatedImage MakeLanes(const StencilProcessorDescription& stp,
                         int32_t entries) {
  return {stp.GetSheetWidth(/*has_halo=*/true),
          stp.GetSheetHeight(/*has_halo=*/true), entries};
}

int Write(std::vector<uint8_t>* memory, size_t offset, const void* data,
          size_t size) {
  // The offset is compared first because the subtraction is unsigned: with offset 10 in a memory
  // of 8 bytes, 8 - 10 would wrap to a huge number and let the copy through.
  if (offset > memory->size() || size > memory->size() - offset) return EINVAL;
  std::memcpy(memory->data() + offset, data, size);
  return 0;
}

int Read(const std::vector<uint8_t>& memory, size_t offset, void* data,
         size_t size) {
  if (offset > memory.size() || size > memory.size() - offset) return EINVAL;
  std::memcpy(data, memory.data() + offset, size);
  return 0;
}

// Calls visit(&lane, index) for the lanes of a group, row by row.
template <typename Visit>
int ForEachLane(SimulatedProcessor* processor, const SimulatedLaneGroup& group,
                const Visit& visit) {
  SimulatedImage& lanes =
      group.registers ? processor->lane_registers : processor->lane_memory;
  const int32_t width = processor->description.lane_group_width;
  const int32_t height = processor->description.lane_group_height;
  const int64_t left = int64_t{group.x} * width;
  const int64_t top = int64_t{group.y} * height;
  // A group is a rectangle, so if two opposite corners are inside, all of it is. This comes before
  // the first visit, so a group that is partly outside changes nothing.
  if (!lanes.Contains(left, top, group.entry) ||
      !lanes.Contains(left + width - 1, top + height - 1, group.entry)) {
    return EINVAL;
  }
  // In groups 4 lanes wide, index 6 is the lane in column 2 of row 1.
  for (int32_t i = 0; i < width * height; ++i) {
    visit(&lanes.At(left + i % width, top + i / width, group.entry), i);
  }
  return 0;
}

}  // namespace

SimulatedImage::SimulatedImage(int32_t width, int32_t height, int32_t planes)
    : width_(width),
      height_(height),
      planes_(planes),
      values_(static_cast<size_t>(width) * height * planes) {}

bool SimulatedImage::Contains(int64_t x, int64_t y, int64_t plane) const {
  return 0 <= x && x < width_ && 0 <= y && y < height_ && 0 <= plane &&
         plane < planes_;
}

uint16_t& SimulatedImage::At(int64_t x, int64_t y, int64_t plane) {
  // Planes follow each other, each stored row by row. With width 4 and height 3, (1, 2) in plane 1
  // is value (1 * 3 + 2) * 4 + 1 = 21.
  return values_[static_cast<size_t>((plane * height_ + y) * width_ + x)];
}

SimulatedProcessor::SimulatedProcessor(const StencilProcessorDescription& stp)
    : description(stp),
      lane_memory(MakeLanes(stp, stp.private_memory_entries)),
      lane_registers(
          MakeLanes(stp, stp.number_of_register[OPERAND_REGISTER_Shift] +
                             stp.number_of_register[OPERAND_REGISTER_Temp])) {
  // These memories count in bytes: 4 for each instruction word, 2 for each scalar.
  memories[common::hardware::STP_INSTRUCTION_MEMORY].resize(
      size_t{4} * stp.instruction_width_in_words *
      stp.instruction_memory_entries);
  memories[common::hardware::STP_SCALAR_CONSTANT_MEMORY].resize(
      size_t{2} * stp.const_memory_entries);
  memories[common::hardware::STP_SCALAR_DATA_MEMORY].resize(
      size_t{2} * stp.scalar_memory_entries);
  ClearHistogram();
}

int SimulatedProcessor::Start() {
  // A stalled processor is still enabled, so it has to be resumed or stopped before it can start
  // again.
  if (enabled) return EBUSY;
  ++num_starts;
  enabled = true;
  stalled = false;
  program_counter = 0;
  return 0;
}

int SimulatedProcessor::Resume() {
  if (!enabled || !stalled) return EINVAL;
  stalled = false;
  return 0;
}

int SimulatedProcessor::Stop() {
  // The program counter stays where it was, so it can still be read after a stop; Start() and
  // Reset() set it to 0.
  enabled = false;
  stalled = false;
  return 0;
}

int SimulatedProcessor::Reset() {
  program_counter = 0;
  return Stop();
}

int SimulatedProcessor::SetProgram(const void* data, size_t size) {
  std::vector<uint8_t>& instructions =
      memories[common::hardware::STP_INSTRUCTION_MEMORY];
  // The memory grows for a long program but never shrinks. Zeros replace everything first, so that
  // nothing of a longer predecessor remains behind a short program.
  instructions.assign(std::max(size, instructions.size()), 0);
  std::memcpy(instructions.data(), data, size);
  return 0;
}

int SimulatedProcessor::WriteMemory(IpuMemoryType memory, size_t offset,
                                    const void* data, size_t size) {
  return Write(&memories.at(memory), offset, data, size);
}

int SimulatedProcessor::ReadMemory(IpuMemoryType memory, size_t offset,
                                   void* data, size_t size) const {
  return Read(memories.at(memory), offset, data, size);
}

int SimulatedProcessor::WriteLanes(const SimulatedLaneGroup& group,
                                   const std::vector<uint16_t>& values) {
  // The visitor below indexes values without a check, so there must be one for each lane.
  if (values.size() != static_cast<size_t>(description.lane_group_size())) {
    return EINVAL;
  }
  return ForEachLane(
      this, group, [&values](uint16_t* lane, int32_t i) { *lane = values[i]; });
}

int SimulatedProcessor::ReadLanes(const SimulatedLaneGroup& group,
                                  std::vector<uint16_t>* values) {
  values->resize(description.lane_group_size());
  return ForEachLane(this, group, [values](const uint16_t* lane, int32_t i) {
    (*values)[i] = *lane;
  });
}

int SimulatedProcessor::BroadcastToLanes(int32_t entry,
                                         const std::vector<uint16_t>& values) {
  const size_t group_size = description.lane_group_size();
  // Each round fills one entry in all groups. With groups of 16 lanes, 20 values put 16 into the
  // first entry, and the other 4, followed by 12 zeros, into the next.
  for (size_t begin = 0; begin < values.size(); begin += group_size, ++entry) {
    std::vector<uint16_t> part(
        values.begin() + begin,
        values.begin() + std::min(begin + group_size, values.size()));
    part.resize(group_size);
    const int32_t columns =
        description.simd_width / description.lane_group_width;
    const int32_t rows =
        description.simd_height / description.lane_group_height;
    // Counts only the groups of the array itself, so the lanes of the halo keep their values.
    for (int32_t i = 0; i < columns * rows; ++i) {
      const int error =
          WriteLanes({false, entry, i % columns, i / columns}, part);
      if (error != 0) return error;
    }
  }
  return 0;
}

void SimulatedProcessor::ClearHistogram() {
  // This also empties stalled_at, which therefore needs its counter for each instruction again.
  histogram = {};
  histogram.stalled_at.resize(description.instruction_memory_entries);
}

SimulatedLineBufferPool::SimulatedLineBufferPool(
    const LineBufferPoolDescription& pool)
    : memory(size_t{1024} * pool.size_kbytes),
      line_buffers(pool.max_num_line_buffers) {}

int SimulatedLineBufferPool::SetUpLineBuffer(int32_t lb_id,
                                             const LineBufferConfig& config) {
  // With at most 31 consumers each, two chained buffers have at most 62 readers, so their bits fit
  // into the 64 of unread.
  if (lb_id < 0 || static_cast<size_t>(lb_id) >= line_buffers.size() ||
      config.num_consumers > SimulatedLineBuffer::kMaxConsumers) {
    return EINVAL;
  }
  if (int64_t{config.image_width} * config.image_height *
          config.num_components >
      kMaxImageValues) {
    return ENOMEM;
  }
  // Leaves unread at 0, so the new image can be filled at once, and whatever the old one still
  // held is dropped.
  line_buffers[lb_id] = {config,
                         /*num_chained_consumers=*/0,
                         SimulatedImage(config.image_width, config.image_height,
                                        config.num_components)};
  // Either may come first.
  SimulatedLineBuffer& first = line_buffers[lb_id / 2 * 2];
  // Runs for either buffer of the pair, as the count is only right once both are configured. If
  // the second is set up first, the first finds its consumers here; otherwise the second adds them
  // later.
  if (first.config.enable_chaining) {
    first.num_chained_consumers = (&first + 1)->config.num_consumers;
  }
  return 0;
}

// These bytes are separate from the images of the line buffers, so writing here doesn't change
// what consumers read.
int SimulatedLineBufferPool::WriteMemory(size_t offset, const void* data,
                                         size_t size) {
  return Write(&memory, offset, data, size);
}

int SimulatedLineBufferPool::ReadMemory(size_t offset, void* data,
                                        size_t size) const {
  return Read(memory, offset, data, size);
}

SimulatedUnits::SimulatedUnits(const IpuDescription& ipu)
    : processors(ipu.num_stencil_processors, SimulatedProcessor(ipu.stp_desc)),
      pools(ipu.num_line_buffer_pools, SimulatedLineBufferPool(ipu.lbp_desc)) {}

SimulatedLineBuffer* SimulatedUnits::FindLineBuffer(int32_t lbp_id,
                                                    int32_t lb_id) {
  if (lbp_id < 0 || static_cast<size_t>(lbp_id) >= pools.size()) return nullptr;
  auto& line_buffers = pools[lbp_id].line_buffers;
  if (lb_id < 0 || static_cast<size_t>(lb_id) >= line_buffers.size()) {
    return nullptr;
  }
  return &line_buffers[lb_id];
}

// The first buffer's own consumers have the lower read pointers. If it has 2, read pointer 1 of
// buffer 5 becomes read pointer 3 of buffer 4. Even buffers and those without a chain are left
// alone.
void SimulatedUnits::FollowChain(int32_t lbp_id, int32_t* lb_id,
                                 int32_t* read_pointer) {
  if (*lb_id % 2 == 0) return;
  const SimulatedLineBuffer* const first = FindLineBuffer(lbp_id, *lb_id - 1);
  if (first == nullptr || !first->config.enable_chaining) return;
  *lb_id -= 1;
  *read_pointer += first->config.num_consumers;
}

}  // namespace korvane
