/*
 * Builds cues whose similarities are known beforehand. makeCues solves for the features that give
 * each listed pair its similarity, with the help of inverseFermi. makePersons draws noisy pictures
 * around random faces from a fixed seed, so that each run gets the same ones.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"

#include <random>

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kNothingInCommon = -10;
constexpr int32 kFeatures = 128;

// Where the logistic function has that value.
float inverseFermi(float simA) {
  // Halves a range of 20 forty times, which is finer than a float can tell. As the function rises,
  // the answer stays between the bounds: 0.5 ends near 0, and a value out of range ends at a
  // bound.
  float below = kNothingInCommon, above = 10;
  for (int i = 0; i < 40; ++i) {
    const float middle = (below + above) / 2;
    (ert_fermi(middle) < simA ? below : above) = middle;
  }
  return above;
}

}  // namespace

ebs_ObjectArr makeCues(int32 countA, const std::vector<TestSim>& simsA) {
  evc_FloatCue cue;
  cue.fermiFactor = 1;
  // A pair without a common feature has a product of 0, which is 10 below this center and so gives
  // about 0.00005.
  cue.fermiCenter = -kNothingInCommon;
  cue.features.size(static_cast<int32>(simsA.size()), false);
  cue.features.fill(0);
  std::vector<evc_FloatCue> cues(static_cast<size_t>(countA), cue);
  // Each pair has a feature of its own.
  for (size_t i = 0; i < simsA.size(); ++i) {
    const auto feature = static_cast<int32>(i);
    cues[simsA[i].index1].features[feature] = 1;
    // A similarity of 0.5 has the inverse 0, so this becomes 10, and its product with the other
    // cue's 1 is just the center. The two indices must differ, or this overwrites the 1.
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
      // 24 random bits, divided by 2^23 and less 1, lie from -1 to just below 1. A float holds
      // that many bits exactly.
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
      // The face has length 1 and the noise 0.3, so two pictures of a person have a cosine of
      // about 1 / 1.09 = 0.92, and those of two persons one near 0. The center lies between.
      cue.features = face + randomVec() * 0.3f;
      cue.features.normalize();
      arr.append().set(cue);
    }
  }
  return arr;
}

ebs_IntArr intArr(std::initializer_list<int32> elementsA) {
  ebs_IntArr arr;
  for (const int32 element : elementsA) arr.append(element);
  return arr;
}

FACE_NAMESPACE_END
