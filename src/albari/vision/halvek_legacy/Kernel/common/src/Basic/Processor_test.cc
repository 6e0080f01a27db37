/*
 * Runs a small summing job through both processors, in one piece and in parts, and checks how a
 * callback processor is copied, compared and stored. SumJob adds to the Sum it is given without
 * resetting it, so totals grow over repeated runs until clear() is called. The fixture gives each
 * test a fresh result.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Processor.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

struct Sum : ebs_JobResult {
  void clear() override { sum = 0; }
  void mergeTo(ebs_JobResult& resultA) const override {
    dynamic_cast<Sum&>(resultA).sum += sum;
  }
  int32 sum = 0;
};

// Adds the numbers below 100.
struct SumJob : ebs_Job {
  const ebs_ClassId& resultClassId() const override {
    return ebs_JobResult::staticClassId();
  }
  using ebs_Job::run;
  // Overriding this one hides the run() that takes only a result, hence the using declaration
  // before it.
  void run(int64 partA, int64 partsA, ebs_JobResult& resultA) const override {
    Sum& result = dynamic_cast<Sum&>(resultA);
    // Each part takes every partsA-th number, so the parts don't overlap. Of three parts, part 1
    // adds 1, 4, up to 97, and the sums 1683, 1617 and 1650 make 4950.
    for (int64 i = partA; i < 100; i += partsA) result.sum += i;
  }
};

class ProcessorTest : public testing::Test {
 protected:
  const SumJob job{};
  Sum result;
};

TEST_F(ProcessorTest, RunsJobs) {
  EXPECT_TRUE(ebs_Processor().process(job, result));
  EXPECT_EQ(result.sum, 4950);
}

TEST_F(ProcessorTest, CallsItsFunction) {
  ebs_CallbackProcessor processor;
  EXPECT_THAT(errorOf([&] { processor.process(job, result); }),
              HasSubstr("No callback defined."));
  int32 calls = 0;
  processor.userData = &calls;
  processor.callback = [](void* userDataA, const ebs_Job& jobA,
                          ebs_JobResult& resultA) {
    jobA.run(resultA);
    // False for the first call and true for the second, which shows that process() hands on the
    // function's answer. The job runs both times, hence the doubled sum.
    return ++*static_cast<int32*>(userDataA) > 1;
  };
  EXPECT_FALSE(processor.process(job, result));
  EXPECT_TRUE(processor.process(job, result));
  EXPECT_EQ(result.sum, 2 * 4950);

  // The function stays with its processor.
  const ebs_ObjectPtr clone = processor.clone();
  EXPECT_EQ(dynamic_cast<ebs_CallbackProcessor&>(*clone).callback, nullptr);
  // Assigned through the base class, as code that doesn't know the exact type would do it. The
  // callback of the target must survive, though the clone has none.
  static_cast<ebs_Object&>(processor) = *clone;
  EXPECT_NE(processor.callback, nullptr);
  // A plain processor is another class than the target, and assigning it raises.
  EXPECT_THROW(processor = ebs_Processor(), ert_Error);
  EXPECT_TRUE(processor == ebs_Processor());
}

TEST_F(ProcessorTest, PutsPartsTogether) {
  for (int64 part = 0; part < 3; ++part) {
    Sum partResult;
    job.run(part, 3, partResult);
    partResult.mergeToAndClear(result);
    EXPECT_EQ(partResult.sum, 0);
  }
  EXPECT_EQ(result.sum, 4950);
  SumJob partialJob;
  // SumJob declares no class id of its own, so the message names its base.
  EXPECT_THAT(errorOf([&] { job.createPartialJob(0, 2, partialJob); }),
              HasSubstr("This function is not available in 'ebs_Job'"));
}

TEST_F(ProcessorTest, HasTheFormOfStoredFiles) {
  ebs_CallbackProcessor processor;
  // The version 100 of the record appears as 1.00, and having no fields leaves the braces empty.
  EXPECT_EQ(written(processor), "ebs_CallbackProcessor 1.00\n{\n}\n");
  readFrom(written(processor, esm_IO_BINARY), processor, esm_IO_BINARY);
  readFrom(written(processor), processor);
  // A repeated class name and the words "version =" must be accepted as well.
  readFrom("ebs_CallbackProcessor ebs_CallbackProcessor version = 1.00\n{ }",
           processor);
  EXPECT_THAT(
      errorOf([&] { readFrom("ebs_CallbackProcessor 1.00 { x }", processor); }),
      HasSubstr("'}' expected"));
}

}  // namespace

FACE_NAMESPACE_END
