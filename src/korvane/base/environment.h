#ifndef KORVANE_BASE_ENVIRONMENT_H_
#define KORVANE_BASE_ENVIRONMENT_H_

namespace base {

// Whether an environment variable says yes ("true", "yes", "1" ...) or no. The
// default holds when it is not set, and when it says neither, which is logged.
bool GetEnv(const char* name, bool default_value);

}  // namespace base

#endif  // KORVANE_BASE_ENVIRONMENT_H_
