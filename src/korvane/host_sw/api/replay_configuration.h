#ifndef KORVANE_HOST_SW_API_REPLAY_CONFIGURATION_H_
#define KORVANE_HOST_SW_API_REPLAY_CONFIGURATION_H_

#include <string>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"

namespace imx_internal {

// Writes a test into the folder with which the simulator's front end runs a
// graph again, with the images and parameters that jobs leave there. Each test
// of a graph gets a file of its own; without one, the log says why.
void DumpReplayConfiguration(
    const korvane::mapping::CompiledApplication& job_application,
    const std::string& folder, ImxCompiledGraph* graph);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_REPLAY_CONFIGURATION_H_
