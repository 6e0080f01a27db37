/*
 * Tests the defaults of evc_Clusterer through two small classes. One adds only what is needed to
 * create an object and so shows the refusals; the other clusters cue infos and so shows how
 * integer arrays are translated on the way in and out.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class TestClusterer : public evc_Clusterer {
 public:
  using evc_Clusterer::createClusters;
  // Pure virtual in the base class, so it must be there, though no test calls it.
  int32 createClusterSubSet(const ebs_ObjectCollection&, const evc_Relator&,
                            int32, ebs_IntArr&) const override {
    return 0;
  }
};

// Puts every cue into a cluster of its own, unless it has one.
class LonelyClusterer : public TestClusterer {
 public:
  using evc_Clusterer::createClusters;
  int32 createClusters(const evc_Relator&, float,
                       evc_CueInfoArr& cueInfoArrA) const override {
    int64 next = 10;
    for (evc_CueInfo& info : cueInfoArrA) {
      // In cue infos 0 stands for no cluster, where integer arrays have -1.
      info.outClusterId = info.inClusterId != 0 ? info.inClusterId : next++;
    }
    return cueInfoArrA.assignedCount();
  }
};

TEST(ClustererTest, TranslatesIntegerArrays) {
  ebs_ObjectArr cues;
  ebs_IntArr ids;
  for (const int32 id : {-1, 3, -1}) {
    cues.append().set(makeFloatCue({1}));
    ids.append(id);
  }
  // The numbers are one higher inside: -1, 3, -1 go in as 0, 4, 0, become 10, 4, 11 and come back
  // as 9, 3, 10. The result is 2, for the two cues that had no cluster.
  EXPECT_EQ(LonelyClusterer().createClusters(cues, evc_Relator(), ids), 2);
  EXPECT_EQ(written(ids), "ebs_IntArr size = 3 ( 9, 3, 10 )");
}

TEST(ClustererTest, SaysWhatItDoesNotSupport) {
  TestClusterer clusterer;
  ebs_ObjectArr cues;
  ebs_IntArr ids;
  // These ask for no more than the defaults offer and must not raise.
  clusterer.setThreads(1);
  clusterer.setMemoryLimit(-1);
  EXPECT_THAT(errorOf([&] { clusterer.setThreads(2); }),
              HasSubstr("evc_Clusterer only supports one thread"));
  EXPECT_THAT(errorOf([&] { clusterer.setMemoryLimit(0); }),
              HasSubstr("memory limit is not supported"));
  EXPECT_THAT(errorOf([&] {
                // A maximum of 0 is refused before the clustering is tried.
                clusterer.createClusters(cues, evc_Relator(), ids, 0.5f, 0);
              }),
              HasSubstr("maxClusterSizeA >= 0 is not supported"));
  EXPECT_THAT(
      errorOf([&] { clusterer.createClusters(cues, evc_Relator(), ids); }),
      HasSubstr("not supported by the current clusterer module"));
}

}  // namespace

FACE_NAMESPACE_END
