#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/DirectFeatureVectorCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kFeatures = 1024;
constexpr int32 kBits = 4;
constexpr int32 kTrainingPersons = 32;

constexpr char kCreator[] = R"(vfr_DirectFeatureVectorCreator 1.01
ref graph = "./reference.txt"
eye distance = 16
image width = 32
normalize landmarks = false
separate symmetric halves = false
normalize vector = true
vector map = NULL
)";

constexpr char kConverter[] = R"(vcv_ConverterModule
epi_Module version = 2.01
module id = 1
process approved only = true
1.01
preset score = 0.7
lm ref = NULL
scorer ref = NULL
score tag = ""
cue creator = vqc_CueCreator 1.01
fvc = "./creator.txt"
qtz = "./quantizer.txt"
rel = "./relator.txt"
cue format id = 5
cue pid = vqc_AdvancedCue
pre cue creator = NULL
process mode = 0
)";

// All values become equally frequent.
vqc_Quantizer trainQuantizer(const vcv_FeatureVectorCreator& creatorA) {
  std::vector<ets_FloatVec> faces(kTrainingPersons);
  for (uint32 person = 0; person < kTrainingPersons; ++person) {
    const TestPicture picture = drawTestPerson(person, 0);
    creatorA.process(picture.image, picture.graph, faces[person]);
  }
  vqc_Quantizer quantizer;
  quantizer.bits = kBits;
  for (int32 feature = 0; feature < kFeatures; ++feature) {
    quantizer.indices.append(feature);
    std::vector<float> samples;
    for (const ets_FloatVec& face : faces) samples.push_back(face[feature]);
    std::sort(samples.begin(), samples.end());
    for (size_t i = 2; i < kTrainingPersons; i += 2) {
      quantizer.thresholds.append(samples[i]);
    }
  }
  return quantizer;
}

vqc_AdvancedRelator makeRelator() {
  ebs_FloatArr weights;
  weights.size(kFeatures, false);
  weights.fill(1);
  ebs_ObjectSet data;
  data.set(vqc_WEIGHTS, weights);
  data.set(vqc_BITS, ebs_makeObj<ebs_IntObj>(kBits));
  vqc_AdvancedRelator relator;
  relator.data.set(data);
  relator.simFactor = 1;
  return relator;
}

}  // namespace

TestModelSet::TestModelSet() {
  vqc_initLib();
  std::string folder =
      (std::filesystem::temp_directory_path() / "model_set_XXXXXX").string();
  if (mkdtemp(folder.data()) == nullptr) {
    throw ert_Error("TestModelSet::TestModelSet(): cannot make %s",
                    folder.c_str());
  }
  folderE = folder;
  write("reference.txt", testPersonLandmarks().toString());
  write("creator.txt", kCreator);
  vfr_DirectFeatureVectorCreator creator;
  creator.readFile(path("creator.txt"));
  write("quantizer.txt", trainQuantizer(creator).toString());
  write("relator.txt", makeRelator().toString());
  write("converter.emd", kConverter);
}

TestModelSet::~TestModelSet() {
  std::error_code ignored;
  std::filesystem::remove_all(folderE, ignored);
}

void TestModelSet::write(const std::string& nameA,
                         const std::string& textA) const {
  std::ofstream(path(nameA)) << textA;
}

std::string TestModelSet::path(const std::string& nameA) const {
  return folderE + "/" + nameA;
}

epi_GeneralModule TestModelSet::module(const std::string& nameA) const {
  epi_GeneralModule module;
  module.readFile(path(nameA));
  return module;
}

vqc_AdvancedRelator TestModelSet::relator() const {
  vqc_AdvancedRelator relator;
  relator.readFile(path("relator.txt"));
  return relator;
}

ebs_ObjectArr TestModelSet::convertPersons(int32 personsA,
                                           int32 picturesA) const {
  epi_GeneralModule converter = module();
  ebs_ObjectArr cues;
  for (int32 i = 0; i < personsA * picturesA; ++i) {
    const TestPicture picture = drawStranger(i / picturesA, i % picturesA);
    const epi_CommonDCR result = converter.process(carrierOf(picture));
    cues.append().set(result.object(epi_MAIN_VISUAL_CUE));
  }
  return cues;
}

epi_CommonDCR carrierOf(const TestPicture& pictureA) {
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE, pictureA.image);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, pictureA.graph);
  carrier.setTopFlag(true);
  return carrier;
}

TestPicture drawStranger(int32 personA, int32 pictureA) {
  return drawTestPerson(static_cast<uint32>(kTrainingPersons + personA),
                        static_cast<uint32>(pictureA));
}

FACE_NAMESPACE_END
