#ifndef KORVANE_HOST_SW_API_COMPILE_OPTIONS_H_
#define KORVANE_HOST_SW_API_COMPILE_OPTIONS_H_

#include <cstdint>
#include <map>
#include <string>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/host_sw/api/imx.h"

// What a caller wants of a graph that is compiled. Whatever is wrong is logged.
namespace imx_internal {

struct CompileOptions {
  std::string dump_path;  // Without one, developers get no files.
  bool generates_pisa = true;
  bool uses_assembler = true;
  bool has_stripes = false;
};

// Changes those options that the caller names.
ImxError ReadCompileOptions(const ImxCompileGraphInfo& info,
                            CompileOptions* options);

// Tells the programs the values for which they are compiled, and collects them.
// After a failure, programs know none.
ImxError DefineEarlyParameters(const ImxCompileGraphInfo& info,
                               korvane::Pipeline* pipeline,
                               std::map<std::string, int64_t>* parameters);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_COMPILE_OPTIONS_H_
