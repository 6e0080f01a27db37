/*
 * Gets the similarities for clustering by running a job, either here or through a processor that
 * may split it. The job borrows the base, and its result collects the cache and says which job and
 * function it belongs to. After a check the cache is made symmetric and handed on as rows.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClustererJob.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kCreateCache[] =
    "bool vcr_DistributedClusterer::createCache( float thrA, const "
    "vcr_CueInfoBase& cueInfoBaseA, const ebs_String& cacheFunctionA, "
    "vcr_ClustererCache& cacheA ) const";

// A processor may have put the result together from parts, so it has to match the job and cover
// every record before its rows are used.
void check(const vcr_DistributedClustererJobResult& resultA,
           const ebs_Job& jobA, const char* functionNameA, int32 recordsA) {
  if (resultA.id != jobA.jobId()) {
    throw ert_Error("%s:\njob ids differ (%lli vs. %lli)\n", kCreateCache,
                    static_cast<long long>(resultA.id),
                    static_cast<long long>(jobA.jobId()));
  }
  if (resultA.functionName != functionNameA) {
    throw ert_Error("%s:\nfunction names differ (%s vs. %s)\n", kCreateCache,
                    resultA.functionName.c_str(), functionNameA);
  }
  if (!resultA.isComplete() || resultA.cache.rows != recordsA) {
    throw ert_Error("%s:\ncache is incomplete", kCreateCache);
  }
}

}  // namespace

bool vcr_DistributedClusterer::findNeighbours(
    vcr_ClusterFunction functionA, const vcr_CueInfoBase& cueInfoBaseA,
    vcr_Neighbours& neighboursA) const {
  // Called for its error alone: a cache object of another class raises.
  cacheSettings<vcr_ClustererCache>(kCreateCache);  // Jobs have their own.
  const char* const functionName = vcr_name(functionA);
  const vcr_DistributedClustererJob job(neighboursA.thr, cueInfoBaseA,
                                        functionName, threadCount);
  ert_TmplPtr<vcr_DistributedClustererJobResult> result;
  result.create();
  result->cache.rows = cueInfoBaseA.size();
  if (processorE == nullptr) {
    job.run(*result);
  } else if (!processorE->process(job, *result)) {
    // Makes the calling cluster function return -1.
    return false;
  }
  check(*result, job, functionName, cueInfoBaseA.size());
  result->cache.symmetrize();
  cacheBytesE.value = result->cache.cachedValues * int64{sizeof(vcr_IdxSim)};
  neighboursA.rows = result->cache.rowPtrs();
  // The rows lie in the cache of the result, which has to outlive this method.
  neighboursA.owner = result.objectPtr;
  neighboursA.useShortLists = true;
  return true;
}

FACE_NAMESPACE_END
