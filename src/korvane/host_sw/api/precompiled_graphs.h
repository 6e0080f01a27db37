#ifndef KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_
#define KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_

#include <map>
#include <memory>
#include <string>

#include "korvane/host_sw/api/compiled_graph.h"

// Graphs that were made in advance, by the names of their pipelines. Callers
// borrow them; whoever comes while one is lent has to make another.
class ImxPrecompiledGraphs {
 public:
  std::map<std::string, std::unique_ptr<ImxCompiledGraph>, std::less<>> graphs;
};

#endif  // KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_
