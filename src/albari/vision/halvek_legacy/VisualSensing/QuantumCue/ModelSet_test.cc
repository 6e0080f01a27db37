#include <algorithm>

#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/JpvPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// From a picture to the answer, as products do it.
TEST(ModelSetTest, TellsPersonsApart) {
  constexpr int32 kPersons = 12, kPictures = 4;
  const TestModelSet models;
  const vqc_AdvancedRelator relator = models.relator();
  const ebs_ObjectArr cues = models.convertPersons(kPersons, kPictures);
  float leastSame = 1, mostOther = 0;
  for (int32 i = 0; i < cues.size(); ++i) {
    for (int32 j = 0; j < i; ++j) {
      const float sim =
          relator.sim(cues.elementAs<evc_Cue>(i), cues.elementAs<evc_Cue>(j));
      if (i / kPictures == j / kPictures) {
        leastSame = std::min(leastSame, sim);
      } else {
        mostOther = std::max(mostOther, sim);
      }
    }
  }
  EXPECT_GT(leastSame, 0.67) << mostOther;
  EXPECT_LT(mostOther, 0.67) << leastSame;
}

}  // namespace

FACE_NAMESPACE_END
