#ifndef IPU_RUNTIME_PRECOMPILED_GRAPH_PATH_H_
#define IPU_RUNTIME_PRECOMPILED_GRAPH_PATH_H_

#include <string>

// Where developers keep compiled graphs, as they say in the environment.
namespace ipu_runtime {

// HL_IPU_PRECOMPILED_GRAPH_PATH; empty if there is none.
std::string GetPrecompiledGraphRoot();
// HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH: "none", "save", "load" and others.
std::string GetPrecompiledGraphMode();
// HL_IPU_VERIFY_PRECOMPILED_GRAPH: "all", "symbols", "nodes" and others. What a
// stored graph must have in common with a run.
std::string GetPrecompiledGraphVerification();
// HL_IPU_GENERATE_UNIQUE_PRECOMPILED_GRAPH. Whether graphs never replace each
// other.
bool AreStoredGraphsNumbered();
// All graphs share their programs.
std::string GetProgramBinaryFolder(const std::string& root);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PRECOMPILED_GRAPH_PATH_H_
