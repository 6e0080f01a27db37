#ifndef KORVANE_COMPILER_REPRESENTATION_MEMORY_H_
#define KORVANE_COMPILER_REPRESENTATION_MEMORY_H_

#include <cstdint>

namespace korvane {

// A register file or a data memory of a simulated processor. A value is found
// by its index and the lane that it belongs to; what exists once for all lanes
// has x = y = 0. The caller's name appears in the message when an access is
// refused.
class Memory {
 public:
  virtual ~Memory() = default;

  virtual int64_t Read(int32_t index, int32_t x, int32_t y,
                       const char* caller) = 0;
  virtual void Write(int32_t index, int32_t x, int32_t y, int64_t value,
                     const char* caller) = 0;

  virtual bool IsReadable(int32_t index, int32_t x, int32_t y) const = 0;
  // Whether somebody has written there.
  virtual bool IsInitialized(int32_t index, int32_t x, int32_t y) const {
    return IsReadable(index, x, y);
  }
  virtual bool IsWritable(int32_t index, int32_t x, int32_t y) const {
    return IsReadable(index, x, y);
  }
};

// The memory of processors that have none: reads and writes end the process.
// Threads may share it.
Memory* GetInaccessibleMemory();

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_MEMORY_H_
