#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

#include <random>

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kNothingInCommon = -10;
constexpr int32 kFeatures = 128;

// Where the logistic function has that value.
float inverseFermi(float simA) {
  float below = kNothingInCommon, above = 10;
  for (int i = 0; i < 40; ++i) {
    const float middle = (below + above) / 2;
    (ert_fermi(middle) < simA ? below : above) = middle;
  }
  return above;
}

// Of two people in turn, who are beside each other in the first two pictures.
std::vector<TestSim> siblingSims() {
  std::vector<TestSim> sims;
  for (int32 i = 0; i < 8; ++i) {
    for (int32 j = i + 1; j < 8; ++j) {
      if (j < 4 && i / 2 == j / 2) continue;
      const float same = i < 4 ? 0.9f : 0.95f;
      sims.push_back({i, j, i % 2 == j % 2 ? same : 0.6f});
    }
  }
  return sims;
}

}  // namespace

ebs_ObjectArr makeCues(int32 countA, const std::vector<TestSim>& simsA) {
  evc_FloatCue cue;
  cue.fermiFactor = 1;
  cue.fermiCenter = -kNothingInCommon;
  cue.features.size(static_cast<int32>(simsA.size()), false);
  cue.features.fill(0);
  std::vector<evc_FloatCue> cues(static_cast<size_t>(countA), cue);
  // Each pair has a feature of its own.
  for (size_t i = 0; i < simsA.size(); ++i) {
    const auto feature = static_cast<int32>(i);
    cues[simsA[i].index1].features[feature] = 1;
    cues[simsA[i].index2].features[feature] =
        inverseFermi(simsA[i].sim) - kNothingInCommon;
  }
  ebs_ObjectArr arr;
  for (const evc_FloatCue& element : cues) arr.append().set(element);
  return arr;
}

ebs_ObjectArr makePersons(int32 personsA) {
  evc_initLib();  // Benchmarks don't start it.
  std::mt19937 random(1);
  const auto randomVec = [&] {
    ets_FloatVec vec;
    vec.size(kFeatures, false);
    for (float& feature : vec) {
      feature = static_cast<float>(random() >> 8) / (1 << 23) - 1;
    }
    return vec.normalize();
  };
  ebs_ObjectArr arr;
  for (int32 person = 0; person < personsA; ++person) {
    const ets_FloatVec face = randomVec();
    for (int32 picture = 0; picture < 4; ++picture) {
      evc_FloatCue cue;
      cue.fermiCenter = 0.65f;
      cue.features = face + randomVec() * 0.3f;
      cue.features.normalize();
      arr.append().set(cue);
    }
  }
  return arr;
}

std::vector<TestAlbum> testAlbums() {
  return {
      {"two siblings, twice side by side and twice alone",
       siblingSims(),
       {1, 1, 2, 2, 0, 0, 0, 0},
       {0, 1, 0, 1, 0, 1, 0, 1}},
      {"once alone and once beside a sibling",
       {{0, 1, .9f}, {2, 3, .8f}, {0, 2, .6f}, {0, 3, .6f}, {1, 3, .6f}},
       {0, 1, 1, 0},
       {0, 0, 1, 1}},
      {"often alone and once beside a sibling",
       {{0, 1, .8f},
        {1, 2, .9f},
        {3, 4, .8f},
        {4, 5, .9f},
        {1, 4, .6f},
        {2, 4, .6f}},
       {1, 0, 0, 1, 0, 0},
       {1, 1, 1, 0, 0, 0}},
      {"beside a stranger who looks a little like her",
       {{0, 1, .8f},
        {0, 2, .97f},
        {0, 3, .8f},
        {1, 2, .8f},
        {1, 3, .95f},
        {2, 3, .9f},
        {1, 4, .6f}},
       {1, 0, 0, 0, 1},
       {0, 0, 0, 0, -1}},
      {"beside herself in a mirror",
       {{0, 2, .9f},
        {0, 3, .95f},
        {0, 4, .9f},
        {0, 5, .9f},
        {1, 2, .97f},
        {1, 3, .9f},
        {1, 4, .9f},
        {1, 5, .9f},
        {2, 3, .9f},
        {2, 4, .9f},
        {2, 5, .9f},
        {3, 4, .9f},
        {3, 5, .9f},
        {4, 5, .9f}},
       {1, 1, 0, 0, 0, 0},
       {-1, 0, 0, 0, 0, 0}},
      {"beside herself again and again",
       {{0, 1, .95f},
        {0, 3, .8f},
        {0, 4, .9f},
        {0, 5, .9f},
        {1, 2, .95f},
        {1, 3, .8f},
        {2, 3, .8f},
        {2, 4, .8f},
        {2, 5, .8f},
        {3, 4, .8f},
        {3, 5, .8f}},
       {1, 2, 1, 0, 2, 2},
       {0, 0, -1, 0, -1, -1}},
  };
}

ebs_IntArr intArr(std::initializer_list<int32> elementsA) {
  ebs_IntArr arr;
  for (const int32 element : elementsA) arr.append(element);
  return arr;
}

FACE_NAMESPACE_END
