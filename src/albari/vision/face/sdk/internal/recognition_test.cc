// From pictures with several persons to their names, by module files.

#include <cstdint>
#include <string>
#include <vector>

#include "albari/vision/face/sdk/internal/kernel_face_library.h"
#include "albari/vision/face/sdk/internal/module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ToolkitGraphCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeFaceFinder.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeLandmarker.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModelManager.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_model_set.h"
#include "gtest/gtest.h"

namespace {

// Persons stand side by side, the less certain ones at the right.
constexpr int32 kPersons = 3;
constexpr int32 kSide = 160;

// Stand-ins for what was trained. They know where the persons are in the
// picture that is shown.
int32 shown_picture = 0;

// Declared ahead of the table, because the classes below take their ids from it by index: 1, 2 and
// 3. Moving an entry means changing the index in its class.
extern ebs_ClassId class_ids[];

// Reports the persons without looking at the image. Person i is at x = 160 * i with a certainty of
// 0.8 - 0.2 * i, which gives 0.8, 0.6 and 0.4 from left to right.
class vap_PlaceDetector : public vde_Detector {
 public:
  static const ebs_ClassId& staticClassId() { return class_ids[1]; }
  const ebs_ClassId& classId() const override { return staticClassId(); }

  int32 width() const override { return kSide; }
  int32 height() const override { return kSide; }
  const egp_SpatialGraph& refGraph() const override {
    // Moves the landmarks by 80 both ways, to the middle of the 160 pixel square that width and
    // height announce. Being static, the graph outlives the call that returns a reference to it.
    static const egp_SpatialGraph graph =
        testPersonLandmarks().translate({kSide / 2, kSide / 2});
    return graph;
  }
  int32 process(const eim_Image&, const ets_IntRect&,
                vde_DetInfoArr& infos) const override {
    for (int32 i = 0; i < kPersons; ++i) {
      infos.append({{static_cast<float>(kSide * i), 0, 1}, 0.8f - 0.2f * i});
    }
    return infos.size();
  }
  using vde_Detector::process;
};

// Answers with the landmarks that were drawn for a person, whatever the image holds. It relies on
// shown_picture, which Show keeps in step with the pixels.
class vap_PlaceLocalDetector : public vde_LocalDetector {
 public:
  static const ebs_ClassId& staticClassId() { return class_ids[2]; }
  const ebs_ClassId& classId() const override { return staticClassId(); }

  float process(const eim_ByteImage&, const egp_SpatialGraph& in_graph,
                egp_SpatialGraph& out_graph) const override {
    // The place tells the person: a centre at x = 250 gives 250 / 160 = 1, the one in the middle.
    const int32 person = static_cast<int32>(in_graph.center().x) / kSide;
    out_graph = drawStranger(person, shown_picture).graph;
    // The landmarks are drawn for a single square, so they move right by the squares before it,
    // 320 pixels for person 2.
    out_graph.translate({static_cast<float>(kSide * person), 0});
    return 1;
  }
  using vde_LocalDetector::process;
};

// Keeps the templates that come along.
class vap_TemplateKeeper : public epi_Module {
 public:
  static const ebs_ClassId& staticClassId() { return class_ids[3]; }
  const ebs_ClassId& classId() const override { return staticClassId(); }

  // Static, because the tests run a copy that was read back from bytes and hold no pointer to the
  // keeper in it.
  static std::vector<ebs_ObjectRef> templates;

 protected:
  void inProcess() override {
    templates.emplace_back(commonDCR().object(epi_MAIN_VISUAL_CUE));
  }
};

std::vector<ebs_ObjectRef> vap_TemplateKeeper::templates;

// A library that the catalogue leaves empty.
constexpr ebs_LibType kLibrary = 1030;
// The leading 0x406 of the ids is 1030, the number in kLibrary. The order has to fit the indices
// that the classes use.
ebs_ClassId class_ids[] = {
    {0x406000, "vap_NoClass", "vap_NoClass"},
    {0x406001, "vap_PlaceDetector", "vde_Detector"},
    {0x406002, "vap_PlaceLocalDetector", "vde_LocalDetector"},
    {0x406003, "vap_TemplateKeeper", "epi_Module"}};

ebs_Object* Create(uint32 class_id) {
  return ebs_createOneOf<vap_PlaceDetector, vap_PlaceLocalDetector,
                         vap_TemplateKeeper>("vap_create", class_id);
}

}  // namespace

namespace albari_vision_face_sdk {
namespace {

class RecognitionTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // Before InitSdk, which initializes just the library that is registered at that moment.
    RegisterFaceLibrary(GetKernelFaceLibrary());
    InitSdk();
    // The 4 is the number of entries in class_ids and has to grow with it.
    vbs_registerLib(kLibrary, class_ids, 4, &Create);
  }

  // Builds two modules: finder_ finds the faces, and describer_ takes one face through landmarks,
  // graph and template to the keeper. The keeper comes last, since it picks up the template that
  // the module before it leaves in the carrier.
  RecognitionTest() {
    finder_.detector.create(vap_PlaceDetector::staticClassId());
    vfr_VdeLandmarker landmarker;
    landmarker.detector.create(vap_PlaceLocalDetector::staticClassId());
    vfr_ToolkitGraphCreator creator;
    // Asks for two nodes, 1 and 0. ExpectPerson looks for landmark 0 and makes sure that there is
    // no landmark 2.
    for (const int32 id : {1, 0}) creator.idArr.append(id);
    creator.maxNodes = 2;
    describer_.append(landmarker);
    describer_.append(creator);
    describer_.append(*files_.module().module());
    describer_.append(vap_TemplateKeeper());
    Show(0);
  }

  // Each person, in one of his pictures.
  void Show(int32 picture) {
    shown_picture = picture;
    // Starts the list anew, so that an index in it is the number of the person in this picture.
    vap_TemplateKeeper::templates.clear();
    std::vector<uint8_t> pixels(kPersons * kSide * kSide);
    for (int32 person = 0; person < kPersons; ++person) {
      const eim_ByteImage image = drawStranger(person, picture).image;
      for (int32 y = 0; y < kSide; ++y) {
        // The squares lie side by side in rows of 480 pixels: row 2 of person 1 starts at (2 * 3 +
        // 1) * 160 = 1120, which is 2 * 480 + 160.
        std::copy_n(image.row(y), kSide,
                    &pixels[(y * kPersons + person) * kSide]);
      }
    }
    carrier_->PutImage(pixels.data(), kPersons * kSide, kSide, /*channels=*/1,
                       /*stride=*/kPersons * kSide);
  }

  // Writes the module and loads it from those bytes, so the tests run what a file would hold and
  // not the object built here.
  static Module Load(const epi_Module& module) {
    const std::string file = written(module);
    Module loaded;
    EXPECT_TRUE(loaded.Load(file.data(), file.size()));
    return loaded;
  }

  // The carrier has what is known of that person, and his template was the last
  // one.
  void ExpectPerson(int32 person, const DataCarrier& carrier) const {
    // Compares with picture 0, so this fits only while Show(0) is in effect, as it is after the
    // constructor.
    const egp_SpatialGraph graph = drawStranger(person, 0).graph;
    const auto eye = carrier.GetLandmark(0);
    ASSERT_TRUE(eye.has_value());
    EXPECT_FLOAT_EQ((*eye)[0], graph.position(0).x + kSide * person);
    EXPECT_FALSE(carrier.GetLandmark(2).has_value());
    const auto box = carrier.GetBoundingBox();
    ASSERT_TRUE(box.has_value());
    EXPECT_LE(box->x_min, (*eye)[0]);
    EXPECT_GT(box->x_max, (*eye)[0]);

    ASSERT_FALSE(vap_TemplateKeeper::templates.empty());
    const auto& seen = vap_TemplateKeeper::templates.back().object<evc_Cue>();
    const ebs_ObjectArr known = files_.convertPersons(kPersons, 2);
    for (int32 other = 0; other < kPersons; ++other) {
      // There are two entries for each person, and 2 * other + 1 takes the second: 1, 3 and 5. The
      // similarity has to exceed the limit for the right person and stay within it for the others.
      const float similarity =
          files_.relator().sim(seen, known.elementAs<evc_Cue>(2 * other + 1));
      EXPECT_EQ(similarity > 0.67f, other == person) << similarity;
    }
  }

  const TestModelSet files_;
  vfr_VdeFaceFinder finder_;
  epi_ModuleList describer_;
  // Made before the constructor's body runs, which calls Show and needs it. The library must be
  // registered by then, as SetUpTestSuite sees to.
  const std::unique_ptr<DataCarrier> carrier_ = GetFaceLibrary()->NewCarrier();
};

// Both modules work on one carrier: the finder puts a face in, and the describer adds to it. The
// finder must still hand out its remaining faces after the carrier was changed that way.
TEST_F(RecognitionTest, DescribesOneFaceAfterTheOther) {
  Module finder = Load(finder_);
  Module describer = Load(describer_);
  ASSERT_TRUE(finder.Process(*carrier_));
  for (int32 person = 0; person < kPersons; ++person) {
    SCOPED_TRACE(person);
    ASSERT_TRUE(finder.NextResult(carrier_.get()));
    ASSERT_TRUE(describer.Process(*carrier_));
    ASSERT_TRUE(describer.NextResult(carrier_.get()));
    ExpectPerson(person, *carrier_);
  }
  EXPECT_FALSE(finder.NextResult(carrier_.get()));
}

TEST_F(RecognitionTest, KnowsWhomItHasEnrolled) {
  Module finder = Load(finder_);
  Module describer = Load(describer_);
  const auto describe = [&](int32 picture) {
    Show(picture);
    finder.Process(*carrier_);
    while (finder.NextResult(carrier_.get())) describer.Process(*carrier_);
    // Returns a copy, because the next Show clears the list. A step that fails on the way shows in
    // the number of templates, which is asserted after each call.
    return vap_TemplateKeeper::templates;
  };
  files_.write("manager.txt",
               "vmm_WgtModelManager 1.00 { relator = \"./relator.txt\" }");
  vmm_WgtModelManager manager;
  manager.readFile(files_.path("manager.txt"));

  vmm_WgtModel models[kPersons];
  // Pictures 0 to 2 go into the models; picture 3, compared below, is new to them.
  for (int32 picture = 0; picture < 3; ++picture) {
    const std::vector<ebs_ObjectRef> templates = describe(picture);
    ASSERT_EQ(templates.size(), kPersons);
    for (int32 person = 0; person < kPersons; ++person) {
      EXPECT_NE(
          manager.accept(templates[person].object<evc_Cue>(), models[person]),
          "");
    }
  }
  const std::vector<ebs_ObjectRef> seen = describe(3);
  ASSERT_EQ(seen.size(), kPersons);
  for (int32 person = 0; person < kPersons; ++person) {
    // The model is written and read back first, so the scores are those of a stored one.
    const auto stored = readFrom<vmm_WgtModel>(
        written(models[person], esm_IO_BINARY), esm_IO_BINARY);
    for (int32 other = 0; other < kPersons; ++other) {
      const float score =
          manager.compare(seen[other].object<evc_Cue>(), stored);
      EXPECT_EQ(score > 0.67f, other == person)
          << other << " is " << score << " like " << person;
    }
  }
}

// A list hands out one result for each image.
TEST_F(RecognitionTest, DescribesTheMostCertainFaceWithASingleFile) {
  describer_.insert(0, finder_);
  Module module = Load(describer_);
  ASSERT_TRUE(module.Process(*carrier_));
  ASSERT_TRUE(module.NextResult(carrier_.get()));
  // Person 0 is expected, as the detector gives him the highest certainty, 0.8.
  ExpectPerson(0, *carrier_);
  EXPECT_FALSE(module.NextResult(carrier_.get()));
}

}  // namespace
}  // namespace albari_vision_face_sdk
