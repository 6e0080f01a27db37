#ifndef KORVANE_COMPILER_TRACE_RENAME_FILES_H_
#define KORVANE_COMPILER_TRACE_RENAME_FILES_H_

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/trace/register_record.h"

// Files that lead from the names in a trace of the hardware back to registers
// of programs. Each processor has one, named after its first launch.
namespace korvane {

struct TraceName {
  int32_t processor;
  std::string name;
  int32_t index = 0;  // Of several with this name.
  int32_t launch = 0;
};

// Where a program's register is found on the hardware: the second location's
// stage is the number of a processor.
using RenamedLocation = std::pair<TraceLocation, TraceLocation>;

// Locations on processors without names are left out. A file that cannot be
// written is logged, and the others are.
void WriteTraceRenameFiles(const std::vector<TraceName>& names,
                           const std::vector<RenamedLocation>& locations,
                           const std::string& folder);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TRACE_RENAME_FILES_H_
