/*
 * Runs creators of feature vectors on drawn faces. FvcTest reads each creator from a text, in
 * which GRAPH, TRAFO and MODEL are replaced by written objects, and asks the same of all: to tell
 * persons apart, to survive damaged files and, if the creator mirrors its model, to treat both
 * halves of a face alike. RefGraphFvcTest checks the errors of three creators that work from a
 * reference graph. The remaining tests look at single rules, such as weights, limits on sizes, the
 * order of maps and symmetric models.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/GaborFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ImageTrafoFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/PatchFvc.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchImageTrafo.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// The image transforms in these tests belong to the landmarks library, so it has to be started
// too.
testing::Environment* const landmarksLibrary = startBeforeTests(&vlf_initLib);

// Cues on the right half of the face, or on all of it.
vfv_CueInfoList makeModel(bool isHalfA, const ets_Float2DVec& centerA) {
  vfv_CueInfoList model;
  for (int32 y = -40; y <= 40; y += 20) {
    for (int32 x = isHalfA ? 10 : -30; x <= 30; x += 20) {
      vfv_CueInfo cue;
      cue.position = centerA + ets_Int2DVec(x, y);
      // Leans outwards with the distance from the middle, as a head does. Its length is not 1, but
      // surfaceRotation normalizes it.
      cue.surface = {static_cast<float>(x) / 100, 0, -1};
      cue.k = 0.5;
      cue.factor = 0.6f;
      cue.sigma = 3;
      cue.levels = 2;
      cue.spin = 4;
      cue.radius = 8;
      model.list.append(cue);
    }
  }
  return model;
}

// Faces in the middle of 120 x 130 pixels, with eyes 60 pixels apart.
vlf_PatchImageTrafo makeTrafo() {
  vlf_PatchImageTrafo trafo;
  trafo.refGraph.set(testPersonLandmarks());
  // The distance from node 0 to node 1 is to be 60.
  trafo.refDistance = {0, 1, 60};
  trafo.width = 120;
  trafo.height = 130;
  return trafo;
}

struct FvcCase {
  const char* name;
  std::string text;  // Without graph, model and transform.
  bool isHalf;       // The creator mirrors the model.
  // Where the middle of the face lies in the model: 0 if positions refer to the graph, or (60, 65)
  // if they are pixels of the transformed image.
  ets_Float2DVec center;
  // Of the whole vector: 20 cues with 2 * 4 wavelets give 160 features, and 20 with patches of 16
  // x 16 pixels give 5120.
  int32 size;
};

class FvcTest : public testing::TestWithParam<FvcCase> {
 protected:
  // Reads the creator from text instead of building it, so its text form is tested as well. The
  // class comes from the name at the start of the text.
  FvcTest() {
    std::string text = GetParam().text;
    // Replaces the first occurrence only, so a text may use each name once. Names that it lacks
    // are skipped, as not every creator has a graph or a transform.
    const auto put = [&](const std::string& name, const ebs_Object& object) {
      const size_t position = text.find(name);
      if (position == std::string::npos) return;
      text.replace(position, name.size(), written(object));
    };
    put("GRAPH", testPersonLandmarks());
    put("TRAFO", makeTrafo());
    put("MODEL", makeModel(GetParam().isHalf, GetParam().center));
    readFrom(text, creatorE);
  }

  ets_FloatVec features(const TestPicture& pictureA) const {
    const auto& creator = creatorE.object<vfv_CueModelFvc>();
    ets_FloatVec vec;
    // These creators are set up without a map for the confidence, and then it is 1.
    EXPECT_EQ(creator.process(pictureA.image, pictureA.graph, vec), 1);
    EXPECT_EQ(vec.size(), GetParam().size);
    // With length 1, the product of two vectors is their cosine.
    return vec.normalize();
  }

  ebs_ObjectRef creatorE;
};

TEST_P(FvcTest, TellsPersonsApart) {
  for (uint32 person = 0; person < 6; ++person) {
    const ets_FloatVec known = features(drawTestPerson(person, 0));
    const float same = known.dotPrd(features(drawTestPerson(person, 1)));
    // The other person comes from a picture with another number, so that neither comparison uses
    // the same picture twice.
    const float other = known.dotPrd(features(drawTestPerson(person + 1, 2)));
    EXPECT_GT(same, other + 0.05) << person;
  }
}

// Files may be refused or accepted after damage, but neither reading them nor using what was read
// may crash. This makes a sanitizer build worthwhile here.
TEST_P(FvcTest, SurvivesDamagedFiles) {
  const TestPicture picture = drawTestPerson(1, 0);
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  int32 refused = 0;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const std::string whole = written(creatorE, ioType);
    for (int32 i = 0; i < 50; ++i) {
      const std::string data = damaged(whole, ioType, random);
      // errorOf gives an empty text if nothing was raised, so this counts the errors. The creator
      // is a new one for each file, so no damage carries over.
      refused += !errorOf([&] {
                    ebs_ObjectRef creator;
                    readFrom(data, creator, ioType);
                    ets_FloatVec vec;
                    creator.object<vfv_CueModelFvc>().process(
                        picture.image, picture.graph, vec);
                  }).empty();
    }
  }
  // Of 100 files. If hardly one were refused, the damage would not reach anything that matters.
  EXPECT_GT(refused, 10);
}

// Mirrors the landmarks with the image. The nodes on the left and the right also have to exchange
// their ids, or the face would seem to be seen from behind.
TestPicture mirrored(TestPicture pictureA) {
  pictureA.image.mirrorX();
  // The partner of each node, which is its own if it lies in the middle. This expects at most five
  // nodes, with ids that equal their indices.
  constexpr int32 kPartners[] = {1, 0, 2, 4, 3};
  for (int32 i = 0; i < pictureA.graph.nodeCount(); ++i) {
    pictureA.graph.node(i).id = kPartners[i];
    // Pixel 0 and pixel width - 1 change places, just as mirrorX does with the image.
    pictureA.graph.position(i).x =
        static_cast<float>(pictureA.image.width() - 1) -
        pictureA.graph.position(i).x;
  }
  return pictureA;
}

// The features of each cue and of its mirror image change places.
TEST_P(FvcTest, SeesMirroredFacesTheOtherWayRound) {
  // Only a model that is mirrored by its creator has each cue next to its mirror image, which the
  // swapping below relies on.
  if (!GetParam().isHalf) return;
  const TestPicture picture = drawTestPerson(2, 0);
  const ets_FloatVec vec = features(picture);
  ets_FloatVec swapped = features(mirrored(picture));
  // Ten cues and their mirror images make 20 equal parts. For 160 features a part has 8, so the
  // loop swaps 0 to 7 with 8 to 15, then goes on at 16.
  const int32 cueSize = vec.size() / 20;
  for (float* cue = swapped.begin(); cue != swapped.end(); cue += 2 * cueSize) {
    std::swap_ranges(cue, cue + cueSize, cue + cueSize);
  }
  EXPECT_GT(vec.dotPrd(swapped), 0.97);
}

// The model holds half a face around x = 0, and the creator adds the other half.
constexpr char kMapped[] =
    "{ image trafo = TRAFO cue model = MODEL ref graph = GRAPH ref distance = "
    "vde_RefDistance 1.00 id1 = 0 id2 = 1 value = 60 symmetrize model = true }";
// Here the model has the whole face, in pixels of the transformed image, so nothing is mirrored.
constexpr char kFixed[] =
    "{ cue model = MODEL symmetrize model = false image trafo = TRAFO }";

// Each size is that of 20 cues, whether the model has them all or half of them are mirrored. In
// the last case the inner creator has no transform of its own, since the outer one brings it.
INSTANTIATE_TEST_SUITE_P(
    FeatureVectorCreator, FvcTest,
    testing::Values(
        FvcCase{"Advanced",
                "vfv_AdvancedFvc 1.00 ref graph = GRAPH eye distance = 60 "
                "border = 10 cue model = MODEL hist equalization = true max "
                "gabor depth angle = 60 weight exp = 1 vector map = NULL",
                true,
                {},
                160},
        FvcCase{"Compact",
                "vfv_CompactFvc 1.00 ref graph = GRAPH eye distance = 60 "
                "scale margin = 0 cue model = MODEL symmetric = false hist "
                "equalization = false max depth angle = 90 vector map = NULL",
                false,
                {},
                160},
        FvcCase{"Patch",
                "vfv_PatchFvc 1.00 ref graph = GRAPH eye distance = 60 border "
                "= 10 cue model = MODEL hist equalization = true max depth "
                "angle = 200 weight exp = 1 vector map = NULL",
                true,
                {},
                5120},
        FvcCase{"MappedGabor",
                std::string("vfv_ImageTrafoMappedGaborFvc 1.00 ") + kMapped,
                true,
                {},
                160},
        FvcCase{"MappedPatch",
                std::string("vfv_ImageTrafoMappedPatchFvc 1.00 ") + kMapped,
                true,
                {},
                5120},
        FvcCase{"FixedGabor",
                std::string("vfv_ImageTrafoFixedGaborFvc 1.00 ") + kFixed,
                false,
                {60, 65},
                160},
        FvcCase{"FixedPatch",
                std::string("vfv_ImageTrafoFixedPatchFvc 1.00 ") + kFixed,
                false,
                {60, 65},
                5120},
        FvcCase{"Chained",
                "vfv_ImageTrafoCueModelFvc 1.00 { image trafo = TRAFO fvc = "
                "vfv_ImageTrafoFixedPatchFvc 1.00 { cue model = MODEL } }",
                false,
                {60, 65},
                5120}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FvcLibraryTest, CreatesItsClasses) {
  // The two ranges leave out 0x428007, which is tried by itself below.
  EXPECT_EQ(createdClasses(&vfv_create, 0x428000, 0x428006),
            "vfv_CueInfo vfv_CueInfoList vfv_SymCueModel vfv_CompactFvc ");
  EXPECT_EQ(createdClasses(&vfv_create, 0x428008, 0x42800E),
            "vfv_AdvancedFvc vfv_PatchFvc vfv_ImageTrafoFixedPatchFvc "
            "vfv_ImageTrafoFixedGaborFvc vfv_ImageTrafoMappedPatchFvc "
            "vfv_ImageTrafoMappedGaborFvc vfv_ImageTrafoCueModelFvc ");
  // Not by its name in a file, since its record has no base.
  ebs_ObjectPtr ptr;
  ptr.adopt(vfv_create(0x428007));
  EXPECT_STREQ(ptr->classId().name, "vfv_Gabor");
}

TEST(SymCueModelTest, HasAMirrorImageBehindEachCue) {
  vfv_CueInfoList base;
  vfv_SymCueModel model;
  model.baseModel.set(base);
  // An empty base model is allowed and gives an empty model.
  EXPECT_EQ(model.size(), 0);
  vfv_CueInfo cue;
  cue.position.x = 10;
  cue.ang = 30;
  cue.spin = 8;
  cue.levels = 2;
  base.list.append(cue);
  model.baseModel.set(base);
  model.xCenter = 64;
  EXPECT_EQ(model.size(), 2);
  // The cue has 2 levels of 8 directions, so 16 features. A negative spin doesn't change their
  // number, so the mirror image adds 16 more.
  EXPECT_EQ(model.totalJetSize(), 32);
  EXPECT_EQ(model.cue(0).position.x, 10);
  // Mirrored at 64: 2 * 64 - 10 = 118.
  EXPECT_EQ(model.cue(1).position.x, 118);
  EXPECT_EQ(model.cue(1).ang, -30);
  EXPECT_EQ(model.cue(1).spin, -8);
}

// Sets up a creator that works, so that a test can break one thing at a time and know where an
// error comes from.
template <typename Creator>
class RefGraphFvcTest : public testing::Test {
 protected:
  RefGraphFvcTest() {
    creator.refGraph.set(testPersonLandmarks());
    creator.eyeDistance = 60;
    creator.setCueModel(makeModel(true, {}));
  }
  // Gives an empty text if the creator accepts the image. The features then stay in vec.
  std::string error(const eim_Image& imageA) {
    return errorOf([&] { creator.process(imageA, picture.graph, vec); });
  }

  const TestPicture picture = drawTestPerson(1, 0);
  Creator creator;
  ets_FloatVec vec;
};
using RefGraphFvcs =
    testing::Types<vfv_AdvancedFvc, vfv_CompactFvc, vfv_PatchFvc>;
TYPED_TEST_SUITE(RefGraphFvcTest, RefGraphFvcs);

// The steps build on each other, since the creator keeps what was set before. Members need this->
// because the base class depends on the template parameter.
TYPED_TEST(RefGraphFvcTest, SaysWhatItCannotUse) {
  EXPECT_EQ(this->error(this->picture.image), "");
  EXPECT_THAT(this->error(eim_FloatImage()),
              EndsWith("imageA must be eim_ByteImage"));
  // The reference can hold an object of any class, so the creator has to check what it finds when
  // it is used.
  this->creator.model.set(eim_ByteImage());
  EXPECT_THAT(this->error(this->picture.image), EndsWith("invalid cue model"));
  this->creator.model = ebs_ObjectRef();
  EXPECT_THAT(this->error(this->picture.image), EndsWith("cue model missing"));
  // Having no cues is not an error, unlike having no model. It gives a vector without features.
  this->creator.setCueModel(vfv_CueInfoList());
  EXPECT_EQ(this->error(this->picture.image), "");
  EXPECT_EQ(this->vec.size(), 0);
  // The model is still empty here, so the graph is checked even when there are no cues to place.
  this->creator.refGraph.set(egp_SpatialGraph());
  EXPECT_THAT(this->error(this->picture.image),
              EndsWith("reference graph has no eye nodes"));
}

TYPED_TEST(RefGraphFvcTest, RefusesFacesThatAreNowhere) {
  egp_SpatialGraph graph = this->picture.graph;
  // Comparisons with NaN are false, so it slips through a check that only asks whether a value is
  // too large.
  for (int32 i = 0; i < graph.nodeCount(); ++i) graph.position(i).x = NAN;
  EXPECT_NE(errorOf([&] {
              this->creator.process(this->picture.image, graph, this->vec);
            }),
            "");
}

TEST(CompactFvcTest, HasNothingLeftByDefault) {
  const TestPicture picture = drawTestPerson(1, 0);
  vfv_CompactFvc creator;
  creator.refGraph.set(testPersonLandmarks());
  creator.eyeDistance = 60;
  creator.setCueModel(makeModel(false, {}));
  ets_FloatVec vec;
  creator.process(picture.image, picture.graph, vec);
  // With the default weightInfluence nothing is left of these features; the next step turns the
  // weights off to show that they were the cause.
  EXPECT_EQ(vec.norm(), 0);
  creator.weightInfluence = 0;
  creator.process(picture.image, picture.graph, vec);
  // Each of the 20 jets then has length 1, so together they have sqrt(20), about 4.47.
  EXPECT_NEAR(vec.norm(), std::sqrt(20), 1e-4);
}

TEST(CompactFvcTest, RefusesWaveletsWithoutEnd) {
  vfv_CueInfoList model;
  vfv_CueInfo cue = makeModel(false, {}).cue(0);
  // The second level has k = 0.00006, so with a sigma of 3 the wavelets reach 3.03 * 3 / 0.00006,
  // some 150000 units. That has to end in an error, not in an attempt to get the memory.
  cue.k = 1e-4f;
  model.list.append(cue);
  vfv_CompactFvc creator;
  creator.refGraph.set(testPersonLandmarks());
  creator.eyeDistance = 60;
  creator.setCueModel(model);
  const TestPicture picture = drawTestPerson(1, 0);
  ets_FloatVec vec;
  EXPECT_THAT(
      errorOf([&] { creator.process(picture.image, picture.graph, vec); }),
      EndsWith("pixels is too large"));
}

TEST(PatchFvcTest, RefusesBordersWithoutEnd) {
  vfv_PatchFvc creator;
  creator.refGraph.set(testPersonLandmarks());
  creator.setCueModel(makeModel(true, {}));
  // The border can come from a file, so a huge one must raise before an image of that size is
  // made.
  creator.border = 15000;
  const TestPicture picture = drawTestPerson(1, 0);
  ets_FloatVec vec;
  EXPECT_THAT(
      errorOf([&] { creator.process(picture.image, picture.graph, vec); }),
      EndsWith("pixels is too large"));
}

// Patches have length 1, so that only the weights are left.
TEST(PatchFvcTest, TrustsTheSideThatFacesTheCamera) {
  egp_SpatialGraph head = testPersonLandmarks();
  // Puts node 2 in front of the others, as negative z points to the camera. This gives the head a
  // depth, by which a turn can be told.
  head.position(2).z = -20;
  vfv_CueInfo cue = makeModel(true, {}).cue(0);
  // The creator adds the mirror image with (-0.6, 0, -0.8), so the two surfaces face to opposite
  // sides.
  cue.surface = {0.6f, 0, -0.8f};
  vfv_CueInfoList model;
  model.list.append(cue);
  vfv_PatchFvc creator;
  // Has to come before the head is turned below: the creator needs the front view to compare with.
  creator.refGraph.set(head);
  creator.border = 40;
  creator.setCueModel(model);

  const auto pan = static_cast<float>(M_PI / 6);
  // Turned by 30 degrees, the cue has z = -0.6 * 0.5 - 0.8 * 0.866 = -0.99 and almost faces the
  // camera, while its mirror image has only -0.39.
  head.transform(ets_Float3DMat().rotation(ets_Float3DVec(0, pan, 0)), {});
  head.translate(ets_Float2DVec(80, 80));
  for (const float weightExp : {0.f, 1.f, 3.f}) {
    creator.weightExp = weightExp;
    ets_FloatVec vec;
    creator.process(drawTestPerson(1, 0).image, head, vec);
    const int32 half = vec.size() / 2;
    // The first half belongs to the cue, the second to its mirror image. Their z differ by 2 * 0.6
    // * sin(30) = 0.6, and the weights grow exponentially with it, so the ratios are 1, 1.82 and
    // 6.05 for the three exponents.
    EXPECT_NEAR(vec.part(half, 0).norm() / vec.part(half, half).norm(),
                std::exp(2 * 0.6 * std::sin(pan) * weightExp), 0.01);
  }
}

TEST(PatchFvcTest, NeedsEqualPatches) {
  vfv_CueInfoList model = makeModel(true, {});
  vfv_CueInfo cue = model.cue(0);
  // The other cues have a radius of 8. Patches of 10 and of 16 pixels don't go together.
  cue.radius = 5;
  model.list.append(cue);
  vfv_PatchFvc creator;
  creator.setCueModel(model);
  ets_FloatVec vec;
  EXPECT_THAT(
      errorOf([&] { creator.process(eim_ByteImage(), {}, vec); }),
      HasSubstr("vfv_PatchFvc::process( const eim_Image& imageA, const "
                "egp_SpatialGraph& graphA, ets_FloatVec& vecA ) const:\n"
                "radius mismatch"));
}

TEST(ImageTrafoFvcTest, NeedsItsOrigin) {
  vfv_ImageTrafoMappedPatchFvc creator;
  creator.refGraph.set(testPersonLandmarks());
  creator.refDistance.value = 60;
  // There is no such node. This is reported although the cue model is missing too, so the order of
  // the checks matters here.
  creator.originId = 7;
  ets_FloatVec vec;
  const auto error = [&] {
    return errorOf(
        [&] { creator.process(eim_ByteImage(), testPersonLandmarks(), vec); });
  };
  EXPECT_THAT(error(), EndsWith("originIdE (7) on in ref graph"));
  // Node 2 exists, so the next thing that is missing gets reported.
  creator.originId = 2;
  EXPECT_THAT(error(), EndsWith("cue model missing"));
}

TEST(ImageTrafoCueModelFvcTest, GivesItsCreatorAModel) {
  vfv_ImageTrafoCueModelFvc creator;
  // The model is handed on to the inner creator, so without one there is no place for it.
  EXPECT_THAT(errorOf([&] { creator.setCueModel(vfv_CueInfoList()); }),
              HasSubstr("missing or incorrect fvcE"));
  creator.fvc.set(vfv_PatchFvc());
  creator.setCueModel(makeModel(false, {}));
  // Asks the outer creator, which shows that it also finds the model again.
  EXPECT_EQ(creator.cueModel().size(), 20);
}

// Makes the confidence tell how many features reach its map.
class SizeMap : public ets_ScalarMap {
 public:
  float map(const ets_FloatVec& vecA) const override {
    return static_cast<float>(vecA.size());
  }
};

// Keeps only the first value, so the size of a result tells how often and where it was applied.
// The using declaration is needed because map below would hide the other overloads of the base
// class.
class FirstMap : public ets_VectorMap {
 public:
  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override {
    outVecA = inVecA.part(1, 0);
    return *this;
  }
};

TEST(ImageTrafoFvcTest, MapsEachCueAndThenAll) {
  vfv_ImageTrafoFixedPatchFvc creator;
  creator.setCueModel(makeModel(false, {60, 65}));
  // The reference takes over the new object and deletes it.
  creator.localVectorMap.ptr.adopt(new FirstMap);
  creator.confMap.ptr.adopt(new SizeMap);
  creator.globalVectorMap.ptr.adopt(new FirstMap);
  const TestPicture picture = drawTestPerson(1, 0);
  ets_FloatVec vec;
  // The local map has cut each patch from 256 values to 1, so 20 are left for the confidence.
  // Before the local map it would be 5120, and after the global one 1, so it runs between them.
  EXPECT_EQ(creator.process(picture.image, picture.graph, vec), 20);
  EXPECT_EQ(vec.size(), 1);
}

}  // namespace

FACE_NAMESPACE_END
