#ifndef KORVANE_COMPILER_TRACE_REGISTER_RECORD_H_
#define KORVANE_COMPILER_TRACE_REGISTER_RECORD_H_

#include <cstdint>
#include <optional>
#include <ostream>
#include <string>
#include <vector>

// What a register holds at some place of a program, as a line of text by which
// developers follow the program:
//
//   stage:1 pc:4 reg:t2 bits:16 0028
namespace korvane {

// Stands for what nobody knows in a record.
inline constexpr int64_t kUnknownValue = INT64_MAX;

struct TraceLocation {
  std::string stage;
  int64_t pc;
  std::string reg;
};

struct RegisterRecord {
  TraceLocation location;
  // The same place in another form of the program.
  std::optional<TraceLocation> origin;
  std::optional<int32_t> launch;
  int32_t bits = 16;
  // Row by row. A scalar is one value.
  int32_t width = 1;
  std::vector<int64_t> values;
};

std::ostream& operator<<(std::ostream& stream, const TraceLocation& location);
// One value stands for all if they are the same; else the rows follow on lines
// of their own. Without an end of the last line.
std::ostream& operator<<(std::ostream& stream, const RegisterRecord& record);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TRACE_REGISTER_RECORD_H_
