/*
 * Computes the similarities of a base in parts that can be stored, run elsewhere and merged. A job
 * made from a base borrows it, while a copied or read job owns its cues and relator, with connect
 * setting the pointers between them. run computes one part into a result, and mergeTo joins
 * results whose job id and function name agree. A job that was read may need setPlugin before run.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClustererJob.h"

#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoClusterer.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kRun[] =
    "void vcr_DistributedClustererJob::run( int64 partA, int64 partsA, "
    "ebs_JobResult& resultA ) const";

// So that parts of parts can still be counted.
constexpr int64 kMaxParts = int64{1} << 31;

// Turns the stored name back into its function; a name that vcr_name does not give raises.
vcr_ClusterFunction clusterFunction(const ebs_String& nameA) {
  for (const auto function : {vcr_CREATE, vcr_ASSIGN, vcr_MERGE}) {
    if (nameA == vcr_name(function)) return function;
  }
  throw ert_Error("%s:\ninvalid cluster function (%s)", kRun, nameA.c_str());
}

// Part numbers and threads are left out, so that all parts of a job share one id and can be
// merged. The threshold counts in steps of 1/65536: 0.7 becomes 45875, and values that round to
// the same step hash alike.
uint32 jobHash(float thrA, const vcr_CueInfoBase& baseA,
               const ebs_String& functionNameA) {
  const auto thr = static_cast<uint32>(std::llrint(thrA * 65536.));
  uint32 hash = vcr_hashStep(baseA.hash(), thr);
  for (const char letter : functionNameA.str()) {
    hash = vcr_hashStep(hash, static_cast<uint8>(letter));
  }
  return hash;
}

}  // namespace

void vcr_DistributedClustererJobResult::clear() {
  cache.clear();
  id = 0;
  functionName.clear();
}

void vcr_DistributedClustererJobResult::mergeTo(ebs_JobResult& resultA) const {
  // Merging takes a cache that it may change, so a const result hands over a copy. mergeToAndClear
  // saves that copy by giving up its own.
  vcr_ClustererCache copy = cache;
  mergeTo(copy, resultA);
}

void vcr_DistributedClustererJobResult::mergeToAndClear(
    ebs_JobResult& resultA) {
  mergeTo(cache, resultA);
  clear();
}

void vcr_DistributedClustererJobResult::mergeTo(vcr_ClustererCache& cacheA,
                                                ebs_JobResult& resultA) const {
  constexpr const char* kSignature =
      "void vcr_DistributedClustererJobResult::mergeTo( ebs_JobResult& resultA "
      ") const";
  auto* const result = ebs_cast<vcr_DistributedClustererJobResult>(resultA);
  if (result == nullptr) {
    throw ert_Error("%s:\nresultA (%s) must be %s.\n", kSignature,
                    resultA.classId().name, classId().name);
  }
  // An id of 0 marks a result that nothing has been merged into, as clear leaves it; it accepts
  // any job. Both tests come before the cache is touched, so a mismatch leaves the target as it
  // was.
  if (result->id != 0 && result->id != id) {
    throw ert_Error("%s:\njob ids differ (%lli vs. %lli)\n", kSignature,
                    static_cast<long long>(id),
                    static_cast<long long>(result->id));
  }
  if (result->id != 0 && result->functionName != functionName) {
    throw ert_Error("%s:\nfunction names differ (%s vs. %s)\n", kSignature,
                    functionName.c_str(), result->functionName.c_str());
  }
  result->cache.mergeFrom(cacheA);
  result->id = id;
  result->functionName = functionName;
}

// Keeps a pointer to baseA, which must outlive the job. A copy of the job does not depend on it.
vcr_DistributedClustererJob::vcr_DistributedClustererJob(
    float thrA, const vcr_CueInfoBase& baseA, const ebs_String& functionNameA,
    int32 threadsA)
    : idE(jobHash(thrA, baseA, functionNameA)),
      functionNameE(functionNameA),
      baseE(&baseA),
      thrE(thrA),
      threadsE(threadsA) {}

// Copying member by member would leave baseE pointing into the other job, so this goes through the
// assignment, which builds a copy of its own.
vcr_DistributedClustererJob::vcr_DistributedClustererJob(
    const vcr_DistributedClustererJob& jobA)
    : vcr_DistributedClustererJob() {
  *this = jobA;
}

vcr_DistributedClustererJob& vcr_DistributedClustererJob::operator=(
    const vcr_DistributedClustererJob& jobA) {
  // Otherwise the reset below would empty the very base that an owning job is about to copy.
  if (this == &jobA) return *this;
  idE = jobA.idE;
  functionNameE = jobA.functionNameE;
  thrE = jobA.thrE;
  threadsE = jobA.threadsE;
  partE = jobA.partE;
  partsE = jobA.partsE;
  cuesE = Cues();
  relatorE = ebs_ObjectRef();
  baseE = nullptr;
  if (jobA.baseE == nullptr) return *this;
  cuesE.base = *jobA.baseE;
  for (const vcr_CueInfo& record : *jobA.baseE) {
    cuesE.cues.append() = record.cueRef();
  }
  relatorE = jobA.baseE->relatorRef();
  // Until now the copied records still point to the cues and relator of the other job.
  connect();
  return *this;
}

// Cue i belongs to record i, so both arrays must have the same length and order. Needed after each
// copy or read, as pointers are not stored and copied ones lead elsewhere.
void vcr_DistributedClustererJob::connect() {
  for (int32 i = 0; i < cuesE.base.size(); ++i) {
    cuesE.base[i].cue = &cuesE.cues.elementAs<evc_Cue>(i);
  }
  cuesE.base.relator = relatorE.ptr ? &relatorE.object<evc_Relator>() : nullptr;
  baseE = &cuesE.base;
}

esm_OutStream& vcr_DistributedClustererJob::Cues::write(
    esm_OutStream& outA) const {
  outA << base;
  // No count is written: read takes it from the size of the base.
  for (const ebs_ObjectRef& cue : cues) outA << cue;
  return outA;
}

esm_InStream& vcr_DistributedClustererJob::Cues::read(esm_InStream& inA) {
  inA >> base;
  // append adds to what is there, and cues from an earlier read would shift the pairing with the
  // records.
  cues.free();
  for (int32 i = 0; i < base.size(); ++i) inA >> cues.append();
  return inA;
}

esm_OutStream& vcr_DistributedClustererJob::write(esm_OutStream& outA) const {
  // A borrowing job has nothing in cuesE to write. The copy owns its data, so the second call goes
  // on to the line below.
  if (isBorrowing()) return vcr_DistributedClustererJob(*this).write(outA);
  return ebs_TmplRecord::write(outA);
}

esm_InStream& vcr_DistributedClustererJob::read(esm_InStream& inA) {
  // If reading raises, the job is left without a base, and cueInfoBase raises rather than
  // returning one that is half read.
  baseE = nullptr;
  ebs_TmplRecord::read(inA);
  // A part from 0 to below partsE also means that partsE is at least 1, so cost can divide by it.
  // With 2^31 as the limit, a further split by as many parts gives 2^62, which int64 still holds.
  if (partE < 0 || partE >= partsE || partsE > kMaxParts) {
    inA.raiseParseError("no job is part %lli of %lli",
                        static_cast<long long>(partE),
                        static_cast<long long>(partsE));
  }
  connect();
  return inA;
}

// Work grows with the number of pairs: 1000 cues in 4 parts cost 250000. A job without a base
// answers -1.
double vcr_DistributedClustererJob::cost() const {
  if (baseE == nullptr) return -1;
  const double cues = baseE->size();
  return cues * cues / static_cast<double>(partsE);
}

const vcr_CueInfoBase& vcr_DistributedClustererJob::cueInfoBase() const {
  if (baseE != nullptr) return *baseE;
  throw ert_Error(
      "vcr_CueInfoBase& vcr_DistributedClustererJob::cueInfoBase(): "
      "cueInfoBaseRefE not defined\n");
}

void vcr_DistributedClustererJob::createPartialJob(int64 partA, int64 partsA,
                                                   ebs_Job& jobA) const {
  auto* const job = ebs_cast<vcr_DistributedClustererJob>(jobA);
  if (job == nullptr) {
    throw ert_Error(
        "%s:\njobA (%s) must be %s\n",
        "void vcr_DistributedClustererJob::createPartialJob( int64 partA, "
        "int64 partsA, ebs_Job& jobA ) const",
        jobA.classId().name, classId().name);
  }
  *job = *this;
  // Parts of a part are numbered within the whole: part 1 of 2, split by 3, becomes parts 3, 4 and
  // 5 of 6.
  job->partE = partE * partsA + partA;
  job->partsE = partsE * partsA;
}

void vcr_DistributedClustererJob::run(int64 partA, int64 partsA,
                                      ebs_JobResult& resultA) const {
  auto* const result = ebs_cast<vcr_DistributedClustererJobResult>(resultA);
  if (result == nullptr) {
    throw ert_Error("%s:\nresultA (%s) must be '%s'", kRun,
                    resultA.classId().name, resultClassId().name);
  }
  if (partsA <= 0) {
    throw ert_Error("%s:\npartsA '%lli' <= 0", kRun,
                    static_cast<long long>(partsA));
  }
  if (partA < 0 || partA >= partsA) {
    throw ert_Error("%s:\npartA '%lli' out of range [0, %lli]", kRun,
                    static_cast<long long>(partA),
                    static_cast<long long>(partsA - 1));
  }
  const vcr_CueInfoBase& base = cueInfoBase();
  // Has to come before the relator is used, since it raises if there is none.
  base.checkConsistency();
  // A borrowing job uses the relator of the caller as it is; a copied or stored one can have lost
  // its connection.
  if (!isBorrowing() && base.relator->isDisconnected()) {
    throw ert_Error(
        "%s:\nThis job needs re-registration of a plugin to compute the "
        "result. Use function 'setPlugin'.",
        kRun);
  }
  // Raises for an unknown name before the result is changed.
  const vcr_ClusterFunction function = clusterFunction(functionNameE);
  result->id = idE;
  result->functionName = functionNameE;
  result->cache.filter = vcr_pairFilter(function);
  // The same numbering as in createPartialJob, so running part 2 of 3 here equals running that
  // partial job as a whole.
  result->cache.createPartialCache(thrE, base, partE * partsA + partA,
                                   partsE * partsA);
}

// Does nothing for a job without a relator of its own or with one that is connected. The base
// points to this same relator, so a later run sees the change.
void vcr_DistributedClustererJob::setPlugin(const ebs_Object* pluginPtrA) {
  if (!relatorE.ptr) return;
  auto& relator = relatorE.object<evc_Relator>();
  if (relator.isDisconnected()) relator.setParent(pluginPtrA);
}

FACE_NAMESPACE_END
