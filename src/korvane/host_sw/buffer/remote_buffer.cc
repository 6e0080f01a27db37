/*
 * Allocates memory on the chip through a queue of commands, starts copies to and from it without
 * waiting for them, and frees it in the destructor. The handle from the allocation is what ties
 * the later commands to this memory.
 */
#include "korvane/host_sw/buffer/remote_buffer.h"

#include "absl/memory/memory.h"
#include "absl/time/time.h"
#include "base/log.h"

namespace ipu {
namespace {

// Asks for its status at once.
std::unique_ptr<Command> Start(std::unique_ptr<Command> copy) {
  copy->Send();
  // The request for statuses follows the copy, and one flush sends out both. If that fails, the
  // copy is cancelled, so that the caller may drop the data once it gets null.
  if (copy->queue()->CreateCtrlFlushStatuses()->SendAndFlush()) return copy;
  copy->Cancel();
  return nullptr;
}

}  // namespace

std::unique_ptr<RemoteBuffer> RemoteBuffer::Create(CommandQueue* queue,
                                                   uint32_t size,
                                                   uint32_t alignment) {
  int32_t handle = -1;
  if (!queue->CreateBufferAlloc(size, alignment, &handle)
           ->SendAndWait(absl::Seconds(10))) {
    LOG(ERROR) << "Failed to allocate remote buffer.";
    return nullptr;
  }
  return absl::WrapUnique(new RemoteBuffer(queue, handle, size));
}

RemoteBuffer::~RemoteBuffer() {
  queue_.CreateBufferFree(handle_)->SendAndFlush();
}

std::unique_ptr<Command> RemoteBuffer::StartRead(void* data) {
  return Start(queue_.CreateBufferRead(handle_, 0, data, size_));
}

std::unique_ptr<Command> RemoteBuffer::StartWrite(const void* data) {
  return Start(queue_.CreateBufferWrite(handle_, 0, data, size_));
}

}  // namespace ipu
