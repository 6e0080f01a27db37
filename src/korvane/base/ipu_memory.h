#ifndef KORVANE_BASE_IPU_MEMORY_H_
#define KORVANE_BASE_IPU_MEMORY_H_

#include <cstdint>
#include <ostream>

// Names for the places inside an image processor that hold data. The numbers
// are stored with compiled applications and sent to drivers.
namespace common::hardware {

enum IpuNodeType : int32_t {
  DMA_NODE = 0,
  STP_NODE = 1,  // Stencil processor, computes.
  LBP_NODE = 2,  // Line-buffer pool, passes images on.
};

struct IpuNodeIdentifier {
  IpuNodeType type = DMA_NODE;
  int32_t id = 0;
};

enum IpuMemoryType : int32_t {
  STP_INSTRUCTION_MEMORY = 0,
  STP_SCALAR_CONSTANT_MEMORY = 1,
  STP_SCALAR_DATA_MEMORY = 2,
  STP_VECTOR_MEMORY = 3,
  STP_SHEET_MEMORY = 4,
  STP_SPILL_MEMORY = 5,
  STP_VECTOR_REGISTER = 6,
  STP_SHIFT_REGISTER = 7,
  STP_TEMP_REGISTER = 8,
  STP_VECTOR_BROADCAST_MEMORY = 9,
  LBP_MEMORY = 10,
};

struct IpuMemoryIdentifier {
  IpuNodeIdentifier node;
  IpuMemoryType type = STP_INSTRUCTION_MEMORY;
};

struct IpuMemoryLocation {
  IpuMemoryIdentifier memory_identifier;
  int32_t offset = 0;  // In bytes.
};

// The size of the memory's smallest addressable element.
int32_t MemoryWordSizeInBytes(IpuMemoryType type);

bool operator==(const IpuNodeIdentifier& a, const IpuNodeIdentifier& b);
bool operator==(const IpuMemoryIdentifier& a, const IpuMemoryIdentifier& b);
bool operator==(const IpuMemoryLocation& a, const IpuMemoryLocation& b);
inline bool operator!=(const IpuMemoryLocation& a, const IpuMemoryLocation& b) {
  return !(a == b);
}

// Stencil processor 3 is "stp3", its vector memory "stp3[stp_vector_memory]".
std::ostream& operator<<(std::ostream& stream, const IpuNodeIdentifier& node);
std::ostream& operator<<(std::ostream& stream,
                         const IpuMemoryIdentifier& memory);

}  // namespace common::hardware

#endif  // KORVANE_BASE_IPU_MEMORY_H_
