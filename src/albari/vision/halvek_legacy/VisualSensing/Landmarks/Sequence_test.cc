// Features that are made of others.

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Configure.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tree.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Looks at no pixel: each of its stages adds 1, and the last one in use
// decides. Its class is one that files know.
class StagedFeature : public TestObject<StagedFeature, vlf_CompactQuadFeature> {
 public:
  // Active stages start at the full count, so a fresh feature of 3 stages has activity 3.
  explicit StagedFeature(int32 stagesA, int32 statusA = vbs_PASSED)
      : statusE(statusA) {
    stageSizeArrE.size(stagesA, false);
    activeStagesE = stagesA;
  }
  StagedFeature(const StagedFeature&) = default;

  float activity(const vlf_Patch&) const override {
    return static_cast<float>(activeStagesE);
  }
  // Adds to the activity and stages already in the opinion but overwrites the status. Features run
  // one after another on the same opinion thus leave their totals and the last verdict.
  int32 evaluate(const vlf_Patch& patchA,
                 vlf_Opinion& opinionA) const override {
    opinionA.activity += activity(patchA);
    opinionA.stages += activeStagesE;
    return opinionA.status = statusE;
  }
  using vlf_Feature::evaluate;

 private:
  int32 statusE;
};

vlf_Sequence sequence(std::initializer_list<StagedFeature> featuresA) {
  vlf_Sequence sequence;
  for (const StagedFeature& feature : featuresA) sequence.append(feature);
  return sequence;
}

TEST(SequenceTest, StopsAtTheFirstDecision) {
  for (const int32 status : {vbs_REJECTED, vbs_ACCEPTED}) {
    // A fresh opinion for each status, because evaluate adds to what it finds.
    vlf_Opinion opinion;
    EXPECT_EQ(
        sequence({StagedFeature(3), StagedFeature(4, status), StagedFeature(5)})
            .evaluate(vlf_Patch(), opinion),
        status);
    // 3 from the feature that passes plus 4 from the one that decides; 12 would mean that the
    // third had run as well.
    EXPECT_EQ(opinion.activity, 7);
    EXPECT_EQ(opinion.stages, 7u);
  }
  EXPECT_EQ(sequence({StagedFeature(3)}).test(vlf_Patch(), 1), vbs_PASSED);
}

struct StagesCase {
  int32 asked, active;
  float activity;
};

// The cases run in order on one object. Asking for 5 uses all 3 stages of the first feature and 2
// of the second; 7 ends exactly between two features; 100 is cut to the 12 that exist. That 100
// follows 2 also shows that lowering the count loses no stages.
TEST(SequenceTest, CountsActiveStagesOverAllFeatures) {
  vlf_Sequence features =
      sequence({StagedFeature(3), StagedFeature(4), StagedFeature(5)});
  EXPECT_EQ(features.stages(), 12);
  for (const auto& [asked, active, activity] :
       {StagesCase{5, 5, 5}, StagesCase{7, 7, 7}, StagesCase{2, 2, 2},
        StagesCase{100, 12, 12}}) {
    features.activeStages(asked);
    EXPECT_EQ(features.activeStages(), active);
    EXPECT_EQ(features.activity(vlf_Patch()), activity);
  }
  // Zero is refused with an error rather than raised to 1.
  EXPECT_THAT(errorOf([&] { features.activeStages(0); }),
              EndsWith("stagesA <= 0"));
  features.activeStages(1);
  features.resetActiveStages();
  EXPECT_EQ(features.activeStages(), 12);
}

// An empty sequence can still be asked for a verdict, and rejects. Only its specs raise, as there
// is no feature to give them.
TEST(SequenceTest, MayBeEmpty) {
  const vlf_Sequence empty;
  EXPECT_EQ(empty.test(vlf_Patch()), vbs_REJECTED);
  EXPECT_EQ(empty.transRange(), 1);
  EXPECT_EQ(empty.patchWidth() + empty.stages(), 0);
  EXPECT_THAT(
      errorOf([&] { empty.specs(); }),
      EndsWith(
          " const vlf_Specs& vlf_Sequence::specs() const:\nsequence is empty"));
}

// Goes through text both ways: what was read must be written again unchanged, and turning the copy
// must leave the original at roll 0.
TEST(SequenceTest, HoldsOnlyFeatures) {
  vlf_Sequence features;
  features.append(markFeature());
  const std::string data = written(features);
  vlf_Sequence copy = readFrom<vlf_Sequence>(data);
  EXPECT_EQ(written(copy), data);
  copy.roll(90);
  EXPECT_EQ(copy.specs().roll, 90);
  EXPECT_EQ(features.specs().roll, 0);
  // A well-formed array whose element is a vlf_Specs must raise. The copy that it was read into
  // then rejects.
  EXPECT_NE(errorOf([&] {
              readFrom("vlf_Sequence 1.00 arr = ebs_ObjectArr 1.00 size = 1 " +
                           written(ebs_ObjectRef(vlf_Specs())) +
                           " active size = 1",
                       copy);
            }),
            "");
  EXPECT_EQ(copy.test(vlf_Patch()), vbs_REJECTED);

  std::string unused = data;
  // Changes the last "= 1" of the text. If there were none, rfind would give npos and replace
  // would throw, so the test cannot go on with unchanged text by mistake.
  unused.replace(unused.rfind("= 1"), 3, "= -1");
  copy = readFrom<vlf_Sequence>(unused);
  EXPECT_EQ(copy.activeStages(), features.activeStages());
  EXPECT_EQ(copy.test(vlf_Patch()), vbs_REJECTED);
}

// The feature adds 3 to the activity of the branch.
TEST(TreeTest, FollowsTheBranchThatItsActivityChooses) {
  // A branch without a feature to evaluate hands back the status that the opinion came with.
  vlf_Branch branch;
  vlf_Opinion unchanged;
  unchanged.status = vbs_ACCEPTED;
  EXPECT_EQ(branch.evaluate(vlf_Patch(), unchanged), vbs_ACCEPTED);

  branch.eval.set(StagedFeature(3));
  branch.thr = 3;
  vlf_Opinion opinion;
  // Starts at a wrong value to show that the branch overwrites the confidence with its activity
  // instead of adding to it.
  opinion.confidence = 99;
  EXPECT_EQ(branch.evaluate(vlf_Patch(), opinion), vbs_PASSED);
  EXPECT_EQ(opinion.confidence, 3);
  // An activity equal to the threshold of 3 passed above. Now 3 lies below 3.5, which leads to the
  // negative side; while nothing is set there, the branch rejects.
  branch.thr = 3.5f;
  EXPECT_EQ(branch.test(vlf_Patch()), vbs_REJECTED);
  branch.neg.set(StagedFeature(2, vbs_ACCEPTED));
  EXPECT_EQ(branch.test(vlf_Patch()), vbs_ACCEPTED);
  // 3 from the deciding feature plus 2 from the one on the negative side.
  EXPECT_EQ(branch.activity(vlf_Patch()), 5);

  vlf_Tree tree;
  tree.root.set(branch);
  EXPECT_EQ(tree.test(vlf_Patch()), vbs_ACCEPTED);
  EXPECT_EQ(tree.activity(vlf_Patch()), 5);
  // A tree answers -1 instead of a count, so callers must treat a negative number of stages as
  // unknown.
  EXPECT_EQ(tree.activeStages(), -1);
  tree.root.set(vlf_Branch());
  EXPECT_EQ(tree.test(vlf_Patch()), vbs_REJECTED);
  EXPECT_EQ(tree.test(vlf_Patch(), 1), vbs_REJECTED);
}

TEST(TreeTest, TurnsWithItsFeatures) {
  vlf_Specs specs;
  specs.roll = 135;
  vlf_Tree tree;
  // Without a root the tree passes, whereas a root that is an empty branch makes it reject.
  EXPECT_EQ(tree.test(vlf_Patch()), vbs_PASSED);
  tree.specs(specs);
  vlf_Branch branch;
  branch.eval.set(markFeature());
  tree.root.set(branch);
  tree.roll(90);
  // The tree keeps specs of its own beside those of its root, and roll turns both: 135 + 90 = 225
  // wraps to -135, while the branch goes from 0 to 90.
  EXPECT_EQ(tree.specs().roll, -135);
  EXPECT_EQ(tree.root.object<vlf_Branch>().specs().roll, 90);
  EXPECT_EQ(written(readFrom<vlf_Tree>(written(tree))), written(tree));
}

struct ConfigureCase {
  const char* command;
  float pan, roll;
  int32 activeStages;
};

TEST(ConfigureTest, RunsCommandsInOrder) {
  // Each case starts from pan 10, roll 20 and 4 stages. Mirroring "ver" gives roll 180 - 20 = 160.
  // Setting roll to 30 and then turning by -90 gives -60; the other order would give 30. Clipping
  // takes stages away, 4 - 1 = 3, but keeps the result between 1 and 4: clipping 9 leaves 1, and
  // the smallest int32, whose difference from 4 does not fit in an int32, leaves 4.
  for (const auto& [command, pan, roll, activeStages] :
       {ConfigureCase{"", 10, 20, 4}, ConfigureCase{"mirror hor;", -10, -20, 4},
        ConfigureCase{"mirror ver;", -10, 160, 4},
        ConfigureCase{"roll 90 ; clip\tstages = 1;", 10, 110, 3},
        ConfigureCase{"specs roll = 30; roll -90;", 10, -60, 4},
        ConfigureCase{"specs pan=-5; active stages=2;", -5, 20, 2},
        ConfigureCase{"active stages=2; active stages = all;", 10, 20, 4},
        ConfigureCase{"clip stages = 9;", 10, 20, 1},
        ConfigureCase{"clip stages = -2147483648;", 10, 20, 4}}) {
    StagedFeature feature(4);
    vlf_Specs specs;
    specs.pan = 10;
    specs.roll = 20;
    feature.specs(specs);
    vlf_configure(feature, command);
    EXPECT_EQ(feature.specs().pan, pan) << command;
    EXPECT_EQ(feature.specs().roll, roll) << command;
    EXPECT_EQ(feature.activeStages(), activeStages) << command;
  }
}

// Unlike a single feature, which keeps one stage, a sequence raises when clipping leaves none: 7 -
// 7 = 0. The failed command changes nothing, so the next one gives 7 - 5 = 2.
TEST(ConfigureTest, LeavesSequencesTheirStages) {
  vlf_Sequence features = sequence({StagedFeature(3), StagedFeature(4)});
  EXPECT_THAT(errorOf([&] { vlf_configure(features, "clip stages = 7;"); }),
              EndsWith("stagesA <= 0"));
  vlf_configure(features, "clip stages = 5;");
  EXPECT_EQ(features.activeStages(), 2);
}

TEST(ConfigureTest, RefusesWhatItDoesNotUnderstand) {
  StagedFeature feature(4);
  // The message quotes the command without its blanks.
  EXPECT_THAT(errorOf([&] { vlf_configure(feature, "mirror hor"); }),
              EndsWith("command 'mirrorhor' must terminate with ';'"));
  for (const char* const command :
       {";", "mirror;", "mirror vert;", "turn 90;"}) {
    EXPECT_THAT(errorOf([&] { vlf_configure(feature, command); }),
                HasSubstr("Could not parse"))
        << command;
  }
}

}  // namespace

FACE_NAMESPACE_END
