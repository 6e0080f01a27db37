/*
 * Checks that clustering can be cut into parts, sent as text or binary data and put together again
 * with the same outcome. A job is made from a threshold, a base of cues and a function name. Its
 * run() leaves the similar pairs of one part in a result, and the results of the parts are merged
 * until the cache is complete. Some tests take these steps one by one, others let a clusterer take
 * them through a processor. A job made directly borrows the base, which has to stay until the job
 * is done; one that was split off or read has cues of its own.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClustererJob.h"

#include <memory>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/DistributedClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/test_processor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginRelator.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using Job = vcr_DistributedClustererJob;
using Result = vcr_DistributedClustererJobResult;

// Keeps the order of the infos, so that one matcher can check the ids of all cues.
std::vector<int64> clusters(const evc_CueInfoArr& infosA) {
  std::vector<int64> clusters;
  for (const evc_CueInfo& info : infosA) clusters.push_back(info.outClusterId);
  return clusters;
}

// With the threshold of 0.5 that most tests use, five pairs are similar: 0-1, 1-2, 2-3, 3-4 and
// 6-7. The pair 4-5 stays just below it with 0.45.
class DistributedClustererJobTest : public testing::Test {
 protected:
  DistributedClustererJobTest()
      : cues(std::make_unique<ebs_ObjectArr>(makeCues(8, {{0, 1, .9f},
                                                          {1, 2, .8f},
                                                          {2, 3, .75f},
                                                          {3, 4, .9f},
                                                          {4, 5, .45f},
                                                          {6, 7, .6f}}))),
        infos(*cues, intArr({-1, -1, -1, -1, -1, -1, -1, -1})),
        base(relator) {
    base.create(infos, vcr_ALL_CUES);
  }

  // A pointer, so that a test can destroy the cues before the fixture ends. The order of the
  // members matters: infos is built from the cues and base from the relator.
  std::unique_ptr<ebs_ObjectArr> cues;
  const evc_Relator relator;
  evc_CueInfoArr infos;
  vcr_CueInfoBase base;
};

TEST_F(DistributedClustererJobTest, IsDoneInPartsElsewhere) {
  TestProcessor processor;
  vcr_DistributedClusterer clusterer;
  clusterer.setProcessor(&processor);
  for (const esm_IOType form : {esm_IO_TEXT, esm_IO_BINARY}) {
    processor.form = form;
    EXPECT_EQ(clusterer.createClusters(relator, 0.5f, infos), 3);
    // Cues 2 and 3 are in different clusters although their 0.75 is above the threshold, so a
    // chain of similar pairs is not enough to join all its cues. Cue 5 has no similar partner and
    // gets 0, which is not counted among the 3 clusters.
    EXPECT_THAT(clusters(infos), ElementsAre(1, 1, 1, 2, 2, 0, 3, 3));
  }
  // The rounds before left a 1 in infos[0], so the 0 shows that a failed call does not leave old
  // ids behind.
  processor.isWorking = false;
  EXPECT_EQ(clusterer.createClusters(relator, 0.5f, infos), -1);
  EXPECT_EQ(infos[0].outClusterId, 0);
}

// What other systems store goes along.
TEST(DistributedClustererJobTemplateTest, IsDoneInPartsElsewhere) {
  const ebs_ObjectArr persons = makePersons(2);
  std::vector<std::vector<uint32>> templates;
  ebs_ObjectArr cues;
  for (int32 i = 0; i < persons.size(); ++i) {
    evc_CompactCue compact;
    compact.create(persons.elementAs<evc_FloatCue>(i), 16);
    // When this vector grows, the inner vectors are moved and keep their buffers. The pointers
    // handed to the cues therefore stay valid as long as templates lives.
    templates.push_back(exported(compact));
    cues.append().ptr.adopt(new evc_ExtCue(templates.back().data()));
  }
  evc_CueInfoArr infos(cues, intArr({-1, -1, -1, -1, -1, -1, -1, -1}));
  const evc_CompactCueRelator templateRelator;
  evc_ExtRelator relator;
  relator.relator = &templateRelator;
  TestProcessor processor;
  vcr_DistributedClusterer clusterer;
  clusterer.setProcessor(&processor);
  EXPECT_EQ(clusterer.createClusters(relator, 0.7f, infos), 2);
  EXPECT_THAT(clusters(infos), ElementsAre(1, 1, 1, 1, 2, 2, 2, 2));
}

TEST_F(DistributedClustererJobTest, LeavesOutWhatIsNotAsked) {
  // Records 0 and 1 share a cluster, 2 has another and the rest have none. That matters to the
  // functions that build on existing clusters; createClusters still counts all five similar pairs.
  base[0].id = base[1].id = 0;
  base[2].id = 1;
  const auto pairs = [&](const char* functionA) {
    Result result;
    Job(0.5f, base, functionA, 0).run(result);
    // Afterwards each pair is there in both directions, so half of the values is the number of
    // pairs.
    result.cache.symmetrize();
    return result.cache.cachedValues / 2;
  };
  EXPECT_EQ(pairs("createClusters"), 5);
  EXPECT_EQ(pairs("assignClusters"), 3);
  EXPECT_EQ(pairs("mergeClusters"), 3);
  EXPECT_THAT(errorOf([&] { pairs("createcluster"); }),
              HasSubstr("invalid cluster function (createcluster)"));
}

TEST_F(DistributedClustererJobTest, IsKnownByWhatItDoes) {
  const Job job(0.5f, base, "createClusters", 0);
  // The number of threads changes how fast a job is done but not what comes out, so it must not
  // change the id. Threshold, function and the contents of the base do.
  EXPECT_EQ(Job(0.5f, base, "createClusters", 3).jobId(), job.jobId());
  EXPECT_NE(Job(0.6f, base, "createClusters", 0).jobId(), job.jobId());
  EXPECT_NE(Job(0.5f, base, "mergeClusters", 0).jobId(), job.jobId());
  // The first job keeps the id it was made with, even though it borrows the base that changes
  // here.
  base[0].attractId = 1;
  EXPECT_NE(Job(0.5f, base, "createClusters", 0).jobId(), job.jobId());
}

TEST_F(DistributedClustererJobTest, CanBeSplitAgain) {
  Job half, third;
  // Part 1 of 2, split into 3, has the parts 3 to 5 of 6. Its own part 1 is thus 1 * 3 + 1 = 4,
  // and the cost is a sixth of 8 * 8.
  Job(0.5f, base, "createClusters", 0).createPartialJob(1, 2, half);
  half.createPartialJob(1, 3, third);
  EXPECT_EQ(third.cost(), 64 / 6.);
  EXPECT_THAT(written(third), HasSubstr("job part =  4\n\tjob parts = 6\n"));
  EXPECT_EQ(Job().cost(), -1);
}

TEST_F(DistributedClustererJobTest, RefusesPartsThatCannotBe) {
  const std::string text = written(Job(0.5f, base, "createClusters", 0));
  // The part fields are written last, so the text before them and a new ending make a whole record
  // again.
  const size_t parts = text.find("job part =");
  for (const char* const damaged :
       {"job part = 2 job parts = 2 }", "job part = -1 job parts = 2 }",
        "job part = 0 job parts = 4611686018427387904 }"}) {
    EXPECT_THAT(
        errorOf([&] { readFrom<Job>(text.substr(0, parts) + damaged); }),
        HasSubstr("no job is part"));
  }
}

TEST_F(DistributedClustererJobTest, OwnsWhatItWasGivenAsACopy) {
  Result expected, result;
  Job copy;
  {
    const Job job(0.5f, base, "createClusters", 0);
    job.run(expected);
    // One part of one is the whole job, but with its own cues instead of the borrowed ones.
    job.createPartialJob(0, 1, copy);
  }
  // Whatever the copy still shared with the fixture would be gone from here on.
  cues.reset();
  base = vcr_CueInfoBase();
  copy.run(result);
  EXPECT_EQ(written(result), written(expected));
}

// Files hold no engine, so those who do the job bring theirs.
TEST(DistributedClustererJobPluginTest, GetsItsEngineBack) {
  ebs_ObjectArr cues;
  for (const uint8 name : {1, 2, 1}) {
    ebs_ByteArr body;
    body.append(name);
    cues.append().set(vcv_ConverterPluginModule().createCue(7, body));
  }
  vcv_RelatorPluginRelator relator;
  relator.parent = &cues;
  // Only the first and third cue have the same byte, so 0-2 is the one pair above 0.5. It counts
  // as 2 once the cache is symmetrized.
  relator.compare = [](void*, uint32, const void* body1A, int32,
                       const void* body2A, int32) {
    return *static_cast<const uint8*>(body1A) ==
                   *static_cast<const uint8*>(body2A)
               ? 0.9f
               : 0.1f;
  };
  const evc_CueInfoArr infos(cues, intArr({-1, -1, -1}));
  vcr_CueInfoBase base(relator);
  base.create(infos, vcr_ALL_CUES);
  const Job job(0.5f, base, "createClusters", 0);
  // The compare function cannot be written, so the job that is read back raises until setPlugin()
  // gives it a relator that has one.
  auto sent = readFrom<Job>(written(job));
  Result result;
  EXPECT_THAT(errorOf([&] { sent.run(result); }),
              HasSubstr("This job needs re-registration of a plugin"));
  sent.setPlugin(&relator);
  sent.run(result);
  result.cache.symmetrize();
  EXPECT_EQ(result.cache.cachedValues, 2);
}

TEST_F(DistributedClustererJobTest, MergesOnlyItsOwnResults) {
  Result first, second, merged;
  const Job job(0.5f, base, "createClusters", 0);
  job.run(0, 2, first);
  job.run(1, 2, second);
  // An empty result takes over the id of the first one merged into it. The source keeps its own,
  // unlike with mergeToAndClear().
  first.mergeTo(merged);
  EXPECT_EQ(merged.jobId(), job.jobId());
  EXPECT_FALSE(merged.isComplete());
  EXPECT_EQ(first.jobId(), job.jobId());

  Result other;
  Job(0.6f, base, "createClusters", 0).run(1, 2, other);
  EXPECT_THAT(errorOf([&] { other.mergeTo(merged); }),
              HasSubstr("job ids differ"));
  // With equal ids, the function name alone still has to stop the merge.
  other.id = job.jobId();
  other.functionName = "mergeClusters";
  EXPECT_THAT(
      errorOf([&] { other.mergeTo(merged); }),
      HasSubstr("function names differ (mergeClusters vs. createClusters)"));

  // That this completes the result also shows that the two refused merges left it as it was.
  second.mergeToAndClear(merged);
  EXPECT_TRUE(merged.isComplete());
  EXPECT_EQ(second.jobId(), 0);
}

TEST_F(DistributedClustererJobTest, SaysWhatIsWrong) {
  const Job job(0.5f, base, "createClusters", 0);
  Result result;
  EXPECT_THAT(errorOf([&] { job.run(0, 0, result); }),
              HasSubstr("partsA '0' <= 0"));
  EXPECT_THAT(errorOf([&] { job.run(1, 1, result); }),
              HasSubstr("partA '1' out of range [0, 0]"));
  EXPECT_THAT(errorOf([&] { Job().run(result); }),
              HasSubstr("cueInfoBaseRefE not defined"));
  // None of the failed runs has put its id into the result.
  EXPECT_EQ(result.jobId(), 0);

  // What does nothing, or something else, has not done the job.
  struct Idle : ebs_Processor {
    // Reports success in either case, so the clusterer has to find out from the result. Untouched,
    // it has id 0; with part 0 of 2 the id is right, but the cache lacks the other half.
    bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const override {
      if (doHalf) jobA.run(0, 2, resultA);
      return true;
    }
    bool doHalf = false;
  };
  Idle idle;
  vcr_DistributedClusterer clusterer;
  clusterer.setProcessor(&idle);
  const auto create = [&] { clusterer.createClusters(relator, 0.5f, infos); };
  EXPECT_THAT(errorOf(create), HasSubstr("job ids differ (0 vs. "));
  idle.doHalf = true;
  EXPECT_THAT(errorOf(create), HasSubstr("cache is incomplete"));
}

TEST_F(DistributedClustererJobTest, SurvivesDamagedData) {
  const ebs_ObjectArr few = makeCues(2, {{0, 1, 0.9f}});
  const evc_CueInfoArr fewInfos(few, intArr({-1, -1}));
  base.create(fewInfos, vcr_ALL_CUES);
  Job job;
  Job(0.5f, base, "createClusters", 0).createPartialJob(0, 1, job);
  int32 refused = 0;
  forDamagedData(job, [&](const std::string& dataA, esm_IOType ioTypeA) {
    // Reading and running are tried together, as some damage shows only when the job is run. Data
    // that still makes a valid job may pass, so only a minimum of refusals is asked for.
    refused += !errorOf([&] {
                  Result result;
                  readFrom<Job>(dataA, ioTypeA).run(result);
                }).empty();
  });
  EXPECT_GT(refused, 500);
}

}  // namespace

FACE_NAMESPACE_END
