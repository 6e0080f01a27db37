/*
 * Runs the converter module on small made-up faces, with test creators and a test detector whose
 * results are known. Its cues hold four numbers that show which image, landmarks and score reached
 * the creator. The tests follow a face through packing, unpacking and restoring, then cover the
 * sources of the score, errors, commands and stored text. Modes stay set from one call to the next
 * within a test, so the order of the steps matters.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_detectors.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Has no landmarker, scorer or score tag, so the score is the preset 0.7 until a test adds a
// source.
vcv_ConverterModule converter() {
  vcv_ConverterModule module;
  module.cueCreator.set(vfx_TestCueCreator());
  module.preCueCreator.set(vfx_TestPreCueCreator());
  return module;
}

// Moves landmarks by 1 to the right, and is sure by 0.25.
vde_LandmarkerModule landmarker() {
  vap_initLib();
  vap_TestLocalDetector detector;
  detector.confidence = 0.25f;
  vde_LandmarkerModule module;
  module.localDetector.set(detector);
  return module;
}

// The reference leads into the carrier and must not outlive it.
const ets_FloatVec& features(const epi_CommonDCR& carrierA) {
  return carrierA.object<evc_FloatCue>(epi_MAIN_VISUAL_CUE).features;
}

TEST(ConverterModuleTest, MakesTemplatesOfPictures) {
  vcv_ConverterModule module = converter();
  const epi_CommonDCR gray = module.process(faceCarrier(true));
  // The width of the image, whether it has colour, the x of a landmark, and the score.
  EXPECT_THAT(features(gray), ElementsAre(32, 0, 5, 0.7f));
  EXPECT_EQ(gray.confidence(), 0.7f);
  module.cueCreator.object<vfx_TestCueCreator>().wantsColor = true;
  EXPECT_THAT(features(module.process(faceCarrier(true))),
              ElementsAre(32, 1, 5, 0.7f));
  // Asking for colour does not demand it: a grey picture still gives a template, with 0 in the
  // second place.
  EXPECT_THAT(features(module.process(faceCarrier(false))),
              ElementsAre(32, 0, 5, 0.7f));
}

TEST(ConverterModuleTest, PacksFacesAndGoesOnFromThere) {
  vcv_ConverterModule module = converter();
  module.landmarker.set(landmarker());
  // Capitals do not matter in the name of a mode.
  EXPECT_EQ(module.execute("set pretemplate mode", "OUT"), nullptr);
  const epi_CommonDCR packed = module.process(faceCarrier(true));
  EXPECT_FALSE(packed.contains(epi_MAIN_VISUAL_CUE));
  const auto& preCue = packed.object<vfx_TestPreCue>(epi_PRE_CUE);
  // The number of the test cue creator, which the module passes on when it packs.
  EXPECT_EQ(preCue.id(), 7);
  EXPECT_TRUE(preCue.hasUVByteImage());

  // Alone, it is enough for a template. Its landmarks have been moved already.
  epi_CommonDCR alone;
  alone.set(epi_PRE_CUE).set(preCue);
  alone.setTopFlag(true);
  // Even when the mode is "off", a pre-cue is unpacked if the carrier has one.
  module.execute("set pretemplate mode", "off");
  // The landmark went from 5 to 6 when the face was packed. Both numbers are 7, so the landmarker
  // is skipped here, and its 0.25 does not replace the preset score.
  EXPECT_THAT(features(module.process(alone)), ElementsAre(32, 0, 6, 0.7f));
  // The carrier passed in is changed itself, which is why the pre-cue is put on it again below.
  EXPECT_FALSE(alone.contains(epi_PRE_CUE));

  // For templates of another kind they are moved once more.
  module.cueCreator.object<vfx_TestCueCreator>().id = 8;
  module.execute("set pretemplate mode", "in");
  alone.set(epi_PRE_CUE).set(preCue);
  // The pre-cue has 7 and the creator 8, so the landmarker runs again: 6 becomes 7, and the score
  // is now its 0.25.
  EXPECT_THAT(features(module.process(alone)), ElementsAre(32, 0, 7, 0.25f));
}

TEST(ConverterModuleTest, RestoresPictures) {
  vcv_ConverterModule module = converter();
  module.execute("set pretemplate mode", "out");
  const epi_CommonDCR carrier = module.process(faceCarrier(true));
  // Neither the capital nor the words after the mode matter.
  module.execute("set pretemplate mode", "Restore it");
  epi_CommonDCR alone;
  alone.set(epi_PRE_CUE).set(carrier.object(epi_PRE_CUE));
  alone.setTopFlag(true);
  module.in(alone);
  EXPECT_FALSE(alone.contains(epi_PRE_CUE));
  EXPECT_EQ(alone.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 32);
  EXPECT_TRUE(alone.contains(epi_MAIN_UV_IMAGE));
  // Still 5, as this converter has no landmarker to move it.
  EXPECT_EQ(
      alone.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).position(0).x, 5);

  // Without the colours of the picture that was there before.
  module.execute("set pretemplate mode", "out");
  const epi_CommonDCR grey = module.process(faceCarrier(false));
  epi_CommonDCR other = faceCarrier(true);
  other.set(epi_PRE_CUE).set(grey.object(epi_PRE_CUE));
  module.execute("set pretemplate mode", "restore");
  module.in(other);
  // The grey pre-cue must not leave the old colours beside the restored picture.
  EXPECT_FALSE(other.contains(epi_MAIN_UV_IMAGE));
}

TEST(ConverterModuleTest, TakesTheScoreFromTheBestSource) {
  vcv_ConverterModule module = converter();
  const auto score = [&](const epi_CommonDCR& carrierA) {
    return module.process(carrierA).confidence();
  };
  epi_CommonDCR rated = faceCarrier(false);
  rated.set<ebs_ObjectSSet>(epi_ATTRIBUTES)
      .set("quality", ebs_makeObj<ebs_IntObj>(1));
  module.scoreTag = "quality";
  // An integer attribute serves as well, read as a float.
  EXPECT_EQ(score(rated), 1);
  // A face without attributes falls back to the score so far, which is the preset one as there is
  // no landmarker.
  EXPECT_EQ(score(faceCarrier(false)), 0.7f);
  module.scoreTag = "other";
  // Attributes are there, but none has this name.
  EXPECT_EQ(score(rated), 0.7f);
  // An empty tag turns the attributes off, so that the landmarker's score can show.
  module.scoreTag = "";
  module.landmarker.set(landmarker());
  EXPECT_EQ(score(faceCarrier(false)), 0.25f);
  module.scorer.set(landmarker());
  module.scorer.object<vde_LandmarkerModule>()
      .localDetector.object<vap_TestLocalDetector>()
      .confidence = 0.5f;
  // The landmarker still runs first and says 0.25, but the scorer's 0.5 replaces it.
  EXPECT_EQ(score(rated), 0.5f);
}

TEST(ConverterModuleTest, SaysWhatIsMissing) {
  vcv_ConverterModule module;
  const auto error = [&](const epi_CommonDCR& carrierA) {
    return errorOf([&] { module.in(carrierA); });
  };
  EXPECT_THAT(error(faceCarrier(false)), HasSubstr("cue creator missing"));
  // Set directly, since the command would raise at once without a pre-cue creator; here the error
  // has to come from processing.
  module.processMode = vcv_PRE_CUE_OUT;
  EXPECT_THAT(error(faceCarrier(false)), HasSubstr("pre cue creator missing"));
  // Unlike "off", this mode insists on a pre-cue.
  module.processMode = vcv_PRE_CUE_IN;
  EXPECT_THAT(error(faceCarrier(false)), HasSubstr("pretemplate expected"));
  module = converter();
  epi_CommonDCR blank = faceCarrier(false);
  blank.remove(epi_MAIN_BYTE_IMAGE);
  EXPECT_THAT(error(blank), HasSubstr("no useful information"));
  // A feature vector creator is no cue creator. The carrier is a good one, so only the class can
  // raise.
  module.cueCreator.set(vfx_TestFvc());
  EXPECT_THAT(error(faceCarrier(false)),
              HasSubstr("incorrect cue creator 'vfx_TestFvc'"));
}

TEST(ConverterModuleTest, TakesTwoCommands) {
  vcv_ConverterModule module;
  const auto templateId = [&] {
    return *static_cast<const uint32*>(
        module.execute("get template id", nullptr));
  };
  const auto modeError = [&](const char* modeA) {
    return errorOf([&] { module.execute("set pretemplate mode", modeA); });
  };
  EXPECT_TRUE(module.executes("get template id"));
  EXPECT_FALSE(module.executes("Get template id"));
  EXPECT_EQ(templateId(), 0xFFFFFFFF);
  EXPECT_THAT(modeError("out"), HasSubstr("This mode is not supported"));
  // The mode was stored before the creator was looked for, so it stays despite the error.
  EXPECT_EQ(module.processMode, vcv_PRE_CUE_OUT);
  EXPECT_THAT(modeError("Banana"),
              HasSubstr("Invalid argument (banana), "
                        "\"in\"|\"out\"|\"off\"|\"restore\" expected."));
  EXPECT_NE(modeError(nullptr), "");
  // Commands that the module does not know go on to epi_Module, which raises.
  EXPECT_THAT(errorOf([&] { module.execute("get id", nullptr); }),
              HasSubstr("no function matches command 'get id'"));
  module = converter();
  // The lambda holds the module by reference, so it sees the creator just assigned.
  EXPECT_EQ(templateId(), 7u);
}

TEST(ConverterModuleTest, ReadsOldFiles) {
  // Version 1.00 has no preset score, scorer or score tag. forFields() marks these with 101, so
  // they are not looked for here and keep their defaults, such as 0.7.
  const auto module = readFrom<vcv_ConverterModule>(
      R"(vcv_ConverterModule
epi_Module version = 2.01
module id = 1
process approved only = true
1.00
lm ref = NULL
cue creator = vfx_TestCueCreator 1.00 { id = 3 }
pre cue creator = NULL
process mode = 2
)");
  EXPECT_EQ(module.presetScore, 0.7f);
  EXPECT_EQ(module.processMode, vcv_PRE_CUE_IN);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vcv_ConverterModule copy;
    readFrom(written(module, ioType), copy, ioType);
    EXPECT_EQ(written(copy), written(module));
  }
  // Old text is written back as version 1.01, with the newer fields.
  EXPECT_THAT(written(module), HasSubstr("1.01\npreset score =    0.7\nlm ref ="
                                         "          "));
}

}  // namespace

FACE_NAMESPACE_END
