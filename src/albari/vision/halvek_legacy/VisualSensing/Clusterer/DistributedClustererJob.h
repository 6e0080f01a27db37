#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERERJOB_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERERJOB_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Processor.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/ClustererCache.h"

FACE_NAMESPACE_BEGIN

// Similar cues that a job has found, or several parts of it.
class vcr_DistributedClustererJobResult
    : public ebs_TmplRecord<vcr_DistributedClustererJobResult, ebs_JobResult> {
 public:
  FACE_CLASS_ID(vcr_DistributedClustererJobResult)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("job id = ", selfA.id);
    visitA("function name = ", selfA.functionName);
    visitA("cache = ", selfA.cache);
  }

  int64 jobId() const override { return id; }
  bool isComplete() const override { return cache.isComplete(); }
  void clear() override;
  // Both take only results of the same job. If they raise, nothing changes.
  void mergeTo(ebs_JobResult& resultA) const override;
  void mergeToAndClear(ebs_JobResult& resultA) override;

  int64 id = 0;  // Of the job, or 0 for an empty result.
  ebs_String functionName;
  vcr_ClustererCache cache;

 private:
  void mergeTo(vcr_ClustererCache& cacheA, ebs_JobResult& resultA) const;
};

// Cues to compare with each other. A clusterer lends its own to a job. What is
// copied or read has cues and relator to itself, so that jobs can run side by
// side, in other threads or processes.
class vcr_DistributedClustererJob
    : public ebs_TmplRecord<vcr_DistributedClustererJob, ebs_Job> {
 public:
  FACE_CLASS_ID(vcr_DistributedClustererJob)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("job id =        ", selfA.idE);
    visitA("function name = ", selfA.functionNameE);
    visitA("cue info base = ", selfA.cuesE);
    visitA("relator =   ", selfA.relatorE);
    visitA("thr =       ", selfA.thrE);
    visitA("threads =   ", selfA.threadsE);
    visitA("job part =  ", selfA.partE);
    visitA("job parts = ", selfA.partsE);
  }

  vcr_DistributedClustererJob() = default;
  // The base has to outlive the job.
  vcr_DistributedClustererJob(float thrA, const vcr_CueInfoBase& baseA,
                              const ebs_String& functionNameA, int32 threadsA);
  vcr_DistributedClustererJob(const vcr_DistributedClustererJob& jobA);
  vcr_DistributedClustererJob& operator=(
      const vcr_DistributedClustererJob& jobA);
  using ebs_TmplRecord::operator=;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  int64 jobId() const override { return idE; }
  double cost() const override;
  const ebs_ClassId& resultClassId() const override {
    return vcr_DistributedClustererJobResult::staticClassId();
  }
  int64 partLimit() const override { return -1; }
  int64 runPartLimit() const override { return -1; }
  void createPartialJob(int64 partA, int64 partsA,
                        ebs_Job& jobA) const override;
  void run(int64 partA, int64 partsA, ebs_JobResult& resultA) const override;
  using ebs_Job::run;
  // For relators that only stand for others.
  void setPlugin(const ebs_Object* pluginPtrA) override;

  // Raises if there is none.
  const vcr_CueInfoBase& cueInfoBase() const;

 private:
  // Records with cues of their own.
  struct Cues {
    esm_OutStream& write(esm_OutStream& outA) const;
    esm_InStream& read(esm_InStream& inA);

    vcr_CueInfoBase base;
    ebs_ObjectArr cues;
  };

  // Whether a clusterer has lent it the cues.
  bool isBorrowing() const { return baseE != nullptr && baseE != &cuesE.base; }
  void connect();

  int64 idE = 0;
  ebs_String functionNameE;
  const vcr_CueInfoBase* baseE = nullptr;  // The clusterer's, or that below.
  Cues cuesE;
  ebs_ObjectRef relatorE;
  float thrE = 0;
  int32 threadsE = 0;
  int64 partE = 0;
  int64 partsE = 1;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_DISTRIBUTEDCLUSTERERJOB_H_
