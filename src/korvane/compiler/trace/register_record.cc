/*
 * Prints trace records as text, with values in hexadecimal and as many digits as the register's
 * width needs. Values are formatted before they are compared, so different numbers with the same
 * low bits count as one value.
 */
#include "korvane/compiler/trace/register_record.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>

#include "korvane/base/wrapping_math.h"

namespace korvane {
namespace {

std::string ValueToText(int64_t value, int32_t bits) {
  // Rounded up to whole digits: 10 bits take (10 + 3) / 4 = 3.
  const int32_t digits = (bits + 3) / 4;
  if (value == kUnknownValue) return std::string(digits, 'x');
  char text[32];
  std::snprintf(text, sizeof(text), "%0*" PRIx64, digits,
                static_cast<uint64_t>(base::LowBits(value, bits)));
  return text;
}

}  // namespace

std::ostream& operator<<(std::ostream& stream, const TraceLocation& location) {
  return stream << "stage:" << location.stage << " pc:" << location.pc
                << " reg:" << location.reg;
}

std::ostream& operator<<(std::ostream& stream, const RegisterRecord& record) {
  stream << record.location << " bits:" << record.bits;
  if (record.origin) stream << " (" << *record.origin << ")";
  if (record.launch) stream << " launch:" << *record.launch;

  std::vector<std::string> values;
  for (const int64_t value : record.values) {
    values.push_back(ValueToText(value, record.bits));
  }
  // Also true without values; front() is then never called.
  if (std::all_of(values.begin(), values.end(), [&](const std::string& value) {
        return value == values.front();
      })) {
    return values.empty() ? stream : stream << " " << values.front();
  }
  // At least 1, since the loop takes a remainder by it.
  const auto width = static_cast<size_t>(std::max(record.width, 1));
  for (size_t i = 0; i < values.size(); ++i) {
    stream << (i % width == 0 ? "\n" : " ") << values[i];
  }
  return stream;
}

}  // namespace korvane
