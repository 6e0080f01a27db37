#ifndef BASE_ZONE_INFO_SOURCE_H_
#define BASE_ZONE_INFO_SOURCE_H_

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "absl/time/internal/cctz/include/cctz/zone_info_source.h"

// Where Abseil's time library finds time zones: first in a database that the
// process may bring along, then in the system's files, last in a table of
// critical zones, so that America/Los_Angeles is known even without files.
// Installs itself when it is loaded.
std::unique_ptr<absl::time_internal::cctz::ZoneInfoSource> OpenZoneInfoSource(
    const std::string& name,
    const std::function<
        std::unique_ptr<absl::time_internal::cctz::ZoneInfoSource>(
            const std::string&)>& default_loader);

// One zone of a table, which is sorted by name.
struct ZoneInfoEntry {
  const char* name;
  const char* data;  // In the TZif format.
  uint32_t size;
  uint32_t unused[4];
};

// A process that links these functions brings its own database.
namespace zenvodata_third_party_tz {

__attribute__((weak)) const ZoneInfoEntry* zoneinfo_embedded_create();
__attribute__((weak)) size_t zoneinfo_embedded_size();
__attribute__((weak)) const char* zoneinfo_embedded_version();

}  // namespace zenvodata_third_party_tz

#endif  // BASE_ZONE_INFO_SOURCE_H_
