// A manager from a file learns what persons look like.

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModelManager.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kPersons = 12;
// The first three teach the model, and the last is kept back for comparing.
constexpr int32 kPictures = 4;

TEST(ModelsTest, TellPersonsApart) {
  const TestModelSet files;
  // Names nothing but the relator, so all other settings keep their first values.
  files.write("manager.txt",
              "vmm_WgtModelManager 1.00 { relator = \"./relator.txt\" }");
  vmm_WgtModelManager manager;
  manager.readFile(files.path("manager.txt"));

  const ebs_ObjectArr cues = files.convertPersons(kPersons, kPictures);
  // The cues lie person by person: picture 3 of person 2 is at 2 * 4 + 3 = 11.
  const auto cueOf = [&](int32 personA, int32 pictureA) -> const evc_Cue& {
    return cues.elementAs<evc_Cue>(personA * kPictures + pictureA);
  };
  for (int32 person = 0; person < kPersons; ++person) {
    vmm_WgtModel model;
    for (int32 picture = 0; picture + 1 < kPictures; ++picture) {
      EXPECT_NE(manager.accept(cueOf(person, picture), model), "");
    }
    const auto stored =
        readFrom<vmm_WgtModel>(written(model, esm_IO_BINARY), esm_IO_BINARY);
    for (int32 other = 0; other < kPersons; ++other) {
      const float sim = manager.compare(cueOf(other, kPictures - 1), model);
      // The limit has to hold both ways: above it for the same person, and not above it for each
      // of the eleven others.
      EXPECT_EQ(sim > 0.67f, other == person)
          << other << " is " << sim << " like " << person;
      // Compared without tolerance, so the binary form must keep everything that compare() uses.
      EXPECT_EQ(manager.compare(cueOf(other, kPictures - 1), stored), sim);
    }
  }
}

}  // namespace

FACE_NAMESPACE_END
