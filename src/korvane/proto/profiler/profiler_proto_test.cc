/*
 * Checks one event against fixed bytes in both directions. Parsing starts from those bytes rather
 * than from the serialized event, so a change made alike to writing and reading is still noticed.
 */
#include <string>

#include "gtest/gtest.h"
#include "korvane/proto/profiler/profiler.pb.h"

namespace profiler {
namespace {

// Tools read profiles by these numbers.
TEST(ProfilerProtoTest, KeepsItsWireForm) {
  ProfilerTimeslice event;
  event.set_end_time(5);
  event.MutableExtension(KorvaneTimeslice::korvane)
      ->set_type(KorvaneTimeslice::TAVIK_EXECUTE);
  const std::string bytes("\x10\x05\xba\xaf\xc9\xeb\x04\x02\x08\x2d", 10);
  EXPECT_EQ(event.SerializeAsString(), bytes);

  ProfilerTimeslice read;
  ASSERT_TRUE(read.ParseFromString(bytes));
  EXPECT_EQ(read.GetExtension(KorvaneTimeslice::korvane).type(),
            KorvaneTimeslice::TAVIK_EXECUTE);
}

}  // namespace
}  // namespace profiler
