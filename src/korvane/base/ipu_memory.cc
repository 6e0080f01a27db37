/*
 * Gives word sizes, equality and printed names for the identifiers of nodes and their memories.
 * The operators build on each other: a location compares its memory, which compares its node, and
 * printing a memory prints its node first.
 */
#include "korvane/base/ipu_memory.h"

namespace common::hardware {
namespace {

// Both tables are indexed by the number of the type, so their order must follow the enumerators.
constexpr const char* kNodeNames[] = {"dma", "stp", "lbp"};
constexpr const char* kMemoryNames[] = {"stp_inst",
                                        "stp_const",
                                        "stp_scalar",
                                        "stp_vector_memory",
                                        "stp_sheet",
                                        "stp_spill",
                                        "stp_vector_register",
                                        "stp_shift",
                                        "stp_temp",
                                        "stp_vector_broadcast",
                                        "lbp_mem"};

// Nothing for numbers without a name.
template <int32_t N>
const char* NameOf(const char* const (&names)[N], int32_t number) {
  // N comes from the array itself, so the bound follows when a name is added.
  return number >= 0 && number < N ? names[number] : "";
}

}  // namespace

int32_t MemoryWordSizeInBytes(IpuMemoryType type) {
  // Every type but instruction memory counts as 2 bytes, even a number without a name.
  return type == STP_INSTRUCTION_MEMORY ? 1 : 2;
}

bool operator==(const IpuNodeIdentifier& a, const IpuNodeIdentifier& b) {
  return a.type == b.type && a.id == b.id;
}

bool operator==(const IpuMemoryIdentifier& a, const IpuMemoryIdentifier& b) {
  return a.node == b.node && a.type == b.type;
}

bool operator==(const IpuMemoryLocation& a, const IpuMemoryLocation& b) {
  return a.memory_identifier == b.memory_identifier && a.offset == b.offset;
}

std::ostream& operator<<(std::ostream& stream, const IpuNodeIdentifier& node) {
  // Type 1 with id 2 prints as "stp2"; without a name only the id appears.
  return stream << NameOf(kNodeNames, node.type) << node.id;
}

std::ostream& operator<<(std::ostream& stream,
                         const IpuMemoryIdentifier& memory) {
  return stream << memory.node << "[" << NameOf(kMemoryNames, memory.type)
                << "]";
}

}  // namespace common::hardware
