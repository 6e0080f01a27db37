/*
 * Checks the text of moments, the way back from it, and the refusal of texts and moments that do
 * not fit. The expected texts hold local time, so the fixture sets one time zone for all tests.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Time.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <ctime>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class TimeTest : public testing::Test {
 protected:
  TimeTest() {
    // One hour ahead of UTC, two from the last Sunday of March to the last Sunday of October. The
    // C library takes over the change at tzset().
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
  }
  ~TimeTest() override {
    unsetenv("TZ");
    tzset();
  }
};

TEST_F(TimeTest, MarksDaylightSavingTime) {
  EXPECT_EQ(ebs_Time(0).string(), "Thu Jan  1 01:00:00.000 +0h 1970\n");
  // 12:00 UTC, so 14:00 in summer.
  EXPECT_EQ(ebs_Time(1593604800.25).string(),
            "Wed Jul  1 14:00:00.250 +1h 2020\n");
}

TEST_F(TimeTest, KeepsEveryMillisecond) {
  for (int32 ms = 0; ms < 1000; ++ms) {
    const ebs_Time time(1593604800 + ms / 1000.0);
    EXPECT_EQ(readFrom<ebs_Time>(written(time)).seconds, time.seconds);
  }
  // Half a microsecond more makes it 1.0000004, so the second has to go up along with the
  // milliseconds.
  EXPECT_EQ(ebs_Time(0.9999999).string(), "Thu Jan  1 01:00:01.000 +0h 1970\n");
}

TEST_F(TimeTest, RefusesOtherTexts) {
  ebs_Time time(5);
  EXPECT_THAT(errorOf([&] { time.time("Thu jan  1 01:00:00.000 +0h 1970"); }),
              HasSubstr("could not parse month"));
  EXPECT_THAT(errorOf([&] { time.time("Thu Jan  1 01:00:00.000 +2h 1970"); }),
              HasSubstr("could not parse daylight savings"));
  // The month is fine here; the missing daylight saving mark is what raises.
  EXPECT_THAT(errorOf([&] { time.time("Thu Jan"); }),
              HasSubstr("could not parse"));
  EXPECT_EQ(time.seconds, 5);
  EXPECT_THAT(ebs_Time(1e300).string(), HasSubstr("cannot be converted"));
}

TEST_F(TimeTest, ReadsLateDatesOnlyIfTheSystemCanCountThatFar) {
  const char* const late = "Sun Jan  1 01:00:00.000 +0h 2040";
  ebs_Time time(5);
  if (sizeof(std::time_t) == 4) {
    // 32 bits end at 2147483647, before the 2208988800 of this date.
    EXPECT_THAT(errorOf([&] { time.time(late); }), HasSubstr("out of range"));
    EXPECT_EQ(time.seconds, 5);
  } else {
    EXPECT_EQ(time.time(late).seconds, 2208988800);
  }
}

TEST_F(TimeTest, StartsNow) {
  // std::time() gives whole seconds, and the clock may move on between the two calls.
  EXPECT_NEAR(ebs_Time().seconds, static_cast<double>(std::time(nullptr)), 2);
  const ebs_Time now;
  EXPECT_EQ(
      readFrom<ebs_Time>(written(now, esm_IO_BINARY), esm_IO_BINARY).seconds,
      now.seconds);
}

}  // namespace

FACE_NAMESPACE_END
