#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Processor.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

void ebs_JobResult::mergeToAndClear(ebs_JobResult& resultA) {
  mergeTo(resultA);
  clear();
}

void ebs_Job::createPartialJob(int64, int64, ebs_Job&) const {
  throw ert_Error(
      "void ebs_Job::createPartialJob( int64 partA, int64 partsA, ebs_Job& "
      "jobA ) const:\nThis function is not available in '%s'",
      classId().name);
}

ebs_Object& ebs_Processor::operator=(const ebs_Object& objectA) {
  ebs_convert<ebs_Processor>(objectA);
  return *this;
}

bool ebs_Processor::operator==(const ebs_Object& objectA) const {
  return ebs_cast<ebs_Processor>(objectA) != nullptr;
}

bool ebs_Processor::process(const ebs_Job& jobA, ebs_JobResult& resultA) const {
  jobA.run(resultA);
  return true;
}

ebs_Object& ebs_CallbackProcessor::operator=(const ebs_Object& objectA) {
  ebs_convert<ebs_CallbackProcessor>(objectA);
  return *this;
}

esm_OutStream& ebs_CallbackProcessor::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, true);
  return outA.isText() ? outA << "{\n}\n" : outA;
}

esm_InStream& ebs_CallbackProcessor::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  // Some files repeat the name.
  const bool bare = !inA.isText() || !inA.lookAhead(staticClassId().name);
  ebs_version(inA, staticClassId(), kVersion, bare);
  if (inA.isText()) {
    inA.expect("{");
    if (!inA.accept("}")) inA.raiseParseError("'}' expected");
  }
  return inA;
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
