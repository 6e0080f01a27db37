#ifndef KORVANE_BASE_NEW_PROCESS_H_
#define KORVANE_BASE_NEW_PROCESS_H_

#include <functional>

namespace base {

// For tests of what a process decides once and for good: runs one in a process
// of its own, where nothing is decided yet. What it expects counts here, too.
void RunInNewProcess(const std::function<void()>& test);

}  // namespace base

#endif  // KORVANE_BASE_NEW_PROCESS_H_
