/*
 * Checks the number of entries left for sheets with 64 halo entries and varying reservations, as
 * well as the two reservations that end the process.
 */
#include "korvane/compiler/translation/util/sheet_entries.h"

#include <optional>

#include "gtest/gtest.h"

namespace korvane::translation {
namespace {

// The option is set in each case, while an empty optional leaves the program without that
// property, which is not the same path as a property of 0.
struct Reservation {
  int64_t option;
  std::optional<int32_t> as_spill;
  std::optional<int32_t> sheets;
};

int32_t AvailableWith(const Reservation& reservation) {
  common::hardware::StencilProcessorDescription processor;
  processor.private_memory_halo_entries = 64;
  TranslatorOptions options;
  options.reserve_sheet_as_spill = reservation.option;
  Program program("test");
  if (reservation.as_spill) {
    program.SetOption(kReserveSheetAsSpill, *reservation.as_spill);
  }
  if (reservation.sheets) {
    program.SetOption(kReserveSheetEntries, *reservation.sheets);
  }
  return GetAvailableSheetEntries(processor, program, options);
}

TEST(SheetEntriesTest, SpilledRegistersTakeSome) {
  EXPECT_EQ(AvailableWith({0, {}, {}}), 64);
  // Option and property add up: 64 - 4 - 8 = 52.
  EXPECT_EQ(AvailableWith({4, 8, {}}), 52);
  EXPECT_EQ(AvailableWith({0, {}, 60}), 64);
  EXPECT_EQ(AvailableWith({0, 4, 60}), 60) << "What else is taken only limits";
}

TEST(SheetEntriesDeathTest, CannotTakeMoreThanThereAre) {
  // A negative value would pass the upper limit, so it needs its own check.
  EXPECT_DEATH(AvailableWith({0, -1, {}}), "negative values = -1");
  // 64 - 60 leaves 4, fewer than the 8 asked for.
  EXPECT_DEATH(AvailableWith({0, 8, 60}),
               "reserve 8 sheet entries .* only has 4 sheet entries");
}

}  // namespace
}  // namespace korvane::translation
