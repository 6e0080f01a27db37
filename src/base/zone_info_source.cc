/*
 * Opens time zone data from the first source that has it: the embedded table, the caller's default
 * loader, then the critical table. Both tables are searched by FindZone and read through a source
 * over memory, while the loader brings its own kind of source. A constant initialised at load
 * installs OpenZoneInfoSource as cctz's factory, so Abseil's time zone lookups come through here.
 */
#include "base/zone_info_source.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <functional>
#include <memory>
#include <string>

#include "absl/base/internal/raw_logging.h"
#include "absl/strings/string_view.h"
#include "absl/strings/strip.h"
#include "absl/time/internal/cctz/include/cctz/zone_info_source.h"

namespace {

using absl::time_internal::cctz::ZoneInfoSource;

// With 4-byte pointers an entry has 3 * 4 + 4 * 4 = 28 bytes. Embedded tables are linked in from
// elsewhere and must share this layout.
static_assert(sizeof(void*) != 4 || sizeof(ZoneInfoEntry) == 28);

constexpr unsigned char kLosAngeles[] = {
#include "critical_zone.inc"
};

// Further zones must keep the order by name, which the binary search of FindZone needs.
const ZoneInfoEntry kCriticalZones[] = {
    {"America/Los_Angeles",
     reinterpret_cast<const char*>(kLosAngeles),
     sizeof(kLosAngeles),
     {}},
};

// Reads the data of one zone.
class MemZoneInfoSource : public ZoneInfoSource {
 public:
  // Copies nothing: the entry's data must outlive the source.
  explicit MemZoneInfoSource(const ZoneInfoEntry& entry)
      : position_(entry.data), end_(entry.data + entry.size) {}

  size_t Read(void* buffer, size_t size) override {
    // Stops at the end: with 3 bytes left, a request for 20 yields 3 and the next one 0.
    size = std::min<size_t>(size, end_ - position_);
    memcpy(buffer, position_, size);
    position_ += size;
    return size;
  }
  int Skip(size_t offset) override {
    // Going past the end stops there and still reports success.
    position_ += std::min<size_t>(offset, end_ - position_);
    return 0;
  }
  // That of the embedded zones, if there are any.
  std::string Version() const override {
    using namespace zenvodata_third_party_tz;  // NOLINT
    // A weak function that nobody links has a null address, so it must be tested before the call.
    // Critical zones report this version too.
    return &zoneinfo_embedded_version == nullptr ? ""
                                                 : zoneinfo_embedded_version();
  }

 private:
  const char* position_;
  const char* const end_;
};

const ZoneInfoEntry* FindZone(const ZoneInfoEntry* zones, size_t count,
                              absl::string_view name) {
  const ZoneInfoEntry* const entry =
      std::lower_bound(zones, zones + count, name,
                       [](const ZoneInfoEntry& zone, absl::string_view name) {
                         return zone.name < name;
                       });
  // The search gives the first entry not less than the name, which may be another zone or the end
  // of the table.
  return entry != zones + count && entry->name == name ? entry : nullptr;
}

std::unique_ptr<ZoneInfoSource> OpenEmbeddedZone(absl::string_view name) {
  using namespace zenvodata_third_party_tz;  // NOLINT
  if (&zoneinfo_embedded_create == nullptr) return nullptr;
  static std::atomic<bool> announced{false};
  // The exchange lets one caller log, even when threads race, whether or not its zone is found.
  if (!announced.exchange(true)) {
    ABSL_RAW_LOG(INFO, "Using embedded zoneinfo data");
  }
  const ZoneInfoEntry* const entry =
      FindZone(zoneinfo_embedded_create(), zoneinfo_embedded_size(),
               absl::StripPrefix(name, "mem:"));
  if (entry == nullptr) return nullptr;
  return std::make_unique<MemZoneInfoSource>(*entry);
}

std::unique_ptr<ZoneInfoSource> OpenCriticalZone(absl::string_view name) {
  const ZoneInfoEntry* const entry =
      FindZone(std::begin(kCriticalZones), std::size(kCriticalZones),
               absl::StripPrefix(name, "crit:"));
  // The prefix is dropped for this lookup alone; the sources before it see "crit:" as part of the
  // name.
  if (entry == nullptr) return nullptr;
  ABSL_RAW_LOG(WARNING, "Falling back to critical %s zoneinfo data",
               entry->name);
  return std::make_unique<MemZoneInfoSource>(*entry);
}

// The value is of no use, the assignment is. Static objects of other units may load zones before
// it, as the order between units isn't fixed.
[[maybe_unused]] const bool factory_installed = [] {
  absl::time_internal::cctz_extension::zone_info_source_factory =
      &OpenZoneInfoSource;
  return true;
}();

}  // namespace

std::unique_ptr<ZoneInfoSource> OpenZoneInfoSource(
    const std::string& name,
    const std::function<std::unique_ptr<ZoneInfoSource>(const std::string&)>&
        default_loader) {
  // Asks all sources again under the new name, so none of them sees "Etc/Unknown".
  if (name == "Etc/Unknown") {
    return OpenZoneInfoSource("Etc/GMT", default_loader);
  }
  if (auto source = OpenEmbeddedZone(name)) return source;
  if (auto source = default_loader(name)) return source;
  return OpenCriticalZone(name);
}
