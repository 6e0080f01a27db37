/*
 * Checks the scores that groups of cues get, by themselves and through a vfr_GroupRelator. Cues
 * with a fixed similarity take the place of real ones, so the expected numbers follow from those
 * of the members and the way of joining them. The last test reads a relator from the text of an
 * older version.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/GroupCue.h"

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// As similar to every other cue.
class FixedCue : public evc_Cue {
 public:
  explicit FixedCue(float simA) : simE(simA) {}
  float sim(const evc_Cue&) const override { return simE; }
  using evc_Cue::sim;

 private:
  const float simE;
};

vfr_GroupCue groupOf(std::initializer_list<float> simsA) {
  vfr_GroupCue group;
  for (const float sim : simsA)
    group.cues.append().ptr.adopt(new FixedCue(sim));
  return group;
}

TEST(GroupCueTest, CountsByItsBestMember) {
  const FixedCue other(0);
  EXPECT_EQ(groupOf({0.3f, 0.7f, 0.2f}).sim(other), 0.7f);
  // The best member has -0.1, but the group gives 0 instead.
  EXPECT_EQ(groupOf({-0.3f, -0.1f}).sim(other), 0);
  EXPECT_EQ(groupOf({0.3f, 0.7f}).sim(groupOf({0.9f})), 0.7f);
  EXPECT_EQ(groupOf({}).sim(other), 0);
}

struct JoinCase {
  vfr_GroupSimType type;
  bool ignoresNegatives;
  // The list only refers to its numbers. The array behind it lives as long as cases does, so a
  // JoinCase copied out of there must not outlive it.
  std::initializer_list<float> sims;
  float expected;
};

TEST(GroupRelatorTest, JoinsTheSimilaritiesOfMembers) {
  // With vfr_GS_AVG, 0.6 and -0.2 give 0.4 / 2 = 0.2, or 0.6 / 1 without the negative one, or -1
  // if no member is left. The median of four is the upper one of the middle two, 0.7 rather than
  // 0.5.
  const JoinCase cases[] = {{vfr_GS_AVG, false, {0.6f, -0.2f}, 0.2f},
                            {vfr_GS_AVG, true, {0.6f, -0.2f}, 0.6f},
                            {vfr_GS_AVG, false, {-0.6f, -0.2f}, 0},
                            {vfr_GS_AVG, true, {-0.6f, -0.2f}, -1},
                            {vfr_GS_RMS, false, {0.6f, 0.8f}, 0.707107f},
                            {vfr_GS_RMC, false, {0.5f, 0.5f}, 0.500035f},
                            {vfr_GS_MAX, true, {-0.6f, -0.2f}, -0.2f},
                            {vfr_GS_MAX, false, {}, 0},
                            {vfr_GS_MED, false, {0.1f, 0.9f, 0.5f, 0.7f}, 0.7f},
                            {vfr_GroupSimType{9}, false, {0.5f}, 0}};
  for (const JoinCase& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.expected));
    vfr_GroupRelator relator;
    relator.simType = c.type;
    relator.ignoresNegatives = c.ignoresNegatives;
    const FixedCue other(0);
    EXPECT_NEAR(relator.sim(groupOf(c.sims), other), c.expected, 2e-6);
  }
}

TEST(GroupRelatorTest, ComparesEveryMemberWithEveryOther) {
  vfr_GroupRelator relator;
  relator.simType = vfr_GS_AVG;
  // Six pairs: (3 * 0.2 + 3 * 0.6) / 6 = 0.4.
  EXPECT_FLOAT_EQ(relator.sim(groupOf({0.2f, 0.6f}), groupOf({1, 1, 1})), 0.4f);
  EXPECT_EQ(relator.sim(FixedCue(0.3f), groupOf({1, 1})), 0.3f);
  relator.subRelator.set(relator);
  EXPECT_EQ(relator.sim(FixedCue(0.3f), FixedCue(1)), 0.3f);
  relator.simType = vfr_GS_RMC;
  relator.ignoresNegatives = true;
  // The settings alone cause this error, since the one similarity here is 1.
  EXPECT_THAT(errorOf([&] { relator.sim(FixedCue(1), groupOf({1})); }),
              HasSubstr("neg sim handling not implemented for vfr_GS_RMC"));
}

TEST(GroupRelatorTest, ReadsOldFiles) {
  vfr_GroupRelator relator;
  readFrom(
      "vfr_GroupRelator 1.00\nsim type = vfr_GS_MED\nsub dim = 12\nsub relator "
      "= NULL\n",
      relator);
  EXPECT_EQ(relator.simType, vfr_GS_MED);
  EXPECT_FALSE(relator.ignoresNegatives);
}

}  // namespace

FACE_NAMESPACE_END
