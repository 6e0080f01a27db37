/*
 * Provides a memory that refuses: Read() and Write() end the process with a message naming the
 * caller and the place.
 */
#include "korvane/compiler/representation/memory.h"

#include "base/check.h"
#include "base/log.h"

namespace korvane {
namespace {

class InaccessibleMemory final : public Memory {
 public:
  int64_t Read(int32_t index, int32_t x, int32_t y,
               const char* caller) override {
    LOG(FATAL) << "Trying to read from inaccessible memory, index=" << index
               << ", x=" << x << ", y=" << y << " from " << caller;
    return 0;
  }

  void Write(int32_t index, int32_t x, int32_t y, int64_t,
             const char* caller) override {
    LOG(FATAL) << "Trying to write to inaccessible memory, index=" << index
               << ", x=" << x << ", y=" << y << " from " << caller;
  }

  // IsInitialized() and IsWritable() go by this one, so they give false too.
  bool IsReadable(int32_t, int32_t, int32_t) const override { return false; }
};

}  // namespace

Memory* GetInaccessibleMemory() {
  // Made once, at the first call, and without state. Callers must not delete it.
  static InaccessibleMemory memory;
  return &memory;
}

}  // namespace korvane
