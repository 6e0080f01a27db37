#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_USE_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_USE_H_

#include <cstdint>
#include <set>
#include <vector>

#include "korvane/compiler/representation/instruction.h"

namespace korvane::translation {

// The program's buffers that an instruction may read or write. Empty for what
// names none, such as a load from an address.
std::vector<int64_t> GetAccessedBuffers(const Instruction* instruction);

// What some instructions do that others may notice. Those whose uses conflict
// must keep their order.
class BufferUse {
 public:
  BufferUse() = default;
  // Of all instructions from the first to the last one.
  BufferUse(const Instruction* first, const Instruction* last);

  void Add(const Instruction* instruction);
  bool HasWrites() const { return !writes_.empty(); }
  bool ConflictsWith(const BufferUse& other) const;

 private:
  // Stand for the printed text, and for memory without a name.
  static constexpr int64_t kText = -1;
  static constexpr int64_t kMemory = -2;

  std::set<int64_t> reads_;
  std::set<int64_t> writes_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_USE_H_
