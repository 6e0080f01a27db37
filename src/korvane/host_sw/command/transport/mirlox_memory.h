#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_MEMORY_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_MEMORY_H_

#include <cstdint>
#include <map>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/host_sw/command/transport/mirlox_driver_interface.h"

namespace ipu {

// Buffers in the memory of a Mirlox chip, which its image processor knows by
// their handles. Functions return 0 or a negative errno. Any thread may call.
class MirloxMemory {
 public:
  MirloxMemory() = default;
  ~MirloxMemory();
  MirloxMemory(const MirloxMemory&) = delete;
  MirloxMemory& operator=(const MirloxMemory&) = delete;

  // First of all. The descriptor of the image processor's driver must stay
  // open.
  int Open(int ipu_fd);

  int Allocate(uint32_t size, int32_t* handle);
  int Free(int32_t handle);
  // From the beginning of the buffer on.
  int Write(int32_t handle, const void* data, uint32_t size);
  int Read(int32_t handle, void* data, uint32_t size);

 private:
  struct Buffer {
    int fd;
    uint32_t size;
  };

  int Copy(int32_t handle, const void* data, uint32_t size,
           mirlox::Direction direction);

  int ipu_fd_ = -1;
  int memory_fd_ = -1;
  int copy_fd_ = -1;
  absl::Mutex mutex_;
  std::map<int32_t, Buffer> buffers_ ABSL_GUARDED_BY(mutex_);  // By handle.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_MEMORY_H_
