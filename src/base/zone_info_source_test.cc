/*
 * Checks the order of the sources, the prefixes of names and reading from memory, with a small
 * embedded table that this process links in. The table's size is a variable, 0 unless a test
 * raises it, so one process can act with and without embedded zones. A loader that finds nothing
 * records the names it is asked for, which shows what got past the embedded zones.
 */
#include "base/zone_info_source.h"

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "absl/time/internal/cctz/include/cctz/zone_info_source.h"
#include "absl/time/time.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

// This process brings a database along, which is empty most of the time.
namespace {
size_t embedded_zones = 0;
}

namespace zenvodata_third_party_tz {

const ZoneInfoEntry* zoneinfo_embedded_create() {
  // Sorted by name for the binary search. The sizes leave out the closing zero: "TZif-mars" has 9
  // bytes.
  static const ZoneInfoEntry zones[] = {
      {"Mars/Jezero", "TZif-mars", 9, {}},
      {"Mars/Olympus", "TZif-olympus", 12, {}}};
  return zones;
}
size_t zoneinfo_embedded_size() { return embedded_zones; }
const char* zoneinfo_embedded_version() { return "2021"; }

}  // namespace zenvodata_third_party_tz

namespace {

using absl::time_internal::cctz::ZoneInfoSource;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kLosAngeles[] = "America/Los_Angeles";

class ZoneInfoSourceTest : public testing::Test {
 protected:
  // Opens a zone where the system has no zone files.
  std::unique_ptr<ZoneInfoSource> Open(const std::string& name) {
    return OpenZoneInfoSource(name, [this](const std::string& name) {
      asked_.push_back(name);
      return nullptr;
    });
  }

  std::vector<std::string> asked_;  // Of the system.
};

TEST_F(ZoneInfoSourceTest, SystemFilesComeBeforeCriticalZones) {
  testing::internal::CaptureStderr();
  EXPECT_NE(Open(kLosAngeles), nullptr);
  const auto critical = Open("crit:America/Los_Angeles");
  ASSERT_NE(critical, nullptr);
  // The version function is linked even while the table is empty, so critical data carries its
  // version.
  EXPECT_EQ(critical->Version(), "2021");
  EXPECT_EQ(Open("Europe/Zurich"), nullptr);
  EXPECT_THAT(asked_, ElementsAre(kLosAngeles, "crit:America/Los_Angeles",
                                  "Europe/Zurich"));
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("RAW: Falling back to critical America/Los_Angeles "
                        "zoneinfo data\n"));
}

TEST_F(ZoneInfoSourceTest, UnknownZoneMeansGmt) {
  // GMT isn't among the critical zones, so nothing is found once the system has been asked.
  EXPECT_EQ(Open("Etc/Unknown"), nullptr);
  EXPECT_THAT(asked_, ElementsAre("Etc/GMT"));
}

TEST_F(ZoneInfoSourceTest, EmbeddedZonesComeFirst) {
  embedded_zones = 2;
  for (const char* const name : {"Mars/Olympus", "mem:Mars/Olympus"}) {
    const std::unique_ptr<ZoneInfoSource> source = Open(name);
    ASSERT_NE(source, nullptr);
    EXPECT_EQ(source->Version(), "2021");
    char data[20] = "";
    // Takes "TZif" of the 12 bytes; the skip passes the "-", and 7 bytes are left for the next
    // read. They cover the first 4, and the zeros behind them end the string.
    EXPECT_EQ(source->Read(data, 4), 4);
    EXPECT_EQ(source->Skip(1), 0);
    EXPECT_EQ(source->Read(data, sizeof(data)), 7);
    EXPECT_STREQ(data, "olympus");
    EXPECT_EQ(source->Read(data, 1), 0);
    EXPECT_EQ(source->Skip(5), 0);
    EXPECT_EQ(source->Read(data, 1), 0);
  }
  EXPECT_EQ(Open("Mars/Nowhere"), nullptr);
  // The Olympus lookups were answered by the table and never reached the loader.
  EXPECT_THAT(asked_, ElementsAre("Mars/Nowhere"));
  // Other tests count on an empty table.
  embedded_zones = 0;
}

TEST_F(ZoneInfoSourceTest, AbseilKnowsTheCriticalZoneWithoutFiles) {
  // cctz looks for its zone files in this folder, so the default loader finds none.
  ASSERT_EQ(setenv("TZDIR", "/nowhere", 1), 0);
  absl::TimeZone zone;
  ASSERT_TRUE(absl::LoadTimeZone(kLosAngeles, &zone));
  EXPECT_FALSE(absl::LoadTimeZone("Europe/Zurich", &zone));
  // Loaded again because the failed call has set `zone` to UTC.
  ASSERT_TRUE(absl::LoadTimeZone(kLosAngeles, &zone));
  // This moment is 09:46 UTC in July, and daylight time is 7 hours behind.
  EXPECT_EQ(
      absl::FormatTime("%H:%M %Z", absl::FromUnixSeconds(1720000000), zone),
      "02:46 PDT");
  unsetenv("TZDIR");
}

}  // namespace
