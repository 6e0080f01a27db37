/*
 * Runs a clustering job in the calling thread but passes each quarter and its result through text
 * or binary form, so that a test covers reading and writing along with the merging.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_PROCESSOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_PROCESSOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClustererJob.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_util.h"

FACE_NAMESPACE_BEGIN

// Cuts jobs into quarters, sends them away as data, and puts together what
// comes back.
struct TestProcessor : ebs_Processor {
  bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const override {
    for (int64 part = 0; part < 4; ++part) {
      vcr_DistributedClustererJob quarter;
      jobA.createPartialJob(part, 4, quarter);
      const auto sent =
          readFrom<vcr_DistributedClustererJob>(written(quarter, form), form);
      vcr_DistributedClustererJobResult result;
      sent.run(result);
      // A quarter alone must not count as complete; the parts have to be merged into resultA
      // first.
      EXPECT_FALSE(result.isComplete());
      readFrom<vcr_DistributedClustererJobResult>(written(result, form), form)
          .mergeToAndClear(resultA);
    }
    // With isWorking false the caller is told of failure, though all four parts were merged.
    return isWorking;
  }

  esm_IOType form = esm_IO_BINARY;
  bool isWorking = true;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_TEST_PROCESSOR_H_
