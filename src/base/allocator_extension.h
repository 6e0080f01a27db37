#ifndef BASE_ALLOCATOR_EXTENSION_H_
#define BASE_ALLOCATOR_EXTENSION_H_

#include <cstddef>

// What a memory allocator can do beyond malloc. The system's allocator offers
// none of it; one that does takes its place behind these functions.
namespace allocator_extension {

// Under a tool that makes stack frames grow, such as a sanitizer, the factor by
// which stacks must be larger; otherwise 1.
size_t StackSizeMultiplier();

// Gives unused memory back to the system.
void ReleaseMemoryToSystem(size_t bytes);

}  // namespace allocator_extension

#endif  // BASE_ALLOCATOR_EXTENSION_H_
