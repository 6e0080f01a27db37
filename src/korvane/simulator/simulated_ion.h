#ifndef KORVANE_SIMULATOR_SIMULATED_ION_H_
#define KORVANE_SIMULATOR_SIMULATED_ION_H_

#include <cstdint>
#include <map>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "platform/simulated_device_node.h"

namespace korvane {

// The kernel's allocator of shared memory, behind "/dev/ion", for tests. Its
// buffers are files in memory, which can be mapped. Any thread may call.
//
// A process takes all its descriptors for the same interface, so a test has one
// kind.
class SimulatedIon {
 public:
  explicit SimulatedIon(bool is_legacy);
  // One of the newer kind for the rest of the process. The host API never
  // closes what it has opened.
  static SimulatedIon& GetInstance();

  // Makes a request fail until told otherwise; 0 lets it work again.
  void Fail(uint32_t request, int error);
  // More than this many bytes at once cannot be had.
  void SetLimit(uint64_t bytes);

  // Of older kernels: what nobody has freed.
  int CountHandles() const;
  int CountFlushes() const;

 private:
  class File;

  const bool is_legacy_;
  mutable absl::Mutex mutex_;
  std::map<uint32_t, int> errors_ ABSL_GUARDED_BY(mutex_);  // By request.
  uint64_t limit_ ABSL_GUARDED_BY(mutex_) = uint64_t{1} << 30;
  std::map<int32_t, int> handles_
      ABSL_GUARDED_BY(mutex_);  // Their descriptors.
  int32_t next_handle_ ABSL_GUARDED_BY(mutex_) = 1;
  int flushes_ ABSL_GUARDED_BY(mutex_) = 0;
  const platform::SimulatedDeviceNode node_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_ION_H_
