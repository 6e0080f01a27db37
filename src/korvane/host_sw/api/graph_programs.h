#ifndef KORVANE_HOST_SW_API_GRAPH_PROGRAMS_H_
#define KORVANE_HOST_SW_API_GRAPH_PROGRAMS_H_

#include <string>

#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// The programs of graphs, in the form in which this process uploads them. Their
// files are shared by all graphs of a folder.
namespace imx_internal {

ImxError MakeProgram(const std::string& name, const std::string& words,
                     ImxCompiledGraph::Program* program);

// Takes a program to another chip ahead of the first job, if developers want
// that.
ImxError TransferAhead(const ImxDevice& device,
                       const ImxCompiledGraph::Program& program);

// Says what to look for in the folder.
util::StatusOr<precompiled_graph_proto::ProgramBinary> SaveProgram(
    const ImxCompiledGraph::Program& program, int32_t stp_id,
    const std::string& folder);
// Refuses files that processes with another form of upload have written.
util::StatusOr<ImxCompiledGraph::Program> LoadProgram(
    const precompiled_graph_proto::ProgramBinary& stored,
    const std::string& folder);
// The machine words from which the program was made, and perhaps some more.
util::StatusOr<std::string> GetWords(const ImxCompiledGraph::Program& program);

// Replaces a file, or leaves it as it was.
util::Status WriteWholeFile(const std::string& path, const std::string& bytes);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_GRAPH_PROGRAMS_H_
