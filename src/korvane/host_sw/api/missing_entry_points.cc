/*
 * Gives a set of graph entry points a body that only logs the function's name as an error and
 * returns IMX_FAILURE. They all go through Refuse(), look at none of their arguments and write to
 * none of their output pointers, so a caller must check the result before using an output.
 */
#include "base/log.h"
#include "korvane/host_sw/api/imx.h"

// What this version cannot do yet.
namespace {

// The name has to come in as an argument, because __func__ in here would be "Refuse" for each
// caller.
ImxError Refuse(const char* function) {
  LOG(ERROR) << function << " is not available";
  return IMX_FAILURE;
}

}  // namespace

ImxError ImxCreateGraphFromPipelineIr(const char*, const void*, size_t,
                                      ImxNode* const*, const char* const*,
                                      int32_t, ImxGraph**) {
  return Refuse(__func__);
}

ImxError ImxCompileGraph(ImxGraph*, const ImxCompileGraphInfo*,
                         ImxCompiledGraph**) {
  return Refuse(__func__);
}

// The failure says nothing about the two graphs: it comes even if both are the same one.
ImxError ImxCompareCompiledGraphs(ImxCompiledGraph*, ImxCompiledGraph*) {
  return Refuse(__func__);
}

ImxError ImxSaveCompiledGraph(const char*, const char*, const char*,
                              ImxCompiledGraph*) {
  return Refuse(__func__);
}

ImxError ImxFindMatchingPrecompiledGraph(const char*, const char*, const char*,
                                         ImxNode* const*, const char* const*,
                                         int32_t, const ImxCompileGraphInfo*,
                                         ImxFindPcgResult*) {
  return Refuse(__func__);
}

ImxError ImxLoadMatchingPrecompiledGraph(const char*, const char*, const char*,
                                         ImxNode* const*, const char* const*,
                                         int32_t, const ImxCompileGraphInfo*,
                                         ImxCompiledGraph**) {
  return Refuse(__func__);
}

ImxError ImxPreloadPrecompiledGraphs(const char*, const char*, const char*,
                                     ImxPrecompiledGraphs**) {
  return Refuse(__func__);
}

ImxError ImxCreateCompiledGraph(ImxPrecompiledGraphs*, const char*,
                                ImxNode* const*, const char* const*, int32_t,
                                const ImxCompileGraphInfo*,
                                ImxCompiledGraph**) {
  return Refuse(__func__);
}

// Fails whether or not the job's images need an update, and leaves the job as it was.
ImxError ImxUpdateImageDimensionsIfNecessary(ImxJob*) {
  return Refuse(__func__);
}
