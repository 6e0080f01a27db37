#ifndef KORVANE_HOST_SW_API_DEBUG_STATEMENTS_H_
#define KORVANE_HOST_SW_API_DEBUG_STATEMENTS_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/representation/program.h"
#include "korvane/host_sw/api/imx_debug.h"

namespace imx_internal {

// What a compiled program wants to print, by the numbers with which it then
// interrupts the host.
std::map<int32_t, DebugStatement> FindDebugStatements(
    const korvane::Program& program);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_DEBUG_STATEMENTS_H_
