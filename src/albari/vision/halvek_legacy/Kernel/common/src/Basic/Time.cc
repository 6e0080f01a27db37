/*
 * Turns a count of seconds into a line of local time and back, leaving the calendar and the time
 * zone to the C library. Parsing takes each part from a fixed column, and string() fills the same
 * columns, so the two have to change together. Text streams carry that line, which drops what is
 * finer than a millisecond; binary ones carry the bare double.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Time.h"

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <ctime>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kMonths[][4] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                               "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

// A part of the text, as far as there is one.
std::string field(const std::string& textA, size_t positionA, size_t lengthA) {
  // substr() raises for a position past the end, so a short text gives an empty part here and
  // fails in the checks of time() instead.
  return positionA < textA.size() ? textA.substr(positionA, lengthA) : "";
}

int32 number(const std::string& textA, size_t positionA, size_t lengthA) {
  // Leading blanks are skipped, so the day " 1" gives 1; a part without digits gives 0.
  return std::atoi(field(textA, positionA, lengthA).c_str());
}

}  // namespace

ebs_Time::ebs_Time() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  const auto microseconds =
      std::chrono::duration_cast<std::chrono::microseconds>(now).count();
  // Near 1.6e9 a double has steps of about 0.24 microseconds, so the microseconds survive.
  seconds = static_cast<double>(microseconds) / 1e6;
}

ebs_Time& ebs_Time::time(const std::string& timeA) {
  constexpr char kFunction[] = "ebs_Time& ebs_Time::time( const char* timeA )";
  std::tm calendar = {};
  // The limit has to come first, as it keeps the index within the table. No match leaves 12.
  while (calendar.tm_mon < 12 &&
         field(timeA, 4, 3) != kMonths[calendar.tm_mon]) {
    ++calendar.tm_mon;
  }
  if (calendar.tm_mon == 12) {
    throw ert_Error("%s: could not parse month of '%s'", kFunction,
                    timeA.c_str());
  }
  const std::string daylightSaving = field(timeA, 24, 3);
  if (daylightSaving != "+0h" && daylightSaving != "+1h") {
    throw ert_Error(
        "%s: could not parse daylight savings time indicator of '%s'",
        kFunction, timeA.c_str());
  }
  // In the autumn hour that occurs twice, only this flag tells the two moments apart.
  calendar.tm_isdst = daylightSaving == "+1h";
  calendar.tm_year = number(timeA, 28, 4) - 1900;
  calendar.tm_mday = number(timeA, 8, 2);
  calendar.tm_hour = number(timeA, 11, 2);
  calendar.tm_min = number(timeA, 14, 2);
  calendar.tm_sec = number(timeA, 17, 2);
  calendar.tm_wday = -1;  // A date that can be converted sets it.
  const std::time_t time = std::mktime(&calendar);
  // The result -1 cannot serve as the sign of failure, because it also stands for the last second
  // of 1969.
  if (calendar.tm_wday == -1) {
    throw ert_Error("%s: date out of range: '%s'", kFunction, timeA.c_str());
  }
  seconds = static_cast<double>(time) + number(timeA, 20, 3) / 1000.0;
  return *this;
}

std::string ebs_Time::string() const {
  // Whole milliseconds are a little less in binary: half a microsecond saves
  // them.
  const double rounded = seconds + 0.5e-6;
  // Rounds down below zero, too, so that the milliseconds never get negative: -0.25 is second -1
  // and 750 ms.
  const double whole = std::floor(rounded);
  const int64 wholeSeconds = ebs_toInt64(whole);
  const std::time_t time = static_cast<std::time_t>(wholeSeconds);
  std::tm calendar;
  char text[64];
  // Phones count time in 32 bits, which end in 2038.
  if (time != wholeSeconds || localtime_r(&time, &calendar) == nullptr ||
      ctime_r(&time, text) == nullptr) {
    return ebs_format(
        "time expression '%lli seconds' cannot be converted to a date",
        wholeSeconds);
  }
  // ctime_r gives "Thu Jan  1 01:00:00 1970" and a line feed: 19 characters up to the seconds,
  // then from 20 the year with the line feed.
  return ebs_format("%.19s.%03i +%1ih %s", text,
                    ebs_toInt32((rounded - whole) * 1000),
                    calendar.tm_isdst > 0, text + 20);
}

esm_OutStream& ebs_Time::write(esm_OutStream& outA) const {
  return outA.isText() ? outA << string().c_str() : outA << seconds;
}

esm_InStream& ebs_Time::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> seconds;
  // A blank in front would shift every column that time() looks at.
  inA.skipBlanksAndComments();
  ebs_String line;
  line.readLine(inA);
  time(line);
  return inA;
}

FACE_NAMESPACE_END
