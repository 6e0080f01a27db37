/*
 * Reads length-prefixed events until one cannot be parsed, so a missing or cut-off file ends the
 * list without an error.
 */
#include "korvane/host_sw/profile/profile_reader.h"

#include <fstream>

#include "google/protobuf/util/delimited_message_util.h"

namespace korvane {

std::vector<profiler::ProfilerTimeslice> ReadProfile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  google::protobuf::io::IstreamInputStream stream(&file);
  std::vector<profiler::ProfilerTimeslice> events;
  profiler::ProfilerTimeslice event;
  while (google::protobuf::util::ParseDelimitedFromZeroCopyStream(
      &event, &stream, nullptr)) {
    events.push_back(event);
    // Parsing merges into the message, so fields of the last event would otherwise linger.
    event.Clear();
  }
  return events;
}

}  // namespace korvane
