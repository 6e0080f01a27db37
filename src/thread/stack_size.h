#ifndef THREAD_STACK_SIZE_H_
#define THREAD_STACK_SIZE_H_

#include <cstddef>

// The stack to ask the system for when a thread wants `bytes`: whole pages, and
// never less than a thread needs on this machine.
size_t SystemStackSize(size_t bytes);

// The smallest multiple of the page size that is no less than `bytes`.
size_t RoundUpToPages(size_t bytes);

#endif  // THREAD_STACK_SIZE_H_
