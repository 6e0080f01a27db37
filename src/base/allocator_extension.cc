/*
 * Answers for the system's allocator: a larger stack factor under the address and thread
 * sanitizers, and a release that does nothing.
 */
#include "base/allocator_extension.h"

namespace allocator_extension {

size_t StackSizeMultiplier() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  return 4;
#else
  return 1;
#endif
}

void ReleaseMemoryToSystem(size_t) {}

}  // namespace allocator_extension
