/*
 * Supplies the default behaviour of jobs, results and processors. A plain processor runs the whole
 * job before it returns, while ebs_CallbackProcessor passes job and result to its function and
 * returns that function's answer.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Processor.h"

FACE_NAMESPACE_BEGIN

void ebs_JobResult::mergeToAndClear(ebs_JobResult& resultA) {
  // The order matters, as clear() discards what mergeTo() has to pass on.
  mergeTo(resultA);
  clear();
}

void ebs_Job::createPartialJob(int64, int64, ebs_Job&) const {
  throw ert_Error(
      "void ebs_Job::createPartialJob( int64 partA, int64 partsA, ebs_Job& "
      "jobA ) const:\nThis function is not available in '%s'",
      classId().name);
}

bool ebs_Processor::process(const ebs_Job& jobA, ebs_JobResult& resultA) const {
  jobA.run(resultA);
  return true;
}

bool ebs_CallbackProcessor::process(const ebs_Job& jobA,
                                    ebs_JobResult& resultA) const {
  if (callback == nullptr) {
    throw ert_Error(
        "void ebs_CallbackProcessor::process( const ebs_Job& jobA, "
        "ebs_JobResult& resultA ) const:\nNo callback defined.");
  }
  return callback(userData, jobA, resultA);
}

FACE_NAMESPACE_END
