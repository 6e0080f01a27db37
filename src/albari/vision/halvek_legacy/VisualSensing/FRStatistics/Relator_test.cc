/*
 * Checks the similarity of two cues with and without a scalar map, then that of one cue to
 * several, with and without a relator and a normer. The second relator is also written and read in
 * binary form before it is used, so its fields have to survive that.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Relator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(ScalarMapRelatorTest, MapsWhatCuesHaveInCommon) {
  const evc_FloatCue cue1 = makeFloatCue({1, 0.5f});
  const evc_FloatCue cue2 = makeFloatCue({0.5f, 0.5f});
  vfs_ScalarMapRelator relator;
  // The common vector is (0.5, 0.25), and this is its sum.
  EXPECT_EQ(relator.sim(cue1, cue2), 0.75f);
  readFrom(
      "vfs_ScalarMapRelator 1.00\nscalar map = vfs_KernelScalarMap 1.00\n"
      "kernel = est_IdentityKernel 1.00\nvec = ets_FloatVec ( 0.4 0 )\n",
      relator);
  // The map gives 0.4 * 0.5 = 0.2, and (0.2 + 1) / 2 is 0.6.
  EXPECT_FLOAT_EQ(relator.sim(cue1, cue2), 0.6f);
}

TEST(RelatorSimNormerArrRelatorTest, NormalizesAllSimilarities) {
  ebs_ObjectArr cues;
  for (const float feature : {0.0f, 1.0f}) {
    cues.append().set(makeFloatCue({feature}));
  }
  const evc_FloatCue cue = makeFloatCue({2});
  ebs_FloatArr plain, sims;
  evc_ArrRelator().sim(cue, cues, plain);
  vfs_RelatorSimNormerArrRelator relator;
  relator.sim(cue, cues, sims);
  EXPECT_EQ(sims, plain);

  relator.relator.set(vfs_ScalarMapRelator());  // 0 and 2.
  relator.simNormer.set(vfs_AvgSimNormer());
  ebs_ObjectRef read;
  readFrom(written(relator, esm_IO_BINARY), read, esm_IO_BINARY);
  read.object<evc_ArrRelator>().sim(cue, cues, sims);
  // The mean of 0 and 2 is 1, which moves to 0.5; the others end up half as far from it.
  EXPECT_THAT(sims, testing::ElementsAre(0, 1));
}

}  // namespace

FACE_NAMESPACE_END
