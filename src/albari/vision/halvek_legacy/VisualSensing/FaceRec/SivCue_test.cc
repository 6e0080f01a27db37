#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SivCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kText[] =
    R"(vfr_SivCue 1.00
id = 0
vec arr = ebs_ObjectArr { ets_FloatVec ( 1 0 ) }
thr arr = ebs_FloatArr ( )
wgt arr = ebs_FloatArr ( 1 )
fermi center = 0.5
fermi factor = 4
status arr = ebs_FloatArr ( )
)";

vfr_SivCue cueOf(std::initializer_list<ebs_ObjectPtr> partsA) {
  vfr_SivCue cue;
  for (const ebs_ObjectPtr& part : partsA) {
    cue.parts.append().set(*part);
    cue.weights.append(1);
  }
  return cue;
}

TEST(SivCueTest, ComparesVectorsOfAFileWithOthers) {
  ebs_ObjectRef ref;
  readFrom(kText, ref);
  vfr_SivCue other = ref.object<vfr_SivCue>();
  other.parts[0].set(floatVec({0.6f, 0.8f}));
  EXPECT_NEAR(ref.object<vfr_SivCue>().sim(other), 0.597968, 1e-6);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vfr_SivCue>(written(other, ioType), ioType);
    EXPECT_EQ(written(copy), written(other));
  }
}

TEST(SivCueTest, ComparesAsManyPartsAsBothHave) {
  const ebs_ObjectPtr x = floatVec({1, 0}).clone();
  const ebs_ObjectPtr diagonal = floatVec({0.6f, 0.8f}).clone();
  const vfr_SivCue cue = cueOf({x, x, diagonal});
  ebs_FloatArr sims;
  cue.simArr(cueOf({diagonal, x}), sims);
  EXPECT_THAT(sims, ElementsAre(0.6f, 1));
  EXPECT_EQ(cue.sim(vfr_SivCue()), 0);
}

TEST(SivCueTest, ComparesCuesAndCompactVectors) {
  const auto floatCue = makeFloatCue({0.6f, 0.8f});
  const vfr_SivCue cues = cueOf({floatCue.clone()});
  ebs_FloatArr sims;
  cues.simArr(cues, sims);
  EXPECT_THAT(sims, ElementsAre(floatCue.sim(floatCue)));
  const vfr_SivCue compact =
      cueOf({ets_CompactVec(floatVec({0.6f, 0.8f}), 12).clone()});
  compact.simArr(compact, sims);
  EXPECT_NEAR(sims[0], 1, 1e-3);
  // Nothing can be said of other objects: the logistic function of -2.
  const vfr_SivCue others = cueOf({ebs_FloatArr().clone()});
  EXPECT_NEAR(others.sim(others), 0.1192, 1e-4);
}

TEST(SivCueTest, RefusesWhatItCannotCompare) {
  const vfr_SivCue cue = cueOf({floatVec({1, 0}).clone()});
  EXPECT_THAT(errorOf([&] { cue.sim(makeFloatCue({1})); }),
              HasSubstr("incorrect cueA (evc_FloatCue); must be vfr_SivCue"));
  vfr_SivCue other = cue;
  other.id = 1;
  EXPECT_THAT(errorOf([&] { cue.sim(other); }), HasSubstr("cue id mismatch"));
  other = cue;
  other.weights.clear();
  EXPECT_THAT(errorOf([&] { other.sim(cue); }),
              HasSubstr("0 weights for 1 parts"));
  EXPECT_NE(errorOf([&] { cue.sim(cueOf({floatVec({1}).clone()})); }), "");
  EXPECT_NE(errorOf([&] { cue.sim(cueOf({makeFloatCue({1}).clone()})); }), "");
}

}  // namespace

FACE_NAMESPACE_END
