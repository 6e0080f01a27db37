#ifndef KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_
#define KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_

#include <map>
#include <memory>
#include <string>

#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/stored_graph.h"

// Graphs that were made in advance.
class ImxPrecompiledGraphs {
 public:
  // Of this library, by the names of their pipelines. Callers borrow them;
  // whoever comes while one is lent has to make another.
  std::map<std::string, std::unique_ptr<ImxCompiledGraph>, std::less<>> graphs;

  // From files, by the names of their folders. Every caller gets a new graph.
  std::map<std::string, std::unique_ptr<const imx_internal::StoredGraph>,
           std::less<>>
      stored_graphs;
};

#endif  // KORVANE_HOST_SW_API_PRECOMPILED_GRAPHS_H_
