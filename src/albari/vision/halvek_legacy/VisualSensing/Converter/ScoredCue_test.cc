/*
 * Checks that a scored cue compares just as the cue in it does, and that both cue and score come
 * back after being stored as text or as binary.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

testing::Environment* const library = startBeforeTests(&vcv_initLib);

TEST(ScoredCueTest, HandsRelatorsWhatItHolds) {
  const evc_FloatCue plain = makeFloatCue({0.5f, 0.25f});
  vcv_ScoredCue scored;
  scored.cueRef.set(plain);
  scored.score(0.75f);
  const evc_Relator relator;
  const float sim = plain.sim(plain);
  EXPECT_EQ(scored.sim(plain, relator), sim);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<vcv_ScoredCue>(written(scored, ioType), ioType);
    EXPECT_EQ(read.score(), 0.75f);
    // Both sides are scored here and get unwrapped; above, the plain cue passes through.
    EXPECT_EQ(scored.sim(read, relator), sim);
  }
}

}  // namespace

FACE_NAMESPACE_END
