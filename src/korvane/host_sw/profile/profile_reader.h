#ifndef KORVANE_HOST_SW_PROFILE_PROFILE_READER_H_
#define KORVANE_HOST_SW_PROFILE_PROFILE_READER_H_

#include <string>
#include <vector>

#include "korvane/proto/profiler/profiler.pb.h"

namespace korvane {

// All events of a profile, for tests.
std::vector<profiler::ProfilerTimeslice> ReadProfile(const std::string& path);

}  // namespace korvane

#endif  // KORVANE_HOST_SW_PROFILE_PROFILE_READER_H_
