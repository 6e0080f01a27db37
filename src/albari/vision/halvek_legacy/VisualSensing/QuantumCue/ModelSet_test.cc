/*
 * Runs whole models on drawn faces, from the picture to the similarity of two cues. The tests
 * convert pictures of several persons and check that cues of one person are more similar than
 * those of different ones. They cover the advanced cues, the plain ones, and cues made in two
 * steps by way of a stored pre-cue.
 */
#include <algorithm>
#include <type_traits>

#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/JpvPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/MasterGraph.h"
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
  // Compares each pair once: 48 cues give 1128 pairs, 72 of them of one person.
  for (int32 i = 0; i < cues.size(); ++i) {
    for (int32 j = 0; j < i; ++j) {
      const float sim =
          relator.sim(cues.elementAs<evc_Cue>(i), cues.elementAs<evc_Cue>(j));
      // Cues follow each other person by person, so 0 to 3 belong to person 0 and 4 to 7 to person
      // 1.
      if (i / kPictures == j / kPictures) {
        leastSame = std::min(leastSame, sim);
      } else {
        mostOther = std::max(mostOther, sim);
      }
    }
  }
  // Even the worst pairs have to lie on their side of 0.67. A failure prints the other extreme
  // too.
  EXPECT_GT(leastSame, 0.67) << mostOther;
  EXPECT_LT(mostOther, 0.67) << leastSame;
}

constexpr char kPlainConverter[] = R"(vqc_Converter
epi_Module version = 2.01
module id = 1
process approved only = true
1.02
lm ref = NULL
feature vector creator ref = "./creator.txt"
qtz ref = "./quantizer.txt"
cue format id = 3
norm relator ref = "./plain_relator.txt"
set confidence = true
pre cue mode = 0
pre cue creator = NULL
)";

TEST(ModelSetTest, RunsTheConverterOfPlainCues) {
  const TestModelSet models;
  vqc_Relator relator;
  // The plain relator borrows the weights of the advanced one. It is not read from a stream, so
  // init() has to be called here, after data is set.
  relator.data = models.relator().data;
  relator.simFactor = 1;
  relator.init();
  // The converter refers to this file, so it is written before the module is made.
  models.write("plain_relator.txt", relator.toString());
  models.write("plain.emd", kPlainConverter);
  epi_GeneralModule converter = models.module("plain.emd");
  const auto cueOf = [&](int32 personA, int32 pictureA) {
    const epi_CommonDCR result =
        converter.process(carrierOf(drawStranger(personA, pictureA)));
    return result.object<vqc_Cue>(epi_MAIN_VISUAL_CUE);
  };
  EXPECT_GT(relator.sim(cueOf(0, 0), cueOf(0, 1)), 0.67);
  EXPECT_LT(relator.sim(cueOf(0, 0), cueOf(1, 0)), 0.67);
}

// For crops of 200 x 240 pixels.
template <typename Creator>
ebs_ObjectRef makePreCueCreator() {
  Creator creator;
  creator.refGraph.set(vqc_masterGraph());
  creator.refCenter = {0, -24, 12};
  creator.refWidth = 200;
  creator.refHeight = 240;
  // Dropped at compile time for the other creator, which need not have these fields.
  if constexpr (std::is_same_v<Creator, vpt_SclPreCueCreator>) {
    creator.refDistance = 60;
    creator.sclThr = 1.2f;
  }
  return ebs_ObjectRef(creator);
}

TEST(ModelSetTest, KnowsFacesThatWereKeptForLater) {
  const TestModelSet models;
  const vqc_AdvancedRelator relator = models.relator();
  vcv_ConverterModule module;
  module.readFile(models.path("converter.emd"));
  for (const ebs_ObjectRef& creator :
       {makePreCueCreator<vpt_SclPreCueCreator>(),
        makePreCueCreator<vpt_JpvPreCueCreator>()}) {
    module.preCueCreator = creator;
    for (int32 person = 0; person < 12; ++person) {
      // Puts the result back into the carrier, so that a second run starts from what the first one
      // left there.
      const auto process = [&](const char* modeA, epi_CommonDCR& carrierA) {
        module.execute("set pretemplate mode", modeA);
        carrierA = module.process(carrierA);
        carrierA.setTopFlag(true);
      };
      epi_CommonDCR direct = carrierOf(drawStranger(person, 0));
      process("off", direct);
      epi_CommonDCR later = carrierOf(drawStranger(person, 0));
      process("out", later);
      process("in", later);
      EXPECT_GT(relator.sim(direct.object<evc_Cue>(epi_MAIN_VISUAL_CUE),
                            later.object<evc_Cue>(epi_MAIN_VISUAL_CUE)),
                0.9)
          << creator.object()->classId().name << person;
    }
  }
}

}  // namespace

FACE_NAMESPACE_END
