/*
 * Checks how cues are compared with weighted models, and how models take cues in, refuse them,
 * reweigh them and drop them. Many tests start from a Scene, which fixes the similarity of one
 * seen cue to each cue of a model, so that the expected numbers can be worked out by hand. With
 * the default settings a similarity is the 32nd root of the weighted mean of 32nd powers, and a
 * cue joins with wgtBase to the power of what a map from infoTargetMapSet says. A relator has to
 * be set before cues are compared or accepted, while shrinking does without one.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModelManager.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/FlagOps.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScalarMaps.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

vmm_WgtModelManager managerWithRelator() {
  vmm_WgtModelManager manager;
  manager.setRelator(evc_Relator());
  return manager;
}

// A cue that was seen, and a model of others, each with its similarity to that
// one. Their keys are "0", "1" and so on.
struct Scene {
  explicit Scene(const std::vector<float>& simsA) {
    std::vector<TestSim> pairs;
    // Cue 0 is the seen one, so {0.9, 0.1} gives the pairs (0, 1, 0.9) and (0, 2, 0.1). The size
    // is read before the pair is added, hence the + 1.
    for (const float sim : simsA) {
      pairs.push_back({0, static_cast<int32>(pairs.size()) + 1, sim});
    }
    const int32 count = static_cast<int32>(simsA.size());
    cues = makeCues(count + 1, pairs);
    // Key "0" belongs to cue 1, as cue 0 stays out of the model. set() is told no weight, so each
    // cue weighs 1.
    for (int32 i = 0; i < count; ++i) {
      model.set(std::to_string(i), cues.elementAs<evc_Cue>(i + 1));
    }
  }
  // Refers into cues, so the scene has to outlive the result.
  const evc_Cue& seen() const { return cues.elementAs<evc_Cue>(0); }

  ebs_ObjectArr cues;
  vmm_WgtModel model;
};

ets_DoubleVec doubleVec(std::initializer_list<double> elementsA) {
  ets_DoubleVec vec;
  for (const double element : elementsA) vec.append(element);
  return vec;
}

TEST(WgtModelManagerTest, ComparesMostlyWithTheMostSimilarCues) {
  const vmm_WgtModelManager manager = managerWithRelator();
  const Scene one({0.5f});
  EXPECT_NEAR(manager.compare(one.seen(), one.model), 0.5, 1e-4);

  // Half of 0.9^32 is 0.01717, to which 0.1^32 adds next to nothing. The 32nd root of that is
  // 0.8807, close to the better cue.
  Scene two({0.9f, 0.1f});
  EXPECT_NEAR(manager.rawSim(two.seen(), two.model), 0.0171684, 1e-5);
  EXPECT_NEAR(manager.compare(two.seen(), two.model), 0.880715, 1e-4);
  // With a single cue the weight of 3 cancels out in the mean, so the two models are as similar as
  // cue and model were.
  vmm_WgtModel seenModel;
  seenModel.add("", two.seen(), 3);
  EXPECT_NEAR(manager.compare(two.model, seenModel), 0.880715, 1e-4);

  // A weight below 0 counts as none, which leaves just the cue with 0.1. If no weight is left, as
  // with {-1, 0} or an empty model, the result is 0.
  two.model.wgtVec(doubleVec({-1, 2}));
  EXPECT_NEAR(manager.compare(two.seen(), two.model), 0.1, 1e-4);
  two.model.wgtVec(doubleVec({-1, 0}));
  EXPECT_EQ(manager.compare(two.seen(), two.model), 0);
  EXPECT_EQ(manager.compare(two.seen(), vmm_WgtModel()), 0);
}

// Either side may be wrapped in a vcv_ScoredCue. The similarity has to come from the cue inside,
// so all three mixtures give the same 0.5.
TEST(WgtModelManagerTest, ComparesCuesWithAndWithoutScores) {
  const vmm_WgtModelManager manager = managerWithRelator();
  const Scene scene({0.5f});
  vcv_ScoredCue seen, known;
  seen.cueRef.set(scene.seen());
  known.cueRef.set(scene.model.cue(0));
  vmm_WgtModel model;
  model.set("0", known);
  EXPECT_NEAR(manager.compare(seen, model), 0.5, 1e-4);
  EXPECT_NEAR(manager.compare(seen, scene.model), 0.5, 1e-4);
  EXPECT_NEAR(manager.compare(scene.seen(), model), 0.5, 1e-4);
}

// Says that everything is the opposite of everything.
class OppositeRelator : public TestObject<OppositeRelator, evc_Relator> {
 public:
  float sim(const evc_Cue&, const evc_Cue&) const override { return -0.9f; }
  using evc_Relator::sim;
};

// The exponent 32 is even, so -0.9 would come out as 0.9 if it were not cut off at 0 before the
// power is taken.
TEST(WgtModelManagerTest, DoesNotTakeOppositeCuesForAlikeOnes) {
  vmm_WgtModelManager manager;
  manager.setRelator(OppositeRelator());
  const Scene scene({0.5f});
  EXPECT_EQ(manager.compare(scene.seen(), scene.model), 0);
}

// Only roots and the like know no powers of numbers below 0.
TEST(WgtModelManagerTest, TellsOppositeCuesByTheirMoments) {
  vmm_WgtModelManager manager;
  manager.setRelator(OppositeRelator());
  // The powers 1, 2 and 3 of -0.9 are -0.9, 0.81 and -0.729, which keep their signs here. The
  // exponent 0.5 would need the root of a number below 0 and gives 0 instead.
  for (const float moment : {1.f, 2.f, 3.f, 0.5f}) {
    manager.simPowMoments.append(moment);
  }
  const Scene scene({0.5f});
  const float sim = OppositeRelator().sim(scene.seen(), scene.model.cue(0));
  ASSERT_LT(sim, 0);
  EXPECT_THAT(manager.infoVec(scene.seen(), scene.model),
              testing::ElementsAre(sim, testing::FloatEq(sim * sim),
                                   testing::FloatEq(sim * sim * sim), 0));
}

// Gives the same number for everything.
vop_LinSclMap constantMap(float valueA) {
  // Whatever infoVec() says, weight() thus becomes wgtBase to the power of valueA, for example 2^3
  // = 8.
  vop_LinSclMap map;
  map.offs = valueA;
  return map;
}

TEST(WgtModelManagerTest, WeighsCuesByTheMapForTheSizeOfTheModel) {
  vmm_WgtModelManager manager = managerWithRelator();
  const Scene scene({0.5f, 0.5f, 0.5f});
  EXPECT_EQ(manager.weight(scene.seen(), scene.model), 1);
  // The model has 3 cues, so the map under the largest key up to 3 counts, or the one under the
  // smallest key if all are larger. Exponents follow the order of insertion: {3, 1, 4} puts 1
  // under key 3, which gives 2^1 = 2, and {10, 5} puts 2 under key 5, which gives 2^2 = 4.
  const struct {
    std::vector<int64> keys;
    double weight;
  } kCases[] = {
      {{1, 3, 4}, 4}, {{3, 1, 4}, 2}, {{5, 10}, 2}, {{10, 5}, 4}, {{2, 5}, 2}};
  for (const auto& c : kCases) {
    manager.infoTargetMapSet.free();
    float exponent = 0;
    for (const int64 key : c.keys) {
      manager.infoTargetMapSet.set(key, constantMap(++exponent));
    }
    EXPECT_EQ(manager.weight(scene.seen(), scene.model), c.weight)
        << testing::PrintToString(c.keys);
  }
  // An empty model gives 1 even though maps are still set from the last case.
  EXPECT_EQ(manager.weight(scene.seen(), vmm_WgtModel()), 1);
}

TEST(WgtModelManagerTest, SumsUpWhatACueTells) {
  vmm_WgtModelManager manager = managerWithRelator();
  for (const float exponent : {1.0f, 2.0f})
    manager.scorePowArr.append(exponent);
  for (const float moment : {0.0f, 1.0f, 2.0f}) {
    manager.simPowMoments.append(moment);
  }
  // The cues of the scene have no score, so this one is used, and its powers 1 and 2 are 0.5 and
  // 0.25.
  manager.defaultScore = 0.5f;
  const Scene scene({0.9f, 0.4f});
  const auto expectInfo = [&](const vmm_WgtModel& modelA,
                              std::initializer_list<float> infoA) {
    const ets_FloatVec info = manager.infoVec(scene.seen(), modelA);
    EXPECT_THAT(std::vector<float>(info.begin(), info.end()),
                testing::Pointwise(testing::FloatNear(1e-4f), infoA));
  };
  // The moments of 0.9 and 0.4 are the geometric mean 0.6, the mean 0.65 and the mean square (0.81
  // + 0.16) / 2 = 0.485, of which no root is taken. Without cues the geometric mean is 1, the
  // empty product, and the others are 0.
  expectInfo(scene.model, {0.5f, 0.25f, 0.6f, 0.65f, 0.485f});
  expectInfo(vmm_WgtModel(), {0.5f, 0.25f, 1, 0, 0});
}

TEST(WgtModelManagerTest, ReplacesTheLightestCueOfAFullModel) {
  vmm_WgtModelManager manager = managerWithRelator();
  manager.setMaxModelSize(2);
  Scene scene({0.5f, 0.6f});
  vmm_WgtModel& model = scene.model;
  // All weigh 1 here. A new cue that is no heavier than the lightest does not get in.
  EXPECT_FALSE(manager.accept("new", scene.seen(), model));
  manager.infoTargetMapSet.set(0, constantMap(3));
  // What is there already takes its own place.
  EXPECT_TRUE(manager.accept("1", scene.seen(), model));
  EXPECT_TRUE(model.contains("0"));
  EXPECT_EQ(model.weight(model.index("1")), 8);
  // Unless it is too light for any, or too heavy for all others.
  for (const float exponent : {-1.f, 2000.f}) {
    manager.infoTargetMapSet.set(0, constantMap(exponent));
    EXPECT_FALSE(manager.accept("1", scene.seen(), model));
    EXPECT_EQ(model.weight(model.index("1")), 8);
  }
  // The new cue weighs 8 and pushes out "0", which weighs 1. The cue passed in is that very entry,
  // so accept() has to keep hold of it until it is stored under the new key.
  manager.infoTargetMapSet.set(0, constantMap(3));
  // The cue itself is the lightest one.
  EXPECT_TRUE(manager.accept("new", model.cue("0"), model));
  EXPECT_EQ(model.size(), 2);
  EXPECT_FALSE(model.contains("0"));

  // With no room at all nothing gets in, and the accept() that picks the key itself says so with
  // an empty one.
  manager.setMaxModelSize(0);
  vmm_WgtModel empty;
  EXPECT_EQ(manager.accept(scene.seen(), empty), "");
  EXPECT_EQ(empty.size(), 0);
}

TEST(WgtModelManagerTest, OffersAllCuesOfAnotherModel) {
  vmm_WgtModelManager manager = managerWithRelator();
  vop_ThrFlagOp filter;
  filter.thr = 0.5f;
  manager.scoreAcceptFilter.set(filter);
  // Only "b" passes the threshold of 0.5. Refused cues come before and after it, so the result has
  // to be true if any cue got in, not just the first or the last.
  vmm_WgtModel source;
  for (const auto& [key, score] :
       {std::pair("a", 0.25f), {"b", 0.75f}, {"c", 0.25f}}) {
    vcv_ScoredCue cue;
    cue.score(score);
    source.set(key, cue);
  }
  vmm_WgtModel model;
  EXPECT_FALSE(manager.accept(model, source));
  EXPECT_TRUE(manager.accept(source, model));
  EXPECT_EQ(model.size(), 1);
  EXPECT_TRUE(model.contains("b"));
}

// Models invent the same keys in the same order, so equal keys do not mean equal cues. Merging has
// to find another key for a different cue instead of overwriting the one that is there.
TEST(WgtModelManagerTest, KeepsAllCuesOfModelsThatGrewApart) {
  const vmm_WgtModelManager manager = managerWithRelator();
  const auto grownFrom = [&](std::initializer_list<float> scoresA) {
    vmm_WgtModel model;
    for (const float score : scoresA) {
      vcv_ScoredCue cue;
      cue.score(score);
      manager.accept(cue, model);
    }
    return model;
  };
  const vmm_WgtModel source = grownFrom({0.25f, 0.5f});
  vmm_WgtModel model = grownFrom({0.75f, 1});
  EXPECT_EQ(model.key(0), source.key(0));
  EXPECT_TRUE(manager.accept(source, model));
  std::vector<float> scores;
  for (int32 i = 0; i < model.size(); ++i) {
    scores.push_back(model.cue(i).score());
  }
  EXPECT_THAT(scores, testing::UnorderedElementsAre(0.25f, 0.5f, 0.75f, 1));

  // Cues that it has already take their own places.
  const vmm_WgtModel copy = model;
  EXPECT_TRUE(manager.accept(copy, model));
  EXPECT_EQ(model.size(), 4);
}

TEST(WgtModelManagerTest, LooksLessLikeARejectedCue) {
  vmm_WgtModelManager manager = managerWithRelator();
  // The similarity starts at 0.9 * 3^(-1/32) = 0.87. That is below a target of 0.95, so nothing is
  // to be done, but above 0.8.
  Scene scene({0.9f, 0.3f, 0.2f});
  EXPECT_THAT(errorOf([&] { manager.reject(scene.seen(), scene.model); }),
              EndsWith("rejectTargetSimE not defined"));
  manager.rejectTargetSim.set(ebs_makeObj<ebs_FloatObj>(0.95f));
  EXPECT_FALSE(manager.reject(scene.seen(), scene.model));
  manager.rejectTargetSim.set(ebs_makeObj<ebs_FloatObj>(0.8f));
  EXPECT_TRUE(manager.reject(scene.seen(), scene.model));
  EXPECT_NEAR(manager.compare(scene.seen(), scene.model), 0.8, 1e-3);
  // The sum of the weights stays 3. To reach 0.8, the first one has to fall to about 3 * (0.8 /
  // 0.9)^32 = 0.07, and the others take up the rest.
  const ets_DoubleVec weights = scene.model.wgtVec();
  EXPECT_NEAR(weights.sum(), 3, 1e-9);
  EXPECT_LT(weights[0], weights[1]);

  // The weight of a single cue cancels out, so no change of it could bring 0.9 down.
  Scene single({0.9f});
  EXPECT_FALSE(manager.reject(single.seen(), single.model));
  // Pictures of one moment are much alike, but not the same.
  for (const std::vector<float>& sims :
       {std::vector<float>{0.9f, 0.88f, 0.3f, 0.2f},
        {0.95f, 0.9f, 0.9f, 0.82f, 0.81f, 0.5f}}) {
    // Several cues lie above the target, so making just the most similar one lighter would not do.
    // None may vanish altogether either, hence the lower bound on the weights.
    Scene alike(sims);
    EXPECT_TRUE(manager.reject(alike.seen(), alike.model));
    EXPECT_NEAR(manager.compare(alike.seen(), alike.model), 0.8, 1e-3);
    const ets_DoubleVec all = alike.model.wgtVec();
    EXPECT_GE(*std::min_element(all.begin(), all.end()), 1e-10);
  }
  // Every cue is above 0.8, so no weights can reach the target. Rejecting still moves the weight
  // towards 0.85 and counts as a change.
  Scene stranger({0.9f, 0.88f, 0.85f});
  const float before = manager.compare(stranger.seen(), stranger.model);
  EXPECT_TRUE(manager.reject(stranger.seen(), stranger.model));
  EXPECT_LT(manager.compare(stranger.seen(), stranger.model), before);
}

TEST(WgtModelManagerTest, ShrinksModelsByTheLightestCues) {
  // Shrinking looks at the weights alone, so no relator is set. Of 3, 1 and 2 the heaviest stays,
  // under its old key.
  const vmm_WgtModelManager manager;
  Scene scene({0.5f, 0.5f, 0.5f});
  scene.model.wgtVec(doubleVec({3, 1, 2}));
  EXPECT_FALSE(manager.shrink(3, scene.model));
  EXPECT_TRUE(manager.shrink(1, scene.model));
  EXPECT_EQ(scene.model.key(0), "0");
  EXPECT_THAT(errorOf([&] { manager.shrink(-1, scene.model); }),
              EndsWith("sizeA (-1) < 0"));
}

TEST(WgtModelManagerTest, SaysWhatIsMissing) {
  // accept() asks for the relator even though no map is set that would need similarities.
  const vmm_WgtModelManager manager;
  Scene scene({0.5f});
  EXPECT_THAT(errorOf([&] { manager.accept(scene.seen(), scene.model); }),
              EndsWith("relator missing"));
  EXPECT_THAT(errorOf([&] { manager.compare(scene.seen(), scene.model); }),
              EndsWith("relator missing"));
}

TEST(WgtModelManagerTest, RefusesFilesThatKnowStrangers) {
  // A similarity takes the root by the exponent, which 0 does not allow, so reading already stops
  // here.
  for (const char* const exponent : {"0", "-2"}) {
    EXPECT_THAT(errorOf([&] {
                  readFrom<vmm_WgtModelManager>(
                      std::string("vmm_WgtModelManager 1.00 { norm exp = ") +
                      exponent + " }");
                }),
                HasSubstr("is not above 0"))
        << exponent;
  }
}

TEST(WgtModelManagerTest, IsStored) {
  vmm_WgtModelManager manager = managerWithRelator();
  manager.infoTargetMapSet.set(7, constantMap(1));
  manager.infoTargetMapSet.mergeBlocks();
  // This differs from the default of 2, so losing the field would show. Both formats are compared
  // by their text after reading.
  manager.wgtBase = 3;
  EXPECT_THAT(written(manager),
              HasSubstr("\tmodel sim map =       ebs_ObjectRef to "
                        "vmm_ModelSimMap \n\tdefault score =       0.85\n"));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(written(readFrom<vmm_WgtModelManager>(written(manager, ioType),
                                                    ioType)),
              written(manager));
  }
}

}  // namespace

FACE_NAMESPACE_END
