#include "thread/stack_size.h"

#include <unistd.h>

#include <algorithm>

#include "base/allocator_extension.h"

namespace {

// Threads ask for what they need on 32-bit ARM. On 64-bit machines frames are
// larger, and glibc keeps the thread's own variables on the stack, too.
constexpr long kSmallestStack = sizeof(void*) == 4 ? 8192 : 128 * 1024;

}  // namespace

size_t RoundUpToPages(size_t bytes) {
  const size_t page = getpagesize();
  return (bytes + page - 1) / page * page;
}

size_t SystemStackSize(size_t bytes) {
  // The system refuses less than its own minimum.
  const size_t least = std::max(kSmallestStack, sysconf(_SC_THREAD_STACK_MIN));
  return RoundUpToPages(std::max(bytes, least) *
                        allocator_extension::StackSizeMultiplier());
}
