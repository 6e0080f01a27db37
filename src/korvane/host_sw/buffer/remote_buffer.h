#ifndef KORVANE_HOST_SW_BUFFER_REMOTE_BUFFER_H_
#define KORVANE_HOST_SW_BUFFER_REMOTE_BUFFER_H_

#include <cstdint>
#include <memory>

#include "korvane/host_sw/command/queue/command_queue.h"

namespace ipu {

// Memory beside an image processor on another chip. Only commands reach it:
//
//   const auto buffer = RemoteBuffer::Create(queue, size, 64);
//   const auto copy = buffer->StartWrite(data);
//   if (copy == nullptr || !copy->Wait(timeout)) ...
//
// The queue has to live longer.
class RemoteBuffer {
 public:
  // Null if there is none.
  static std::unique_ptr<RemoteBuffer> Create(CommandQueue* queue,
                                              uint32_t size,
                                              uint32_t alignment);
  // Does not wait until it is free.
  ~RemoteBuffer();
  RemoteBuffer(const RemoteBuffer&) = delete;
  RemoteBuffer& operator=(const RemoteBuffer&) = delete;

  // By which commands know it.
  int32_t handle() const { return handle_; }

  // Copy the whole buffer. The data must live until the command is over or
  // cancelled. Null if it could not be sent.
  std::unique_ptr<Command> StartRead(void* data);
  std::unique_ptr<Command> StartWrite(const void* data);

 private:
  RemoteBuffer(CommandQueue* queue, int32_t handle, uint32_t size)
      : queue_(*queue), handle_(handle), size_(size) {}

  CommandQueue& queue_;
  const int32_t handle_;
  const uint32_t size_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_BUFFER_REMOTE_BUFFER_H_
