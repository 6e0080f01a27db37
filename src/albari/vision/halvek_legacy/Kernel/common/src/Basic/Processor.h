#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PROCESSOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PROCESSOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Work that can be done in parts, by whoever has time for it:
//
//   job.run(result);                                   // All of it,
//   for (int64 i = 0; i < 4; ++i) job.run(i, 4, part[i]);  // or quarters,
//   for (Result& part : parts) part.mergeToAndClear(result);  // put together.

// What a job has found out.
class ebs_JobResult : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_JobResult)

  // Whose result it is; 0 for nobody's yet. Results of different jobs don't
  // merge.
  virtual int64 jobId() const { return 0; }
  virtual bool isComplete() const { return false; }
  virtual void clear() = 0;
  virtual void mergeTo(ebs_JobResult& resultA) const = 0;
  virtual void mergeToAndClear(ebs_JobResult& resultA);
};

class ebs_Job : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_Job)

  virtual int64 jobId() const { return 0; }
  virtual double cost() const { return -1; }  // Negative if unknown.
  virtual const ebs_ClassId& resultClassId() const = 0;
  virtual int64 partLimit() const { return 0; }
  virtual int64 runPartLimit() const { return 0; }
  // Makes another job do only this part, counted from 0. Raises if jobs of this
  // class can't be split.
  virtual void createPartialJob(int64 partA, int64 partsA, ebs_Job& jobA) const;
  virtual void run(int64 partA, int64 partsA, ebs_JobResult& resultA) const = 0;
  virtual void run(ebs_JobResult& resultA) const { run(0, 1, resultA); }
  // An object that helps, if the job can use it.
  virtual void setPlugin(const ebs_Object*) {}
};

// Does jobs, here and now. Processors are all equal.
class ebs_Processor : public ebs_TmplInterface<ebs_Processor> {
 public:
  FACE_CLASS_ID(ebs_Processor)

  // Whether it was done.
  virtual bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const;
};

// Has a function do them. Copies and files don't take the function over.
class ebs_CallbackProcessor
    : public ebs_TmplRecord<ebs_CallbackProcessor, ebs_Processor> {
 public:
  FACE_CLASS_ID(ebs_CallbackProcessor)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};

  using Callback = bool (*)(void* userDataA, const ebs_Job& jobA,
                            ebs_JobResult& resultA);

  ebs_CallbackProcessor() = default;
  ebs_CallbackProcessor(const ebs_CallbackProcessor&) = delete;

  ebs_CallbackProcessor& operator=(const ebs_CallbackProcessor&) {
    return *this;
  }
  using ebs_TmplRecord::operator=;

  // Raises without a function.
  bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const override;

  Callback callback = nullptr;
  void* userData = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_PROCESSOR_H_
